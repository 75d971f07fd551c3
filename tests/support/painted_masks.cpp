/*
 * Replays the masks of an analysis record pixel by pixel, so that a test can compare what they
 * paint. The record is checked first, then its entries and their items are walked in order. Each
 * mask is decoded from MMR, and every set bit is passed on with its place and colour.
 */
#include "support/painted_masks.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/daof.h"
#include "compress/mmr.h"

namespace nuv::test {
namespace {

void paint_mask(const uint8_t* mask, int top, const std::function<void(int, int, int)>& paint) {
    constexpr uint32_t kHeader = kImagePalette + 8;  // with two colours
    // The row length is in bytes, so the width is always a multiple of 8.
    const int left = get_u16(mask + 4), row = get_u16(mask + 6), height = get_u16(mask + 8);
    std::vector<uint8_t> bits(static_cast<size_t>(row * height));
    EXPECT_EQ(
        decode_mmr(mask + kHeader, get_u32(mask) - kHeader, 8 * row, height, bits.data(), row),
        height);
    // Three bytes a colour: this is the second one, which set bits take.
    const uint8_t* c = mask + kImagePalette + 3;
    const int colour = get_u16(mask + 26) == kOrderRgb ? c[0] << 16 | c[1] << 8 | c[2]
                                                       : c[2] << 16 | c[1] << 8 | c[0];
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < 8 * row; ++x)
            if (bits[y * row + x / 8] >> (7 - x % 8) & 1) paint(left + x, top + y, colour);
}

}  // namespace

void paint_masks(const uint8_t* record, const std::function<void(int, int, int)>& paint) {
    EXPECT_TRUE(daof_valid(record, daof_used(record)));
    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        const uint8_t* entry = daof_entry(record, i);
        for (auto* item = first_item(record, entry); item; item = next_item(record, item))
            if (item_kind(item) == kItemMask)
                paint_mask(item_data(record, item), entry_rect(entry).y, paint);
    }
}

}  // namespace nuv::test
