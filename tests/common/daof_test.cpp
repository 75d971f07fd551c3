/*
 * Checks the functions that build, extend and validate analysis records, and the validation of
 * stored pages. Records are put together by hand from offsets: a header of 16 bytes, entries of
 * 48, then items and their data. The validation tests begin with sound records, then break single
 * fields, and at last change every byte, following whatever still passes. Buffers are often filled
 * with 0xAA, so that bytes left alone can be told from cleared ones.
 */
#include "common/daof.h"

#include <gtest/gtest.h>

#include <functional>

#include "support/stored_pages.h"

namespace nuv {
namespace {

using test::Bytes;

TEST(Daof, ReservesWholeWordsWithinTheCapacity) {
    struct Case {
        uint32_t used, capacity;
        int32_t n;
        uint32_t grown_to;  // 0: refused
    };
    // 13 bytes behind 64 end at 77 and grow the record to 80. 5 behind 60 would need 68 of 64 and
    // are refused, as are sizes of 0 and below. The last sum is too large for a signed 32-bit
    // number and must not pass as a small one.
    for (const Case& c :
         {Case{64, 128, 13, 80}, Case{60, 64, 4, 64}, Case{60, 64, 5, 0}, Case{4, 8, 16, 0},
          Case{16, 128, 0, 0}, Case{16, 128, -1, 0}, Case{0x7FFFFFF0, 0x7FFFFFFF, 0x7FFFFFFF, 0}}) {
        Bytes record(128, 0xAA);
        put_u32(record.data(), c.used);
        // Not zero at first, so a refusal must be seen to write 0.
        uint8_t offset[4] = {1, 1, 1, 1};
        const uint8_t* room = incDAOF(record.data(), c.capacity, c.n, offset, true);
        EXPECT_EQ(room, c.grown_to ? record.data() + c.used : nullptr) << c.n;
        EXPECT_EQ(get_u32(offset), c.grown_to ? c.used : 0);
        EXPECT_EQ(daof_used(record.data()), c.grown_to ? c.grown_to : c.used);
        if (c.grown_to && c.grown_to < record.size()) {
            // In the first case this is byte 79, behind the 13 bytes asked for: the rounding is
            // cleared too.
            EXPECT_EQ(record[c.grown_to - 1], 0);
            EXPECT_EQ(record[c.grown_to], 0xAA);
        }
    }
}

TEST(Daof, PlaceholderHoldsThePageAndOneEmptyBlock) {
    TBM page{};
    page.width = 2480;
    page.height = 3508;
    page.x_res = page.y_res = 300;
    // One byte more than the 64 needed, as a guard behind the header and its single entry.
    Bytes record(65, 0xAA), expected(65);
    put_u32(&expected[0], 64);
    put_u16(&expected[4], 1);
    put_u16(&expected[6], 2480);
    put_u16(&expected[8], 3508);
    put_u16(&expected[10], 300);
    expected[64] = 0xAA;
    EXPECT_EQ(KZ_spmakedummyDAOF(page, record.data(), 63), -101);
    EXPECT_EQ(KZ_spmakedummyDAOF(page, record.data(), 64), 0);
    EXPECT_EQ(record, expected);
    EXPECT_TRUE(daof_valid(record.data(), 64));
    // The record holds one resolution, so a page with two different ones is refused.
    page.y_res = 150;
    EXPECT_EQ(KZ_spmakedummyDAOF(page, record.data(), 64), -104);
}

TEST(Daof, ARepeatedEntryKeepsCountsNumbersAndItems) {
    // A page with a text and a table, whose cell holds the text that is repeated.
    const std::vector<uint16_t> kinds = {kBlockGround, kBlockText, kBlockTable, kBlockGround,
                                         kBlockText,   kBlockText, kBlockTable};
    // The orders run on through all blocks but the grounds, which have 0.
    const std::vector<uint32_t> orders = {0, 1, 2, 0, 3, 4, 5};
    Bytes record(1000);
    begin_daof(record.data(), 7, 100, 100, 300);
    const auto entry = [&record](uint32_t i) { return daof_entry(record.data(), i); };
    for (uint32_t i = 0; i < 7; i++) {
        put_u16(entry(i), i + 1);
        put_u16(entry(i) + 10, kinds[i]);
        put_u16(entry(i) + 12, orders[i]);
    }
    // Children are counted at 32 in a ground entry and at 36 in a table. The page has four, the
    // table one cell, and the cell one text.
    put_u16(entry(0) + 32, 4);
    put_u16(entry(2) + 36, 1);
    put_u16(entry(3) + 32, 1);
    for (const uint32_t table : {2u, 6u}) {
        // incDAOF writes the new place into the field it is given, which links the item to its
        // entry and then the grid to its item. The number at grid + 4 tells the two grids apart
        // later.
        uint8_t* item = incDAOF(record.data(), 1000, 16, entry(table) + 24, true);
        put_u32(item, kItemGrid);
        uint8_t* grid = incDAOF(record.data(), 1000, 12, item + 4, true);
        put_u32(grid, 12);
        put_u16(grid + 4, table);
    }
    const uint32_t used = daof_used(record.data());
    ASSERT_TRUE(daof_valid(record.data(), used));

    const Bytes before = record;
    // Two more entries of 48 bytes need 96. With 95 the call must fail before it changes anything.
    EXPECT_FALSE(repeat_text_entry(record.data(), used + 95, 4, 2));
    EXPECT_EQ(record, before);
    ASSERT_TRUE(repeat_text_entry(record.data(), used + 96, 4, 2));
    EXPECT_TRUE(daof_valid(record.data(), used + 96));
    std::vector<uint32_t> new_orders;
    for (uint32_t i = 0; i < daof_entry_count(record.data()); i++) {
        EXPECT_EQ(get_u16(entry(i)), i + 1);
        new_orders.push_back(get_u16(entry(i) + 12));
    }
    // The copies of entry 4 take the orders 4 and 5, and the blocks behind them move up by two.
    EXPECT_EQ(new_orders, (std::vector<uint32_t>{0, 1, 2, 0, 3, 4, 5, 6, 7}));
    EXPECT_EQ(get_u16(entry(0) + 32), 4);
    EXPECT_EQ(get_u16(entry(2) + 36), 1);
    // Only the parent of the repeated text counts the two copies: 1 becomes 3.
    EXPECT_EQ(get_u16(entry(3) + 32), 3);
    // The second table moves from entry 6 to 8. Its chain must still lead to its own grid,
    // although all items now lie 96 bytes further on.
    for (const uint32_t table : {2u, 8u}) {
        const uint8_t* item = first_item(record.data(), entry(table));
        EXPECT_EQ(get_u16(item_data(record.data(), item) + 4), table == 2 ? 2 : 6);
    }
}

TEST(DaofValid, TakesWhatThePageMakersWrite) {
    const Bytes text = test::recognised_record();
    const Bytes compact = test::compact_record();
    EXPECT_TRUE(daof_valid(text.data(), text.size()));
    EXPECT_TRUE(daof_valid(compact.data(), compact.size()));

    Bytes white(16);  // a colour-layer page of white paper has no block
    white[0] = 16;
    EXPECT_TRUE(daof_valid(white.data(), white.size()));

    // Page types 0 to 3, with and without text.
    using test::stored_page;
    // The first stored page below is made of these two alone, so a page without a record must
    // pass.
    const test::Object none{0, kObjectEmpty, {}}, bitmap{1, kObjectBitmap, test::raw_bitmap()};
    for (const Bytes& page :
         {test::searchable_page(), stored_page(0, {bitmap, none}),
          stored_page(1, {{3, kObjectDaof, text}}), stored_page(2, {{4, kObjectDaof, compact}}),
          stored_page(3, {{2, kObjectDaof, white}, none}),
          stored_page(3, {{2, kObjectDaof, white}, {3, kObjectDaof, text}})})
        EXPECT_TRUE(nuvpage_valid(page.data(), page.size()));
}

TEST(DaofValid, RefusesWhatAWriterCouldNotFollow) {
    // Places in recognised_record: the text block's chain begins behind the table's grid.
    const Bytes sound = test::recognised_record();
    const uint32_t text_entry = 16 + 48, table_entry = 16 + 2 * 48;
    // An entry holds the place of its first item at 24. An item holds the place of its data at 4
    // and that of the next item at 8.
    const uint32_t item = get_u32(&sound[text_entry + 24]), data = get_u32(&sound[item + 4]);
    struct Case {
        const char* fault;
        std::function<void(uint8_t*)> make;
    };
    // Each case breaks one field. Some values are chosen to wrap: 0xFFFFFFF0 plus 16 is 0 in 32
    // bits, so a check that simply adds would let it through.
    const Case cases[] = {
        {"more blocks than fit", [&](uint8_t* r) { put_u16(r + 4, 65535); }},
        {"used size beyond the buffer", [&](uint8_t* r) { put_u32(r, 0xFFFFFFFC); }},
        {"item that follows itself", [&](uint8_t* r) { put_u32(r + item + 8, item); }},
        {"item outside", [&](uint8_t* r) { put_u32(r + item + 8, 0xFFFFFFF0); }},
        {"item of two blocks", [&](uint8_t* r) { put_u32(r + table_entry + 24, item); }},
        {"item among the blocks", [&](uint8_t* r) { put_u32(r + table_entry + 24, 16); }},
        {"data over its own item", [&](uint8_t* r) { put_u32(r + item + 4, item); }},
        {"size beyond the record", [&](uint8_t* r) { put_u32(r + data, 0xFFFFFFFF); }},
        {"more lines than fit", [&](uint8_t* r) { put_u16(r + data + 6, 65535); }},
        {"more characters than fit", [&](uint8_t* r) { put_u16(r + data + 28, 3); }},
        {"larger characters than fit", [&](uint8_t* r) { put_u16(r + data + 18, 65535); }},
        {"characters without a code", [&](uint8_t* r) { put_u16(r + data + 18, 0); }},
    };
    for (const Case& c : cases) {
        // A fresh copy each time, so that faults don't add up.
        Bytes record = sound;
        c.make(record.data());
        EXPECT_FALSE(daof_valid(record.data(), record.size())) << c.fault;
    }
}

// Every value at every place: what passes must be safe to follow, which the sanitizer watches.
TEST(DaofValid, AnySingleChangeIsRefusedOrHarmless) {
    const Bytes pages[] = {test::searchable_page(),
                           test::stored_page(2, {{4, kObjectDaof, test::compact_record()}})};
    uint64_t sum = 0;
    for (const Bytes& sound : pages) {
        Bytes page = sound;
        for (size_t i = 0; i < page.size(); ++i) {
            // Exclusive or with 1 to 255 gives every value but the sound one.
            for (int change = 1; change < 256; ++change) {
                page[i] = static_cast<uint8_t>(sound[i] ^ change);
                if (nuvpage_valid(page.data(), page.size())) sum += test::walk_page(page.data());
            }
            // Restored before the next place, so that only one byte ever differs.
            page[i] = sound[i];
        }
    }
    // Shows that some changed pages did pass and were walked. Without it, a check that refuses
    // everything would succeed.
    EXPECT_NE(sum, 0u);
}

}  // namespace
}  // namespace nuv
