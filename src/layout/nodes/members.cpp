// Moving blocks between containers and sections, and sections between text and the rest.
#include "layout/nodes/members.h"

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

/// Back from lines to a plain list of blocks.
void blocks_out_of_lines(SectionBlock* section) {
    if (section->line_head == nullptr) return;
    section->block_head = section->block_tail = nullptr;
    for (TextLine* line = section->line_head; line != nullptr; line = line->next)
        append_list(section->blocks(), line->blocks());
    section->line_head = section->line_tail = nullptr;
}

}  // namespace

void block_into_section(RectBlock* block, SectionBlock* section) {
    append_node(section->blocks(), block);
    section->block_count++;
}

void fadd_block_into_section(RectBlock* block, SectionBlock* section) {
    if (section->block_head == nullptr)
        copy_rect_erect(*block, *section);
    else
        compare_rect_erect(*block, *section);
    block_into_section(block, section);
}

void back_block_into_section(RectBlock* block, SectionBlock* section) {
    RectBlock* after = section->block_tail;
    while (after != nullptr && after->y1 > block->y1)
        after = after->prev;
    insert_node_after(section->blocks(), block, after);
    section->block_count++;
}

void block_from_blk_to_blk(RectBlock* block, RectBlock* from, RectBlock* to) {
    remove_textblock(block, from);
    if (to->text_head == nullptr)
        copy_rect_erect(*block, *to);
    else
        compare_rect_erect(*block, *to);
    append_node(to->texts(), block);
    to->text_count++;
}

void block_from_blk_to_sec(RectBlock* block, RectBlock* from, SectionBlock* section) {
    remove_textblock(block, from);
    fadd_block_into_section(block, section);
}

void block_from_ntblk_to_sec(RectBlock* block, RectBlock* from, SectionBlock* section) {
    remove_nontextblock(block, from);
    fadd_block_into_section(block, section);
}

void block_from_sec_to_sec(RectBlock* block, SectionBlock* from, SectionBlock* to) {
    remove_block_from_sec(block, from);
    block_into_section(block, to);
}

void update_section(RectBlock* block, RectBlock* from, SectionBlock* section) {
    reset_sectionblock(block, section);
    remove_textblock(block, from);
    block_into_section(block, section);
}

void update_ntsection(RectBlock* block, RectBlock* from, SectionBlock* section) {
    reset_sectionblock(block, section);
    remove_nontextblock(block, from);
    block_into_section(block, section);
}

void sec_to_ntsec(SectionBlock* section, SectionBlock* container) {
    section->tags = 0;
    blocks_out_of_lines(section);
    add_section(container->nontexts(), section);
    compare_erect(*section, *container);
}

void sec_to_ntsec2(SectionBlock* section) {
    blocks_out_of_lines(section);
}

}  // namespace nuv::layout
