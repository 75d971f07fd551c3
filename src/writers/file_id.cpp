// File identifiers.
//
// The random numbers are the system's: rand() would give two programs that start in the same second
// the same identifiers, and seeding it here would change the host's own sequence.
#include "writers/file_id.h"

#include <array>
#include <random>

#include "platform/platform.h"

namespace nuv {

namespace {

uint32_t random_word() {
    std::random_device device;
    return device();
}

std::array<uint8_t, 8> new_process_seed() {
    const uint32_t random = random_word();
    const auto byte = [random](int shift) { return static_cast<uint8_t>(random >> shift); };
    return {'n', 'u', 'v', 'c', byte(24), byte(16), byte(8), byte(0)};
}

/// Spreads four bytes over four: each result has bits k + 4 and k of a, b, c and d in turn, the
/// first with k = 3, the last with k = 0.
void shuffle4byte(uint8_t out[4], uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    for (int i = 0; i < 4; ++i) {
        uint32_t bits = 0;
        for (const int k : {7 - i, 3 - i}) {
            for (const uint32_t byte : {a, b, c, d})
                bits = bits << 1 | (byte >> k & 1);
        }
        out[i] = static_cast<uint8_t>(bits);
    }
}

}  // namespace

void nuv_CreateFileID(uint32_t time, uint8_t id[16], uint32_t random) {
    static const std::array<uint8_t, 8> s = new_process_seed();
    const uint32_t t = time, r = random ? random : random_word();
    shuffle4byte(id, s[0], t >> 24, s[4], r >> 24);
    shuffle4byte(id + 4, t >> 16, s[5], r >> 16, s[1]);
    shuffle4byte(id + 8, s[6], r >> 8, s[2], t >> 8);
    shuffle4byte(id + 12, r, s[3], t, s[7]);
}

int nuv_CreateHexFileID(uint32_t time, char text[33]) {
    uint8_t id[16];
    nuv_CreateFileID(time ? time : static_cast<uint32_t>(nuv_time(nullptr)), id, 0);
    char* out = text;
    for (const uint8_t byte : id) {
        *out++ = "0123456789abcdef"[byte >> 4];
        *out++ = "0123456789abcdef"[byte & 15];
    }
    *out = 0;
    return static_cast<int>(out - text);
}

}  // namespace nuv
