// Gaps: lines that no text runs across.
//
// Text left of a picture must not be joined with text right of it, nor text above a rule with text
// below. So each non-text block gets white lines along its sides, which run on to the right and
// down until they meet black, and pictures get lines through their body. In the end touching lines
// are merged, and each is reduced to a single row or column.
#include "layout/blocks/gaps.h"

#include <algorithm>
#include <cstdlib>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

// ---- beside a block

// A side with this much black next to it is no border of white.
constexpr int kTouched = 4;

void gap_in_column(int x, const RectBlock* block, RectBlock* container, uint8_t** map) {
    if (count_black_in_column(map, x, block->y0, block->y1) >= kTouched) return;
    const int end = first_black_below(map, x, block->y1 + 1, container->y1) - 1;
    const int16_t column = static_cast<int16_t>(x);
    new_linegap({column, column, block->y0, static_cast<int16_t>(end)}, kVertical, container);
}

void gap_in_row(int y, const RectBlock* block, RectBlock* container, uint8_t** map) {
    if (count_black_in_row(map, y, block->x0, block->x1) >= kTouched) return;
    const int end = first_black_right(map, y, block->x1 + 1, container->x1) - 1;
    const int16_t row = static_cast<int16_t>(y);
    new_linegap({block->x0, static_cast<int16_t>(end), row, row}, kHorizontal, container);
}

// ---- through a picture

/// Runs of consecutive rows that share columns.
struct Chain {
    int first, last;  // rows
    RunPair columns;  // common to all its runs
};

/// The first run of a row that ends at or right of x; the row's count when there is none.
int first_reaching(RowRecord* row, int x) {
    const RunPair* runs = row->pairs();
    return static_cast<int>(
        std::partition_point(runs, runs + row->count, [x](RunPair run) { return run.end < x; }) -
        runs);
}

/// The free run of a row that carries a chain on, or null.
RunPair* next_of_chain(RowRecord* row, RunPair columns) {
    if (row == nullptr) return nullptr;
    for (int i = first_reaching(row, columns.start); i < row->count; i++) {
        RunPair run = row->pairs()[i];
        release(run);
        if (run.start > columns.end) return nullptr;
        if (!taken(row->pairs()[i])) return &row->pairs()[i];
    }
    return nullptr;
}

/// Takes a free run and all that hang below it.
Chain take_chain(RectBlock* picture, int y, RunPair* run) {
    Chain chain = {y, y, *run};
    take(*run);
    while (chain.last < picture->y1) {
        run = next_of_chain(picture->runs[chain.last + 1 - picture->y0], chain.columns);
        if (run == nullptr) break;
        chain.columns = {std::max(chain.columns.start, run->start),
                         std::min(chain.columns.end, run->end)};
        take(*run);
        chain.last++;
    }
    return chain;
}

/// Frees the runs of a chain again, except the one it began with.
void release_chain(RectBlock* picture, const Chain& chain) {
    for (int y = chain.first + 1; y <= chain.last; y++) {
        RowRecord* row = picture->runs[y - picture->y0];
        release(row->pairs()[first_reaching(row, chain.columns.start)]);
    }
}

void upright_gaps(RectBlock* container, RectBlock* picture) {
    for (int y = picture->y0; y <= picture->y1; y++) {
        RowRecord* row = picture->runs[y - picture->y0];
        for (int i = 0; row != nullptr && i < row->count; i++) {
            if (taken(row->pairs()[i])) continue;
            const Chain chain = take_chain(picture, y, &row->pairs()[i]);
            // A chain that the picture's end cuts short needs a row more.
            const int length = chain.last - chain.first + (chain.last < picture->y1);
            if (length < settings.MAXFONT_VRI / 2) {
                release_chain(picture, chain);
                continue;
            }
            const int16_t x = static_cast<int16_t>((chain.columns.start + chain.columns.end) / 2);
            new_linegap({x, x, static_cast<int16_t>(chain.first), static_cast<int16_t>(chain.last)},
                        kVertical, container);
        }
    }
}

