// The 8 x 8 inverse DCT in integers: a pass over the columns, then one over the rows.
//
// Constants have 12 binary places. Most blocks of a page have few coefficients, all in the top left
// corner, so the passes exist for 1, 2, 4 and 8 inputs that may differ from 0; the compiler leaves
// out what is multiplied by the others. Sums are formed in unsigned arithmetic: sound files stay
// far inside 32 bits, hostile ones wrap.
#include "jpeg/inverse_dct.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace nuv {
namespace {

// cos(k pi / 16) with 12 places; those of the even part carry the factor sqrt(2).
constexpr uint32_t kC1 = 4017, kC3 = 3406, kC5 = 2276, kC7 = 799;
constexpr uint32_t kC2 = 3784, kC6 = 1567;
constexpr uint32_t kC4 = 181 * 16;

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

/// One pass of 8 outputs, not yet scaled, from the first N inputs; the others are 0.
template <int N>
inline void transform8(const std::array<uint32_t, 8>& in, std::array<uint32_t, 8>& out) {
    const auto x = [&](int i) { return i < N ? in[static_cast<size_t>(i)] : 0u; };

    const uint32_t a = kC7 * x(1) - kC1 * x(7), b = kC1 * x(1) + kC7 * x(7);
    const uint32_t u = kC3 * x(5) - kC5 * x(3), v = kC5 * x(5) + kC3 * x(3);
    const uint32_t o3 = a + u, o0 = b + v, a1 = a - u, d = b - v;
    const uint32_t f = kC4 * static_cast<uint32_t>(shifted(d - a1 + 2048, 12));
    const uint32_t g = kC4 * static_cast<uint32_t>(shifted(a1 + d + 2048, 12));

    const uint32_t z0 = kC4 * (x(0) + x(4)), z1 = kC4 * (x(0) - x(4));
    const uint32_t p = kC2 * x(2) + kC6 * x(6), q = kC6 * x(2) - kC2 * x(6);
    const uint32_t e0 = z0 + p, e3 = z0 - p, e1 = z1 + q, e2 = z1 - q;

    out = {e0 + o0, e1 + g, e2 + f, e3 + o3, e3 - o3, e2 - f, e1 - g, e0 - o0};
}

template <int N>
void transform_block(const int16_t* block, uint8_t* samples, size_t stride) {
    uint32_t columns[N][8];
    for (int c = 0; c < N; ++c) {
        std::array<uint32_t, 8> in{}, out;
        for (int r = 0; r < N; ++r)
            in[static_cast<size_t>(r)] = static_cast<uint32_t>(int32_t{block[r * 8 + c]});
        transform8<N>(in, out);
        for (size_t r = 0; r < 8; ++r)
            columns[c][r] = static_cast<uint32_t>(shifted(out[r] + kColumnRound, kColumnShift));
    }
    for (size_t r = 0; r < 8; ++r, samples += stride) {
        std::array<uint32_t, 8> in{}, out;
        for (size_t c = 0; c < N; ++c)
            in[c] = columns[c][r];
        transform8<N>(in, out);
        for (size_t c = 0; c < 8; ++c)
            samples[c] = sample(shifted(out[c] + kRowRound, kRowShift));
    }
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
    // In zigzag order the first 3 positions lie in a corner of 2 x 2, the first 10 in one of 4 x 4.
    if (last_zigzag == 0)
        fill_block(block[0], samples, stride);
    else if (last_zigzag < 3)
        transform_block<2>(block, samples, stride);
    else if (last_zigzag < 10)
        transform_block<4>(block, samples, stride);
    else
        transform_block<8>(block, samples, stride);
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
