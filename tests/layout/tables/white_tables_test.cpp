// Tables whose cells are holes of one large component.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "layout/tables/drawn_table.h"
#include "layout/tables/table_sides.h"
#include "layout/tables/tables.h"
#include "layout/tables/white_tables.h"

namespace nuv::layout {
namespace {

using test::AnalysedPage;
using test::draw_letters;
using test::draw_table;
using test::DrawnPage;

// At 100 dpi the map is not reduced, so a map position is the page position plus the margin of two
// columns and one row.
constexpr int kDpi = 100, kWidth = 800, kHeight = 1000;

// Looks at the rectangles of the text sections, edges included: a hit means that a section covers
// the point, not that there is ink.
bool has_text_at(const AnalysedPage& page, int x, int y) {
    return std::any_of(page.texts.begin(), page.texts.end(), [&](const SectionBlock* s) {
        return s->x0 <= x && x <= s->x1 && s->y0 <= y && y <= s->y1;
    });
}

// What is joined to a table but no part of it must not vanish with the component.
TEST(WhiteTables, KeepTheTextOfWhatHangsOnThem) {
    DrawnPage page(kWidth, kHeight, kDpi);
    draw_table(page, 100, 100, 3, 5, 150, 50);
    for (int r = 0; r < 5; r++)
        for (int c = 0; c < 3; c++)
            draw_letters(page, 120 + 150 * c, 118 + 50 * r, 4, 1, 14);
    // The line runs from the table's bottom rule to the box at row 600 and makes table, line and
    // box one component.
    page.fill(300, 352, 301, 600);
    draw_table(page, 150, 600, 1, 1, 400, 200);
    draw_letters(page, 180, 630, 12, 5, 14);

    for (const uint32_t mode : {0u, kTableStages1, kTableStages2}) {
        SCOPED_TRACE(mode);
        const AnalysedPage result(page, mode);
        ASSERT_NE(result.root, nullptr);
        // The points lie in the first letter of each cell, and in the first and last letter of the
        // box's five lines. With 28 pixels from letter to letter, the twelfth begins at 180 + 11 *
        // 28 = 488 and covers 495.
        for (int r = 0; r < 5; r++) {
            for (int c = 0; c < 3; c++)
                EXPECT_TRUE(has_text_at(result, 125 + 150 * c, 125 + 50 * r)) << r << ' ' << c;
            EXPECT_TRUE(has_text_at(result, 187, 637 + 28 * r)) << r;
            EXPECT_TRUE(has_text_at(result, 495, 637 + 28 * r)) << r;
        }
        if (mode == kTableStages1) {
            // The box with its lines of text must not become a second table, nor add rows to the
            // first.
            ASSERT_EQ(result.tables.size(), 1u);
            EXPECT_EQ(result.tables[0]->col_count, 3);
            EXPECT_EQ(result.tables[0]->line_count, 5);
        }
    }
}

/// A drawn component, measured and searched for tables.
class Searched {
  public:
    // The order matters: the white areas must be measured before mextract_tables can search them,
    // and their number is noted in between because the search may change it.
    Searched(DrawnPage& page, uint32_t mode) : traced_(page) {
        settings.spm_flag = mode;
        root = traced_.root;
        source = root->text_head;
        density_of_object(source, traced_.map(), traced_.tables);
        whites_before = source->white_count;
        mextract_tables(source, root, traced_.map(), traced_.tables);
    }

  private:
    // Kept as a member because root and source point into its tree.
    test::TracedPage traced_;

