// Row outlines: making, copying and measuring them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "layout/nodes/arena.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// A row record with room for `count` runs, to be filled in.
inline RowRecord* new_row(int count) {
    RowRecord* row = static_cast<RowRecord*>(bm_mem_man(RowRecord::bytes(count)));
    row->count = row->capacity = static_cast<uint16_t>(count);
    return row;
}
/// A row of a single run.
inline RowRecord* new_row(int start, int end) {
    RowRecord* row = new_row(1);
    row->pairs()[0] = {static_cast<int16_t>(start), static_cast<int16_t>(end)};
    return row;
}
inline RowRecord* copy_row(const RowRecord* row) {
    RowRecord* copy = new_row(row->count);
    std::memcpy(copy->pairs(), row->pairs(), sizeof(RunPair) * row->count);
    return copy;
}
/// An array of `height` row pointers, all null.
inline RowRuns* new_runs(int height) {
    return bm_new<RowRuns>(height);
}

/// An outline that fills a rectangle.
inline RowRuns* full_runs(const ErectRect& rect) {
    RowRuns* runs = new_runs(rect.height);
    for (int i = 0; i < rect.height; i++)
        runs[i] = new_row(rect.x0, rect.x1);
    return runs;
}

/// Whether this map row is one of the block's and holds a run.
inline const RowRecord* row_at(const RectBlock* block, int y) {
    if (block->runs == nullptr || y < block->y0 || y > block->y1) return nullptr;
    const RowRecord* row = block->runs[y - block->y0];
    return row != nullptr && row->count != 0 ? row : nullptr;
}
inline int run_length(RunPair run) {
    return run.end - run.start + 1;
}
/// Pixels covered by the row's runs.
inline int row_sum(const RowRecord* row) {
    int sum = 0;
    for (int i = 0; i < row->count; i++)
        sum += run_length(row->pairs()[i]);
    return sum;
}
inline int longest_run(const RowRecord* row) {
    int longest = 0;
    for (int i = 0; i < row->count; i++)
        longest = std::max(longest, run_length(row->pairs()[i]));
    return longest;
}
/// From the first run's start to the last one's end. The row has runs.
inline RunPair row_hull(const RowRecord* row) {
    return {row->pairs()[0].start, row->pairs()[row->count - 1].end};
}
/// Its length; 0 for a row without runs.
inline int row_extent(const RowRecord* row) {
    return row->count == 0 ? 0 : run_length(row_hull(row));
}
/// The block's rows with a run that ends `length` or more columns after its start.
inline int rows_with_run(const RectBlock* block, int length) {
    int rows = 0;
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y)) rows += longest_run(row) > length;
    return rows;
}
/// The runs of all the block's rows together.
inline int run_count(const RectBlock* block) {
    int count = 0;
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y)) count += row->count;
    return count;
}
/// Pixels covered by the outline of a block or a white area.
template <class Outlined>
int64_t outline_area(const Outlined* element) {
    int64_t area = 0;
    for (int i = 0; element->runs != nullptr && i < element->height; i++)
        if (const RowRecord* row = element->runs[i]) area += row_sum(row);
    return area;
}
/// Visits a white area, or each of those it was combined from: only they have outlines.
template <class Visit>
void each_outline(const WhiteArea* white, Visit visit) {
    if (white->part_count == 0 && white->runs != nullptr) visit(white);
    for (int i = 0; i < white->part_count; i++)
        if (white->parts[i]->runs != nullptr) visit(white->parts[i]);
}
/// Whether a run of the row meets the columns x0 to x1.
inline bool row_meets(const RowRecord* row, int x0, int x1) {
    for (int i = 0; i < row->count; i++)
        if (row->pairs()[i].start <= x1 && row->pairs()[i].end >= x0) return true;
    return false;
}

/// Keeps the map rows first to last of a block: its rectangle shrinks to their runs, and its cached
/// extents are dropped. The rows must be the block's own and hold at least one run.
void keep_rows(RectBlock* block, int first, int last);

// Some passes mark runs as taken in bit 15 of the start, and clear the marks before they return.
inline bool taken(RunPair run) {
    return run.start < 0;
}
inline void take(RunPair& run) {
    run.start = static_cast<int16_t>(run.start | 0x8000);
}
inline void release(RunPair& run) {
    run.start = static_cast<int16_t>(run.start & 0x7FFF);
}
/// Clears every mark of the block.
void clean_mark(RectBlock* block);

}  // namespace nuv::layout
