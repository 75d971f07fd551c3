// Putting right what growing got wrong on crowded or slightly skewed text.
//
// On such pages the rectangles of neighbouring sections overlap: a white river parts a justified
// paragraph into pieces that interlock, and a slant lets the end of one column dip into the next.
// Pieces with nothing foreign between them are merged, and so are titles with the text they lie on.
// What must stay apart and still overlaps is cut into single lines, which are then combined anew,
// column by column, in the prevailing writing direction first.
#include <algorithm>

#include "layout/lines/text_lines.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

bool overlap(const SectionBlock* a, const SectionBlock* b) {
    return a != nullptr && b != nullptr && a != b && if_bs_rect_overlap(*a, *b);
}

// ---- text on text

/// Whether the two are pieces of one text, with nothing foreign among them. Titles and rules that
/// go with text don't count as foreign.
///
/// A column that narrows beside an abstract or a quote covers it with its rectangle, though the
/// outlines keep apart. Joined, the two would reach into the next column and take that as well, up
/// to the whole page. So the outlines must be near each other too, even those of undecided pieces:
/// a loose comma of the abstract is enough to draw the column over it.
bool may_merge(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    constexpr int kGoesWithText = kTitleBit | kMaterialBefore | kMaterialAfter;
    if (dist_tsec_tsec(a, b) > settings.C_SIZE15) return false;
    int real;
    const SectionBlock* other = touch_other_ntsec(a, b, container, &real);
    return other == nullptr || a->dir == kUndecided || b->dir == kUndecided ||
           (other->kind & kGoesWithText);
}

/// Merges until nothing changes, as a grown section may reach others.
void combine_overlap_text(SectionArray& texts, SectionBlock* container) {
    TextFinder places;
    for (SectionBlock* section : texts)
        places.add(section);
    bool merged;
    do {
        merged = false;
        for (int i = 0; i < texts.count(); i++) {
            SectionBlock* a = texts[i];
            if (a == nullptr) continue;
            for (int k = places.meeting(*a, 0); k < texts.count(); k = places.meeting(*a, k + 1)) {
                if (k == i || !may_merge(a, texts[k], container)) continue;
                combine_section(a, texts[k], container);
                texts[k] = nullptr;
                places.drop(k);
                places.moved(i);
                merged = true;
            }
        }
    } while (merged);
}

/// Leaves the section its first line; the others become sections at the end of the text list.
void split_to_lines(SectionBlock* section, SectionBlock* container) {
    if (section->line_head == section->line_tail) return;
    while (TextLine* line = section->line_head->next) {
        remove_line_from_sec(line, section);
        SectionBlock* single = bm_sectionblock();
        if (section->dir == kVertical)
            add_vline_to_section(single, line);
        else
            add_hline_to_section(single, line);
        reconfigure_sec_of_line(single);
        single->dir = section->dir;
        add_section(container->texts(), single);
    }
    section->tags = 0;
    reconfigure_sec_of_line(section);
}

/// The new sections are compared in their turn.
void split_overlap_text(SectionBlock* container) {
    TextFinder texts(container->text_head);
    for (int i = 0; i < texts.count(); i++) {
        SectionBlock* a = texts[i];
        for (int k = texts.meeting(*a, 0); k < texts.count(); k = texts.meeting(*a, k + 1)) {
            SectionBlock* b = texts[k];
            if (k == i || (one_line(a) && one_line(b))) continue;
            split_to_lines(a, container);
            split_to_lines(b, container);
            texts.load(container->text_head);
        }
    }
}

void resolve_overlaps(SectionBlock* container) {
    SectionArray texts(container->text_head);
    combine_overlap_text(texts, container);
}

// ---- titles on text

/// A title joins the first text of several lines that it lies on, single lines join the title.
/// Answers whether the title is gone.
bool join_title_and_text(SectionBlock* title, SectionArray& texts, SectionBlock* container) {
    for (SectionBlock*& text : texts) {
        if (!overlap(title, text)) continue;
        if (line_of(text) != 1) {
            put_sec_into_secline(title, text, container);
            return true;
        }
        put_secline_into_sec(text, title, container);
        text = nullptr;
    }
    return false;
}

void combine_titles(SectionArray& texts, SectionBlock* container) {
    SectionArray titles(container->nt_head,
                        [](const SectionBlock* s) { return (s->kind & kTitleBit) != 0; });
    for (SectionBlock*& title : titles) {
        if (title == nullptr) continue;
        if (join_title_and_text(title, texts, container)) {
            title = nullptr;
            continue;
        }
        for (SectionBlock*& other : titles) {
            if (!overlap(title, other)) continue;
            allblk_from_sec_to_sec(other, title, container);
            other = nullptr;
        }
    }
}

// ---- columns

void combine_columns(SectionBlock* container) {
    int horizontal = 0, vertical = 0;
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        horizontal += s->dir == kHorizontal;
        vertical += s->dir == kVertical;
    }
    if (horizontal < vertical) {
        combine_v_littleskew(container);
        combine_h_littleskew(container);
    } else {
        combine_h_littleskew(container);
        combine_v_littleskew(container);
    }
}

/// Whether the gap meets the space between two sections along one axis and spans both on the other.
bool separates(const LineGap& gap, const Rect& a, const Rect& b, Axis along, Axis across) {
    const bool a_first = a.*along.first < b.*along.first;
    const Rect &first = a_first ? a : b, &second = a_first ? b : a;
    return first.*along.last <= gap.*along.last && gap.*along.first <= second.*along.first &&
           gap.*across.first <= std::min(a.*across.first, b.*across.first) &&
           std::max(a.*across.last, b.*across.last) <= gap.*across.last;
}

}  // namespace

void combine_littleskew(SectionBlock* container) {
    if (container->text_head == nullptr) return;
    {
        SectionArray texts(container->text_head);
        combine_overlap_text(texts, container);
        combine_titles(texts, container);
    }
    combine_littleline(container);
    split_overlap_text(container);
    if (settings.DOCUMENT_T == kDecidedPerSection) convert_vtext_to_htext(container);
    combine_columns(container);
    resolve_overlaps(container);
    split_overlap_text(container);
}

int line_gap_between(int direction, const SectionBlock* a, const SectionBlock* b,
                     const SectionBlock* container) {
    if (direction != 0 && direction != 1) return 0;
    const Axis along = direction == 1 ? kColumns : kRows;
    const Axis across = direction == 1 ? kRows : kColumns;
    for (const LineGap* gap = container->block_head->gap_head; gap != nullptr; gap = gap->next)
        if (gap->kind == direction && separates(*gap, *a, *b, along, across)) return 1;
    return 0;
}

}  // namespace nuv::layout
