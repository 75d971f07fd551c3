// The passes that turn pieces into characters, one at a time.
#include "segment/adjust/passes.h"

#include <gtest/gtest.h>

#include <string>

#include "segment/adjust/pitch_cutting.h"
#include "segment/piece_edit.h"
#include "segment/text_page.h"

namespace nuv {
namespace {

/// A page that is all one line, drawn along x; for the vertical directions it is turned.
struct DrawnLine {
    // Builds the line by hand: one piece covers the whole page, and separate_and_replace splits it
    // at the blanks. Tests then run a single pass on it. Passes change the pieces, so each check
    // needs a DrawnLine of its own.
    DrawnLine(TextPage page, int direction, int width, int pitch, int pitch_mode = 0)
        : drawn(direction ? page.turned() : page) {
        SegOptions options{};
        options.direction = static_cast<uint8_t>(direction);
        options.strip_mode = 255;
        options.pitch_mode = static_cast<uint8_t>(pitch_mode);
        // An ASSERT would return from the function, which a constructor does not permit, so
        // failures are recorded and the setup goes on.
        EXPECT_EQ(segmenter.open(drawn, drawn.all(), options), 0);
        line = ocrAddLastLine(segmenter.area);
        OCRSeg_AddChar(line, drawn.all());
        EXPECT_EQ(separate_and_replace(line->first_piece, direction != 0), 0);
        find_line_info(line, direction != 0);
        // Set after find_line_info, so that the width and pitch given by the test stand whatever
        // that call stores.
        line->character_width = static_cast<int16_t>(width);
        line->character_pitch = static_cast<int16_t>(pitch);
    }

    /// Start, size and characters of each piece: "0+30 36+12:2/1".
    std::string pieces() const {
        const bool vertical = segmenter.area->vertical();
        std::string out;
        for (const CharArea* piece = line->first_piece; piece; piece = piece->next) {
            const Stretch span = along(*piece, vertical);
            // The size kept in the piece has to agree with its box after every edit by a pass.
            EXPECT_EQ(span.size(), piece->size);
            if (!out.empty()) out += ' ';
            out += std::to_string(span.start) + '+' + std::to_string(span.size());
            // One piece to one character, 1/1, is left out of the text. Pieces that no grouping
            // has numbered show as ":0/0".
            if (piece->num_from != 1 || piece->num_to != 1)
                out += ':' + std::to_string(piece->num_from) + '/' + std::to_string(piece->num_to);
        }
        return out;
    }

