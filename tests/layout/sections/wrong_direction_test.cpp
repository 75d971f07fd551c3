// Text that was taken for something else: stacks, thin columns and undetermined marks.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

/// Boxes one below the other.
std::vector<Rect> stack(int x0, int x1, int top, int height, int step, int count) {
    std::vector<Rect> rects;
    // The step runs from top to top and bottoms are inclusive, so stack(100, 108, 100, 10, 30, 5)
    // gives the rows 100..109, 130..139 and so on to 220..229, with 20 white pixels between them.
    for (int y = top; count > 0; count--, y += step)
        rects.push_back({static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                         static_cast<int16_t>(y), static_cast<int16_t>(y + height - 1)});
    return rects;
}

/// Vertical text with a single line.
SectionBlock* vertical(Column& column, const std::vector<Rect>& pieces) {
    SectionBlock* section = column.text(pieces, kVertical);
    TextLine* line = section->line_head;
    // Folds the later lines into the first. The successor is read anew in each round and unlinked
    // before its pieces move, so the loop ends when the head line stands alone.
    while (TextLine* next = line->next) {
        remove_node(section->lines(), next);
        append_list(line->blocks(), next->blocks());
    }
    // The source comes first: the line now holds the pieces of the whole section and takes over
    // its rectangle.
    copy_rect_erect(*section, *line);
    section->number = 1;
    return section;
}

// A narrow vertical section at x 100 stands beside five horizontal lines that begin at x 130.
// Where the conversion takes it for numerals, it turns horizontal and gets one line per piece;
// otherwise it keeps its direction and its single line.
TEST(Stacks, NumeralsBesideLinesAreHorizontal) {
    struct Case {
        const char* name;
        std::vector<Rect> numerals;
        Rect between;
        Direction dir;
    };
    // The lines beside have their tops at 100, 130, 160, 190 and 220. The piece at 175..184 falls
    // between the third and fourth, seven pieces run on to 280 where the lines end at 229, and a
    // step of 12 leaves just two pixels between pieces.
    const Case cases[] = {
        {"one for each line", stack(100, 108, 100, 10, 30, 5), {}, kHorizontal},
        {"one between the lines",
         {{100, 108, 100, 109}, {100, 108, 130, 139}, {100, 108, 175, 184}},
         {},
         kVertical},
        {"other text between", stack(100, 108, 100, 10, 30, 5), {112, 126, 100, 230}, kVertical},
        {"beyond the last line", stack(100, 108, 100, 10, 30, 7), {}, kVertical},
        {"close together", stack(100, 118, 100, 10, 12, 5), {}, kVertical},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* numerals = vertical(column, c.numerals);
        column.text(stack(130, 400, 100, 10, 30, 5));
        // An x1 of zero marks a case without a third section. The one that has it fills x
        // 112..126, the space between numerals and lines.
        if (c.between.x1 != 0) column.text({c.between}, kVertical);
        convert_vtext_to_htext(column.container);
        EXPECT_EQ(numerals->dir, c.dir);
        EXPECT_EQ(count_nodes(numerals->line_head),
                  c.dir == kHorizontal ? static_cast<int>(c.numerals.size()) : 1);
    }
}

// The rectangle of a text may reach below its lines. The search ends all the same.
TEST(Stacks, TextWithoutLinesForAPiece) {
    Column column;
    // Five pieces stand against three lines. The lines end at 169, but the stretched rectangle
    // still covers the pieces at 190 and 220, so a search led by the rectangle alone would expect
    // lines there.
    SectionBlock* numerals = vertical(column, stack(100, 108, 100, 10, 30, 5));
    SectionBlock* text = column.text(stack(130, 400, 100, 10, 30, 3));
    text->y1 = 300;
    convert_vtext_to_htext(column.container);
    EXPECT_EQ(numerals->dir, kVertical);
}

// The same six dashes, four pixels wide, are read by their surroundings: as letters they become
// six horizontal lines, as a rule they leave the text.
TEST(ThinText, NeighboursTellWhatItIs) {
    const std::vector<Rect> dashes = stack(200, 203, 100, 20, 30, 6);
    {  // characters on the lines of a paragraph
        Column column;
        SectionBlock* thin = vertical(column, dashes);
        // These lines have the same tops and heights as the dashes, so there is one line level
        // with each dash.
        column.text(stack(220, 500, 100, 20, 30, 6));
        check_thin_textline(column.container);
        EXPECT_EQ(thin->dir, kHorizontal);
        EXPECT_EQ(count_nodes(thin->line_head), 6);
    }
    {  // a dashed rule between columns of short vertical texts
        Column column;
        SectionBlock* thin = vertical(column, dashes);
        // Two columns of three texts, 41 pixels high, stand on either side of the dashes. The dash
        // at 130..149 spans the white between the texts at 100..140 and 150..190, so the dashes
        // don't follow the texts.
        for (const int x : {170, 220})
            for (const int y : {100, 150, 200})
                column.text({{static_cast<int16_t>(x), static_cast<int16_t>(x + 10),
                              static_cast<int16_t>(y), static_cast<int16_t>(y + 40)}},
                            kVertical);
        check_thin_textline(column.container);
        // The section itself moves from the texts to the non-texts, which is why the old pointer
        // can be compared with the head of that list.
        EXPECT_EQ(thin, column.container->nt_head);
        EXPECT_EQ(thin->kind, kVerticalRule);
        EXPECT_EQ(thin->sflags, kNoiseLike);
        int pieces = 0;
        // The dashes survive as pieces below the rule's block, no longer below text lines.
        for (const RectBlock* b = thin->block_head->text_head; b != nullptr; b = b->next)
            pieces++;
        EXPECT_EQ(pieces, 6);
        EXPECT_EQ(column.texts(), 6);
    }
}

// A mark that joins is taken off the non-text list and adds one piece to the text; one that
// doesn't stays where it was, and the text keeps its four pieces.
TEST(UndeterminedMarks, JoinTheTextTheyLieOn) {
    struct Case {
        const char* name;
        Rect mark;
        bool joins;
    };
    // The text covers x 90..400 and y 100..155, its first two lines indented to 114. The first
    // mark overhangs the line at 100..110 by two pixels at top and bottom, the initial fills the
    // indent without touching a line, the tall one crosses all four, and the last starts one pixel
    // past the right edge.
    const Case cases[] = {
        {"inside a line", {200, 210, 98, 112}, true},
        {"initial at the corner", {90, 112, 100, 127}, false},
        {"too tall", {200, 210, 90, 151}, false},
        {"beside the text", {401, 410, 100, 110}, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* text = column.text(
            {{114, 400, 100, 110}, {114, 400, 115, 125}, {90, 400, 130, 140}, {90, 400, 145, 155}});
        // The node is made as a picture and relabelled, because check_pic_from_unknown() is to
        // find it undetermined.
        column.nontext(c.mark, kPicture)->kind = kUndetermined;
        check_pic_from_unknown(column.container);
        EXPECT_EQ(column.container->nt_head == nullptr, c.joins);
        int pieces = 0;
        for_each_piece(text, [&](const RectBlock*) { pieces++; });
        EXPECT_EQ(pieces, 4 + c.joins);
    }
}

}  // namespace
}  // namespace nuv::layout
