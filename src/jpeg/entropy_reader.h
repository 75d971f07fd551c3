// Reads the bits of a scan's entropy-coded data.
//
// Up to 64 bits wait in one word, the next one at its top. Most of the data holds no 0xFF byte, so
// eight bytes are looked at together and taken as they are; only near a 0xFF does the reader go
// byte by byte and drop the zero that is stuffed after it. A marker inside the data is read like
// data, and past the end the reader supplies one bits: no code of a sound table consists of ones
// alone, so a decoder that runs on soon stops.
//
// Segments and markers are read elsewhere, from plain bytes. position() says where they begin: it
// counts back over the bytes that wait in the word, each with the zero that followed it.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nuv {

class EntropyReader {
  public:
    EntropyReader() = default;
    EntropyReader(const uint8_t* data, size_t size, size_t offset)
        : data_(data), size_(size), next_(offset) {}

    /// Makes sure of at least 32 bits: a code and the magnitude after it.
    void fill() {
        if (count_ < 32) refill();
    }
    /// The next 16 bits. fill() comes first.
    uint32_t next16() const { return static_cast<uint32_t>(word_ >> 48); }
    void skip(uint32_t n) {
        word_ <<= n;
        count_ -= static_cast<int>(n);
    }
    /// Takes n bits, 1 to 16.
    uint32_t take(uint32_t n) {
        const uint32_t bits = static_cast<uint32_t>(word_ >> (64 - n));
        skip(n);
        return bits;
    }
    uint32_t read(uint32_t n) {
        fill();
        return take(n);
    }

    /// Offset of the first byte of which no bit was taken.
    size_t position() const {
        const int waiting = count_ / 8;
        const uint32_t stuffed = stuffed_ & ((1u << waiting) - 1);
        return next_ - static_cast<size_t>(waiting + std::popcount(stuffed));
    }
    /// Whether bits were taken that the data doesn't hold.
    bool past_end() const { return next_ > size_ && position() > size_; }
    /// The same for the 16 bits that were looked at last.
    bool looked_past_end() const {
        EntropyReader ahead = *this;
        ahead.fill();
        ahead.skip(16);
        return ahead.past_end();
    }

  private:
    void refill() {
        uint64_t bytes;
        if (next_ + sizeof bytes <= size_) {
            std::memcpy(&bytes, data_ + next_, sizeof bytes);
            if constexpr (std::endian::native == std::endian::little)
                bytes = __builtin_bswap64(bytes);
            // A byte of `bytes` is 0xFF where its complement is zero.
            constexpr uint64_t kOnes = 0x0101010101010101, kTops = kOnes << 7;
            if (((~bytes - kOnes) & bytes & kTops) == 0) {
                // Bits below the counted ones stay in the word; the next refill puts the same
                // there.
                word_ |= bytes >> count_;
                const int taken = (64 - count_) / 8;
                next_ += static_cast<size_t>(taken);
                count_ += taken * 8;
                stuffed_ <<= taken;
                return;
            }
        }
        // By value, so that a decoder's own copy of the reader can stay in registers.
        *this = refilled_bytewise(*this);
    }

    uint8_t next_byte() {
        const size_t at = next_++;
        return at < size_ ? data_[at] : 0xFF;
    }
    void append(uint8_t byte) {
        word_ |= static_cast<uint64_t>(byte) << (56 - count_);
        count_ += 8;
        stuffed_ <<= 1;
    }
    __attribute__((noinline)) static EntropyReader refilled_bytewise(EntropyReader in) {
        while (in.count_ <= 48) {
            const uint8_t byte = in.next_byte();
            in.append(byte);
            if (byte != 0xFF) continue;
            const uint8_t after = in.next_byte();
            if (after == 0)
                in.stuffed_ |= 1;
            else
                in.append(after);
        }
        return in;
    }

    const uint8_t* data_ = nullptr;
    size_t size_ = 0;
    size_t next_ = 0;  // the next byte to bring into the word
    uint64_t word_ = 0;
    int count_ = 0;         // valid bits of the word
    uint32_t stuffed_ = 0;  // bit i: a stuffed zero followed the byte brought in i bytes ago
};

}  // namespace nuv
