// Lines that leave their section, and lines that are no writing. An inch is 100 map pixels, a
// character 10.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

// The lines are 20 rows apart, with rows 111 to 119 and 131 to 139 free between them.
const std::vector<Rect> kLines = {{100, 300, 100, 110}, {100, 300, 120, 130}, {100, 300, 140, 150}};

// A rule cuts only if it lies between two lines, has a straight kind and runs along the writing.
// Rows 115 and 116 are in the first gap, 102 and 103 within the first line. The last two cases
// keep the rule where it cuts and change only its kind or the direction of the text.
TEST(LineSplits, RulesCutTextOfTheirDirection) {
    struct Case {
        const char* name;
        Rect rule;
        int kind, dir, first, second;
    };
    const Case cases[] = {
        {"below the first line", {100, 300, 115, 116}, kHorizontalRule, kHorizontal, 1, 2},
        {"at the top", {100, 300, 102, 103}, kHorizontalRule, kHorizontal, 3, 0},
        {"slanted", {100, 300, 115, 116}, kSlantedWide, kHorizontal, 3, 0},
        {"other writing", {100, 300, 115, 116}, kHorizontalRule, kVertical, 3, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        const SectionBlock* text = column.text(kLines, c.dir);
        column.nontext(c.rule, c.kind);
        split_secline_by_line(column.container);
        // The section that was there keeps the upper lines, and the rest goes into a new one right
        // behind it.
        EXPECT_EQ(count_nodes(text->line_head), c.first);
        EXPECT_EQ(text->next ? count_nodes(text->next->line_head) : 0, c.second);
    }
    Column column;  // vertical lines run from right to left
    // Here the original section keeps the left line, which is the last one read, and the line on
    // the right goes into the new section. Code that walks on from a cut can't take the next
    // section for the later text.
    const SectionBlock* text = column.text({{140, 150, 100, 300}, {100, 110, 100, 300}}, kVertical);
    column.nontext({125, 126, 100, 300}, kVerticalRule);
    split_secline_by_line(column.container);
    EXPECT_EQ(text->x1, 110);
    EXPECT_EQ(text->next->x0, 140);
    EXPECT_EQ(column.container->text_tail, text->next);
}

// The result is 1 when the text is left as it was and 0 when the picture got lines. Taken lines
// remain among the container's texts, in a section of their own if others stay behind.
TEST(LineSplits, PicturesTakeTheLinesOnThem) {
    struct Case {
        const char* name;
        std::vector<Rect> lines;
        Rect picture;
        int stays, texts;
    };
    // Rows 145 to 150 are 6 of the last line's 11, enough for it to be taken. For the single line
    // of 201 columns, a picture from 190 covers 111 and takes it, one from 210 covers 91 and
    // doesn't.
    const Case cases[] = {
        {"last line on it", kLines, {50, 350, 145, 200}, 0, 2},
        {"first line on it", kLines, {50, 350, 50, 105}, 0, 2},
        {"all on it", kLines, {50, 350, 90, 200}, 0, 1},
        {"longer than the picture", kLines, {120, 280, 90, 200}, 1, 1},
        {"one line, half covered", {kLines[0]}, {190, 500, 90, 200}, 0, 1},
        {"one line, less covered", {kLines[0]}, {210, 500, 90, 200}, 1, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* text = column.text(c.lines);
        column.nontext(c.picture, kPicture);
        EXPECT_EQ(split_secline_by_pic(column.container->nt_head, text, column.container), c.stays);
        EXPECT_EQ(column.texts(), c.texts);
        // Whatever the cut, each line has to be found in one of the sections.
        int lines = 0;
        for (const SectionBlock* s = column.container->text_head; s != nullptr; s = s->next)
            lines += count_nodes(s->line_head);
        EXPECT_EQ(lines, c.lines.size());
    }
}

// A line's marks are blocks of one line.
SectionBlock* marks(Column& column, const std::vector<Rect>& blocks, int flags) {
    // The text starts with one line that holds the first block, and the others are added to that
    // same line.
    SectionBlock* section = column.text({blocks[0]});
    for (size_t i = 1; i < blocks.size(); i++)
        append_node(section->line_head->blocks(), test::block(blocks[i], kText));
    // Blocks added by hand don't change the line's rectangle, so it is matched to each of them
    // here. The section comes after that, as it is set up from its line.
    for (RectBlock* b = section->line_head->first_block; b != nullptr; b = b->next) {
        b->flags = static_cast<uint16_t>(flags);
        compare_rect_erect(*b, *section->line_head);
    }
    reconfigure_sec_of_line(section);
    return section;
}

TEST(DecorativeLines, BecomeNoise) {
    struct Case {
        const char* name;
        std::vector<Rect> blocks;
        int flags, noise;
    };
    // The stroke is 501 columns long, the short one 66. The number of blocks counts too: three
    // side by side are still dashes and four are words, while upright two pass and three don't.
    // The flag kTinyParts alone saves a line that would be noise otherwise.
    const Case cases[] = {
        {"stroke", {{100, 600, 100, 103}}, 0, 1},
        {"short stroke", {{100, 165, 100, 103}}, 0, 0},
        {"dotted piece", {{100, 600, 100, 103}}, kTinyParts, 0},
        {"dashes", {{100, 200, 100, 103}, {210, 400, 100, 103}, {410, 600, 100, 103}}, 0, 1},
        {"words",
         {{100, 200, 100, 103}, {210, 300, 100, 103}, {310, 400, 100, 103}, {410, 600, 100, 103}},
         0,
         0},
        {"upright dashes", {{100, 103, 100, 200}, {100, 103, 210, 600}}, 0, 1},
        {"upright words", {{100, 103, 100, 200}, {100, 103, 210, 400}, {100, 103, 410, 600}}, 0, 0},
        {"low letters", {{100, 140, 100, 106}, {142, 180, 100, 106}}, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        marks(column, c.blocks, c.flags);
        check_decorative_line(column.container);
        EXPECT_EQ(column.texts(), 1 - c.noise);
        // Noise leaves the texts and turns up among the container's nontexts. For a line that
        // stays there is no such section to look at.
        if (c.noise) {
            EXPECT_EQ(column.container->nt_head->kind, kNoise);
        }
    }
}

// A stroke whose pieces were taken for the lines of vertical writing.
TEST(DecorativeLines, GetLinesAlongTheirLongSide) {
    // The two pieces lie end to end over 501 columns and only 4 rows, so as vertical lines each
    // would be far wider than long. Both have to be found again below the one block of the noise.
    Column column;
    column.text({{401, 600, 100, 103}, {100, 400, 100, 103}}, kVertical);
    check_decorative_line(column.container);
    EXPECT_EQ(column.texts(), 0);
    EXPECT_EQ(count_block(column.container->nt_head->block_head->text_head), 2);
}

}  // namespace
}  // namespace nuv::layout
