// The black pixels inside a block and around it.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Percent black inside the outline, into density; pixels becomes the number of black pixels.
void block_density(uint8_t** map, RectBlock* block);
/// Whether the one-pixel frame around the block is white.
bool block_around_clean(uint8_t** map, const RectBlock* block);
/// Whether the band of width d around the block holds fewer than 2 d black pixels.
bool multi_layer_clean(uint8_t** map, const RectBlock* block, int d);

}  // namespace nuv::layout
