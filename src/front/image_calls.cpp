// Calls on images apart from any page: correction, JPEG files, and giving an image back.
#include <cstdlib>

#include "compress/adapters.h"
#include "correction/correction.h"
#include "front/guard.h"
#include "nuv.h"

using namespace nuv;

namespace {

int correct(const TBM* source, TBM* destination, int32_t direction, double skew, int smooth) {
    // KZ_TBMcorrect takes the skew before the direction, the other way round than the public
    // calls.
    return guarded(NUV_ERR_MEMORY,
                   [&] { return KZ_TBMcorrect(source, destination, skew, direction, smooth); });
}

}  // namespace

// Corrects with smoothing; NUVF_spcorrectNF does the same without.
int NUVF_spcorrect(const TBM* source, TBM* destination, int32_t direction, double skew) {
    return correct(source, destination, direction, skew, 1);
}

int NUVF_spcorrectNF(const TBM* source, TBM* destination, int32_t direction, double skew) {
    return correct(source, destination, direction, skew, 0);
}

int NUVF_spJPEGencode(const TBM* image, const char* path, int32_t quality, const char* comment) {
    return guarded(NUV_ERR_MEMORY, [&] { return KZ_TBM2JPG(image, path, quality, true, comment); });
}

int NUVF_spJPEGdecode(const char* path, uint32_t offset, TBM* image) {
    // Checked here, before the decoder gets either pointer.
    if (!path || !image) return NUV_ERR_ARGUMENT;
    return guarded(NUV_ERR_MEMORY, [&] { return KZ_JPG2TBM(path, offset, image, true); });
}

void NUVF_spfreeimage(TBM* image) {
    if (!image) return;
    // The pixels must come from malloc. The TBM itself stays the caller's, and with `data` null
    // afterwards a second call frees nothing.
    std::free(image->data);
    image->data = nullptr;
    image->palette = nullptr;  // it lay in the same block
}
