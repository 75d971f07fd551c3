// Which blocks make up the frame of a group, and which lie in it.
//
// A frame or a table that is there already stands for the group. Otherwise the blocks around its
// outline are sorted: pieces of the border leave their place, and a profile of their ink tells
// later where the border's lines run. Blocks inside are set aside for the frame's ground.
#include <algorithm>
#include <cstdlib>

#include "layout/backgrounds/group_blocks.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

// ---- rounded corners

/// Marks sides whose outline doesn't reach the rectangle's edge near both of their ends.
void chk_round(BGroup* group) {
    if (group->left_edges == nullptr) return;
    const int last = group->y1 - group->y0, window = std::min(settings.VSPOINTI, last);
    const auto straight = [&](const int* edges, auto reaches) {
        return std::any_of(edges, edges + window + 1, reaches) &&
               std::any_of(edges + last - window, edges + last + 1, reaches);
    };
    const int near_left = group->x0 + settings.HSPOINTI, near_right = group->x1 - settings.HSPOINTI;
    if (!straight(group->left_edges, [&](int x) { return x < near_left; }))
        group->flags |= kRoundLeft;
    if (!straight(group->right_edges, [&](int x) { return x > near_right; }))
        group->flags |= kRoundRight;
}

// ---- sorting

enum Source { kFromTexts = 1, kFromNontexts = 2 };

class PartCollector {
  public:
    PartCollector(const BGroup* group, FrameParts& parts)
        : group_(group), box_(rect_of(group)), parts_(parts) {
        parts_.extent = box_;
        parts_.columns = settings.pub_list1;
        parts_.rows = settings.pub_list2;
        std::fill_n(parts_.columns, settings.LIST_SIZE, int16_t{0});
        std::fill_n(parts_.rows, settings.LIST_SIZE, int16_t{0});
    }

    /// Sorts what touches the group among the children of a ground or of the root.
    void select_cframe_cc(RectBlock* base) {
        each_block(base->text_head, [&](RectBlock* t) {
            if (!touch_g(t, group_)) return;
            if (match_full(t, group_) || match_edge(t)) {
                take_from(t, base, kFromTexts);
            } else if (inside_bgrp(t)) {
                remove_textblock(t, base);
                parts_.inner_txt.add(t);
            } else {
                dottext_separable(t, base);
            }
        });
        each_block(base->nt_head, [&](RectBlock* n) {
            if (!touch_g(n, group_)) return;
            if (partof_line(n)) {
                if (!dotline_separable(n, base)) take_from(n, base, kFromNontexts);
            } else if (match_edge(n)) {
                if (take_from(n, base, kFromNontexts) && has_ground_child(n)) sort_contents(n);
            } else if (inside_bgrp(n)) {
                remove_nontextblock(n, base);
                parts_.inner_nt.add(n);
            }
        });
    }

  private:
    void sort_contents(RectBlock* block) {
        each_block(block->nt_head, [&](RectBlock* c) {
            select_cframe_cc(c);
            if (c->text_head == nullptr && c->nt_head == nullptr) remove_nontextblock(c, block);
        });
    }

    // ---- taking pieces of the border

    /// Only an outline tells what a block adds to the border; a container's is that of its
    /// children.
    static bool has_outline(const RectBlock* block) {
        if (!(block->flags & kContainer)) return block->runs != nullptr;
        for (const RectBlock* t = block->text_head; t != nullptr; t = t->next)
            if (has_outline(t)) return true;
        return false;
    }

    /// Moves a block to the border's pieces. One without an outline stays.
    bool take_from(RectBlock* block, RectBlock* parent, Source source) {
        if (!has_outline(block)) return false;
        remove(block, parent, source);
        take_frame_parts(block, source);
        return true;
    }
    static void remove(RectBlock* block, RectBlock* parent, Source source) {
        if (source == kFromTexts)
            remove_textblock(block, parent);
        else
            remove_nontextblock(block, parent);
    }

