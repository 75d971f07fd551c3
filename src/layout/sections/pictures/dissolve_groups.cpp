// Dissolving dummy groups.
//
// While sections were formed, a group collected the parts and captions of a picture. In the
// finished tree its parts are one picture with a single block, and the group stays only where it
// has captions.
//
// A drawn box is a picture too, but what stands inside it may be its contents: then the box gets a
// ground that holds them, like a frame.
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/trace/map.h"

namespace nuv::layout {
namespace {

enum class Pixels { kMap, kPage };

bool drawn_box(const SectionBlock* section) {
    return section->kind == kPicture && (section->sflags & kStrokeSection);
}
void no_drawn_box(SectionBlock* section) {
    section->sflags = static_cast<uint8_t>(section->sflags & ~kStrokeSection);
}

/// The first member takes the place of its group.
void replace_group(SectionBlock* group, SectionBlock* container, Pixels pixels) {
    SectionBlock* member = group->nt_head;
    insert_node_before(container->nontexts(), member, group);
    remove_section(container->nontexts(), group);
    if (pixels == Pixels::kMap) return;
    member->order = group->order;
    member->number = group->number;
    member->parent = container;
}

// ---- text that has become part of a picture

/// Puts the children of blocks without an outline in their place.
void open_merged_blocks(SectionBlock* section) {
    for (RectBlock *b = section->block_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->runs != nullptr || b->text_head == nullptr) continue;
        while (RectBlock* child = b->text_head) {
            remove_node(b->texts(), child);
            insert_node_before(section->blocks(), child, b);
        }
        remove_node(section->blocks(), b);
    }
}

/// The rectangle is in page pixels already; the outline's rows are those of the map.
void outline_to_page(RectBlock* block) {
    if (block->runs == nullptr) return;
    const int16_t y0 = block->y0, height = block->height;
    block->y0 = static_cast<int16_t>(reduc_y1(y0));
    block->height = static_cast<int16_t>(reduc_y2(block->y1) - block->y0 + 1);
    outline_conversion(block);
    block->y0 = y0;
    block->height = height;
}

void lines_to_blocks(SectionBlock* member, Pixels pixels) {
    if (member->line_head == nullptr) return;
    gather_blocks(member);
    if (pixels == Pixels::kMap) {
        bundle_block_in_sec(member);
    } else {
        open_merged_blocks(member);
        for (RectBlock* b = member->block_head; b != nullptr; b = b->next)
            outline_to_page(b);
    }
    member->row_profile = member->col_profile = nullptr;
}

// ---- one picture out of several

/// Whether a block's ink lies in its children. Grounds are no ink.
bool made_of_children(const RectBlock* block) {
    return block->nt_head != nullptr && block->nt_head->kind != kGround;
}

/// Moves a section's blocks to the end of a list, containers as what they hold.
void take_ink(SectionBlock* from, List<RectBlock> to) {
    while (RectBlock* block = from->block_head) {
        remove_node(from->blocks(), block);
        if (made_of_children(block)) {
            append_list(to, block->nontexts());
            append_list(to, block->texts());
        } else {
            append_node(to, block);
        }
    }
}

void compose(SectionBlock* section, List<RectBlock> ink, Pixels pixels) {
    section->block_head = ink.head;
    section->block_tail = ink.tail;
    if (pixels == Pixels::kMap)
        compose_block(section);
    else
        compose_block2(section);
}
void compose_own_ink(SectionBlock* section, Pixels pixels) {
    RectBlock *head = nullptr, *tail = nullptr;
    take_ink(section, {head, tail});
    compose(section, {head, tail}, pixels);
}

void fuse_members(SectionBlock* group, Pixels pixels) {
    SectionBlock* picture = group->nt_head;
    RectBlock *head = nullptr, *tail = nullptr;
    take_ink(picture, {head, tail});
    for (SectionBlock* m = picture->next; m != nullptr; m = m->next) {
        compare_rect_erect(*m, *picture);
        take_ink(m, {head, tail});
        if (!holds_grounds(m)) continue;
        if (!holds_grounds(picture)) picture->nt_head = picture->nt_tail = nullptr;
        append_list(picture->nontexts(), m->nontexts());
    }
    if (head != nullptr && head == tail && head->runs != nullptr) {
        picture->block_head = picture->block_tail = head;
        head->text_head = head->text_tail = head->nt_head = head->nt_tail = nullptr;
    } else {
        compose(picture, {head, tail}, pixels);
    }

    picture->next = nullptr;
    group->nt_tail = picture;
    picture->kind = group->kind;
}

// ---- drawn boxes

/// Gives the captions of a box back to the container when other sections lie on the box. 1 when the
/// box alone is left and has replaced its group.
int if_jsolid_isolated(SectionBlock* container, SectionBlock* group) {
    const SectionBlock* box = group->nt_head;
    bool isolated = true;
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        isolated = isolated && !if_bs_rect_overlap(*s, *box);
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        isolated = isolated && (s == group || !if_bs_rect_within(*s, *box));
    if (isolated) return 0;

    append_list(container->texts(), group->texts());
    if (group->nt_head != group->nt_tail) return 0;
    replace_group(group, container, Pixels::kMap);
    return 1;
}

/// Whether the group's sections lie in the box or beside it, so that the box can hold them.
bool can_hold(const SectionBlock* box, const SectionBlock* group) {
    for (const SectionBlock* m = box->next; m != nullptr; m = m->next)
        if (!if_bs_rect_within(*m, *box)) return false;
    bool inside = false, crossing = false;
    for (const SectionBlock* t = group->text_head; t != nullptr; t = t->next) {
        if ((t->sflags & kCaption) || !if_bs_rect_overlap(*t, *box)) continue;
        (if_bs_rect_within(*t, *box) ? inside : crossing) = true;
    }
    return !(inside && crossing) && (box->nt_head == nullptr || holds_grounds(box));
}

/// Makes a ground the white area that fills a rectangle.
void shape_ground(SectionBlock* ground, const ErectRect& area, Pixels pixels) {
    ErectRect rows = area;
    if (pixels == Pixels::kPage) {
        rows.y0 = static_cast<int16_t>(reduc_y1(area.y0));
        rows.y1 = static_cast<int16_t>(reduc_y2(area.y1));
        rows.set_size();
    }
    if (ground->block_head == nullptr) append_node(ground->blocks(), bm_block_rect());
    RectBlock* block = ground->block_head;
    if (block->white_head == nullptr) {
        append_node(block->whites(), bm_new<WhiteArea>());
        block->white_head->serial = 1;
    }
    WhiteArea* white = block->white_head;
    for (ErectRect* rect : {static_cast<ErectRect*>(ground), static_cast<ErectRect*>(block),
                            static_cast<ErectRect*>(white)})
        copy_rect_erect(area, *rect);
    block->runs = full_runs(rows);
    block->flags |= kOutlineStored;
    if (pixels == Pixels::kPage) block->trace_y = rows.height;
    white->runs = full_runs(rows);
    white->part_count = 0;
}

/// Moves what lies in the box to its ground. 0 when the box can't hold it.
int convert_picjsolid(SectionBlock* group, SectionBlock* container, Pixels pixels) {
    SectionBlock* box = group->nt_head;
    if (!can_hold(box, group)) {
        no_drawn_box(box);
        return 0;
    }
    const bool fresh = box->nt_head == nullptr;
    SectionBlock* ground = fresh ? new_ntsection(box) : box->nt_head;
    ErectRect area = *ground;
    while (SectionBlock* member = box->next) {
        remove_section(group->nontexts(), member);
        add_section(ground->nontexts(), member);
        compare_erect(*member, area);
    }
    for (SectionBlock *t = group->text_head, *next; t != nullptr; t = next) {
        next = t->next;
        if ((t->sflags & kCaption) || !if_bs_rect_within(*t, *box)) continue;
        remove_section(group->texts(), t);
        add_section(ground->texts(), t);
        compare_erect(*t, area);
    }
    if (fresh && area.height == 0) {
        remove_section(box->nontexts(), ground);
    } else {
        ground->kind = kGround;
        if (fresh || !if_bs_rect_within(area, *ground)) shape_ground(ground, area, pixels);
    }

    if (box->block_head != box->block_tail) compose_own_ink(box, pixels);
    no_drawn_box(box);
    no_drawn_box(group);
    if (group->text_head == nullptr) replace_group(group, container, pixels);
    return 1;
}

// ---- the tree

void dissolve(SectionBlock* group, SectionBlock* container, Pixels pixels) {
    if (pixels == Pixels::kMap && drawn_box(group->nt_head) && if_jsolid_isolated(container, group))
        return;
    for (SectionBlock* m = group->nt_head; m != nullptr; m = m->next)
        lines_to_blocks(m, pixels);
    if (drawn_box(group->nt_head)) {
        if (convert_picjsolid(group, container, pixels)) return;
        no_drawn_box(group);
    }
    fuse_members(group, pixels);
    if (group->text_head == nullptr) {
        replace_group(group, container, pixels);
    } else if (group->text_head != group->text_tail) {
        for (SectionBlock* t = group->text_head; t != nullptr; t = t->next)
            t->sflags = static_cast<uint8_t>(t->sflags & ~kCaption);
    }
}

}  // namespace

void clean_dummy_node(SectionBlock* section, int mode) {
    const Pixels pixels = mode == 0 ? Pixels::kMap : Pixels::kPage;
    for (SectionBlock *s = section->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if ((s->sflags & kDummyGroup) && s->nt_head != nullptr) dissolve(s, section, pixels);
    }
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next) {
        const bool picture_group = (s->sflags & kDummyGroup) && is_picture(s);
        if (picture_group && s->nt_head != nullptr) {
            for (SectionBlock* ground = s->nt_head->nt_head; ground != nullptr;
                 ground = ground->next)
                if (ground->kind == kGround) clean_dummy_node(ground, mode);
        } else {
            clean_dummy_node(s, mode);
        }
        if (s->block_head != nullptr && made_of_children(s->block_head)) compose_own_ink(s, pixels);
    }
}

}  // namespace nuv::layout
