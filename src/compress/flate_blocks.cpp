// Writes blocks of Flate symbols: counts them, makes the codes, picks the shortest form.
#include "compress/flate_blocks.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "compress/flate_tree.h"

namespace nuv {
namespace {

// Writes the symbols of a block in the shortest of three forms: raw bytes, fixed codes, or codes
// made for the block. write_block counts the symbols, finds code lengths, works out the size of
// each form without writing it, and then writes one. CodeLengths packs the table of lengths that
// precedes a block with its own codes. A symbol below 256 is a byte; any other is a copy, with the
// distance from bit 8 up and the length less 3 in the low 8 bits. The size functions must stay in
// step with the writing ones, or the choice goes wrong.
enum BlockForm : unsigned { kStored = 0, kFixed = 1, kOwnCodes = 2 };
constexpr unsigned kEndOfBlock = 256;
constexpr int kLiterals = 286;  // bytes, the end of the block, and 29 length codes
constexpr int kDistances = 30;
constexpr int kLengthSymbols = 19;  // the alphabet that sends code lengths
// These lengths are sent in 3 bits, which hold no more than 7.
constexpr int kMaxLengthSymbolBits = 7;

// In the alphabet of code lengths: repeat the length before 3 to 6 times, zeros 3 to 10 times,
// zeros 11 to 138 times.
constexpr int kRepeat = 16, kZeros = 17, kManyZeros = 18;
constexpr uint8_t kLengthSymbolExtra[kLengthSymbols] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                                        0, 0, 0, 0, 0, 0, 2, 3, 7};
// The lengths of that alphabet's own codes are sent in this order, rare ones last.
constexpr uint8_t kLengthOrder[kLengthSymbols] = {16, 17, 18, 0, 8,  7, 9,  6, 10, 5,
                                                  11, 4,  12, 3, 13, 2, 14, 1, 15};

// Symbols 265 to 268 have 1 extra bit, 281 to 284 have 5.
constexpr unsigned extra_bits_of_length(unsigned symbol) {
    return symbol < 265 || symbol == 285 ? 0 : (symbol - 261) / 4;
}
// Symbols 4 and 5 have 1 extra bit, 28 and 29 have 13.
constexpr unsigned extra_bits_of_distance(unsigned symbol) {
    return symbol < 4 ? 0 : symbol / 2 - 1;
}

/// Symbol for each length less 3.
constexpr auto kLengthSymbol = [] {
    std::array<uint16_t, 256> table{};
    unsigned length = 0;
    // Eight symbols take one place each, then five groups of four take 2, 4, 8, 16 and 32, which
    // makes 256 in all. A symbol's places start at a multiple of their number, so the low bits of
    // the place are the extra bits. Length 13 is place 10: symbol 266, extra bit 0.
    for (unsigned symbol = 257; symbol < 285; ++symbol)
        for (unsigned i = 0; i < 1u << extra_bits_of_length(symbol); ++i)
            table[std::min(length++, 255u)] = static_cast<uint16_t>(symbol);
    table[255] = 285;  // the longest copy has a symbol without extra bits
    return table;
}();

/// Two symbols for each power of two of the distance less 1.
unsigned distance_symbol(unsigned distance_less_1) {
    if (distance_less_1 < 4) return distance_less_1;
    // The bit below the top one picks between the two symbols. Distance 7 gives 6, binary 110, so
    // top is 2 and the symbol 5; distance 32768 gives 29, the last one.
    const unsigned top = static_cast<unsigned>(std::bit_width(distance_less_1)) - 1;
    return 2 * top + (distance_less_1 >> (top - 1) & 1);
}

// Two literal and two distance symbols have fixed codes and never occur.
constexpr auto kFixedLiterals = [] {
    // The unused symbols take part because the 9-bit codes are numbered after all those of 8 bits;
    // without them the codes would shift.
    PrefixCodes<288> codes;
    for (int i = 0; i < 288; ++i)
        codes.length[i] = static_cast<uint8_t>(i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8);
    assign_codes(codes.length, codes.code);
    return codes;
}();
constexpr auto kFixedDistances = [] {
    PrefixCodes<32> codes;
    codes.length.fill(5);
    assign_codes(codes.length, codes.code);
    return codes;
}();

/// How often each symbol occurs in the block.
struct Frequencies {
    std::array<uint32_t, kLiterals> literals{};
    std::array<uint32_t, kDistances> distances{};

    explicit Frequencies(std::span<const uint32_t> symbols) {
        for (uint32_t symbol : symbols) {
            if (symbol < 256) {
                ++literals[symbol];
            } else {
                ++literals[kLengthSymbol[symbol & 0xFF]];
                ++distances[distance_symbol((symbol >> 8) - 1)];
            }
        }
        // Counted though it is not among the symbols, so even an empty block has one code to send.
        ++literals[kEndOfBlock];
    }

