// The recognition plug-ins: found and started at open, released at close.
#pragma once

#include <cstdint>

namespace nuv {

int KZ_OCRopen(const char* directory, int text_output);
int KZ_OCRclose();
/// Ends an open extra text file, then opens one when a path is given.
int KZ_OCRopenText(const char* path, uint32_t options);

}  // namespace nuv
