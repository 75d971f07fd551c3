// The fixed tables of ITU-T T.81: the zigzag order and the sample tables of its Annex K.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "jpeg/huffman.h"

namespace nuv {

/// Natural (row-major) position of each zigzag position. Positions past 63 stay at 63, so that a
/// run that leads out of the block can be looked up.
inline constexpr std::array<uint8_t, 64 + 16> kNaturalOrder = {
    0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33,
    40, 48, 41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36,
    29, 22, 15, 23, 30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54,
    47, 55, 62, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63, 63};
/// The same for blocks that stand column by column.
inline constexpr auto kColumnOrder = [] {
    std::array<uint8_t, 64> order{};
    for (size_t k = 0; k < 64; ++k)
        order[k] = static_cast<uint8_t>(kNaturalOrder[k] % 8 * 8 + kNaturalOrder[k] / 8);
    return order;
}();

/// Luminance and chrominance quantisation, in zigzag order.
extern const std::array<std::array<uint8_t, 64>, 2> kDefaultQuantisation;

/// Luminance DC, chrominance DC, luminance AC, chrominance AC.
extern const std::array<RawHuffTable, 4> kDefaultHuffman;

}  // namespace nuv
