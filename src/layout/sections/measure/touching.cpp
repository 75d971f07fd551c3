// Who stands in the way of a merge: the first other section that meets the rectangle around two.
//
// Text sections are asked before the non-text ones, among which titles count as text.
#include <algorithm>

#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

Rect around(const SectionBlock* a, const SectionBlock* b) {
    Rect whole;
    combine_rect(*a, *b, &whole);
    return whole;
}

/// The first section of the list, other than a and b, that meets the area and passes the test.
template <class Counts>
SectionBlock* first_in(SectionBlock* head, const SectionBlock* a, const SectionBlock* b,
                       const Rect& area, Counts counts) {
    for (SectionBlock* s = head; s != nullptr; s = s->next)
        if (s != a && s != b && if_bs_rect_overlap(*s, area) && counts(s)) return s;
    return nullptr;
}

/// The same over the container's text, which may be at hand.
template <class Counts>
SectionBlock* first_text(const SectionBlock* container, const TextFinder* texts,
                         const SectionBlock* a, const SectionBlock* b, const Rect& area,
                         Counts counts) {
    if (texts == nullptr) return first_in(container->text_head, a, b, area, counts);
    for (int i = 0; (i = texts->meeting(area, i)) < texts->count(); i++) {
        SectionBlock* s = (*texts)[i];
        if (s != a && s != b && counts(s)) return s;
    }
    return nullptr;
}

bool is_title(const SectionBlock* section) {
    return section->kind == kTitle;
}

/// A text section that passes the test, else any title.
template <class Counts>
SectionBlock* text_or_title(const SectionBlock* a, const SectionBlock* b,
                            const SectionBlock* container, const TextFinder* texts, Counts counts) {
    const Rect area = around(a, b);
    SectionBlock* text = first_text(container, texts, a, b, area, counts);
    return text != nullptr ? text : first_in(container->nt_head, a, b, area, is_title);
}

/// A text section or title that reaches out of the area along the axis.
SectionBlock* reaching_out(const SectionBlock* a, const SectionBlock* b,
                           const SectionBlock* container, const TextFinder* texts, Axis axis,
                           int margin) {
    const Rect area = around(a, b);
    const auto reaches = [&](const SectionBlock* s) {
        return (*s).*axis.first < area.*axis.first - margin ||
               (*s).*axis.last > area.*axis.last + margin;
    };
    SectionBlock* text = first_text(container, texts, a, b, area, reaches);
    if (text != nullptr) return text;
    return first_in(container->nt_head, a, b, area,
                    [&](const SectionBlock* s) { return is_title(s) && reaches(s); });
}

/// Whether text in the area of two lies between them, rather than just touching its edge. `across`
/// is the axis across their writing.
bool truly_between(const SectionBlock* text, const SectionBlock* a, const SectionBlock* b,
                   const Rect& area, Axis along, Axis across, int margin) {
    int16_t first, last;
    interact_field((*text).*across.first, (*text).*across.last, area.*across.first,
                   area.*across.last, &first, &last);
    const bool inside =
        (*text).*across.first >= area.*across.first && (*text).*across.last <= area.*across.last;
    return last - first > margin || inside || !along.meet(*text, *a) || !along.meet(*text, *b);
}

// ---- what stands in the room between two

/// Whether the ink of a title or candidate lies in the rectangle. Its lines are not examined.
bool area_interfere_text(const Rect& rect, const RectBlock* first) {
    for (const RectBlock* b = first; b != nullptr; b = b->next)
        if (b->flags & kContainer ? area_interfere_text(rect, b->text_head) : run_hits(b, rect))
            return true;
    return false;
}

/// Whether anything stands in the rectangle: text by its own rectangle, the rest by its ink.
/// `counts` tells which sections matter.
template <class Counts>
bool occupied(const Rect& rect, const SectionBlock* container, Counts counts) {
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, rect) && counts(s)) return true;
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (!if_bs_rect_overlap(*s, rect) || !counts(s)) continue;
        if (s->kind & kText ? area_interfere_text(rect, s->block_head)
                            : area_interfere(rect, s) != 0)
            return true;
    }
    return false;
}

}  // namespace

