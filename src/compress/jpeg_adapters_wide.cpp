// The file forms of the JPEG adapters for wide paths.
#include "compress/adapters.h"
#include "nuv.h"
#include "platform/platform.h"

namespace nuv {
namespace {

constexpr int kNotConverted = -1;  // the user's locale has no form for the path

template <class Call>
int with_narrow_path(const wchar_t* path, Call call) {
    if (!path) return NUV_ERR_ARGUMENT;
    const size_t size = KZ_uni2mb(path, nullptr, 0);
    if (size == 0) return kNotConverted;
    const ByteBlock bytes = new_bytes(size);
    if (!bytes) return NUV_ERR_MEMORY;
    char* narrow = reinterpret_cast<char*>(bytes.get());
    return KZ_uni2mb(path, narrow, size) ? call(narrow) : kNotConverted;
}

}  // namespace

int KZ_TBM2JPG_wc(const TBM* image, const wchar_t* path, int quality, bool jfif,
                  const char* comment) {
    return with_narrow_path(path, [&](const char* narrow) {
        return KZ_TBM2JPG(image, narrow, quality, jfif, comment);
    });
}

int KZ_JPG2TBM_wc(const wchar_t* path, uint32_t offset, TBM* image, bool decode) {
    return with_narrow_path(
        path, [&](const char* narrow) { return KZ_JPG2TBM(narrow, offset, image, decode); });
}

}  // namespace nuv
