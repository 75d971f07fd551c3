// Thin lines, straight, slanted or gently bent.
//
// A line has about one run a row (or column), and no run is as thick as a character is wide. Its
// edge may lean or bend, but must have no bumps: halving the line again and again, the point in the
// middle has to lie near the chord between the two ends.
#include <algorithm>
#include <cstdlib>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

template <class Edge>
bool smooth(Edge edge, int low, int high, int tolerance) {
    if (high <= low + 1) return true;
    const int middle = (low + high) / 2;
    const int chord = (edge(low) + edge(high)) / 2;
    return std::abs(edge(middle) - chord) <= tolerance && smooth(edge, low, middle, tolerance) &&
           smooth(edge, middle, high, tolerance);
}

/// A line thinner than 1.7 percent of its length needs no look at its edge.
bool hairline(int thickness, int length) {
    return thickness * 1000 <= length * 17;
}

bool upright_line(const RectBlock* block, int runs) {
    int longest = 0;
    for (int y = block->y0; y <= block->y1; y++) {
        const RowRecord* row = row_at(block, y);
        if (row == nullptr) return false;
        longest = std::max(longest, longest_run(row));
    }
    if (runs * 10 >= 11 * block->height || longest * 10 >= settings.text_width) return false;
    const auto left = [&](int i) { return int{block->runs[i]->pairs()[0].start}; };
    return hairline(block->width, block->height) ||
           smooth(left, 0, block->height - 1, settings.HSPOINTI);
}

bool lying_line(RectBlock* block, int runs) {
    max_vertical(block);
    const int64_t area_a_run10 = int64_t{block->width} * block->height * 10 / runs;
    if (area_a_run10 < std::min(8 * block->width, 3 * settings.HSFONT10) ||
        block->max_vrun * 10 >= settings.text_length)
        return false;
    const auto top = [&](int i) { return int{block->col_runs->pairs()[i].start}; };
    return hairline(block->height, block->width) ||
           smooth(top, 0, block->width - 1, settings.VSPOINTI);
}

}  // namespace

void slant_line(RectBlock* block) {
    constexpr int kDense = 94;
    if (block->density <= kDense) return;
    const int runs = run_count(block);
    if (runs == 0) return;
    if (block->height > block->width) {
        if (upright_line(block, runs)) block->kind = kSlantedTall;
    } else if (lying_line(block, runs)) {
        block->kind = kSlantedWide;
    }
}

}  // namespace nuv::layout
