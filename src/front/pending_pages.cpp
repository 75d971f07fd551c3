// Steps of the page road that are not built yet.
#include "front/analysis.h"
#include "front/page_makers.h"
#include "front/results.h"

namespace nuv {

int KZ_spbinaDAOF(const TBM&, PageImage*, const AreaRect*, uint8_t*, uint32_t, uint32_t, int*) {
    return kNotPossible;
}

int KZ_spDocDetect(const TBM&, int32_t*, double*, uint32_t) {
    return kNotPossible;
}

int KZ_makeOCROF(uint8_t*, uint32_t, const OcrImage&, uint32_t) {
    return kNotPossible;
}

int KZ_spmakeOCROF(uint8_t*, uint32_t, const TBM&, uint32_t) {
    return kNotPossible;
}

int KZ_spmakeTYPE2(const TBM&, const AreaRect*, uint8_t*, uint32_t, uint32_t, const ModeTable&) {
    return kNotPossible;
}

int KZ_spmakeTYPE3(const TBM&, const AreaRect*, uint8_t*, uint32_t, uint32_t, const ModeTable&) {
    return kNotPossible;
}

}  // namespace nuv
