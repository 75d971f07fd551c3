// Compact and colour-layer pages, as the page road asks for them.
#pragma once

#include <cstdint>

namespace nuv {

// Compact-page flags (mode word 9).
inline constexpr uint32_t kCompactHalveBackground = 1 << 1;
inline constexpr uint32_t kCompactGroupText = 1 << 2;  // text blocks of one colour share a mask
inline constexpr uint32_t kCompactTextNoise = 3 << 4;  // either bit: blocks of noise are no text
inline constexpr uint32_t kCompactColourOcr = 1 << 6;  // recognised text gets its colour numbers
/// A block that failed the noise check but went through the second binarisation stays text.
inline constexpr uint32_t kCompactKeepRechecked = 1 << 7;
inline constexpr uint32_t kCompactOcrFirst = 1 << 15;
inline constexpr uint32_t kCompactHalveFirst = 1 << 16;  // take text colours at half size
inline constexpr uint32_t kCompactFixCells = 1 << 17;    // fit cells to their text

}  // namespace nuv
