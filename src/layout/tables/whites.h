// A block's white areas in order, for the tests that tell tables from pictures.
#pragma once

#include <algorithm>
#include <cstdint>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

/// The white areas of a block by ascending key; equal keys keep the order of the list. Scratch
/// memory, given back at the end of the scope.
class OrderedWhites {
  public:
    template <class Key>
    OrderedWhites(const RectBlock* block, Key key)
        : whites_(bbsort_whitelist(block->white_head, &count_, key)) {}
    ~OrderedWhites() {
        if (whites_ != nullptr)
            release_scratch(whites_, sizeof(WhiteArea*) * static_cast<size_t>(count_));
    }
    OrderedWhites(const OrderedWhites&) = delete;
    OrderedWhites& operator=(const OrderedWhites&) = delete;

    int count() const { return count_; }
    /// May be set to null to take one out.
    WhiteArea*& operator[](int i) { return whites_[i]; }

  private:
    int count_ = 0;
    WhiteArea** whites_;
};

/// What a block's white areas cover together, and the largest alone. The parts of a combined area
/// count one by one.
struct WhiteSum {
    int64_t all = 0, largest = 0;
};
inline WhiteSum sum_of_whites(const RectBlock* block) {
    WhiteSum sum;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        each_outline(w, [&](const WhiteArea* part) {
            const int64_t area = outline_area(part);
            sum.all += area;
            sum.largest = std::max(sum.largest, area);
        });
    return sum;
}

inline int saved_width(const WhiteArea* white) {
    return white->saved_x1 - white->saved_x0 + 1;
}
inline int saved_height(const WhiteArea* white) {
    return white->saved_y1 - white->saved_y0 + 1;
}

/// Whether straight edges bound a white area with room for text, as in a table or a form. White in
/// a photograph is ragged.
inline bool is_cell(const WhiteArea* white) {
    constexpr int kStraight = 75;  // percentage of the rectangle that it fills
    return white->part_count == 0 && white->height >= settings.VSFONT05 &&
           white->width >= settings.HSFONT &&
           100 * outline_area(white) >= int64_t{kStraight} * white->width * white->height;
}
/// Whether a picture or halftone is, or hangs together with, a table or form.
inline bool has_cells(const RectBlock* block) {
    constexpr int kFewest = 4;
    int cells = 0;
    for (const WhiteArea* w = block->white_head; w != nullptr && cells < kFewest; w = w->next)
        cells += is_cell(w);
    return cells == kFewest;
}

}  // namespace nuv::layout
