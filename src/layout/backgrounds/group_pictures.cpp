// Pictures from groups of background.
//
// The group's outline becomes one picture, and pictures that overlap it join it. A group that holds
// its shape cuts them instead, on the sides where it may: what lies beyond becomes a picture of its
// own. Text under the picture is dropped.
#include <algorithm>
#include <utility>

#include "layout/backgrounds/group_blocks.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/tables/ink_pieces.h"

namespace nuv::layout {
namespace {

// ---- outlines of one run a row

/// The picture's rows have one run each, and its sides follow them. The array has room for all rows
/// of the map, so the picture grows in place.
void attach_bgrp_pairs(RectBlock* picture, const BGroup* group) {
    RowRuns* rows = new_runs(settings.IMAGE_HEIGHT);
    std::swap(picture->x0, picture->x1);
    for (int y = group->y0; y <= group->y1; y++) {
        const int i = y - group->y0;
        rows[y] = group->left_edges != nullptr && group->right_edges != nullptr
                      ? new_row(group->left_edges[i], group->right_edges[i])
                      : new_row(group->x0, group->x1);
        picture->x0 = std::min(picture->x0, rows[y]->pairs()[0].start);
        picture->x1 = std::max(picture->x1, rows[y]->pairs()[0].end);
    }
    picture->set_size();
    picture->runs = rows + picture->y0;
    picture->flags |= kOutlineStored;
}

/// Whether the outline of picture a overlaps the block. Of both only the first start and the last
/// end of a row count.
bool overlap_pairs(const RectBlock* a, const RectBlock* b) {
    const int last = std::min(a->y1, b->y1);
    for (int y = std::max(a->y0, b->y0); y <= last; y++) {
        const RowRecord *p = row_at(a, y), *q = row_at(b, y);
        if (p == nullptr || (b->runs != nullptr && q == nullptr)) continue;
        const RunPair mine = row_hull(p),
                      other = q != nullptr ? row_hull(q) : RunPair{b->x0, b->x1};
        if (mine.start <= other.end && other.start <= mine.end) return true;
    }
    return false;
}

/// Adds a block that shares a row with the picture.
void combine_picts(RectBlock* picture, RectBlock* other) {
    if (other->runs == nullptr) return;
    RowRuns* rows = picture->runs - picture->y0;  // by map row
    for (int y = other->y0; y <= other->y1; y++) {
        const RowRecord* row = row_at(other, y);
        const bool own = y >= picture->y0 && y <= picture->y1;
        if (row == nullptr) {
            if (!own) rows[y] = new_row(other->x0, other->x1);
            continue;
        }
        const RunPair span = row_hull(row);
        if (own) {
            RunPair& run = rows[y]->pairs()[0];
            run = {std::min(run.start, span.start), std::max(run.end, span.end)};
        } else {
            rows[y] = new_row(span.start, span.end);
        }
    }
    compare_rect_erect(*other, *picture);
    picture->runs = rows + picture->y0;

    const ErectRect box = *picture;
    each_block(other->nt_head, [&](RectBlock* n) { transfer_block(2, 2, n, other, picture); });
    static_cast<ErectRect&>(*picture) = box;  // the outline's, whatever it holds
}

// ---- the pictures around

/// The sides on which the block sticks out of the picture, as flags of a group.
uint32_t over_dir(const RectBlock* picture, const RectBlock* block) {
    const Rect reach = widened(*picture, settings.HSPOINTI, settings.VSPOINTI);
    return (block->x0 < reach.x0 ? kCutLeft : 0U) | (block->x1 > reach.x1 ? kCutRight : 0U) |
           (block->y0 < reach.y0 ? kCutTop : 0U) | (block->y1 > reach.y1 ? kCutBottom : 0U);
}

bool need_cut(const RectBlock* block, const RectBlock* picture, const BGroup* group) {
    if (!(group->flags & kHoldAndCut) || (block->flags & kGroupPicture)) return false;
    return (over_dir(picture, block) & ~group->flags) == 0;
}

/// The picture, grown to the block's edges where those lie less than a point further out.
Rect kept_by(const RectBlock* picture, const RectBlock* block) {
    const int dx = settings.HSPOINTI, dy = settings.VSPOINTI;
    const Rect p = *picture;
    Rect kept = p;
    if (block->y1 > p.y1 && block->y1 < p.y1 + dy) kept.y1 = block->y1;
    if (block->x1 > p.x1 && block->x1 < p.x1 + dx) kept.x1 = block->x1;
    if (block->y0 < p.y0 && block->y0 > p.y0 - dy) kept.y0 = block->y0;
    if (block->x0 < p.x0 && block->x0 > p.x0 - dx) kept.x0 = block->x0;
    return kept;
}

/// Cuts what lies outside the picture off the block; answers the number of new pictures.
int separate_around_cpict(const RectBlock* block, const RectBlock* picture, RectBlock* base) {
    for (const RectBlock* n = block->nt_head; n != nullptr; n = n->next)
        if (if_bs_rect_overlap(*n, *block)) return 0;
    int made = 0;
    InkPieces pieces(block, kept_by(picture, block), InkSide::kOutside);
    for (int i = 0; i < pieces.count(); i++) {
        const Rect& box = pieces.box(i);
        if (box.x1 - box.x0 < settings.HSPOINTI || box.y1 - box.y0 < settings.VSPOINTI) continue;
        RectBlock* piece = pieces.make(i);
        if (tiny_att(piece) == kText) piece->kind = kPicture;
        add_rectblock(2, piece, base);
        made++;
    }
    return made;
}

/// One walk over the base's pictures and rules; whether any joined. Those to be cut are passed over
/// at first, as the picture may still grow.
bool combine_or_cut(const BGroup* group, RectBlock* picture, RectBlock* base, bool cut) {
    const Rect near = widened(rect_of(group), settings.HSFONT05, settings.VSFONT05);
    bool joined = false;
    each_block(base->nt_head, [&](RectBlock* o) {
        if (o->kind == kFrame || o->kind == kTable) return;
        if ((o->flags & kBorderStripe) && !if_bs_rect_within(*o, near)) return;
        if (!if_bs_rect_overlap(*picture, *o) || !overlap_pairs(picture, o)) return;
        const bool to_cut = need_cut(o, picture, group);
        if (to_cut && !cut) return;
        if (!to_cut || separate_around_cpict(o, picture, base) == 0) {
            combine_picts(picture, o);
            joined = true;
        }
        remove_nontextblock(o, base);
    });
    return joined;
}

}  // namespace

void acc_square_pic(BGroup* group, RectBlock* root) {
    RectBlock* base = base_of_group(root, group);
    for (RectBlock* c = base->nt_head; c != nullptr; c = c->next) {
        if (c->kind != kTable || !touch_g(c, group)) continue;
        c->flags |= kColourFrame;
        group->block = c;
        return;
    }

    RectBlock* picture = group->block = bm_block_rect();
    copy_rect_erect(rect_of(group), *picture);
    picture->kind = kPicture;
    picture->flags = kGroupPicture;
    attach_bgrp_pairs(picture, group);
    for (const bool cut : {false, true})
        while (combine_or_cut(group, picture, base, cut)) {
        }
    // Only now: the list is in the order of top edges.
    add_rectblock(2, picture, base);
    each_block(base->text_head, [&](RectBlock* t) {
        if (overlap_pairs(picture, t)) remove_textblock(t, base);
    });
}

}  // namespace nuv::layout
