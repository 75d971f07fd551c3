// The encoder's output, a growing block of memory or a file, and the bit writer for entropy-coded
// data.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "common/image.h"
#include "jpeg/bitstream.h"

namespace nuv {

/// The JPEG data so far; of a file, those that it doesn't have yet. Once memory runs out, or the
/// file takes no more, it is empty and stays failed.
class JpegOutput {
  public:
    JpegStatus open_file(const std::string& path) {
        return complibCreateBitstreamFile(stream_, path);
    }
    bool has_file() const { return stream_.file != nullptr; }
    JpegStatus close_file();

    /// Makes room for n more bytes, and writes none. False, now and later, when there is no memory.
    bool reserve(size_t n) { return n <= capacity_ - size_ ? !failed_ : grow(n); }
    /// Where the next byte goes; room for it must have been reserved.
    uint8_t* end() { return block_.get() + size_; }
    void set_end(const uint8_t* end) { size_ = static_cast<size_t>(end - block_.get()); }

    bool put(const void* data, size_t n);
    bool put_number(uint32_t value, int bytes);

    bool failed() const { return failed_; }
    /// By how many bytes at least the block grows.
    void set_growth_step(size_t step) { growth_step_ = step; }
    const uint8_t* data() const { return block_.get(); }
    size_t size() const { return size_; }
    ByteBlock release(uint32_t& size);

  private:
    bool grow(size_t n);
    bool fail();
    bool write_to_file();

    ComplibBitstream stream_;  // has the file, if there is one

    ByteBlock block_;
    size_t size_ = 0, capacity_ = 0;
    size_t growth_step_ = 65536;
    bool failed_ = false;
};

/// Packs codes most significant bit first, with a zero byte after each 0xFF. It writes to memory
/// that the caller has reserved: at most 2 bytes for 8 bits, and 16 more.
class BitWriter {
  public:
    uint8_t* out = nullptr;

    /// The low n bits of `bits`, whose other bits are 0; n below 32.
    void put(uint32_t bits, int n) {
        free_ -= n;
        if (free_ >= 0) {
            pending_ = pending_ << n | bits;
            return;
        }
        // `bits` completes the 64: its last -free_ bits stay for the next word.
        const int rest = -free_;
        store(pending_ << (n - rest) | bits >> rest);
        pending_ = bits;  // the bits already written are shifted out later
        free_ += 64;
    }

    /// Fills the last byte with one bits and writes what is pending.
    void flush() {
        const int used = 64 - free_;
        const int padding = -used & 7;
        pending_ = pending_ << padding | ((1u << padding) - 1);
        for (int left = used + padding - 8; left >= 0; left -= 8)
            store_byte(static_cast<uint8_t>(pending_ >> left));
        pending_ = 0;
        free_ = 64;
    }

  private:
    void store_byte(uint8_t byte) {
        *out++ = byte;
        if (byte == 0xFF) *out++ = 0;
    }

    void store(uint64_t word) {
        // A byte is 0xFF when its top bit is set and adding 1 to it carries out; the carry of a
        // lower byte may give a false alarm, which only costs time.
        constexpr uint64_t kTopBits = 0x8080808080808080, kOnes = 0x0101010101010101;
        if (word & kTopBits & ~(word + kOnes)) {
            for (int shift = 56; shift >= 0; shift -= 8)
                store_byte(static_cast<uint8_t>(word >> shift));
            return;
        }
        if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
        std::memcpy(out, &word, sizeof word);
        out += sizeof word;
    }

    uint64_t pending_ = 0;  // its low 64 - free_ bits
    int free_ = 64;
};

}  // namespace nuv
