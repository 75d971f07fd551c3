// Most quantised coefficients are 0. Which are not is found for a column of them at a time and then
// looked up as a set of zigzag positions; that gives the runs between them.
#include "jpeg/encode_entropy.h"

#include <bit>
#include <cstdlib>

#include "common/lanes.h"
#include "jpeg/codec.h"
#include "jpeg/tables.h"

namespace nuv {
namespace {

constexpr int kZeroRun16 = 0xF0;
constexpr int kEndOfBlock = 0x00;

/// The zigzag positions of a column's coefficients, for every set of them.
constexpr auto kColumnSets = [] {
    std::array<std::array<uint64_t, 256>, 8> sets{};
    for (size_t k = 0; k < kBlockSize; ++k) {
        const size_t column = kColumnOrder[k] / 8, row = kColumnOrder[k] % 8;
        for (size_t set = 0; set < 256; ++set)
            if (set >> row & 1) sets[column][set] |= uint64_t{1} << k;
    }
    return sets;
}();

uint64_t nonzero_positions(const int16_t* block) {
    uint64_t positions = 0;
    for (size_t column = 0; column < 8; column += 2) {
        const uint32_t lanes = nonzero_lanes(load_lanes<I16x8>(block + 8 * column),
                                             load_lanes<I16x8>(block + 8 * column + 8));
        positions |= kColumnSets[column][lanes & 255] | kColumnSets[column + 1][lanes >> 8];
    }
    return positions;
}

/// A value after a run of zeros. Its magnitude bits are the value's own, less one when negative.
inline void put_value(BitWriter& bits, const HuffWriteTable& table, int run, int value) {
    const int size = std::bit_width(static_cast<unsigned>(std::abs(value)));
    const uint32_t magnitude = static_cast<uint32_t>(value + (value >> 31)) & ((1u << size) - 1);
    const HuffWriteTable::Entry& entry = table.entries[run << 4 | size];
    bits.put(entry.bits | magnitude, entry.length);
}

}  // namespace

HuffWriteTable::HuffWriteTable(const RawHuffTable& raw) {
    std::vector<HuffCode> codes;
    assign_huffman_codes(raw, codes);
    for (const HuffCode& c : codes) {
        const int size = c.symbol & 15;
        entries[c.symbol] = {c.code << size, c.length + size};
    }
}

void write_block(BitWriter& bits, const int16_t* block, int dc_difference, const HuffWriteTable& dc,
                 const HuffWriteTable& ac) {
    put_value(bits, dc, 0, dc_difference);

    uint64_t present = nonzero_positions(block) & ~uint64_t{1};  // without the DC coefficient
    int last = 0;
    for (; present; present &= present - 1) {
        const int k = std::countr_zero(present);
        int run = k - last - 1;
        for (; run > 15; run -= 16)
            bits.put(ac.entries[kZeroRun16].bits, ac.entries[kZeroRun16].length);
        put_value(bits, ac, run, block[kColumnOrder[static_cast<size_t>(k)]]);
        last = k;
    }
    if (last < 63) bits.put(ac.entries[kEndOfBlock].bits, ac.entries[kEndOfBlock].length);
}

}  // namespace nuv
