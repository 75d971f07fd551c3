// Smooths the edges of strokes in a 1-bit image of 300 dpi or more.
//
// Lone pixels and pairs go, holes and notches are filled, bumps are cut, and the steps of slanted
// edges become even. Lines of one pixel, diagonals and dots of 2 x 2 pixels stay.
#pragma once

#include <cstdint>
#include <memory>

#include "common/image.h"

namespace nuv {

/// Eight rows of an image around the one that is smoothed, a byte for each pixel.
struct BisWindow {
    int columns;
    std::unique_ptr<uint8_t[]> pixels;
};

/// A window for rectangles of a page of this width; null when there is no memory.
std::unique_ptr<BisWindow> BIS_Pattern_Match_Initialization(int page_width);

/// Smooths columns x0 to x1 (to the end of that byte) of rows y0 to y1 in place. 0, -1 too wide for
/// the window, -2 no row length, -3 no pixels, -4 not inside the image, -5 fewer than 5 rows.
int BIS_Pattern_Match_Smooth(BisWindow& window, const RBM& image, int x0, int y0, int x1, int y1);

}  // namespace nuv
