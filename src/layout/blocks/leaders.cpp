// Leaders: dotted lines that belong to the text at their ends.
#include <algorithm>
#include <cstdlib>

#include "layout/blocks/little_blocks.h"
#include "layout/blocks/little_groups.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

/// Pieces too low to be text. Those that end just above the group may be a little higher.
bool low_piece(const RectBlock* b, const RectBlock* group) {
    return b->y1 == group->y0 - 1 ? 2 * b->height < 3 * settings.VSPOINTI
                                  : b->height <= settings.VSPOINTI;
}

struct Band {
    int first, last;  // rows
};

/// The one thin band of rows that pieces cover for more than half the group's width. False when
/// there is none, or a second one.
bool find_rule_band(const RectBlock* group, Band* found) {
    Scratch<int> covered(group->height + 1);  // the last row stays empty and ends the last band
    for (const RectBlock* b = group->text_head; b != nullptr; b = b->next)
        for (int y = b->y0; y <= b->y1; y++)
            covered[y - group->y0] += b->width;

    int bands = 0, first = 0;
    int64_t sum = 0;
    for (int i = 0; i <= group->height; i++) {
        if (covered[i] > 0) {
            sum += covered[i];
            continue;
        }
        const int rows = i - first;
        if (rows > 0 && rows < settings.VSPOINTI && sum / rows > group->width / 2) {
            *found = {group->y0 + first, group->y0 + i - 1};
            bands++;
        }
        first = i + 1;
        sum = 0;
    }
    return bands == 1;
}

}  // namespace

bool leads_to_text(const RectBlock* group, RectBlock* container) {
    const int reach = settings.HSFONT;
    bool left = false, right = false;
    const RectBlock* last = nullptr;
    for (const RectBlock* b = get_firstblk_from_table(container, *group);
         b != nullptr && b->y0 <= group->y1 + 1; b = b->next) {
        const bool near =
            b->x0 <= group->x1 + reach && b->x1 >= group->x0 - reach && b->y1 >= group->y0 - 1;
        if (!near || low_piece(b, group)) continue;
        // A character between the ends stands on both sides.
        const bool on_left = b->x1<group->x1, on_right = b->x0> group->x0;
        if (on_left || on_right) last = b;
        left |= on_left;
        right |= on_right;
        if (left && right) return true;
    }
    return last != nullptr &&
           std::abs(kRows.middle(*last) - kRows.middle(*group)) < settings.VSPOINTI;
}

bool keep_rule_band(RectBlock* group, RectBlock* container) {
    Band band;
    if (group->height < 2 * settings.VSPOINTI || !find_rule_band(group, &band)) return false;

    for (RectBlock *b = group->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->y0 >= band.first && b->y1 <= band.last) continue;
        remove_textblock(b, group);
        add_rectblock(1, b, container);
    }
    copy_rect_erect(*group->text_head, *group);
    for (const RectBlock* b = group->text_head; b != nullptr; b = b->next)
        compare_rect(*b, *group);
    group->flags |= kTinyParts;
    group->kind = kHorizontalRule;
    reconfigure_block(group);
    max_vertical(group);
    add_rectblock(0, group, container);
    return true;
}

}  // namespace nuv::layout
