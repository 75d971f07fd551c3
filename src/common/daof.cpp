// Beginning an analysis record, and growing it: room at its end, the end of a block's item chain,
// another entry.
#include "common/daof.h"

#include <vector>

#include "nuv.h"

namespace nuv {
namespace {

/// The entry that counts this one among its children, which follow it. Null when the counts end
/// before: those of a second binarisation may.
uint8_t* find_parent(uint8_t* record, uint32_t index) {
    struct Parent {
        uint8_t* entry;
        uint32_t missing;  // children still to come
    };
    // The ancestors still waiting for children, innermost last. Entries stand in depth-first
    // order, so one forward pass with this stack finds the parent.
    std::vector<Parent> around;
    for (uint32_t i = 0;; i++) {
        // Must come before the test of the index, or an entry right behind the last child would be
        // taken for another child. Several levels can end at once: the last child of a group may
        // itself be a parent whose children are done.
        while (!around.empty() && around.back().missing == 0)
            around.pop_back();
        if (i == index) return around.empty() ? nullptr : around.back().entry;
        if (!around.empty()) around.back().missing--;
        uint8_t* entry = daof_entry(record, i);
        if (const int offset = child_count_offset(entry_kind(entry)))
            around.push_back({entry, get_u16(entry + offset)});
    }
}

void add_to_u16(uint8_t* p, uint32_t n) {
    put_u16(p, get_u16(p) + n);
}
// An offset of 0 means that there is nothing to point to, so it must stay 0.
void add_to_offset(uint8_t* p, uint32_t n) {
    if (get_u32(p)) put_u32(p, get_u32(p) + n);
}

}  // namespace

// Where an entry of this kind keeps its u16 number of children, or 0 for a kind that has none.
int child_count_offset(uint16_t kind) {
    switch (kind) {
        case kBlockHalftone:
        case kBlockPicture:
            return 38;
        case kBlockTable:
        case kBlockGroup:
            return 36;
        case kBlockGround:
            return 32;
        default:
            return 0;
    }
}

// Inserts the copies right behind the entry and counts them in its parent. Both limits are tested
// before the first write, so false leaves the record untouched. The copies keep the original's
// offset at 24 and so point to the same items.
bool repeat_text_entry(uint8_t* record, uint32_t capacity, uint32_t index, uint32_t copies) {
    const uint32_t used = daof_used(record), count = daof_entry_count(record);
    const uint32_t added = kDaofEntrySize * copies;
    if (count + copies > UINT16_MAX || uint64_t{used} + added > capacity) return false;
    if (uint8_t* parent = find_parent(record, index))
        add_to_u16(parent + child_count_offset(entry_kind(parent)), copies);

    // Offsets count from the start of the record, and the items are about to move back by `added`.
    // This has to precede the move, as the chains are walked by their old offsets; for the same
    // reason `next` is read before the item's link changes.
    for (uint32_t i = 0; i < count; i++) {
        uint8_t* entry = daof_entry(record, i);
        for (uint8_t *item = first_item(record, entry), *next; item; item = next) {
            next = next_item(record, item);
            add_to_offset(item + 4, added);
            add_to_offset(item + 8, added);
        }
        add_to_offset(entry + 24, added);
    }
    const uint8_t* entry = daof_entry(record, index);
    uint8_t* rest = daof_entry(record, index + 1);
    std::memmove(rest + added, rest, static_cast<size_t>(record + used - rest));
    put_u32(record, used + added);
    put_u16(record + 4, count + copies);

    // Numbers and reading order go on behind the copies. Grounds and groups have no order.
    for (uint32_t i = 1; i <= copies; i++) {
        uint8_t* copy = daof_entry(record, index + i);
        std::memcpy(copy, entry, kDaofEntrySize);
        add_to_u16(copy, i);
        add_to_u16(copy + 12, i);
    }
    // With two copies of entry number 5, the copies become 6 and 7, and the old 6 becomes 8.
    for (uint32_t i = index + copies + 1; i < count + copies; i++) {
        uint8_t* later = daof_entry(record, i);
        add_to_u16(later, copies);
        if (get_u16(later + 12)) add_to_u16(later + 12, copies);
    }
    return true;
}

// Doesn't test for room: the caller must have made sure that header and entries fit.
void begin_daof(uint8_t* record, uint32_t entries, int width, int height, int resolution) {
    const uint32_t size = kDaofHeaderSize + kDaofEntrySize * entries;
    std::memset(record, 0, size);
    put_u32(record, size);
    put_u16(record + 4, entries);
    put_u16(record + 6, static_cast<uint32_t>(width));
    put_u16(record + 8, static_cast<uint32_t>(height));
    put_u16(record + 10, static_cast<uint32_t>(resolution));
}

// Gives the field that holds the closing 0, not the last item. For an empty chain that is the
// entry's own field. An offset written there appends an item.
uint8_t* daof_chain_end(uint8_t* record, uint8_t* entry) {
    uint8_t* link = entry + 24;
    while (const uint32_t next = get_u32(link))
        link = record + next + 8;
    return link;
}

// The offset is cleared first, so that on failure it reads as the end of a chain. Growing leaves
// the record where it is, so pointers into it stay valid.
uint8_t* incDAOF(uint8_t* record, uint32_t capacity, int32_t n, uint8_t* offset, bool zero) {
    put_u32(offset, 0);
    if (n < 1) return nullptr;

    const uint32_t used = daof_used(record);
    const uint32_t size = round_up4(static_cast<uint32_t>(n));
    if (uint64_t{used} + size > capacity) return nullptr;

    put_u32(offset, used);
    put_u32(record, used + size);
    if (zero) std::memset(record + used, 0, size);
    return record + used;
}

// The header has room for one resolution only, hence the refusal of images whose two differ.
int KZ_spmakedummyDAOF(const TBM& image, uint8_t* record, uint32_t capacity) {
    if (image.x_res != image.y_res) return NUV_ERR_ARGUMENT;
    if (capacity < kDaofHeaderSize + kDaofEntrySize) return NUV_ERR_BUFFER;
    begin_daof(record, 1, image.width, image.height, image.x_res);
    return 0;
}

uint32_t recognition_character_count(const uint8_t* text) {
    uint32_t count = 0;
    for (uint32_t i = 0; i < recognition_line_count(text); ++i)
        count += line_length(recognition_line(text, i));
    return count;
}

}  // namespace nuv
