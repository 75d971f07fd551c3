// The block list in words, for people: layoutdump prints it, and tests compare whole pages by it.
#pragma once

#include <cstdint>
#include <string>

namespace nuv::layout {

/// A line without its end: kind, x, y, size, place in the reading order, and what else is known.
std::string entry_in_words(const uint8_t* entry);

}  // namespace nuv::layout
