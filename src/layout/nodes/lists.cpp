// Sorted child lists of containers, and the index that makes insertion fast.
//
// A page may hold thousands of components. Both child lists of a container are kept ordered from
// top to bottom; per band of 50 rows the index names the first child that begins there, so an
// insertion walks back a few nodes instead of the whole list.
#include "layout/nodes/lists.h"

#include <algorithm>

#include "layout/nodes/geometry.h"

namespace nuv::layout {
namespace {

constexpr int kBandRows = 50;

/// One of a container's two band arrays, with the list it belongs to.
struct Bands {
    RectBlock**& entry;
    uint8_t& count;
    int16_t& origin;

    int band_of(const Rect& rect) const {
        return std::clamp((rect.y0 - origin) / kBandRows, 0, count - 1);
    }
};
Bands text_bands(BlockTable* t) {
    return {t->text_band, t->text_bands, t->text_origin};
}
Bands nt_bands(BlockTable* t) {
    return {t->nt_band, t->nt_bands, t->nt_origin};
}

void make_bands(Bands bands, const RectBlock* container) {
    const int count = std::clamp(container->height / kBandRows + 1, 1, 255);
    bands.count = static_cast<uint8_t>(count);
    bands.origin = container->y0;
    bands.entry = bm_new<RectBlock*>(count);
}

void index_list(Bands bands, const RectBlock* container, RectBlock* head) {
    if (bands.entry == nullptr) make_bands(bands, container);
    int last = -1;
    for (RectBlock* b = head; b != nullptr; b = b->next) {
        const int band = bands.band_of(*b);
        if (band > last) {
            if (bands.entry[band] == nullptr) bands.entry[band] = b;
            last = band;
        }
    }
}

/// Whether a text child comes before another in reading position.
bool text_before(const RectBlock* a, const RectBlock* b) {
    return a->y0 < b->y0 || (a->y0 == b->y0 && a->x0 < b->x0);
}

void unindex(Bands bands, RectBlock* block) {
    if (bands.entry == nullptr) return;
    const int band = bands.band_of(*block);
    if (bands.entry[band] != block) return;
    RectBlock* next = block->next;
    bands.entry[band] = next != nullptr && bands.band_of(*next) == band ? next : nullptr;
}

void add_blk_to_table(RectBlock* block, RectBlock* container) {
    if (container->table == nullptr) container->table = bm_block_table();
    const Bands bands = text_bands(container->table);
    if (bands.entry == nullptr) make_bands(bands, container);
    RectBlock*& entry = bands.entry[bands.band_of(*block)];
    if (entry == nullptr || text_before(block, entry)) entry = block;
}

void remove_blk_from_table(RectBlock* block, RectBlock* container) {
    if (container->table != nullptr) unindex(text_bands(container->table), block);
}

RectBlock* first_from_blktable(const RectBlock* block, RectBlock* container) {
    if (container->text_head == nullptr) return nullptr;
    if (container->table == nullptr || container->table->text_band == nullptr)
        return container->text_tail;
    const Bands bands = text_bands(container->table);
    for (int band = bands.band_of(*block); band < bands.count; band++)
        if (bands.entry[band] != nullptr && text_before(block, bands.entry[band]))
            return bands.entry[band];
    return container->text_tail;
}

RectBlock* firstnt_from_blktable(const RectBlock* block, RectBlock* container) {
    if (container->nt_head == nullptr) return nullptr;
    if (container->table == nullptr || container->table->nt_band == nullptr)
        return container->nt_tail;
    const Bands bands = nt_bands(container->table);
    for (int band = bands.band_of(*block); band < bands.count; band++)
        if (bands.entry[band] != nullptr && bands.entry[band]->y0 > block->y0)
            return bands.entry[band];
    return container->nt_tail;
}

}  // namespace

RectBlock* new_rectblock(RectBlock* container) {
    RectBlock* block = bm_block_rect();
    append_node(container->texts(), block);
    container->text_count++;
    return block;
}

void add_rectblock(int list_class, RectBlock* block, RectBlock* container) {
    compare_erect(*block, *container);
    if (list_class == 1) {
        container->text_count++;
        RectBlock* after = first_from_blktable(block, container);
        while (after != nullptr &&
               (block->y0 < after->y0 || (block->y0 == after->y0 && block->x0 < after->x1)))
            after = after->prev;
        insert_node_after(container->texts(), block, after);
        add_blk_to_table(block, container);
    } else {
        RectBlock* after = firstnt_from_blktable(block, container);
        while (after != nullptr && block->y0 < after->y0)
            after = after->prev;
        insert_node_after(container->nontexts(), block, after);
        add_ntblk_to_table(block, container);
    }
}

void remove_textblock(RectBlock* block, RectBlock* container) {
    remove_blk_from_table(block, container);
    remove_node(container->texts(), block);
    container->text_count--;
}

void remove_nontextblock(RectBlock* block, RectBlock* container) {
    remove_ntblk_from_table(block, container);
    remove_node(container->nontexts(), block);
}

void transfer_block(int from_class, int to_class, RectBlock* block, RectBlock* from,
                    RectBlock* to) {
    if (from_class == 1)
        remove_textblock(block, from);
    else
        remove_nontextblock(block, from);
    add_rectblock(to_class, block, to);
}

void make_blk_table(RectBlock* container) {
    if (container->table == nullptr) container->table = bm_block_table();
    index_list(text_bands(container->table), container, container->text_head);
    index_list(nt_bands(container->table), container, container->nt_head);
}

void add_ntblk_to_table(RectBlock* block, RectBlock* container) {
    if (container->table == nullptr) container->table = bm_block_table();
    const Bands bands = nt_bands(container->table);
    if (bands.entry == nullptr) make_bands(bands, container);
    RectBlock*& entry = bands.entry[bands.band_of(*block)];
    if (entry == nullptr || block->y0 < entry->y0) entry = block;
}

void remove_ntblk_from_table(RectBlock* block, RectBlock* container) {
    if (container->table != nullptr) unindex(nt_bands(container->table), block);
}

RectBlock* get_firstblk_from_table(RectBlock* container, const Rect& rect) {
    if (container->table == nullptr || container->table->text_band == nullptr)
        return container->text_head;
    const Bands bands = text_bands(container->table);
    const int own = bands.band_of(rect);
    for (int band = std::max(own - 1, 0); band < bands.count; band++)
        if (bands.entry[band] != nullptr) return bands.entry[band];
    return nullptr;
}

SectionBlock* new_section(SectionBlock* parent) {
    SectionBlock* section = bm_sectionblock();
    append_node(parent->texts(), section);
    return section;
}

SectionBlock* new_ntsection(SectionBlock* parent) {
    SectionBlock* section = bm_sectionblock();
    section->number = parent->nt_tail ? static_cast<uint16_t>(parent->nt_tail->number + 1) : 1;
    append_node(parent->nontexts(), section);
    return section;
}

void remove_white(RectBlock* block, WhiteArea* white) {
    unlink_node(block->whites(), white);
}

void remove_block_from_sec(RectBlock* block, SectionBlock* section) {
    remove_node(section->blocks(), block);
    section->block_count--;
}

void remove_line_from_sec(TextLine* line, SectionBlock* section) {
    remove_node(section->lines(), line);
    section->line_count--;
}

void remove_block_from_line(RectBlock* block, TextLine* line) {
    unlink_node(List<RectBlock>{line->first_block, line->last_block}, block);
    if (line->first_block == nullptr) return;
    copy_rect_erect(rect_around(line->first_block), *line);
}

}  // namespace nuv::layout
