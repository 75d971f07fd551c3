// Recognised characters as Unicode.
#pragma once

#include <cstdint>

#include "ocr/languages.h"

namespace nuv {

/// Flag of the converters: full-width ASCII characters become ASCII.
inline constexpr uint32_t kFold = 1;

// 0; -1 for a code without a character, *unicode is then 0; -3 without `unicode`.

int nuv_JIStoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_GBtoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_Big5toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_KSCtoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_Latin1toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_Latin2toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_Latin4toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_Latin5toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_CyrillictoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
int nuv_GreektoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags);
/// The one that the code set asks for; -2 for kNone.
int nuv_ToUnicode(uint16_t code, uint32_t* unicode, uint32_t flags, CodeSet set);

/// Appends the UTF-8 form at *length and moves that on; without a buffer only *length grows. -5
/// when it would pass the capacity: nothing has changed then. -3 without `length`.
int nuv_UCS4toUTF8(uint32_t value, uint8_t* buffer, uint32_t capacity, uint32_t* length);

}  // namespace nuv
