// Drawn tables through the whole layout analysis: each comes out with its grid, and each cell with
// its text.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>
#include <set>
#include <vector>

#include "layout/tables/drawn_table.h"

namespace nuv::layout {
namespace {

using test::AnalysedPage;
using test::DrawnPage;

constexpr int kPageWidth = 2480, kPageHeight = 3508, kDpi = 300;  // A4

struct Span {
    int col0, row0, col1, row1;  // counted from 0, inclusive

    // Orders by row first, then column, as std::set needs. Equality is derived from it, so the two
    // cannot disagree.
    bool operator<(const Span& o) const {
        return std::tie(row0, col0, row1, col1) < std::tie(o.row0, o.col0, o.row1, o.col1);
    }
    bool operator==(const Span& o) const { return !(*this < o) && !(o < *this); }
};

struct Drawing {
    // The cases name only the fields that differ from these. The default table reaches from 220 to
    // 2124 across the page of 2480.
    int columns = 5, rows = 12, width = 380, height = 110;  // of a cell
    int text_height = 28;
    // Cells that cover several places. They must not overlap, since the first one that matches a
    // place is taken.
    std::vector<Span> spans = {};
    bool dotted_rows = false;
    bool smudged = false;  // each word is one blot that fills the row
    double degrees = 0;
};

constexpr int kLeft = 220, kTop = 300, kRule = 5;

// Letters are hollow boxes. At height 28 each is 18 wide with a stroke of 4, and the next begins
// 22 further on. The stroke never drops below 3, which matters at height 20, where a seventh would
// be 2.
void draw_word(DrawnPage& page, int x, int y, int letters, int height) {
    const int width = 2 * height / 3, stroke = std::max(3, height / 7);
    for (int i = 0; i < letters; i++, x += width + stroke) {
        page.fill(x, y, x + width - 1, y + height - 1);
        page.clear(x + stroke, y + stroke, x + width - 1 - stroke, y + height - 1 - stroke);
    }
}

// Draws a table and also tells which cells should be found. Both come from cell_at, so the picture
// and the expectation agree.
class TableDrawing {
  public:
    explicit TableDrawing(const Drawing& d) : d_(d) {}

    DrawnPage draw() {
        DrawnPage page(kPageWidth, kPageHeight, kDpi);
        // Lines of words above and below give the page text outside the table.
        for (int i = 0; i < 8; i++)
            draw_word(page, kLeft + 220 * i, 150, 5, 30);
        // The limit keeps the lower line on the page: 80 rows of 37 end at 3260, which puts the
        // words at 3350 on a page of 3508.
        for (int i = 0; i < 8 && y(d_.rows) < 3300; i++)
            draw_word(page, kLeft + 220 * i, y(d_.rows) + 90, 5, 30);
        // A rule is drawn cell by cell and left out where the places above and below belong to one
        // span. The outer rules are drawn in any case, and only inner ones can be dotted.
        for (int row = 0; row <= d_.rows; row++)
            for (int col = 0; col < d_.columns; col++)
                if (row == 0 || row == d_.rows || !joined(col, row - 1, col, row))
                    horizontal(page, x(col), x(col + 1) + kRule - 1, y(row),
                               d_.dotted_rows && row > 0 && row < d_.rows);
        // The same for the upright rules, which stay solid. Each piece runs on through the
        // thickness of the rule below, so that the corners close.
        for (int col = 0; col <= d_.columns; col++)
            for (int row = 0; row < d_.rows; row++)
                if (col == 0 || col == d_.columns || !joined(col - 1, row, col, row))
                    page.fill(x(col), y(row), x(col) + kRule - 1, y(row + 1) + kRule - 1);
        for (const Span& cell : cells()) {
            // Clear height between the rules, over all rows of the span: 105 for one default row,
            // which puts text of height 28 38 pixels below the upper rule.
            const int inside = y(cell.row1 + 1) - y(cell.row0) - kRule;
            if (d_.smudged) {
                // The remainders scatter the blots by 30 to 109 pixels from the cell's left side,
                // without chance, so that they do not line up in a column.
                const int left = x(cell.col0) + 30 + (37 * cell.row0 + 11 * cell.col0) % 80;
                // Reaches from the rule above into the rule below, so the blot joins both.
                page.fill(left, y(cell.row0), left + 30 + 7 * cell.row0 % 13, y(cell.row0 + 1));
                continue;
            }
            draw_word(page, x(cell.col0) + 30, y(cell.row0) + kRule + (inside - d_.text_height) / 2,
                      3 + (cell.row0 + cell.col0) % 3, d_.text_height);
        }
        return d_.degrees == 0 ? page : turned(page, d_.degrees);
    }

