// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/characters.h"

namespace nuv {
int KZ_makeSegmentOF(uint8_t*, uint32_t, const RBM&, uint8_t*, uint32_t) {
    return -1;
}
void KZ_clearSegOffset(uint8_t*) {}
void KZ_setSegColorToOCR(uint8_t*, uint8_t*) {}
}  // namespace nuv
