/*
 * Checks the counting of outlines in a rectangle of a bilevel page, where each black shape and
 * each enclosed white area adds one. Random drawings are counted a second time by a plain flood
 * fill, which has to agree. A second model follows how the tables of corners fill up and predicts
 * when the count is given up with -1. Drawings lie in an otherwise black page, so a look beyond
 * the rectangle would change the result.
 */
#include "compact/outlines.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

namespace nuv {
namespace {

/// Black and white pixels, drawn at some place of a page whose other pixels are black.
struct Drawing {
    int width, height;
    std::vector<bool> black;

    Drawing(int w, int h) : width(w), height(h), black(static_cast<size_t>(w * h)) {}
    Drawing(const std::vector<std::string>& rows)
        : Drawing(static_cast<int>(rows[0].size()), static_cast<int>(rows.size())) {
        for (int i = 0; i < width * height; ++i)
            black[i] = rows[i / width][i % width] == '#';
    }
    // Everything outside the drawing is white, so callers may ask for neighbours of border pixels.
    bool at(int x, int y) const {
        return x >= 0 && y >= 0 && x < width && y < height && black[y * width + x];
    }
    int outlines(int limit, int x0 = 5) const {
        // The page ends with the drawing's last column and row. Filler bits behind the last column
        // stay black like the surroundings.
        const int row = (x0 + width + 7) / 8, y0 = 2;
        std::vector<uint8_t> bits(static_cast<size_t>(row * (height + y0)), 0xFF);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (!at(x, y)) bits[(y0 + y) * row + (x0 + x) / 8] &= ~(0x80 >> (x0 + x) % 8);
        const RBM page{bits.data(), row, x0 + width, y0 + height, 300, kKindBilevel};
        return funcol_olcnt(page, {x0, y0, width, height}, limit);
    }

    /// Black shapes and enclosed white areas, by filling them.
    int shapes_and_holes() const {
        // The frame joins all white areas that reach the border into one, which is found first and
        // taken off at the end. For "#.#" there are two shapes and that one area: 3 - 1 = 2.
        const int w = width + 2;  // in a white frame
        std::vector<bool> seen(static_cast<size_t>(w * (height + 2)));
        int found = 0;
        for (int start = 0; start < static_cast<int>(seen.size()); ++start) {
            if (seen[start]) continue;
            const bool colour = at(start % w - 1, start / w - 1);
            std::vector<int> open{start};
            seen[start] = true;
            while (!open.empty()) {
                const int x = open.back() % w, y = open.back() / w;
                open.pop_back();
                for (int dy = -1; dy <= 1; ++dy)
                    for (int dx = -1; dx <= 1; ++dx) {
                        const int nx = x + dx, ny = y + dy;
                        if (nx < 0 || ny < 0 || nx >= w || ny >= height + 2) continue;
                        // White pixels connect only along their sides, black ones also across
                        // corners. That is why two black pixels that touch diagonally are one
                        // shape and can close off a hole.
                        if (!colour && dx != 0 && dy != 0) continue;
                        if (seen[ny * w + nx] || at(nx - 1, ny - 1) != colour) continue;
                        seen[ny * w + nx] = true;
                        open.push_back(ny * w + nx);
                    }
            }
            ++found;
        }
        return found - 1;  // the frame is no hole
    }
};

Drawing checkerboard(int size) {
    Drawing d(size, size);
    for (int i = 0; i < size * size; ++i)
        d.black[i] = (i / size + i % size) % 2 == 0;
    return d;
}

TEST(Outlines, CountsShapesAndHoles) {
    constexpr int kNoLimit = 1 << 30;
    EXPECT_EQ(Drawing({"....", "...."}).outlines(kNoLimit), 0);
    EXPECT_EQ(Drawing({"####", "####"}).outlines(kNoLimit), 1);
    EXPECT_EQ(Drawing({"###", "#.#", "###"}).outlines(kNoLimit), 2);
    EXPECT_EQ(Drawing({"#.", ".#"}).outlines(kNoLimit), 1);
    EXPECT_EQ(Drawing({".#", "#."}).outlines(kNoLimit), 1);
    EXPECT_EQ(Drawing({"#.#"}).outlines(kNoLimit), 2);

    std::mt19937 random(7);
    for (int round = 0; round < 600; ++round) {
        Drawing d(1 + static_cast<int>(random() % 140), 1 + static_cast<int>(random() % 12));
        const uint32_t density = 1 + random() % 9;
        for (size_t i = 0; i < d.black.size(); ++i)
            d.black[i] = random() % 10 < density;
        // The left edge varies from column 0 to 69, so drawings start at different bits of a byte
        // and also beyond the first 64 columns.
        ASSERT_EQ(d.outlines(kNoLimit, static_cast<int>(random() % 70)), d.shapes_and_holes())
            << round;
    }
}

/// The corner tables as they fill up, pixel by pixel.
bool tables_overflow(const Drawing& d, int limit) {
    int a = 1, b = 1;  // next free entries
    for (int y = 0; y < d.height; ++y)
        for (int x = 0; x < d.width; ++x) {
            if (!d.at(x, y)) continue;
            // Each side with a black neighbour adds its own power of two. Codes 6 and 11 are
            // pixels with neighbours above and below, or left and right, only: they have no corner
            // and need no room, even in full tables.
            const int code =
                1 + d.at(x, y - 1) + 2 * d.at(x + 1, y) + 4 * d.at(x, y + 1) + 8 * d.at(x - 1, y);
            if (code == 6 || code == 11) continue;
            // A pixel alone or with all four neighbours can add two corners to each table, any
            // other at most one. Room is checked for that maximum, before the real corners are
            // known.
            const int room = code == 1 || code == 16 ? 2 : 1;
            if (a + room >= limit || b + room >= limit) return true;
            for (int dx : {-1, 1})
                for (int dy : {-1, 1}) {
                    const bool side = d.at(x + dx, y), end = d.at(x, y + dy);
                    // A corner needs two sides of the same colour: both white, or both black with
                    // white diagonally between them.
                    if (side != end || (side && d.at(x + dx, y + dy))) continue;
                    ++((dx == dy) != side ? a : b);
                }
        }
    return false;
}

TEST(Outlines, GivesUpWhereTheCornerTablesWouldOverflow) {
    // Each of the 18 black pixels adds two entries to both tables. At the last one they stand at 1
    // + 2 * 17 = 35, and 35 + 2 reaches the limit of 36. With size 5 the last check is 25 + 2 =
    // 27, below 30, and the result is one shape with four holes.
    EXPECT_EQ(checkerboard(6).outlines(36), -1);
    EXPECT_EQ(checkerboard(5).outlines(30), 5);
    EXPECT_EQ(checkerboard(4).outlines(24), 3);

    std::mt19937 random(8);
    int refused = 0;
    for (int round = 0; round < 600; ++round) {
        Drawing d(1 + static_cast<int>(random() % 80), 1 + static_cast<int>(random() % 12));
        const uint32_t density = 1 + random() % 9;
        for (size_t i = 0; i < d.black.size(); ++i)
            d.black[i] = random() % 10 < density;
        const int limit = 2 * (d.width + d.height);
        const bool overflow = tables_overflow(d, limit);
        ASSERT_EQ(d.outlines(limit) == -1, overflow) << round;
        refused += overflow;
    }
    // Both outcomes have to be frequent, or the comparison above would show little.
    EXPECT_GT(refused, 100);
    EXPECT_LT(refused, 500);
}

}  // namespace
}  // namespace nuv
