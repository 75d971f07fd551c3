// Operations on rectangles of 1-bit images and on whole pixels.
#pragma once

#include "common/image.h"

namespace nuv {

/// Copies a rectangle of a 1-bit image into the same place of another.
void KRJlib_CopyBWRect(const TBM& source, uint8_t* destination, int32_t destination_bytes_per_line,
                       int x, int y, int width, int height);
void KRJlib_ReverseBWRect(const TBM& image, int x, int y, int width, int height);
void KRJlib_ClearBWRect(const TBM& image, int x, int y, int width, int height);
/// Exchanges red and blue of a 24-bit image in place. -113 for another type.
int KRJlib_swap8x3img(const TBM& image);

/// Halves two rows of `bytes` 1-bit bytes into one of half the width: a pixel is black when any of
/// its four was. The two rows may be one, and `out` may be the first row.
void or_column_pairs(const uint8_t* upper, const uint8_t* lower, int bytes, uint8_t* out);

}  // namespace nuv
