// Tables of the first level: what is taken for one, and its cells.
#include "layout/tables/tables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <random>
#include <set>
#include <tuple>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/tables/drawn_table.h"

namespace nuv::layout {
namespace {

using test::draw_frame;
using test::draw_letters;
using test::draw_table;
using test::DrawnPage;
using test::FirstLevel;
using test::OpenedPage;
using test::rect;
using test::TracedPage;

// Gives white areas, blocks and plain rectangles one common value that the tests can compare and
// sort.
auto corners(const Rect& r) {
    return std::tuple(r.x0, r.y0, r.x1, r.y1);
}

// The counter is raised before it is used, so serials start at 1 and follow the order of the
// calls. The area gets full runs, as a solid rectangle without notches.
WhiteArea* add_white(RectBlock* block, const Rect& r) {
    WhiteArea* white = bm_new<WhiteArea>();
    copy_rect_erect(r, *white);
    save_rectangle(white, r);
    white->runs = full_runs(*white);
    white->serial = static_cast<uint16_t>(++block->white_count);
    append_node(block->whites(), white);
    return white;
}

// Corners are inclusive, so the block covers 800 by 800 map pixels. It gets no runs of its own.
// Callers open a page first, since the nodes come from the engine's memory.
RectBlock* block_with(const std::vector<Rect>& whites) {
    RectBlock* block = bm_block_rect();
    copy_rect_erect(rect(0, 0, 799, 799), *block);
    for (const Rect& r : whites)
        add_white(block, r);
    return block;
}

// Cells are listed row by row with two pixels of ruling between them. With width 150 the first
// spans columns 2 to 151 and the next begins at 2 + 152 = 154. In a grid of three columns, index 4
// is the middle cell of the second row.
std::vector<Rect> grid(int columns, int rows, int width, int height) {
    std::vector<Rect> out;
    for (int y = 0; y < rows; y++)
        for (int x = 0; x < columns; x++)
            out.push_back(rect(2 + x * (width + 2), 2 + y * (height + 2),
                               1 + x * (width + 2) + width, 1 + y * (height + 2) + height));
    return out;
}

// ---- white areas in rows and columns

TEST(WhiteStreams, TellTablesFromOtherWhite) {
    std::vector<Rect> split_cell = grid(3, 4, 150, 60), spanning = grid(3, 4, 150, 60), bricks;
    split_cell[4].y1 = static_cast<int16_t>(split_cell[4].y0 + 57);  // a sliver is left of the cell
    // Cell 4 covered rows 64 to 123 and now ends at 121. The sliver takes rows 123 and 124 and
    // columns 154 to 203, so one black row parts the two pieces.
    split_cell.push_back(
        rect(split_cell[4].x0, split_cell[4].y1 + 2, split_cell[4].x1 - 100, split_cell[4].y1 + 3));
    // The right edge of cell 1 is read before that cell is erased; afterwards index 1 would be
    // another cell. Cell 0 then spans columns 2 to 303, and eleven areas are left.
    spanning[0].x1 = spanning[1].x1;
    spanning.erase(spanning.begin() + 1);
    // Six rows of six slits, 12 by 8 pixels, with every other row moved by half the step of 14.
    // Slit 7 covers columns 21 to 32 and rows 10 to 17, so the upright gaps do not run on from row
    // to row.
    for (int i = 0; i < 36; i++)
        bricks.push_back(rect(i % 6 * 14 + i / 6 % 2 * 7, i / 6 * 10,
                              i % 6 * 14 + i / 6 % 2 * 7 + 11, i / 6 * 10 + 7));

    const struct {
        const char* name;
        std::vector<Rect> whites;
        int table;
    } cases[] = {
        {"3 x 4 cells", grid(3, 4, 150, 60), 1},
        {"2 x 2 cells", grid(2, 2, 300, 300), 1},
        {"a cell over two columns", spanning, 1},
        {"a cell in two pieces", split_cell, 1},
        {"a single white area", grid(1, 1, 600, 600), 0},
        {"three columns", grid(3, 1, 200, 600), 0},
        {"slits like bricks", bricks, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 100);
        OpenedPage opened(page);
        EXPECT_EQ(if_table(block_with(c.whites)), c.table);
    }
}

// Whatever the white looks like, the test ends, and no area is lost or doubled by merging.
TEST(WhiteStreams, MergesKeepEveryArea) {
    // The fixed seed repeats the same rounds in every run, so the round printed by a failure can
    // be found again.
    std::mt19937 random(1);
    const auto any = [&](int below) { return static_cast<int>(random() % below); };
    DrawnPage page(800, 800, 100);
    std::optional<OpenedPage> opened;
    for (int round = 0; round < 3000; round++) {
        // Nothing in the loop frees a block, so the page is opened again every 50 rounds. emplace
        // destroys the old OpenedPage before it builds the next one.
        if (round % 50 == 0) opened.emplace(page);
        settings.spm_flag = round % 2 ? kTableStages1 : 0;
        std::vector<Rect> whites;
        // Left and upper edges are rounded down to multiples of grain: with 25, 130 becomes 125. A
        // coarse grain makes many areas line up, overlap or even coincide.
        const int grain = 1 + any(40);
        for (int i = any(60) + 1; i > 0; i--) {
            const int x = any(700) / grain * grain, y = any(700) / grain * grain;
            // x and y stay below 700, so cutting at 799 cannot put a right or lower edge before
            // the left or upper one.
            whites.push_back(rect(x, y, std::min(x + any(200), 799), std::min(y + any(99), 799)));
        }
        RectBlock* block = block_with(whites);
        // The search for rows and columns may combine areas. Calling recover_combined_white
        // afterwards has to bring back the areas as they were put in.
        if_table(block);
        recover_combined_white(block);
        // Random areas may coincide, hence a multiset: in a plain set the loss of one of two equal
        // areas would go unseen.
        std::multiset<decltype(corners(whites[0]))> before, after;
        for (const Rect& r : whites)
            before.insert(corners(r));
        for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
            after.insert(corners(*w));
            ASSERT_NE(w->runs, nullptr);
        }
        ASSERT_EQ(before, after) << round;
    }
}

// ---- whole blocks

TEST(TableChecks, BlocksThatAreTables) {
    // kind_before is what the block is taken for when the analysis starts, kind what it must be
    // afterwards.
    const struct {
        const char* name;
        uint16_t kind_before, kind;
        std::function<void(DrawnPage&)> draw;
    } cases[] = {
        {"thin ruling", kUndetermined, kTable,
         [](DrawnPage& p) { draw_table(p, 50, 50, 3, 4, 150, 60); }},
        {"a thick top", kUndetermined, kPicture,
         [](DrawnPage& p) {
             // The bar fills rows 35 to 50 over the table's width and joins its top rule, so both
             // are traced as one block.
             draw_table(p, 50, 50, 3, 4, 150, 60);
             p.fill(50, 35, 501, 50);
         }},
        {"two cells side by side in a frame", kFrame, kFrame,
         [](DrawnPage& p) {
             // The cells meet at column 250 and hold one row of letters each. Two cells are not
             // enough to turn a frame into a table.
             draw_table(p, 50, 50, 2, 1, 200, 150);
             draw_letters(p, 80, 80, 3, 1, 16);
             draw_letters(p, 280, 80, 3, 1, 16);
         }},
        {"two cells one above the other in a frame", kFrame, kFrame,
         [](DrawnPage& p) {
             // Here the cells meet at row 200, between the letters at 80 and those at 240.
             draw_table(p, 50, 50, 1, 2, 200, 150);
             draw_letters(p, 80, 80, 3, 1, 16);
             draw_letters(p, 80, 240, 3, 1, 16);
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 100);
        c.draw(page);
        TracedPage traced(page);
        const RectBlock* block = test::analyse_first(traced, c.kind_before);
        EXPECT_EQ(block->kind, c.kind);
        EXPECT_EQ(block->flags & kBrokenTable, 0);
    }
}

// Two tables that hang together by one piece of ruling, or of a dark ground.
TEST(TableChecks, BrokenRuling) {
    // The tables have 8 by 5 cells of 40 pixels, so the first spans columns 50 to 370 and rows 50
    // to 250. The bridge closes the distance to the second. The field table tells whether the pair
    // must be taken for one broken table.
    const struct {
        const char* name;
        bool table;
        int right, lower;  // where the second table begins
        Rect bridge;
    } cases[] = {
        {"close", true, 50, 253, rect(50, 250, 250, 254)},
        {"a rule down the left side", true, 50, 300, rect(50, 250, 51, 300)},
        {"a rule down the right side", true, 50, 300, rect(370, 250, 371, 300)},
        {"a dark band", false, 50, 300, rect(50, 250, 371, 300)},
        {"side by side", false, 400, 50, rect(370, 100, 400, 101)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 100);
        draw_table(page, 50, 50, 8, 5, 40, 40);
        draw_table(page, c.right, c.lower, 8, 5, 40, 40);
        page.fill(c.bridge.x0, c.bridge.y0, c.bridge.x1, c.bridge.y1);
        TracedPage traced(page);
        // The bridge joins both tables into one component, so the root's first text block holds
        // the pair.
        RectBlock* block = traced.root->text_head;
        density_of_object(block, traced.map(), traced.tables);
        // Two tables of 40 cells each: the bridge encloses no white of its own. The areas must
        // have been found by density_of_object before if_broken_table looks at them.
        ASSERT_EQ(block->white_count, 80);
        if_broken_table(block);
        EXPECT_EQ(block->kind, c.table ? kTable : kUndetermined);
        EXPECT_EQ((block->flags & kBrokenTable) != 0, c.table);
    }
}

// ---- cells

std::vector<const RectBlock*> cells_of(const RectBlock* table) {
    // The cells of a table hang in its nt_head list. Their order is kept, because some tests pick
    // a cell by its index.
    std::vector<const RectBlock*> cells;
    for (const RectBlock* c = table->nt_head; c != nullptr; c = c->next)
        cells.push_back(c);
    return cells;
}

// Map pixels have a margin of two columns and one row.
constexpr int kLeft = 2, kTop = 1;

TEST(TableCells, HoldTheirWords) {
    DrawnPage page(800, 800, 100);
    draw_table(page, 50, 50, 3, 4, 200, 60);
    // The cell in row 2, column 1 gets no letters, to show what becomes of an empty one.
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 3; column++)
            if (row != 2 || column != 1)
                draw_letters(page, 70 + 200 * column, 75 + 60 * row, 3, 1, 14);
    FirstLevel level(page);
    const RectBlock* table = level.root->nt_head;
    ASSERT_NE(table, nullptr);
    ASSERT_EQ(table->kind, kTable);
    // The letters must have moved into the cells: neither the table nor the root keeps text of its
    // own.
    EXPECT_EQ(table->text_head, nullptr);
    EXPECT_EQ(level.root->text_head, nullptr);
    const auto cells = cells_of(table);
    ASSERT_EQ(cells.size(), 12u);
    std::set<std::pair<int, int>> places;
    for (const RectBlock* cell : cells) {
        // Whole-number division turns a corner into a place. Words in column 1 start at 272, and
        // (272 - 50) / 200 is 1, so the margin and the inset of the words do not matter.
        const int column = (cell->x0 - 50) / 200, row = (cell->y0 - 50) / 60;
        places.insert({column, row});
        if (column == 1 && row == 2) {
            EXPECT_EQ(cell->kind, kGround);
            // An empty cell keeps the outline of its white area, while a cell with words shrinks
            // to them, as the checks below show.
            EXPECT_EQ(corners(*cell), corners(*cell->white_head));
            continue;
        }
        EXPECT_EQ(cell->text_count, 3);
        EXPECT_EQ(cell->x0, 70 + 200 * column + kLeft);
        EXPECT_EQ(cell->y0, 75 + 60 * row + kTop);
        // Three letters of 14 pixels, 28 from one to the next, span 2 * 28 + 14 = 70 columns.
        EXPECT_EQ(cell->x1, cell->x0 + 69);
        EXPECT_EQ(cell->y1, cell->y0 + 13);
    }
    // The set drops doubles, so 12 places for 12 cells mean that no two cells share a position.
    EXPECT_EQ(places.size(), 12u);
}

// A letter that touches the ruling was traced as part of it.
TEST(TableCells, GetBackWhatTouchesTheRuling) {
    DrawnPage page(800, 800, 100);
    draw_table(page, 50, 50, 3, 4, 200, 60);
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 3; column++)
            draw_letters(page, 70 + 200 * column, 75 + 60 * row, 3, 1, 14);
    page.fill(160, 75, 165, 110);  // a long stroke from the first cell's line down to the ruling
    FirstLevel level(page);
    const RectBlock* table = level.root->nt_head;
    ASSERT_EQ(table->kind, kTable);
    const auto cells = cells_of(table);
    ASSERT_EQ(cells.size(), 12u);
    // The stroke comes back as a fourth block of the first cell. Another count elsewhere would
    // mean lost letters, or ruling taken for letters.
    for (const RectBlock* cell : cells)
        EXPECT_EQ(cell->text_count, cell == cells[0] ? 4 : 3);
}

