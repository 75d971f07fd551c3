// Whether the white areas of a block stand in rows and columns, as the cells of a table do.
//
// A vertical pass sweeps over the white areas from top to bottom, one band after the other. The
// areas that it meets continue the streams of the areas above them: a stream is a column of cells.
// What does not fit its column is merged into the area there. The horizontal pass does the same
// from left to right, with rows. Passes alternate until they agree on the number of areas; the
// white of a drawing collapses to a few on the way.
#include <algorithm>
#include <cstdlib>

#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/tables/slant.h"
#include "layout/tables/tables.h"
#include "layout/tables/whites.h"

namespace nuv::layout {
namespace {

/// Small differences of edges: a fifth of a point size.
int edge_tolerance() {
    return settings.VSPOINT10 / 5;
}

enum StreamState { kInPlay = 1, kOpen = 2 };

/// The edges of white areas as one pass sees them, and where the two passes differ.
struct Way {
    bool down;
    int16_t WhiteArea::*first;  // edges along the sweep
    int16_t WhiteArea::*last;
    int16_t WhiteArea::*low;  // edges across it
    int16_t WhiteArea::*high;
    int Settings::*point;  // tolerance along the sweep
};
constexpr Way kDown = {true,
                       &WhiteArea::saved_y0,
                       &WhiteArea::saved_y1,
                       &WhiteArea::saved_x0,
                       &WhiteArea::saved_x1,
                       &Settings::VSPOINTI};
constexpr Way kRight = {false,
                        &WhiteArea::saved_x0,
                        &WhiteArea::saved_x1,
                        &WhiteArea::saved_y0,
                        &WhiteArea::saved_y1,
                        &Settings::HSPOINTI};

class Sweep {
  public:
    Sweep(RectBlock* block, const Way& way)
        : block_(block),
          way_(way),
          along_(settings.*way.point),
          band_begin_(way.down ? block->y0 : block->x0),
          band_end_(block_end()) {}

    void run() {
        OrderedWhites whites(block_, way_.first);
        if (whites.count() == 0) return;
        append_node(streams(), bm_whitefortable(whites[0]));
        for (int i = 1; i < whites.count();) {
            if (place(whites[i])) {
                i++;
                continue;
            }
            // The band is full. An area that can go nowhere is passed over.
            if (!changed_ && !lengthen_streams()) i++;
            next_band();
        }
    }

    /// White areas whose first edge had to be pulled far back to the band's begin.
    int far_pulls() const { return far_pulls_; }

  private:
    List<WhiteStream> streams() { return {head_, tail_}; }
    int block_end() const { return way_.down ? block_->y1 : block_->x1; }
    int first(const WhiteArea* w) const { return w->*way_.first; }
    int last(const WhiteArea* w) const { return w->*way_.last; }
    int low(const WhiteArea* w) const { return w->*way_.low; }
    int high(const WhiteArea* w) const { return w->*way_.high; }

    /// Finds the white area's stream, or begins one. False when its turn comes in a later band.
    bool place(WhiteArea* white) {
        if (first(white) >= band_end_ - along_) return false;
        for (WhiteStream* s = head_;; s = s->next) {
            const WhiteArea* end = s->white;
            if (high(white) <= low(end) + across_ && low(white) < low(end)) {
                insert_node_before(streams(), bm_whitefortable(white), s);
                return changed_ = true;
            }
            if (low(white) < high(end) - across_ || high(white) <= high(end)) return join(white, s);
            if (s->next == nullptr) {
                append_node(streams(), bm_whitefortable(white));
                return changed_ = true;
            }
        }
    }

    bool join(WhiteArea* white, WhiteStream* stream) {
        if (belongs_to_end(white, stream)) {
            combine_white(block_, stream->white, white);
            stream->state = kInPlay;
            return changed_ = true;
        }
        if (stream->state != kOpen) return false;
        stream->white = white;
        stream->state = kInPlay;
        pull_to_band(white);
        absorb_following(stream);
        return changed_ = true;
    }

    // ---- merge or continue

    /// Whether a white area is part of the cell at the end of its stream, not the next cell.
    bool belongs_to_end(const WhiteArea* white, const WhiteStream* stream) const {
        const WhiteArea* end = stream->white;
        if (last(end) > first(white) + across_) return true;
        const int after_previous = way_.down ? across_ : edge_tolerance();
        return !ends_beside(stream->prev, end, after_previous) &&
               !ends_beside(stream->next, end, edge_tolerance()) && !is_full_cell(end, white) &&
               high(end) <= high(white) + edge_tolerance() &&
               low(end) >= low(white) - edge_tolerance();
    }

    /// Whether the neighbouring stream confirms a line where `end` ends: its area ends there too,
    /// or begins up to `after` behind it.
    bool ends_beside(const WhiteStream* neighbour, const WhiteArea* end, int after) const {
        if (neighbour == nullptr) return false;
        const WhiteArea* w = neighbour->white;
        return std::abs(last(w) - last(end)) <= across_ ||
               (first(w) >= last(end) && first(w) <= last(end) + after);
    }

    /// Large enough to be a cell of its own. Side by side, cells must also be close and not narrow.
    bool is_full_cell(const WhiteArea* end, const WhiteArea* white) const {
        const Settings& s = settings;
        if (way_.down) return high(end) >= low(end) + s.HSFONT;
        if (spec_mode(Stage::kSingleCells) && same_large_rows(end, white)) return true;
        return high(end) >= low(end) + s.VSFONT && std::abs(white->x0 - end->x1) < s.HSFONT05 &&
               std::min(end->width, white->width) > s.HSFONT064;
    }

