// Growing text sections.
//
// A section starts with the container's first text block and takes every block that lies within the
// joining gaps of one of its members, until nothing more is near. Blocks stand in the section by
// bottom edge, so that the search for a near member can stop early.
//
// A group of little pieces (a dotted line, say) may lie near a member with one end only. Then its
// near pieces join and the rest stays, unless the rest follows on closely.
#include <algorithm>
#include <cassert>
#include <limits>

#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

int gap_between(const Rect& a, const Rect& b) {
    const int dx = kColumns.distance(a, b), dy = kRows.distance(a, b);
    if (kRows.meet(a, b)) return dx;
    if (kColumns.meet(a, b)) return dy;
    return std::max(dx, dy);
}

/// Whether a block may join because of a member: side by side within the gap, or one above the
/// other in shared columns.
bool reaches(const RectBlock* member, const RectBlock* block, const Reach& reach) {
    if (!kRows.meet(*member, *block)) return kColumns.meet(*member, *block);
    return kColumns.meet(reach.around(*member), *block);
}

enum class Taken { kWhole, kPart, kNothing };

/// Whether a block may join in part.
bool is_group(const RectBlock* block) {
    return (block->flags & kTinyParts) && block->text_head != block->text_tail &&
           block->nt_head == nullptr;
}

/// Decides about a group near a member, and moves the near pieces where only they join.
Taken take_near_pieces(SectionBlock* section, const RectBlock* member, RectBlock* group,
                       const Reach& reach, MembersByRow& members) {
    const Rect near = reach.around(*member);
    int nearest = settings.MAXFONT_HRI;
    bool outside = false;
    for (const RectBlock* p = group->text_head; p != nullptr; p = p->next) {
        const int gap = gap_between(*p, near);
        if (gap == 0) continue;
        outside = true;
        nearest = std::min(nearest, gap);
    }
    if (!outside || nearest < settings.C_SIZE2) return Taken::kWhole;

    Taken taken = Taken::kNothing;
    for (RectBlock *p = group->text_head, *next; p != nullptr; p = next) {
        next = p->next;
        if (!if_bs_rect_overlap(*p, near)) continue;
        remove_textblock(p, group);
        members.insert(p);
        compare_rect_erect(*p, *section);
        taken = Taken::kPart;
    }
    if (taken == Taken::kNothing) return taken;

    copy_rect_erect(rect_around(group->text_head), *group);
    forget_extents(group);
    if (group->runs != nullptr) {  // what is left of it no longer tells the pieces apart
        group->runs = full_runs(*group);
        group->flags |= kOutlineStored;
    }
    return taken;
}

/// What of a block joins the section.
Taken take_block(SectionBlock* section, RectBlock* block, const Reach& reach,
                 MembersByRow& members) {
    if (!is_group(block)) {
        const Rect near = reach.around(*block);
        const bool joins = members.any_on_rows(near.y0, near.y1, [&](const RectBlock* m) {
            return kRows.meet(*m, near) && reaches(m, block, reach);
        });
        return joins ? Taken::kWhole : Taken::kNothing;
    }
    const RectBlock* last = members.last_beginning_by(block->y1 + reach.vertical);
    for (const RectBlock* m = last; m != nullptr; m = m->prev) {
        if (m->y1 < block->y0 - reach.vertical) break;
        if (m->y0 > block->y1 + reach.vertical || !reaches(m, block, reach)) continue;
        const Taken taken = take_near_pieces(section, m, block, reach, members);
        if (taken != Taken::kNothing) return taken;
    }
    return Taken::kNothing;
}

/// One scan over the blocks behind the seed; whether anything joined.
bool closest_block(SectionBlock* section, RectBlock* container, NodeFinder<RectBlock>& blocks,
                   int seed, const Reach& reach, MembersByRow& members) {
    const auto near_or_below = [&](int i) {
        Rect area = reach.around(*section);
        area.y1 = std::numeric_limits<int16_t>::max();
        return blocks.meeting(area, i);
    };
    bool grown = false;
    for (int i = near_or_below(seed + 1); i < blocks.count(); i = near_or_below(i + 1)) {
        RectBlock* block = blocks[i];
        if (section->y1 < block->y0 - reach.vertical) break;

        const Taken taken = take_block(section, block, reach, members);
        grown |= taken != Taken::kNothing;
        if (taken == Taken::kPart) blocks.moved(i);
        if (taken != Taken::kWhole) continue;
        remove_textblock(block, container);
        members.insert(block);
        compare_rect_erect(*block, *section);
        blocks.drop(i);
    }
    return grown;
}

}  // namespace

MembersByRow::MembersByRow() : rows_(settings.reduce_image.height), last_(rows_) {}

void MembersByRow::begin(SectionBlock* section) {
    section_ = section;
    tallest_ = tallest_usual_ = 0;
    tall_.clear();
    note(section->block_head);
}

void MembersByRow::end() {
    for (const RectBlock* m = section_->block_head; m != nullptr; m = m->next)
        last_[m->y1] = nullptr;
}

void MembersByRow::insert(RectBlock* block) {
    insert_node_after(section_->blocks(), block, last_ending_by(block->y1));
    section_->block_count++;
    note(block);
}

void MembersByRow::note(RectBlock* block) {
    assert(block->y1 >= 0 && block->y1 < rows_);
    last_[block->y1] = block;
    const int height = block->y1 - block->y0;
    tallest_ = std::max(tallest_, height);
    if (height > settings.C_SIZE4)
        tall_.push_back(block);
    else
        tallest_usual_ = std::max(tallest_usual_, height);
}

RectBlock* MembersByRow::last_ending_by(int row) {
    // Below the section's last member there is none to find.
    row = std::min<int>(row, section_->block_tail->y1);
    while (row >= 0 && last_[row] == nullptr)
        row--;
    return row >= 0 ? last_[row] : nullptr;
}

void put_block_into_section(RectBlock* block, SectionBlock* section, NodeFinder<RectBlock>& blocks,
                            const Reach& reach, MembersByRow& members) {
    RectBlock* first = block->text_head;
    const int seed = first->y_order;
    blocks.drop(seed);
    block_from_blk_to_sec(first, block, section);
    members.begin(section);
    while (closest_block(section, block, blocks, seed, reach, members)) {
    }
    members.end();
    reconfigure_section_of_block(section);
}

}  // namespace nuv::layout
