// Finished bytes of a Flate stream on their way to the caller, and the bits of the byte begun.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nuv {

static_assert(std::endian::native == std::endian::little, "bits are stored eight bytes at a time");

/// Holds no pointers, so that a stream's state can be copied as it is.
class FlateOutput {
  public:
    // No block is longer than its fixed-code form, at most 31 bits for a copy, so four bytes for
    // each of 32768 symbols suffice. The rest is for flush marks and whole-word writes.
    static constexpr size_t kCapacity = 4 * 32768 + 64;

    void clear() { begin_ = end_ = bits_ = bit_count_ = 0; }
    bool empty() const { return begin_ == end_; }

    /// Adds up to 56 bits, the first one the least significant.
    void put_bits(uint64_t value, unsigned count) {
        Writer writer(*this);
        writer.put_bits(value, count);
    }
    /// Fills the byte begun with zero bits.
    void finish_byte() { put_bits(0, (8 - bit_count_) % 8); }
    void put_bytes(const uint8_t* bytes, size_t count) {
        std::memcpy(bytes_ + end_, bytes, count);
        end_ += count;
    }
    void put_big_endian_16(unsigned value) {
        bytes_[end_++] = static_cast<uint8_t>(value >> 8);
        bytes_[end_++] = static_cast<uint8_t>(value);
    }

    /// Moves finished bytes to `destination`, at most `room`, and tells how many.
    size_t take(uint8_t* destination, size_t room) {
        const size_t count = std::min(room, end_ - begin_);
        std::memcpy(destination, bytes_ + begin_, count);
        begin_ += count;
        if (begin_ == end_) begin_ = end_ = 0;
        return count;
    }

    /// Adds many codes. It keeps the place in variables of its own, which a compiler can hold in
    /// registers, and hands it back at its end.
    class Writer {
      public:
        explicit Writer(FlateOutput& out)
            : out_(out), at_(out.bytes_ + out.end_), bits_(out.bits_), bit_count_(out.bit_count_) {}
        ~Writer() {
            out_.end_ = static_cast<size_t>(at_ - out_.bytes_);
            out_.bits_ = bits_;
            out_.bit_count_ = bit_count_;
        }
        Writer(const Writer&) = delete;
        Writer& operator=(const Writer&) = delete;

        void put_bits(uint64_t value, unsigned count) {
            bits_ |= value << bit_count_;
            bit_count_ += count;
            std::memcpy(at_, &bits_, sizeof bits_);
            at_ += bit_count_ / 8;
            bits_ >>= bit_count_ & ~7u;
            bit_count_ %= 8;
        }

      private:
        FlateOutput& out_;
        uint8_t* at_;
        uint64_t bits_;
        unsigned bit_count_;
    };

  private:
    size_t begin_, end_;
    uint64_t bits_;
    unsigned bit_count_;
    uint8_t bytes_[kCapacity];
};

}  // namespace nuv
