// Turning and straightening pages: geometry, background and palette of the new image.
#include "correction/correction.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "common/image.h"
#include "imageprep/text_page.h"

namespace nuv {
namespace {

/// A dark 8-bit palette page, whose white is entry 3.
struct PalettePage {
    std::vector<uint8_t> bytes = std::vector<uint8_t>(60 * 40, 1);
    std::vector<uint8_t> palette = std::vector<uint8_t>(256 * 4, 0);
    TBM image{bytes.data(), 60, 60, 40, 300, 300, kTypePalette8, 4, palette.data()};

    PalettePage() { std::fill_n(&palette[3 * 4], 3, uint8_t{255}); }
};

TEST(Correct, PaletteLiesInTheNewImage) {
    PalettePage page;
    page.bytes[59] = 2;               // top right
    page.image.palette_count = 1000;  // more than indices can name
    TBM out{};
    ASSERT_EQ(0, KZ_TBMcorrect(&page.image, &out, 0.0, 90, 0));
    const PageImage owned = PageImage::adopt(out);
    EXPECT_EQ(40, out.width);
    EXPECT_EQ(60, out.height);
    EXPECT_EQ(2, pixels(out)[0]);
    EXPECT_EQ(256u, out.palette_count);
    ASSERT_EQ(pixels(out) + 40 * 60, out.palette);
    EXPECT_EQ(255, static_cast<uint8_t*>(out.palette)[3 * 4]);
}

TEST(Correct, UncoveredCornersTakeTheBrightestColour) {
    PalettePage page;
    // The second page is sheared, since its pixels are no squares.
    for (const int y_res : {300, 600}) {
        page.image.y_res = y_res;
        TBM out{};
        ASSERT_EQ(0, KZ_TBMcorrect(&page.image, &out, 0.1, 270, 1));
        const PageImage owned = PageImage::adopt(out);
        EXPECT_EQ(y_res, out.x_res);
        EXPECT_EQ(300, out.y_res);
        EXPECT_EQ(3, pixels(out)[0]);
        EXPECT_EQ(1, pixels(out)[30 * 40 + 20]);
    }
}

TEST(Correct, RefusalLeavesNoPixels) {
    PalettePage page;
    TBM out{};
    out.data = &page;
    EXPECT_EQ(-104, KZ_TBMcorrect(&page.image, &out, 0.0, 45, 0));
    EXPECT_EQ(nullptr, out.data);
    EXPECT_EQ(-104, KZ_TBMcorrect(&page.image, &out, std::nan(""), 0, 0));
    TBM short_rows = page.image;
    for (const int row : {59, -59}) {
        short_rows.bytes_per_line = row;
        EXPECT_EQ(-104, KZ_TBMcorrect(&short_rows, &out, 0.0, 0, 0));
    }
    page.image.y_res = 600;
    EXPECT_EQ(-3, KZ_TBMcorrect(&page.image, &out, 0.5, 0, 0));  // too far to shear
    EXPECT_EQ(nullptr, out.data);
}

TBM page_image(TextPage& page) {
    return {page.data.data(), page.row_bytes, page.width, page.height, 300, 300, kTypeBilevel, 0,
            nullptr};
}

// Turned by the rules, the text would come out more askew than it was.
TEST(Detect, TextAndRulesThatDisagree) {
    TextPage page = text_page(300, -2, false);
    for (const double at : {0.25, 0.5, 0.75})
        for (int x = 0; x < page.width; x++)
            for (int i = 0; i < 6; i++)
                page.blacken(x,
                             int(at * page.height - std::tan(kRadian) * (x - page.width / 2)) + i);
    const TBM image = page_image(page);
    double skew = 1;
    EXPECT_EQ(KZ_TBMDocDetect(image, nullptr, &skew, 0), 101);
    EXPECT_EQ(skew, 0.0);
}

TEST(Detect, MeasurementsThatContradictEachOther) {
    TextPage page = text_page(300, -2, false);
    const TBM image = page_image(page);
    double skew = -2 * kRadian;
    EXPECT_EQ(DocDetect(image, &skew, nullptr, true), 101);
    EXPECT_EQ(skew, 0.0);
}

/// The cells of a table without its rules: too little text to measure, enough to tell whether an
/// earlier measurement is right.
TextPage cells(double skew, int bottom = 2100) {
    TextPage page(300, 1800, 2400);
    const double cosine = std::cos(skew), sine = std::sin(skew);
    for (int y = 300; y < bottom; y++) {
        for (int x = 200; x < 1600; x++) {
            const double along = x * cosine + y * sine, across = y * cosine - x * sine;
            if (std::fmod(along, 420) < 84 && std::fmod(across, 180) < 60 &&
                text_ink(300, along, across))
                page.blacken(x, y);
        }
    }
    return page;
}

TEST(Detect, SparseTextHasTheLastWord) {
    constexpr double kFirstFailed = 10.0;
    const struct {
        double skew, first, found;  // in degrees
        int result;
    } cases[] = {{3, 3, 3, 0}, {3, -3, 0, 101}, {3, 8, 0, 101}, {0, 3, 0, 101}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.first);
        TextPage page = cells(c.skew * kRadian);
        double skew = c.first * kRadian;
        EXPECT_EQ(DocDetect(page_image(page), &skew, nullptr, true), c.result);
        EXPECT_NEAR(skew, c.found * kRadian, 1e-9);
    }

    // A single row is too low to be measured at all.
    TextPage row = cells(3 * kRadian, 440);
    double row_skew = 3 * kRadian;
    EXPECT_EQ(DocDetect(page_image(row), &row_skew, nullptr, true), 0);
    EXPECT_NEAR(row_skew, 3 * kRadian, 1e-9);
    // Nor does it tell the direction: the detector, which is missing here, isn't asked.
    int32_t direction = 0;
    EXPECT_EQ(DocDetect(page_image(row), &row_skew, &direction, true), NUV_SKEW_NO_TEXT);
    EXPECT_NEAR(row_skew, 3 * kRadian, 1e-9);

    // Where both measurements failed, or the first was wrong, the page as it was may tell.
    TextPage page = cells(3 * kRadian), uncleaned = text_page(300, -3, false);
    const TBM before = page_image(uncleaned);
    double skew = kFirstFailed;
    EXPECT_EQ(DocDetect(page_image(page), &skew, nullptr, true), 101);
    for (const double first : {kFirstFailed, 0.0, -3 * kRadian}) {
        skew = first;
        EXPECT_EQ(DocDetect(page_image(page), &skew, nullptr, true, &before), 0);
        EXPECT_NEAR(skew, 3 * kRadian, 0.002);
    }
}

TEST(Detect, ACopyIsStraightenedWhenThePageIsToStay) {
    TextPage page = text_page(300, -2, false);
    const std::vector<uint8_t> before = page.data;
    const TBM image = page_image(page);
    for (const bool in_place : {false, true}) {
        double skew = 3;
        int32_t direction;
        EXPECT_EQ(DocDetect(image, &skew, &direction, in_place), -1);  // no direction plug-in
        EXPECT_NEAR(skew, 2 * kRadian, 0.002);
        EXPECT_EQ(page.data != before, in_place);
    }
}

}  // namespace
}  // namespace nuv
