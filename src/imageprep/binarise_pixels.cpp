// Everything here goes by rows of gray bytes: colour is turned to brightness a stretch at a time,
// and eight gray bytes in a 64-bit word are compared with the threshold at once. Counting and
// writing a colour page each turn it to gray anew: that takes less time than filling a gray copy of
// the page.
#include "imageprep/binarise_pixels.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "common/lanes.h"
#include "imageprep/bit_words.h"

namespace nuv {
namespace {

constexpr int32_t kStretch = 1024;  // pixels of a row that are turned to gray at a time
constexpr uint64_t kTopBits = 0x8080808080808080;
constexpr uint64_t kEachByte = 0x0101010101010101;

/// Counts bytes into four histograms in turn, since two equal neighbours in one histogram would
/// have to wait for each other.
class ByteCounter {
  public:
    void add(const uint8_t* p, int32_t count) {
        int32_t i = 0;
        for (; i + 8 <= count; i += 8) {
            const uint64_t v = load_word(p + i);
            for (int k = 0; k < 8; ++k)
                ++counts_[k % 4][(v >> (8 * k)) & 0xFF];
        }
        for (; i < count; ++i)
            ++counts_[0][p[i]];
    }
    void store(Histogram& histogram) const {
        for (int i = 0; i < 256; ++i) {
            histogram[i] = counts_[0][i] + counts_[1][i] + counts_[2][i] + counts_[3][i];
        }
    }

  private:
    Histogram counts_[4]{};
};

uint32_t pixel_word(const uint8_t* bgr) {
    uint32_t word;
    std::memcpy(&word, bgr, sizeof word);
    return word;
}

/// The brightness of four pixels, as RGB2Br has it. Reads 13 bytes.
I32x4 four_grays(const uint8_t* bgr) {
    constexpr I16x8 kBlueRed = {29, 77, 29, 77, 29, 77, 29, 77};
    constexpr I16x8 kGreen = {150, 0, 150, 0, 150, 0, 150, 0};
    const U32x4 words = {pixel_word(bgr), pixel_word(bgr + 3), pixel_word(bgr + 6),
                         pixel_word(bgr + 9)};
    return (pair_products(std::bit_cast<I16x8>(words & 0xFF00FF), kBlueRed) +
            pair_products(std::bit_cast<I16x8>(words >> 8 & 0xFF), kGreen)) >>
           8;
}

void to_gray(const uint8_t* bgr, uint8_t* gray, int32_t count) {
    int32_t i = 0;
    for (; i + 16 < count; i += 16, bgr += 48) {
        store_lanes(gray + i,
                    narrowed_to_bytes(narrowed(four_grays(bgr), four_grays(bgr + 12)),
                                      narrowed(four_grays(bgr + 24), four_grays(bgr + 36))));
    }
    for (; i < count; ++i, bgr += 3)
        gray[i] = RGB2Br(bgr);
}

/// Calls step(first column, gray bytes, count) for each stretch of a 24-bit window's row.
template <typename Step>
void for_gray_stretches(const ImageWindow& window, int32_t row, Step step) {
    uint8_t gray[kStretch];
    const uint8_t* pixel = window_row(window, row) + ptrdiff_t{3} * window.x;
    for (int32_t i = 0; i < window.width; i += kStretch) {
        const int32_t count = std::min(kStretch, window.width - i);
        to_gray(pixel + ptrdiff_t{3} * i, gray, count);
        step(window.x + i, gray, count);
    }
}

/// Turns gray bytes into bits, 1 for black.
class Binariser {
  public:
    Binariser(int threshold, int polarity) {
        // "Below 256" holds for every byte, as "not below 0" does.
        const bool all = threshold > 255;
        threshold_ = kEachByte * static_cast<uint8_t>(all ? 0 : std::max(threshold, 0));
        invert_ = all != (polarity == 0) ? 0xFF : 0;
    }

    /// Writes the bits of `count` pixels into a row from column `x` on.
    void write(const uint8_t* gray, int32_t count, uint8_t* row, int32_t x) const {
        uint8_t* out = row + x / 8;
        if (x % 8 != 0) {
            const int32_t head = std::min(count, 8 - x % 8);
            write_part(gray, head, out++, x % 8);
            gray += head;
            count -= head;
        }
        for (; count >= 8; count -= 8, gray += 8)
            *out++ = bits(load_word(gray));
        if (count > 0) write_part(gray, count, out, 0);
    }

  private:
    /// The bits of eight pixels, the first in the top byte.
    uint8_t bits(uint64_t pixels) const {
        // Subtracting the low seven bits of each byte leaves its top bit set where they are not
        // below the threshold's; the top bits of pixel and threshold decide first.
        const uint64_t low_not_below = (pixels | kTopBits) - (threshold_ & ~kTopBits);
        const uint64_t below = (~pixels & threshold_) | (~(pixels ^ threshold_) & ~low_not_below);
        // The product gathers the eight top bits in its highest byte.
        return static_cast<uint8_t>(((below & kTopBits) * 0x0002040810204081) >> 56) ^ invert_;
    }

