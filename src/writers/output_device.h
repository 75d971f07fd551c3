// The output device below every writer: a file or the caller's buffer, with the bytes counted
// across several outputs in a row. A position counts from the first output: base plus the offset in
// the current one. All sizes stay below 2 GB.
#pragma once

#include <cstdint>

namespace nuv {

struct OutputDevice {
    void* handle = nullptr;  // FILE, or first byte of the caller's buffer; null: no output attached
    uint32_t capacity = 0;   // of the buffer; 0 for a file
    uint32_t base = 0;       // bytes of the outputs already ended
    uint32_t current = 0;    // bytes of the current output
};

/// Capacity 0: `target` is a path, created for writing. Otherwise it is a buffer of that capacity.
int KZOUT_setoutdev(OutputDevice* device, void* target, uint32_t capacity);
int KZOUT_dataoutput(OutputDevice* device, const void* data, int32_t n);
int KZOUT_seek(OutputDevice* device, uint32_t position);
/// Hands what was written so far to the file.
int KZOUT_flush(OutputDevice* device);
int KZOUT_termoutput(OutputDevice* device, uint32_t* size);
int KZOUT_end(OutputDevice* device, uint32_t* size);

}  // namespace nuv
