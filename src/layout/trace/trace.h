// Contour tracing: from the reduced page map to outlines of components and holes.
//
// Tracing writes codes into the map so that nothing is met twice; bit 0 of a code stays the pixel's
// colour. The codes are read by every later trace of the page.
#pragma once

#include <cstdint>

#include "layout/nodes/arena.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

enum MapCode : uint8_t {
    kWhite = 0,
    kBlack = 1,
    kRunEnd = 16,    // a run ends here (value 17 on black)
    kRunStart = 32,  // a run starts here (33 on black)
    kRunBoth = 48,   // both, or passed without a crossing (49 on black)
    kLongRun = 40,   // start of a run at least PAIRT long (41 on black): see other_half
};
inline bool black(uint8_t code) {
    return (code & 1) != 0;
}

/// Where the outline being traced crosses one map row. Empty between traces.
struct CrossingRow {
    uint16_t ends, starts;  // lengths of the lists
    OutlineNode *end_list, *start_list;
};

/// The scratch tables of one page, with a row for each map row.
struct TraceTables {
    int16_t** long_runs;     // per row a count, then (start, end) pairs; null: none are recorded
    CrossingRow* crossings;  // rows of outlines in the making
};

/// Makes the tables for the current map, all rows empty, and gives them back.
TraceTables new_trace_tables();
void free_trace_tables(const TraceTables& tables);

/// Buffers for the crossings of one row, and the arena's outline region while an outline is made.
struct TraceMemory {
    TraceMemory();
    ~TraceMemory() { bm_quit_houtline(); }

    Scratch<int16_t> starts, ends;
};

/// One step of a trace: neighbours are numbered 1 to 8, counter-clockwise from the upper left.
struct Step {
    int8_t dx, dy;
};
extern const Step around_center[9];
/// Per arrival direction: the number of candidate directions, then the candidates in order.
extern const uint8_t search_map[9][8];
/// Crossing code of the pixel left, by arrival direction and position of the candidate taken.
extern const uint8_t map_inf[9][8];

/// One step of a hole trace. Without a way on, it stays in place with code 0.
struct HoleStep {
    int direction, x, y, code;
};

// ---- the page

/// Traces every component of the map into the root's text list; answers their number.
int block_in_range(uint8_t** map, RectBlock* root, const TraceTables& tables);
/// Traces the component whose first pixel in raster order is (x, y).
void search_one(uint8_t** map, int x, int y, RectBlock* block, const TraceTables& tables);
/// Traces the component for its rectangle alone, on any image with a white margin.
Rect search_cc_size(uint8_t** image, int x, int y);
/// Traces a hole; 1 when it was large enough for a white area of the block.
int search_zero(uint8_t** map, int x, int y, RectBlock* block, const TraceTables& tables);

bool single_one(uint8_t** map, int x, int y);
/// Whether a trace that arrives at its start in direction d has a branch left to follow.
bool test_one_branch(uint8_t** map, int x, int y, int d);
bool test_zero_branch(uint8_t** map, int x, int y, int d);
HoleStep right_most_zero(uint8_t** map, int d, int x, int y);

// ---- outlines

/// Notes a rectangle in the white area's saved words: at first its own.
inline void save_rectangle(WhiteArea* white, const Rect& rect) {
    white->saved_x0 = rect.x0;
    white->saved_x1 = rect.x1;
    white->saved_y0 = rect.y0;
    white->saved_y1 = rect.y1;
}
/// Bit 16 of the code adds x to the row's run ends, bit 32 to its run starts.
void add_y_list(int x, int y, int code, CrossingRow* crossings);
/// Empties the rows y0 to y1.
void clear_crossings(CrossingRow* crossings, int y0, int y1);
/// Builds the runs of a traced block or white area from its crossings, and empties those. The
/// buffers hold the starts and ends of one row: twice the map's width and 3 entries each.
void put_outline_into_element(RectBlock* block, CrossingRow* crossings, int16_t* starts,
                              int16_t* ends);
void put_outline_into_element(WhiteArea* white, CrossingRow* crossings, int16_t* starts,
                              int16_t* ends);
/// The runs of one row; each array holds its count in entry 0. Sorts both arrays.
RowRecord* sort_outl(int16_t* starts, int16_t* ends);

// ---- long runs, which scans jump over

void pick_long_pair(const RectBlock* block, int16_t** long_runs, uint8_t** map);
void pick_wlong_pair(const WhiteArea* white, int16_t** long_runs, uint8_t** map);
/// The end of the row's long run that starts at x, or -1.
int other_half(int x, int y, int16_t** long_runs);

// ---- the inside of a block

/// Traces the components inside one white area; false when the area should be dropped.
bool block_in_white(RectBlock* block, uint8_t** map, WhiteArea* white, const TraceTables& tables);
/// The same for all white areas of the block; numbers the kept ones and drops the others.
void search_block_in_block(RectBlock* block, uint8_t** map, const TraceTables& tables);
/// Traces the block's holes into white areas and measures it: density, box_density, text_h10 (here
/// the percentage of rows with a long black run), black_run10 and white_run10.
void density_of_object(RectBlock* block, uint8_t** map, const TraceTables& tables);

}  // namespace nuv::layout
