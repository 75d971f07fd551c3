// The first look at an undetermined non-text block, and what follows from its tiny parts.
#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

// Both sides must fit, so a long hairline does not count however thin it is.
bool tiny(const RectBlock* b) {
    return b->height <= settings.VSPOINTI && b->width <= settings.HSPOINTI;
}

/// Whether the component behind a container of tiny parts is as dense as a halftone.
bool dense_as_halftone(uint8_t** map, RectBlock* component, const TraceTables& tables) {
    constexpr int kDense = 50, kLongBlackRows = 30;  // percent
    density_of_object(component, map, tables);
    block_density(map, component);
    // Either density may pass the limit, but text_h10 must exceed its own limit as well.
    return (component->box_density > kDense || component->density > kDense) &&
           component->text_h10 > kLongBlackRows;
}

/// A text child that lies in line with a thick rule and is just as black joins it.
void join_rule(RectBlock* parent, RectBlock* piece, Kind kind, int common_share, uint8_t** map) {
    // Both tests below are strict, so a share of 9800 is the least that passes.
    constexpr int kWholeSide = 9799, kSolid = 97;
    if (common_share <= kWholeSide) return;
    // The density is measured only for pieces that already passed the overlap test.
    block_density(map, piece);
    if (piece->density <= kSolid) return;
    transfer_block(1, 0, piece, parent, parent);
    piece->kind = kind;
}

}  // namespace

void nontext_classify(uint8_t** map, RectBlock* block, RectBlock* parent,
                      const TraceTables& tables) {
    // A kind once decided is kept, so a second call leaves such a block as it is.
    if (block->kind != kUndetermined) return;
    // One and a half times the smaller text dimension, in whole numbers: 20 and 24 give 30, 21 and
    // 24 give 31.
    const int text_size10 = std::min(settings.text_width, settings.text_length) * 3 / 2;
    if (block->nt_head == nullptr) {
        frame_discriminate(map, block, text_size10);
        return;
    }
    // The test also leaves its mark: a block that passes keeps kTinyParts even if it then proves
    // too thin for a halftone. In that case it stays undetermined and its children are not looked
    // at here.
    if (if_halftone(block)) {
        if (dense_as_halftone(map, block->nt_head, tables)) block->kind = kHalftone;
        return;
    }
    for (RectBlock* child = block->nt_head; child != nullptr; child = child->next) {
        frame_discriminate(map, child, text_size10);
        // What was caught in the rectangle of a rule with text at it belongs to that text.
        const int material = child->kind & ~kHorizontalRule;
        // The kind is a set of bits. With the rule bit masked off, the rest must equal one of the
        // two material kinds exactly, so any further bit makes this fail.
        const bool rule_with_text = (child->kind & kHorizontalRule) &&
                                    (material == kMaterialBefore || material == kMaterialAfter);
        if (rule_with_text && (block->flags & kContainer) && (child->flags & kOwnCopy))
            text_recover(parent, block, map);
    }
}

void nt_class(uint8_t** map, RectBlock* block, const TraceTables& tables) {
    for (RectBlock *child = block->nt_head, *next; child != nullptr; child = next) {
        // The successor is read first, so the walk does not depend on the child's links after the
        // call, which is also given the list's owner.
        next = child->next;
        nontext_classify(map, child, block, tables);
    }
}

int if_halftone(RectBlock* block) {
    if (block->text_head == nullptr) return 0;
    int children = 0, tiny_ones = 0;
    for (const RectBlock* b = block->text_head; b != nullptr; b = b->next) {
        children++;
        tiny_ones += tiny(b);
    }
    // The count is refreshed even when the answer is no, except for an empty list, which returns
    // earlier.
    block->text_count = static_cast<uint16_t>(children);
    constexpr int kFew = 7;
    // At least 8 tiny parts are needed, and at least half of all children, rounded up: 8 of 16
    // pass, 8 of 17 fail because 9 are required. In the kSingleCells mode the answer is 0 whatever
    // the counts.
    if (tiny_ones <= kFew || tiny_ones < (children + 1) / 2 || spec_mode(Stage::kSingleCells))
        return 0;
    block->flags |= kTinyParts;
    return kHalftone;
}

void hpic_square(RectBlock* parent, RectBlock* block) {
    const Settings& s = settings;
    if (block->height > s.IMAGE_HEIGHT / 2 || block->width > s.IMAGE_WIDTH / 2) return;
    // Only a block larger than this in some direction is checked against the text. One overlapping
    // text child that is not tiny then keeps the flag off; a smaller block gets it unchecked.
    if (block->height > s.MAXFONT_VRI15 || block->width > s.MAXFONT_HRI15)
        for (const RectBlock* b = get_firstblk_from_table(parent, *block);
             b != nullptr && b->y0 <= block->y1; b = b->next)
            if (if_bs_rect_overlap(*b, *block) && !tiny(b)) return;
    block->flags |= kStrokePicture;
}

void collect_thick_hline(RectBlock* parent, RectBlock* rule, uint8_t** map) {
    const int reach = (settings.HSFONT05 + settings.HSPOINTI) / 2;
    for (RectBlock *b = get_firstblk_from_table(parent, *rule), *next;
         b != nullptr && b->y0 <= rule->y1; b = next) {
        // Taken before join_rule, which may move the piece out of the list being walked.
        next = b->next;
        // The reach widens the rule only along its length; across it, the rows themselves must
        // meet.
        const bool beside =
            b->y1 >= rule->y0 && b->x1 >= rule->x0 - reach && b->x0 <= rule->x1 + reach;
        if (!beside || b->text_head != nullptr) continue;
        int other;
        join_rule(parent, b, kHorizontalRule, max_overlap(b->y0, b->y1, rule->y0, rule->y1, &other),
                  map);
    }
}

void collect_thick_vline(RectBlock* parent, RectBlock* rule, uint8_t** map) {
    const int reach = (settings.VSPOINTI + settings.VSFONT05) / 2;
    // The walk starts at the head of the list, so that pieces ending up to the reach above the
    // rule are met too. Stopping at the first block below relies on the list being ordered by y0.
    for (RectBlock *b = parent->text_head, *next; b != nullptr && b->y0 <= rule->y1 + reach;
         b = next) {
        next = b->next;
        if (b->y1 < rule->y0 - reach || b->text_head != nullptr) continue;
        int other;
        // Nothing before this compares columns, so the overlap across the rule alone keeps out
        // pieces that stand elsewhere on the same rows.
        join_rule(parent, b, kVerticalRule, max_overlap(b->x0, b->x1, rule->x0, rule->x1, &other),
                  map);
    }
}

}  // namespace nuv::layout
