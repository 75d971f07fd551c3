// The outline of a section: how far its members reach on every row and column.
//
// Profiles are built from the members' rectangles. Rows that lie between members are bridged: they
// hold what the rows on both sides have in common or, where those share nothing, the span between
// them. A growing section bridges each gap at once; a full rebuild bridges what is left at the end.
#include <algorithm>
#include <cstring>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"

namespace nuv::layout {
namespace {

constexpr RunPair kUncovered = {0, -1};

RunPair columns_of(const Rect& r) {
    return {r.x0, r.x1};
}
RunPair rows_of(const Rect& r) {
    return {r.y0, r.y1};
}
int length(RunPair range) {
    return range.end - range.start + 1;
}

void widen(RunPair& entry, RunPair by) {
    entry = {std::min(entry.start, by.start), std::max(entry.end, by.end)};
}

size_t profile_bytes(int capacity) {
    return sizeof(SectionProfile) + sizeof(RunPair) * static_cast<size_t>(capacity);
}

/// The record made ready for `size` entries, or a new one where it has no room.
SectionProfile* with_room(SectionProfile* profile, int size) {
    if (profile == nullptr || profile->capacity < size) {
        profile = static_cast<SectionProfile*>(bm_mem_man(profile_bytes(size)));
        profile->capacity = static_cast<uint16_t>(size);
    }
    profile->used = static_cast<uint16_t>(size);
    return profile;
}

void fill(SectionProfile* profile, RunPair value) {
    std::fill_n(profile->entries(), profile->used, value);
}

/// What a profile describes: along its axis the section, across it the entry where it has none.
RunPair entry_at(const SectionProfile* profile, RunPair along, RunPair across, int at) {
    const bool described = profile != nullptr && profile->used == length(along) &&
                           at >= along.start && at <= along.end;
    return described ? profile->entries()[at - along.start] : across;
}

/// The section's profile as one for the range `grown`, whose new entries are still to be filled. A
/// record that must move gets room to spare: sections grow block by block, and what they leave
/// behind is not freed.
SectionProfile* stretched(SectionProfile* old, RunPair along, RunPair across, RunPair grown) {
    const int size = length(grown), shift = along.start - grown.start;
    if (old != nullptr && old->used == length(along) && old->capacity >= size) {
        std::memmove(old->entries() + shift, old->entries(), old->used * sizeof(RunPair));
        old->used = static_cast<uint16_t>(size);
        return old;
    }
    SectionProfile* profile = with_room(nullptr, size + size / 2);
    profile->used = static_cast<uint16_t>(size);
    for (int at = along.start; at <= along.end; at++)
        profile->entries()[at - grown.start] = entry_at(old, along, across, at);
    return profile;
}

/// Adds a block to a profile that begins at `origin` and is filled over the range `so_far`.
void merge_block(SectionProfile* profile, int origin, RunPair so_far, RunPair along,
                 RunPair across) {
    const auto at = [&](int i) -> RunPair& { return profile->entries()[i - origin]; };
    const bool behind = along.start > so_far.end, before = along.end < so_far.start;
    if (behind || before) {
        const RunPair gap = bridge(at(behind ? so_far.end : so_far.start), across);
        const int first = std::min(so_far.end, along.end) + 1;
        const int last = std::max(so_far.start, along.start) - 1;
        for (int i = first; i <= last; i++)
            at(i) = gap;
    }
    for (int i = along.start; i <= along.end; i++) {
        if (i >= so_far.start && i <= so_far.end)
            widen(at(i), across);
        else
            at(i) = across;
    }
}

/// Grows rectangle and profiles by the blocks from `first` up to, not including, `end`.
void grow(SectionBlock* section, const RectBlock* first, const RectBlock* end) {
    ErectRect all = *section;
    for (const RectBlock* b = first; b != end; b = b->next)
        compare_rect_erect(*b, all);

    Rect so_far = *section;
    section->row_profile =
        stretched(section->row_profile, rows_of(so_far), columns_of(so_far), rows_of(all));
    section->col_profile =
        stretched(section->col_profile, columns_of(so_far), rows_of(so_far), columns_of(all));
    for (const RectBlock* b = first; b != end; b = b->next) {
        merge_block(section->row_profile, all.y0, rows_of(so_far), rows_of(*b), columns_of(*b));
        merge_block(section->col_profile, all.x0, columns_of(so_far), columns_of(*b), rows_of(*b));
        compare_rect(*b, so_far);
    }
    copy_rect_erect(all, *section);
}

// ---- union of two outlines

/// A fresh profile over `along`, filled where one of the two sections reaches. It has room to
/// spare.
template <class Span>
SectionProfile* united(RunPair along, const SectionBlock* a, RunPair a_along, const SectionBlock* b,
                       RunPair b_along, Span span) {
    const int size = length(along);
    SectionProfile* profile = with_room(nullptr, size + size / 2);
    profile->used = static_cast<uint16_t>(size);
    fill(profile, {0, 0});
    const auto at = [&](int i) -> RunPair& { return profile->entries()[i - along.start]; };
    for (int i = a_along.start; i <= a_along.end; i++)
        at(i) = span(a, i);
    for (int i = b_along.start; i <= b_along.end; i++) {
        if (i >= a_along.start && i <= a_along.end)
            widen(at(i), span(b, i));
        else
            at(i) = span(b, i);
    }
    return profile;
}

/// Gives the section its new profiles, of which `columns` was made last. They move into the old
/// records where both have room, as a section on a dense page takes in thousands of others.
void replace_profiles(SectionBlock* section, SectionProfile* rows, SectionProfile* columns) {
    SectionProfile *old_rows = section->row_profile, *old_columns = section->col_profile;
    if (old_rows->capacity < rows->used || old_columns == nullptr ||
        old_columns->capacity < columns->used) {
        section->row_profile = rows;
        section->col_profile = columns;
        return;
    }
    const auto move = [](SectionProfile* from, SectionProfile* to) {
        std::copy_n(from->entries(), from->used, to->entries());
        to->used = from->used;
        bm_free_pmem(from, profile_bytes(from->capacity));
    };
    move(columns, old_columns);
    move(rows, old_rows);
}

/// What lies between two disjoint ranges; false when they meet.
bool between(RunPair a, RunPair b, RunPair* gap) {
    *gap = {std::min(a.end, b.end), std::max(a.start, b.start)};
    return a.end < b.start || b.end < a.start;
}

/// Fills the entries strictly inside `gap` with a bridge, and lets the profile across reach over
/// the gap along the width of that bridge.
void bridge_sections(SectionProfile* along, int origin, SectionProfile* across, int across_origin,
                     RunPair gap, bool skip_unfilled) {
    RunPair* entries = along->entries();
    const RunPair span = bridge(entries[gap.start - origin], entries[gap.end - origin]);
    std::fill(entries + gap.start + 1 - origin, entries + gap.end - origin, span);
    const RunPair inner = {static_cast<int16_t>(gap.start + 1), static_cast<int16_t>(gap.end - 1)};
    for (int i = span.start; i <= span.end; i++) {
        RunPair& entry = across->entries()[i - across_origin];
        if (!skip_unfilled || entry.start != 0) widen(entry, inner);
    }
}

/// Whether the block stands for the blocks it absorbed.
bool merged(const RectBlock* block) {
    return (block->flags & kMerged) && block->text_head != nullptr;
}

// ---- full rebuild

void cover(SectionProfile* profile, int origin, RunPair along, RunPair across) {
    for (int i = along.start - origin; i <= along.end - origin; i++) {
        RunPair& entry = profile->entries()[i];
        if (entry.end == kUncovered.end)
            entry = across;
        else
            widen(entry, across);
    }
}

/// The first and the last entry belong to a block, so every gap has two sides.
void bridge_gaps(SectionProfile* profile) {
    RunPair* entries = profile->entries();
    for (int i = 1; i < profile->used; i++) {
        if (entries[i].end != kUncovered.end) continue;
        int behind = i;
        while (entries[behind].end == kUncovered.end)
            behind++;
        std::fill(entries + i, entries + behind, bridge(entries[i - 1], entries[behind]));
        i = behind;
    }
}

/// Rebuilds rectangle and profiles from the blocks that `for_each` shows; without any, they stay.
template <class ForEach>
void rebuild(SectionBlock* section, ForEach for_each) {
    bool first = true;
    for_each([&](const RectBlock* b) {
        first ? copy_rect_erect(*b, *section) : compare_rect_erect(*b, *section);
        first = false;
    });
    if (first) return;
    section->row_profile = with_room(section->row_profile, section->height);
    section->col_profile = with_room(section->col_profile, section->width);
    fill(section->row_profile, kUncovered);
    fill(section->col_profile, kUncovered);
    for_each([&](const RectBlock* b) {
        cover(section->row_profile, section->y0, rows_of(*b), columns_of(*b));
        cover(section->col_profile, section->x0, columns_of(*b), rows_of(*b));
    });
    bridge_gaps(section->row_profile);
    bridge_gaps(section->col_profile);
}

/// The smallest distance over the common part of two ranges; `gap_at` measures one entry.
template <class Gap>
int smallest_gap(int first, int last, Gap gap_at) {
    int smallest = gap_at(first);
    for (int at = first + 1; at <= last && smallest > 0; at++)
        smallest = std::min<int>(smallest, gap_at(at));
    return smallest;
}

bool inside(RunPair a, RunPair b) {
    return a.start >= b.start && a.end <= b.end;
}

}  // namespace

RunPair row_span(const SectionBlock* section, int y) {
    return entry_at(section->row_profile, rows_of(*section), columns_of(*section), y);
}
RunPair col_span(const SectionBlock* section, int x) {
    return entry_at(section->col_profile, columns_of(*section), rows_of(*section), x);
}

void initial_section_on_block(const RectBlock* block, SectionBlock* section) {
    copy_rect_erect(*block, *section);
    section->row_profile = with_room(section->row_profile, section->height);
    section->col_profile = with_room(section->col_profile, section->width);
    fill(section->row_profile, columns_of(*block));
    fill(section->col_profile, rows_of(*block));
}

void initial_sectionblock(RectBlock* block, SectionBlock* section) {
    const RectBlock* first = merged(block) ? block->text_head : block;
    initial_section_on_block(first, section);
    if (first != block) grow(section, first->next, nullptr);
}

void reset_sectionblock(RectBlock* block, SectionBlock* section) {
    if (merged(block))
        grow(section, block->text_head, nullptr);
    else
        grow(section, block, block->next);
}

void reconfigure_section_of_block(SectionBlock* section) {
    if (section->block_head == nullptr) return;
    rebuild(section, [&](auto visit) {
        for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
            visit(b);
    });
}

void reconfigure_sec_of_line(SectionBlock* section) {
    if (section->line_head == nullptr) return;
    section->line_head->prev = nullptr;
    section->line_tail->next = nullptr;
    rebuild(section, [&](auto visit) {
        for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
            for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
                visit(b);
    });
    section->block_head = section->block_tail = nullptr;
    section->kind = kText;
}

void reset_secsize_of_block(SectionBlock* section) {
    if (section->block_head == nullptr) return;
    copy_rect_erect(rect_around(section->block_head), *section);
}

void combine_secboundary(SectionBlock* a, const SectionBlock* b) {
    if (a->row_profile == nullptr || b->row_profile == nullptr) return;
    ErectRect all;
    combine_erect(*a, *b, &all);
    SectionProfile* rows = united(rows_of(all), a, rows_of(*a), b, rows_of(*b), row_span);
    SectionProfile* columns =
        united(columns_of(all), a, columns_of(*a), b, columns_of(*b), col_span);
    // The rows of a gap are still unfilled when the columns are bridged.
    RunPair gap;
    if (between(columns_of(*a), columns_of(*b), &gap))
        bridge_sections(columns, all.x0, rows, all.y0, gap, true);
    if (between(rows_of(*a), rows_of(*b), &gap))
        bridge_sections(rows, all.y0, columns, all.x0, gap, false);
    copy_rect_erect(all, *a);
    replace_profiles(a, rows, columns);
}

int dist_v_sec(const SectionBlock* a, const SectionBlock* b) {
    const int first = std::max(a->x0, b->x0), last = std::min(a->x1, b->x1);
    if (first > last) return axis_gap(a->y0, a->y1, b->y0, b->y1);
    return smallest_gap(first, last, [&](int x) {
        const RunPair p = col_span(a, x), q = col_span(b, x);
        return axis_gap(p.start, p.end, q.start, q.end);
    });
}

int dist_h_sec(const SectionBlock* a, const SectionBlock* b) {
    const int first = std::max(a->y0, b->y0), last = std::min(a->y1, b->y1);
    if (first > last) return axis_gap(a->x0, a->x1, b->x0, b->x1);
    return smallest_gap(first, last, [&](int y) {
        const RunPair p = row_span(a, y), q = row_span(b, y);
        return axis_gap(p.start, p.end, q.start, q.end);
    });
}

int section_inside_section(const SectionBlock* a, const SectionBlock* b) {
    if (!if_bs_rect_within(*a, *b)) return 0;
    for (int x = a->x0; x <= a->x1; x++)
        if (!inside(col_span(a, x), col_span(b, x))) return 0;
    for (int y = a->y0; y <= a->y1; y++)
        if (!inside(row_span(a, y), row_span(b, y))) return 0;
    return 1;
}

}  // namespace nuv::layout
