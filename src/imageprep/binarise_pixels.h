// The pixel work of binarisation: brightness histograms of a window, and its pixels written as bits
// by a threshold.
#pragma once

#include "common/image.h"
#include "imageprep/binarise_threshold.h"

namespace nuv {

/// Brightness of a blue, green, red pixel.
constexpr uint8_t RGB2Br(const uint8_t* bgr) {
    return static_cast<uint8_t>((29u * bgr[0] + 150u * bgr[1] + 77u * bgr[2]) >> 8);
}

/// First byte of a window's row; the window's pixels start at column window.x.
inline uint8_t* window_row(const ImageWindow& window, int32_t row) {
    return window.data + (static_cast<ptrdiff_t>(window.y) + row) * window.bytes_per_line;
}

// Histograms of 8-bit and 24-bit windows.
void Hist8(const ImageWindow& window, Histogram& histogram);
void Hist24(const ImageWindow& window, Histogram& histogram);

// The same for palette images. Palette entries are 4 bytes: blue, green, red and one not read; a
// 4-bit image needs 16 of them, an 8-bit image 256.
void Hist4C(const ImageWindow& window, Histogram& histogram, const uint8_t* palette);
void Hist8C(const ImageWindow& window, Histogram& histogram, const uint8_t* palette);

// Write an 8-bit or 24-bit window as bits into the same place of a 1-bit page; all other bits of
// the page keep their values. With polarity 1 a pixel darker than the threshold is black, with 0
// any other.
void RectBin8(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int threshold,
              int polarity);
void RectBin24(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int threshold,
               int polarity);

// Write whole palette images as bits. The bits that fill up a row's last byte are white.
void ImgBin4C(const TBM& image, const uint8_t* palette, int threshold, uint8_t* out,
              int32_t out_bytes_per_line, int polarity);
void ImgBin8C(const TBM& image, const uint8_t* palette, int threshold, uint8_t* out,
              int32_t out_bytes_per_line, int polarity);

}  // namespace nuv
