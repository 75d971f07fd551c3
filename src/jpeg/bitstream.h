// Reading bytes from memory, and big-endian numbers as JPEG segments hold them.
#pragma once

#include <cstdint>

namespace nuv {

/// JPEG data in the caller's memory and the place where reading goes on.
struct ComplibBitstream {
    const uint8_t* base = nullptr;
    uint32_t length = 0;
    uint32_t offset = 0;  // never above length
};

/// Copies the next n bytes, or what is left of them; answers how many.
uint32_t complibReadBitstreamFile(ComplibBitstream& stream, uint8_t* destination, uint32_t n);

/// The low n bytes of a value, most significant first.
void complibValToMem(uint8_t* destination, int n, uint32_t value);
/// The value of n such bytes.
uint32_t complibMemToVal(const uint8_t* source, int n);

}  // namespace nuv
