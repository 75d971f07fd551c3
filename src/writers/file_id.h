// Identifiers that tell documents apart: 16 bytes mixed from a time, a random word and a seed of
// the process.
#pragma once

#include <cstdint>

namespace nuv {

/// `random` 0: a new random word.
void nuv_CreateFileID(uint32_t time, uint8_t id[16], uint32_t random);
/// A new identifier as 32 lower-case hexadecimal digits and a zero. `time` 0: now. Returns the
/// position of the zero.
int nuv_CreateHexFileID(uint32_t time, char text[33]);

}  // namespace nuv
