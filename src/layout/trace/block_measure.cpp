// How black a block is, and of what runs it is made.
//
// One walk over the inside of the outline counts black and white, and traces the holes it meets
// into the block's white areas.
#include <algorithm>

#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

/// Runs of one colour.
struct Runs {
    int64_t pixels = 0, count = 0;

    void add(int length) {
        pixels += length;
        count++;
    }
    // In tenths of a pixel: 37 pixels in 10 runs give 37, a mean of 3.7. No runs give 0.
    uint16_t mean10() const { return static_cast<uint16_t>(count == 0 ? 0 : 10 * pixels / count); }
};

int percent(int64_t part, int64_t whole) {
    return whole == 0 ? 0 : static_cast<int>(100 * part / whole);
}

class Measure {
  public:
    Measure(RectBlock* block, uint8_t** map, const TraceTables& tables)
        : block_(block), map_(map), tables_(tables) {}

    // A white run is booked when the next black pixel closes it, a black one when white or the end
    // of the outline's pair does.
    void row(int y) {
        const RowRecord* row = row_at(block_, y);
        if (row == nullptr) return;
        bool long_run = false;  // in this row
        int black_length = 0, white_length = 0;
        for (int i = 0; i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            // While this is set, pixels are counted one by one up to kRunEnd and known_white is
            // not asked, so white inside a hole already traced does not start another trace.
            bool in_hole = false;
            for (int x = run.start; x <= run.end; x++) {
                if (layout::black(map_[y][x])) {
                    black_length++;
                    if (white_length > 0) white.add(white_length);
                    white_length = 0;
                    continue;
                }
                if (black_length > 0) {
                    black.add(black_length);
                    long_run |= black_length >= settings.HSFONT;
                    black_length = 0;
                }
                // A known end lets the walk jump: from x = 20 to an end of 29 adds 10 pixels, and
                // the loop goes on at 30.
                const int end = in_hole ? x : known_white(x, y, run.end, &in_hole);
                white_length += end - x + 1;
                x = end;
                if (map_[y][x] == kRunEnd) in_hole = false;
            }
            if (black_length > 0) {
                black.add(black_length);
                long_run |= black_length > settings.HSFONT;
                black_length = 0;
            }
        }
        long_rows += long_run;
    }

    Runs black, white;
    int long_rows = 0;

  private:
    /// The last column that is known to be white when a hole is met at x. Traces a new hole.
    int known_white(int x, int y, int last, bool* in_hole) {
        const uint8_t code = map_[y][x];
        if (code == kLongRun && tables_.long_runs != nullptr) {
            const int end = other_half(x, y, tables_.long_runs);
            // A negative result means no partner was found; the run is then walked pixel by pixel
            // like one that begins with kRunStart.
            if (end >= 0) return end;
        }
        if (code == kLongRun || code == kRunStart) {
            *in_hole = true;
        } else if (code == kWhite) {
            // The serial goes to white_tail, so this relies on search_zero having appended the new
            // area there. Serials follow the block's running white_count.
            if (search_zero(map_, x, y, block_, tables_))
                block_->white_tail->serial = static_cast<uint16_t>(++block_->white_count);
            while (x < last && !layout::black(map_[y][x + 1]))
                x++;
        }
        return x;
    }

    RectBlock* block_;
    uint8_t** map_;
    const TraceTables& tables_;
};

}  // namespace

void density_of_object(RectBlock* block, uint8_t** map, const TraceTables& tables) {
    if (tables.long_runs != nullptr)
        for (int y = block->y0; y <= block->y1; y++)
            tables.long_runs[y][0] = 0;

    Measure measure(block, map, tables);
    // Going from top to bottom, the walk meets a new hole first in its top row.
    for (int y = block->y0; y <= block->y1; y++)
        measure.row(y);

    const int64_t black = measure.black.pixels;
    // The same black against two wholes: 300 black and 200 white pixels in a box of 40 by 25 give
    // 60 inside the outline and 30 in the box.
    const int inside = percent(black, black + measure.white.pixels);
    const int in_box = percent(black, int64_t{block->width} * block->height);
    // At least 1, even if the percentage rounds down to 0, because block_density takes a density
    // of 0 as not yet measured.
    block->density = static_cast<uint8_t>(std::max(inside, 1));
    block->box_density = static_cast<uint8_t>(std::max(in_box, 1));
    // A percentage of rows, each counted once however many long runs it has: 10 of 40 give 25.
    block->text_h10 = static_cast<int16_t>(percent(measure.long_rows, block->height));
    block->black_run10 = measure.black.mean10();
    block->white_run10 = measure.white.mean10();
}

}  // namespace nuv::layout
