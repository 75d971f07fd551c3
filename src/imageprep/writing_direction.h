// Whether the text in a rectangle of a 1-bit page runs in horizontal lines or vertical columns.
//
// Results: 0 decided, with direction 0 horizontal or 1 vertical; anything else: not decided (the
// area is too small or nearly white) and nothing is written.
#pragma once

#include "common/image.h"

namespace nuv {

/// `size` is a typical line thickness in pixels.
int ocrImgdirLocal(const OcrImage& image, const AreaRect& area, int* direction, int* size);
/// For areas over 900 pixels both ways: a vote over a grid of tiles.
int ocrImgdirPage(const OcrImage& image, const AreaRect& area, int* direction);
/// Whichever of the two fits the area.
int ocrImgdirAuto(const OcrImage& image, const AreaRect& area, int* direction);

}  // namespace nuv
