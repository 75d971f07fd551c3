// A table that is turned on the page.
#pragma once

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Turns positions back, so that rows and columns stand at one height and in one line. Without a
/// slope they stay as they are.
struct Slant {
    int slope = 0;     // how far a row falls for each 10000 pixels to the right
    int x = 0, y = 0;  // the table's middle, which stays in place

    int fall(int at_x) const { return slope * (at_x - x) / 10000; }
    int shift(int at_y) const { return -slope * (at_y - y) / 10000; }
    /// A turned rectangle, given by the one around it.
    Rect upright(const Rect& r) const;
};

/// The slant of a table with these cells; none when its lines drift by less than neighbouring lines
/// are kept apart.
Slant find_slant(const Rect& table, const Rect* cells, int count);
/// The same of a table whose cells are its white areas.
Slant slant_of_whites(const RectBlock* table);

}  // namespace nuv::layout
