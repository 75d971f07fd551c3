// Where the cells of a table end on each side, and where its ruling does.
#include "layout/tables/table_sides.h"

#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

/// The white areas' edges as a side sees them.
struct SideEdges {
    int16_t WhiteArea::*from;
    int16_t WhiteArea::*to;
    int16_t WhiteArea::*outer;
};
// The pointers name the saved rectangle, so a change to an area's x0 to y1 goes unseen here until
// it is saved again.
SideEdges edges_of(Side side) {
    switch (side) {
        case kLeftSide:
            return {&WhiteArea::saved_y0, &WhiteArea::saved_y1, &WhiteArea::saved_x0};
        case kRightSide:
            return {&WhiteArea::saved_y0, &WhiteArea::saved_y1, &WhiteArea::saved_x1};
        case kUpperSide:
            return {&WhiteArea::saved_x0, &WhiteArea::saved_x1, &WhiteArea::saved_y0};
        default:
            return {&WhiteArea::saved_x0, &WhiteArea::saved_x1, &WhiteArea::saved_y1};
    }
}

/// The thickness of a line across a side.
int line_across(Side side) {
    return along_rows(side) ? settings.HSPOINTI : settings.VSPOINTI;
}

/// Evens out the profile, so that small steps of single cells don't split the side. A cell may stay
/// a line's width inside of its neighbours; a stretch too short for a run joins the one before it.
void smooth(int16_t* profile, const Verge& verge, Side side, int nothing) {
    // A run's length is measured along the side, so this is the line thickness of the direction
    // that line_across() doesn't use.
    const int shortest = along_rows(side) ? settings.VSPOINTI : settings.HSPOINTI;
    const auto in_run = [&](int value, int run_value) {
        // Positive when the value lies inside of the run. On the left side with a tolerance of 3,
        // a run at 100 takes in 102, but neither 104 (too far in) nor 99 (further out).
        const int inside = outwards(side) * (run_value - value);
        return inside >= 0 && inside <= line_across(side);
    };
    int begin = verge.first;
    int16_t value = profile[begin], before = value;
    bool first_run = true;
    for (int i = verge.first + 1; i <= verge.last; i++) {
        if (in_run(profile[i], value) && i != verge.last) continue;
        // A place without white areas doesn't end a run; the fill below gives it the value of the
        // run around it.
        if (profile[i] == nothing) continue;
        if (i - begin < shortest) {
            // Before the first long run there is nothing to join, so the start only moves on. The
            // first long run then reaches back to verge.first and covers what was skipped.
            if (first_run) {
                begin = i;
                value = before = profile[i];
                continue;
            }
            value = before;
        }
        if (first_run) begin = verge.first;
        first_run = false;
        std::fill(profile + begin, profile + i, value);
        before = value;
        // Where the next value fits the one just written, as behind a short bump, the old value
        // carries on and the side isn't split.
        if (!in_run(profile[i], value)) value = profile[i];
        begin = i;
    }
    // The fills end before i, so the last place must be given its run's value separately.
    profile[verge.last] = before;
}

/// How many of the rows s to e the outline covers, for each column from the start outwards to the
/// end.
int16_t* column_coverage(const RectBlock* block, int s, int e, int start, int end) {
    // The outline is stored as runs in rows, so one pass over them counts all columns at once. The
    // result lies in shared scratch memory, holds only from low to high, and is overwritten by the
    // next call.
    int16_t* count = settings.pub_list3;
    const int low = std::min(start, end), high = std::max(start, end);
    std::fill(count + low, count + high + 1, int16_t{0});
    for (int y = s; y <= e; y++) {
        const RowRecord* row = row_at(block, y);
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const int x1 = std::min<int>(row->pairs()[i].end, high);
            for (int x = std::max<int>(row->pairs()[i].start, low); x <= x1; x++)
                count[x]++;
        }
    }
    return count;
}

/// The area of deep notches in one side: stretches of the profile that stay far inside the box.
int64_t notch_area(const int16_t* profile, int top, int bottom, int side_x) {
    // With HSPOINTI at 3, a run must be longer than 6 rows and deeper than 12 pixels: 20 rows at a
    // depth of 30 add 600.
    const int shortest = 2 * settings.HSPOINTI, deepest_flat = 4 * settings.HSPOINTI;
    int64_t area = 0;
    int begin = top, value = side_x;
    const auto end_run = [&](int y) {
        const int depth = std::abs(value - side_x);
        if (y - begin > shortest && depth > deepest_flat) area += int64_t{depth} * (y - begin);
    };
    for (int y = top; y <= bottom; y++) {
        if (profile[y] == value) continue;
        end_run(y);
        begin = y;
        value = profile[y];
    }
    // Runs are closed only where the value changes, so the last one is still open; bottom + 1
    // makes its length include the bottom row.
    end_run(bottom + 1);
    return area;
}

}  // namespace

