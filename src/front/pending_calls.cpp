// Exported calls that check their state and arguments but can't do their work yet.
#include "front/results.h"
#include "front/setup.h"
#include "nuv.h"

using namespace nuv;

namespace {

int refuse(bool arguments_ok) {
    return arguments_ok ? kNotPossible : kBadArgument;
}

// For the calls that need an open output.
int refuse_when_open(bool arguments_ok) {
    // The state is judged before the arguments: kStateNoMode (0) and kStateReady (1) lie below
    // kStateContainer (2), so a null image with no output open gives kWrongState, not
    // kBadArgument.
    return setup.NUV_setupFlg < kStateContainer ? kWrongState : refuse(arguments_ok);
}

}  // namespace

int NUVC_addJPEGstream(const void* data, uint32_t size) {
    // A size of 0 counts as a bad argument, like null data.
    return refuse_when_open(data && size);
}

int NUVD_spdetect(const TBM* image, int32_t*, double*) {
    return refuse_when_open(image);
}

int NUVD_spcreateDAOF(const TBM* image, const AreaRect*, void* buffer, uint32_t) {
    return refuse_when_open(image && buffer);
}

int NUVE_spcreateDAOF(const TBM* image, void* buffer, uint32_t, int32_t*, double*, uint32_t) {
    // The unnamed pointers may be null, since they are neither checked nor written.
    return refuse_when_open(image && buffer);
}

int NUVF_spcorrect(const TBM* source, TBM* destination, int32_t, double) {
    // Answers alike in every state, even before a mode is set, and leaves the destination
    // untouched.
    return refuse(source && destination);
}

int NUVF_spcorrectNF(const TBM* source, TBM* destination, int32_t, double) {
    return refuse(source && destination);
}

int NUVF_spJPEGencode(const TBM* image, const char* path, int32_t, const char*) {
    return refuse(image && path);
}

int NUVF_spJPEGdecode(const char* path, uint32_t, TBM* image) {
    return refuse(path && image);
}
