// Turns a window of an image by 0, 90, 180 or 270 degrees into a buffer of its own.
#pragma once

#include "common/image.h"

namespace nuv {

/// Copies a window of 1, 2, 3, 4, 8 or 24 bits a pixel to the start of `out`, turned
/// counterclockwise by `angle`: at 90 degrees the window's top edge becomes the left edge. The
/// result has the window's width and height, exchanged at 90 and 270 degrees; what its rows hold
/// behind the pixels is zeroed, and nothing is written behind the last row. 0, or 1 when the rows
/// of `out` are too short or the angle or depth is another: then nothing is written.
int img_rot(const ImageWindow& window, int angle, int bits, int32_t out_bytes_per_line,
            uint8_t* out);

/// The same for the window read from its last row up, which gives its mirror images: vertical (0),
/// horizontal (180) and about the diagonals (90 and 270). 2 when the window's rows already run
/// upwards.
int img_rotVF(const ImageWindow& window, int angle, int bits, int32_t out_bytes_per_line,
              uint8_t* out);

}  // namespace nuv
