// From map pixels back to page pixels: finished sections, and the page under an outline.
#include <algorithm>
#include <cstring>

#include "layout/nodes/blocks.h"
#include "layout/trace/map.h"

namespace nuv::layout {
namespace {

// Replaces map coordinates by page coordinates, mostly in place. Left and top edges take the first
// page pixel under a map pixel, right and bottom edges the last, so a box covers everything
// beneath it. all_axis_conversion walks the section tree and hands text to convert_text_section
// and the components of other sections to convert_member. A converted value looks like any other
// number, so nothing may be converted twice. page_rect and Oimage_map expect map coordinates and
// so have to be used before the conversion. Here an index beyond the table takes its nearest
// entry.
int16_t mapped(const uint16_t* table, int entries, int at) {
    return static_cast<int16_t>(table[std::clamp(at, 0, entries - 1)]);
}
int16_t first_column(int x) {
    return mapped(settings.h1_table, settings.reduce_image.width + 1, x);
}
int16_t last_column(int x) {
    return mapped(settings.h2_table, settings.reduce_image.width + 1, x);
}
int16_t first_row(int y) {
    return mapped(settings.v1_table, settings.reduce_image.height, y);
}
int16_t last_row(int y) {
    return mapped(settings.v2_table, settings.reduce_image.height, y);
}

/// The chain's blocks, the blocks they absorbed, and those absorbed by these.
void convert_rectangles(RectBlock* chain, int depth) {
    for (RectBlock* b = chain; b != nullptr; b = b->next) {
        bs_erect_conversion(*b);
        // Each level lowers depth, so a start value of 2 reaches two generations below the chain
        // and stops there.
        if (depth > 0) convert_rectangles(b->text_head, depth - 1);
    }
}

void convert_text_section(SectionBlock* text) {
    constexpr int kMergedLevels = 2;
    bs_erect_conversion(*text);
    for (TextLine* line = text->line_head; line != nullptr; line = line->next) {
        line->parent = text;
        bs_erect_conversion(*line);
        convert_rectangles(line->first_block, kMergedLevels);
    }
    if (text->attached != nullptr) bs_erect_conversion(*text->attached);
}

void convert_outline_and_rectangle(RectBlock* block) {
    // The outline goes first: it reads y0 and height as map pixels, and the rectangle's conversion
    // overwrites both.
    if (block->runs != nullptr) outline_conversion(block);
    bs_erect_conversion(*block);
}

void convert_table_grid(SectionBlock* table) {
    for (SectionBlock* cell = table->link; cell != nullptr; cell = cell->next)
        bs_erect_conversion(*cell);
    // Bounds enclose the columns, so there is one more than col_count: 3 columns have entries 0 to
    // 3. Each takes the last page pixel, the first bound included.
    if (table->col_bounds != nullptr)
        for (int i = 0; i <= table->col_count; i++)
            table->col_bounds[i] = static_cast<uint16_t>(last_column(table->col_bounds[i]));
    if (table->row_bounds != nullptr)
        for (int i = 0; i <= table->line_count; i++)
            table->row_bounds[i] = static_cast<uint16_t>(last_row(table->row_bounds[i]));
}

/// The component that a non-text section is made of, with what it holds.
void convert_member(const SectionBlock* section, RectBlock* block) {
    // The column runs are dealt with while the row runs and the rectangle still hold map pixels;
    // the next call changes both.
    if (block->runs != nullptr && section->kind == kHorizontalRule) {
        max_vertical(block);
        v_outline_conversion(block);
    }
    convert_outline_and_rectangle(block);
    if (block->nt_head != nullptr) convert_outline_and_rectangle(block->nt_head);
    for (RectBlock* text = block->text_head; text != nullptr; text = text->next)
        convert_outline_and_rectangle(text);
    // When there is an nt_head, the white areas are taken from it and not from the block.
    const RectBlock* owner = block->nt_head != nullptr ? block->nt_head : block;
    for (WhiteArea* white = owner->white_head; white != nullptr; white = white->next) {
        if (white->part_count == 0) bs_erect_conversion(*white);
        for (int i = 0; i < white->part_count; i++)
            bs_erect_conversion(*white->parts[i]);
    }
}

}  // namespace

// At factor 2, with the area and origin at 0, map columns 2 to 5 become page columns 0 to 7. The
// size is then set anew from the converted edges.
void bs_erect_conversion(ErectRect& rect) {
    rect.x0 = first_column(rect.x0);
    rect.x1 = last_column(rect.x1);
    rect.y0 = first_row(rect.y0);
    rect.y1 = last_row(rect.y1);
    rect.set_size();
}

void outline_conversion(RectBlock* block) {
    const int factor = settings.VSCALE_RATIO;
    // The runs stay one per map row while height is about to become page pixels, so trace_y keeps
    // the number of rows. white_count is reused too and loses its count of white areas: at factor
    // 4 with the area's top at 100, map row 3 starts at 108, 8 % 4 is 0, and it becomes 4.
    block->trace_y = block->height;
    block->white_count = factor - (first_row(block->y0) - settings.trect.y) % factor;
    for (int i = 0; i < block->height; i++) {
        RowRecord* row = block->runs[i];
        for (int r = 0; row != nullptr && r < row->count; r++) {
            RunPair& run = row->pairs()[r];
            run = {first_column(run.start), last_column(run.end)};
        }
    }
}

void v_outline_conversion(RectBlock* block) {
    if (block->col_runs == nullptr) return;
    // Keeps the number of map columns, since width will soon be in page pixels.
    block->trace_x = block->width;
    for (int i = 0; i < block->col_runs->count; i++) {
        RunPair& column = block->col_runs->pairs()[i];
        column = {first_row(column.start), last_row(column.end)};
    }
}

void all_axis_conversion(SectionBlock* section) {
    bs_erect_conversion(*section);
    for (SectionBlock* text = section->text_head; text != nullptr; text = text->next) {
        text->parent = section;
        convert_text_section(text);
    }
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next) {
        child->parent = section;
        // The recursive call converts the child's own rectangle first, so only a child without
        // sections below it is converted here.
        if (child->text_head != nullptr || child->nt_head != nullptr)
            all_axis_conversion(child);
        else
            bs_erect_conversion(*child);
        if (child->kind == kTable) convert_table_grid(child);
        if (child->block_head != nullptr) convert_member(child, child->block_head);
    }
}

