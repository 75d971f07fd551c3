// Circular patterns: letters in rings, stamps, bullets.
#pragma once

#include "layout/nodes/nodes.h"
#include "layout/nodes/sides.h"

namespace nuv::layout {

/// Looks for circles in the outlines of all blocks below the root. Each is recorded as a text child
/// with flag kCircle of the block whose outline shows it.
void pick_circular_pattern(RectBlock* root);

struct Point {
    double x, y;
};

/// A part of an outline that is bent like a circle. While it is fitted, a point's y is its place in
/// the profile and its x the value there; later they are coordinates of the map.
struct Arc {
    Point centre;
    Point mid;  // of the arc
    Point end_a, end_b;
    // The perpendicular bisector of its chord: y = offset + slope * x, and for arcs over columns,
    // once they have coordinates, x = offset + slope * y.
    double slope, offset;
    double radius;
    Side side;  // of the outline, whose profile runs along it
};
inline constexpr int kMostArcs = 16;  // of one outline

/// Records the circles that the arcs of one outline lie on. Answers their number, and the score of
/// the best (100: a ring as long as its radius).
int take_circles(RectBlock* block, Arc* arcs, int count, int* best_score);

}  // namespace nuv::layout
