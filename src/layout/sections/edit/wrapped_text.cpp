// Text that wraps around a picture, or into a corner of its ground.
//
// Its rectangle covers something that is not its own. Such a section is cut into runs of lines
// whose own rectangles stay clear, as far as they can.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

bool overlap_neighbor(const Rect& rect, const SectionBlock* container) {
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, rect) && area_interfere(rect, s)) return true;
    return container->kind == kGround && if_bs_rect_overlap(*container, rect) &&
           whitearea_interfere(rect, container);
}

/// Moves lines into a section of their own in front of the one they come from.
void split_off(SectionBlock* text, TextLine* const* first, TextLine* const* end) {
    SectionBlock* section = bm_sectionblock();
    for (; first != end; first++) {
        remove_line_from_sec(*first, text);
        if (text->dir == kHorizontal)
            add_hline_to_section(section, *first);
        else
            add_vline_to_section(section, *first);
    }
    reconfigure_sec_of_line(section);
    count_set_line(section);
    section->dir = text->dir;
    section->sflags = text->sflags & kCaption;
    section->parent = text->parent;
    insert_node_before(text->parent->texts(), section, text);
}

/// Whether a line continues a run of two or more.
bool continues(const TextLine* line, const Rect& run, int direction) {
    return direction == kHorizontal ? kRows.overlap(*line, run) >= kHalf
                                    : if_bs_rect_overlap(*line, run) != 0;
}

void split_lines(SectionBlock* text, TextLine** lines, int count, const SectionBlock* container) {
    const int last = count - 1;
    int start = 0, at = 0;  // the run goes from `start` up to, not including, `at`
    ErectRect run = *lines[0];
    while (start < last && at < count) {
        const bool single = start == at;
        if (single) {
            run = *lines[start];
            if (if_bs_rect_overlap(*lines[start], *lines[start + 1])) at++;
        }
        const bool joined = single ? at > start : continues(lines[at], run, text->dir);
        if (joined && at == last) break;
        compare_rect(*lines[at], run);
        if (joined || !overlap_neighbor(run, container)) {
            at++;
            continue;
        }
        if (single) at++;  // a line that is in the way itself goes alone
        split_off(text, lines + start, lines + at);
        start = at;
    }
    if (start == 0) return;
    text->tags = 0;
    reconfigure_sec_of_line(text);
    count_set_line(text);
}

}  // namespace

void split_text_nonrect(SectionBlock* container) {
    int count, longest = 0;
    SectionBlock** texts = get_all_text(container, &count);
    for (int i = 0; i < count; i++) {
        texts[i]->overlap = overlap_neighbor(*texts[i], container);
        if (texts[i]->overlap) longest = std::max(longest, count_nodes(texts[i]->line_head));
    }
    if (longest < 2) return;
    Scratch<TextLine*> lines(longest);
    for (int i = 0; i < count; i++) {
        if (!texts[i]->overlap) continue;
        int n = 0;
        for (TextLine* line = texts[i]->line_head; line != nullptr; line = line->next)
            lines[n++] = line;
        if (n > 1) split_lines(texts[i], lines, n, container);
    }
}

}  // namespace nuv::layout
