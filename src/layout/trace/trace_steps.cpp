// The single steps of contour tracing.
//
// A trace keeps the outline's colour at its side: from the direction in which it arrived, it tries
// the neighbours counter-clockwise, beginning next to the pixel it came from, and takes the first
// of its colour. The last one tried is the way back, so a trace always goes on. Which neighbours it
// passed over tells whether a run of the row starts or ends here.
#include "layout/trace/trace.h"

namespace nuv::layout {

const Step around_center[9] = {{0, 0}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1},
                               {1, 1}, {1, 0},   {1, -1}, {0, -1}};

const uint8_t search_map[9][8] = {
    {},
    {7, 7, 8, 1, 2, 3, 4, 5},
    {6, 1, 2, 3, 4, 5, 6},
    {7, 1, 2, 3, 4, 5, 6, 7},
    {6, 3, 4, 5, 6, 7, 8},
    {7, 3, 4, 5, 6, 7, 8, 1},
    {6, 5, 6, 7, 8, 1, 2},
    {7, 5, 6, 7, 8, 1, 2, 3},
    {6, 7, 8, 1, 2, 3, 4},
};

const uint8_t map_inf[9][8] = {
    {},
    {0, 16, 16, 16, 16, 48, 48, 48},
    {0, 16, 32, 32, 32, 32, 32},
    {0, 0, 32, 32, 32, 32, 32, 48},
    {0, 32, 32, 32, 32, 48, 48},
    {0, 32, 32, 32, 32, 48, 48, 48},
    {0, 32, 16, 16, 16, 16, 16},
    {0, 0, 16, 16, 16, 16, 16, 48},
    {0, 16, 16, 16, 16, 48, 48},
};

namespace {

// Directions below 7 lead right of or below a pixel. A trace starts at the first pixel in raster
// order, so branches that it has not followed yet can only leave there.
constexpr int kLastForward = 6;

int first_branch(int d) {
    return search_map[d][search_map[d][0]] + 1;
}

/// Whether a hole goes on from (x, y) in this direction. Its pixels hang together by their edges,
/// so a diagonal step needs a white pixel at its corner.
bool hole_goes_on(uint8_t** map, int direction, int x, int y) {
    const int nx = x + around_center[direction].dx, ny = y + around_center[direction].dy;
    if (black(map[ny][nx])) return false;
    switch (direction) {
        case 1:
            return !black(map[ny + 1][nx]);
        case 3:
            return !black(map[ny][nx + 1]);
        case 5:
            return !black(map[ny - 1][nx]);
        case 7:
            return !black(map[ny][nx - 1]);
        default:
            return true;
    }
}

}  // namespace

bool single_one(uint8_t** map, int x, int y) {
    return map[y][x + 1] != kBlack && map[y + 1][x - 1] != kBlack && map[y + 1][x] != kBlack &&
           map[y + 1][x + 1] != kBlack;
}

bool test_one_branch(uint8_t** map, int x, int y, int d) {
    for (int i = first_branch(d); i <= kLastForward; i++)
        if (map[y + around_center[i].dy][x + around_center[i].dx] == kBlack) return true;
    return false;
}

bool test_zero_branch(uint8_t** map, int x, int y, int d) {
    constexpr int kLeft = 2;  // never a branch
    for (int i = first_branch(d); i <= kLastForward; i++)
        if (i != kLeft && map[y + around_center[i].dy][x + around_center[i].dx] == kWhite &&
            hole_goes_on(map, i, x, y))
            return true;
    return false;
}

HoleStep right_most_zero(uint8_t** map, int d, int x, int y) {
    for (int k = 1; k <= search_map[d][0]; k++) {
        const int next = search_map[d][k];
        if (hole_goes_on(map, next, x, y))
            return {next, x + around_center[next].dx, y + around_center[next].dy, map_inf[d][k]};
    }
    return {d, x, y, 0};
}

}  // namespace nuv::layout
