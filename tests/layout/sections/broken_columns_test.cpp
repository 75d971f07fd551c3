// Columns that grew in two pieces. An inch is 100 map pixels, a character 10, the page 800.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

/// Lines 15 rows apart.
std::vector<Rect> lines(int count, int x0, int x1, int y0 = 100, int step = 15) {
    // Each rectangle covers 11 rows, so the usual step of 15 leaves 4 free rows between lines.
    std::vector<Rect> rects;
    for (int i = 0; i < count; i++, y0 += step)
        rects.push_back({static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                         static_cast<int16_t>(y0), static_cast<int16_t>(y0 + 10)});
    return rects;
}
/// The same turned by 90 degrees, so that what was above is at the right.
std::vector<Rect> turned(std::vector<Rect> rects) {
    // Rows become columns counted from the right edge of the 800-pixel page: a line in rows 100 to
    // 110 lands in columns 689 to 699. y1 goes first so that x0 stays the smaller.
    for (Rect& r : rects)
        r = {static_cast<int16_t>(799 - r.y1), static_cast<int16_t>(799 - r.y0), r.x0, r.x1};
    return rects;
}

struct Case {
    const char* name;
    std::vector<Rect> left, right;
    std::vector<Rect> above;  // none: empty
    int ink;                  // kind of a section between the pieces and the text above
    int joined;
};

TEST(BrokenColumns, JoinsPiecesOfOneColumn) {
    const std::vector<Rect> wide = lines(1, 100, 600, 70), narrow = lines(1, 100, 300, 70);
    // Neighbouring cases lie on both sides of a limit. With the left piece ending at 180, single
    // lines join when the right one starts at 200 but not at 201; under the short heading the last
    // start that joins is 199, under the long one 185. In the last case the right lines are
    // shifted by 7 rows, about half a step.
    const Case cases[] = {
        {"single lines, near", lines(1, 100, 180), lines(1, 200, 280), {}, 0, 1},
        {"single lines, apart", lines(1, 100, 180), lines(1, 201, 280), {}, 0, 0},
        {"paragraphs alone", lines(5, 100, 180), lines(5, 190, 280), {}, 0, 0},
        {"under a short heading", lines(3, 100, 180), lines(3, 199, 280), narrow, 0, 1},
        {"gutter", lines(3, 100, 180), lines(3, 200, 280), narrow, 0, 0},
        {"rule below the heading", lines(3, 100, 180), lines(3, 199, 280), narrow, kHorizontalRule,
         0},
        {"under a long heading", lines(4, 100, 180), lines(4, 185, 280), wide, 0, 1},
        {"under a long heading, wider gap", lines(4, 100, 180), lines(4, 186, 280), wide, 0, 0},
        {"lines don't pair up", lines(4, 100, 180), lines(4, 185, 280, 107), wide, 0, 0},
    };
    for (const bool vertical : {false, true})
        for (const Case& c : cases) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(vertical);
            const auto place = [&](const std::vector<Rect>& r) { return vertical ? turned(r) : r; };
            const int dir = vertical ? kVertical : kHorizontal;
            Column column;
            copy_rect_erect({0, 799, 0, 799}, *column.container);
            column.text(place(c.left), dir);
            column.text(place(c.right), dir);
            if (!c.above.empty()) column.text(place(c.above), dir);
            // Rows 85 and 86 lie between the heading, which ends at 80, and the pieces, which
            // start at 100.
            if (c.ink != 0) column.nontext(place({{100, 300, 85, 86}})[0], c.ink);
            combine_broken_sec(column.container);
            // Two pieces, one more for a heading, one less for a join: under the short heading 2 +
            // 1 - 1 = 2.
            EXPECT_EQ(column.texts(), 2 + !c.above.empty() - c.joined);
        }
}

// Over the middle of the page a single line joins only when it stands beside inner lines.
TEST(BrokenColumns, SingleLineOverTheMiddle) {
    for (const bool inner : {false, true}) {
        Column column;
        copy_rect_erect({0, 799, 0, 799}, *column.container);
        column.text(lines(1, 100, 700, 70));
        column.text(lines(4, 100, 380));
        // Row 115 is the second of the four lines at the left, row 100 the first, which has no
        // line above it in the paragraph.
        column.text(lines(1, 430, 600, inner ? 115 : 100));
        combine_broken_sec(column.container);
        EXPECT_EQ(column.texts(), inner ? 2 : 3);
    }
}

TEST(BrokenColumns, TwoColumnsWithDifferentIndents) {
    Column column;
    SectionBlock* a = column.text(lines(6, 100, 390));
    SectionBlock* b = column.text(lines(6, 410, 700));
    // Lines in the same rows are not enough for a match: these columns are 20 apart and give 0 in
    // either order, while the narrow strip 5 away from a gives 1.
    EXPECT_EQ(line_align(a, b), 0);
    EXPECT_EQ(line_align(b, a), 0);
    SectionBlock* marginal = column.text(lines(6, 80, 95));
    EXPECT_EQ(line_align(marginal, a), 1);
}

}  // namespace
}  // namespace nuv::layout
