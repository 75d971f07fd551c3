// T.6 decoder. Rows are read into lists of colour changes and then painted.
//
// Every code is found by one look at the next 13 bits. Damaged data can end a row too far right or
// left, hold no code, or stop early; each of these is an error, never a read or write outside.
#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

#include "compress/mmr.h"
#include "compress/t4_codes.h"

namespace nuv {
namespace {

constexpr int kLookBits = t4::kLongestCode;

enum class Mode : int16_t { kPass = 10, kHorizontal, kUncompressed };  // others: offset of a change

struct Entry {
    int16_t value;
    uint8_t length;  // 0: no code begins so
};
using Table = std::array<Entry, 1 << kLookBits>;

constexpr void enter(Table& table, t4::Code code, int value) {
    const unsigned free_bits = kLookBits - code.length;
    for (unsigned i = 0; i < 1u << free_bits; ++i)
        table[(static_cast<unsigned>(code.bits) << free_bits) + i] = {static_cast<int16_t>(value),
                                                                      code.length};
}

struct Tables {
    Table modes{}, runs[2]{};

    Tables() {
        enter(modes, t4::kPass, static_cast<int>(Mode::kPass));
        enter(modes, t4::kHorizontal, static_cast<int>(Mode::kHorizontal));
        enter(modes, t4::kUncompressed, static_cast<int>(Mode::kUncompressed));
        for (int i = 0; i < 7; ++i)
            enter(modes, t4::kVertical[i], i - 3);
        for (int black = 0; black < 2; ++black)
            for (size_t i = 0; i < t4::kCodes; ++i)
                enter(runs[black], t4::kRuns[black][i], t4::run_of_index(i));
    }
};

class BitReader {
  public:
    BitReader(const uint8_t* data, size_t size) : data_(data), size_(size) {}

    /// The next bits, up to 24; zeros after the end.
    unsigned peek(unsigned count) const {
        uint32_t word = 0;
        for (size_t i = 0; i < 4; ++i) {
            const size_t at = position_ / 8 + i;
            word = word << 8 | (at < size_ ? data_[at] : 0u);
        }
        return word << (position_ % 8) >> (32 - count);
    }
    void skip(unsigned count) { position_ += count; }

  private:
    const uint8_t* data_;
    size_t size_, position_ = 0;
};

/// A row as it grows: where it has got to and where its colour changed.
class Row {
  public:
    explicit Row(int32_t width) : width_(width) {}

    void start() {
        changes_.clear();
        at_ = 0;
    }
    /// False when the run would leave the row.
    bool add(bool black, int64_t run) {
        if (run < 0 || run > width_ - at_) return false;
        if (run > 0 && black != (changes_.size() % 2 != 0)) changes_.push_back(at_);
        at_ += static_cast<int32_t>(run);
        return true;
    }
    int32_t at() const { return at_; }
    /// The change of this index; the width after the last.
    int32_t change(size_t index) const {
        return index < changes_.size() ? changes_[index] : width_;
    }
    void paint(uint8_t* pixels) const {
        for (size_t i = 0; i < changes_.size(); i += 2)
            for (int32_t x = change(i); x < change(i + 1);) {
                if (x % 8 == 0 && change(i + 1) - x >= 8) {
                    pixels[x / 8] = 0xFF;
                    x += 8;
                } else {
                    pixels[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
                    ++x;
                }
            }
    }

  private:
    int32_t width_, at_ = 0;
    std::vector<int32_t> changes_;
};

class Decoder {
  public:
    Decoder(const uint8_t* data, size_t size, int32_t width)
        : bits_(data, size), width_(width), current_(width), reference_(width) {}

    /// At the two codes that end the image.
    bool is_mmrend() const {
        constexpr unsigned kEnd = t4::kEndOfLine.bits << 12 | t4::kEndOfLine.bits;
        return bits_.peek(24) == kEnd;
    }