    void take_frame_parts(RectBlock* block, Source source) {
        if (block->flags & kContainer) {
            each_block(block->text_head, [&](RectBlock* t) {
                if (!has_outline(t)) return;
                remove_textblock(t, block);
                take_frame_parts(t, source);
            });
            return;
        }
        const Rect reach = widened(box_, settings.HSPOINTI, settings.VSPOINTI);
        count_ink(block, reach);
        (source == kFromTexts ? parts_.edge_txt : parts_.edge_nt).add(block);
        Rect& extent = parts_.extent;
        extent.x0 = std::min(extent.x0, std::max(block->x0, reach.x0));
        extent.x1 = std::max(extent.x1, std::min(block->x1, reach.x1));
        extent.y0 = std::min(extent.y0, std::max(block->y0, reach.y0));
        extent.y1 = std::max(extent.y1, std::min(block->y1, reach.y1));
    }

    void count_ink(const RectBlock* block, const Rect& reach) {
        const int last = std::min(reach.y1, block->y1);
        for (int y = std::max(reach.y0, block->y0); y <= last; y++) {
            const RowRecord* row = row_at(block, y);
            for (int i = 0; row != nullptr && i < row->count; i++) {
                const int start = std::max(row->pairs()[i].start, reach.x0);
                const int end = std::min(row->pairs()[i].end, reach.x1);
                for (int x = start; x <= end; x++) {
                    parts_.rows[y]++;
                    parts_.columns[x]++;
                }
            }
        }
    }

    // ---- pieces of the border

    bool inside_bgrp(const RectBlock* block) const {
        const bool frame = block->kind == kFrame;
        return if_bs_rect_within(
            *block, frame ? widened(box_, settings.HSPOINTI, settings.VSPOINTI) : box_);
    }

    /// Whether a block is part of the border: it lies on a line, runs along one, or hangs on one.
    bool match_edge(const RectBlock* block) const {
        if (block->kind == kGround || block->kind == kFrame) return false;
        if (block->flags & kContainer) block = own_copy(block);
        if (block == nullptr) return false;
        if (on_border(*block, box_, box_)) return true;

        const Rect reach = widened(box_, VLINEW(), HLINEW());
        const bool outlined = block->runs != nullptr;
        if (kRows.meet(*block, reach) &&
            (!outlined || chk_edge_v(block, box_.x1, false) || chk_edge_v(block, box_.x0, true)))
            return true;
        if (kColumns.meet(*block, reach) &&
            (!outlined || chk_edge_h(block, box_.y0) || chk_edge_h(block, box_.y1)))
            return true;
        return block->height < settings.VSFONT && block->x0 >= reach.x0 && block->x1 <= reach.x1 &&
               ((block->y1 >= box_.y0 && block->y1 <= box_.y0 + HLINEW()) ||
                (block->y0 >= box_.y1 - HLINEW() && block->y0 <= box_.y1));
    }

    /// Whether the block has ink along most of the rows that it shares with an upright line at x.
    bool chk_edge_v(const RectBlock* block, int x, bool left) const {
        const int first = std::max(block->y0, box_.y0), last = std::min(block->y1, box_.y1);
        const int length = last - first, line = VLINEW();
        if (length < settings.VSPOINTI) return false;
        if (length < settings.VSFONT05) return x - line < block->x0 && block->x1 < x + line;
        int count = 0;
        for (int y = first; y <= last; y++)
            if (const RowRecord* row = row_at(block, y))
                count += left ? starts_at(row, x, line) : ends_at(row, x, line);
        return count > settings.VSFONT05 && count * 10 > length * 8;
    }
    /// Whether the first run not left of the line begins on it.
    static bool starts_at(const RowRecord* row, int x, int line) {
        for (int i = 0; i < row->count; i++)
            if (row->pairs()[i].start >= x - line) return row->pairs()[i].start <= x + line;
        return false;
    }
    /// Whether the last run that isn't right of the line reaches it.
    static bool ends_at(const RowRecord* row, int x, int line) {
        for (int i = row->count - 1; i >= 0; i--)
            if (row->pairs()[i].start <= x + line) return row->pairs()[i].end >= x - line;
        return false;
    }