Rect page_rect(const Rect& area) {
    const ReducedMap& map = settings.reduce_image;
    // Plain arithmetic instead of the tables, hence no limit. x_origin is a multiple of 8, so for
    // an area starting at 13 map column 2 begins at page column 8.
    const int h = settings.HSCALE_RATIO, v = settings.VSCALE_RATIO;
    return {static_cast<int16_t>(map.x_origin + (area.x0 - kFirstColumn) * h),
            static_cast<int16_t>(map.x_origin + (area.x1 - kFirstColumn) * h + h - 1),
            static_cast<int16_t>(map.y_origin + (area.y0 - kFirstRow) * v),
            static_cast<int16_t>(map.y_origin + (area.y1 - kFirstRow) * v + v - 1)};
}

void Oimage_map(const RowRuns* runs, const Rect& area, int* width, int* height, uint8_t** out) {
    const Rect page = page_rect(area);
    *width = page.x1 - page.x0 + 3;
    *height = page.y1 - page.y0 + 3;
    for (int i = 0; i < *height; i++)
        std::memset(out[i], 0, static_cast<size_t>(*width));
    if (runs == nullptr) return;

    const int right = settings.trect.x + settings.trect.width - 1;
    const int bottom = std::min<int>(page.y1, settings.trect.y + settings.trect.height - 1);
    for (int y = std::max<int>(page.y0, settings.trect.y); y <= bottom; y++) {
        const uint8_t* pixels =
            settings.scimg.data + static_cast<size_t>(y) * settings.scimg.bytes_per_line;
        // Shifted so that page column x can be the index: page.x0 lands in column 1, behind the
        // white margin.
        uint8_t* target = out[1 + y - page.y0] + 1 - page.x0;
        // Several page rows share one row of runs. At factor 4 with page.y0 at 100, row 107 uses
        // runs[1].
        const RowRecord* row = runs[(y - page.y0) / settings.VSCALE_RATIO];
        for (int r = 0; row != nullptr && r < row->count; r++) {
            const RunPair run = row->pairs()[r];
            const Rect covered = page_rect({run.start, run.end, 0, 0});
            const int first = std::clamp<int>(covered.x0, settings.trect.x, right);
            const int last = std::clamp<int>(covered.x1, settings.trect.x, right);
            // The runs only choose where to look; the colour comes from the page, so white pixels
            // inside a run stay white. Column 10 is bit 5 of byte 1.
            for (int x = std::max<int>(first, page.x0); x <= std::min<int>(last, page.x1); x++)
                target[x] = pixels[x / 8] >> (7 - x % 8) & 1;
        }
    }
}

}  // namespace nuv::layout
