// A gray or colour pixel is an edge when the 4 x 4 pixels right of and below it differ enough
// between their upper and lower, or left and right halves. The sums of two rows serve all columns,
// so they are taken first, a stretch of the row at a time. A 1-bit pixel is an edge when it differs
// from its left or lower neighbour.
#include "imageprep/binarise_edges.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace nuv {
namespace {

constexpr int kSide = 4;
constexpr int kContrast = 500;      // of the sums of eight pixels
constexpr int32_t kStretch = 1024;  // columns

/// Which of `count` columns from `rows` on are edges, by the strongest of the pixels' bytes.
template <int kPixelBytes>
void find_edges(const uint8_t* rows, ptrdiff_t bytes_per_line, int32_t count, uint8_t* edge) {
    int16_t upper[(kStretch + kSide) * kPixelBytes], lower[(kStretch + kSide) * kPixelBytes];
    const int32_t bytes = (count + kSide - 1) * kPixelBytes;
    for (int32_t i = 0; i < bytes; ++i) {
        upper[i] = static_cast<int16_t>(rows[i] + rows[i + bytes_per_line]);
        lower[i] =
            static_cast<int16_t>(rows[i + 2 * bytes_per_line] + rows[i + 3 * bytes_per_line]);
    }
    for (int32_t c = 0; c < count; ++c) {
        bool found = false;
        for (int k = 0; k < kPixelBytes; ++k) {
            const int16_t* u = upper + c * kPixelBytes + k;
            const int16_t* l = lower + c * kPixelBytes + k;
            const int top_left = u[0] + u[kPixelBytes];
            const int top_right = u[2 * kPixelBytes] + u[3 * kPixelBytes];
            const int bottom_left = l[0] + l[kPixelBytes];
            const int bottom_right = l[2 * kPixelBytes] + l[3 * kPixelBytes];
            const int vertical = bottom_left + bottom_right - top_left - top_right;
            const int horizontal = top_right + bottom_right - top_left - bottom_left;
            found |= std::abs(vertical) + std::abs(horizontal) > kContrast;
        }
        edge[c] = found;
    }
}

/// The edge of the 4 x 4 pixels from (c, r) on is marked at (c + 1, r + 1).
template <int kPixelBytes>
void mark_edges(const TBM& image, uint8_t* out, int32_t out_bytes_per_line) {
    std::memset(out, 0,
                static_cast<size_t>(out_bytes_per_line) * static_cast<size_t>(image.height));
    const int32_t columns = image.width - kSide;
    for (int32_t r = 0; r < image.height - kSide; ++r) {
        const uint8_t* row = pixels(image) + static_cast<ptrdiff_t>(r) * image.bytes_per_line;
        uint8_t* out_row = out + static_cast<ptrdiff_t>(r + 1) * out_bytes_per_line;
        for (int32_t c = 0; c < columns; c += kStretch) {
            uint8_t edge[kStretch];
            const int32_t count = std::min(kStretch, columns - c);
            find_edges<kPixelBytes>(row + ptrdiff_t{c} * kPixelBytes, image.bytes_per_line, count,
                                    edge);
            for (int32_t i = 0; i < count; ++i) {
                const int32_t x = c + i + 1;
                out_row[x / 8] |= static_cast<uint8_t>(edge[i] << (7 - x % 8));
            }
        }
    }
}

void mark_bilevel_edges(const TBM& image, uint8_t* out, int32_t out_bytes_per_line) {
    const size_t bytes = packed_row_bytes(image.width, 1);
    const uint8_t* row = pixels(image);
    for (int32_t r = 0; r < image.height; ++r) {
        const uint8_t* below = r + 1 < image.height ? row + image.bytes_per_line : row;
        int left = 0;
        for (size_t i = 0; i < bytes; ++i) {
            const int shifted = row[i] >> 1 | (left & 1) << 7;
            out[i] = static_cast<uint8_t>((row[i] ^ shifted) | (row[i] ^ below[i]));
            left = row[i];
        }
        row += image.bytes_per_line;
        out += out_bytes_per_line;
    }
}

}  // namespace

int KZ_spMakeEdge(const TBM& image, uint8_t* out, int32_t out_bytes_per_line) {
    if (int64_t{out_bytes_per_line} * 8 < image.width) return -104;
    switch (image.type) {
        case kTypeBilevel:
            mark_bilevel_edges(image, out, out_bytes_per_line);
            return 0;
        case kTypeGray:
            mark_edges<1>(image, out, out_bytes_per_line);
            return 0;
        case kTypeColour:
            mark_edges<3>(image, out, out_bytes_per_line);
            return 0;
        default:
            return -104;
    }
}

}  // namespace nuv
