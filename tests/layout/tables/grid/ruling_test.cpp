// What the page shows of a table's ruling: dotted lines, rules across white areas, and ruled lines
// along the boundaries of the grid. At 100 dpi a map pixel is a page pixel, a character 16 of them.
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/tables/drawn_table.h"
#include "layout/tables/grid/grid.h"

namespace nuv::layout {
namespace {

using test::draw_letters;
using test::draw_table;
using test::DrawnPage;
using test::OpenedPage;
using test::rect;

// ---- dotted lines

struct Dots {
    const char* name;
    // Position of the first dot and the step to the next. 39 dots from x = 54 in steps of 5 end at
    // 245, just inside the cell from 50 to 250.
    int x, y, dx, dy, count;  // 2 x 2 pixels each
    // Number of dotted gaps expected on the table.
    int lines;
    bool vertical;
};

TEST(DottedLines, AreFoundInTheCells) {
    const Dots cases[] = {
        {"from side to side", 54, 90, 5, 0, 39, 1, false},
        {"from top to bottom", 150, 54, 0, 5, 19, 1, true},
        {"too far apart", 60, 90, 14, 0, 13, 0, false},
        {"a short ellipsis", 100, 90, 5, 0, 3, 0, false},
    };
    for (const Dots& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 100);
        draw_table(page, 50, 50, 3, 4, 200, 100);
        for (int row = 0; row < 4; row++)
            for (int column = 0; column < 3; column++)
                draw_letters(page, 70 + 200 * column, 70 + 100 * row, 2, 1, 12);
        page.fill(105, 62, 106, 63);  // the dot of an i
        // The stem starts three blank rows below its dot. That dot has the size of those in the
        // lines, yet it belongs to a letter and must not be taken for part of a rule.
        page.fill(105, 67, 106, 81);
        for (int i = 0; i < c.count; i++) {
            const int x = c.x + i * c.dx, y = c.y + i * c.dy;
            page.fill(x, y, x + 1, y + 1);
        }
        const test::FirstLevel level(page);
        RectBlock* table = level.root->nt_head;
        ASSERT_NE(table, nullptr);
        ASSERT_EQ(table->kind, kTable);
        b5_dotlines(table, 0);

        int lines = 0;
        for (const LineGap* gap = table->gap_head; gap != nullptr; gap = gap->next) {
            // The list may hold gaps of other kinds too, which are not counted here.
            if (!(gap->kind & kDottedLine)) continue;
            lines++;
            EXPECT_TRUE(is_dotted_line(gap, c.vertical));
            // Across its direction the gap must stay within five pixels, from the first pixel of
            // the dots: for dots at y = 90 and 91 that is 90 to 94.
            EXPECT_GE(c.vertical ? gap->x0 : gap->y0, c.vertical ? c.x : c.y);
            EXPECT_LE(c.vertical ? gap->x1 : gap->y1, (c.vertical ? c.x : c.y) + 4);
        }
        EXPECT_EQ(lines, c.lines);
        // No cell keeps anything that would split its text, nor loses its letters.
        for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next) {
            EXPECT_EQ(cell->gap_head, nullptr);
            // Two letters were drawn in each cell; the first may have more from the i.
            EXPECT_GE(cell->text_count, 2);
        }
    }
}

// ---- white areas

/// A table with one cell that is white but for what the test draws.
struct WhiteCell {
    // The table and its cell each get a white area of their own with the same rectangle. Only the
    // table's has runs, and the division has to carry its findings over to the cell's.
    explicit WhiteCell(const Rect& r) {
        table = bm_block_rect();
        cell = bm_block_rect();
        append_node(table->nontexts(), cell);
        white = add(table, r);
        white->runs = full_runs(*white);
        add(cell, r);
    }
    static WhiteArea* add(RectBlock* block, const Rect& r) {
        WhiteArea* w = bm_new<WhiteArea>();
        copy_rect_erect(r, *w);
        append_node(block->whites(), w);
        return w;
    }
    // The pieces hang on the cell's white area, not on the table's. An undivided area gives an
    // empty list.
    std::vector<Rect> pieces() const {
        std::vector<Rect> out;
        for (const WhiteArea* p = cell->white_head->pieces; p != nullptr; p = p->next)
            out.push_back(*p);
        return out;
    }
    RectBlock *table, *cell;
    WhiteArea* white;
};

