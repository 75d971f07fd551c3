/*
 * Draws small pictures as text, smooths them as 1-bit images and compares the results. A table of
 * cases holds flaws that have to go and shapes that have to stay; each is tried as drawn and
 * transposed, so the same pictures also test left and right edges. A second test covers the error
 * codes for areas and images that are refused.
 */
#include "compact/smooth_edges.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace nuv {
namespace {

using Picture = std::vector<std::string>;

Picture transposed(const Picture& p) {
    // The size is taken from the first row, so a picture needs at least one row, and all rows must
    // be equally long.
    Picture out(p[0].size(), std::string(p.size(), '.'));
    for (size_t y = 0; y < p.size(); ++y)
        for (size_t x = 0; x < p[0].size(); ++x)
            out[x][y] = p[y][x];
    return out;
}

Picture smoothed(const Picture& p) {
    const int w = static_cast<int>(p[0].size()), h = static_cast<int>(p.size());
    // Rows are rounded up to whole bytes: 11 pixels take 2.
    const int row = (w + 7) / 8;
    std::vector<uint8_t> bits(static_cast<size_t>(row) * h);
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            if (p[y][x] == '#') bits[y * row + x / 8] |= 0x80 >> x % 8;
    const auto window = BIS_Pattern_Match_Initialization(w);
    // The image points into `bits` and is smoothed in place. The last column and row belong to the
    // area, hence w - 1 and h - 1.
    const RBM image{bits.data(), row, w, h, 300, kKindBilevel};
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*window, image, 0, 0, w - 1, h - 1), 0);
    Picture out = p;
    for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x)
            out[y][x] = bits[y * row + x / 8] >> (7 - x % 8) & 1 ? '#' : '.';
    return out;
}

struct Case {
    const char* name;
    Picture before, after;  // no `after`: nothing changes
};

TEST(SmoothEdges, FlawsGoAndShapesStay) {
    const Picture stroke = {"...........", "...........", ".#########.", ".#########.",
                            ".#########.", "...........", "..........."};
    // Pairs are row first, then column. A flip makes a hole or notch in ink and a bump on paper.
    const auto with = [&](std::initializer_list<std::pair<int, int>> flipped) {
        Picture p = stroke;
        for (const auto& [y, x] : flipped)
            p[y][x] = p[y][x] == '#' ? '.' : '#';
        return p;
    };
    // Size alone doesn't decide: a lone pixel and a pair vanish, whereas a dot of 2 x 2 and a line
    // one pixel thick stay.
    const Case cases[] = {
        {"stroke", stroke, {}},
        {"hole", with({{3, 5}}), stroke},
        {"notch above", with({{2, 5}}), stroke},
        {"notch below", with({{4, 5}}), stroke},
        {"gap above", with({{2, 5}, {2, 6}}), stroke},
        {"gap below", with({{4, 5}, {4, 6}}), stroke},
        {"bump above", with({{1, 5}}), stroke},
        {"bump below", with({{5, 5}}), stroke},
        {"wide bump above", with({{1, 5}, {1, 6}}), stroke},
        {"wide bump below", with({{5, 5}, {5, 6}}), stroke},
        {"lone pixel and pair",
         {"............", "..#.....##..", "............", "............", "............"},
         {"............", "............", "............", "............", "............"}},
        {"line", {".......", ".......", ".#####.", ".......", "......."}, {}},
        {"diagonal", {"#......", ".#.....", "..#....", "...#...", "....#..", ".....#."}, {}},
        {"dot", {"......", "......", "..##..", "..##..", "......", "......"}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Picture& expected = c.after.empty() ? c.before : c.after;
        EXPECT_EQ(smoothed(c.before), expected);
        EXPECT_EQ(smoothed(transposed(c.before)), transposed(expected));
    }
}

TEST(SmoothEdges, RefusesWhatDoesNotFit) {
    std::vector<uint8_t> bits(4 * 10);
    RBM image{bits.data(), 4, 32, 10, 300, kKindBilevel};
    const auto window = BIS_Pattern_Match_Initialization(32);
    // Rows 0 to 3 are too few, while pictures of five rows pass in the test above.
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*window, image, 0, 0, 31, 3), -5);
    // Column 32 is one past the image. The answer is -4 although 33 columns are also more than the
    // window was made for.
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*window, image, 0, 0, 32, 9), -4);
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*window, image, 0, -1, 31, 9), -4);
    // Column 8 lies inside the image, but makes nine columns for a window of eight.
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*BIS_Pattern_Match_Initialization(8), image, 0, 0, 8, 9),
              -1);
    image.data = nullptr;
    EXPECT_EQ(BIS_Pattern_Match_Smooth(*window, image, 0, 0, 31, 9), -3);
}

}  // namespace
}  // namespace nuv
