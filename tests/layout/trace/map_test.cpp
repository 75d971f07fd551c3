/*
 * Compares the reduced map, which opening a page leaves in settings.reduce_image, with a slow
 * model that works out each pixel from the page alone, and checks the way back from map to page
 * coordinates. An OpenedPage has to be alive meanwhile, since the map and the conversions depend
 * on the global settings. The scale follows from the resolution and the page size. At 300 dpi a
 * map pixel stands for 4 by 4 page pixels, behind a margin of two columns and one row.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/trace/map.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::OpenedPage;

// The map pixel by pixel, from what it is defined to be.
class Model {
  public:
    // The map begins at a whole byte. An area at column 13, 70 wide and 33 high, starts at column
    // 8 and touches 10 bytes; with factor 4 the map is 10 * 8 / 4 + 3 = 23 wide and 9 + 2 = 11
    // high. Rows hold one entry more than the width.
    Model(const DrawnPage& page, AreaRect area, int factor, bool along_rows, bool along_columns)
        : page_(page),
          area_(area),
          factor_(factor),
          origin_(area.x & ~7),
          bytes_((area.x + area.width - 1) / 8 - area.x / 8 + 1),
          width(bytes_ * 8 / factor + 3),
          height((area.height + factor - 1) / factor + 2),
          pixels_(height, std::vector<int>(width + 1)) {
        for (int y = 1; y <= height - 2; y++)
            for (int x = 2; x <= width - 2; x++)
                pixels_[y][x] = reduced(x - 2, y - 1);
        // Closes gaps of one pixel. Working in place is harmless: a pixel filled at x + 1 has a
        // black one at x + 2 already, so it cannot set off another fill.
        if (along_rows)
            for (int y = 1; y <= height - 2; y++)
                for (int x = 2; x + 2 < width; x++)
                    if (pixels_[y][x] && pixels_[y][x + 2]) pixels_[y][x + 1] = 1;
        // Runs on the result of the rows, so pixels filled there can close an upright gap as well.
        if (along_columns)
            for (int x = 2; x <= width - 2; x++)
                for (int y = 1; y + 2 < height; y++)
                    if (pixels_[y][x] && pixels_[y + 2][x]) pixels_[y + 1][x] = 1;
    }
    const std::vector<int>& row(int y) const { return pixels_[y]; }

  private:
    /// A pixel of the area, counted from its origin; white outside.
    bool at(int x, int y) const {
        // x counts from the byte where the map begins. With the area at 13, x = 5 is its first
        // column and smaller values fall outside. y needs no lower check, as callers start at 0.
        x += origin_ - area_.x;
        return x >= 0 && x < area_.width && y < area_.height && page_.get(area_.x + x, area_.y + y);
    }
    int reduced(int x, int y) const {
        if (factor_ == 1) return at(x, y);
        if (factor_ == 2)
            return at(2 * x, 2 * y) || at(2 * x + 1, 2 * y) || at(2 * x, 2 * y + 1) ||
                   at(2 * x + 1, 2 * y + 1);
        const int byte = x / 2 * 8;
        // Strokes need four rows inside the area: with a height of 43, map row 10 would end at 44
        // and is judged by fragments alone.
        const bool whole = 4 * y + 4 <= area_.height;
        // Columns 3 and 4 of a byte lie on both sides of its middle, so a stroke there blackens
        // both map pixels of the byte.
        if (whole && stroke(byte + 3, 4 * y)) return 1;
        const bool last = x / 2 == bytes_ - 1;
        // A stroke on the last column of a byte or the first of the next blackens the right half
        // of this byte. The last byte has no next one.
        if (whole && x % 2 == 1 && !last && stroke(byte + 7, 4 * y)) return 1;
        return fragment(4 * x, 4 * y);
    }
    /// Four rows, each black in column x or the one after it.
    bool stroke(int x, int y) const {
        for (int i = 0; i < 4; i++)
            if (!at(x, y + i) && !at(x + 1, y + i)) return false;
        return true;
    }
    /// Whether a 4 x 4 cell holds one of the line fragments.
    bool fragment(int left, int top) const {
        static const std::vector<int> fragments = line_fragments();
        int cell = 0;
        // Bit i stands for column i % 4 and row i / 4, the same numbering that line_fragments
        // uses.
        for (int i = 0; i < 16; i++)
            cell |= at(left + i % 4, top + i / 4) << i;
        return std::any_of(fragments.begin(), fragments.end(),
                           [cell](int f) { return (cell & f) == f; });
    }
    /// Three pixels in one row or column, or step by step across three.
    static std::vector<int> line_fragments() {
        // Three pixels with the same along value need not touch: 0, 4 and 12 pass. Otherwise along
        // must grow by one per step while across changes by at most one, as in the diagonal 0, 5,
        // 10.
        const auto line = [](int a, int b, int c, auto along, auto across) {
            return (along(a) == along(b) && along(b) == along(c)) ||
                   (along(b) == along(a) + 1 && along(c) == along(b) + 1 &&
                    std::abs(across(b) - across(a)) < 2 && std::abs(across(c) - across(b)) < 2);
        };
        const auto column = [](int i) { return i % 4; };
        const auto row = [](int i) { return i / 4; };
        std::vector<int> out;
        for (int a = 0; a < 16; a++)
            for (int b = 0; b < 16; b++)
                for (int c = 0; c < 16; c++)
                    if (a != b && b != c && a != c &&
                        (line(a, b, c, column, row) || line(a, b, c, row, column)))
                        out.push_back(1 << a | 1 << b | 1 << c);
        // The loops meet the same three pixels in several orders, so equal masks are dropped.
        std::sort(out.begin(), out.end());
        out.erase(std::unique(out.begin(), out.end()), out.end());
        return out;
    }

    const DrawnPage& page_;
    AreaRect area_;
    int factor_, origin_, bytes_;

  public:
    // Must stay between bytes_ and pixels_: members are built in the order of declaration, width
    // needs bytes_, and pixels_ needs both sizes.
    int width, height;

  private:
    std::vector<std::vector<int>> pixels_;
};

// A failed ASSERT leaves this function but not the test that called it. The extra entry at the end
// of each row is compared too.
void expect_equal(const Model& model) {
    const ReducedMap& map = settings.reduce_image;
    ASSERT_EQ(map.width, model.width);
    ASSERT_EQ(map.height, model.height);
    for (int y = 0; y < map.height; y++)
        ASSERT_EQ(std::vector<int>(map.rows[y], map.rows[y] + map.width + 1), model.row(y))
            << "row " << y;
}

TEST(ReducedMap, EqualsThePlainModel) {
    struct Case {
        int dpi, factor, document_type;
        bool along_rows, along_columns;
    };
    // The resolutions 149 and 150, and 299 and 300, lie on both sides of the points where the
    // factor changes.
    const Case cases[] = {
        {149, 1, 2, false, false}, {150, 2, 2, false, false}, {200, 2, 0, true, false},
        {200, 2, 1, false, true},  {299, 2, 2, true, true},   {300, 4, 2, false, false},
    };
    // The whole page, an area that begins inside a byte, one that lies within a single byte, and
    // one with whole bytes and a height divisible by 4.
    const AreaRect areas[] = {{0, 0, 101, 43}, {13, 5, 70, 33}, {18, 1, 3, 2}, {8, 0, 64, 40}};
    std::mt19937 random(3);
    for (const Case& c : cases)
        for (const AreaRect& area : areas)
            for (const unsigned percent : {5, 30, 80}) {
                SCOPED_TRACE(testing::Message() << c.dpi << " dpi, column " << area.x);
                DrawnPage page(101, 43, c.dpi);
                for (int y = 0; y < page.height; y++)
                    for (int x = 0; x < page.width; x++)
                        if (random() % 100 < percent) page.set(x, y);
                const OpenedPage opened(page, area, c.document_type);
                expect_equal(Model(page, area, c.factor, c.along_rows, c.along_columns));
            }
}

// Every cell of 4 x 4 pixels there is, beside white cells that leave it alone.
TEST(ReducedMap, KeepsLineFragmentsOnly) {
    DrawnPage page(2048, 1024, 300);
    // 256 cells to a row, 8 columns apart. Cell 0x103 is number 259 and begins at column 24, row
    // 4; its bits 0, 1 and 8 blacken (24, 4), (25, 4) and (24, 6).
    for (int cell = 0; cell < 0x10000; cell++)
        for (int i = 0; i < 16; i++)
            if (cell >> i & 1) page.set(cell % 256 * 8 + i % 4, cell / 256 * 4 + i / 4);
    const OpenedPage opened(page);
    expect_equal(Model(page, {0, 0, 2048, 1024}, 4, false, false));
}

// A thin upright line that begins a byte must not vanish: it also blackens the cell before.
TEST(ReducedMap, KeepsAThinLineBesideAWhiteByte) {
    DrawnPage page(32, 12, 300);
    page.fill(16, 0, 16, 11);
    const OpenedPage opened(page);
    // Column 16 belongs to cell 4, which is map column 6 with the margin; column 5 is the cell
    // before it.
    EXPECT_EQ(settings.reduce_image.rows[1][5], 1);
    expect_equal(Model(page, {0, 0, 32, 12}, 4, false, false));
}

TEST(ReducedMap, LargePagesTakeTheNextFactor) {
    // 100 dpi alone would give factor 1, as 149 does above; the 6000 rows raise it to 2.
    DrawnPage page(16, 6000, 100);
    const OpenedPage opened(page);
    EXPECT_EQ(settings.HSCALE_RATIO, 2);
    EXPECT_EQ(settings.HSFONT, 100 / 12);
}

TEST(ReducedMap, LeadsBackToThePage) {
    DrawnPage page(120, 50, 300);
    std::mt19937 random(5);
    for (uint8_t& byte : page.bits)
        byte = static_cast<uint8_t>(random());
    const AreaRect area{13, 5, 90, 42};
    const OpenedPage opened(page, area);

    ErectRect rect{};
    // Without limits, x0 would give (2 - 2) * 4 + 8 = 8 and y1 would give (11 - 1) * 4 + 3 + 5 =
    // 48. Both are cut to the area, while x1 = (3 - 2) * 4 + 3 + 8 = 15 lies inside.
    rect.x0 = 2, rect.x1 = 3, rect.y0 = 2, rect.y1 = 11;
    bs_erect_conversion(rect);
    EXPECT_EQ(rect.x0, 13);  // the map begins at column 8, the area at 13
    EXPECT_EQ(rect.x1, 15);
    EXPECT_EQ(rect.y0, 9);
    EXPECT_EQ(rect.y1, 46);  // the area's last row
    EXPECT_EQ(rect.height, 38);

    // Two rows of an outline, the second in two runs, the first reaching out of the area.
    const Rect outline{2, 9, 4, 5};
    RowRecord* two = new_row(2);
    two->pairs()[0] = {3, 4};
    two->pairs()[1] = {7, 7};
    RowRuns runs[] = {new_row(2, 9), two};
    // Filled with 9, so that a pixel left unwritten shows up. The size is 8 by 2 map pixels times
    // 4, plus a border of one pixel on each side.
    std::vector<std::vector<uint8_t>> pixels(10, std::vector<uint8_t>(34, 9));
    std::vector<uint8_t*> rows;
    for (auto& row : pixels)
        rows.push_back(row.data());
    int width, height;
    Oimage_map(runs, outline, &width, &height, rows.data());
    ASSERT_EQ(width, 34);
    ASSERT_EQ(height, 10);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            // Leads from the picture back to the map column. Picture rows 1 to 4 belong to the
            // first map row, whose run covers the full width; below them only columns 3, 4 and 7
            // are covered.
            const int column = (x - 1) / 4 + 2;
            const bool border = x == 0 || x == 33 || y == 0 || y == 9;
            const bool covered = y <= 4 || column == 3 || column == 4 || column == 7;
            const int page_x = 8 + x - 1, page_y = 5 + 12 + y - 1;
            const bool black = !border && covered && page_x >= 13 && page.get(page_x, page_y);
            EXPECT_EQ(pixels[y][x], black) << x << ", " << y;
        }
}

// Every rectangle of a finished tree is converted, and none twice.
TEST(ReducedMap, ConvertsASectionTreeOnce) {
    DrawnPage page(400, 400, 300);
    const OpenedPage opened(page);
    // One rectangle serves for the nodes: columns 12 to 21 become 40 to 79, and rows 11 to 20 the
    // same. A second conversion would turn 40 into 152, so it could not go unnoticed.
    const auto place = [](auto* node) {
        copy_rect_erect({12, 21, 11, 20}, *node);
        return node;
    };
    SectionBlock* root = place(bm_sectionblock());
    SectionBlock* text = place(new_section(root));
    TextLine* line = place(bm_new<TextLine>());
    append_node(text->lines(), line);
    RectBlock* word = line->first_block = line->last_block = place(bm_block_rect());
    RectBlock* letter = place(new_rectblock(word));

    SectionBlock* table = place(new_ntsection(root));
    table->kind = kTable;
    uint16_t columns[] = {12, 21};
    table->col_bounds = columns;
    table->col_count = 1;
    SectionBlock* cell_text = place(new_section(table));
    SectionBlock* picture = place(new_ntsection(table));
    RectBlock* ink = place(bm_block_rect());
    append_node(picture->blocks(), ink);
    ink->runs = new_runs(10);
    ink->runs[9] = new_row(13, 14);
    // This area can be reached only through the parts of white, so the conversion has to go down
    // into combined areas.
    WhiteArea* part = place(bm_new<WhiteArea>());
    WhiteArea* white = bm_new<WhiteArea>();
    white->parts = &part;
    white->part_count = 1;
    append_node(ink->whites(), white);

    all_axis_conversion(root);
    for (const ErectRect* rect : std::initializer_list<const ErectRect*>{
             root, text, line, word, letter, table, cell_text, picture, ink, part}) {
        EXPECT_EQ(rect->x0, 40);
        EXPECT_EQ(rect->x1, 79);
        EXPECT_EQ(rect->y0, 40);
        EXPECT_EQ(rect->height, 40);
    }
    // The bound is converted like a right edge: (21 - 2) * 4 + 3 = 79.
    EXPECT_EQ(columns[1], 79);
    // A run covers its map pixels in full: 13 starts at (13 - 2) * 4 = 44, and 14 ends at (14 - 2)
    // * 4 + 3 = 51.
    EXPECT_EQ(ink->runs[9]->pairs()[0].start, 44);
    EXPECT_EQ(ink->runs[9]->pairs()[0].end, 51);
    EXPECT_EQ(ink->trace_y, 10);
    EXPECT_EQ(picture->parent, table);
}

}  // namespace
}  // namespace nuv::layout
