// Free rotation against a plain model: every destination pixel on its own, traced back with the
// same fixed-point sums, without runs, boxes or tiles.
#include "imageprep/free_rotate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "text_page.h"

namespace nuv {
namespace {

// The value 1 in fixed point with 15 fraction bits, which is why products of a value and a weight
// are shifted right by 15.
constexpr int64_t kOne = 32768;

// Describes one routine to the shared tests. The type of turn is taken from free_rotate1, so each
// routine in the table must have the same signature.
struct Routine {
    const char* name;
    decltype(&free_rotate1) turn;
    int bits;
    bool smooth;
    // Positions are rounded toward zero, so that up to a pixel before column or row 0 counts as it.
    bool from_zero;
};
constexpr Routine kRoutines[] = {
    {"1", free_rotate1, 1, false, false},    {"1s", free_rotate1s, 1, true, false},
    {"8", free_rotate8, 8, false, false},    {"8s", free_rotate8s, 8, true, false},
    {"16", free_rotate16, 16, false, false}, {"24", free_rotate24, 24, false, false},
    {"24s", free_rotate24s, 24, true, true},
};

struct Image {
    std::vector<uint8_t> data;
    ImageWindow window;

    /// Its buffer ends with the window, so that the sanitizer sees any byte read beyond.
    Image(int x, int y, int width, int height, int bits) {
        // The buffer starts at pixel (0, 0) and not at the window, so a row has to hold x + width
        // pixels and there are y + height rows.
        const size_t row = packed_row_bytes(x + width, bits);
        data.resize(row * static_cast<size_t>(y + height));
        // The window points into this object's own vector. A copied Image keeps a pointer to the
        // buffer of the original until it is set anew.
        window = {data.data(), static_cast<int32_t>(row), 0, x, y, width, height};
    }
    // A set bit reads as 255, so that the interpolation below works alike for bits and bytes. For
    // 1-bit images the byte argument has no effect.
    int value(int64_t x, int64_t y, int bits, int byte) const {
        const uint8_t* row = window.data + y * window.bytes_per_line;
        if (bits == 1) return (row[x / 8] >> (7 - x % 8) & 1) * 255;
        return row[x * bits / 8 + byte];
    }
    // Bits are set from 128 up. Halfway between 255 and 0 the blend is 255 * 16384 >> 15 = 127,
    // which clears the bit.
    void set(int64_t x, int64_t y, int bits, int byte, int value) {
        uint8_t* row = window.data + y * window.bytes_per_line;
        if (bits != 1)
            row[x * bits / 8 + byte] = static_cast<uint8_t>(value);
        else if (value >= 128)
            row[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        else
            row[x / 8] &= static_cast<uint8_t>(~(0x80 >> x % 8));
    }
};

void model(const Routine& r, const Image& from, Image& to, PixelPoint c, PixelPoint d,
           double angle) {
    // The angle is negated because the walk goes from destination to source. Sine and cosine are
    // cut toward zero here, and the results match bit for bit only if the routines cut them the
    // same way.
    const auto sine = static_cast<int64_t>(kOne * std::sin(-angle));
    const auto cosine = static_cast<int64_t>(kOne * std::cos(-angle));
    const ImageWindow &s = from.window, &t = to.window;
    // Counting from 1 keeps the positions of all inside pixels positive.
    const int base = r.from_zero ? 0 : 1;
    for (int64_t y = t.y; y < t.y + t.height; y++) {
        for (int64_t x = t.x; x < t.x + t.width; x++) {
            // The point d maps to the middle of pixel c, because of the added half. At 90 degrees
            // sine is -32768 and cosine 0, so the pixel right of d reads the one below c.
            const int64_t u =
                (x - d.x) * cosine + (y - d.y) * sine + (c.x + base) * kOne + kOne / 2;
            const int64_t v =
                (d.x - x) * sine + (y - d.y) * cosine + (c.y + base) * kOne + kOne / 2;
            // Division truncates toward zero. A position a quarter pixel before column 0 becomes
            // 24576 / 32768 - 1 = -1 with base 1 and is outside; with base 0 it is -8192 / 32768 =
            // 0 and counts as column 0.
            const int64_t column = u / kOne - base, row = v / kOne - base;
            if (column < s.x || column >= s.x + s.width || row < s.y || row >= s.y + s.height)
                continue;
            // The last column and row of the window have no neighbour to blend with, even if the
            // buffer went on, so the missing direction is left out of the sum.
            const bool last_column = column == s.x + s.width - 1,
                       last_row = row == s.y + s.height - 1;
            // The mask takes the low 15 bits, also of a negative position: -8192 gives a fraction
            // of 24576 although its column was rounded to 0.
            const int64_t fx = u & (kOne - 1), fy = v & (kOne - 1);
            for (int byte = 0; byte < std::max(1, r.bits / 8); byte++) {
                const auto at = [&](int right, int down) -> int64_t {
                    return from.value(column + right, row + down, r.bits, byte);
                };
                int64_t value;
                if (!r.smooth || (last_column && last_row)) {
                    value = at(0, 0);
                } else if (last_column) {
                    value = (at(0, 0) * (kOne - fy) + at(0, 1) * fy) >> 15;
                } else if (last_row) {
                    value = (at(0, 0) * (kOne - fx) + at(1, 0) * fx) >> 15;
                } else {
                    // Each weight is cut to 15 bits before the sum, and this order shows in the
                    // result. With both fractions at 1 the weights are 32766, 0, 0 and 0, so four
                    // neighbours of 255 give 254.
                    value = (at(0, 0) * ((kOne - fy) * (kOne - fx) >> 15) +
                             at(1, 0) * ((kOne - fy) * fx >> 15) +
                             at(0, 1) * ((kOne - fx) * fy >> 15) + at(1, 1) * (fx * fy >> 15)) >>
                            15;
                }
                to.set(x, y, r.bits, byte, static_cast<int>(value));
            }
        }
    }
}

class FreeRotation : public testing::TestWithParam<Routine> {
  protected:
    // Built anew for each test and routine with the same seed, so a failing round can be repeated.
    std::mt19937 random_{3};

