// Joining text of one column. An inch is 100 map pixels, a character 10.
#include <gtest/gtest.h>

#include <vector>

#include "layout/nodes/runs.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::block, test::Column;

// Ends at row 125 and column 300. The distances and edges in the cases below are measured from
// there.
const std::vector<Rect> kParagraph = {{100, 300, 100, 110}, {100, 300, 115, 125}};

// What lies between or beside the two texts. A case that leaves it empty gets kind 0, and nothing
// is added to the column.
struct Obstacle {
    Rect rect;
    int kind;  // 0: none
};

// Each case puts a second text near kParagraph and tells whether one call joins the two.
TEST(Combining, JoinsWhatFollowsInAColumn) {
    struct Case {
        const char* name;
        std::vector<Rect> second;
        Obstacle between;
        int merged;
    };
    const Case cases[] = {
        {"at the limit", {{100, 300, 155, 165}, {100, 300, 170, 180}}, {}, 1},
        {"too far", {{100, 300, 156, 166}, {100, 300, 171, 181}}, {}, 0},
        {"another column", {{301, 400, 130, 140}, {301, 400, 145, 155}}, {}, 0},
        {"beside each other", {{290, 400, 100, 110}, {290, 400, 115, 125}}, {}, 0},
        {"indented, near", {{141, 300, 134, 144}, {141, 300, 149, 159}}, {}, 1},
        {"indented", {{141, 300, 135, 145}, {141, 300, 150, 160}}, {}, 0},
        {"a page number", {{130, 144, 141, 151}}, {}, 0},
        {"a short last line", {{130, 145, 141, 151}}, {}, 1},
        {"picture", {{100, 300, 150, 160}}, {{150, 200, 130, 145}, kPicture}, 0},
        {"title", {{100, 300, 150, 160}}, {{150, 200, 130, 145}, kTitle}, 0},
        {"picture beside", {{100, 300, 150, 160}}, {{301, 350, 130, 145}, kPicture}, 1},
        {"rule beside the first", {{100, 300, 150, 160}}, {{310, 311, 90, 130}, kVerticalRule}, 0},
        {"rule beside both", {{100, 300, 150, 160}}, {{310, 311, 90, 170}, kVerticalRule}, 1},
        {"short rule", {{100, 300, 150, 160}}, {{310, 311, 115, 130}, kVerticalRule}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.text(c.second);  // the order in the list doesn't matter
        // The upper text is added last, yet it is the one that has to take over the lines of the
        // other.
        SectionBlock* first = column.text(kParagraph);
        if (c.between.kind != 0) column.nontext(c.between.rect, c.between.kind);
        EXPECT_EQ(final_combine(column.container, 30, 30), c.merged);
        EXPECT_EQ(column.texts(), c.merged ? 1 : 2);
        // Counted on the upper section itself, so a join that kept the lower section instead would
        // fail here.
        EXPECT_EQ(count_nodes(first->line_head), c.merged ? 2 + c.second.size() : 2);
        // A second call finds nothing more to do, whether or not the first one joined.
        EXPECT_EQ(final_combine(column.container, 30, 30), 0);
    }
}

// They are no pieces side by side. A large letter above may reach into them.
TEST(Combining, JoinsLinesOfOneLengthThatOverlap) {
    // The second text begins at row 128, above the end of the first at 138. With x0 at 100 its
    // upper line is as long as those above and the texts join. With 290 that line is a short piece
    // at the right end and they stay apart.
    for (const int16_t x0 : {100, 290}) {
        Column column;
        column.text({{100, 300, 100, 118}, {100, 300, 120, 138}});
        column.text({{x0, 300, 128, 146}, {x0, 300, 150, 160}});
        EXPECT_EQ(final_combine(column.container, 30, 30), x0 == 100);
    }
}

// The outer texts are 35 rows apart, from 125 to 160, which the limit of 50 would allow. It is the
// vertical text in rows 130 to 155 that keeps them separate, and it joins neither of them.
TEST(Combining, NeverJoinsOverOtherText) {
    Column column;
    column.text(kParagraph);
    column.text({{150, 250, 130, 140}, {150, 250, 145, 155}}, kVertical);
    column.text({{100, 300, 160, 170}, {100, 300, 175, 185}});
    EXPECT_EQ(final_combine(column.container, 50, 50), 0);
}

// Two pieces of vertical writing; a rule above them may head just one.
TEST(Combining, VerticalWritingRunsFromRightToLeft) {
    struct Case {
        Rect rule;
        int merged;
    };
    // The right piece covers columns 200 to 225, the left one 160 to 185. A rule from 190 stands
    // over the right piece only and parts them, one from 150 spans both and doesn't. The third is
    // the first moved up by 20 rows, to 39 above the text, where it no longer counts.
    for (const Case& c :
         {Case{{190, 235, 80, 81}, 0}, Case{{150, 235, 80, 81}, 1}, Case{{190, 235, 60, 61}, 1}}) {
        Column column;
        column.text({{215, 225, 100, 300}, {200, 210, 100, 300}}, kVertical);
        column.text({{175, 185, 100, 300}, {160, 170, 100, 300}}, kVertical);
        column.nontext(c.rule, kHorizontalRule);
        EXPECT_EQ(final_combine(column.container, 30, 30), c.merged);
        if (!c.merged) continue;
        EXPECT_EQ(column.container->text_head->dir, kVertical);
        // The first line is still the rightmost one, so the left piece was put behind the right
        // one.
        EXPECT_EQ(column.container->text_head->line_head->x1, 225);
    }
}

// Where tables are sought a narrow entry keeps its distance.
TEST(Combining, LeavesTableEntriesApart) {
    // The entries are 35 rows apart with a limit of 50, so distance alone would join them. Only
    // the mode differs between the two rounds.
    for (const uint32_t mode : {0u, kTableStages1}) {
        Column column;
        settings.spm_flag = mode;
        column.text({{100, 115, 100, 110}});
        column.text({{100, 115, 145, 155}});
        EXPECT_EQ(final_combine(column.container, 50, 50), mode == 0);
    }
}

// The line's rows, 112 to 118, run from the gap between the paragraph's lines into the second of
// them. What decides is whether it shares columns with the paragraph: from 290 it does, from 301
// it doesn't.
TEST(Combining, PutsSingleLinesIntoTheTextAround) {
    struct Case {
        const char* name;
        Rect line;
        int merged;
    };
    const Case cases[] = {{"inside", {150, 200, 112, 118}, 1},
                          {"over the edge", {290, 340, 112, 118}, 1},
                          {"beside", {301, 340, 112, 118}, 0}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.text({c.line});
        SectionBlock* paragraph = column.text(kParagraph);
        EXPECT_EQ(final_combine(column.container, 20, 20), c.merged);
        EXPECT_EQ(column.texts(), c.merged ? 1 : 2);
        // Pieces are counted, not lines, so it doesn't matter whether the new piece gets a line of
        // its own or goes into one that is there. The paragraph has to be the section that
        // remains, although it comes second in the list.
        int pieces = 0;
        for_each_piece(paragraph, [&](const RectBlock*) { pieces++; });
        EXPECT_EQ(pieces, 2 + c.merged);
    }
}

// Start edges may differ by up to 25, the limit passed: 125 against 100 joins, 126 doesn't. The
// texts are 15 rows apart in each case. The undecided one has the very same edge and stays
// separate for its direction alone.
TEST(Combining, SameTextSharesItsStartEdge) {
    struct Case {
        const char* name;
        int x0, dir;
        bool half_table;
        int sections;
    };
    const Case cases[] = {{"aligned", 125, kHorizontal, false, 1},
                          {"indented", 126, kHorizontal, false, 2},
                          {"undecided", 100, kUndecided, false, 2},
                          {"broken table between", 100, kHorizontal, true, 2}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        const int16_t x0 = static_cast<int16_t>(c.x0);
        column.text(kParagraph);
        column.text({{x0, 300, 140, 150}, {x0, 300, 155, 165}}, c.dir);
        // The part fills rows 130 to 135, between the end of the first text at 125 and the start
        // of the second at 140, and it meets them in column 300. It hangs below the table and not
        // in the container's own list, so it is found only by looking into the broken table.
        if (c.half_table) {  // its own ink lies elsewhere, a part of it here
            RectBlock* table = column.nontext({300, 400, 130, 400}, kTable);
            table->runs = new_runs(table->height);
            table->flags |= kBrokenTable;
            RectBlock* part = block({300, 350, 130, 135}, kPicture);
            append_node(part->texts(), block({300, 350, 130, 135}, kText));
            append_node(table->nontexts(), part);
        }
        combine_same_text(column.container, 25, 25);
        EXPECT_EQ(column.texts(), c.sections);
    }
}

}  // namespace
}  // namespace nuv::layout
