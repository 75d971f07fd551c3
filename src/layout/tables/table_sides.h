// The four sides of a table without a full grid: where its cells end, where its ruling ends, and
// which bars run on from there.
#pragma once

#include <algorithm>
#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/nodes/sides.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

constexpr int outermost(Side side, int a, int b) {
    return outwards(side) < 0 ? std::min(a, b) : std::max(a, b);
}
constexpr int innermost(Side side, int a, int b) {
    return outwards(side) < 0 ? std::max(a, b) : std::min(a, b);
}

/// A stretch of one side.
struct SideRecord {
    int16_t from, to;
    int16_t verge;  // where the cells end
    int16_t edge;   // where the table ends, further out
};

/// The records of one side, in arena memory that grows with them.
struct SideList {
    SideRecord* records = nullptr;
    int count = 0, room = 0;

    void add(int from, int to, int verge, int edge);
    SideRecord& operator[](int i) { return records[i]; }
    SideRecord* begin() const { return records; }
    SideRecord* end() const { return records + count; }
};

// ---- where the cells and the ruling end

/// The places along a side that have white areas, and the outermost edge of them all.
struct Verge {
    int first, last;
    int extreme;
};
/// Fills profile[place] with the outer edge of the white areas there, in runs of equal value.
Verge white_verges(const RectBlock* block, Side side, int16_t* profile);

/// Where the outline stops covering the places s to e, going out from the verge. The search ends
/// near `bound` and at `region`.
int edge_by_pairs(const RectBlock* block, Side side, int s, int e, int verge, int bound,
                  int region);
/// Percentage of the columns x0 to x1 that the outline covers in row y.
int black_pairratio(const RectBlock* block, int x0, int x1, int y);

/// Percentage of the white areas' common rectangle that they fill; deep notches in its left and
/// right side count as filled.
int fill_white_into_semi_rect(const RectBlock* block);

// ---- bars that run on

/// Adds the records of the places s to e: where a straight bar leaves the table, it extends it as
/// far as the region goes.
void check_attach(const RectBlock* block, Side side, int s, int e, int verge, int edge, int region,
                  SideList& records);
/// Whether all values lie close to their mean.
bool check_straight(const int16_t* values, int count, int tolerance);

// ---- the outline between the sides

struct TableSides {
    SideList lists[4];  // by Side

    SideList& operator[](Side side) { return lists[side]; }
    const SideList& operator[](Side side) const { return lists[side]; }
};

/// Records what the source's outline has between the sides as crossings, and sets the table's
/// rectangle to it. Fails where a column stays empty.
bool extract_pairs(RectBlock* table, const RectBlock* source, CrossingRow* crossings,
                   const TableSides& sides);
/// One pass over the bounds of the rows first to last that fills notches; how many entries changed.
int flatten_edge(int16_t* bounds, int first, int last, Side side);
/// Drops empty rows above `top` and below `bottom`; whether no other row is empty.
bool validate_newblock(RectBlock* table, const CrossingRow* crossings, int top, int bottom);

}  // namespace nuv::layout
