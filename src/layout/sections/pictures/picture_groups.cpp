// The last word on a container's pictures.
//
// Pictures, halftones and noise that overlap form one picture, unless text lies between their
// contents. Noise too small to matter is dropped, and rules that hold text join the picture whose
// ink they touch.
#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/section_array.h"

namespace nuv::layout {
namespace {

bool is_halftone(const SectionBlock* section) {
    return (section->kind & kHalftone) != 0;
}
/// With groups of background, their pictures and the stripes cut off a border stay as they are.
bool stays_apart(const SectionBlock* section) {
    return (spec_mode(Stage::kBackgrounds) && first_block_has(section, kGroupPicture)) ||
           (spec_mode(Stage::kSolidPictures) && first_block_has(section, kBorderStripe));
}
bool is_pictorial(const SectionBlock* section) {
    return (is_halftone(section) || section->kind == kPicture || section->kind == kNoise) &&
           !stays_apart(section);
}
bool stroke_picture(const SectionBlock* section) {
    return section->kind == kPicture && (section->sflags & kStrokeSection);
}

/// A picture made from a lone block that nothing has claimed is undecided again.
void release_lone_blocks(SectionBlock* container) {
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (s->kind == kPicture && (s->tags & kLoneBlock) && !stays_apart(s)) s->kind = kCandidate;
}

// ---- pictures that overlap

bool picture_with_ground(const SectionBlock* section) {
    if (section->kind != kPicture) return false;
    if (!(section->sflags & kDummyGroup)) return has_ground(section->block_head);
    for (const SectionBlock* m = section->nt_head; m != nullptr; m = m->next)
        if (has_ground(m->block_head)) return true;
    return false;
}

/// Whether the second one keeps its kind and place, and the first one joins it.
bool second_keeps(const SectionBlock* a, const SectionBlock* b) {
    const auto is_picture = [](const SectionBlock* s) { return s->kind == kPicture; };
    for (bool (*leads)(const SectionBlock*) : {+picture_with_ground, +is_halftone, +is_picture}) {
        if (leads(a)) return false;
        if (leads(b)) return true;
    }
    return false;
}

bool one_picture(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    if (!if_bs_rect_overlap(*a, *b) || (stroke_picture(a) && stroke_picture(b))) return false;
    Rect whole;
    combine_rect(*a, *b, &whole);
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, whole))
            return dist_pic_pic(a, b, settings.HSPOINTI - 1) < settings.HSPOINTI;
    return true;
}

/// Answers the group that holds both.
SectionBlock* join(SectionBlock* keeper, SectionBlock* other, SectionBlock* container) {
    SectionBlock* group = get_dummy_level(container, keeper);
    remove_section(container->nontexts(), other);
    if (!(other->sflags & kDummyGroup))
        return join_group(container, group, other, GroupRole::kMember);
    for (SectionBlock* m = other->nt_head; m != nullptr; m = m->next)
        m->kind = group->kind;
    append_list(group->nontexts(), other->nontexts());
    append_list(group->texts(), other->texts());
    compare_erect(*other, *group);
    return group;
}

void join_overlapping(SectionBlock* container) {
    SectionArray pictures(container->nt_head, is_pictorial);
    for (SectionBlock*& a : pictures)
        for (SectionBlock*& b : pictures) {
            if (a == nullptr) break;
            if (b == nullptr || a == b || !one_picture(a, b, container)) continue;
            const bool b_keeps = second_keeps(a, b);
            SectionBlock*& keeper = b_keeps ? b : a;
            SectionBlock*& other = b_keeps ? a : b;
            keeper = join(keeper, other, container);
            other = nullptr;
        }
}

// ---- noise and rules

void drop_tiny_noise(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (s->kind == kNoise && s->height <= settings.C_SIZE && s->width <= settings.C_SIZE)
            remove_section(container->nontexts(), s);
    }
}

bool rule_with_text(const SectionBlock* section) {
    const RectBlock* block = section->block_head;
    return (section->kind & (kHorizontalRule | kVerticalRule)) && block != nullptr &&
           block->text_head != nullptr && block->nt_head == nullptr && !stays_apart(section);
}

SectionBlock* picture_touched_by(const SectionBlock* rule, const SectionBlock* container) {
    const int reach = settings.HSPOINTI;
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (is_pictorial(s) && !(s->sflags & kStrokeSection) && if_bs_rect_overlap(*s, *rule) &&
            dist_blk_picsec(s, rule->block_head, reach) <= reach)
            return s;
    return nullptr;
}

void join_rules_with_text(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        SectionBlock* picture = rule_with_text(s) ? picture_touched_by(s, container) : nullptr;
        SectionBlock* group = picture != nullptr ? get_dummy_level(container, picture) : nullptr;
        next = s->next;  // the group, where the picture stood next
        if (group == nullptr) continue;
        remove_section(container->nontexts(), s);
        join_group(container, group, s, GroupRole::kMember);
    }
}

}  // namespace

void final_piccombine(SectionBlock* container) {
    release_lone_blocks(container);
    join_overlapping(container);
    drop_tiny_noise(container);
    join_rules_with_text(container);
}

}  // namespace nuv::layout
