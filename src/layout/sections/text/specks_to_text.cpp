// Isolated pixels and lone specks go back into the text that they lie in.
//
// Dots of an i, full stops and accents are a single pixel on the reduced map, or a speck that no
// text seemed to need when it was looked at. Now that the texts are whole each one joins the line,
// or the section, around it. Those outside all text stay out.
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

constexpr int kTaken = -1;  // the x of a dot that has found its line

// ---- pixels

/// A dot may lie a character to the right of a row's last block, or below a column's.
bool surrounds(const SectionBlock* text, const SingleDot* dot) {
    const auto reaches = [](RunPair span, int at) {
        return span.start <= at && at < span.end + settings.C_SIZE;
    };
    return text->line_head != nullptr && dot->y <= text->y1 && text->x0 <= dot->x &&
           dot->x <= text->x1 && reaches(col_span(text, dot->x), dot->y) &&
           reaches(row_span(text, dot->y), dot->x);
}

/// The first of the nearest lines; the lines come in order, so the search ends when they recede.
TextLine* nearest_line(const SectionBlock* text, const Rect& dot) {
    const Axis across = text->dir == kVertical ? kColumns : kRows;
    TextLine* nearest = nullptr;
    int best = across.length(*text);
    for (TextLine* line = text->line_head; line != nullptr; line = line->next) {
        const int distance = across.distance(*line, dot);
        if (distance > best) break;
        if (distance == best) continue;
        best = distance;
        nearest = line;
    }
    return nearest;
}

RectBlock* pixel_block(const SingleDot* dot) {
    RectBlock* b = bm_block_rect();
    copy_rect_erect(Rect{dot->x, dot->x, dot->y, dot->y}, *b);
    b->trace_x = dot->x;
    b->trace_y = dot->y;
    b->pixels = 1;
    b->density = 100;
    b->flags = kOutlineStored;
    b->runs = full_runs(*b);
    return b;
}

/// The section's outline grows to the right and downward only.
void reach_to(SectionBlock* text, const SingleDot* dot) {
    const auto extend = [](SectionProfile* profile, int entry, int16_t to) {
        if (profile == nullptr || entry >= profile->used) return;
        int16_t& end = profile->entries()[entry].end;
        end = std::max(end, to);
    };
    extend(text->row_profile, dot->y - text->y0, dot->x);
    extend(text->col_profile, dot->x - text->x0, dot->y);
}

bool place(SingleDot* dot, SectionBlock* text) {
    if (!surrounds(text, dot)) return false;
    TextLine* line = nearest_line(text, Rect{dot->x, dot->x, dot->y, dot->y});
    if (line == nullptr) return false;
    RectBlock* pixel = pixel_block(dot);
    append_node(line->blocks(), pixel);
    compare_rect_erect(*pixel, *line);
    reach_to(text, dot);
    dot->x = kTaken;
    return true;
}

}  // namespace

void single_pixel_to_text(SectionBlock* container) {
    SectionArray texts(container->text_head);
    const int count = texts.count();
    sort_y_sec(texts.begin(), count);
    int start = 0;  // dots come from top to bottom: each goes on where the one before it ended
    for (SingleDot* dot = settings.first_single; dot != nullptr; dot = dot->next) {
        if (dot->x == kTaken) continue;
        for (int i = start; i < count && texts[i]->y0 <= dot->y; i++) {
            start = i;
            if (place(dot, texts[i])) break;
        }
    }
}

void smalliso_to_text(SectionBlock* container) {
    if (sectioning.first_del == nullptr) return;
    SectionArray texts(container->text_head);
    sort_y_sec(texts.begin(), texts.count());
    for (SectionBlock *speck = sectioning.first_del, *next; speck != nullptr; speck = next) {
        next = speck->next;
        for (SectionBlock* text : texts) {
            if (text->y0 > speck->y1) break;
            if (!if_bs_rect_overlap(*text, *speck)) continue;
            // Merging moves lines, and this one may have been set aside before there were any.
            if (speck->line_head == nullptr) build_lines_anew(speck);
            unlink_node(List<SectionBlock>{sectioning.first_del, sectioning.current_del}, speck);
            add_section(container->texts(), speck);
            combine_section(text, speck, container);
            break;
        }
    }
}

}  // namespace nuv::layout
