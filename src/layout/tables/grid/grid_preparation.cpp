// What is known of a fresh grid before its ruling is examined: the usual white across its
// boundaries, and the segments that are none of the table's: inside nested frames, or beside the
// ink of other blocks.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/tables/grid/grid.h"

namespace nuv::layout {
namespace {

/// The mean white between the parts on both sides of each inner boundary, rounded up.
void set_gap_widths(const TableFormContext& form, BoundaryList& list) {
    // Boundary i has interval i before it and i + 1 behind it, so only the inner boundaries have
    // parts on both sides to measure between. The loop leaves the entries of the first and last
    // boundary as allocated.
    list.gap_width = bm_new<uint16_t>(list.count);
    const BoundaryList& other = form.crossing(list);
    for (int i = 1; i < list.last(); i++) {
        int count = 0, sum = 0;
        for (int t = 1; t < other.count; t++) {
            const RectBlock* a = form.matrix.cell(list, i, t).parts;
            const RectBlock* b = form.matrix.cell(list, i + 1, t).parts;
            // The same part on both sides spans the boundary, so there is no gap to measure in
            // this segment.
            if (a == nullptr || b == nullptr || a == b) continue;
            const WhiteArea &before = *a->white_head, &after = *b->white_head;
            if ((before.edges & list.far_edge()) || (after.edges & list.near_edge())) continue;
            // Both sides are inclusive pixels: a part ending at 99 and one starting at 110 leave
            // 10 white. Touching or overlapping parts give 0 or less and, like gaps of two points
            // or more, stay out of the mean.
            const int gap = list.near(after) - list.far(before) - 1;
            if (gap <= 0 || gap >= 2 * list.point()) continue;
            sum += gap;
            count++;
        }
        // Gaps of 4, 5 and 5 give (3 + 14 - 1) / 3 = 5. Each counted gap is at least 1, so a
        // measured width can't be mistaken for 0, unknown.
        if (count > 0) list.gap_width[i] = static_cast<uint16_t>((count + sum - 1) / count);
    }
}

/// Boundaries around a nested block: all segments between them lie inside it.
struct Span {
    int first, last;
};
// The tolerance widens the search outwards. With boundaries 0, 100, 200, 300 and tolerance 5, a
// block from 103 to 197 gets 0 to 3; a part in interval 2 alone then limits this to 1 to 2.
Span span_of(const BoundaryList& list, const RectBlock* block, const RectBlock* part) {
    const WhiteArea& white = *part->white_head;
    // Grid columns count from 1, so 0 means that the part has no range to limit the span.
    const bool placed = white.saved_x0 != 0;
    const int tolerance = placed ? list.tolerance : 0;
    Span span = {std::max(boundary_up_to(list, list.near(*block) - tolerance), 0),
                 std::min(boundary_from(list, list.far(*block) + tolerance), list.last())};
    if (placed) {
        span.first = std::max(span.first, list.first_cell(white) - 1);
        span.last = std::min<int>(span.last, list.last_cell(white));
    }
    return span;
}

/// Marks the segments beside which the block has ink. This wipes what was known of them.
void ovc_bdset(const TableFormContext& form, const BoundaryList& list, const RectBlock* block) {
    const BoundaryList& other = form.crossing(list);
    const auto ink = [&](int along0, int along1, int across0, int across1) {
        return list.columns ? tb_pair_ex(block, across0, along0, across1, along1)
                            : tb_pair_ex(block, along0, across0, along1, across1);
    };
    for (int t = 1; t < other.count; t++) {
        // The ends of the segment belong to the lines that cross there.
        const int end = std::min((other.pos[t] - other.pos[t - 1]) / 6, other.point());
        // Positions are upright while the ink is tested on the page map, so each boundary is
        // shifted by the slant at the segment's middle.
        const int middle = (other.pos[t] + other.pos[t - 1]) / 2;
        for (int i = 0; i < list.count; i++) {
            const int at = list.on_map(i, middle);
            const int a0 = other.on_map(t - 1, at) + end, a1 = other.on_map(t, at) - end;
            // The strip beside the boundary ends halfway to its neighbour, or sooner at font05.
            // From 140 with a neighbour at 100 and font05 30, it starts at max(110, 120) = 120.
            const bool before =
                i > 0 &&
                ink(a0, a1, std::max(at - list.font05(), (list.on_map(i - 1, middle) + at) / 2),
                    at);
            if (before || (i < list.last() && ink(a0, a1, at,
                                                  std::min((at + list.on_map(i + 1, middle)) / 2,
                                                           at + list.font05()))))
                form.matrix.border(list, i, t) = kCrossed;
        }
    }
}

}  // namespace

bool tb_pair_ex(const RectBlock* block, int x0, int y0, int x1, int y1) {
    // Without runs the block's whole rectangle counts as ink.
    if (block->runs != nullptr)
        return run_hits(block, {static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                                static_cast<int16_t>(y0), static_cast<int16_t>(y1)});
    return if_rect_overlap(block->x0, block->x1, block->y0, block->y1, x0, x1, y0, y1) != 0;
}

void mat_setlinew(TableFormContext& form) {
    set_gap_widths(form, form.cols);
    set_gap_widths(form, form.rows);
}

void mbd_onfrmchild(TableFormContext& form, const RectBlock* part) {
    for (const RectBlock* b = part->nt_head; b != nullptr; b = b->next) {
        if (b->kind != kFrame && b->kind != kTable) continue;
        const Span cols = span_of(form.cols, b, part), rows = span_of(form.rows, b, part);
        for (int row = rows.first + 1; row <= rows.last; row++)
            for (int col = cols.first + 1; col <= cols.last; col++) {
                // Boundaries on the rim of the span stay unmarked: rows 1 to 3 mark only boundary
                // 2. The bit is added, so earlier findings remain.
                if (row < rows.last) form.matrix.hbd(row, col) |= kInFrame;
                if (col < cols.last) form.matrix.vbd(row, col) |= kInFrame;
            }
    }
}

bool overlapped_blk(const RectBlock* table, const RectBlock* block, bool strict) {
    // The table would overlap itself and cross out its own segments.
    if (block == table) return false;
    if (strict ? block->width < settings.HSPOINTI || block->height < settings.VSPOINTI
               : (block->kind & (kHorizontalRule | kVerticalRule)) != 0)
        return false;
    if (!if_bs_rect_overlap(*table, *block)) return false;
    return strict || block->width >= settings.VSFONT || block->height >= settings.HSFONT;
}

void mat_otherblks(TableFormContext& form) {
    for (const RectBlock* b = form.parent->nt_head; b != nullptr; b = b->next) {
        if (!overlapped_blk(form.table, b, false)) continue;
        // Marking here assigns the whole word, so kInFrame bits set earlier on these segments are
        // lost.
        ovc_bdset(form, form.cols, b);
        ovc_bdset(form, form.rows, b);
    }
}

}  // namespace nuv::layout
