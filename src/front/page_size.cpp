// Whether a page's size and resolution make sense together, and how large its buffer must be.
#include <algorithm>

#include "compact/compact.h"
#include "front/page_bitmap.h"
#include "front/page_road.h"
#include "front/setup.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr int32_t kAssumedResolution = 96;
constexpr int32_t kHighestResolution = 0xFFFF;  // that a stored page can tell
constexpr int64_t kLongestInches = 200;

// A page with an impossible resolution is taken to be a sheet of 33/2 by 23/2 inches.
constexpr int64_t kSheetLong = 33;
constexpr int64_t kSheetShort = 23;

// From here on a halved background is used, so the resolution must divide by two.
constexpr int32_t kLowestHalvedResolution = 151;

constexpr size_t kMegabyte = 1 << 20;

/// A resolution that no stored page can tell counts as missing.
int32_t known_resolution(int32_t resolution) {
    return resolution > 0 && resolution <= kHighestResolution ? resolution : 0;
}

void fit_sheet(int64_t width, int64_t height, int32_t& x_res, int32_t& y_res) {
    int64_t x = x_res, y = y_res;
    if (x == y) {
        const int64_t long_side = std::max(width, height), short_side = std::min(width, height);
        int64_t r = long_side * 2 / kSheetLong;
        if (r * kSheetShort < short_side * 2) r = short_side * 2 / kSheetShort;
        x = y = r;
    } else if (width * y <= height * x) {  // at least as tall as wide
        const int64_t r = height * 2 / kSheetLong;
        if (x * r * kSheetShort < width * y * 2) {
            const int64_t new_x = width * 2 / kSheetShort;
            y = y * new_x / x;
            x = new_x;
        } else {
            x = x * r / y;
            y = r;
        }
    } else {
        const int64_t r = width * 2 / kSheetLong;
        if (y * r * kSheetShort < height * x * 2) {
            const int64_t new_y = height * 2 / kSheetShort;
            x = x * new_y / y;
            y = new_y;
        } else {
            y = y * r / x;
            x = r;
        }
    }
    x_res = static_cast<int32_t>(std::clamp<int64_t>(x, 1, kHighestResolution));
    y_res = static_cast<int32_t>(std::clamp<int64_t>(y, 1, kHighestResolution));
}

}  // namespace

int checksize(int32_t width, int32_t height, int32_t& x_res, int32_t& y_res) {
    x_res = known_resolution(x_res);
    y_res = known_resolution(y_res);
    const bool missing = x_res == 0 || y_res == 0;
    if (x_res == 0) x_res = y_res;
    if (x_res == 0) x_res = kAssumedResolution;
    if (y_res == 0) y_res = x_res;

    if (x_res * kLongestInches >= width && y_res * kLongestInches >= height) return missing;
    fit_sheet(width, height, x_res, y_res);
    return 1;
}

int KZ_TBMchecksize(TBM& image, uint32_t page_type) {
    const int changed = checksize(image.width, image.height, image.x_res, image.y_res);
    // Unequal resolutions never meet a halved background, and made equal they would squeeze the
    // page.
    if (!changed && page_type == NUV_PAGE_COMPACT && image.x_res == image.y_res &&
        image.x_res >= kLowestHalvedResolution && image.x_res % 2 != 0 &&
        (nuvcv2_mode[kModeCompactFlags] & kCompactHalveBackground)) {
        ++image.x_res;
        ++image.y_res;
    }
    return changed;
}

size_t getsize_tbm(const TBM& image, int& page_type, uint32_t compression) {
    const bool composed = page_type == NUV_PAGE_COMPACT || page_type == NUV_PAGE_LAYERS;
    if (composed && image.x_res != image.y_res) page_type = NUV_PAGE_IMAGE;
    if (page_type == NUV_PAGE_TEXT) return 2 * kMegabyte;

    size_t pixels = pixel_bytes(image);
    switch (image.type) {
        case kTypeGray:
        case kTypeColour: {
            const bool jpeg = page_type == NUV_PAGE_IMAGE &&
                              (compression_for(image, compression) & NUV_COMPRESS_JPEG);
            if (page_type == NUV_PAGE_COMPACT)
                pixels /= 32;
            else if (page_type == NUV_PAGE_LAYERS || jpeg)
                pixels /= image.type == kTypeGray ? 4 : 6;
            if (jpeg) page_type = kJpegFirst;
            break;
        }
        case kTypeBilevel:
        case kTypePalette4:
        case kTypePalette8:
            page_type = NUV_PAGE_IMAGE;
            break;
        default:  // the page maker refuses it with its own code
            pixels = 0;
    }
    return std::max(pixels + 2 * kMegabyte, 8 * kMegabyte);
}

}  // namespace nuv
