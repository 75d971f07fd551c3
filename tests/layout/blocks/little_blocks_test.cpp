/*
 * Checks how make_little_group joins small separate components into rules and leaves text alone.
 * Most tests draw pieces at known pixel positions, trace the page, pass the traced root and map to
 * the function and then read the root's two lists: nt_head for what became non-text, text_head for
 * what stayed. The last test draws nothing; it builds a block with three children by hand and
 * checks the outline that reconfigure_block gives it. The spacing of the pieces decides the
 * results, so moving one by a few pixels can change what a case tests.
 */
#include "layout/blocks/little_blocks.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

using test::draw_letters;
using test::DrawnPage;
using test::TracedPage;

/// `count` pieces of the given size, one every (dx, dy).
void draw_pieces(DrawnPage& page, int x, int y, int width, int height, int count, int dx, int dy) {
    for (int i = 0; i < count; i++)
        page.fill(x + i * dx, y + i * dy, x + i * dx + width - 1, y + i * dy + height - 1);
}

/// Three rows of dashes held together by short strokes at one side.
void draw_low_grid(DrawnPage& page) {
    for (const int y : {20, 48, 76})
        draw_pieces(page, 20, y, 8, 3, 18, 11, 0);
    // Strokes from y 26 cover rows 26 to 33 and 37 to 44. That leaves 3 empty rows to the dashes
    // above, to each other and to the dashes at 48, so each step stays within the 4 pixels that
    // hold a group together.
    for (const int y : {26, 54})
        draw_pieces(page, 20, y, 3, 8, 2, 0, 11);
}

// At 100 dpi, pieces up to 4 pixels apart form a group, and pieces below 6 pixels are dots.
TEST(LittleBlocks, FindsRules) {
    struct Case {
        const char* what;
        std::function<void(DrawnPage&)> draw;
        std::vector<int> kinds;  // of the non-text children
        int texts;
    };
    const std::vector<int> none;
    const Case cases[] = {
        {"dots below one another",
         [](DrawnPage& p) { draw_pieces(p, 50, 20, 2, 2, 40, 0, 5); },
         {kSlantedTall},
         0},
        {"dashes below one another",
         [](DrawnPage& p) { draw_pieces(p, 50, 20, 2, 8, 20, 0, 10); },
         {kVerticalRule},
         0},
        {"dots in a row",
         [](DrawnPage& p) { draw_pieces(p, 20, 50, 2, 2, 40, 5, 0); },
         {kSlantedWide},
         0},
        {"the same between two words",
         [](DrawnPage& p) {
             // The dots end at column 256 and run through the rows of both letters. They are still
             // joined, but the joined row stays in the text list: with the two letters that makes
             // 3.
             draw_pieces(p, 60, 50, 2, 2, 40, 5, 0);
             draw_letters(p, 40, 40, 1, 1, 14), draw_letters(p, 265, 40, 1, 1, 14);
         },
         none, 3},
        {"with a word below one end",
         [](DrawnPage& p) {
             draw_pieces(p, 60, 50, 2, 2, 40, 5, 0);
             // The letter starts in row 52, just under the dots in rows 50 and 51, so it isn't in
             // line with them. In the next case it starts in row 44 and shares their rows, and the
             // dots stay text.
             draw_letters(p, 265, 52, 1, 1, 14);
         },
         {kSlantedWide},
         1},
        {"with a word behind one end",
         [](DrawnPage& p) {
             draw_pieces(p, 60, 50, 2, 2, 40, 5, 0);
             draw_letters(p, 265, 44, 1, 1, 14);
         },
         none, 2},
        {"lying dashes, widely spaced",
         [](DrawnPage& p) { draw_pieces(p, 20, 50, 10, 2, 8, 22, 0); },
         {kHorizontalRule},
         0},
        {"upright dashes may not be so far apart",
         [](DrawnPage& p) { draw_pieces(p, 50, 20, 2, 10, 8, 0, 22); }, none, 8},
        {"upright dashes, closer",
         [](DrawnPage& p) { draw_pieces(p, 50, 20, 2, 10, 12, 0, 16); },
         {kVerticalRule},
         0},
        {"a dash joins the rule that it continues",
         [](DrawnPage& p) {
             draw_pieces(p, 50, 20, 2, 8, 20, 0, 10);
             // The rule ends in row 217, so 12 rows are empty before this dash. That is more than
             // the pieces of a group may be apart.
             draw_pieces(p, 50, 230, 2, 10, 1, 0, 0);
         },
         {kVerticalRule},
         0},
        {"dashes along a word don't join the rule before them",
         [](DrawnPage& p) {
             draw_pieces(p, 20, 50, 10, 2, 12, 12, 0);
             // These five start 10 empty columns after the rule's end at column 161. The letter
             // two rows below keeps them as text, which gives 5 + 1.
             draw_pieces(p, 172, 50, 10, 2, 5, 12, 0);
             draw_letters(p, 190, 54, 1, 1, 14);
         },
         {kHorizontalRule},
         6},
        {"a low grid of dashes",
         [](DrawnPage& p) { draw_low_grid(p); },
         {kHorizontalRule, kVerticalRule, kHorizontalRule, kHorizontalRule},
         0},
        {"the same around a character",
         [](DrawnPage& p) { draw_low_grid(p), draw_letters(p, 80, 56, 1, 1, 14); },
         {kHorizontalRule, kVerticalRule, kHorizontalRule, kHorizontalRule},
         1},
        {"loose specks", [](DrawnPage& p) { draw_pieces(p, 20, 20, 3, 3, 12, 15, 17); }, none, 12},
        {"a sea of tiny specks", [](DrawnPage& p) { draw_pieces(p, 20, 20, 2, 2, 60, 4, 0); }, none,
         60},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        DrawnPage page(420, 300, 100);
        c.draw(page);
        TracedPage traced(page);
        make_little_group(traced.root, traced.map());

        std::vector<int> kinds;
        for (const RectBlock* b = traced.root->nt_head; b != nullptr; b = b->next)
            kinds.push_back(b->kind);
        EXPECT_EQ(kinds, c.kinds);
        EXPECT_EQ(traced.root->text_count, c.texts);
        int listed = 0;
        for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next, listed++)
            EXPECT_TRUE(b->next == nullptr || b->y0 <= b->next->y0);
        EXPECT_EQ(listed, c.texts);
    }
}

