// Folding follows the order of ASCII where a code page does, and lists of pairs elsewhere.
#include "writers/codes/folding.h"

#include <cstddef>

namespace nuv {
namespace {

struct Pair {
    uint16_t wide;
    uint8_t ascii;
};

// Beside the letters and digits of row 0x23. The yen sign stands for the backslash, as on Japanese
// keyboards.
constexpr Pair kJapanesePunctuation[] = {
    {0x2121, ' '}, {0x2124, ','},  {0x2125, '.'},  {0x2127, ':'}, {0x2128, ';'}, {0x2129, '?'},
    {0x212A, '!'}, {0x2130, '^'},  {0x2131, '~'},  {0x2132, '_'}, {0x213F, '/'}, {0x2143, '|'},
    {0x2146, '`'}, {0x2147, '\''}, {0x2149, '"'},  {0x214A, '('}, {0x214B, ')'}, {0x214E, '['},
    {0x214F, ']'}, {0x2150, '{'},  {0x2151, '}'},  {0x215C, '+'}, {0x215D, '-'}, {0x2161, '='},
    {0x2163, '<'}, {0x2164, '>'},  {0x216F, '\\'}, {0x2170, '$'}, {0x2173, '%'}, {0x2174, '#'},
    {0x2175, '&'}, {0x2176, '*'},  {0x2177, '@'},
};

// Big5 has a small form of much punctuation beside the full-width one.
constexpr Pair kBig5Punctuation[] = {
    {0xA140, ' '}, {0xA141, ','}, {0xA144, '.'},  {0xA146, ';'}, {0xA147, ':'},  {0xA148, '?'},
    {0xA149, '!'}, {0xA14D, ','}, {0xA14F, '.'},  {0xA151, ';'}, {0xA152, ':'},  {0xA153, '?'},
    {0xA154, '!'}, {0xA15D, '('}, {0xA15E, ')'},  {0xA17D, '('}, {0xA17E, ')'},  {0xA1A1, '{'},
    {0xA1A2, '}'}, {0xA1A3, '['}, {0xA1A4, ']'},  {0xA1AD, '#'}, {0xA1AE, '&'},  {0xA1AF, '*'},
    {0xA1CC, '#'}, {0xA1CD, '&'}, {0xA1CE, '*'},  {0xA1CF, '+'}, {0xA1D0, '-'},  {0xA1D5, '<'},
    {0xA1D6, '>'}, {0xA1D7, '='}, {0xA1DE, '+'},  {0xA1DF, '-'}, {0xA1E0, '<'},  {0xA1E1, '>'},
    {0xA1E2, '='}, {0xA1FE, '/'}, {0xA240, '\\'}, {0xA241, '/'}, {0xA242, '\\'}, {0xA243, '$'},
    {0xA248, '%'}, {0xA249, '@'}, {0xA24C, '$'},  {0xA24D, '%'}, {0xA24E, '@'},
};

template <size_t n>
uint16_t to_ascii(const Pair (&pairs)[n], uint16_t wide) {
    for (const Pair& pair : pairs)
        if (pair.wide == wide) return pair.ascii;
    return wide;
}

constexpr bool in(uint16_t code, uint16_t first, uint16_t last) {
    return code >= first && code <= last;
}
bool is_letter_or_digit(uint16_t code) {
    return in(code, '0', '9') || in(code, 'A', 'Z') || in(code, 'a', 'z');
}
bool both_bytes_in(uint16_t code, uint8_t first, uint8_t last) {
    return in(code >> 8, first, last) && in(code & 0xFF, first, last);
}

}  // namespace

uint16_t WTOSBYTE(uint16_t jis) {
    if (jis >> 8 == 0x23 && is_letter_or_digit(jis & 0xFF)) return jis & 0xFF;
    return to_ascii(kJapanesePunctuation, jis);
}

uint16_t STOWBYTE(uint16_t ascii) {
    if (is_letter_or_digit(ascii)) return 0x2300 | ascii;
    for (const Pair& pair : kJapanesePunctuation)
        if (pair.ascii == ascii) return pair.wide;
    return ascii;
}

uint16_t SCN2SBYTE(uint16_t gb) {
    constexpr uint16_t kYuan = 0xA3A4;  // where the others have the dollar sign
    if (in(gb, 0xA3A1, 0xA3FE) && gb != kYuan) return (gb & 0xFF) - 0x80;
    constexpr Pair elsewhere[] = {{0xA1A1, ' '}, {0xA1AB, '~'}, {0xA1E7, '$'}};
    return to_ascii(elsewhere, gb);
}

uint16_t SBYTE2SCN(uint16_t ascii) {
    switch (ascii) {
        case ' ':
            return 0xA1A1;
        case '$':
            return 0xA1E7;
        case '~':
            return 0xA1AB;
        default:
            return in(ascii, ' ', '~') ? ascii + 0xA380 : ascii;
    }
}

uint16_t TCN2SBYTE(uint16_t big5) {
    if (in(big5, 0xA2AF, 0xA2B8)) return big5 - 0xA2AF + '0';
    if (in(big5, 0xA2CF, 0xA2E8)) return big5 - 0xA2CF + 'A';
    if (in(big5, 0xA2E9, 0xA2FE)) return big5 - 0xA2E9 + 'a';
    if (in(big5, 0xA340, 0xA343)) return big5 - 0xA340 + 'w';
    return to_ascii(kBig5Punctuation, big5);
}

uint16_t KR2SBYTE(uint16_t ksc) {
    constexpr uint16_t kWon = 0xA3DC;  // where the others have the backslash
    if (ksc == 0xA1A1) return ' ';
    return in(ksc, 0xA3A1, 0xA3FD) && ksc != kWon ? (ksc & 0xFF) - 0x80 : ksc;
}

uint16_t SBYTE2TCN(uint16_t ascii) {
    return ascii;
}
uint16_t SBYTE2KR(uint16_t ascii) {
    return ascii;
}

// Shift_JIS packs two rows of JIS X 0208 into one first byte: the odd row from second byte 0x40 on,
// without 0x7F, the even row from 0x9F on. First bytes leave out 0xA0 to 0xDF.

uint16_t JTOSJIS(uint16_t jis) {
    if (!both_bytes_in(jis, 0x21, 0x7E)) return jis;
    const uint16_t row = jis >> 8, cell = jis & 0xFF;
    uint16_t first = ((row - 0x21) >> 1) + 0x81;
    if (first > 0x9F) first += 0x40;
    uint16_t second = cell + 0x7E;
    if (row & 1) {
        second = cell + 0x1F;
        if (second > 0x7E) ++second;
    }
    return first << 8 | second;
}

uint16_t SJISTOJ(uint16_t shift_jis) {
    uint16_t first = shift_jis >> 8, second = shift_jis & 0xFF;
    if (!in(second, 0x40, 0xFC) || second == 0x7F) return shift_jis;
    if (!in(first, 0x81, 0x9F) && !in(first, 0xE0, 0xEF)) return shift_jis;
    if (first > 0x9F) first -= 0x40;
    const uint16_t odd_row = (first - 0x81) * 2 + 0x21;
    if (second >= 0x9F) return (odd_row + 1) << 8 | (second - 0x7E);
    if (second > 0x7F) --second;
    return odd_row << 8 | (second - 0x1F);
}

uint16_t JTOEUC(uint16_t jis) {
    return both_bytes_in(jis, 0x21, 0x7E) ? jis | 0x8080 : jis;
}
uint16_t EUCTOJ(uint16_t euc) {
    return both_bytes_in(euc, 0xA1, 0xFE) ? euc & 0x7F7F : euc;
}
uint16_t SJISTOEUC(uint16_t shift_jis) {
    return JTOEUC(SJISTOJ(shift_jis));
}
uint16_t EUCTOSJIS(uint16_t euc) {
    return JTOSJIS(EUCTOJ(euc));
}

uint16_t JPN2SBYTE(uint16_t jis) {
    return JTOSJIS(WTOSBYTE(jis));
}

}  // namespace nuv
