/*
 * Checks the tree built over a record's blocks and the growing of cell text over its strokes. The
 * tree tests lay out blocks with child counts, build a tree and compare what the searches return
 * with the entries expected. One of them also adds a block, writes the tree out as a new record
 * and reads that back. The last test draws ink around a text block and looks at the rectangle that
 * results.
 */
#include "compact/block_tree.h"

#include <gtest/gtest.h>

#include "common/daof.h"
#include "compact/compact.h"
#include "record_page.h"

namespace nuv {
namespace {

using test::RecordPage;

// Blocks stand depth first, each parent directly before its children, and the last number counts
// the direct children. The page's three are 1, 2 and 10.
const std::vector<RecordPage::Block> kTableInGroup{
    {kBlockGround, {0, 0, 96, 48}, 3},    // 0 the page
    {kBlockText, {0, 0, 9, 9}},           // 1
    {kBlockGroup, {0, 10, 96, 30}, 2},    // 2 a table with its caption
    {kBlockCaption, {0, 10, 96, 5}},      // 3
    {kBlockTable, {0, 16, 96, 24}, 2},    // 4
    {kBlockGround, {1, 17, 40, 20}, 1},   // 5 cells
    {kBlockText, {2, 18, 9, 9}},          // 6
    {kBlockGround, {50, 17, 40, 20}, 2},  // 7
    {kBlockTable, {52, 18, 30, 9}, 0},    // 8 a nested one
    {kBlockText, {52, 30, 9, 5}},         // 9
    {kBlockText, {0, 42, 9, 5}},          // 10
};

TEST(BlockTree, FindsTablesAndTheirText) {
    RecordPage page;
    page.set_blocks(kTableInGroup);
    const auto tree = DATREE_new(page.record.data());
    ASSERT_TRUE(tree);

    // Null starts a search and null ends it. Backwards the nested table comes before the one
    // around it, forwards behind it.
    TreeLeaf* inner = DATREE_getFTableBlockRev(*tree, nullptr);
    ASSERT_TRUE(inner);
    EXPECT_EQ(inner->entry, page.entry(8));
    TreeLeaf* outer = DATREE_getFTableBlockRev(*tree, inner);
    ASSERT_TRUE(outer);
    EXPECT_EQ(outer->entry, page.entry(4));
    EXPECT_EQ(DATREE_getFTableBlockRev(*tree, outer), nullptr);
    EXPECT_EQ(DATREE_getFTableBlock(*tree, nullptr), outer);
    EXPECT_EQ(DATREE_getFTableBlock(*tree, outer), inner);

    // The text of both cells. From the root, the search below returns the caption but leaves out
    // text inside tables.
    EXPECT_EQ(DATREE_getTextUnderFTable(*outer),
              (std::vector<uint8_t*>{page.entry(6), page.entry(9)}));
    EXPECT_EQ(DATREE_getTextBlocksUnder(*tree, nullptr),
              (std::vector<uint8_t*>{page.entry(1), page.entry(3), page.entry(10)}));
}

// After a second binarisation the root still counts children that are gone, or fewer than there
// are.
TEST(BlockTree, BearsWrongCounts) {
    // Two blocks follow the root. A smaller count hides the rest, and 5000 must stop at the end of
    // the record.
    for (const int children : {0, 1, 5000}) {
        RecordPage page;
        page.set_blocks({{kBlockGround, {0, 0, 96, 48}, children},
                         {kBlockText, {0, 0, 9, 9}},
                         {kBlockText, {0, 10, 9, 9}}});
        const auto tree = DATREE_new(page.record.data());
        ASSERT_TRUE(tree);
        EXPECT_EQ(DATREE_getTextBlocksUnder(*tree, nullptr).size(),
                  static_cast<size_t>(std::min(children, 2)));
    }
}

TEST(BlockTree, IsWrittenAsANewRecordWithItsGrids) {
    RecordPage page;
    page.set_blocks(kTableInGroup);
    for (const uint32_t table : {4, 8}) {  // grids of odd sizes: what follows must stay aligned
        uint8_t* item = incDAOF(page.record.data(), page.kCapacity, 16,
                                daof_chain_end(page.record.data(), page.entry(table)), true);
        put_u32(item, kItemGrid);
        uint8_t* grid = incDAOF(page.record.data(), page.kCapacity, 30, item + 4, true);
        put_u32(grid, 30);
        // The last byte names the table, so that a mixed-up grid would show.
        grid[29] = static_cast<uint8_t>(table);
    }
    const auto tree = DATREE_new(page.record.data());
    ASSERT_TRUE(tree);
    uint8_t added[kDaofEntrySize] = {};
    put_u16(added + 10, kBlockText);
    // The root's second child is the group, so the new block becomes the group's third child,
    // behind the table and all it holds.
    ASSERT_TRUE(DATREE_addBlock(*tree, tree->root->first_child->next, added));

    // The header, the 11 blocks and the new one, and for each grid an item of 16 bytes and 30
    // bytes of data rounded up to 32. One byte less must be refused.
    const uint32_t size = 16 + 12 * 48 + 2 * (16 + 32);
    std::vector<uint8_t> out(size);
    EXPECT_EQ(DATREE_linearize(*tree, out.data(), size - 1), -1);
    ASSERT_EQ(DATREE_linearize(*tree, out.data(), size), 0);
    EXPECT_TRUE(daof_valid(out.data(), size));
    EXPECT_EQ(get_u16(daof_entry(out.data(), 2) + 36), 3) << "the group has a new child";
    const auto again = DATREE_new(out.data());
    const TreeLeaf* inner = DATREE_getFTableBlockRev(*again, nullptr);
    // Still entry 8, as the new block comes behind it.
    EXPECT_EQ(inner->entry, daof_entry(out.data(), 8));
    // Byte 29 of the grid is found at 25, as the result begins behind the size of 4 bytes.
    EXPECT_EQ(DATREE_getGrids(*again, *inner)[25], 8);
}

// The text of a cell grows over the strokes that its rectangle cuts, not over the cell's ruling.
TEST(CellText, GrowsOverItsStrokes) {
    // Covers columns 30 to 49 and rows 20 to 27. In the first case ink fills rows 28 to 30, so the
    // height grows from 8 to 11. The ruling below spans the cell's whole width and adds nothing.
    // In the last case the ink runs on to row 39, but the cell ends behind row 31, so the height
    // stops at 12.
    constexpr AreaRect kText{30, 20, 20, 8};
    const struct {
        const char* what;
        AreaRect ink, cell, expected;
    } cases[] = {
        {"three rows below", {34, 28, 10, 3}, {20, 10, 40, 30}, {30, 20, 20, 11}},
        {"rows above", {34, 17, 10, 3}, {20, 10, 40, 30}, {30, 17, 20, 11}},
        {"nothing beside the text", {34, 30, 10, 3}, {20, 10, 40, 30}, kText},
        {"a ruling right below", {20, 28, 40, 2}, {20, 10, 40, 30}, kText},
        {"wide gap below: two rows at most", {34, 28, 10, 6}, {20, 10, 40, 38}, {30, 20, 20, 10}},
        {"right", {50, 22, 4, 4}, {20, 10, 40, 30}, {30, 20, 24, 8}},
        {"left: two columns at most", {24, 22, 6, 4}, {20, 10, 40, 30}, {28, 20, 22, 8}},
        {"up to the cell's edge", {34, 28, 10, 12}, {20, 10, 40, 22}, {30, 20, 20, 12}},
    };
    for (const auto& c : cases) {
        RecordPage page;
        for (int y = 0; y < c.ink.height; ++y)
            for (int x = 0; x < c.ink.width; ++x)
                page.set(c.ink.x + x, c.ink.y + y);
        // The text is entry 3, inside a cell of a table. The cell's rectangle changes from case to
        // case, as it bounds the growth.
        page.set_blocks({{kBlockGround, {0, 0, 96, 48}, 1},
                         {kBlockTable, {10, 5, 80, 43}, 1},
                         {kBlockGround, c.cell, 1},
                         {kBlockText, kText}});
        ASSERT_EQ(fixRectOfCellText(page.record.data(), page.page), 0);
        const AreaRect r = entry_rect(page.entry(3));
        EXPECT_TRUE(r.x == c.expected.x && r.y == c.expected.y && r.width == c.expected.width &&
                    r.height == c.expected.height)
            << c.what << ": " << r.x << " " << r.y << " " << r.width << " " << r.height;
    }
}

}  // namespace
}  // namespace nuv
