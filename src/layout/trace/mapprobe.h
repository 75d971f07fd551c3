// Looking for black in strips of the reduced map. Everything outside the map counts as white.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Black pixels in a rectangle; an empty one (x1 < x0 or y1 < y0) holds none.
int count_black(uint8_t** map, int x0, int x1, int y0, int y1);
inline int count_black_in_column(uint8_t** map, int x, int y0, int y1) {
    return count_black(map, x, x, y0, y1);
}
inline int count_black_in_row(uint8_t** map, int y, int x0, int x1) {
    return count_black(map, x0, x1, y, y);
}
bool any_black(uint8_t** map, int x0, int x1, int y0, int y1);
/// The first black row of a column, looking from y0 to y1; y1 + 1 when there is none.
int first_black_below(uint8_t** map, int x, int y0, int y1);
/// The first black column of a row, looking from x0 to x1; x1 + 1 when there is none.
int first_black_right(uint8_t** map, int y, int x0, int x1);

}  // namespace nuv::layout