    /// The same for a lying line at y.
    bool chk_edge_h(const RectBlock* block, int y) const {
        const int first = std::max(block->x0, box_.x0), last = std::min(block->x1, box_.x1);
        const int length = last - first, line = HLINEW();
        if (length < settings.HSPOINTI) return false;
        if (length < settings.HSFONT05) return y - line < block->y0 && block->y1 < y + line;
        int sum = 0;
        for (int r = y - line; r <= y + line; r++) {
            const RowRecord* row = row_at(block, r);
            for (int i = 0; row != nullptr && i < row->count; i++)
                sum += std::max(0, std::min<int>(row->pairs()[i].end, last) -
                                       std::max<int>(row->pairs()[i].start, first) + 1);
        }
        return sum > settings.HSFONT05 && sum * 10 > length * 8;
    }

    /// Whether a rule lies on one of the border's lines.
    bool partof_line(const RectBlock* block) const {
        const auto near = [](int a0, int a1, int line, int reach) {
            return std::abs(a0 - line) <= reach && std::abs(a1 - line) <= reach;
        };
        const int h = HLINEW(), v = VLINEW();
        if (block->kind & kVerticalRule) {
            const int reach = settings.HSPOINTI;
            return block->y1 >= box_.y0 + h && block->y0 <= box_.y1 - h &&
                   (near(block->x0, block->x1, box_.x0, reach) ||
                    near(block->x0, block->x1, box_.x1, reach));
        }
        const int reach = settings.VSPOINTI;
        return (block->kind & kHorizontalRule) && block->x1 >= box_.x0 + v &&
               block->x0 <= box_.x1 - v &&
               (near(block->y0, block->y1, box_.y0, reach) ||
                near(block->y0, block->y1, box_.y1, reach));
    }

    // ---- dotted containers: their dots are sorted one by one

    void take_or_release(RectBlock* dot, RectBlock* container, RectBlock* base, Source source) {
        if (!on_border(*dot, box_, box_) || !take_from(dot, container, source))
            transfer_block(source, source, dot, container, base);
    }

    bool dotline_separable(RectBlock* block, RectBlock* base) {
        if (!(block->flags & kTinyParts)) return false;
        each_block(block->text_head,
                   [&](RectBlock* t) { take_or_release(t, block, base, kFromTexts); });
        each_block(block->nt_head,
                   [&](RectBlock* n) { take_or_release(n, block, base, kFromNontexts); });
        remove_nontextblock(block, base);
        return true;
    }

    void dottext_separable(RectBlock* block, RectBlock* base) {
        if (!(block->flags & kTinyParts)) return;
        each_block(block->text_head, [&](RectBlock* t) {
            if (inside_bgrp(t)) {
                remove_textblock(t, block);
                parts_.inner_txt.add(t);
            } else {
                take_or_release(t, block, base, kFromTexts);
            }
        });
        remove_textblock(block, base);
    }

    const BGroup* group_;
    Rect box_;
    FrameParts& parts_;
};

/// The block that already stands for the group, or null.
RectBlock* existing_frame(const RectBlock* base, const BGroup* group) {
    for (RectBlock* c = base->nt_head; c != nullptr; c = c->next)
        if ((c->kind == kFrame && match_full(c, group)) || (c->kind == kTable && touch_g(c, group)))
            return c;
    return nullptr;
}

}  // namespace

void acc_virtual_frame(BGroup* group, RectBlock* root) {
    constexpr int kSmallest = 3;  // a border and something inside
    chk_round(group);
    RectBlock* base = base_of_group(root, group);
    if (RectBlock* frame = existing_frame(base, group)) {
        frame->flags |= kColourFrame;
        if (frame->kind == kFrame && (group->type & kWhiteGroup)) frame->flags |= kWhiteFrame;
        group->block = frame;
        return;
    }
    if (group->x1 - group->x0 + 1 < kSmallest || group->y1 - group->y0 + 1 < kSmallest) return;
    FrameParts parts;
    PartCollector(group, parts).select_cframe_cc(base);
    make_cframe(group, parts, base);
}

}  // namespace nuv::layout
