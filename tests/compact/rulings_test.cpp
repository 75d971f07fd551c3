/*
 * Checks that extractFTableImages moves the rulings of a table out of the colour page into a mask
 * in the record, and that setBackGroundImage stores the background of the page. Each test builds
 * its own TablePage, whose constructor draws the 1-bit page and then writes the four entries that
 * describe it. The calls change the record and the colour page in place, so the tests read both
 * afterwards.
 */
#include "compact/rulings.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/background.h"
#include "compact/items.h"
#include "compress/adapters.h"
#include "compress/mmr.h"

namespace nuv {
namespace {

// A row of 203 pixels needs 26 bytes, with five spare bits at its end.
constexpr int kWidth = 203, kHeight = 120, kRow = 26;
constexpr uint32_t kCapacity = 100000;

/// A page of ink-free paper of gray 200 with a table at 21, 10 of 150 x 80 and one white cell in
/// it, whose text block reaches far out of the table.
struct TablePage {
    std::vector<uint8_t> record = std::vector<uint8_t>(kCapacity);
    std::vector<uint8_t> bits = std::vector<uint8_t>(kRow * kHeight);
    std::vector<uint8_t> colours = std::vector<uint8_t>(kWidth * kHeight * 3, 200);
    // Both images point into the vectors above, so those have to be declared first, and a copy of
    // a TablePage would still draw into the pixels of the original.
    RBM page{bits.data(), kRow, kWidth, kHeight, 300, kKindBilevel};
    RBM colour{colours.data(), kWidth * 3, kWidth, kHeight, 300, kKindColour};

