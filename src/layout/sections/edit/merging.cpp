// Merging two sections.
//
// Lines move over as they are where the writing directions agree. Otherwise, and whenever a
// non-text section joins, the blocks are gathered and the lines built anew. The section taken in
// leaves its container's list and is dropped.
#include "layout/lines/text_lines.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// Outlines are united only where both sections have one.
void cover(SectionBlock* a, const SectionBlock* b) {
    // Without both outlines only the rectangle of `a` grows to take in `b`. The section that grows
    // is the first argument of combine_secboundary but the second of compare_erect.
    if (a->row_profile != nullptr && b->row_profile != nullptr)
        combine_secboundary(a, b);
    else
        compare_erect(*b, *a);
}

// The lines of `from` are added one after another and may belong between those of `to`, so the
// sort has to follow the loop.
void move_lines(SectionBlock* from, SectionBlock* to, Direction direction) {
    while (TextLine* line = from->line_head) {
        remove_node(from->lines(), line);
        if (direction == kHorizontal)
            add_hline_to_section(to, line);
        else
            add_vline_to_section(to, line);
    }
    from->line_count = 0;
    if (direction == kHorizontal)
        sort_line_v(to);
    else
        sort_line_h(to);
    to->dir = direction;
}

void drop_lines(SectionBlock* section) {
    bm_drop_lines(section->lines());
    section->line_count = 0;
}

void build_lines_along(SectionBlock* section, int dir) {
    uint16_t len = 0;
    detect_direction(section, &len);  // for the gap that ends a line
    // Set after detect_direction, which also settles `dir` for build_lines_anew; in the other
    // order the caller's choice could be overwritten.
    section->dir = static_cast<uint8_t>(dir);
    rebuild_lines(section, dir, len);
}

}  // namespace

// Moves the blocks from the section's lines to its own block list. The count starts from zero
// because block_of_line_to_sec enters every block again, and the lines are dropped only once their
// blocks have been handed over.
void gather_blocks(SectionBlock* section) {
    section->block_count = 0;
    block_of_line_to_sec(section, section);
    drop_lines(section);
}

void build_lines_anew(SectionBlock* section) {
    uint16_t len = 0;
    detect_direction(section, &len);
    rebuild_lines(section, section->dir, len);
}

// Horizontal is tried first, so it wins where the sections agree on both directions. Without
// agreement put_secline_into_secline takes over and removes `b` from the container itself, hence
// the return before the removal here. Moving whole lines does not count their blocks, so the count
// of `b` is added by hand.
void combine_section(SectionBlock* a, SectionBlock* b, SectionBlock* container) {
    a->tags = 0;
    a->sflags |= b->sflags & kNoiseLike;
    const bool horizontal = agree_on(kHorizontal, a, b);
    if (!horizontal && !agree_on(kVertical, a, b)) {
        put_secline_into_secline(b, a, container);
        return;
    }
    remove_section(container->texts(), b);
    move_lines(b, a, horizontal ? kHorizontal : kVertical);
    a->block_count += b->block_count;
    cover(a, b);
}

// `a` must be gathered before the blocks of `b` arrive: gather_blocks resets the count, and blocks
// entered earlier would be missing from it.
void put_secline_into_secline(SectionBlock* b, SectionBlock* a, SectionBlock* container) {
    remove_section(container->texts(), b);
    a->tags = 0;
    gather_blocks(a);
    block_of_line_to_sec(b, a);
    cover(a, b);
    build_lines_anew(a);
}

// Here `a` keeps its blocks in its block list, so no lines are built afterwards.
void put_secline_into_sec(SectionBlock* b, SectionBlock* a, SectionBlock* container) {
    remove_section(container->texts(), b);
    block_of_line_to_sec(b, a);
    a->tags = 0;
    if (a->kind & kText)
        cover(a, b);
    else
        compare_erect(*b, *a);
}

// `b` holds its blocks directly rather than in lines, so its list is appended whole, and the
// extent of `a` is then worked out from the blocks instead of by cover().
void put_sec_into_secline(SectionBlock* b, SectionBlock* a, SectionBlock* container) {
    remove_section(b->kind == kText ? container->texts() : container->nontexts(), b);
    gather_blocks(a);
    append_list(a->blocks(), b->blocks());  // not counted
    a->tags = 0;
    reconfigure_section_of_block(a);
    build_lines_anew(a);
}

void put_sec_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container, int dir) {
    remove_section(b->kind == kText ? container->texts() : container->nontexts(), b);
    sec_to_ntsec2(b);  // a former member of a dummy group may keep its blocks in lines
    gather_blocks(a);
    append_list(a->blocks(), b->blocks());  // not counted
    a->tags = 0;
    reconfigure_section_of_block(a);
    build_lines_along(a, dir);
}

void put_secline_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container,
                                   int dir) {
    remove_section(container->texts(), b);
    a->tags = 0;
    gather_blocks(a);
    block_of_line_to_sec(b, a);
    cover(a, b);
    build_lines_along(a, dir);
}

// Merged blocks are taken apart: a line with a plain block and a merged one of two members hands
// over three blocks. The lines of `from` are not emptied, so the caller has to drop them or give
// up `from`. Each `next` is read first because block_into_section relinks the block.
void block_of_line_to_sec(SectionBlock* from, SectionBlock* to) {
    for (const TextLine* line = from->line_head; line != nullptr; line = line->next)
        for (RectBlock *b = line->first_block, *next; b != nullptr; b = next) {
            next = b->next;
            if (!(b->flags & kMerged) || b->text_head == nullptr) {
                block_into_section(b, to);
                continue;
            }
            for (RectBlock *m = b->text_head, *next_member; m != nullptr; m = next_member) {
                next_member = m->next;
                block_into_section(m, to);
            }
        }
}

void allblk_from_sec_to_sec(SectionBlock* from, SectionBlock* to, SectionBlock* container) {
    // This must come before append_list, while the blocks of `from` can still be walked as a list
    // of their own. A null container means that `from` is not taken out of any list.
    for (RectBlock* b = from->block_head; b != nullptr; b = b->next)
        reset_sectionblock(b, to);
    append_list(to->blocks(), from->blocks());
    if (container != nullptr)
        remove_section(from->kind == kText ? container->texts() : container->nontexts(), from);
}

}  // namespace nuv::layout
