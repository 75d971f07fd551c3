// A gray or colour pixel is an edge when the 4 x 4 pixels right of and below it differ enough
// between their upper and lower, or left and right halves: when the differences of the sums of the
// halves come to more than 500. A 1-bit pixel is an edge when it differs from its left or lower
// neighbour.
//
// With a, b over c, d as the sums of the quarters, |c + d - a - b| + |b + d - a - c| is twice the
// larger of |d - a| and |c - b|, which is what is compared here. A row of quarters serves as the
// upper one of one row of pixels and as the lower one two rows above, so three of them are kept.
#include "imageprep/binarise_edges.h"

#include <algorithm>
#include <cstring>

#include "nuv.h"

namespace nuv {
namespace {

constexpr int kSide = 4;
constexpr int kQuarter = kSide / 2;
constexpr int kContrast = 250;      // of the sums of four pixels
constexpr int32_t kStretch = 1024;  // columns

/// Sums of the 2 x 2 pixels that begin at each of `count` bytes.
template <int kPixelBytes>
void sum_quarters(const uint8_t* row, ptrdiff_t bytes_per_line, int32_t count, int16_t* sums) {
    const uint8_t* below = row + bytes_per_line;
    for (int32_t i = 0; i < count; ++i)
        sums[i] =
            static_cast<int16_t>(row[i] + row[i + kPixelBytes] + below[i] + below[i + kPixelBytes]);
}

/// Which bytes differ enough: 1 or 0.
template <int kPixelBytes>
void compare_quarters(const int16_t* upper, const int16_t* lower, int32_t count, uint8_t* differs) {
    constexpr int kRight = kQuarter * kPixelBytes;
    for (int32_t i = 0; i < count; ++i) {
        const auto falling = static_cast<int16_t>(lower[i + kRight] - upper[i]);
        const auto rising = static_cast<int16_t>(lower[i] - upper[i + kRight]);
        const int16_t largest = std::max(std::max(falling, static_cast<int16_t>(-falling)),
                                         std::max(rising, static_cast<int16_t>(-rising)));
        differs[i] = largest > kContrast;
    }
}

/// The columns of which a byte differs, as bits, for eight columns.
template <int kPixelBytes>
int edges_of_eight(const uint8_t* differs) {
    uint64_t words[kPixelBytes], any = 0;
    std::memcpy(words, differs, sizeof words);
    for (const uint64_t word : words)
        any |= word;
    if (any == 0) return 0;  // as nearly everywhere
    int bits = 0;
    for (int i = 0; i < 8 * kPixelBytes; ++i)
        bits |= differs[i] << (7 - i / kPixelBytes);
    return bits;
}

/// Marks the edges of the 4 x 4 pixels that begin in `columns` columns from `row` on, in a whole
/// stretch of columns from the image's top to its bottom. `out` is the byte of the first column.
template <int kPixelBytes>
void mark_stretch(const uint8_t* row, ptrdiff_t bytes_per_line, int32_t columns, int32_t rows,
                  uint8_t* out, ptrdiff_t out_bytes_per_line) {
    int16_t quarters[kQuarter + 1][(kStretch + kQuarter) * kPixelBytes];
    uint8_t differs[kStretch * kPixelBytes] = {};
    const auto sum_row = [&](int32_t r) {
        sum_quarters<kPixelBytes>(row + r * bytes_per_line, bytes_per_line,
                                  (columns + kQuarter) * kPixelBytes, quarters[r % 3]);
    };
    sum_row(0);
    sum_row(1);
    for (int32_t r = 0; r < rows; ++r, out += out_bytes_per_line) {
        sum_row(r + kQuarter);
        compare_quarters<kPixelBytes>(quarters[r % 3], quarters[(r + kQuarter) % 3],
                                      columns * kPixelBytes, differs);
        for (int32_t c = 0; c < columns; c += 8) {
            const int bits = edges_of_eight<kPixelBytes>(differs + c * kPixelBytes);
            if (bits == 0) continue;
            // An edge is marked one column further right.
            out[c / 8] |= static_cast<uint8_t>(bits >> 1);
            if (bits & 1) out[c / 8 + 1] |= 0x80;
        }
    }
}

/// The edge of the 4 x 4 pixels from (c, r) on is marked at (c + 1, r + 1).
template <int kPixelBytes>
void mark_edges(const TBM& image, uint8_t* out, int32_t out_bytes_per_line) {
    std::memset(out, 0,
                static_cast<size_t>(out_bytes_per_line) * static_cast<size_t>(image.height));
    const int32_t columns = image.width - kSide, rows = image.height - kSide;
    if (rows <= 0) return;
    for (int32_t c = 0; c < columns; c += kStretch)
        mark_stretch<kPixelBytes>(pixels(image) + ptrdiff_t{c} * kPixelBytes, image.bytes_per_line,
                                  std::min(kStretch, columns - c), rows,
                                  out + out_bytes_per_line + c / 8, out_bytes_per_line);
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
    if (int64_t{out_bytes_per_line} * 8 < image.width) return NUV_ERR_ARGUMENT;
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
            return NUV_ERR_ARGUMENT;
    }
}

}  // namespace nuv
