// Eight 16-bit numbers at a time, for loops that the compiler doesn't turn into such
// code on its own.
//
// The compiler's vector types do sums, shifts and comparisons with the usual operators. What those
// can't say is a function here: one instruction on x86-64, and elsewhere a plain loop, which gives
// the same numbers and says what the instruction does.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace nuv {

static_assert(std::endian::native == std::endian::little, "lanes are joined to wider ones");

using U8x16 = uint8_t __attribute__((vector_size(16)));
using I16x8 = int16_t __attribute__((vector_size(16)));
using U16x8 = uint16_t __attribute__((vector_size(16)));
using I32x4 = int32_t __attribute__((vector_size(16)));
using U32x4 = uint32_t __attribute__((vector_size(16)));
using U64x2 = uint64_t __attribute__((vector_size(16)));

// ----------------------------------------------------------------- what operators can't say

namespace plain_lanes {

/// a0 * b0 + a1 * b1, a2 * b2 + a3 * b3 and so on.
inline I32x4 pair_products(I16x8 a, I16x8 b) {
    U32x4 sums;
    for (int i = 0; i < 4; ++i)
        sums[i] = static_cast<uint32_t>(a[2 * i] * b[2 * i]) +
                  static_cast<uint32_t>(a[2 * i + 1] * b[2 * i + 1]);
    return std::bit_cast<I32x4>(sums);
}

/// The upper halves of the 32-bit products.
inline I16x8 high_products(I16x8 a, I16x8 b) {
    I16x8 high;
    for (int i = 0; i < 8; ++i)
        high[i] = static_cast<int16_t>(a[i] * b[i] >> 16);
    return high;
}
inline U16x8 high_products(U16x8 a, U16x8 b) {
    U16x8 high;
    for (int i = 0; i < 8; ++i)
        high[i] = static_cast<uint16_t>(uint32_t{a[i]} * b[i] >> 16);
    return high;
}

/// Sums that stop at the ends of the 16-bit range.
inline I16x8 limited_sums(I16x8 a, I16x8 b) {
    I16x8 sums;
    for (int i = 0; i < 8; ++i)
        sums[i] = static_cast<int16_t>(std::clamp(a[i] + b[i], -32768, 32767));
    return sums;
}

/// The lanes of a, then those of b, each as the nearest 16-bit number.
inline I16x8 narrowed(I32x4 a, I32x4 b) {
    I16x8 both;
    for (int i = 0; i < 8; ++i)
        both[i] = static_cast<int16_t>(std::clamp(i < 4 ? a[i] : b[i - 4], -32768, 32767));
    return both;
}

/// The lanes of a, then those of b, each limited to 0 to 255.
inline U8x16 narrowed_to_bytes(I16x8 a, I16x8 b) {
    U8x16 both;
    for (int i = 0; i < 16; ++i)
        both[i] = static_cast<uint8_t>(std::clamp<int>(i < 8 ? a[i] : b[i - 8], 0, 255));
    return both;
}

/// A bit for each lane that isn't 0; those of b follow those of a.
inline uint32_t nonzero_lanes(I16x8 a, I16x8 b) {
    uint32_t bits = 0;
    for (int i = 0; i < 16; ++i)
        bits |= uint32_t{(i < 8 ? a[i] : b[i - 8]) != 0} << i;
    return bits;
}

}  // namespace plain_lanes

#ifdef __SSE2__
inline I32x4 pair_products(I16x8 a, I16x8 b) {
    return std::bit_cast<I32x4>(_mm_madd_epi16((__m128i)a, (__m128i)b));
}
inline I16x8 high_products(I16x8 a, I16x8 b) {
    return std::bit_cast<I16x8>(_mm_mulhi_epi16((__m128i)a, (__m128i)b));
}
inline U16x8 high_products(U16x8 a, U16x8 b) {
    return std::bit_cast<U16x8>(_mm_mulhi_epu16((__m128i)a, (__m128i)b));
}
inline I16x8 limited_sums(I16x8 a, I16x8 b) {
    return std::bit_cast<I16x8>(_mm_adds_epi16((__m128i)a, (__m128i)b));
}
inline I16x8 narrowed(I32x4 a, I32x4 b) {
    return std::bit_cast<I16x8>(_mm_packs_epi32((__m128i)a, (__m128i)b));
}
inline U8x16 narrowed_to_bytes(I16x8 a, I16x8 b) {
    return std::bit_cast<U8x16>(_mm_packus_epi16((__m128i)a, (__m128i)b));
}
inline uint32_t nonzero_lanes(I16x8 a, I16x8 b) {
    const __m128i zeros = _mm_packs_epi16((__m128i)(a == 0), (__m128i)(b == 0));
    return static_cast<uint32_t>(_mm_movemask_epi8(zeros)) ^ 0xFFFF;
}
#else
using namespace plain_lanes;
#endif

