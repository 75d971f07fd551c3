// The host's two language words and what they mean to the engines and writers.
//
// One Asian language may be combined with English; the other European languages stand alone or with
// each other. A combination beyond that still leaves a usable setting, marked by bit 31 of the
// stored language word and by the warning.
#include "ocr/languages.h"

namespace nuv {

namespace {

constexpr int kRefusedCombination = 1001;

constexpr uint32_t kRegion = 0xFF;  // of the second language word

constexpr uint32_t kEnglishMask = 0x80000003;
constexpr uint32_t kAllLanguagesMask = 0xFFFFFFFF;

/// A European language: where the host asks for it, the group that it forms alone, and its bits in
/// the engine's mask.
struct European {
    uint8_t region, bit;
    uint16_t group;
    uint32_t mask;
};
constexpr European kEuropean[] = {
    // the masks' meaning: nuv_engine.h
    {0, 3, 17, 0x0013},   {0, 4, 18, 0x0023},  {0, 5, 19, 0x0007},  {0, 6, 20, 0x000B},
    {0, 7, 21, 0x0203},   {0, 8, 22, 0x2003},  {0, 9, 23, 0x0043},  {0, 10, 24, 0x0083},
    {0, 11, 25, 0x0103},  {0, 12, 26, 0x0403}, {0, 13, 27, 0x0803}, {0, 14, 28, 0x1003},
    {0, 15, 29, 0x4003},  {0, 16, 16, 0x8003}, {1, 3, 37, 0x0007},  {1, 4, 34, 0x000B},
    {1, 5, 35, 0x0013},   {1, 6, 36, 0x0023},  {1, 7, 38, 0x0043},  {2, 3, 65, 0x0007},
    {2, 4, 66, 0x000B},   {2, 5, 67, 0x0013},  {3, 3, 81, 0x0007},  {4, 3, 112, 0x0007},
    {5, 13, 145, 0x0007},
};
constexpr uint32_t kLastRegion = 5;

/// Group of a region's languages together. The first four can be asked for as a whole.
constexpr uint16_t kRegionGroup[] = {16, 32, 64, 80};

OcrLangSettings nuvlang;

uint16_t asian_engine(uint32_t language, uint32_t language2, int* warning) {
    switch (language & (NUV_LANG_JAPANESE | NUV_LANG_CHINESE | NUV_LANG_KOREAN)) {
        case 0:
            return kNoLanguage;
        case NUV_LANG_JAPANESE:
            return kCodeJapanese;
        case NUV_LANG_CHINESE:
            return language2 & NUV_TRADITIONAL_CHINESE ? kCodeTraditionalChinese
                                                       : kCodeSimplifiedChinese;
        case NUV_LANG_KOREAN:
            return kCodeKorean;
        default:
            *warning = kRefusedCombination;
            return kNoLanguage;
    }
}

/// Takes the European languages that the words ask for into the group and the mask.
void choose_european(OcrLangSettings& s, int* warning) {
    const uint32_t region = s.language2 & kRegion;
    if (region & NUV_REGION_ALL && region - NUV_REGION_ALL < 4) {
        s.euro_group = kRegionGroup[region - NUV_REGION_ALL];
        s.euro_mask = kAllLanguagesMask;
        s.language2 &= ~NUV_REGION_ALL;
        return;
    }
    if (region > kLastRegion) {
        *warning = kRefusedCombination;
        return;
    }
    int chosen = 0;
    for (const European& e : kEuropean) {
        if (e.region != region || !(s.language >> e.bit & 1)) continue;
        s.euro_group = e.group;
        s.euro_mask |= e.mask;
        ++chosen;
    }
    if (chosen > 1) s.euro_group = kRegionGroup[region];
}

}  // namespace

CodeSet code_set_of(uint8_t language) {
    constexpr struct {
        uint8_t first, last;
        CodeSet set;
    } languages[] = {
        {kCodeEnglish, kCodeEnglish, CodeSet::kLatin1},
        {kCodeJapanese, kCodeJapanese, CodeSet::kJis},
        {kCodeSimplifiedChinese, kCodeSimplifiedChinese, CodeSet::kGb2312},
        {kCodeTraditionalChinese, kCodeTraditionalChinese, CodeSet::kBig5},
        {kCodeKorean, kCodeKorean, CodeSet::kKsc5601},
        {16, 30, CodeSet::kLatin1},
        {32, 40, CodeSet::kLatin2},
        {64, 67, CodeSet::kLatin4},
        {80, 81, CodeSet::kCyrillic},
        {112, 112, CodeSet::kGreek},
        {144, 145, CodeSet::kLatin5},
    };
    for (const auto& range : languages)
        if (language >= range.first && language <= range.last) return range.set;
    return CodeSet::kNone;
}

int KZ_OCRsetlang(uint32_t language, uint32_t language2) {
    int warning = 0;
    OcrLangSettings s = {language, language2, 0, 0, kEnglishMask};
    s.euro_group = language & NUV_LANG_ENGLISH ? kCodeEnglish : 0;
    s.asian_code = asian_engine(language, language2, &warning);
    choose_european(s, &warning);

    if (s.euro_group == 0) {
        if (!s.asian_code) s.language |= kLangUnclean;
    } else {
        s.language |= NUV_LANG_ENGLISH;
        if (s.euro_group == kCodeEnglish) {
            s.language2 &= ~kRegion;
        } else if (s.asian_code) {
            s.euro_group = 0;
            s.euro_mask = kEnglishMask;
            s.language &= ~(NUV_LANG_ENGLISH | kLangOtherEuropean);
            warning = kRefusedCombination;
        }
    }
    if (warning) s.language |= kLangUnclean;
    nuvlang = s;
    return warning;
}

uint32_t KZ_OCRgetlang(int which) {
    return which ? nuvlang.language2 : nuvlang.language;
}

OcrLangSettings& KZ_OCRgetinfo() {
    return nuvlang;
}

}  // namespace nuv
