// Small text and its neighbours. An inch is 100 map pixels, a character 10.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

// Lays out small pages by coordinates and checks what becomes of their text. Page::join runs
// combine_textsection on a container filled through text() and nontext(), after which the tests
// read the container's text and non-text lists to see whether a section stayed, merged, became a
// title or moved under a picture or rule. The corner tests skip the joining and ask the corner
// functions directly about a picture and a text. A Rect is written x0, x1, y0, y1 with inclusive
// ends, so these four lines are 11 high with 4 blank rows between them.
const std::vector<Rect> kParagraph = {
    {100, 400, 300, 310}, {100, 400, 315, 325}, {100, 400, 330, 340}, {100, 400, 345, 355}};

/// A container of its own block, with characters of the usual size.
struct Page : Column {
    // The sizes are in tenths of a pixel: 100 stands for the character of 10. The one block is
    // both head and tail, so the chain is complete.
    Page() {
        copy_rect_erect({0, 799, 0, 799}, *container);
        container->block_head = container->block_tail = bm_block_rect();
        container->block_head->text_h10 = container->block_head->text_w10 = 100;
    }
    void join() { combine_textsection(container, container->block_head); }
};

// The piece at 406 shares the rows of the second line and starts 6 past its end, so it joins and
// moves x1 to 440. The text at 365 starts 10 below the last line, twice the 5 between lines, and
// stays.
TEST(TextJoining, ContinuesLinesButNotColumns) {
    Page page;
    page.text(kParagraph);
    page.text({{406, 440, 315, 325}});  // the end of the second line
    const SectionBlock* below = page.text({{100, 300, 365, 375}});
    page.join();
    EXPECT_EQ(page.texts(), 2);
    EXPECT_EQ(page.container->text_head->x1, 440);
    // One line still, so this section took nothing from the paragraph.
    EXPECT_EQ(below->line_head, below->line_tail);
}

TEST(TextJoining, MergesTextThatInterlocks) {
    Page page;
    page.text(kParagraph);
    // Rows 312 to 328 cover the second line and reach into the gaps on both sides of it, without
    // touching lines one and three.
    page.text({{150, 250, 312, 328}});
    page.join();
    EXPECT_EQ(page.texts(), 1);
}

// The small section stays, being the upper one, and the last text of the list joins it.
TEST(TextJoining, TakesTheLastTextIn) {
    Page page;
    page.text({{100, 400, 100, 110}, {100, 400, 115, 125}});
    page.text({{100, 130, 299, 309}, {100, 130, 314, 324}});
    // Starts 4 to the right of the second text and one row lower, which makes the second text the
    // upper one.
    page.text({{134, 170, 300, 310}, {134, 170, 315, 325}});
    page.join();
    ASSERT_EQ(page.texts(), 2);
    EXPECT_EQ(page.container->text_head->y0, 100);
    EXPECT_EQ(page.container->text_tail->x1, 170);
}

// kStays and kTitled both leave the section in the container's text list and differ in its kind;
// with kCaptionOf it leaves that list.
enum Fate { kStays, kTitled, kCaptionOf, kPartOf };

TEST(TextJoining, BelongsToWhatIsNear) {
    struct Case {
        const char* name;
        Rect text, other;
        int kind;
        Rect beside;  // more text; none: all 0
        Fate fate;
    };
    const Rect picture = {200, 400, 200, 400};
    // Distances count from the picture's edges at 200 and 400: text at 405 is near enough for a
    // caption, at 411 no longer. Text from 180 to 420 is longer than the picture and becomes a
    // title only above a picture, not above a table.
    const Case cases[] = {
        {"below a picture", {220, 380, 405, 415}, picture, kPicture, {}, kCaptionOf},
        {"one of two below it",
         {220, 280, 405, 415},
         picture,
         kPicture,
         {310, 390, 405, 415},
         kStays},
        {"far below it", {220, 380, 411, 421}, picture, kPicture, {}, kStays},
        {"above, and longer", {180, 420, 185, 195}, picture, kPicture, {}, kTitled},
        {"below, and longer", {180, 420, 405, 415}, picture, kPicture, {}, kStays},
        {"below a table", {220, 380, 405, 415}, picture, kTable, {}, kCaptionOf},
        {"above a table, and longer", {180, 420, 185, 195}, picture, kTable, {}, kStays},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Page page;
        SectionBlock* text = page.text({c.text});
        if (c.beside.x1 != 0) page.text({c.beside});
        page.nontext(c.other, c.kind);
        page.join();
        EXPECT_EQ(text->kind, c.fate == kTitled ? kTitle : kText);
        EXPECT_EQ(page.container->text_head == nullptr, c.fate == kCaptionOf);
        EXPECT_EQ((text->sflags & kCaption) != 0, c.fate == kCaptionOf);
        if (c.fate == kCaptionOf) {
            EXPECT_EQ(page.container->nt_head->text_head, text);
        }
    }
}

// A thin stroke beside a rule made of parts is one of them.
TEST(TextJoining, PieceOfARule) {
    Page page;
    RectBlock* rule = page.nontext({100, 300, 200, 202}, kHorizontalRule);
    append_node(rule->texts(), test::block({100, 300, 200, 202}, kText));
    // Begins 5 past the rule's end and is one row thicker. The section itself moves to the
    // non-text list, so the pointer stays good for the checks.
    const SectionBlock* stroke = page.text({{305, 330, 200, 203}});
    page.join();
    EXPECT_EQ(page.texts(), 0);
    EXPECT_EQ(stroke->kind, kHorizontalRule);
    EXPECT_EQ(page.container->nt_tail, stroke);
}

TEST(Corners, InitialsStandBesideTheFirstLines) {
    struct Case {
        const char* name;
        Rect picture;
        int corner;
    };
    // The first line starts at x 100, y 300. A picture left of it counts when level with that line
    // or higher, but not when it starts at 315 with the second line.
    const Case cases[] = {{"initial", {70, 95, 300, 325}, 1},
                          {"in the line", {120, 140, 300, 325}, 0},
                          {"beside the second line", {70, 95, 315, 335}, 0},
                          {"above", {70, 95, 200, 220}, 1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext(c.picture, kPicture);
        EXPECT_EQ(left_upper_corner(column.container->nt_head, column.text(kParagraph)), c.corner);
    }
    Column column;  // vertical writing begins at the upper right
    // The first column is the right one, and it starts at 130, 30 lower than the next. The first
    // picture fills just that space; the second also reaches over x 365 to 380, where the next
    // column already begins.
    SectionBlock* text = column.text({{385, 400, 130, 300}, {365, 380, 100, 300}}, kVertical);
    column.nontext({385, 400, 100, 125}, kPicture);
    EXPECT_EQ(right_upper_corner(column.container->nt_head, text), 1);
    column.nontext({365, 400, 100, 125}, kPicture);
    EXPECT_EQ(right_upper_corner(column.container->nt_tail, text), 0);
}

}  // namespace
}  // namespace nuv::layout
