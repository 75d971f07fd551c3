// Operations on rectangles of 1-bit images and on whole pixels.
#pragma once

#include <algorithm>

#include "common/image.h"

namespace nuv {

/// Where a cut-out of a page lies on it: its first pixel stands at column `x`, with the three low
/// bits cleared, and row `y`.
struct CutOrigin {
    int x = 0, y = 0;
};

/// Whether two rectangles have a pixel in common.
constexpr bool overlap(const AreaRect& a, const AreaRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height &&
           b.y < a.y + a.height;
}
/// The pixels that two rectangles have in common; width or height is below 1 when there are none.
constexpr AreaRect common_part(const AreaRect& a, const AreaRect& b) {
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::min(a.x + a.width, b.x + b.width) - x,
            std::min(a.y + a.height, b.y + b.height) - y};
}

/// Copies a rectangle of a 1-bit page into the same place of another, or of a cut-out.
void KRJlib_CopyBWRect(const TBM& source, uint8_t* destination, int32_t destination_bytes_per_line,
                       int x, int y, int width, int height, CutOrigin origin = {});
void KRJlib_ReverseBWRect(const TBM& image, int x, int y, int width, int height);
void KRJlib_ClearBWRect(const TBM& image, int x, int y, int width, int height);
int64_t count_black(const TBM& image, const AreaRect& r);
/// Exchanges red and blue of a 24-bit image in place. -113 for another type.
int KRJlib_swap8x3img(const TBM& image);

/// Halves two rows of `bytes` 1-bit bytes into one of half the width: a pixel is black when any of
/// its four was. The two rows may be one, and `out` may be the first row.
void or_column_pairs(const uint8_t* upper, const uint8_t* lower, int bytes, uint8_t* out);

}  // namespace nuv