SectionBlock* touch_other_sec(const SectionBlock* a, const SectionBlock* b,
                              const SectionBlock* container, const TextFinder* texts) {
    return text_or_title(a, b, container, texts, [](const SectionBlock*) { return true; });
}

SectionBlock* touch_other_hvsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container, const TextFinder* texts) {
    return text_or_title(a, b, container, texts,
                         [](const SectionBlock* s) { return s->dir != kUndecided; });
}

SectionBlock* touch_other_sec2(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts) {
    const Rect area = around(a, b);
    const bool horizontal = a->dir == kHorizontal || b->dir == kHorizontal;
    const bool vertical = a->dir == kVertical || b->dir == kVertical;
    return text_or_title(a, b, container, texts, [&](const SectionBlock* s) {
        if (horizontal) return truly_between(s, a, b, area, kColumns, kRows, settings.VSPOINTI);
        return vertical && truly_between(s, a, b, area, kRows, kColumns, settings.HSPOINTI);
    });
}

SectionBlock* touch_other_bigsec(const SectionBlock* a, const SectionBlock* b,
                                 const SectionBlock* container) {
    const Rect area = around(a, b);
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        test_text_size(s);  // of the two as well: later passes read it
        if (s != a && s != b && (s->tags & kLarge) && if_bs_rect_overlap(*s, area)) return s;
    }
    return first_in(container->nt_head, a, b, area,
                    [](const SectionBlock* s) { return (s->kind & kTitleBit) != 0; });
}

SectionBlock* touch_sec_vrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts) {
    return reaching_out(a, b, container, texts, kRows, settings.VSPOINTI);
}
SectionBlock* touch_sec_hrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container, const TextFinder* texts) {
    return reaching_out(a, b, container, texts, kColumns, settings.HSPOINTI);
}

SectionBlock* touch_other_ntsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container, int* real) {
    const Rect area = around(a, b);
    SectionBlock* touched = first_in(container->nt_head, a, b, area, [&](const SectionBlock* s) {
        const bool picture = s->kind == kPicture || (s->kind & kHalftone);
        return !picture || if_touch_picimage(s, area);
    });
    *real = touched != nullptr;
    if (touched != nullptr) return touched;
    return first_in(container->nt_head, a, b, area,
                    [&](const SectionBlock* s) { return !if_bs_rect_within(area, *s); });
}

int touch_other_text(const SectionBlock* section, const SectionBlock* container) {
    return first_in(container->text_head, section, nullptr, *section,
                    [](const SectionBlock*) { return true; }) != nullptr;
}

bool text_between(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    const int left = std::min(a->x1, b->x1), right = std::max(a->x0, b->x0);
    const int top = std::max(a->y0, b->y0), bottom = std::min(a->y1, b->y1);
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s != a && s != b && s->y0 <= bottom && s->y1 >= top && s->x0 <= right && s->x1 >= left)
            return true;
    return false;
}

int if_touch_picimage(const SectionBlock* section, const Rect& rect) {
    return kRows.meet(*section, rect) && area_interfere(rect, section);
}

int touch_sec(int direction, const SectionBlock* a, const SectionBlock* b,
              const SectionBlock* container) {
    const Axis& along = direction == kHorizontal ? kColumns : kRows;
    Rect area;
    combine_rect(*a, *b, &area);
    Rect gap = area;
    gap.*along.first = static_cast<int16_t>(std::min((*a).*along.last, (*b).*along.last) + 1);
    gap.*along.last = static_cast<int16_t>(std::max((*a).*along.first, (*b).*along.first) - 1);
    if (along.length(gap) > 0 && occupied(gap, container, [](const SectionBlock*) { return true; }))
        return 1;
    // What overlaps one of the two belongs to it rather than between them.
    return occupied(area, container, [&](const SectionBlock* s) {
        return s != a && s != b && !if_bs_rect_overlap(*s, *a) && !if_bs_rect_overlap(*s, *b);
    });
}

}  // namespace nuv::layout
