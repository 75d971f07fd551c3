// Pixels of 1, 2, 4 and 8 bits travel in 64-bit words. Half a turn reverses the pixels of each
// word. A quarter turn takes square blocks, as many rows as a word has pixels, and transposes each
// by exchanging ever smaller quarters: halves of words first, single pixels last. Which rows go
// into a block in which order, and where its words are put, decides between 90 and 270 degrees.
#include "imageprep/rotate_right_angle.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "imageprep/bit_words.h"

namespace nuv {
namespace {

struct Output {
    uint8_t* data;
    int32_t bytes_per_line;
    int32_t width, height;

    uint8_t* row(int32_t y) const { return data + static_cast<ptrdiff_t>(y) * bytes_per_line; }
};

const uint8_t* source_row(const ImageWindow& window, int32_t j) {
    return window.data + (static_cast<ptrdiff_t>(window.y) + j) * window.bytes_per_line;
}

void copy(const ImageWindow& window, int bits, const Output& out) {
    const size_t first = static_cast<size_t>(window.x) * bits;
    const size_t length = static_cast<size_t>(window.width) * bits;
    for (int32_t j = 0; j < window.height; ++j) {
        const uint8_t* from = source_row(window, j);
        uint8_t* to = out.row(j);
        size_t done = 0;
        if (first % 8 == 0) {
            std::memcpy(to, from + first / 8, length / 8);
            done = length / 8 * 8;
        }
        for (; done < length; done += 64) {
            const size_t count = std::min<size_t>(64, length - done);
            store_bytes(to + done / 8, load_bits(from, first + done, count), (count + 7) / 8);
        }
    }
}

/// The pixels of a word in reverse order.
template <int kBits>
uint64_t reverse_pixels(uint64_t v) {
    v = swap_bytes(v);
    if (kBits <= 4) v = ((v >> 4) & 0x0F0F0F0F0F0F0F0F) | ((v & 0x0F0F0F0F0F0F0F0F) << 4);
    if (kBits <= 2) v = ((v >> 2) & 0x3333333333333333) | ((v & 0x3333333333333333) << 2);
    if (kBits <= 1) v = ((v >> 1) & 0x5555555555555555) | ((v & 0x5555555555555555) << 1);
    return v;
}

template <int kBits>
void half_turn(const ImageWindow& window, const Output& out) {
    const size_t first = static_cast<size_t>(window.x) * kBits;
    const size_t length = static_cast<size_t>(window.width) * kBits;
    for (int32_t j = 0; j < window.height; ++j) {
        const uint8_t* from = source_row(window, j);
        uint8_t* to = out.row(window.height - 1 - j);
        // Words are taken from the row's end on; what is left at its start fills the last one.
        const size_t rest = length % 64, shift = (first + rest) % 8;
        const uint8_t* stop = from + (first + rest) / 8;
        for (const uint8_t* p = stop + length / 64 * 8; p != stop; to += 8) {
            p -= 8;
            store_word(to, reverse_pixels<kBits>(load_word(p, shift)));
        }
        if (rest != 0) {
            const uint64_t v = reverse_pixels<kBits>(load_bits(from, first, rest));
            store_bytes(to, v << (64 - rest), (rest + 7) / 8);
        }
    }
}

/// Exchanges rows and columns of a block of 64 / kBits words with as many pixels each.
template <int kBits>
void transpose(uint64_t* block) {
    constexpr int kSide = 64 / kBits;
    for (int half = kSide / 2; half > 0; half /= 2) {
        const int shift = half * kBits;
        const uint64_t low_halves = ~uint64_t{0} / ((uint64_t{1} << shift) + 1);
        for (int top = 0; top < kSide; top += 2 * half) {
            for (int k = top; k < top + half; ++k) {
                const uint64_t change = (block[k] ^ (block[k + half] >> shift)) & low_halves;
                block[k] ^= change;
                block[k + half] ^= change << shift;
            }
        }
    }
}

/// Each source column becomes a row of the output. Its pixels come from the top row down at 90
/// degrees, from the bottom row up at 270.
template <int kBits>
void quarter_turn(const ImageWindow& window, int angle, const Output& out) {
    constexpr int32_t kSide = 64 / kBits;
    const auto turn_block = [&](int32_t column, int32_t x) {
        const int32_t columns = std::min(kSide, window.width - column);
        const int32_t rows = std::min(kSide, out.width - x);
        const size_t first = (static_cast<size_t>(window.x) + column) * kBits;
        uint64_t block[kSide] = {};
        const uint8_t* from = source_row(window, angle == 90 ? x : window.height - 1 - x);
        const ptrdiff_t row = window.bytes_per_line, from_step = angle == 90 ? row : -row;
        uint8_t* to =
            out.row(angle == 90 ? window.width - 1 - column : column) + packed_row_bytes(x, kBits);
        const ptrdiff_t to_step = angle == 90 ? -out.bytes_per_line : out.bytes_per_line;
        if (rows == kSide && columns == kSide) {
            from += first / 8;
            for (int k = 0; k < kSide; ++k)
                block[k] = load_word(from + k * from_step, first % 8);
            transpose<kBits>(block);
            for (int k = 0; k < kSide; ++k)
                store_word(to + k * to_step, block[k]);
        } else {
            const size_t length = static_cast<size_t>(columns) * kBits;
            for (int k = 0; k < rows; ++k)
                block[k] = load_bits(from + k * from_step, first, length);
            transpose<kBits>(block);
            const size_t bytes = packed_row_bytes(rows, kBits);
            for (int k = 0; k < columns; ++k)
                store_bytes(to + k * to_step, block[k], bytes);
        }
    };
    // So many source rows at a time that they stay in the cache for all their columns.
    constexpr int32_t kBand = 1024;
    for (int32_t band = 0; band < out.width; band += kBand) {
        const int32_t end = std::min(band + kBand, out.width);
        for (int32_t column = 0; column < window.width; column += kSide) {
            for (int32_t x = band; x < end; x += kSide)
                turn_block(column, x);
        }
    }
}

template <int kBits>
void turn(const ImageWindow& window, int angle, const Output& out) {
    angle == 180 ? half_turn<kBits>(window, out) : quarter_turn<kBits>(window, angle, out);
}

/// Copies 24-bit pixels that lie `step` bytes apart into a row, eight in three words at a time.
void gather24(const uint8_t* from, ptrdiff_t step, uint8_t* to, int32_t count) {
    const auto next = [&] {
        const uint64_t pixel = uint64_t{from[0]} << 16 | uint64_t{from[1]} << 8 | from[2];
        from += step;
        return pixel;
    };
    for (; count >= 8; count -= 8, to += 24) {
        const uint64_t a = next(), b = next(), c = next(), d = next();
        const uint64_t e = next(), f = next(), g = next(), h = next();
        store_word(to, a << 40 | b << 16 | c >> 8);
        store_word(to + 8, c << 56 | d << 32 | e << 8 | f >> 16);
        store_word(to + 16, f << 48 | g << 24 | h);
    }
    for (; count > 0; --count, to += 3)
        store_bytes(to, next() << 40, 3);
}

/// Turns 24-bit pixels in tiles, so that the rows read and the rows written both stay in the cache.
void turn24(const ImageWindow& window, int angle, const Output& out) {
    constexpr int32_t kTileWidth = 256, kTileHeight = 64;
    // Where the pixels of output row y start in the source, and how far apart they lie there.
    const auto start = [&](int32_t y) {
        const int32_t i = angle == 270 ? y : window.width - 1 - (angle == 90 ? y : 0);
        const int32_t j = angle == 90 ? 0 : window.height - 1 - (angle == 180 ? y : 0);
        return source_row(window, j) + (ptrdiff_t{window.x} + i) * 3;
    };
    const ptrdiff_t line = window.bytes_per_line;
    const ptrdiff_t step = angle == 90 ? line : angle == 270 ? -line : -3;
    for (int32_t top = 0; top < out.height; top += kTileHeight) {
        const int32_t bottom = std::min(top + kTileHeight, out.height);
        for (int32_t x = 0; x < out.width; x += kTileWidth) {
            const int32_t count = std::min(kTileWidth, out.width - x);
            for (int32_t y = top; y < bottom; ++y) {
                gather24(start(y) + x * step, step, out.row(y) + ptrdiff_t{x} * 3, count);
            }
        }
    }
}

/// Turns 3-bit pixels, which lie across byte limits, one by one.
void turn3(const ImageWindow& window, int angle, const Output& out) {
    for (int32_t y = 0; y < out.height; ++y) {
        std::memset(out.row(y), 0, packed_row_bytes(out.width, 3));
    }
    for (int32_t j = 0; j < window.height; ++j) {
        for (int32_t i = 0; i < window.width; ++i) {
            const int32_t x = angle == 90    ? j
                              : angle == 180 ? window.width - 1 - i
                                             : window.height - 1 - j;
            const int32_t y = angle == 90    ? window.width - 1 - i
                              : angle == 180 ? window.height - 1 - j
                                             : i;
            const uint64_t pixel =
                load_bits(source_row(window, j), (static_cast<size_t>(window.x) + i) * 3, 3);
            const size_t bit = static_cast<size_t>(x) * 3;
            uint8_t* to = out.row(y) + bit / 8;
            to[0] |= static_cast<uint8_t>(pixel >> (56 + bit % 8));
            if (bit % 8 > 5) to[1] |= static_cast<uint8_t>(pixel >> (48 + bit % 8));
        }
    }
}

}  // namespace

int img_rot(const ImageWindow& window, int angle, int bits, int32_t out_bytes_per_line,
            uint8_t* out) {
    const auto known = [](int value, std::initializer_list<int> values) {
        return std::find(values.begin(), values.end(), value) != values.end();
    };
    if (!known(angle, {0, 90, 180, 270}) || !known(bits, {1, 2, 3, 4, 8, 24})) return 1;
    const bool upright = angle % 180 == 0;
    const Output output{out, out_bytes_per_line, upright ? window.width : window.height,
                        upright ? window.height : window.width};
    const size_t used = packed_row_bytes(output.width, bits);
    if (out_bytes_per_line < 0 || used > static_cast<size_t>(out_bytes_per_line)) return 1;

    if (angle == 0) {
        copy(window, bits, output);
    } else {
        switch (bits) {
            case 1:
                turn<1>(window, angle, output);
                break;
            case 2:
                turn<2>(window, angle, output);
                break;
            case 3:
                turn3(window, angle, output);
                break;
            case 4:
                turn<4>(window, angle, output);
                break;
            case 8:
                turn<8>(window, angle, output);
                break;
            default:
                turn24(window, angle, output);
                break;
        }
    }
    for (int32_t y = 0; y < output.height; ++y) {
        std::memset(output.row(y) + used, 0, static_cast<size_t>(out_bytes_per_line) - used);
    }
    return 0;
}

int img_rotVF(const ImageWindow& window, int angle, int bits, int32_t out_bytes_per_line,
              uint8_t* out) {
    if (window.bytes_per_line <= 0) return 2;
    ImageWindow upwards = window;
    upwards.data += (static_cast<ptrdiff_t>(window.y) + window.height - 1) * window.bytes_per_line;
    upwards.bytes_per_line = -window.bytes_per_line;
    upwards.y = 0;
    return img_rot(upwards, angle, bits, out_bytes_per_line, out);
}

}  // namespace nuv
