// Between the two-byte codes of the East Asian engines and the bytes of their native code pages.
//
// The engines return ASCII characters in their full-width forms. Folding turns those into single
// bytes. A code that a function has no answer for comes back unchanged.
#pragma once

#include <cstdint>

namespace nuv {

// Full-width form to ASCII: Japanese (JIS X 0208), Simplified Chinese (GB 2312), Traditional
// Chinese (Big5), Korean (KS C 5601).
uint16_t WTOSBYTE(uint16_t jis);
uint16_t SCN2SBYTE(uint16_t gb);
uint16_t TCN2SBYTE(uint16_t big5);
uint16_t KR2SBYTE(uint16_t ksc);

// ASCII to full-width form. Traditional Chinese and Korean have none.
uint16_t STOWBYTE(uint16_t ascii);
uint16_t SBYTE2SCN(uint16_t ascii);
uint16_t SBYTE2TCN(uint16_t ascii);
uint16_t SBYTE2KR(uint16_t ascii);

// Between the encodings of JIS X 0208.
uint16_t JTOSJIS(uint16_t jis);
uint16_t SJISTOJ(uint16_t shift_jis);
uint16_t JTOEUC(uint16_t jis);
uint16_t EUCTOJ(uint16_t euc);
uint16_t SJISTOEUC(uint16_t shift_jis);
uint16_t EUCTOSJIS(uint16_t euc);

/// What a Japanese text file holds: ASCII where there is a full-width form, else Shift_JIS.
uint16_t JPN2SBYTE(uint16_t jis);

}  // namespace nuv
