/*
 * Reads and seeks in a file or in the caller's memory through one device. Opening fixes the size,
 * and the device keeps its own position for both kinds, so ranges are checked against the same two
 * numbers. Memory is not copied: it must stay valid until the device is closed, and closing leaves
 * it to the caller.
 */
#include "platform/input_device.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>

namespace nuv {

int KZIN_open(InputDevice* device, const void* source, size_t size) {
    if (!device || !source) return kInputRefused;
    *device = {};
    if (size != 0) {
        device->memory = static_cast<const uint8_t*>(source);
        device->size = size;
        return 0;
    }
    const char* path = static_cast<const char*>(source);
    if (const int status = KZIN_getsize(path, &device->size)) return status;
    device->file.reset(std::fopen(path, "rb"));
    return device->file ? 0 : kInputFailed;
}

size_t KZIN_read(InputDevice* device, void* buffer, size_t n, int* status) {
    *status = kInputRefused;
    if (!device || !device->is_open()) return 0;
    // The position never passes the size, so this can't wrap. With 10 bytes left, a request for 16
    // delivers 10 and kInputShort.
    const uint64_t left = device->size - device->position;
    *status = n > left ? kInputShort : 0;
    n = static_cast<size_t>(std::min<uint64_t>(n, left));
    if (device->memory) {
        std::memcpy(buffer, device->memory + device->position, n);
    } else if (std::fread(buffer, 1, n, device->file.get()) != n) {
        *status = kInputFailed;
        return 0;
    }
    device->position += n;
    return n;
}

int KZIN_seek(InputDevice* device, uint64_t offset, InputSeek whence) {
    if (!device || !device->is_open()) return kInputRefused;
    const uint64_t size = device->size, position = device->position;
    // An offset that fits no case leaves the target at the size, which is refused below. Offsets
    // are compared before any sum, so none can wrap. With size 100, 100 from the end gives 0,
    // while 0 from the end is refused.
    uint64_t target = size;
    if (whence == InputSeek::from_start)
        target = offset;
    else if (whence == InputSeek::forward && offset <= size - position)
        target = position + offset;
    else if (whence == InputSeek::backward && offset <= position)
        target = position - offset;
    else if (whence == InputSeek::from_end && offset <= size)
        target = size - offset;
    if (target >= size) return kInputRefused;
    if (device->file && fseeko(device->file.get(), static_cast<off_t>(target), SEEK_SET) != 0)
        return kInputFailed;
    device->position = target;
    return 0;
}

int KZIN_close(InputDevice* device) {
    // Resetting the device closes its file, if it has one; a second close is refused.
    if (!device || !device->is_open()) return kInputRefused;
    *device = {};
    return 0;
}

int KZIN_getsize(const char* path, uint64_t* size) {
    // Only a regular file has a length; a folder would claim one.
    struct stat info;
    if (stat(path, &info) != 0 || !S_ISREG(info.st_mode) || info.st_size < 1) return kInputFailed;
    *size = static_cast<uint64_t>(info.st_size);
    return 0;
}

}  // namespace nuv
