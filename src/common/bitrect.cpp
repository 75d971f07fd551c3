// Operations on rectangles of 1-bit images and on whole pixels.
//
// A rectangle rarely begins or ends on a byte. In every row its first and last byte are changed
// under a mask that holds the rectangle's bits only; the bytes between are changed whole.
#include "common/bitrect.h"

#include <array>
#include <bit>

namespace nuv {

namespace {

/// Calls change(row, byte, mask) for every byte that the rectangle touches.
template <typename Change>
void for_each_byte(int x, int y, int width, int height, Change change) {
    if (width < 1 || height < 1) return;
    const int right = x + width - 1;
    const int first = x / 8, last = right / 8;
    const uint8_t first_mask = 0xFF >> (x % 8);
    const uint8_t last_mask = 0xFF << (7 - right % 8);
    for (int row = y; row < y + height; ++row) {
        if (first == last) {
            change(row, first, first_mask & last_mask);
            continue;
        }
        change(row, first, first_mask);
        for (int byte = first + 1; byte < last; ++byte)
            change(row, byte, 0xFF);
        change(row, last, last_mask);
    }
}

uint8_t* row_start(uint8_t* data, int32_t bytes_per_line, int row) {
    return data + static_cast<ptrdiff_t>(row) * bytes_per_line;
}

}  // namespace

void KRJlib_CopyBWRect(const TBM& source, uint8_t* destination, int32_t destination_bytes_per_line,
                       int x, int y, int width, int height, CutOrigin origin) {
    const int first_byte = origin.x / 8;
    for_each_byte(x, y, width, height, [&](int row, int byte, int mask) {
        const uint8_t from = row_start(pixels(source), source.bytes_per_line, row)[byte];
        uint8_t& to =
            row_start(destination, destination_bytes_per_line, row - origin.y)[byte - first_byte];
        to = (from & mask) | (to & ~mask);
    });
}

void KRJlib_ReverseBWRect(const TBM& image, int x, int y, int width, int height) {
    for_each_byte(x, y, width, height, [&](int row, int byte, int mask) {
        row_start(pixels(image), image.bytes_per_line, row)[byte] ^= mask;
    });
}

void KRJlib_ClearBWRect(const TBM& image, int x, int y, int width, int height) {
    for_each_byte(x, y, width, height, [&](int row, int byte, int mask) {
        row_start(pixels(image), image.bytes_per_line, row)[byte] &= ~mask;
    });
}

int64_t count_black(const TBM& image, const AreaRect& r) {
    int64_t black = 0;
    for_each_byte(r.x, r.y, r.width, r.height, [&](int row, int byte, int mask) {
        const int bits = row_start(pixels(image), image.bytes_per_line, row)[byte] & mask;
        black += std::popcount(static_cast<unsigned>(bits));
    });
    return black;
}

int KRJlib_swap8x3img(const TBM& image) {
    constexpr uint32_t kIgnoredTypeBits = 0x00FF0000;
    constexpr int kNotColour = -113;
    if ((image.type & ~kIgnoredTypeBits) != kTypeColour) return kNotColour;
    for (int y = 0; y < image.height; ++y) {
        uint8_t* pixel = row_start(pixels(image), image.bytes_per_line, y);
        for (int x = 0; x < image.width; ++x, pixel += 3)
            std::swap(pixel[0], pixel[2]);
    }
    return 0;
}

void or_column_pairs(const uint8_t* upper, const uint8_t* lower, int bytes, uint8_t* out) {
    // Each nibble of the result stands for a byte.
    static const auto halved = [] {
        std::array<uint8_t, 256> table{};
        for (int byte = 0; byte < 256; byte++)
            for (int pair = 0; pair < 4; pair++)
                if (byte >> (6 - 2 * pair) & 3) table[byte] |= static_cast<uint8_t>(8 >> pair);
        return table;
    }();
    for (int i = 0; i < bytes; i += 2) {
        const int second = i + 1 < bytes ? halved[upper[i + 1] | lower[i + 1]] : 0;
        out[i / 2] = static_cast<uint8_t>(halved[upper[i] | lower[i]] << 4 | second);
    }
}

}  // namespace nuv
