// Looking for black in strips of the reduced map.
#include "layout/trace/mapprobe.h"

#include <algorithm>

#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// Counts or finds black pixels in a strip of the map with inclusive bounds. Each probe passes its
// bounds through clipped before touching the map, so callers may ask beyond the edges. A strip
// wholly outside comes back with its first bound above its last, and the loops do not run.
struct Strip {
    int x0, x1, y0, y1;
};
Strip clipped(int x0, int x1, int y0, int y1) {
    return {std::max(x0, 0), std::min(x1, settings.IMAGE_WIDTH - 1), std::max(y0, 0),
            std::min(y1, settings.IMAGE_HEIGHT - 1)};
}

}  // namespace

int count_black(uint8_t** map, int x0, int x1, int y0, int y1) {
    const Strip s = clipped(x0, x1, y0, y1);
    int count = 0;
    for (int y = s.y0; y <= s.y1; y++)
        for (int x = s.x0; x <= s.x1; x++)
            count += map[y][x] & 1;
    return count;
}

bool any_black(uint8_t** map, int x0, int x1, int y0, int y1) {
    const Strip s = clipped(x0, x1, y0, y1);
    // The max keeps the range's end from lying before its start when the strip is empty.
    for (int y = s.y0; y <= s.y1; y++)
        if (std::any_of(map[y] + s.x0, map[y] + std::max(s.x1 + 1, s.x0), black)) return true;
    return false;
}

int first_black_below(uint8_t** map, int x, int y0, int y1) {
    const Strip s = clipped(x, x, y0, y1);
    // A column outside the map is clipped to unequal bounds: -1 gives 0 and -1.
    if (s.x0 == s.x1)
        for (int y = s.y0; y <= s.y1; y++)
            if (black(map[y][x])) return y;
    return y1 + 1;
}

int first_black_right(uint8_t** map, int y, int x0, int x1) {
    const Strip s = clipped(x0, x1, y, y);
    if (s.y0 == s.y1)
        for (int x = s.x0; x <= s.x1; x++)
            if (black(map[y][x])) return x;
    return x1 + 1;
}

}  // namespace nuv::layout
