// The grid of a table: pieces of ink, cell parts, and how parts are fitted to the ruling.
#include "layout/tables/grid/grid.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <vector>

#include "layout/nodes/runs.h"
#include "layout/tables/drawn_table.h"
#include "layout/tables/ink_pieces.h"
#include "layout/tables/tables.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::OpenedPage;
using test::rect;

// ---- pieces of ink

/// Pixels of one colour; pieces are taken off by flood fill.
struct Bitmap {
    int width, height;
    // The initialiser reads width and height, which are declared before it and therefore already
    // set.
    std::vector<bool> bits = std::vector<bool>(static_cast<size_t>(width * height));

    std::vector<bool>::reference at(int x, int y) {
        return bits[static_cast<size_t>(y * width + x)];
    }
    // Clears a pixel before visiting its eight neighbours, so the recursion ends and the piece is
    // gone from the map afterwards. Diagonal contact connects. A second call on the same piece
    // visits nothing.
    template <class Visit>
    void flood(int x, int y, Visit visit) {
        if (x < 0 || y < 0 || x >= width || y >= height || !at(x, y)) return;
        at(x, y) = false;
        visit(x, y);
        for (int dy = -1; dy <= 1; dy++)
            for (int dx = -1; dx <= 1; dx++)
                flood(x + dx, y + dy, visit);
    }
};

// Random rows of runs are split by InkPieces and, independently, by a flood fill on a bitmap. Both
// must give the same pieces in the same order. The fixed seed repeats the same 400 rounds.
TEST(InkPieces, AgreeWithAFloodFill) {
    std::mt19937 random(3);
    const auto any = [&](int below) { return static_cast<int>(random() % unsigned(below)); };
    DrawnPage page(100, 100, 100);
    for (int round = 0; round < 400; round++) {
        OpenedPage opened(page);
        const InkSide side = round % 2 ? InkSide::kInside : InkSide::kOutside;
        const int width = 1 + any(30), height = 1 + any(30), percent = 5 + any(90);
        // The window may start two pixels outside the block and reach past its other side, so
        // windows that cut the block, cover it or barely touch it all turn up.
        const int wx = any(width + 5) - 2, wy = any(height + 5) - 2;
        const Rect window = rect(wx, wy, wx + any(20), wy + any(20));
        const auto in_window = [&](int x, int y) {
            return window.x0 <= x && x <= window.x1 && window.y0 <= y && y <= window.y1;
        };

        RectBlock* block = bm_block_rect();
        copy_rect_erect(rect(0, 0, width - 1, height - 1), *block);
        block->runs = new_runs(height);
        Bitmap map{width, height};
        for (int y = 0; y < height; y++) {
            std::vector<RunPair> runs;
            for (int x = 0; x < width; x++) {
                if (any(100) >= percent) continue;
                const int start = x;
                while (x + 1 < width && any(100) < percent)
                    x++;
                runs.push_back({static_cast<int16_t>(start), static_cast<int16_t>(x)});
                // The window is a rectangle, so a run with both ends inside lies inside entirely.
                const bool enclosed = in_window(start, y) && in_window(x, y);
                // Inside, the map keeps just the pixels in the window. Outside, a run within the
                // window goes, but one that crosses its edge stays whole for now, because it still
                // connects what it touches.
                for (int i = start; i <= x; i++)
                    map.at(i, y) = side == InkSide::kInside ? in_window(i, y) : !enclosed;
                x++;  // runs stand apart
            }
            block->runs[y] = new_row(static_cast<int>(runs.size()));
            std::copy(runs.begin(), runs.end(), block->runs[y]->pairs());
        }

        InkPieces pieces(block, window, side);
        int i = 0;
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                std::set<std::pair<int, int>> expected, found;
                map.flood(x, y, [&](int px, int py) {
                    // The window's pixels of crossing runs helped to connect the piece but don't
                    // belong to it, so they are left out here.
                    if (side == InkSide::kInside || !in_window(px, py)) expected.insert({px, py});
                });
                // Nothing was found: the pixel is white or its piece is already taken. A kept run
                // has a pixel outside the window, so no outside piece can come out empty.
                if (expected.empty()) continue;
                ASSERT_LT(i, pieces.count());
                // Pieces are numbered by their first pixel, row by row from the top, which is the
                // order of this scan.
                const RectBlock* piece = pieces.make(i++);
                for (int py = piece->y0; py <= piece->y1; py++) {
                    const RowRecord* row = row_at(piece, py);
                    ASSERT_NE(row, nullptr);
                    for (int r = 0; r < row->count; r++)
                        for (int px = row->pairs()[r].start; px <= row->pairs()[r].end; px++)
                            found.insert({px, py});
                }
                ASSERT_EQ(found, expected) << round;
            }
        // Catches pieces left over that the flood fill doesn't know.
        ASSERT_EQ(i, pieces.count());
    }
}

