// Flattening the section tree into the page's block list.
//
// A depth-first walk writes one entry a section. Beside the fields that every entry has
// (common/daof.h) these hold, counted from the entry's byte 32:
//
//   text, title, caption   5 u8 writing direction: 1 horizontal, 2 vertical
//   picture, halftone      4 u16 1 overlapped by text           6 u16 sections inside
//   rule                   0 u16 x, y of the start, then the end
//                          8 u8 style: 1 solid, 2 dotted        9 u8 thickness
//   table, frame           4 u16 sections inside   6 u8 1   7 u8 4
//                          8 u8 1, 10 u8 columns, 11 u8 rows when it has a grid
//   ground, cell           0 u16 sections inside
//                          of a cell: 2 u16 borders: 1 left, 2 top, 4 right, 8 bottom
//                          4 u8 first column, first row, last column, last row, counted from 1
//   group                  4 u16 sections inside
//
// The grid of a table (u32 size, column boundaries, row boundaries) follows the entries as an item.
// While the walk goes on, grids wait at the buffer's end.
#include "layout/block_list.h"

#include <algorithm>
#include <cstring>

#include "common/daof.h"
#include "layout/blocks/nontext.h"
#include "layout/nodes/geometry.h"
#include "layout/rule_shape.h"

namespace nuv::layout {
namespace {

enum EntryKind {
    kEntryText = 1,
    kEntryTitle = 2,
    kEntryCaption = 3,
    kEntryHalftone = 4,
    kEntryPicture = 5,
    kEntryHorizontalRule = 6,
    kEntryVerticalRule = 7,
    kEntrySlantedRule = 8,
    kEntryTable = 13,
    kEntryGround = 14,
    kEntryGroup = 15,
    kNoEntry = 99,
};

EntryKind bp_block_att(const SectionBlock* s) {
    switch (s->kind) {
        case kText:
            return s->sflags & kCaption ? kEntryCaption : kEntryText;
        case kTitleBit:
        case kTitle:
            return kEntryTitle;
        case kHalftone:
            return s->sflags == kDummyGroup ? kEntryGroup : kEntryHalftone;
        case kPicture:
            return s->sflags == kDummyGroup ? kEntryGroup : kEntryPicture;
        case kHorizontalRule:
        case int{kHorizontalRule} | kMaterialBefore:
        case int{kHorizontalRule} | kMaterialAfter:
            return kEntryHorizontalRule;
        case kVerticalRule:
        case int{kVerticalRule} | kMaterialBefore:
        case int{kVerticalRule} | kMaterialAfter:
            return kEntryVerticalRule;
        case kSlantedWide:
        case kSlantedTall:
            return kEntrySlantedRule;
        case kTable:
        case kFrame:
            return kEntryTable;
        case kGround:
            return kEntryGround;
        default:
            return kNoEntry;
    }
}

bool is_caption(const SectionBlock* s) {
    return (s->sflags & kCaption) != 0;
}

int count_captions(const SectionBlock* table) {
    int count = 0;
    for (const SectionBlock* s = table->text_head; s != nullptr; s = s->next)
        count += is_caption(s);
    return count;
}

bool has_grid(const SectionBlock* table) {
    return table->sflags == kFrameTable && table->col_bounds && table->row_bounds;
}

// ---- the part of an entry that depends on its kind

void put_rule(const SectionBlock* s, uint8_t* out) {
    int x0 = s->x0, x1 = s->x1, y0 = s->y0, y1 = s->y1, angle = 0;
    if (s->kind == kSlantedWide || s->kind == kSlantedTall) {
        angle = ComputeLineAngle(s);
        if (angle > 89) std::swap(x0, x1);
    } else if (s->kind == kVerticalRule) {
        angle = 90;
        x0 = x1 = (x0 + x1) / 2;
    } else {
        y0 = y1 = (y0 + y1) / 2;
    }
    put_u16(out, x0);
    put_u16(out + 2, y0);
    put_u16(out + 4, x1);
    put_u16(out + 6, y1);
    out[8] = s->sflags & kNoiseLike ? 2 : 1;
    constexpr int kThickest = 48, kThicker = 4;
    const int thickness = ComputeLineThickness(s, angle);
    out[9] = static_cast<uint8_t>(thickness > kThickest ? kThicker : thickness);
}

void put_ground(const SectionBlock* s, uint8_t* out) {
    put_u16(out, bp_count_children(s, true));
    if (s->sflags != kFrameTable) return;
    const int borders = s->skew;  // 8 left, 4 top, 2 right, 1 bottom
    put_u16(out + 2,
            (borders >> 3 & 1) | (borders >> 1 & 2) | (borders << 1 & 4) | (borders << 3 & 8));
    out[4] = static_cast<uint8_t>(s->cell_col0);
    out[5] = static_cast<uint8_t>(s->cell_row0);
    out[6] = static_cast<uint8_t>(s->cell_col1);
    out[7] = static_cast<uint8_t>(s->cell_row1);
}

void put_table(const SectionBlock* s, uint8_t* out) {
    put_u16(out + 4, bp_count_children(s, true));
    out[6] = 1;
    out[7] = 4;
    if (!has_grid(s)) return;
    out[8] = 1;
    out[10] = static_cast<uint8_t>(s->col_count);
    out[11] = static_cast<uint8_t>(s->line_count);
}

void put_details(const SectionBlock* s, EntryKind kind, uint8_t* out) {
    switch (kind) {
        case kEntryText:
        case kEntryTitle:
        case kEntryCaption:
            out[5] = s->dir == kVertical ? 2 : 1;
            break;
        case kEntryHalftone:
        case kEntryPicture:
            put_u16(out + 4, s->overlap != 0);
            put_u16(out + 6, bp_count_children(s, false));
            break;
        case kEntryHorizontalRule:
        case kEntryVerticalRule:
        case kEntrySlantedRule:
            put_rule(s, out);
            break;
        case kEntryTable:
            put_table(s, out);
            break;
        case kEntryGround:
            put_ground(s, out);
            break;
        case kEntryGroup:
            put_u16(out + 4, bp_count_children(s, false));
            break;
        case kNoEntry:
            break;
    }
}

// ---- the list

struct Full {};  // thrown when the buffer can't hold the list

class Writer {
  public:
    Writer(uint8_t* buffer, uint32_t capacity)
        : start_(buffer), position_(buffer + kDaofHeaderSize), tail_(buffer + capacity) {
        std::memset(buffer, 0, kDaofHeaderSize);
    }

