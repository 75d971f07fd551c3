// The last joining of titles, when they stand among the text.
//
// A title may still lack a part: the end of its line behind a wide gap, a large letter or a logo
// that was taken for a picture, a short subtitle. Whatever continues one of its lines, or the title
// as a whole, joins it when nothing else lies between the two.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

// ---- what continues a title

/// Limits for one direction of writing.
struct Writing {
    Direction direction;
    Axis along, across;
    int thinnest, thickest;         // of what may continue a title
    int title_from, title_to;       // thickness of a title
    int line_gap, line_gap_strict;  // from one of the title's lines
    int gap, gap_strict;            // from the title
    int stroke_picture;             // the longest one that may be a letter
};

Writing writing_of(Direction direction) {
    const Settings& s = settings;
    if (direction == kHorizontal)
        return {kHorizontal,   kColumns,  kRows,      s.VSFONT05, s.MAXFONT_VRI, s.VSFONT,
                s.MAXFONT_VRI, s.HSFONT2, s.HSFONT05, s.HSFONT,   s.HSFONT05,    s.HSFONT2};
    return {kVertical,     kRows,     kColumns,   s.HSFONT, s.MAXFONT_HRI, s.HSFONT,
            s.MAXFONT_HRI, s.VSFONT2, s.VSFONT05, s.VSFONT, s.VSFONT05,    s.VSFONT2};
}

/// By how many percent of a's length b sticks out on the worse side.
int over_range(int a0, int a1, int b0, int b1) {
    return std::max({0, a0 - b0, b1 - a1}) * 100 / (a1 - a0 + 1);
}

/// Whether b continues a line or a title.
bool goes_on(const Rect& line, const Rect& b, const Writing& w, int gap, bool strict) {
    const Axis &along = w.along, &across = w.across;
    const int out =
        over_range(line.*across.first, line.*across.last, b.*across.first, b.*across.last);
    return out <= (strict ? 10 : 20) && along.distance(line, b) <= gap &&
           (across.length(line) <= 2 * across.length(b) ||
            along.length(b) <= 3 * across.length(line));
}

bool continues(const SectionBlock* b, const SectionBlock* title, const Writing& w, bool strict) {
    const int thickness = w.across.length(*b);
    if (thickness < w.thinnest || thickness > w.thickest) return false;
    if (title->dir == w.direction)
        for (const TextLine* line = title->line_head; line != nullptr; line = line->next)
            if (goes_on(*line, *b, w, strict ? w.line_gap_strict : w.line_gap, strict)) return true;
    return goes_on(*title, *b, w, strict ? w.gap_strict : w.gap, strict);
}

// ---- joining

/// Horizontal titles look at what begins near them or further down; the list is sorted by that.
enum class Place { kAbove, kInReach, kBelow };
Place place_of(const SectionBlock* b, const SectionBlock* title, const Writing& w) {
    if (w.direction == kVertical) return Place::kInReach;
    if (b->y0 < title->y0 - settings.VSFONT05) return Place::kAbove;
    return b->y0 > title->y1 ? Place::kBelow : Place::kInReach;
}

int take_texts(SectionBlock* title, const Writing& w, SectionBlock* container) {
    const Direction other = w.direction == kHorizontal ? kVertical : kHorizontal;
    int joined = 0;
    for (SectionBlock *b = container->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b == title) continue;
        const Place place = place_of(b, title, w);
        if (place == Place::kBelow) break;
        const bool strict = b->dir == other && line_of(b) > 1;
        if (place == Place::kAbove || !continues(b, title, w, strict) ||
            touch_sec(w.direction, title, b, container))
            continue;
        if (title->dir == w.direction && b->dir == other)
            put_secline_into_secline_sdir(b, title, container, w.direction);
        else
            combine_section(title, b, container);
        joined++;
    }
    return joined;
}

int take_nontexts(SectionBlock* title, const Writing& w, SectionBlock* container) {
    int joined = 0;
    for (SectionBlock *b = container->nt_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->kind == kFrame || b->kind == kTable) continue;
        if ((b->sflags & kStrokeSection) && w.along.length(*b) > w.stroke_picture) continue;
        const Place place = place_of(b, title, w);
        if (place == Place::kBelow) break;
        if (place == Place::kAbove || !continues(b, title, w, false) ||
            touch_sec(w.direction, title, b, container))
            continue;
        if (b->sflags & kDummyGroup) b = pop_from_dummy(b, container);
        if (b == nullptr) continue;
        move_original_ntblock_to_textblock(b);
        put_sec_into_secline_sdir(b, title, container, w.direction);
        joined++;
    }
    return joined;
}

bool has_title_shape(const SectionBlock* title, const Writing& w) {
    const int thickness = w.across.length(*title);
    return w.title_from <= thickness && thickness <= w.title_to;
}

}  // namespace

int final_combine_ltitle(SectionBlock* container) {
    sort_tntsec_of(container->texts());
    sort_tntsec_of(container->nontexts());
    int joined = 0;
    for (SectionBlock* title = container->text_head; title != nullptr; title = title->next) {
        if (!(title->kind & kTitleBit)) continue;
        const bool one_line = title->dir == kUndecided && line_of(title) == 1;
        const Writing w = writing_of(title->dir == kVertical ? kVertical : kHorizontal);
        if ((title->dir == kUndecided && !one_line) || !has_title_shape(title, w)) continue;
        joined += take_texts(title, w, container);
        joined += take_nontexts(title, w, container);
    }
    return joined;
}

}  // namespace nuv::layout
