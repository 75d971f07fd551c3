// The transform is separable: eight columns, then eight rows, each by one 8-point pass in fixed
// point. A pass splits its inputs into sums and differences of mirrored pairs. The sums give the
// even outputs with one rotation by 3/8 of a right angle; the differences give the odd ones with
// two rotations after a butterfly. Weights carry 12 fraction bits; the first pass keeps 3 of them
// to round only once more.
//
// Each pass runs over eight lanes at once, written as plain loops that the compiler turns into
// vector instructions.
#include "jpeg/encode_dct.h"

#include <bit>

#include "jpeg/tables.h"

namespace nuv {
namespace {

// sqrt(2) times these, times 4096.
constexpr int kCos16 = 5681, kSin16 = 1130;    // pi / 16
constexpr int kCos316 = 4816, kSin316 = 3218;  // 3 pi / 16
constexpr int kCos8 = 5352, kSin8 = 2217;      // pi / 8
constexpr int kSqrtHalf = 2896;                // 1 / sqrt(2) times 4096

int32_t descale(int32_t value, int bits) {
    return (value + (1 << (bits - 1))) >> bits;
}

struct Outputs {
    int32_t y[8];  // 0 and 4 as they are, the others times 4096
};

inline Outputs transform(int x0, int x1, int x2, int x3, int x4, int x5, int x6, int x7) {
    const int t0 = x0 + x7, t7 = x0 - x7, t1 = x1 + x6, t6 = x1 - x6;
    const int t2 = x2 + x5, t5 = x2 - x5, t3 = x3 + x4, t4 = x3 - x4;

    const int a = t0 + t3, b = t1 + t2, d = t0 - t3, e = t1 - t2;
    const int r1 = descale(kSqrtHalf * (t6 - t5), 12), r2 = descale(kSqrtHalf * (t6 + t5), 12);
    const int p = t7 + r2, s = t4 + r1, m = t7 - r2, n = t4 - r1;
    return {{a + b, kCos16 * p + kSin16 * s, kCos8 * d + kSin8 * e, kCos316 * m - kSin316 * n,
             a - b, kSin316 * m + kCos316 * n, kSin8 * d - kCos8 * e, kSin16 * p - kCos16 * s}};
}

}  // namespace

void complibIntFDCT8x8(int16_t* block) {
    int32_t work[64];  // column c of the block becomes row c
    for (int c = 0; c < 8; ++c) {
        const int16_t* x = block + c;
        const Outputs out = transform(x[0], x[8], x[16], x[24], x[32], x[40], x[48], x[56]);
        for (int i = 0; i < 8; ++i)
            work[8 * i + c] = i % 4 == 0 ? out.y[i] * 8 : descale(out.y[i], 9);
    }
    for (int r = 0; r < 8; ++r) {
        const int32_t* x = work + 8 * r;
        const Outputs out = transform(x[0], x[1], x[2], x[3], x[4], x[5], x[6], x[7]);
        for (int i = 0; i < 8; ++i)
            block[8 * r + i] = static_cast<int16_t>(descale(out.y[i], i % 4 == 0 ? 3 : 15));
    }
}

void Quantiser::set_table(const uint32_t* zigzag_table) {
    for (int k = 0; k < 64; ++k) {
        const uint32_t divisor = 8 * zigzag_table[k];
        const int n = kNaturalOrder[k];
        // x / divisor = x * reciprocal >> (16 + shift) for every x below 2^15: the reciprocal is
        // rounded up by less than 1, and x * divisor < 2^(16 + shift) keeps that below one more
        // whole. A power of 2 has an exact reciprocal of 16 bits with a shift one smaller.
        const int shift = std::bit_width(divisor - 1) - 1;
        half_[n] = static_cast<uint16_t>(divisor / 2);
        reciprocal_[n] =
            static_cast<uint16_t>(((uint32_t{1} << (16 + shift)) + divisor - 1) / divisor);
        scale_[n] = static_cast<uint16_t>(1 << (16 - shift));
    }
}

void Quantiser::quantise(int16_t* block) const {
    for (int i = 0; i < 64; ++i) {
        const int sign = block[i] >> 15;
        const uint16_t x = static_cast<uint16_t>((block[i] ^ sign) - sign + half_[i]);
        const uint16_t high = static_cast<uint16_t>(uint32_t{x} * reciprocal_[i] >> 16);
        const uint16_t quotient = static_cast<uint16_t>(uint32_t{high} * scale_[i] >> 16);
        block[i] = static_cast<int16_t>((quotient ^ sign) - sign);
    }
}

}  // namespace nuv