    void write(const SectionBlock* root) {
        put_entry(root, kEntryGround, 0);
        put_children(root, 0, true);
        put_u16(start_ + 4, entries_);
        move_grids();
        put_u32(start_, offset(position_));
        number_entries();
    }

  private:
    uint32_t offset(const uint8_t* p) const { return static_cast<uint32_t>(p - start_); }
    uint8_t* reserve(uint32_t size) {
        if (static_cast<size_t>(tail_ - position_) < size) throw Full{};
        uint8_t* block = position_;
        position_ += size;
        return block;
    }

    uint8_t* put_entry(const Rect& rect, EntryKind kind, int group) {
        uint8_t* entry = reserve(kDaofEntrySize);
        std::memset(entry, 0, kDaofEntrySize);
        put_u16(entry, ++entries_);
        put_u16(entry + 2, rect.x0);
        put_u16(entry + 4, rect.y0);
        put_u16(entry + 6, rect.x1 - rect.x0 + 1);
        put_u16(entry + 8, rect.y1 - rect.y0 + 1);
        put_u16(entry + 10, kind);
        put_u16(entry + 14, group);
        return entry;
    }
    uint8_t* put_entry(const SectionBlock* section, EntryKind kind, int group) {
        uint8_t* entry = put_entry(static_cast<const Rect&>(*section), kind, group);
        put_details(section, kind, entry + 32);
        return entry;
    }

    /// Writes the sections inside one, text and others merged by their order.
    void put_children(const SectionBlock* section, int group, bool skip_captions) {
        const SectionBlock *text = section->text_head, *other = section->nt_head;
        while (text != nullptr || other != nullptr) {
            if (other != nullptr &&
                (text == nullptr || (other->order != 0 && other->order <= text->order))) {
                put_section(other, group);
                other = other->next;
            } else {
                if (!(skip_captions && is_caption(text)))
                    put_entry(text, bp_block_att(text), group);
                text = text->next;
            }
        }
    }

    void put_section(const SectionBlock* section, int group) {
        const EntryKind kind = bp_block_att(section);
        if (kind == kEntryTable) {
            put_table_with_captions(section, group);
        } else if (kind == kEntryGroup) {
            put_entry(section, kind, group);
            put_children(section, ++groups_, false);
        } else {
            if (kind != kNoEntry) put_entry(section, kind, group);
            if (!HasNoChildren(*section)) put_children(section, 0, true);
        }
    }

