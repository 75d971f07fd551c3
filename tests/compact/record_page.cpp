/*
 * Writes block entries into a record and reads the masks of a record back as a map from pixel to
 * colour. Call set_blocks before changing entries or adding masks, as it clears the whole record.
 */
#include "record_page.h"

#include <gtest/gtest.h>

#include <cstring>

#include "support/painted_masks.h"

namespace nuv::test {

void RecordPage::set_blocks(const std::vector<Block>& blocks) {
    std::memset(record.data(), 0, record.size());
    put_u32(record.data(), static_cast<uint32_t>(kDaofHeaderSize + kDaofEntrySize * blocks.size()));
    put_u16(record.data() + 4, static_cast<uint32_t>(blocks.size()));
    put_u16(record.data() + 6, kWidth);
    put_u16(record.data() + 8, kHeight);
    put_u16(record.data() + 10, 300);
    for (uint32_t i = 0; i < blocks.size(); ++i) {
        const uint16_t kind = blocks[i].kind;
        put_u16(entry(i), i + 1);
        put_u16(entry(i) + 10, kind);
        set_entry_rect(entry(i), blocks[i].rect);
        // The number of children lies at byte 32 of a ground, but at byte 36 of a table or group.
        if (kind == kBlockGround) put_u16(entry(i) + 32, blocks[i].children);
        if (kind == kBlockTable || kind == kBlockGroup) put_u16(entry(i) + 36, blocks[i].children);
    }
}

std::map<std::pair<int, int>, int> RecordPage::painted() {
    std::map<std::pair<int, int>, int> result;
    paint_masks(record.data(), [&](int x, int y, int colour) {
        // emplace keeps the first colour and fails the test at a pixel that two masks paint.
        EXPECT_TRUE(result.emplace(std::pair{x, y}, colour).second) << "painted twice";
    });
    return result;
}

}  // namespace nuv::test
