// Tables as frames.
//
// For sectioning a table is a frame whose cells are ground regions: their text is then grouped to
// sections like that of any panel.
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/tables/tables.h"

namespace nuv::layout {
namespace {

void cell_to_ground(RectBlock* cell) {
    cell->kind = kGround;
    if (cell->white_head != nullptr) copy_rect_erect(*cell->white_head, *cell);
    for (const RectBlock* head : {cell->text_head, cell->nt_head})
        for (const RectBlock* b = head; b != nullptr; b = b->next)
            compare_rect_erect(*b, *cell);

    cell->runs = full_runs(*cell);
    forget_extents(cell);
    if (cell->white_head != nullptr) cell->white_head->runs = cell->runs;
}

}  // namespace

void table_to_frame(RectBlock* table) {
    table->kind = kFrame;
    for (RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        cell_to_ground(cell);
}

int check_tree(SectionBlock* section) {
    for (SectionBlock* text = section->text_head; text != nullptr; text = text->next)
        text->sflags &= static_cast<uint8_t>(~kCaption);
    return 1;
}

}  // namespace nuv::layout