TEST(InkPieces, HalftonesOfAnySizeAreTraced) {
    DrawnPage page(100, 100, 100);
    OpenedPage opened(page);
    // Ten thousand rows of one pixel, in turn at x 0 and 1, touch at their corners only and make a
    // single piece. Rows are numbered from 5 to 10004, both included. One empty row in the middle
    // cuts the piece in two.
    RowRuns rows[10000];  // a snake of single pixels
    for (int y = 0; y < 10000; y++)
        rows[y] = new_row(y % 2, y % 2);
    EXPECT_EQ(b4pc_count_cc(rows, 5, 10004), 1);
    rows[5000] = new_row(0);
    EXPECT_EQ(b4pc_count_cc(rows, 5, 10004), 2);
}

// ---- a grid of equal rectangles

struct Grid {
    // Sets up a table form with boundaries at multiples of the pitch. A grid of n rectangles has n
    // + 1 boundaries, so two columns of 100 give 0, 100 and 200.
    Grid(int columns, int rows, int pitch) {
        form.parent = bm_block_rect();
        form.table = bm_block_rect();
        copy_rect_erect(rect(0, 0, columns * pitch, rows * pitch), *form.table);
        for (BoundaryList* list : {&form.cols, &form.rows}) {
            rl_init(*list, list == &form.cols, 0);
            // Comes after rl_init(), which sets the flag read here.
            list->count = 1 + (list->columns ? columns : rows);
            list->pos = bm_new<int16_t>(list->count);
            for (int i = 0; i < list->count; i++)
                list->pos[i] = static_cast<int16_t>(i * pitch);
        }
    }
    /// A part over a range of grid rectangles, `gap` pixels inside it.
    RectBlock* add(int col0, int row0, int col1, int row1, int gap = 1) {
        const auto &x = form.cols.pos, &y = form.rows.pos;
        // Columns and rows count from 1, and rectangle n lies between boundaries n - 1 and n. At a
        // pitch of 50, add(3, 1, 3, 3) covers x 101..149 and y 1..149.
        RectBlock* part =
            cell_make_s(x[col0 - 1] + gap, y[row0 - 1] + gap, x[col1] - gap, y[row1] - gap);
        cell_set_ci(part, col0, row0, col1, row1);
        cell_set_bi(part, col0, row0, col1, row1);
        part->kind = kPartGround;
        parts.push_back(part);
        return part;
    }
    // Called after the last add(): the form keeps a bare pointer into the vector, which further
    // growth could leave dangling.
    void start() {
        form.parts = parts.data();
        form.part_count = static_cast<int>(parts.size());
        mat_start(form);
    }
    TableFormContext form{};
    std::vector<RectBlock*> parts;
};

// Text as a solid rectangle, so its ink equals its area and can be followed through cuts.
RectBlock* new_text(const Rect& r) {
    RectBlock* text = bm_block_rect();
    copy_rect_erect(r, *text);
    text->kind = kText;
    text->runs = full_runs(*text);
    return text;
}

TEST(Grid, KnowsWhatLiesOnItBeforeTheRulingIsExamined) {
    DrawnPage page(800, 800, 300);
    OpenedPage opened(page);
    Grid grid(3, 3, 50);
    for (int row = 1; row <= 3; row++) {
        grid.add(1, row, 1, row);
        // The wider gap in the first row makes the distances 3, 1 and 1 at the boundary between
        // the first two columns. Their mean of 5/3 is the 2 expected below.
        grid.add(2, row, 2, row, row == 1 ? 3 : 1);
    }
    RectBlock* tall = grid.add(3, 1, 3, 3);
    // The frame covers y 8..90 in the third column and so crosses the boundary at 50 but not the
    // one at 100. That is the one kInFrame expected.
    RectBlock* frame = new_text(rect(105, 8, 145, 90));
    frame->kind = kFrame;
    cell_append_cc(kNonText, frame, tall);
    // A letter of the text around that reaches over the left edge.
    append_node(grid.form.parent->nontexts(), new_text(rect(-30, 60, 3, 90)));
    // Rules belong to the ruling.
    append_node(grid.form.parent->nontexts(), new_text(rect(-30, 20, 200, 21)));
    grid.form.parent->nt_tail->kind = kHorizontalRule;
    grid.start();

    const CellMatrix& m = grid.form.matrix;
    EXPECT_EQ(grid.form.cols.gap_width[0], 0);
    EXPECT_EQ(grid.form.cols.gap_width[1], 2);  // 3, 1 and 1, rounded up
    for (int row = 0; row <= 3; row++)
        for (int i = 0; i <= 3; i++) {
            SCOPED_TRACE(testing::Message() << row << ' ' << i);
            // Vertical boundaries exist beside rows 1 to 3, horizontal ones above or below columns
            // 1 to 3, so index 0 is skipped in the other direction. The letter at y 60..90 crosses
            // the left edge in row 2 only.
            if (row > 0) {
                EXPECT_EQ(m.vbd(row, i), row == 2 && i == 0 ? kCrossed : 0);
            }
            if (i > 0) {
                EXPECT_EQ(m.hbd(row, i), row == 1 && i == 3 ? kInFrame : 0);
            }
        }
}

