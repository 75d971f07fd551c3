// Clearing and sliding of the trigram index.
#include "compress/flate_index.h"

#include <algorithm>

namespace nuv {

void TrigramIndex::reset(unsigned half_bits) {
    half_bits_ = half_bits;
    std::memset(heads_, 0, sizeof heads_);
    std::memset(used_, 0, sizeof used_);
}

void TrigramIndex::slide() {
    // Chains run from late to early places, so what follows a forgotten place is forgotten too.
    const auto half = static_cast<uint16_t>(1u << half_bits_);
    const auto moved = [half](uint16_t link) {
        return static_cast<uint16_t>(std::max(link, half) - half);
    };
    for (uint16_t& head : heads_)
        head = moved(head);
    std::memcpy(next_, next_ + half, half * sizeof next_[0]);
    for (unsigned i = 0; i < kMaxPlaces / 2; ++i)
        next_[i] = moved(next_[i]);
    for (auto& used : used_) {
        used[0] = used[1];
        used[1] = 0;
    }
}

}  // namespace nuv
