// Small steps that many passes of sectioning share.
#pragma once

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Whether a block counts as the blocks it holds: merged blocks do, unless made of tiny parts.
inline bool counts_as_members(const RectBlock* block) {
    return (block->flags & (kMerged | kTinyParts)) == kMerged;
}

/// Visits the blocks of a section, first those in its lines, merged ones through their members.
template <class Visit>
void for_each_piece(const SectionBlock* section, Visit visit) {
    const auto chain = [&](RectBlock* first) {
        for (RectBlock* b = first; b != nullptr; b = b->next) {
            if (!counts_as_members(b)) {
                visit(b);
                continue;
            }
            for (RectBlock* m = b->text_head; m != nullptr; m = m->next)
                visit(m);
        }
    };
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        chain(line->first_block);
    chain(section->block_head);
}

/// Whether two sections go together as writing of this direction: one has it, the other may be
/// undecided.
inline bool agree_on(Direction direction, const SectionBlock* a, const SectionBlock* b) {
    const Direction other = direction == kHorizontal ? kVertical : kHorizontal;
    return (a->dir == direction || b->dir == direction) && a->dir != other && b->dir != other;
}

/// Moves the section's block list into new lines: horizontal ones for kHorizontal, else vertical.
void rebuild_lines(SectionBlock* section, int direction, int len);

/// Makes a text section of the container a noise section with a single block.
void make_noise_section(SectionBlock* section, SectionBlock* container);

enum class GroupRole { kCaptionText, kMember };
/// Puts a section, already out of its list, into the dummy group of a picture of the container: as
/// text, or as a part of the picture. Answers the group.
SectionBlock* join_group(SectionBlock* container, SectionBlock* picture, SectionBlock* section,
                         GroupRole role);

/// The block that carries the ink of a block or container: itself, or its first non-text child.
/// Null where neither has an outline, as in a container of merged text.
RectBlock* ink_block(RectBlock* block);
/// Whether a run of the block's outline meets the rectangle.
bool run_hits(const RectBlock* block, const Rect& rect);

}  // namespace nuv::layout
