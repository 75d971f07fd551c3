// The run-length codes of ITU-T T.4, written as the bits appear in the data.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace nuv::t4 {

// Turns strings of binary digits into codes at compile time, for the encoder to write and the
// decoder to fill its lookup tables from. run_codes() joins each colour's own strings with the
// long ones that both share. A string's place in its list gives its run, so code_index() and
// run_of_index() depend on that order. Value and length together make a code: 1 in four bits is
// the pass mode, 1 in one bit is kVertical[3].
struct Code {
    uint16_t bits;  // the last bit is the lowest
    uint8_t length;
};

inline constexpr int kLongestRun = 2560;  // of a single make-up code
/// Runs 0 to 63, then 64, 128, ... up to the longest.
inline constexpr size_t kCodes = 64 + kLongestRun / 64;
// The decoder looks up this many bits at once, in tables of 2^13 entries, so a longer code would
// not fit.
inline constexpr int kLongestCode = 13;

// The first 64 strings are runs 0 to 63, the other 27 are 64 to 1728 in steps of 64. Leading zeros
// count towards a code's length.
inline constexpr std::string_view kWhiteText[] = {
    "00110101",  "000111",    "0111",      "1000",      "1011",      "1100",      "1110",
    "1111",      "10011",     "10100",     "00111",     "01000",     "001000",    "000011",
    "110100",    "110101",    "101010",    "101011",    "0100111",   "0001100",   "0001000",
    "0010111",   "0000011",   "0000100",   "0101000",   "0101011",   "0010011",   "0100100",
    "0011000",   "00000010",  "00000011",  "00011010",  "00011011",  "00010010",  "00010011",
    "00010100",  "00010101",  "00010110",  "00010111",  "00101000",  "00101001",  "00101010",
    "00101011",  "00101100",  "00101101",  "00000100",  "00000101",  "00001010",  "00001011",
    "01010010",  "01010011",  "01010100",  "01010101",  "00100100",  "00100101",  "01011000",
    "01011001",  "01011010",  "01011011",  "01001010",  "01001011",  "00110010",  "00110011",
    "00110100",  "11011",     "10010",     "010111",    "0110111",   "00110110",  "00110111",
    "01100100",  "01100101",  "01101000",  "01100111",  "011001100", "011001101", "011010010",
    "011010011", "011010100", "011010101", "011010110", "011010111", "011011000", "011011001",
    "011011010", "011011011", "010011000", "010011001", "010011010", "011000",    "010011011",
};
// In the same order as the white strings. The colours need separate tables: 0111 is a white run of
// 2, but read as black it begins with 011, a run of 4.
inline constexpr std::string_view kBlackText[] = {
    "0000110111",
    "010",
    "11",
    "10",
    "011",
    "0011",
    "0010",
    "00011",
    "000101",
    "000100",
    "0000100",
    "0000101",
    "0000111",
    "00000100",
    "00000111",
    "000011000",
    "0000010111",
    "0000011000",
    "0000001000",
    "00001100111",
    "00001101000",
    "00001101100",
    "00000110111",
    "00000101000",
    "00000010111",
    "00000011000",
    "000011001010",
    "000011001011",
    "000011001100",
    "000011001101",
    "000001101000",
    "000001101001",
    "000001101010",
    "000001101011",
    "000011010010",
    "000011010011",
    "000011010100",
    "000011010101",
    "000011010110",
    "000011010111",
    "000001101100",
    "000001101101",
    "000011011010",
    "000011011011",
    "000001010100",
    "000001010101",
    "000001010110",
    "000001010111",
    "000001100100",
    "000001100101",
    "000001010010",
    "000001010011",
    "000000100100",
    "000000110111",
    "000000111000",
    "000000100111",
    "000000101000",
    "000001011000",
    "000001011001",
    "000000101011",
    "000000101100",
    "000001011010",
    "000001100110",
    "000001100111",
    "0000001111",
    "000011001000",
    "000011001001",
    "000001011011",
    "000000110011",
    "000000110100",
    "000000110101",
    "0000001101100",
    "0000001101101",
    "0000001001010",
    "0000001001011",
    "0000001001100",
    "0000001001101",
    "0000001110010",
    "0000001110011",
    "0000001110100",
    "0000001110101",
    "0000001110110",
    "0000001110111",
    "0000001010010",
    "0000001010011",
    "0000001010100",
    "0000001010101",
    "0000001011010",
    "0000001011011",
    "0000001100100",
    "0000001100101",
};
// Runs 1792 to 2560 in steps of 64, following on from 1728.
inline constexpr std::string_view kLongText[] = {
    "00000001000",  "00000001100",  "00000001101",  "000000010010", "000000010011",
    "000000010100", "000000010101", "000000010110", "000000010111", "000000011100",
    "000000011101", "000000011110", "000000011111",
};

constexpr Code code(std::string_view text) {
    Code result{0, static_cast<uint8_t>(text.size())};
    for (char bit : text)
        result.bits = static_cast<uint16_t>(result.bits << 1 | (bit == '1'));
    return result;
}

template <size_t N>
constexpr std::array<Code, kCodes> run_codes(const std::string_view (&text)[N]) {
    // A missing or surplus string would shift the runs after it, so the build insists on 64 + 27 +
    // 13 = 104.
    static_assert(N + std::size(kLongText) == kCodes);
    std::array<Code, kCodes> codes{};
    for (size_t i = 0; i < kCodes; ++i)
        codes[i] = code(i < N ? text[i] : kLongText[i - N]);
    return codes;
}

/// By colour: white, black.
inline constexpr std::array<Code, kCodes> kRuns[2] = {run_codes(kWhiteText), run_codes(kBlackText)};

// Takes runs from 0 to 2560. From 64 on it rounds down: 200 gives 63 + 3 = 66, the code for 192,
// and the encoder codes the remaining 8 separately.
constexpr size_t code_index(int run) {
    return static_cast<size_t>(run < 64 ? run : 63 + run / 64);
}
constexpr int run_of_index(size_t index) {
    return static_cast<int>(index < 64 ? index : (index - 63) * 64);
}

// The modes of T.6.
inline constexpr Code kPass = code("0001");
inline constexpr Code kHorizontal = code("001");
/// By the change's place against the reference, from 3 left to 3 right.
inline constexpr Code kVertical[7] = {code("0000010"), code("000010"), code("010"),    code("1"),
                                      code("011"),     code("000011"), code("0000011")};
inline constexpr Code kUncompressed = code("0000001111");
// Two in a row end an image. No mode code begins with so many zeros, so the decoder must look for
// the pair before it reads a row.
inline constexpr Code kEndOfLine = code("000000000001");

}  // namespace nuv::t4
