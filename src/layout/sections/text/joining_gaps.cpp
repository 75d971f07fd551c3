// How far apart the blocks of one text section may lie.
//
// The gaps between a block and its neighbour to the right, and below, are counted over all text of
// the container. Gaps inside words and lines are many and small, those between columns and
// paragraphs few and large. The joining gap is where the bulk of the counts ends: past two thirds
// of all gaps, or past half of them behind the densest stretch around the most frequent gap, and
// then on as long as the next count is still high. It never reaches over the white space between
// columns.
#include <algorithm>
#include <numeric>

#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

constexpr int kMostBlocks = 600;  // examined on each axis
constexpr int kWindow = 5;        // cells of the densest stretch

/// A speck, neither a block with gaps nor a neighbour.
bool tiny(const RectBlock* b) {
    return b->height <= settings.HSPOINTI && b->width <= settings.VSPOINTI;
}

struct GapCounts {
    GapCounts(RectBlock* const* blocks, int count, Axis along, Axis across, int16_t* cells);
    /// `reach`: how far the densest stretch may start from the peak. `other_extent`: of the other
    /// axis, which bounds how many lines or columns there can be.
    int joining_gap(int reach, int other_extent) const;

    int16_t* cells;
    int extent;  // the largest gap counted for
    int total = 0;
};

GapCounts::GapCounts(RectBlock* const* blocks, int count, Axis along, Axis across, int16_t* cells)
    : cells(cells) {
    int examined = 0;
    for (int found = 0; examined < count && found < kMostBlocks; examined++)
        found += !tiny(blocks[examined]);
    const auto first = along.first, last = along.last;
    extent = std::max(1, (*blocks[examined - 1]).*first - (*blocks[0]).*first + 1);
    std::fill_n(cells, extent + 1, int16_t{0});

    for (int i = 0; i < examined; i++) {
        const RectBlock& a = *blocks[i];
        if (tiny(&a)) continue;
        for (int j = i + 1; j < examined; j++) {
            const RectBlock& b = *blocks[j];
            const int gap = b.*first - a.*last;
            if (gap < 0 || !across.meet(a, b) || tiny(&b)) continue;
            if (gap < extent) {
                cells[gap]++;
                total++;
            }
            break;
        }
    }
}

int GapCounts::joining_gap(int reach, int other_extent) const {
    const int peak = static_cast<int>(std::max_element(cells, cells + extent + 1) - cells);

    int window_end = extent, densest = 0;
    for (int s = std::max(0, peak - reach); s <= std::min(peak + reach, extent - kWindow + 1);
         s++) {
        const int sum = std::accumulate(cells + s, cells + s + kWindow, 0);
        if (sum <= densest) continue;
        densest = sum;
        window_end = s + kWindow - 1;
    }

    const int limit = std::min(cells[peak] / 2, 3 * (other_extent / settings.C_SIZE2) + 1);
    int sum = 0;
    for (int gap = 0; gap < extent; gap++) {
        sum += cells[gap];
        const bool bulk = sum >= 2 * total / 3 || (gap >= window_end && sum > total / 2);
        if (bulk && cells[gap + 1] < limit) return gap;
    }
    return extent;
}

// ---- columns

/// A block that begins after white space wider than a character, or at the edge of the text.
struct LineStart {
    int x, y, white;
};

/// Those of the container from left to right. Answers their number.
int find_line_starts(RectBlock* const* xlist, int count, LineStart* starts) {
    Scratch<int16_t> inked_to(settings.IMAGE_HEIGHT + 1);  // 0 where a row has no text yet
    int found = 0;
    for (int i = 0; i < count; i++) {
        const RectBlock& b = *xlist[i];
        if (tiny(&b)) continue;
        const int before = max_of_array(b.y0, b.y1, inked_to);
        const int white = before == 0 ? settings.IMAGE_WIDTH : b.x0 - before;
        if (white > settings.C_SIZE) starts[found++] = {b.x0, b.y0, white};
        for (int y = b.y0; y <= b.y1; y++)
            inked_to[y] = std::max(inked_to[y], b.x1);
    }
    return found;
}

/// The narrowest white space between columns of text, where line after line begins at one place;
/// the page's width when there are none. Spaces between words of justified lines can be as wide.
int gutter_width(RectBlock* const* xlist, int count) {
    constexpr int kFewestLines = 12;
    constexpr int kNarrowest = 10;  // characters in a line
    constexpr int kOnePlace = 2;
    const int size = settings.C_SIZE;
    Scratch<LineStart> starts(count, false);
    const int found = find_line_starts(xlist, count, starts);

    int gutter = settings.IMAGE_WIDTH, column = -settings.IMAGE_WIDTH;
    for (int i = 0, end; i < found; i = end) {
        int top = starts[i].y, bottom = top, white = starts[i].white;
        for (end = i + 1; end < found && starts[end].x <= starts[i].x + kOnePlace; end++) {
            white = std::min(white, starts[end].white);
            top = std::min(top, starts[end].y);
            bottom = std::max(bottom, starts[end].y);
        }
        const int lines = end - i;
        if (lines < kFewestLines || lines * 3 * size < bottom - top) {
            end = i + 1;
            continue;
        }
        if (starts[i].x - column >= kNarrowest * size) gutter = std::min(gutter, white);
        column = starts[i].x;
    }
    return gutter;
}

}  // namespace

void gap_finding(RectBlock* const* ylist, RectBlock* const* xlist, int count, int* vertical,
                 int* horizontal) {
    const GapCounts across(xlist, count, kColumns, kRows, settings.pub_list1);
    const GapCounts down(ylist, count, kRows, kColumns, settings.pub_list2);
    *horizontal = std::min(across.joining_gap(settings.HSPOINTI, down.extent),
                           gutter_width(xlist, count) - 1);
    *vertical = down.joining_gap(settings.VSPOINTI, across.extent);
}

}  // namespace nuv::layout
