// Detecting a page's skew and direction.
//
// Both are read off a clean page: only text blocks, each binarised by its own threshold, all else
// white. The skew is measured twice, before and after that cleaning, and the smaller measurement
// counts. A few words in columns, as on an invoice without its rules, can mislead the measurement
// or be too little for it. So the lines of the clean page have the last word: they can confirm the
// first measurement where the second failed, and show that a page lies level after all. The
// direction plug-in then sees the page straightened.
#include <bit>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "correction/correction.h"
#include "correction/direction_plugin.h"
#include "correction/second_pass.h"
#include "imageprep/binarise.h"
#include "imageprep/deskew.h"
#include "imageprep/skew.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr double kNotMeasured = 3.141592653589793;
constexpr double kFirstFailed = 10.0;
constexpr double kSmallestSkew = 0.0017453292519943296;  // 0.1 degree
constexpr double kClearSkew = 5 * kSmallestSkew;

constexpr int32_t kCannotTell = 999;

/// Measures the skew, positive for content turned clockwise; 0.0 on failure.
int GetSkew(const TBM& page, double* angle) {
    if (page.type != kTypeBilevel) return NUV_ERR_ARGUMENT;
    const int result = OCRSkew_Detect(pixels(page), page.bytes_per_line, page.width, page.height,
                                      page.x_res, angle);
    if (result == 0) {
        *angle = -*angle;
        return 0;
    }
    *angle = 0.0;
    switch (result) {
        case kSkewBadArgument:
            return NUV_ERR_ARGUMENT;
        case kSkewNoMemory:
            return NUV_ERR_MEMORY;
        case kSkewAreaTooSmall:
        case kSkewRegionOutside:
        case kSkewRegionSmall:
        case kSkewBeyondLimit:
            return NUV_SKEW_NO_TEXT;
        default:
            return NUV_SKEW_UNDECIDED;
    }
}

/// Whether two measurements turn the page opposite ways, each by more than chance: text and rules
/// that disagree, say.
bool contradict(double a, double b) {
    return std::fabs(a) > kClearSkew && std::fabs(b) > kClearSkew && (a < 0) != (b < 0);
}

/// How sharply lines of text and the white between them alternate when the page is read along lines
/// of this skew.
double line_contrast(const TBM& page, double skew) {
    std::vector<int> black(static_cast<size_t>(page.height));
    const double slope = std::tan(skew);
    for (int y = 0; y < page.height; y++) {
        const uint8_t* row = pixels(page) + int64_t{y} * page.bytes_per_line;
        for (int b = 0; b < page.width / 8; b++) {
            if (row[b] == 0) continue;
            const int64_t line = y - std::lround((8 * b - page.width / 2) * slope);
            if (line >= 0 && line < page.height) black[line] += std::popcount(row[b]);
        }
    }
    double contrast = 0;
    for (size_t y = 1; y < black.size(); y++) {
        const double step = black[y] - black[y - 1];
        contrast += step * step;
    }
    return contrast;
}

/// Whether the lines of a page clearly have one skew rather than the other.
bool clearly_lies(const TBM& page, double skew, double other) {
    constexpr double kClearly = 1.2;
    return line_contrast(page, skew) > kClearly * line_contrast(page, other);
}

/// The skew of a clean page. `skew` brings the first measurement. NUV_SKEW_NO_TEXT can come with a
/// skew that the little text confirms.
int settle_skew(const TBM& page, const TBM* uncleaned, double* skew) {
    double first = *skew;
    const int result = GetSkew(page, skew);
    if (result == 0) {
        if (first != kFirstFailed && contradict(first, *skew)) {
            *skew = 0.0;
            return NUV_SKEW_UNDECIDED;
        }
        if (std::fabs(first) <= std::fabs(*skew)) *skew = first;
        if (std::fabs(*skew) >= kSmallestSkew && clearly_lies(page, 0.0, *skew)) *skew = 0.0;
    } else if (result > 0) {
        bool confirmed = first != kFirstFailed && clearly_lies(page, first, 0.0);
        // A word or two can't choose between several measurements.
        if (!confirmed && result == NUV_SKEW_UNDECIDED && uncleaned &&
            GetSkew(*uncleaned, &first) == 0)
            confirmed = clearly_lies(page, first, 0.0);
        if (confirmed) {
            *skew = first;
            return result == NUV_SKEW_UNDECIDED ? 0 : result;
        }
    }
    return result;
}