  public:
    RectBlock *root, *source;
    int whites_before;
};

TEST(WhiteTables, ABlockWithoutCellsStaysAsItWas) {
    DrawnPage page(kWidth, kHeight, kDpi);
    for (const int x : {80, 460}) {  // two boxes with crossed diagonals, joined by a line
        draw_table(page, x, 200, 1, 1, 260, 260);
        for (int i = 0; i < 260; i++) {
            // Strokes three pixels wide that move one pixel per row leave no leak, so the
            // diagonals cut a box into four white triangles, eight for the pair.
            page.fill(x + i, 200 + i, x + i + 2, 200 + i);
            page.fill(x + 258 - i, 200 + i, x + 260 - i, 200 + i);
        }
    }
    page.fill(340, 330, 460, 331);
    const Searched search(page, kTableStages1);
    EXPECT_EQ(search.root->nt_head, nullptr);
    EXPECT_EQ(search.source->kind, kUndetermined);
    // The counter and the list are checked separately, since a search without success must leave
    // both as they were.
    EXPECT_EQ(search.source->white_count, 8);
    EXPECT_EQ(count_white(search.source->white_head), 8);
}

TEST(WhiteTables, ARuleShortOfTheBorderDividesCells) {
    DrawnPage page(kWidth, kHeight, kDpi);
    draw_table(page, 100, 100, 1, 1, 500, 300);
    page.fill(350, 100, 351, 380);  // open at the lower end
    draw_table(page, 100, 400, 2, 4, 250, 60);
    for (const uint32_t mode : {kTableStages1, kTableStages2}) {
        const Searched search(page, mode);
        // Below row 380 the white on both sides of the short rule is joined, so the big box counts
        // as one area. With the 2 * 4 cells that makes 9.
        EXPECT_EQ(search.whites_before, 9);
        EXPECT_TRUE(search.source->flags & kStreamTableSource);
        ASSERT_NE(search.root->nt_head, nullptr);
        // With kTableStages1 the short rule splits the area of the big box, which gives 10; with
        // kTableStages2 that area stays whole.
        EXPECT_EQ(search.root->nt_head->white_count, mode == kTableStages1 ? 10 : 9);
    }
}

TEST(WhiteClusters, MergeWhatIsNearOrAligned) {
    DrawnPage page(kWidth, kHeight, kDpi);
    const test::OpenedPage opened(page);
    // The limit comes from the settings of the opened page but is at least 3. The two checks below
    // lie just on it and one pixel beyond.
    const int near = std::max(3, settings.HSPOINTI);
    // Braces fill a Rect in the order x0, x1, y0, y1, so the gap is counted from the cluster's
    // right edge at 100.
    const auto right_of = [](int gap) { return Rect{static_cast<int16_t>(100 + gap), 200, 0, 50}; };
    const Rect cluster{0, 100, 0, 50};
    EXPECT_TRUE(cond_near_white(cluster, right_of(near)));
    EXPECT_FALSE(cond_near_white(cluster, right_of(near + 1)));

    const int16_t below = static_cast<int16_t>(50 + 2 * settings.VSPOINTI);
    // More than 80 of the 100 columns must be shared: a start at 20 gives exactly 80 and fails, a
    // start at 19 gives 81. The distance downwards is the same in both checks.
    const Rect wide{0, 99, 0, 50};
    EXPECT_FALSE(cond_near_white2(wide, {20, 99, below, 99}));  // 80 of 100 columns
    EXPECT_TRUE(cond_near_white2(wide, {19, 99, below, 99}));
}

TEST(TableSides, NotchesAreFilledFromOutside) {
    int16_t left[] = {5, 9, 9, 7, 7, 5, 8};
    // Calls are repeated until one returns 0. On the left a larger value lies further in: 9, 9, 7,
    // 7 between two 5s come out to 5, while the 8 at the end has no neighbour beyond it and stays.
    while (flatten_edge(left, 0, 6, kLeftSide) != 0) {
    }
    EXPECT_EQ((std::vector<int16_t>(left, left + 7)), (std::vector<int16_t>{5, 5, 5, 5, 5, 5, 8}));
    int16_t right[] = {5, 3, 4, 2};
    // On the right a smaller value lies further in: 3 comes out to 4, the nearer of its
    // neighbours, and the 2 at the end stays.
    while (flatten_edge(right, 0, 3, kRightSide) != 0) {
    }
    EXPECT_EQ((std::vector<int16_t>(right, right + 4)), (std::vector<int16_t>{5, 4, 4, 2}));
}

// A rule runs on from the frame's right side; another one there bends.
TEST(TableSides, StraightBarsExtendTheTable) {
    DrawnPage page(kWidth, kHeight, kDpi);
    test::draw_frame(page, 100, 100, 300, 400);
    page.fill(300, 200, 400, 202);
    // This bar sinks one row every four columns, 24 rows in all.
    for (int i = 0; i < 100; i++)
        page.fill(300 + i, 300 + i / 4, 301 + i, 302 + i / 4);
    test::TracedPage traced(page);
    const RectBlock* frame = traced.root->text_head;
    SideList records;
    // The starting edge lies a few columns beyond the frame's right side. The bars belong to the
    // component, so frame->x1 is their far end.
    const int edge = frame->x0 + 203, region = frame->x1;
    check_attach(frame, kRightSide, frame->y0 + 5, frame->y1 - 5, edge - 4, edge, region, records);
    // The straight bar has a record of its own between two others and reaches its far end. The
    // slanted bar falls into the last record, whose edge does not move.
    ASSERT_EQ(records.count, 3);
    EXPECT_EQ(records[1].from, frame->y0 + 100);
    EXPECT_EQ(records[1].to, frame->y0 + 102);
    EXPECT_EQ(records[1].edge, region - 1);
    EXPECT_EQ(records[2].edge, edge);

    // With full memory, the error reaches the engine's entry.
    const auto fill_memory = [] {
        for (;;)
            bm_new<SideRecord>(8);
    };
    // The memory stays used up after this throw, which is what makes check_attach fail next.
    // Checks that need memory have to come before.
    EXPECT_THROW(fill_memory(), LayoutAbort);
    SideList none;
    EXPECT_THROW(
        check_attach(frame, kRightSide, frame->y0 + 5, frame->y1 - 5, edge - 4, edge, region, none),
        LayoutAbort);
}

TEST(TableSides, WhiteFillsARectangleButForItsNotches) {
    DrawnPage page(kWidth, kHeight, kDpi);
    test::draw_frame(page, 100, 100, 300, 300);
    page.fill(100, 150, 300, 151);
    page.fill(100, 199, 300, 200);
    page.fill(100, 150, 200, 200);  // the middle one of three cells is half as wide
    test::TracedPage traced(page);
    RectBlock* frame = traced.root->text_head;
    density_of_object(frame, traced.map(), traced.tables);
    ASSERT_EQ(frame->white_count, 3);
    // The middle area begins only right of column 200, yet the result must stay high: the black
    // left half counts as a notch in the side.
    EXPECT_GE(fill_white_into_semi_rect(frame), 97);
}

}  // namespace
}  // namespace nuv::layout
