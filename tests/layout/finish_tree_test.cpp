/*
 * Builds small section trees by hand and runs the last passes over them: dropping texts that have
 * no place in the reading order, dissolving noise groups, and sorting and numbering what is left.
 * Nodes come from the arena that each test opens first, so it must outlive them, and nothing is
 * freed singly. The checks follow list heads and tails, since a pass that moves a section has to
 * keep both right.
 */
#include <gtest/gtest.h>

#include "layout/block_selection.h"
#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

SectionBlock* text(SectionBlock* parent, int order) {
    // new_section() also hangs the section into the parent's text list, so the order of calls is
    // the order of the list.
    SectionBlock* section = new_section(parent);
    section->kind = kText;
    section->order = static_cast<int16_t>(order);
    return section;
}

TEST(FinishTree, TextLeftOutOfTheOrderGoes) {
    const test::Arena arena;
    SectionBlock* root = bm_sectionblock();
    SectionBlock* kept = text(root, 1);
    text(root, 20000);
    EXPECT_EQ(rearrange_ignored_text(root), 0);
    EXPECT_EQ(root->text_head, kept);
    EXPECT_EQ(root->text_tail, kept);

    SectionBlock* group = new_ntsection(root);
    group->sflags = kDummyGroup;
    SectionBlock* member = text(group, 20007);
    // In a group the text isn't dropped as it was in the root: it moves to the group's non-text
    // list, and the answer is 1 instead of 0.
    EXPECT_EQ(rearrange_ignored_text(root), 1);
    EXPECT_EQ(group->text_head, nullptr);
    EXPECT_EQ(group->nt_head, member);
}

// A cell names its first and last text in the table's list.
TEST(FinishTree, TableCellsKeepAPlaceholder) {
    const test::Arena arena;
    SectionBlock* root = bm_sectionblock();
    SectionBlock* table = new_ntsection(root);
    table->kind = kTable;
    uint16_t columns[] = {0, 100, 200}, rows[] = {0, 50};
    table->col_bounds = columns;
    table->row_bounds = rows;
    SectionBlock* cells = bm_sectionblock(2);
    SectionBlock* texts[] = {text(table, 20000), text(table, 1), text(table, 20000)};
    // i / 2 gives 0, 0, 1: two texts for the first cell, one for the second. The first can lose a
    // text and keep the other; the second would be left with none.
    for (int i = 0; i < 3; i++)
        texts[i]->link = &cells[i / 2];
    cells[0].text_head = texts[0];
    cells[0].text_tail = texts[1];
    cells[1].text_head = cells[1].text_tail = texts[2];
    copy_rect_erect({95, 205, 0, 60}, cells[1]);
    cells[1].cell_col0 = cells[1].cell_col1 = 2;
    cells[1].cell_row0 = cells[1].cell_row1 = 1;

    rearrange_ignored_text(root);
    EXPECT_EQ(table->text_head, texts[1]);
    EXPECT_EQ(cells[0].text_head, texts[1]);
    ASSERT_EQ(table->text_tail, texts[2]);
    EXPECT_EQ(texts[2]->sflags, kDummyGroup);
    // Cells count from 1, so column 2 lies between boundaries 100 and 200 and the placeholder
    // takes 101 to 199. The cell's own rectangle, 95 to 205, is wider on purpose, to show which of
    // them is used.
    EXPECT_EQ(texts[2]->x0, 101);  // between the boundaries
    EXPECT_EQ(texts[2]->x1, 199);
    EXPECT_EQ(texts[2]->height, 49);
}

TEST(FinishTree, NoiseGroupsDissolveAndAllIsNumbered) {
    const test::Arena arena;
    SectionBlock* root = bm_sectionblock();
    SectionBlock* third = text(root, 3);
    SectionBlock* noise = new_ntsection(root);
    noise->kind = kNoise;
    noise->sflags = kDummyGroup;
    SectionBlock* first = text(noise, 1);
    SectionBlock* also_third = text(noise, 3);
    SectionBlock* picture = new_ntsection(noise);

    clean_pnoise_dummynode(root);
    EXPECT_EQ(root->nt_head, picture);
    EXPECT_EQ(root->nt_tail, picture);
    reorder_tree(root);
    EXPECT_EQ(root->text_head, first);
    EXPECT_EQ(first->next, third);
    // Two texts have order 3. The root's own stays ahead of the one from the noise group, and the
    // picture is numbered after the texts.
    EXPECT_EQ(third->next, also_third);
    EXPECT_EQ(also_third->number, 3);
    EXPECT_EQ(picture->number, 4);
}

}  // namespace
}  // namespace nuv::layout
