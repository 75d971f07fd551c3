// Repair of the ruled lines of a table's grid: after the segments were judged one by one, lines
// that stop short of a crossing are extended, dangling pieces go, and so does one of two lines that
// nearly coincide. Before that, the outermost ruling of the table is found.
#include "layout/tables/grid/line_repair.h"

#include <algorithm>

namespace nuv::layout {
namespace {

/// One line of the grid and those that cross it.
class Line {
  public:
    Line(const TableFormContext& form, const BoundaryList& lines, int idx)
        : matrix_(form.matrix), lines_(lines), points_(form.crossing(lines)), idx_(idx) {}

    int last() const { return points_.last(); }
    uint16_t& segment(int t) const { return matrix_.border(lines_, idx_, t); }
    /// Length of the segments from..to.
    int length(int from, int to) const { return points_.pos[to] - points_.pos[from - 1]; }

    bool all(int from, int to, BorderClass c) const {
        for (int t = from; t <= to; t++)
            if ((segment(t) & kClassMask) != c) return false;
        return true;
    }
    void set(int from, int to, BorderClass c) const {
        for (int t = from; t <= to; t++)
            set_class(segment(t), c);
    }
    /// The first segment of the class between two, looking upwards or downwards; -1: none.
    int find(int from, int to, BorderClass c) const {
        const int step = from <= to ? 1 : -1;
        for (int t = from; t != to + step; t += step)
            if ((segment(t) & kClassMask) == c) return t;
        return -1;
    }

    /// Whether a ruled segment of the other direction touches the point.
    bool crossed_at(int point) const {
        return (idx_ > 0 && ruled_beside(point, idx_)) ||
               (idx_ < lines_.last() && ruled_beside(point, idx_ + 1));
    }
    /// The first crossing from one point up or down to another; -1: none. The table's outline, at
    /// the end of the line that is looked to, counts as one.
    int crossing_up(int from, int to) const {
        for (int p = from; p <= to; p++)
            if (crossed_at(p)) return p;
        return to == last() ? to : -1;
    }
    int crossing_down(int from, int to) const {
        for (int p = from; p >= to; p--)
            if (crossed_at(p)) return p;
        return to == 0 ? to : -1;
    }
    /// Whether the line at the point is ruled in interval i of this line's list.
    bool ruled_beside(int point, int i) const {
        return is_ruled(matrix_.border(points_, point, i));
    }
    /// Whether the table's outline at one end of the line has any ruling.
    bool outline_ruled(int point) const {
        for (int i = 1; i <= lines_.last(); i++)
            if (!is_no_line(matrix_.border(points_, point, i))) return true;
        return false;
    }

