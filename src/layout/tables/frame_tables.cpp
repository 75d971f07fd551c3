// Tables as frames.
//
// For sectioning a table is a frame whose cells are ground regions: their text is then grouped to
// sections like that of any panel. A frame table also knows its grid, and its cells their places in
// it. Once the tree is in page pixels, the grid follows, and each cell learns which of its sides
// are ruled.
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"

namespace nuv::layout {
namespace {

constexpr int kAllSides = 15;

bool is_frame_table(const SectionBlock* section) {
    return section->kind == kFrame && section->sflags == kFrameTable;
}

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

// ---- in page pixels

/// Page positions of the map columns or rows at the boundaries: the outer edges of the table, and
/// the middles of the map pixels that hold the lines inside.
uint16_t* to_page(const uint16_t* bounds, int cells, const uint16_t* first, const uint16_t* last) {
    uint16_t* page = bm_svector(cells + 1, false);
    page[0] = first[bounds[0]];
    for (int i = 1; i < cells; i++)
        page[i] = static_cast<uint16_t>((first[bounds[i]] + last[bounds[i]]) / 2);
    page[cells] = last[bounds[cells]];
    return page;
}

/// 8 left, 4 top, 2 right, 1 bottom.
int ruled_sides(const SectionBlock* cell) {
    if (cell->block_head == nullptr || cell->block_head->white_head == nullptr) return kAllSides;
    const int border = cell->block_head->white_head->border;
    int sides = 0;
    for (int shift = 12; shift >= 0; shift -= 4)
        sides = 2 * sides + ((border >> shift & 15) != 0);
    return sides;
}

void finalize_xframe(SectionBlock* table) {
    if (table->col_bounds == nullptr || table->row_bounds == nullptr) {
        table->sflags = 0;
        table->kind = kPicture;
        return;
    }
    const Settings& s = settings;
    table->col_bounds = to_page(table->col_bounds, table->col_count, s.h1_table, s.h2_table);
    table->row_bounds = to_page(table->row_bounds, table->line_count, s.v1_table, s.v2_table);
    for (SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next) {
        cell->skew = static_cast<int16_t>(ruled_sides(cell));
        cell->set_size();
    }
}

uint16_t* pair_of(int first, int last) {
    uint16_t* pair = bm_svector(2, false);
    pair[0] = static_cast<uint16_t>(first);
    pair[1] = static_cast<uint16_t>(last);
    return pair;
}

/// A frame around a single region becomes a table of one cell, any other a picture.
void finalize_simpleframe(SectionBlock* frame) {
    SectionBlock* cell = frame->nt_head;
    if (cell == nullptr || cell != frame->nt_tail) {
        frame->sflags = 0;
        frame->kind = kPicture;
        return;
    }
    frame->sflags = kFrameTable;
    frame->line_count = 1;
    frame->col_count = 1;
    frame->col_bounds = pair_of(cell->x0, cell->x1);
    frame->row_bounds = pair_of(cell->y0, cell->y1);
    cell->cell_col0 = cell->cell_col1 = cell->cell_row0 = cell->cell_row1 = 1;
    cell->skew = kAllSides;
}

/// Whether a caption is read before its frame.
bool is_over_caption(const SectionBlock* caption, const SectionBlock* frame) {
    if (caption->y1 <= frame->y0 || caption->x1 <= frame->x0) return true;
    if (caption->y0 >= frame->y1 || caption->x0 >= frame->x1) return false;
    return caption->dir == kHorizontal ? caption->y1 <= kRows.middle(*frame)
                                       : caption->x1 <= kColumns.middle(*frame);
}

void set_ftable_caption_ro(SectionBlock* frame) {
    for (SectionBlock* text = frame->text_head; text != nullptr; text = text->next)
        if ((text->sflags & kCaption) && is_over_caption(text, frame))
            text->sflags |= kCaptionBefore;
}

}  // namespace

int b6_check_f2t_ok(RectBlock* frame) {
    if (spec_mode(Stage::kLooseTables)) return 1;
    const int near = settings.HSFONT;
    int sides = 0;  // those that any of the white areas so far comes close to
    for (WhiteArea* white = frame->white_head; white != nullptr; white = white->next) {
        if (white->x0 - frame->x0 < near) sides |= 1;
        if (frame->x1 - white->x1 < near) sides |= 2;
        if (white->y0 - frame->y0 < near) sides |= 4;
        if (frame->y1 - white->y1 < near) sides |= 8;
        if (sides != kAllSides) continue;

        for (WhiteArea *other = frame->white_head, *next; other != nullptr; other = next) {
            next = other->next;
            if (other != white) combine_white(frame, white, other);
        }
        frame->white_count = 1;
        return 0;
    }
    return 1;
}

void table_to_frame(RectBlock* table) {
    table->kind = kFrame;
    for (RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        cell_to_ground(cell);
}

void v4_t2f_conversion(SectionBlock* section, RectBlock* table) {
    section->kind = kFrame;
    section->sflags = kFrameTable;
    table_to_frame(table);
}

void v4_indexing_xframe(SectionBlock* section) {
    const RectBlock* table = section->block_head;
    section->col_bounds = table->col_bounds;
    section->row_bounds = table->row_bounds;
    section->col_count = static_cast<int16_t>(table->col_count);
    section->line_count = table->row_count;
    for (SectionBlock* cell = section->nt_head; cell != nullptr; cell = cell->next) {
        if (cell->kind != kGround || cell->block_head->white_head == nullptr) continue;
        const WhiteArea* place = cell->block_head->white_head;
        cell->cell_col0 = static_cast<uint16_t>(place->saved_x0);
        cell->cell_col1 = static_cast<uint16_t>(place->saved_x1);
        cell->cell_row0 = static_cast<uint16_t>(place->saved_y0);
        cell->cell_row1 = static_cast<uint16_t>(place->saved_y1);
    }
}

int finalize_xframe_objects(SectionBlock* section) {
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next) {
        if (child->kind == kFrame) {
            if (child->sflags == kFrameTable)
                finalize_xframe(child);
            else
                finalize_simpleframe(child);
            set_ftable_caption_ro(child);
        } else if (child->kind == kGround) {
            child->sflags = is_frame_table(section) ? kFrameTable : 0;
        }
        finalize_xframe_objects(child);
    }
    return 1;
}

int check_tree(SectionBlock* section) {
    for (SectionBlock* text = section->text_head; text != nullptr; text = text->next)
        text->sflags &= static_cast<uint8_t>(~kCaption);
    return 1;
}

}  // namespace nuv::layout
