/*
 * Checks copying, inverting, clearing and counting in bilevel rectangles, and the swap of red and
 * blue in colour images. The rectangle functions run on small images of seeded noise, and the main
 * test compares every pixel with a plain reading of the bits. The other tests cover a shifted
 * target, empty rectangles and row filler.
 */
#include "common/bitrect.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace nuv {
namespace {

constexpr int kWidth = 40, kHeight = 4, kRowBytes = 5;

using Bits = std::vector<uint8_t>;

// A fixed seed gives the same bits in every run, so a failure can be repeated.
Bits noise(unsigned seed) {
    std::mt19937 random(seed);
    Bits bits(kRowBytes * kHeight);
    for (uint8_t& byte : bits)
        byte = static_cast<uint8_t>(random());
    return bits;
}
// The image points into the vector, so the functions change the caller's bits in place.
TBM image_over(Bits& bits) {
    return {bits.data(), kRowBytes, kWidth, kHeight, 300, 300, kTypeBilevel, 0, nullptr};
}
// The leftmost pixel is the highest bit: x = 10 is byte 1, shifted by 5.
int pixel(const Bits& bits, int x, int y) {
    return bits[y * kRowBytes + x / 8] >> (7 - x % 8) & 1;
}

// Every start and width of a row, against the same work done pixel by pixel.
TEST(BitRect, ChangesTheRectangleAndNothingElse) {
    constexpr int kTop = 1, kRows = 2;
    Bits source = noise(1);
    const Bits before = noise(2);
    for (int x = 0; x < kWidth; ++x) {
        // Starts at width 0, which must change nothing, and goes up to the right edge.
        for (int width = 0; x + width <= kWidth; ++width) {
            Bits copied = before, reversed = before, cleared = before;
            KRJlib_CopyBWRect(image_over(source), copied.data(), kRowBytes, x, kTop, width, kRows);
            KRJlib_ReverseBWRect(image_over(reversed), x, kTop, width, kRows);
            KRJlib_ClearBWRect(image_over(cleared), x, kTop, width, kRows);
            int black = 0;
            for (int py = 0; py < kHeight; ++py) {
                for (int px = 0; px < kWidth; ++px) {
                    const bool inside =
                        px >= x && px < x + width && py >= kTop && py < kTop + kRows;
                    const int old = pixel(before, px, py);
                    ASSERT_EQ(pixel(copied, px, py), inside ? pixel(source, px, py) : old);
                    ASSERT_EQ(pixel(reversed, px, py), inside ? !old : old);
                    ASSERT_EQ(pixel(cleared, px, py), inside ? 0 : old);
                    // A set bit is a black pixel.
                    black += inside && old;
                }
            }
            Bits page = before;
            ASSERT_EQ(count_black(image_over(page), {x, kTop, width, kRows}), black);
        }
    }
}

TEST(BitRect, CopiesToTheSamePlaceOfACutOut) {
    Bits source = noise(4);
    Bits cut(2 * 2);  // from column 16 and row 1 on
    // Columns 19 to 28 land in bits 3 to 12 of the cut-out, the same places within their bytes.
    KRJlib_CopyBWRect(image_over(source), cut.data(), 2, 19, 1, 10, 2, {19, 1});
    for (int y = 0; y < 2; ++y) {
        for (int x = 0; x < 16; ++x) {
            const int bit = cut[y * 2 + x / 8] >> (7 - x % 8) & 1;
            EXPECT_EQ(bit, x >= 3 && x < 13 ? pixel(source, 16 + x, 1 + y) : 0) << x;
        }
    }
}

TEST(BitRect, EmptyRectanglesDoNothing) {
    Bits bits = noise(3);
    const Bits before = bits;
    KRJlib_ReverseBWRect(image_over(bits), 8, 0, -3, 2);
    KRJlib_ReverseBWRect(image_over(bits), 8, 2, 3, -1);
    EXPECT_EQ(bits, before);
}

TEST(SwapRedAndBlue, KeepsFillerAndOtherTypes) {
    // Two rows of two pixels, each with a seventh byte as filler: 77 and 88 must stay.
    Bits bits = {1, 2, 3, 4, 5, 6, 77, 7, 8, 9, 10, 11, 12, 88};
    TBM image = {bits.data(), 7, 2, 2, 300, 300, kTypeColour, 0, nullptr};
    EXPECT_EQ(KRJlib_swap8x3img(image), 0);
    EXPECT_EQ(bits, (Bits{3, 2, 1, 6, 5, 4, 77, 9, 8, 7, 12, 11, 10, 88}));
    image.type = kTypeGray;
    EXPECT_EQ(KRJlib_swap8x3img(image), -113);
    EXPECT_EQ(bits[0], 3);
}

}  // namespace
}  // namespace nuv