    /// Up to eight pixels into one byte from bit `first` on; its other bits stay.
    void write_part(const uint8_t* gray, int32_t count, uint8_t* out, int32_t first) const {
        uint64_t pixels = 0;
        for (int32_t i = 0; i < count; ++i)
            pixels |= uint64_t{gray[i]} << (56 - 8 * (first + i));
        const int mask = (0xFF >> first) & ~(0xFF >> (first + count));
        *out = static_cast<uint8_t>((*out & ~mask) | (bits(pixels) & mask));
    }

    uint64_t threshold_;
    uint8_t invert_;
};

}  // namespace

void Hist8(const ImageWindow& window, Histogram& histogram) {
    ByteCounter counter;
    for (int32_t j = 0; j < window.height; ++j) {
        counter.add(window_row(window, j) + window.x, window.width);
    }
    counter.store(histogram);
}

void Hist24(const ImageWindow& window, Histogram& histogram) {
    ByteCounter counter;
    for (int32_t j = 0; j < window.height; ++j) {
        for_gray_stretches(window, j, [&](int32_t, const uint8_t* gray, int32_t count) {
            counter.add(gray, count);
        });
    }
    counter.store(histogram);
}

void Hist8C(const ImageWindow& window, Histogram& histogram, const uint8_t* palette) {
    Histogram indexes;
    Hist8(window, indexes);
    histogram.fill(0);
    for (int i = 0; i < 256; ++i)
        histogram[RGB2Br(palette + 4 * i)] += indexes[i];
}

void Hist4C(const ImageWindow& window, Histogram& histogram, const uint8_t* palette) {
    uint32_t indexes[16] = {};
    for (int32_t j = 0; j < window.height; ++j) {
        const uint8_t* row = window_row(window, j);
        for (int32_t x = window.x; x < window.x + window.width; ++x) {
            ++indexes[x % 2 == 0 ? row[x / 2] >> 4 : row[x / 2] & 15];
        }
    }
    histogram.fill(0);
    for (int i = 0; i < 16; ++i)
        histogram[RGB2Br(palette + 4 * i)] += indexes[i];
}

void RectBin8(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int threshold,
              int polarity) {
    const Binariser binariser(threshold, polarity);
    uint8_t* out_row = out + static_cast<ptrdiff_t>(window.y) * out_bytes_per_line;
    for (int32_t j = 0; j < window.height; ++j, out_row += out_bytes_per_line) {
        binariser.write(window_row(window, j) + window.x, window.width, out_row, window.x);
    }
}

void RectBin24(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int threshold,
               int polarity) {
    const Binariser binariser(threshold, polarity);
    uint8_t* out_row = out + static_cast<ptrdiff_t>(window.y) * out_bytes_per_line;
    for (int32_t j = 0; j < window.height; ++j, out_row += out_bytes_per_line) {
        for_gray_stretches(window, j, [&](int32_t x, const uint8_t* gray, int32_t count) {
            binariser.write(gray, count, out_row, x);
        });
    }
}

void ImgBin8C(const TBM& image, const uint8_t* palette, int threshold, uint8_t* out,
              int32_t out_bytes_per_line, int polarity) {
    uint8_t black[256];
    for (int i = 0; i < 256; ++i)
        black[i] = (RGB2Br(palette + 4 * i) < threshold) == (polarity != 0);

    const uint8_t* row = pixels(image);
    for (int32_t j = 0; j < image.height;
         ++j, row += image.bytes_per_line, out += out_bytes_per_line) {
        for (int32_t x = 0; x < image.width; x += 8) {
            const int32_t count = std::min(8, image.width - x);
            int bits = 0;
            for (int32_t i = 0; i < count; ++i)
                bits |= black[row[x + i]] << (7 - i);
            out[x / 8] = static_cast<uint8_t>(bits);
        }
    }
}

void ImgBin4C(const TBM& image, const uint8_t* palette, int threshold, uint8_t* out,
              int32_t out_bytes_per_line, int polarity) {
    uint8_t pairs[256];  // two bits for the two pixels of a byte
    const auto black = [&](int i) {
        return (RGB2Br(palette + 4 * i) < threshold) == (polarity != 0);
    };
    for (int i = 0; i < 256; ++i)
        pairs[i] = static_cast<uint8_t>(black(i >> 4) * 2 + black(i & 15));

    const uint8_t* row = pixels(image);
    for (int32_t j = 0; j < image.height;
         ++j, row += image.bytes_per_line, out += out_bytes_per_line) {
        for (int32_t x = 0; x < image.width; x += 8) {
            const int32_t count = std::min(8, image.width - x);
            int bits = 0;
            for (int32_t i = 0; i < count; i += 2)
                bits |= pairs[row[(x + i) / 2]] << (6 - i);
            // The filler behind an odd width is no pixel.
            out[x / 8] = static_cast<uint8_t>(bits & ~(0xFF >> count));
        }
    }
}

}  // namespace nuv
