// What lies inside an undetermined block.
//
// Large print that runs together, or a word struck through, covers text and dots that were found as
// blocks of their own: such a block is text too. A block of strokes, or one that its contents don't
// fill, is something else.
#include <algorithm>

#include "layout/blocks/undetermined.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

/// Siblings of these kinds that lie in the block, or hold it, for the most part.
int count_siblings(const RectBlock* block, const RectBlock* parent, int kinds) {
    constexpr int kMost = 7999;
    int count = 0;
    // Stopping at the first sibling that starts below the block relies on the list being sorted by
    // y0. The loops over text and dots rely on the same order.
    for (const RectBlock* c = parent->nt_head; c != nullptr && c->y0 <= block->y1; c = c->next)
        count += c != block && (c->kind & kinds) && kColumns.overlap(*c, *block) > kMost &&
                 kRows.overlap(*c, *block) > kMost;
    return count;
}

/// Text and dots inside the block.
struct Inside {
    int big = 0, small = 0;
    int tallest = 0, widest = 0;
    int64_t covered = 0;  // pixels
};

void add_text(const RectBlock* block, RectBlock* parent, Inside& inside) {
    for (const RectBlock* t = get_firstblk_from_table(parent, *block);
         t != nullptr && t->y0 <= block->y1; t = t->next) {
        Rect common;
        if (interact_rect(*t, *block, &common) != (kShareColumns | kShareRows)) continue;
        const int width = common.x1 - common.x0 + 1, height = common.y1 - common.y0 + 1;
        // At least 80% of the text's height and of its width must lie in the block: of a text 50
        // high, 40 rows are enough and 39 are not.
        if (height * 10 < t->height * 8 || width * 10 < t->width * 8) continue;
        const bool big = t->height > settings.VSPOINTI || t->width > settings.HSPOINTI;
        (big ? inside.big : inside.small)++;
        // Counts the whole shared rectangle, not its black pixels, so texts that overlap each
        // other are counted twice there.
        inside.covered += int64_t{width} * height;
        inside.tallest = std::max<int>(inside.tallest, t->height);
        inside.widest = std::max<int>(inside.widest, t->width);
    }
}

void add_dots(const RectBlock* block, Inside& inside) {
    for (const SingleDot* d = settings.first_single; d != nullptr && d->y <= block->y1; d = d->next)
        if (d->y >= block->y0 && d->x >= block->x0 && d->x <= block->x1) {
            inside.small++;
            inside.covered++;
        }
}

/// A thin band across the page, such as a rule drawn through a word.
bool thin_band(const RectBlock* block) {
    const Settings& s = settings;
    return (block->height < std::min(s.text_length / 4, s.VSFONT15) && block->width > s.MAXFONT) ||
           (block->width < std::min(s.text_width / 4, s.HSFONT15) && block->height > s.MAXFONT);
}

/// Whether a block of many contents is filled by them.
bool filled(RectBlock* block, const RectBlock* parent, const Inside& inside, int siblings,
            uint8_t** map) {
    const int64_t area = int64_t{block->width} * block->height;
    int64_t span = 0;
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y)) span += row_extent(row);

    // True from 95% on: a block of 200 x 100 needs row extents that add up to 19000. Such a full
    // box is turned down below if it also exceeds 15% of both of the parent's measures.
    const bool fills_its_box = span * 100 >= area * 95;
    if (fills_its_box && block->width > parent->text_w10 * 3 / 20 &&
        block->height > parent->text_h10 * 3 / 20)
        return false;
    // The contents needn't cover the block, only more than half of what the outline leaves of its
    // box. With a box of 20000 and an outline of 14000, they must exceed 3000.
    if ((area - outline_area(block)) / 2 < inside.covered) return true;

    if (siblings != 0 || (block->height > settings.VSFONT2 && block->width > settings.HSFONT2))
        return false;
    constexpr int kHalfBlack = 49, kSolid = 90, kManyLetters = 5;
    // Has to run before the test below, which reads the density it sets.
    block_density(map, block);
    return block->density > kHalfBlack && ((area - span) / 2 < inside.covered ||
                                           (block->density < kSolid && inside.big > kManyLetters));
}

}  // namespace

int thin_columns(RectBlock* block) {
    // Fills col_runs, which the loop reads by column, counted from the block's left edge.
    max_vertical(block);
    int thin = 0;
    for (int i = 0; i < block->width; i++) {
        const RunPair column = block->col_runs->pairs()[i];
        thin += column.end - column.start < settings.VSPOINTI;
    }
    return thin;
}

int thin_rows(const RectBlock* block) {
    int thin = 0;
    // A row without a record isn't counted as thin.
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y)) thin += row_extent(row) <= settings.HSPOINTI;
    return thin;
}

// The tests run in a fixed order and the first that decides wins, so moving one changes verdicts.
// kind_mask chooses which contents count: siblings only if it names a kind besides text, and text
// only if it has kText.
Contents block_contained(RectBlock* block, RectBlock* parent, int kind_mask, uint8_t** map) {
    const Settings& s = settings;
    const int width = block->width, height = block->height;

    constexpr int kMostSiblings = 2;
    const int siblings = kind_mask & ~kText ? count_siblings(block, parent, kind_mask) : 0;
    if (siblings > kMostSiblings) return kNotItsContents;

    Inside inside;
    if (kind_mask & kText) add_text(block, parent, inside);
    if (inside.big + inside.small > 0 && thin_band(block)) {
        block_density(map, block);
        const int64_t area = int64_t{width} * height;
        // Ink and contents together must pass half of the box: a band of 400 x 10 needs more than
        // 2000 pixels.
        return (block->pixels + inside.covered) * 100 > area * 50 ? kFilled : kNotItsContents;
    }
    if (width > s.MAXFONT_HRI15) {
        const int thin = thin_columns(block);
        // Nearly all columns are thin, so these are strokes: at a width of 300 and an HSPOINTI of
        // 10, 290 thin columns are enough.
        if (thin >= width - s.HSPOINTI) return kNotItsContents;
        // Without text inside, tallest is 0 and this can't hold, so a half-thin block passes only
        // beside text at least a third of its height.
        if (thin > width / 2 && height <= 3 * inside.tallest) return kFilled;
    }
    if (height > s.MAXFONT_VRI15) {
        const int thin = thin_rows(block);
        if (thin >= height - s.VSPOINTI) return kNotItsContents;
        if (thin > height / 2 && width <= 3 * inside.widest) return kFilled;
    }
    // Dots join only now, so they can't set off the band test above, and they leave tallest and
    // widest alone.
    add_dots(block, inside);

    constexpr int kManyDots = 6, kEnough = 4;
    // Small contents must also outnumber the rest: 8 small beside 3 big and 2 siblings pass, 8 >
    // 5, but beside 8 big ones they don't and the block goes on to the tests below.
    if (inside.small >= kManyDots && inside.small > inside.big + siblings)
        return height > s.MAXFONT_VRI / 2 || width > s.MAXFONT_HRI / 2 ? kNotItsContents : kDots;
    if (inside.big + siblings + inside.small < kEnough) return kTooLittle;
    return filled(block, parent, inside, siblings, map) ? kFilled : kNotItsContents;
}

}  // namespace nuv::layout
