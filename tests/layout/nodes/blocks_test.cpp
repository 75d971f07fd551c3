/*
 * Checks what can be asked of a single block: its extents, its density, its change into a
 * container and back, its white areas and the space around it. Most blocks are written out by hand
 * as rows of runs, while the density test traces them from a drawn page. Blocks come from the
 * shared arena, so an Arena or an OpenedPage has to live as long as they are used. The map of the
 * opened page is reached through the global `settings`.
 */
#include "layout/nodes/blocks.h"

#include <gtest/gtest.h>

#include "layout/drawn_page.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

using test::Arena;
using test::DrawnPage;
using test::OpenedPage;

// Makes a block from its rows of runs, given in absolute columns. The width is passed in because
// runs needn't reach the sides; the height is the number of rows. Without rows, y1 ends up one
// above y0, and the caller sets a height itself.
RectBlock* block_of(int16_t x0, int16_t y0, const std::vector<std::vector<RunPair>>& rows,
                    int16_t width) {
    RectBlock* block = bm_block_rect();
    block->x0 = x0, block->x1 = static_cast<int16_t>(x0 + width - 1);
    block->y0 = y0, block->y1 = static_cast<int16_t>(y0 + rows.size() - 1);
    // Has to come before the runs are allocated, as their number is the height computed here.
    block->set_size();
    block->runs = new_runs(block->height);
    for (size_t i = 0; i < rows.size(); i++) {
        block->runs[i] = new_row(static_cast<int>(rows[i].size()));
        std::copy(rows[i].begin(), rows[i].end(), block->runs[i]->pairs());
    }
    return block;
}

TEST(Blocks, ExtentsFollowTheOutline) {
    const Arena arena;
    // A U with a column that no run covers on either side of its bottom.
    RectBlock* u = block_of(10, 5, {{{11, 11}, {17, 17}}, {{11, 11}, {17, 17}}, {{13, 15}}}, 9);
    // No column runs exist yet; this call derives them from the rows, so it must come before the
    // reads of `col_runs` below.
    EXPECT_EQ(max_vertical(u), 2);
    EXPECT_EQ(max_horizontal(u), 7);
    // Columns 10, 12, 16 and 18 have no ink. Column 10 repeats its right neighbour, 5 to 6. The
    // others hold just the top of the column to their left: 12 and 18 get 5 to 5, 16 gets 7 to 7.
    const int tops[] = {5, 5, 5, 7, 7, 7, 7, 5, 5}, bottoms[] = {6, 6, 5, 7, 7, 7, 7, 6, 5};
    for (int i = 0; i < 9; i++) {
        EXPECT_EQ(u->col_runs->pairs()[i].start, tops[i]) << i;
        EXPECT_EQ(u->col_runs->pairs()[i].end, bottoms[i]) << i;
    }

    // A gap of three columns is bridged by a slope.
    RectBlock* steps = block_of(0, 0, {{{0, 0}}, {}, {}, {}, {{4, 4}}}, 5);
    EXPECT_EQ(max_vertical(steps), 1);
    // Ink lies in column 0 at row 0 and in column 4 at row 4. Columns 1, 2 and 3 between them
    // start at rows 0, 2 and 4.
    for (int i = 1; i <= 3; i++)
        EXPECT_EQ(steps->col_runs->pairs()[i].start, 2 * (i - 1)) << i;

    RectBlock* container = block_of(3, 4, {{{3, 6}}, {{3, 6}}}, 4);
    converto_headblock(container);
    EXPECT_EQ(max_vertical(container), 2) << "without an outline its rectangle counts";
    EXPECT_EQ(max_horizontal(container), 4);
}

TEST(Blocks, DensityCompletesWhatTracingCounted) {
    DrawnPage page(60, 40, 100);
    page.fill(10, 10, 19, 19);
    page.fill(30, 10, 39, 19);
    // Clears a hole of 5 rows by 4 columns, which leaves 80 of the second square's 100 pixels. The
    // leftmost pixel of a byte is its highest bit.
    for (int y = 12; y <= 16; y++)
        for (int x = 32; x <= 35; x++)
            page.bits[y * page.row_bytes + x / 8] &= static_cast<uint8_t>(~(0x80 >> x % 8));
    const OpenedPage opened(page);
    const TraceTables tables = new_trace_tables();
    RectBlock* root = bm_block_rect();
    root->width = 60, root->height = 40;
    uint8_t** map = settings.reduce_image.rows;
    // The blocks found are hung into the root's texts; the loop and the checks below rely on there
    // being two.
    ASSERT_EQ(block_in_range(map, root, tables), 2);
    for (RectBlock* b = root->text_head; b != nullptr; b = b->next)
        block_density(map, b);
    EXPECT_EQ(root->text_head->density, 100);
    EXPECT_EQ(root->text_head->pixels, 99u) << "a trace leaves out the pixel of its first step";
    // One pixel is missing from ink and area alike, so 79 of 99 count, which integer division
    // makes 79 percent.
    EXPECT_EQ(root->text_tail->density, 100 * 79 / 99);
    free_trace_tables(tables);
}