    /// Bits of the whole block in codes of these lengths.
    size_t coded_bits(const uint8_t* literal_lengths, const uint8_t* distance_lengths) const {
        // Covers the end of the block, but neither the form bits nor the table of code lengths.
        size_t bits = 0;
        for (unsigned i = 0; i < kLiterals; ++i)
            bits += literals[i] *
                    (literal_lengths[i] + (i > kEndOfBlock ? extra_bits_of_length(i) : 0));
        for (unsigned i = 0; i < kDistances; ++i)
            bits += distances[i] * (distance_lengths[i] + extra_bits_of_distance(i));
        return bits;
    }
};

/// The code lengths of a block as they are sent: runs of equal lengths shortened, then in a prefix
/// code of their own.
class CodeLengths {
  public:
    void add(std::span<const uint8_t> lengths) {
        for (size_t i = 0; i < lengths.size();) {
            const uint8_t length = lengths[i];
            size_t run = 1;
            while (i + run < lengths.size() && lengths[i + run] == length)
                ++run;
            i += run;
            if (length == 0) {
                // Long repeats come first: 150 zeros become 138 and 12. Of 140 zeros two are left,
                // too few for either symbol, and are sent singly.
                run -= add_repeats(kManyZeros, run, 11, 138);
                run -= add_repeats(kZeros, run, 3, 10);
            } else {
                // A repeat refers to the length before it, so the first one is sent plainly. Nine
                // 8s become an 8, a repeat of 6 and two more 8s.
                add_symbol(length, 0);
                --run;
                run -= add_repeats(kRepeat, run, 3, 6);
            }
            for (; run > 0; --run)
                add_symbol(length, 0);
        }
    }

    // Comes after the last add and before bits and write, which use the codes and sent_.
    void make_codes() {
        assign_lengths(frequencies_, kMaxLengthSymbolBits, codes_.length);
        assign_codes(codes_.length, codes_.code);
        sent_ = kLengthSymbols;
        // Unused symbols at the end of the order are left out, but the format has no way to send
        // fewer than 4. If 1 and 15 do not occur and 14 does, 17 lengths are sent.
        while (sent_ > 4 && codes_.length[kLengthOrder[sent_ - 1]] == 0)
            --sent_;
    }

    size_t bits() const {
        // Three counts take 14 bits, then each length sent takes 3.
        size_t bits = 5 + 5 + 4 + 3 * static_cast<size_t>(sent_);
        for (int i = 0; i < kLengthSymbols; ++i)
            bits += frequencies_[i] * (codes_.length[i] + kLengthSymbolExtra[i]);
        return bits;
    }

    void write(int literals, int distances, FlateOutput& out) const {
        // The counts are sent less their smallest values, 257, 1 and 4, in the order an inflater
        // reads them.
        out.put_bits(static_cast<unsigned>(literals - 257), 5);
        out.put_bits(static_cast<unsigned>(distances - 1), 5);
        out.put_bits(static_cast<unsigned>(sent_ - 4), 4);
        for (int i = 0; i < sent_; ++i)
            out.put_bits(codes_.length[kLengthOrder[i]], 3);
        for (int i = 0; i < count_; ++i) {
            const Item item = items_[i];
            out.put_bits(codes_.code[item.symbol], codes_.length[item.symbol]);
            out.put_bits(item.extra, kLengthSymbolExtra[item.symbol]);
        }
    }

  private:
    struct Item {
        uint8_t symbol, extra;
    };

    void add_symbol(int symbol, size_t extra) {
        items_[count_++] = {static_cast<uint8_t>(symbol), static_cast<uint8_t>(extra)};
        ++frequencies_[symbol];
    }
    /// Covers a run by repeats of `least` to `most` and returns what it covered.
    size_t add_repeats(int symbol, size_t run, size_t least, size_t most) {
        // The extra bits carry the repeat less `least`: 12 zeros as kManyZeros send 1. A rest
        // shorter than `least` is left for the caller.
        size_t covered = 0;
        while (run - covered >= least) {
            const size_t repeat = std::min(run - covered, most);
            add_symbol(symbol, repeat - least);
            covered += repeat;
        }
        return covered;
    }

