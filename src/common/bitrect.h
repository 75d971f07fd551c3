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

}  // namespace nuv
