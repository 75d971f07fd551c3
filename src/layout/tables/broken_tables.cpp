// Putting the contents of a broken table in order.
//
// Where the ruling has gaps, text of a table was found outside its white areas. It is taken in from
// the page around, pieces of the ruling are dropped, and what lies close together becomes a cell of
// its own.
#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"

namespace nuv::layout {
namespace {

/// A block, or the component that a container was made from.
RectBlock* component_of(RectBlock* block) {
    return block->text_head != nullptr ? block->text_head : block;
}

bool crosses(int line, int first, int last) {
    return first <= line && line <= last;
}

/// Whether a block is no more than a stub of the table's border: beyond the border's thickness only
/// a thin stroke is left of it.
bool edge_of_table(RectBlock* block, const Rect& table) {
    RectBlock* c = component_of(block);
    const int rule_rows = settings.VSPOINTI, rule_columns = settings.HSPOINTI;
    const bool top = crosses(table.y0, block->y0, block->y1);
    if (top || crosses(table.y1, block->y0, block->y1)) {
        if (block->height <= rule_rows) return true;
        if (c->runs == nullptr) return false;
        const int first = top ? c->y0 + rule_rows : c->y0;
        const int last = top ? c->y1 : c->y1 - rule_rows;
        for (int y = first; y <= last; y++)
            if (const RowRecord* row = row_at(c, y); row && row_extent(row) - 1 > rule_columns)
                return false;
        return true;
    }

    const bool left = crosses(table.x0, block->x0, block->x1);
    if (!left && !crosses(table.x1, block->x0, block->x1)) return false;
    if (block->width <= rule_columns) return true;
    max_vertical(c);
    const RunPair* columns = c->col_runs->pairs();
    const int first = left ? rule_columns : 0;
    const int last = left ? c->width - 1 : c->width - 1 - rule_columns;
    for (int i = first; i <= last; i++)
        if (columns[i].end - columns[i].start > rule_rows) return false;
    return true;
}

void take_in(RectBlock* text, RectBlock* from, RectBlock* table) {
    if (edge_of_table(text, *table))
        remove_textblock(text, from);
    else
        transfer_block(1, 1, text, from, table);
}

void take_in_text(RectBlock* parent, RectBlock* container, RectBlock* table) {
    for (RectBlock *b = get_firstblk_from_table(parent, *table), *next;
         b != nullptr && b->y0 <= table->y1; b = next) {
        next = b->next;
        if (!if_bs_rect_within(*b, *table)) continue;
        b->ground_no = 0;
        take_in(b, parent, table);
    }
    while (container != nullptr && container->text_head != nullptr)
        take_in(container->text_head, container, table);
}

/// Text that strayed from its white area leaves the cell.
void check_cells(RectBlock* table) {
    const auto touches = [](const Rect& b, int x0, int x1, int y0, int y1) {
        return if_rect_overlap(b.x0, b.x1, b.y0, b.y1, x0 - 1, x1 + 1, y0 - 1, y1 + 1) != 0;
    };
    const WhiteArea* w = table->white_head;
    for (RectBlock* cell = table->nt_head; cell && w; cell = cell->next, w = w->next)
        for (RectBlock *b = cell->text_head, *next; b != nullptr; b = next) {
            next = b->next;
            if (b->ground_no == cell->serial) continue;
            if (touches(*b, w->x0, w->x1, w->y0, w->y1) &&
                (w->part_count == 0 ||
                 touches(*b, w->saved_x0, w->saved_x1, w->saved_y0, w->saved_y1))) {
                b->ground_no = cell->serial;
            } else {
                remove_textblock(b, cell);
                append_node(table->texts(), b);
                table->text_count++;
            }
        }
}

// ---- cells for the loose text

/// Whether no ruling of the table lies between or beside two blocks.
bool nothing_between(const RectBlock* table, const Rect& a, const Rect& b) {
    Rect both;
    combine_rect(a, b, &both);
    for (int y = both.y0; y <= both.y1; y++)
        if (const RowRecord* row = row_at(table, y); row && row_meets(row, both.x0, both.x1))
            return false;
    return true;
}

void move_text(RectBlock* text, RectBlock* table, RectBlock* group) {
    remove_textblock(text, table);
    append_node(group->texts(), text);
    group->text_count++;
    compare_erect(*text, *group);
}

RectBlock* next_group(RectBlock* table) {
    RectBlock* group = bm_block_rect();
    move_text(table->text_head, table, group);
    for (RectBlock *b = table->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (if_bs_rect_overlap(*b, *group) || nothing_between(table, *b, *group))
            move_text(b, table, group);
    }
    return group;
}

void merge_overlapping(List<RectBlock> groups) {
    for (RectBlock* group = groups.head; group != nullptr; group = group->next)
        for (RectBlock *other = groups.head, *next; other != nullptr; other = next) {
            next = other->next;
            if (other == group || !if_bs_rect_overlap(*other, *group)) continue;
            remove_node(groups, other);
            append_list(group->texts(), other->texts());
            group->text_count = static_cast<uint16_t>(group->text_count + other->text_count);
            compare_erect(*other, *group);
        }
}

void loose_text_to_cells(RectBlock* table) {
    RectBlock *head = nullptr, *tail = nullptr;
    const List<RectBlock> groups = {head, tail};
    while (table->text_head != nullptr)
        append_node(groups, next_group(table));
    merge_overlapping(groups);
    for (RectBlock* group = head; group != nullptr; group = group->next) {
        group->kind = kText;
        bbsort_blocklink(group->texts(), &RectBlock::y0);  // it was gathered by nearness
        WhiteArea* white = bm_new<WhiteArea>();
        copy_rect_erect(*group, *white);
        white->saved_x1 = kNoWhiteOfTable;
        group->white_head = group->white_tail = white;
    }
    append_list(table->nontexts(), groups);
}

}  // namespace

void arrange_broken_table(RectBlock* parent, RectBlock* container, RectBlock* table) {
    take_in_text(parent, container, table);
    check_cells(table);
    loose_text_to_cells(table);
    if (container != nullptr) one_nontext_contained(container, parent);
}

}  // namespace nuv::layout
