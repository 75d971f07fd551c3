// Colour conversion after JFIF: R = Y + 1.402 Cr, B = Y + 1.772 Cb, G = Y - 0.34414 Cb - 0.71414
// Cr, with the chroma counted from 128 and each term rounded on its own.
#include "jpeg/write_pixels.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "common/lanes.h"

namespace nuv {
namespace {

// The factors, times 2^14.
constexpr int16_t kCbToBlue = 29033, kCbToGreen = -5638, kCrToGreen = -11700, kCrToRed = 22971;
constexpr int kTermBits = 6;
constexpr int kHalfTerm = 1 << (kTermBits - 1);

/// What a chroma sample adds to a colour. It takes the upper half of a 32-bit product, as lanes do.
constexpr int term(int chroma, int16_t factor) {
    return (((chroma - 128) * 256 * factor >> 16) + kHalfTerm) >> kTermBits;
}

/// Whether that is the exact term, to the nearest whole number, for every sample.
constexpr bool rounds_exactly(int16_t factor, int64_t millionths) {
    for (int chroma = 0; chroma < 256; ++chroma) {
        const int64_t product = millionths * (chroma - 128);
        if (term(chroma, factor) != (product + (product < 0 ? -500000 : 500000)) / 1000000)
            return false;
    }
    return true;
}
static_assert(rounds_exactly(kCbToBlue, 1772000) && rounds_exactly(kCbToGreen, -344140) &&
              rounds_exactly(kCrToGreen, -714140) && rounds_exactly(kCrToRed, 1402000));

I16x8 widened(U8x16 samples) {
    return std::bit_cast<I16x8>(interleaved_low(samples, U8x16{}));
}

/// The distance from 128, times 256.
I16x8 chroma(U8x16 samples) {
    return std::bit_cast<I16x8>(interleaved_low(U8x16{}, samples ^ 128));
}

I16x8 terms(I16x8 distance, int16_t factor) {
    return (high_products(distance, I16x8{} + factor) + kHalfTerm) >> kTermBits;
}

/// Stores four pixels of blue, green, red and a spare byte without the spare ones: 12 bytes, and
/// two more that the next pixel writes again.
void store_pixels(U8x16 pixels, uint8_t* out) {
    const U64x2 pairs = std::bit_cast<U64x2>(pixels);
    const U64x2 joined = (pairs & 0xFFFFFF) | (pairs >> 8 & 0xFFFFFF000000);
    const uint64_t first = joined[0], second = joined[1];
    std::memcpy(out, &first, sizeof first);
    std::memcpy(out + 6, &second, sizeof second);
}

constexpr size_t kEightPixels = 8 * 3;
constexpr size_t kSpareBytes = 2;

/// Converts eight pixels, and writes kSpareBytes behind them.
inline void write_eight(const uint8_t* luminance, const uint8_t* cb, const uint8_t* cr,
                        uint8_t* out) {
    const I16x8 y = widened(load_eight(luminance));
    const I16x8 b = chroma(load_eight(cb)), r = chroma(load_eight(cr));
    const U8x16 blue_red = narrowed_to_bytes(y + terms(b, kCbToBlue), y + terms(r, kCrToRed));
    const U8x16 green = narrowed_to_bytes(y + terms(b, kCbToGreen) + terms(r, kCrToGreen), I16x8{});
    const auto blue_green = std::bit_cast<U16x8>(interleaved_low(blue_red, green));
    const auto red = std::bit_cast<U16x8>(interleaved_high(blue_red, green));
    store_pixels(std::bit_cast<U8x16>(interleaved_low(blue_green, red)), out);
    store_pixels(std::bit_cast<U8x16>(interleaved_high(blue_green, red)), out + 12);
}

template <int N>
void interleave(const std::array<const uint8_t*, N>& rows, size_t width, uint8_t* out) {
    for (size_t x = 0; x < width; ++x, out += N)
        for (size_t c = 0; c < N; ++c)
            out[c] = rows[c][x];
}

}  // namespace

void write_samples(const SampleRows& rows, int components, bool blue_first, size_t width,
                   uint8_t* out) {
    switch (components) {
        case 1:
            std::copy_n(rows[0], width, out);
            break;
        case 2:
            interleave<2>({rows[0], rows[1]}, width, out);
            break;
        case 3:
            if (blue_first)
                interleave<3>({rows[2], rows[1], rows[0]}, width, out);
            else
                interleave<3>({rows[0], rows[1], rows[2]}, width, out);
            break;
        default:
            interleave<4>(rows, width, out);
            break;
    }
}

void jpgReadYuv2RGB(uint8_t* red, uint8_t* green, uint8_t* blue, uint8_t y, uint8_t cb,
                    uint8_t cr) {
    const auto limited = [](int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); };
    *red = limited(y + term(cr, kCrToRed));
    *green = limited(y + term(cb, kCbToGreen) + term(cr, kCrToGreen));
    *blue = limited(y + term(cb, kCbToBlue));
}

void write_ycbcr(const SampleRows& rows, size_t width, uint8_t* out) {
    size_t x = 0;
    for (; x + 8 < width; x += 8, out += kEightPixels)
        write_eight(rows[0] + x, rows[1] + x, rows[2] + x, out);
    uint8_t last[kEightPixels + kSpareBytes];
    write_eight(rows[0] + x, rows[1] + x, rows[2] + x, last);
    std::memcpy(out, last, 3 * (width - x));
}

}  // namespace nuv
