// Entries of stages that are not built yet: they do nothing, or the simplest thing that lets a page
// run through. Whoever builds one deletes it here; the file goes with the last of them.
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/stages.h"
#include "layout/tables/tables.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

// ---- tables/, order/

/// Without their structure, tables pass as plain frames.
void b5_table_preformat(RectBlock* block, uint8_t** map) {
    for (RectBlock* child = block->nt_head; child != nullptr; child = child->next) {
        if (child->kind == kTable) table_to_frame(child);
        b5_table_preformat(child, map);
    }
}
void b5_rearrange_whites(RectBlock*) {}
/// Every piece is text.
void b5_prepare_dotline(RectBlock* cell, RectBlock* components, int) {
    for (RectBlock *c = components, *next; c != nullptr; c = next) {
        next = c->next;
        c->kind = kText;
        c->ground_no = cell->serial;
        add_rectblock(1, c, cell);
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
