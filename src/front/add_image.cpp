// Pages from files: a container file's pages go to the open output as they are, JPEG files by the
// road of JPEG pages.
#include <strings.h>

#include <cstring>

#include "common/daof.h"
#include "front/guard.h"
#include "front/jpeg_page.h"
#include "front/outputs.h"
#include "front/setup.h"
#include "nuv.h"
#include "writers/container.h"

namespace nuv {
namespace {

bool is_container_name(const char* path) {
    const size_t length = std::strlen(path);
    return length > 4 && strcasecmp(path + length - 4, ".nuv") == 0;
}

/// Copies every page. The writers follow the offsets in a page, so each is checked first: a damaged
/// one ends the copy and leaves the output open, with the pages before it.
int fileNUVproc(const char* path) {
    if (setup.NUV_setupFlg == kStateMemory) return 0;
    ContainerReader reader;
    int result = NUV_ReadStart(path, &reader);
    if (result) return result;

    const ImageForms forms =
        setup.NUV_setupFlg == kStatePdf ? ImageForms::kWritable : ImageForms::kAny;
    ByteBlock page;
    while ((result = NUV_ReadNUV(&reader, &page)) == 0 && page) {
        if (!nuvpage_valid(page.get(), nuvpage_size(page.get()), forms))
            result = NUV_ERR_NOT_CONTAINER;
        if (result == 0) result = KZ_nuvpageproc(page.get(), 0);
        if (result) break;
    }
    const int end = NUV_ReadEnd(&reader);
    return result ? result : end;
}

}  // namespace
}  // namespace nuv

using namespace nuv;

int NUVC_addimage(const char* path) {
    const uint32_t state = setup.NUV_setupFlg;
    if (state < kStateContainer) return NUV_ERR_STATE;
    if (!path) return NUV_ERR_ARGUMENT;
    if (!is_container_name(path)) return add_jpeg({path, nullptr, 0});
    const int result = guarded(NUV_ERR_MEMORY, [&] { return fileNUVproc(path); });
    return result < 0 ? KZ_errorproc(result, state) : 0;
}

int NUVC_addJPEGstream(const void* data, uint32_t size) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!data || size == 0) return NUV_ERR_ARGUMENT;
    return add_jpeg({nullptr, static_cast<const uint8_t*>(data), size});
}
