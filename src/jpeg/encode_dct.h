// The forward transform of a block and its quantisation.
#pragma once

#include <array>
#include <cstdint>

namespace nuv {

/// Forward DCT of 64 samples in place. The samples stand row by row and lie between -128 and 128,
/// within 255 of each other. The coefficients are 8 times the orthonormal ones, column by column.
void complibIntFDCT8x8(int16_t* block);

/// Divides such coefficients by the entries of a quantisation table, rounding halves away from 0.
class Quantiser {
  public:
    /// 64 entries from 1 to 255 in zigzag order.
    void set_table(const uint32_t* zigzag_table);
    /// In place, column by column.
    void quantise(int16_t* block) const;

  private:
    std::array<uint16_t, 64> half_{}, reciprocal_{}, scale_{};
};

}  // namespace nuv
