// A row of MCUs as samples, and its way into the caller's pixels.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "common/image.h"
#include "jpeg/codec.h"
#include "jpeg/write_pixels.h"

namespace nuv {

struct JpegReader;

/// A strip of samples for each component, as wide and high as one row of MCUs holds of it.
struct SampleStrips {
    struct Strip {
        ByteBlock samples;
        size_t stride = 0;
    };
    std::array<Strip, kMaxComponents> components;

    // Work rows: components brought to full width.
    std::array<std::vector<uint8_t>, kMaxComponents> wide;
};

/// Samples that a side of a block has at an output level: 8 at full size, else 4, 2 or 1.
constexpr int block_side(int level) {
    return 1 << level;
}

/// Makes the strips for the reader's frame. False without memory.
bool allocate_strips(JpegReader& reader);

/// Writes the first `lines` lines of the strips, of which `mcus` MCUs are filled, to the
/// rectangle's columns from its data on.
void write_strips(JpegReader& reader, const JpegRect& rect, int32_t lines, int32_t mcus, int level);

}  // namespace nuv
