// Joining the pieces of titles.
//
// A title in large type often falls apart: its letters are titles and candidates of their own, its
// last short words have grown into small text sections. Pieces that follow one another closely in
// a row or in a column, alike in thickness and with nothing between them, become one title. A title
// that turns out to run along a line of text is given back to the text later.
#include <algorithm>
#include <cstdlib>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

// Ratios of two sizes, times ten.
constexpr int kAlike = 15, kSameSize = 11, kCompact = 14;
constexpr int kMost = 7000;  // share of a range

/// The line of a title: a row of pieces, or a column of them.
struct Writing {
    Direction direction;
    Axis along, across;
};
constexpr Writing kRow{kHorizontal, kColumns, kRows}, kColumn{kVertical, kRows, kColumns};

int cover(const Axis& axis, const Rect& a, const Rect& b) {
    return cover_range(a.*axis.first, a.*axis.last, b.*axis.first, b.*axis.last);
}

bool nontext_between(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    int real;
    touch_other_ntsec(a, b, container, &real);
    return real != 0;
}
bool anything_between(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    return nontext_between(a, b, container) || touch_other_sec(a, b, container) != nullptr;
}

void become_title(SectionBlock* section, Direction direction) {
    section->dir = direction;
    section->kind = kTitle;
}

/// Whether a candidate may be one letter of a widely spaced title that `other` is part of.
bool spaced_letters(const SectionBlock* candidate, const SectionBlock* other, int gap) {
    return size_diff_long(candidate->height, other->height) <= kSameSize &&
           size_diff_long(candidate->width, other->width) <= kSameSize &&
           size_diff_long(candidate->width, candidate->height) <= kCompact &&
           gap < 2 * other->width;
}

// ---- titles and candidates

/// Whether the two stand in one line of this writing, whatever the distance.
bool in_line(const SectionBlock* a, SectionBlock* b, const Writing& w,
             const SectionBlock* container) {
    return w.along.overlap(*a, *b) == 0 && w.across.overlap(*a, *b) > kHalf &&
           !cross_sec_secline(a, b, container) &&
           size_diff_long(w.across.length(*a), w.across.length(*b)) <= kAlike;
}

bool near(const SectionBlock* a, const SectionBlock* b, const Writing& w) {
    return w.along.distance(*a, *b) < std::max(w.across.length(*a), w.across.length(*b));
}

bool forms_column(const SectionBlock* a, SectionBlock* b, const SectionBlock* container) {
    return a->dir != kHorizontal && b->dir != kHorizontal && in_line(a, b, kColumn, container) &&
           near(a, b, kColumn) && !nontext_between(b, a, container);
}

bool forms_row(const SectionBlock* a, SectionBlock* b, const SectionBlock* container) {
    if ((a->dir == kVertical && b->dir == kVertical) || !in_line(a, b, kRow, container))
        return false;
    if (near(a, b, kRow)) return !nontext_between(b, a, container);
    return a->kind == kCandidate && b->kind == kCandidate &&
           spaced_letters(b, a, kColumns.distance(*a, *b)) &&
           size_diff_long(a->width, a->height) <= kCompact &&
           std::max(a->height, b->height) < settings.C_SIZE2 && !anything_between(a, b, container);
}

/// Titles take titles and candidates, candidates only their like.
bool may_take(const SectionBlock* a, const SectionBlock* b) {
    if (b->kind == kCandidate) return true;
    return a->kind == kTitle && (a->dir == b->dir || a->dir == kUndecided || b->dir == kUndecided);
}

bool take_pieces(SectionBlock* title, SectionArray& pieces, SectionBlock* container) {
    bool joined = false;
    for (SectionBlock*& piece : pieces) {
        if (piece == nullptr || piece == title || !may_take(title, piece)) continue;
        const bool column = forms_column(title, piece, container);
        if (!column && !forms_row(title, piece, container)) continue;
        allblk_from_sec_to_sec(piece, title, container);
        become_title(title, column ? kVertical : kHorizontal);
        piece = nullptr;
        joined = true;
    }
    return joined;
}

// ---- small text

