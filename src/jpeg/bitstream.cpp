#include "jpeg/bitstream.h"

#include <algorithm>
#include <cstring>

namespace nuv {

uint32_t complibReadBitstreamFile(ComplibBitstream& stream, uint8_t* destination, uint32_t n) {
    n = std::min(n, stream.length - stream.offset);
    if (n) std::memcpy(destination, stream.base + stream.offset, n);
    stream.offset += n;
    return n;
}

void complibValToMem(uint8_t* destination, int n, uint32_t value) {
    for (int i = n - 1; i >= 0; --i, value >>= 8)
        destination[i] = static_cast<uint8_t>(value);
}

uint32_t complibMemToVal(const uint8_t* source, int n) {
    uint32_t value = 0;
    for (int i = 0; i < n; ++i)
        value = value << 8 | source[i];
    return value;
}

}  // namespace nuv
