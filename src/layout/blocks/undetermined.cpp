// The last decision about blocks that are neither text nor any known kind of non-text.
//
// What a block holds comes first: text inside it makes it text, strokes and solid shapes make it a
// picture. Where that tells nothing, size and surroundings decide. Blocks with something of their
// kind beside them stay undetermined: sectioning sees them together.
#include "layout/blocks/undetermined.h"

#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

constexpr int kDensePicture = 80;  // percent black; above it a halftone

/// Whether there is so little ink in the block's rectangle that it may be a few strokes.
bool sparse(uint8_t** map, RectBlock* block) {
    constexpr int kSparse = 10;
    block_density(map, block);
    if (block->box_density == 0) {
        const int64_t area = int64_t{block->width} * block->height;
        block->box_density =
            static_cast<uint8_t>(std::min<int64_t>(100, int64_t{block->pixels} * 100 / area));
    }
    return block->box_density < kSparse;
}

void make_picture(uint8_t** map, RectBlock* block) {
    if (sparse(map, block)) {
        if_JSOLID(block);
        block->kind = kPicture;
    } else {
        picture_by_density(map, block, kDensePicture);
    }
}

void make_text(RectBlock* block, RectBlock* container) {
    block->kind = kText;
    transfer_block(0, 1, block, container, container);
}

/// The kind of a picture whose outline reaches into the block, or 0.
int overlap_with_pic(const RectBlock* block, const RectBlock* container) {
    for (const RectBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (s == block || (s->kind != kPicture && s->kind != kHalftone)) continue;
        if (!if_bs_rect_overlap(*s, *block)) continue;
        const bool outline_inside = s->runs == nullptr || (s->flags & kContainer);
        const RectBlock* outlined = outline_inside && s->nt_head != nullptr ? s->nt_head : s;
        if (run_hits(outlined, *block)) return s->kind;
    }
    return 0;
}

/// Whether what the block holds makes it a picture.
bool picture_by_contents(const RectBlock* block, const RectBlock* container, Contents contents) {
    const Settings& s = settings;
    if (contents == kDots) return true;
    if ((block->width > s.HSFONT2 || block->height > s.VSFONT2) &&
        overlap_with_pic(block, container))
        return true;

    const int text10 = std::min(s.text_width, s.text_length);
    const int size = (3 * text10 + 15) / 20;  // one and a half characters
    const int large = 3 * (size != 0 ? size : s.HSFONT);
    const bool open =
        contents == kNotItsContents || (contents == kTooLittle && container->kind == kTable);
    return open && std::max(block->width, block->height) > large;
}

/// Whether the block is a heavy bar, or drawn with a few strokes; sets its kind.
bool bar_or_strokes(RectBlock* block, uint8_t** map) {
    const Settings& s = settings;
    const int width = block->width, height = block->height;
    if ((height >= 2 * s.MAXFONT_VRI || width >= 2 * s.MAXFONT_HRI) && if_nontext(block)) {
        block_density(map, block);
        if (block->density > kDensePicture) {
            block->kind = kHalftone;
            return true;
        }
    }
    const bool elongated = std::max(width, height) > 2 * std::min(width, height);
    if ((height > s.MAXFONT_VRI / 3 || width > s.MAXFONT_HRI / 3) && elongated &&
        sparse(map, block)) {
        if_JSOLID(block);
        if (block->flags & kStrokePicture) {
            block->kind = kPicture;
            return true;
        }
    }
    return false;
}

/// Whether the block is drawn in thin lines, going by its rows and then its columns as well.
bool thin_enough(RectBlock* block) {
    const Settings& s = settings;
    if (block->runs == nullptr) return true;
    const int rows = thin_rows(block);
    return rows > s.MAXFONT_HRI || rows + thin_columns(block) > s.MAXFONT_VRI;
}

