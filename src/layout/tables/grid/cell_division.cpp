// Fits the parts to the ruled grid: they are cut along ruled boundaries and freed of overlaps, and
// each rectangle without a part gets an empty one.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/tables/grid/grid.h"

namespace nuv::layout {
namespace {

/// Whether boundary idx is ruled all across the part.
bool mat_div_ok(const TableFormContext& form, const BoundaryList& list, const RectBlock* part,
                int idx) {
    const BoundaryList& other = form.crossing(list);
    const WhiteArea& white = *part->white_head;
    for (int t = other.first_cell(white); t <= other.last_cell(white); t++)
        if (!is_ruled(form.matrix.border(list, idx, t))) return false;
    return true;
}

/// A part of the chain that boundary idx cuts, or null.
RectBlock* find_cut(const TableFormContext& form, const BoundaryList& list, RectBlock* chain,
                    int idx) {
    for (RectBlock* p = chain; p != nullptr; p = p->next) {
        const WhiteArea& white = *p->white_head;
        if (list.first_cell(white) <= idx && idx < list.last_cell(white) &&
            mat_div_ok(form, list, p, idx))
            return p;
    }
    return nullptr;
}

void cut_parts(TableFormContext& form, const BoundaryList& list) {
    const BoundaryList& other = form.crossing(list);
    for (int idx = 1; idx < list.last(); idx++)
        for (int t = 1; t < other.count; t++) {
            // A cut links the chain anew, so the search begins at the element again.
            RectBlock*& chain = form.matrix.cell(list, idx, t).parts;
            while (RectBlock* part = find_cut(form, list, chain, idx)) {
                RectBlock* rest = mat_hold(form.matrix, part);
                RectBlock* behind = cell_division(list, part, idx);
                rl_set_bi(list, part, part);
                rl_set_bi(list, behind, behind);
                mat_release(form.matrix, rest);
                mat_release(form.matrix, part);
            }
        }
}

template <class Visit>
void each_content_element(const CellMatrix& matrix, const RectBlock* part, Visit visit) {
    for (int row = part->content_row0; row <= part->content_row1; row++)
        for (int col = part->content_col0; col <= part->content_col1; col++)
            visit(matrix.at(row, col));
}

/// Where the boundaries around a range of the grid lie on the map, at the middle of each side.
Rect lines_around(const TableFormContext& form, int col0, int row0, int col1, int row1) {
    const BoundaryList &cols = form.cols, &rows = form.rows;
    const int x = (cols.pos[col0 - 1] + cols.pos[col1]) / 2;
    const int y = (rows.pos[row0 - 1] + rows.pos[row1]) / 2;
    return {
        static_cast<int16_t>(cols.on_map(col0 - 1, y)), static_cast<int16_t>(cols.on_map(col1, y)),
        static_cast<int16_t>(rows.on_map(row0 - 1, x)), static_cast<int16_t>(rows.on_map(row1, x))};
}

}  // namespace

void mat_celldiv1(TableFormContext& form) {
    cut_parts(form, form.cols);
    cut_parts(form, form.rows);
}

RectBlock* mat_finddup(const TableFormContext& form) {
    for (int row = 1; row <= form.matrix.nrows; row++)
        for (int col = 1; col <= form.matrix.ncols; col++) {
            RectBlock*& parts = form.matrix.at(row, col).parts;
            if (parts != nullptr && (parts->prev != nullptr || parts->next != nullptr))
                return clist_rewind(parts);
        }
    return nullptr;
}

void mat_flatten(TableFormContext& form, RectBlock* chain) {
    const CellMatrix& matrix = form.matrix;
    int n = 0;
    for (const RectBlock* p = chain; p != nullptr; p = p->next)
        n++;
    Scratch<RectBlock*> parts(n, false);
    for (int i = 0; i < n; i++, chain = chain->next) {
        parts[i] = chain;
        mat_remove(matrix, chain);
    }

    // Each goes where its contents are. A ground has none, unless they are no text: those are kept.
    for (int i = 0; i < n; i++)
        parts[i]->prev = parts[i]->next = nullptr;
    for (int i = 0; i < n; i++)
        if (!(parts[i]->kind & kPartGround))
            each_content_element(matrix, parts[i],
                                 [&](GridElement& e) { clist_append(e.parts, parts[i]); });
    for (int i = 0; i < n; i++) {
        RectBlock* part = parts[i];
        if (part->kind & kPartGround) {
            if (part->nt_head != nullptr) clist_append(form.side, part);
        } else if (part->prev == nullptr && part->next == nullptr) {
            cell_set_ci(part, part->content_col0, part->content_row0, part->content_col1,
                        part->content_row1);
        } else {
            each_content_element(matrix, part, [](GridElement& e) { e.parts = nullptr; });
            part->prev = part->next = nullptr;
            clist_append(form.side, part);
        }
    }
}

void mat_addempty(TableFormContext& form) {
    for (int row = 1; row <= form.matrix.nrows; row++)
        for (int col = 1; col <= form.matrix.ncols; col++) {
            RectBlock*& parts = form.matrix.at(row, col).parts;
            if (parts != nullptr) continue;
            const Rect r = lines_around(form, col, row, col, row);
            RectBlock* part = cell_make_s(r.x0, r.y0, r.x1, r.y1);
            cell_set_ci(part, col, row, col, row);
            cell_set_bi(part, col, row, col, row);
            part->kind = kPartEmpty | kPartGround;
            clist_append(parts, part);
        }
}

void mat_fixcord(TableFormContext& form) {
    for (int row = 1; row <= form.matrix.nrows; row++)
        for (int col = 1; col <= form.matrix.ncols; col++) {
            const RectBlock* part = form.matrix.at(row, col).parts;
            if (!starts_at(part, row, col)) continue;
            WhiteArea& white = *part->white_head;
            const Rect r =
                lines_around(form, white.saved_x0, white.saved_y0, white.saved_x1, white.saved_y1);
            // The page may cut off a corner of a turned table, and cells with it.
            const Rect& table = *form.table;
            white.x0 = static_cast<int16_t>(std::clamp<int>(r.x0 + 1, table.x0, table.x1));
            white.x1 = static_cast<int16_t>(std::clamp<int>(r.x1 - 1, table.x0, table.x1));
            white.y0 = static_cast<int16_t>(std::clamp<int>(r.y0 + 1, table.y0, table.y1));
            white.y1 = static_cast<int16_t>(std::clamp<int>(r.y1 - 1, table.y0, table.y1));
            white.set_size();
        }
}

}  // namespace nuv::layout
