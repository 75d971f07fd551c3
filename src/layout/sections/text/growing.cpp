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
    if (!is_group(block)) return members.reach(block) ? Taken::kWhole : Taken::kNothing;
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

constexpr int kWordBits = 64;

/// The bits of columns x0 to x1 that stand in one word.
uint64_t mask(int word, int x0, int x1) {
    const int first = std::max(x0 - word * kWordBits, 0);
    const int last = std::min(x1 - word * kWordBits, kWordBits - 1);
    return ~uint64_t{0} << first & ~uint64_t{0} >> (kWordBits - 1 - last);
}

}  // namespace

MembersByRow::MembersByRow(const Reach& reach)
    : rows_(settings.reduce_image.height),
      last_(rows_),
      reach_(reach),
      width_(settings.reduce_image.width),
      row_words_(static_cast<size_t>(width_ / kWordBits + 1)),
      covered_(static_cast<size_t>(rows_) * row_words_) {}

void MembersByRow::cover(int x0, int x1, int y0, int y1) {
    x0 = std::max(x0, 0), x1 = std::min(x1, width_ - 1);
    for (int y = std::max(y0, 0); y <= std::min(y1, rows_ - 1); y++)
        for (int word = x0 / kWordBits; word <= x1 / kWordBits; word++)
            covered_[static_cast<size_t>(y) * row_words_ + static_cast<size_t>(word)] |=
                mask(word, x0, x1);
}

bool MembersByRow::reach(const RectBlock* block) const {
    for (int y = block->y0; y <= block->y1; y++)
        for (int word = block->x0 / kWordBits; word <= block->x1 / kWordBits; word++)
            if (covered_[static_cast<size_t>(y) * row_words_ + static_cast<size_t>(word)] &
                mask(word, block->x0, block->x1))
                return true;
    return false;
}

void MembersByRow::begin(SectionBlock* section) {
    section_ = section;
    tallest_ = 0;
    note(section->block_head);
}

void MembersByRow::end() {
    for (const RectBlock* m = section_->block_head; m != nullptr; m = m->next)
        last_[m->y1] = nullptr;
    const int first = std::max(section_->y0 - reach_.vertical, 0);
    const int end = std::min(section_->y1 + reach_.vertical + 1, rows_);
    std::fill(covered_.begin() + static_cast<ptrdiff_t>(row_words_) * first,
              covered_.begin() + static_cast<ptrdiff_t>(row_words_) * end, 0);
}

void MembersByRow::insert(RectBlock* block) {
    insert_node_after(section_->blocks(), block, last_ending_by(block->y1));
    section_->block_count++;
    note(block);
}

void MembersByRow::note(RectBlock* block) {
    assert(block->y1 >= 0 && block->y1 < rows_);
    last_[block->y1] = block;
    tallest_ = std::max(tallest_, block->y1 - block->y0);
    // As `reaches` has it: beside the member within the gap, or above and below in its columns.
    cover(block->x0 - reach_.horizontal, block->x1 + reach_.horizontal, block->y0, block->y1);
    cover(block->x0, block->x1, block->y0 - reach_.vertical, block->y1 + reach_.vertical);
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
