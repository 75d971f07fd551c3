// The ink of a section's blocks.
#include "layout/nodes/runs.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {

RectBlock* ink_block(RectBlock* block) {
    if (block->runs != nullptr) return block;
    RectBlock* child = block->nt_head;
    return child != nullptr && child->runs != nullptr ? child : nullptr;
}

bool run_hits(const RectBlock* block, const Rect& rect) {
    for (int y = std::max(block->y0, rect.y0); y <= std::min(block->y1, rect.y1); y++)
        if (const RowRecord* row = row_at(block, y);
            row != nullptr && row_meets(row, rect.x0, rect.x1))
            return true;
    return false;
}

}  // namespace nuv::layout
