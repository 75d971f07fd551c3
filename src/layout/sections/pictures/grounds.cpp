// Which grounds inside pictures are worth keeping: those where text was found.
//
// The grounds of a picture were sectioned like small pages. What they hold leaves the tree with
// them, for without text it is a part of the picture.
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"

namespace nuv::layout {
namespace {

/// Visits the section if it holds grounds, or the members of a dummy group that do.
template <class Visit>
void each_holder(SectionBlock* section, Visit visit) {
    if (holds_grounds(section)) return visit(section);
    if (!(section->sflags & kDummyGroup)) return;
    for (SectionBlock* m = section->nt_head; m != nullptr; m = m->next)
        if (holds_grounds(m)) visit(m);
}

bool text_inside(const SectionBlock* ground);

bool text_in_grounds(const SectionBlock* holder) {
    for (const SectionBlock* g = holder->nt_head; g != nullptr; g = g->next)
        if (text_inside(g)) return true;
    return false;
}

/// Whether there is text in the ground, or in the grounds below it.
bool text_inside(const SectionBlock* ground) {
    if (ground->text_head != nullptr) return true;
    for (const SectionBlock* s = ground->nt_head; s != nullptr; s = s->next) {
        if (s->text_head != nullptr) return true;
        if (holds_grounds(s)) {
            if (text_in_grounds(s)) return true;
            continue;
        }
        for (const SectionBlock* inner = s->nt_head; inner != nullptr; inner = inner->next)
            if (holds_grounds(inner) && text_in_grounds(inner)) return true;
    }
    return false;
}

void drop_empty_grounds(SectionBlock* halftone) {
    for (SectionBlock *g = halftone->nt_head, *next; g != nullptr; g = next) {
        next = g->next;
        if (!text_inside(g)) remove_section(halftone->nontexts(), g);
    }
}

/// Calls a pass for all grounds of a section.
void descend(SectionBlock* section, void (*pass)(SectionBlock*)) {
    each_holder(section, [&](SectionBlock* holder) {
        for (SectionBlock* g = holder->nt_head; g != nullptr; g = g->next)
            pass(g);
    });
}

}  // namespace

void check_nt_of_hpic(SectionBlock* section) {
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        if (s->kind == kHalftone) each_holder(s, drop_empty_grounds);
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        if (s->kind != kHalftone) descend(s, check_nt_of_hpic);
}

void check_nt_of_pic(SectionBlock* section) {
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next) {
        if (s->kind != kPicture) continue;
        bool text = false;
        each_holder(s, [&](SectionBlock* holder) { text = text || text_in_grounds(holder); });
        if (!text) each_holder(s, [](SectionBlock* h) { h->nt_head = h->nt_tail = nullptr; });
    }
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        descend(s, check_nt_of_pic);
}

// Pictures in the only ground that holds anything, and no text, are parts of the picture around.
void detect_pic_inside_pic(SectionBlock* picture) {
    if (!holds_grounds(picture)) return;
    SectionBlock* filled = nullptr;
    for (SectionBlock* g = picture->nt_head; g != nullptr; g = g->next) {
        if (g->nt_head == nullptr || g->text_head != nullptr) continue;
        if (filled != nullptr) return;
        filled = g;
    }
    if (filled == nullptr) return;

    ErectRect contents = *filled->nt_head;
    for (const SectionBlock* s = filled->nt_head; s != nullptr; s = s->next) {
        if (s->kind != kHalftone && !(s->kind & kPicture)) return;
        compare_rect_erect(*s, contents);
    }
    if (if_bs_rect_overlap(contents, *filled)) filled->nt_head = filled->nt_tail = nullptr;
}

}  // namespace nuv::layout
