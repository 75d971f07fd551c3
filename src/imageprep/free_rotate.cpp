// Rotation by any angle.
//
// Every destination pixel is traced back to its source position (U, V) in fixed point with 15
// fraction bits. One pixel to the right adds cos to U and takes sin from V, so a row costs two
// additions a pixel. The pixels of a row that hit the source window form one run, because the
// window is a rectangle and the map is affine: the run's ends come from two linear inequalities,
// and inside it nothing is tested.
//
// The destination is painted in small tiles: near a quarter turn a row of the destination runs down
// a column of the source, and a tile's worth of source lines stays in the cache.
//
// A 1-bit page that is only straightened, turned by a few degrees, goes faster: there a destination
// row consists of long stretches that lie side by side in one source row too, and are copied whole.
#include "imageprep/free_rotate.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "common/lanes.h"
#include "imageprep/bit_words.h"

namespace nuv {
namespace {

constexpr int64_t kOne = 32768;  // 1.0
constexpr int64_t kHalf = kOne / 2;
constexpr int64_t kFraction = kOne - 1;

constexpr int kBoxMargin = 32;    // pixels around the turned window's bounding box
constexpr int kLevelTile = 4096;  // for nearly level turns
constexpr int kTile = 64;         // a multiple of 8, so that 1-bit tiles begin on whole bytes

/// Source position of a destination pixel and its steps along a row.
struct Sample {
    int64_t u, v;
    int64_t du, dv;
};

struct Run {
    int64_t first, last;  // inclusive; empty when last < first
};

/// Whether the turn is so small (14 degrees) that a destination row follows a source row for long.
bool nearly_level(int64_t cos_q, int64_t sin_q) {
    return cos_q > 0 && std::abs(sin_q) < kOne / 4;
}

int64_t floor_div(int64_t a, int64_t b) {
    const int64_t q = a / b;
    return q * b != a && (a < 0) != (b < 0) ? q - 1 : q;
}

/// The x with low <= start + x * step < high, as far as they lie in `within`.
Run solve(int64_t start, int64_t step, int64_t low, int64_t high, Run within) {
    if (step == 0) return start >= low && start < high ? within : Run{0, -1};
    if (step < 0) {
        // Mirror: low <= s < high is the same as -high < -s <= -low.
        return solve(-start, -step, 1 - high, 1 - low, within);
    }
    const int64_t first = -floor_div(start - low, step);  // ceil((low - start) / step)
    const int64_t last = floor_div(high - 1 - start, step);
    return {std::max(within.first, first), std::min(within.last, last)};
}

/// Calls paint(X, Y, count, sample) for every piece of a run. `low_u` and `low_v` are the smallest
/// positions that still count as the window's first column and row.
template <class Paint>
void for_each_run(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle, int64_t low_u, int64_t low_v, Paint paint) {
    if (source.width < 1 || source.height < 1 || destination.width < 1 || destination.height < 1)
        return;
    const int64_t sin_q = static_cast<int64_t>(32768.0 * std::sin(-angle));
    const int64_t cos_q = static_cast<int64_t>(32768.0 * std::cos(-angle));
    const int64_t x1 = source.x + source.width - 1, y1 = source.y + source.height - 1;

    // The box that the turned window fills in the destination, with a margin, inside its window.
    int64_t left = INT64_MAX, right = INT64_MIN, top = INT64_MAX, bottom = INT64_MIN;
    for (int64_t x : {static_cast<int64_t>(source.x), x1}) {
        for (int64_t y : {static_cast<int64_t>(source.y), y1}) {
            const int64_t rx = x - source_centre.x, ry = y - source_centre.y;
            const int64_t fx = destination_centre.x + (rx * cos_q - ry * sin_q + kHalf) / kOne;
            const int64_t fy = destination_centre.y + (rx * sin_q + ry * cos_q + kHalf) / kOne;
            left = std::min(left, fx), right = std::max(right, fx);
            top = std::min(top, fy), bottom = std::max(bottom, fy);
        }
    }
    left = std::max<int64_t>(left - kBoxMargin, destination.x);
    right = std::min<int64_t>(right + kBoxMargin, destination.x + destination.width - 1);
    top = std::max<int64_t>(top - kBoxMargin, destination.y);
    bottom = std::min<int64_t>(bottom + kBoxMargin, destination.y + destination.height - 1);

    const int64_t high_u = (x1 + 1) * kOne, high_v = (y1 + 1) * kOne;
    for (int64_t band = top; band <= bottom; band += kTile) {
        const int64_t band_end = std::min(band + kTile - 1, bottom);
        Run runs[kTile];
        int64_t u_at_0[kTile], v_at_0[kTile];  // position of destination column 0
        int64_t first = INT64_MAX, last = INT64_MIN;
        for (int64_t y = band; y <= band_end; y++) {
            const int i = static_cast<int>(y - band);
            const int64_t ry = y - destination_centre.y;
            u_at_0[i] = -destination_centre.x * cos_q + ry * sin_q + source_centre.x * kOne + kHalf;
            v_at_0[i] = destination_centre.x * sin_q + ry * cos_q + source_centre.y * kOne + kHalf;
            Run run = solve(u_at_0[i], cos_q, low_u, high_u, {left, right});
            if (run.first <= run.last) run = solve(v_at_0[i], -sin_q, low_v, high_v, run);
            runs[i] = run;
            if (run.first <= run.last) {
                first = std::min(first, run.first);
                last = std::max(last, run.last);
            }
        }
        if (first > last) continue;
        const int64_t tile_width = nearly_level(cos_q, sin_q) ? kLevelTile : kTile;
        for (int64_t tile = first / tile_width * tile_width; tile <= last; tile += tile_width) {
            for (int64_t y = band; y <= band_end; y++) {
                const int i = static_cast<int>(y - band);
                const int64_t begin = std::max(runs[i].first, tile);
                const int64_t end = std::min(runs[i].last, tile + tile_width - 1);
                if (begin > end) continue;
                paint(static_cast<int>(begin), static_cast<int>(y),
                      static_cast<int>(end - begin + 1),
                      Sample{u_at_0[i] + begin * cos_q, v_at_0[i] - begin * sin_q, cos_q, -sin_q});
            }
        }
    }
}

uint8_t* row_at(const ImageWindow& image, int64_t y) {
    return image.data + y * image.bytes_per_line;
}

int bit_at(const uint8_t* row, int64_t column) {
    return row[column >> 3] >> (7 - (column & 7)) & 1;
}

template <int kBytes>
int rotate_nearest(const ImageWindow& source, const ImageWindow& destination,
                   const PixelPoint& source_centre, const PixelPoint& destination_centre,
                   double angle) {
    for_each_run(source, destination, source_centre, destination_centre, angle, source.x * kOne,
                 source.y * kOne, [&](int x, int y, int count, Sample s) {
                     uint8_t* out = row_at(destination, y) + static_cast<int64_t>(x) * kBytes;
                     for (; count > 0; count--, out += kBytes, s.u += s.du, s.v += s.dv)
                         std::memcpy(out, row_at(source, s.v >> 15) + (s.u >> 15) * kBytes, kBytes);
                 });
    return 0;
}

/// Writes `count` bits from column x on, a byte at a time; `eight(s)` answers a whole byte and
/// `one(s)` a single bit. Bits outside the run keep their value.
template <class Eight, class One>
void paint_bits(uint8_t* row, int x, int count, Sample s, Eight eight, One one) {
    while (count > 0) {
        const int first = x & 7;
        const int n = std::min(8 - first, count);
        uint8_t& byte = row[x >> 3];
        if (n == 8) {
            byte = static_cast<uint8_t>(eight(s));
        } else {
            int bits = 0;
            for (int i = 0; i < n; i++) {
                const Sample at{s.u + i * s.du, s.v + i * s.dv, s.du, s.dv};
                bits |= one(at) << (7 - first - i);
            }
            const int mask = 0xFF >> first & 0xFF << (8 - first - n);
            byte = static_cast<uint8_t>((byte & ~mask) | bits);
        }
        x += n;
        count -= n;
        s.u += n * s.du;
        s.v += n * s.dv;
    }
}

template <class One>
int eight_single(Sample s, One one) {
    int bits = 0;
    for (int i = 0; i < 8; i++, s.u += s.du, s.v += s.dv)
        bits = bits << 1 | one(s);
    return bits;
}

/// The whole part of a position that falls by `step` (at most 1.0 either way) a pixel, followed
/// from change to change.
class Stairs {
  public:
    Stairs(int64_t start, int64_t step) : value(start >> 15), change_(step > 0 ? -1 : 1) {
        if (step == 0) return;
        step_ = static_cast<int>(std::abs(step));
        const int fraction = static_cast<int>(start & kFraction);
        const int to_edge = step > 0 ? fraction : static_cast<int>(kFraction) - fraction;
        next = to_edge / step_ + 1;
        rest_ = to_edge % step_;
        length_ = static_cast<int>(kOne) / step_;
        length_rest_ = static_cast<int>(kOne) % step_;
    }
    void advance() {
        value += change_;
        next += length_;
        rest_ += length_rest_;
        const int carry = rest_ >= step_;
        next += carry;
        rest_ -= carry * step_;
    }