    /// A table with captions stands in a group with them.
    void put_table_with_captions(const SectionBlock* table, int group) {
        const int captions = count_captions(table);
        if (captions > 0) {
            Rect all = *table;
            for (const SectionBlock* s = table->text_head; s != nullptr; s = s->next)
                if (is_caption(s)) compare_rect(*s, all);
            put_u16(put_entry(all, kEntryGroup, group) + 32 + 4, captions + 1);
            group = ++groups_;
            put_captions(table, group, true);
        }
        uint8_t* entry = put_entry(table, kEntryTable, group);
        put_u32(entry + 24, offset(put_grid(table)));
        put_children(table, 0, true);
        if (captions > 0) put_captions(table, group, false);
    }

    void put_captions(const SectionBlock* table, int group, bool before) {
        for (const SectionBlock* s = table->text_head; s != nullptr; s = s->next)
            if (s->kind == kText && is_caption(s) && ((s->sflags & kCaptionBefore) != 0) == before)
                put_entry(s, kEntryCaption, group);
    }

    /// Puts a table's grid at the buffer's end. Without a grid, its corner stands for it.
    uint8_t* put_grid(const SectionBlock* table) {
        const bool grid = has_grid(table);
        const int columns = grid ? table->col_count : 0, rows = grid ? table->line_count : 0;
        const uint32_t size = 2 * static_cast<uint32_t>(columns + rows) + 8;
        const uint32_t room = round_up4(size);
        if (static_cast<size_t>(tail_ - position_) < room) throw Full{};
        tail_ -= room;
        std::memset(tail_, 0, room);
        put_u32(tail_, size);
        uint8_t* out = tail_ + 4;
        for (int i = 0; i <= columns; i++, out += 2)
            put_u16(out, grid ? table->col_bounds[i] : table->x0);
        for (int i = 0; i <= rows; i++, out += 2)
            put_u16(out, grid ? table->row_bounds[i] : table->y0);
        return tail_;
    }

    /// Moves the grids behind the entries. The room at the end is not taken back: the grids that
    /// still wait there must not be overwritten.
    void move_grids() {
        for (uint32_t i = 0; i < entries_; i++) {
            uint8_t* entry = daof_entry(start_, i);
            if (get_u32(entry + 24) == 0) continue;
            const uint8_t* waiting = start_ + get_u32(entry + 24);
            const uint32_t size = round_up4(get_u32(waiting));
            uint8_t* item = reserve(kDaofItemSize + size);
            std::memset(item, 0, kDaofItemSize);
            put_u32(item, kItemGrid);
            put_u32(item + 4, offset(item) + kDaofItemSize);
            std::memcpy(item + kDaofItemSize, waiting, size);
            put_u32(entry + 24, offset(item));
        }
    }

    /// Grounds and groups have no place of their own in the reading order.
    void number_entries() {
        uint32_t order = 0;
        for (uint32_t i = 0; i < entries_; i++) {
            uint8_t* entry = daof_entry(start_, i);
            const uint16_t kind = entry_kind(entry);
            if (kind != kEntryGround && kind != kEntryGroup) put_u16(entry + 12, ++order);
        }
    }

    uint8_t *start_, *position_, *tail_;
    uint32_t entries_ = 0;
    int groups_ = 0;
};

}  // namespace

int bp_count_children(const SectionBlock* section, bool skip_captions, int* last_order) {
    int count = 0;
    const auto add = [&](const SectionBlock* s) {
        count++;
        if (last_order != nullptr) *last_order = std::max<int>(*last_order, s->order);
    };
    for (const SectionBlock* s = section->text_head; s != nullptr; s = s->next)
        if (s->kind != kNoise && !(skip_captions && is_caption(s))) add(s);
    for (const SectionBlock* s = section->nt_head; s != nullptr; s = s->next) {
        if (s->kind == kNoise)
            count += s->sflags & kDummyGroup ? bp_count_children(s, skip_captions, last_order) : 0;
        else if (s->kind != kUndetermined)
            add(s);
    }
    return count;
}

int bp_LinearizeTree(const SectionBlock* root, uint8_t* buffer, uint32_t capacity) {
    if (capacity < kDaofHeaderSize + kDaofEntrySize) return kBlockListTooLong;
    try {
        Writer(buffer, capacity).write(root);
    } catch (Full) {
        return kBlockListTooLong;
    }
    return 0;
}

}  // namespace nuv::layout
