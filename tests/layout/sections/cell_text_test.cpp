// The text of table cells is fitted to the gaps that run through the whole table.
#include <gtest/gtest.h>

#include <vector>

#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/sections/sections.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

Rect letter(int x, int y, int width = 10, int height = 10) {
    return {static_cast<int16_t>(x), static_cast<int16_t>(x + width - 1), static_cast<int16_t>(y),
            static_cast<int16_t>(y + height - 1)};
}

/// A table over the map's columns 90 to 700 and rows 90 to 400. Its texts are made in the column's
/// container and each moves to a cell of its own.
struct Table : Column {
    Table() : table(new_ntsection(&root)) {
        table->kind = kFrame;
        table->sflags = kFrameTable;
        copy_rect_erect({90, 700, 90, 400}, *table);
        static uint16_t columns[] = {90, 700}, rows[] = {90, 400};
        table->col_bounds = columns;
        table->row_bounds = rows;
        table->col_count = 1;
        table->line_count = 1;
    }
    SectionBlock* cell(SectionBlock* text) {
        SectionBlock* cell = new_ntsection(table);
        cell->kind = kGround;
        remove_section(container->texts(), text);
        add_section(cell->texts(), text);
        return cell;
    }
    SectionBlock root{};
    SectionBlock* table;
};

TEST(CellText, CloseTextOfARowIsJoined) {
    for (const int gap : {3, 30}) {
        Table t;
        SectionBlock* cell = t.cell(t.text({letter(100, 100)}));
        SectionBlock* second = t.text({letter(110 + gap - 1, 100)});
        remove_section(t.container->texts(), second);
        add_section(cell->texts(), second);
        ftable_break_txcel(&t.root);
        EXPECT_EQ(count_section(cell->text_head), gap == 3 ? 1 : 2) << gap;
    }
}

// Three lines of text that were taken for columns, beside a cell that shows the rows.
TEST(CellText, RowsOfTheTableTurnVerticalText) {
    Table t;
    std::vector<std::vector<Rect>> rows, columns;
    for (int i = 0; i < 6; i++) {
        rows.push_back({});
        columns.push_back({});
        for (int j = 0; j < 6; j++) {
            rows[static_cast<size_t>(i)].push_back(letter(100 + 14 * j, 100 + 30 * i));
            columns[static_cast<size_t>(i)].push_back(letter(470 - 14 * i, 100 + 30 * j));
        }
    }
    t.cell(t.lines(rows));
    SectionBlock* vertical = t.lines(columns, kVertical);
    t.cell(vertical);
    ftable_break_txcel(&t.root);
    EXPECT_EQ(vertical->dir, kHorizontal);
    EXPECT_EQ(count_nodes(vertical->line_head), 6);
}

// Nine rows of two entries each. One cell has them in a single line.
TEST(CellText, LinesAreCutBetweenTheColumns) {
    for (const bool whole : {false, true}) {
        Table t;
        if (whole) settings.spm_flag = 1u << Stage::kWholeCellLines;
        std::vector<std::vector<Rect>> lines;
        for (int i = 0; i < 9; i++)
            lines.push_back({letter(100, 100 + 20 * i, 40), letter(300, 100 + 20 * i, 40)});
        SectionBlock* text = t.lines(lines);
        t.cell(text);
        ftable_break_txcel(&t.root);
        EXPECT_EQ(count_nodes(text->line_head), whole ? 9 : 18);
        EXPECT_EQ(text->line_tail->next, nullptr);
        EXPECT_EQ(text->line_tail->x0, whole ? 100 : 300);
    }
}

}  // namespace
}  // namespace nuv::layout