  private:
    const CellMatrix& matrix_;
    const BoundaryList &lines_, &points_;
    int idx_;
};

// ---- the outermost ruling

/// Whether a grid rectangle, in interval i of `lines` at segment t, has content near one of its
/// sides along the lines.
bool content_near_side(const TableFormContext& form, const BoundaryList& lines, int i, int t,
                       bool far_side) {
    const BoundaryList& points = form.crossing(lines);
    const int row = lines.columns ? t : i, col = lines.columns ? i : t;
    const RectBlock* part = cblk_match(form.matrix.at(row, col).parts, col, row);
    if (part != nullptr && part->white_head->edges != kAllEdges) return true;

    // Otherwise ink of the table itself counts, in a strip along the side.
    const int middle = (points.pos[t - 1] + points.pos[t]) / 2;
    const int near = lines.on_map(i - 1, middle), far = lines.on_map(i, middle);
    const int start = points.on_map(t - 1, near), end = points.on_map(t, near);
    const int depth = std::min(lines.tolerance, (far - near + 1) / 2);
    const int margin = end - start + 1 > 2 * points.point() ? points.point() : 0;
    Rect strip;
    strip.*lines.across().first = static_cast<int16_t>(far_side ? far - depth : near);
    strip.*lines.across().last = static_cast<int16_t>(far_side ? far : near + depth);
    strip.*lines.along().first = static_cast<int16_t>(start + margin);
    strip.*lines.along().last = static_cast<int16_t>(end - margin);
    return tb_pair_ex(form.table, strip.x0, strip.y0, strip.x1, strip.y1);
}

// ---- run ends

/// Decides on a piece of a ruled run, the segments a0..a1, and the gap b0..b1 beside it: the gap
/// becomes ruled (true), or the piece goes, or nothing happens. `to_next_run` says that the gap
/// ends at another ruled run and not at a crossing.
bool fill_or_remove(const TableFormContext& form, const BoundaryList& lines, int idx, int a0,
                    int a1, int b0, int b1, bool to_next_run) {
    const Line line(form, lines, idx);
    const BoundaryList& points = form.crossing(lines);
    const bool near_lines = (form.mode & kModeNearLines) != 0;
    const int tolerance = near_lines ? 2 * points.tolerance : points.tolerance;
    const int short_limit = points.short_limit;
    const int run = line.length(a0, a1), gap = line.length(b0, b1);

    int frame = 0, fit = 0;  // how much of the gap is the table's frame, or has fitting ink
    const bool on_outline = idx == 0 || idx == lines.last();
    for (int t = b0; t <= b1; t++) {
        const uint16_t word = line.segment(t);
        if ((word & kOuter) != 0 || (on_outline && (word & kInkLevel) >= 2))
            frame += line.length(t, t);
        if ((word & kInkAligned) != 0) fit += line.length(t, t);
    }

    const bool fill = (gap <= tolerance && gap <= run) ||
                      (gap <= 2 * tolerance && 3 * gap <= run) ||
                      (to_next_run && gap - fit < 2 * short_limit) ||
                      (run >= 2 * short_limit && run > gap && gap == frame) ||
                      (gap == fit && gap <= 3 * tolerance && 2 * gap < run);
    const bool into_open = (b0 == 1 && !line.outline_ruled(0)) ||
                           (b1 == line.last() && !line.outline_ruled(line.last()));
    if (fill && !into_open) {
        line.set(b0, b1, kRuled);
        return true;
    }

    // A piece goes when it is short, or when a line beside it closes the same cells.
    const auto closed_by = [&](int other, int between) {
        const int from = std::min(a0, b0), to = std::max(a1, b1);
        return line.ruled_beside(from - 1, between) && line.ruled_beside(to, between) &&
               Line(form, lines, other).all(from, to, kRuled);
    };
    const auto doubled_by = [&] {
        const auto close = [&](int i) {
            return lines.pos[i + 1] - lines.pos[i] <= lines.tolerance + 1;
        };
        const bool before = idx > 0 && close(idx - 1), after = idx < lines.last() && close(idx);
        if (before) return Line(form, lines, idx - 1).all(a0, a1, kRuled);
        return after && Line(form, lines, idx + 1).all(a0, a1, kRuled);
    };
    bool remove = run < short_limit && run < gap;
    if (!remove && gap - frame >= short_limit / 2)
        remove = (idx > 0 && closed_by(idx - 1, idx)) ||
                 (idx < lines.last() && closed_by(idx + 1, idx + 1)) ||
                 (near_lines && gap > 2 * short_limit && frame > 0 && doubled_by());
    if (remove) line.set(a0, a1, kNoLine);
    return false;
}

// ---- lines that nearly coincide

/// The next run of ruled segments that belong to the table's frame and to no cell, from *from on.
/// False when there is none, or when it is enclosed by other ruled segments.
bool next_frame_run(const Line& line, int* from, int* to) {
    const auto of_frame = [&](int t) {
        const uint16_t word = line.segment(t);
        return is_ruled(word) && (word & kOuter) != 0 && (word & kPartEdge) == 0;
    };
    int t = *from;
    while (t <= line.last() && !of_frame(t))
        t++;
    if (t > line.last()) return false;
    *from = t;
    while (t < line.last() && of_frame(t + 1))
        t++;
    *to = t;
    const bool before = *from > 1 && is_ruled(line.segment(*from - 1));
    const bool after = *to < line.last() && is_ruled(line.segment(*to + 1));
    return !before || !after;
}

/// Removes the frame runs of a line beside which the other one bounds cells.
bool drop_frame_runs(const Line& line, const Line& other) {
    const auto bounds_cells = [&](int from, int to) {
        for (int t = from; t <= to; t++) {
            const uint16_t word = other.segment(t);
            if (!is_ruled(word) || (word & kPartEdge) == 0 || (word & kOuter) != 0) return false;
        }
        return true;
    };
    bool dropped = false;
    for (int from = 1, to; next_frame_run(line, &from, &to); from = to + 1) {
        if (!bounds_cells(from, to)) continue;
        line.set(from, to, kNoLine);
        dropped = true;
    }
    return dropped;
}

}  // namespace

void ebd_outfrm(const TableFormContext& form, const BoundaryList& lines, int idx, bool far_end) {
    const int last = lines.last(), step = far_end ? -1 : 1;
    int i = far_end ? last : 1;
    while (i >= 1 && i <= last && !content_near_side(form, lines, i, idx, far_end))
        i += step;
    if (i < 1 || i > last) return;

    const int ruling = far_end ? i : i - 1;
    for (int k = far_end ? last : 0; k != ruling; k += step)
        form.matrix.border(lines, k, idx) |= kOutside;
    uint16_t& word = form.matrix.border(lines, ruling, idx);
    word = static_cast<uint16_t>((word | kOuter) & ~kCrossed);
}

void ebd_expand(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const Line line(form, lines, idx);
    const int last = line.last();
    bool joined = false;  // the run before was extended to the one at hand
    for (int t = 1; t < last;) {
        const int s = line.find(t, last, kRuled);
        if (s < 0) return;
        int e = s;
        while (e < last && !is_no_line(line.segment(e + 1)))
            e++;
        bool to_next_run = false, left_open = false, right_open = false;

        if (!joined && s > 1 && !line.crossed_at(s - 1)) {
            int inner = line.crossing_up(s, e);
            left_open = inner < 0;
            if (left_open) inner = e;
            int outer = line.crossing_down(s - 1, 0);
            const int run = s > 2 ? line.find(s - 2, 1, kRuled) : -1;
            if (run > outer) {
                outer = run;
                to_next_run = true;
            }
            if (fill_or_remove(form, lines, idx, s, inner, outer + 1, s - 1, to_next_run))
                left_open = false;
        }
        joined = false;

        if (e < last && !line.crossed_at(e)) {
            int inner = line.crossing_down(e - 1, s - 1);
            right_open = inner < 0;
            if (right_open) inner = s - 1;
            int outer = line.crossing_up(e + 1, last);
            const int run = e + 2 <= last ? line.find(e + 2, last, kRuled) : -1;
            if (run > 0 && run - 1 < outer) {
                outer = run - 1;
                to_next_run = true;
            }
            if (fill_or_remove(form, lines, idx, inner + 1, e, e + 1, outer, to_next_run)) {
                right_open = false;
                joined = to_next_run;
                e = outer - 1;
            }
        }

        if (left_open && right_open) line.set(s, e, kNoLine);
        t = e + 2;
    }
}

void ebd_vnearl(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const Line line(form, lines, idx), next(form, lines, idx + 1);
    if (!drop_frame_runs(line, next)) drop_frame_runs(next, line);
}

void ebd_sdotl(const TableFormContext& form, const BoundaryList& lines, int idx) {
    const Line line(form, lines, idx);
    const BoundaryList& points = form.crossing(lines);
    const auto is_dotted = [&](int t) {
        const uint16_t word = line.segment(t);
        return is_no_line(word) && (word & kInkAligned) != 0 && (word & kDotted) != 0 &&
               (word & kDotMatch) == 0;
    };
    for (int t = 1; t <= line.last(); t++) {
        if (!is_dotted(t) || !line.crossed_at(t - 1)) continue;
        const int first = t, end = line.crossing_up(t, line.last());
        while (t < end && is_dotted(t + 1))
            t++;
        if (t == end && line.length(first, end) <= points.short_limit)
            line.set(first, end, kRuled);
        else if (t < end)
            t++;  // the segment that isn't dotted
    }
}

}  // namespace nuv::layout
