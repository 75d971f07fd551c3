// Headings of neighbouring columns that stand level.
//
// In large type the gutter between two columns is hardly wider than a word space, and each pass
// that joins titles may take the headings on both sides of it for one. Once all titles are joined,
// the columns below tell: each heading begins with its column or stands in the middle of it, and
// the gaps over the gutters are wider than all others. So a headline over several columns stays
// whole.
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

struct Heading {
    Rect rect;
    const SectionBlock* column;  // the text below
};

const SectionBlock* text_below(const Rect& letter, const SectionBlock* container) {
    const SectionBlock* nearest = nullptr;
    for (const SectionBlock* t = container->text_head; t != nullptr; t = t->next)
        if (!(t->kind & kTitleBit) && t->y0 > letter.y1 && kColumns.meet(*t, letter) &&
            (nearest == nullptr || t->y0 < nearest->y0))
            nearest = t;
    return nearest;
}

bool in_place(const Heading& heading) {
    const Rect &rect = heading.rect, &column = *heading.column;
    return std::abs(rect.x0 - column.x0) <= settings.HSPOINTI ||
           std::abs(kColumns.middle(rect) - kColumns.middle(column)) <= settings.HSPOINTI;
}

std::vector<Rect> letters_of(const SectionBlock* title) {
    std::vector<Rect> letters;
    for (const TextLine* line = title->line_head; line != nullptr; line = line->next)
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
            letters.push_back(*b);
    std::sort(letters.begin(), letters.end(),
              [](const Rect& a, const Rect& b) { return a.x0 < b.x0; });
    return letters;
}

/// The headings that a title consists of, from left to right; none where it is a single one.
std::vector<Heading> headings_of(const SectionBlock* title, const SectionBlock* container) {
    std::vector<Heading> headings;
    // Letters that touch have no gutter between them, so the narrowest space counts as 1.
    int widest_space = 1, narrowest_gutter = INT_MAX;
    for (const Rect& letter : letters_of(title)) {
        const SectionBlock* before = nullptr;
        if (!headings.empty()) {
            Heading& last = headings.back();
            const int gap = letter.x0 - last.rect.x1;
            if (letter.x1 <= last.column->x1 + settings.HSPOINTI) {
                widest_space = std::max(widest_space, gap);
                compare_rect(letter, last.rect);
                continue;
            }
            narrowest_gutter = std::min(narrowest_gutter, gap);
            before = last.column;
        }
        const SectionBlock* column = text_below(letter, container);
        if (column == nullptr || one_line(column)) return {};
        if (before != nullptr && (kColumns.meet(*before, *column) || !kRows.meet(*before, *column)))
            return {};
        headings.push_back({letter, column});
    }
    // Spaces of one line differ a little.
    const bool apart = headings.size() > 1 && 5 * narrowest_gutter >= 6 * widest_space &&
                       std::all_of(headings.begin(), headings.end(), in_place);
    return apart ? headings : std::vector<Heading>{};
}

/// Moves the letters from column `start` on to a title of their own.
void split_off(SectionBlock* title, int start, SectionBlock* container) {
    SectionBlock* other = bm_sectionblock();
    for (TextLine *line = title->line_head, *next_line; line != nullptr; line = next_line) {
        next_line = line->next;
        TextLine* rest = bm_new<TextLine>();
        for (RectBlock *b = line->first_block, *next; b != nullptr; b = next) {
            next = b->next;
            if (b->x0 < start) continue;
            remove_block_from_line(b, line);
            append_node(rest->blocks(), b);
        }
        if (rest->first_block == nullptr) continue;
        copy_rect_erect(rect_around(rest->first_block), *rest);
        add_hline_to_section(other, rest);
        if (line->first_block == nullptr) remove_line_from_sec(line, title);
    }
    for (SectionBlock* part : {title, other}) {
        reconfigure_sec_of_line(part);
        part->kind = kTitle;
    }
    other->dir = title->dir;
    insert_node_after(container->texts(), other, title);
}

}  // namespace

void part_level_headings(SectionBlock* container) {
    for (SectionBlock* title = container->text_head; title != nullptr; title = title->next) {
        if (!(title->kind & kTitleBit) || title->dir == kVertical) continue;
        const std::vector<Heading> headings = headings_of(title, container);
        for (size_t i = headings.size(); i-- > 1;)
            split_off(title, headings[i].rect.x0, container);
    }
}

}  // namespace nuv::layout
