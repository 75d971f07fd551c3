// Appends pages to a container file.
//
// After each page the file is complete: its header counts the new page, and the page record before
// it links to it. So the writer goes back twice for every page but the first.
#include <climits>
#include <new>

#include "nuv.h"
#include "writers/container.h"

namespace nuv {
namespace {

// Fields of the header and of a page record.
constexpr int kVersion = 4, kTotalSize = 8, kPageCount = 16;
constexpr int kNextRecord = 4;

bool is_one_page(const uint8_t* page) {
    const uint32_t size = nuvpage_size(page);
    if (size < kNuvHeaderSize + kNuvPageRecordSize || size > INT_MAX) return false;
    const uint32_t objects = nuvpage_object_count(page);
    return get_u32(page + kPageCount) == 1 && objects <= kNuvMaxObjects &&
           nuvpage_object_entry(page, objects) <= page + size;
}

/// An empty entry has no object, and keeps its 0.
void move_objects(uint8_t* page, uint32_t distance) {
    for (uint32_t i = 0; i < nuvpage_object_count(page); ++i) {
        uint8_t* entry = nuvpage_object_entry(page, i);
        if (get_u32(entry + 4) != kObjectEmpty) put_u32(entry + 12, get_u32(entry + 12) + distance);
    }
}

int write_at(OutputDevice* device, uint32_t position, const uint8_t* data, uint32_t size) {
    const int result = KZOUT_seek(device, position);
    return result ? result : KZOUT_dataoutput(device, data, static_cast<int32_t>(size));
}

int write_first_page(ContainerWriter* writer, const uint8_t* page) {
    std::memcpy(writer->header, page, kNuvHeaderSize);
    writer->last_position = kNuvHeaderSize;
    return KZOUT_dataoutput(&writer->device, page, static_cast<int32_t>(nuvpage_size(page)));
}

int write_later_page(ContainerWriter* writer, uint8_t* page) {
    uint8_t* header = writer->header;
    const uint32_t position = get_u32(header + kTotalSize);
    const uint32_t size = nuvpage_size(page) - kNuvHeaderSize;
    if (get_u32(page + kVersion) != get_u32(header + kVersion)) return NUV_ERR_W_PAGE;
    if (uint64_t{position} + size > INT_MAX) return NUV_ERR_W_PAGE;

    put_u32(header + kTotalSize, position + size);
    put_u32(header + kPageCount, get_u32(header + kPageCount) + 1);
    int result = write_at(&writer->device, 0, header, kNuvHeaderSize);
    if (result) return result;

    put_u32(writer->last_record + kNextRecord, position);
    result =
        write_at(&writer->device, writer->last_position, writer->last_record, kNuvPageRecordSize);
    if (result) return result;

    move_objects(page, position - kNuvHeaderSize);
    writer->last_position = position;
    return write_at(&writer->device, position, page + kNuvHeaderSize, size);
}

}  // namespace

ContainerWriter* NUV_WriteStart(const char* path, int* status) {
    std::unique_ptr<ContainerWriter> writer(new (std::nothrow) ContainerWriter);
    *status = writer ? 0 : NUV_ERR_W_MEMORY;
    if (writer && path) *status = KZOUT_setoutdev(&writer->device, const_cast<char*>(path), 0);
    return *status ? nullptr : writer.release();
}

int NUV_WriteNUV(ContainerWriter* writer, uint8_t* page) {
    if (!writer || !page) return NUV_ERR_W_ARGUMENT;
    if (!is_one_page(page)) return NUV_ERR_W_PAGE;

    // A page copied from another container still has that file's link.
    uint8_t* record = page + kNuvHeaderSize;
    put_u32(record + kNextRecord, 0);

    const bool first = get_u32(writer->header + kPageCount) == 0;
    int result = first ? write_first_page(writer, page) : write_later_page(writer, page);
    if (result == 0) result = KZOUT_flush(&writer->device);  // the host is told that it is stored
    if (result == 0) std::memcpy(writer->last_record, record, kNuvPageRecordSize);
    return result;
}

int NUV_WriteEnd(ContainerWriter** writer, uint32_t* size) {
    if (!writer) return NUV_ERR_W_ARGUMENT;
    const std::unique_ptr<ContainerWriter> ending(std::exchange(*writer, nullptr));
    if (!ending) return NUV_ERR_W_ORDER;
    const int result = KZOUT_end(&ending->device, size);
    if (result) return result;
    return get_u32(ending->header + kPageCount) == 0 ? NUV_ERR_W_EMPTY : 0;
}

int NUV_WriteCurSize(const ContainerWriter* writer, uint32_t* size) {
    if (!writer || !size) return NUV_ERR_W_ARGUMENT;
    *size = get_u32(writer->header + kTotalSize);
    return 0;
}

}  // namespace nuv
