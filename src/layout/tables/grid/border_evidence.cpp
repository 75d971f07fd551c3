// Which segments of a table's grid are ruled.
//
// First the evidence is gathered: where cell parts end, where dotted lines run, and what the page
// map shows. The map is examined a run of segments at a time, as long as the part beside it, since
// a long line tells itself from letters better than a short one. Then the lines are classified and
// repaired.
#include <algorithm>

#include "layout/tables/grid/grid.h"
#include "layout/tables/grid/line_repair.h"

namespace nuv::layout {
namespace {

/// Visits the parts that begin in each grid rectangle, row by row.
template <class Visit>
void each_part_at(const CellMatrix& matrix, int row, int col, Visit visit) {
    for (RectBlock* part = matrix.at(row, col).parts; part != nullptr; part = part->next)
        if (starts_at(part, row, col)) visit(*part->white_head);
}

void mark_part_edges(const CellMatrix& matrix) {
    const auto mark_columns = [&](const WhiteArea& part, int boundary) {
        for (int col = part.saved_x0; col <= part.saved_x1; col++)
            matrix.hbd(boundary, col) |= kPartEdge;
    };
    const auto mark_rows = [&](const WhiteArea& part, int boundary) {
        for (int row = part.saved_y0; row <= part.saved_y1; row++)
            matrix.vbd(row, boundary) |= kPartEdge;
    };
    for (int row = 1; row <= matrix.nrows; row++)
        for (int col = 1; col <= matrix.ncols; col++)
            each_part_at(matrix, row, col, [&](const WhiteArea& part) {
                if ((part.edges & kEdgeTop) == 0) mark_columns(part, row - 1);
                if ((part.edges & kEdgeBottom) == 0) mark_columns(part, part.saved_y1);
                if ((part.edges & kEdgeLeft) == 0) mark_rows(part, col - 1);
                if ((part.edges & kEdgeRight) == 0) mark_rows(part, part.saved_x1);
            });
}

/// Marks the segments that a dotted line covers, on the boundary it runs along.
void mark_dotted_line(const TableFormContext& form, const BoundaryList& lines,
                      const LineGap& dots) {
    const BoundaryList& points = form.crossing(lines);
    const int position = (lines.near(dots) + lines.far(dots)) / 2;
    const int from = points.near(dots), to = points.far(dots);

    int idx = boundary_from(lines, position);
    if (idx == lines.count) return;
    if (idx > 0 && lines.pos[idx] - position >= position - lines.pos[idx - 1]) idx--;
    if (std::abs(lines.pos[idx] - position) > lines.tolerance) return;

    const int first = boundary_up_to(points, from), last = boundary_from(points, to);
    if (first < 0 || last == points.count) return;
    for (int t = first + 1; t <= last; t++) {
        const int start = points.pos[t - 1], end = points.pos[t], length = end - start + 1;
        const int covered = std::min(end, to) - std::max(start, from);
        const int percent = length > points.short_limit ? 30 : 50;
        if (length * percent <= covered * 100) form.matrix.border(lines, idx, t) |= kDotted;
    }
}

void mark_dotted_lines(const TableFormContext& form) {
    for (const LineGap* gap = form.table->gap_head; gap != nullptr; gap = gap->next) {
        if ((gap->kind & kDottedLine) == 0) continue;
        mark_dotted_line(form, is_dotted_line(gap, true) ? form.cols : form.rows, *gap);
    }
}

// ---- what the map shows

/// Adds evidence to a border word.
void bd_update(uint16_t& word, uint16_t evidence) {
    const int level = std::max(word & kInkLevel, evidence & kInkLevel);
    const int found = (word | evidence) & ~kInkLevel & ~kClassMask;
    const int cls = (evidence & kClassMask) != 0 ? evidence & kClassMask : kExamined;
    word = static_cast<uint16_t>(cls | found | level);
}

/// Examines the segments from..to of a boundary as one run.
void examine(const TableFormContext& form, const BoundaryList& lines, int idx, int from, int to) {
    int dotted = 0;
    for (int t = from; t <= to; t++)
        dotted += (form.matrix.border(lines, idx, t) & kDotted) != 0;
    const uint16_t evidence = pimg_exist_sep2(form, lines, idx, from, to, dotted);
    for (int t = from; t <= to; t++)
        bd_update(form.matrix.border(lines, idx, t), evidence);
}

/// Examines a run at a part's near side, unless the neighbours before it have done so.
void examine_near_side(const TableFormContext& form, const BoundaryList& lines, int idx, int from,
                       int to) {
    bool done = idx > 0;
    for (int t = from; done && t <= to; t++)
        done = (form.matrix.border(lines, idx, t) & kClassMask) != kUnexamined;
    if (!done) examine(form, lines, idx, from, to);
}

void examine_around_parts(const TableFormContext& form) {
    const CellMatrix& matrix = form.matrix;
    for (int row = 1; row <= matrix.nrows; row++) {
        for (int col = 1; col <= matrix.ncols; col++) {
            if (matrix.at(row, col).parts == nullptr) {
                if (col == 1) examine(form, form.cols, 0, row, row);
                if (row == 1) examine(form, form.rows, 0, col, col);
                examine(form, form.cols, col, row, row);
                examine(form, form.rows, row, col, col);
                continue;
            }
            each_part_at(matrix, row, col, [&](const WhiteArea& part) {
                examine_near_side(form, form.cols, col - 1, row, part.saved_y1);
                examine_near_side(form, form.rows, row - 1, col, part.saved_x1);
                for (int c = col; c <= part.saved_x1; c++)
                    examine(form, form.cols, c, row, part.saved_y1);
                for (int r = row; r <= part.saved_y1; r++)
                    examine(form, form.rows, r, col, part.saved_x1);
            });
        }
    }
}

/// Examines each run of segments that no part has brought up.
void examine_the_rest(const TableFormContext& form, const BoundaryList& lines) {
    const int last = form.crossing(lines).last();
    for (int idx = 0; idx <= lines.last(); idx++) {
        const auto open = [&](int t) {
            return t <= last && (form.matrix.border(lines, idx, t) & kClassMask) == kUnexamined;
        };
        for (int t = 1; t <= last; t++) {
            if (!open(t)) continue;
            const int from = t;
            while (open(t + 1))
                t++;
            examine(form, lines, idx, from, t);
        }
    }
}

// ---- the steps on lines

using LineStep = void (*)(const TableFormContext&, const BoundaryList&, int);

void each_line(const TableFormContext& form, const BoundaryList& lines, LineStep step) {
    for (int idx = 0; idx <= lines.last(); idx++)
        step(form, lines, idx);
}

void find_outer_frame(const TableFormContext& form, const BoundaryList& lines) {
    for (int t = 1; t <= form.crossing(lines).last(); t++) {
        ebd_outfrm(form, lines, t, false);
        ebd_outfrm(form, lines, t, true);
    }
}

void merge_near_lines(const TableFormContext& form, const BoundaryList& lines) {
    for (int idx = 0; idx < lines.last(); idx++)
        if (lines.pos[idx + 1] - lines.pos[idx] <= lines.tolerance + 1)
            ebd_vnearl(form, lines, idx);
}

}  // namespace

void mat_setbd(TableFormContext& form) {
    mark_part_edges(form.matrix);
    mark_dotted_lines(form);
    examine_around_parts(form);
    examine_the_rest(form, form.rows);
    examine_the_rest(form, form.cols);

    find_outer_frame(form, form.rows);
    find_outer_frame(form, form.cols);
    each_line(form, form.cols, ebd_onrl);
    each_line(form, form.rows, ebd_onrl);
    if ((form.mode & kModeSinglePass) == 0) {
        each_line(form, form.cols, ebd_onrl2);
        each_line(form, form.rows, ebd_onrl2);
    }
    if ((form.mode & kModeNearLines) != 0) {
        merge_near_lines(form, form.rows);
        merge_near_lines(form, form.cols);
    }
    each_line(form, form.rows, ebd_expand);
    each_line(form, form.cols, ebd_expand);
    if ((form.mode & kModeShortDots) != 0) each_line(form, form.cols, ebd_sdotl);
}

}  // namespace nuv::layout
