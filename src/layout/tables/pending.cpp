// Entries of stages that are not built yet: they do nothing, or the simplest thing that lets a page
// run through. Whoever builds one deletes it here; the file goes with the last of them.
#include "layout/nodes/geometry.h"
#include "layout/nodes/stages.h"
#include "layout/tables/grid.h"
#include "layout/tables/tables.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

// ---- tables/, order/

/// Without their structure, tables pass as plain frames.
void b5_table_preformat(RectBlock* block, uint8_t** map) {
    for (RectBlock* child = block->nt_head; child != nullptr; child = child->next) {
        if (child->kind == kTable) {
            b5_dotlines(child, 0);
            table_to_frame(child);
        }
        b5_table_preformat(child, map);
    }
}
int mextract_tables(RectBlock*, RectBlock*, uint8_t**, const TraceTables&) {
    return {};
}
int b6_check_f2t_ok(RectBlock*) {
    return {};
}
int rm_bbox_from_bulk_textsec(int, SectionBlock*, int, int, SectionBlock*) {
    return {};
}
int finalize_xframe_objects(SectionBlock*) {
    return {};
}

}  // namespace nuv::layout
