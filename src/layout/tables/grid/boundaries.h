// What the forming of a table's boundaries does to its lists.
#pragma once

#include "layout/tables/grid/grid.h"

namespace nuv::layout {

/// Enters a position with the part that ends before it and the one that begins after it, either of
/// which may be null. False when the list is full.
bool rl_entry(BoundaryList& list, int position, RectBlock* before, RectBlock* after);
/// Enters the middle of each dotted line that runs along the boundaries.
void rl_dotline(BoundaryList& list, const RectBlock* table);
/// Enters the upper and lower sides of a divided white area's pieces into a list of rows.
bool rl_dsepws(BoundaryList& list, const WhiteArea* white);

/// Pushes a part to the front of a boundary's chain.
void add_before(BoundaryList& list, int boundary, RectBlock* part);
void add_after(BoundaryList& list, int boundary, RectBlock* part);

/// Interval i lies between the boundaries i and i + 1. It is pinned when a part fills it: then it
/// is a real row or column, and its boundaries are never merged.
bool pinned(const BoundaryList& list, int i);
/// Where the boundaries i and i + 1 belong when they are one.
int rl_getpoint(const BoundaryList& list, int i);
/// Merges the boundaries i and i + 1 at that point.
void merge_interval(BoundaryList& list, int i);
/// Merges the boundaries of free intervals narrower than the limit, the narrowest first.
void rl_reduce(BoundaryList& list, int limit);
/// Drops a first or last interval that is empty, or thin with no part ending (beginning) in it.
void rl_compact(BoundaryList& list);
/// Gives the chained parts their first and last row or column.
void rl_setidx(const BoundaryList& list);

}  // namespace nuv::layout
