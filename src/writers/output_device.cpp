// The output device below every writer.
//
// Files go through the C library's buffer, so a full disk may show only when the buffer is flushed:
// the result of closing counts as much as that of writing.
#include "writers/output_device.h"

#include <climits>
#include <cstdio>
#include <cstring>

namespace nuv {

namespace {

enum Result {
    kDone = 0,
    kNullArgument = -1901,
    kFileFailed = -1903,
    kBufferFull = -1904,
    kWrongState = -1907,
    kNothingToWrite = -1908,
    kTooLarge = -1911,
};

bool is_file(const OutputDevice& device) {
    return device.capacity == 0;
}
FILE* file_of(const OutputDevice& device) {
    return static_cast<FILE*>(device.handle);
}

}  // namespace

int KZOUT_setoutdev(OutputDevice* device, void* target, uint32_t capacity) {
    if (!device || !target) return kNullArgument;
    if (device->handle) return kWrongState;
    void* handle = capacity ? target : std::fopen(static_cast<const char*>(target), "wb");
    if (!handle) return kFileFailed;
    device->handle = handle;
    device->capacity = capacity;
    return kDone;
}

int KZOUT_dataoutput(OutputDevice* device, const void* data, int32_t n) {
    if (!device || !device->handle || !data || n <= 0) return kNothingToWrite;
    const uint32_t size = static_cast<uint32_t>(n);
    if (uint64_t{device->base} + device->current + size > INT_MAX) return kTooLarge;
    if (is_file(*device)) {
        if (std::fwrite(data, 1, size, file_of(*device)) != size) return kFileFailed;
    } else {
        if (device->capacity - device->current < size) return kBufferFull;
        std::memcpy(static_cast<uint8_t*>(device->handle) + device->current, data, size);
    }
    device->current += size;
    return kDone;
}

int KZOUT_seek(OutputDevice* device, uint32_t position) {
    if (!device || !device->handle || position < device->base) return kWrongState;
    const uint32_t offset = position - device->base;
    if (is_file(*device)) {
        if (std::fseek(file_of(*device), offset, SEEK_SET) != 0) return kFileFailed;
    } else if (offset > device->capacity) {
        return kBufferFull;
    }
    device->current = offset;
    return kDone;
}

int KZOUT_flush(OutputDevice* device) {
    if (!device || !device->handle) return kWrongState;
    return is_file(*device) && std::fflush(file_of(*device)) != 0 ? kFileFailed : kDone;
}

int KZOUT_termoutput(OutputDevice* device, uint32_t* size) {
    if (size) *size = device ? device->current : 0;
    if (!device) return kNullArgument;
    if (!device->handle) return kWrongState;
    int result = kDone;
    if (is_file(*device)) {
        const bool write_failed = std::ferror(file_of(*device)) != 0;
        if (std::fclose(file_of(*device)) != 0 || write_failed) result = kFileFailed;
    }
    *device = {nullptr, 0, device->base + device->current, 0};
    return result;
}

int KZOUT_end(OutputDevice* device, uint32_t* size) {
    const int result = KZOUT_termoutput(device, size);
    if (!device) return result;
    *device = {};
    return result == kWrongState ? kDone
                                 : result;  // ending a device without an output is no failure
}

}  // namespace nuv
