// The two shears against a plain model that moves one pixel at a time.
#include "imageprep/deskew.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "imageprep/skew.h"
#include "text_page.h"

namespace nuv {
namespace {

using Moves = std::vector<int>;  // by column (down) or by row (right)

/// Bands of `step`, the middle one at rest; those before it move by +1, +2, ... times `sign`.
Moves staircase(int length, double step, int sign) {
    // Starts as all zeros, so an image shorter than one step stays where it is: count is then 0,
    // and so is each move.
    Moves moves(static_cast<size_t>(length));
    // For 300 columns and a step of 19.08 (3 degrees at equal resolutions) count is 15. The band
    // index runs from 0 to 15 and band 7 rests.
    const int count = static_cast<int>(length / step);
    for (int i = 0; i < length; i++) {
        int band = 0;
        // Each band edge is truncated on its own from a multiple of the step, so rounding errors
        // don't add up. With a step of 19.08 the edges fall at 19, 38, 57 and so on, and columns
        // 133 to 151 are at rest.
        while (band < count && i >= static_cast<int>((band + 1) * step))
            band++;
        // The sequence falls by one per band: +7 in the first and -8 in the last for a count of
        // 15. An odd count therefore leaves one more moving band after the resting one than before
        // it.
        moves[static_cast<size_t>(i)] = sign * (count / 2 - band);
    }
    return moves;
}

// Counts the steps that end strictly inside the length. An exact multiple gives one less than in
// staircase: 300 by steps of 100 makes 2 here and 3 there. A length of one step or less gives 0.
int bilevel_count(int length, double step) {
    return static_cast<int>(std::ceil(length / step)) - 1;
}

/// The same for the byte columns of a 1-bit image, measured from the byte at rest.
Moves bilevel_columns(int width, int height, double step, int sign) {
    const int bytes = (width + 7) / 8, count = bilevel_count(width, step);
    Moves moves(static_cast<size_t>(bytes));
    if (count < 1) return moves;
    // The integer half of count is taken before multiplying, and the product is truncated before
    // the division into bytes. At 300 columns and a step of 19.08 that is 7 steps, column 133,
    // byte 16.
    const int rest = static_cast<int>(count / 2 * step) / 8;
    // Both limits stop the moves at the image's height: j can end one above the limit, so at most
    // at height, where a column has left the image completely and a longer move would look the
    // same.
    const int right = std::min(height - 1, static_cast<int>((width / 8 - rest) * 8 / step) - 1);
    const int left = std::min(height - 1, static_cast<int>(rest * 8 / step));
    for (int b = 0; b < bytes; b++) {
        int j = 0;
        if (b >= rest) {
            // On this side the distance is rounded down to whole bytes. With rest 16 and a step of
            // 19.08, bytes 16 and 17 stay and byte 18 is the first to move. The max with 0 still
            // allows one move when less than a full step remains to the right.
            while (j <= std::max(right, 0) && b >= rest + static_cast<int>((j + 1) * step) / 8)
                j++;
            j = -j;
        } else {
            // Left of the rest there is no second resting band, so counting starts at 1. The
            // distance is rounded up to bytes here: with the same numbers, bytes 13 to 15 move by
            // one and byte 12 by two.
            j = 1;
            while (j <= left && b < rest - (static_cast<int>(j * step) + 7) / 8)
                j++;
        }
        moves[static_cast<size_t>(b)] = sign * j;
    }
    return moves;
}

// Rows have no byte grid, so the edges are exact rows. The result grows downwards, from negative
// above the resting band to positive below it, which is opposite to the order staircase produces.
Moves bilevel_rows(int width, int height, double step, int sign) {
    // The limit on moves comes from the row width rounded up to whole bytes: 203 pixels take 26
    // bytes, so most is 207.
    const int count = bilevel_count(height, step), most = (width + 7) / 8 * 8 - 1;
    Moves moves(static_cast<size_t>(height));
    if (count < 1) return moves;
    // With 200 rows and a step of 19.08, count is 10 and rest is row 95. Rows 95 to 113 stay, and
    // row 114 is the first to move by one.
    const int rest = static_cast<int>(count / 2 * step);
    const int above = std::min(most, static_cast<int>(rest / step));
    const int below = std::min(most, static_cast<int>((height - rest) / step) - 1);
    for (int y = 0; y < height; y++) {
        int k = 0;
        if (y >= rest) {
            while (k <= std::max(below, 0) && y >= rest + static_cast<int>((k + 1) * step))
                k++;
        } else {
            // The row just above the resting band already moves by one. In the example with rest
            // 95, rows 76 to 94 get -1 and row 75 gets -2.
            k = -1;
            while (-k <= above && y < rest - static_cast<int>(-k * step))
                k--;
        }
        moves[static_cast<size_t>(y)] = sign * k;
    }
    return moves;
}

/// One value a pixel.
struct Plane {
    int width, height;
    std::vector<int> pixel;

