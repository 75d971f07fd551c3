// The identifier call.
#include "front/guard.h"
#include "front/results.h"
#include "nuv.h"
#include "writers/file_id.h"

using namespace nuv;

int NUVE_createFileID(uint32_t time, char* out) {
    if (!out) return kBadArgument;
    return guarded(kNoMemory, [&] {
        nuv_CreateHexFileID(time, out);
        return 0;
    });
}
