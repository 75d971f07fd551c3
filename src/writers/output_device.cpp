// The output device below every writer.
//
// Files go through the C library's buffer, so a full disk may show only when the buffer is flushed:
// the result of closing counts as much as that of writing.
#include "writers/output_device.h"

#include <climits>
#include <cstdio>
#include <cstring>

#include "nuv.h"

namespace nuv {

namespace {

// Sends bytes to a C file or to the caller's memory through the same calls; a capacity of 0 marks
// the file. KZOUT_setoutdev attaches an output, and KZOUT_termoutput detaches it and adds its
// bytes to base, so that the next output goes on counting. KZOUT_end does the same but clears the
// count too.
bool is_file(const OutputDevice& device) {
    return device.capacity == 0;
}
FILE* file_of(const OutputDevice& device) {
    return static_cast<FILE*>(device.handle);
}

}  // namespace

int KZOUT_setoutdev(OutputDevice* device, void* target, uint32_t capacity) {
    if (!device || !target) return NUV_ERR_W_ARGUMENT;
    if (device->handle) return NUV_ERR_W_ORDER;
    void* handle = capacity ? target : std::fopen(static_cast<const char*>(target), "wb");
    if (!handle) return NUV_ERR_W_FILE;
    device->handle = handle;
    device->capacity = capacity;
    return 0;
}

int KZOUT_dataoutput(OutputDevice* device, const void* data, int32_t n) {
    if (!device || !device->handle || !data || n <= 0) return NUV_ERR_W_OBJECT;
    const uint32_t size = static_cast<uint32_t>(n);
    // Added in 64 bits, since the limit covers all outputs in a row and not just this one.
    if (uint64_t{device->base} + device->current + size > INT_MAX) return NUV_ERR_W_2GB;
    if (is_file(*device)) {
        if (std::fwrite(data, 1, size, file_of(*device)) != size) return NUV_ERR_W_FILE;
    } else {
        // current stays within the capacity, here and in KZOUT_seek, so the subtraction can't
        // wrap.
        if (device->capacity - device->current < size) return NUV_ERR_W_FULL;
        std::memcpy(static_cast<uint8_t*>(device->handle) + device->current, data, size);
    }
    device->current += size;
    return 0;
}

int KZOUT_seek(OutputDevice* device, uint32_t position) {
    // Positions before base belong to outputs already ended and can't be reached any more.
    if (!device || !device->handle || position < device->base) return NUV_ERR_W_ORDER;
    const uint32_t offset = position - device->base;
    if (is_file(*device)) {
        if (std::fseek(file_of(*device), offset, SEEK_SET) != 0) return NUV_ERR_W_FILE;
    } else if (offset > device->capacity) {
        return NUV_ERR_W_FULL;
    }
    // KZOUT_termoutput reports current as the size, so a caller that went back must return to the
    // end before ending the output.
    device->current = offset;
    return 0;
}

int KZOUT_flush(OutputDevice* device) {
    if (!device || !device->handle) return NUV_ERR_W_ORDER;
    return is_file(*device) && std::fflush(file_of(*device)) != 0 ? NUV_ERR_W_FILE : 0;
}

int KZOUT_termoutput(OutputDevice* device, uint32_t* size) {
    if (size) *size = device ? device->current : 0;
    if (!device) return NUV_ERR_W_ARGUMENT;
    if (!device->handle) return NUV_ERR_W_ORDER;
    int result = 0;
    if (is_file(*device)) {
        // Asked before fclose, after which the stream may not be touched. An earlier failed write
        // counts even when closing succeeds.
        const bool write_failed = std::ferror(file_of(*device)) != 0;
        if (std::fclose(file_of(*device)) != 0 || write_failed) result = NUV_ERR_W_FILE;
    }
    *device = {nullptr, 0, device->base + device->current, 0};
    return result;
}

int KZOUT_end(OutputDevice* device, uint32_t* size) {
    const int result = KZOUT_termoutput(device, size);
    if (!device) return result;
    *device = {};
    // Ending a device without an output is no failure.
    return result == NUV_ERR_W_ORDER ? 0 : result;
}

}  // namespace nuv
