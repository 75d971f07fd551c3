// From the coefficients of a block to its samples.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nuv {

/// Transforms 64 dequantised coefficients in natural order into 8 rows of 8 samples. Coefficients
/// past `last_zigzag` are known to be 0, which saves much of the work.
void jpgReadInverseDCT(const int16_t* block, int last_zigzag, uint8_t* samples, size_t stride);

/// Reduced-size output: side x side samples (1, 2 or 4) from the lowest coefficients.
void reduced_inverse_dct(const int16_t* block, int side, uint8_t* samples, size_t stride);

/// The last zigzag position up to which a block has to be looked at: 0, 2, 9 or 63.
int last_coefficient_bound(const int16_t* block);

}  // namespace nuv
