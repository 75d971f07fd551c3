/*
 * Builds a small tree of sections by hand, writes it into a byte buffer with bp_LinearizeTree and
 * reads it back. The fixture makes the tree anew for each test in its own arena. The first test
 * compares the entries, their details and the attached grid with values worked out from the
 * rectangles. The second repeats the writing at many capacities and compares each success with a
 * list written into ample room.
 */
#include "layout/block_list.h"

#include <gtest/gtest.h>

#include <tuple>

#include "common/daof.h"
#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

// Makes a child of the parent in its text or its non-text list. The rectangle is x0, x1, y0, y1
// with the far sides included. The order counts among the siblings of both lists together.
SectionBlock* add(SectionBlock* parent, bool text, int kind, int flags, int order, Rect rect) {
    SectionBlock* section = text ? new_section(parent) : new_ntsection(parent);
    section->kind = static_cast<uint16_t>(kind);
    section->sflags = static_cast<uint8_t>(flags);
    section->order = static_cast<int16_t>(order);
    copy_rect_erect(rect, *section);
    return section;
}

/// Text, a framed table of 3 x 1 cells with a caption on either side, a group of two pictures,
/// noise around a rule.
class BlockList : public testing::Test {
  protected:
    BlockList() {
        copy_rect_erect({0, 999, 0, 999}, *root);
        add(root, true, kText, 0, 1, {10, 90, 10, 20})->dir = kVertical;

        SectionBlock* table = add(root, false, kFrame, kFrameTable, 2, {100, 400, 100, 200});
        // Static because the table keeps pointers to them, and the tests read them after this
        // constructor has returned. Three columns need four bounds, one row needs two.
        static uint16_t columns[] = {100, 200, 300, 400}, rows[] = {100, 200};
        table->col_bounds = columns;
        table->row_bounds = rows;
        table->col_count = 3;
        table->line_count = 1;
        add(table, true, kText, kCaption | kCaptionBefore, 1, {100, 400, 80, 95});
        // Reaches to 450, beyond the table's 400, so that the captions decide the width of the
        // group.
        add(table, true, kText, kCaption, 3, {100, 450, 205, 215});
        SectionBlock* cell = add(table, false, kGround, kFrameTable, 2, {100, 200, 100, 200});
        // Columns and rows of cells count from 1. Only the first of the three cells has a section
        // here.
        cell->cell_col0 = cell->cell_col1 = cell->cell_row0 = cell->cell_row1 = 1;
        // In a cell this field holds the borders as bits; the test finds the same bits in the
        // cell's details.
        cell->skew = 8 | 1;  // left and bottom
        add(cell, true, kTitle, 0, 1, {110, 190, 110, 120});

        SectionBlock* group = add(root, false, kPicture, kDummyGroup, 3, {500, 900, 500, 900});
        add(group, false, kHalftone, 0, 1, {500, 600, 500, 600});
        add(group, false, kPicture, 0, 2, {700, 900, 700, 900});

        // Noise gets no entry of its own. Its rule is listed as if it lay directly on the page.
        SectionBlock* noise = add(root, false, kNoise, kDummyGroup, 4, {0, 50, 600, 900});
        add(noise, false, kVerticalRule, 0, 1, {30, 34, 600, 900});
    }

    test::Arena arena{1 << 16};
    SectionBlock* root = bm_sectionblock();
};

