// The boundaries between the rows and columns of a table, formed from its cell parts.
#include "layout/tables/grid/boundaries.h"

#include <gtest/gtest.h>

#include <vector>

#include "layout/drawn_page.h"

namespace nuv::layout {
namespace {

/// Forms the rows of a table, or its columns from the same rectangles with x and y exchanged.
class Boundaries : public testing::TestWithParam<bool> {
  protected:
    // Horizontal and vertical settings get equal values, because each test runs once for rows and
    // once for columns and has to give the same numbers both times.
    Boundaries() {
        settings.LIST_SIZE = 1200;
        settings.HSPOINTI = settings.VSPOINTI = 3;
        settings.HSFONT2 = settings.VSFONT2 = 25;
        rl_init(list, GetParam(), 0);
    }

    // Lets a test describe rows only: for columns, x and y change places before the rectangle is
    // stored. Everything a test places has to go through here, or the two runs would differ.
    template <class Node>
    void place(Node& node, int x0, int y0, int x1, int y1) {
        if (list.columns) {
            std::swap(x0, y0);
            std::swap(x1, y1);
        }
        copy_rect_erect({static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                         static_cast<int16_t>(y0), static_cast<int16_t>(y1)},
                        node);
    }
    void set_table(int x0, int y0, int x1, int y1) { place(*table, x0, y0, x1, y1); }
    // The part and its single white area get the same rectangle. The returned reference points to
    // the area's own node, not into the vector, so it stays usable when more parts are added.
    WhiteArea& add_part(int x0, int y0, int x1, int y1) {
        RectBlock* part = bm_block_rect();
        part->kind = kPartGround;
        place(*part, x0, y0, x1, y1);
        part->white_head = part->white_tail = bm_new<WhiteArea>();
        place(*part->white_head, x0, y0, x1, y1);
        parts.push_back(part);
        return *part->white_head;
    }
    int form() { return rl_form(list, table, parts.data(), static_cast<int>(parts.size())); }
    std::vector<int> positions() const { return {list.pos, list.pos + list.count}; }

