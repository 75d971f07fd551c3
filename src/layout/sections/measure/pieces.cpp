// The ink of a section's blocks.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {

RectBlock* ink_block(RectBlock* block) {
    if (block->runs != nullptr) return block;
    RectBlock* child = block->nt_head;
    return child != nullptr && child->runs != nullptr ? child : nullptr;
}

}  // namespace nuv::layout
