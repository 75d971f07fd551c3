// The host's two language words and what they mean to the engines and writers.
//
// One Asian language may be combined with English; the other European languages stand alone or with
// each other. A combination beyond that still leaves a usable setting, marked by bit 31 of the
// stored language word and by the warning.
#include "ocr/languages.h"

#include <iterator>

namespace nuv {

namespace {

constexpr uint32_t kRegion = 0xFF;  // of the second language word

constexpr uint32_t kEnglishMask = 0x80000003;
constexpr uint32_t kAllLanguagesMask = 0xFFFFFFFF;

/// A European language: where the host asks for it, its code in text blocks, and its bit in the
/// engine's mask (nuv_engine.h).
struct European {
    uint32_t region, language;
    uint8_t code, engine_bit;
};
constexpr European kEuropean[] = {
    {NUV_REGION_WESTERN, NUV_LANG_FRENCH, 17, 4},
    {NUV_REGION_WESTERN, NUV_LANG_GERMAN, 18, 5},
    {NUV_REGION_WESTERN, NUV_LANG_ITALIAN, 19, 2},
    {NUV_REGION_WESTERN, NUV_LANG_SPANISH, 20, 3},
    {NUV_REGION_WESTERN, NUV_LANG_PORTUGUESE, 21, 9},
    {NUV_REGION_WESTERN, NUV_LANG_DUTCH, 22, 13},
    {NUV_REGION_WESTERN, NUV_LANG_DANISH, 23, 6},
    {NUV_REGION_WESTERN, NUV_LANG_SWEDISH, 24, 7},
    {NUV_REGION_WESTERN, NUV_LANG_NORWEGIAN, 25, 8},
    {NUV_REGION_WESTERN, NUV_LANG_FINNISH, 26, 10},
    {NUV_REGION_WESTERN, NUV_LANG_ICELANDIC, 27, 11},
    {NUV_REGION_WESTERN, NUV_LANG_CATALAN, 28, 12},
    {NUV_REGION_WESTERN, NUV_LANG_GALICIAN, 29, 14},
    {NUV_REGION_WESTERN, NUV_LANG_BASQUE, 16, 15},
    {NUV_REGION_CENTRAL, NUV_LANG_POLISH, 37, 2},
    {NUV_REGION_CENTRAL, NUV_LANG_CZECH, 34, 3},
    {NUV_REGION_CENTRAL, NUV_LANG_HUNGARIAN, 35, 4},
    {NUV_REGION_CENTRAL, NUV_LANG_SLOVAK, 36, 5},
    {NUV_REGION_CENTRAL, NUV_LANG_CROATIAN, 38, 6},
    {NUV_REGION_BALTIC, NUV_LANG_ESTONIAN, 65, 2},
    {NUV_REGION_BALTIC, NUV_LANG_LATVIAN, 66, 3},
    {NUV_REGION_BALTIC, NUV_LANG_LITHUANIAN, 67, 4},
    {NUV_REGION_CYRILLIC, NUV_LANG_RUSSIAN, 81, 2},
    {NUV_REGION_GREEK, NUV_LANG_GREEK, 112, 2},
    {NUV_REGION_TURKISH, NUV_LANG_TURKISH, 145, 2},
};

/// The regions in the order of NuvRegion: the code of several languages of one together, and how
/// the engine counts it.
constexpr struct {
    uint8_t code, engine_group;
} kRegions[] = {
    {16, 1},   // Western
    {32, 2},   // Central
    {64, 4},   // Baltic
    {80, 5},   // Cyrillic
    {112, 7},  // Greek
    {144, 9},  // Turkish
};
/// The first four can be asked for as a whole.
constexpr uint32_t kWholeRegions = 4;

/// Codes of text blocks and what their characters are codes of.
constexpr struct {
    uint8_t first, last;
    CodeSet set;
} kCodeSets[] = {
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

constexpr CodeSet find_code_set(uint8_t code) {
    for (const auto& range : kCodeSets)
        if (code >= range.first && code <= range.last) return range.set;
    return CodeSet::kNone;
}

constexpr bool all_known() {
    for (const European& e : kEuropean)
        if (e.region >= std::size(kRegions) || (e.language & ~kLangOtherEuropean) ||
            find_code_set(e.code) == CodeSet::kNone)
            return false;
    return true;
}
static_assert(all_known(),
              "a language lacks its region, its bit in kLangOtherEuropean or its code set");

constexpr bool all_distinct() {
    for (const European& a : kEuropean)
        for (const European& b : kEuropean)
            if (&a != &b &&
                (a.code == b.code || (a.region == b.region && a.engine_bit == b.engine_bit)))
                return false;
    return true;
}
static_assert(all_distinct(), "two languages share a code, or a bit of the engine's mask");

OcrLangSettings nuvlang;

uint16_t asian_code_of(uint32_t language, uint32_t language2, int* warning) {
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
            *warning = NUV_WARN_LANGUAGE;
            return kNoLanguage;
    }
}

/// Takes the European languages that the words ask for into the group and the mask.
void choose_european(OcrLangSettings& s, int* warning) {
    const uint32_t region = s.language2 & kRegion;
    if (region & NUV_REGION_ALL && region - NUV_REGION_ALL < kWholeRegions) {
        s.euro_group = kRegions[region - NUV_REGION_ALL].code;
        s.euro_mask = kAllLanguagesMask;
        s.language2 &= ~NUV_REGION_ALL;
        return;
    }
    if (region >= std::size(kRegions)) {
        *warning = NUV_WARN_LANGUAGE;
        return;
    }
    int chosen = 0;
    for (const European& e : kEuropean) {
        if (e.region != region || !(s.language & e.language)) continue;
        s.euro_group = e.code;
        s.euro_mask |= 1u << e.engine_bit;
        ++chosen;
    }
    if (chosen > 1) s.euro_group = kRegions[region].code;
}

}  // namespace

CodeSet code_set_of(uint8_t language) {
    return find_code_set(language);
}

int engine_group(const OcrLangSettings& languages) {
    const uint32_t region = languages.language2 & kRegion;
    return kRegions[region < std::size(kRegions) ? region : 0].engine_group;
}

int KZ_OCRsetlang(uint32_t language, uint32_t language2) {
    int warning = 0;
    OcrLangSettings s = {language, language2, 0, 0, kEnglishMask};
    s.euro_group = language & NUV_LANG_ENGLISH ? kCodeEnglish : 0;
    s.asian_code = asian_code_of(language, language2, &warning);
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
            warning = NUV_WARN_LANGUAGE;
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
