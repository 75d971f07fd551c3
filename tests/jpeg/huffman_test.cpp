#include "jpeg/huffman.h"

#include <gtest/gtest.h>

#include <numeric>

#include "jpeg/codec.h"
#include "jpeg/tables.h"

namespace nuv {
namespace {

/// Reads a symbol as a decoder does; `folded` tells whether the entry includes the magnitude bits.
uint32_t look_up(const HuffTableRecord& table, bool dc, uint32_t next16, bool& folded) {
    folded = true;
    const HuffLookupLevel& first = table.level[0];
    if (next16 >> first.shift < first.limit) return first.entry(next16);
    if (!dc && next16 < table.level[1].limit) return table.level[1].entry(next16);
    folded = false;
    return table.level[dc ? 1 : 2].entry(next16);
}

/// Every code must be found with the smallest and the largest magnitude behind it.
void expect_all_codes(const RawHuffTable& raw) {
    JpegHandle handle(sizeof(JpegHandle));
    ASSERT_EQ(jpgGenerateHuffmanTable(handle, raw), kJpegOk);
    const bool dc = raw.identifier < 16;
    const HuffTableRecord& table = (dc ? handle.dc_tables : handle.ac_tables)[raw.identifier & 15];
    std::vector<HuffCode> codes;
    ASSERT_TRUE(assign_huffman_codes(raw, codes));
    for (const HuffCode& c : codes) {
        const int size = c.symbol & 15;
        for (uint32_t filler : {0u, 0xFFFFu}) {
            const uint32_t next16 = c.code << (16 - c.length) | (filler >> c.length);
            bool folded;
            const uint32_t entry = look_up(table, dc, next16, folded);
            EXPECT_EQ(entry >> 8 & 255, c.symbol);
            EXPECT_EQ(entry & 255, static_cast<uint32_t>(c.length + (folded ? size : 0)));
            const int largest = (1 << size) - 1;
            if (folded) {
                EXPECT_EQ(static_cast<int32_t>(entry) >> 16, filler ? largest : -largest);
            }
        }
    }
}

TEST(JpegHuffman, LevelsFindEveryCode) {
    for (const RawHuffTable& raw : kDefaultHuffman) {
        SCOPED_TRACE(int{raw.identifier});
        expect_all_codes(raw);
    }
    // Codes too long for the first level, one of them also for the second.
    expect_all_codes({{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 1}, {0x0A, 0x01, 0x02}, 0x10});
    expect_all_codes({{0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}, {0x01, 0x0A}, 0x10});
}

TEST(JpegHuffman, BitsWithoutACodeAreMarked) {
    JpegHandle handle(sizeof(JpegHandle));
    ASSERT_EQ(jpgGenerateHuffmanTable(handle, kDefaultHuffman[0]), kJpegOk);
    bool folded;
    EXPECT_EQ(look_up(handle.dc_tables[0], true, 0xFFFF, folded), kNoHuffCode);
}

TEST(JpegHuffman, RefusesImpossibleTables) {
    JpegHandle handle(sizeof(JpegHandle));
    EXPECT_EQ(jpgGenerateHuffmanTable(handle, {{3}, {}, 0}),
              kJpegBadData);  // three codes of one bit
    RawHuffTable raw{{}, {}, 0x10};
    raw.counts[15] = 255;
    EXPECT_EQ(jpgGenerateHuffmanTable(handle, raw), kJpegOk);
    raw.counts[14] = 1;  // 256 codes
    EXPECT_EQ(jpgGenerateHuffmanTable(handle, raw), kJpegBadData);
    EXPECT_EQ(jpgGenerateHuffmanTable(handle, {{1}, {}, 0x04}),
              kJpegBadData);  // there is no table 4
}

}  // namespace
}  // namespace nuv
