// The grade of a text section's lines, and the shape of rules.
#include <gtest/gtest.h>

#include <vector>

#include "layout/drawn_page.h"
#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/rule_shape.h"

namespace nuv::layout {
namespace {

using Sizes = std::vector<int>;  // the heights of a line's components

// Builds a text section under `container` from bare heights. Components are five columns wide with
// three blank columns between them. Those of one line share a top, so a shorter one ends higher.
// Tops of lines lie 100 apart, so heights must stay at 100 or less to keep lines from overlapping.
SectionBlock* text_of(SectionBlock* container, const std::vector<Sizes>& lines) {
    SectionBlock* section = new_section(container);
    section->kind = kText;
    section->dir = kHorizontal;
    int16_t top = 0;
    for (const Sizes& sizes : lines) {
        TextLine* line = bm_new<TextLine>();
        int16_t x = 0;
        for (const int height : sizes) {
            RectBlock* b = bm_block_rect();
            copy_rect_erect(
                {x, static_cast<int16_t>(x + 4), top, static_cast<int16_t>(top + height - 1)}, *b);
            x += 8;
            // Widens the line's own rectangle to take in the new component; appending the block
            // alone would leave the rectangle as it was.
            compare_erect(*b, *line);
            append_node(line->blocks(), b);
        }
        append_node(section->lines(), line);
        top += 100;
    }
    return section;
}

TEST(TextProperty, GradesHowEvenTheLinesAre) {
    // The same three lines recur in the cases about several lines, so there only the mix of good
    // and bad lines changes.
    const Sizes even = {12, 13, 12, 9, 12}, uneven = {12, 12, 60, 12}, specks = {2, 1, 2};
    const struct {
        const char* name;
        std::vector<Sizes> lines;
        int grade;
    } cases[] = {
        {"no lines", {}, 0},
        {"even line", {even}, 1},
        {"a few letters", {{12, 12, 12}}, 2},
        {"mostly specks", {{12, 2, 2, 12, 12, 2, 2}}, 3},
        {"specks", {specks}, 4},
        {"two sizes that match", {{25, 20}}, 2},
        {"two sizes that don't", {{25, 19}}, 4},
        {"a letter with its dot", {{12, 3}}, 2},
        {"a letter and specks further on", {{12, 3, 3, 3, 3}}, 4},
        {"even lines", {even, even, even}, 1},
        {"one bad line of three", {even, specks, even}, 1},
        {"two bad lines of three", {uneven, specks, even}, 4},
        {"single characters", {{12}, {12}, {12}}, 2},
    };
    const test::Arena arena;
    // `settings` is global, so values left by another test are wiped before the sizes for this one
    // are set.
    settings = {};
    settings.HSPOINTI = settings.VSPOINTI = 4;
    settings.HSFONT = settings.VSFONT = 16;
    settings.HSFONT15 = settings.VSFONT15 = 25;
    for (const auto& c : cases) {
        // A fresh tree for each case keeps earlier sections out of the grading, which starts at
        // the root and has to reach a section two levels down.
        SectionBlock *root = bm_sectionblock(), *frame = new_ntsection(root);
        SectionBlock* section = text_of(frame, c.lines);
        b6_set_text_property(root);
        // The grade is read from `skew`. The cases 25 with 20 and 25 with 19 sit on either side of
        // a limit: one point of height turns grade 2 into 4.
        EXPECT_EQ(section->skew, c.grade) << c.name;
    }
}

/// A rule two page pixels to the map pixel, `thick` wide, whose rows lean by `lean` columns each.
SectionBlock* rule(int kind, int rows, int thick, double lean) {
    RectBlock* b = bm_block_rect();
    SectionBlock* section = bm_sectionblock();
    b->runs = new_runs(rows);
    b->trace_y = static_cast<int16_t>(rows);
    // The horizontal bounds start inside out, so the first row replaces both. The vertical ones
    // are final, two page rows to each map row, and the zeros passed in the loop leave them alone.
    Rect box{INT16_MAX, 0, 0, static_cast<int16_t>(2 * rows - 1)};
    for (int i = 0; i < rows; i++) {
        // With a lean of 1, 100 rows start at 300, 302 and so on to 498; with -1 they run back to
        // 102.
        const int16_t x = static_cast<int16_t>(300 + 2 * i * lean);
        b->runs[i] = new_row(x, x + thick - 1);
        compare_rect({x, static_cast<int16_t>(x + thick - 1), 0, 0}, box);
    }
    copy_rect_erect(box, *section);
    section->kind = static_cast<uint16_t>(kind);
    section->block_head = section->block_tail = b;
    return section;
}

TEST(RuleShape, AngleAndThickness) {
    const test::Arena arena;
    const struct {
        int kind;
        double lean;
        int angle, thickness;
    } cases[] = {
        {kVerticalRule, 0, 90, 6},
        {kSlantedTall, 0, 90, 6},
        {kSlantedWide, 1, 44, 2},    // falls to the right
        {kSlantedWide, -1, 134, 2},  // to the left
    };
    for (const auto& c : cases) {
        const SectionBlock* section = rule(c.kind, 100, 6, c.lean);
        EXPECT_EQ(ComputeLineAngle(section), c.angle);
        // Takes the expected angle, not the computed one, so a wrong angle doesn't also upset the
        // thickness.
        EXPECT_EQ(ComputeLineThickness(section, c.angle), c.thickness);
    }

    SectionBlock* lying = rule(kHorizontalRule, 3, 400, 0);
    RectBlock* b = lying->block_head;
    b->trace_x = 200;
    b->col_runs = new_row(200);
    // `rule` fills in row runs only, so the column runs are set by hand. Column 15 is 31 long and
    // the others 6; the expected thickness of 3 shows that one stray column has no say.
    for (int i = 0; i < 200; i++)
        b->col_runs->pairs()[i] = {10, static_cast<int16_t>(i == 15 ? 40 : 15)};
    EXPECT_EQ(ComputeLineAngle(lying), 0);
    EXPECT_EQ(ComputeLineThickness(lying, 0), 3);
}

}  // namespace
}  // namespace nuv::layout