// Whatever the parts and the ruling look like, each grid rectangle ends with one part, no ruled
// boundary runs through a part, and all text is still there.
TEST(Grid, EveryRectangleGetsOnePart) {
    std::mt19937 random(7);
    const auto any = [&](int below) { return static_cast<int>(random() % unsigned(below)); };
    DrawnPage page(800, 800, 300);
    for (int round = 0; round < 500; round++) {
        SCOPED_TRACE(round);
        OpenedPage opened(page);
        const int columns = 1 + any(6), rows = 1 + any(6), pitch = 40;
        Grid grid(columns, rows, pitch);
        int64_t ink = 0;
        // Up to eleven parts at random places and sizes: they may overlap, and rectangles may stay
        // bare.
        for (int n = any(12); n > 0; n--) {
            const int col = 1 + any(columns), row = 1 + any(rows);
            RectBlock* part =
                grid.add(col, row, col + any(columns - col + 1), row + any(rows - row + 1));
            const WhiteArea& w = *part->white_head;
            for (int texts = any(4); texts > 0; texts--) {
                // In the middle of a grid rectangle, so that no cut drops it.
                const int x = w.x0 - 1 + pitch * any(w.width / pitch + 1);
                const int y = w.y0 - 1 + pitch * any(w.height / pitch + 1);
                cell_append_cc(1, new_text(rect(x + 10, y + 10, x + 29, y + 29)), part);
                ink += 400;
            }
            for (const BoundaryList* list : {&grid.form.cols, &grid.form.rows})
                rl_set_bi(*list, part, part);
        }
        grid.start();
        const CellMatrix& m = grid.form.matrix;
        // Replaces what start() found by a random ruling, two boundaries in three being ruled. It
        // has to follow start() and come before the division.
        for (int i = 0; i < (rows + 1) * (columns + 1); i++) {
            m.elems[i].vbd = any(3) ? kRuled : kNoLine;
            m.elems[i].hbd = any(3) ? kRuled : kNoLine;
        }

        // The order matters: parts are fitted to the grid and divided at the ruling, then
        // rectangles with several parts are flattened until none is left. Only then are bare
        // rectangles filled, and the second fitting brings all coordinates, the new parts'
        // included, into line.
        mat_fixcord(grid.form);
        mat_celldiv1(grid.form);
        while (RectBlock* chain = mat_finddup(grid.form))
            mat_flatten(grid.form, chain);
        mat_addempty(grid.form);
        mat_fixcord(grid.form);

        // A set, because a part that spans several rectangles is met once in each of them.
        std::set<const RectBlock*> parts;
        for (int row = 1; row <= rows; row++)
            for (int col = 1; col <= columns; col++) {
                const RectBlock* part = m.at(row, col).parts;
                ASSERT_NE(part, nullptr);
                ASSERT_TRUE(part->prev == nullptr && part->next == nullptr);
                ASSERT_EQ(cblk_match(m.at(row, col).parts, col, row), part);
                parts.insert(part);
            }
        // The spans add up to the size of the grid only if they neither overlap nor claim a
        // rectangle that belongs to another part.
        int covered = 0;
        for (const RectBlock* part : parts) {
            const WhiteArea& w = *part->white_head;
            covered += (w.saved_x1 - w.saved_x0 + 1) * (w.saved_y1 - w.saved_y0 + 1);
            // White areas end one pixel inside their boundaries: from column 2 at a pitch of 40,
            // x0 is 41.
            EXPECT_EQ(w.x0, (w.saved_x0 - 1) * pitch + 1);
            EXPECT_EQ(w.y1, w.saved_y1 * pitch - 1);
        }
        ASSERT_EQ(covered, columns * rows);
        // Some text ends in parts put aside on the form. They count too, or their ink would seem
        // lost.
        for (const RectBlock* side = grid.form.side; side != nullptr; side = side->next)
            parts.insert(side);
        // Lost text would leave the sum above zero, and text held twice would bring it below.
        for (const RectBlock* part : parts)
            for (const RectBlock* t = part->text_head; t != nullptr; t = t->next)
                ink -= outline_area(t);
        EXPECT_EQ(ink, 0);
    }
}

