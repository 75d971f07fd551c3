// The host's two language words and what they mean to the engines and writers.
#pragma once

#include <cstdint>

namespace nuv {

struct OcrLangSettings {
    uint32_t language;    // as stored; bit 31: no clean OCR language setting
    uint32_t language2;   // as stored
    uint16_t euro_group;  // 0 none, 1 English, others by region
    uint16_t asian_code;  // 0 none, 2 Japanese, 3 and 4 Chinese (Simplified, Traditional), 5 Korean
    uint32_t euro_mask;   // for the European engine's language setting
};

int KZ_OCRsetlang(uint32_t language, uint32_t language2);
uint32_t KZ_OCRgetlang(int which);
OcrLangSettings& KZ_OCRgetinfo();

}  // namespace nuv