    // Declared ahead of the segmenter, so the page is built before it and destroyed after it.
    TextPage drawn;
    Segmenter segmenter;
    // The line that pieces() describes; a test may point it to another one.
    LineArea* line;
};

TEST(Grouping, FindsCharactersBetweenWholeOnes) {
    struct Case {
        std::string what;
        std::vector<std::pair<int, int>> drawn;  // start and size
        std::string expected;
        std::vector<int> directions = {0, 1, 2};
    };
    // Width 30 and pitch 36 decide the cases. Strokes at 36 and 55, each 11 wide, span 36 to 65,
    // just one character, hence 2/1 on both. Touching characters measure 36 + 30 = 66: directions
    // 0 and 2 cut after one width, leaving 30 and 36, while direction 1 cuts into halves of 33.
    const Case cases[] = {
        {"two strokes", {{0, 30}, {36, 11}, {55, 11}, {72, 30}}, "0+30 36+11:2/1 55+11:2/1 72+30"},
        {"two strokes at the start", {{0, 11}, {19, 11}, {36, 30}}, "0+11:2/1 19+11:2/1 36+30"},
        {"behind a wide blank",
         {{0, 30}, {108, 11}, {127, 11}, {144, 30}},
         "0+30 108+11:2/1 127+11:2/1 144+30",
         {0, 2}},
        {"two that touch", {{0, 30}, {36, 66}, {108, 30}}, "0+30 36+30 66+36 108+30", {0, 2}},
        {"two that touch", {{0, 30}, {36, 66}, {108, 30}}, "0+30 36+33 69+33 108+30", {1}},
    };
    for (const Case& test : cases) {
        for (const int direction : test.directions) {
            SCOPED_TRACE(test.what + ", direction " + std::to_string(direction));
            TextPage page(200, 40);
            for (const auto& [start, size] : test.drawn)
                page.fill({start, 5, size, 30});
            DrawnLine found(page, direction, 30, 36);
            // The conditional needs one common type, so the three passes must keep the same
            // signature.
            const auto group = direction == 0   ? hGroupingBlock
                               : direction == 1 ? vGroupingBlock
                                                : ocrvGroupingBlock_DIRFIND;
            EXPECT_EQ(group(found.line), 0);
            EXPECT_EQ(found.pieces(), test.expected);
        }
    }
}

TEST(Grouping, GoesOnAboveACutFromTheRear) {
    // The long piece is cut once, at the pitch; what is left above is a character of its own.
    TextPage page(200, 40);
    for (const auto& [start, size] : {std::pair{4, 30}, {46, 60}, {112, 30}})
        page.fill({start, 5, size, 30});
    DrawnLine found(page, 1, 30, 36);
    CharArea* first = found.line->first_piece;
    // The class is set directly, so the test does not depend on a pass that classifies.
    first->next->character_class = kClassVeryWide;
    // Counted back from the last piece, the cut falls at 112 - 36 = 76, which parts 46+60 into two
    // pieces of 30. The last piece itself is not numbered and stays 0/0.
    EXPECT_EQ(ocrvPitchFromRear(found.line, first, first->next, 6), 0);
    EXPECT_EQ(found.pieces(), "4+30 46+30 76+30 112+30:0/0");
}

TEST(Grouping, JoinsWhatSharesACell) {
    // Characters of one and two strokes, blank cells between them, and none that is whole
    for (const bool any_whole : {true, false}) {
        TextPage page(400, 40);
        std::string expected;
        // Cells 2, 3, 6 and 7 stay blank. Whole characters stand in 0, 4 and 8; in the second
        // round every cell holds two strokes, so no piece shows the full width.
        for (const int cell : {0, 1, 4, 5, 8}) {
            const int x = 10 + 36 * cell;
            const bool whole = any_whole && cell % 4 == 0;
            page.fill({x, 5, whole ? 30 : 9, 30});
            // Strokes of 9 at x and x + 15 end at x + 23, so a joined pair measures 24.
            if (!whole) page.fill({x + 15, 5, 9, 30});
            expected += (expected.empty() ? "" : " ") + std::to_string(x) + (whole ? "+30" : "+24");
        }
        DrawnLine found(page, 0, 30, 36, 1);
        EXPECT_EQ(hGroupingBlockFixedPitch(found.line), 0);
        // Levels the counts so that pieces() prints boxes alone; how the pass numbers them is not
        // tested here.
        for (CharArea* piece = found.line->first_piece; piece; piece = piece->next)
            piece->num_from = piece->num_to = 1;
        EXPECT_EQ(found.pieces(), expected);
    }
}

TEST(Ruby, BecomesALineOfItsOwn) {
    for (const int direction : {0, 1, 2}) {
        SCOPED_TRACE(direction);
        // Five characters; over the second and third stands ruby, and alone between the last two.
        TextPage page(240, 70);
        for (int i = 0; i < 5; i++)
            page.fill({10 + 40 * i, 30, 30, 30});
        // Columns 52 to 77 lie within the character at 50 to 79, so splitting along the line
        // cannot part them; the check has to use the white rows 20 to 29. The ruby at 121 to 128
        // stands over a blank between characters.
        page.fill({52, 8, 12, 12});
        page.fill({66, 8, 12, 12});
        page.fill({121, 8, 8, 12});
        DrawnLine found(page, direction, 30, 40);
        const auto check = direction == 0   ? hRubyCheck
                           : direction == 1 ? vRubyCheck
                                            : vRubyCheck_DIRFIND;
        EXPECT_EQ(check(found.line), 0);
        // The line handed in now holds the ruby, and the characters have moved to the line after
        // it.
        EXPECT_EQ(found.pieces(), "52+12:0/0 66+12:0/0 121+8:0/0");
        EXPECT_EQ(found.line->ruby, 1);
        EXPECT_EQ(found.line->thickness, 12);
        found.line = found.line->next;
        ASSERT_TRUE(found.line);
        EXPECT_EQ(found.pieces(), "10+30:0/0 50+30:0/0 90+30:0/0 130+30:0/0 170+30:0/0");
        EXPECT_EQ(found.line->thickness, 30);
        // The ruby line is directly in front of its characters and is the first of the area.
        EXPECT_EQ(OCRSetPrevLine(found.line), OCRSetTopLine(found.line));
    }
}

TEST(Frames, AreCutOffPieces) {
    for (const int direction : {0, 2}) {
        SCOPED_TRACE(direction);
        // A stroke of a frame holds two of the characters together, until they are cut at the
        // pitch.
        TextPage page(240, 80);
        for (int i = 0; i < 5; i++)
            page.fill({10 + 40 * i, 10, 30, 30});
        // The stroke spans columns 90 to 159, so the third and fourth characters come out as one
        // piece of 70, a pitch of 40 and a width of 30.
        page.fill({90, 58, 70, 4});
        DrawnLine found(page, direction, 30, 40);
        const auto trim = direction == 0 ? ocrhReduceFrame : ocrvReduceFrame_DIRFIND;
        // Grouping has to come first: it cuts the long piece, and the trim then works on single
        // characters.
        EXPECT_EQ((direction ? ocrvGroupingBlock_DIRFIND : hGroupingBlock)(found.line), 0);
        EXPECT_EQ(trim(found.line), kPassTrimmed);
        for (CharArea* piece = found.line->first_piece; piece; piece = piece->next)
            piece->num_from = piece->num_to = 1;
        // Only the stroke fills columns 120 to 129, so 130+30 shows that the box was fitted again
        // to the character's own ink.
        EXPECT_EQ(found.pieces(), "10+30 50+30 90+30 130+30 170+30");
        EXPECT_EQ(found.line->thickness, 30);
        // A second run finds nothing more to trim, and says so with 0.
        EXPECT_EQ(trim(found.line), 0);
    }
}

}  // namespace
}  // namespace nuv
