// Most quantised coefficients are 0. They are skipped four at a time in row-major order; the others
// are put at their zigzag positions, and a bit set of those positions then gives the runs between
// them.
#include "jpeg/encode_entropy.h"

#include <bit>
#include <cstdlib>
#include <cstring>

#include "jpeg/tables.h"

namespace nuv {
namespace {

constexpr int kZeroRun16 = 0xF0;
constexpr int kEndOfBlock = 0x00;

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

    int16_t values[64];  // by zigzag position, where `present` has a bit
    uint64_t present = 0;
    for (int i = 0; i < 64; i += 4) {
        uint64_t four;
        std::memcpy(&four, block + i, sizeof four);
        if (four == 0) continue;
        for (int n = i; n < i + 4; ++n) {
            const int k = kZigzagOrder[n];
            values[k] = block[n];
            present |= uint64_t{block[n] != 0} << k;
        }
    }
    present &= ~uint64_t{1};  // the DC coefficient

    int last = 0;
    for (; present; present &= present - 1) {
        const int k = std::countr_zero(present);
        int run = k - last - 1;
        for (; run > 15; run -= 16)
            bits.put(ac.entries[kZeroRun16].bits, ac.entries[kZeroRun16].length);
        put_value(bits, ac, run, values[k]);
        last = k;
    }
    if (last < 63) bits.put(ac.entries[kEndOfBlock].bits, ac.entries[kEndOfBlock].length);
}

}  // namespace nuv