    // Members are built in the order of their declaration, so the arena is in place before
    // bm_block_rect() makes the table.
    test::Arena arena;
    BoundaryList list;
    RectBlock* table = bm_block_rect();
    std::vector<RectBlock*> parts;
};
// Bool() runs each TEST_P with false for rows and true for columns.
INSTANTIATE_TEST_SUITE_P(RowsAndColumns, Boundaries, testing::Bool());

// The parts leave rulings of two pixels at 10, 50, 90 and 130, and a boundary may lie on either
// pixel. The last part takes y 52..129, past the ruling at 90, and so spans the second and third
// cells; cells count from 1.
TEST_P(Boundaries, LieInTheRulingsAndTellEachPartItsCells) {
    set_table(10, 10, 211, 131);
    for (int row = 0; row < 3; row++)
        for (int col = 0; col < 2; col++)
            if (row == 0 || col == 0)
                add_part(12 + 100 * col, 12 + 40 * row, 109 + 100 * col, 49 + 40 * row);
    const WhiteArea& spanning = add_part(112, 52, 209, 129);

    ASSERT_EQ(form(), 1);
    ASSERT_EQ(list.count, 4);
    for (int i = 0; i < 4; i++)
        EXPECT_NEAR(list.pos[i], 10 + 40 * i, 1);
    EXPECT_EQ(list.first_cell(spanning), 2);
    EXPECT_EQ(list.last_cell(spanning), 3);
    EXPECT_EQ(list.last_content(*parts.back()), 3);
    EXPECT_EQ(list.last_cell(*parts[0]->white_head), 1);
}

TEST_P(Boundaries, OfASkewedTableAreOneForEachRuling) {
    // Each of 80 x 10 cells proposes positions of its own.
    constexpr int kRows = 80, kCols = 10;
    set_table(0, 0, 600, 1010);
    for (int row = 0; row < kRows; row++)
        for (int col = 0; col < kCols; col++) {
            // The rows are 10 pixels high with 2 between them, but drift by 4 from the first
            // column to the last. A row ends at 15 in the last column where the next starts at 14
            // in the first, so no straight boundary would part them.
            const int y = 12 * row + col / 2 + 2;
            add_part(60 * col + 2, y, 60 * col + 58, y + 9);
        }
    ASSERT_EQ(form(), 1);
    // The drift is half a pixel in 60. Counted in ten-thousandths, as the drift of 2 over 999
    // pixels for -20 in a later test suggests, that is about 83.
    EXPECT_GT(list.skew, 60);
    EXPECT_LT(list.skew, 100);
    // Parts were added row by row, so i / kCols is the row. Cells are compared with the first
    // part's, which leaves open where the count starts.
    for (int i = 0; i < kRows * kCols; i++)
        ASSERT_EQ(list.last_cell(*parts[i]->white_head) - list.last_cell(*parts[0]->white_head),
                  i / kCols);
}

TEST_P(Boundaries, OfAThickRulingAreMergedButARealRowStays) {
    rl_init(list, list.columns, kModeAll);  // a tolerance of 5
    settings.HSPOINTI = settings.VSPOINTI = 5;
    for (const bool row_between : {false, true}) {
        // The fixture lives through both rounds, so the parts of the first have to go.
        parts.clear();
        set_table(0, 0, 300, 100);
        // Three columns of two parts each leave a ruling from 41 to 48. Its two edges are 7 apart,
        // more than the tolerance, and still become one boundary: top, ruling and bottom make
        // three, and the extra part makes it four.
        for (int x = 2; x < 300; x += 100) {
            add_part(x, 2, x + 96, 40);
            add_part(x, 49, x + 96, 98);
        }
        // Positions 41 and 48: merged as one ruling, unless a part stands between them.
        if (row_between) add_part(2, 42, 298, 47);
        ASSERT_EQ(form(), 1);
        EXPECT_EQ(list.count, row_between ? 4 : 3);
    }
}

// Without parts, or with a table too small, forming fails with -1.
TEST_P(Boundaries, NeedAPart) {
    set_table(0, 0, 100, 100);
    EXPECT_EQ(form(), -1);
    set_table(0, 0, 3, 3);  // the outline itself is narrower than the tolerance
    EXPECT_EQ(form(), -1);
    // All sides on the outline: the table is one cell.
    set_table(0, 0, 100, 100);
    // Because all edges lie on the outline, the boundaries are the table's own sides, 0 and 100,
    // and not the part's 2 and 98.
    add_part(2, 2, 98, 98).edges = kAllEdges;
    ASSERT_EQ(form(), 1);
    EXPECT_EQ(positions(), (std::vector{0, 100}));
}

TEST_P(Boundaries, WeighInkByItsDistance) {
    int16_t pos[] = {0, 999};
    BoundaryList crossing{};
    crossing.count = 2;
    crossing.pos = pos;
    list.skew = -20;  // drifts by 2
    // The crossing list supplies the length over which the skew adds up, 0 to 999. Ink counts
    // fully, with 8, up to a distance of 3, then loses one per pixel until it stays at 4 from
    // distance 7 on.
    rl_mkfilter(list, crossing);
    EXPECT_EQ((std::vector<int>(list.filter, list.filter + 9)),
              (std::vector{8, 8, 8, 8, 7, 6, 5, 4, 4}));
}

TEST(BoundaryEntries, TakePiecesOfWhiteAreasAsRows) {
    test::Arena arena;
    WhiteArea second{}, first{}, white{};
    // The two pieces meet at 20, so their four ends give three positions, which just fills the
    // capacity.
    first.y0 = 5, first.y1 = 20, first.next = &second;
    second.y0 = 20, second.y1 = 31;
    white.pieces = &first;
    for (const bool columns : {false, true}) {
        int16_t pos[3];
        RectBlock *before[3], *after[3];
        BoundaryList list{};
        list.columns = columns;
        list.capacity = 3;
        list.pos = pos;
        list.before = before;
        list.after = after;
        EXPECT_TRUE(rl_dsepws(list, &white));
        EXPECT_EQ(list.count, columns ? 0 : 3);
        // For rows the list is full and a further entry is refused with false. For columns the
        // pieces were passed over, so the list is still empty and takes it.
        EXPECT_EQ(rl_entry(list, 12, nullptr, nullptr), columns);  // full
    }
}

}  // namespace
}  // namespace nuv::layout