TEST(Blocks, ContainerAndBack) {
    const Arena arena;
    RectBlock* parent = block_of(0, 0, {}, 100);
    parent->height = 200;
    RectBlock* neighbours[2];
    // With 0 as first argument the blocks land in the parent's nontexts, as the closing count of
    // three shows.
    for (RectBlock*& b : neighbours)
        add_rectblock(0, b = block_of(1, 60, {{{1, 2}}}, 2), parent);
    RectBlock* block = block_of(5, 60, {{{5, 9}}}, 5);
    block->serial = 7;
    block->flags = kMovedInside | kOutlineStored;
    add_rectblock(0, block, parent);
    WhiteArea* whites = bm_new<WhiteArea>(3);
    for (int i = 0; i < 3; i++)
        append_node(block->whites(), whites + i);

    // The ink and the white areas move into a copy that becomes the block's only text. A second
    // call must not wrap that again, hence the text count of 1.
    converto_headblock(block);
    converto_headblock(block);  // is one already
    RectBlock* copy = own_copy(block);
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(block->text_count, 1);
    EXPECT_EQ(block->flags, kContainer | kOutlineStored);
    EXPECT_EQ(block->white_head, nullptr);
    EXPECT_EQ(copy->white_tail, whites + 2);

    // The container is replaced by its copy only if that is its sole child and a nontext;
    // otherwise the call hands back the container unchanged.
    EXPECT_EQ(one_nontext_contained(block, parent), block) << "the copy is still text";
    copy_to_nontexts(block);
    RectBlock* other = block_of(6, 60, {{{6, 6}}}, 1);
    append_node(block->nontexts(), other);
    EXPECT_EQ(one_nontext_contained(block, parent), block) << "nothing may get lost";
    remove_node(block->nontexts(), other);
    EXPECT_EQ(one_nontext_contained(block, parent), copy);
    // The copy takes over the container's number and its place in the parent's list, behind both
    // neighbours.
    EXPECT_EQ(copy->serial, 7);
    EXPECT_EQ(copy->flags, kOutlineStored);
    EXPECT_EQ(parent->nt_tail, copy);
    EXPECT_EQ(copy->prev, neighbours[1]);
    EXPECT_EQ(count_block(parent->nt_head), 3);
}

TEST(Blocks, CombinedWhiteAreasComeApart) {
    const Arena arena;
    RectBlock* block = bm_block_rect();
    WhiteArea* w = bm_new<WhiteArea>(5);
    WhiteArea* first[] = {w + 1, w + 2};
    WhiteArea* last[] = {w + 4};
    // Areas 0 and 3 are combined ones, made of 1 and 2 and of 4 alone. Each must give way to its
    // parts at its own place, so 0, 3 becomes 1, 2, 4.
    w[0].parts = first, w[0].part_count = 2;
    w[3].parts = last, w[3].part_count = 1;
    append_node(block->whites(), w);
    append_node(block->whites(), w + 3);
    recover_combined_white(block);
    EXPECT_EQ(block->white_head, w + 1);
    EXPECT_EQ(w[1].next, w + 2);
    EXPECT_EQ(w[2].next, w + 4);
    EXPECT_EQ(w[4].prev, w + 2);
    EXPECT_EQ(block->white_tail, w + 4);
    EXPECT_EQ(count_white(block->white_head), 3);
}

TEST(Blocks, Surroundings) {
    DrawnPage page(40, 40, 100);
    const OpenedPage opened(page);
    uint8_t** map = settings.reduce_image.rows;
    RectBlock* block = block_of(10, 10, {{{10, 15}}, {{10, 15}}}, 6);
    EXPECT_TRUE(block_around_clean(map, block));
    map[12][16] = 17;  // touches a corner
    EXPECT_FALSE(block_around_clean(map, block));
    // The block covers columns 10 to 15 and rows 10 to 11, so all three marks now lie on corners
    // of the first or second ring around it. `multi_layer_clean` lets corners pass, unlike
    // `block_around_clean`; the mark at row 11, column 9 is on a side and counts.
    map[13][17] = map[8][8] = 1;
    EXPECT_TRUE(multi_layer_clean(map, block, 2));
    map[11][9] = 1;
    EXPECT_FALSE(multi_layer_clean(map, block, 2));

    // A height of 13 to a width of 10 still passes as square, 14 no longer does.
    block->width = 10, block->height = 13;
    EXPECT_TRUE(size_square(block));
    block->height = 14;
    EXPECT_FALSE(size_square(block));
}

}  // namespace
}  // namespace nuv::layout
