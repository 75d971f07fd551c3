// Text areas inside a halftone: a caption box on a photograph, an inset on tinted ground.
//
// Large white areas are searched for components. Those that form regular lines or columns are text,
// and the halftone passes for a picture with text until the end of the first level. Everything else
// found there is a part of the image and vanishes. Smaller areas are searched when they are the
// cells of a table that touches the image.
#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/whites.h"
#include "layout/trace/mapprobe.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// ---- is there room for text?

/// The first wide run of a row that meets `above`, or null.
const RunPair* wide_run_below(const RowRecord* row, RunPair above) {
    for (int i = 0; i < row->count; i++) {
        const RunPair& run = row->pairs()[i];
        if (run.end - run.start >= settings.HSFONT2 && run.start <= above.end &&
            run.end >= above.start)
            return &run;
    }
    return nullptr;
}

/// Whether wide white runs follow one another down enough rows for a line of text.
bool full_white(const WhiteArea* white) {
    const int needed = settings.HSFONT15;
    for (int top = 0; top <= white->height - needed; top++) {
        const RowRecord* row = white->runs[top];
        for (int i = 0; i < row->count; i++) {
            RunPair run = row->pairs()[i];
            if (run.end - run.start < settings.HSFONT2) continue;
            int rows = 1;
            while (rows < needed) {
                const RunPair* next = wide_run_below(white->runs[top + rows], run);
                if (next == nullptr) break;
                run = *next;
                rows++;
            }
            if (rows >= needed) return true;
        }
    }
    return false;
}

bool may_hold_text(const WhiteArea* w) {
    const Settings& s = settings;
    const bool large = (w->height >= s.MAXFONT_VRI && w->width >= s.MAXFONT_HRI / 2) ||
                       (w->height >= s.MAXFONT_VRI / 2 && w->width >= s.MAXFONT_HRI);
    return large && full_white(w);
}

// ---- are the components text?

/// A writing direction: lines lie side by side `across` it, their characters follow `along` it. The
/// two directions are judged alike but for what `horizontal` decides.
struct Axis {
    bool horizontal;
    int16_t Rect::*along0, Rect::*along1, Rect::*across0, Rect::*across1;
    int widest_gap;

    bool any_ink(uint8_t** map, int along, int first, int last) const {
        return horizontal ? any_black(map, along, along, first, last)
                          : any_black(map, first, last, along, along);
    }
};
struct Band {
    int first, last;
};

/// Whether the gap between two neighbours is crossed by ink, as no gap between words is.
bool bridged(uint8_t** map, const Axis& axis, const RectBlock* before, const RectBlock* after) {
    const int gap = after->*axis.along0 - before->*axis.along1;
    if (gap < axis.widest_gap) return false;
    const int first = std::max(before->*axis.across0, after->*axis.across0);
    const int last = std::min(before->*axis.across1, after->*axis.across1);
    int inked = 0;
    for (int i = before->*axis.along1 + 1; i < after->*axis.along0; i++)
        inked += axis.any_ink(map, i, first, last);
    return inked != 0 && gap / 2 <= inked;
}

/// Whether the components of a band stand on one line, with gaps small against its height.
bool is_regular(uint8_t** map, const Axis& axis, Band band, RectBlock** parts, int n) {
    const int size = band.last - band.first + 1;
    const int low_third = band.last - size / 3;
    int low = 0, separated = 0, gaps = 0, touching = 0;
    const RectBlock* farthest = parts[0];
    for (int i = 0; i < n; i++) {
        const RectBlock* part = parts[i];
        // The first part must reach beyond the limit where the others may end on it, and the other
        // way round in columns.
        low += part->*axis.across1 >= low_third + ((i == 0) == axis.horizontal);
        if (i == 0) continue;
        if (bridged(map, axis, farthest, part)) return false;
        const int gap = part->*axis.along0 - farthest->*axis.along1;
        if (gap >= 0) {
            separated++;
            gaps += gap;
        } else if (gap + settings.HSPOINTI >= 0) {
            touching++;
        }
        if (part->*axis.along1 > farthest->*axis.along1) farthest = part;
    }
    const int in_line = axis.horizontal ? n : low;
    return 2 * n / 3 <= low && in_line - (in_line + 5) / 5 - 1 <= touching + separated &&
           size / 2 * separated >= gaps;
}

/// The components that reach into a band, in reading order; 0 when there is too little to judge.
int parts_of_band(const Axis& axis, Band band, RectBlock* first, RectBlock** parts) {
    int n = 0;
    int low = INT16_MAX, high = 0;
    for (RectBlock* b = first; b != nullptr; b = b->next) {
        if (b->*axis.across0 > band.last || b->*axis.across1 < band.first) continue;
        parts[n++] = b;
        low = std::min<int>(low, b->*axis.along0);
        high = std::max<int>(high, b->*axis.along1);
    }
    if (n <= 2 && high - low < axis.widest_gap) return 0;
    if (axis.horizontal)
        hpsort_wordoffset(parts, n, axis.along0);
    else
        hpsort_wordoffset2(parts, n, axis.along0);
    return n;
}