/// Whether the text stands in the line of the title, rather than being small print beside it.
bool stands_in_line(const SectionBlock* text, const SectionBlock* title, const Writing& w) {
    if (cover(w.along, *text, *title) != 0 || cover(w.across, *text, *title) < kMost) return false;
    const bool small = w.across.length(*title) > 2 * w.across.length(*text);
    return !small ||
           std::abs(w.across.middle(*title) - w.across.middle(*text)) <= settings.C_SIZE / 2;
}

/// Where tables are sought, tiny text may be anything.
bool tiny(const SectionBlock* text) {
    return text->width <= settings.HSPOINTI && text->height <= settings.VSPOINTI;
}

bool continues_row(const SectionBlock* text, SectionBlock* title, const SectionBlock* container) {
    const Settings& s = settings;
    if (spec_mode(Stage::kTableText) && (text->dir == kVertical || tiny(text))) return false;
    const int gap = kColumns.distance(*text, *title);
    const int limit = std::max(std::min(int{title->height}, s.C_SIZE2), s.loose_gap);
    const bool close = gap <= limit && text->height < 3 * title->height / 2;
    const bool spaced =
        title->kind == kCandidate && title->height < s.C_SIZE2 && spaced_letters(title, text, gap);
    if ((!close && !spaced) || anything_between(text, title, container)) return false;
    return !close || !cross_sec_secline(text, title, container);
}

bool continues_column(const SectionBlock* text, SectionBlock* title,
                      const SectionBlock* container) {
    if (spec_mode(Stage::kTableText) && (text->dir == kHorizontal || tiny(text))) return false;
    return text->width < 3 * title->width / 2 &&
           kRows.distance(*text, *title) <= std::min(int{title->width}, settings.C_SIZE3) &&
           !anything_between(text, title, container) && !cross_sec_secline(text, title, container);
}

bool take_text(SectionBlock* title, SectionBlock* text, SectionBlock* container) {
    if (title->dir != kVertical && stands_in_line(text, title, kRow)) {
        if (!continues_row(text, title, container)) return false;
        put_secline_into_sec(text, title, container);
        become_title(title, kHorizontal);
    } else if (title->dir != kHorizontal && stands_in_line(text, title, kColumn)) {
        if (!continues_column(text, title, container)) return false;
        put_secline_into_sec(text, title, container);
        become_title(title, kVertical);
    } else {
        if (title->kind != kTitle || !if_bs_rect_within(*text, *title)) return false;
        put_secline_into_sec(text, title, container);
    }
    return true;
}

bool take_small_texts(SectionBlock* title, SectionBlock* container) {
    bool joined = false;
    for (SectionBlock *text = container->text_head, *next; text != nullptr; text = next) {
        next = text->next;
        if ((text->tags & kSmall) || line_of(text) <= 1)
            joined |= take_text(title, text, container);
    }
    return joined;
}

// ---- titles beside text

/// Whether a line of text runs along the whole title, at most touching it.
bool runs_along(const SectionBlock* text, const SectionBlock* title) {
    if (text->dir != title->dir) return false;
    const int dx = std::min(settings.HSPOINTI, 3), dy = std::min(settings.VSPOINTI, 3);
    const bool row = title->dir == kHorizontal;
    const Axis &along = row ? kColumns : kRows, &across = row ? kRows : kColumns;
    const int margin = row ? dx : dy;
    return (*text).*along.first <= (*title).*along.first + margin &&
           (*title).*along.last - margin <= (*text).*along.last &&
           across.distance(*text, *title) <= (row ? dy : dx);
}

bool beside_text(const SectionBlock* title, const SectionBlock* container) {
    if (title->dir == kUndecided) return false;
    for (const SectionBlock* t = container->text_head; t != nullptr; t = t->next)
        if (runs_along(t, title)) return true;
    return false;
}

}  // namespace

void combine_text_title(SectionBlock* container) {
    SectionArray titles(container->nt_head, [](const SectionBlock* s) {
        return s->kind == kTitle || s->kind == kCandidate;
    });
    for (SectionBlock* title : titles) {
        if (title == nullptr) continue;
        // A grown title may reach others.
        bool joined;
        do {
            joined = take_pieces(title, titles, container);
            joined |= take_small_texts(title, container);
        } while (joined);
    }
}

void transform_title_to_text(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (!(s->kind & kTitleBit) || !beside_text(s, container)) continue;
        transfer_ntsec_to_sec(s, container, container);
        s->kind = kText;
    }
}

}  // namespace nuv::layout
