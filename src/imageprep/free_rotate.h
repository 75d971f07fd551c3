// Rotation of an image window by any angle into another window.
//
// Positive angles turn the image counterclockwise as displayed. Only destination pixels whose
// source sample falls inside the source window are written, so whatever the caller put into the
// destination before the call is the fill of the uncovered corners.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

struct PixelPoint {
    int32_t x, y;
};

/// All routines: the source point `source_centre` lands on `destination_centre`. Always 0.
/// 1-bit, 8-bit, 16-bit and 24-bit pixels, nearest source pixel:
int free_rotate1(const ImageWindow& source, const ImageWindow& destination,
                 const PixelPoint& source_centre, const PixelPoint& destination_centre,
                 double angle);
int free_rotate8(const ImageWindow& source, const ImageWindow& destination,
                 const PixelPoint& source_centre, const PixelPoint& destination_centre,
                 double angle);
int free_rotate16(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle);
int free_rotate24(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle);
/// The same with smoothing: bilinear, and for 1-bit pixels black where at least half is covered.
int free_rotate1s(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle);
int free_rotate8s(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle);
int free_rotate24s(const ImageWindow& source, const ImageWindow& destination,
                   const PixelPoint& source_centre, const PixelPoint& destination_centre,
                   double angle);

}  // namespace nuv
