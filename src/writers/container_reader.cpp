// Cuts a container file back into one-page container images.
//
// The file may be damaged or made to harm, so nothing in it is believed. Pages ascend in the file,
// and a page's objects lie between its entries and the next page: so the pages read never add up to
// more than a small multiple of the file, whatever its header claims.
#include <climits>

#include "nuv.h"
#include "writers/container.h"

namespace nuv {
namespace {

bool read_at(ContainerReader& reader, uint64_t position, uint8_t* data, size_t size) {
    int status;
    return KZIN_seek(&reader.device, position, InputSeek::from_start) == 0 &&
           KZIN_read(&reader.device, data, size, &status) == size;
}

/// A page as it stands in the file.
struct StoredPage {
    uint8_t record[kNuvPageRecordSize];
    uint8_t entries[kNuvMaxObjects * kNuvEntrySize];
    uint32_t object_count;
    uint64_t objects_begin;  // behind the entries
    uint64_t end;            // where the next page begins, or the file's end
    uint32_t next;           // where the next page begins, 0 for a bad link
    uint32_t lengths[kNuvMaxObjects];

    uint8_t* entry(uint32_t i) { return entries + kNuvEntrySize * i; }
};

int read_record(ContainerReader& reader, StoredPage* page) {
    const uint32_t position = reader.next_position;
    if (position < kNuvHeaderSize || position > nuvpage_size(reader.header))
        return NUV_ERR_NOT_CONTAINER;
    if (!read_at(reader, position, page->record, kNuvPageRecordSize)) return NUV_ERR_READ;

    page->object_count = get_u32(page->record);
    if (page->object_count > kNuvMaxObjects) return NUV_ERR_OBJECTS;
    if (page->object_count < 1) return NUV_ERR_NOT_CONTAINER;
    const uint32_t entries_size = page->object_count * kNuvEntrySize;
    if (!read_at(reader, position + kNuvPageRecordSize, page->entries, entries_size))
        return NUV_ERR_READ;

    // The last page's link leads nowhere, and older files may hold anything there. A bad link
    // elsewhere costs the pages behind it, not this one.
    page->objects_begin = uint64_t{position} + kNuvPageRecordSize + entries_size;
    page->end = reader.device.size;
    page->next = get_u32(page->record + 4);
    if (page->next < page->objects_begin || page->next >= reader.device.size) page->next = 0;
    const bool last = reader.pages_read + 1 == get_u32(reader.header + 16);
    if (!last && page->next) page->end = page->next;
    return 0;
}

/// An object begins with its length, and is at least as long as its own header.
int read_object_length(ContainerReader& reader, StoredPage* page, uint32_t i) {
    const uint32_t type = get_u32(page->entry(i) + 4);
    const uint64_t position = get_u32(page->entry(i) + 12);
    page->lengths[i] = 0;
    if (type == kObjectEmpty) return 0;
    if (type != kObjectDaof && type != kObjectBitmap) return NUV_ERR_NOT_CONTAINER;

    const uint32_t header_size = type == kObjectDaof ? kDaofHeaderSize : kPageBitmapHeaderSize;
    if (position < page->objects_begin || position + header_size > page->end)
        return NUV_ERR_NOT_CONTAINER;
    uint8_t length[4];
    if (!read_at(reader, position, length, sizeof length)) return NUV_ERR_READ;
    page->lengths[i] = get_u32(length);
    const bool fits = page->lengths[i] >= header_size && position + page->lengths[i] <= page->end;
    return fits ? 0 : NUV_ERR_NOT_CONTAINER;
}

}  // namespace

int NUV_ReadStart(const char* path, ContainerReader* reader) {
    if (!path || !reader) return NUV_ERR_ARGUMENT;
    *reader = {};
    if (KZIN_open(&reader->device, path, 0)) return NUV_ERR_READ;

    int result = NUV_ERR_READ;
    if (read_at(*reader, 0, reader->header, kNuvHeaderSize))
        result = get_u32(reader->header) == kNuvMagic ? 0 : NUV_ERR_NOT_CONTAINER;
    if (result) KZIN_close(&reader->device);
    reader->next_position = kNuvHeaderSize;
    return result;
}

int NUV_ReadNUV(ContainerReader* reader, ByteBlock* page) {
    if (!reader || !page) return NUV_ERR_ARGUMENT;
    page->reset();
    if (!reader->device.is_open()) return NUV_ERR_READ;
    if (reader->pages_read == get_u32(reader->header + 16)) return 0;

    StoredPage stored;
    int result = read_record(*reader, &stored);
    if (result) return result;
    const uint32_t objects =
        kNuvHeaderSize + kNuvPageRecordSize + kNuvEntrySize * stored.object_count;
    uint64_t total = objects;
    for (uint32_t i = 0; result == 0 && i < stored.object_count; ++i) {
        result = read_object_length(*reader, &stored, i);
        total += (uint64_t{stored.lengths[i]} + 3) / 4 * 4;
    }
    if (result) return result;
    if (total > INT_MAX) return NUV_ERR_NOT_CONTAINER;

    // Zeroed, and so is the room between the objects.
    ByteBlock copy = new_bytes(total);
    if (!copy) return NUV_ERR_MEMORY;
    uint8_t* bytes = copy.get();
    std::memcpy(bytes, reader->header, kNuvHeaderSize);
    put_u32(bytes + 8, static_cast<uint32_t>(total));
    put_u32(bytes + 16, 1);
    std::memcpy(bytes + kNuvHeaderSize, stored.record, kNuvPageRecordSize);

    uint32_t offset = objects;
    for (uint32_t i = 0; i < stored.object_count; ++i) {
        uint8_t* entry = nuvpage_object_entry(bytes, i);
        std::memcpy(entry, stored.entry(i), kNuvEntrySize);
        const uint32_t length = stored.lengths[i];
        put_u32(entry + 12, length ? offset : 0);
        if (length && !read_at(*reader, get_u32(stored.entry(i) + 12), bytes + offset, length))
            return NUV_ERR_READ;
        offset += round_up4(length);
    }

    reader->next_position = stored.next;
    ++reader->pages_read;
    *page = std::move(copy);
    return 0;
}

int NUV_ReadEnd(ContainerReader* reader) {
    if (!reader) return NUV_ERR_ARGUMENT;
    return KZIN_close(&reader->device) ? NUV_ERR_OBJECTS : 0;
}

}  // namespace nuv