    // Each place of a span yields the same Span and the set keeps it once: {0, 0, 1, 0} takes two
    // places but counts as one cell.
    std::set<Span> cells() const {
        std::set<Span> cells;
        for (int row = 0; row < d_.rows; row++)
            for (int col = 0; col < d_.columns; col++)
                cells.insert(cell_at(col, row));
        return cells;
    }
    int x(int col) const { return kLeft + col * d_.width; }
    int y(int row) const { return kTop + row * d_.height; }

  private:
    Span cell_at(int col, int row) const {
        for (const Span& s : d_.spans)
            if (s.col0 <= col && col <= s.col1 && s.row0 <= row && row <= s.row1) return s;
        return {col, row, col, row};
    }
    bool joined(int col_a, int row_a, int col_b, int row_b) const {
        return cell_at(col_a, row_a) == cell_at(col_b, row_b);
    }
    static void horizontal(DrawnPage& page, int x0, int x1, int y, bool dotted) {
        if (!dotted) return page.fill(x0, y, x1, y + kRule - 1);
        constexpr int kDot = 6, kPitch = 14;
        // Dots start at multiples of the pitch counted from the page's edge, not from x0, so
        // pieces drawn cell by cell join evenly. With cells 380 wide the first piece starts at 224
        // and ends with a dot at 588; the next starts at 602, again 14 further.
        for (int x = (x0 + kPitch - 1) / kPitch * kPitch; x + kDot <= x1; x += kPitch)
            page.fill(x, y, x + kDot - 1, y + kDot - 1);
    }
    // Turns about the middle of the page; positive degrees make the rows fall to the right.
    static DrawnPage turned(const DrawnPage& page, double degrees) {
        DrawnPage out(page.width, page.height, page.dpi);
        const double angle = degrees * 3.14159265 / 180, s = std::sin(angle), c = std::cos(angle);
        const double mx = page.width / 2.0, my = page.height / 2.0;
        // Goes over the pixels of the result and looks up where each came from. Moving the source
        // pixels instead would leave holes through rounding. What comes from beyond the page stays
        // blank.
        for (int y = 0; y < page.height; y++)
            for (int x = 0; x < page.width; x++) {
                const int sx = static_cast<int>(std::lround(mx + (x - mx) * c + (y - my) * s));
                const int sy = static_cast<int>(std::lround(my - (x - mx) * s + (y - my) * c));
                if (sx >= 0 && sy >= 0 && sx < page.width && sy < page.height && page.get(sx, sy))
                    out.set(x, y);
            }
        return out;
    }

