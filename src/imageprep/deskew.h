// Straightening a slightly turned page in place by two shears.
//
// A positive angle (radians, at most 10 degrees either way) straightens content that is turned
// clockwise as displayed. The resolutions matter only through their ratio: pages with rectangular
// pixels are straightened in their physical geometry.
//
// Results: 0 done; 1 bad argument; 2 the angle is beyond 10 degrees, nothing is changed.
#pragma once

#include <cstdint>

namespace nuv {

/// 1-bit; the lowest bit of `fill` is the colour of the uncovered pixels: 0 white, 1 black.
int OCRDeskewRot_1EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                     int fill, int x_resolution, int y_resolution);
int OCRDeskewRot_8EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                     uint8_t fill, int x_resolution, int y_resolution);
int OCRDeskewRot_24EX(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                      uint8_t fill_blue, uint8_t fill_green, uint8_t fill_red, int x_resolution,
                      int y_resolution);
/// The same for square pixels.
int OCRDeskewRot_1(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                   int fill);
int OCRDeskewRot_8(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                   uint8_t fill);
int OCRDeskewRot_24(uint8_t* data, int bytes_per_line, int width, int height, double angle,
                    uint8_t fill_blue, uint8_t fill_green, uint8_t fill_red);

}  // namespace nuv
