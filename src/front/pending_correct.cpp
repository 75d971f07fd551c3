/*
 * Refuses every correction, leaving the caller's destination with null data.
 */
#include "correction/correction.h"
#include "front/results.h"

namespace nuv {

int KZ_TBMcorrect(const TBM*, TBM* destination, double, int, int) {
    destination->data = nullptr;
    return kNotPossible;
}

}  // namespace nuv