// On the map a letter near a rule hangs on it; the page shows whether it does.
TEST(TableCells, HaveTheThinLettersBesideTheirRules) {
    // At 200 dpi a map pixel stands for 2 by 2 page pixels, so a gap of two page pixels is at most
    // one white map pixel. The field letters is the count expected in the middle cell: three and
    // the thin one, the thin one alone, or none when it touches the rule.
    const struct {
        const char* name;
        int gap;  // white pixels between rule and letter
        bool at_right, alone;
        int letters;
    } cases[] = {
        {"first", 2, false, false, 4},
        {"last", 2, true, false, 4},
        {"alone", 2, false, true, 1},
        {"part of the rule", 0, false, true, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(800, 800, 200);
        draw_table(page, 50, 50, 3, 4, 200, 60);
        for (int row = 0; row < 4; row++)
            for (int column = 0; column < 3; column++)
                if (!c.alone || row != 1 || column != 1)
                    draw_letters(page, 80 + 200 * column, 70 + 60 * row, 3, 1, 24);
        // The left rule fills columns 250 and 251, so a gap of 2 puts the stroke at 254. The right
        // rule starts at 450; there the stroke covers 445 to 447 and leaves 448 and 449 white.
        const int x = c.at_right ? 449 - c.gap - 2 : 252 + c.gap;  // in the middle cell of row 1
        page.fill(x, 130, x + 2, 153);
        FirstLevel level(page);
        const RectBlock* table = level.root->nt_head;
        ASSERT_EQ(table->kind, kTable);
        const auto cells = cells_of(table);
        ASSERT_EQ(cells.size(), 12u);
        for (const RectBlock* cell : cells) {
            // The cell is found by its white area, because its own rectangle shrinks to the words.
            // Its middle is page pixel (350, 140), which is about (175, 70) on the map.
            const WhiteArea& white = *cell->white_head;
            const bool middle = white.x0 < 175 && 175 < white.x1 && white.y0 < 70 && 70 < white.y1;
            EXPECT_EQ(cell->text_count, middle ? c.letters : 3);
        }
    }
}

TEST(TableCells, TakeNoBarsOfBrokenSlantedRulesForLetters) {
    DrawnPage page(800, 800, 200);
    // The level rules run on to column 659 because the last slanted rule drifts as far as column
    // 658.
    for (int row = 0; row <= 4; row++)
        page.fill(50, 50 + 60 * row, 659, 51 + 60 * row);
    for (int column = 0; column <= 3; column++)
        for (int y = 50; y < 290; y++)
            if (y % 15 != 0) {
                // The rule moves one column to the right every 30 rows, 7 in all. The rows left
                // white cut it into bars of at most 14 rows.
                const int x = 50 + 200 * column + (y - 50) / 30;
                page.fill(x, y, x + 1, y);
            }
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 3; column++)
            draw_letters(page, 90 + 200 * column, 70 + 60 * row, 3, 1, 24);
    FirstLevel level(page);
    const RectBlock* table = level.root->nt_head;
    ASSERT_EQ(table->kind, kTable);
    const auto cells = cells_of(table);
    ASSERT_EQ(cells.size(), 12u);
    // A fourth block in a cell would be a loose bar of the ruling taken for a letter.
    for (const RectBlock* cell : cells)
        EXPECT_EQ(cell->text_count, 3);
}

