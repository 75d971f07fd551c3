// Cells that their own text splits.
//
// Small print in low rows touches the rules above and below it, and on the map its letters look
// like rules themselves. The white of such a cell falls apart around them. A rule between two cells
// runs on through other rows, though.
#include <algorithm>
#include <cstdlib>

#include "layout/nodes/settings.h"
#include "layout/tables/slant.h"
#include "layout/tables/tables.h"
#include "layout/tables/whites.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

class SplitCells {
  public:
    SplitCells(RectBlock* block, uint8_t** map)
        : block_(block),
          map_(map),
          whites_(block, &WhiteArea::y0),
          next_(whites_.count()),
          slant_(slant_of_whites(block)) {}

    void join() {
        for (int i = 0; i < whites_.count(); i++) {
            if (4 * whites_[i]->height > 3 * settings.VSFONT) continue;
            WhiteArea* right = neighbour(i);
            if (right != nullptr && !rule_between(*whites_[i], *right)) next_[i] = right;
        }
        for (int i = 0; i < whites_.count(); i++) {
            if (next_[i] == nullptr) continue;
            WhiteArea *white = whites_[i], *right = next_[i];
            combine_white(block_, white, right);
            // What was to join the right one takes the whole.
            for (int j = 0; j < whites_.count(); j++) {
                if (whites_[j] == right) whites_[j] = white;
                if (next_[j] == right) next_[j] = white;
            }
        }
    }

  private:
    /// The next white area to the right in the same row.
    WhiteArea* neighbour(int index) {
        const WhiteArea* white = whites_[index];
        WhiteArea* nearest = nullptr;
        const auto look = [&](int i) {
            if (i < 0 || i >= whites_.count()) return false;
            WhiteArea* w = whites_[i];
            if (std::abs(w->y0 - white->y0) >= settings.VSPOINTI) return false;
            if (std::abs(w->y1 - white->y1) < settings.VSPOINTI && w->x0 > white->x0 &&
                w->x1 > white->x1 && (nearest == nullptr || w->x0 < nearest->x0))
                nearest = w;
            return true;
        };
        for (int i = index - 1; look(i); i--) {
        }
        for (int i = index + 1; look(i); i++) {
        }
        return nearest;
    }

    /// Whether a line between the two runs on for an inch, upwards or downwards.
    bool rule_between(const Rect& a, const Rect& b) const {
        const int inch = settings.MAXFONT_VRI, top = block_->y0, bottom = block_->y1;
        const int above = std::max(a.y1 - inch, top), below = std::min(a.y0 + inch, bottom);
        for (int x = a.x1 + 1; x < b.x0; x++)
            if (is_ruled(x, above, std::min(above + inch, bottom), a.y0) ||
                is_ruled(x, std::max(below - inch, top), below, a.y0))
                return true;
        return false;
    }

    /// Whether a line through a point at x is black all along. A thin one may change its column.
    bool is_ruled(int x, int y0, int y1, int at) const {
        int white_allowed = (y1 - y0 + 1) / 100;
        for (int y = y0; y <= y1; y++) {
            const int column = x + slant_.shift(y) - slant_.shift(at);
            if (!any_black(map_, column, column + 1, y, y) && --white_allowed < 0) return false;
        }
        return true;
    }

    RectBlock* block_;
    uint8_t** map_;
    OrderedWhites whites_;
    Scratch<WhiteArea*> next_;
    Slant slant_;
};

}  // namespace

void join_split_cells(RectBlock* block, uint8_t** map) {
    SplitCells(block, map).join();
}

}  // namespace nuv::layout
