// The four sides of a rectangle or an outline.
//
// The left and right side run along rows and lie at columns, the upper and lower side the other way
// round. Outwards is toward lower positions on the left and upper side.
#pragma once

namespace nuv::layout {

enum Side { kLeftSide, kRightSide, kUpperSide, kLowerSide };

constexpr bool along_rows(Side side) {
    return side == kLeftSide || side == kRightSide;
}
/// The step that leads outwards.
constexpr int outwards(Side side) {
    return side == kLeftSide || side == kUpperSide ? -1 : 1;
}

}  // namespace nuv::layout