    static bool same_large_rows(const WhiteArea* a, const WhiteArea* b) {
        const Settings& s = settings;
        const auto large = [&](const WhiteArea* w) {
            return saved_height(w) > s.VSFONT2 && saved_width(w) > s.HSFONT05;
        };
        return large(a) && large(b) && std::abs(a->saved_y0 - b->saved_y0) < s.VSPOINTI &&
               std::abs(a->saved_y1 - b->saved_y1) < s.VSPOINTI && a->saved_x1 != b->saved_x0;
    }

    void pull_to_band(WhiteArea* white) {
        const int nearest = band_begin_ + along_;
        if (first(white) <= nearest) return;
        far_pulls_ += first(white) > band_begin_ + settings.HSFONT;
        white->*way_.first = static_cast<int16_t>(nearest);
    }

    /// Streams that the new area spans end in it.
    void absorb_following(WhiteStream* stream) {
        WhiteArea* white = stream->white;
        while (WhiteStream* next = stream->next) {
            if (high(next->white) > high(white) + across_) break;
            remove_node(streams(), next);
            if (last(next->white) > first(white) + across_)
                combine_white(block_, white, next->white);
        }
    }

    // ---- bands

    /// Nothing moves any more: areas that end early reach on to the band's end, unless what follows
    /// is in their way. False when there was none.
    bool lengthen_streams() {
        bool any = false;
        for (const WhiteStream* s = head_; s != nullptr; s = s->next) {
            if (last(s->white) >= band_end_) continue;
            if (last(s->white) == band_begin_ && blocked(s->white)) continue;
            s->white->*way_.last = static_cast<int16_t>(band_end_);
            any = true;
        }
        return any;
    }

    bool blocked(const WhiteArea* white) const {
        const int from = low(white) + across_, to = high(white) - across_;
        for (const WhiteStream* s = head_; s != nullptr; s = s->next) {
            const WhiteArea* w = s->white;
            if (first(w) <= band_begin_) continue;
            if (first(w) >= band_end_) return false;
            const bool in_the_way = high(w) >= from && (way_.down ? high(w) : low(w)) <= to;
            if (in_the_way &&
                (saved_height(w) >= settings.VSFONT || saved_width(w) >= settings.HSFONT))
                return true;
        }
        return false;
    }

    /// The next band lies between the two nearest lines at which streams end.
    void next_band() {
        int nearest = last(head_->white);
        for (WhiteStream* s = head_; s != nullptr; s = s->next) {
            s->state = kOpen;
            nearest = std::min(nearest, last(s->white));
        }
        int begin = nearest, end = 0;
        for (const WhiteStream* s = head_; s != nullptr; s = s->next) {
            const int line = last(s->white);
            if (line <= nearest + along_)
                begin = std::max(begin, line);
            else if (end == 0 || line < end)
                end = line;
        }
        band_begin_ = begin;
        band_end_ = end != 0 ? end : block_end();
        changed_ = false;
    }

    RectBlock* block_;
    const Way& way_;
    const int along_;
    const int across_ = settings.VSPOINTI;
    WhiteStream *head_ = nullptr, *tail_ = nullptr;
    int band_begin_, band_end_;
    bool changed_ = true;  // since the band began
    int far_pulls_ = 0;
};

/// The white areas left after a pass, or -1 when their edges are too uneven for a table.
int count_after(RectBlock* block, const Way& way, bool check_edges) {
    Sweep sweep(block, way);
    sweep.run();
    const int count = count_white(block->white_head);
    constexpr int kMany = 20;
    const int pulls = sweep.far_pulls();
    const bool uneven = pulls > 0 && count >= kMany && pulls >= count / 3;
    return check_edges && uneven ? -1 : count;
}

/// The cells of a turned table stand in rows and columns once they are turned back.
void turn_upright(RectBlock* block) {
    const int count = count_white(block->white_head);
    Scratch<Rect> cells(count, false);
    int n = 0;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        cells[n++] = {w->saved_x0, w->saved_x1, w->saved_y0, w->saved_y1};
    const Slant slant = find_slant(*block, cells.get(), count);
    n = 0;
    for (WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        save_rectangle(w, slant.upright(cells[n++]));
}

}  // namespace

int if_table(RectBlock* block) {
    if (!without_grids()) turn_upright(block);
    const int fewest = spec_mode(Stage::kSingleCells) ? 1 : spec_mode(Stage::kSmallTables) ? 2 : 4;
    comb_full_overlap_white(block);
    const int expected = spec_mode(Stage::kSingleCells)   ? 2
                         : spec_mode(Stage::kSmallTables) ? 4
                         : spec_mode(Stage::kLooseTables) ? 8
                                                          : count_white(block->white_head);
    const int half = expected / 2;

    int before = count_after(block, kRight, true);
    if (before < 0) return 0;
    int count = count_after(block, kDown, true);
    if (count < fewest || count < half) return 0;
    if (before == expected && count == expected) return 1;

    // Two passes that agree need a third to confirm them.
    for (const Way* way = &kRight;; way = way == &kRight ? &kDown : &kRight) {
        const bool confirming = count == before;
        before = count;
        count = count_after(block, *way, false);
        if (confirming) {
            if (count < fewest || count < half) return 0;
            if (count == before) return 1;
        } else if (count != before && count < half) {
            return 0;
        }
    }
}

}  // namespace nuv::layout
