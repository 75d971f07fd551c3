// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/text_colour.h"

namespace nuv {
int KZ_colorizeDAOF(uint8_t*, uint32_t, const RBM&, const RBM&, uint8_t*) {
    return -1;
}
}  // namespace nuv
