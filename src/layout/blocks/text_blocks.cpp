// Telling characters from everything else, by size.
//
// A container's typical character size comes from its own contents. What is much larger, or long
// and thin, moves to its non-text list, to be classified there; the rest is text. The container
// with the most text gives the page its character size.
#include <algorithm>
#include <cstdlib>

#include "layout/blocks/first_level.h"
#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"

namespace nuv::layout {
namespace {

/// Sizes of the blocks that are large enough to measure.
struct SizeSum {
    // Running sums, not means; the division waits until `store`.
    int count = 0, height = 0, width = 0;

    // Both sides must exceed their minimum, so dots and thin strokes stay text but don't pull the
    // means down.
    static bool counts(const RectBlock* b) {
        return b->height > settings.HSPOINTI && b->width > settings.VSPOINTI;
    }
    void add(const RectBlock* b) {
        if (!counts(b)) return;
        count++;
        height += b->height;
        width += b->width;
    }
    // Leaves the means in tenths of a pixel, cut off: three blocks with heights summing to 62 give
    // 620 / 3 = 206, or 20.6 pixels. A mean of 0 stands for "nothing measured", and callers test
    // for it.
    void store(RectBlock* container) const {
        container->text_h10 = static_cast<int16_t>(count == 0 ? 0 : 10 * height / count);
        container->text_w10 = static_cast<uint16_t>(count == 0 ? 0 : 10 * width / count);
    }
};

/// Moves a text child that is none to `parent`'s non-text list, to be classified. Answers its own
/// copy if it is a container.
RectBlock* text_to_nontext(RectBlock* block, RectBlock* container, RectBlock* parent) {
    // Only the text mark is cleared. A rule kind that `if_text` has just written to the block
    // survives the move.
    if (block->kind == kText) block->kind = kUndetermined;
    transfer_block(1, 0, block, container, parent);
    return copy_to_nontexts(block);
}

// Height alone is enough beyond five and a half times MAXFONT_VRI. Below that, both sides must
// exceed their maximum, so a long low line of joined letters isn't caught here.
bool oversized(const RectBlock* b) {
    return (b->height > settings.MAXFONT_VRI && b->width > settings.MAXFONT_HRI) ||
           b->height > 110 * settings.MAXFONT_VRI / 20;
}

/// The median of the measured children's shorter side; 0 for a single one.
int median_size(const RectBlock* container, int measured) {
    // The histogram lives in a buffer shared through the settings; whatever it held is lost.
    int16_t* histogram = settings.pub_list1;
    std::fill(histogram, histogram + settings.LIST_SIZE, int16_t{0});
    // Which side is the shorter is decided once from the container's means, not block by block.
    const bool tall = container->text_h10 > container->text_w10;
    for (const RectBlock* b = container->text_head; b != nullptr; b = b->next)
        if (SizeSum::counts(b)) histogram[tall ? b->width : b->height]++;
    int size = 0;
    // Walks up until half of the measured blocks are passed. Sizes 8, 9, 9, 12 and 30 need 5 / 2 =
    // 2: size 8 brings the count to 1, size 9 to 3, so the answer is 9. For one block the half is
    // 0 and the loop never starts. `measured` must come from the same `counts` test, or the loop
    // could run off the end.
    for (int below = histogram[0]; below < measured / 2; below += histogram[size])
        size++;
    return size;
}

// Pixels: `horizontal` bounds widths, `vertical` bounds heights.
struct Limits {
    int horizontal, vertical;
};
// One and a half times the typical size, rounded, but no less than the font size from the
// settings. Size 21 against a font10 of 200 gives (315 + 5) / 10 = 32; size 10 gives 150, not
// above 200, so the limit is 20. A typical size of 0 thus falls back to the settings.
Limits character_limits(int typical_size) {
    const auto limit = [&](int font10) {
        return 3 * typical_size / 2 * 10 > font10 ? (15 * typical_size + 5) / 10
                                                  : (font10 + 5) / 10;
    };
    return {limit(settings.HSFONT10), limit(settings.VSFONT10)};
}

// With a known writing direction, excess across the lines is enough by itself. Otherwise both
// sides must be too large, since joined characters may be long in one direction.
bool too_large(const RectBlock* b, Limits limits) {
    if (settings.DOCUMENT_T == kHorizontal &&
        b->height > std::max(3 * limits.vertical / 2, settings.VSFONT15))
        return true;
    if (settings.DOCUMENT_T == kVertical &&
        b->width > std::max(3 * limits.horizontal / 2, settings.HSFONT15))
        return true;
    return b->height > limits.vertical && b->width > limits.horizontal;
}

// The tests of wide and of tall blocks differ in detail; `component` is the block itself, or what a
// container was made from.

bool wide_is_text(RectBlock* component, int block_width, int mean10, uint8_t** map) {
    const Settings& s = settings;
    const int height = component->height, width = component->width;
    // One and a half times the mean, brought from tenths to pixels: 205 gives 615 / 20 = 30.
    const int highest = std::max((s.VSFONT10 + 5) / 10, 3 * mean10 / 20);
    // Up to this length the block may be a word or a short line, and its height decides. Height is
    // capped in the product so that a high block doesn't earn an ever greater length.
    if (width <= std::max(10 * std::min(height, s.VSFONT), s.MAXFONT_HRI)) {
        if (height < s.VSPOINTI && width > 5 * s.HSFONT) return false;
        return height <= highest || max_vertical(component) <= highest;
    }
    // Long and very low: a rule without looking at the map. The kind is stored on the component
    // because `s_text_discriminate` reads it from the copy after the move.
    if (2 * height <= s.VSPOINTI + s.VSFONT05) {
        component->kind = kHorizontalRule;
        return false;
    }
    if (height > highest && max_vertical(component) > highest) return false;
    component->kind = static_cast<uint16_t>(if_hsolid(map, component));
    if (component->kind != kUndetermined) return false;
    // Joined characters fall into many runs, or are not solid.
    const int64_t runs = std::max(run_count(component), 1);
    // Area per run, times 100, in 64 bits because the product can pass 32 bits on large blocks. A
    // block of 600 by 20 gives 40000 with 30 runs but 4000 with 300, so many runs speak for text.
    const int64_t area_by_runs = int64_t{100} * width * height / runs;
    return area_by_runs <= std::min(30 * s.HSFONT10, 80 * block_width) || component->density < 96;
}

// Leaves its verdict in the component's kind as the wide test does, but counts runs against the
// height rather than the area.
bool tall_is_text(RectBlock* component, int mean10, uint8_t** map) {
    const Settings& s = settings;
    const int height = component->height, width = component->width;
    const int widest = std::max((s.HSFONT10 + 5) / 10, 3 * mean10 / 20);
    if (height <= std::max(10 * std::min(width, s.HSFONT), s.MAXFONT_VRI)) {
        if (width < s.VSPOINTI && height > 5 * s.VSFONT) return false;
        return width <= widest || max_horizontal(component) <= widest;
    }
    if (2 * width <= s.HSPOINTI + s.HSFONT05) {
        component->kind = kVerticalRule;
        return false;
    }
    if (width > widest && max_horizontal(component) > widest) return false;
    component->kind = static_cast<uint16_t>(if_vsolid(map, component));
    if (component->kind != kUndetermined) return false;
    // At least 1.1 runs for each row of height: 400 rows need 440 runs. With fewer, the block must
    // be loose enough.
    return 10 * run_count(component) >= 11 * height || component->density <= 94;
}

/// Prepares a container's text children for their new place: they lose their old roles and are
/// grouped anew. What still holds others stays a container.
void regroup_children(RectBlock* container) {
    for (RectBlock* b = container->text_head; b != nullptr; b = b->next) {
        b->flags &= static_cast<uint16_t>(~(kMovedInside | kOwnCopy));
        // Without children the flag would send `if_text` looking for an own copy instead of
        // measuring the block.
        if (b->text_head == nullptr) b->flags &= static_cast<uint16_t>(~kContainer);
    }
    // Comes after the flags are cleared and before the ground numbers are set, as regrouping can
    // change which blocks are in the list.
    rearrange_rectblock(container);
    for (RectBlock* b = container->text_head; b != nullptr; b = b->next)
        b->ground_no = container->ground_no;
}

/// How large recovered text may be, by means in tenths of a pixel. The larger one counts when they
/// differ by no more than `alike10`.
Limits recovery_limits(int height10, int width10, int alike10) {
    // Means of 200 and 170 differ by 30; with `alike10` at 39 the larger, 200, counts. A font10 of
    // 250 is then exceeded by 300, and the limit is 600 / 20 = 30 pixels.
    const int size10 = std::abs(height10 - width10) <= alike10 ? std::max(height10, width10)
                                                               : std::min(height10, width10);
    const auto limit = [&](int font10, int font) {
        return 3 * size10 / 2 > font10 ? 3 * size10 / 20 : font;
    };
    return {limit(settings.HSFONT10, settings.HSFONT), limit(settings.VSFONT10, settings.VSFONT)};
}

/// Moves a text child of a container to the parent's text or non-text list.
void recover(RectBlock* block, RectBlock* container, RectBlock* parent, Limits limits, int height10,
             int width10, uint8_t** map) {
    // One side within its limit is enough to be tried as text. Both branches take the block out of
    // `container`, which the loop in `text_recover` relies on to end.
    if ((block->height <= limits.vertical || block->width <= limits.horizontal) &&
        if_text(block, height10, width10, map)) {
        block->kind = kText;
        transfer_block(1, 1, block, container, parent);
    } else {
        text_to_nontext(block, container, parent);
    }
}

}  // namespace

// The first step leaves its means in the container, and the second reads them there, so the order
// matters.
void text_discriminate(RectBlock* container, uint8_t** map) {
    s_text_discriminate(container, i_text_discriminate(container), map);
}

// Sends the oversized children away before measuring, so that they can't distort the means.
// Answers the typical size in pixels, or 0 when nothing could be measured.
int i_text_discriminate(RectBlock* container) {
    SizeSum sizes;
    for (RectBlock *b = container->text_head, *next; b != nullptr; b = next) {
        // Read first, because the move relinks the block into another list.
        next = b->next;
        if (oversized(b)) {
            b->kind = kUndetermined;
            text_to_nontext(b, container, container);
        } else {
            sizes.add(b);
        }
    }
    sizes.store(container);
    if (sizes.count == 0) return 0;

    int size = median_size(container, sizes.count);
    const int height10 = container->text_h10, width10 = container->text_w10;
    constexpr int kElongated10 = 14;
    const bool elongated = size_diff_long(height10, width10) >= kElongated10;
    // For roughly square means the median may only be raised: a median of 18 with means of 240 and
    // 220 becomes 24.
    if (!elongated) size = std::max(size, std::max(height10, width10) / 10);
    // Large elongated shapes in these modes give no usable character size. Zeroed means and a 0
    // answer make the next step use the limits from the settings.
    if ((spec_mode(Stage::kSmallTables) || spec_mode(Stage::kSingleCells)) && elongated &&
        size > 4 * std::max(settings.HSFONT, settings.VSFONT)) {
        container->text_h10 = 0;
        container->text_w10 = 0;
        return 0;
    }
    return size;
}

void s_text_discriminate(RectBlock* container, int typical_size, uint8_t** map) {
    const Limits limits = character_limits(typical_size);
    // Copied before the loop, so every child is judged by the same means; `store` replaces them at
    // the end with those of the accepted text.
    const int mean_height10 = container->text_h10, mean_width10 = container->text_w10;
    SizeSum sizes;
    bool any_text = false;
    for (RectBlock* b = container->text_head; b != nullptr;) {
        // Clears the old kind, since `if_text` may write a rule kind that must be told from a
        // stale one.
        b->kind = kUndetermined;
        if (!too_large(b, limits) && if_text(b, mean_height10, mean_width10, map)) {
            b->kind = kText;
            any_text = true;
            sizes.add(b);
            b = b->next;
            continue;
        }
        // After the move `b->next` belongs to another list. The walk resumes behind the
        // predecessor, or at the head, and so also sees the list as the calls below have left it.
        const RectBlock* before = b->prev;
        const RectBlock* copy = text_to_nontext(b, container, container);
        if (copy != nullptr && copy->kind & (kHorizontalRule | kVerticalRule))
            while (b->text_head != nullptr)  // a rule only passes by what lies in its rectangle
                transfer_block(1, 1, b->text_head, b, container);
        one_nontext_contained(b, container);
        b = before ? before->next : container->text_head;
    }

    sizes.store(container);
    if (sizes.count == 0 && any_text) {
        container->text_h10 = static_cast<int16_t>(settings.VSPOINTI * 2 / 3);
        container->text_w10 = static_cast<uint16_t>(settings.HSPOINTI * 2 / 3);
    }
    // Compares measured blocks only; on a tie the container seen earlier keeps the page's size.
    if (settings.total_text < sizes.count) {
        settings.total_text = sizes.count;
        settings.text_length = container->text_h10;
        settings.text_width = container->text_w10;
    }
}

// Not a pure test: for long blocks it may write a kind to the block or its own copy. Small blocks
// are accepted by size before any runs are examined.
bool if_text(RectBlock* block, int mean_height10, int mean_width10, uint8_t** map) {
    RectBlock* component = block->flags & kContainer ? own_copy(block) : nullptr;
    if (component == nullptr) component = block;
    const Settings& s = settings;
    const int height = component->height, width = component->width;
    if (height <= (s.VSFONT10 + 5) / 10 && width <= (s.HSFONT10 + 5) / 10) return true;
    if (height < s.VSFONT15 && width < s.HSPOINTI) return true;
    if (height < s.VSPOINTI && width < s.HSFONT15) return true;

    // The smaller mean keeps the limit strict; 5 tenths round it up by half a pixel.
    const int mean10 = std::min(mean_height10, mean_width10) + 5;
    return height < width ? wide_is_text(component, block->width, mean10, map)
                          : tall_is_text(component, mean10, map);
}

void text_recover(RectBlock* parent, RectBlock* container, uint8_t** map) {
    // Settled before the children are regrouped and moved, while both counts are still those of
    // the two separate containers.
    const bool parent_leads = parent->text_h10 != 0 && parent->text_count >= container->text_count;
    regroup_children(container);
    if (!parent_leads) {
        // The parent's means carry too little weight here, so all children join it and the whole
        // is measured afresh.
        while (container->text_head != nullptr)
            transfer_block(1, 1, container->text_head, container, parent);
        text_discriminate(parent, map);
        return;
    }

    constexpr int kAlike10 = 39;
    const int height10 = parent->text_h10, width10 = parent->text_w10;
    const Limits limits = recovery_limits(height10, width10, kAlike10);
    while (RectBlock* b = container->text_head)
        recover(b, container, parent, limits, height10, width10, map);
}

// Limits come from the page's character size, not the parent's, so a parent without measured text
// can still take blocks back.
void big_text_recover(RectBlock* parent, RectBlock* container, uint8_t** map) {
    constexpr int kAlike10 = 30;
    const Limits limits = recovery_limits(settings.text_length, settings.text_width, kAlike10);
    const bool measured = parent->text_h10 != 0;
    const int height10 = measured ? parent->text_h10 : 10 * limits.horizontal;
    const int width10 = measured ? parent->text_w10 : 10 * limits.vertical;
    regroup_children(container);
    for (RectBlock *b = container->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        // Blocks small on both sides stay in `container`, so this loop steps by `next` instead of
        // emptying the list.
        if (b->height > settings.VSPOINTI || b->width > settings.HSPOINTI)
            recover(b, container, parent, limits, height10, width10, map);
    }
}

}  // namespace nuv::layout
