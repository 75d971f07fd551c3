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
    column.text({{100, 200, 100, 110}, {100, 200, 120, 130}, {100, 400, 150, 160}});
    column.text({{250, 400, 100, 110}, {250, 400, 120, 130}});
    detect_textoverlap(column.container);
    ASSERT_EQ(column.texts(), 3);
    int lines = 0;
    for (const SectionBlock* a = column.container->text_head; a != nullptr; a = a->next) {
        lines += a->line_count;
        for (const SectionBlock* b = a->next; b != nullptr; b = b->next)
            EXPECT_FALSE(if_bs_rect_overlap(*a, *b));
    }
    EXPECT_EQ(lines, 5);
}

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
    column.text({{100, 110, 212, 222}});
    column.text({{100, 110, 100, 208}}, kVertical);
    check_text_direction(column.container);
    ASSERT_EQ(column.texts(), 1);
    EXPECT_EQ(column.container->text_head->y0, 100);
}

}  // namespace
}  // namespace nuv::layout
