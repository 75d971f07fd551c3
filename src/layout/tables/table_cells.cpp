// The cells of a table: one block for each white area, holding what was found in it.
//
// A cell's rectangle is that of its contents, with a little white around a flat line of text. Marks
// in the white area that are no block of their own widen it.
#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

/// Undetermined contents count as text, and so does a block that they are wrapped around.
void undetermined_to_text(RectBlock* table) {
    for (RectBlock *c = table->nt_head, *next; c != nullptr; c = next) {
        next = c->next;
        if (c->kind != kUndetermined) continue;
        if (c->nt_head != nullptr) transfer_block(0, 1, c->nt_head, c, c);
        transfer_block(0, 1, c, table, table);
        c->kind = kText;
    }
}

/// Moves the children into the cells of their white areas; one without any is left out.
template <class Enter>
void distribute(List<RectBlock> children, RectBlock* cells, int count, Enter enter) {
    while (RectBlock* child = children.head) {
        remove_node(children, child);
        if (child->ground_no < 1 || child->ground_no > count) continue;
        RectBlock* cell = &cells[child->ground_no - 1];
        enter(cell, child);
        compare_erect(*child, *cell);
    }
}

/// The cell's own copy of its white area.
WhiteArea* give_white(RectBlock* cell, const WhiteArea* source) {
    WhiteArea* white = bm_new<WhiteArea>();
    if (source->part_count == 0)
        copy_rect_erect(*source, *white);
    else
        copy_rect_erect({source->saved_x0, source->saved_x1, source->saved_y0, source->saved_y1},
                        *white);
    cell->white_head = cell->white_tail = white;
    return white;
}

/// Fits a cell to the black pixels of its white area.
class CellFitter {
  public:
    CellFitter(RectBlock* cell, const WhiteArea* white, const RectBlock* table, uint8_t** map)
        : cell_(cell), white_(white), table_(table), map_(map) {}

    /// Widens the cell into the white around it, up to half a character, but not where that would
    /// bring it to the ruling.
    void pad() {
        const int rows = settings.VSFONT05, columns = settings.HSFONT05;
        const int top = white_end(cell_->y0 - 1, table_->y0, -1, rows, &CellFitter::row_is_black);
        if (top - white_->y0 > near_row()) cell_->y0 = static_cast<int16_t>(top + 1);
        const int bottom = white_end(cell_->y1 + 1, table_->y1, 1, rows, &CellFitter::row_is_black);
        if (white_->y1 - bottom > near_row()) cell_->y1 = static_cast<int16_t>(bottom - 1);
        const int left =
            white_end(cell_->x0 - 1, table_->x0, -1, columns, &CellFitter::column_is_black);
        if (left - white_->x0 > near_column()) cell_->x0 = static_cast<int16_t>(left + 1);
        const int right =
            white_end(cell_->x1 + 1, table_->x1, 1, columns, &CellFitter::column_is_black);
        if (white_->x1 - right > near_column()) cell_->x1 = static_cast<int16_t>(right - 1);
    }

    /// Takes in what is black above, below and beside the cell. New columns may hold more rows.
    void fit() {
        up();
        down();
        for (int x = cell_->x0; x >= white_->x0 + 2; x--) {
            if (column_is_black(x))
                cell_->x0 = static_cast<int16_t>(x);
            else if (x - white_->x0 <= near_column())
                break;
        }
        for (int x = cell_->x1; x <= white_->x1 - 2; x++) {
            if (column_is_black(x))
                cell_->x1 = static_cast<int16_t>(x);
            else if (white_->x1 - x <= near_column())
                break;
        }
        up();
        down();
    }

  private:
    static int near_row() { return (settings.VSPOINT10 + 5) / 10; }
    static int near_column() { return (settings.HSPOINT10 + 5) / 10; }

    bool row_is_black(int y) const { return any_black(map_, cell_->x0, cell_->x1, y, y); }
    bool column_is_black(int x) const { return any_black(map_, x, x, cell_->y0, cell_->y1); }

    /// Where a walk over white rows or columns ends: at black, at the limit, or after `most`.
    int white_end(int from, int limit, int step, int most,
                  bool (CellFitter::*is_black)(int) const) const {
        int at = from;
        while (at != limit && (at - from) * step < most && !(this->*is_black)(at))
            at += step;
        return at;
    }

    void up() {
        for (int y = cell_->y0; y >= white_->y0 + 2; y--) {
            if (row_is_black(y))
                cell_->y0 = static_cast<int16_t>(y);
            else if (y - white_->y0 <= near_row())
                break;
        }
    }
    void down() {
        for (int y = cell_->y1; y <= white_->y1 - 2; y++) {
            if (row_is_black(y))
                cell_->y1 = static_cast<int16_t>(y);
            else if (white_->y1 - y <= near_row())
                break;
        }
    }

    RectBlock* cell_;
    const WhiteArea* white_;
    const RectBlock* table_;
    uint8_t** map_;
};

void place_cell(RectBlock* cell, const WhiteArea* white, const RectBlock* table, bool text_only,
                uint8_t** map) {
    const bool has_text = cell->text_head != nullptr;
    const int16_t middle = static_cast<int16_t>((white->x0 + white->x1) / 2);
    const Rect start = {middle, middle, static_cast<int16_t>(white->y0 + 1),
                        static_cast<int16_t>(white->y1 - 1)};
    if (!has_text) copy_rect_erect(start, *cell);
    give_white(cell, white);

    CellFitter fitter(cell, white, table, map);
    if (has_text && cell->height < settings.VSPOINTI) fitter.pad();
    if (text_only) fitter.fit();
    const bool unchanged = cell->x0 == start.x0 && cell->x1 == start.x1 && cell->y0 == start.y0 &&
                           cell->y1 == start.y1;
    if (!has_text && unchanged) {
        copy_rect_erect(*white, *cell);
        cell->kind = kGround;
    }
    cell->set_size();
}

}  // namespace

void table_group(RectBlock* table, uint8_t** map) {
    undetermined_to_text(table);
    const int count = table->white_count;
    if (count <= 0) return;
    RectBlock* cells = bm_block_rect(count);
    distribute(table->texts(), cells, count, [](RectBlock* cell, RectBlock* child) {
        append_node(cell->texts(), child);
        cell->text_count++;
    });
    table->text_count = 0;

    {
        Scratch<bool> holds_other(count + 1);
        for (const RectBlock* c = table->nt_head; c != nullptr; c = c->next)
            if (c->ground_no <= count) holds_other[c->ground_no] = true;
        const WhiteArea* white = table->white_head;
        for (int i = 0; i < count && white != nullptr; i++, white = white->next)
            place_cell(&cells[i], white, table, !holds_other[i + 1], map);
    }

    distribute(table->nontexts(), cells, count, [](RectBlock* cell, RectBlock* child) {
        append_node(cell->nontexts(), child);
        if (cell->kind == kGround) cell->kind = kUndetermined;
    });
    table->table = nullptr;  // it would name children that are gone
    for (int i = 0; i < count; i++) {
        cells[i].serial = static_cast<uint16_t>(i + 1);
        append_node(table->nontexts(), &cells[i]);
    }
}

}  // namespace nuv::layout
