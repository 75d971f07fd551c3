// Dummy groups and bundles.
//
// A dummy group stands in a container's non-text list for sections that form one picture: parts in
// its non-text list, captions in its text list. A bundle makes all blocks of a section one block.
#include "layout/blocks/little_blocks.h"
#include "layout/sections/edit/edit.h"

namespace nuv::layout {

SectionBlock* get_dummy_level(SectionBlock* container, SectionBlock* section) {
    if (section->sflags & kDummyGroup) return section;
    SectionBlock* group = bm_sectionblock();
    insert_node_before(container->nontexts(), group, section);
    remove_section(container->nontexts(), section);
    add_section(group->nontexts(), section);
    copy_rect_erect(*section, *group);
    group->kind = section->kind;
    group->sflags |= kDummyGroup | (section->sflags & kStrokeSection);
    return group;
}

void collect_blk_from_sec(SectionBlock* group) {
    if (!(group->sflags & kDummyGroup)) return;
    // Whoever is gathered keeps its own ends, so copies of them are handed on.
    const auto gather = [&](RectBlock* head, RectBlock* tail) {
        append_list(group->blocks(), List<RectBlock>{head, tail});
    };
    const auto gather_lines = [&](const SectionBlock* section) {
        for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
            gather(line->first_block, line->last_block);
    };
    for (const SectionBlock* member = group->nt_head; member != nullptr; member = member->next) {
        if (member->block_head != nullptr)
            gather(member->block_head, member->block_tail);
        else
            gather_lines(member);
    }
    for (const SectionBlock* text = group->text_head; text != nullptr; text = text->next)
        gather_lines(text);
}

void break_block_from_sec(SectionBlock* section) {
    RectBlock* block = section->block_head;
    if (block == nullptr) return;
    const bool others = block->nt_head != nullptr && block->nt_head->kind != kGround;
    if (block->text_head == nullptr && !others) return;
    section->block_head = section->block_tail = nullptr;
    append_list(section->blocks(), block->texts());
    if (others) append_list(section->blocks(), block->nontexts());
}

void bundle_block_in_sec(SectionBlock* section) {
    RectBlock* bundle = bm_block_rect();
    copy_rect_erect(*section, *bundle);
    if (section->block_head != nullptr) {
        // The outline needs the exact extent, which a section that grew or lost blocks may lack.
        copy_rect_erect(rect_around(section->block_head), *bundle);
        append_list(bundle->texts(), section->blocks());
        reconfigure_block(bundle);
    }
    append_node(section->blocks(), bundle);
}

SectionBlock* pop_from_dummy(SectionBlock* group, SectionBlock* container) {
    SectionBlock* first = group->nt_head;
    if (!(group->sflags & kDummyGroup) || first == nullptr) return nullptr;
    remove_section(container->nontexts(), group);
    // Text that joined the picture as a member still keeps its blocks in lines.
    for (SectionBlock* member = first; member != nullptr; member = member->next)
        sec_to_ntsec2(member);
    for (SectionBlock* text = group->text_head; text != nullptr; text = text->next)
        text->sflags &= static_cast<uint8_t>(~kCaption);
    append_list(container->nontexts(), group->nontexts());
    append_list(container->texts(), group->texts());
    return first;
}

void move_original_ntblock_to_textblock(SectionBlock* section) {
    for (RectBlock* b = section->block_head; b != nullptr; b = b->next)
        while ((b->flags & kContainer) && b->nt_head != nullptr)
            transfer_block(kPicture, kText, b->nt_head, b, b);
}

}  // namespace nuv::layout
