// Right-angle turns against a plain walk over the pixels. Buffers end with the last pixel, so that
// the address sanitizer sees any byte read or written beyond them.
#include "imageprep/rotate_right_angle.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <vector>

namespace nuv {
namespace {

// Collects the bits from the highest down, so pixels may cross byte borders: at 3 bits, pixel 2
// takes bits 6, 7 and 8. With bits at 1, x is simply a bit position, which the filler check uses.
uint32_t get_pixel(const uint8_t* row, int x, int bits) {
    uint32_t value = 0;
    for (int bit = x * bits; bit < (x + 1) * bits; ++bit) {
        value = value << 1 | (row[bit / 8] >> (7 - bit % 8) & 1);
    }
    return value;
}

struct Place {
    int x, y;
};

/// Where a window's pixel (i, j) belongs in the turned image.
Place turned(int angle, int i, int j, int width, int height) {
    // The turn is counterclockwise: at 90 degrees the top right pixel (width - 1, 0) lands at (0,
    // 0). In a 3 x 2 window pixel (2, 1) goes to (1, 0).
    switch (angle) {
        case 90:
            return {j, width - 1 - i};
        case 180:
            return {width - 1 - i, height - 1 - j};
        case 270:
            return {height - 1 - j, i};
        default:
            return {i, j};
    }
}

class Turning : public testing::TestWithParam<int> {
  protected:
    const int bits_ = GetParam();
    std::minstd_rand random_{7};

    std::vector<uint8_t> noise(size_t size) {
        std::vector<uint8_t> bytes(size);
        for (uint8_t& byte : bytes)
            byte = static_cast<uint8_t>(random_() >> 8);
        return bytes;
    }

    /// Turns a window that starts at (x, 1) and checks every pixel and all filler.
    void check(int angle, int x, int width, int height) {
        const auto source_row = static_cast<int32_t>(packed_row_bytes(x + width, bits_));
        // One row more than the window is high, because the window starts at row 1. The noise
        // before it would show up if a routine ignored the offsets.
        std::vector<uint8_t> source = noise(size_t(source_row) * size_t(height + 1));
        const ImageWindow window{source.data(), source_row, height + 1, x, 1, width, height};

        const int out_width = angle % 180 == 0 ? width : height;
        const int out_height = angle % 180 == 0 ? height : width;
        const auto used = packed_row_bytes(out_width, bits_);
        // Adds 0, 1 or 2 bytes beyond the packed width, so that rows with and without spare bytes
        // both occur.
        const auto out_row = static_cast<int32_t>(used) + height % 3;
        // Starts as noise, so the filler can only be zero if the routine writes it.
        std::vector<uint8_t> out = noise(size_t(out_row) * size_t(out_height));
        ASSERT_EQ(img_rot(window, angle, bits_, out_row, out.data()), 0);

        for (int j = 0; j < height; ++j) {
            for (int i = 0; i < width; ++i) {
                const Place to = turned(angle, i, j, width, height);
                ASSERT_EQ(get_pixel(&out[size_t(to.y) * out_row], to.x, bits_),
                          get_pixel(&source[size_t(j + 1) * source_row], x + i, bits_))
                    << angle << " degrees, " << width << " x " << height << " from " << x << ": "
                    << i << ", " << j;
            }
        }
        for (int y = 0; y < out_height; ++y) {
            // Filler covers the unused bits of the last pixel byte and the spare bytes. Three
            // pixels of 3 bits use 9 bits, so bits 9 to 15 must be zero even without a spare byte.
            for (int bit = out_width * bits_; bit < out_row * 8; ++bit) {
                ASSERT_EQ(get_pixel(&out[size_t(y) * out_row], bit, 1), 0U) << "filler";
            }
        }
    }
};

TEST_P(Turning, PutsEachPixelInItsPlace) {
    for (int width = 1; width <= 70; ++width) {
        // Odd widths meet even heights and even widths odd ones, which halves the work while each
        // size from 1 to 70 still occurs in both directions.
        for (int height = 1 + width % 2; height <= 70; height += 2) {
            // The angle follows from the size, so all four take turns. The second call uses the
            // next quarter turn and starts at column 0 to 8, which shifts the window against the
            // byte borders.
            const int angle = (width / 2 + height / 2) % 4 * 90;
            check(angle, 0, width, height);
            check((angle + 90) % 360, width % 9, width, height);
        }
    }
    for (int angle : {0, 90, 180, 270})
        check(angle, 5, 300, 1100);  // more than one tile
}

TEST_P(Turning, RefusesShortRows) {
    std::vector<uint8_t> source(300), out(300, 0x55);
    // The source rows of 60 bytes hold 17 pixels even at 24 bits, which take 51, so only the
    // output row can be too short.
    const ImageWindow window{source.data(), 60, 5, 0, 0, 17, 5};
    EXPECT_EQ(img_rot(window, 0, bits_, int32_t(packed_row_bytes(17, bits_)) - 1, out.data()), 1);
    // A quarter turn makes the height the output width, so the row must hold 5 pixels, not 17. One
    // byte less is refused, and the output keeps its old contents.
    EXPECT_EQ(img_rot(window, 90, bits_, int32_t(packed_row_bytes(5, bits_)) - 1, out.data()), 1);
    EXPECT_EQ(out, std::vector<uint8_t>(300, 0x55));
}

// At 3 bits, pixels cross byte borders, which none of the other depths do.
INSTANTIATE_TEST_SUITE_P(Depths, Turning, testing::Values(1, 2, 3, 4, 8, 24),
                         testing::PrintToStringParamName());

TEST(TurningMirrored, ReadsTheWindowFromTheBottomUp) {
    // a b c
    // d e f   behind a row and a column that are not part of the window
    std::vector<uint8_t> source{'-', '-', '-', '-', '-', 'a', 'b', 'c', '-', 'd', 'e', 'f'};
    const ImageWindow window{source.data(), 4, 3, 1, 1, 3, 2};
    // At 0 degrees the lower row comes out first. The other results are that flipped image turned
    // counterclockwise: def over abc at 90 degrees reads fc, eb, da.
    const std::pair<int, std::string> cases[] = {
        {0, "defabc"}, {90, "fcebda"}, {180, "cbafed"}, {270, "adbecf"}};
    for (const auto& [angle, expected] : cases) {
        std::string out(6, '\0');
        // The output row is exactly as wide as the turned window, 3 or 2 bytes, so six bytes hold
        // each result without filler.
        const int32_t row = angle % 180 == 0 ? 3 : 2;
        EXPECT_EQ(img_rotVF(window, angle, 8, row, reinterpret_cast<uint8_t*>(out.data())), 0);
        EXPECT_EQ(out, expected) << angle;
    }
    ImageWindow upwards = window;
    // A negative row length is refused with its own code, 2, rather than the 1 given for short
    // rows.
    upwards.bytes_per_line = -4;
    EXPECT_EQ(img_rotVF(upwards, 0, 8, 3, source.data()), 2);
}

}  // namespace
}  // namespace nuv
