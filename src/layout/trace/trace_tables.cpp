// The scratch tables of contour tracing: long runs and crossings, a row for each row of the map.
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

/// Cells of one row of the long-run table: a count, then as many pairs as the map's width can hold.
int long_run_cells() {
    return 2 * ((10 * settings.IMAGE_WIDTH / settings.PAIRT + 5) / 10) + 1;
}
size_t crossing_bytes() {
    return sizeof(CrossingRow) * static_cast<size_t>(settings.IMAGE_HEIGHT);
}

}  // namespace

TraceTables new_trace_tables() {
    TraceTables tables;
    tables.long_runs = bm_row_table(settings.IMAGE_HEIGHT, long_run_cells());
    for (int y = 0; y < settings.IMAGE_HEIGHT; y++)
        tables.long_runs[y][0] = 0;
    tables.crossings = static_cast<CrossingRow*>(bm_ztmpmem_man(crossing_bytes()));
    return tables;
}

void free_trace_tables(const TraceTables& tables) {
    bm_free_tmpmem(tables.crossings, crossing_bytes());
    bm_free_row_table(tables.long_runs, settings.IMAGE_HEIGHT, long_run_cells());
}

}  // namespace nuv::layout
