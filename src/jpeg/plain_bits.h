// Bits of any stream as they stand, most significant first: no byte is stuffed, no marker is seen.
#pragma once

#include <cstdint>

#include "jpeg/bitstream.h"

namespace nuv {

/// A stream that is read, or written, bit by bit. Numbers have up to 32 bits.
struct ComplibBits {
    ComplibBitstream& stream;
    uint64_t waiting = 0;  // read ahead, or not a whole byte to write yet: the low `count` bits
    int count = 0;
};

/// Answers n, or -1 when the stream takes no more.
int complibPutBits(ComplibBits& bits, uint32_t value, int n);
/// Fills the last byte with zeros.
int complibPutByteAligned(ComplibBits& bits);
/// The same, and hands everything to the file.
JpegStatus complibFlushPutBits(ComplibBits& bits);

/// Past the end there are one bits.
uint32_t complibGetBits(ComplibBits& bits, int n);
uint32_t complibShowBits(ComplibBits& bits, int n);
/// Passes over n bits; answers how many wait after them.
int complibFlushGetBits(ComplibBits& bits, int n);
void complibGetByteAligned(ComplibBits& bits);
/// Copies whole bytes, where a byte begins.
JpegStatus complibBSGetBlock(ComplibBits& bits, uint8_t* destination, uint32_t n, uint32_t* count);
/// How many bits were read so far.
int64_t complibGetBitAddress(ComplibBits& bits);

}  // namespace nuv
