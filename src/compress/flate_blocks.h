// The block coder of the Flate compressor: literals and copies in, finished blocks out.
//
// Symbols are collected until a block is closed. Then the block is written in the shortest of the
// three forms of RFC 1951: the raw bytes, the fixed codes, or codes made for the block.
#pragma once

#include <cstddef>
#include <cstdint>

#include "compress/flate_output.h"

namespace nuv {

class FlateBlocks {
  public:
    static constexpr unsigned kMaxSymbols = 32768;

    /// A block is full with one symbol less than `capacity`.
    void reset(unsigned capacity) {
        limit_ = capacity - 1;
        count_ = 0;
    }

    void add_literal(uint8_t byte) { symbols_[count_++] = byte; }
    /// A copy of `length` bytes, 3 to 258, from `distance` bytes back.
    void add_copy(unsigned distance, unsigned length) {
        symbols_[count_++] = distance << 8 | (length - 3);
    }
    bool full() const { return count_ == limit_; }

    /// Writes the collected symbols as a block. `raw` are the bytes they stand for, or null when
    /// these are gone.
    void write_block(const uint8_t* raw, size_t raw_length, bool last, FlateOutput& out);

    /// A block of raw bytes, at most 65535; an empty one marks a flush.
    static void write_stored(const uint8_t* raw, size_t raw_length, bool last, FlateOutput& out);
    /// An empty block in fixed codes.
    static void write_empty(FlateOutput& out);

  private:
    // distance << 8 | length - 3; distance 0 marks a literal.
    uint32_t symbols_[kMaxSymbols];
    unsigned count_, limit_;
};

}  // namespace nuv