// ------------------------------------------------------------------------------------- arrangement

template <class Lanes>
Lanes load_lanes(const void* source) {
    Lanes lanes;
    std::memcpy(&lanes, source, sizeof lanes);
    return lanes;
}

template <class Lanes>
void store_lanes(void* destination, Lanes lanes) {
    std::memcpy(destination, &lanes, sizeof lanes);
}

/// Eight bytes; the upper half is 0.
inline U8x16 load_eight(const void* bytes) {
    uint64_t word;
    std::memcpy(&word, bytes, sizeof word);
    return std::bit_cast<U8x16>(U64x2{word, 0});
}

template <int First, class Lanes, int... I>
Lanes interleaved(Lanes a, Lanes b, std::integer_sequence<int, I...>) {
    constexpr int kCount = sizeof...(I);
    return __builtin_shufflevector(a, b, (First + I / 2 + I % 2 * kCount)...);
}
/// The lower or upper halves of a and b, lane by lane in turn.
template <class Lanes>
Lanes interleaved_low(Lanes a, Lanes b) {
    return interleaved<0>(a, b, std::make_integer_sequence<int, 16 / sizeof(a[0])>());
}
template <class Lanes>
Lanes interleaved_high(Lanes a, Lanes b) {
    constexpr int kCount = 16 / sizeof(a[0]);
    return interleaved<kCount / 2>(a, b, std::make_integer_sequence<int, kCount>());
}

/// Turns eight rows of eight into eight columns.
inline void transpose(std::array<I16x8, 8>& rows) {
    // Each round interleaves rows that stand four apart, which moves every lane's place in its row
    // by one bit into the number of its row.
    for (int round = 0; round < 3; ++round) {
        std::array<I16x8, 8> next;
        for (size_t i = 0; i < 4; ++i) {
            next[2 * i] = interleaved_low(rows[i], rows[i + 4]);
            next[2 * i + 1] = interleaved_high(rows[i], rows[i + 4]);
        }
        rows = next;
    }
}

// --------------------------------------------------------------------- weighted 32-bit sums

/// Eight 32-bit numbers.
struct Wide {
    I32x4 low, high;

    Wide operator+(Wide other) const { return {low + other.low, high + other.high}; }
    Wide operator-(Wide other) const { return {low - other.low, high - other.high}; }
    /// Divided by 2^bits, halves rounded up, and limited to 16 bits.
    I16x8 descaled(int bits) const {
        const int half = 1 << (bits - 1);
        return narrowed((low + half) >> bits, (high + half) >> bits);
    }
};

/// a * weight_a + b * weight_b for four pairs of a and b. 32-bit multiplication would be slow.
inline I32x4 weighted(I16x8 pairs, int16_t weight_a, int16_t weight_b) {
    return pair_products(pairs, I16x8{weight_a, weight_b, weight_a, weight_b, weight_a, weight_b,
                                      weight_a, weight_b});
}

/// Two 16-bit numbers for each of eight lanes.
struct Pairs {
    I16x8 low, high;

    Pairs(I16x8 a, I16x8 b) : low(interleaved_low(a, b)), high(interleaved_high(a, b)) {}
    Wide weighted(int16_t weight_a, int16_t weight_b) const {
        return {nuv::weighted(low, weight_a, weight_b), nuv::weighted(high, weight_a, weight_b)};
    }
};

}  // namespace nuv
