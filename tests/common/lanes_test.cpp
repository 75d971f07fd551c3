// The instructions behind the lane operations against the plain loops that say what they do.
#include "common/lanes.h"

#include <gtest/gtest.h>

#include <random>

namespace nuv {
namespace {

/// Many lanes at the ends of their range, where instructions limit or wrap.
template <class Lanes>
Lanes random_lanes(std::minstd_rand& random) {
    // In 16-bit lanes the last two wrap to -1 and 0.
    constexpr int64_t kEnds[] = {0, 1, -1, 32767, -32768, 2147483647, -2147483648};
    Lanes lanes;
    for (size_t i = 0; i < 16 / sizeof lanes[0]; ++i) {
        // The generator stays below 2^31, so the factor 3 is what lets the top bit of a 32-bit
        // lane be set. The shift by 0 to 23 mixes large and small values.
        const int64_t any = static_cast<int64_t>(random() * 3) >> random() % 24;
        lanes[i] = static_cast<decltype(+lanes[0])>(random() % 2 ? any : kEnds[random() % 7]);
    }
    return lanes;
}

// Compares all 16 bytes, so one differing lane is enough to fail.
template <class Lanes>
bool same(Lanes a, Lanes b) {
    return std::memcmp(&a, &b, sizeof a) == 0;
}

TEST(JpegLanes, InstructionsDoWhatThePlainLoopsSay) {
    // The fixed seed repeats the same 20000 rounds in every run.
    std::minstd_rand random(5);
    for (int i = 0; i < 20000; ++i) {
        const auto a = random_lanes<I16x8>(random), b = random_lanes<I16x8>(random);
        // The same bits read as unsigned, for the other form of high_products.
        const auto u = std::bit_cast<U16x8>(a), v = std::bit_cast<U16x8>(b);
        const auto wide_a = random_lanes<I32x4>(random), wide_b = random_lanes<I32x4>(random);
        ASSERT_TRUE(same(pair_products(a, b), plain_lanes::pair_products(a, b)));
        ASSERT_TRUE(same(high_products(a, b), plain_lanes::high_products(a, b)));
        ASSERT_TRUE(same(high_products(u, v), plain_lanes::high_products(u, v)));
        ASSERT_TRUE(same(limited_sums(a, b), plain_lanes::limited_sums(a, b)));
        ASSERT_TRUE(same(narrowed(wide_a, wide_b), plain_lanes::narrowed(wide_a, wide_b)));
        ASSERT_TRUE(same(narrowed_to_bytes(a, b), plain_lanes::narrowed_to_bytes(a, b)));
        ASSERT_EQ(nonzero_lanes(a, b), plain_lanes::nonzero_lanes(a, b));
    }
}

}  // namespace
}  // namespace nuv