TEST(LittleBlocks, GridOfDashesBecomesRules) {
    DrawnPage page(420, 320, 100);
    for (const int y : {20, 120, 220})
        draw_pieces(page, 20, y, 8, 3, 30, 11, 0);
    // The strokes from y 26 end in row 110 and those from 126 in row 210, with the dashes of row
    // 120 between them. Three columns therefore give six upright rules of 85 rows, not three long
    // ones.
    for (const int x : {20, 180, 340})
        for (const int y : {26, 126})
            draw_pieces(page, x, y, 3, 8, 8, 0, 11);
    TracedPage traced(page);
    make_little_group(traced.root, traced.map());
    EXPECT_EQ(traced.root->text_count, 0);
    int lying = 0, upright = 0;
    for (const RectBlock* b = traced.root->nt_head; b != nullptr; b = b->next) {
        lying += b->kind == kHorizontalRule && b->width > 250;
        upright += b->kind == kVerticalRule && b->height > 80;
    }
    EXPECT_EQ(lying, 3);
    EXPECT_EQ(upright, 6);
}

// The lines cross, so all pieces and what stands close by are one group. It is no rule as a whole.
TEST(LittleBlocks, BrokenLinesLeaveTheTextBetweenThem) {
    DrawnPage page(620, 520, 100);
    for (int row = 0; row < 10; row++)
        for (int x = 20; x < 600; x += 6)
            page.fill(x, 30 + 50 * row + x / 150, x + 3, 31 + 50 * row + x / 150);
    for (int column = 0; column < 5; column++)
        for (int y = 20; y < 500; y += 6)
            page.fill(40 + 130 * column - y / 150, y, 41 + 130 * column - y / 150, y + 3);
    for (int row = 0; row < 9; row++)
        for (int column = 0; column < 4; column++)
            draw_letters(page, 50 + 130 * column, 48 + 50 * row, 4, 1, 12);
    TracedPage traced(page);
    make_little_group(traced.root, traced.map());
    int letters = 0, others = 0;
    for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next)
        ++(b->width == 12 && b->height == 12 ? letters : others);
    EXPECT_EQ(letters, 9 * 4 * 4);
    // The letters number 144, so more than a thousand pieces of the lines must have left the text
    // list.
    EXPECT_LT(others, letters);  // of some 1300
}

TEST(LittleBlocks, LeaderWithPiecesBelowKeepsItsRule) {
    DrawnPage page(420, 200, 100);
    draw_letters(page, 40, 40, 1, 1, 14), draw_letters(page, 265, 40, 1, 1, 14);
    // The leader fills rows 46 and 47 and the small pieces start in row 51. The 3 empty rows
    // between are few enough to make one group of both, so the rule has to be found inside it. The
    // 48 pieces and 2 letters stay text; the 20 dashes become the rule's children.
    draw_pieces(page, 60, 46, 9, 2, 20, 10, 0);
    draw_pieces(page, 60, 51, 3, 4, 48, 4, 0);
    TracedPage traced(page);
    make_little_group(traced.root, traced.map());
    EXPECT_EQ(traced.root->text_count, 50);
    ASSERT_NE(traced.root->nt_head, nullptr);
    EXPECT_EQ(traced.root->nt_head->kind, kHorizontalRule);
    EXPECT_EQ(traced.root->nt_head->height, 2);
    EXPECT_EQ(traced.root->nt_head->text_count, 20);
}

TEST(LittleBlocks, OutlineBridgesTheGapsBetweenChildren) {
    const test::Arena arena;
    RectBlock* block = bm_block_rect();
    for (const Rect& r : {Rect{10, 14, 5, 6}, {12, 20, 6, 6}, {30, 34, 9, 9}}) {
        RectBlock* child = new_rectblock(block);
        copy_rect_erect(r, *child);
    }
    copy_rect_erect({10, 34, 5, 9}, *block);
    reconfigure_block(block);
    // In row 6 the children 10 to 14 and 12 to 20 overlap and give one run. Rows 7 and 8 have no
    // child: their run goes from 20, the right end above, to 30, the left end below, so the
    // outline stays in one piece.
    const RunPair expected[] = {{10, 14}, {10, 20}, {20, 30}, {20, 30}, {30, 34}};
    for (int i = 0; i < 5; i++) {
        ASSERT_EQ(block->runs[i]->count, 1);
        EXPECT_EQ(block->runs[i]->pairs()[0].start, expected[i].start) << i;
        EXPECT_EQ(block->runs[i]->pairs()[0].end, expected[i].end) << i;
    }
}

}  // namespace
}  // namespace nuv::layout
