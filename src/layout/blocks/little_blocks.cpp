// Groups of little blocks.
//
// Specks, dots and short strokes among a container's text are often no text: they form dotted
// rules, rules of stacked dashes, or grids of broken lines. Pieces that nearly touch are gathered
// into groups, and each group is judged by its shape and its surroundings. Those without a role
// give their pieces back to the text.
#include "layout/blocks/little_blocks.h"

#include <algorithm>

#include "layout/blocks/little_groups.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"
#include "layout/nodes/node_finder.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

bool small(const RectBlock* b) {
    return b->height <= settings.VSPOINTI || b->width <= settings.HSPOINTI;
}
bool tiny(const RectBlock* b) {
    return b->height <= settings.VSPOINTI / 2 && b->width <= settings.HSPOINTI / 2;
}

/// The container's small text children, in list order. Where specks abound they are noise or a
/// grey area, and only the larger pieces count.
int collect_small_text(RectBlock* first, RectBlock** found) {
    int count = 0, specks = 0;
    for (RectBlock* b = first; b != nullptr; b = b->next)
        if (small(b)) {
            found[count++] = b;
            specks += tiny(b);
        }
    constexpr int kMany = 50;
    if (count < kMany || 2 * specks <= count) return count;
    return static_cast<int>(std::remove_if(found, found + count, tiny) - found);
}

/// In the order in which they joined.
using Members = NodeFinder<const RectBlock>;

bool close(const RectBlock* piece, const RectBlock* member) {
    constexpr int kBesideCorner = 3;
    const int dx = kColumns.distance(*piece, *member), dy = kRows.distance(*piece, *member);
    return (dx == 0 && dy <= settings.VSPOINTI) || (dy == 0 && dx <= settings.HSPOINTI) ||
           (dx == 1 && dy < kBesideCorner) || (dy == 1 && dx < kBesideCorner);
}

/// Whether a member is close, and none that joined after it lies far above the piece.
bool near_member(const RectBlock* piece, const Members& members) {
    constexpr int kCorner = 2;
    const Rect area =
        widened(*piece, std::max(settings.HSPOINTI, kCorner), std::max(settings.VSPOINTI, kCorner));
    int latest = -1;
    for (int i = 0; (i = members.meeting(area, i)) < members.count(); i++)
        if (close(piece, members[i])) latest = i;
    if (latest < 0) return false;
    for (int i = latest + 1; i < members.count(); i++)
        if (members[i]->y1 < piece->y0 - settings.VSFONT) return false;
    return true;
}

/// Moves the pieces close to the group into it; whether there were any.
bool grow_group(RectBlock* group, Members& members, NodeFinder<RectBlock>& pieces, int from,
                RectBlock* container) {
    bool grown = false;
    for (int i = from;; i++) {
        Rect area = widened(*group, settings.HSPOINTI, settings.VSPOINTI);
        area.y0 = kAnywhere.y0;
        i = pieces.meeting_or_below(area, i);
        if (i == pieces.count() || pieces[i]->y0 > area.y1) return grown;
        RectBlock* piece = pieces[i];
        if (!near_member(piece, members)) continue;
        block_from_blk_to_blk(piece, container, group);
        members.add(piece);
        pieces.drop(i);
        grown = true;
    }
}

/// Makes groups of all pieces; answers the first of the chain.
RectBlock* make_groups(RectBlock** small, int count, RectBlock* container) {
    NodeFinder<RectBlock> pieces;
    for (int i = 0; i < count; i++)
        pieces.add(small[i]);
    RectBlock *head = nullptr, *tail = nullptr;
    for (int i = 0; i < count; i++) {
        if (pieces[i] == nullptr) continue;
        RectBlock* group = bm_block_rect();
        append_node({head, tail}, group);
        block_from_blk_to_blk(pieces[i], container, group);
        Members members(pieces[i]);
        while (grow_group(group, members, pieces, i + 1, container)) {
        }
        reconfigure_block(group);
    }
    return head;
}

/// Gives a judged group its place in the container.
void place_group(RectBlock* group, RectBlock* container) {
    if (group->kind == kUndetermined) {
        while (RectBlock* piece = group->text_head) {
            remove_textblock(piece, group);
            add_rectblock(1, piece, container);
        }
        return;
    }
    if (group->kind == kPicture) {
        cut_joint_lines(group, container);
        return;
    }
    const bool leader = (group->kind & kHorizontalRule) && leads_to_text(group, container);
    if (leader && !spec_mode(Stage::kPlainSections) && keep_rule_band(group, container)) return;
    group->flags |= kTinyParts;
    if (leader) group->kind = kText;
    add_rectblock(leader ? 1 : 0, group, container);
}

void judge_and_place(RectBlock* first, RectBlock* container, uint8_t** map) {
    int count;
    RectBlock** by_row = list_to_array(first, &count);
    {
        Scratch<RectBlock*> by_column(count, false), line(count, false);
        std::copy_n(by_row, count, by_column.get());
        hpsort_wordoffset(by_column.get(), count, &RectBlock::x0);
        for (int i = 0; i < count; i++) {
            by_row[i]->y_order = static_cast<uint16_t>(i);
            by_column[i]->nt_state = static_cast<uint16_t>(i);
        }

        LittleGroups groups = {count, by_row, by_column, line, container, map, {}, {}};
        for (const RectBlock* b = container->nt_head; b != nullptr; b = b->next)
            if (b->kind & (kHorizontalRule | kVerticalRule)) groups.standing_rules.push_back(b);
        for (int i = 0; i < count; i++) {
            RectBlock* group = by_row[i];
            if (group->text_head != nullptr && group->kind == kUndetermined)
                judge_group(groups, group);
        }
        for (int i = 0; i < count; i++)
            if (by_row[i]->text_head != nullptr) place_group(by_row[i], container);
    }
    bm_free_tmpmem(by_row, static_cast<size_t>(count) * sizeof(RectBlock*));
}

}  // namespace

void make_little_group(RectBlock* container, uint8_t** map) {
    take_broken_lines(container);
    const int children = count_block(container->text_head);
    if (children == 0) return;
    Scratch<RectBlock*> pieces(children, false);
    const int count = collect_small_text(container->text_head, pieces);
    if (count > 0) judge_and_place(make_groups(pieces, count, container), container, map);
}

void reconfigure_block(RectBlock* block) {
    block->set_size();
    forget_extents(block);
    block->runs = new_runs(block->height);
    for (const RectBlock* b = block->text_head; b != nullptr; b = b->next)
        for (int y = b->y0; y <= b->y1; y++) {
            RowRecord*& row = block->runs[y - block->y0];
            if (row == nullptr) row = new_row(b->x0, b->x1);
            RunPair& run = row->pairs()[0];
            run = {std::min(run.start, b->x0), std::max(run.end, b->x1)};
        }
    block->flags |= kOutlineStored;

    // Rows between the children.
    for (int i = 1; i < block->height; i++) {
        if (block->runs[i] != nullptr) continue;
        int next = i;
        while (next < block->height && block->runs[next] == nullptr)
            next++;
        if (next == block->height) break;
        const RunPair run = bridge(block->runs[i - 1]->pairs()[0], block->runs[next]->pairs()[0]);
        for (; i < next; i++)
            block->runs[i] = new_row(run.start, run.end);
    }
}

}  // namespace nuv::layout
