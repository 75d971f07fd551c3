// From the tree of background groups to frames and pictures.
//
// The groups first come to the map's pixels and into order: what lies over a sibling goes before
// it. Then frame groups get their frames, inner ones first, frames without real contents are taken
// back, and picture groups get their pictures.
#include "layout/backgrounds/colour_groups.h"

#include <algorithm>
#include <cstdlib>

#include "layout/backgrounds/group_blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/trace/map.h"

namespace nuv::layout {

BGroup* rootBG;

namespace {

int64_t area(const ErectRect& r) {
    return int64_t{r.width} * r.height;
}

// ---- to map pixels

/// Whether pictures cover more than 30 % of a moderate group; all in page pixels.
bool picchild_dominate(const BGroup* group) {
    const auto size = [](const BGroup* g) {
        return (int64_t{g->x1} - g->x0 + 1) * (int64_t{g->y1} - g->y0 + 1);
    };
    const int64_t whole = size(group);
    if (whole > sixteen_square_inches()) return false;
    int64_t pictures = 0;
    for (const BGroup* c = group->child; c != nullptr; c = c->sibling)
        if (c->type & kPictureGroup) pictures += size(c);
    return 100 * pictures > 30 * whole;
}

int map_column(int x) {
    return (x - settings.reduce_image.x_origin) / settings.HSCALE_RATIO + kFirstColumn;
}
int map_row(int y) {
    return (y - settings.reduce_image.y_origin) / settings.VSCALE_RATIO + kFirstRow;
}

/// What lies beyond the map is cut off; a group without a rest takes no further part.
void to_map(BGroup* group) {
    const int right = settings.IMAGE_WIDTH - 1, bottom = settings.IMAGE_HEIGHT - 1;
    const int top = map_row(group->y0), last = map_row(group->y1);
    group->x0 = std::max(map_column(group->x0), 0);
    group->x1 = std::min(map_column(group->x1), right);
    group->y0 = std::max(top, 0);
    group->y1 = std::min(last, bottom);
    if (group->x0 > group->x1 || group->y0 > group->y1) {
        group->type = 0;
        return;
    }
    if (group->left_edges == nullptr || group->right_edges == nullptr) return;
    for (int y = group->y0; y <= group->y1; y++) {
        const int left = std::clamp(map_column(group->left_edges[y - top]), 0, right);
        group->left_edges[y - group->y0] = left;
        group->right_edges[y - group->y0] =
            std::clamp(map_column(group->right_edges[y - top]), left, right);
    }
}

void bgrp_convert(BGroup* group) {
    for (; group != nullptr; group = group->sibling) {
        if ((group->type & kFrameGroup) && !(group->flags & kHoldAndCut) &&
            picchild_dominate(group))
            group->type = kPictureGroup;
        to_map(group);
        bgrp_convert(group->child);
    }
}

// ---- the order of siblings

bool covers(const BGroup* group, int x, int y) {
    return group->left_edges[y - group->y0] <= x && group->right_edges[y - group->y0] >= x;
}

/// Whether b lies over a. Marks both when one lies over the other.
bool chk_overlap_bgrp_outl(BGroup* a, BGroup* b) {
    if (a->left_edges == nullptr || b->left_edges == nullptr) return false;
    const int left = std::max(a->x0, b->x0), right = std::min(a->x1, b->x1);
    const int top = std::max(a->y0, b->y0), bottom = std::min(a->y1, b->y1);
    if (left >= right || top >= bottom) return false;
    const int x = (left + right) / 2, y = (top + bottom) / 2;
    const bool a_covers = covers(a, x, y), b_covers = covers(b, x, y);
    if (a_covers == b_covers) return false;
    (a_covers ? a : b)->flags |= kOverSibling;
    (a_covers ? b : a)->flags |= kUnderSibling;
    return b_covers;
}

void reorder_child_bgrp(BGroup* group) {
    int count = 0;
    for (BGroup* c = group->child; c != nullptr; c = c->sibling) {
        if (c->child != nullptr) reorder_child_bgrp(c);
        count++;
    }
    if (count < 2) return;
    Scratch<BGroup*> children(count + 1);  // ends with null
    BGroup* c = group->child;
    for (int i = 0; i < count; i++, c = c->sibling)
        children[i] = c;
    for (int i = 0; i < count - 1; i++)
        for (int j = i + 1; j < count; j++)
            if (chk_overlap_bgrp_outl(children[i], children[j]))
                std::swap(children[i], children[j]);
    group->child = children[0];
    for (int i = 0; i < count; i++)
        children[i]->sibling = children[i + 1];
}

// ---- walks

void bgrp_frame(BGroup* group, RectBlock* root) {
    for (; group != nullptr; group = group->sibling) {
        bgrp_frame(group->child, root);
        if (group->type & kFrameGroup) acc_virtual_frame(group, root);
    }
}

void bgrp_picture(BGroup* group, RectBlock* root) {
    for (; group != nullptr; group = group->sibling)
        if (group->type == kPictureGroup)
            acc_square_pic(group, root);
        else
            bgrp_picture(group->child, root);
}

// ---- frames without real contents

bool is_valid_cfrm_block(const RectBlock* frame) {
    const RectBlock* ground = frame->nt_head;
    if (ground == nullptr) return false;
    const int64_t whole = area(*ground);
    if (whole > sixteen_square_inches()) return true;

    const RectBlock* text = nullptr;
    for (const RectBlock* t = ground->text_head; t != nullptr; t = t->next) {
        if (t->width < settings.HSPOINTI || t->height < settings.VSPOINTI) continue;
        if (text != nullptr) return true;
        text = t;
    }
    // A single block that nearly fills the frame is what the frame is made of.
    if (text != nullptr && (area(*text) * 100 < whole * 75 || area(*text) * 100 > whole * 98))
        return true;
    int64_t nontext = 0;
    for (const RectBlock* n = ground->nt_head; n != nullptr; n = n->next)
        nontext += area(*n);
    return nontext != 0 && nontext * 100 < whole * 40;
}

void chk_cfrm_block(RectBlock* block) {
    for (RectBlock* c = block->nt_head; c != nullptr; c = c->next) {
        if (c->kind != kFrame || !(c->flags & kColourFrame) || is_valid_cfrm_block(c)) {
            chk_cfrm_block(c);
            continue;
        }
        c->kind = kPicture;
        mark_as_picture(c);
        c->nt_head = c->nt_tail = nullptr;
    }
}

// ---- the base of a group

/// Percent of the group's rectangle that the ground's white area covers; 100 when it has none.
int detect_overlap_bgrp(const RectBlock* ground, const BGroup* group) {
    const WhiteArea* white = ground->white_head;
    if (white == nullptr || white->runs == nullptr) return 100;
    int64_t covered = 0;
    const int last = std::min<int>(group->y1, white->y1);
    for (int y = std::max<int>(group->y0, white->y0); y <= last; y++) {
        const RowRecord* row = white->runs[y - white->y0];
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            covered += std::max(
                0, std::min<int>(run.end, group->x1) - std::max<int>(run.start, group->x0) + 1);
        }
    }
    const int64_t whole = int64_t{group->x1 - group->x0 + 1} * int64_t{group->y1 - group->y0 + 1};
    return static_cast<int>(100 * covered / whole);
}

/// Whether the group lies in the ground, and isn't the ground itself.
bool lies_in(const RectBlock* ground, const BGroup* group) {
    constexpr int kMostlyCovered = 79;
    const Rect box = rect_of(group);
    return ground->kind == kGround &&
           if_bs_rect_within(box, widened(*ground, VLINEW(), HLINEW())) &&
           !if_bs_rect_within(widened(*ground, -VLINEW(), -HLINEW()), box) &&
           detect_overlap_bgrp(ground, group) > kMostlyCovered;
}

RectBlock* innermost_ground(RectBlock* block, const BGroup* group) {
    for (RectBlock* c = block->nt_head; c != nullptr; c = c->next) {
        if (RectBlock* inner = innermost_ground(c, group)) return inner;
        if (lies_in(c, group)) return c;
    }
    return nullptr;
}

}  // namespace

