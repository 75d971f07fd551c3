// A text file that gets every recognised page beside the open output.
#pragma once

#include <cstdint>

namespace nuv {

/// Ends an open extra text file, then opens one when a path is given.
int KZ_OCRopenText(const char* path, uint32_t options);

/// Ends the extra text file and releases the engines.
int end_recognition();

}  // namespace nuv
