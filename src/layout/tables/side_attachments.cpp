// Bars that run on from a table: the rule of a row that goes past the frame, or of a column.
//
// Where such a bar leaves the table's edge, both its sides must be straight over more than the
// width of a character. The table then reaches as far as the bar does.
#include <cstdlib>

#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/table_sides.h"

namespace nuv::layout {
namespace {

/// A bar: the places it takes on the side, and how far it reaches out. Length 0: none.
struct Bar {
    int from, to, length;
};

/// The records of one stretch, cut up where bars leave it.
class Stretch {
  public:
    Stretch(Side side, int from, int to, int verge, int edge, int region, SideList& records)
        : side_(side),
          from_(from),
          to_(to),
          verge_(verge),
          edge_(edge),
          region_(region),
          records_(records) {}
    void put(const Bar& bar) {
        if (from_ < bar.from) records_.add(from_, bar.from - 1, verge_, edge_);
        const int reach = edge_ + outwards(side_) * (bar.length - 1);
        records_.add(bar.from, bar.to, verge_, innermost(side_, reach, region_));
        from_ = bar.to + 1;
    }
    bool done() const { return from_ > to_; }
    /// Records what no bar has taken.
    void finish() {
        if (!done()) records_.add(from_, to_, verge_, edge_);
    }

  private:
    Side side_;
    int from_, to_, verge_, edge_, region_;
    SideList& records_;
};

// ---- bars to the left and right

/// The runs of one row as they lie beyond the edge column: near and far end, counted outwards.
struct Beyond {
    const RectBlock* block;
    Side side;
    int edge;

    RunPair distances(RunPair run) const {
        const auto at = [](int d) { return static_cast<int16_t>(d); };
        return side == kLeftSide ? RunPair{at(edge - run.end), at(edge - run.start)}
                                 : RunPair{at(run.start - edge), at(run.end - edge)};
    }
    template <class Test>
    bool any(int y, Test test) const {
        const RowRecord* row = row_at(block, y);
        for (int i = 0; row != nullptr && i < row->count; i++)
            if (test(distances(row->pairs()[i]))) return true;
        return false;
    }
    bool reached_by(int y) const {
        return any(y, [](RunPair run) { return run.end >= 0; });
    }
    bool covered_in(int y) const {
        return any(y, [](RunPair run) { return run.start <= 0 && run.end >= 0; });
    }
};

/// The bar in the rows u to v, each of which has something beyond the edge.
Bar side_attachment(const Beyond& beyond, int u, int v) {
    const RectBlock* block = beyond.block;
    const bool left = beyond.side == kLeftSide;
    const int columns = std::abs(beyond.edge - (left ? block->x0 : block->x1)) + 1;
    int16_t *top = settings.pub_list3, *bottom = settings.pub_list4;
    std::fill(top, top + columns, int16_t{-1});
    for (int y = u; y <= v; y++)
        beyond.any(y, [&](RunPair run) {
            for (int i = std::max<int>(run.start, 0); i <= std::min<int>(run.end, columns - 1);
                 i++) {
                if (top[i] < 0) top[i] = static_cast<int16_t>(y);
                bottom[i] = static_cast<int16_t>(y);
            }
            return false;
        });

    // On the right the block's last column doesn't count.
    const int most = left ? columns : columns - 1;
    int length = 0;
    while (length < most && top[length] >= 0)
        length++;
    const int tolerance = 2 * settings.VSPOINTI / 3;
    if (length <= settings.HSFONT || !check_straight(top, length, tolerance) ||
        !check_straight(bottom, length, tolerance))
        return {};
    return {*std::min_element(top, top + length), *std::max_element(bottom, bottom + length),
            length};
}

void attach_beside(const Beyond& beyond, int a, int b, Stretch& stretch) {
    const RectBlock* block = beyond.block;
    for (int y = a; y <= b; y++) {
        if (!beyond.covered_in(y)) continue;
        // The bar's rows and all that adjoin them. What goes on past the stretch is no bar.
        int u = y, v = y;
        while (u > a && beyond.reached_by(u - 1))
            u--;
        while (v < b && beyond.reached_by(v + 1))
            v++;
        const bool open = (u == a && a > block->y0) || (v == b && b < block->y1);
        const Bar bar = open ? Bar{} : side_attachment(beyond, u, v);
        if (bar.length > 0) stretch.put(bar);
        y = v;
    }
}

// ---- bars upwards and downwards

/// Follows one side of a bar away from its first run, row by row, and notes where it lies; how many
/// rows it goes on. Of several runs that touch the bar the outermost one leads on.
int follow_side(const RectBlock* block, int y, int out, RunPair bar, bool left, int16_t* ends) {
    int count = 0;
    while (true) {
        ends[count++] = left ? bar.start : bar.end;
        const RowRecord* row = row_at(block, y += out);
        if (row == nullptr) return count;
        const RunPair* runs = row->pairs();
        int i = left ? 0 : row->count - 1;
        if (left)
            while (i < row->count && runs[i].end < bar.start)
                i++;
        else
            while (i >= 0 && runs[i].start > bar.end)
                i--;
        if (i < 0 || i == row->count || runs[i].start > bar.end || runs[i].end < bar.start)
            return count;
        bar = runs[i];
    }
}

Bar row_attachment(const RectBlock* block, int y, int out, RunPair run, int a, int b) {
    if (run.start < a || run.end > b) return {};
    int16_t *lefts = settings.pub_list3, *rights = settings.pub_list4;
    const int left_length = follow_side(block, y, out, run, true, lefts);
    const int right_length = follow_side(block, y, out, run, false, rights);
    const int tolerance = 2 * settings.HSPOINTI / 3;
    if (std::min(left_length, right_length) <= settings.VSFONT ||
        !check_straight(lefts, left_length, tolerance) ||
        !check_straight(rights, right_length, tolerance))
        return {};
    return {*std::min_element(lefts, lefts + left_length),
            *std::max_element(rights, rights + right_length), std::max(left_length, right_length)};
}

void attach_above_or_below(const RectBlock* block, int y, int out, int a, int b, Stretch& stretch) {
    const RowRecord* row = row_at(block, y);
    for (int i = 0; row != nullptr && i < row->count && !stretch.done(); i++) {
        const RunPair run = row->pairs()[i];
        if (run.start > b) return;
        if (run.end < a) continue;
        const Bar bar = row_attachment(block, y, out, run, a, b);
        if (bar.length > 0) stretch.put(bar);
    }
}

}  // namespace

bool check_straight(const int16_t* values, int count, int tolerance) {
    if (count < 1) return false;
    int sum = 0;
    for (int i = 0; i < count; i++)
        sum += values[i];
    const int mean = sum / count;
    return std::all_of(values, values + count,
                       [&](int value) { return std::abs(value - mean) <= tolerance; });
}

void check_attach(const RectBlock* block, Side side, int s, int e, int verge, int edge, int region,
                  SideList& records) {
    const bool rows = along_rows(side);
    const int margin = 2 * (rows ? settings.VSPOINTI : settings.HSPOINTI);
    const int a = std::max<int>(s - margin, rows ? block->y0 : block->x0);
    const int b = std::min<int>(e + margin, rows ? block->y1 : block->x1);
    Stretch stretch(side, a, b, verge, edge, region, records);
    const int out = outwards(side);
    const bool beyond = out * (region - edge) > 0;
    if (beyond && rows)
        attach_beside({block, side, edge}, a, b, stretch);
    else if (beyond)
        attach_above_or_below(block, edge, out, a, b, stretch);
    stretch.finish();
}

}  // namespace nuv::layout
