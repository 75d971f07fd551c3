// Connected pieces of an outline: its runs are joined row by row, each group under its first run.
#include "layout/tables/ink_pieces.h"

#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {

// Splits the runs of an outline, taken inside or outside a window, into connected pieces. One pass
// counts the runs so that their array can be sized, a second stores them and joins touching ones
// into groups, and gather() turns the groups into numbered pieces, each with a box and a chain of
// runs. make() builds an outline from such a chain on demand. The order is fixed, as each step
// sizes or fills what the next reads; after gather() a run's group is a piece number, so root() no
// longer applies.
InkPieces::InkPieces(const RectBlock* block, const Rect& window, InkSide side)
    : window_(window),
      side_(side),
      run_count_(count_runs(block)),
      runs_(run_count_, false),
      count_(connect(block)),
      pieces_(count_, false) {
    gather();
}

/// Visits the runs that count, row by row.
template <class Visit>
void InkPieces::each_run(const RectBlock* block, Visit visit) const {
    const bool inside = side_ == InkSide::kInside;
    const int first = inside ? std::max(block->y0, window_.y0) : block->y0;
    const int last = inside ? std::min(block->y1, window_.y1) : block->y1;
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(block, y);
        if (row == nullptr) continue;
        const bool beside = y < window_.y0 || y > window_.y1;
        for (int i = 0; i < row->count; i++) {
            RunPair run = row->pairs()[i];
            if (inside) {
                run = {std::max(run.start, window_.x0), std::min(run.end, window_.x1)};
                // A run wholly beside the window comes out reversed: 3..7 clipped to 10..20 gives
                // 10..7.
                if (run.start > run.end) continue;
            } else if (!beside && run.start >= window_.x0 && run.end <= window_.x1) {
                // Only runs wholly within the window are dropped. One that sticks out is visited
                // uncut, so it can still join parts on both sides; kept() cuts it later.
                continue;
            }
            visit(y, run);
        }
    }
}

int InkPieces::count_runs(const RectBlock* block) const {
    int count = 0;
    each_run(block, [&](int, RunPair) { count++; });
    return count;
}

// Halves the path on the way up. A run whose group is its own index is a root.
int InkPieces::root(int i) {
    while (runs_[i].group != i)
        i = runs_[i].group = runs_[runs_[i].group].group;
    return i;
}

/// Joins the runs that touch a run of the row above. Answers the number of pieces.
int InkPieces::connect(const RectBlock* block) {
    int count = 0;
    each_run(block, [&](int y, RunPair run) {
        runs_[count] = {run, static_cast<int16_t>(y), count, -1};
        count++;
    });

    const auto row_end = [&](int i) {
        const int16_t y = runs_[i].y;
        while (i < run_count_ && runs_[i].y == y)
            i++;
        return i;
    };
    for (int upper = 0; upper < run_count_;) {
        const int lower = row_end(upper);
        if (lower == run_count_) break;
        // An empty row between two runs keeps them apart.
        if (runs_[lower].y == runs_[upper].y + 1) {
            const int end = row_end(lower);
            for (int u = upper, l = lower; u < lower && l < end;) {
                const RunPair a = runs_[u].span, b = runs_[l].span;
                // The 1 lets diagonal neighbours touch: 3..5 joins 6..9 below it, but not 7..9.
                if (a.start <= b.end + 1 && b.start <= a.end + 1) {
                    const int p = root(u), q = root(l);
                    // The lower index becomes the root, so groups never point forward, which
                    // gather() relies on.
                    runs_[std::max(p, q)].group = std::min(p, q);
                }
                // The run that ends first can't touch anything further right, while the other
                // still may.
                if (a.end < b.end)
                    u++;
                else
                    l++;
            }
        }
        upper = lower;
    }

    int pieces = 0;
    for (int i = 0; i < run_count_; i++)
        pieces += runs_[i].group == i;
    return pieces;
}

/// Numbers the pieces, links their runs and measures them.
void InkPieces::gather() {
    int pieces = 0;
    for (int i = 0; i < run_count_; i++) {
        Run& run = runs_[i];
        const bool first = run.group == i;
        // An earlier run's group is its piece's number by now.
        run.group = first ? pieces++ : runs_[run.group].group;
        Piece& piece = pieces_[run.group];
        const Spans spans = kept(run);
        // There is at least one span, because each_run() skips runs that the window covers
        // entirely.
        const Rect box = {spans.at[0].start, spans.at[spans.count - 1].end, run.y, run.y};
        if (first) {
            piece = {box, i, i};
        } else {
            compare_rect(box, piece.box);
            // Appending in visiting order keeps the chain sorted by row, as make() needs.
            runs_[piece.last].next = i;
            piece.last = i;
        }
    }
}

InkPieces::Spans InkPieces::kept(const Run& run) const {
    const RunPair span = run.span;
    if (side_ == InkSide::kInside || run.y < window_.y0 || run.y > window_.y1 ||
        span.end < window_.x0 || span.start > window_.x1)
        return {{span, {}}, 1};
    // With a window of 10..20, a run 5..25 leaves 5..9 and 21..25.
    Spans spans{};
    if (span.start < window_.x0)
        spans.at[spans.count++] = {span.start, static_cast<int16_t>(window_.x0 - 1)};
    if (span.end > window_.x1)
        spans.at[spans.count++] = {static_cast<int16_t>(window_.x1 + 1), span.end};
    return spans;
}

RectBlock* InkPieces::make(int i) {
    const Piece& piece = pieces_[i];
    RectBlock* block = bm_block_rect();
    copy_rect_erect(piece.box, *block);
    block->runs = new_runs(block->height);
    block->flags = kOutlineStored;
    for (int first = piece.first; first >= 0;) {
        const int16_t y = runs_[first].y;
        // The row's spans are counted first, since the record is allocated at its final size.
        int count = 0, end = first;
        for (; end >= 0 && runs_[end].y == y; end = runs_[end].next)
            count += kept(runs_[end]).count;
        RowRecord* row = new_row(count);
        RunPair* out = row->pairs();
        for (; first != end; first = runs_[first].next) {
            const Spans spans = kept(runs_[first]);
            out = std::copy_n(spans.at, spans.count, out);
        }
        // No row of the box stays unset, as pieces join only across adjacent rows.
        block->runs[y - block->y0] = row;
    }
    return block;
}

int b4pc_count_cc(RowRuns* rows, int r0, int r1) {
    RectBlock block{};
    const Rect everything = {0, INT16_MAX, static_cast<int16_t>(r0), static_cast<int16_t>(r1)};
    copy_rect_erect(everything, block);
    block.runs = rows;
    return InkPieces(&block, everything, InkSide::kInside).count();
}

}  // namespace nuv::layout
