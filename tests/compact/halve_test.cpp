/*
 * Checks the reduction of a page to 150 dpi, for colour pages both into new pixels and within the
 * old ones, and for gray pages into new pixels. The colour test makes both results from one source
 * and compares them, for sizes down to a single pixel.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "compact/background.h"

namespace nuv {
namespace {

TEST(Halve, ColourInItsOwnPixelsAsInNewOnes) {
    for (const int width : {1, 2, 3, 8, 301})
        for (const int height : {1, 2, 3, 80}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height);
            const int row = 3 * width;
            std::vector<uint8_t> pixels(static_cast<size_t>(row) * height);
            for (size_t i = 0; i < pixels.size(); ++i)
                pixels[i] = static_cast<uint8_t>(i * i / 7);
            // At 301 dpi the ratio is just over 2: a width of 301 gives 150, 8 gives 3, and 1
            // would give 0 but is kept at 1.
            const RBM page{pixels.data(), row, width, height, 301, kKindColour};
            RBM apart, within;
            ByteBlock own, none;
            ASSERT_EQ(KZ_linearzoom(page, &apart, &own, 150, false), 0);
            ASSERT_EQ(apart.width, std::max(width * 150 / 301, 1));
            ASSERT_EQ(apart.height, std::max(height * 150 / 301, 1));
            if (width > 4 && height > 4) {
                const auto at = [&](int x, int y) { return pixels[y * row + 3 * x]; };
                // An inner pixel is the mean of 2 x 2 source pixels, rounded down, while the last
                // one of the top row is a plain copy of the source's corner.
                EXPECT_EQ(apart.data[apart.bytes_per_line + 3],
                          (at(2, 2) + at(3, 2) + at(2, 3) + at(3, 3)) / 4);
                EXPECT_EQ(apart.data[3 * (apart.width - 1)], at(width - 1, 0));
            }
            // Has to come last, as it may overwrite the pixels that `at` reads.
            ASSERT_EQ(KZ_linearzoom(page, &within, &none, 150, true), 0);
            if (width > 2) {
                EXPECT_EQ(within.data, pixels.data());
            }
            for (int y = 0; y < apart.height; ++y)
                EXPECT_TRUE(std::equal(apart.data + y * apart.bytes_per_line,
                                       apart.data + y * apart.bytes_per_line + 3 * apart.width,
                                       within.data + y * within.bytes_per_line));
        }
}

TEST(Halve, GrayGetsNewPixels) {
    std::vector<uint8_t> pixels(1000 * 800, 90);
    const TBM page{pixels.data(), 1000, 1000, 800, 300, 300, kTypeGray, 0, nullptr};
    TBM half;
    ByteBlock own;
    // Gray pages get new pixels even when the last argument asks for the old ones.
    ASSERT_EQ(KZ_TBMlinearzoom(page, &half, &own, 150, true), 0);
    EXPECT_EQ(half.data, own.get());
    EXPECT_EQ(half.width, 500);
    EXPECT_EQ(half.height, 400);
    EXPECT_EQ(half.bytes_per_line, 500);
    EXPECT_EQ(own[500 * 400 - 1], 90);
    EXPECT_EQ(KZ_TBMlinearzoom(page, &half, &own, 0, true), -2);
}

}  // namespace
}  // namespace nuv
