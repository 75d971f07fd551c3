// The fonts of the text layer. A document names them /F1 to /F14.
#pragma once

#include "writers/pdf/writer_state.h"

namespace nuv {

enum PdfFont {
    kFontJapanese = 1,
    kFontJapaneseVertical,
    kFontLatin1,
    kFontSimplifiedChinese,
    kFontSimplifiedChineseVertical,
    kFontLatin2,
    kFontLatin4,
    kFontCyrillic,
    kFontGreek,
    kFontTraditionalChinese,
    kFontTraditionalChineseVertical,
    kFontKorean,
    kFontKoreanVertical,
    kFontTurkish,
};

constexpr uint32_t font_bit(int font) {
    return 1u << (font - 1);
}

/// An East Asian font; gives its object.
int Add_Font_CID(PdfWriter& writer, int font, int32_t* object);
/// A European font with its own code page; gives its object.
int Add_Font_ToUni(PdfWriter& writer, int font, int32_t* object);

}  // namespace nuv