// Sets the pixels in the reduced image itself, so a page must have been opened before. Both ends
// of the rectangle are inclusive, hence the + 1 for std::fill.
void ink(const Rect& r) {
    for (int y = r.y0; y <= r.y1; y++)
        std::fill(settings.reduce_image.rows[y] + r.x0, settings.reduce_image.rows[y] + r.x1 + 1,
                  1);
}

// The pixels of a rule go to neither side: one at x = 200 leaves 100 to 199 and 201 to 399. In the
// cross, the right part is cut again at y = 180 while the left stays whole. No cut is made for a
// block 61 pixels wide, nor for a rule that would leave a strip of only 10 pixels, from 100 to
// 109.
TEST(WhiteDivision, CutsAlongThinRules) {
    const Rect area = rect(100, 100, 399, 299);
    const struct {
        const char* name;
        std::vector<Rect> ink, pieces;
    } cases[] = {
        {"nothing", {}, {}},
        {"a block of ink", {rect(200, 150, 260, 250)}, {}},
        {"a rule beside the edge", {rect(110, 100, 110, 299)}, {}},
        {"an upright rule",
         {rect(200, 100, 200, 299)},
         {rect(100, 100, 199, 299), rect(201, 100, 399, 299)}},
        {"a cross with a rule in one part",
         {rect(200, 100, 200, 299), rect(201, 180, 399, 180)},
         {rect(100, 100, 199, 299), rect(201, 100, 399, 179), rect(201, 181, 399, 299)}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 100);
        OpenedPage opened(page);
        for (const Rect& r : c.ink)
            ink(r);
        WhiteCell w(area);
        b5_div_white(w.table, settings.reduce_image.rows, 0);
        const auto pieces = w.pieces();
        // The flag must be set exactly when pieces are expected.
        EXPECT_EQ((w.cell->white_head->flags & kWhiteDivided) != 0, !c.pieces.empty());
        ASSERT_EQ(pieces.size(), c.pieces.size());
        for (size_t i = 0; i < pieces.size(); i++) {
            // Each rectangle lying within the other means that the two are equal.
            EXPECT_TRUE(if_bs_rect_within(pieces[i], c.pieces[i]) &&
                        if_bs_rect_within(c.pieces[i], pieces[i]))
                << i;
        }
    }
}

// Row i of the triangle runs from 100 to 100 + i, so its bounding box is still that of the cell
// and only the runs tell that it is no rectangle. The mark must reach both white areas, and no
// pieces are made.
TEST(WhiteDivision, MarksWhatIsNoRectangleAndCopesWithMissingCells) {
    DrawnPage page(800, 800, 100);
    OpenedPage opened(page);
    WhiteCell w(rect(100, 100, 299, 299));
    for (int i = 0; i < 200; i++)  // a triangle
        w.white->runs[i] = new_row(100, 100 + i);
    // The table now has two white areas but a single cell, so this one has no counterpart.
    WhiteCell::add(w.table, rect(300, 100, 399, 299));
    b5_div_white(w.table, settings.reduce_image.rows, 0);
    EXPECT_EQ(w.white->flags, kWhiteIrregular);
    EXPECT_EQ(w.cell->white_head->flags, kWhiteIrregular);
    EXPECT_EQ(w.cell->white_head->pieces, nullptr);
}

// ---- ruled lines along a boundary

/// A grid of 3 x 3 rectangles, 90 pixels each. Boundary 1 of `lines` is under test.
class Ruling : public testing::TestWithParam<bool> {
  protected:
    Ruling() : page_(400, 400, 100), opened_(page_) {
        form.map = settings.reduce_image.rows;
        form.table = bm_block_rect();
        copy_rect_erect(rect(20, 20, 290, 290), *form.table);
        // Both lists borrow the same positions and gaps, which works because the grid is square. A
        // change made through one list would show in the other.
        for (BoundaryList* list : {&form.cols, &form.rows}) {
            rl_init(*list, list == &form.cols, 0);
            list->count = 4;
            list->pos = positions_;
            list->gap_width = gaps_;
            list->short_limit = 20;
            std::fill_n(list->filter, 20, uint16_t{8});
        }
        // 16 elements are 4 x 4: three rows and columns plus index 0, for the boundary before the
        // first.
        form.matrix = {bm_new<GridElement>(16), 3, 3, 4};
        for (int row = 1; row <= 3; row++)
            for (int col = 1; col <= 3; col++) {
                // Each part keeps 10 pixels away from the boundaries around it: part 1 runs from
                // 30 to 100 between 20 and 110.
                RectBlock* part =
                    cell_make_s(90 * col - 60, 90 * row - 60, 90 * col + 10, 90 * row + 10);
                cell_set_ci(part, col, row, col, row);
                mat_append(form.matrix, part);
            }
    }
    /// Ink at positions first to last across, on the stretch from..to along.
    void draw(int first, int last, int from, int to) {
        // Swaps the axes for rows, so that each test is written once in terms of across and along.
        ink(GetParam() ? rect(first, from, last, to) : rect(from, first, to, last));
    }
    const BoundaryList& lines() const { return GetParam() ? form.cols : form.rows; }

