/*
 * Checks the outline a section keeps, which is one span for each row and column, and what is
 * measured with it. Sections are made in two ways, by collecting all members and computing the
 * outline once, or by widening it member by member. Both must agree on the surrounding rectangle,
 * though not on each span. Further tests cover merged blocks, distances between sections and the
 * change from lines to a plain block list.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"

namespace nuv::layout {
namespace {

RectBlock* block(Rect rect) {
    RectBlock* b = bm_block_rect();
    copy_rect_erect(rect, *b);
    return b;
}

// Members are only collected at first; the rectangle and the spans follow from the closing call,
// which therefore can't be left out.
SectionBlock* section_of(std::vector<Rect> rects) {
    SectionBlock* section = bm_sectionblock();
    for (const Rect& rect : rects)
        fadd_block_into_section(block(rect), section);
    reconfigure_section_of_block(section);
    return section;
}

// The first member sets up the section and each further one widens it, so `rects` must not be
// empty.
SectionBlock* grown_from(std::vector<Rect> rects) {
    SectionBlock* section = bm_sectionblock();
    initial_sectionblock(block(rects[0]), section);
    for (size_t i = 1; i < rects.size(); i++)
        reset_sectionblock(block(rects[i]), section);
    return section;
}

void expect_span(RunPair span, int start, int end) {
    EXPECT_EQ(span.start, start);
    EXPECT_EQ(span.end, end);
}

TEST(SectionOutline, BridgesWhatLiesBetweenMembers) {
    const test::Arena arena;
    for (const auto make : {section_of, grown_from}) {
        const SectionBlock* apart = make({{0, 30, 10, 20}, {50, 80, 40, 50}});
        expect_span(row_span(apart, 20), 0, 30);
        // Rows 21 to 39 belong to neither member. They are bridged from the right side of one, 30,
        // to the left side of the other, 50.
        expect_span(row_span(apart, 21), 30, 50);
        expect_span(row_span(apart, 39), 30, 50);
        expect_span(row_span(apart, 40), 50, 80);
        expect_span(col_span(apart, 31), 20, 40);
        // Here the columns of the members overlap and the bridge is their common part, 20 to 30.
        // The lower member comes first, so order must not matter.
        const SectionBlock* shared = make({{20, 80, 40, 50}, {0, 30, 10, 20}});
        expect_span(row_span(shared, 30), 20, 30);
        EXPECT_EQ(shared->height, 41);
    }
}

// Rows that a member covers reach as far as the members there do, however the section came to be.
TEST(SectionOutline, FollowsItsMembers) {
    std::mt19937 random(5);
    for (int round = 0; round < 300; round++) {
        const test::Arena arena(1 << 18);
        std::vector<Rect> rects;
        for (int n = 1 + static_cast<int>(random() % 8); n > 0; n--) {
            const int16_t x = random() % 80, y = random() % 80;
            rects.push_back({x, static_cast<int16_t>(x + random() % 20), y,
                             static_cast<int16_t>(y + random() % 20)});
        }
        const SectionBlock *rebuilt = section_of(rects), *grown = grown_from(rects);
        for (int y = rebuilt->y0; y <= rebuilt->y1; y++) {
            // Coordinates stay below 100, so 1000 and -1 can't come from a member. An `end` still
            // at -1 marks a row that no member covers; there the span only has to be in order.
            int start = 1000, end = -1;
            for (const Rect& r : rects) {
                if (y < r.y0 || y > r.y1) continue;
                start = std::min<int>(start, r.x0);
                end = std::max<int>(end, r.x1);
            }
            const RunPair span = row_span(rebuilt, y), wide = row_span(grown, y);
            ASSERT_LE(span.start, span.end);
            if (end < 0) continue;
            expect_span(span, start, end);
            EXPECT_LE(wide.start, start);  // a bridge built on the way may stay
            EXPECT_GE(wide.end, end);
        }
        // Wider spans are allowed in the grown section, but its rectangle must be the same.
        EXPECT_EQ(grown->x0, rebuilt->x0);
        EXPECT_EQ(grown->height, rebuilt->height);
    }
}

TEST(SectionOutline, OpensMergedBlocks) {
    const test::Arena arena;
    RectBlock* merged = block({0, 50, 0, 50});
    merged->flags = kMerged;
    append_node(merged->texts(), block({0, 10, 0, 50}));
    append_node(merged->texts(), block({0, 50, 40, 50}));
    SectionBlock* section = bm_sectionblock();
    initial_sectionblock(merged, section);
    // The children form an L, and row 20 crosses only its stem. Using the merged block's own
    // rectangle would give 0 to 50.
    expect_span(row_span(section, 20), 0, 10);
    EXPECT_EQ(section->width, 51);
}

// An L around a small section in its notch.
TEST(SectionOutline, MeasuresByOutlineNotByRectangle) {
    const test::Arena arena;
    const SectionBlock* corner = section_of({{0, 10, 0, 100}, {0, 100, 90, 100}});
    const SectionBlock* notch = section_of({{40, 60, 20, 50}});
    // The notch ends at row 50 and the foot of the L starts at 90, so 40 apart; sideways it is 30,
    // from the stem's edge at 10 to 40. The rectangles alone would overlap.
    EXPECT_EQ(dist_v_sec(corner, notch), 40);
    EXPECT_EQ(dist_v_sec(notch, corner), 40);
    EXPECT_EQ(dist_h_sec(corner, notch), 30);
    // The notch lies within the corner's rectangle but outside its outline, so it isn't inside.
    // The next section fits into the stem and is.
    EXPECT_EQ(section_inside_section(notch, corner), 0);
    EXPECT_EQ(section_inside_section(section_of({{2, 8, 5, 95}}), corner), 1);

    // A rectangle that grew without its outline counts as a rectangle.
    SectionBlock* bare = bm_sectionblock();
    copy_rect_erect({0, 100, 0, 100}, *bare);
    // Without spans the rectangle counts as filled, so the notch lies in it at distance 0. The
    // section below starts at row 130, 30 from the bottom at 100.
    EXPECT_EQ(dist_v_sec(bare, notch), 0);
    const SectionBlock* beside = section_of({{120, 130, 130, 140}});
    EXPECT_EQ(dist_v_sec(bare, beside), 30);
}

TEST(SectionMembers, LeaveTheirLinesForTheBlockList) {
    const test::Arena arena;
    SectionBlock *container = bm_sectionblock(), *section = new_section(container);
    for (const int16_t y : {0, 20, 40}) {
        TextLine* line = bm_new<TextLine>();
        append_node(line->blocks(), block({0, 9, y, static_cast<int16_t>(y + 9)}));
        append_node(line->blocks(), block({20, 29, y, static_cast<int16_t>(y + 9)}));
        append_node(section->lines(), line);
    }
    reconfigure_sec_of_line(section);
    EXPECT_EQ(section->kind, kText);
    EXPECT_EQ(section->height, 50);
    // While lines hold the blocks, each line's chain ends at its own last block and the section's
    // block list stays empty.
    EXPECT_EQ(section->line_head->last_block->next, nullptr);
    EXPECT_EQ(section->block_head, nullptr);

    // The section must leave the texts before it joins the nontexts, as its links can serve one
    // list at a time.
    remove_section(container->texts(), section);
    sec_to_ntsec(section, container);
    EXPECT_EQ(container->nt_head, section);
    EXPECT_EQ(container->width, 30);
    EXPECT_EQ(section->line_head, nullptr);
    // Two blocks from each of three lines are now one chain, still from top to bottom, so the tail
    // comes from the line at 40.
    EXPECT_EQ(count_block(section->block_head), 6);
    EXPECT_EQ(section->block_tail->y0, 40);
}

}  // namespace
}  // namespace nuv::layout
