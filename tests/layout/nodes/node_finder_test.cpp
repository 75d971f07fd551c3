/*
 * Compares an indexed search over rectangles with a plain walk over the same nodes. Between
 * searches nodes are dropped and moved, so the index has to keep up with both. The seed is fixed,
 * which makes a failing round repeatable.
 */
#include "layout/nodes/node_finder.h"

#include <gtest/gtest.h>

#include <random>

#include "layout/nodes/geometry.h"

namespace nuv::layout {
namespace {

TEST(NodeFinder, FindsWhatAWalkFinds) {
    std::minstd_rand random(1);
    const auto between = [&](int low, int high) {
        return static_cast<int16_t>(low + static_cast<int>(random() / 7 % (high - low + 1)));
    };
    const auto any_rect = [&](int longest) {
        const int16_t x = between(0, 300), y = between(0, 300);
        return Rect{x, between(x, x + longest), y, between(y, y + longest)};
    };
    std::vector<WhiteArea> nodes(61);
    NodeFinder<WhiteArea> finder;
    for (WhiteArea& node : nodes) {
        copy_rect_erect(any_rect(40), node);
        finder.add(&node);
    }
    const int count = finder.count();
    for (int round = 0; round < 2000; round++) {
        // A dropped node leaves an empty slot that reads as null, so positions and `count` stay
        // valid. At most 40 of the 61 go.
        if (round % 50 == 0) finder.drop(between(0, count - 1));
        const int moving = between(0, count - 1);
        if (finder[moving] != nullptr) {
            copy_rect_erect(any_rect(40), *finder[moving]);
            finder.moved(moving);
        }
        const Rect area = round % 10 ? any_rect(90) : kAnywhere;
        const int from = between(0, count);
        int meeting = from, stop = from;
        while (meeting < count && !(finder[meeting] && if_bs_rect_overlap(*finder[meeting], area)))
            meeting++;
        // Stops early at the first node that starts below the area. Without any hit both searches
        // return `count`.
        while (stop < meeting && !(finder[stop] && finder[stop]->y0 > area.y1))
            stop++;
        ASSERT_EQ(finder.meeting(area, from), meeting);
        ASSERT_EQ(finder.meeting_or_below(area, from), stop);
    }
}

}  // namespace
}  // namespace nuv::layout
