// The open output: starting the writer that a name asks for, handing it pages, ending it.
#pragma once

#include <cstdint>
#include <string>

namespace nuv {

/// Starts the writer of an output kind (a setup state) and makes it the open one. The state is the
/// caller's to set.
int KZ_nuvopenproc(const char* name, uint32_t kind, uint32_t options, uint32_t language);

/// The file's place whatever folder the process moves to; empty without a path.
std::string full_path(const char* path);
/// Remembers the file that the open output goes to, by its full path.
void note_output_file(std::string path) noexcept;
/// Whether the open output goes to this file, however the path is spelt.
bool is_output_file(const char* path);

/// Hands one page (a one-page container image) to the open writer. `size` is the size of the buffer
/// that holds the page, or 0 when nothing behind the page may be used.
int KZ_nuvpageproc(uint8_t* page, uint32_t size);

/// Turns a writer's fatal code (-1900 and below) into the output kind's and closes the output.
/// Other codes come back unchanged and the output stays open.
int KZ_errorproc(int code, uint32_t state);

/// Ends everything that an open started.
int KZ_nuvendproc(uint32_t* size);

}  // namespace nuv
