// The steps that lead from a group of background to the block that stands for it.
//
// From here on groups are in map pixels and lie on the map.
#pragma once

#include "layout/backgrounds/colour_groups.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

extern BGroup* rootBG;

inline Rect rect_of(const BGroup* group) {
    return {static_cast<int16_t>(group->x0), static_cast<int16_t>(group->x1),
            static_cast<int16_t>(group->y0), static_cast<int16_t>(group->y1)};
}

/// The width of a line, in y and in x.
inline int HLINEW() {
    return settings.VSPOINTI >= 4 ? settings.VSPOINTI / 2 : 1;
}
inline int VLINEW() {
    return settings.HSPOINTI >= 4 ? settings.HSPOINTI / 2 : 1;
}

/// Larger panels are taken for frames whatever they hold.
inline int64_t sixteen_square_inches() {
    return int64_t{16} * settings.MAXFONT_VRI * settings.MAXFONT_HRI;
}

/// The flags of a colour frame that turned out to be a picture.
inline void mark_as_picture(RectBlock* block) {
    block->flags =
        static_cast<uint16_t>((block->flags & ~(kColourFrame | kWhiteFrame)) | kGroupPicture);
}
/// Whether any of the block's non-text children is a ground.
inline bool has_ground_child(const RectBlock* block) {
    for (const RectBlock* c = block->nt_head; c != nullptr; c = c->next)
        if (c->kind == kGround) return true;
    return false;
}

/// A list that stands on its own.
struct BlockList {
    RectBlock *head = nullptr, *tail = nullptr;

    List<RectBlock> list() { return {head, tail}; }
    void add(RectBlock* block) { append_node(list(), block); }
};

/// Visits the blocks of a list; each may leave it.
template <class Visit>
void each_block(RectBlock* head, Visit visit) {
    for (RectBlock *b = head, *next; b != nullptr; b = next) {
        next = b->next;
        visit(b);
    }
}

/// The innermost ground that the group lies in, or the page's root.
RectBlock* base_of_group(RectBlock* root, const BGroup* group);
/// Whether the block comes within a line's width of the group.
bool touch_g(const RectBlock* block, const BGroup* group);
/// Whether all four sides lie within half a character of the group's.
bool match_full(const RectBlock* block, const BGroup* group);

// ---- rules that have grown into pictures

void separate_pic_into_lines(RectBlock* root);

// ---- colour frames

/// What was taken out of a group's base to make its frame.
struct FrameParts {
    BlockList edge_txt, edge_nt;    // pieces of the border, from text and from non-text blocks
    BlockList inner_txt, inner_nt;  // blocks inside
    Rect extent;                    // of the pieces
    int16_t *columns, *rows;        // their pixels in each column and row of the map
};

/// Finds or makes the frame of a frame group.
void acc_virtual_frame(BGroup* group, RectBlock* root);
/// Builds the frame. Without room for an inside everything goes back to the base.
void make_cframe(BGroup* group, FrameParts& parts, RectBlock* base);
/// Whether a block lies in the border between an outer and an inner rectangle.
bool on_border(const Rect& block, const Rect& outer, const Rect& inner);
/// Sets and answers the kind of a new piece by its size: text, picture or rule.
int tiny_att(RectBlock* block);

// ---- pictures

/// Finds or makes the picture of a picture group.
void acc_square_pic(BGroup* group, RectBlock* root);

}  // namespace nuv::layout
