// How far a table is turned on the page.
//
// Cells side by side in a row have the same height, and each lies a little lower than the one
// before it, or a little higher. Cells of a column move sideways by as much.
#include "layout/tables/slant.h"

#include <algorithm>
#include <cstdlib>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr int kDrift = 5;        // map pixels
constexpr int kSteepStep = 25;   // a cell may be this many times as wide as its step is high
constexpr int kSteepest = 1000;  // more is no table's slant

/// Sums over neighbours, doubled.
struct Steps {
    int64_t across = 0, along = 0;
    int pairs = 0;
};

/// Measures the steps between cells that follow each other along an axis.
Steps measure(const Rect* cells, int count, const Axis& along, const Axis& across, int point) {
    const int widest_rule = 2 * point;
    Scratch<const Rect*> sorted(count, false);
    for (int i = 0; i < count; i++)
        sorted[i] = &cells[i];
    std::sort(sorted.get(), sorted.get() + count,
              [&](const Rect* a, const Rect* b) { return a->*across.first < b->*across.first; });
    Steps steps;
    for (int i = 0; i < count; i++) {
        // Wide cells have high steps, but lower ones than the next row.
        const int steep =
            std::min(along.length(*sorted[i]) / kSteepStep, across.length(*sorted[i]) / 3);
        const int most = std::max({kDrift, 2 * point, steep});
        for (int j = i + 1; j < count; j++) {
            const Rect *a = sorted[i], *b = sorted[j];
            if (b->*across.first - a->*across.first >= most) break;
            if (std::abs(b->*across.last - a->*across.last) >= most) continue;
            if (b->*along.first < a->*along.first) std::swap(a, b);
            const int rule = b->*along.first - a->*along.last;
            // The rectangles around turned cells overlap.
            const int overlap = across.length(*a) * kSteepest / 20000;
            if (rule <= -overlap || rule > widest_rule) continue;
            steps.across += b->*across.first + b->*across.last - a->*across.first - a->*across.last;
            steps.along += b->*along.first + b->*along.last - a->*along.first - a->*along.last;
            steps.pairs++;
        }
    }
    return steps;
}

}  // namespace

Rect Slant::upright(const Rect& r) const {
    if (slope == 0) return r;
    const int width = kColumns.length(r), height = kRows.length(r);
    const int dx = shift(kRows.middle(r)), dy = fall(kColumns.middle(r));
    // The corners reach beyond the sides.
    const int corner_x = std::min(std::abs(slope) * height / 20000, (width - 1) / 2);
    const int corner_y = std::min(std::abs(slope) * width / 20000, (height - 1) / 2);
    return {static_cast<int16_t>(r.x0 - dx + corner_x), static_cast<int16_t>(r.x1 - dx - corner_x),
            static_cast<int16_t>(r.y0 - dy + corner_y), static_cast<int16_t>(r.y1 - dy - corner_y)};
}

Slant find_slant(const Rect& table, const Rect* cells, int count) {
    Steps rows = measure(cells, count, kColumns, kRows, settings.VSPOINTI);
    const Steps columns = measure(cells, count, kRows, kColumns, settings.HSPOINTI);
    if (2 * (rows.pairs + columns.pairs) < count) return {};
    // In a table of two columns, wide cells may fall by a whole row and pair with the next one's.
    // Such pairs are at most half as many as the columns' own; true ones would be more.
    if (2 * rows.pairs <= columns.pairs) rows = {};
    if (rows.along + columns.along == 0) return {};
    const int slope =
        static_cast<int>((rows.across - columns.across) * 10000 / (rows.along + columns.along));
    const int length = std::max(kColumns.length(table), kRows.length(table));
    if (std::abs(slope) > kSteepest || std::abs(slope) * length / 10000 < kDrift) return {};
    return {slope, kColumns.middle(table), kRows.middle(table)};
}

Slant slant_of_whites(const RectBlock* table) {
    const int count = count_white(table->white_head);
    Scratch<Rect> cells(count, false);
    int n = 0;
    for (const WhiteArea* w = table->white_head; w != nullptr; w = w->next)
        cells[n++] = *w;
    return find_slant(*table, cells.get(), count);
}

}  // namespace nuv::layout
