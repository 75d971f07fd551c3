// Rows of packed pixels read and written 64 bits at a time, the first pixel in the highest bit.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nuv {

constexpr uint64_t swap_bytes(uint64_t v) {
    return __builtin_bswap64(v);
}

inline uint64_t load_word(const uint8_t* p) {
    uint64_t v;
    std::memcpy(&v, p, sizeof v);
    return std::endian::native == std::endian::little ? swap_bytes(v) : v;
}

inline void store_word(uint8_t* p, uint64_t v) {
    if (std::endian::native == std::endian::little) v = swap_bytes(v);
    std::memcpy(p, &v, sizeof v);
}

/// The 64 bits that begin `shift` (0 to 7) bits behind the start of a byte.
inline uint64_t load_word(const uint8_t* p, size_t shift) {
    const uint64_t v = load_word(p);
    return shift == 0 ? v : v << shift | p[8] >> (8 - shift);
}

/// `count` bits (1 to 64) from bit `first` of a row on, in the top bits of the result; the rest is
/// 0. Only bytes that hold some of these bits are read.
inline uint64_t load_bits(const uint8_t* row, size_t first, size_t count) {
    const uint8_t* p = row + first / 8;
    const size_t shift = first % 8;
    if (count == 64) return load_word(p, shift);
    const size_t bytes = (shift + count + 7) / 8;
    uint64_t v = 0;
    for (size_t i = 0; i < bytes && i < 8; ++i)
        v |= uint64_t{p[i]} << (56 - 8 * i);
    v <<= shift;
    if (bytes == 9) v |= p[8] >> (8 - shift);
    return v & ~(~uint64_t{0} >> count);
}

/// Writes the top `bytes` (1 to 8) bytes of a word.
inline void store_bytes(uint8_t* p, uint64_t v, size_t bytes) {
    if (bytes == 8) return store_word(p, v);
    for (size_t i = 0; i < bytes; ++i)
        p[i] = static_cast<uint8_t>(v >> (56 - 8 * i));
}

}  // namespace nuv
