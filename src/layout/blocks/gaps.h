// Gaps: white lines beside and through a container's blocks that separate its text.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Gaps beside the container's non-text children.
void make_gap(RectBlock* container, uint8_t** map);
/// Gaps through one picture.
void make_pic_gap(RectBlock* container, RectBlock* picture);
/// Merges the gaps and reduces them to lines.
void rearrange_invisible_line(RectBlock* container);

}  // namespace nuv::layout
