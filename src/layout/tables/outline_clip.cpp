// Cutting a table out of the outline that it is part of.
//
// The records of the four sides say how far the table reaches in each row. Notches between them are
// filled, then each row of the outline is clipped.
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/table_sides.h"

namespace nuv::layout {
namespace {

/// How far the table reaches in each map row, in the shared scratch lists.
struct RowBounds {
    // Indexed by the map row itself, not counted from first, so both lists must reach as far as
    // the source's y1.
    int16_t *left, *right;
    int first, last;  // rows

    void include(int from, int to, int x0, int x1) {
        for (int y = from; y <= to; y++) {
            left[y] = static_cast<int16_t>(std::min<int>(left[y], x0));
            right[y] = static_cast<int16_t>(std::max<int>(right[y], x1));
        }
    }
};

/// A record's place as a rectangle.
Rect band(const SideRecord& r, Side side) {
    const int16_t low = std::min(r.verge, r.edge), high = std::max(r.verge, r.edge);
    return along_rows(side) ? Rect{low, high, r.from, r.to} : Rect{r.from, r.to, low, high};
}

/// The bounds of all rows; false when the sides leave the source's rows.
bool set_bounds(RowBounds& bounds, const RectBlock* source, const TableSides& sides) {
    // The range starts inside out, so the first record sets both ends.
    bounds.first = source->y1;
    bounds.last = source->y0;
    for (const Side side : {kLowerSide, kUpperSide, kLeftSide, kRightSide})
        for (const SideRecord& r : sides[side]) {
            const Rect place = band(r, side);
            bounds.first = std::min<int>(bounds.first, place.y0);
            bounds.last = std::max<int>(bounds.last, place.y1);
        }
    // Must come before the second pass: include() writes to every row of a record, and only the
    // source's rows are prepared for it.
    if (bounds.last < bounds.first || bounds.first < source->y0 || bounds.last > source->y1)
        return false;

    // Each row starts with its bounds crossed over, so that the first record to reach it sets
    // both.
    std::fill(bounds.left + source->y0, bounds.left + source->y1 + 1, source->x1);
    std::fill(bounds.right + source->y0, bounds.right + source->y1 + 1, source->x0);
    for (const Side side : {kLowerSide, kUpperSide, kLeftSide, kRightSide})
        for (const SideRecord& r : sides[side]) {
            const Rect place = band(r, side);
            bounds.include(place.y0, place.y1, place.x0, place.x1);
        }
    return true;
}

// Enters a clipped run as a start and an end in its row's crossings, and widens the table's
// rectangle to hold it.
void checkin_pair(RectBlock* table, CrossingRow* crossings, int y, RunPair run) {
    add_y_list(run.start, y, kRunStart, crossings);
    add_y_list(run.end, y, kRunEnd, crossings);
    const int16_t row = static_cast<int16_t>(y);
    compare_rect({run.start, run.end, row, row}, *table);
}

bool has_run(const CrossingRow& row) {
    return row.starts != 0 && row.ends != 0;
}

}  // namespace

// Fills notches, stretches that lie further in than the rows on both sides of them, and returns
// how many rows it changed. One pass may leave a shallower notch behind: on the right side 10 8 5
// 7 10 becomes 10 8 7 7 10, then 10 8 8 8 10, then all 10. Callers therefore repeat it until it
// returns 0.
int flatten_edge(int16_t* bounds, int first, int last, Side side) {
    const int out = outwards(side);
    int changed = 0, notch = 0;  // 0: none is open
    for (int i = first + 1; i <= last; i++) {
        const int step = out * (bounds[i] - bounds[i - 1]);
        if (step < 0) {
            // A further step inwards moves the notch's start, so only the flat floor of a stepped
            // notch is raised at a time.
            notch = i;
        } else if (step > 0 && notch != 0) {
            const int16_t level =
                static_cast<int16_t>(innermost(side, bounds[notch - 1], bounds[i]));
            std::fill(bounds + notch, bounds + i, level);
            changed += i - notch;
            notch = 0;
        }
    }
    return changed;
}

// Clips the source's runs to the bounds and collects them in crossings and the table's rectangle.
// A false result from the final check comes after crossings has been filled.
bool extract_pairs(RectBlock* table, const RectBlock* source, CrossingRow* crossings,
                   const TableSides& sides) {
    RowBounds bounds{settings.pub_list3, settings.pub_list4, 0, 0};
    if (!set_bounds(bounds, source, sides)) return false;
    while (flatten_edge(bounds.left, bounds.first, bounds.last, kLeftSide) != 0) {
    }
    while (flatten_edge(bounds.right, bounds.first, bounds.last, kRightSide) != 0) {
    }

    // Inside out as well, for checkin_pair to widen.
    static_cast<Rect&>(*table) = {source->x1, 0, source->y1, 0};
    int16_t* hit = settings.pub_list1;
    std::fill(hit + source->x0, hit + source->x1 + 1, int16_t{0});
    for (int y = bounds.first; y <= bounds.last; y++) {
        const RowRecord* row = row_at(source, y);
        for (int i = 0; row != nullptr && i < row->count; i++) {
            // With bounds 10 to 30, a run 5 to 40 becomes 10 to 30, while 32 to 40 becomes 32 to
            // 30 and is dropped.
            const RunPair run{std::max(row->pairs()[i].start, bounds.left[y]),
                              std::min(row->pairs()[i].end, bounds.right[y])};
            if (run.start > run.end) continue;
            checkin_pair(table, crossings, y, run);
            std::fill(hit + run.start, hit + run.end + 1, int16_t{1});
        }
    }
    // Fails when no run was left, or when some column between the table's edges has no ink in any
    // row.
    return table->x0 <= table->x1 &&
           std::find(hit + table->x0, hit + table->x1 + 1, 0) == hit + table->x1 + 1;
}

// Walks outwards from top and bottom and cuts the table off before the first row without a run:
// with top 20 and row 17 empty, y0 becomes 18. An empty row between top and bottom can't be cut
// away, so it makes the result false.
bool validate_newblock(RectBlock* table, const CrossingRow* crossings, int top, int bottom) {
    for (int y = top - 1; y >= table->y0; y--)
        if (!has_run(crossings[y])) {
            table->y0 = static_cast<int16_t>(y + 1);
            break;
        }
    for (int y = bottom + 1; y <= table->y1; y++)
        if (!has_run(crossings[y])) {
            table->y1 = static_cast<int16_t>(y - 1);
            break;
        }
    return table->y0 <= table->y1 &&
           std::all_of(crossings + table->y0, crossings + table->y1 + 1, has_run);
}

}  // namespace nuv::layout
