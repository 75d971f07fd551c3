// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/rulings.h"

namespace nuv {
int extractFTableImages(uint8_t*, uint32_t, const RBM&, const RBM&, const RBM*, const NrObj*,
                        const CompMode&) {
    return -1;
}
}  // namespace nuv
