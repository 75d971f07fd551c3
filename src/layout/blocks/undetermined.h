// Blocks that no test could classify: judged by their contents and their surroundings.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Cuts undetermined blocks apart at the page's full resolution.
void check_unknown_image(RectBlock* container);
/// Decides about every undetermined child of the container.
void check_unknown(RectBlock* container, uint8_t** map);

/// What lies inside a block.
enum Contents {
    kTooLittle = 0,  // to judge by
    kNotItsContents = 1,
    kFilled = 2,
    kDots = 3,  // a small block of isolated dots
};
/// Bit 0 of the mask counts text inside, the others siblings of those kinds.
Contents block_contained(RectBlock* block, RectBlock* parent, int kind_mask, uint8_t** map);
/// Rows, and columns, no longer from end to end than a dot.
int thin_rows(const RectBlock* block);
int thin_columns(RectBlock* block);
/// 1 when an elongated block is mostly solid rows.
int if_nontext(const RectBlock* block);
enum LookTo { kBeside = 0, kAboveAndBelow = 1, kAllAround = 2 };
/// 1 when nothing undetermined and no text lies in this direction of the block.
int no_unknown_around(RectBlock* container, const RectBlock* block, int dy, int dx,
                      LookTo direction);
/// 0 when text surrounds the block, which then is text; may set the kind itself.
int no_text_around(RectBlock* block, RectBlock* container, uint8_t** map);

/// Measures the block: a picture up to this density, a halftone above.
void picture_by_density(uint8_t** map, RectBlock* block, int highest_picture_density);

}  // namespace nuv::layout
