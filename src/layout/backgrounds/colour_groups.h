// Groups of background: regions that the caller found on the colour version of the page, each with
// the colour of its ground and of its text, nested as they nest on the page.
//
// They turn blocks into colour frames and pictures, and give sections their colours.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// One group. The caller owns it and gives page pixels; the engine converts it in place.
struct BGroup {
    int x0, y0, x1, y1;
    uint32_t type;                  // GroupType
    uint32_t flags;                 // GroupFlag
    int *left_edges, *right_edges;  // outline, per row of the reduced map; both or neither
    BGroup *sibling, *child;
    uint32_t text_color, back_color;  // three components from bit 31 down
    RectBlock* block;                 // what stands for the group
};

enum GroupType : uint32_t {
    kFrameGroup = 1,
    kPictureGroup = 2,  // the whole word, where a group becomes a picture
    kWhiteGroup = 4,
};

enum GroupFlag : uint32_t {
    kHoldAndCut = 0x1000,  // stays a frame; as a picture, cuts those that overlap it
    kCutLeft = 0x10000,
    kCutTop = 0x20000,
    kCutRight = 0x40000,
    kCutBottom = 0x80000,
    kRoundLeft = 0x100000,
    kRoundRight = 0x200000,
    kUnderSibling = 0x400000,
    kOverSibling = 0x800000,
};

/// Sets the tree that the next analysis uses; null: none.
void bgroup_init(BGroup* root);
/// Turns the blocks that groups stand for into colour frames and pictures.
void apply_bin_groups(RectBlock* root);
/// Gives the sections the colours of their groups.
void assign_bgroups(SectionBlock* root);

}  // namespace nuv::layout