    // Rows lie one after another without padding, so an index into pixel is also an index into the
    // gray buffer of the same size.
    int& at(int x, int y) { return pixel[static_cast<size_t>(y * width + x)]; }
};

// Moves columns first and rows second. The order matters, because the second pass shifts what the
// first has already displaced, including its fill. Each pass reads from one plane and writes
// another, so no pixel is read after being overwritten. One entry of down covers columns_a_move
// columns: 1 for byte pixels, 8 for bits.
Plane sheared(Plane plane, const Moves& down, int columns_a_move, const Moves& right, int fill) {
    Plane first = plane, second = plane;
    for (int y = 0; y < plane.height; y++) {
        for (int x = 0; x < plane.width; x++) {
            // A positive move goes down, so the pixel comes from that many rows above. Sources
            // outside the plane give the fill value.
            const int from = y - down[static_cast<size_t>(x / columns_a_move)];
            first.at(x, y) = from >= 0 && from < plane.height ? plane.at(x, from) : fill;
        }
    }
    for (int y = 0; y < plane.height; y++) {
        for (int x = 0; x < plane.width; x++) {
            const int from = x - right[static_cast<size_t>(y)];
            second.at(x, y) = from >= 0 && from < plane.width ? first.at(from, y) : fill;
        }
    }
    return second;
}

struct Case {
    int width, height;
    double degrees;
    int x_resolution, y_resolution;
};
// The sizes reach several extremes. At 5 x 5 and 0.01 degrees a step is far longer than the image
// and nothing moves; at 1000 x 30 and 10 degrees the outer columns move by more than the height
// and leave the image.
constexpr Case kCases[] = {
    {300, 200, 3, 1, 1},   {300, 200, -3, 1, 1},      {301, 197, 9.9, 1, 1},
    {77, 400, -9.9, 1, 1}, {400, 77, 0.5, 1, 1},      {10, 300, 1, 1, 1},
    {8, 9, 5, 1, 1},       {303, 205, 4, 200, 400},   {303, 205, -4, 400, 200},
    {5, 5, 0.01, 1, 1},    {203, 300, 7, 1200, 150},  {203, 300, -7, 75, 1200},
    {1000, 30, 10, 1, 1},  {30, 1000, -10, 600, 300},
};

// Turns an angle into step lengths: across is how many columns pass before the vertical move
// changes by one pixel, down how many rows pass before the horizontal one does.
struct Shear {
    double across, down;
    int sign;

