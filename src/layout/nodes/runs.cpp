// Row outlines: the operations on a whole block.
#include "layout/nodes/runs.h"

#include "layout/nodes/blocks.h"

namespace nuv::layout {

// Trims a block to a span of its rows, or strips the marks from its runs, in place: row records
// are neither copied nor freed.
void keep_rows(RectBlock* block, int first, int last) {
    // Begun at the opposite edges, so that the first row with runs sets both.
    int left = block->x1, right = block->x0;
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(block, y);
        if (row == nullptr) continue;
        left = std::min<int>(left, row->pairs()[0].start);
        right = std::max<int>(right, row->pairs()[row->count - 1].end);
    }
    // Needs the old y0: with y0 10 and first 13 the pointer skips three rows.
    block->runs += first - block->y0;
    block->x0 = static_cast<int16_t>(left);
    block->x1 = static_cast<int16_t>(right);
    block->y0 = static_cast<int16_t>(first);
    block->y1 = static_cast<int16_t>(last);
    block->set_size();
    forget_extents(block);
}

void clean_mark(RectBlock* block) {
    if (block->runs == nullptr) return;
    // An unmarked start has bit 15 clear already and stays as it is.
    for (int i = 0; i < block->height; i++)
        if (RowRecord* row = block->runs[i])
            for (int p = 0; p < row->count; p++)
                release(row->pairs()[p]);
}

}  // namespace nuv::layout
