// Checking a traced text line against the shape of its letters.
//
// Latin text has a dense band, from the height of a small x to the base line, with thin zones of
// ascenders and descenders around it. Where both the first and the last window of a trace show such
// a line, the slopes through its upper and its lower edge are more exact than the traced one.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

/// The tallest text line of a count profile.
struct LineShape {
    int first = 0, last = 0, length = 0, largest = 0;
    int top = 0, base = 0;  // edges of the dense band
};

bool get_max_char_line(const Profile* profile, int n, int range, int start, int limit,
                       LineShape* shape) {
    int runs = 0, length = 0, first = 0, largest = 0;
    for (int i = std::max(range, start); i <= n; i++) {
        if (i < n && profile[i] != 0) {
            if (length++ == 0) first = i;
            largest = std::max(largest, static_cast<int>(profile[i]));
            continue;
        }
        if (length == 0) continue;
        if (length > shape->length) {
            shape->first = first;
            shape->last = i - 1;
            shape->length = length;
            shape->largest = largest;
        }
        runs++;
        length = largest = 0;
    }
    return shape->largest >= limit && runs > 0;
}

bool get_base_line(const Profile* profile, int n, LineShape* shape) {
    const int limit = shape->largest * 4 / 5;
    const int depth = ((shape->last - shape->first) * 2 + 2) / 5;
    if (limit < 1 || depth < 1 || shape->first < 1 || shape->last >= n - 1) return false;
    const auto dense = [&](int i) { return static_cast<int>(profile[i]) > limit; };
    int i = 0;
    while (i < depth && !dense(shape->first + i))
        i++;
    int j = 0;
    while (j < depth && !dense(shape->last - j))
        j++;
    if (i == depth || j == depth) return false;
    shape->top = shape->first + i;
    shape->base = shape->last - j;
    return true;
}

/// Whether the line looks like Latin script.
bool judge_EorJ(const Profile* profile, const LineShape& shape) {
    const int height = shape.last - shape.first + 1;
    const int third = shape.largest / 3;
    if (height < 1 || third < 1 || shape.top == 0 || shape.base == 0) return false;
    const int upper = shape.top - shape.first + 1, lower = shape.last - shape.base + 1;
    if (upper < 0 || upper >= height / 3 || lower < 0 || lower >= height / 3) return false;
    const auto thin = [&](int i) { return static_cast<int>(profile[i]) <= third; };
    for (int i = 0; i < upper * 2 / 3; i++)
        if (thin(shape.top + i)) return false;
    for (int i = 0; i < lower * 2 / 3; i++)
        if (thin(shape.base - i)) return false;
    return true;
}

double get_tan_from_baseline(int position1, int position2, int a1, int a2, int b1, int b2) {
    if (a1 >= a2) return static_cast<double>(b2 - b1 + position2 - position1) / (a1 - a2);
    return static_cast<double>(b1 - b2 + position1 - position2) / (a2 - a1);
}

}  // namespace

bool sline_histogram(const Run& s, Profile* scratch, int x, int y, SkewLineInfo* line) {
    const int n = s.entries();
    const int limit = (s.vertical ? s.short_side_len : 8 * s.byte_short_side) / 3;
    const int offset1 = s.vertical ? x % 8 : 0, offset2 = s.vertical ? line->x % 8 : 0;
    const auto shape_at = [&](int wx, int wy, int offset, LineShape* shape) {
        const int status =
            s.vertical ? vset_histogram(s, wx, wy, scratch) : hset_histogram(s, wx, wy, scratch);
        return status == 0 && get_max_char_line(scratch, n, s.range, offset, limit, shape) &&
               get_base_line(scratch, n, shape) && judge_EorJ(scratch, *shape);
    };
    LineShape one, two;
    if (!shape_at(x, y, offset1, &one) || !shape_at(line->x, line->y, offset2, &two)) return false;

    const int a1 = s.vertical ? y : x, a2 = s.vertical ? line->y : line->x;
    const int b1 = s.vertical ? x : y, b2 = s.vertical ? line->x : line->y;
    const int top1 = one.top - offset1, top2 = two.top - offset2;
    const int base1 = one.base - offset1, base2 = two.base - offset2;
    if (std::abs(top1 - top2) >= s.range || std::abs(base1 - base2) >= s.range) return false;
    const double by_top = get_tan_from_baseline(top1, top2, a1, a2, b1, b2);
    const double by_base = get_tan_from_baseline(base1, base2, a1, a2, b1, b2);
    if (!(std::fabs(by_top - by_base) < 0.01)) return false;
    const double mean = (by_top + by_base) / 2;
    line->slope = s.vertical ? -mean : mean;
    return true;
}

}  // namespace nuv::skew
