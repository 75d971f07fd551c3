// ITU-T T.6 (Group 4, MMR): the lossless code for 1-bit pages.
//
// A row is described by the places where its colour changes, and these by where the row above
// changes: most changes of a printed page lie straight below one, within three pixels.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nuv {

inline constexpr int kMmrFull = -2;  // the output does not hold the code
inline constexpr int kMmrNoMemory = -3;
inline constexpr int kMmrBadCode = -5;

/// Encodes an image whose set bits are black. `capacity` counts 16-bit words; the code is padded to
/// whole ones. Returns its length in bytes or a negative result.
int64_t encode_mmr(const uint8_t* pixels, int32_t bytes_per_line, int32_t width, int32_t height,
                   uint8_t* output, size_t capacity);

/// Decodes up to `height` rows and returns how many came before the end of the data's image; rows
/// after these are white. A negative result for damaged data.
int32_t decode_mmr(const uint8_t* data, size_t size, int32_t width, int32_t height, uint8_t* pixels,
                   int32_t bytes_per_line);

/// Reverses the bits of n bytes: between data whose first bit is a byte's highest and those where
/// it is the lowest.
void filo_change(uint8_t* data, size_t n);

}  // namespace nuv