Verge white_verges(const RectBlock* block, Side side, int16_t* profile) {
    const SideEdges edges = edges_of(side);
    const Axis& along = along_rows(side) ? kRows : kColumns;
    const Axis& across = along_rows(side) ? kColumns : kRows;
    const int low = block->*along.first, high = block->*along.last;
    // The block's opposite edge is the innermost value, so outermost() prefers an area's edge to
    // it, and smooth() reads it as an empty place.
    const int16_t nothing = outwards(side) < 0 ? block->*across.last : block->*across.first;
    std::fill(profile + low, profile + high + 1, nothing);

    // First and last start out swapped, so that the min and max below take both from the first
    // area.
    Verge verge{high, low, nothing};
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        const int outer = w->*edges.outer;
        for (int i = w->*edges.from; i <= w->*edges.to; i++)
            profile[i] = static_cast<int16_t>(outermost(side, profile[i], outer));
        verge.extreme = outermost(side, verge.extreme, outer);
        verge.first = std::min<int>(verge.first, w->*edges.from);
        verge.last = std::max<int>(verge.last, w->*edges.to);
    }
    smooth(profile, verge, side, nothing);
    return verge;
}

int edge_by_pairs(const RectBlock* block, Side side, int s, int e, int verge, int bound,
                  int region) {
    constexpr int kEnough = 25;
    const int out = outwards(side), half = (line_across(side) + 1) / 2;
    // The search starts half a line outside the cells, within the ruling itself. On the left side
    // with verge 100, a line of 3, bound 40 and region 10, it runs from 98 to 38; a region of 50
    // would end it at 50.
    const int start = verge + out * half;
    const int stop = innermost(side, region, bound + out * half);
    // Without this, a start already past the stop would walk away from it and the != test below
    // would never end the loop.
    if (out * (start - stop) > 0) return stop;

    const int16_t* covered = along_rows(side) ? column_coverage(block, s, e, start, stop) : nullptr;
    int at = start;
    for (; at != stop; at += out) {
        // Needs s <= e, or the division fails. Of 10 rows, 3 covered (30) carry the search on and
        // 2 (20) end it at that column.
        const int percent =
            covered != nullptr ? 100 * covered[at] / (e - s + 1) : black_pairratio(block, s, e, at);
        if (percent < kEnough) break;
    }
    return at;
}

int black_pairratio(const RectBlock* block, int x0, int x1, int y) {
    // An empty range counts as uncovered, which also keeps the division below from a zero width.
    const RowRecord* row = x0 <= x1 ? row_at(block, y) : nullptr;
    if (row == nullptr) return 0;
    int covered = 0;
    for (int i = 0; i < row->count; i++) {
        const RunPair run = row->pairs()[i];
        // Both ends of a run are inclusive, and runs outside the range give 0. For columns 10 to
        // 19, runs 5-12 and 18-30 cover 3 + 2, so 50 percent.
        covered += std::max(0, std::min<int>(run.end, x1) - std::max<int>(run.start, x0) + 1);
    }
    return 100 * covered / (x1 - x0 + 1);
}

int fill_white_into_semi_rect(const RectBlock* block) {
    const auto counts = [](const WhiteArea* w) {
        return w->width > 2 * settings.HSPOINTI || w->height > 2 * settings.VSPOINTI;
    };
    // These are the lists that white_verges() callers may use for a profile, so a profile in
    // pub_list1 is lost after this call.
    int16_t *left = settings.pub_list1, *right = settings.pub_list2;
    std::fill(left + block->y0, left + block->y1 + 1, block->x1);
    std::fill(right + block->y0, right + block->y1 + 1, block->x0);
    ErectRect box{};
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        if (!counts(w)) continue;
        compare_erect(*w, box);
        for (int y = w->y0; y <= w->y1; y++) {
            left[y] = std::min(left[y], w->x0);
            right[y] = std::max(right[y], w->x1);
        }
    }
    // No area was large enough to count, so there is no rectangle to divide by.
    if (box.height == 0) return 0;

    int64_t filled =
        notch_area(left, box.y0, box.y1, box.x0) + notch_area(right, box.y0, box.y1, box.x1);
    uint8_t** cells = bm_cmatrix(box.height, box.width);
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        if (!counts(w) || w->runs == nullptr) continue;
        for (int i = 0; i < w->height; i++) {
            const RowRecord* row = w->runs[i];
            if (row->count == 0) continue;
            uint8_t* cell = cells[w->y0 + i - box.y0] + row->pairs()[0].start - box.x0;
            for (uint8_t* end = cell + row_extent(row); cell != end; cell++) {
                // Areas may share pixels; the mark lets each pixel count once.
                filled += *cell == 0;
                *cell = 1;
            }
        }
    }
    bm_free_cmatrix(cells, box.height, box.width);
    return static_cast<int>(100 * filled / (int64_t{box.width} * box.height));
}

}  // namespace nuv::layout
