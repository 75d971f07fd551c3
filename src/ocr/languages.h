// The host's two language words (NuvLanguage and NuvRegion in nuv.h) and what they mean to the
// engines and writers.
#pragma once

#include <cstdint>

#include "nuv.h"

namespace nuv {

// Parts of the language word, and its bit 31: no clean setting.
inline constexpr uint32_t kLangOtherEuropean = 0x1FFF8;  // bits 3 to 16
inline constexpr uint32_t kLangUnclean = 0x80000000;

/// The language of a text block, as its entry tells it. European codes from 16 on are those of
/// OcrLangSettings::euro_group.
enum LanguageCode : uint16_t {
    kNoLanguage = 0,
    kCodeEnglish = 1,
    kCodeJapanese = 2,
    kCodeSimplifiedChinese = 3,
    kCodeTraditionalChinese = 4,
    kCodeKorean = 5,
};

/// What the characters of a recognised text are codes of.
enum class CodeSet : uint8_t {
    kNone,
    kJis,
    kGb2312,
    kBig5,
    kKsc5601,
    kLatin1,
    kLatin2,
    kLatin4,
    kLatin5,
    kCyrillic,
    kGreek,
};

/// kNone: a language code that the library doesn't know.
CodeSet code_set_of(uint8_t language);

struct OcrLangSettings {
    uint32_t language;    // as stored; bit 31: no clean OCR language setting
    uint32_t language2;   // as stored
    uint16_t euro_group;  // a LanguageCode, or one of a region's languages
    uint16_t asian_code;  // a LanguageCode
    uint32_t euro_mask;   // for the European engine's language setting
};

/// The region of the European languages as the European engine counts it (nuv_engine.h).
int engine_group(const OcrLangSettings& languages);

int KZ_OCRsetlang(uint32_t language, uint32_t language2);
uint32_t KZ_OCRgetlang(int which);
OcrLangSettings& KZ_OCRgetinfo();

}  // namespace nuv