    // Only a reference, so the Drawing must outlive this object.
    const Drawing& d_;
};

constexpr size_t kMemory = 64 << 20;

// Compares the counts, the exact set of cells and the presence of text for each drawing, and the
// positions of the boundaries for straight ones.
TEST(RuledTables, ComeOutAsGrids) {
    // Some turned tables fall by more than a row from side to side: 2000 pixels at 1.5 degrees
    // drop about 52 with rows of 42, and 1900 at 3 degrees about 100 with rows of 55. There a
    // boundary cannot be followed by its height on the page alone.
    const struct {
        const char* name;
        Drawing drawing;
        uint32_t mode = 0;
    } cases[] = {
        {"solid rules", {}},
        {"turned by a degree", {.degrees = 1}},
        {"turned the other way", {.degrees = -1}},
        {"low rows with tall letters", {.height = 54, .text_height = 35}, kTableStages1},
        {"wide cells turned", {.columns = 2, .rows = 22, .width = 950, .degrees = -1}},
        {"wide cells turned further", {.columns = 3, .rows = 14, .width = 650, .degrees = 1.5}},
        {"high cells turned far",
         {.columns = 4, .rows = 14, .width = 500, .height = 170, .degrees = 3}},
        {"wide cells that fall by a row",
         {.columns = 2, .rows = 14, .width = 950, .height = 55, .text_height = 20, .degrees = 3},
         kTableStages1},
        {"cells over several rows and columns",
         {.spans = {{0, 0, 1, 0}, {3, 2, 4, 2}, {1, 4, 1, 6}, {2, 8, 3, 9}}}},
        {"dotted rules between the rows", {.dotted_rows = true}},
        {"a full page turned",
         {.columns = 8, .rows = 70, .width = 250, .height = 42, .text_height = 22, .degrees = 0.5}},
        {"a fuller page turned",
         {.columns = 10,
          .rows = 80,
          .width = 200,
          .height = 37,
          .text_height = 20,
          .degrees = 0.5}},
        {"small print that fills the rows",
         {.columns = 10, .rows = 80, .width = 200, .height = 37, .smudged = true}},
        // A row drifts further than the next one is away.
        {"a full page turned far",
         {.columns = 8, .rows = 70, .width = 250, .height = 42, .text_height = 22, .degrees = 1.5}},
        {"the other way, in a table mode",
         {.columns = 8, .rows = 70, .width = 250, .height = 42, .text_height = 22, .degrees = -1},
         kTableStages1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        TableDrawing drawing(c.drawing);
        DrawnPage page = drawing.draw();
        const AnalysedPage result(page, c.mode, kMemory);
        ASSERT_NE(result.root, nullptr);
        EXPECT_EQ(result.tables.size(), 1u);
        // Lets the remaining cases run after a failure, without reading a table that is not there.
        if (result.tables.empty()) continue;
        const SectionBlock* table = result.tables[0];
        EXPECT_EQ(table->col_count, c.drawing.columns);
        EXPECT_EQ(table->line_count, c.drawing.rows);
        std::set<Span> cells;
        int filled = 0;
        for (const SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next) {
            // Cells of the result count from 1, a Span from 0.
            cells.insert({cell->cell_col0 - 1, cell->cell_row0 - 1, cell->cell_col1 - 1,
                          cell->cell_row1 - 1});
            filled += cell->text_head != nullptr;
            // The same value is expected for straight and turned drawings.
            EXPECT_EQ(cell->skew, 15);
        }
        EXPECT_TRUE(cells == drawing.cells()) << cells.size();
        // The set would hide a cell that came out twice; this count, taken over the whole list,
        // would then be too high.
        EXPECT_EQ(filled, static_cast<int>(drawing.cells().size()));
        // Turning moves the boundaries, so their positions can be compared only on straight
        // drawings.
        if (c.drawing.degrees != 0) continue;
        constexpr int kMapPixel = 4;
        // A boundary should lie in the middle of its rule: the rule at 600 to 604 gives 602, give
        // or take 4. The second limit keeps the loop inside the result's array, as the counts
        // above are only expected, not asserted.
        for (int i = 0; i <= c.drawing.columns && i <= table->col_count; i++)
            EXPECT_NEAR(table->col_bounds[i], drawing.x(i) + kRule / 2, kMapPixel);
        for (int i = 0; i <= c.drawing.rows && i <= table->line_count; i++)
            EXPECT_NEAR(table->row_bounds[i], drawing.y(i) + kRule / 2, kMapPixel);
    }
}

// Its 111 rows and 21 columns have more boundaries than a grid may.
TEST(RuledTables, TooFineForAGridKeepTheirText) {
    constexpr int kColumns = 20, kRows = 111, kWidth = 110, kHeight = 26;
    DrawnPage page(2300, 3000, 100);
    test::draw_table(page, 40, 40, kColumns, kRows, kWidth, kHeight);
    for (int r = 0; r < kRows; r++)
        for (int c = 0; c < kColumns; c++)
            test::draw_letters(page, 60 + c * kWidth, 48 + r * kHeight, 3, 1, 12);
    const AnalysedPage result(page, 0, kMemory);
    ASSERT_NE(result.root, nullptr);
    // The table is given up but its contents are not: one text for each of the 20 x 111 cells,
    // 2220 in all.
    EXPECT_TRUE(result.tables.empty());
    EXPECT_EQ(result.texts.size(), static_cast<size_t>(kColumns * kRows));
}

struct CutTable {
    double degrees;
    int dpi, page_width, page_height;
    // Left and top may be negative, so that the table begins beyond the page's edge.
    int left, top, columns, rows, width, height;  // of the table before it is turned, and its cells
};

/// A table on a scan that was laid askew: the page's edge cuts it off.
DrawnPage draw_cut_off(const CutTable& t) {
    constexpr int kThin = 3;
    DrawnPage page(t.page_width, t.page_height, t.dpi);
    const double angle = t.degrees * 3.14159265 / 180, s = std::sin(angle), c = std::cos(angle);
    for (int y = 0; y < page.height; y++)
        for (int x = 0; x < page.width; x++) {
            // Turns the page pixel back into the table's own directions, about the page's upper
            // left corner and not its middle.
            const int across = static_cast<int>(std::lround(x * c + y * s)) - t.left;
            const int down = static_cast<int>(std::lround(y * c - x * s)) - t.top;
            // The checks for >= 0 must come before the remainders: in C++ a negative number has a
            // negative remainder, which would pass as < kThin and rule the area outside the table.
            if (across >= 0 && across < t.columns * t.width + kThin && down >= 0 &&
                down < t.rows * t.height + kThin &&
                (across % t.width < kThin || down % t.height < kThin))
                page.set(x, y);
        }
    return page;
}

// The counts of rows and columns are not compared, since part of the table is missing from the
// page. What must hold is one table whose boundaries ascend and stay on the page, in each of three
// modes.
TEST(RuledTables, TurnedAndCutOffHaveTheirGridOnThePage) {
    const CutTable cases[] = {
        {-3, 100, 700, 600, 31, 292, 11, 14, 105, 30},
        {3, 100, 400, 900, 14, -222, 8, 24, 99, 58},
        {3, 200, 1200, 1000, 11, -365, 3, 21, 154, 58},
        {2, 150, 900, 450, 234, -8, 6, 10, 92, 49},
        {2.5, 150, 1050, 1350, 261, -296, 5, 22, 143, 64},
    };
    for (const CutTable& c : cases)
        for (const uint32_t mode : {0u, kTableStages1, kTableStages2}) {
            SCOPED_TRACE(::testing::Message() << c.page_width << ' ' << mode);
            DrawnPage page = draw_cut_off(c);
            const AnalysedPage result(page, mode);
            ASSERT_NE(result.root, nullptr);
            ASSERT_EQ(result.tables.size(), 1u);
            const SectionBlock* table = result.tables[0];
            // There is one more bound than there are cells, so `last` is a valid index. Strict
            // ascent with the last one below the size puts all of them on the page. The bounds are
            // unsigned, so a negative position would turn up as a huge value and fail.
            const auto expect_on_page = [](const uint16_t* bounds, int last, int size) {
                for (int i = 0; i < last; i++)
                    EXPECT_LT(bounds[i], bounds[i + 1]);
                EXPECT_LT(bounds[last], size);
            };
            expect_on_page(table->col_bounds, table->col_count, page.width);
            expect_on_page(table->row_bounds, table->line_count, page.height);
        }
}

// Tables with missing and broken rules, slanted ones, dots, specks, and text across the ruling.
DrawnPage random_table(std::mt19937& random) {
    // Gives 0 to below - 1; `below` must be positive. Each call advances the shared generator, so
    // adding or removing one changes all tables drawn after it.
    const auto any = [&](int below) { return static_cast<int>(random() % unsigned(below)); };
    constexpr int kSize = 700, kFrom = 30;
    DrawnPage page(kSize, kSize, 100);
    const int columns = 1 + any(8), rows = 1 + any(14);
    const int width = (kSize - 2 * kFrom) / columns, height = (kSize - 2 * kFrom) / rows;
    // Two tables in three are straight, the others slant by up to 10 pixels over the page.
    // `missing` is the percentage of inner rules left out: 0, 8, 16 or 24.
    const int rule = 1 + any(3), skew = any(3) == 0 ? any(21) - 10 : 0, missing = any(4) * 8;
    const bool dots = any(4) == 0;
    const auto ink = [&](int x, int y) {
        // Shifts x by the height and y by the width with opposite signs, which comes close to a
        // small turn. With a skew of 10, a point at y = 350 moves 5 pixels to the left.
        const int sx = x - skew * y / kSize, sy = y + skew * x / kSize;
        if (sx >= 0 && sy >= 0 && sx < kSize && sy < kSize) page.set(sx, sy);
    };
    const auto line = [&](int x0, int y0, int x1, int y1, bool dotted) {
        // Dotted rules keep two pixels of each five along their length, shifted by one from row to
        // row.
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++)
                if (!dotted || (x + y) % 5 < 2) ink(x, y);
    };
    // Each crossing draws the rule to its right and the one below it. The loops include the last
    // row and column so that the right and lower sides are drawn too.
    for (int r = 0; r <= rows; r++)
        for (int c = 0; c <= columns; c++) {
            const int x = kFrom + c * width, y = kFrom + r * height;
            const bool outer_row = r == 0 || r == rows, outer_column = c == 0 || c == columns;
            // Outer rules are not left to chance, so each table has a closed frame before the
            // slant.
            if (c < columns && (outer_row || any(100) >= missing))
                line(x, y, x + width + rule - 1, y + rule - 1, dots && !outer_row);
            if (r < rows && (outer_column || any(100) >= missing))
                line(x, y, x + rule - 1, y + height + rule - 1, any(40) == 0 && !outer_column);
            // The last crossings have no cell behind them, so no letters follow.
            if (c == columns || r == rows) continue;
            // Letters are 6 to 15 pixels high and mostly centred. In one cell of eight they start
            // at any height and may run across the rule below.
            const int size = 6 + any(10), shift = any(8) == 0 ? any(height) : (height - size) / 2;
            // The limit is drawn anew on each pass, so long words are rare and none has more than
            // eight letters. In narrow cells they can cross into the next one.
            for (int i = 0; i < any(9); i++) {
                const int left = x + 8 + i * (size + 2), top = y + shift;
                line(left, top, left + size - 1, top + 1, false);
                line(left, top, left + 1, top + size - 1, false);
                line(left + size - 2, top, left + size - 1, top + size - 1, false);
            }
        }
    // Up to 59 single specks anywhere on the page.
    for (int i = any(60); i > 0; i--)
        page.set(any(kSize), any(kSize));
    return page;
}

TEST(RuledTables, RandomOnesHaveWholeGrids) {
    // The fixed seed is set once for all rounds, so a round's table depends on those drawn before
    // it.
    std::mt19937 random(5);
    int tables = 0;
    constexpr int kRounds = 150;
    for (int round = 0; round < kRounds; round++) {
        SCOPED_TRACE(round);
        DrawnPage page = random_table(random);
        // The rounds take the three modes in turn, 50 each.
        const uint32_t modes[] = {0, kTableStages1, kTableStages2 | 1u << Stage::kCellText};
        const AnalysedPage result(page, modes[round % 3]);
        ASSERT_NE(result.root, nullptr) << result.code;
        // A round may find no table, or several. Each one found must have a whole grid.
        for (const SectionBlock* table : result.tables) {
            tables++;
            const int columns = table->col_count, rows = table->line_count;
            for (int i = 0; i < columns; i++)
                ASSERT_LT(table->col_bounds[i], table->col_bounds[i + 1]);
            for (int i = 0; i < rows; i++)
                ASSERT_LT(table->row_bounds[i], table->row_bounds[i + 1]);
            // Counts how many cells lie on each place of the grid: 0 would be a hole, 2 an
            // overlap.
            std::vector<int> covered(static_cast<size_t>(columns * rows));
            for (const SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next) {
                // Must be asserted before the loops below, which would otherwise write past the
                // end of `covered`.
                ASSERT_LE(cell->cell_col1, columns);
                ASSERT_LE(cell->cell_row1, rows);
                for (int r = cell->cell_row0; r <= cell->cell_row1; r++)
                    for (int c = cell->cell_col0; c <= cell->cell_col1; c++)
                        covered[static_cast<size_t>((r - 1) * columns + c - 1)]++;
            }
            ASSERT_EQ(std::count(covered.begin(), covered.end(), 1), columns * rows);
        }
    }
    // Without this the test would pass even if no table were ever found. More than 75 are needed
    // over the 150 rounds.
    EXPECT_GT(tables, kRounds / 2);
}

}  // namespace
}  // namespace nuv::layout
