// Repair of the ruled lines in a table's grid.
#include "layout/tables/grid/line_repair.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "layout/drawn_page.h"

namespace nuv::layout {
namespace {

/// A grid of three rows whose line 1 is under test; the same turned by a right angle when
/// `columns`.
class Grid {
  public:
    // Each list holds boundaries, not cells, so n positions make n - 1 rows or columns. The matrix
    // is one element larger each way because index 0 holds the border before the first cell. Since
    // `tested` and `crossing` point into `form`, a Grid must not be copied.
    Grid(bool columns, std::vector<int16_t> points, std::vector<int16_t> lines = {0, 50, 100, 150})
        : lines_(std::move(lines)), points_(std::move(points)) {
        form.matrix.ncols = static_cast<int>((columns ? lines_ : points_).size()) - 1;
        form.matrix.nrows = static_cast<int>((columns ? points_ : lines_).size()) - 1;
        form.matrix.stride = form.matrix.ncols + 1;
        form.matrix.elems = bm_new<GridElement>((form.matrix.nrows + 1) * form.matrix.stride);
        form.table = bm_block_rect();
        set_up(form.rows, false, columns ? points_ : lines_);
        set_up(form.cols, true, columns ? lines_ : points_);
        tested = columns ? &form.cols : &form.rows;
        crossing = columns ? &form.rows : &form.cols;
        // The frame is ruled on all four sides first, so a run that reaches point 0 or the last
        // point ends at a crossing line in each test.
        draw(0, std::string(points_.size() - 1, '='));
        draw(static_cast<int>(lines_.size()) - 1, std::string(points_.size() - 1, '='));
        rule_point(0);
        rule_point(crossing->last());
    }

    // Segment t lies between points t - 1 and t, so t counts from 1 while idx counts from 0. The
    // reference lets tests both set and read the word.
    uint16_t& word(int idx, int t) { return form.matrix.border(*tested, idx, t); }
    /// '=' ruled, ' ' no line; `bits` go to each ruled segment.
    void draw(int idx, const std::string& segments, int bits = 0) {
        // Character t - 1 stands for segment t, so the string needs one character per segment: the
        // points 0, 100, 104, 200 take three.
        for (int t = 1; t <= crossing->last(); t++)
            word(idx, t) = static_cast<uint16_t>(segments[t - 1] == '=' ? kRuled | bits : kNoLine);
    }
    std::string drawn(int idx) {
        std::string out;
        for (int t = 1; t <= crossing->last(); t++)
            out += is_ruled(word(idx, t)) ? '=' : ' ';
        return out;
    }
    /// Rules the crossing line at a point from end to end.
    void rule_point(int point) {
        for (int i = 1; i <= tested->last(); i++)
            form.matrix.border(*crossing, point, i) = kRuled;
    }

    TableFormContext form{};
    BoundaryList *tested, *crossing;

