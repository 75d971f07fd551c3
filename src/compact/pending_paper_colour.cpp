// A step of composing that is not built yet: it refuses, and the page gets its background only.
#include "compact/paper_colour.h"

namespace nuv {
void KZ_smzmask_with(const RBM&, const RBM&, const uint8_t*) {}
}  // namespace nuv
