// Finding the components of the page, and later those inside a block's white areas.
//
// Both scans go row by row. A black pixel without a code begins a component that is then traced;
// traced runs are jumped over, so what lies inside a component stays unseen until its white areas
// are searched.
#include <algorithm>

#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// Turns black pixels that carry no code yet into nodes. On the page, block_in_range puts isolated
// pixels in a list of dots and makes a block under the root for any other component. Inside a
// block, search_block_in_block takes each white area, or its parts if it is divided, and
// block_in_white adds the children found there. The map is the shared state: tracing writes codes
// into it, and these keep later rows of the same scan from starting a traced component again.
constexpr int kMostChildren = 32000;  // of one block

// Appends to the list between first_single and current_single; the tail is read only once a head
// exists.
void add_single_dot(int x, int y) {
    SingleDot* dot = bm_new<SingleDot>();
    dot->x = static_cast<int16_t>(x);
    dot->y = static_cast<int16_t>(y);
    (settings.first_single ? settings.current_single->next : settings.first_single) = dot;
    settings.current_single = dot;
}

/// The last column of the traced run that starts at x; `last` when it does not end before.
int traced_run_end(uint8_t** map, int x, int y, int last, const TraceTables& tables) {
    if (map[y][x] == (kLongRun | kBlack) && tables.long_runs != nullptr) {
        const int end = other_half(x, y, tables.long_runs);
        if (end >= 0) return end;  // else an earlier search recorded it
    }
    // Steps before it looks, so the start pixel is not tested as an end. With codes at 5 and 9 the
    // answer is 9, and the caller's x++ resumes at 10.
    do
        x++;
    while (x < last && map[y][x] != (kRunEnd | kBlack));
    return x;
}
bool starts_traced_run(uint8_t code) {
    return code == (kRunStart | kBlack) || code == (kLongRun | kBlack);
}

int black_run_end(uint8_t** map, int x, int y) {
    // No bound on x is needed because the map has white columns at its right edge.
    while (black(map[y][x + 1]))
        x++;
    return x;
}

void make_one_pixel_block(uint8_t** map, int x, int y, RectBlock* block) {
    block->x0 = block->x1 = block->trace_x = static_cast<int16_t>(x);
    block->y0 = block->y1 = block->trace_y = static_cast<int16_t>(y);
    block->set_size();
    block->box_density = 100;
    block->pixels = 1;
    block->runs = new_runs(1);
    block->runs[0] = new_row(x, x);
    block->flags |= kOutlineStored;
    // Left as plain kBlack, the pixel would look like a new component to a later scan.
    map[y][x] = kRunBoth | kBlack;
}

void count_split_rows(WhiteArea* white) {
    for (int i = 0; i < white->height; i++)
        white->split_rows += white->runs[i]->count > 1;
}

/// Whether an empty white area is worth keeping.
bool large_enough(const RectBlock* block, const WhiteArea* white) {
    if (white->height >= settings.VSFONT || white->width >= settings.HSFONT) return true;
    return block->kind == kTable && white->split_rows > settings.VSPOINTI / 2;
}

}  // namespace

int block_in_range(uint8_t** map, RectBlock* root, const TraceTables& tables) {
    for (int y = 0; y < root->height; y++)
        for (int x = 0; x < root->width; x++) {
            const uint8_t code = map[y][x];
            if (starts_traced_run(code)) {
                x = traced_run_end(map, x, y, root->width, tables);
            } else if (code == kBlack && single_one(map, x, y)) {
                // The dot now lives only in the list; in the map it counts as white.
                map[y][x] = kWhite;
                add_single_dot(x, y);
            } else if (code == kBlack) {
                RectBlock* block = new_rectblock(root);
                block->serial = root->text_count;
                search_one(map, x, y, block, tables);
                x = black_run_end(map, x, y);
            }
        }
    return count_block(root->text_head);
}

bool block_in_white(RectBlock* block, uint8_t** map, WhiteArea* white, const TraceTables& tables) {
    // Resets the rows' long-run entries for this search. Runs coded by an earlier one are then
    // found by walking the map.
    if (tables.long_runs != nullptr)
        for (int y = block->y0; y <= block->y1; y++)
            tables.long_runs[y][0] = 0;

    const int before = block->text_count;
    int found = 0;
    for (int y = white->y0; y <= white->y1; y++) {
        const RowRecord* row = white->runs[y - white->y0];
        for (int i = 0; i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            // The run's two end pixels belong to the white outline itself, so only the columns
            // between them can hold a child.
            for (int x = run.start + 1; x < run.end; x++) {
                if (starts_traced_run(map[y][x])) {
                    x = traced_run_end(map, x, y, run.end, tables);
                } else if (map[y][x] == kBlack) {
                    RectBlock* child = new_rectblock(block);
                    if (single_one(map, x, y))
                        make_one_pixel_block(map, x, y, child);
                    else
                        search_one(map, x, y, child, tables);
                    child->serial = static_cast<uint16_t>(++found);
                    // This is the number the area gets afterwards: a child makes the caller keep
                    // it and raise white_count. With two areas kept so far, children get 3, and so
                    // does the area. Parts of one area share the number, as white_count does not
                    // change between them.
                    child->ground_no = static_cast<uint16_t>(block->white_count + 1);
                    child->white_tail = white;
                    x = black_run_end(map, x, y);
                }
            }
        }
    }
    if (before + found > kMostChildren) nrerror(kTooManyComponents);
    if (found > 0) return true;
    count_split_rows(white);
    return large_enough(block, white);
}

void search_block_in_block(RectBlock* block, uint8_t** map, const TraceTables& tables) {
    block->white_count = 0;
    for (WhiteArea* white = block->white_head; white != nullptr; white = white->next) {
        bool keep = false;
        if (white->part_count == 0) {
            keep = block_in_white(block, map, white, tables);
        } else {
            for (int i = 0; i < white->part_count; i++) {
                // The |= calls block_in_white for every part, even once keep is true; with || the
                // children of later parts would be missed.
                keep |= block_in_white(block, map, white->parts[i], tables);
                white->split_rows = std::max(white->split_rows, white->parts[i]->split_rows);
            }
        }
        if (keep)
            white->serial = static_cast<uint16_t>(++block->white_count);
        else
            remove_white(block, white);
    }
}

}  // namespace nuv::layout
