// Grids and boxes drawn in broken lines.
//
// Where a line runs, many pieces cover the same rows (or columns), and most pieces begin on the
// rows of such a line. Text does not: its pieces begin all over. The few dense stretches then are
// the lines, and the pieces are joined to rules again, each along its own direction.
#include <algorithm>

#include "layout/blocks/little_blocks.h"
#include "layout/blocks/little_groups.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"

namespace nuv::layout {
namespace {

struct Lines {
    int pieces = 0, segments = 0;
};

/// The lines of one direction. `low` and `high` run across them, `length` along.
Lines dense_lines(const RectBlock* group, int16_t Rect::*low, int16_t Rect::*high,
                  int16_t ErectRect::*length, int inch) {
    const int n = group->*high - group->*low + 1;
    Scratch<int> covered(n), begins(n);
    for (const RectBlock* b = group->text_head; b != nullptr; b = b->next) {
        begins[b->*low - group->*low]++;
        for (int i = b->*low; i <= b->*high; i++)
            covered[i - group->*low] += b->*length;
    }
    const int least = std::min(group->*length / 2, inch);
    const int most = *std::max_element(covered.get(), covered.get() + n);
    const int threshold = 2 * (2 * most > least ? most : least) / 3;

    // A line may begin on the row before it gets dense. One at the group's edge is no segment.
    Lines lines;
    int previous = -1;
    for (int i = 0; i < n; i++) {
        if (covered[i] <= threshold) continue;
        lines.pieces += begins[i];
        if (i != previous + 1) {
            lines.pieces += begins[i - 1];
            lines.segments++;
        }
        previous = i;
    }
    return lines;
}

bool continues_down(const RectBlock* line, const RectBlock* b) {
    return axis_gap(line->x0, line->x1, b->x0, b->x1) == 0 &&
           axis_gap(line->y0, line->y1, b->y0, b->y1) <= settings.VSPOINTI;
}
bool continues_right(const RectBlock* line, const RectBlock* b) {
    return axis_gap(line->y0, line->y1, b->y0, b->y1) == 0 &&
           axis_gap(line->x0, line->x1, b->x0, b->x1) <= settings.HSPOINTI;
}

/// Moves a group's first piece, and those that continue it in one direction, to a new rule.
RectBlock* cut_one_line(RectBlock* group) {
    RectBlock* line = bm_block_rect();
    line->kind = kHorizontalRule;
    block_from_blk_to_blk(group->text_head, group, line);

    const int reach = settings.VSPOINTI;
    RectBlock* b = group->text_head;
    while (b != nullptr && b->y0 <= line->y1 + reach && !continues_down(line, b) &&
           !continues_right(line, b))
        b = b->next;
    if (b == nullptr || b->y0 > line->y1 + reach) return line;

    const bool down = continues_down(line, b);
    if (down) line->kind = kVerticalRule;
    for (RectBlock* next; b != nullptr && b->y0 <= line->y1 + (down ? reach : 0); b = next) {
        next = b->next;
        if (down ? continues_down(line, b) : continues_right(line, b))
            block_from_blk_to_blk(b, group, line);
    }
    return line;
}

}  // namespace

bool joint_lines(const RectBlock* group) {
    const Settings& s = settings;
    const Lines rows = dense_lines(group, &Rect::y0, &Rect::y1, &ErectRect::width, s.MAXFONT_HRI);
    const Lines columns =
        dense_lines(group, &Rect::x0, &Rect::x1, &ErectRect::height, s.MAXFONT_VRI);
    constexpr int kMostPieces = 80;  // percent
    return 100 * (rows.pieces + columns.pieces) > kMostPieces * count_block(group->text_head) &&
           columns.segments <= group->width / s.HSFONT + 1 &&
           rows.segments <= group->height / s.VSFONT + 1;
}

void cut_joint_lines(RectBlock* group, RectBlock* container) {
    while (group->text_head != nullptr) {
        RectBlock* line = cut_one_line(group);
        reconfigure_block(line);
        line->flags |= kTinyParts;
        add_rectblock(0, line, container);
    }
}

}  // namespace nuv::layout
