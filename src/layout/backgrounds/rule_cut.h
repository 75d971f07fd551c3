// Taking a rule off a picture that it has grown into.
#pragma once

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// A rule found in a picture, and the rows and columns that the rest has.
struct RuleCut {
    Rect rule, rest;
    enum Joint { kRight = 0, kLeft = 1, kBelow = 2, kAbove = 3 } joint;  // where the rest touches
};

/// Whether a rule longer than `shortest` lies in the columns first to last of the picture, or in
/// the rows, and is free at one end.
bool is_vseparable(const RectBlock* picture, int first, int last, int shortest, RuleCut* cut);
bool is_hseparable(const RectBlock* picture, int first, int last, int shortest, RuleCut* cut);
/// Puts the rule and the rest into the parent and answers the rest. Null, and nothing is changed,
/// when the rest would fall apart or lose a ground that lies in the picture.
RectBlock* separate(RectBlock* picture, const RuleCut& cut, RectBlock* parent, bool border_stripe);

}  // namespace nuv::layout