TEST(TableCells, ReversedBandIsDroppedAndTheRestKept) {
    DrawnPage page(800, 800, 100);
    draw_table(page, 50, 50, 3, 5, 200, 60);
    // The top row of cells turns black, so its three white areas are gone and the letters cleared
    // below become holes in the band.
    page.fill(50, 50, 651, 110);
    for (int column = 0; column < 3; column++)  // white letters on black
        for (int i = 0; i < 3; i++)
            page.clear(80 + 200 * column + 30 * i, 65, 100 + 200 * column + 30 * i, 90);
    for (int row = 1; row < 5; row++)
        for (int column = 0; column < 3; column++)
            draw_letters(page, 70 + 200 * column, 75 + 60 * row, 3, 1, 14);
    FirstLevel level(page, kTableStages2);
    const RectBlock* table = level.root->nt_head;
    ASSERT_EQ(table->kind, kTable);
    const auto cells = cells_of(table);
    // Of five rows of three cells, four are left. The white list must agree, so the nine holes
    // made by the white letters may not stay in it.
    EXPECT_EQ(cells.size(), 12u);
    EXPECT_EQ(count_white(table->white_head), 12);
    for (const RectBlock* cell : cells)
        EXPECT_EQ(cell->text_count, 3);
}

// ---- the outline of a cell

