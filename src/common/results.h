// Result codes that several folders share. Positive results are warnings.
#pragma once

namespace nuv {

inline constexpr int kNoMemory = -100;
inline constexpr int kBufferTooSmall = -101;
inline constexpr int kBadArgument = -104;
inline constexpr int kNotBilevel = -113;    // or its resolutions differ
inline constexpr int kNotPossible = -1005;  // the image can't become such a page, or be analysed

// Results of detecting how a page lies.
inline constexpr int kSkewNotDecided = 101;
inline constexpr int kNoTextForSkew = 102;  // nor was the direction looked for
inline constexpr int kDirectionNotDecided = 103;

}  // namespace nuv
