#include "record_page.h"

#include <gtest/gtest.h>

#include <cstring>

#include "compress/mmr.h"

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
        if (kind == kBlockGround) put_u16(entry(i) + 32, blocks[i].children);
        if (kind == kBlockTable || kind == kBlockGroup) put_u16(entry(i) + 36, blocks[i].children);
    }
}

std::map<std::pair<int, int>, int> RecordPage::painted() {
    std::map<std::pair<int, int>, int> result;
    EXPECT_TRUE(daof_valid(record.data(), daof_used(record.data())));
    for (uint32_t i = 0; i < daof_entry_count(record.data()); ++i) {
        const uint8_t* base = record.data();
        for (auto* item = first_item(base, entry(i)); item; item = next_item(base, item)) {
            if (item_kind(item) != kItemMask) continue;
            const uint8_t* mask = item_data(base, item);
            const int x0 = get_u16(mask + 4), row = get_u16(mask + 6), height = get_u16(mask + 8);
            EXPECT_EQ(x0 % 8, 0);
            std::vector<uint8_t> bits(static_cast<size_t>(row * height));
            EXPECT_EQ(decode_mmr(mask + kMaskHeaderSize, get_u32(mask) - kMaskHeaderSize, 8 * row,
                                 height, bits.data(), row),
                      height);
            const int colour = mask[41] << 16 | mask[40] << 8 | mask[39];
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < 8 * row; ++x)
                    if (bits[y * row + x / 8] >> (7 - x % 8) & 1) {
                        const std::pair at{x0 + x, entry_rect(entry(i)).y + y};
                        EXPECT_TRUE(result.emplace(at, colour).second) << "painted twice";
                    }
        }
    }
    return result;
}

}  // namespace nuv::test
