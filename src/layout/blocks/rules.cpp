// Horizontal and vertical rules, also with text sticking to one side.
//
// An evenly black, thin block is a rule. A longer one is judged by its two long edges: where one is
// straight and the other is not, something touches the rule on that other side. The two tests are
// no mirror images: the horizontal one sees all ink between the edges and forgives a slope, the
// vertical one looks inside the outline and wants its edge upright.
#include <cstdlib>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/mapprobe.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// White pixels a line across the rule may lack: their squares' mean, in tenths.
constexpr int kEven10 = 21;
constexpr int kEvenDensity = 94;
constexpr int kEdgeDensity = 90;

bool evenly_black(int64_t unevenness10, const RectBlock* block) {
    return unevenness10 < kEven10 && block->density > kEvenDensity;
}
int64_t square(int value) {
    return int64_t{value} * value;
}

/// Mean square of the white pixels in each column, in tenths. The ends do not count.
int64_t column_unevenness10(uint8_t** map, const RectBlock* block) {
    const int end = settings.HSPOINTI;
    int64_t sum = 0;
    for (int x = block->x0 + end; x <= block->x1 - end; x++)
        sum += square(count_black_in_column(map, x, block->y0, block->y1) - block->height);
    return sum * 10 / (block->width - 2 * end);
}

/// The same for each row, where only black inside the outline counts.
int64_t row_unevenness10(uint8_t** map, const RectBlock* block) {
    const int end = settings.VSPOINTI;
    int64_t sum = 0;
    for (int y = block->y0 + end; y <= block->y1 - end; y++) {
        const RowRecord* row = row_at(block, y);
        int black_pixels = 0;
        for (int i = 0; row != nullptr && i < row->count; i++)
            black_pixels += count_black_in_row(map, y, row->pairs()[i].start, row->pairs()[i].end);
        sum += square(black_pixels - block->width);
    }
    return sum * 10 / (block->height - 2 * end);
}

/// Whether the top (start) or bottom (end) edge is straight, going by the column profile.
bool lying_edge_straight(const RectBlock* block, int16_t RunPair::*edge, int reference) {
    const RunPair* columns = block->col_runs->pairs();
    const int first = settings.HSPOINTI, last = block->width - 1 - first;
    int64_t deviation = square(reference - columns[first].*edge);
    int end = first;
    for (int i = first + 1; i <= last; i++) {
        if (std::abs(columns[i].*edge - columns[i - 1].*edge) > 1) {
            deviation = int64_t{block->width} * block->height * 15 / 10;
            break;
        }
        deviation += square(reference - columns[i].*edge);
        end = i;
    }
    const int slope = std::abs(columns[end].*edge - columns[first].*edge) / 2;
    return deviation * 10 / (block->width - 2 * first) <= 15 * slope + 15 &&
           block->density >= kEdgeDensity;
}

/// Percent of the block's rectangle between the upper and lower ends of its columns.
int solid_box_density(const RectBlock* block) {
    const RunPair* columns = block->col_runs->pairs();
    int64_t covered = 0;
    for (int i = 0; i < block->width; i++)
        covered += run_length(columns[i]);
    return static_cast<int>(covered * 100 / (int64_t{block->height} * block->width));
}

/// Whether the left or right edge is straight; `edge` picks it from a row.
template <class Edge>
bool upright_edge_straight(const RectBlock* block, int reference, Edge edge) {
    constexpr int kStraight10 = 16;
    const int first = block->y0 + settings.VSPOINTI, last = block->y1 - settings.VSPOINTI;
    int64_t deviation = 0;
    int previous = 0;
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(block, y);
        if (row == nullptr || (y > first && std::abs(edge(row) - previous) > 1)) {
            deviation = 3 * block->height;
            break;
        }
        previous = edge(row);
        deviation += square(reference - previous);
    }
    return deviation * 10 / (block->height - 2 * settings.VSPOINTI) < kStraight10 &&
           block->density >= kEdgeDensity;
}

}  // namespace

int if_hsolid(uint8_t** map, RectBlock* block) {
    const Settings& s = settings;
    if (block->height <= s.VSPOINTI) return kHorizontalRule;
    const bool thin = block->height <= (s.VSPOINTI + s.HSFONT05) / 2;
    if (thin && block->width > s.IMAGE_WIDTH / 2) return kHorizontalRule;
    if (block->runs == nullptr || block->width <= 2 * s.HSPOINTI) return kUndetermined;

    block_density(map, block);
    if (evenly_black(column_unevenness10(map, block), block) || block->width < s.MAXFONT_HRI)
        return block->height < s.VSFONT ? kHorizontalRule : kUndetermined;

    max_vertical(block);
    const bool bottom = lying_edge_straight(block, &RunPair::end, block->y1);
    const bool top = lying_edge_straight(block, &RunPair::start, block->y0);
    if (!bottom && !top) return kUndetermined;
    constexpr int kSolidBar = 80;
    if (spec_mode(Stage::kSolidPictures) && bottom && top && block->height > s.VSFONT &&
        solid_box_density(block) > kSolidBar)
        return kPicture;
    return kHorizontalRule | (top ? 0 : kMaterialBefore) | (bottom ? 0 : kMaterialAfter);
}

int if_vsolid(uint8_t** map, RectBlock* block) {
    const Settings& s = settings;
    if (block->width <= s.HSPOINTI) return kVerticalRule;
    if (block->runs == nullptr || block->height <= 2 * s.VSPOINTI) return kUndetermined;

    block_density(map, block);
    if (evenly_black(row_unevenness10(map, block), block) || block->height < s.MAXFONT_VRI)
        return block->width < s.HSFONT ? kVerticalRule : kUndetermined;

    const bool right = upright_edge_straight(
        block, block->x1, [](const RowRecord* row) { return row->pairs()[row->count - 1].end; });
    const bool left = upright_edge_straight(
        block, block->x0, [](const RowRecord* row) { return row->pairs()[0].start; });
    if (!right && !left) return kUndetermined;
    return kVerticalRule | (left ? 0 : kMaterialBefore) | (right ? 0 : kMaterialAfter);
}

}  // namespace nuv::layout
