// The grid of a table and the chains of parts that cover its rectangles.
//
// A part covers all rectangles of its range and stands in one chain only, so chains grow together:
// an element's chain may hold parts that lie elsewhere. Whoever reads one looks at their ranges.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/tables/grid/grid.h"

namespace nuv::layout {

namespace {

RectBlock* chain_head(RectBlock* part) {
    while (part->prev != nullptr)
        part = part->prev;
    return part;
}

bool within(int i, int first, int last) {
    return first <= i && i <= last;
}

/// The last part of the chain that fits, up to the first one whose side lies exactly at the grid
/// rectangle's.
template <class Fits, class Exact>
int find_side(RectBlock* chain, RectBlock** part, Fits fits, Exact exact) {
    int result = 0;
    for (RectBlock* p = chain; p != nullptr; p = p->next) {
        const WhiteArea& w = *p->white_head;
        if (!fits(w)) continue;
        *part = p;
        if (exact(w)) return 1;
        result = 2;
    }
    return result;
}

/// Tests for parts that cover a grid rectangle and begin in its row, or in its column.
auto begins_in_row(int col, int row) {
    return [=](const WhiteArea& w) {
        return w.saved_y0 == row && within(col, w.saved_x0, w.saved_x1);
    };
}
auto begins_in_column(int col, int row) {
    return [=](const WhiteArea& w) {
        return w.saved_x0 == col && within(row, w.saved_y0, w.saved_y1);
    };
}

template <class Visit>
void each_element(const CellMatrix& matrix, const RectBlock* part, Visit visit) {
    const WhiteArea& w = *part->white_head;
    for (int row = w.saved_y0; row <= w.saved_y1; row++)
        for (int col = w.saved_x0; col <= w.saved_x1; col++)
            visit(matrix.at(row, col));
}

/// Whether the part's range lies in the grid and its white area reaches that range.
bool cell_validp(const TableFormContext& form, const RectBlock* part) {
    const auto valid = [&](const BoundaryList& list) {
        const WhiteArea& w = *part->white_head;
        const int first = list.first_cell(w), last = list.last_cell(w);
        return 1 <= first && first <= last && last <= list.last() &&
               list.far(w) >= list.pos[first - 1] && list.near(w) <= list.pos[last];
    };
    return valid(form.cols) && valid(form.rows);
}

}  // namespace

// ---- chains

void clist_append(RectBlock*& list, RectBlock* part) {
    if (part == nullptr) return;
    RectBlock* head = chain_head(part);
    if (list == nullptr) {
        list = head;
        return;
    }
    if (chain_head(list) == head) return;
    RectBlock* tail = list;
    while (tail->next != nullptr)
        tail = tail->next;
    tail->next = head;
    head->prev = tail;
}

RectBlock* clist_rewind(RectBlock*& list) {
    if (list != nullptr) list = chain_head(list);
    return list;
}

int clist_tleft(RectBlock* chain, int col, int row, RectBlock** part) {
    return find_side(chain, part, begins_in_row(col, row),
                     [=](const WhiteArea& w) { return w.saved_x0 == col; });
}
int clist_tright(RectBlock* chain, int col, int row, RectBlock** part) {
    return find_side(chain, part, begins_in_row(col, row),
                     [=](const WhiteArea& w) { return w.saved_x1 == col; });
}
int clist_tupper(RectBlock* chain, int col, int row, RectBlock** part) {
    *part = nullptr;
    return find_side(chain, part, begins_in_column(col, row),
                     [=](const WhiteArea& w) { return w.saved_y0 == row; });
}
int clist_tlower(RectBlock* chain, int col, int row, RectBlock** part) {
    return find_side(chain, part, begins_in_column(col, row),
                     [=](const WhiteArea& w) { return w.saved_y1 == row; });
}

RectBlock* cblk_match(RectBlock* chain, int col, int row) {
    for (RectBlock* p = clist_rewind(chain); p != nullptr; p = p->next) {
        const WhiteArea& w = *p->white_head;
        if (within(col, w.saved_x0, w.saved_x1) && within(row, w.saved_y0, w.saved_y1)) return p;
    }
    return nullptr;
}

// ---- the grid

void mat_append(const CellMatrix& matrix, RectBlock* part) {
    each_element(matrix, part, [=](GridElement& e) { clist_append(e.parts, part); });
}

void mat_remove(const CellMatrix& matrix, const RectBlock* part) {
    each_element(matrix, part, [](GridElement& e) { e.parts = nullptr; });
}

RectBlock* mat_hold(const CellMatrix& matrix, RectBlock* part) {
    RectBlock* rest = part->prev != nullptr ? chain_head(part) : part->next;
    if (part->prev != nullptr) part->prev->next = part->next;
    if (part->next != nullptr) part->next->prev = part->prev;
    part->prev = part->next = nullptr;
    mat_remove(matrix, part);
    for (const RectBlock* p = rest; p != nullptr; p = p->next)
        mat_remove(matrix, p);
    return rest;
}

void mat_release(const CellMatrix& matrix, RectBlock* chain) {
    for (RectBlock *p = chain, *next; p != nullptr; p = next) {
        next = p->next;
        p->prev = p->next = nullptr;
        mat_append(matrix, p);
    }
}

void mat_start(TableFormContext& form) {
    CellMatrix& matrix = form.matrix;
    matrix.ncols = form.cols.last();
    matrix.nrows = form.rows.last();
    matrix.stride = matrix.ncols + 1;
    matrix.elems = bm_new<GridElement>((matrix.nrows + 1) * matrix.stride);

    for (int i = 0; i < form.part_count; i++) {
        RectBlock* part = form.parts[i];
        part->prev = part->next = nullptr;
        if (cell_validp(form, part)) {
            mat_append(matrix, part);
            mbd_onfrmchild(form, part);
        } else if (!(part->kind & kPartGround)) {
            clist_append(form.side, part);
        }
    }
    for (RectBlock* part = clist_rewind(form.side); part != nullptr; part = part->next) {
        cell_set_ci(part, 0, 0, 0, 0);
        mbd_onfrmchild(form, part);
    }
    mat_setlinew(form);
    mat_otherblks(form);
    rl_mkfilter(form.cols, form.rows);
    rl_mkfilter(form.rows, form.cols);
}

}  // namespace nuv::layout
