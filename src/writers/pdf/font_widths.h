// Widths of the characters 32 to 255 in the code pages of the European fonts.
//
// A recognised word gets the font size that makes it as wide as it is on the scan. For that the
// widths are whole numbers in 3/5 of 1/1000 em. The texts have the same widths in 1/1000 em, as the
// font objects list them.
#pragma once

#include <cstdint>

namespace nuv {

inline constexpr int kFirstWidth = 32;
inline constexpr int kFontWidths = 256 - kFirstWidth;

extern const uint16_t nuv_fontwidth_latin1[kFontWidths];
extern const uint16_t nuv_fontwidth_latin2[kFontWidths];
extern const uint16_t nuv_fontwidth_latin4[kFontWidths];
extern const uint16_t nuv_fontwidth_cyrillic[kFontWidths];
extern const uint16_t nuv_fontwidth_greek[kFontWidths];
extern const uint16_t nuv_fontwidth_turkish[kFontWidths];

extern const char nuv_widths_latin2[];
extern const char nuv_widths_latin4[];
extern const char nuv_widths_cyrillic[];
extern const char nuv_widths_greek[];
extern const char nuv_widths_turkish[];

}  // namespace nuv
