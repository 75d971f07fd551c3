// Groups of little blocks: dotted and dashed rules, leaders, pictures made of joined lines.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

void make_little_group(RectBlock* container, uint8_t** map);
/// Rebuilds a block's size and outline from its children's rectangles, one run a row. Its own
/// rectangle must be their union.
void reconfigure_block(RectBlock* block);

}  // namespace nuv::layout
