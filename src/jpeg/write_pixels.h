// Turns rows of component samples into the caller's pixels.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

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

/// What the chroma of a line adds to its luminance. Lines that share their chroma share this.
struct ChromaTerms {
    std::vector<int16_t> blue, green, red;

    void resize(size_t width);
    void set(const uint8_t* cb, const uint8_t* cr, size_t width);
};

/// Converts one pixel.
void jpgReadYuv2RGB(uint8_t* red, uint8_t* green, uint8_t* blue, uint8_t y, uint8_t cb, uint8_t cr);
/// Writes blue, green and red of a line.
void write_ycbcr(const uint8_t* luminance, const ChromaTerms& chroma, size_t width, uint8_t* out);

}  // namespace nuv
