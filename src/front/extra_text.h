// A text file that gets every recognised page beside the open output.
#pragma once

#include <cstdint>

namespace nuv {

/// Ends an open extra text file, then opens one when a path is given. Without a path -1007 tells
/// that the file which ends lacks text.
int KZ_OCRopenText(const char* path, uint32_t options);
/// Whether the extra text goes to this file, however the path is spelt.
bool is_extra_text(const char* path);

/// Ends the extra text file and releases the engines. -105 when an engine was not released, -1007
/// when an extra text file lacks text.
int end_recognition();

/// Whether both paths lead to one file on a disk.
bool same_file(const char* a, const char* b);

}  // namespace nuv
