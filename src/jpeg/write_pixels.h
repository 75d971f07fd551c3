// Turns rows of component samples into the caller's pixels.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "jpeg/codec.h"

namespace nuv {

/// What the components of a frame mean.
enum class ColourKind {
    as_stored,  // every pixel gets its samples in frame order
    rgb,        // three components, written blue, green, red
    ycbcr,      // three components, converted and written blue, green, red
};

/// Rows of one line of the image, one for each component, all of the full width.
using SampleRows = std::array<const uint8_t*, kMaxComponents>;

/// Interleaves the samples of a line.
void write_samples(const SampleRows& rows, int components, bool blue_first, size_t width,
                   uint8_t* out);

/// Converts one pixel.
void jpgReadYuv2RGB(uint8_t* red, uint8_t* green, uint8_t* blue, uint8_t y, uint8_t cb, uint8_t cr);
/// Writes blue, green and red of a line of Y, Cb and Cr. The rows are read in whole eights.
void write_ycbcr(const SampleRows& rows, size_t width, uint8_t* out);

}  // namespace nuv
