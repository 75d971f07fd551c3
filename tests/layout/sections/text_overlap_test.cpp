// Text sections that lie across each other.
#include <gtest/gtest.h>

#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

// The last line of a column runs below the text beside it.
TEST(TextOverlap, LinesAreGroupedAnew) {
    Column column;
    // The long third line stretches this section's box to 100..400 by 100..160, which covers the
    // whole second section although no two lines touch.
    column.text({{100, 200, 100, 110}, {100, 200, 120, 130}, {100, 400, 150, 160}});
    column.text({{250, 400, 100, 110}, {250, 400, 120, 130}});
    detect_textoverlap(column.container);
    ASSERT_EQ(column.texts(), 3);
    int lines = 0;
    for (const SectionBlock* a = column.container->text_head; a != nullptr; a = a->next) {
        lines += a->line_count;
        // Starting at a->next compares each pair once. Three sections free of overlap mean that
        // the long line was parted from the two short ones above it.
        for (const SectionBlock* b = a->next; b != nullptr; b = b->next)
            EXPECT_FALSE(if_bs_rect_overlap(*a, *b));
    }
    // Three and two lines went in; regrouping may neither drop nor double one.
    EXPECT_EQ(lines, 5);
}

// The boxes share 150..200 by 105..110, but with one line each there is nothing to group anew, so
// number and order of the sections stay.
TEST(TextOverlap, SingleLinesAreLeftAlone) {
    Column column;
    column.text({{100, 200, 100, 110}});
    column.text({{150, 300, 105, 115}});
    const SectionBlock* first = column.container->text_head;
    detect_textoverlap(column.container);
    EXPECT_EQ(column.texts(), 2);
    EXPECT_EQ(column.container->text_head, first);
}

// A character of a vertical column that was taken for a horizontal line.
TEST(TextOverlap, AThinLineJoinsTheTextItCrosses) {
    Column column;
    // As wide as the column and 4 rows below its end at 208. The joined section must begin at 100,
    // the column's top.
    column.text({{100, 110, 212, 222}});
    column.text({{100, 110, 100, 208}}, kVertical);
    check_text_direction(column.container);
    ASSERT_EQ(column.texts(), 1);
    EXPECT_EQ(column.container->text_head->y0, 100);
}

// ---- clusters

// Scattered marks grow to text sections that lie across each other.
TEST(TextClusters, ScatteredMarksBecomeNoise) {
    // The positions are the same for both sizes: marks of 2 pixels turn into a single noise
    // section, marks of 9 remain two texts.
    for (const int size : {2, 9}) {
        Column column;
        std::vector<Rect> marks[2];
        for (int i = 0; i < 32; i++) {
            // The product is taken before the remainder: for i = 6, 36 % 32 gives y = 104. Even
            // and odd marks go to different sections, so both spread over the same area.
            const int x = 100 + 2 * i, y = 100 + 6 * i % 32;
            marks[i % 2].push_back({static_cast<int16_t>(x), static_cast<int16_t>(x + size - 1),
                                    static_cast<int16_t>(y), static_cast<int16_t>(y + size - 1)});
        }
        column.text(marks[0]);
        column.text(marks[1]);
        handle_overlap_textblock(column.container);
        EXPECT_EQ(column.texts(), size == 2 ? 0 : 2);
        EXPECT_EQ(count_section(column.container->nt_head), size == 2);
    }
}

TEST(TextClusters, WhatLiesBelowDecides) {
    struct Case {
        const char* name;
        Rect below;
        int kind;  // 0: nothing
        int texts, parts;
    };
    // The two texts share 120..130 by 105..119. A picture under both takes them in, which makes
    // three parts with the picture itself; a candidate makes them one text; with nothing below
    // they stay two.
    const Case cases[] = {
        {"a picture", {90, 300, 90, 300}, kPicture, 0, 3},
        {"a candidate", {110, 120, 100, 110}, kCandidate, 1, 0},
        {"nothing", {}, 0, 2, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.text({{100, 130, 100, 109}, {100, 130, 113, 122}});
        column.text({{120, 150, 105, 119}});
        if (c.kind != 0) column.nontext(c.below, c.kind);
        transfer_overlap_text_to_pic(column.container);
        EXPECT_EQ(column.texts(), c.texts);
        // Must come before the next check, as without a picture there may be no non-text section
        // to look into.
        if (c.parts == 0) continue;
        EXPECT_EQ(count_section(column.container->nt_head->nt_head), c.parts);
    }
}

// A heading and the column below it share a row: they are no cluster.
TEST(TextClusters, TextThatJustTouchesStaysApart) {
    Column column;
    // The boxes meet over x 300 to 400, but merely in rows 348 to 350, three of the 251 rows of
    // this section.
    column.text({{100, 400, 100, 200}, {100, 400, 203, 350}});
    column.text({{300, 500, 348, 500}, {300, 500, 503, 600}});
    transfer_overlap_text_to_pic(column.container);
    EXPECT_EQ(column.texts(), 2);
}

}  // namespace
}  // namespace nuv::layout