  private:
    void set_up(BoundaryList& list, bool columns, std::vector<int16_t>& pos) {
        list.columns = columns;
        list.count = static_cast<int>(pos.size());
        // Only the pointer is kept. The vectors are members so that they live as long as the lists
        // and are not resized after this.
        list.pos = pos.data();
        list.tolerance = 5;
        list.short_limit = 25;
    }
    std::vector<int16_t> lines_, points_;
};

class LineRepair : public testing::TestWithParam<bool> {
  protected:
    // The arena is a member and so exists before this body runs. gtest builds a new fixture, and
    // with it a new arena, for each test.
    LineRepair() { reduction_analysis(300); }
    test::Arena arena;
};
// Runs each test twice: false puts the line under test among the rows, true among the columns.
INSTANTIATE_TEST_SUITE_P(RowsAndColumns, LineRepair, testing::Bool());

TEST_P(LineRepair, ExtendsRunsToCrossingsAndRemovesWhatDangles) {
    const struct {
        const char* what;
        std::vector<int16_t> points;
        // Indices into `points` of inner crossing lines. With 0, 100, 104, 200, a run that ends at
        // 100 is carried over the 4 pixels to a crossing at 104, but stays as it is when the
        // crossing is at 100. A piece from 60 to 140 survives only if both 60 and 140 are
        // crossings.
        std::vector<int> crossings;
        const char *line, *repaired;
    } cases[] = {
        {"ends at a crossing", {0, 100, 104, 200}, {1}, "=  ", "=  "},
        {"stops just before one", {0, 100, 104, 200}, {2}, "=  ", "== "},
        {"begins just behind one", {0, 96, 100, 200}, {1}, "  =", " =="},
        {"a small gap in the line", {0, 90, 120, 200}, {}, "= =", "==="},
        {"a short piece in the open", {0, 90, 110, 200}, {}, " = ", "   "},
        {"a long piece in the open", {0, 60, 140, 200}, {}, " = ", "   "},
        {"a long piece between crossings", {0, 60, 140, 200}, {1, 2}, " = ", " = "},
    };
    for (const auto& c : cases) {
        Grid grid(GetParam(), c.points);
        for (int point : c.crossings)
            grid.rule_point(point);
        grid.draw(1, c.line);
        ebd_expand(grid.form, *grid.tested, 1);
        EXPECT_EQ(grid.drawn(1), c.repaired) << c.what;
    }
}

TEST_P(LineRepair, KeepsTheCellSideOfTwoNearLines) {
    for (const bool frame_first : {true, false}) {
        Grid grid(GetParam(), {0, 50, 100, 150}, {0, 50, 52, 100});
        grid.draw(frame_first ? 1 : 2, "== ", kOuter);
        grid.draw(frame_first ? 2 : 1, "===", kPartEdge);
        ebd_vnearl(grid.form, *grid.tested, 1);
        EXPECT_EQ(grid.drawn(frame_first ? 1 : 2), "   ");
        EXPECT_EQ(grid.drawn(frame_first ? 2 : 1), "===");
    }
}

// Two dotted pieces lie between the crossings at points 1 and 3. Together they measure 20 or 40,
// on either side of the short_limit of 25; a single piece is below it in both cases.
TEST_P(LineRepair, RulesShortDottedPiecesBetweenCrossings) {
    for (const int length : {10, 20}) {
        const auto at = [&](int i) { return static_cast<int16_t>(50 + i * length); };
        Grid grid(GetParam(), {0, at(0), at(1), at(2), 200});
        grid.rule_point(1);
        grid.rule_point(3);
        grid.draw(1, "    ");
        grid.word(1, 2) |= kInkAligned | kDotted;
        grid.word(1, 3) |= kInkAligned | kDotted;
        ebd_sdotl(grid.form, *grid.tested, 1);
        EXPECT_EQ(grid.drawn(1), length == 10 ? " == " : "    ");
    }
}

TEST_P(LineRepair, FindsTheOutermostRuling) {
    // Only the last interval has contents; ink beside another block of the table's parent is none.
    Grid grid(GetParam(), {0, 100});
    RectBlock* part = bm_block_rect();
    part->white_head = bm_new<WhiteArea>();
    grid.tested->first_cell(*part->white_head) = grid.tested->last_cell(*part->white_head) = 3;
    grid.crossing->first_cell(*part->white_head) = grid.crossing->last_cell(*part->white_head) = 1;
    grid.form.matrix.cell(*grid.tested, 3, 1).parts = part;
    grid.word(2, 1) = kCrossed;
    ebd_outfrm(grid.form, *grid.tested, 1, false);
    ebd_outfrm(grid.form, *grid.tested, 1, true);
    const int frame = kOuter | kOutside | kCrossed;
    EXPECT_EQ(grid.word(0, 1) & frame, kOutside);
    EXPECT_EQ(grid.word(1, 1) & frame, kOutside);
    EXPECT_EQ(grid.word(2, 1) & frame, kOuter);
    EXPECT_EQ(grid.word(3, 1) & frame, kOuter);
}

}  // namespace
}  // namespace nuv::layout