    // An item stands for at least one code length, so there is room even when no run is shortened.
    Item items_[kLiterals + kDistances];
    int count_ = 0, sent_ = 0;
    std::array<uint32_t, kLengthSymbols> frequencies_{};
    PrefixCodes<kLengthSymbols> codes_;
};

void write_form(BlockForm form, bool last, FlateOutput& out) {
    // The flag for the last block is the lowest bit, with the form above it: a last block with its
    // own codes is 5.
    out.put_bits(form << 1 | (last ? 1 : 0), 3);
}

/// Writes the symbols and the end of the block. Longest copy: 15 + 5 + 15 + 13 bits.
template <size_t L, size_t D>
void write_symbols(std::span<const uint32_t> symbols, const PrefixCodes<L>& literals,
                   const PrefixCodes<D>& distances, FlateOutput& output) {
    FlateOutput::Writer out(output);
    for (uint32_t symbol : symbols) {
        if (symbol < 256) {
            out.put_bits(literals.code[symbol], literals.length[symbol]);
            continue;
        }
        const unsigned length = symbol & 0xFF;
        const unsigned length_symbol = kLengthSymbol[length];
        const unsigned length_extra = extra_bits_of_length(length_symbol);
        // The parts of a copy are joined from the low bits up: length code, its extra bits,
        // distance code, its extra bits. Length 13 at distance 7 takes 7 + 1 + 5 + 1 = 14 bits in
        // fixed codes. The longest has 48, so 64 bits hold any copy in one put.
        uint64_t bits = literals.code[length_symbol];
        unsigned count = literals.length[length_symbol];
        bits |= uint64_t{length & ((1u << length_extra) - 1)} << count;
        count += length_extra;

        const unsigned distance = (symbol >> 8) - 1;
        const unsigned code = distance_symbol(distance);
        const unsigned distance_extra = extra_bits_of_distance(code);
        bits |= uint64_t{distances.code[code]} << count;
        count += distances.length[code];
        bits |= uint64_t{distance & ((1u << distance_extra) - 1)} << count;
        out.put_bits(bits, count + distance_extra);
    }
    out.put_bits(literals.code[kEndOfBlock], literals.length[kEndOfBlock]);
}

}  // namespace

void FlateBlocks::write_block(const uint8_t* raw, size_t raw_length, bool last, FlateOutput& out) {
    const std::span<const uint32_t> symbols(symbols_, count_);
    // The span still points into symbols_, so nothing may be added until this call has written the
    // block.
    count_ = 0;

    const Frequencies frequencies(symbols);
    PrefixCodes<kLiterals> literals;
    PrefixCodes<kDistances> distances;
    const int literal_count =
        assign_lengths(frequencies.literals, kMaxCodeLength, literals.length) + 1;
    const int distance_count =
        assign_lengths(frequencies.distances, kMaxCodeLength, distances.length) + 1;
    CodeLengths lengths;
    // Added in two calls, so that no run crosses from literals into distances. An inflater expects
    // the literals first.
    lengths.add({literals.length.data(), static_cast<size_t>(literal_count)});
    lengths.add({distances.length.data(), static_cast<size_t>(distance_count)});
    lengths.make_codes();

    // Whole bytes, with the three bits of the block's form.
    const auto bytes = [](size_t bits) { return (bits + 3 + 7) / 8; };
    const size_t own = bytes(
        frequencies.coded_bits(literals.length.data(), distances.length.data()) + lengths.bits());
    const size_t fixed =
        bytes(frequencies.coded_bits(kFixedLiterals.length.data(), kFixedDistances.length.data()));

    // The 4 bytes are the length and its complement. So 100 raw bytes are stored when both coded
    // forms need 104 or more. Without raw bytes one of the coded forms is taken whatever its size.
    if (raw && raw_length + 4 <= std::min(own, fixed)) {
        write_stored(raw, raw_length, last, out);
    } else if (fixed <= own) {
        write_form(kFixed, last, out);
        write_symbols(symbols, kFixedLiterals, kFixedDistances, out);
    } else {
        // The sizes above needed the lengths alone, so the codes are made just when this form is
        // chosen.
        assign_codes(literals.length, literals.code);
        assign_codes(distances.length, distances.code);
        write_form(kOwnCodes, last, out);
        lengths.write(literal_count, distance_count, out);
        write_symbols(symbols, literals, distances, out);
    }
    // What follows the last block is written in whole bytes, so the open byte is filled up first.
    if (last) out.finish_byte();
}

void FlateBlocks::write_stored(const uint8_t* raw, size_t raw_length, bool last, FlateOutput& out) {
    write_form(kStored, last, out);
    // The format puts the length on a byte boundary, so up to 7 bits of filler follow the form.
    out.finish_byte();
    out.put_bits(raw_length, 16);
    // An inflater compares the two: a length of 5 is followed by 0xFFFA. An empty block sends 0
    // and 0xFFFF, which write_flush_mark uses. The length must fit in 16 bits.
    out.put_bits(~raw_length & 0xFFFF, 16);
    out.put_bytes(raw, raw_length);
}

void FlateBlocks::write_empty(FlateOutput& out) {
    // Three bits of form and the 7-bit end code, with no filler to the next byte. Gathered symbols
    // are not touched, so the current block has to be written before.
    write_form(kFixed, false, out);
    out.put_bits(kFixedLiterals.code[kEndOfBlock], kFixedLiterals.length[kEndOfBlock]);
}

}  // namespace nuv
