// Putting a container's pictures in order once its text has been joined.
//
// Small pictures and specks on a text belong to it. A title printed on a halftone is a part of the
// picture, unless it reads well and stands among text. A candidate that is mostly covered by a
// picture or a title goes with it, and what is still a candidate at the end is a picture.
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/section_array.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

// ---- on text

/// Whether the section, whose rectangle lies inside the text, is a part of it by size and ink.
bool part_of_text(const SectionBlock* section, const SectionBlock* text) {
    const int size = settings.C_SIZE15;
    if (is_picture(section) && section->height > size && section->width > size) return false;
    return dist_pic_sec(section, text, 0) == 0;
}

void take_specks(SectionBlock* text, SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        const bool wanted = is_picture(s) || s->kind == kNoise;
        if (!wanted || (s->sflags & kDummyGroup) || !if_bs_rect_within(*s, *text)) continue;
        if (!part_of_text(s, text)) continue;
        if (s->kind == kNoise) break_block_from_sec(s);
        put_sec_into_secline(s, text, container);
    }
}

// ---- pairs of non-text sections

/// Hands each entry to `join` together with every other one, in order. `join` clears the entry that
/// it takes away.
template <class Join>
void for_each_pair(SectionArray& sections, Join join) {
    for (SectionBlock*& a : sections)
        for (SectionBlock*& b : sections) {
            if (a == nullptr) break;
            if (b != nullptr && a != b) join(a, b);
        }
}

/// Makes the section a part of the picture's dummy group, which takes the picture's entry.
void join_picture(SectionBlock*& section, SectionBlock*& picture, SectionBlock* container) {
    remove_section(container->nontexts(), section);
    picture = join_group(container, picture, section, GroupRole::kMember);
    section = nullptr;
}

void combine_title_hpic(SectionBlock* container) {
    SectionArray sections(container->nt_head, [](const SectionBlock* s) {
        return s->kind == kHalftone || s->kind == kTitle;
    });
    for_each_pair(sections, [&](SectionBlock*& a, SectionBlock*& b) {
        if (a->kind == b->kind) return;
        SectionBlock*& title = a->kind == kTitle ? a : b;
        SectionBlock*& picture = a->kind == kTitle ? b : a;
        if (!if_bs_rect_within(*title, *picture)) return;
        if (good_textsec(title) && touch_other_bigsec(title, picture, container)) return;
        bundle_block_in_sec(title);
        join_picture(title, picture, container);
    });
}

bool mostly_covered(const SectionBlock* section, const SectionBlock* by) {
    uint16_t share[2];
    cover_rect(*section, *by, share);
    return (share[0] >= kHalf && share[1] > 0) || (share[1] > kHalf && share[0] > 0);
}

void combine_textpic(SectionBlock* container) {
    SectionArray sections(container->nt_head, [](const SectionBlock* s) {
        return !(s->kind & (kHorizontalRule | kVerticalRule | kFrame));
    });
    for_each_pair(sections, [&](SectionBlock*& a, SectionBlock*& b) {
        if ((a->kind == kCandidate) == (b->kind == kCandidate)) return;
        SectionBlock*& candidate = a->kind == kCandidate ? a : b;
        SectionBlock*& other = a->kind == kCandidate ? b : a;
        if (!mostly_covered(candidate, other)) return;
        if (other->kind & kText) {  // a title
            if (touch_other_sec(candidate, other, container)) return;
            allblk_from_sec_to_sec(candidate, other, container);
            candidate = nullptr;
        } else if ((other->kind & (kPicture | kHalftone)) &&
                   !touch_other_bigsec(candidate, other, container)) {
            join_picture(candidate, other, container);
        }
    });
}

}  // namespace

void combine_nontextsection(SectionBlock* container) {
    combine_text_title(container);
    for (SectionBlock* text = container->text_head; text != nullptr; text = text->next)
        take_specks(text, container);
    combine_title_hpic(container);
    combine_textpic(container);
}

void transform_tpic_to_pic(SectionBlock* container) {
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (!(s->kind & kCandidateBit)) continue;
        if (s->block_head != s->block_tail) bundle_block_in_sec(s);
        s->kind = kPicture;
    }
}

}  // namespace nuv::layout
