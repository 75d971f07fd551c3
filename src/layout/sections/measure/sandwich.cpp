// Whether a small text lies between two others of its own writing direction, as the short line in a
// paragraph does.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// Walks up the list. A text that ends above the top of the one before it hides all that follow.
bool text_above(const SectionBlock* section, const SectionBlock* container) {
    int top = container->y0;
    for (const SectionBlock* s = section->prev; s != nullptr; s = s->prev) {
        if (s->dir != kHorizontal || s->y1 <= section->y0 - settings.C_SIZE ||
            !kColumns.meet(*s, *section))
            continue;
        if (s->y1 < top) return false;
        top = s->y0;
        if (kColumns.overlap(*s, *section) >= kHalf) return true;
    }
    return false;
}

bool text_below(const SectionBlock* section) {
    for (const SectionBlock* s = section->next; s != nullptr; s = s->next) {
        if (s->dir != kHorizontal) continue;
        if (s->y0 >= section->y1 + settings.C_SIZE) return false;
        if (kColumns.overlap(*s, *section) >= kHalf) return true;
    }
    return false;
}

bool text_on_both_sides(const SectionBlock* section) {
    bool left = false, right = false;
    const auto look_at = [&](const SectionBlock* s) {
        if (s->x0 < section->x1 + settings.C_SIZE && section->x0 - settings.C_SIZE < s->x1 &&
            kRows.overlap(*s, *section) >= kHalf)
            (s->x0 < section->x0 ? left : right) = true;
    };
    for (const SectionBlock* s = section->prev; s != nullptr; s = s->prev)
        if (s->dir == kVertical && s->y1 > section->y0) look_at(s);
    for (const SectionBlock* s = section->next; s != nullptr; s = s->next) {
        if (s->dir != kVertical) continue;
        if (s->y0 >= section->y1) break;
        look_at(s);
    }
    return left && right;
}

}  // namespace

int sandwiched_by_tsec(const SectionBlock* section, const SectionBlock* container) {
    if (section->dir == kHorizontal) return text_above(section, container) && text_below(section);
    return section->dir == kVertical && text_on_both_sides(section);
}

}  // namespace nuv::layout