    TableFormContext form{};

  private:
    // Members are initialised in the order of their declaration, so page_ must stay ahead of
    // opened_, which is built from it.
    DrawnPage page_;
    OpenedPage opened_;
    int16_t positions_[4] = {20, 110, 200, 290};
    uint16_t gaps_[4] = {2, 2, 2, 2};
};
INSTANTIATE_TEST_SUITE_P(RowsAndColumns, Ruling, testing::Bool());

// The drawings add up on one page, so each check uses a boundary or stretch that earlier ink does
// not spoil. The line at 205 covers 81 of the 271 pixels along boundary 2, which is less than a
// third. The broad one is 25 pixels thick.
TEST_P(Ruling, ShowsOnThePage) {
    constexpr int kWhole = kInkLevel | kInkAligned | kInkSolid | kInkFilled;
    EXPECT_EQ(pimg_exist_sep2(form, lines(), 1, 1, 3, 0), 0) << "blank";
    draw(110, 110, 20, 290);
    EXPECT_EQ(pimg_exist_sep2(form, lines(), 1, 1, 3, 0), kWhole);
    draw(205, 205, 20, 100);
    EXPECT_EQ(pimg_exist_sep2(form, lines(), 2, 1, 3, 0), 0) << "on less than a third";
    draw(192, 216, 20, 110);
    EXPECT_FALSE(pimg_exist_sep2(form, lines(), 2, 1, 1, 0) & kInkAligned) << "broad";

    // A line along a boundary that moves away so far that no window is left.
    form.rows.skew = form.cols.skew = 5000;
    // The ink along boundary 1 is still on the page, so the 0 does not come from a blank stretch.
    // The skew is set on both lists so that it holds for either parameter.
    EXPECT_EQ(pimg_exist_sep2(form, lines(), 1, 3, 3, 0), 0);
}

// The words are put in by hand instead of being measured on the page. kCrossed costs only its own
// segment the ruling, and a faint piece stays unruled between two strong ones. On the table's
// side, boundary 0, a word with nothing but kPartEdge is enough.
TEST_P(Ruling, IsJudgedByTheWholeLine) {
    constexpr uint16_t kStrong = kPartEdge | kInkLevel | kInkAligned | kInkSolid;
    constexpr uint16_t kFaint = 1 | kInkAligned;
    const struct {
        const char* name;
        int idx;
        uint16_t words[3];
        bool ruled[3];
    } cases[] = {
        {"clear ruling", 1, {kStrong, kStrong, kStrong}, {true, true, true}},
        {"ink of other blocks", 1, {kStrong, kStrong | kCrossed, kStrong}, {true, false, true}},
        {"a faint piece within", 1, {kStrong, kFaint, kStrong}, {true, false, true}},
        {"a side of the table", 0, {kStrong, kFaint | kPartEdge, kPartEdge}, {true, true, true}},
        {"ink without a line", 1, {2 | kInkSolid, 2 | kInkSolid, 0}, {false, false, false}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // The cases share one form, and ebd_onrl leaves its verdict in the same words it reads, so
        // all three are written anew for each case.
        for (int t = 1; t <= 3; t++)
            form.matrix.border(lines(), c.idx, t) = c.words[t - 1];
        ebd_onrl(form, lines(), c.idx);
        for (int t = 1; t <= 3; t++)
            EXPECT_EQ(is_ruled(form.matrix.border(lines(), c.idx, t)), c.ruled[t - 1]) << t;
    }
}

}  // namespace
}  // namespace nuv::layout