TEST(CellComponents, AreTheConnectedOnes) {
    std::mt19937 random(2);
    for (int round = 0; round < 200; round++) {
        const int width = 1 + static_cast<int>(random() % 40);
        const int height = 1 + static_cast<int>(random() % 40);
        const unsigned percent = 20 + random() % 60;
        DrawnPage page(width, height, 100);
        // No page is opened here, so the arena provides the memory for the nodes. The DrawnPage
        // serves merely as a bitmap for the check.
        test::Arena arena(1 << 20);
        RectBlock* cell = bm_block_rect();
        copy_rect_erect(rect(0, 0, width - 1, height - 1), *cell);
        cell->runs = new_runs(height);
        for (int y = 0; y < height; y++) {
            std::vector<RunPair> runs;
            for (int x = 0; x < width; x++) {
                if (random() % 100 >= percent) continue;
                page.set(x, y);
                const int16_t at = static_cast<int16_t>(x);
                // Neighbouring black pixels share a run: columns 3, 4 and 6 give {3, 4} and {6,
                // 6}.
                if (x > 0 && page.get(x - 1, y))
                    runs.back().end = at;
                else
                    runs.push_back({at, at});
            }
            // A row without ink still gets a record, with no runs in it.
            cell->runs[y] = new_row(static_cast<int>(runs.size()));
            std::copy(runs.begin(), runs.end(), cell->runs[y]->pairs());
        }

        // Each component is taken off the page by a flood fill.
        const std::function<int(int, int)> flood = [&](int x, int y) {
            if (x < 0 || y < 0 || x >= width || y >= height || !page.get(x, y)) return 0;
            // The pixel is cleared before its neighbours are visited, or two black neighbours
            // would call each other without end. The step with dx and dy both 0 then finds white
            // and adds nothing.
            page.clear(x, y, x, y);
            int size = 1;
            // Diagonal neighbours count, so pixels that touch at a corner belong to one component.
            for (int dy = -1; dy <= 1; dy++)
                for (int dx = -1; dx <= 1; dx++)
                    size += flood(x + dx, y + dy);
            return size;
        };
        const RectBlock* c = make_new_cc(cell);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                // The scan meets a component first at the leftmost pixel of its top row. The list
                // from make_new_cc must have the same order, so that one pass compares both.
                const int size = flood(x, y);
                if (size == 0) continue;
                ASSERT_NE(c, nullptr);
                ASSERT_EQ(c->y0, y);
                ASSERT_EQ(c->runs[0]->pairs()[0].start, x);
                ASSERT_EQ(outline_area(c), size);
                c = c->next;
            }
        ASSERT_EQ(c, nullptr);
    }
}

