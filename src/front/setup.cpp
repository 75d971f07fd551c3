// The library's one global setup: mode, page type, languages and the plug-in directory.
//
// There is no initialisation call. Setting a mode resets everything but the directory, and ends an
// output that is still open.
#include "front/setup.h"

#include <cstring>
#include <string>

#include "compact/compact.h"
#include "front/extra_text.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/results.h"
#include "layout/page_layout.h"
#include "nuv.h"
#include "ocr/languages.h"
#include "ocr/recognition.h"
#include "platform/platform.h"

namespace nuv {

SetupState setup;
ModeTable nuvcv2_mode;

uint32_t OCRgetlang() {
    const uint32_t language = KZ_OCRgetlang(0);
    return setup.nuvextoption & NUV_OPT_OCR ? language & ~kNoOcr : language | kNoOcr;
}

namespace {

constexpr int32_t kLayoutUnits = 128;
constexpr ModeTable kDefaultMode = {{60, 30, 2, 5, 2, 255, 0, 7, 0, 150, 0}};
constexpr uint32_t kAllImageKinds = 7;

/// The host's private plug-in folder becomes the directory, unless it can't be had or is too long.
void getNUVpath() {
    const std::string folder = host_frameworks_dir();
    // Room for the separator and the end of the string.
    if (folder.empty() || folder.size() > sizeof setup.nuvpath - 2) return;
    std::memcpy(setup.nuvpath, folder.c_str(), folder.size());
    std::strcpy(setup.nuvpath + folder.size(), "/");
}

/// Type 23 is type 0 with a mark, which only pages in Japanese, English or both get.
bool takes_type23_mark() {
    const uint32_t language = KZ_OCRgetlang(0) & ~kNoOcr;
    return language != 0 && !(language & ~(NUV_LANG_JAPANESE | NUV_LANG_ENGLISH));
}

int set_page_type(uint32_t type) {
    uint32_t& mark = nuvcv2_mode[kModeType23];
    if (setup.NUV_setupFlg == kStateNoMode) return kWrongState;
    // An open output keeps to type 23, or to the others.
    if (setup.NUV_setupFlg > kStateReady && (mark != 0) != (type == 23)) return kWrongState;
    mark = 0;

    uint32_t& flags = nuvcv2_mode[kModeCompactFlags];
    constexpr uint32_t kTypeFlags =
        kCompactHalveBackground | kCompactGroupText | kCompactHalveFirst;
    const auto compact = [&](uint32_t set) {
        flags = (flags & ~kTypeFlags) | set;
        setup.nuv_type = 2;
    };
    switch (type) {
        case 0:
        case 1:
        case 3:
            setup.nuv_type = type;
            break;
        case 2:
            compact(kCompactHalveBackground | kCompactGroupText);
            break;
        case 20:
            compact(kCompactGroupText);
            break;
        case 21:
            compact(kCompactHalveBackground);
            break;
        case 22:
            compact(kTypeFlags);
            break;
        case 23:
            setup.nuv_type = 0;
            mark = takes_type23_mark();
            break;
        default:
            return kBadArgument;
    }
    return 0;
}

int set_mode(uint32_t type, uint32_t language, uint32_t language2) {
    if (setup.NUV_setupFlg > kStateReady)
        KZ_nuvendproc(nullptr);
    else
        KZ_OCRopenText(nullptr, 0);  // it waits for an output in the languages of its own mode
    setup.NUV_setupFlg = kStateNoMode;
    if (!setup.nuvpath[0]) getNUVpath();
    KZ_BSinit(kLayoutUnits, kNoTableMode);
    nuvcv2_mode = kDefaultMode;
    setup.submode = -1;
    setup.rotfilter = kAllImageKinds;
    setup.NUV_setupFlg = kStateReady;
    setup.nuv_type = 0;
    const int language_result = KZ_OCRsetlang(language, language2);
    const int type_result = set_page_type(type);
    return type_result ? type_result : language_result;
}

}  // namespace

}  // namespace nuv

using namespace nuv;

int NUVC_exmodeset(uint32_t type, uint32_t language, uint32_t language2) {
    return guarded(kNoMemory, [&] { return set_mode(type, language, language2); });
}

int NUVC_modeset(uint32_t type, uint32_t language) {
    return NUVC_exmodeset(type, language, 0);
}

int NUVC_setNUVTYPE(uint32_t type) {
    return set_page_type(type);
}

int NUVC_changepath(const char* directory) {
    if (!directory) return kBadArgument;
    const size_t length = strnlen(directory, sizeof setup.nuvpath);
    if (length == sizeof setup.nuvpath) return kBadArgument;
    // The host may hand back a part of the directory that we hold.
    std::memmove(setup.nuvpath, directory, length + 1);
    return 0;
}

int NUVE_getinfo(int32_t id, uint32_t* value) {
    if (setup.NUV_setupFlg == kStateNoMode) return kWrongState;
    if (!value) return 0;
    switch (id) {
        case 0:
            *value = setup.nuv_type;
            return 0;
        case 1:
            *value = KZ_OCRgetlang(0);
            return 0;
        case 2:
            *value = KZ_OCRgetlang(1);
            return 0;
        default:
            return kBadArgument;
    }
}
