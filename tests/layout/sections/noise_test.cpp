// Specks among the text: judged as noise, set aside, and given back.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;
using test::grid;

// Counts one section only and doesn't go on to its neighbours in the list.
int pieces_in(const SectionBlock* section) {
    int pieces = 0;
    for_each_piece(section, [&](const RectBlock*) { pieces++; });
    return pieces;
}

TEST(NoiseText, IsJudgedByItsTinyPieces) {
    // kFlagged leaves the section among the text and only sets kNoiseLike. kBecomesNoise changes
    // its kind and moves it to the nontext list.
    enum Fate { kStays, kFlagged, kBecomesNoise };
    std::vector<Rect> leader = grid(40, 1, 3, 6);  // a row of dots that ends at a tall letter
    leader.push_back({345, 355, 90, 110});
    std::vector<Rect> dirt;
    for (int i = 0; i < 60; i++) {
        // Steps that wrap around scatter the specks without a random generator, so each run sees
        // the same dirt. Speck 9 has 333 % 300 = 33 and 477 % 200 = 77 and lands at 133, 177. No
        // rows stay white between lines as they do in the strokes below.
        const int16_t x = int16_t(100 + i * 37 % 300), y = int16_t(100 + i * 53 % 200);
        dirt.push_back({x, int16_t(x + 2), y, int16_t(y + 2)});
    }
    std::vector<Rect> strokes;  // of eight lines of thin type
    for (int i = 0; i < 400; i++) {
        // Fifty strokes make a line, at five heights three rows apart. Stroke 57 is in the second
        // line: y = 100 + 25 + 2 * 3 = 131, x = 100 + 2109 % 251 = 201. A line fills at most 15
        // rows of its 25, so ten white rows part it from the next.
        const int16_t x = int16_t(100 + i * 37 % 251), y = int16_t(100 + 25 * (i / 50) + i % 5 * 3);
        strokes.push_back({x, int16_t(x + 2), y, int16_t(y + 2)});
    }
    std::vector<Rect> form;  // four questions, each with a dotted line to write on, slightly askew
    for (int row = 0; row < 4; row++) {
        const auto y = int16_t(100 + 30 * row);
        for (int16_t x = 100; x < 180; x += 16)
            form.push_back({x, int16_t(x + 9), y, int16_t(y + 9)});
        // Dots on each of the four lines, 106 in all against 20 letters. The tiny pieces are by
        // far the majority, and the form must still stay text.
        const int dots[] = {60, 12, 20, 14};
        for (int i = 0; i < dots[row]; i++) {
            const auto x = int16_t(190 + 4 * i);
            // The integer division makes the second half of a line one row lower than the first.
            // With 60 dots, 0 to 29 lie at y + 13 and 30 to 59 at y + 14.
            const auto top = int16_t(y + 13 + 2 * i / dots[row]);
            form.push_back({x, int16_t(x + 1), top, int16_t(top + 1)});
        }
    }
    std::vector<Rect> numbers = grid(1, 9, 9, 30);  // each with its point
    for (int16_t i = 0; i < 9; i++)
        numbers.push_back({112, 113, int16_t(107 + 30 * i), int16_t(108 + 30 * i)});
    const struct {
        const char* name;
        std::vector<Rect> pieces;
        // Puts a text line above and another below the section, so the same row of specks can be
        // judged with and without a paragraph around it.
        bool between_lines;
        Fate fate;
    } cases[] = {
        {"letters", grid(20, 1, 9, 12), false, kStays},
        {"a low row of specks", grid(20, 1, 3, 6), false, kBecomesNoise},
        {"the same inside a paragraph", grid(20, 1, 3, 6), true, kStays},
        {"the numbers of a list", numbers, false, kStays},
        {"a leader", leader, false, kFlagged},
        {"dirt all over", dirt, false, kBecomesNoise},
        {"lines of broken strokes", strokes, false, kStays},
        {"a form", form, false, kStays},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        if (c.between_lines) column.text({{100, 300, 85, 95}});
        SectionBlock* section = column.lines({c.pieces});
        if (c.between_lines) column.text({{100, 300, 108, 118}});
        copy_rect_erect(Rect{0, 799, 0, 799}, *column.container);
        detect_noise_text(column.container, 15, 1);
        EXPECT_EQ(section->kind, c.fate == kBecomesNoise ? kNoise : kText);
        EXPECT_EQ((section->sflags & kNoiseLike) != 0, c.fate == kFlagged);
        // The section itself must move, not a copy of it.
        EXPECT_EQ(column.container->nt_head, c.fate == kBecomesNoise ? section : nullptr);
        // Pieces that became noise hang as parts below the section's first block and are counted
        // there; otherwise they are still found as pieces of the section. No piece may be lost
        // either way.
        EXPECT_EQ(c.fate == kBecomesNoise ? count_block(section->block_head->text_head)
                                          : pieces_in(section),
                  c.pieces.size());
    }
}