/// Whether nearly all bands that the components fall into are lines (or columns) of text.
bool mostly_regular(uint8_t** map, const Axis& axis, const Rect& box, RectBlock* first, int count) {
    const int origin = box.*axis.across0, size = box.*axis.across1 - origin + 1;
    Scratch<int16_t> cover(size + 1);
    for (const RectBlock* b = first; b != nullptr; b = b->next)
        for (int i = b->*axis.across0; i <= b->*axis.across1; i++)
            cover[i - origin]++;

    Scratch<RectBlock*> parts(count);
    int bands = 0, regular = 0;
    for (int begin = 0, end; begin < size; begin = end + 1) {
        end = begin;
        while (cover[end] != 0)
            end++;
        if (end == begin) continue;
        // A low row with nothing side by side is a stray mark.
        if (axis.horizontal && end - begin < settings.VSPOINTI &&
            max_of_array(begin, end - 1, cover) <= 1)
            continue;
        bands++;
        const Band band{origin + begin, origin + end - 1};
        const int n = parts_of_band(axis, band, first, parts);
        regular += n != 0 && is_regular(map, axis, band, parts, n);
    }
    return regular > 0 && bands - (bands + 5) / 5 <= regular;
}

/// Measures the components and judges them as a whole.
bool good_text_area(RectBlock* first, uint8_t** map, const RectBlock* halftone,
                    const TraceTables& tables) {
    const Settings& s = settings;
    constexpr int kDense = 89;
    int count = 0, solid = 0, dense = 0, small = 0;
    Rect box = *first;
    for (RectBlock* b = first; b != nullptr; b = b->next) {
        density_of_object(b, map, tables);
        count++;
        solid += b->density == 100;
        dense += b->box_density > kDense;
        small += b->height <= s.VSPOINTI || b->width <= s.HSPOINTI;
        compare_rect(*b, box);
    }
    if (solid == count || dense == count || small > count / 2) return false;

    // So many components over so much room can only be text.
    const int height = box.y1 - box.y0, width = box.x1 - box.x0;
    constexpr int kMass = 199, kMany = 49;
    if (count > kMass && (height > halftone->height / 2 || width > halftone->width / 2))
        return true;
    if (count > kMany && width > std::max(3 * halftone->width / 4, s.MAXFONT_HRI) &&
        height > 5 * s.HSFONT)
        return true;

    const Axis lines{true, &Rect::x0, &Rect::x1, &Rect::y0, &Rect::y1, s.HSFONT15};
    const Axis columns{false, &Rect::y0, &Rect::y1, &Rect::x0, &Rect::x1, s.VSFONT15};
    return mostly_regular(map, lines, box, first, count) ||
           mostly_regular(map, columns, box, first, count);
}

/// Whether any component is as high as a letter: the specks of a light spot aren't.
bool holds_letter(const RectBlock* first) {
    for (const RectBlock* b = first; b != nullptr; b = b->next)
        if (b->height > settings.VSPOINTI) return true;
    return false;
}

/// The components inside a white area, taken out of the block; null when there are none.
RectBlock* components_inside(RectBlock* block, uint8_t** map, WhiteArea* white,
                             const TraceTables& tables) {
    block_in_white(block, map, white, tables);
    RectBlock* first = block->text_head;
    block->text_head = block->text_tail = nullptr;
    // The search left there which white area holds them; their own white areas come now.
    for (RectBlock* b = first; b != nullptr; b = b->next)
        b->white_tail = nullptr;
    return first;
}

}  // namespace

void text_from_hpic(RectBlock* block, uint8_t** map, const TraceTables& tables) {
    recover_combined_white(block);
    RectBlock *text_head = nullptr, *text_tail = nullptr;
    WhiteArea *white_head = nullptr, *white_tail = nullptr;
    int kept = 0;
    const bool cells = has_cells(block);
    for (WhiteArea *white = block->white_head, *next; white != nullptr; white = next) {
        next = white->next;
        const bool large = may_hold_text(white);
        if (!large && !(cells && is_cell(white))) continue;
        RectBlock* first = components_inside(block, map, white, tables);
        if (first == nullptr) continue;
        if (!(large ? good_text_area(first, map, block, tables) : holds_letter(first))) continue;

        white->serial = static_cast<uint16_t>(++kept);
        remove_white(block, white);
        append_node(List<WhiteArea>{white_head, white_tail}, white);
        for (RectBlock *b = first, *after; b != nullptr; b = after) {
            after = b->next;
            b->kind = kText;
            b->ground_no = white->serial;
            append_node(List<RectBlock>{text_head, text_tail}, b);
        }
    }
    block->white_head = white_head;
    block->white_tail = white_tail;
    block->white_count = kept;
    if (kept == 0) return;
    block->text_head = text_head;
    block->text_tail = text_tail;
    block->kind = kPicture;
    block->flags |= kMerged;
}

}  // namespace nuv::layout
