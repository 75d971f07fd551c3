// Text that overlaps, and short rules that belong to text.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

// Follows the next links through the whole list and counts the pieces of each section, so an empty
// list gives 0. The merge tests use it to show that sections were joined without losing or
// doubling a piece.
int blocks_in(const SectionBlock* list) {
    int blocks = 0;
    for (const SectionBlock* s = list; s != nullptr; s = s->next)
        for_each_piece(s, [&](const RectBlock*) { blocks++; });
    return blocks;
}

// A white river parts a paragraph into two pieces that interlock.
const std::vector<Rect> kLeft = {{100, 180, 100, 110}, {100, 220, 115, 125}},
                        kRight = {{200, 300, 100, 110}, {240, 300, 115, 125}};

// The boxes of kLeft and kRight overlap in columns 200 to 220, yet no line of one touches a line
// of the other: the upper lines end at 180 and start at 200, the lower ones end at 220 and start
// at 240. The merge has to come from the outlines of the whole sections. With only the upper left
// line the boxes stay apart, and two texts remain.
TEST(LittleSkew, MergesTextThatOverlaps) {
    struct Case {
        const char* name;
        std::vector<Rect> left;
        int dir;
        Rect other;
        int other_kind;  // 0: none
        // Text sections left afterwards. The 4 of the last case are the two lines of each side,
        // every line a section of its own.
        int texts;
    };
    // Fits the white gap of the upper lines, columns 181 to 199, so it touches no text itself.
    const Rect between = {184, 196, 100, 108};
    const Case cases[] = {
        {"interlocked", kLeft, kHorizontal, {}, 0, 1},
        {"beside each other", {kLeft[0]}, kHorizontal, {}, 0, 2},
        {"undecided over a picture", kLeft, kUndecided, between, kPicture, 1},
        {"a rule with text on it", kLeft, kHorizontal, between, kHorizontalRule | kMaterialBefore,
         1},
        // Cut into lines.
        {"picture between", kLeft, kHorizontal, between, kPicture, 4},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.text(c.left, c.dir);
        column.text(kRight);
        if (c.other_kind != 0) column.nontext(c.other, c.other_kind);
        combine_littleskew(column.container);
        EXPECT_EQ(column.texts(), c.texts);
        // Both lists are counted because a piece may change from one to the other. With a picture
        // the sum is 2 + 2 + 1 = 5, whether the texts were joined or cut.
        EXPECT_EQ(blocks_in(column.container->text_head) + blocks_in(column.container->nt_head),
                  c.left.size() + kRight.size() + (c.other_kind != 0));
    }
}

// The first text misses the third by one row, 119 against 120, and lies far to the right of the
// second. The second and third overlap in columns 190 to 200 and rows 120 to 125. Joined, they
// cover 100 to 500 by 100 to 140, which encloses the first, so a grown section must be compared
// again with those it missed before.
TEST(LittleSkew, GrownTextReachesOthers) {
    Column column;
    column.text({{400, 450, 109, 119}});  // touched only by what the other two make together
    column.text({{100, 200, 100, 110}, {100, 200, 115, 125}});
    column.text({{190, 300, 120, 130}, {300, 500, 130, 140}});
    combine_littleskew(column.container);
    ASSERT_EQ(column.texts(), 1);
    EXPECT_EQ(blocks_in(column.container->text_head), 5);
}

// A column that runs around a pull quote. Its lines go apart, but none of them takes the quote.
TEST(LittleSkew, TextKeepsOutOfTextItWrapsAround) {
    Column column;
    // The box of these lines reaches to column 300 and covers part of the quote, but the short
    // lines end at 150, before its left edge at 180, and the long one starts at row 140, below its
    // last row 120.
    column.text({{100, 150, 100, 110}, {100, 150, 115, 125}, {100, 300, 140, 150}});
    const SectionBlock* quote = column.text({{180, 400, 105, 120}});
    combine_littleskew(column.container);
    // Three single lines and the quote.
    EXPECT_EQ(column.texts(), 4);
    EXPECT_EQ(quote->x0, 180);
    EXPECT_EQ(quote->x1, 400);
}

