/*
 * Buffers the encoder's output in one block that grows for memory streams and is written out and
 * reused for files. Puts go through reserve(), which calls grow() when room runs out. A failure
 * empties the object and sticks, so callers may write much and check once.
 */
#include "jpeg/encode_stream.h"

#include <algorithm>

namespace nuv {

bool JpegOutput::fail() {
    *this = JpegOutput();
    failed_ = true;
    return false;
}

bool JpegOutput::write_to_file() {
    if (size_ == 0) return true;
    if (complibWriteBitstreamFile(stream_, block_.get(), static_cast<uint32_t>(size_)) < 0)
        return fail();
    size_ = 0;
    return true;
}

JpegStatus JpegOutput::close_file() {
    if (failed_ || !write_to_file()) return kJpegFailure;
    return complibCloseBitstreamFile(stream_);
}

bool JpegOutput::grow(size_t n) {
    if (failed_) return false;
    if (has_file()) {
        if (!write_to_file()) return false;
        if (n <= capacity_) return true;
    }
    const size_t capacity = capacity_ + std::max(n, growth_step_);
    // The old capacity plus n always covers size_ + n: a full block of 65536 asked for 1000 more
    // becomes 131072.
    void* block = capacity <= kMaxImageBytes ? std::realloc(block_.get(), capacity) : nullptr;
    if (!block) return fail();
    (void)block_.release();  // realloc has freed or reused it
    block_.reset(static_cast<uint8_t*>(block));
    capacity_ = capacity;
    return true;
}

bool JpegOutput::put(const void* data, size_t n) {
    if (!reserve(n)) return false;
    std::memcpy(end(), data, n);
    size_ += n;
    return true;
}

bool JpegOutput::put_number(uint32_t value, int bytes) {
    uint8_t buffer[4];
    complibValToMem(buffer, bytes, value);
    return put(buffer, static_cast<size_t>(bytes));
}

ByteBlock JpegOutput::release(uint32_t& size) {
    size = static_cast<uint32_t>(size_);
    // Gives back what the last growth took too much; a refusal leaves the block as it is.
    if (void* fitted = size_ ? std::realloc(block_.get(), size_) : nullptr) {
        (void)block_.release();
        block_.reset(static_cast<uint8_t*>(fitted));
    }
    // With both at zero, a later reserve() allocates anew instead of writing through the block
    // given away.
    size_ = capacity_ = 0;
    return std::move(block_);
}

}  // namespace nuv
