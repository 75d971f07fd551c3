// Non-text blocks: pictures, halftones, frames, rules and what lies inside them.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

// ---- the analysis of one block

/// Traces a block's white areas and what they hold, and decides between table, picture, halftone
/// and frame.
void block_in_block(uint8_t** map, RectBlock* block, RectBlock* parent, const TraceTables& tables);
/// Makes a ground region of each white area of a block, holding that area's contents.
void multi_group_rearrange(uint8_t** map, RectBlock* block);
/// Looks for text areas in the white of a halftone.
void text_from_hpic(RectBlock* block, uint8_t** map, const TraceTables& tables);

// ---- classification

/// Classifies a non-text child of the parent that is still undetermined.
void nontext_classify(uint8_t** map, RectBlock* block, RectBlock* parent,
                      const TraceTables& tables);
/// The same for every non-text child of a block.
void nt_class(uint8_t** map, RectBlock* block, const TraceTables& tables);
/// kHalftone for a block of tiny parts, else 0.
int if_halftone(RectBlock* block);
/// Thin lines, straight or slanted, become kSlantedWide or kSlantedTall.
void slant_line(RectBlock* block);
/// Marks a compact halftone container with kStrokePicture.
void hpic_square(RectBlock* parent, RectBlock* block);
/// Text children of the parent that are pieces of a thick rule join it.
void collect_thick_hline(RectBlock* parent, RectBlock* rule, uint8_t** map);
void collect_thick_vline(RectBlock* parent, RectBlock* rule, uint8_t** map);
/// Marks pictures built of a few strokes, such as boxes and crosses, with kStrokePicture.
void if_JSOLID(RectBlock* block);

// ---- frames and rules

/// Whether a block is a frame. Mode 1 is for large candidates; without a map only the outline is
/// tested.
int frame_test(RectBlock* block, int mode, uint8_t** map);
/// Classifies one undetermined block; the text size is in tenths of a pixel, 0 when unknown.
void frame_discriminate(uint8_t** map, RectBlock* block, int text_size10);
/// The block's kind as a rule, or what it was. kMaterialBefore and kMaterialAfter tell that
/// something sticks to the rule.
int if_hsolid(uint8_t** map, RectBlock* block);
int if_vsolid(uint8_t** map, RectBlock* block);

/// Cut text off a rule that it touches: material below, above, right and left of the rule.
void split_top_of_line(RectBlock* rule, RectBlock* container);
void split_bottom_of_line(RectBlock* rule, RectBlock* container);
void split_left_of_line(RectBlock* rule, RectBlock* container);
void split_right_of_line(RectBlock* rule, RectBlock* container);
/// The same above and below a frame.
void split_frame_vattach(RectBlock* frame, RectBlock* container);

}  // namespace nuv::layout