TEST(LittleSkew, TitlesJoinWhatTheyLieOn) {
    struct Case {
        const char* name;
        std::vector<Rect> text;
        std::vector<Rect> titles;
        // What remains besides the text added elsewhere: text sections, then nontext sections.
        int texts, others;
    };
    // The title at rows 90 to 104 overlaps the text, which starts at row 100. The one that ends at
    // row 99 only borders on it and stays apart. The two titles that join share columns 290 to 300
    // and rows 310 to 320.
    const Case cases[] = {
        {"several lines take the title", kLeft, {{150, 300, 90, 104}}, 1, 0},
        {"a title takes single lines", {kLeft[0]}, {{150, 300, 90, 104}}, 0, 1},
        {"titles join", {kLeft[0]}, {{150, 300, 300, 320}, {290, 400, 310, 330}}, 1, 1},
        {"apart", kLeft, {{150, 300, 80, 99}}, 1, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.text(c.text);
        // Keeps one section in the text list even when a title takes the only other text, hence
        // the + 1 in the counts below.
        column.text({{100, 200, 500, 510}});  // elsewhere
        for (const Rect& title : c.titles)
            column.nontext(title, kTitle);
        combine_littleskew(column.container);
        EXPECT_EQ(column.texts(), c.texts + 1);
        EXPECT_EQ(count_section(column.container->nt_head), c.others);
        EXPECT_EQ(blocks_in(column.container->text_head) + blocks_in(column.container->nt_head),
                  c.text.size() + c.titles.size() + 1);
    }
}

// The sections cover columns 100 to 300 and rows 100 to 160 together, with columns 201 to 219 and
// rows 131 to 139 free between them. A gap must run the full length of that range: one that starts
// at row 101 or ends at column 299 fails. So does one at column 199, which is still inside the
// first section.
TEST(LittleSkew, GapMustSpanBothSections) {
    struct Case {
        // 1 looks for an upright gap, 0 for one that lies across; 2 finds none, even with a gap
        // that satisfies 1.
        int direction;
        Rect gap;
        int kind, separated;
    };
    const Case cases[] = {
        {1, {210, 210, 100, 160}, 1, 1}, {1, {210, 210, 101, 160}, 1, 0},
        {1, {199, 199, 100, 160}, 1, 0}, {1, {210, 210, 100, 160}, 0, 0},
        {0, {100, 300, 135, 135}, 0, 1}, {0, {100, 299, 135, 135}, 0, 0},
        {2, {210, 210, 100, 160}, 1, 0},
    };
    for (const Case& c : cases) {
        Column column;
        const SectionBlock* a = column.text({{100, 200, 100, 130}});
        const SectionBlock* b = column.text({{220, 300, 140, 160}});
        LineGap gap{};
        // Sets only the four edges that LineGap inherits from Rect; the other fields keep their
        // initial values.
        static_cast<Rect&>(gap) = c.gap;
        gap.kind = static_cast<uint8_t>(c.kind);
        column.container->block_head = bm_block_rect();
        column.container->block_head->gap_head = &gap;
        EXPECT_EQ(line_gap_between(c.direction, a, b, column.container), c.separated);
        // The answer must not depend on which section is named first.
        EXPECT_EQ(line_gap_between(c.direction, b, a, column.container), c.separated);
    }
}

// The text ends at row 125 and column 300, so the underline at row 126 and the side line at column
// 301 follow without a free pixel. One free row is too much for the long rule, but a short one
// still joins if more text follows below.
TEST(LittleLines, JoinTheirText) {
    struct Case {
        const char* name;
        Rect rule;
        int kind, dir;
        bool text_below;
        // Serves as truth value and as number: 1 means that the nontext list is empty and the text
        // has 2 + 1 pieces.
        int joined;
    };
    const Case cases[] = {
        {"underline", {100, 300, 126, 127}, kHorizontalRule, kHorizontal, false, 1},
        {"a row too low", {100, 300, 127, 128}, kHorizontalRule, kHorizontal, true, 0},
        {"short, last of the text", {150, 200, 127, 128}, kHorizontalRule, kHorizontal, false, 0},
        {"short, text goes on", {150, 200, 127, 128}, kHorizontalRule, kHorizontal, true, 1},
        {"thick slant", {150, 200, 112, 121}, kSlantedWide, kHorizontal, false, 0},
        {"stroke in the text", {150, 151, 101, 120}, kVerticalRule, kHorizontal, false, 1},
        {"side line", {301, 302, 100, 125}, kVerticalRule, kVertical, false, 1},
        {"side line of other writing", {301, 302, 100, 125}, kVerticalRule, kHorizontal, false, 0},
        {"wide rule on vertical text", {150, 190, 112, 113}, kHorizontalRule, kVertical, false, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 300, 115, 125}}, c.dir);
        if (c.text_below) column.text({{100, 300, 130, 140}});
        column.nontext(c.rule, c.kind);
        combine_littleline(column.container);
        EXPECT_EQ(column.container->nt_head == nullptr, c.joined);
        int pieces = 0;
        for_each_piece(text, [&](const RectBlock*) { pieces++; });
        EXPECT_EQ(pieces, 2 + c.joined);
    }
}

// The parts of a rule go into the text, and a rule with text on it inside noise is noise.
TEST(LittleLines, RulesMadeOfParts) {
    for (const bool noise : {false, true}) {
        Column column;
        SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 300, 115, 125}});
        const Rect place = noise ? Rect{400, 500, 300, 320} : Rect{100, 300, 126, 127};
        RectBlock* rule = column.nontext(place, noise ? kSlantedWide : kHorizontalRule);
        append_node(rule->texts(), test::block({place.x0, 150, place.y0, place.y1}, kText));
        append_node(rule->texts(), test::block({160, place.x1, place.y0, place.y1}, kText));
        // Taken while the rule's section is the only one in the list, so that it can be checked
        // after the noise is added.
        SectionBlock* section = column.container->nt_head;
        if (noise) column.nontext({390, 510, 290, 330}, kNoise);
        combine_littleline(column.container);
        int pieces = 0;
        for_each_piece(text, [&](const RectBlock*) { pieces++; });
        // Two lines and the two parts make 4; the rule taken as one piece would give 3. Inside the
        // noise the text keeps its own 2.
        EXPECT_EQ(pieces, noise ? 2 : 4);
        if (noise) {
            EXPECT_EQ(section->kind, kNoise);
        }
    }
}

}  // namespace
}  // namespace nuv::layout
