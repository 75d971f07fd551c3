// The identifier call.
#include "front/guard.h"
#include "nuv.h"
#include "writers/file_id.h"

using namespace nuv;

// No size is passed on, so `out` must have room for the whole identifier.
int NUVE_createFileID(uint32_t time, char* out) {
    if (!out) return NUV_ERR_ARGUMENT;
    return guarded(NUV_ERR_MEMORY, [&] {
        nuv_CreateHexFileID(time, out);
        return 0;
    });
}