    TablePage() {
        // The cell leaves rulings four pixels wide inside the table: columns 21 to 24 and 167 to
        // 170, rows 10 to 13 and 86 to 89.
        const AreaRect cell = {25, 14, 142, 72};
        fill({21, 10, 150, 80}, true);
        fill(cell, false);
        fill({40, 30, 50, 20}, true);  // text
        // The entries are in preorder, which makes the table entry 1 and its cell entry 2.
        add(kBlockGround, {0, 0, 0, 0}, 1);
        add(kBlockTable, {21, 10, 150, 80}, 1);
        add(kBlockGround, cell, 1);
        add(kBlockText, {30, 20, 170, 99}, 0);
        uint8_t* r = record.data();
        put_u32(r, kDaofHeaderSize + 4 * kDaofEntrySize);
        put_u16(r + 6, kWidth), put_u16(r + 8, kHeight), put_u16(r + 10, 300);
    }
    void add(uint16_t kind, const AreaRect& r, uint16_t children) {
        // The count at byte 4 of the record is the index of the new entry and, raised by one, its
        // number.
        const uint16_t at = daof_entry_count(record.data());
        uint8_t* entry = daof_entry(record.data(), at);
        put_u16(entry, at + 1U);
        put_u16(entry + 10, kind);
        put_u16(entry + (kind == kBlockTable ? 36 : 32), children);
        set_entry_rect(entry, r);
        put_u16(&record[4], at + 1U);
    }
    void fill(const AreaRect& r, bool black) {
        // The rectangle is cleared first because reversing turns black only what was white.
        KRJlib_ClearBWRect(bilevel_tbm(ocr_image(page)), r.x, r.y, r.width, r.height);
        if (black) KRJlib_ReverseBWRect(bilevel_tbm(ocr_image(page)), r.x, r.y, r.width, r.height);
    }
    uint8_t at(int x, int y) const { return colours[(y * kWidth + x) * 3]; }
};

TEST(Rulings, StayAloneInTheirMaskAndLeaveTheBackground) {
    TablePage p;
    CompMode mode{};
    ASSERT_EQ(
        extractFTableImages(p.record.data(), kCapacity, p.colour, p.page, nullptr, nullptr, mode),
        0);
    const uint8_t* item = first_item(p.record.data(), daof_entry(p.record.data(), 1));
    ASSERT_TRUE(item);
    EXPECT_EQ(item_kind(item), kItemMask);
    const uint8_t* mask = item_data(p.record.data(), item);
    // The mask begins at a whole byte: column 21 is rounded down to 16.
    EXPECT_EQ(get_u16(mask + 4), 16);
    EXPECT_EQ(get_u16(mask + 8), 80);

    // The whitening goes one pixel past the last column of the ruling, 24, but not out of the
    // table on its other side, where column 20 keeps its gray.
    EXPECT_EQ(p.at(22, 50), 255) << "a ruling";
    EXPECT_EQ(p.at(25, 50), 255) << "the pixel beside it";
    EXPECT_EQ(p.at(26, 50), 200);
    EXPECT_EQ(p.at(50, 40), 200) << "text";
    EXPECT_EQ(p.at(20, 50), 200) << "outside the table";
}

TEST(Rulings, OfALargerTextImageLieInTheSamePlace) {
    TablePage p;
    constexpr int kLargeRow = 2 * kRow;
    std::vector<uint8_t> bits(kLargeRow * 2 * kHeight);
    // Each pixel becomes a square of 2 x 2, so the left edge of the table moves from column 21 to
    // 42.
    for (int y = 0; y < 2 * kHeight; ++y)
        for (int x = 0; x < 2 * kWidth; ++x)
            if (p.bits[y / 2 * kRow + x / 16] >> (7 - x / 2 % 8) & 1)
                bits[y * kLargeRow + x / 8] |= 0x80 >> x % 8;
    const RBM large{bits.data(), kLargeRow, 2 * kWidth, 2 * kHeight, 600, kKindBilevel};
    CompMode mode{};
    mode.table_image_scale = 2;
    ASSERT_EQ(extractFTableImages(p.record.data(), kCapacity, p.colour, p.page, &large,
                                  kznrInitObj(large).get(), mode),
              0);
    const uint8_t* item = first_item(p.record.data(), daof_entry(p.record.data(), 1));
    const uint8_t* mask = item_data(p.record.data(), item);
    const int row = get_u16(mask + 6), height = get_u16(mask + 8);
    std::vector<uint8_t> shown(static_cast<size_t>(row * height));
    ASSERT_EQ(decode_mmr(mask + kMaskHeaderSize, get_u32(mask) - kMaskHeaderSize, 8 * row, height,
                         shown.data(), row),
              height);
    // The header gives the place in pixels of the page, while the bits have twice that scale. For
    // a mask that begins at column 16 the edge is at 2 * (21 - 16) = 10.
    const int left = 2 * (21 - get_u16(mask + 4));  // of the table's edge in the mask
    // Row 80, counted from the top of the table, is row 50 of the page. That is clear of the top
    // and bottom rulings, so the left one alone decides.
    const auto black = [&](int x) { return shown[80 * row + x / 8] >> (7 - x % 8) & 1; };
    EXPECT_FALSE(black(left - 1));
    EXPECT_TRUE(black(left));
}

TEST(Rulings, StayInTheBackgroundWhenAMaskFails) {
    TablePage p;
    const uint32_t used = daof_used(p.record.data());
    const auto colours = p.colours;
    // 64 bytes are too few for the mask. The colours must stay as well: a ruling whitened without
    // a mask to paint it again would be lost.
    EXPECT_EQ(extractFTableImages(p.record.data(), used + 64, p.colour, p.page, nullptr, nullptr,
                                  CompMode{}),
              -101);
    EXPECT_EQ(daof_used(p.record.data()), used);
    EXPECT_EQ(p.colours, colours);
}

TEST(Background, FillsThePageWhateverTheFirstEntrySays) {
    for (const bool halve : {false, true}) {
        TablePage p;
        set_entry_rect(daof_entry(p.record.data(), 0), {20, 20, 100, 50});
        CompMode mode{};
        mode.background_quality = 50;
        mode.halve_background = halve;
        ASSERT_EQ(setBackGroundImage(p.record.data(), kCapacity, p.colour, mode), 0);
        const uint8_t* root = daof_entry(p.record.data(), 0);
        const AreaRect r = entry_rect(root);
        EXPECT_TRUE(r.x == 0 && r.y == 0 && r.width == kWidth && r.height == kHeight);
        const uint8_t* image = item_data(p.record.data(), first_item(p.record.data(), root));
        // Halving rounds down: 203 pixels become 101, or 303 bytes a row, against 609 at full
        // size.
        EXPECT_EQ(get_u16(image + 6), 3 * (halve ? kWidth / 2 : kWidth));
        EXPECT_EQ(get_u16(image + 12), halve ? 150 : 300);
    }
    TablePage p;
    // A first entry that is numbered 9 and holds text is refused.
    put_u16(daof_entry(p.record.data(), 0), 9);
    put_u16(daof_entry(p.record.data(), 0) + 10, kBlockText);
    EXPECT_EQ(setBackGroundImage(p.record.data(), kCapacity, p.colour, CompMode{}), -399);
}

}  // namespace
}  // namespace nuv
