/*
 * Moves sections between the lists of a container and its picture groups, rebuilds their lines,
 * and looks up ink by the rows of a block's outline.
 */
#include "layout/sections/section_ops.h"

#include "layout/engine/runs.h"
#include "layout/sections/sections.h"

namespace nuv::layout {

void rebuild_lines(SectionBlock* section, int direction, int len) {
    if (direction == kHorizontal) {
        get_horizontal_line(section, len);
        sort_line_v(section);
    } else {
        get_vertical_line(section, len);
        sort_line_h(section);
    }
}

void make_noise_section(SectionBlock* section, SectionBlock* container) {
    // It leaves the text list first, because its links serve one list at a time.
    remove_section(container->texts(), section);
    sec_to_ntsec(section, container);
    bundle_block_in_sec(section);
    section->kind = kNoise;
}

SectionBlock* join_group(SectionBlock* container, SectionBlock* picture, SectionBlock* section,
                         GroupRole role) {
    SectionBlock* group = get_dummy_level(container, picture);
    if (role == GroupRole::kCaptionText) {
        add_section(group->texts(), section);
    } else {
        // A part of the picture takes the group's kind, while caption text keeps its own.
        section->tags = 0;
        section->kind = group->kind;
        add_section(group->nontexts(), section);
    }
    compare_erect(*section, *group);
    return group;
}

RectBlock* ink_block(RectBlock* block) {
    if (block->runs != nullptr) return block;
    // Only the first child is tried, so an outline on a later one isn't found.
    RectBlock* child = block->nt_head;
    return child != nullptr && child->runs != nullptr ? child : nullptr;
}

bool run_hits(const RectBlock* block, const Rect& rect) {
    // Only shared rows are tried, both ends included: block rows 10 to 20 and rectangle rows 18 to
    // 30 leave 18 to 20. With none shared the answer is false.
    for (int y = std::max(block->y0, rect.y0); y <= std::min(block->y1, rect.y1); y++)
        if (const RowRecord* row = row_at(block, y);
            row != nullptr && row_meets(row, rect.x0, rect.x1))
            return true;
    return false;
}

}  // namespace nuv::layout
