// Skew detection: the text region of the page, its writing direction, and the angle.
//
// The estimator measures a slope for one assumed writing direction. When that fails, or rests on a
// few loosely agreeing measurements, the other direction is tried as well.
#include "imageprep/skew.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "imageprep/skew/run.h"
#include "imageprep/writing_direction.h"

namespace nuv {
namespace {

using skew::Page;

// `spread` and `result` have no default, so an Estimate is only complete once estimate() has
// filled it in.
struct Estimate {
    double slope = 0, spread;
    int group = 0, result;
};

Estimate estimate(const Page& page, const AreaRect& area, bool vertical, double spread) {
    Estimate e;
    e.spread = spread;
    // The spread goes both ways: the caller's value is handed in, and whatever the call leaves
    // there is what better() compares.
    e.result = skew::ocrSkewAngle(page, area, vertical, &e.slope, &e.group, &e.spread);
    return e;
}

/// Whether the other direction's measurement is clearly the better supported one.
bool better(const Estimate& other, const Estimate& first) {
    if (other.result != 0 || other.group < 2) return false;
    // With a first group of 5 and spread of 0.02, the other direction wins with a group of 3 and a
    // spread under 0.002, or with a group of 6 and a spread under 0.02.
    return (other.spread < first.spread / 10 && other.group >= first.group - 2) ||
           (other.spread < first.spread && other.group > first.group);
}

}  // namespace

int bodyOCRSkew_Detect(const uint8_t* data, int bytes_per_line, int width, int height,
                       int x_resolution, int y_resolution, double* angle, bool retry) {
    constexpr double kWidestSpread = 0.1;
    constexpr int kSmallGroup = 5;
    constexpr double kLooseSpread = 0.007;

    if (angle != nullptr) *angle = 0.0;
    // The product is formed in 64 bits because eight times a large `bytes_per_line` can exceed an
    // int.
    if (data == nullptr || angle == nullptr || bytes_per_line < 1 || width < 1 || height < 1 ||
        width > int64_t{8} * bytes_per_line || x_resolution < 1 || y_resolution < 1)
        return kSkewBadArgument;

    const Page page{data, bytes_per_line, width, height, x_resolution, y_resolution};
    AreaRect area{0, 0, width, height};
    if (const int result = skew::ocrGetRegion(page, &area, skew::Margins::kLargePages))
        return result;

    // The image record has one resolution, so the lower of the two axes stands for both.
    const OcrImage image{const_cast<uint8_t*>(data), bytes_per_line, width, height,
                         std::min(x_resolution, y_resolution)};
    int direction;
    if (ocrImgdirAuto(image, area, &direction) != 0) return kSkewNoDirection;
    bool vertical = direction != 0;

    try {
        Estimate first = estimate(page, area, vertical, kWidestSpread);
        if (first.result != 0) {
            // `retry` matters only after a failure; the comparison for a loose first result below
            // is made without it too.
            if (!retry) return first.result;
            vertical = !vertical;
            first = estimate(page, area, vertical, kWidestSpread);
            if (first.result != 0) return first.result;
        } else if (first.group <= kSmallGroup && first.spread > kLooseSpread) {
            const Estimate other = estimate(page, area, !vertical, first.spread);
            if (better(other, first)) {
                first = other;
                // The flag must follow the chosen estimate, because the resolution correction
                // below depends on it.
                vertical = !vertical;
            }
        }
        *angle = std::atan(first.slope);
    } catch (const std::bad_alloc&) {
        // The angle is stored last in the try block, so it is still 0.0 here.
        return kSkewNoMemory;
    }
    // The slope was measured in pixels. At 200 by 100 dpi an angle of 0.05 becomes 0.1 for
    // horizontal writing and 0.025 for vertical. Scaling the angle instead of its tangent is close
    // enough only because skews are small.
    if (x_resolution != y_resolution) {
        const double x = x_resolution, y = y_resolution;
        *angle *= vertical ? y / x : x / y;
    }
    // The limit applies to the corrected angle, and exactly `kMaxSkew` still passes.
    if (*angle > kMaxSkew) return kSkewAboveLimit;
    if (*angle < -kMaxSkew) return kSkewBelowLimit;
    return 0;
}

int OCRSkew_DetectEX(const uint8_t* data, int bytes_per_line, int width, int height,
                     int x_resolution, int y_resolution, double* angle) {
    return bodyOCRSkew_Detect(data, bytes_per_line, width, height, x_resolution, y_resolution,
                              angle, true);
}

int OCRSkew_Detect(const uint8_t* data, int bytes_per_line, int width, int height, int resolution,
                   double* angle) {
    const int result =
        OCRSkew_DetectEX(data, bytes_per_line, width, height, resolution, resolution, angle);
    // Both codes become one here, but the sign of `*angle` still tells the direction.
    return result == kSkewAboveLimit || result == kSkewBelowLimit ? kSkewBeyondLimit : result;
}

}  // namespace nuv
