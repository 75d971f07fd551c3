// T.6 encoder. Each row becomes a list of its colour changes and is coded against the list before.
//
// A list ends with four entries equal to the width: the row coder looks that far ahead.
#include <bit>
#include <cstring>
#include <memory>
#include <new>

#include "compress/mmr.h"
#include "compress/t4_codes.h"

namespace nuv {
namespace {

constexpr int kListEnd = 4;

/// Collects codes, most significant bit first.
class CodeWriter {
  public:
    explicit CodeWriter(uint8_t* out) : begin_(out), out_(out) {}

    void put(t4::Code code) {
        bits_ = bits_ << code.length | code.bits;
        count_ += code.length;
        if (count_ >= 32) put_word();
    }
    /// A run of one colour: codes of the longest run while it lasts, then the rest.
    void put_run(bool black, int run) {
        const auto& codes = t4::kRuns[black];
        for (; run > t4::kLongestRun; run -= t4::kLongestRun)
            put(codes.back());
        if (run > 63) put(codes[t4::code_index(run)]);
        put(codes[run % 64]);
    }
    void fill_byte() { put({0, static_cast<uint8_t>((8 - count_ % 8) % 8)}); }

    /// Moves out the whole bytes written so far; the next ones start at the beginning again.
    size_t take(uint8_t* destination, size_t room) {
        while (count_ >= 8) {
            count_ -= 8;
            *out_++ = static_cast<uint8_t>(bits_ >> count_);
        }
        const size_t size = static_cast<size_t>(out_ - begin_);
        if (size <= room) std::memcpy(destination, begin_, size);
        out_ = begin_;
        return size;
    }

  private:
    void put_word() {
        count_ -= 32;
        const uint32_t word = __builtin_bswap32(static_cast<uint32_t>(bits_ >> count_));
        std::memcpy(out_, &word, sizeof word);
        out_ += sizeof word;
    }

    uint8_t *begin_, *out_;
    uint64_t bits_ = 0;  // the lowest count_ bits are still to be written
    unsigned count_ = 0;
};

/// The 64 pixels from a byte on, the first one highest; white past the row's end.
uint64_t load_pixels(const uint8_t* bytes, int32_t count) {
    uint64_t pixels = 0;
    if (count >= 64) {
        std::memcpy(&pixels, bytes, 8);
        return __builtin_bswap64(pixels);
    }
    std::memcpy(&pixels, bytes, static_cast<size_t>(count + 7) / 8);
    return __builtin_bswap64(pixels);
}

/// Lists where the colour changes, starting from white before the row.
void edge_search(const uint8_t* row, int32_t width, int32_t* changes) {
    uint64_t last_pixel = 0;
    for (int32_t x = 0; x < width; x += 64, row += 8) {
        const uint64_t pixels = load_pixels(row, width - x);
        uint64_t edges = pixels ^ (pixels >> 1 | last_pixel << 63);
        if (width - x < 64) edges &= ~(~uint64_t{0} >> (width - x));
        last_pixel = pixels & 1;
        while (edges != 0) {
            const int at = std::countl_zero(edges);
            *changes++ = x + at;
            edges ^= uint64_t{1} << (63 - at);
        }
    }
    for (int i = 0; i < kListEnd; ++i)
        *changes++ = width;
}

/// Codes one row. a0, a1, a2 are the standard's names for the place reached and the next changes of
/// this row; b1 and b2 are the next changes above it, b1 to the colour opposite to a0's.
void enc_mr(const int32_t* a, const int32_t* reference, int32_t width, CodeWriter& out) {
    const int32_t* b = reference;
    int32_t a0 = -1;
    bool black = false;
    while (a0 < width) {
        const int32_t a1 = a[0], b1 = b[0], b2 = b[1];
        if (a1 == b1) {
            out.put(t4::kVertical[3]);
            a0 = a1;
            black = !black;
            ++a;
            ++b;  // lies right of a0, as b1 did not
            continue;
        }
        if (b2 < a1) {
            out.put(t4::kPass);
            a0 = b2;
            b += 2;
            continue;
        }
        const int32_t offset = a1 - b1;
        if (-3 <= offset && offset <= 3) {
            out.put(t4::kVertical[offset + 3]);
            a0 = a1;
            black = !black;
            ++a;
            b += b > reference ? -1 : 1;  // changes to the other colour are every second entry
        } else {
            const int32_t a2 = a[1];
            out.put(t4::kHorizontal);
            out.put_run(black, a1 - (a0 < 0 ? 0 : a0));
            out.put_run(!black, a2 - a1);
            a0 = a2;
            a += 2;
        }
        if (a0 < width)
            while (*b <= a0)
                b += 2;
    }
}

}  // namespace

int64_t encode_mmr(const uint8_t* pixels, int32_t bytes_per_line, int32_t width, int32_t height,
                   uint8_t* output, size_t capacity) {
    // No code takes more than 16 bits a pixel, but a row of few pixels has codes for empty runs.
    const size_t list_size = static_cast<size_t>(width) + kListEnd;
    const size_t staging_size = 2 * static_cast<size_t>(width) + 64;
    std::unique_ptr<int32_t[]> lists(new (std::nothrow) int32_t[2 * list_size]);
    std::unique_ptr<uint8_t[]> staging(new (std::nothrow) uint8_t[staging_size]);
    if (!lists || !staging) return kMmrNoMemory;

    int32_t* current = lists.get();
    int32_t* reference = current + list_size;
    for (int i = 0; i < kListEnd; ++i)
        reference[i] = width;  // white above the first row

    capacity *= 2;
    size_t length = 0;
    CodeWriter writer(staging.get());
    const auto flush = [&] {
        length += writer.take(output + length, capacity - length);
        return length <= capacity;
    };
    for (int32_t y = 0; y < height; ++y) {
        edge_search(pixels + static_cast<size_t>(y) * static_cast<size_t>(bytes_per_line), width,
                    current);
        enc_mr(current, reference, width, writer);
        if (!flush()) return kMmrFull;
        std::swap(current, reference);
    }
    writer.put(t4::kEndOfLine);
    writer.put(t4::kEndOfLine);
    writer.fill_byte();
    if (!flush()) return kMmrFull;
    if (length % 2 != 0) output[length++] = 0;
    return static_cast<int64_t>(length);
}

}  // namespace nuv
