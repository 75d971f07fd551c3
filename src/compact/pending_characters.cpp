// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/characters.h"

namespace nuv {
uint8_t* character_record(uint8_t*, uint8_t*, const uint8_t*) {
    return nullptr;
}
}  // namespace nuv
