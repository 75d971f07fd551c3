// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/background.h"

namespace nuv {
int setBackGroundImage(uint8_t*, uint32_t, const RBM&, const CompMode&) {
    return -1;
}
int KZ_linearzoom(const RBM&, RBM*, ByteBlock*, int, bool) {
    return -1;
}
}  // namespace nuv
