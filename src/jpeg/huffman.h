// Huffman tables: the form in which a DHT segment defines them, the codes that follow from it, and
// the lookup levels with which the decoder reads a symbol together with its magnitude bits.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace nuv {

struct JpegHandle;

inline constexpr int kMaxHuffCodes = 255;

/// One table of a DHT segment.
struct RawHuffTable {
    std::array<uint8_t, 16> counts;    // codes of length 1 to 16
    std::array<uint8_t, 256> symbols;  // in order of their codes
    uint8_t identifier;                // Tc << 4 | Th

    int code_count() const {
        int sum = 0;
        for (int n : counts)
            sum += n;
        return sum;
    }
};

struct HuffCode {
    uint32_t code;  // right-justified
    uint16_t symbol;
    uint16_t length;
};

/// Lookup by the next bits of the stream: index = (next 16 bits & mask) >> shift.
///
/// An entry is value << 16 | symbol << 8 | bits to consume. Where the level folds the magnitude
/// bits in, value is the decoded magnitude and the bits include its own; else value is 0 and the
/// magnitude follows in the stream.
struct HuffLookupLevel {
    std::vector<uint32_t> table;
    uint32_t mask = 0xFFFF;
    uint32_t shift = 0;
    uint32_t limit = 0x10000;

    uint32_t entry(uint32_t next16) const { return table[(next16 & mask) >> shift]; }
};

/// The entry of an index that no code covers.
inline constexpr uint32_t kNoHuffCode = 0xFFFF0000;

/// How to decode: with i = next16 >> level[0].shift, entry i of the first level when i < its limit.
/// Else a DC table reads level[1]; an AC table reads level[1] when next16 is below level[1].limit,
/// else level[2]. Levels 0 of both fold the magnitude bits in, and so does level 1 of an AC table.
/// The shift of a first level is 16 when all codes are long.
struct HuffTableRecord {
    std::array<HuffLookupLevel, 3> level;

    bool defined() const { return !level[0].table.empty(); }
};

/// The codes of a table, shortest first. False for more than 255 codes, or more than the code
/// lengths leave room for.
bool assign_huffman_codes(const RawHuffTable& raw, std::vector<HuffCode>& codes);

/// Builds the lookup levels of the handle's DC or AC table that `raw.identifier` names.
/// 0xC0000109 for bad data, 0xC0000008 without memory; the table then stays as it was.
uint32_t jpgGenerateHuffmanTable(JpegHandle& handle, const RawHuffTable& raw);

}  // namespace nuv
