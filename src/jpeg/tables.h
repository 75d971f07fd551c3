// The fixed tables of ITU-T T.81: the zigzag order and the sample tables of its Annex K.
#pragma once

#include <array>
#include <cstdint>

#include "jpeg/huffman.h"

namespace nuv {

/// Natural (row-major) position of each zigzag position. Positions past 63 stay at 63, so that a
/// run that leads out of the block can be looked up.
extern const std::array<uint8_t, 64 + 16> kNaturalOrder;
/// Zigzag position of each natural position.
extern const std::array<uint8_t, 64> kZigzagOrder;

/// Luminance and chrominance quantisation, in zigzag order.
extern const std::array<std::array<uint8_t, 64>, 2> kDefaultQuantisation;

/// Luminance DC, chrominance DC, luminance AC, chrominance AC.
extern const std::array<RawHuffTable, 4> kDefaultHuffman;

}  // namespace nuv
