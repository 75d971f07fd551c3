/*
 * Packs numbers into bytes and unpacks them through one 64-bit buffer, where new bits enter at the
 * bottom and the oldest leave from the top of the low `count`. Bits above those are stale and get
 * masked or cast away. Writing and reading share the buffer, so one ComplibBits serves one
 * direction at a time.
 */
#include "jpeg/plain_bits.h"

namespace nuv {
namespace {

constexpr uint32_t low_bits(uint64_t value, int n) {
    return static_cast<uint32_t>(value & ((uint64_t{1} << n) - 1));
}

}  // namespace

int complibPutBits(ComplibBits& bits, uint32_t value, int n) {
    bits.waiting = bits.waiting << n | low_bits(value, n);
    // Fewer than 8 bits stay behind, so the next 32 still fit.
    for (bits.count += n; bits.count >= 8; bits.count -= 8) {
        const auto byte = static_cast<uint8_t>(bits.waiting >> (bits.count - 8));
        if (complibWriteBitstreamFile(bits.stream, &byte, 1) != 1) return -1;
    }
    return n;
}

int complibPutByteAligned(ComplibBits& bits) {
    // With 3 bits waiting, -3 & 7 gives 5 zeros; with none it gives 0.
    return complibPutBits(bits, 0, -bits.count & 7);
}

JpegStatus complibFlushPutBits(ComplibBits& bits) {
    if (complibPutByteAligned(bits) < 0) return kJpegFailure;
    return std::fflush(bits.stream.file.get()) == 0 ? kJpegOk : kJpegFailure;
}

uint32_t complibShowBits(ComplibBits& bits, int n) {
    for (; bits.count < n; bits.count += 8) {
        // Stays as it is when the stream has no byte left.
        uint8_t byte = 0xFF;
        complibReadBitstreamFile(bits.stream, &byte, 1);
        bits.waiting = bits.waiting << 8 | byte;
    }
    return low_bits(bits.waiting >> (bits.count - n), n);
}

uint32_t complibGetBits(ComplibBits& bits, int n) {
    const uint32_t value = complibShowBits(bits, n);
    bits.count -= n;
    return value;
}

int complibFlushGetBits(ComplibBits& bits, int n) {
    complibGetBits(bits, n);
    return bits.count;
}

void complibGetByteAligned(ComplibBits& bits) {
    // Bytes are loaded whole, so count % 8 is the rest of the current one: 13 becomes 8.
    bits.count -= bits.count & 7;
}

JpegStatus complibBSGetBlock(ComplibBits& bits, uint8_t* destination, uint32_t n, uint32_t* count) {
    if (!destination || !count) return kJpegInvalidHandle;
    if (n == 0) return kJpegOutOfRange;
    if (bits.count & 7) return kJpegWrongState;
    *count = 0;
    // Bytes read ahead have already left the stream, so they go first.
    for (; n > 0 && bits.count > 0; --n)
        destination[(*count)++] = static_cast<uint8_t>(complibGetBits(bits, 8));
    *count += complibReadBitstreamFile(bits.stream, destination + *count, n);
    return kJpegOk;
}

int64_t complibGetBitAddress(ComplibBits& bits) {
    return 8 * complibSeekBitstreamFile(bits.stream, 0, SEEK_CUR) - bits.count;
}

}  // namespace nuv
