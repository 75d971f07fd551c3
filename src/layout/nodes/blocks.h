// Small operations on one block: extents of its outline, its gaps, and containers.
//
// A container is a component that holds others: it keeps its place in its list, while its first
// text child (a copy, flag kOwnCopy) carries its outline, densities and white areas.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// The longest column extent of the outline; makes the column profile (col_runs) on first use.
int max_vertical(RectBlock* block);
/// The longest row extent, from the first run's start to the last one's end.
int max_horizontal(RectBlock* block);
/// Drops the cached extents after a change of the runs.
inline void forget_extents(RectBlock* block) {
    block->col_runs = nullptr;
    block->max_vrun = block->max_hrun = 0;
}
/// Whether a run of the block's outline meets the rectangle.
bool run_hits(const RectBlock* block, const Rect& rect);

/// Makes the block a container of itself, unless it is a container already.
void converto_headblock(RectBlock* block);
/// The copy among a container's text children, or null.
RectBlock* own_copy(const RectBlock* container);
/// Moves that copy to the container's non-text children and answers it; null for other blocks.
RectBlock* copy_to_nontexts(RectBlock* block);
/// A container that holds only its own copy is replaced by the copy; answers the block in place.
RectBlock* one_nontext_contained(RectBlock* container, RectBlock* parent);
/// Whether the block holds ground regions, as pictures with text on them do.
inline bool has_ground(const RectBlock* block) {
    return block != nullptr && block->nt_head != nullptr && block->nt_head->kind == kGround;
}
/// Puts the parts of combined white areas back in their place.
void recover_combined_white(RectBlock* block);

/// Adds a gap at the tail of the container's list.
void append_gap(LineGap* gap, RectBlock* container);
void new_linegap(const Rect& rect, int kind, RectBlock* container);

/// Whether the longer side is at most 1.3 times the shorter one.
bool size_square(const RectBlock* block);

}  // namespace nuv::layout
