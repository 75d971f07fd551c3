// Text at and on pictures.
#include <gtest/gtest.h>

#include "layout/sections/pictures/pictures.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;
using test::grid;

// Places text near, on and across pictures, runs one step of the picture analysis on the container
// and looks at where the text ended up. Text that a picture takes leaves the container's own list
// and hangs under the picture's section, so the tests count both lists. The container's nt_head is
// read after the step has run, because the step may put a group there.
const Rect kDrawing = {100, 400, 100, 300};

/// A line of letters with its top left corner at (x, y).
std::vector<Rect> letters(int x, int y, int count) {
    // Letters are 10 pixels wide with 4 free between them; 18 from x 120 end at 367, well within
    // the drawing's width.
    std::vector<Rect> line;
    for (int i = 0; i < count; i++) {
        const int left = x + 14 * i;
        line.push_back({static_cast<int16_t>(left), static_cast<int16_t>(left + 9),
                        static_cast<int16_t>(y), static_cast<int16_t>(y + 9)});
    }
    return line;
}

// What makes a line below a picture its caption is that something lies on the picture.
TEST(Captions, LinesAtADrawingJoinIt) {
    struct Case {
        const char* name;
        bool mark;  // a mark on the drawing
        int y;      // of the line
        int captions, texts, parts;
    };
    // The drawing ends at row 300. The mark goes in as a text, but is then counted among the
    // picture's parts, which is why no text is left over in the first case.
    const Case cases[] = {
        {"right below", true, 304, 1, 0, 2},
        {"nothing on the picture", false, 304, 0, 1, 0},
        {"too far below", true, 330, 0, 1, 2},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext(kDrawing, kPicture);
        if (c.mark) column.text({{200, 203, 200, 203}});
        column.lines({letters(120, c.y, 18)});
        square_picture_test(column.container);
        const SectionBlock* picture = column.container->nt_head;
        EXPECT_EQ(column.texts(), c.texts);
        EXPECT_EQ(count_section(picture->text_head), c.captions);
        EXPECT_EQ(count_section(picture->nt_head), c.parts);
        // Without a caption there is no text under the picture to look at.
        if (c.captions == 0) continue;
        EXPECT_TRUE(picture->text_head->sflags & kCaption);
        // The section's box has grown to take in the caption, here down to 304 + 9 = 313.
        EXPECT_EQ(picture->y1, c.y + 9);
    }
}

// A caption in two pieces with a wide space between them.
TEST(Captions, PiecesOfOneCaptionAreMerged) {
    Column column;
    column.nontext(kDrawing, kPicture);
    column.text({{200, 203, 200, 203}});
    column.lines({letters(110, 304, 8)});
    // The first piece ends at 217, so 18 columns are free before this one, against 4 between
    // letters.
    column.lines({letters(236, 304, 8)});
    square_picture_test(column.container);
    const SectionBlock* group = column.container->nt_head;
    ASSERT_EQ(count_section(group->text_head), 1);
    EXPECT_EQ(group->text_head->block_count, 16);
}

// The reading order leaves out small text that lies on a picture.
TEST(Captions, CaptionOfACrookedPhotographStandsBesideIt) {
    struct Case {
        const char* name;
        int kind;
        int slope;  // columns that the lower edge gains a row
        int relation;
    };
    const Case cases[] = {
        {"crooked photograph", kHalftone, 10, kNearPicture},
        {"straight photograph", kHalftone, 0, 1},
        {"drawing", kPicture, 10, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        const RectBlock* picture = column.nontext(kDrawing, c.kind);
        // Cuts a slanting corner off the lower left. The caption covers rows 188 to 197 and
        // columns 10 to 117 of the picture; at row 188 the ink already starts 10 * 18 = 180
        // columns further on, so the caption is inside the rectangle but beside the ink.
        for (int row = 170; row < picture->height; row++)
            picture->runs[row]->pairs()[0].start += static_cast<int16_t>(c.slope * (row - 170));
        column.lines({letters(110, 288, 8)});
        square_picture_test(column.container);
        const SectionBlock* group = column.container->nt_head;
        ASSERT_EQ(count_section(group->text_head), 1);
        EXPECT_EQ(group->text_head->sflags, c.relation);
    }
}

// Paragraphs that run over a picture's rectangle are no part of it.
TEST(Captions, RealTextStaysOut) {
    Column column;
    column.nontext(kDrawing, kPicture);
    std::vector<std::vector<Rect>> lines;
    // Just the first letter of each line, 390 to 399, lies over the drawing, which ends at 400.
    for (int i = 0; i < 8; i++)
        lines.push_back(letters(390, 120 + 15 * i, 20));
    column.lines(lines);
    square_picture_test(column.container);
    EXPECT_EQ(column.texts(), 1);
    EXPECT_EQ(column.container->nt_head->nt_head, nullptr);
}

// ---- small pictures

TEST(SmallPictures, ALetterTakenForAPictureJoinsItsText) {
    struct Case {
        const char* name;
        int indent;  // of the first two lines
        Rect picture;
        int pictures;
    };
    // The first picture touches letters of two lines and is as small as they are. The initial
    // stands in the space left by the indent of 24 and stays a picture, as does the large one.
    const Case cases[] = {
        {"between letters", 100, {236, 255, 95, 118}, 0},
        {"an initial", 124, {100, 121, 98, 120}, 1},
        {"a picture", 100, {236, 455, 95, 318}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.lines(
            {letters(c.indent, 100, 24), letters(c.indent, 115, 24), letters(100, 130, 24)});
        column.nontext(c.picture, kPicture);
        handle_smallpic_overlap(column.container);
        EXPECT_EQ(count_section(column.container->nt_head), c.pictures);
        ASSERT_EQ(column.texts(), 1);
        // Three lines of 24 letters make 72 blocks, and a picture that joins the text is the 73rd.
        EXPECT_EQ(column.container->text_head->block_count, 73 - c.pictures);
    }
}

TEST(SmallPictures, ALabelJoinsItsDrawing) {
    Column column;
    column.nontext(kDrawing, kPicture);
    column.lines({letters(150, 150, 8)});
    handle_smallpic_overlap(column.container);
    EXPECT_EQ(column.texts(), 0);
    const SectionBlock* group = column.container->nt_head;
    ASSERT_NE(group->text_head, nullptr);
    EXPECT_TRUE(group->text_head->sflags & kWithinPicture);
}

// The last words of two lines reach into a picture.
TEST(SmallPictures, PartTextThatReachesIn) {
    // Two lines that reach in are left whole; three are split in two texts.
    for (const int lines : {2, 3}) {
        Column column;
        std::vector<std::vector<Rect>> text(static_cast<size_t>(lines));
        for (int i = 0; i < lines; i++) {
            text[i] = letters(100, 100 + 15 * i, 10);
            for (const Rect& letter : letters(260, 100 + 15 * i, 3))
                text[i].push_back(letter);
        }
        column.lines(text);
        column.nontext({258, 350, 95, 200}, kPicture);
        text_split_by_smallpic(column.container);
        ASSERT_EQ(column.texts(), lines == 3 ? 2 : 1);
        if (lines != 3) continue;
        // The cut falls in the gap between the tenth letter, which ends at 235, and the words at
        // 260.
        EXPECT_EQ(column.container->text_head->x1, 235);
        EXPECT_EQ(column.container->text_tail->x0, 260);
        // The part split off must have lines of its own, not just a box.
        EXPECT_NE(column.container->text_tail->line_head, nullptr);
    }
}

}  // namespace
}  // namespace nuv::layout