    int below(int n) { return static_cast<int>(random_() % static_cast<unsigned>(n)); }

    /// Blobs of a few pixels: flat places, edges and single pixels.
    void fill(Image& image) {
        int value = 0, left = 0;
        for (uint8_t& byte : image.data) {
            // The count is tested before it is lowered, so a drawn value of 0 gives a run of one
            // byte and 5 gives a run of six.
            if (left-- == 0) {
                left = below(6);
                // A third of the runs take any value; the rest are 0 or 255, which gives hard
                // edges in byte images and solid areas in bilevel ones.
                value = below(3) == 0 ? below(256) : below(2) * 255;
            }
            byte = static_cast<uint8_t>(value);
        }
    }

    // Takes the destination by value, since each call needs its own background and the callers
    // reuse theirs.
    void check(const Image& from, Image to, PixelPoint c, PixelPoint d, double degrees) {
        Image expected(to.window.x, to.window.y, to.window.width, to.window.height,
                       GetParam().bits);
        fill(to);  // the background stays where nothing lands
        expected.data = to.data;
        // The copied window still points to the caller's buffer; without this the routine would
        // write there and the comparison would see only background.
        to.window.data = to.data.data();
        model(GetParam(), from, expected, c, d, degrees * kRadian);
        ASSERT_EQ(GetParam().turn(from.window, to.window, c, d, degrees * kRadian), 0);
        // Compares the complete buffers, so a write outside the window fails as well.
        ASSERT_TRUE(to.data == expected.data)
            << GetParam().name << ": " << degrees << " degrees, " << from.window.width << " x "
            << from.window.height << " to " << to.window.width << " x " << to.window.height;
    }
};

TEST_P(FreeRotation, EqualsThePlainModel) {
    const int bits = GetParam().bits;
    for (int round = 0; round < 300; round++) {
        Image from(below(20), below(5), 1 + below(round % 3 ? 60 : 300), 1 + below(60), bits);
        fill(from);
        const Image to(below(20), below(5), 1 + below(round % 3 ? 80 : 300), 1 + below(80), bits);
        // Any angle, and small ones around each quarter turn.
        double degrees = below(720000) / 1000.0 - 360;
        // Odd rounds stay within 15 degrees of a multiple of 90. Rounds divisible by 10 then
        // replace the angle by an exact multiple, where sine or cosine vanishes.
        if (round % 2) degrees = 90 * (below(8) - 4) + below(30000) / 1000.0 - 15;
        if (round % 10 == 0) degrees = 90 * (below(8) - 4);
        // Both fixed points lie inside their windows, so at least the pixel at d always finds a
        // source.
        const PixelPoint c{from.window.x + below(from.window.width),
                           from.window.y + below(from.window.height)};
        const PixelPoint d{to.window.x + below(to.window.width),
                           to.window.y + below(to.window.height)};
        check(from, to, c, d, degrees);
        // A failed ASSERT only leaves check, so the loop has to stop itself.
        if (HasFatalFailure()) return;
    }
}

// Nearly a degree moves the far end of a long page by more than the margin around its box.
TEST_P(FreeRotation, LosesNothingAtTheEdgesOfLongPages) {
    const int bits = GetParam().bits;
    Image tall(0, 0, 40, 5000, bits), wide(0, 0, 5000, 40, bits);
    fill(tall);
    fill(wide);
    const PixelPoint tall_centre{20, 2500}, wide_centre{2500, 20};
    const PixelPoint upright{100, 2500}, lying{2500, 100};
    const Image tall_room(0, 0, 200, 5000, bits), wide_room(0, 0, 5000, 200, bits);
    // Each is 0.99 degrees short of a multiple of 180, so tall stays tall. Over half the length of
    // 2500 pixels that shifts the end by about 43 pixels; with the half width of 20 it still fits
    // the 100 on each side.
    for (const double degrees : {-0.99, -180.99, 179.01}) {
        check(tall, tall_room, tall_centre, upright, degrees);
        check(wide, wide_room, wide_centre, lying, degrees);
    }
    // Close to a quarter turn the long side changes direction, so each image goes into the room of
    // the other shape.
    for (const double degrees : {-90.99, 89.01}) {
        check(tall, wide_room, tall_centre, lying, degrees);
        check(wide, tall_room, wide_centre, upright, degrees);
    }
}

INSTANTIATE_TEST_SUITE_P(AllRoutines, FreeRotation, testing::ValuesIn(kRoutines),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace nuv