// Dates, sums and numbered clauses are a third points. Crumbs of a picture differ in size.
TEST(NoiseText, ColumnsOfDatesAreNone) {
    // Each row has three letters and two points, so 40 of the 100 pieces are tiny in both rounds.
    // Only the height of the first letter differs: always 10 for the dates, growing from 5 to 24
    // for the crumbs.
    for (const bool crumbs : {false, true}) {
        Column column;
        copy_rect_erect(Rect{0, 799, 0, 799}, *column.container);
        SectionBlock* section = new_section(column.container);
        section->kind = kText;
        for (int row = 0; row < 20; row++) {
            // Places a piece by its left edge and size. All pieces of a row stand on the same
            // bottom row, y + 9, whatever their height.
            const auto add = [&](int x, int width, int height) {
                const int y = 100 + 30 * row;
                fadd_block_into_section(test::block({int16_t(x), int16_t(x + width - 1),
                                                     int16_t(y + 10 - height), int16_t(y + 9)},
                                                    kText),
                                        section);
            };
            add(100, 8, crumbs ? 5 + row : 10);
            add(110, 8, 10);
            // The points shift from row to row, here to 120, 124 or 128, so they form no straight
            // column, but they stay left of the next piece at 136.
            add(120 + row % 3 * 4, 2, 2);
            add(136, 14, 10);
            add(152 + row % 4 * 4, 2, 2);
        }
        reconfigure_section_of_block(section);
        detect_noise_text(column.container, 50, 0);
        // The only section either stays, giving 1, or leaves the text list, giving 0.
        EXPECT_EQ(column.texts(), !crumbs);
    }
}

// A speck is found before there are lines, and the text around it only later.
TEST(NoiseText, LoneSpecksComeBackIntoTheirText) {
    for (const bool inside : {true, false}) {
        Column column;
        // Column 150 is within the text added below, which spans 100 to 300; column 500 is far to
        // its right.
        const int16_t x = inside ? 150 : 500;
        SectionBlock* speck = new_section(column.container);
        speck->kind = kText;
        fadd_block_into_section(test::block({x, int16_t(x + 1), 130, 131}, kText), speck);
        detect_noise_text(column.container, 50, 0);
        EXPECT_EQ(column.texts(), 0);
        // A speck taken out of the text isn't thrown away: it waits in the global sectioning state
        // until smalliso_to_text looks for text around it.
        EXPECT_EQ(sectioning.first_del, speck);

        SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 300, 128, 138}});
        smalliso_to_text(column.container);
        EXPECT_EQ(column.texts(), 1);
        EXPECT_EQ(pieces_in(text), inside ? 3 : 2);
        // The state is global, and a speck that found no text could otherwise be met again in a
        // later round or test.
        sectioning = {};
    }
}

TEST(NoiseText, PixelsJoinTheNearestLine) {
    Column column;
    SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 300, 128, 138}});
    // Each dot holds the link to the next one, then x and y. The first is right of the text and
    // the last far below it. The middle one is 15 rows below the upper line but only 3 above the
    // lower, so it joins the lower line.
    SingleDot dots[] = {{&dots[1], 500, 105}, {&dots[2], 200, 125}, {nullptr, 210, 400}};
    settings.first_single = dots;
    single_pixel_to_text(column.container);
    const RectBlock* dot = text->line_tail->last_block;
    EXPECT_EQ(dot->x0, 200);
    EXPECT_EQ(dot->y0, 125);
    // The line grows upwards from row 128 to take in the pixel.
    EXPECT_EQ(text->line_tail->y0, 125);
    EXPECT_EQ(pieces_in(text), 3);
    EXPECT_EQ(dots[0].x, 500);
    // An x of -1 marks a pixel as used, which is why the second call adds nothing. The dot that
    // found no line keeps its place.
    EXPECT_EQ(dots[1].x, -1);
    single_pixel_to_text(column.container);
    EXPECT_EQ(pieces_in(text), 3);
}

TEST(RuleSplits, PartTextAtARuleAcrossIt) {
    const struct {
        Rect rule;
        int kind, split;
    } cases[] = {{{95, 305, 114, 115}, kHorizontalRule, 1},
                 {{150, 305, 114, 115}, kHorizontalRule, 0},  // not from side to side
                 {{95, 305, 100, 101}, kHorizontalRule, 0},   // nothing above it
                 {{200, 201, 95, 145}, kVerticalRule, 1}};
    for (const auto& c : cases) {
        Column column;
        SectionBlock* text = column.lines({{{100, 190, 102, 110}, {210, 300, 102, 110}},
                                           {{100, 190, 120, 130}, {210, 300, 120, 130}}});
        // Stretches the box over the rule, which would otherwise lie above it. The rule is now
        // inside the section, yet no piece lies above it, so there is nothing to part.
        if (c.rule.y0 == 100) text->y0 = 99;
        column.nontext(c.rule, c.kind);
        EXPECT_EQ(solidline_between(c.kind, text, column.container), c.split);
        // Must hold before text->next is followed below.
        ASSERT_EQ(column.texts(), 1 + c.split);
        if (!c.split) continue;
        // Both splits leave two pieces on each side: across they part the two lines, upright they
        // part the left pieces from the right ones at column 200.
        EXPECT_EQ(pieces_in(text), 2);
        EXPECT_EQ(pieces_in(text->next), 2);
        EXPECT_NE(text->next->line_head, nullptr);
    }
}

}  // namespace
}  // namespace nuv::layout
