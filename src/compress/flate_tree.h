// Prefix codes of a Flate block: lengths from frequencies, codes from lengths.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace nuv {

/// Codes of an alphabet, stored with the first bit to send lowest.
template <size_t N>
struct PrefixCodes {
    std::array<uint8_t, N> length{};
    std::array<uint16_t, N> code{};
};

inline constexpr int kMaxCodeLength = 15;

/// The canonical codes for the given lengths.
constexpr void assign_codes(std::span<const uint8_t> lengths, std::span<uint16_t> codes) {
    uint16_t count[kMaxCodeLength + 1] = {};
    for (uint8_t length : lengths)
        ++count[length];
    count[0] = 0;
    uint16_t next[kMaxCodeLength + 1] = {};
    for (int bits = 1; bits <= kMaxCodeLength; ++bits)
        next[bits] = static_cast<uint16_t>((next[bits - 1] + count[bits - 1]) << 1);
    for (size_t i = 0; i < lengths.size(); ++i) {
        unsigned code = next[lengths[i]]++, reversed = 0;
        for (int bit = 0; bit < lengths[i]; ++bit, code >>= 1)
            reversed = reversed << 1 | (code & 1);
        codes[i] = static_cast<uint16_t>(reversed);
    }
}

/// Finds code lengths up to `max_length` for the frequencies, 0 for unused symbols, and returns the
/// last symbol that has a code. At least two symbols get one, as some inflaters need.
int assign_lengths(std::span<const uint32_t> frequencies, int max_length,
                   std::span<uint8_t> lengths);

}  // namespace nuv
