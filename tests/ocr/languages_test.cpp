#include "ocr/languages.h"

#include <gtest/gtest.h>

namespace nuv {
namespace {

TEST(Languages, WordsAndWhatTheyMean) {
    constexpr uint32_t kMark = 0x80000000, kKorean = 1 << 20;
    struct {
        const char* what;
        uint32_t language, language2;
        int result;
        OcrLangSettings stored;
    } const cases[] = {
        {"none", 0, 0, 0, {kMark, 0, 0, 0, 0x80000003}},
        {"English", 2, 5, 0, {2, 0, 1, 0, 0x80000003}},
        {"Japanese with English", 3, 1, 0, {3, 0, 1, 2, 0x80000003}},
        {"Simplified Chinese", 4, 0, 0, {4, 0, 0, 3, 0x80000003}},
        {"Traditional Chinese with English", 6, 0x100, 0, {6, 0x100, 1, 4, 0x80000003}},
        {"Korean", kKorean, 0, 0, {kKorean, 0, 0, 5, 0x80000003}},
        {"two Asian ones", 1 | kKorean, 0, 1001, {kMark | 1 | kKorean, 0, 0, 0, 0x80000003}},
        {"Asian with another European", 11, 0, 1001, {kMark | 1, 0, 0, 2, 0x80000003}},
        {"one European", 8, 0, 0, {10, 0, 17, 0, 0x80000013}},
        {"two Europeans", 24, 0, 0, {26, 0, 16, 0, 0x80000033}},
        {"region 1, one", 1 << 7, 1, 0, {1 << 7 | 2, 1, 38, 0, 0x80000043}},
        {"region 2, two", 24, 2, 0, {26, 2, 64, 0, 0x8000000F}},
        {"region 5", 1 << 13, 5, 0, {1 << 13 | 2, 5, 145, 0, 0x80000007}},
        {"language of another region", 1 << 8, 1, 0, {kMark | 1 << 8, 1, 0, 0, 0x80000003}},
        {"a whole region", 0, 129, 0, {2, 1, 32, 0, 0xFFFFFFFF}},
        {"unknown region", 8, 6, 1001, {kMark | 8, 6, 0, 0, 0x80000003}},
        {"unknown region with English", 2, 132, 1001, {kMark | 2, 0, 1, 0, 0x80000003}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(KZ_OCRsetlang(c.language, c.language2), c.result);
        const OcrLangSettings& s = KZ_OCRgetinfo();
        EXPECT_EQ(s.language, c.stored.language);
        EXPECT_EQ(s.language2, c.stored.language2);
        EXPECT_EQ(s.euro_group, c.stored.euro_group);
        EXPECT_EQ(s.asian_code, c.stored.asian_code);
        EXPECT_EQ(s.euro_mask, c.stored.euro_mask);
        EXPECT_EQ(KZ_OCRgetlang(0), c.stored.language);
        EXPECT_EQ(KZ_OCRgetlang(1), c.stored.language2);
    }
}

}  // namespace
}  // namespace nuv