    explicit Shear(const Case& c) {
        const double x = c.x_resolution, y = c.y_resolution, angle = c.degrees * kRadian;
        // The resolutions convert the slope into pixels. At 4 degrees with 200 by 400 dots, across
        // is about 7.15 columns and down about 28.6 rows. The steps are kept positive and the
        // direction goes into sign. An angle of 0 would divide by zero, so no case uses it.
        across = std::fabs(x / y / std::tan(angle));
        down = std::fabs(y / x / std::tan(angle));
        sign = angle > 0 ? 1 : -1;
    }
};

TEST(Deskew, BytePixelsEqualThePlainModel) {
    std::minstd_rand random(4);
    for (const Case& c : kCases) {
        Plane plane{c.width, c.height, std::vector<int>(size_t(c.width) * size_t(c.height))};
        for (int& pixel : plane.pixel)
            pixel = static_cast<int>(random() >> 8 & 0xFF);
        const Shear s(c);
        // The rows get the negated sign because staircase falls with the index: for a positive
        // angle upper rows then go left and lower rows go right.
        const Plane expected = sheared(plane, staircase(c.width, s.across, s.sign), 1,
                                       staircase(c.height, s.down, -s.sign), 9);

        std::vector<uint8_t> gray(plane.pixel.begin(), plane.pixel.end()), colour;
        // The three channels are the gray value plus 0, 1 and 2, and the fills 9, 10 and 11 keep
        // the same offsets. One expected plane therefore serves both depths, with 255 + 1 wrapping
        // to 0 on both sides.
        for (int pixel : plane.pixel)
            for (int i = 0; i < 3; i++)
                colour.push_back(static_cast<uint8_t>(pixel + i));
        ASSERT_EQ(OCRDeskewRot_8EX(gray.data(), c.width, c.width, c.height, c.degrees * kRadian, 9,
                                   c.x_resolution, c.y_resolution),
                  0);
        ASSERT_EQ(OCRDeskewRot_24EX(colour.data(), 3 * c.width, c.width, c.height,
                                    c.degrees * kRadian, 9, 10, 11, c.x_resolution, c.y_resolution),
                  0);
        for (size_t i = 0; i < gray.size(); i++) {
            ASSERT_EQ(gray[i], expected.pixel[i]) << c.degrees << " degrees, pixel " << i;
            for (size_t k = 0; k < 3; k++)
                ASSERT_EQ(colour[3 * i + k], static_cast<uint8_t>(expected.pixel[i] + int(k)));
        }
    }
}

TEST(Deskew, BitsEqualThePlainModel) {
    std::minstd_rand random(4);
    for (const Case& c : kCases) {
        // Both fills are needed: with only one, a routine that ignored its fill argument could
        // still match.
        for (const int fill : {0, 1}) {
            TextPage page(1, c.width, c.height);
            Plane plane{c.width, c.height, {}};
            for (int y = 0; y < c.height; y++) {
                for (int x = 0; x < c.width; x++) {
                    plane.pixel.push_back(static_cast<int>(random() >> 12 & 1));
                    if (plane.pixel.back()) page.blacken(x, y);
                }
            }
            const Shear s(c);
            // Columns move in groups of 8, one byte at a time. The row moves take the sign
            // unchanged, unlike in the byte test, because bilevel_rows already rises with the row.
            Plane expected = sheared(plane, bilevel_columns(c.width, c.height, s.across, s.sign), 8,
                                     bilevel_rows(c.width, c.height, s.down, s.sign), fill);
            ASSERT_EQ(OCRDeskewRot_1EX(page.data.data(), page.row_bytes, c.width, c.height,
                                       c.degrees * kRadian, fill, c.x_resolution, c.y_resolution),
                      0);
            for (int y = 0; y < c.height; y++) {
                // Only the pixels inside the width are compared; the spare bits at the end of a
                // row may hold anything.
                for (int x = 0; x < c.width; x++) {
                    const size_t byte = size_t(y) * size_t(page.row_bytes) + size_t(x / 8);
                    ASSERT_EQ(page.data[byte] >> (7 - x % 8) & 1, expected.at(x, y))
                        << c.width << " x " << c.height << ", " << c.degrees << " degrees: " << x
                        << ", " << y;
                }
            }
        }
    }
}

TEST(Deskew, StraightensAMeasuredPage) {
    for (const double degrees : {-3.0, 3.0}) {
        TextPage page = text_page(200, degrees, false);
        // The page is captured by reference, so the second call measures the page after it was
        // turned in place.
        const auto measure = [&] {
            double angle = 0;
            EXPECT_EQ(OCRSkew_Detect(page.data.data(), page.row_bytes, page.width, page.height, 200,
                                     &angle),
                      0);
            return angle;
        };
        // Turning by the negative of the measured angle cancels the slant. The measurement is an
        // argument, so it is complete before the pixels start to move.
        OCRDeskewRot_1(page.data.data(), page.row_bytes, page.width, page.height, -measure(), 0);
        EXPECT_NEAR(measure() / kRadian, 0, 0.2);
    }
}

TEST(Deskew, RefusesMoreThanTenDegreesAndBadArguments) {
    const std::vector<uint8_t> before(60 * 100, 0x5A);
    const struct {
        double degrees;
        int result;
    } angles[] = {{10, 0}, {-10, 0}, {10.001, 2}, {-10.001, 2}, {0, 0}, {1e-8, 0}};
    for (const auto& a : angles) {
        // Uses the constant itself for +10, so that the limit is met exactly whatever the
        // conversion from degrees rounds to.
        const double angle = a.degrees == 10 ? kMaxSkew : a.degrees * kRadian;
        std::vector<uint8_t> bits = before, gray = before, colour = before;
        // The same 6000 bytes serve as 480 bits, 60 gray pixels or 20 colour pixels a row, always
        // 60 bytes by 100 rows.
        EXPECT_EQ(OCRDeskewRot_1(bits.data(), 60, 480, 100, angle, 0), a.result) << a.degrees;
        EXPECT_EQ(OCRDeskewRot_8(gray.data(), 60, 60, 100, angle, 0), a.result) << a.degrees;
        EXPECT_EQ(OCRDeskewRot_24(colour.data(), 60, 20, 100, angle, 0, 0, 0), a.result)
            << a.degrees;
        // Only the two angles of exactly 10 degrees may change the image. Those beyond are refused
        // before anything is written, while 0 and 1e-8 succeed without moving a pixel.
        const bool untouched = std::fabs(a.degrees) != 10;
        EXPECT_EQ(bits == before, untouched) << a.degrees;
        EXPECT_EQ(gray == before, untouched) << a.degrees;
        EXPECT_EQ(colour == before, untouched) << a.degrees;
    }
    std::vector<uint8_t> data = before;
    EXPECT_EQ(OCRDeskewRot_1(nullptr, 60, 480, 100, 0.1, 0), 1);
    // One pixel more than fits in 60 bytes: 481 bits need 61 bytes, as do 61 gray pixels, and 21
    // colour pixels need 63. The last call has enough bytes but a vertical resolution of 0.
    EXPECT_EQ(OCRDeskewRot_1(data.data(), 60, 481, 100, 0.1, 0), 1);
    EXPECT_EQ(OCRDeskewRot_8(data.data(), 60, 61, 100, 0.1, 0), 1);
    EXPECT_EQ(OCRDeskewRot_24(data.data(), 60, 21, 100, 0.1, 0, 0, 0), 1);
    EXPECT_EQ(OCRDeskewRot_8EX(data.data(), 60, 60, 100, 0.1, 0, 200, 0), 1);
}

}  // namespace
}  // namespace nuv
