// Table look-ups, after folding where that is asked for, and UTF-8.
#include "writers/codes/unicode.h"

#include "writers/codes/code_tables.h"
#include "writers/codes/folding.h"

namespace nuv {
namespace {

// Turns recognised character codes into Unicode values, and Unicode values into UTF-8.
// nuv_ToUnicode picks a converter by code set. The two-byte converters try the folded code first
// when kFold is set and then look the original code up in a table through cell; one-byte sets need
// at most a table for their upper codes. Each converter ends in answer, which makes both the value
// and the status. The UTF-8 part stands apart and appends to the caller's buffer.
constexpr int kNoCharacter = -1, kUnknownSet = -2, kNullArgument = -3, kFull = -5;

// A value of 0 stands for "no character", which lets the look-ups report a missing cell as 0. Code
// 0 itself therefore gives -1 as well.
int answer(uint32_t value, uint32_t* unicode) {
    if (!unicode) return kNullArgument;
    *unicode = value;
    return value ? 0 : kNoCharacter;
}

/// A table of two-byte codes: a row for each first byte from `row` on, a column for each second
/// byte from `column` on.
template <int size>
uint32_t cell(const uint16_t (&table)[size], int columns, uint16_t code, int row, int column) {
    // Signed, so that a code before the table goes negative and fails the test below. With 96
    // columns from row 0xA1 and column 0xA0, 0xB0A1 gives r = 15, c = 1 and index 1441.
    const int r = (code >> 8) - row, c = (code & 0xFF) - column;
    // The column needs its own limit: one past the row's end would otherwise read the next row.
    return r >= 0 && r < size / columns && c >= 0 && c < columns ? table[r * columns + c] : 0;
}

/// One-byte codes: their own value up to the table's first code.
template <int size>
int commonconv(uint16_t code, uint32_t* unicode, const uint16_t (&table)[size]) {
    // The table covers the top of the byte range: 96 entries would start at code 160.
    constexpr int first = 256 - size;
    if (code > 0xFF) return answer(0, unicode);
    return answer(code < first ? code : table[code - first], unicode);
}

}  // namespace

int nuv_JIStoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags) {
    // The yen sign stays one: only native text has the backslash in its place.
    const uint16_t folded = flags & kFold ? WTOSBYTE(code) : code;
    if (flags & kFold && folded < 128 && folded != '\\') return answer(folded, unicode);
    return answer(cell(JIStable, 96, code, 0x21, 0x20), unicode);
}

int nuv_GBtoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags) {
    // A code that folding leaves alone stays above 127, so it fails the test below and goes to the
    // table.
    const uint16_t folded = SCN2SBYTE(code);
    if (flags & kFold && folded < 128) return answer(folded, unicode);
    return answer(cell(GB2312table, 96, code, 0xA1, 0xA0), unicode);
}

int nuv_Big5toUnicode(uint16_t code, uint32_t* unicode, uint32_t flags) {
    const uint16_t folded = TCN2SBYTE(code);
    if (flags & kFold && folded < 128) return answer(folded, unicode);
    // The two tables split the second byte: 0x40 to 0x7F here, 0xA0 to 0xFF in the other. No code
    // lies in both, so 0 here just means trying the other.
    const uint32_t low = cell(BIG5Atable, 64, code, 0xA1, 0x40);
    return answer(low ? low : cell(BIG5Btable, 96, code, 0xA1, 0xA0), unicode);
}

int nuv_KSCtoUnicode(uint16_t code, uint32_t* unicode, uint32_t flags) {
    const uint16_t folded = KR2SBYTE(code);
    if (flags & kFold && folded < 128) return answer(folded, unicode);
    return answer(cell(KSCtable, 96, code, 0xA1, 0xA0), unicode);
}

int nuv_Latin1toUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return answer(code > 0xFF ? 0 : code, unicode);
}
int nuv_Latin2toUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return commonconv(code, unicode, Latin2table);
}
int nuv_Latin4toUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return commonconv(code, unicode, Latin4table);
}
int nuv_Latin5toUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return commonconv(code, unicode, Latin5table);
}
int nuv_CyrillictoUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return commonconv(code, unicode, Cyrillictable);
}
int nuv_GreektoUnicode(uint16_t code, uint32_t* unicode, uint32_t) {
    return commonconv(code, unicode, Greektable);
}

int nuv_ToUnicode(uint16_t code, uint32_t* unicode, uint32_t flags, CodeSet set) {
    switch (set) {
        case CodeSet::kJis:
            return nuv_JIStoUnicode(code, unicode, flags);
        case CodeSet::kGb2312:
            return nuv_GBtoUnicode(code, unicode, flags);
        case CodeSet::kBig5:
            return nuv_Big5toUnicode(code, unicode, flags);
        case CodeSet::kKsc5601:
            return nuv_KSCtoUnicode(code, unicode, flags);
        case CodeSet::kLatin1:
            return nuv_Latin1toUnicode(code, unicode, flags);
        case CodeSet::kLatin2:
            return nuv_Latin2toUnicode(code, unicode, flags);
        case CodeSet::kLatin4:
            return nuv_Latin4toUnicode(code, unicode, flags);
        case CodeSet::kLatin5:
            return nuv_Latin5toUnicode(code, unicode, flags);
        case CodeSet::kCyrillic:
            return nuv_CyrillictoUnicode(code, unicode, flags);
        case CodeSet::kGreek:
            return nuv_GreektoUnicode(code, unicode, flags);
        case CodeSet::kNone:
            break;
    }
    return kUnknownSet;
}

int nuv_UCS4toUTF8(uint32_t value, uint8_t* buffer, uint32_t capacity, uint32_t* length) {
    if (!length) return kNullArgument;
    // One byte up to 7 bits, two up to 11, then five bits more a byte.
    uint32_t bytes = 1;
    if (value >= 0x80)
        for (bytes = 2; bytes < 6 && value >> (5 * bytes + 1); ++bytes) {
        }
    if (!buffer) {
        *length += bytes;
        return 0;
    }
    // Testing *length first keeps the subtraction from wrapping below zero.
    if (*length > capacity || bytes > capacity - *length) return kFull;

    constexpr uint8_t kFirstByte[] = {0, 0, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC};
    uint8_t* out = buffer + *length;
    // Filled from the last byte back, six bits at a time: 0x20AC takes three bytes, AC, then 82,
    // and the 2 left over makes the first byte E2.
    for (uint32_t i = bytes; --i > 0; value >>= 6)
        out[i] = 0x80 | (value & 0x3F);
    out[0] = kFirstByte[bytes] | value;
    *length += bytes;
    return 0;
}

}  // namespace nuv
