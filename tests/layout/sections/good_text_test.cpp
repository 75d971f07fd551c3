// What reads as text: the judgement of sections, and the slope of their lines.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/sections.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;
using test::grid;

// The result and the kPoorText tag are checked apart, because they don't go together: pieces of
// mixed sizes give 0 without the tag.
TEST(GoodText, TellsTextFromSpecksAndStrokes) {
    struct Case {
        const char* name;
        std::vector<std::vector<Rect>> lines;
        int kind, sflags;
        int expected;
        bool poor;
    };
    std::vector<Rect> mixed;  // half the pieces ten times as high as the others
    // Pieces 11 columns wide, in turn 61 and 6 rows high, all with their top at row 100.
    for (int16_t i = 0; i < 12; i++)
        mixed.push_back(
            {int16_t(100 + 20 * i), int16_t(110 + 20 * i), 100, int16_t(i % 2 ? 105 : 160)});
    const auto specks = grid(12, 1, 2, 8);
    // Two pairs differ in one thing only. The same specks give 1 instead of 0 once kNoiseLike is
    // set, and the same long word gives 0 and the tag when the section's kind is kPicture.
    const Case cases[] = {
        {"three lines",
         {{{100, 200, 100, 111}}, {{100, 200, 116, 127}}, {{100, 200, 132, 143}}},
         kText,
         0,
         1,
         false},
        {"specks", {specks}, kText, 0, 0, true},
        {"specks kept before", {specks}, kText, kNoiseLike, 1, false},
        {"rows of dots",
         {grid(20, 2, 3, 7, 100), grid(20, 2, 3, 7, 114), grid(20, 2, 3, 7, 128)},
         kText,
         0,
         2,
         false},
        {"a long word", {{{100, 150, 100, 108}}}, kText, 0, 1, false},
        {"the same as a picture", {{{100, 150, 100, 108}}}, kPicture, 0, 0, true},
        {"a line below letters of an axis",
         {{{100, 106, 80, 88}, {190, 196, 80, 88}}, {{110, 190, 100, 112}}},
         kText,
         0,
         1,
         false},
        {"a speck", {{{100, 102, 100, 102}, {104, 104, 100, 102}}}, kText, 0, 0, true},
        {"sizes of all kinds", {mixed}, kText, 0, 0, false},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* section = column.lines(c.lines);
        // Kind and flags are set after the lines are built, so that they are what the judgement
        // finds.
        section->kind = static_cast<uint16_t>(c.kind);
        section->sflags = static_cast<uint8_t>(c.sflags);
        EXPECT_EQ(good_textsec(section), c.expected);
        EXPECT_EQ((section->tags & kPoorText) != 0, c.poor);
    }
}

// The piece ends at column 108. A neighbour from 125 on the same rows is near enough, one from 150
// is too far, and one from row 112 is near but shares no row with it.
TEST(GoodText, SmallPiecesNeedTextBesideThem) {
    const struct {
        Rect other;
        int expected;
    } cases[] = {{{125, 200, 100, 110}, 1}, {{150, 200, 100, 110}, 0}, {{125, 200, 112, 122}, 0}};
    for (const auto& c : cases) {
        Column column;
        SectionBlock* comma = column.lines({{{100, 108, 100, 110}}});
        column.lines({{c.other}});
        EXPECT_EQ(good_textsec(comma), c.expected);
    }
}

TEST(LineSkew, FitsTheFeetOfTheBlocks) {
    // Each call of doc_skew writes here how many lines it used.
    int lines;
    {
        Column column;  // seven blocks, each a pixel higher than the one before it
        std::vector<Rect> rising;
        for (int16_t i = 0; i < 7; i++)
            rising.push_back(
                {int16_t(10 * i), int16_t(10 * i + 8), int16_t(90 - i), int16_t(100 - i)});
        column.lines({rising});
        // Rising to the right gives a positive value. The feet go up by one pixel in every 10
        // columns.
        EXPECT_EQ(doc_skew(column.container, &lines), 562);
        EXPECT_EQ(lines, 1);
    }
    for (const bool vertical : {false, true}) {
        Column column;  // a long line that falls by one in 50
        std::vector<Rect> falling;
        for (int16_t i = 0; i < 14; i++) {
            const Rect r = {int16_t(50 * i), int16_t(50 * i + 45), int16_t(100 + i),
                            int16_t(110 + i)};
            // Swapping the axes makes the line run downwards and drift to the right, by one column
            // in 50 rows.
            falling.push_back(vertical ? Rect{r.y0, r.y1, r.x0, r.x1} : r);
        }
        column.lines({falling}, vertical ? kVertical : kHorizontal);
        // One in 50 is an angle of about 1.146 degrees, so the value fits hundredths of a degree.
        // The swap of the axes turns the sign round.
        EXPECT_NEAR(doc_skew(column.container, &lines), vertical ? 114 : -114, 3);
    }
    Column column;
    column.lines({{{0, 50, 0, 10}}});  // too short to tell
    // Without a usable line the result is a value of its own rather than a slope of 0, and the
    // count is 0.
    EXPECT_EQ(doc_skew(column.container, &lines), kNoSkew);
    EXPECT_EQ(lines, 0);
}

}  // namespace
}  // namespace nuv::layout
