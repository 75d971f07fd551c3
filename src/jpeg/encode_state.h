// The writer's record: what encode_settings.cpp sets and encoder.cpp writes by.
#pragma once

#include <array>
#include <cstdint>

#include "jpeg/encode_dct.h"
#include "jpeg/encode_entropy.h"
#include "jpeg/encode_samples.h"
#include "jpeg/encode_stream.h"
#include "jpeg/encoder.h"
#include "jpeg/tables.h"

namespace nuv {

inline constexpr int kMaxSide = 0xFFFF;  // the frame header has 16 bits for each
inline constexpr int kMaxBlocksPerMcu = 10;

struct JpegWriter : JpegHandle {
    JpegWriter() : JpegHandle(sizeof(JpegWriter)) {
        // The first component has luminance, all others chrominance.
        for (size_t i = 1; i < components.size(); ++i) {
            JpegComponent& c = components[i];
            c.quantisation_selector = c.dc_selector = c.ac_selector = 1;
        }
    }

    int quality = 90;
    uint32_t sampling = 0x221111;
    Subsampling subsampling = Subsampling::top_left;
    bool stores_rgb = false;  // names the components so, when they are coded as given
    std::array<std::array<uint8_t, kBlockSize>, 2> base_quantisation = kDefaultQuantisation;
    bool in_pieces = false;

    bool headers_written = false;
    uint32_t segment_left = 0;  // bytes that the open segment still takes
    uint32_t next_restart = 0;  // 0 to 7

    std::array<Quantiser, 2> quantisers;    // luminance, chrominance
    std::array<HuffWriteTable, 4> huffman;  // in the order of kDefaultHuffman
    JpegOutput output;
    BitWriter bits;
};

/// The sampling byte of a component in a word that holds `count` of them.
inline int component_sampling(uint32_t sampling, int component, int count) {
    return static_cast<int>(sampling >> (8 * (count - 1 - component)) & 0xFF);
}

/// Writes a marker and the length of the data that follow it.
void begin_segment(JpegWriter& w, uint32_t marker, uint32_t length);

}  // namespace nuv
