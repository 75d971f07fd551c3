// Character codes of the recognition engines, compared with the system's tables.
#include <gtest/gtest.h>

#include <functional>

#include "common/daof.h"
#include "support/recode.h"
#include "writers/codes/folding.h"
#include "writers/codes/unicode.h"

namespace nuv {
namespace {

using test::Recoder;

std::string bytes_of(uint32_t code) {
    std::string bytes;
    // The high byte goes first, and only if there is one: 0xA1A4 becomes A1 A4, while 0x41 stays a
    // single byte.
    if (code > 0xFF) bytes += static_cast<char>(code >> 8);
    return bytes + static_cast<char>(code & 0xFF);
}

/// The character of a code in a charset; 0 without one.
uint32_t character(const Recoder& to_utf32, uint32_t code) {
    const auto text = to_utf32(bytes_of(code));
    // Four bytes are exactly one character in UTF-32. A code that the system turns into a sequence
    // of several counts as having none.
    return text && text->size() == 4 ? get_u32(reinterpret_cast<const uint8_t*>(text->data())) : 0;
}

/// Compares all 65536 codes; `expected` holds what the set should give.
void expect_table(CodeSet set, const std::function<uint32_t(uint32_t)>& expected) {
    // Gives up after 20 differences, so that a table gone wrong as a whole doesn't flood the
    // output.
    int differences = 0;
    for (uint32_t code = 0; code <= 0xFFFF && differences < 20; ++code) {
        uint32_t unicode = 0;
        const int status = nuv_ToUnicode(code, &unicode, 0, set);
        const uint32_t wanted = expected(code);
        // A code without a character must give -1 and leave 0 in `unicode`; one with a character
        // must give status 0.
        if (unicode == wanted && status == (wanted ? 0 : -1)) continue;
        ++differences;
        ADD_FAILURE() << std::hex << code << " gives " << unicode << ", not " << wanted;
    }
}

bool in(uint32_t byte, uint32_t first, uint32_t last) {
    return byte >= first && byte <= last;
}

TEST(Codes, JapaneseTable) {
    const Recoder euc("EUC-JP-MS", "UTF-32LE");
    expect_table(CodeSet::kJis, [&](uint32_t code) {
        const bool valid = in(code >> 8, 0x21, 0x74) && in(code & 0xFF, 0x21, 0x7E);
        // JIS codes have seven bits a byte and EUC sets the eighth in both: 0x3021 is looked up as
        // 0xB0A1.
        return valid ? character(euc, code | 0x8080) : 0;
    });
}

TEST(Codes, SimplifiedChineseTable) {
    const Recoder gbk("GBK", "UTF-32LE");
    expect_table(CodeSet::kGb2312, [&](uint32_t code) -> uint32_t {
        // For these four codes the expected character is written out and the system isn't asked.
        // The last two lie in Unicode's private use area.
        if (code == 0xA1A4) return 0x30FB;
        if (code == 0xA1AA) return 0x2015;
        if (code == 0xA8BC) return 0xE7C7;
        if (code == 0xA8BF) return 0xE7C8;
        // GBK has many more codes outside this square; here they must have no character.
        const bool valid = in(code >> 8, 0xA1, 0xF7) && in(code & 0xFF, 0xA1, 0xFE);
        return valid ? character(gbk, code) : 0;
    });
}

TEST(Codes, TraditionalChineseTable) {
    const Recoder windows("CP950", "UTF-32LE"), hong_kong("BIG5-HKSCS", "UTF-32LE");
    expect_table(CodeSet::kBig5, [&](uint32_t code) -> uint32_t {
        const uint32_t second = code & 0xFF;
        // The second byte has two separate ranges, so the codes with 0x7F to 0xA0 in that place
        // are none.
        if (!in(code >> 8, 0xA1, 0xF9) || !(in(second, 0x40, 0x7E) || in(second, 0xA1, 0xFE)))
            return 0;
        // Answers that are fixed here come before the ranges below, as most of these codes lie
        // within the block that is compared with the Hong Kong set.
        switch (code) {
            case 0xA3E1:
                return 0;
            case 0xC6CF:
                return U'廴';
            case 0xC6D3:
                return U'无';
            case 0xC6D5:
                return U'癶';
            case 0xC6D7:
                return U'隶';
            case 0xC6DE:
                return U'〃';
            case 0xC6DF:
                return U'仝';
            default:
                break;
        }
        // From 0xC6A1 to 0xC8FE the Hong Kong set is the measure, and CP950 everywhere else.
        // Behind 0xC8D3 that block must be empty.
        if (code < 0xC6A1 || code > 0xC8FE) return character(windows, code);
        const uint32_t unicode = code <= 0xC8D3 ? character(hong_kong, code) : 0;
        // Characters beyond 16 bits are expected to be missing from the table.
        return unicode <= 0xFFFF ? unicode : 0;
    });
}

TEST(Codes, KoreanTable) {
    const Recoder windows("CP949", "UTF-32LE");
    expect_table(CodeSet::kKsc5601, [&](uint32_t code) {
        // The two codes left out are the euro and registered signs, later additions to the Korean
        // standard.
        const bool valid = in(code >> 8, 0xA1, 0xFD) && in(code & 0xFF, 0xA1, 0xFE) &&
                           code != 0xA2E6 && code != 0xA2E7;
        return valid ? character(windows, code) : 0;
    });
}

TEST(Codes, EuropeanTables) {
    const struct {
        CodeSet set;
        const char* charset;
    } cases[] = {
        {CodeSet::kLatin1, "ISO-8859-1"},   {CodeSet::kLatin2, "ISO-8859-2"},
        {CodeSet::kLatin4, "ISO-8859-4"},   {CodeSet::kLatin5, "ISO-8859-9"},
        {CodeSet::kCyrillic, "ISO-8859-5"}, {CodeSet::kGreek, "ISO-8859-7"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.charset);
        const Recoder charset(c.charset, "UTF-32LE");
        expect_table(c.set, [&](uint32_t code) -> uint32_t {
            // The Greek standard got these three codes in a later edition. The system's table has
            // them, but here they must give nothing.
            const bool later = code == 0xA4 || code == 0xA5 || code == 0xAA;
            if (code > 0xFF || (c.set == CodeSet::kGreek && later)) return 0;
            return character(charset, code);
        });
    }
}

// The full-width forms have fixed places in Unicode, from U+FF01 on.
TEST(Codes, FullWidthFormsFoldToAscii) {
    const struct {
        CodeSet set;
        const char* charset;
        const char* without;  // characters with no form, or one that stands for something else
    } cases[] = {
        {CodeSet::kJis, "EUC-JP-MS", "\"'\\`~"},
        {CodeSet::kGb2312, "GBK", "$~"},
        {CodeSet::kBig5, "CP950", "\"'[]^_`{|}~"},
        {CodeSet::kKsc5601, "CP949", "\\~"},
    };
    for (const auto& c : cases) {
        // The other way round than in the tests above: from Unicode to the charset, to find the
        // code that is to be folded.
        const Recoder encode("UTF-32LE", c.charset);
        for (uint32_t ascii = ' '; ascii <= '~'; ++ascii) {
            if (std::string(c.without).find(static_cast<char>(ascii)) != std::string::npos)
                continue;
            // '!' is 0x21 and gives 0xFF01. The blank has no place in that row; its wide form is
            // U+3000.
            const uint32_t wide = ascii == ' ' ? 0x3000 : ascii + 0xFEE0;
            // Passes the number's bytes as they lie in memory, which is UTF-32LE only on a
            // little-endian machine.
            const auto bytes = encode({reinterpret_cast<const char*>(&wide), 4});
            ASSERT_TRUE(bytes && bytes->size() == 2) << c.charset << ' ' << char(ascii);
            uint16_t code = static_cast<uint8_t>((*bytes)[0]) << 8 | uint8_t((*bytes)[1]);
            // Takes EUC back to JIS: a wide 'A' is 0xA3C1 there and 0x2341 here.
            if (c.set == CodeSet::kJis) code &= 0x7F7F;
            uint32_t unicode = 0;
            EXPECT_EQ(nuv_ToUnicode(code, &unicode, kFold, c.set), 0);
            EXPECT_EQ(unicode, ascii) << c.charset;
        }
    }
}

TEST(Codes, FoldingOfOtherCodes) {
    // Where both codes are the same, the function must hand back what it can't fold. Several cases
    // sit at the edge of a range: in the traditional Chinese set 'v' is 0xA2FE, the next letters
    // go on at 0xA340, 'z' is 0xA343, and 0xA344 is no letter any more.
    const struct {
        uint16_t (*fold)(uint16_t);
        uint16_t code, folded;
    } cases[] = {
        {WTOSBYTE, 0x2131, '~'},     {WTOSBYTE, 0x2146, '`'},     {WTOSBYTE, 0x2147, '\''},
        {WTOSBYTE, 0x2149, '"'},     {WTOSBYTE, 0x216F, '\\'},    {WTOSBYTE, 0x306C, 0x306C},
        {STOWBYTE, 'A', 0x2341},     {STOWBYTE, '~', 0x2131},     {SCN2SBYTE, 0xA1AB, '~'},
        {SCN2SBYTE, 0xA1E7, '$'},    {SCN2SBYTE, 0xA3A4, 0xA3A4}, {SBYTE2SCN, '$', 0xA1E7},
        {SBYTE2SCN, 'z', 0xA3FA},    {TCN2SBYTE, 0xA1E2, '='},    {TCN2SBYTE, 0xA242, '\\'},
        {TCN2SBYTE, 0xA2FE, 'v'},    {TCN2SBYTE, 0xA343, 'z'},    {TCN2SBYTE, 0xA344, 0xA344},
        {TCN2SBYTE, 0xA3B0, 0xA3B0}, {TCN2SBYTE, 0xA100, 0xA100}, {TCN2SBYTE, 0xA2FF, 0xA2FF},
        {KR2SBYTE, 0xA3DC, 0xA3DC},  {KR2SBYTE, 0xA3FE, 0xA3FE},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.fold(c.code), c.folded) << std::hex << c.code;

    uint32_t unicode = 0;
    // WTOSBYTE above turns the same code into a backslash; this function must keep the yen sign
    // even when folding.
    EXPECT_EQ(nuv_JIStoUnicode(0x216F, &unicode, kFold), 0);
    EXPECT_EQ(unicode, uint32_t{U'￥'}) << "no backslash, unlike native text";
}

TEST(Codes, JapaneseEncodings) {
    const Recoder euc("EUC-JP", "UTF-32LE"), shift_jis("CP932", "UTF-32LE");
    for (uint16_t jis = 0x3021; jis <= 0x7426; ++jis) {
        // The loop counts through all numbers, so those whose second byte is outside the 94 places
        // of a row are passed over.
        if (!in(jis & 0xFF, 0x21, 0x7E)) continue;
        const uint16_t sjis = JTOSJIS(jis);
        // Two system tables meet in Unicode here, which checks the arithmetic without a table of
        // pairs. Places without a character give 0 on both sides. It stops at the first
        // difference, since one wrong formula would fail thousands of times.
        ASSERT_EQ(character(shift_jis, sjis), character(euc, jis | 0x8080)) << std::hex << jis;
        ASSERT_EQ(SJISTOJ(sjis), jis);
        ASSERT_EQ(SJISTOEUC(sjis), jis | 0x8080);
        ASSERT_EQ(EUCTOSJIS(jis | 0x8080), sjis);
    }
    // The last place of the last row still converts. The three codes below have a byte that their
    // encoding doesn't allow there, and must come back unchanged.
    EXPECT_EQ(JTOSJIS(0x7E7E), 0xEFFC);
    EXPECT_EQ(JTOSJIS(0x7E7F), 0x7E7F);
    EXPECT_EQ(SJISTOJ(0x817F), 0x817F);
    EXPECT_EQ(SJISTOJ(0xA040), 0xA040);
}

TEST(Codes, Utf8) {
    // Each length is tried at or near its limits. The last two values are beyond Unicode and need
    // the forms of five and six bytes from the original UTF-8 scheme.
    const struct {
        uint32_t value;
        std::string bytes;
    } cases[] = {
        {0x7F, "\x7F"},
        {0x80, "\xC2\x80"},
        {0x7FF, "\xDF\xBF"},
        {0x800, "\xE0\xA0\x80"},
        {0x20AC, "\xE2\x82\xAC"},
        {0x10000, "\xF0\x90\x80\x80"},
        {0x200000, "\xF8\x88\x80\x80\x80"},
        {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"},
    };
    for (const auto& c : cases) {
        // Room for the 'x' and the longest form of six bytes. As `length` starts at 1, the
        // function has to append behind the 'x' and leave it alone.
        uint8_t buffer[7] = {'x'};
        const uint32_t size = c.bytes.size();
        uint32_t length = 1;
        // The capacity includes what is already in the buffer, so `size` is one too few. The
        // failed call must not change the length.
        EXPECT_EQ(nuv_UCS4toUTF8(c.value, buffer, size, &length), -5) << "one byte short";
        EXPECT_EQ(length, 1u);
        EXPECT_EQ(nuv_UCS4toUTF8(c.value, buffer, size + 1, &length), 0);
        EXPECT_EQ(std::string(buffer, buffer + length), "x" + c.bytes);
        // Without a buffer the function only counts. `length` still holds 1 + size from the call
        // before, so it grows by size again: for the euro sign from 4 to 7.
        EXPECT_EQ(nuv_UCS4toUTF8(c.value, nullptr, 0, &length), 0);
        EXPECT_EQ(length, 1 + 2 * size);
    }
}

}  // namespace
}  // namespace nuv