void lying_gaps(RectBlock* container, const RectBlock* picture) {
    for (int16_t y = picture->y0; y <= picture->y1; y++) {
        const RowRecord* row = row_at(picture, y);
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            if (run_length(run) >= settings.MAXFONT_HRI / 2)
                new_linegap({run.start, run.end, y, y}, kHorizontal, container);
        }
    }
}

// ---- merging

/// How gaps of one direction see their coordinates.
struct Axis {
    int16_t Rect::*start, Rect::*end;  // along the line
    int16_t Rect::*low, Rect::*high;   // across it
    int tolerance;                     // of the ends, for lines side by side
};

bool joins(const LineGap& g, const LineGap& h, const Axis& a, int distance) {
    const int apart = axis_gap(g.*a.start, g.*a.end, h.*a.start, h.*a.end);
    if (distance == 0) return apart <= 1;
    return apart == 0 && std::abs(g.*a.start - h.*a.start) <= a.tolerance &&
           std::abs(g.*a.end - h.*a.end) <= a.tolerance;
}

/// Merges gaps sorted across their lines; answers how many are left, in front.
int merge_gaps(LineGap** gaps, int count, const Axis& a) {
    int left = 0;
    for (int i = 0; i < count; i++) {
        if (gaps[i] == nullptr) continue;
        LineGap& g = *gaps[i];
        for (int k = i + 1; k < count; k++) {
            if (gaps[k] == nullptr) continue;
            const LineGap& h = *gaps[k];
            const int distance = axis_gap(g.*a.low, g.*a.high, h.*a.low, h.*a.high);
            if (distance > 1) break;
            if (!joins(g, h, a, distance)) continue;
            g.*a.start = std::min(g.*a.start, h.*a.start);
            g.*a.end = std::max(g.*a.end, h.*a.end);
            if (distance == 1) g.*a.high = std::max(g.*a.high, h.*a.high);
            gaps[k] = nullptr;
        }
        gaps[left++] = &g;
    }
    return left;
}

}  // namespace

void make_gap(RectBlock* container, uint8_t** map) {
    constexpr int kArea = kPicture | kHalftone | kTable | kFrame;
    for (const RectBlock* b = container->nt_head; b != nullptr; b = b->next) {
        if (b->flags & kStrokePicture) continue;
        if (b->kind & (kArea | kVerticalRule)) {
            gap_in_column(b->x0 - 1, b, container, map);
            gap_in_column(b->x1 + 1, b, container, map);
        }
        if (b->kind & (kArea | kHorizontalRule)) {
            gap_in_row(b->y0 - 1, b, container, map);
            gap_in_row(b->y1 + 1, b, container, map);
        }
    }
}

void make_pic_gap(RectBlock* container, RectBlock* picture) {
    if (picture->runs == nullptr) return;
    upright_gaps(container, picture);
    clean_mark(picture);
    lying_gaps(container, picture);
}

void rearrange_invisible_line(RectBlock* container) {
    int count;
    LineGap** gaps = list_to_array(container->gap_head, &count);
    if (gaps == nullptr) return;
    LineGap** upright =
        std::stable_partition(gaps, gaps + count, [](auto* g) { return g->kind == kHorizontal; });
    const int lying = static_cast<int>(upright - gaps);
    bbsort_wordoffset(gaps, lying, &LineGap::y0);
    bbsort_wordoffset(upright, count - lying, &LineGap::x0);

    const int rows =
        merge_gaps(gaps, lying, {&Rect::x0, &Rect::x1, &Rect::y0, &Rect::y1, settings.HSPOINTI});
    const int columns = merge_gaps(upright, count - lying,
                                   {&Rect::y0, &Rect::y1, &Rect::x0, &Rect::x1, settings.VSPOINTI});

    container->gap_head = container->gap_tail = nullptr;
    for (int i = 0; i < rows; i++) {
        gaps[i]->y1 = gaps[i]->y0;
        append_gap(gaps[i], container);
    }
    for (int i = 0; i < columns; i++) {
        upright[i]->x1 = upright[i]->x0;
        append_gap(upright[i], container);
    }
    bm_free_tmpmem(gaps, static_cast<size_t>(count) * sizeof(LineGap*));
}

}  // namespace nuv::layout
