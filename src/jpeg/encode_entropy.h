// Huffman coding of quantised blocks.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "jpeg/encode_stream.h"
#include "jpeg/huffman.h"

namespace nuv {

/// The codes of one table by symbol, each shifted left by the symbol's magnitude bits and with
/// their number in its length: code and magnitude leave in one piece.
struct HuffWriteTable {
    struct Entry {
        uint32_t bits;
        int32_t length;
    };
    std::array<Entry, 256> entries{};

    HuffWriteTable() = default;
    explicit HuffWriteTable(const RawHuffTable& raw);
};

/// What a block takes at most: 64 codes of 16 bits with 11 magnitude bits each, every byte stuffed;
/// and the word that the bit writer may still hold.
inline constexpr size_t kMaxBlockBytes = 64 * (16 + 11) / 8 * 2 + 16;

/// Codes a block that stands column by column. `dc_difference` stands for its first coefficient.
void write_block(BitWriter& bits, const int16_t* block, int dc_difference, const HuffWriteTable& dc,
                 const HuffWriteTable& ac);

}  // namespace nuv
