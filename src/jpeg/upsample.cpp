/*
 * Widens a row by a whole factor, either blending neighbouring samples or repeating each one.
 * Factor 2 takes a shorter loop with the same results as the general one.
 */
#include "jpeg/upsample.h"

#include <algorithm>

namespace nuv {
namespace {

/// Factor 2 is what photographs and scans use; the compiler turns this loop into vector averages.
void double_row(const uint8_t* __restrict source, size_t width, uint8_t* __restrict out) {
    for (size_t x = 0; x + 1 < width; ++x) {
        out[2 * x] = source[x];
        out[2 * x + 1] = static_cast<uint8_t>((source[x] + source[x + 1] + 1) / 2);
    }
    // The last sample has no right neighbour. The index needs a width of at least 1, which the
    // caller ensures.
    out[2 * width - 2] = out[2 * width - 1] = source[width - 1];
}

}  // namespace

void interpolate_row(const uint8_t* source, size_t width, int factor, uint8_t* out) {
    if (width == 0) return;
    if (factor == 2) return double_row(source, width, out);
    for (size_t x = 0; x < width; ++x) {
        const int left = source[x], right = source[std::min(x + 1, width - 1)];
        // From 10 to 20 with factor 4 this gives 10, 13, 15, 18.
        for (int m = 0; m < factor; ++m)
            *out++ = static_cast<uint8_t>((left * (factor - m) + right * m + factor / 2) / factor);
    }
}

void repeat_row(const uint8_t* source, size_t width, int factor, uint8_t* out) {
    for (size_t x = 0; x < width; ++x)
        out = std::fill_n(out, factor, source[x]);
}

}  // namespace nuv
