// Groups of background: regions that the caller found on the colour version of the page, each with
// the colour of its ground and of its text, nested as they nest on the page.
//
// They turn blocks into colour frames and pictures, and give sections their colours.
#pragma once

#include <cstdint>

#include "common/image.h"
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

/// A list that stands on its own.
struct BlockList {
    RectBlock *head, *tail;

    List<RectBlock> list() { return {head, tail}; }
};

/// What the stages of one run share.
struct GroupState {
    BGroup* rootBG;          // null: no groups were given
    AreaRect trect;          // the analysed area, in page pixels
    int HLINEW, VLINEW;      // width of a line in y and in x
    int16_t *xhist, *yhist;  // by map column and row: see the parts of a frame
    // Parts and contents of the frame at hand, and the extent of its parts.
    BlockList edge_txt, edge_nt, inner_txt, inner_nt;
    Rect his_rect;
};
extern GroupState groups;

void bgroup_init(BGroup* root, const AreaRect& area);
/// Turns the blocks that groups stand for into colour frames and pictures.
void apply_bin_groups(RectBlock* root);
/// Gives the sections the colours of their groups.
void assign_bgroups(SectionBlock* root);

}  // namespace nuv::layout
