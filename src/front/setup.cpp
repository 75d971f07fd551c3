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

/// What a compact page is made of unless the host says otherwise.
struct CompactDefaults {
    uint32_t background_quality = 30;  // of the JPEG, which holds no text
    uint32_t background_code = 5;      // a JPEG with the text painted out
    uint32_t text_code = 2;            // 1-bit masks, one for each colour of a block
    uint32_t table_code = kLayerNone;  // table rulings stay in the background
    uint32_t flags =
        kCompactHalveBackground | kCompactGroupText | kCompactDropNoise | kCompactKeepRechecked;
};
constexpr CompactDefaults kCompact;

constexpr uint32_t kJpegQuality = 60, kLevel = 2;
constexpr uint32_t kAllCompressions = NUV_COMPRESS_JPEG | NUV_COMPRESS_FLATE | NUV_COMPRESS_MMR;
/// In the order of ModeWord.
constexpr ModeTable kDefaultMode = {
    {kJpegQuality, kCompact.background_quality, kLevel, kCompact.background_code,
     kCompact.text_code, kCompact.table_code, 0, kAllCompressions, 0, kCompact.flags, 0}};
constexpr uint32_t kAllImageKinds = 7;

/// The host's private plug-in folder becomes the directory, unless it can't be had or is too long.
void getNUVpath() {
    const std::string folder = host_frameworks_dir();
    // Room for the separator and the end of the string.
    if (folder.empty() || folder.size() > sizeof setup.nuvpath - 2) return;
    std::memcpy(setup.nuvpath, folder.c_str(), folder.size());
    std::strcpy(setup.nuvpath + folder.size(), "/");
}

/// The fixed page image is the ordinary one with a mark, which only pages in Japanese, English or
/// both get.
bool takes_type23_mark() {
    const uint32_t language = KZ_OCRgetlang(0) & ~kNoOcr;
    return language != 0 && !(language & ~(NUV_LANG_JAPANESE | NUV_LANG_ENGLISH));
}

int set_page_type(uint32_t type) {
    uint32_t& mark = nuvcv2_mode[kModeType23];
    if (setup.NUV_setupFlg == kStateNoMode) return NUV_ERR_STATE;
    // An open output keeps to the fixed page image, or to the others.
    if (setup.NUV_setupFlg > kStateReady && (mark != 0) != (type == NUV_PAGE_IMAGE_FIXED))
        return NUV_ERR_STATE;
    mark = 0;

    uint32_t& flags = nuvcv2_mode[kModeCompactFlags];
    constexpr uint32_t kTypeFlags =
        kCompactHalveBackground | kCompactGroupText | kCompactHalveFirst;
    const auto compact = [&](uint32_t set) {
        flags = (flags & ~kTypeFlags) | set;
        setup.nuv_type = NUV_PAGE_COMPACT;
    };
    switch (type) {
        case NUV_PAGE_IMAGE:
        case NUV_PAGE_TEXT:
        case NUV_PAGE_LAYERS:
            setup.nuv_type = type;
            break;
        case NUV_PAGE_COMPACT:
            compact(kCompactHalveBackground | kCompactGroupText);
            break;
        case NUV_PAGE_COMPACT_FULL_BACKGROUND:
            compact(kCompactGroupText);
            break;
        case NUV_PAGE_COMPACT_UNGROUPED:
            compact(kCompactHalveBackground);
            break;
        case NUV_PAGE_COMPACT_HALVED:
            compact(kTypeFlags);
            break;
        case NUV_PAGE_IMAGE_FIXED:
            setup.nuv_type = NUV_PAGE_IMAGE;
            mark = takes_type23_mark();
            break;
        default:
            return NUV_ERR_ARGUMENT;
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
    KZ_BSinit(0, kNoTableMode);
    nuvcv2_mode = kDefaultMode;
    setup.submode = -1;
    setup.rotfilter = kAllImageKinds;
    setup.NUV_setupFlg = kStateReady;
    setup.nuv_type = NUV_PAGE_IMAGE;
    const int language_result = KZ_OCRsetlang(language, language2);
    const int type_result = set_page_type(type);
    return type_result ? type_result : language_result;
}

}  // namespace

}  // namespace nuv

using namespace nuv;

int NUVC_exmodeset(uint32_t type, uint32_t language, uint32_t language2) {
    return guarded(NUV_ERR_MEMORY, [&] { return set_mode(type, language, language2); });
}

int NUVC_modeset(uint32_t type, uint32_t language) {
    return NUVC_exmodeset(type, language, 0);
}

int NUVC_setNUVTYPE(uint32_t type) {
    return set_page_type(type);
}

int NUVC_changepath(const char* directory) {
    if (!directory) return NUV_ERR_ARGUMENT;
    const size_t length = strnlen(directory, sizeof setup.nuvpath);
    if (length == sizeof setup.nuvpath) return NUV_ERR_ARGUMENT;
    // The host may hand back a part of the directory that we hold.
    std::memmove(setup.nuvpath, directory, length + 1);
    return 0;
}

int NUVE_getinfo(int32_t id, uint32_t* value) {
    if (setup.NUV_setupFlg == kStateNoMode) return NUV_ERR_STATE;
    if (!value) return 0;
    switch (id) {
        case NUV_INFO_PAGE_TYPE:
            *value = setup.nuv_type;
            return 0;
        case NUV_INFO_LANGUAGE:
            *value = KZ_OCRgetlang(0);
            return 0;
        case NUV_INFO_LANGUAGE2:
            *value = KZ_OCRgetlang(1);
            return 0;
        default:
            return NUV_ERR_ARGUMENT;
    }
}
