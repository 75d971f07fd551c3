/*
 * Checks the lines that are laid along and through pictures to divide a page. A traced block is
 * made a picture, make_gap or make_pic_gap adds lines to the root's gap list, and
 * rearrange_invisible_line merges and sorts them. The results are compared as whole lists, so
 * their order counts too. Coordinates are those of the map, two columns and one row further than
 * on the drawn page.
 */
#include "layout/blocks/gaps.h"

#include <gtest/gtest.h>

#include <ostream>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {

// Leaves out the link to the next gap. This and PrintTo stand in the namespace of LineGap, not in
// the unnamed one, because std::vector and gtest find them by argument-dependent lookup.
static bool operator==(const LineGap& a, const LineGap& b) {
    return a.kind == b.kind && a.x0 == b.x0 && a.x1 == b.x1 && a.y0 == b.y0 && a.y1 == b.y1;
}
static void PrintTo(const LineGap& g, std::ostream* out) {
    *out << (g.kind == kVertical ? "upright " : "lying ") << g.x0 << ".." << g.x1 << " x " << g.y0
         << ".." << g.y1;
}

namespace {

using test::DrawnPage;
using test::TracedPage;

LineGap gap(int kind, int x0, int x1, int y0, int y1) {
    LineGap g{};
    // Assigns only the rectangle that LineGap inherits; kind follows and the link stays null.
    static_cast<Rect&>(g) = {static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                             static_cast<int16_t>(y0), static_cast<int16_t>(y1)};
    g.kind = static_cast<uint8_t>(kind);
    return g;
}
std::vector<LineGap> gaps_of(const RectBlock* container) {
    std::vector<LineGap> gaps;
    for (const LineGap* g = container->gap_head; g != nullptr; g = g->next) {
        gaps.push_back(*g);
        // The copies shouldn't refer to gaps in the page's memory.
        gaps.back().next = nullptr;
    }
    return gaps;
}

// Takes the block out of the text list, so a loop over that list has to fetch the next block
// before the call.
RectBlock* make_picture(TracedPage& page, RectBlock* block) {
    transfer_block(1, 0, block, page.root, page.root);
    block->kind = kPicture;
    return block;
}

TEST(Gaps, LinesAlongAPictureEndAtBlack) {
    DrawnPage page(400, 300, 100);
    page.fill(100, 50, 199, 149);  // in the map 102..201 x 51..150
    page.fill(95, 200, 110, 210);  // below its left side
    page.fill(300, 40, 310, 60);   // right of its top
    TracedPage traced(page);
    for (RectBlock *b = traced.root->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        // Only the picture is 100 wide. With its right side drawn in by one, the column beside it
        // at 201 is still black, so no line may run there.
        if (b->width == 100) make_picture(traced, b)->x1--;  // black beside it: no gap there
    }
    make_gap(traced.root, traced.map());
    const int right = settings.IMAGE_WIDTH - 1;
    // The upright line ends at 200 because the second shape starts at row 201 of the map, and the
    // upper one at 301 because the third starts at column 302. Nothing stops the lower one, which
    // runs to the edge of the map.
    EXPECT_EQ(gaps_of(traced.root), (std::vector<LineGap>{gap(kVertical, 101, 101, 51, 200),
                                                          gap(kHorizontal, 102, 301, 50, 50),
                                                          gap(kHorizontal, 102, right, 151, 151)}));
}

TEST(Gaps, LinesThroughAPicture) {
    struct Case {
        int height;
        std::vector<LineGap> gaps;
    };
    // The picture covers columns 22 to 141, and the upright line takes the middle, (22 + 141) / 2
    // = 81. At 100 dpi 51 rows are enough for it and 50 aren't, while the width of 120 allows the
    // lying line each time.
    const Case cases[] = {
        {120, {gap(kHorizontal, 22, 141, 21, 21), gap(kVertical, 81, 81, 21, 140)}},
        {51, {gap(kHorizontal, 22, 141, 21, 21), gap(kVertical, 81, 81, 21, 71)}},
        {50, {gap(kHorizontal, 22, 141, 21, 21)}}};
    for (const Case& c : cases) {
        DrawnPage page(400, 300, 100);
        page.fill(20, 20, 139, 19 + c.height);
        TracedPage traced(page);
        make_pic_gap(traced.root, make_picture(traced, traced.root->text_head));
        rearrange_invisible_line(traced.root);
        EXPECT_EQ(gaps_of(traced.root), c.gaps) << c.height;
    }
}

// Two towers on a base, the left one too short for a line: its runs stay free for the chain that
// comes down later.
TEST(Gaps, ShortChainsGiveTheirRunsBack) {
    DrawnPage page(400, 300, 100);
    page.fill(20, 60, 39, 80);
    page.fill(80, 20, 99, 80);
    page.fill(20, 81, 99, 85);
    TracedPage traced(page);
    RectBlock* picture = make_picture(traced, traced.root->text_head);
    make_pic_gap(traced.root, picture);
    rearrange_invisible_line(traced.root);
    // The left tower with the base is only 26 rows high, 61 to 86. The right one has 66, from 21
    // to 86, and its line stands at (82 + 101) / 2 = 91. It can reach the bottom only if the
    // base's rows weren't kept by the left chain.
    EXPECT_EQ(gaps_of(traced.root), (std::vector<LineGap>{gap(kHorizontal, 22, 101, 82, 82),
                                                          gap(kVertical, 91, 91, 21, 86)}));
}

TEST(Gaps, NeighbouringLinesMerge) {
    DrawnPage page(300, 300, 100);
    TracedPage traced(page);
    const Rect rows[] = {{10, 50, 9, 9},     {51, 90, 9, 9},  // end to end: one line
                         {12, 88, 10, 10},                    // the same ends a row further
                         {30, 88, 11, 11},                    // other ends
                         {120, 150, 11, 11}, {10, 90, 20, 20}};
    for (const Rect& r : rows)
        new_linegap(r, kHorizontal, traced.root);
    // Neighbouring columns with ends one pixel apart: the merged line takes the left column and
    // the full span, 40 to 91.
    new_linegap({6, 6, 40, 90}, kVertical, traced.root);
    new_linegap({5, 5, 41, 91}, kVertical, traced.root);
    rearrange_invisible_line(traced.root);
    // Lying lines come before upright ones, ordered by row and then from the left. The row at 10
    // differs by two at either end and is absorbed, while the one at 11 starts 20 further in and
    // stays.
    EXPECT_EQ(
        gaps_of(traced.root),
        (std::vector<LineGap>{gap(kHorizontal, 10, 90, 9, 9), gap(kHorizontal, 30, 88, 11, 11),
                              gap(kHorizontal, 120, 150, 11, 11), gap(kHorizontal, 10, 90, 20, 20),
                              gap(kVertical, 5, 5, 40, 91)}));
}

}  // namespace
}  // namespace nuv::layout