void judge_by_surroundings(RectBlock* block, RectBlock* container, uint8_t** map) {
    const Settings& s = settings;
    const int width = block->width, height = block->height;
    const bool large =
        height > 2 * s.MAXFONT_VRI || (width > 2 * s.MAXFONT_HRI && height > s.MAXFONT_VRI / 2);
    if (!large) {
        if (no_text_around(block, container, map) != 0) return;
        if (spec_mode(Stage::kSolidPictures) && thin_enough(block))
            block->kind = kPicture;
        else
            make_text(block, container);
        return;
    }
    const bool alone =
        height == width || no_unknown_around(container, block, s.VSFONT064, s.HSFONT064,
                                             height > width ? kAboveAndBelow : kBeside);
    if (alone) picture_by_density(map, block, kDensePicture);
}

// ---- surroundings

constexpr int kHalfShared = 5000;

/// Whether an undetermined sibling that isn't inside the block reaches into the zone and shares
/// more than half of the block's extent on the axis.
bool unknown_in_zone(const RectBlock* container, const RectBlock* block, const Rect& zone,
                     const Axis& axis) {
    for (const RectBlock* c = container->nt_head; c != nullptr; c = c->next)
        if (c != block && c->kind == kUndetermined && if_bs_rect_overlap(*c, zone) &&
            !if_bs_rect_within(*c, *block) && axis.shared(*c, *block) > kHalfShared)
            return true;
    return false;
}

bool nothing_beside(RectBlock* container, const RectBlock* block, int dx) {
    Rect zone = *block;
    zone.x0 = static_cast<int16_t>(zone.x0 - 3 * dx / 2);
    zone.x1 = static_cast<int16_t>(zone.x1 + 3 * dx / 2);
    if (unknown_in_zone(container, block, zone, kRows)) return false;

    // Text in the same rows counts at any distance.
    for (const RectBlock* t = get_firstblk_from_table(container, *block);
         t != nullptr && t->y0 <= block->y1; t = t->next)
        if (t->y1 >= block->y0 && kRows.shared(*t, *block) > kHalfShared &&
            (t->x1 <= block->x0 || t->x0 >= block->x1))
            return false;
    return true;
}

bool nothing_above_or_below(RectBlock* container, const RectBlock* block, int dy) {
    Rect zone = *block;
    zone.y0 = static_cast<int16_t>(zone.y0 - 3 * dy / 2);
    zone.y1 = static_cast<int16_t>(zone.y1 + 3 * dy / 2);
    if (unknown_in_zone(container, block, zone, kColumns)) return false;

    for (const RectBlock* t = get_firstblk_from_table(container, *block);
         t != nullptr && t->y0 <= zone.y1; t = t->next)
        if (t->y1 >= zone.y0 && kColumns.shared(*t, *block) > kHalfShared &&
            (t->y1 <= block->y0 || t->y0 >= block->y1))
            return false;
    return true;
}

}  // namespace

void check_unknown(RectBlock* container, uint8_t** map) {
    constexpr int kUnknownAndText = kUndetermined | kText;
    for (RectBlock *b = container->nt_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->kind != kUndetermined) continue;
        const Contents contents = block_contained(b, container, kUnknownAndText, map);
        if (picture_by_contents(b, container, contents))
            make_picture(map, b);
        else if (contents == kFilled)
            make_text(b, container);
        else if (!bar_or_strokes(b, map))
            judge_by_surroundings(b, container, map);
    }
}

void picture_by_density(uint8_t** map, RectBlock* block, int highest_picture_density) {
    block_density(map, block);
    block->kind = block->density <= highest_picture_density ? kPicture : kHalftone;
}

int if_nontext(const RectBlock* block) {
    const int width = block->width, height = block->height;
    int solid = 0;
    if (height > 4 * width && width > settings.HSFONT)
        solid = settings.HSFONT2;
    else if (width > 4 * height && height > settings.VSFONT)
        solid = width / 2;
    else
        return 0;
    return rows_with_run(block, solid) > height / 2;
}

int no_unknown_around(RectBlock* container, const RectBlock* block, int dy, int dx,
                      LookTo direction) {
    return (direction == kAboveAndBelow || nothing_beside(container, block, dx)) &&
           (direction == kBeside || nothing_above_or_below(container, block, dy));
}

}  // namespace nuv::layout
