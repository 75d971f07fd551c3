// The black pixels inside a block and around it.
#include "layout/trace/block_ink.h"

#include "layout/nodes/runs.h"
#include "layout/trace/mapprobe.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

void block_density(uint8_t** map, RectBlock* block) {
    if (block->density != 0) return;
    // Tracing has counted the pixels of the outline already.
    const bool traced = block->pixels != 0;
    int64_t black_pixels = block->pixels, white_pixels = 0;
    for (int y = block->y0; y <= block->y1; y++) {
        const RowRecord* row = row_at(block, y);
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            // `traced` takes one pixel off both ends: a traced run from 10 to 14 is read from 11
            // to 13, one of two pixels not at all. Black with a code other than kBlack then enters
            // neither sum.
            for (int x = run.start + traced; x <= run.end - traced; x++) {
                if (!black(map[y][x]))
                    white_pixels++;
                else if (!traced || map[y][x] == kBlack)
                    black_pixels++;
            }
        }
    }
    // With nothing counted the division below would be by zero, so pixels and density stay as they
    // were.
    if (black_pixels + white_pixels == 0) return;
    block->pixels = static_cast<uint32_t>(black_pixels);
    block->density = static_cast<uint8_t>(100 * black_pixels / (black_pixels + white_pixels));
}

// The rows above and below take in the corners, so the side columns span only the block's own
// height. The map must be readable one pixel beyond the block on each side.
bool block_around_clean(uint8_t** map, const RectBlock* b) {
    return !any_black(map, b->x0 - 1, b->x1 + 1, b->y0 - 1, b->y0 - 1) &&
           !any_black(map, b->x0 - 1, b->x1 + 1, b->y1 + 1, b->y1 + 1) &&
           !any_black(map, b->x0 - 1, b->x0 - 1, b->y0, b->y1) &&
           !any_black(map, b->x1 + 1, b->x1 + 1, b->y0, b->y1);
}

bool multi_layer_clean(uint8_t** map, const RectBlock* b, int d) {
    const int black_pixels = count_black(map, b->x0 - d, b->x1 + d, b->y0 - d, b->y0 - 1) +
                             count_black(map, b->x0 - d, b->x1 + d, b->y1 + 1, b->y1 + d) +
                             count_black(map, b->x0 - d, b->x0 - 1, b->y0, b->y1) +
                             count_black(map, b->x1 + 1, b->x1 + d, b->y0, b->y1);
    // The limit grows with d, not with the block: for d = 3, five black pixels pass and six do
    // not.
    return black_pixels < 2 * d;
}

}  // namespace nuv::layout
