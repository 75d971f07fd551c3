// How far the lines of a container slope.
//
// A straight line is fitted through the feet of each line's blocks, by least squares. The widest
// sections come first, and a sample of some twenty lines is enough.
#include <cmath>

#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/sections.h"

namespace nuv::layout {
namespace {

constexpr int kBlocksOfLine = 16;
constexpr int kFewestPoints = 8;  // fewer do for lines of an inch
constexpr int kLinesOfSection = 8;
constexpr int kEnoughLines = 20;  // in each writing direction

struct Point {
    int along, across;
};

struct Slopes {
    int lines = 0, sum = 0;  // 1/100 degree
};

/// The slope of the line through the points in 1/100 degree, positive where it rises. A point
/// weighs as much as the way to the next one.
int mean_square(const Point* points, int n) {
    int64_t count = 0, sx = 0, sy = 0, sxy = 0, sxx = 0;
    const auto add = [&](int64_t x, int64_t y) {
        count++;
        sx += x;
        sy += y;
        sxy += x * y;
        sxx += x * x;
    };
    for (int i = 0; i + 1 < n; i++)
        for (int x = points[i].along; x < points[i + 1].along; x++)
            add(x, points[i].across);
    add(points[n - 1].along, points[n - 1].across);

    constexpr int kUpright = 9000;
    constexpr double kPi = 3.14156;  // results are defined with this value
    const int64_t across = count * sxx - sx * sx;
    if (across == 0) return kUpright;
    const double slope = static_cast<double>(count * sxy - sx * sy) / static_cast<double>(across);
    return -static_cast<int>(std::atan(slope) * 180.0 * 100.0 / kPi);
}

/// Bottoms of the blocks from left to right, or left edges from top to bottom.
int feet(const TextLine* line, bool vertical, Point* points) {
    int n = 0;
    const RectBlock* last = nullptr;
    for (const RectBlock* b = line->first_block; b != nullptr && n < kBlocksOfLine; b = b->next) {
        points[n++] = vertical ? Point{b->y0, b->x0} : Point{b->x0, b->y1};
        last = b;
    }
    if (last != nullptr)
        points[n++] = vertical ? Point{last->y1, last->x0} : Point{last->x1, last->y1};
    return n;
}

Slopes slopes_of(const SectionBlock* section) {
    const bool vertical = section->dir == kVertical;
    Slopes slopes;
    for (const TextLine* line = section->line_head;
         line != nullptr && slopes.lines < kLinesOfSection; line = line->next) {
        Point points[kBlocksOfLine + 1];
        const int n = feet(line, vertical, points);
        const bool an_inch = vertical ? line->height >= settings.MAXFONT  // on purpose page pixels
                                      : line->width >= settings.MAXFONT_HRI;
        if (n == 0 || (n < kFewestPoints && !an_inch)) continue;
        const int slope = mean_square(points, n);
        slopes.sum += vertical ? -slope : slope;
        slopes.lines++;
    }
    return slopes;
}

/// Measures the longest sections of one writing direction.
Slopes sample(const SectionBlock* container, Direction direction, int16_t ErectRect::*length) {
    SectionArray sections(container->text_head,
                          [&](const SectionBlock* s) { return s->dir == direction; });
    bbsort_wordoffset(sections.begin(), sections.count(), length);
    Slopes all;
    for (int i = sections.count() - 1; i >= 0 && all.lines < kEnoughLines; i--) {
        const Slopes slopes = slopes_of(sections[i]);
        all.lines += slopes.lines;
        all.sum += slopes.sum;
    }
    return all;
}

}  // namespace

int doc_skew(const SectionBlock* container, int* lines) {
    const Slopes horizontal = sample(container, kHorizontal, &ErectRect::width);
    const Slopes vertical = sample(container, kVertical, &ErectRect::height);
    *lines = horizontal.lines + vertical.lines;
    return *lines == 0 ? kNoSkew : (horizontal.sum + vertical.sum) / *lines;
}

}  // namespace nuv::layout
