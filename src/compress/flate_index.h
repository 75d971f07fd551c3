// For each string of three bytes, the latest place where it was entered.
//
// The strings are chained by a hash, the latest place first; a place is its own node, so nothing is
// allocated and sliding the window drops old places by one pass over plain arrays. A string has one
// node: a new place takes over from the old one.
//
// The index holds at most 8192 strings for each value of the top three bits of their second byte.
// New ones beyond that stay out until the window slides. The limit decides which copies are found
// and so belongs to the output.
#pragma once

#include <cstdint>
#include <cstring>

namespace nuv {

class TrigramIndex {
  public:
    static constexpr unsigned kMaxPlaces = 1 << 16;
    static constexpr unsigned kNone = 0xFFFFFFFF;

    /// For a window of two halves of 2^half_bits places.
    void reset(unsigned half_bits);

    /// Enters the string at `place` and returns where it was before, or kNone. Four bytes are read.
    unsigned enter(const uint8_t* window, unsigned place) {
        const uint32_t string = string_at(window, place);
        uint16_t& head = heads_[string * 0x9E3779B1u >> (32 - kHashBits)];
        const unsigned pool = string >> 13 & 7;
        for (uint16_t* link = &head; *link != 0; link = &next_[*link - 1]) {
            const unsigned found = *link - 1u;
            if (string_at(window, found) != string) continue;
            *link = next_[found];
            --used_[pool][found >> half_bits_];
            push(head, pool, place);
            return found;
        }
        if (used_[pool][0] + used_[pool][1] < kPoolSize) push(head, pool, place);
        return kNone;
    }

    /// Forgets the places of the lower half and renumbers the upper half to begin at 0.
    void slide();

  private:
    static constexpr unsigned kHashBits = 16;
    static constexpr unsigned kPools = 8, kPoolSize = 8192;

    static uint32_t string_at(const uint8_t* window, unsigned place) {
        uint32_t bytes;
        std::memcpy(&bytes, window + place, sizeof bytes);
        return bytes & 0xFFFFFF;
    }
    void push(uint16_t& head, unsigned pool, unsigned place) {
        next_[place] = head;
        head = static_cast<uint16_t>(place + 1);
        ++used_[pool][place >> half_bits_];
    }

    // Links are places + 1, so that 0 ends a chain. The last bytes of the window begin no string.
    uint16_t heads_[1 << kHashBits];
    uint16_t next_[kMaxPlaces];
    unsigned used_[kPools][2];  // strings in the index by pool and half of the window
    unsigned half_bits_;
};

}  // namespace nuv
