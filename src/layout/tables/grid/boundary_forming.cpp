// Forming the boundaries between a table's rows, or between its columns.
//
// The sides of all cell parts propose boundaries. Those closer than the tolerance are merged; the
// parts' sides then tell how much the table is skewed, and a skewed table gets a wider tolerance.
// Thick rulings are merged too, though they are wider. At the end each part learns which grid rows
// (columns) it covers and which of them its contents span.
#include <algorithm>
#include <cstdlib>

#include "layout/tables/grid/boundaries.h"

namespace nuv::layout {
namespace {

/// Slope of the least-squares line through the points; 0 when it is upright.
double fitted_slope(const int16_t* xs, const int16_t* ys, int n) {
    double mean_x = 0, mean_y = 0;
    for (int i = 0; i < n; i++) {
        mean_x += xs[i];
        mean_y += ys[i];
    }
    mean_x /= n;
    mean_y /= n;
    double mixed = 0, square = 0;
    for (int i = 0; i < n; i++) {
        mixed += (xs[i] - mean_x) * (ys[i] - mean_y);
        square += (xs[i] - mean_x) * (xs[i] - mean_x);
    }
    return square == 0 ? 0 : mixed / square;
}

/// Slope of the boundaries across the table; 0 when too few parts tell it. Offsets from each
/// boundary's outermost part put the parts of all boundaries on a single line.
double measured_skew(const BoundaryList& list, int n) {
    constexpr int kFewParts = 3, kFewPoints = 6;
    constexpr double kSteepest = 0.1;
    Scratch<int16_t> xs(n, false), ys(n, false);
    int points = 0;
    for (int k = 1; k < list.count; k++) {
        int parts = 0, outermost = -1;
        for (const RectBlock* p = list.before[k]; p != nullptr; p = p->prev, parts++)
            if ((p->white_head->edges & list.far_edge()) == 0)
                outermost = std::max(outermost, list.far(*p->white_head));
        if (parts <= kFewParts) continue;
        for (const RectBlock* p = list.before[k]; p != nullptr; p = p->prev) {
            if ((p->white_head->edges & list.far_edge()) != 0) continue;
            xs[points] = list.start(*p->white_head);
            ys[points++] = static_cast<int16_t>(list.far(*p->white_head) - outermost);
        }
    }
    if (points < kFewPoints) return 0;
    const double slope = fitted_slope(xs, ys, points);
    return std::abs(slope) > kSteepest ? 0 : slope;
}

void set_skew(BoundaryList& list, const RectBlock* table, int n) {
    list.skew = static_cast<int>(10000 * measured_skew(list, n));
    const int half = list.short_limit / 2;
    if (std::abs(list.along().length(*table) * list.skew) / 10000 > half)
        list.skew = list.skew > 0 ? half : -half;
}

/// Raises the tolerance to what a boundary drifts across the table; false when it suffices.
bool widen_tolerance(BoundaryList& list, const RectBlock* table) {
    const int drift = std::abs((list.along().length(*table) * list.skew + 5000) / 10000);
    const int wanted = std::min(drift, 2 * list.point());
    if (list.tolerance >= wanted) return false;
    list.tolerance = wanted;
    return true;
}

/// The mean white between the parts on both sides of interval i, or 0 when they face each other
/// along too little of the table.
int ruling_width(const BoundaryList& list, int i, const RectBlock* table) {
    constexpr int kBase = 100;  // keeps small overlaps positive
    const int first = list.start(*table), length = list.along().length(*table);
    Scratch<int> profile(length);
    const auto each_position = [&](const WhiteArea& white, auto visit) {
        const int to = std::min(list.end(white) - first, length - 1);
        for (int x = std::max(list.start(white) - first, 0); x <= to; x++)
            visit(profile[x]);
    };
    for (int k = i; k <= i + 1; k++)
        for (const RectBlock* p = list.after[k]; p != nullptr; p = p->next)
            each_position(*p->white_head, [&](int& at) { at = list.near(*p->white_head) + kBase; });
    for (int k = i; k <= i + 1; k++)
        for (const RectBlock* p = list.before[k]; p != nullptr; p = p->prev)
            each_position(*p->white_head, [&](int& at) {
                if (at > 0) at -= list.far(*p->white_head);
            });

    int sum = 0, count = 0;
    for (int x = 0; x < length; x++) {
        const int gap = profile[x] - kBase;
        if (gap < 0 || gap > 2 * list.tolerance) continue;
        sum += gap;
        count++;
    }
    return count > std::min(length / 2, 2 * list.short_limit) ? sum / count : 0;
}

/// Merges the two boundaries of each thick ruling. A merged one isn't compared with its neighbour.
void merge_thick_rulings(BoundaryList& list, const RectBlock* table) {
    const int widest = std::min(2 * list.tolerance, 2 * list.point());
    for (int i = 0; i < list.last(); i++)
        if (list.pos[i + 1] - list.pos[i] <= widest && !pinned(list, i) &&
            ruling_width(list, i, table) >= list.point())
            merge_interval(list, i);
}

bool enter_parts(BoundaryList& list, RectBlock** parts, int n) {
    for (int i = 0; i < n; i++) {
        RectBlock* part = parts[i];
        const WhiteArea& white = *part->white_head;
        part->prev = part->next = nullptr;
        if ((white.edges & list.far_edge()) == 0 &&
            !rl_entry(list, list.far(white) + 1, part, nullptr))
            return false;
        if ((white.edges & list.near_edge()) == 0 &&
            !rl_entry(list, list.near(white) - 1, nullptr, part))
            return false;
    }
    return true;
}

/// A far side on the table's outline ends at the first boundary behind the part's contents.
bool attach_far_side(BoundaryList& list, const RectBlock* table, RectBlock* part) {
    WhiteArea& white = *part->white_head;
    int k = boundary_from(list, list.far(*part));
    if (k == list.count) {
        if (!rl_entry(list, list.far(*table), part, nullptr)) return false;
        rl_setidx(list);
        return true;
    }
    k = k == 0 ? 1 : std::max<int>(k, list.first_cell(white));
    // A part that begins after the last boundary has no place in the grid.
    if (k < list.count) add_before(list, k, part);
    list.last_cell(white) = static_cast<int16_t>(k);
    return true;
}

/// A near side on the outline begins at the last boundary before the contents.
bool attach_near_side(BoundaryList& list, const RectBlock* table, RectBlock* part) {
    WhiteArea& white = *part->white_head;
    int k = boundary_up_to(list, list.near(*part));
    if (k < 0) {
        if (!rl_entry(list, list.near(*table), nullptr, part)) return false;
        rl_setidx(list);
        return true;
    }
    if (list.last_cell(white) > 0) k = std::min(k, list.last_cell(white) - 1);
    add_after(list, k, part);
    list.first_cell(white) = static_cast<int16_t>(k + 1);
    return true;
}

bool attach_outline_sides(BoundaryList& list, const RectBlock* table, RectBlock** parts, int n) {
    for (int i = 0; i < n; i++) {
        const uint8_t edges = parts[i]->white_head->edges;
        if ((edges & list.far_edge()) != 0 && !attach_far_side(list, table, parts[i])) return false;
        if ((edges & list.near_edge()) != 0 && !attach_near_side(list, table, parts[i]))
            return false;
    }
    return true;
}

/// All steps on the lists; false when no grid comes out.
bool form(BoundaryList& list, RectBlock* table, RectBlock** parts, int n) {
    if (!rl_entry(list, list.near(*table), nullptr, nullptr) ||
        !rl_entry(list, list.far(*table), nullptr, nullptr) || !enter_parts(list, parts, n))
        return false;
    rl_dotline(list, table);
    rl_reduce(list, list.tolerance);
    set_skew(list, table, n);
    if (widen_tolerance(list, table)) rl_reduce(list, list.tolerance);
    merge_thick_rulings(list, table);
    if (list.count < 2) return false;
    rl_setidx(list);
    if (!attach_outline_sides(list, table, parts, n)) return false;
    rl_compact(list);
    rl_setidx(list);
    return list.count >= 2;
}

}  // namespace

int rl_form(BoundaryList& list, RectBlock* table, RectBlock** parts, int n) {
    // Boundaries are different positions on the map, so the lists can't fill up.
    const int capacity = settings.LIST_SIZE;
    Scratch<RectBlock*> before(capacity), after(capacity);
    Scratch<int16_t> pos(capacity);
    list.capacity = capacity;
    list.count = 0;
    list.before = before;
    list.after = after;
    list.pos = pos;
    const bool formed = form(list, table, parts, n);
    for (int i = 0; formed && i < n; i++) {
        if ((parts[i]->kind & kPartGround) == 0) {
            rl_set_bi(list, parts[i], parts[i]);
        } else {
            list.first_content(*parts[i]) = list.first_cell(*parts[i]->white_head);
            list.last_content(*parts[i]) = list.last_cell(*parts[i]->white_head);
        }
    }
    list.before = list.after = nullptr;
    list.pos = formed ? bm_new<int16_t>(list.count) : nullptr;
    if (!formed) return -1;
    std::copy_n(pos.get(), list.count, list.pos);
    return 1;
}

}  // namespace nuv::layout