    int64_t value;
    int next = INT32_MAX;  // the pixel at which the value changes

  private:
    int change_, step_ = 0, rest_ = 0, length_ = 0, length_rest_ = 0;
};

/// Writes `count` bits from column x on, for a nearly level turn. Between two changes of the source
/// row, or of the distance between source and destination column, the source pixels lie side by
/// side and are copied at once. With kSmooth, a pixel whose four source pixels are alike takes
/// their colour, and `one(s)` decides the others.
template <bool kSmooth, class One>
void paint_level(const ImageWindow& source, uint8_t* out, int x, int count, const Sample& s,
                 One one) {
    constexpr int kMostAtOnce = 56;
    const int64_t last_row = source.y + source.height - 1;
    const uint8_t* end = row_at(source, last_row) + (source.x + source.width + 7) / 8;
    // At least 57 pixels from a column on; what lies behind the window's last byte reads as white.
    const auto pixels = [&](int64_t row, int64_t column) {
        const uint8_t* p = row_at(source, row) + (column >> 3);
        const uint64_t word =
            end - p >= 8 ? load_word(p) : load_bits(p, 0, static_cast<size_t>(end - p) * 8);
        return word << (column & 7);
    };

    // The run is put together here; each stretch is written with some pixels too many, which the
    // next one overwrites.
    struct Line {
        uint8_t byte[kLevelTile / 8 + 8];
        uint64_t written = 0;  // from the current byte on

        void put(int place, uint64_t bits, int next_place) {
            const int shift = place & 7;
            written = (written & ~(~uint64_t{0} >> shift)) | bits >> shift;
            store_word(byte + place / 8, written);
            written <<= 8 * (next_place / 8 - place / 8);
        }
    };
    Line black, inked;  // where all, where any of the source pixels are black

    const int first = x & 7;
    Stairs row(s.v, -s.dv), offset(s.u, kOne - s.du);
    for (int at = 0; at < count;) {
        const int next = std::min({row.next, offset.next, at + kMostAtOnce, count});
        const uint64_t top = pixels(row.value, offset.value + at);
        if constexpr (kSmooth) {
            const uint64_t bottom =
                row.value == last_row ? top : pixels(row.value + 1, offset.value + at);
            black.put(first + at, top & top << 1 & bottom & bottom << 1, first + next);
            inked.put(first + at, top | top << 1 | bottom | bottom << 1, first + next);
        } else {
            black.put(first + at, top, first + next);
        }
        if (row.next == next) row.advance();
        if (offset.next == next) offset.advance();
        at = next;
    }

    const int last = first + count - 1;
    if constexpr (kSmooth) {
        for (int start = 0; start <= last; start += 64) {
            uint64_t bits = load_word(&black.byte[start / 8]);
            uint64_t mixed = load_word(&inked.byte[start / 8]) & ~bits;
            if (start == 0) mixed &= ~uint64_t{0} >> first;
            if (start + 63 > last) mixed &= ~uint64_t{0} << (start + 63 - last);
            for (; mixed != 0; mixed &= mixed - 1) {
                const int place = std::countr_zero(mixed);
                const int64_t at = start + 63 - place - first;
                bits |= uint64_t{one(Sample{s.u + at * s.du, s.v + at * s.dv, s.du, s.dv})}
                        << place;
            }
            store_word(&black.byte[start / 8], bits);
        }
    }

    // Bits outside the run keep their value.
    out += x / 8;
    const int first_mask = 0xFF >> first, last_mask = 0xFF << (7 - last % 8) & 0xFF;
    const auto merge = [&](int b, int mask) {
        out[b] = static_cast<uint8_t>((out[b] & ~mask) | (black.byte[b] & mask));
    };
    if (last < 8) return merge(0, first_mask & last_mask);
    merge(0, first_mask);
    std::memcpy(out + 1, black.byte + 1, static_cast<size_t>(last / 8 - 1));
    merge(last / 8, last_mask);
}

/// Bilinear weights of the four source pixels around a sample; the sums of an edge pixel go along
/// the other axis only.
struct Weights {
    int top_left, top_right, bottom_left, bottom_right;
};
Weights weights(int64_t u, int64_t v, bool last_column, bool last_row) {
    const int fx = static_cast<int>(u & kFraction), fy = static_cast<int>(v & kFraction);
    constexpr int one = kOne;
    if (last_column && last_row) return {one, 0, 0, 0};
    if (last_column) return {one - fy, 0, fy, 0};
    if (last_row) return {one - fx, fx, 0, 0};
    return {((one - fy) * (one - fx)) >> 15, ((one - fy) * fx) >> 15, ((one - fx) * fy) >> 15,
            (fx * fy) >> 15};
}

/// The pixel at a sample anywhere in the window.
template <int kBytes>
void mix_pixels(const ImageWindow& source, uint8_t* out, const Sample& s) {
    const int64_t x1 = source.x + source.width - 1, y1 = source.y + source.height - 1;
    // Positions just before the first column or row belong to it.
    const int64_t column = std::max<int64_t>(s.u >> 15, 0), row = std::max<int64_t>(s.v >> 15, 0);
    const bool last_column = column == x1, last_row = row == y1;
    const Weights w = weights(s.u, s.v, last_column, last_row);
    const uint8_t* top = row_at(source, row) + column * kBytes;
    const uint8_t* bottom = last_row ? top : top + source.bytes_per_line;
    const int right = last_column ? 0 : kBytes;
    for (int i = 0; i < kBytes; i++) {
        out[i] =
            static_cast<uint8_t>((top[i] * w.top_left + top[right + i] * w.top_right +
                                  bottom[i] * w.bottom_left + bottom[right + i] * w.bottom_right) >>
                                 15);
    }
}

template <int kBytes>
void paint_bilinear(const ImageWindow& source, uint8_t* out, int count, Sample s) {
    for (; count > 0; count--, out += kBytes, s.u += s.du, s.v += s.dv)
        mix_pixels<kBytes>(source, out, s);
}

/// The weights of two pixels side by side, for each colour. A weight of 1.0 doesn't fit 16 bits,
/// so they are negative.
I16x8 negative_weights(int left, int right) {
    const uint32_t pair =
        static_cast<uint16_t>(-left) | static_cast<uint32_t>(static_cast<uint16_t>(-right)) << 16;
    return std::bit_cast<I16x8>(U32x4{pair, pair, pair, pair});
}

/// The colours of a 24-bit pixel and of its right neighbour in turn. Reads 7 bytes.
I16x8 colours_of_two(const uint8_t* pixel) {
    uint32_t left, right;
    std::memcpy(&left, pixel, sizeof left);
    std::memcpy(&right, pixel + 3, sizeof right);
    const U8x16 both = interleaved_low(std::bit_cast<U8x16>(U32x4{left, 0, 0, 0}),
                                       std::bit_cast<U8x16>(U32x4{right, 0, 0, 0}));
    return std::bit_cast<I16x8>(interleaved_low(both, U8x16{}));
}

/// The same for colour, with all three at once wherever the window goes on by two columns and a
/// row.
template <>
void paint_bilinear<3>(const ImageWindow& source, uint8_t* out, int count, Sample s) {
    const int64_t inner_columns = source.x + source.width - 2;
    const int64_t inner_rows = source.y + source.height - 1;
    for (; count > 0; count--, out += 3, s.u += s.du, s.v += s.dv) {
        const int64_t column = s.u >> 15, row = s.v >> 15;
        if (column < 0 || column >= inner_columns || row < 0 || row >= inner_rows) {
            mix_pixels<3>(source, out, s);
            continue;
        }
        const Weights w = weights(s.u, s.v, false, false);
        const uint8_t* top = row_at(source, row) + column * 3;
        __builtin_prefetch(top + 2 * source.bytes_per_line);  // of the next row that is painted
        const I32x4 sums =
            pair_products(colours_of_two(top), negative_weights(w.top_left, w.top_right)) +
            pair_products(colours_of_two(top + source.bytes_per_line),
                          negative_weights(w.bottom_left, w.bottom_right));
        const I16x8 colours = narrowed(-sums >> 15, I32x4{});
        const auto pixel = std::bit_cast<U32x4>(narrowed_to_bytes(colours, colours))[0];
        std::memcpy(out, &pixel, count > 1 ? 4 : 3);  // the next pixel paints the fourth byte over
    }
}

/// How much of a sample point is black, 0 to 255.
int getpixel(const ImageWindow& source, int64_t u, int64_t v) {
    const int64_t column = u >> 15, row = v >> 15;
    const bool last_column = column == source.x + source.width - 1;
    const bool last_row = row == source.y + source.height - 1;
    const Weights w = weights(u, v, last_column, last_row);
    const uint8_t* top = row_at(source, row);
    const uint8_t* bottom = last_row ? top : top + source.bytes_per_line;
    const int64_t next = last_column ? column : column + 1;
    const int black = bit_at(top, column) * w.top_left + bit_at(top, next) * w.top_right +
                      bit_at(bottom, column) * w.bottom_left +
                      bit_at(bottom, next) * w.bottom_right;
    return (255 * black) >> 15;
}

}  // namespace

int free_rotate1(const ImageWindow& source, const ImageWindow& destination,
                 const PixelPoint& source_centre, const PixelPoint& destination_centre,
                 double angle) {
    const auto one = [&](const Sample& s) { return bit_at(row_at(source, s.v >> 15), s.u >> 15); };
    const auto eight = [&](const Sample& s) { return eight_single(s, one); };
    for_each_run(source, destination, source_centre, destination_centre, angle, source.x * kOne,
                 source.y * kOne, [&](int x, int y, int count, const Sample& s) {
                     uint8_t* row = row_at(destination, y);
                     if (nearly_level(s.du, s.dv))
                         paint_level<false>(source, row, x, count, s, one);
                     else
                         paint_bits(row, x, count, s, eight, one);
                 });
    return 0;
}

int free_rotate1s(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle) {
    const int64_t x1 = source.x + source.width - 1, y1 = source.y + source.height - 1;
    const auto one = [&](const Sample& s) { return getpixel(source, s.u, s.v) >= 128 ? 1U : 0U; };
    const auto eight = [&](const Sample& s) {
        // Most of a page is white, and the inside of letters is black: where all source pixels that
        // eight samples touch are alike, so are the eight results.
        const int64_t u7 = s.u + 7 * s.du, v7 = s.v + 7 * s.dv;
        const int64_t c0 = std::min(s.u, u7) >> 15,
                      c1 = std::min((std::max(s.u, u7) >> 15) + 1, x1);
        const int64_t r0 = std::min(s.v, v7) >> 15,
                      r1 = std::min((std::max(s.v, v7) >> 15) + 1, y1);
        const int first_mask = 0xFF >> (c0 & 7), last_mask = 0xFF << (7 - (c1 & 7)) & 0xFF;
        const int64_t b0 = c0 >> 3, b1 = c1 >> 3;
        bool any = false, all = true;
        for (int64_t r = r0; r <= r1 && (all || !any); r++) {
            const uint8_t* row = row_at(source, r);
            for (int64_t b = b0; b <= b1; b++) {
                const int mask = (b == b0 ? first_mask : 0xFF) & (b == b1 ? last_mask : 0xFF);
                any |= (row[b] & mask) != 0;
                all &= (row[b] & mask) == mask;
            }
        }
        if (!any) return 0;
        if (all) return 0xFF;
        return eight_single(s, one);
    };
    for_each_run(source, destination, source_centre, destination_centre, angle, source.x * kOne,
                 source.y * kOne, [&](int x, int y, int count, const Sample& s) {
                     uint8_t* row = row_at(destination, y);
                     if (nearly_level(s.du, s.dv))
                         paint_level<true>(source, row, x, count, s, one);
                     else
                         paint_bits(row, x, count, s, eight, one);
                 });
    return 0;
}

int free_rotate8(const ImageWindow& source, const ImageWindow& destination,
                 const PixelPoint& source_centre, const PixelPoint& destination_centre,
                 double angle) {
    return rotate_nearest<1>(source, destination, source_centre, destination_centre, angle);
}

int free_rotate16(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle) {
    return rotate_nearest<2>(source, destination, source_centre, destination_centre, angle);
}

int free_rotate24(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle) {
    return rotate_nearest<3>(source, destination, source_centre, destination_centre, angle);
}

int free_rotate8s(const ImageWindow& source, const ImageWindow& destination,
                  const PixelPoint& source_centre, const PixelPoint& destination_centre,
                  double angle) {
    for_each_run(source, destination, source_centre, destination_centre, angle, source.x * kOne,
                 source.y * kOne, [&](int x, int y, int count, const Sample& s) {
                     paint_bilinear<1>(source, row_at(destination, y) + x, count, s);
                 });
    return 0;
}

int free_rotate24s(const ImageWindow& source, const ImageWindow& destination,
                   const PixelPoint& source_centre, const PixelPoint& destination_centre,
                   double angle) {
    // Colour rounds positions toward zero: up to a pixel before column or row 0 still counts as it.
    const int64_t low_u = source.x == 0 ? 1 - kOne : source.x * kOne;
    const int64_t low_v = source.y == 0 ? 1 - kOne : source.y * kOne;
    for_each_run(source, destination, source_centre, destination_centre, angle, low_u, low_v,
                 [&](int x, int y, int count, const Sample& s) {
                     paint_bilinear<3>(source, row_at(destination, y) + static_cast<int64_t>(x) * 3,
                                       count, s);
                 });
    return 0;
}

}  // namespace nuv
