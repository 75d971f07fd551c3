// The file forms of the JPEG adapters for wide paths.
#include <string>

#include "common/results.h"
#include "compress/adapters.h"
#include "platform/platform.h"

namespace nuv {
namespace {

constexpr int kNotConverted = -1;  // the user's locale has no form for the path

template <class Call>
int with_narrow_path(const wchar_t* path, Call call) {
    if (!path) return kBadArgument;
    std::string narrow(KZ_uni2mb(path, nullptr, 0), '\0');
    if (KZ_uni2mb(path, narrow.data(), narrow.size()) == 0) return kNotConverted;
    return call(narrow.c_str());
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
