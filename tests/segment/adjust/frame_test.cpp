// Forms with one box to a character: slant, rules, and the characters' width and pitch.
#include "segment/adjust/frame_rules.h"

#include <gtest/gtest.h>

#include "segment/adjust/adjust.h"
#include "segment/piece_edit.h"
#include "segment/text_page.h"

namespace nuv {
namespace {

/// Eight cells of 60 pixels, with rules of 3. It moves down by one pixel for each `run` ones to the
/// right, and likewise to the left.
TextPage form(int run) {
    // The outer rules close at the corners: 8 * 60 + 3 = 483 across and 60 + 3 = 63 down, so the
    // last vertical rule fills columns 520 to 522, where the horizontal ones end.
    TextPage upright(620, 140);
    for (const int y : {30, 90})
        upright.fill({40, y, 483, 3});
    for (int i = 0; i <= 8; i++)
        upright.fill({40 + 60 * i, 30, 3, 63});
    for (int i = 0; i < 8; i++) {  // a stem and a bowl
        upright.fill({55 + 60 * i, 42, 8, 38});
        upright.fill({68 + 60 * i, 52, 22, 20});
    }
    // Returning here also keeps the divisions by `run` below from dividing by zero.
    if (run == 0) return upright;
    TextPage page(620, 140);
    for (int y = 0; y < page.height; y++) {
        for (int x = 0; x < page.width; x++) {
            // Looks up the source of each target pixel, so the shear leaves no holes. At run 40,
            // the pixel at x 80 takes its ink from two rows higher, and the one at y 80 from two
            // columns further right. A negative run tilts the other way.
            const int from_y = y - x / run, from_x = x + y / run;
            if (from_y >= 0 && from_y < page.height && from_x >= 0 && from_x < page.width &&
                upright.black(from_x, from_y)) {
                page.blacken(x, y);
            }
        }
    }
    return page;
}

TEST(Frames, SlantOfTheRules) {
    for (const bool bridge : {false, true}) {
        for (const int run : {0, 40, -40, 100}) {
            TextPage page = form(run);
            if (bridge) {  // a gap in the rules
                // Clears whole bytes at 200, 208, 216 and 224, which makes columns 200 to 231
                // white over the full height.
                for (int y = 0; y < page.height; y++)
                    for (int x = 200; x < 232; x += 8)
                        page.byte(x, y) = 0;
            }
            // The slant is the run to one pixel of fall. Level rules give no finite run; twice the
            // width of the box stands for them, here 984.
            const double found = ocrhGetFrameSlant(page.image(), {36, 20, 492, 90}, bridge);
            if (run == 0) {
                EXPECT_EQ(found, 2 * 492);
            } else {
                // Compares slopes, because equal errors in slope are very unequal in the run:
                // around 1/40 the tolerance admits about 36 to 45, around 1/100 about 77 to 143.
                // The sign has to match too.
                EXPECT_NEAR(1 / found, 1.0 / run, 0.003) << run;
            }
        }
        TextPage white(200, 100);
        // A white box counts as level, 2 * 200. One of only 8 rows gives no slant at all.
        EXPECT_EQ(ocrhGetFrameSlant(white.image(), {0, 0, 200, 100}, bridge), 400);
        EXPECT_EQ(ocrhGetFrameSlant(white.image(), {0, 0, 200, 8}, bridge), kNoFrameSlant);
    }
}

TEST(Frames, ColumnsOfTheVerticalRules) {
    for (const int run : {0, 40}) {
        for (const int percent : {0, 80}) {
            SCOPED_TRACE(std::to_string(run) + ' ' + std::to_string(percent));
            TextPage page = form(run);
            const FrameSearch search{63, 5, 0, percent, 20, false};
            // At run 40 the right end lies 520 / 40 = 13 pixels lower, so the box grows from 63
            // rows to 78. The level form passes 966 as its slant, twice the box width of 483.
            const AreaRect box{40, 30, 483, run ? 78 : 63};
            const FrameColumns found =
                ocrhGetFrameProject(page.image(), box, run ? run : 966, search);
            std::vector<int> rules;
            // With -2, a rule in column 0 still counts as a new one, since 0 > -1; starting from
            // -1 would lose it.
            int last = -2;
            for (size_t i = 0; i < found.rules.size() * 8; i++) {
                // The highest bit of a byte is its leftmost column, counted from the left edge of
                // the box; adding 40 gives the place on the page. Neighbouring columns make one
                // rule, noted by its first.
                if (!(found.rules[i / 8] >> (7 - i % 8) & 1)) continue;
                if (static_cast<int>(i) > last + 1) rules.push_back(static_cast<int>(i) + 40);
                last = static_cast<int>(i);
            }
            // Nine rules bound eight cells; a stem taken for a rule would raise the count. It must
            // be an ASSERT, as the loop below indexes nine entries.
            ASSERT_EQ(rules.size(), 9U);
            for (int i = 0; i < 9; i++)
                EXPECT_NEAR(rules[static_cast<size_t>(i)], 40 + 60 * i, run ? 4 : 1);
        }
    }
    TextPage white(200, 100);
    for (const int base : {0, 63, 90}) {
        const FrameSearch search{63, base, 0, 0, 20, true};
        const FrameColumns found =
            ocrhGetFrameProject(white.image(), {20, 20, 100, 63}, kNoFrameSlant, search);
        // The zeros take their number from the result, so this asks that no column is marked, not
        // how long the result is.
        EXPECT_EQ(found.rules, std::vector<uint8_t>(found.rules.size()));
    }
}

TEST(Frames, HorizontalRulesBecomeLines) {
    TextPage page = form(0);
    Segmenter segmenter;
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    // The pointer is fetched once and used after each later open(), so the test relies on the area
    // record staying where it is.
    SegArea* area = segmenter.area;
    EXPECT_EQ(ocrhGetFrameLineWidth(area, {30, 20, 500, 84}, 1000, false), 0);
    ASSERT_TRUE(area->first_line && area->first_line->next);
    EXPECT_NEAR(area->first_line->position, 30, 1);
    EXPECT_NEAR(area->first_line->next->position, 90, 1);

    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    // This box ends at row 41 and holds the upper rule alone. The next one ends at row 24, above
    // both rules, and gives -1 instead of -2.
    EXPECT_EQ(ocrhGetFrameLineWidth(area, {30, 2, 500, 40}, 1000, false), -2);
    EXPECT_EQ(OCRSetLastLine(area), area->first_line);
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    EXPECT_EQ(ocrhGetFrameLineWidth(area, {30, 0, 500, 25}, 1000, true), -1);
    SegOptions vertical{};
    vertical.direction = 1;
    ASSERT_EQ(segmenter.open(page, page.all(), vertical), 0);
    EXPECT_EQ(ocrhGetFrameLineWidth(area, {30, 20, 500, 84}, 1000, false), -1);
    EXPECT_EQ(area->first_line, nullptr);
}

TEST(Frames, CharactersAreAsWideAsTheirCells) {
    TextPage page(620, 140);
    for (int i = 0; i < 8; i++) {
        page.fill({55 + 50 * i, 40, 10, 50});
        page.fill({72 + 50 * i, 40, 18, 50});
    }
    Segmenter segmenter;
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    LineArea* line = segmenter.next_line();
    ASSERT_TRUE(OCRGetAllCharPiece(line, 0));
    const std::vector<uint8_t> no_frames(620);
    EXPECT_EQ(OCRSeg_FindCharWidthFrame(line, no_frames.data(), 0), 0);
    // The strokes cover columns 55 to 64 and 72 to 89, so a character is 35 wide with its inner
    // blank, not 10 or 18.
    EXPECT_EQ(line->character_width, 35);
    EXPECT_EQ(OCRSeg_FindCharPitchIndividualFrame(line), 0);
    // Drawn at a pitch of 50; only the lower bound is fixed, as characters cannot stand closer
    // than they are wide.
    EXPECT_GE(line->character_pitch, 35);
}

}  // namespace
}  // namespace nuv
