// Builds the decoder's lookup levels from a DHT table.
//
// Most symbols are short: one look at the next 9 (DC) or 11 (AC) bits finds the code and the
// magnitude that follows it. Canonical codes grow with their length, so what the first level does
// not hold is all above some bound, and all those codes begin with the same run of one bits. The
// later levels leave that run out of their index, which keeps them short as well.
#include "jpeg/huffman.h"

#include <algorithm>
#include <bit>
#include <new>
#include <span>

#include "jpeg/codec.h"

namespace nuv {
namespace {

constexpr int kDcFirstBits = 9;
constexpr int kAcFirstBits = 11;
constexpr int kAcSecondBits = 11;
constexpr int kAcSecondMaxPrefix = 5;  // of the common one bits, at most so many widen its reach

using Codes = std::span<const HuffCode>;

int magnitude_bits(const HuffCode& c) {
    return c.symbol & 15;
}
int folded_length(const HuffCode& c) {
    return c.length + magnitude_bits(c);
}
uint32_t left_justified(const HuffCode& c) {
    return c.code << (16 - c.length);
}

int longest_code(Codes codes) {
    return codes.empty() ? 0 : codes.back().length;
}

/// One bits with which the first code, and so every later one, begins.
int common_prefix(Codes codes) {
    return std::countl_one(static_cast<uint16_t>(left_justified(codes.front())));
}

/// The entries of one code, written from `out` on; answers where the next code's begin.
uint32_t* write_folded(uint32_t* out, const HuffCode& c, int level_bits) {
    const int size = magnitude_bits(c);
    const uint32_t low =
        static_cast<uint32_t>(c.symbol) << 8 | static_cast<uint32_t>(folded_length(c));
    const int repeats = 1 << (level_bits - folded_length(c));
    for (int m = 0; m < 1 << size; ++m) {
        const int value = size == 0 || m >= 1 << (size - 1) ? m : m - ((1 << size) - 1);
        out = std::fill_n(out, repeats, static_cast<uint32_t>(value) << 16 | low);
    }
    return out;
}

uint32_t* write_plain(uint32_t* out, const HuffCode& c, int level_bits) {
    return std::fill_n(out, 1 << (level_bits - c.length),
                       static_cast<uint32_t>(c.symbol) << 8 | c.length);
}

/// A level over the next `bits` bits, of which the first `prefix` are ones and not part of the
/// index. The codes follow one another without a gap, so their entries do too.
template <class Write>
HuffLookupLevel build_level(Codes codes, int prefix, int bits, Write write) {
    HuffLookupLevel level;
    level.mask = 0xFFFFu >> prefix;
    level.shift = static_cast<uint32_t>(16 - bits);
    level.table.assign(size_t{1} << (bits - prefix), kNoHuffCode);
    if (codes.empty()) return level;
    uint32_t* out =
        level.table.data() + ((left_justified(codes.front()) & level.mask) >> level.shift);
    for (const HuffCode& c : codes)
        out = write(out, c, bits);
    return level;
}

/// Takes codes off the front of `codes` as long as they need at most `bound` bits with their
/// magnitude.
Codes take_short(Codes& codes, int bound) {
    const auto end = std::find_if(codes.begin(), codes.end(),
                                  [&](const HuffCode& c) { return folded_length(c) > bound; });
    const Codes taken(codes.begin(), end);
    codes = codes.subspan(taken.size());
    return taken;
}

int longest_folded(Codes codes) {
    int bits = 0;
    for (const HuffCode& c : codes)
        bits = std::max(bits, folded_length(c));
    return bits;
}

/// The left-justified code at which the codes not taken begin.
uint32_t rest_begin(Codes rest) {
    return rest.empty() ? 0x10000 : left_justified(rest.front());
}

HuffLookupLevel build_first(Codes taken, Codes rest) {
    HuffLookupLevel level = build_level(taken, 0, longest_folded(taken), write_folded);
    level.limit = rest_begin(rest) >> level.shift;
    return level;
}

HuffLookupLevel build_plain(Codes codes) {
    if (codes.empty()) return {};
    return build_level(codes, common_prefix(codes), longest_code(codes), write_plain);
}

HuffTableRecord build_dc(Codes codes) {
    HuffTableRecord record;
    const Codes taken = take_short(codes, kDcFirstBits);
    record.level[0] = build_first(taken, codes);
    record.level[1] = build_plain(codes);
    return record;
}

HuffTableRecord build_ac(Codes codes) {
    HuffTableRecord record;
    const Codes first = take_short(codes, kAcFirstBits);
    record.level[0] = build_first(first, codes);
    if (codes.empty()) return record;

    const int prefix = common_prefix(codes);
    const Codes second = take_short(codes, kAcSecondBits + std::min(prefix, kAcSecondMaxPrefix));
    if (!second.empty()) {
        int bits = longest_folded(second);
        if (!first.empty()) bits = std::max(bits, folded_length(first.back()));
        record.level[1] = build_level(second, prefix, bits, write_folded);
    }
    // Set even when the second level is empty: the decoder then goes on to the third.
    record.level[1].limit = rest_begin(codes);
    record.level[2] = build_plain(codes);
    return record;
}

}  // namespace

bool assign_huffman_codes(const RawHuffTable& raw, std::vector<HuffCode>& codes) {
    codes.clear();
    if (raw.code_count() > kMaxHuffCodes) return false;
    uint32_t code = 0;
    for (uint16_t length = 1; length <= 16; ++length, code <<= 1) {
        for (int i = 0; i < raw.counts[length - 1]; ++i, ++code) {
            if (code >> length) return false;
            codes.push_back({code, raw.symbols[codes.size()], length});
        }
    }
    return true;
}

JpegStatus jpgGenerateHuffmanTable(JpegHandle& handle, const RawHuffTable& raw) try {
    const int number = raw.identifier & 15;
    if (number > 3) return kJpegBadData;
    std::vector<HuffCode> codes;
    if (!assign_huffman_codes(raw, codes)) return kJpegBadData;
    if (raw.identifier < 16)
        handle.dc_tables[number] = build_dc(codes);
    else
        handle.ac_tables[number] = build_ac(codes);
    return kJpegOk;
} catch (const std::bad_alloc&) {
    return kJpegNoMemory;
}

}  // namespace nuv
