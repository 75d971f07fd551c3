// The connected pieces of a block's ink inside or outside a window.
//
// They are found on the block's outline, without the map. Diagonal neighbours hang together. What
// lies beyond the window's edge belongs to no piece, yet outside the window a run that crosses it
// still joins the ink on its two sides.
#pragma once

#include <cstdint>

#include "layout/nodes/arena.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

enum class InkSide { kInside, kOutside };

/// Holds scratch memory until the end of its scope.
class InkPieces {
  public:
    InkPieces(const RectBlock* block, const Rect& window, InkSide side);

    int count() const { return count_; }
    /// What piece i covers; they are in the order of their first runs.
    const Rect& box(int i) { return pieces_[i].box; }
    /// A new block for piece i, with an outline of its own.
    RectBlock* make(int i);

  private:
    struct Run {
        RunPair span;  // inside the window clipped to it, outside in full
        int16_t y;
        int group;  // a run of the same piece that comes no later, in the end the piece's number
        int next;   // of the same piece; -1: none
    };
    struct Piece {
        Rect box;
        int first, last;
    };
    /// What is left of a run where the window is cut out: none, one or two spans.
    struct Spans {
        RunPair at[2];
        int count;
    };

    template <class Visit>
    void each_run(const RectBlock* block, Visit visit) const;
    int count_runs(const RectBlock* block) const;
    int connect(const RectBlock* block);
    int root(int i);
    void gather();
    Spans kept(const Run& run) const;

    Rect window_;
    InkSide side_;
    int run_count_;
    Scratch<Run> runs_;
    int count_;
    Scratch<Piece> pieces_;
};

/// How many pieces the rows r0 to r1 form; `rows` begins with row r0.
int b4pc_count_cc(RowRuns* rows, int r0, int r1);

}  // namespace nuv::layout