    const Row* dec_mr() {
        std::swap(current_, reference_);
        current_.start();
        bool black = false, at_start = true;
        size_t above = 0;  // index of b1 in the row above
        while (current_.at() < width_) {
            const int32_t a0 = at_start ? -1 : current_.at();
            above = above / 2 * 2 + (black ? 1 : 0);
            if (above >= 2) above -= 2;
            while (reference_.change(above) <= a0)
                above += 2;
            const int32_t b1 = reference_.change(above), b2 = reference_.change(above + 1);
            at_start = false;

            const Entry mode = tables().modes[bits_.peek(kLookBits)];
            if (mode.length == 0) return nullptr;
            bits_.skip(mode.length);
            switch (static_cast<Mode>(mode.value)) {
                case Mode::kPass:
                    if (!current_.add(black, b2 - current_.at())) return nullptr;
                    break;
                case Mode::kHorizontal:
                    if (!add_coded_run(black) || !add_coded_run(!black)) return nullptr;
                    break;
                case Mode::kUncompressed:
                    if (!dec_non_cmp(black)) return nullptr;
                    break;
                default:
                    if (!current_.add(black, int64_t{b1} + mode.value - current_.at()))
                        return nullptr;
                    black = !black;
            }
        }
        return &current_;
    }

  private:
    static const Tables& tables() {
        static const Tables tables;
        return tables;
    }

    bool add_coded_run(bool black) {
        int64_t run = 0;
        for (;;) {
            const Entry part = tables().runs[black][bits_.peek(kLookBits)];
            if (part.length == 0 || run > width_) return false;
            bits_.skip(part.length);
            run += part.value;
            if (part.value < 64) return current_.add(black, run);
        }
    }

    /// Pixels sent as they are: up to four white ones and a black one, or five white ones. Six or
    /// more zeros end the stretch; the zeros above six are white pixels still, and a last bit gives
    /// the colour to go on with.
    bool dec_non_cmp(bool& black) {
        constexpr unsigned kMostZeros = 10;
        for (;;) {
            unsigned zeros = 0;
            while (zeros <= kMostZeros && bits_.peek(1) == 0) {
                bits_.skip(1);
                ++zeros;
            }
            if (zeros > kMostZeros) return false;
            bits_.skip(1);
            if (zeros > 5) {
                black = bits_.peek(1) != 0;
                bits_.skip(1);
                return current_.add(false, zeros - 6);
            }
            if (!current_.add(false, zeros) || (zeros < 5 && !current_.add(true, 1))) return false;
        }
    }

    BitReader bits_;
    int32_t width_;
    Row current_, reference_;
};

}  // namespace

int32_t decode_mmr(const uint8_t* data, size_t size, int32_t width, int32_t height, uint8_t* pixels,
                   int32_t bytes_per_line) try {
    Decoder decoder(data, size, width);
    const size_t row_bytes = (static_cast<size_t>(width) + 7) / 8;
    const auto row = [&](int32_t y) {
        return pixels + static_cast<size_t>(y) * static_cast<size_t>(bytes_per_line);
    };
    for (int32_t y = 0; y < height; ++y)
        std::memset(row(y), 0, row_bytes);
    for (int32_t y = 0; y < height; ++y) {
        if (decoder.is_mmrend()) return y;
        const Row* changes = decoder.dec_mr();
        if (!changes) return kMmrBadCode;
        changes->paint(row(y));
    }
    return height;
} catch (const std::bad_alloc&) {
    return kMmrNoMemory;
}

void filo_change(uint8_t* data, size_t n) {
    for (uint8_t* byte = data; byte != data + n; ++byte) {
        unsigned b = *byte;
        b = (b & 0x0F) << 4 | b >> 4;
        b = (b & 0x33) << 2 | (b >> 2 & 0x33);
        *byte = static_cast<uint8_t>((b & 0x55) << 1 | (b >> 1 & 0x55));
    }
}

}  // namespace nuv
