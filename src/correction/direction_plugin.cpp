// Finding, calling and releasing the direction plug-in.
//
// There is one bundle for Japanese, English and the European languages and one for each other Asian
// language; the entry point is chosen by the languages and by whether tables are looked for.
#include "correction/direction_plugin.h"

#include <string>

#include "correction/correction.h"
#include "nuv.h"
#include "ocr/languages.h"
#include "platform/platform.h"

namespace nuv {
namespace {

using DirectionEntry = int (*)(const OcrImage* page, int32_t* direction);

// The one bundle held between calls. KZ_PPROCopen fills both pointers, GetDOCDir calls through
// DoRcgDocDir, and KZ_PPROCclose empties them again.
struct {
    Bundle* hdirfindDLL = nullptr;
    DirectionEntry DoRcgDocDir = nullptr;
} plugin;

constexpr uint32_t kEuropean = kLangOtherEuropean | NUV_LANG_ENGLISH;

struct Detector {
    const char* bundle;
    std::string entry;
};

/// No bundle for a language without a detector.
Detector detector_for(uint32_t language, uint32_t language2, int table_mode) {
    constexpr const char* kCommon = "Pelorix.Kestrin.dirfind20";
    // The tests below compare whole masks, so this flag must go first or Japanese with it set
    // would match none of them.
    language &= ~kLangUnclean;
    // Only the common bundle's entry names take this prefix; the Chinese and Korean ones are the
    // same in both modes.
    const std::string table = table_mode ? "F_" : "";
    if (language == NUV_LANG_JAPANESE) return {kCommon, table + "OcrRecognizeDirection_J"};
    if (language == (NUV_LANG_JAPANESE | NUV_LANG_ENGLISH))
        return {kCommon, table + "OcrRecognizeDirection"};
    // English beside Chinese or Korean doesn't change the choice, so its bit is masked out here.
    switch (language & ~NUV_LANG_ENGLISH) {
        case NUV_LANG_CHINESE:
            if (language2 & NUV_TRADITIONAL_CHINESE)
                return {"Pelorix.Kestrin.dirfind20ct", "OcrRecognizeDirection_CT"};
            return {"Pelorix.Kestrin.dirfind20cn", "OcrRecognizeDirection_CN"};
        case NUV_LANG_KOREAN:
            return {"Pelorix.Kestrin.dirfind20kr", "OcrRecognizeDirection_KR"};
    }
    // At least one language of the set and none outside it: English alone passes, while a mix with
    // a language outside the set gets no detector.
    if ((language & kEuropean) && !(language & ~kEuropean))
        return {kCommon, table + "OcrRecognizeDirection_E"};
    return {nullptr, ""};
}

}  // namespace

int KZ_PPROCopen(uint32_t language, uint32_t language2, uint32_t options, int table_mode) {
    if (!(options & NUV_OPT_ROTATE)) return 0;
    const Detector detector = detector_for(language, language2, table_mode);
    if (!detector.bundle) return NUV_ERR_ARGUMENT;
    if (!plugin.hdirfindDLL) plugin.hdirfindDLL = nuv_MacLoadFramework(detector.bundle);
    if (!plugin.hdirfindDLL) return NUV_ERR_PLUGIN;
    plugin.DoRcgDocDir =
        reinterpret_cast<DirectionEntry>(bundle_symbol(plugin.hdirfindDLL, detector.entry.c_str()));
    if (!plugin.DoRcgDocDir) {
        // Gives the bundle back when the entry point isn't found, so that a failed open leaves
        // nothing loaded.
        KZ_PPROCclose();
        return NUV_ERR_PLUGIN;
    }
    return 0;
}

int KZ_PPROCclose() {
    if (plugin.hdirfindDLL) bundle_release(plugin.hdirfindDLL);
    // With both pointers null a second close does nothing, and GetDOCDir answers -1 instead of
    // calling into a released bundle.
    plugin = {};
    return 0;
}

int GetDOCDir(const TBM& page, int32_t* direction) {
    if (page.type != kTypeBilevel) return NUV_ERR_ARGUMENT;
    if (!direction) return 0;
    if (!plugin.DoRcgDocDir) return -1;

    const OcrImage image = ocr_image(page);
    const int answer = plugin.DoRcgDocDir(&image, direction);
    const bool right_angle =
        *direction == 0 || *direction == 90 || *direction == 180 || *direction == 270;
    // An answer of 0 with another angle, say 45, goes on to the switch: direction becomes 0 and
    // the result is NUV_DIR_UNDECIDED.
    if (answer == 0 && right_angle) return 0;
    *direction = 0;
    switch (answer) {
        case 0:
        case 5:
            return NUV_DIR_UNDECIDED;
        case 1:
            return NUV_ERR_ARGUMENT;
        default:
            return NUV_ERR_DIRECTION;
    }
}

}  // namespace nuv
