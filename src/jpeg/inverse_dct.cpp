// The 8 x 8 inverse DCT in integers: a pass over the columns, then one over the rows.
//
// Constants have 12 binary places. Four columns, or rows, are transformed together, by products of
// 16-bit pairs. Most blocks of a page have few coefficients, all in the top left corner, so there
// is a shorter pass for four inputs.
//
// That is exact while the inputs of both passes stay below 2^13, as they do in every sound file. A
// block that exceeds it goes through the same steps one number at a time, in unsigned arithmetic
// that wraps at 32 bits.
#include "jpeg/inverse_dct.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>

#include "common/lanes.h"

namespace nuv {
namespace {

// cos(k pi / 16) with 12 places; those of the even part carry the factor sqrt(2).
constexpr int16_t kC1 = 4017, kC3 = 3406, kC5 = 2276, kC7 = 799;
constexpr int16_t kC2 = 3784, kC6 = 1567;
constexpr int16_t kC4 = 181 * 16;

constexpr int kColumnShift = 9;
constexpr int kRowShift = 17;
constexpr uint32_t kColumnRound = 1u << (kColumnShift - 1);
constexpr uint32_t kRowRound = 1u << (kRowShift - 1);

int32_t shifted(uint32_t value, int shift) {
    return static_cast<int32_t>(value) >> shift;
}

/// Samples by the low 10 bits of their signed distance from mid-gray.
constexpr auto kPixClipTable = [] {
    std::array<uint8_t, 1024> table{};
    for (int i = 0; i < 1024; ++i) {
        const int distance = i < 512 ? i : i - 1024;
        table[static_cast<size_t>(i)] = static_cast<uint8_t>(std::clamp(distance + 128, 0, 255));
    }
    return table;
}();

uint8_t sample(int32_t distance) {
    return kPixClipTable[static_cast<uint32_t>(distance) & 1023];
}

using Sums = std::array<uint32_t, 8>;

/// One pass of 8 outputs, not yet scaled.
inline Sums transform8(const Sums& x) {
    const uint32_t a = kC7 * x[1] - kC1 * x[7], b = kC1 * x[1] + kC7 * x[7];
    const uint32_t u = kC3 * x[5] - kC5 * x[3], v = kC5 * x[5] + kC3 * x[3];
    const uint32_t o3 = a + u, o0 = b + v, a1 = a - u, d = b - v;
    const uint32_t f = kC4 * static_cast<uint32_t>(shifted(d - a1 + 2048, 12));
    const uint32_t g = kC4 * static_cast<uint32_t>(shifted(a1 + d + 2048, 12));

    const uint32_t z0 = kC4 * (x[0] + x[4]), z1 = kC4 * (x[0] - x[4]);
    const uint32_t p = kC2 * x[2] + kC6 * x[6], q = kC6 * x[2] - kC2 * x[6];
    const uint32_t e0 = z0 + p, e3 = z0 - p, e1 = z1 + q, e2 = z1 - q;

    return {e0 + o0, e1 + g, e2 + f, e3 + o3, e3 - o3, e2 - f, e1 - g, e0 - o0};
}

/// Any block, however large its coefficients.
void transform_wrapping(const int16_t* block, uint8_t* samples, size_t stride) {
    std::array<Sums, 8> rows;
    for (size_t c = 0; c < 8; ++c) {
        Sums in;
        for (size_t r = 0; r < 8; ++r)
            in[r] = static_cast<uint32_t>(int32_t{block[r * 8 + c]});
        const Sums out = transform8(in);
        for (size_t r = 0; r < 8; ++r)
            rows[r][c] = static_cast<uint32_t>(shifted(out[r] + kColumnRound, kColumnShift));
    }
    for (size_t r = 0; r < 8; ++r, samples += stride) {
        const Sums out = transform8(rows[r]);
        for (size_t c = 0; c < 8; ++c)
            samples[c] = sample(shifted(out[c] + kRowRound, kRowShift));
    }
}

/// Whether all numbers lie from -2^13 to 2^13 - 1.
template <size_t N>
bool fit_products(const std::array<I16x8, N>& numbers) {
    constexpr uint16_t kLimit = 1 << 13;
    U16x8 outside{};
    for (const I16x8& lanes : numbers)
        outside |= std::bit_cast<U16x8>(lanes) + kLimit;
    const U64x2 halves = std::bit_cast<U64x2>(outside & static_cast<uint16_t>(-2 * kLimit));
    return (halves[0] | halves[1]) == 0;
}

using FourSums = std::array<I32x4, 8>;

/// The outputs from the even part and the odd one, of which f and g still want their factor.
inline FourSums joined(I32x4 e0, I32x4 e1, I32x4 e2, I32x4 e3, I32x4 o0, I32x4 o3, I32x4 f4096,
                       I32x4 g4096) {
    // What is left of f and g fits in the lower half of a lane.
    const auto scaled = [](I32x4 x) {
        return weighted(std::bit_cast<I16x8>((x + 2048) >> 12), kC4, 0);
    };
    const I32x4 f = scaled(f4096), g = scaled(g4096);
    return {e0 + o0, e1 + g, e2 + f, e3 + o3, e3 - o3, e2 - f, e1 - g, e0 - o0};
}

/// Four passes at once, from pairs of inputs.
inline FourSums full_pass(I16x8 x04, I16x8 x26, I16x8 x17, I16x8 x53) {
    const I32x4 a = weighted(x17, kC7, -kC1), b = weighted(x17, kC1, kC7);
    const I32x4 u = weighted(x53, kC3, -kC5), v = weighted(x53, kC5, kC3);
    const I32x4 a1 = a - u, d = b - v;
    const I32x4 z0 = weighted(x04, kC4, kC4), z1 = weighted(x04, kC4, -kC4);
    const I32x4 p = weighted(x26, kC2, kC6), q = weighted(x26, kC6, -kC2);
    return joined(z0 + p, z1 + q, z1 - q, z0 - p, b + v, a + u, d - a1, a1 + d);
}

/// The same when inputs 4 to 7 are 0.
inline FourSums corner_pass(I16x8 x02, I16x8 x13) {
    return joined(weighted(x02, kC4, kC2), weighted(x02, kC4, kC6), weighted(x02, kC4, -kC6),
                  weighted(x02, kC4, -kC2), weighted(x13, kC1, kC3), weighted(x13, kC7, -kC5),
                  weighted(x13, kC1 - kC7, -kC3 - kC5), weighted(x13, kC1 + kC7, kC5 - kC3));
}

/// Scales the results of the second pass, for rows 0 to 3 and 4 to 7, and writes them as samples.
inline void write_block(const FourSums& upper, const FourSums& lower, uint8_t* samples,
                        size_t stride) {
    std::array<I16x8, 8> columns;
    for (size_t c = 0; c < 8; ++c) {
        const U16x8 distance = std::bit_cast<U16x8>(Wide{upper[c], lower[c]}.descaled(kRowShift));
        // Only the low 10 bits count.
        columns[c] = (std::bit_cast<I16x8>(distance << 6) >> 6) + 128;
    }
    // Three rounds of interleaving turn the columns into rows.
    const U8x16 c01 = narrowed_to_bytes(columns[0], columns[1]);
    const U8x16 c23 = narrowed_to_bytes(columns[2], columns[3]);
    const U8x16 c45 = narrowed_to_bytes(columns[4], columns[5]);
    const U8x16 c67 = narrowed_to_bytes(columns[6], columns[7]);
    const U8x16 c04 = interleaved_low(c01, c45), c15 = interleaved_high(c01, c45);
    const U8x16 c26 = interleaved_low(c23, c67), c37 = interleaved_high(c23, c67);
    const U8x16 even[] = {interleaved_low(c04, c26), interleaved_high(c04, c26)};
    const U8x16 odd[] = {interleaved_low(c15, c37), interleaved_high(c15, c37)};
    for (int half = 0; half < 2; ++half) {
        for (const U8x16 rows :
             {interleaved_low(even[half], odd[half]), interleaved_high(even[half], odd[half])}) {
            const U64x2 two = std::bit_cast<U64x2>(rows);
            const uint64_t first = two[0], second = two[1];
            std::memcpy(samples, &first, sizeof first);
            std::memcpy(samples + stride, &second, sizeof second);
            samples += 2 * stride;
        }
    }
}

void transform_block(const int16_t* block, uint8_t* samples, size_t stride) {
    std::array<I16x8, 8> x;
    for (size_t r = 0; r < 8; ++r)
        x[r] = load_lanes<I16x8>(block + 8 * r);
    if (!fit_products(x)) return transform_wrapping(block, samples, stride);

    const auto pass = [&] {
        const Pairs x04(x[0], x[4]), x26(x[2], x[6]), x17(x[1], x[7]), x53(x[5], x[3]);
        return std::pair(full_pass(x04.low, x26.low, x17.low, x53.low),
                         full_pass(x04.high, x26.high, x17.high, x53.high));
    };
    const auto [left, right] = pass();
    for (size_t r = 0; r < 8; ++r)
        x[r] = Wide{left[r], right[r]}.descaled(kColumnShift);
    if (!fit_products(x)) return transform_wrapping(block, samples, stride);
    transpose(x);
    const auto [upper, lower] = pass();
    write_block(upper, lower, samples, stride);
}

/// A block with coefficients only in the top left 4 x 4.
void transform_corner(const int16_t* block, uint8_t* samples, size_t stride) {
    std::array<I16x8, 4> x;
    for (size_t r = 0; r < 4; ++r)
        x[r] = std::bit_cast<I16x8>(load_eight(block + 8 * r));
    if (!fit_products(x)) return transform_wrapping(block, samples, stride);

    // Columns in the order 0, 2, 1, 3, so that they are pairs for the second pass.
    const auto reordered = [](I16x8 pairs) {
        const I32x4 columns = std::bit_cast<I32x4>(pairs);
        return std::bit_cast<I16x8>(__builtin_shufflevector(columns, columns, 0, 2, 1, 3));
    };
    const FourSums sums =
        corner_pass(reordered(interleaved_low(x[0], x[2])), reordered(interleaved_low(x[1], x[3])));
    for (size_t i = 0; i < 4; ++i)
        x[i] = Wide{sums[2 * i], sums[2 * i + 1]}.descaled(kColumnShift);
    if (!fit_products(x)) return transform_wrapping(block, samples, stride);

    const auto row_pass = [](I16x8 rows01, I16x8 rows23) {
        const I32x4 a = std::bit_cast<I32x4>(rows01), b = std::bit_cast<I32x4>(rows23);
        return corner_pass(std::bit_cast<I16x8>(__builtin_shufflevector(a, b, 0, 2, 4, 6)),
                           std::bit_cast<I16x8>(__builtin_shufflevector(a, b, 1, 3, 5, 7)));
    };
    write_block(row_pass(x[0], x[1]), row_pass(x[2], x[3]), samples, stride);
}

/// A block of one gray: both passes only scale its first coefficient.
void fill_block(int16_t dc, uint8_t* samples, size_t stride) {
    const int32_t scaled =
        shifted(kC4 * static_cast<uint32_t>(int32_t{dc}) + kColumnRound, kColumnShift);
    const uint64_t row =
        uint64_t{0x0101010101010101} *
        sample(shifted(kC4 * static_cast<uint32_t>(scaled) + kRowRound, kRowShift));
    for (int r = 0; r < 8; ++r, samples += stride)
        std::memcpy(samples, &row, sizeof row);
}

/// sqrt(2) times the cosine and sine of pi / 8, 12 places.
constexpr int32_t kCos8 = 5352, kSin8 = 2217;

std::array<int64_t, 4> transform4(const std::array<int64_t, 4>& x) {
    const int64_t e = (x[0] + x[2]) * 4096, o = (x[0] - x[2]) * 4096;
    const int64_t a = kCos8 * x[1] + kSin8 * x[3], b = kSin8 * x[1] - kCos8 * x[3];
    return {e + a, o + b, o - b, e - a};
}

void half_size(const int16_t* block, uint8_t* samples, size_t stride) {
    std::array<std::array<int64_t, 4>, 4> rows;
    for (size_t c = 0; c < 4; ++c) {
        const auto y = transform4({block[c], block[8 + c], block[16 + c], block[24 + c]});
        for (size_t r = 0; r < 4; ++r)
            rows[r][c] = (y[r] + 2048) >> 12;
    }
    for (size_t r = 0; r < 4; ++r, samples += stride) {
        const auto y = transform4(rows[r]);
        for (size_t c = 0; c < 4; ++c)
            samples[c] = sample(static_cast<int32_t>((y[c] + 16384) >> 15));
    }
}

void quarter_size(const int16_t* block, uint8_t* samples, size_t stride) {
    const int32_t d0 = block[0], d1 = block[1], d8 = block[8], d9 = block[9];
    const auto scaled = [](int32_t sum) { return sample((sum + 4) >> 3); };
    samples[0] = scaled(d0 + d8 + d1 + d9);
    samples[1] = scaled(d0 + d8 - d1 - d9);
    samples[stride] = scaled(d0 - d8 + d1 - d9);
    samples[stride + 1] = scaled(d0 - d8 - d1 + d9);
}

}  // namespace

void jpgReadInverseDCT(const int16_t* block, int last_zigzag, uint8_t* samples, size_t stride) {
    // In zigzag order the first 10 positions lie in a corner of 4 x 4.
    if (last_zigzag == 0)
        fill_block(block[0], samples, stride);
    else if (last_zigzag < 10)
        transform_corner(block, samples, stride);
    else
        transform_block(block, samples, stride);
}

void reduced_inverse_dct(const int16_t* block, int side, uint8_t* samples, size_t stride) {
    if (side == 1)
        samples[0] = sample((block[0] + 4) >> 3);
    else if (side == 2)
        quarter_size(block, samples, stride);
    else
        half_size(block, samples, stride);
}

int last_coefficient_bound(const int16_t* block) {
    // A row is two words of four coefficients.
    uint64_t words[16];
    std::memcpy(words, block, sizeof words);
    uint64_t outside4 = 0;
    for (int i = 0; i < 16; ++i)
        if (i >= 8 || i % 2 == 1) outside4 |= words[i];
    if (outside4 != 0) return 63;
    const auto nonzero = [&](int position) { return block[position] != 0; };
    if ((words[4] | words[6]) != 0 || nonzero(2) || nonzero(3) || nonzero(9) || nonzero(10) ||
        nonzero(11))
        return 9;
    return nonzero(1) || nonzero(8) ? 2 : 0;
}

}  // namespace nuv