// The part is cut at boundary 1, x 100. The text at 80..130 is split and counts on both sides, and
// the one-pixel strip at 99 is dropped, so each side ends with two texts.
TEST(CellDivision, SharesTheContentsOut) {
    DrawnPage page(800, 800, 300);
    OpenedPage opened(page);
    Grid grid(2, 1, 100);
    RectBlock* part = grid.add(1, 1, 2, 1);
    part->serial = 7;
    cell_append_cc(1, new_text(rect(20, 20, 40, 40)), part);    // before the boundary
    cell_append_cc(1, new_text(rect(99, 20, 99, 40)), part);    // a rest of its ruling
    cell_append_cc(1, new_text(rect(80, 50, 130, 60)), part);   // across it
    cell_append_cc(1, new_text(rect(140, 20, 160, 40)), part);  // behind it
    RectBlock* behind = cell_division(grid.form.cols, part, 1);

    // The new part follows the old one in the list, and its serial is the old one plus 100.
    EXPECT_EQ(part->next, behind);
    EXPECT_EQ(behind->serial, 107);
    EXPECT_EQ(part->text_count, 2);
    EXPECT_EQ(behind->text_count, 2);
    EXPECT_EQ(part->x1, 99);
    EXPECT_EQ(behind->x0, 101);
    EXPECT_EQ(behind->white_head->saved_x0, 2);
}

TEST(Grid, TextOnABorderGoesWhereItsMiddleLies) {
    DrawnPage page(800, 800, 300);
    page.fill(644, 196, 647, 320);  // a rule at column 163 of the map, from row 50
    OpenedPage opened(page);
    Grid grid(2, 1, 100);
    RectBlock* part = grid.add(1, 1, 2, 1);
    // The white area is cut to end at 50, where the texts begin, so they lie on its border or
    // beyond it.
    part->white_head->y1 = 50;
    cell_append_cc(1, new_text(rect(120, 49, 160, 70)), part);
    cell_append_cc(1, new_text(rect(117, 50, 118, 60)), part);  // a thin letter before it
    cell_append_cc(1, new_text(rect(20, 49, 60, 50)), part);    // a rest of the ruling
    cell_append_cc(1, new_text(rect(104, 50, 105, 60)), part);  // another one, upright
    cell_append_cc(1, new_text(rect(163, 50, 163, 60)), part);  // and one that goes on
    append_node(grid.form.table->nontexts(), part);
    // Made while the part still holds its texts, because the division drops them and return_lost()
    // has to bring them back. It is given just the table, so the part is hung there first.
    KeptTexts texts(grid.form.table);
    grid.start();
    // Rules the boundary between the two columns, so that the division has a place to cut.
    grid.form.matrix.vbd(1, 1) = kRuled;
    mat_celldiv1(grid.form);
    EXPECT_EQ(part->text_count, 0);
    // Two of the five texts come back, at 120..160 and 117..118. Both have their middle past the
    // boundary at 100 and go to the second column. The remnants of the ruling stay out, including
    // the flat one at 20..60 that lay over the first.
    texts.return_lost(grid.form);
    EXPECT_EQ(part->text_count, 0);
    EXPECT_EQ(grid.form.matrix.at(1, 2).parts->text_count, 2);
}

// On the map a thin digit may fall into pieces as small as dots.
TEST(DottedLines, LeaveTheDigitsOfSmallPrint) {
    DrawnPage page(800, 800, 300);
    OpenedPage opened(page);
    // The two specks start two pixels right of the digit's last column, so a single white column
    // parts them. Beside the digit all three stay text; alone, both specks leave the text list.
    for (const bool beside_digit : {true, false}) {
        RectBlock* cell = cell_make_s(0, 0, 60, 14);
        if (beside_digit) append_node(cell->texts(), new_text(rect(20, 5, 22, 9)));
        append_node(cell->texts(), new_text(rect(24, 5, 26, 7)));
        append_node(cell->texts(), new_text(rect(24, 9, 25, 9)));
        b5_prepare_dotline(cell, nullptr, 4);
        EXPECT_EQ(count_block(cell->text_head), beside_digit ? 3 : 0);
    }
}

// Below one another, such quantities would pass for the dashes of a line.
TEST(DottedLines, LeaveAThinDigitAloneInItsCell) {
    // A digit of 3 by 6 pixels is handed over separately while the cell has no text. It has to end
    // up as the cell's text, with no gap recorded.
    DrawnPage page(800, 800, 300);
    OpenedPage opened(page);
    RectBlock* cell = cell_make_s(0, 0, 60, 14);
    b5_prepare_dotline(cell, new_text(rect(24, 4, 26, 9)), 6);
    EXPECT_EQ(count_block(cell->text_head), 1);
    EXPECT_EQ(cell->gap_head, nullptr);
}

}  // namespace
}  // namespace nuv::layout