PageImage new_bilevel_like(const TBM& image) {
    TBM page = image;
    page.type = kTypeBilevel;
    page.bytes_per_line = (image.width + 7) / 8;
    page.data = new_bytes(pixel_bytes(page)).release();
    return PageImage::adopt(page);
}

PageImage copy_of(const TBM& page) {
    TBM copy = page;
    copy.data = new_bytes(pixel_bytes(page)).release();
    if (copy.data) std::memcpy(copy.data, page.data, pixel_bytes(page));
    return PageImage::adopt(copy);
}

}  // namespace

int DocDetect(const TBM& page, double* skew, int32_t* direction, bool in_place,
              const TBM* uncleaned) {
    int result = 0, warning = 0;
    if (skew) {
        result = settle_skew(page, uncleaned, skew);
        if (result < 0) return result;
        if (result == NUV_SKEW_NO_TEXT) {
            // A word or two may tell how lines lie, but not which way is up.
            if (!direction && *skew != 0.0) return 0;
            direction = nullptr;
        }
        warning = result;
    }
    if (direction) {
        *direction = kCannotTell;
        PageImage straight = PageImage::borrow(page);
        if (skew && std::fabs(*skew) >= kSmallestSkew) {
            if (!in_place) {
                straight = copy_of(page);
                if (straight.empty()) return NUV_ERR_MEMORY;
            }
            if (OCRDeskewRot_1(pixels(straight.record), page.bytes_per_line, page.width,
                               page.height, *skew, 0) != 0)
                return -1;
        }
        result = GetDOCDir(straight.record, direction);
        if (*direction == kCannotTell) {
            *direction = 0;
            warning = NUV_DIR_UNDECIDED;
        }
        if (warning != 0 && result == 0) result = warning;
    }
    return result;
}

int KZ_TBMDocDetect(const TBM& image, int32_t* direction, double* skew, uint32_t flags) {
    if (!direction && !skew) return NUV_ERR_ARGUMENT;
    if (image.x_res != image.y_res) return NUV_ERR_RESOLUTION;
    if (skew) *skew = kNotMeasured;

    PageImage page = new_bilevel_like(image);
    if (page.empty()) return NUV_ERR_MEMORY;

    PageImage source = PageImage::borrow(image);
    const bool palette = image.type == kTypePalette4 || image.type == kTypePalette8;
    const bool continuous = image.type == kTypeGray || image.type == kTypeColour;
    if (palette || (continuous && (flags & kBinariseFirst))) {
        const int result =
            KZ_nitbina(image, pixels(page.record), page.record.bytes_per_line, nullptr);
        if (result < 0) return result;
        source = std::move(page);
        page = new_bilevel_like(image);
        if (page.empty()) return NUV_ERR_MEMORY;
    } else if (!continuous && image.type != kTypeBilevel) {
        return NUV_ERR_ARGUMENT;
    }

    ByteBlock work = new_bytes(kSecondPassWork);
    if (!work) return NUV_ERR_MEMORY;
    XbinContext context;
    int result = KZ_spxbinpre(source.record, nullptr, pixels(page.record),
                              page.record.bytes_per_line, work.get(), kSecondPassWork, &context);
    if (result < 0) return result;
    if (skew && GetSkew(page.record, skew) > 0) *skew = kFirstFailed;
    result = KZ_spxbinpost(context, nullptr, 0);
    if (result < 0) return result;
    work.reset();
    source.reset();

    result = DocDetect(page.record, skew, direction, true,
                       image.type == kTypeBilevel ? &image : nullptr);
    if ((flags & kDropSmallSkew) && skew && std::fabs(*skew) < kSmallestSkew) *skew = 0.0;
    return result;
}

}  // namespace nuv
