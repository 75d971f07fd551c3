// The last steps on a table's grid: which sides of each cell are ruled, merging the cells that no
// rule parts, and handing cells and grid to the table.
//
// By now each grid rectangle belongs to one part.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/tables/grid/grid.h"

namespace nuv::layout {
namespace {

// ---- one side of a cell: four bits of its border word

enum class Side { kNear, kFar };

/// Left 12, top 8, right 4, bottom 0.
int shift_of(const BoundaryList& list, Side side) {
    // For columns near and far mean left and right, for rows top and bottom.
    return (list.columns ? 4 : 0) + (side == Side::kNear ? 8 : 0);
}
int border(const RectBlock* part, const BoundaryList& list, Side side) {
    return part->white_head->border >> shift_of(list, side) & 15;
}
void set_border(RectBlock* part, const BoundaryList& list, Side side, int value) {
    const int shift = shift_of(list, side);
    uint16_t& word = part->white_head->border;
    // The value must fit in four bits, or it would spill into another side. Setting the top of
    // 0x1111 to 3 gives 0x1311.
    word = static_cast<uint16_t>((word & ~(15 << shift)) | value << shift);
}

/// Visits each part once, row by row.
template <class Visit>
void each_part(const TableFormContext& form, Visit visit) {
    for (int row = 1; row <= form.matrix.nrows; row++)
        for (int col = 1; col <= form.matrix.ncols; col++) {
            // The matrix is read anew at each cell, so a visit may merge parts: a cell taken over
            // by an earlier part is no longer the start of one and is passed over.
            RectBlock* part = form.matrix.at(row, col).parts;
            if (starts_at(part, row, col)) visit(part);
        }
}

// ---- neighbours agree on the side they share

/// Whether a neighbour in interval i has this side ruled.
bool neighbour_is_ruled(const TableFormContext& form, const BoundaryList& list,
                        const RectBlock* part, int i, Side side) {
    const BoundaryList& other = form.crossing(list);
    const WhiteArea& white = *part->white_head;
    // The crossing list gives the cells along the shared side. One ruled neighbour among them is
    // enough, and empty cells don't count.
    for (int t = other.first_cell(white); t <= other.last_cell(white); t++) {
        const RectBlock* p = form.matrix.cell(list, i, t).parts;
        if (p != nullptr && border(p, list, side) != 0) return true;
    }
    return false;
}

// One pass over all parts; true when a side was changed. A tall part may adopt a rule from one
// small neighbour, and the other neighbours along that side then have to adopt it from the tall
// part, possibly in a further pass.
bool mat_fixcbd(TableFormContext& form) {
    bool changed = false;
    each_part(form, [&](RectBlock* part) {
        for (const BoundaryList* list : {&form.cols, &form.rows}) {
            const auto adopt = [&](int neighbour, Side side, Side facing) {
                // The table's outer sides have no neighbour, and a side already ruled keeps its
                // value. As sides only go from 0 to 1, repeated passes come to an end.
                if (neighbour < 1 || neighbour > list->last() || border(part, *list, side) != 0 ||
                    !neighbour_is_ruled(form, *list, part, neighbour, facing))
                    return;
                set_border(part, *list, side, 1);
                changed = true;
            };
            // The neighbour before the part touches it with its far side, the one behind with its
            // near side.
            adopt(list->first_cell(*part->white_head) - 1, Side::kNear, Side::kFar);
            adopt(list->last_cell(*part->white_head) + 1, Side::kFar, Side::kNear);
        }
    });
    return changed;
}

// ---- merging

void take_contents(RectBlock* a, const RectBlock* b) {
    const auto take = [a](int kind, RectBlock* blocks) {
        for (RectBlock *block = blocks, *next; block != nullptr; block = next) {
            // The link is read before the block is handed over, since a block in a new chain may
            // no longer lead to its old successor.
            next = block->next;
            cell_append_cc(kind, block, a);
        }
    };
    take(1, b->text_head);
    take(kNonText, b->nt_head);
}

// Part a grows over b and takes b's far border. Its near side stays, and the two sides across need
// no change because combine_along has found them equal.
void cell_combine(RectBlock* a, const RectBlock* b, const BoundaryList& list) {
    take_contents(a, b);
    list.last_cell(*a->white_head) = list.last_cell(*b->white_head);
    set_border(a, list, Side::kFar, border(b, list, Side::kFar));
}

/// Merges parts with those behind them, across the columns or down the rows.
int combine_along(TableFormContext& form, const BoundaryList& list) {
    const BoundaryList& other = form.crossing(list);
    int merges = 0;
    each_part(form, [&](RectBlock* a) {
        const WhiteArea& place = *a->white_head;
        const int last = list.last_cell(place);
        // A part at the end of the list has nothing behind it, and a ruled side forbids the merge.
        if (last >= list.last() || border(a, list, Side::kFar) != 0) return;
        const int first = other.first_cell(place);
        RectBlock* b = form.matrix.cell(list, last + 1, first).parts;
        // Both parts must cover the same cells across, or the union would not be a rectangle.
        // Their borders there must match as well, because the merged part has one value for each
        // side.
        if (b == nullptr || other.first_cell(*b->white_head) != first ||
            other.last_cell(*b->white_head) != other.last_cell(place) ||
            border(a, other, Side::kNear) != border(b, other, Side::kNear) ||
            border(a, other, Side::kFar) != border(b, other, Side::kFar))
            return;
        // The part grows first and is then entered anew, so that the cells taken from b lead to a.
        // It takes one neighbour per pass: four open cells in a row become two, and one in the
        // next pass.
        cell_combine(a, b, list);
        mat_remove(form.matrix, a);
        mat_append(form.matrix, a);
        merges++;
    });
    return merges;
}

// ---- contents of the parts without a place

void cblk_dists(int kind, TableFormContext& form, RectBlock* block) {
    // Rows and columns are left as soon as they begin behind the block's far side, since later
    // ones lie further away still.
    for (int row = 1; row <= form.matrix.nrows && form.rows.pos[row - 1] <= form.rows.far(*block);
         row++)
        for (int col = 1;
             col <= form.matrix.ncols && form.cols.pos[col - 1] <= form.cols.far(*block); col++) {
            RectBlock* part = form.matrix.at(row, col).parts;
            if (part == nullptr) continue;
            // A part spanning several cells is handled at its first cell only. The column moves on
            // to saved_x1 but not back, and the loop's increment then steps past it.
            if (!starts_at(part, row, col)) {
                col = std::max<int>(col, part->white_head->saved_x1);
                continue;
            }
            // A block that lies wholly in one part goes there and the search ends. One that merely
            // overlaps is clipped to the part, and the search goes on because other parts may get
            // a share.
            if (if_bs_rect_within(*block, *part->white_head))
                return cell_append_cc_inside(kind, block, part, set_inside(part));
            if (if_bs_rect_overlap(*block, *part->white_head))
                cell_clip_cc_inside(kind, block, part, set_inside(part));
        }
}

// ---- the finished table

void gather_cells(TableFormContext& form) {
    RectBlock* table = form.table;
    // The table's old list is dropped here; the cells take its place.
    table->nt_head = table->nt_tail = nullptr;
    table->table = nullptr;
    each_part(form, [table](RectBlock* part) {
        if (part->kind & kPartGround) {
            copy_rect_erect(*part->white_head, *part);
        } else {
            for (const RectBlock* head : {part->text_head, part->nt_head})
                for (const RectBlock* b = head; b != nullptr; b = b->next)
                    compare_rect(*b, *part->white_head);
        }
        // The kind is replaced only now because the branch above still needs the ground flag.
        part->kind = kGround;
        append_node(table->nontexts(), part);
    });
}

/// Raises a cell's side and the segments along it to the highest value of any.
bool equalise(TableFormContext& form, const BoundaryList& list, RectBlock* cell, Side side) {
    const BoundaryList& other = form.crossing(list);
    const WhiteArea& white = *cell->white_head;
    // Boundary indices, not cells: a cell covering 2 to 3 lies between the boundaries 1 and 3.
    const int idx = side == Side::kNear ? list.first_cell(white) - 1 : list.last_cell(white);
    const int from = other.first_cell(white), to = other.last_cell(white);
    int value = border(cell, list, side);
    for (int t = from; t <= to; t++)
        value = std::max<int>(value, form.matrix.border(list, idx, t));
    bool raised = false;
    for (int t = from; t <= to; t++) {
        uint16_t& word = form.matrix.border(list, idx, t);
        // Only a segment that was lower counts as raised, which is what cells on the other side
        // may still have to pick up.
        raised |= word < value;
        word = static_cast<uint16_t>(value);
    }
    set_border(cell, list, side, value);
    return raised;
}

/// All cells along a stretch of boundary end with the same value on it.
void equalise_borders(TableFormContext& form) {
    const CellMatrix& matrix = form.matrix;
    // The segments are rebuilt from the cells' border words alone. Row 0 and column 0 are cleared
    // too, as they hold the table's outer near sides.
    for (int i = 0; i < (matrix.nrows + 1) * matrix.stride; i++)
        matrix.elems[i].vbd = matrix.elems[i].hbd = 0;
    // A tall cell with 1 on its right faces two cells with 2 and 0. The first pass leaves the
    // segments at 2 and 1, the second raises both to 2, and the third finds nothing to do. Values
    // only rise, so the loop ends.
    for (bool again = true; again;) {
        again = false;
        for (RectBlock* cell = form.table->nt_head; cell != nullptr; cell = cell->next)
            for (const Side side : {Side::kNear, Side::kFar}) {
                again |= equalise(form, form.cols, cell, side);
                again |= equalise(form, form.rows, cell, side);
            }
    }
}

/// Removes the boundaries that have the same cell on both sides everywhere.
void remove_empty_boundaries(TableFormContext& form, BoundaryList& list) {
    const int last = list.last(), segments = list.columns ? form.matrix.nrows : form.matrix.ncols;
    const auto parts_cells = [&](int i) {
        // Parts are compared by pointer, so two empty cells count as the same.
        for (int t = 1; t <= segments; t++)
            if (form.matrix.cell(list, i, t).parts != form.matrix.cell(list, i + 1, t).parts)
                return true;
        return false;
    };
    Scratch<int16_t> number(last + 1);
    for (int i = 1; i <= last; i++) {
        // The new index of boundary i, or of the last kept one before it. With boundary 2 of 0 to
        // 4 dropped, the numbers are 0, 1, 1, 2, 3.
        number[i] = number[i - 1];
        // The last boundary stays even if nothing else does, as it closes the table.
        if (i < last && !parts_cells(i)) continue;
        number[i]++;
        // The new index is at most i, so no position still to be read is overwritten.
        list.pos[number[i]] = list.pos[i];
    }
    for (const RectBlock* cell = form.table->nt_head; cell != nullptr; cell = cell->next) {
        WhiteArea& white = *cell->white_head;
        // A cell's number is that of the boundary before it plus one. In the example above, a cell
        // covering 2 to 3 becomes cell 2 alone.
        list.first_cell(white) = static_cast<int16_t>(number[list.first_cell(white) - 1] + 1);
        list.last_cell(white) = static_cast<int16_t>(number[list.last_cell(white) - 1] + 1);
    }
    list.count = number[last] + 1;
}

uint16_t* bounds_of(const BoundaryList& list, const Rect& table) {
    uint16_t* bounds = bm_svector(list.count, false);
    // Turned back, the lines of a table that the page cuts off may lie outside the page.
    for (int i = 0; i < list.count; i++)
        bounds[i] = static_cast<uint16_t>(
            std::clamp<int>(list.pos[i], table.*list.across().first, table.*list.across().last));
    return bounds;
}

}  // namespace

void mat_bd2cbd(TableFormContext& form) {
    for (int row = 1; row <= form.matrix.nrows; row++)
        for (int col = 1; col <= form.matrix.ncols; col++) {
            RectBlock* part = form.matrix.at(row, col).parts;
            if (part == nullptr) continue;
            for (const BoundaryList* list : {&form.cols, &form.rows}) {
                const int i = list->columns ? col : row, t = list->columns ? row : col;
                const WhiteArea& white = *part->white_head;
                // Only segments on the part's own outline are asked, so a rule inside it has no
                // effect. One ruled segment marks the whole side.
                if (list->last_cell(white) == i && is_ruled(form.matrix.border(*list, i, t)))
                    set_border(part, *list, Side::kFar, 1);
                if (list->first_cell(white) == i && is_ruled(form.matrix.border(*list, i - 1, t)))
                    set_border(part, *list, Side::kNear, 1);
            }
        }
    // Repeats until a pass changes nothing, so that neighbours agree before merging relies on one
    // side alone.
    while (mat_fixcbd(form)) {
    }
}

// The sum of merges in both directions; 0 means that no pair was found to merge.
int mat_combine(TableFormContext& form) {
    return combine_along(form, form.cols) + combine_along(form, form.rows);
}

// Hands the contents of the parts in form.side to the placed parts they lie in or overlap.
void mat_distblks(TableFormContext& form) {
    for (RectBlock* part = clist_rewind(form.side); part != nullptr; part = part->next) {
        const auto distribute = [&](int kind, RectBlock* blocks) {
            for (RectBlock *b = blocks, *next; b != nullptr; b = next) {
                next = b->next;
                cblk_dists(kind, form, b);
            }
        };
        distribute(1, part->text_head);
        distribute(kNonText, part->nt_head);
    }
}

void mat_finalize(TableFormContext& form) {
    // The order matters: the later steps walk the list of cells built here, and borders must be
    // equalised while the cells' numbers still match the matrix. Removing boundaries renumbers the
    // cells but not the matrix.
    gather_cells(form);
    equalise_borders(form);
    remove_empty_boundaries(form, form.cols);
    remove_empty_boundaries(form, form.rows);

    RectBlock* table = form.table;
    // Bounds and counts are taken after the removal, so there is one more bound than there are
    // columns or rows.
    table->col_bounds = bounds_of(form.cols, *table);
    table->row_bounds = bounds_of(form.rows, *table);
    table->col_count = static_cast<uint16_t>(form.cols.last());
    table->row_count = static_cast<uint16_t>(form.rows.last());
}

}  // namespace nuv::layout
