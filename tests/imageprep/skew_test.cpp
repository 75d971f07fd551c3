// Skew measured on drawn pages of known angle.
#include "imageprep/skew.h"

#include <gtest/gtest.h>

#include <cstring>

#include "imageprep/skew/run.h"
#include "text_page.h"

namespace nuv {
namespace {

int detect(const TextPage& page, double* angle) {
    return OCRSkew_Detect(page.data.data(), page.row_bytes, page.width, page.height, page.dpi,
                          angle);
}

TEST(Skew, FindsKnownAnglesInBothWritingDirections) {
    for (const bool vertical : {false, true}) {
        for (const double degrees : {-4.0, -1.5, -0.5, 0.0, 0.5, 1.5, 4.0}) {
            const TextPage page = text_page(200, degrees, vertical);
            // The two start values differ, so the comparison below can't succeed by both being
            // left as they were.
            double angle = 99, again = 98;
            ASSERT_EQ(detect(page, &angle), 0) << degrees << " degrees, vertical " << vertical;
            EXPECT_NEAR(angle / kRadian, degrees, 0.1) << "vertical " << vertical;
            ASSERT_EQ(detect(page, &again), 0);
            // Compares the bytes of the doubles, so even a difference in the last bit between two
            // runs on the same page fails.
            EXPECT_EQ(std::memcmp(&angle, &again, sizeof angle), 0) << "the second run differs";
        }
    }
}

// Lines of 30 rows with 20 white ones between them, further along by more than half the white.
TEST(Skew, FollowsLinesOverTheWhiteBetweenThem) {
    for (const bool vertical : {false, true}) {
        // The run gets no pixels, only sizes and resolutions, since the two profiles are passed in
        // directly.
        skew::Run run({nullptr, 400, 3200, 3200, 300, 300}, vertical);
        const int n = run.entries();
        for (int moved = 0; moved <= 21; moved++) {
            std::vector<skew::Profile> first(n), second(n);
            for (int i = 0; i < n; i++) {
                first[i] = i % 50 < 30;
                // The second profile has the same pattern of 50 entries, moved entries earlier. At
                // 21 this is more than the 20 white ones, so a line already overlaps its
                // neighbour's old place.
                second[i] = (i + moved) % 50 < 30;
            }
            double slope = 99;
            skew::ShiftLimits limits;
            const int result = skew::get_skew_param(run, 0, first.data(), second.data(), &slope,
                                                    &limits, skew::kTextRatio);
            // Shifts of up to 4 entries are reported as small, larger ones as plainly accepted;
            // the slope is exact in both cases.
            EXPECT_EQ(result, moved <= 4 ? skew::kAcceptedSmall : skew::kAccepted) << moved;
            EXPECT_DOUBLE_EQ(slope, double(moved) / run.delta_0) << moved;
        }
    }
}

// Ink everywhere: only margins narrow the area.
TEST(Skew, RegionLosesMarginsAsAsked) {
    constexpr int kSide = 800;
    // A bit pattern of 0x55 in each byte leaves no white edge that could be trimmed, so any change
    // to the area comes from the margins.
    const std::vector<uint8_t> ink(kSide * kSide / 8, 0x55);
    for (const int resolution : {100, 300}) {
        const skew::Page page{ink.data(), kSide / 8, kSide, kSide, resolution, resolution};
        // Starts each call with the full area, because ocrGetRegion narrows the rectangle it is
        // given.
        const auto top = [&](skew::Margins margins) {
            AreaRect area{0, 0, kSide, kSide};
            EXPECT_EQ(skew::ocrGetRegion(page, &area, margins), 0);
            return area.y;
        };
        EXPECT_EQ(top(skew::Margins::kAlways), 64);
        EXPECT_EQ(top(skew::Margins::kNever), 0);
        // What counts as large is measured in inches, not pixels: 800 pixels are 8 inches at 100
        // dots and lose 64 rows, but under 3 inches at 300 and lose none.
        EXPECT_EQ(top(skew::Margins::kLargePages), resolution == 100 ? 64 : 0);
    }
    AreaRect none{5, 5, 1, 1};
    // An empty page is enough here, and the given area comes back with its position unchanged.
    EXPECT_EQ(skew::ocrGetRegion({}, &none, skew::Margins::kAsGiven), 0);
    EXPECT_EQ(none.x, 5);
    const skew::TraceStep walk[] = {{9, 0, 0}, {1, 0, 0}, {2, 0, 0}, {9, 0, 0}};
    // The result is the mean of 1 and 2: neither 9 at the ends of the walk enters it.
    EXPECT_EQ(skew::get_average(walk, 4), 1.5);
}

TEST(Skew, BlackScannerBordersDontCount) {
    TextPage page = text_page(200, 2, false);
    // Paints black bars of different widths on all four sides. They are straight while the text
    // slants by 2 degrees, so counting them would pull the result toward 0.
    for (int y = 0; y < page.height; y++)
        for (int x = 0; x < page.width; x++)
            if (x < 60 || y < 70 || x >= page.width - 50 || y >= page.height - 40)
                page.blacken(x, y);
    double angle = 0;
    ASSERT_EQ(detect(page, &angle), 0);
    EXPECT_NEAR(angle / kRadian, 2, 0.2);
}

TEST(Skew, TellsAnglesBeyondTenDegrees) {
    for (const double degrees : {-12.0, 12.0}) {
        const TextPage page = text_page(200, degrees, false);
        double angle = 0;
        // Beyond the limit the call reports a special result but still writes the angle, which is
        // why it is checked as well, with a wider tolerance.
        EXPECT_EQ(detect(page, &angle), kSkewBeyondLimit);
        EXPECT_NEAR(angle / kRadian, degrees, 0.5);
        // The EX variant tells the two directions apart, where the plain one has a single code for
        // both.
        EXPECT_EQ(OCRSkew_DetectEX(page.data.data(), page.row_bytes, page.width, page.height, 200,
                                   200, &angle),
                  degrees > 0 ? kSkewAboveLimit : kSkewBelowLimit);
    }
}

// 149 inches square: the area in measuring units passes 32 bits.
TEST(Skew, VeryLargePageOfLowResolution) {
    constexpr int kSide = 11200, kDpi = 75, kPitch = 40, kLetterHeight = 16;
    TextPage page(kDpi, kSide, kSide);
    for (int y = 0; y < kSide; y++) {
        // Leaves 24 of each 40 rows white as the gap between lines.
        if (y % kPitch >= kLetterHeight) continue;
        // Each seventh byte is white like a space between words. The others are six black pixels
        // with a white one on either side, so letters don't touch. All lines are level, hence the
        // exact 0 below.
        for (int b = 0; b < page.row_bytes; b++)
            page.data[size_t(y) * size_t(page.row_bytes) + size_t(b)] = b % 7 == 0 ? 0 : 0x7E;
    }
    double angle = 1;
    EXPECT_EQ(detect(page, &angle), 0);
    EXPECT_EQ(angle, 0.0);
}

TEST(Skew, AnswersWhyNothingWasMeasured) {
    const TextPage blank(200, 1200, 1600);
    const TextPage text = text_page(200, 1, false);
    const uint8_t* data = text.data.data();
    // The sizes sit just past a limit where there is one: 1200 pixels need 150 bytes, so 149 is
    // too short, and 90 rows at 200 dots are 0.45 inch. The two low strips start at row 600 of the
    // text page.
    const struct {
        const char* what;
        const uint8_t* data;
        int row_bytes, width, height, resolution, result;
    } cases[] = {
        {"blank page", blank.data.data(), blank.row_bytes, 1200, 1600, 200, kSkewUnstable},
        {"no data", nullptr, 150, 1200, 1600, 200, kSkewBadArgument},
        {"no resolution", data, 150, 1200, 1600, 0, kSkewBadArgument},
        {"rows too short", data, 149, 1200, 1600, 200, kSkewBadArgument},
        {"under half an inch high", data + 150 * 600, 150, 1200, 90, 200, kSkewRegionSmall},
        {"lower than a window", data + 150 * 600, 150, 1200, 160, 200, kSkewAreaTooSmall},
    };
    for (const auto& c : cases) {
        // Starts at 1, so the 0 expected afterwards must have been written by the call, also when
        // it refuses its arguments.
        double angle = 1;
        EXPECT_EQ(OCRSkew_Detect(c.data, c.row_bytes, c.width, c.height, c.resolution, &angle),
                  c.result)
            << c.what;
        EXPECT_EQ(angle, 0.0) << c.what;
    }
}

}  // namespace
}  // namespace nuv
