// Ground regions: the panels of a frame, the windows of a picture.
//
// A white area that holds something worth reading becomes a region, which the first level then
// searches like a page of its own. Whether it is worth it depends on the whole: when few of many
// white areas hold much, they are the texture of a drawing, and its scattered pieces stay part of
// the picture. The cells of a table that was taken for a picture are always worth it.
#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/tables/whites.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

/// A block that is mostly one child: that child is no text, whatever its size said.
void reclassify_dominant_child(RectBlock* block) {
    RectBlock* child = block->text_head;
    if (child == nullptr || child->next != nullptr || child->height <= block->height / 2 ||
        child->width <= block->width / 2)
        return;
    transfer_block(1, 0, child, block, block);
    child->kind = kUndetermined;
    copy_to_nontexts(child);
}

bool elongated(const RectBlock* b) {
    constexpr int kLong10 = 20;
    return b->height > settings.VSFONT2 && b->width > settings.HSFONT2 &&
           size_diff_long(b->height, b->width) > kLong10;
}

/// Moves the block's white areas and children into the regions of their numbers.
void distribute(RectBlock* block, RectBlock* regions) {
    const auto region = [&](int number) {
        return number >= 1 && number <= block->white_count ? &regions[number - 1] : nullptr;
    };
    while (RectBlock* child = block->text_head) {
        remove_node(block->texts(), child);
        if (RectBlock* r = region(child->ground_no)) {
            append_node(r->texts(), child);
            r->text_count++;
        }
    }
    while (RectBlock* child = block->nt_head) {
        remove_node(block->nontexts(), child);
        if (RectBlock* r = region(child->ground_no)) append_node(r->nontexts(), child);
    }
    while (WhiteArea* white = block->white_head) {
        remove_node(block->whites(), white);
        if (RectBlock* r = region(white->serial)) {
            r->white_head = r->white_tail = white;
            copy_rect_erect(*white, *r);
        }
    }
    block->table = nullptr;  // it would name children that are gone
}

/// Whether a few long strokes make up the contents.
bool mostly_strokes(const RectBlock* block) {
    constexpr int kManyChildren = 20;
    int children = 0, strokes = 0;
    for (const RectBlock* b = block->text_head; b != nullptr; b = b->next) {
        children++;
        strokes += elongated(b);
    }
    return children < kManyChildren && children / 2 < strokes;
}

/// Whether few of many white areas hold something, and none much.
bool mostly_empty(const RectBlock* regions, int count) {
    constexpr int kMuchText = 19;
    int filled = 0, most_text = 0;
    for (const RectBlock* r = regions; r != regions + count; r++) {
        const RectBlock* inner = r->nt_head;
        filled += r->text_head != nullptr ||
                  (inner != nullptr && inner->height > 2 * settings.MAXFONT_VRI &&
                   inner->width > 2 * settings.MAXFONT_HRI);
        most_text = std::max<int>(most_text, r->text_count);
    }
    return count > 2 && count / 2 > filled && most_text <= kMuchText;
}

/// Whether the contents of a region are no more than pieces of a drawing.
bool is_texture(const RectBlock* region) {
    const Settings& s = settings;
    if (region->text_head == nullptr) return true;
    if (region->height < s.MAXFONT_VRI && region->width < s.MAXFONT_HRI) return true;

    Rect text = *region->text_head;
    int odd_sizes = 0;
    for (const RectBlock* b = region->text_head; b != nullptr; b = b->next) {
        compare_rect(*b, text);
        odd_sizes += (b->height > 2 * s.VSFONT && b->width > 2 * s.HSFONT) ||
                     (b->height <= s.VSPOINTI && b->width <= s.HSPOINTI);
    }
    if (text.y1 - text.y0 < s.MAXFONT_VRI / 2 && text.x1 - text.x0 <= s.MAXFONT_HRI / 2)
        return true;
    constexpr int kFewChildren = 6;
    return region->text_count < kFewChildren && 2 * odd_sizes >= region->text_count;
}

/// Whether a region holds nothing but a small or solid spot.
bool is_spot(uint8_t** map, const RectBlock* region) {
    if (region->text_count != 1) return false;
    RectBlock* spot = region->text_head;
    if (spot->height < settings.HSFONT && spot->width < settings.HSFONT) return true;
    if ((spot->flags & kContainer) && spot->text_head != nullptr) spot = spot->text_head;
    block_density(map, spot);
    return spot->density == 100;
}

void set_text_size(RectBlock* region) {
    if (region->text_count == 0) return;
    int height = 0, width = 0;
    for (const RectBlock* b = region->text_head; b != nullptr; b = b->next) {
        height += b->height;
        width += b->width;
    }
    region->text_h10 = static_cast<int16_t>(10 * height / region->text_count);
    region->text_w10 = static_cast<uint16_t>(10 * width / region->text_count);
}

void make_region(RectBlock* region, int number) {
    region->kind = kGround;
    make_blk_table(region);
    region->ground_no = static_cast<uint16_t>(number);
    for (RectBlock* head : {region->text_head, region->nt_head})
        for (RectBlock* b = head; b != nullptr; b = b->next)
            b->ground_no = region->ground_no;
}

}  // namespace

void multi_group_rearrange(uint8_t** map, RectBlock* block) {
    if (block->white_count == 0) return;
    if (block->text_head == nullptr && block->nt_head == nullptr) {
        block->kind = kPicture;
        block->white_count = 0;
        block->white_head = block->white_tail = nullptr;
        return;
    }
    reclassify_dominant_child(block);
    const bool cells = has_cells(block);
    const bool strokes = mostly_strokes(block);
    const int count = block->white_count;
    RectBlock* regions = bm_block_rect(count);
    distribute(block, regions);
    const bool texture = strokes || mostly_empty(regions, count);
    if (texture && block->kind == kFrame) block->kind = kPicture;

    block->white_count = 0;
    for (RectBlock* r = regions; r != regions + count; r++) {
        if (r->text_head == nullptr && r->nt_head == nullptr) continue;
        const bool cell = cells && r->white_head != nullptr && is_cell(r->white_head);
        if (!cell && texture && (strokes || is_texture(r))) continue;
        if (!cell && block->kind == kPicture && is_spot(map, r)) continue;
        make_region(r, ++block->white_count);
        if (count == 1 && block->text_h10 != 0) {
            r->text_h10 = block->text_h10;
            r->text_w10 = block->text_w10;
        } else {
            set_text_size(r);
        }
        append_node(block->nontexts(), r);
    }
    if (block->white_count == 0)
        bm_free_pmem(regions, sizeof(RectBlock) * static_cast<size_t>(count));
}

}  // namespace nuv::layout