TEST_F(BlockList, WalksTheTreeInReadingOrder) {
    std::vector<uint8_t> list(1024);
    ASSERT_EQ(bp_LinearizeTree(root, list.data(), 1024), 0);

    using Entry = std::tuple<int, int, int, int, int>;  // kind, order, group, x, y
    // Kind 14 stands for the page and the cell, 15 for a table with its captions or a group of
    // pictures. These have order 0, while the rest are numbered 1 to 8 through the whole list.
    // Members of a group share its number, 1 or 2, but the title inside the cell has 0.
    const Entry expected[] = {
        {14, 0, 0, 0, 0},     {1, 1, 0, 10, 10},    {15, 0, 0, 100, 80}, {3, 2, 1, 100, 80},
        {13, 3, 1, 100, 100}, {14, 0, 0, 100, 100}, {2, 4, 0, 110, 110}, {3, 5, 1, 100, 205},
        {15, 0, 0, 500, 500}, {4, 6, 2, 500, 500},  {5, 7, 2, 700, 700}, {7, 8, 0, 30, 600},
    };
    ASSERT_EQ(daof_entry_count(list.data()), std::size(expected));
    for (uint32_t i = 0; i < std::size(expected); i++) {
        const uint8_t* e = daof_entry(list.data(), i);
        const Entry entry{entry_kind(e), get_u16(e + 12), get_u16(e + 14), get_u16(e + 2),
                          get_u16(e + 4)};
        EXPECT_EQ(entry, expected[i]) << "entry " << i;
        // The first field numbers the entries from 1, containers included.
        EXPECT_EQ(get_u16(e), i + 1);
    }

    int last = 0;
    // The text, the table, the pictures and the rule in the noise; last is the index of the final
    // one, from 0.
    EXPECT_EQ(bp_count_children(root, true, &last), 4);
    EXPECT_EQ(last, 3) << "the rule in the noise has a place of its own";

    const auto details = [&](int i) { return daof_entry(list.data(), i) + 32; };
    EXPECT_EQ(get_u16(details(0)), 4) << "sections on the page";
    EXPECT_EQ(details(1)[5], 2) << "vertical writing";
    EXPECT_EQ(get_u16(details(2) + 4), 3) << "the table and two captions";
    // Widths include both ends: 450 - 100 + 1.
    EXPECT_EQ(get_u16(daof_entry(list.data(), 2) + 6), 351) << "as wide as its widest caption";
    EXPECT_EQ(details(4)[10], 3) << "columns";
    EXPECT_EQ(get_u16(details(5) + 2), 1 | 8) << "borders on the left and below";
    EXPECT_EQ(get_u16(details(11)), 32) << "a rule runs along its middle";
    EXPECT_EQ(get_u16(details(11) + 4), 32);
    EXPECT_EQ(details(11)[9], 5) << "thickness";

    const uint8_t* item = first_item(list.data(), daof_entry(list.data(), 4));
    ASSERT_NE(item, nullptr);
    EXPECT_EQ(item_kind(item), kItemGrid);
    EXPECT_EQ(next_item(list.data(), item), nullptr);
    const uint8_t* grid = item_data(list.data(), item);
    // Four bytes for the length itself and six bounds of two bytes each. The columns come first,
    // then the rows.
    EXPECT_EQ(get_u32(grid), 16u);
    const int bounds[] = {100, 200, 300, 400, 100, 200};
    for (int i = 0; i < 6; i++)
        EXPECT_EQ(get_u16(grid + 4 + 2 * i), bounds[i]);
    // The grid is the last thing in the list, so its end is the end of the used part.
    EXPECT_EQ(daof_used(list.data()), grid + 16 - list.data());
}

// Whatever the capacity: the whole list or none, and nothing written behind it.
TEST_F(BlockList, FitsOrSaysSo) {
    std::vector<uint8_t> whole(2048);
    ASSERT_EQ(bp_LinearizeTree(root, whole.data(), 2048), 0);
    const uint32_t used = daof_used(whole.data());
    uint32_t smallest = 0;
    for (uint32_t capacity = 0; capacity < 1024; capacity++) {
        // The buffer is larger than any capacity tried, and its filling shows a byte written
        // behind the limit.
        std::vector<uint8_t> list(2048, 0xA5);
        const int result = bp_LinearizeTree(root, list.data(), capacity);
        for (size_t i = capacity; i < list.size(); i++)
            ASSERT_EQ(list[i], 0xA5) << "byte " << i << " of " << capacity;
        if (result == 0) {
            // Zero means that nothing has fitted yet. From the first success on, a larger capacity
            // may not fail.
            if (smallest == 0) smallest = capacity;
            ASSERT_TRUE(std::equal(list.begin(), list.begin() + used, whole.begin())) << capacity;
        } else {
            ASSERT_EQ(result, kBlockListTooLong);
            ASSERT_EQ(smallest, 0u) << "fitted into less than " << capacity;
        }
    }
    EXPECT_EQ(smallest, used + 16) << "the grid needs its room twice while the list is written";
}

}  // namespace
}  // namespace nuv::layout
