/*
 * Checks the mean colour of the paper around the ink in a block, and the painting of the ink's
 * surroundings with that colour. A plain model looks at every pixel: those with ink in or next to
 * them are painted, the others go into the mean. The colour page may have half the resolution, so
 * that one of its pixels stands for a cell of 2 x 2. Separate tests cover blocks in which the ink
 * lies too close for whole cells, and images that store red first.
 */
#include "compact/paper_colour.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "compress/adapters.h"

namespace nuv {
namespace {

struct Page {
    int width, height;
    std::vector<uint8_t> bits, colours;  // both without filler behind the last row
    RBM page, colour;

    // The size of the colour page is rounded down: 141 x 37 at factor 2 gives 70 x 18, so the last
    // column and row of the page have no colour pixel. Both images point into this object's
    // vectors, and a copy would still refer to the first one's.
    Page(int w, int h, int factor, bool gray, int ink_percent, unsigned seed)
        : width(w), height(h) {
        const int row = (w + 7) / 8, cw = w / factor, ch = h / factor, channels = gray ? 1 : 3;
        bits.resize(static_cast<size_t>(row) * h);
        colours.resize(static_cast<size_t>(cw) * channels * ch);
        std::mt19937 random(seed);
        for (int y = 0; y < h; ++y)
            for (int x = 0; x < w; ++x)
                if (static_cast<int>(random() % 100) < ink_percent)
                    bits[y * row + x / 8] |= 0x80 >> x % 8;
        for (auto& c : colours)
            c = static_cast<uint8_t>(random());
        page = {bits.data(), row, w, h, 300, kKindBilevel};
        colour = {
            colours.data(), cw * channels, cw, ch, 300 / factor, gray ? kKindGray : kKindColour};
    }
    bool ink(int x, int y) const {
        return bits[y * page.bytes_per_line + x / 8] >> (7 - x % 8) & 1;
    }
    uint8_t* at(int x, int y) {
        return &colours[y * colour.bytes_per_line + x * (colour.kind == kKindGray ? 1 : 3)];
    }
};

/// Whether a pixel in columns a to b and rows c to d has ink, looking only inside the rectangle.
bool any_ink(const Page& p, const AreaRect& r, int a, int b, int c, int d) {
    // Callers pass ranges that begin one pixel before a cell, at column 0 thus with -1. Clipping
    // keeps the look inside the bits.
    for (int y = std::max(c, r.y); y <= std::min(d, r.y + r.height - 1); ++y)
        for (int x = std::max(a, r.x); x <= std::min(b, r.x + r.width - 1); ++x)
            if (p.ink(x, y)) return true;
    return false;
}

// Widens a rectangle to whole cells: columns 5 to 14 become 4 to 15. At the end of an odd page it
// shrinks instead, as no colour pixel exists there. Column 140 alone becomes 140 to 139, a width
// of 0, and the loops over it do nothing.
AreaRect cells(const Page& p, AreaRect r) {
    int x1 = r.x + r.width - 1, y1 = r.y + r.height - 1;
    r.x -= r.x % 2, r.y -= r.y % 2;
    if (x1 % 2 == 0) x1 += x1 == p.width - 1 ? -1 : 1;
    if (y1 % 2 == 0) y1 += y1 == p.height - 1 ? -1 : 1;
    return {r.x, r.y, x1 - r.x + 1, y1 - r.y + 1};
}

// Pixel by pixel what the word-wise code does, on pages of odd size without a spare byte.
TEST(PaperColour, AgreesWithALookAtEveryPixel) {
    const AreaRect rects[] = {{0, 0, 141, 37}, {5, 3, 10, 20}, {63, 1, 78, 36},
                              {70, 36, 1, 1},  {8, 8, 64, 8},  {140, 0, 1, 37}};
    unsigned seed = 0;
    for (const int factor : {1, 2})
        for (const bool gray : {false, true})
            for (const int ink : {0, 2, 8})
                for (const AreaRect& rect : rects) {
                    SCOPED_TRACE(testing::Message() << factor << gray << ' ' << ink << " x "
                                                    << rect.x << " w " << rect.width);
                    Page p(141, 37, factor, gray, ink, ++seed);
                    const AreaRect r = factor == 2 ? cells(p, rect) : rect;
                    int64_t sums[3] = {}, count = 0;
                    std::vector<uint8_t> painted = p.colours;
                    for (int y = r.y; y < r.y + r.height; y += factor)
                        for (int x = r.x; x < r.x + r.width; x += factor) {
                            uint8_t* pixel = p.at(x / factor, y / factor);
                            const int channels = gray ? 1 : 3;
                            // Looks at the cell and one pixel around it, 3 x 3 at factor 1 and 4 x
                            // 4 at factor 2. Ink outside the rectangle doesn't count.
                            if (any_ink(p, r, x - 1, x + factor, y - 1, y + factor)) {
                                std::fill_n(&painted[pixel - p.colours.data()], channels, 7);
                                continue;
                            }
                            ++count;
                            // Image pixels are blue first and the entry is red first, hence 2 - c.
                            // A gray pixel counts for all three.
                            for (int c = 0; c < 3; ++c)
                                sums[c] += pixel[gray ? 0 : 2 - c];
                        }

                    uint8_t entry[48] = {};
                    // Gets the rectangle before `cells` widened it, so the tested code has to find
                    // the same cells by itself.
                    set_entry_rect(entry, rect);
                    constexpr int kPieces = 2;
                    const int status = nuvcGetBGColorAround(p.colour, p.page, entry, kPieces);
                    if (count > 0) {
                        ASSERT_EQ(status, 0);
                        for (int c = 0; c < 3; ++c)
                            EXPECT_EQ(entry[28 + c], sums[c] / count);
                    } else if (factor == 1) {
                        // Without a clear pixel the call fails and leaves no colour in the entry.
                        // At factor 2 the result is left open, since parts of cells may still give
                        // a colour.
                        EXPECT_EQ(status, -1);
                        EXPECT_FALSE(has_paper_colour(entry));
                    }
                    // Painting comes after the mean, because it overwrites the pixels the mean is
                    // taken from.
                    set_paper_colour(entry, {7, 7, 7});
                    KZ_smzmask_with(p.colour, p.page, entry);
                    EXPECT_EQ(p.colours, painted);
                }
}

TEST(PaperColour, SmallPieceTakesQuartersOfCells) {
    Page p(20, 20, 2, false, 0, 1);
    std::fill(p.colours.begin(), p.colours.end(), 100);
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 20; x += 4)
            p.bits[y * 3 + x / 8] |= 0x80 >> x % 8;  // leaves no cell clear, but columns between
    uint8_t entry[48] = {};
    set_entry_rect(entry, {0, 0, 20, 20});
    // Column 4k + 2 alone counts: the second cell's left half.
    for (int y = 0; y < 10; ++y)
        for (int x = 1; x < 10; x += 2)
            p.at(x, y)[0] = 40;
    ASSERT_EQ(nuvcGetBGColorAround(p.colour, p.page, entry, 1), 0);
    EXPECT_EQ(paper_colour(entry), (Rgb{100, 100, 40}));
}

TEST(PaperColour, RedFirstImages) {
    Page p(40, 10, 1, false, 0, 1);
    for (int i = 0; i < 400; ++i)
        p.colours[3 * i] = 200, p.colours[3 * i + 1] = 50, p.colours[3 * i + 2] = 10;
    // The lowest bit of the third byte is column 23 of the first row, the pixel that is looked at
    // after painting.
    p.bits[2] = 1;
    uint8_t entry[48] = {};
    set_entry_rect(entry, {0, 0, 40, 10});
    // Refers to the same pixels as `p.colour` but declares them red first, so the entry's colour
    // and the painted bytes have the same order.
    const TBM colour{p.colours.data(), 120, 40, 10, 300, 300, kTypeRgb, 0, nullptr};
    ASSERT_EQ(nuvcTBMGetBGColorAround(colour, p.page, entry, 1), 0);
    EXPECT_EQ(paper_colour(entry), (Rgb{200, 50, 10}));
    set_paper_colour(entry, {1, 2, 3});
    KZ_TBMsmzmask_with(colour, p.page, entry);
    EXPECT_EQ(std::vector<uint8_t>(p.at(23, 0), p.at(23, 0) + 3), (std::vector<uint8_t>{1, 2, 3}));
}

}  // namespace
}  // namespace nuv
