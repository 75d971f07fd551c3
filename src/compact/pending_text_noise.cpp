// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/compact.h"

namespace nuv {
int KZ_rmtextnoise(const RBM&, uint8_t*, const RBM*, int, uint32_t) {
    return 0;
}
}  // namespace nuv
