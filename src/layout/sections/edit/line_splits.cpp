// Splitting text sections between their lines: at rules that cross them, and where they leave a
// picture.
//
// The lines beyond the split become a section right behind the first one, so that a walk over the
// container comes to them next. Neither side is ever left empty.
#include "layout/nodes/lists.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// Moves the lines that are `beyond` to a new section, which it answers; null when either side
/// would stay empty.
template <class Beyond>
SectionBlock* split_lines(SectionBlock* section, SectionBlock* container, Beyond beyond) {
    int moving = 0, staying = 0;
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        beyond(line) ? moving++ : staying++;
    if (moving == 0 || staying == 0) return nullptr;

    SectionBlock* other = bm_sectionblock();
    for (TextLine *line = section->line_head, *next; line != nullptr; line = next) {
        next = line->next;
        if (!beyond(line)) continue;
        remove_line_from_sec(line, section);
        if (section->dir == kVertical)
            add_vline_to_section(other, line);
        else
            add_hline_to_section(other, line);
    }
    section->tags = 0;
    reconfigure_sec_of_line(section);
    reconfigure_sec_of_line(other);
    other->dir = section->dir;
    insert_node_after(container->texts(), other, section);
    return other;
}

// ---- rules

/// Splits at a rule of the writing's own direction, unless it lies at the edge of the section.
void split_at_rule(SectionBlock* section, const SectionBlock* rule, SectionBlock* container) {
    const bool vertical = section->dir == kVertical;
    const Axis axis = vertical ? kColumns : kRows;
    const int margin = vertical ? settings.HSPOINTI : settings.VSPOINTI;
    const int start = (*rule).*axis.first - margin;
    if ((*rule).*axis.last + margin > (*section).*axis.last || (*section).*axis.first > start)
        return;
    split_lines(section, container,
                [&](const TextLine* line) { return (*line).*axis.first > start; });
}

// ---- pictures

/// Splits off the lines above a picture or, where all but the first lie below it, those below.
SectionBlock* split_clear_lines(const SectionBlock* picture, SectionBlock* section,
                                SectionBlock* container) {
    const TextLine *first = section->line_head, *last = section->line_tail;
    if (section->dir != kHorizontal || first == last) return nullptr;
    if (last->prev->y1 < picture->y0)
        return split_lines(section, container, [&](const TextLine* line) {
            return line != last && line->y1 < picture->y0;
        });
    if (first->next->y0 > picture->y1)
        return split_lines(section, container, [&](const TextLine* line) {
            return line != first && line->y0 > picture->y1;
        });
    return nullptr;
}

bool large(const SectionBlock* section) {
    return section->height > settings.MAXFONT_VRI15 && section->width > settings.MAXFONT_HRI15;
}

bool touches_content(const SectionBlock* picture, const SectionBlock* section) {
    return dist_pic_sec(picture, section, 1) <= 1;
}

/// Whether the picture is longer than the text along its lines, and covers most of them.
bool spans_text(const SectionBlock* picture, SectionBlock* section) {
    constexpr int kOfOneLine = 5000, kOfSeveral = 8000;
    const Axis axis = section->dir == kHorizontal ? kColumns : kRows;
    if (axis.length(*section) > axis.length(*picture)) return false;
    if (section->kind != kText) return true;
    section->line_count = static_cast<uint16_t>(line_of(section));
    const int covered = cover_range((*section).*axis.first, (*section).*axis.last,
                                    (*picture).*axis.first, (*picture).*axis.last);
    return covered >= (section->line_count < 2 ? kOfOneLine : kOfSeveral);
}

}  // namespace

void split_secline_by_line(SectionBlock* container) {
    for (const SectionBlock* rule = container->nt_head; rule != nullptr; rule = rule->next) {
        if (rule->kind != kHorizontalRule && rule->kind != kVerticalRule) continue;
        const int direction = rule->kind == kHorizontalRule ? kHorizontal : kVertical;
        for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
            if (s->dir == direction && s->line_head != s->line_tail &&
                if_bs_rect_overlap(*s, *rule))
                split_at_rule(s, rule, container);
    }
}

int split_secline_by_pic(SectionBlock* picture, SectionBlock* section, SectionBlock* container) {
    Rect whole = *section;
    whole.y0++;
    whole.y1--;
    if (SectionBlock* clear = split_clear_lines(picture, section, container)) {
        if (!large(section) && touches_content(picture, section)) return 0;
        if (!if_touch_picimage(picture, whole)) combine_section(section, clear, container);
        return 1;
    }
    if (large(section)) return 1;
    if (section->dir != kUndecided && !spans_text(picture, section)) return 1;
    return !touches_content(picture, section);
}

}  // namespace nuv::layout