void bgroup_init(BGroup* root) {
    rootBG = root;
}

void apply_bin_groups(RectBlock* root) {
    if (rootBG == nullptr) return;
    separate_pic_into_lines(root);
    bgrp_convert(rootBG);
    reorder_child_bgrp(rootBG);
    BGroup* first = rootBG->child != nullptr ? rootBG->child : rootBG;
    rootBG->block = root;
    bgrp_frame(first, root);
    chk_cfrm_block(root);
    bgrp_picture(first, root);
}

RectBlock* base_of_group(RectBlock* root, const BGroup* group) {
    RectBlock* ground = innermost_ground(root, group);
    return ground != nullptr ? ground : root;
}

bool touch_g(const RectBlock* block, const BGroup* group) {
    return if_bs_rect_overlap(*block, widened(rect_of(group), VLINEW(), HLINEW()));
}

bool match_full(const RectBlock* block, const BGroup* group) {
    const Settings& s = settings;
    return std::abs(block->x0 - group->x0) <= s.HSFONT05 &&
           std::abs(block->x1 - group->x1) <= s.HSFONT05 &&
           std::abs(block->y0 - group->y0) <= s.VSFONT05 &&
           std::abs(block->y1 - group->y1) <= s.VSFONT05;
}

}  // namespace nuv::layout
