// From the crossings of a trace to the runs of an outline.
//
// While an outline is traced, each map row collects the columns where its runs start and end, in
// the order the trace passes them. Sorted and merged they give the row's runs; what lies between a
// start and its end is filled, holes and all.
#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

void push(OutlineNode*& list, uint16_t& count, int x) {
    OutlineNode* node = bm_h_outline();
    node->x = static_cast<int16_t>(x);
    node->next = list;
    list = node;
    count++;
}

/// Copies a list behind its count.
void unpack(const OutlineNode* list, int count, int16_t* out) {
    *out++ = static_cast<int16_t>(count);
    for (; list != nullptr; list = list->next)
        *out++ = list->x;
}

template <class Outlined>
void build_runs(Outlined* element, CrossingRow* crossings, int16_t* starts, int16_t* ends) {
    element->runs = new_runs(element->height);
    for (int y = element->y0; y <= element->y1; y++) {
        const CrossingRow& row = crossings[y];
        unpack(row.start_list, row.starts, starts);
        unpack(row.end_list, row.ends, ends);
        element->runs[y - element->y0] = sort_outl(starts, ends);
    }
    clear_crossings(crossings, element->y0, element->y1);
    element->flags |= kOutlineStored;
}

/// Appends the long runs to the table and marks where they start.
template <class Outlined>
void pick_long_runs(const Outlined* element, int16_t** long_runs, uint8_t** map, int code) {
    for (int y = element->y0; y <= element->y1; y++) {
        const RowRecord* row = element->runs[y - element->y0];
        for (int i = 0; i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            if (run_length(run) < settings.PAIRT) continue;
            const int count = long_runs[y][0]++;
            long_runs[y][2 * count + 1] = run.start;
            long_runs[y][2 * count + 2] = run.end;
            map[y][run.start] = static_cast<uint8_t>(code);
        }
    }
}

}  // namespace

void add_y_list(int x, int y, int code, CrossingRow* crossings) {
    CrossingRow& row = crossings[y];
    if (code & kRunEnd) push(row.end_list, row.ends, x);
    if (code & kRunStart) push(row.start_list, row.starts, x);
}

void clear_crossings(CrossingRow* crossings, int y0, int y1) {
    std::fill(crossings + y0, crossings + y1 + 1, CrossingRow{});
}

RowRecord* sort_outl(int16_t* starts, int16_t* ends) {
    const int start_count = starts[0], end_count = ends[0];
    quick_sort(starts, start_count);
    quick_sort(ends, end_count);

    // The merged runs take the place of crossings that are done with: run n stands in starts[n] and
    // ends[n]. Both are walked in ascending order, a start before an end in the same column.
    int runs = 0;
    bool closed = true;
    for (int s = 1, e = 1; s <= start_count || e <= end_count;) {
        if (s <= start_count && (e > end_count || starts[s] <= ends[e])) {
            const int16_t start = starts[s++];
            if (closed && (runs == 0 || start > ends[runs] + 1)) starts[++runs] = start;
            closed = false;
        } else {
            ends[runs] = ends[e++];
            closed = true;
        }
    }

    RowRecord* row = new_row(runs);
    for (int i = 0; i < runs; i++)
        row->pairs()[i] = {starts[i + 1], ends[i + 1]};
    return row;
}

void put_outline_into_element(RectBlock* block, CrossingRow* crossings, int16_t* starts,
                              int16_t* ends) {
    build_runs(block, crossings, starts, ends);
}
void put_outline_into_element(WhiteArea* white, CrossingRow* crossings, int16_t* starts,
                              int16_t* ends) {
    build_runs(white, crossings, starts, ends);
}

void pick_long_pair(const RectBlock* block, int16_t** long_runs, uint8_t** map) {
    pick_long_runs(block, long_runs, map, kLongRun | kBlack);
}
void pick_wlong_pair(const WhiteArea* white, int16_t** long_runs, uint8_t** map) {
    pick_long_runs(white, long_runs, map, kLongRun);
}

int other_half(int x, int y, int16_t** long_runs) {
    const int16_t* row = long_runs[y];
    for (int i = 0; i < row[0]; i++)
        if (row[2 * i + 1] == x) return row[2 * i + 2];
    return -1;
}

}  // namespace nuv::layout
