// Character codes to Unicode; 0 stands for no character. Two-byte tables have a row for each first
// byte and a column for each second byte, both from the numbers given here.
#pragma once

#include <cstdint>

namespace nuv {

extern const uint16_t JIStable[94 * 96];     // 0x21, 0x20
extern const uint16_t GB2312table[87 * 96];  // 0xA1, 0xA0
extern const uint16_t BIG5Atable[89 * 64];   // 0xA1, 0x40
extern const uint16_t BIG5Btable[89 * 96];   // 0xA1, 0xA0
extern const uint16_t KSCtable[93 * 96];     // 0xA1, 0xA0

// From code 0xA0.
extern const uint16_t Latin2table[96];
extern const uint16_t Latin4table[96];
extern const uint16_t Cyrillictable[96];
extern const uint16_t Greektable[96];
// From code 0xD0: below it Latin-5 is Latin-1.
extern const uint16_t Latin5table[48];

}  // namespace nuv
