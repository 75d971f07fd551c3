// All text that belongs to a container, with the captions that its pictures, tables and frames
// hold.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

bool is_caption(const SectionBlock* section) {
    return section != nullptr && (section->sflags & kCaption);
}

/// Visits every text section with its holder. The captions of a table stand at the end of its list,
/// those of a frame at the start.
template <class Visit>
void each_text(SectionBlock* container, Visit visit) {
    const auto all = [&](SectionBlock* holder) {
        for (SectionBlock* t = holder->text_head; t != nullptr; t = t->next)
            visit(t, holder);
    };
    all(container);
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (s->sflags & kDummyGroup)
            all(s);
        else if (s->kind == kTable)
            for (SectionBlock* t = s->text_tail; is_caption(t); t = t->prev)
                visit(t, s);
        else if (s->kind == kFrame)
            for (SectionBlock* t = s->text_head; is_caption(t); t = t->next)
                visit(t, s);
    }
}

}  // namespace

SectionBlock** get_all_text(SectionBlock* container, int* count) {
    *count = 0;
    each_text(container, [&](SectionBlock*, SectionBlock*) { ++*count; });
    SectionBlock** array = bm_new<SectionBlock*>(*count);
    int i = 0;
    each_text(container, [&](SectionBlock* text, SectionBlock* holder) {
        text->parent = holder;
        array[i++] = text;
    });
    return array;
}

}  // namespace nuv::layout
