// The first level: from the page map to a tree of classified blocks.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

/// The whole first level of one page; answers its root block. The map's scratch arrays stand.
RectBlock* block_circulate(uint8_t** map, int width, int height);

/// Classifies every non-text child of the parent and looks inside it, recursively.
void firstlevelnontextsearch(uint8_t** map, RectBlock* parent, const TraceTables& tables);
/// Forms the ground regions of an analysed block and searches them.
void group_process(RectBlock* block, uint8_t** map, const TraceTables& tables);
/// Moves text children that lie inside another one of the same ground into it.
void rearrange_rectblock(RectBlock* parent);
/// Turns pictures that began as halftones (flag kMerged) back into halftones.
void convert_pic_to_hpic(RectBlock* block);

// ---- telling text from the rest

/// Labels the text children of a container; the others move to its non-text list.
void text_discriminate(RectBlock* container, uint8_t** map);
/// The container's typical character size; also sets its text_h10 and text_w10.
int i_text_discriminate(RectBlock* container);
void s_text_discriminate(RectBlock* container, int typical_size, uint8_t** map);
/// Whether a block is character-like; the means are in tenths.
bool if_text(RectBlock* block, int mean_height10, int mean_width10, uint8_t** map);

}  // namespace nuv::layout
