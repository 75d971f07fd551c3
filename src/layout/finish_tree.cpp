// Last changes to a section tree after its reading order is known.
#include <algorithm>

#include "layout/block_selection.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

constexpr int kLeftOut = 20000;  // orders from here on: not part of the reading order

/// A cell whose only text is left out keeps it as an empty placeholder that fills the cell.
void make_placeholder(SectionBlock* text, const SectionBlock* cell, const SectionBlock* table) {
    static_cast<ErectRect&>(*text) = *cell;
    if (table->col_bounds != nullptr && cell->cell_col0 > 0) {
        text->x0 = std::max<int16_t>(
            cell->x0, static_cast<int16_t>(table->col_bounds[cell->cell_col0 - 1] + 1));
        text->x1 = std::min<int16_t>(cell->x1,
                                     static_cast<int16_t>(table->col_bounds[cell->cell_col1] - 1));
    }
    if (table->row_bounds != nullptr && cell->cell_row0 > 0) {
        text->y0 = std::max<int16_t>(
            cell->y0, static_cast<int16_t>(table->row_bounds[cell->cell_row0 - 1] + 1));
        text->y1 = std::min<int16_t>(cell->y1,
                                     static_cast<int16_t>(table->row_bounds[cell->cell_row1] - 1));
    }
    text->set_size();
    text->kind = kText;
    text->sflags = kDummyGroup;
    text->cell_col0 = cell->cell_col0;
    text->cell_col1 = cell->cell_col1;
    text->cell_row0 = cell->cell_row0;
    text->cell_row1 = cell->cell_row1;
    text->line_head = text->line_tail = nullptr;
}

/// A cell names the first and last of its texts, which stand in the table's list.
void drop_from_table(SectionBlock* text, SectionBlock* table) {
    SectionBlock* cell = text->link;
    if (cell != nullptr) {
        const bool first = cell->text_head == text, last = cell->text_tail == text;
        if (first && last) return make_placeholder(text, cell, table);
        if (!first && !last) return;
        if (first)
            cell->text_head = text->next;
        else
            cell->text_tail = text->prev;
    }
    remove_section(table->texts(), text);
}

int renumber(List<SectionBlock> list, bool sorted, int number) {
    int count;
    SectionBlock** array = list_to_array(list.head, &count);
    if (array == nullptr) return number;
    if (sorted) bbsort_wordoffset(array, count, &SectionBlock::order);
    relink(list, array, count);
    for (int i = 0; i < count; i++)
        array[i]->number = static_cast<uint16_t>(++number);
    bm_free_tmpmem(array, sizeof(SectionBlock*) * static_cast<size_t>(count));
    return number;
}

}  // namespace

int rearrange_ignored_text(SectionBlock* section) {
    int moved = 0;
    for (SectionBlock *text = section->text_head, *next; text != nullptr; text = next) {
        next = text->next;
        if (text->order < kLeftOut) continue;
        if (section->kind & kTable) {
            drop_from_table(text, section);
            continue;
        }
        remove_section(section->texts(), text);
        if (section->sflags & kDummyGroup) {
            add_section(section->nontexts(), text);
            moved = 1;
        }
    }
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        moved |= rearrange_ignored_text(child);
    return moved;
}

void clean_pnoise_dummynode(SectionBlock* section) {
    // Members that come up from a dissolved group join behind this one: they are not visited again.
    const SectionBlock* last = section->nt_tail;
    for (SectionBlock *child = section->nt_head, *next; child != nullptr; child = next) {
        next = child == last ? nullptr : child->next;
        clean_pnoise_dummynode(child);
        if (child->kind != kNoise || !(child->sflags & kDummyGroup)) continue;
        remove_section(section->nontexts(), child);
        append_list(section->texts(), child->texts());
        append_list(section->nontexts(), child->nontexts());
    }
}

void reorder_tree(SectionBlock* section) {
    const int texts = renumber(section->texts(), section->kind != kTable, 0);
    renumber(section->nontexts(), true, texts);
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        reorder_tree(child);
}

}  // namespace nuv::layout
