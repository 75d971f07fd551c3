// The outline of a table around a group of white areas.
//
// Side by side the outer edges of the cells are followed in stretches. For each stretch the search
// goes outwards to where the ruling ends, and on along bars that leave it. The records of the four
// sides are then fitted to each other at the corners, and the component's outline is clipped to
// them.
#include <cstdlib>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/settings.h"
#include "layout/tables/table_sides.h"
#include "layout/tables/tables.h"
#include "layout/tables/white_tables.h"

namespace nuv::layout {
namespace {

/// The table test combines white areas and moves their edges; this undoes both.
bool test_for_table(RectBlock* copy) {
    const bool table = if_table(copy);
    recover_combined_white(copy);
    for (WhiteArea* w = copy->white_head; w != nullptr; w = w->next)
        save_rectangle(w, *w);
    return table;
}

/// Follows one side; answers the outermost edge of its cells.
int trace_side(const RectBlock* copy, Side side, const Rect& region, SideList& records) {
    const int16_t bounds[] = {region.x0, region.x1, region.y0, region.y1};  // by Side
    int16_t* profile = settings.pub_list1;
    const Verge verge = white_verges(copy, side, profile);
    // Only along long stretches does the search leave the surroundings of the cells.
    const int longest = along_rows(side) ? settings.MAXFONT_VRI : settings.MAXFONT_HRI;
    const int limit = std::min(longest, (verge.last - verge.first) / 3);
    int begin = verge.first;
    for (int i = verge.first + 1; i <= verge.last; i++) {
        if (profile[i] == profile[begin] && i != verge.last) continue;
        const int at = profile[begin], bound = i - begin > limit ? bounds[side] : verge.extreme;
        const int edge = edge_by_pairs(copy, side, begin, i - 1, at, bound, bounds[side]);
        check_attach(copy, side, begin, i - 1, at, edge, bounds[side], records);
        begin = i;
    }
    return verge.extreme;
}

/// A single short stretch that reaches far out follows its neighbour.
void validate_long_attach(SideList& list, int extreme, Side side) {
    const int size = along_rows(side) ? settings.HSFONT : settings.VSFONT;
    int outliers = 0, at = 0;
    for (int i = 0; i < list.count; i++) {
        const SideRecord& r = list[i];
        if (r.to - r.from > size || outwards(side) * (r.edge - extreme) <= size) continue;
        outliers++;
        at = i;
    }
    if (list.count < 2 || outliers != 1) return;
    const auto follow = [&](int neighbour) {
        if (neighbour < 0 || neighbour >= list.count) return false;
        const SideRecord& other = list[neighbour];
        if (other.verge != list[at].verge || std::abs(other.edge - list[at].edge) <= size / 2)
            return false;
        list[at].edge = other.edge;
        return true;
    };
    if (!follow(at + 1)) follow(at - 1);
}

// ---- corners

bool meet(int a0, int a1, int b0, int b1) {
    return a1 >= b0 && b1 >= a0;
}
/// Whether a record of a crossing side lies within the band between a record's verge and edge.
bool in_band(const SideRecord& crossing, const SideRecord& r) {
    return meet(crossing.from, crossing.to, std::min(r.verge, r.edge), std::max(r.verge, r.edge));
}

/// Two neighbours that overlap: a crossing side between them decides where they part.
void part_neighbours(SideRecord& r, SideRecord& s, const SideList& before, const SideList& behind) {
    if (s.from >= r.to) return;
    int low = s.from, high = r.to;
    const auto narrow = [&](const SideRecord& c, int c0, int c1) {
        if (!meet(c0, c1, s.from, r.to)) return;
        if (in_band(c, r)) low = std::max(low, c1);
        if (in_band(c, s)) high = std::min(high, c0);
    };
    for (const SideRecord& c : before)
        narrow(c, c.edge, c.verge);
    for (const SideRecord& d : behind)
        narrow(d, d.verge, d.edge);
    if (high > low || s.from == low || r.to == high) return;
    s.from = static_cast<int16_t>(high);
    r.to = static_cast<int16_t>(low);
}

/// Fits the records of a side to each other and to the two sides that cross it: the one before its
/// first record and the one behind its last.
void fix_slist_ends(SideList& list, const SideList& before, const SideList& behind) {
    if (list.count == 0) return;
    for (int k = 0; k + 1 < list.count; k++)
        part_neighbours(list[k], list[k + 1], before, behind);

    SideRecord &first = list[0], &last = list[list.count - 1];
    int16_t start = first.to;
    for (const SideRecord& c : before)
        if (meet(c.edge, c.verge, first.from, first.to) && in_band(c, first))
            start = std::min(start, c.edge);
    const int16_t first_to = first.to;
    if (start < first.to) first.from = start;

    const int16_t last_from = last.from;
    int16_t end = last.from;
    for (const SideRecord& d : behind)
        if (meet(d.verge, d.edge, last.from, last.to) && in_band(d, last))
            end = std::max(end, d.edge);
    if (end > last.from) last.to = end;

    first.from = std::min(first.from, first_to);
    for (const SideRecord& c : before)
        first.from = std::min(first.from, c.verge);
    for (int k = 0; k + 1 < list.count; k++)
        list[k].to = std::max(list[k].to, list[k + 1].from);
    last.to = std::max(last.to, last_from);
    for (const SideRecord& d : behind)
        last.to = std::max(last.to, d.verge);
}

bool cut_outline(RectBlock* copy, const RectBlock* source, CrossingRow* crossings,
                 const TableSides& sides, int top, int bottom) {
    TraceMemory memory;
    const bool cut = extract_pairs(copy, source, crossings, sides) &&
                     validate_newblock(copy, crossings, top, bottom);
    if (cut) {
        copy->set_size();
        put_outline_into_element(copy, crossings, memory.starts, memory.ends);
    }
    clear_crossings(crossings, source->y0, source->y1);
    return cut;
}

}  // namespace

void SideList::add(int from, int to, int verge, int edge) {
    if (count == room) {
        room = std::max(2 * room, 16);
        SideRecord* grown = bm_new<SideRecord>(room);
        std::copy(begin(), end(), grown);
        records = grown;
    }
    records[count++] = {static_cast<int16_t>(from), static_cast<int16_t>(to),
                        static_cast<int16_t>(verge), static_cast<int16_t>(edge)};
}

bool extract_white_neighbors(RectBlock* copy, const RectBlock* source, const TraceTables& tables,
                             const Rect& region) {
    constexpr int kFewest = 4;
    const bool single = spec_mode(Stage::kSingleCells);
    if (copy->white_head == nullptr) return false;
    if (!single && !spec_mode(Stage::kSmallTables) && copy->white_count < kFewest) return false;
    if (!single && !test_for_table(copy)) return false;

    TableSides sides;
    int extremes[4];
    for (const Side side : {kLeftSide, kRightSide, kUpperSide, kLowerSide})
        extremes[side] = trace_side(copy, side, region, sides[side]);
    for (const Side side : {kLeftSide, kRightSide, kUpperSide, kLowerSide})
        validate_long_attach(sides[side], extremes[side], side);
    for (const Side side : {kUpperSide, kLowerSide})
        fix_slist_ends(sides[side], sides[kLeftSide], sides[kRightSide]);
    for (const Side side : {kLeftSide, kRightSide})
        fix_slist_ends(sides[side], sides[kUpperSide], sides[kLowerSide]);
    return cut_outline(copy, source, tables.crossings, sides, extremes[kUpperSide],
                       extremes[kLowerSide]);
}

}  // namespace nuv::layout
