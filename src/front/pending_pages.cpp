// Steps of the page road that are not built yet.
#include "front/analysis.h"
#include "front/page_makers.h"
#include "front/results.h"

namespace nuv {

int KZ_spmakeTYPE3(const TBM&, const AreaRect*, uint8_t*, uint32_t, uint32_t, const ModeTable&) {
    return kNotPossible;
}

}  // namespace nuv