// ---- broken tables

RectBlock* add_text(RectBlock* parent, const Rect& r, int ground = 0) {
    RectBlock* text = bm_block_rect();
    copy_rect_erect(r, *text);
    text->kind = kText;
    // The serials given by add_white start at 1, so the default 0 matches no white area.
    text->ground_no = static_cast<uint16_t>(ground);
    text->runs = full_runs(*text);
    add_rectblock(1, text, parent);
    return text;
}

TEST(BrokenTables, TakeInTheTextAround) {
    DrawnPage page(800, 800, 100);
    TracedPage traced(page);
    // Both areas lie left of column 200. The wide rest of the block has no cell until the text
    // there is arranged.
    RectBlock* table = block_with({rect(10, 10, 200, 100), rect(10, 110, 200, 200)});
    table->kind = kTable;
    table->flags |= kBrokenTable;
    table->runs = new_runs(table->height);  // ruling in the rows 300 to 310 only
    for (int i = 0; i < table->height; i++)
        table->runs[i] = i >= 300 && i <= 310 ? new_row(0, 799) : new_row(0);
    add_text(table, rect(20, 20, 60, 40), 1);
    // This text names area 1 as its ground but lies far outside it.
    RectBlock* strayed = add_text(table, rect(410, 210, 430, 230), 1);
    add_rectblock(0, table, traced.root);
    table_group(table, traced.map());
    // Once the grouping is done, the text is cut loose from area 1, so it has to find its cell by
    // position, like the words added below.
    strayed->ground_no = 0;

    add_text(traced.root, rect(300, 0, 302, 60));     // a stub hanging from the border
    add_text(traced.root, rect(400, 240, 440, 260));  // words
    add_text(traced.root, rect(450, 240, 490, 260));
    add_text(traced.root, rect(400, 400, 440, 420));  // below the ruling
    arrange_broken_table(traced.root, nullptr, table);

    // The root gives up the stub too, although no cell counts it: 1 + 3 + 1 are the five other
    // texts.
    EXPECT_EQ(traced.root->text_head, nullptr);
    EXPECT_EQ(table->text_head, nullptr);
    const auto cells = cells_of(table);
    ASSERT_EQ(cells.size(), 4u);
    EXPECT_EQ(cells[0]->text_count, 1);
    EXPECT_EQ(cells[1]->kind, kGround);
    // The ruling in rows 300 to 310 parts the text beside the white areas: the strayed text and
    // the two words above it share a cell, and the text at row 400 gets another.
    EXPECT_EQ(cells[2]->text_count, 3);
    EXPECT_EQ(corners(*cells[2]), corners(rect(400, 210, 490, 260)));
    EXPECT_EQ(cells[2]->text_head, strayed);  // from top to bottom, though it came last
    EXPECT_EQ(cells[3]->text_count, 1);
    EXPECT_EQ(cells[3]->white_head->saved_x1, kNoWhiteOfTable);
}

}  // namespace
}  // namespace nuv::layout
