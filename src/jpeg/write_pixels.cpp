// Colour conversion after JFIF, through tables: R = Y + 1.402 Cr, B = Y + 1.772 Cb,
// G = Y - 0.34414 Cb - 0.71414 Cr, with the chroma counted from 128 and each term rounded on its
// own.
#include "jpeg/write_pixels.h"

#include <algorithm>
#include <cstring>

namespace nuv {
namespace {

/// Terms of a chroma sample, in millionths of the factor.
constexpr std::array<int16_t, 256> terms(int64_t factor) {
    std::array<int16_t, 256> table{};
    for (int i = 0; i < 256; ++i) {
        const int64_t product = factor * (i - 128);
        // Halves are rounded away from zero.
        const int64_t half = product < 0 ? -500000 : 500000;
        table[static_cast<size_t>(i)] = static_cast<int16_t>((product + half) / 1000000);
    }
    return table;
}

constexpr auto kCbToBlue = terms(1772000);
constexpr auto kCbToGreen = terms(-344140);
constexpr auto kCrToGreen = terms(-714140);
constexpr auto kCrToRed = terms(1402000);

/// Pixels that are converted together.
constexpr size_t kRun = 64;

uint8_t limited(int16_t value) {
    return static_cast<uint8_t>(std::clamp<int16_t>(value, 0, 255));
}

/// Adds the terms to up to kRun samples. The sums and the joining of the three colours to words go
/// over arrays of a fixed length, which the compiler does many at a time; the words are then
/// stored every three bytes, each over the spare byte of the one before.
inline void write_run(const uint8_t* luminance, const int16_t* blue, const int16_t* green,
                      const int16_t* red, size_t count, uint8_t* out) {
    uint8_t colours[3][kRun];
    const int16_t* const terms[3] = {blue, green, red};
    for (size_t c = 0; c < 3; ++c) {
        const auto sum = [&](size_t i) {
            colours[c][i] = limited(static_cast<int16_t>(luminance[i] + terms[c][i]));
        };
        if (count == kRun)
            for (size_t i = 0; i < kRun; ++i)
                sum(i);
        else
            for (size_t i = 0; i < count; ++i)
                sum(i);
    }
    uint32_t words[kRun];
    for (size_t i = 0; i < kRun; ++i)
        words[i] = colours[0][i] | uint32_t{colours[1][i]} << 8 | uint32_t{colours[2][i]} << 16;
    for (size_t i = 0; i + 1 < count; ++i, out += 3)
        std::memcpy(out, &words[i], 4);
    std::memcpy(out, &words[count - 1], 3);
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

void ChromaTerms::resize(size_t width) {
    blue.resize(width);
    green.resize(width);
    red.resize(width);
}

void ChromaTerms::set(const uint8_t* cb, const uint8_t* cr, size_t width) {
    for (size_t x = 0; x < width; ++x) {
        blue[x] = kCbToBlue[cb[x]];
        green[x] = static_cast<int16_t>(kCbToGreen[cb[x]] + kCrToGreen[cr[x]]);
        red[x] = kCrToRed[cr[x]];
    }
}

void jpgReadYuv2RGB(uint8_t* red, uint8_t* green, uint8_t* blue, uint8_t y, uint8_t cb,
                    uint8_t cr) {
    *red = limited(static_cast<int16_t>(y + kCrToRed[cr]));
    *green = limited(static_cast<int16_t>(y + kCbToGreen[cb] + kCrToGreen[cr]));
    *blue = limited(static_cast<int16_t>(y + kCbToBlue[cb]));
}

void write_ycbcr(const uint8_t* luminance, const ChromaTerms& chroma, size_t width, uint8_t* out) {
    const auto write = [&](size_t x, size_t count) {
        write_run(luminance + x, chroma.blue.data() + x, chroma.green.data() + x,
                  chroma.red.data() + x, count, out + 3 * x);
    };
    size_t x = 0;
    for (; x + kRun <= width; x += kRun)
        write(x, kRun);
    // The last run takes in some pixels of the one before, so that it is as long as the others.
    if (x < width) width >= kRun ? write(width - kRun, kRun) : write(0, width);
}

}  // namespace nuv
