// The transform is separable: eight columns, then eight rows, each by one 8-point pass in fixed
// point. A pass splits its inputs into sums and differences of mirrored pairs. The sums give the
// even outputs with one rotation by 3/8 of a right angle; the differences give the odd ones with
// two rotations after a butterfly. Weights carry 12 fraction bits; the first pass keeps 3 of them
// to round only once more.
//
// Eight columns, or rows, go through a pass together.
#include "jpeg/encode_dct.h"

#include <bit>

#include "common/lanes.h"
#include "jpeg/codec.h"
#include "jpeg/tables.h"

namespace nuv {
namespace {

// sqrt(2) times these, times 4096.
constexpr int16_t kCos16 = 5681, kSin16 = 1130;    // pi / 16
constexpr int16_t kCos316 = 4816, kSin316 = 3218;  // 3 pi / 16
constexpr int16_t kCos8 = 5352, kSin8 = 2217;      // pi / 8
constexpr int16_t kSqrtHalf = 2896;                // 1 / sqrt(2) times 4096
constexpr int16_t kOne = 4096;

constexpr int kWeightBits = 12;
constexpr int kKeptBits = 3;

/// Sums and differences of the inputs that mirror each other.
struct Mirrored {
    I16x8 t0, t1, t2, t3, t4, t5, t6, t7;

    explicit Mirrored(const std::array<I16x8, 8>& x)
        : t0(x[0] + x[7]),
          t1(x[1] + x[6]),
          t2(x[2] + x[5]),
          t3(x[3] + x[4]),
          t4(x[3] - x[4]),
          t5(x[2] - x[5]),
          t6(x[1] - x[6]),
          t7(x[0] - x[7]) {}
};

/// Turns the two inner differences by half a right angle.
struct Turned {
    I16x8 r1, r2;

    explicit Turned(const Mirrored& in) {
        const Pairs inner(in.t6, in.t5);
        r1 = inner.weighted(kSqrtHalf, -kSqrtHalf).descaled(kWeightBits);
        r2 = inner.weighted(kSqrtHalf, kSqrtHalf).descaled(kWeightBits);
    }
};

/// Samples to outputs of up to 8192. All sums on the way fit in 16 bits.
inline void first_pass(std::array<I16x8, 8>& x) {
    constexpr int kDescale = kWeightBits - kKeptBits;
    const Mirrored in(x);
    const Turned turned(in);

    const I16x8 outer = in.t0 + in.t3, inner = in.t1 + in.t2;
    x[0] = (outer + inner) * (1 << kKeptBits);
    x[4] = (outer - inner) * (1 << kKeptBits);
    const Pairs even(in.t0 - in.t3, in.t1 - in.t2);
    x[2] = even.weighted(kCos8, kSin8).descaled(kDescale);
    x[6] = even.weighted(kSin8, -kCos8).descaled(kDescale);

    const Pairs ps(in.t7 + turned.r2, in.t4 + turned.r1);
    const Pairs mn(in.t7 - turned.r2, in.t4 - turned.r1);
    x[1] = ps.weighted(kCos16, kSin16).descaled(kDescale);
    x[7] = ps.weighted(kSin16, -kCos16).descaled(kDescale);
    x[3] = mn.weighted(kCos316, -kSin316).descaled(kDescale);
    x[5] = mn.weighted(kSin316, kCos316).descaled(kDescale);
}

/// The same steps where 16 bits are just enough, because the samples of a block lie within 255 of
/// each other.
///
/// That keeps the differences in range, and those of two sums. Sums of four inputs reach 32768, but
/// only in the first row, which holds multiples of 8: the one that the limit takes off is lost in
/// rounding. What is added to a turned difference would not fit, so the weighted parts are added.
inline void second_pass(std::array<I16x8, 8>& x) {
    constexpr int kDescale = kWeightBits + kKeptBits;
    const Mirrored in(x);
    const Turned turned(in);

    const Pairs sums(limited_sums(in.t0, in.t3), limited_sums(in.t1, in.t2));
    x[0] = sums.weighted(kOne, kOne).descaled(kDescale);
    x[4] = sums.weighted(kOne, -kOne).descaled(kDescale);
    const Pairs even(in.t0 - in.t3, in.t1 - in.t2);
    x[2] = even.weighted(kCos8, kSin8).descaled(kDescale);
    x[6] = even.weighted(kSin8, -kCos8).descaled(kDescale);

    const Pairs t(in.t7, in.t4), r(turned.r2, turned.r1);
    x[1] = (t.weighted(kCos16, kSin16) + r.weighted(kCos16, kSin16)).descaled(kDescale);
    x[7] = (t.weighted(kSin16, -kCos16) + r.weighted(kSin16, -kCos16)).descaled(kDescale);
    x[3] = (t.weighted(kCos316, -kSin316) - r.weighted(kCos316, -kSin316)).descaled(kDescale);
    x[5] = (t.weighted(kSin316, kCos316) - r.weighted(kSin316, kCos316)).descaled(kDescale);
}

}  // namespace

void complibIntFDCT8x8(int16_t* block) {
    std::array<I16x8, 8> lines;
    for (size_t i = 0; i < 8; ++i)
        lines[i] = load_lanes<I16x8>(block + 8 * i);
    first_pass(lines);
    transpose(lines);
    second_pass(lines);
    for (size_t i = 0; i < 8; ++i)
        store_lanes(block + 8 * i, lines[i]);
}

void Quantiser::set_table(const uint32_t* zigzag_table) {
    for (int k = 0; k < 64; ++k) {
        const uint32_t divisor = 8 * zigzag_table[k];
        const int n = kColumnOrder[k];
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
    for (int i = 0; i < kBlockSize; i += 8) {
        const I16x8 value = load_lanes<I16x8>(block + i);
        const U16x8 sign = std::bit_cast<U16x8>(value >> 15);
        const U16x8 size = (std::bit_cast<U16x8>(value) ^ sign) - sign;
        const U16x8 high =
            high_products(size + load_lanes<U16x8>(&half_[i]), load_lanes<U16x8>(&reciprocal_[i]));
        const U16x8 quotient = high_products(high, load_lanes<U16x8>(&scale_[i]));
        store_lanes(block + i, (quotient ^ sign) - sign);
    }
}

}  // namespace nuv
