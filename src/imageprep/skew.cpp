// Skew detection: the text region of the page, its writing direction, and the angle.
//
// The estimator measures a slope for one assumed writing direction. When that fails, or rests on a
// few loosely agreeing measurements, the other direction is tried as well.
#include "imageprep/skew.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <new>

#include "imageprep/skew/run.h"
#include "imageprep/writing_direction.h"

namespace nuv {
namespace {

using skew::Area;
using skew::Page;

constexpr double kMaxAngle = 0.17453292519943295;  // 10 degrees

constexpr int kRowStep = 4;  // the region is searched on every fourth row

/// Finds the text: cuts off black scanner borders, then blank ones.
int ocrGetRegion(const Page& page, Area* area) {
    int left = area->x, top = area->y;
    int right = area->x + area->width - 1, bottom = area->y + area->height - 1;

    // Large pages first lose a margin where shadows and page numbers lie.
    const int width = right - left + 1, height = bottom - top + 1;
    if (width > int64_t{page.x_resolution} * 2500 / 400 &&
        height > int64_t{page.y_resolution} * 2500 / 400) {
        left += static_cast<int>(0.08 * width);
        right -= static_cast<int>(0.08 * width);
        top += static_cast<int>(0.08 * height);
        bottom -= static_cast<int>(0.12 * height);
    }
    int first_byte = left / 8 + 1, last_byte = right / 8 - 1;

    const auto row_black = [&](int y) {
        const uint8_t* row = page.data + int64_t{y} * page.bytes_per_line;
        int64_t black = 0;
        for (int b = first_byte; b <= last_byte; b++)
            black += std::popcount(row[b]);
        return black;
    };
    const auto column_black = [&](int column) {
        int64_t black = 0;
        for (int y = top; y < bottom; y += kRowStep)
            black += std::popcount(page.data[int64_t{y} * page.bytes_per_line + column]);
        return black;
    };

    // Rows and columns that are 95 % black are no page.
    const int64_t row_limit = (int64_t{last_byte - first_byte} * 760 + 760) / 100;
    for (int y = top; y < bottom; y += kRowStep) {
        if (row_black(y) < row_limit) {
            top = y;
            break;
        }
    }
    for (int y = bottom; y >= top; y -= kRowStep) {
        if (row_black(y) < row_limit) {
            bottom = y;
            break;
        }
    }
    const int64_t column_limit = int64_t{(bottom - top + 3) / 4} * 760 / 100;
    for (int b = first_byte; b <= last_byte; b++) {
        if (column_black(b) < column_limit) {
            if (b != first_byte) {
                left = 8 * b;
                first_byte = b;
            }
            break;
        }
    }
    for (int b = last_byte; b >= first_byte; b--) {
        if (column_black(b) < column_limit) {
            if (b != last_byte) {
                right = 8 * b + 7;
                last_byte = b;
            }
            break;
        }
    }

    constexpr int kInkedRow = 8, kInkedColumn = 16;  // more black pixels than this
    for (int y = top; y < bottom; y += kRowStep) {
        if (row_black(y) > kInkedRow) {
            top = y;
            break;
        }
    }
    for (int y = bottom; y >= top; y -= kRowStep) {
        if (row_black(y) > kInkedRow) {
            bottom = y;
            break;
        }
    }
    for (int b = first_byte; b <= last_byte; b++) {
        if (column_black(b) > kInkedColumn) {
            left = 8 * b;
            first_byte = b;
            break;
        }
    }
    for (int b = last_byte; b >= first_byte; b--) {
        if (column_black(b) > kInkedColumn) {
            right = 8 * b + 7;
            break;
        }
    }

    const int64_t pixels_per_line = int64_t{8} * page.bytes_per_line;
    if (left < 0 || left >= pixels_per_line || right < 0 || right >= pixels_per_line || top < 0 ||
        top >= page.height || bottom < 0 || bottom >= page.height)
        return kSkewRegionOutside;
    if (right - left < page.x_resolution / 2 || bottom - top < page.y_resolution / 2)
        return kSkewRegionSmall;
    *area = {left, top, right - left + 1, bottom - top + 1};
    return 0;
}

struct Estimate {
    double slope = 0, spread;
    int group = 0, result;
};

Estimate estimate(const Page& page, const Area& area, bool vertical, double spread) {
    Estimate e;
    e.spread = spread;
    e.result = skew::ocrSkewAngle(page, area, vertical, &e.slope, &e.group, &e.spread);
    return e;
}

/// Whether the other direction's measurement is clearly the better supported one.
bool better(const Estimate& other, const Estimate& first) {
    if (other.result != 0 || other.group < 2) return false;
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
    if (data == nullptr || angle == nullptr || bytes_per_line < 1 || width < 1 || height < 1 ||
        width > int64_t{8} * bytes_per_line || x_resolution < 1 || y_resolution < 1)
        return kSkewBadArgument;

    const Page page{data, bytes_per_line, width, height, x_resolution, y_resolution};
    Area area{0, 0, width, height};
    if (const int result = ocrGetRegion(page, &area)) return result;

    const OcrImage image{const_cast<uint8_t*>(data), bytes_per_line, width, height,
                         std::min(x_resolution, y_resolution)};
    int direction;
    if (ocrImgdirAuto(image, {area.x, area.y, area.width, area.height}, &direction) != 0)
        return kSkewNoDirection;
    bool vertical = direction != 0;

    try {
        Estimate first = estimate(page, area, vertical, kWidestSpread);
        if (first.result != 0) {
            if (!retry) return first.result;
            vertical = !vertical;
            first = estimate(page, area, vertical, kWidestSpread);
            if (first.result != 0) return first.result;
        } else if (first.group <= kSmallGroup && first.spread > kLooseSpread) {
            const Estimate other = estimate(page, area, !vertical, first.spread);
            if (better(other, first)) {
                first = other;
                vertical = !vertical;
            }
        }
        *angle = std::atan(first.slope);
    } catch (const std::bad_alloc&) {
        return kSkewNoMemory;
    }
    if (x_resolution != y_resolution) {
        const double x = x_resolution, y = y_resolution;
        *angle *= vertical ? y / x : x / y;
    }
    if (*angle > kMaxAngle) return kSkewAboveLimit;
    if (*angle < -kMaxAngle) return kSkewBelowLimit;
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
    return result == kSkewAboveLimit || result == kSkewBelowLimit ? kSkewBeyondLimit : result;
}

}  // namespace nuv
