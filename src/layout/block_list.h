// The block list of a finished page.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

inline constexpr int kBlockListTooLong = 2;

/// Writes the section tree as an analysis record (common/daof.h): 0, or kBlockListTooLong. The page
/// fields of its header stay 0.
int bp_LinearizeTree(const SectionBlock* root, uint8_t* buffer, uint32_t capacity);

/// The sections inside one that the list counts. `last_order`, when given, is raised to the highest
/// place in the reading order among them.
int bp_count_children(const SectionBlock* section, bool skip_captions, int* last_order = nullptr);

}  // namespace nuv::layout
