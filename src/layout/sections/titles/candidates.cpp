// What becomes of candidates: lone components that may be letters or pictures.
//
// One that sits on a line of text joins that text, which then takes in whatever else continues its
// lines. One of the size of a letter, in a row or column with other small pieces, makes a title
// with them.
#include <algorithm>
#include <cstdlib>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

// ---- along lines of text

/// Mean thickness of the section's lines, specks aside.
int avr_lineheight(const SectionBlock* section) {
    const bool vertical = section->dir == kVertical;
    const Axis& across = vertical ? kColumns : kRows;
    const int speck = vertical ? settings.HSPOINTI : settings.VSPOINTI;
    int sum = 0, lines = 0;
    if (section->dir != kUndecided)
        for (const TextLine* line = section->line_head; line != nullptr; line = line->next) {
            if (across.length(*line) <= speck) continue;
            sum += across.length(*line);
            lines++;
        }
    return lines == 0 ? across.length(*section) : sum / lines;
}

/// Whether the section lies along a line of the text or, when it is small, along the text itself.
bool along_secline(const SectionBlock* section, const SectionBlock* text) {
    if (text->dir == kUndecided) return false;
    const Settings& s = settings;
    const bool row = text->dir == kHorizontal;
    const Axis &along = row ? kColumns : kRows, &across = row ? kRows : kColumns;
    const int reach = row ? s.HSFONT : s.VSFONT;
    const int margin = std::max(avr_lineheight(section) / 5, s.VSPOINTI);
    const auto lies_along = [&](const Rect& line) {
        return line.*across.first - margin <= (*section).*across.first &&
               (*section).*across.last <= line.*across.last + margin &&
               along.distance(*section, line) <= reach;
    };
    for (const TextLine* line = text->line_head; line != nullptr; line = line->next)
        if (lies_along(*line)) return true;
    return across.length(*section) < (row ? s.VSFONT2 : s.HSFONT2) && lies_along(*text);
}

bool continues(const SectionBlock* section, const SectionBlock* text) {
    return section != text && if_bs_rect_overlap(*section, *text) && along_secline(section, text);
}

bool take_texts(SectionBlock* text, SectionBlock* container) {
    bool joined = false;
    for (SectionBlock *s = container->text_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (!continues(s, text)) continue;
        combine_section(text, s, container);
        joined = true;
    }
    return joined;
}

bool take_nontexts(SectionBlock* text, SectionBlock* container) {
    bool joined = false;
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (s->kind == kFrame || s->kind == kTable || s->kind == kCandidate) continue;
        if (!continues(s, text)) continue;
        if (s->sflags & kDummyGroup) s = pop_from_dummy(s, container);
        if (s == nullptr) continue;
        move_original_ntblock_to_textblock(s);
        put_sec_into_secline_sdir(s, text, container, text->dir);
        joined = true;
    }
    return joined;
}

/// Lets the text take whatever continues its lines, as long as it grows.
void combines_chained(SectionBlock* text, SectionBlock* container) {
    bool joined;
    do {
        joined = take_texts(text, container);
        joined |= take_nontexts(text, container);
    } while (joined);
}

/// Whether a candidate lies on a line of the text, or is the character before or behind it.
bool on_line(const SectionBlock* candidate, const SectionBlock* text) {
    const Settings& s = settings;
    const Rect area =
        text->dir == kVertical ? widened(*text, 0, s.VSFONT05) : widened(*text, s.HSFONT05, 0);
    return if_bs_rect_overlap(*candidate, area) && along_secline(candidate, text);
}

/// Joins the first candidate that lies on a line to its text.
bool join_candidate(SectionBlock* container) {
    for (SectionBlock* c = container->nt_head; c != nullptr; c = c->next) {
        if (c->kind != kCandidate) continue;
        for (SectionBlock* text = container->text_head; text != nullptr; text = text->next) {
            if (!on_line(c, text)) continue;
            put_sec_into_secline_sdir(c, text, container, text->dir);
            combines_chained(text, container);
            return true;
        }
    }
    return false;
}

// ---- beside other small pieces

bool within(const Rect& inner, const Rect& outer, const Axis& axis, int margin) {
    return inner.*axis.first >= outer.*axis.first - margin &&
           inner.*axis.last <= outer.*axis.last + margin;
}

/// Whether a small section stands in one row, or else in one column, with a letter.
bool in_line(SectionBlock* piece, SectionBlock* letter, int margin, SectionBlock* container) {
    const Settings& s = settings;
    if (within(*piece, *letter, kRows, margin))
        return piece->width <= s.C_SIZE2 && kColumns.distance(*letter, *piece) <= s.HSFONT &&
               !touch_sec(kHorizontal, letter, piece, container);
    return within(*piece, *letter, kColumns, margin) && piece->height <= s.C_SIZE2 &&
           kRows.distance(*letter, *piece) <= s.VSFONT &&
           !touch_sec(kVertical, letter, piece, container);
}

void make_title_around(SectionBlock* letter, SectionBlock* container) {
    const int size = std::max(letter->width, letter->height);
    if (size < settings.C_SIZE || size > settings.C_SIZE2) return;
    const int margin = std::max(size / 10, 1);
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (s == letter || !in_line(s, letter, margin, container)) continue;
        if (s->sflags & kDummyGroup) s = pop_from_dummy(s, container);
        if (s == nullptr) continue;
        allblk_from_sec_to_sec(s, letter, container);
        letter->kind = kTitle;
    }
}

}  // namespace

void combine_regtest_and_text(SectionBlock* container) {
    while (join_candidate(container)) {
    }
}

void combine_regtest_and_pic(SectionBlock* container) {
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (s->kind & kCandidateBit) make_title_around(s, container);
}

}  // namespace nuv::layout
