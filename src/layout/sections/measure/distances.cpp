// How far apart sections and blocks are.
//
// Text sections are measured by their profiles, pictures by the runs of their outlines: on every
// row and column that two things share, how far is it from one's ink to the other's? Where they
// share neither rows nor columns, the distance is the larger of the two gaps between their
// rectangles. Measuring may stop at the first value that is no larger than the caller's limit.
#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

int rectangle_distance(const Rect& a, const Rect& b) {
    return std::max(kColumns.distance(a, b), kRows.distance(a, b));
}
int gap(RunPair a, RunPair b) {
    return axis_gap(a.start, a.end, b.start, b.end);
}
int farthest() {
    return std::max(settings.IMAGE_WIDTH, settings.IMAGE_HEIGHT);
}

/// The smallest value measured so far.
class Nearest {
  public:
    explicit Nearest(int limit) : limit_(limit) {}
    /// Whether the value ends the measuring.
    bool take(int value) {
        distance = std::min(distance, value);
        return near_enough();
    }
    bool near_enough() const { return distance <= limit_; }

    int distance = farthest();

  private:
    int limit_;
};

// ---- section and block

// Along rows a profile counts one pixel more than a rectangle does, and a column where the profile
// meets the block gives no distance at all. The callers' limits were made for that.

int row_distance(const SectionBlock* section, int y, RunPair run) {
    if (section->col_profile == nullptr) return gap({section->x0, section->x1}, run);
    const RunPair span = row_span(section, y);
    if (span.end <= run.start) return run.start - span.end + 1;
    if (span.start >= run.end) return span.start - run.end + 1;
    return 0;
}

bool nearest_on_rows(const SectionBlock* section, const RectBlock* ink, const Rect& common,
                     Nearest& nearest) {
    for (int y = common.y0; y <= common.y1; y++) {
        const RowRecord* row = row_at(ink, y);
        for (int i = 0; row != nullptr && i < row->count; i++)
            if (nearest.take(row_distance(section, y, row->pairs()[i]))) return true;
    }
    return false;
}

bool nearest_on_columns(const SectionBlock* section, RectBlock* ink, const Rect& common,
                        Nearest& nearest) {
    max_vertical(ink);  // makes the column profile
    const bool outlined = section->col_profile != nullptr;
    for (int x = common.x0; x <= common.x1; x++) {
        const int distance = gap(col_span(section, x), ink->col_runs->pairs()[x - ink->x0]);
        if (outlined && distance == 0) continue;
        if (nearest.take(distance)) return true;
    }
    return false;
}

// ---- two blocks

/// Whether the span stands between two runs of the row, and its distance to the nearer one.
bool between_runs(const RowRecord* row, RunPair span, int* distance) {
    for (int i = 1; i < row->count; i++) {
        const RunPair before = row->pairs()[i - 1], behind = row->pairs()[i];
        if (before.end > span.start || span.end > behind.start) continue;
        *distance = std::min(span.start - before.end, behind.start - span.end);
        return true;
    }
    return false;
}

/// A block as seen by the measuring: its outline or, where it has none, its rectangle.
class Shape {
  public:
    explicit Shape(RectBlock* block) : ink_(ink_block(block)), rect_(ink_ ? *ink_ : *block) {}

    const Rect& rect() const { return rect_; }
    bool outlined() const { return ink_ != nullptr; }
    /// The runs of a row of the shape; null where it has none, or no outline.
    const RowRecord* row(int y) const { return ink_ != nullptr ? row_at(ink_, y) : nullptr; }
    /// How far the shape reaches on a row; false for an empty row.
    bool span(int y, RunPair* out) const {
        const RowRecord* runs = row(y);
        if (runs == nullptr && outlined()) return false;
        *out = runs != nullptr ? row_hull(runs) : RunPair{rect_.x0, rect_.x1};
        return true;
    }

  private:
    const RectBlock* ink_;
    Rect rect_;
};

bool nearest_on_rows(const Shape& a, const Shape& b, const Rect& common, Nearest& nearest) {
    for (int y = common.y0; y <= common.y1; y++) {
        RunPair p, q;
        if (!a.span(y, &p) || !b.span(y, &q)) continue;
        int distance;
        const bool enclosed = (a.row(y) != nullptr && between_runs(a.row(y), q, &distance)) ||
                              (b.row(y) != nullptr && between_runs(b.row(y), p, &distance));
        if (nearest.take(enclosed ? distance : gap(p, q))) return true;
    }
    return false;
}

/// From one end of the common rows outwards (`step` -1 up, 1 down): the first row of `outer` with
/// ink above or below what `inner` has on that end row.
bool nearest_beyond(const Shape& outer, const Shape& inner, int end_row, int step,
                    Nearest& nearest) {
    RunPair span;
    if (!outer.outlined() || !inner.span(end_row, &span)) return false;
    for (int y = end_row + step; y >= outer.rect().y0 && y <= outer.rect().y1; y += step) {
        const RowRecord* row = outer.row(y);
        if (row != nullptr && row_meets(row, span.start, span.end))
            return nearest.take(std::abs(y - end_row));
    }
    return false;
}

}  // namespace

int dist_sec_sec(const SectionBlock* a, const SectionBlock* b, int* column_gap, int* row_gap) {
    *column_gap = kColumns.distance(*a, *b);
    *row_gap = kRows.distance(*a, *b);
    return std::max(*column_gap, *row_gap);
}

int dist_tsec_tsec(const SectionBlock* a, const SectionBlock* b) {
    const int columns = dist_h_sec(a, b), rows = dist_v_sec(a, b);
    return if_bs_rect_overlap(*a, *b) ? std::min(columns, rows) : std::max(columns, rows);
}

int dist_ntblk_sec(const SectionBlock* section, RectBlock* block, int limit) {
    RectBlock* ink = ink_block(block);
    if (ink == nullptr) return rectangle_distance(*section, *block);
    Rect common;
    const int meet = interact_rect(*section, *ink, &common);
    if (meet == 0) return rectangle_distance(*section, *ink);

    Nearest nearest(limit);
    if ((meet & kShareRows) && nearest_on_rows(section, ink, common, nearest))
        return nearest.distance;
    if (meet & kShareColumns) nearest_on_columns(section, ink, common, nearest);
    return nearest.distance;
}

int dist_ntblk_ntblk(RectBlock* a, RectBlock* b, int limit) {
    const Shape p(a), q(b);
    Rect common;
    const int meet = interact_rect(p.rect(), q.rect(), &common);
    if (meet == 0 || (!p.outlined() && !q.outlined()))
        return rectangle_distance(p.rect(), q.rect());

    Nearest nearest(limit);
    if (!(meet & kShareRows)) {
        nearest.take(kRows.distance(p.rect(), q.rect()));
        return nearest.distance;
    }
    if (nearest_on_rows(p, q, common, nearest) || !(meet & kShareColumns)) return nearest.distance;

    const bool p_lower = p.rect().y0 > q.rect().y0, p_higher = p.rect().y1 < q.rect().y1;
    if (!nearest_beyond(p_lower ? q : p, p_lower ? p : q, common.y0, -1, nearest))
        nearest_beyond(p_higher ? q : p, p_higher ? p : q, common.y1, 1, nearest);
    return nearest.distance;
}

}  // namespace nuv::layout
