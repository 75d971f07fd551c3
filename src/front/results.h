// Result codes of the exported calls, beside those of every folder.
#pragma once

#include "common/results.h"
#include "writers/results.h"

namespace nuv {

inline constexpr int kNoPageBuffer = -1002;  // no memory for the page to be built in
inline constexpr int kWrongState = -1006;
inline constexpr int kWarnNoLanguage = 1001;
inline constexpr int kWarnRefused = 1002;
inline constexpr int kWarnNoText = 1003;

// Codes of the output kinds, in place of their writers' own.
inline constexpr int kContainerFailed = -1001;
inline constexpr int kPdfFailed = -1003;
inline constexpr int kTextFailed = -1007;
inline constexpr int kReservedOutput = -1009;

}  // namespace nuv
