// Bytes to read, from a file or from the caller's memory: the counterpart of the writers' output
// device.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/file_ptr.h"

namespace nuv {

inline constexpr int kInputRefused = -1901;  // no device or source, or a place outside the data
inline constexpr int kInputFailed = -1903;   // the file can't be opened or read, or is empty
inline constexpr int kInputShort = 1;        // fewer bytes were left than asked for

struct InputDevice {
    FilePtr file;
    const uint8_t* memory = nullptr;
    uint64_t size = 0;
    uint64_t position = 0;

    bool is_open() const { return file || memory; }
};

/// Size 0: `source` is the path of a file. Otherwise it is memory of that size.
int KZIN_open(InputDevice* device, const void* source, size_t size);
/// Answers how many bytes were read; *status is 0, kInputShort or a failure.
size_t KZIN_read(InputDevice* device, void* buffer, size_t n, int* status);

/// From where an offset counts, and in which direction.
enum class InputSeek { from_start, forward, backward, from_end };
/// The place must lie before the end of the data.
int KZIN_seek(InputDevice* device, uint64_t offset, InputSeek whence);
int KZIN_close(InputDevice* device);

/// The length of a file that has any.
int KZIN_getsize(const char* path, uint64_t* size);

}  // namespace nuv
