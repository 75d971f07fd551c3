// Finding, starting and releasing the recognition engines.
//
// Entry points stand in slots that answer failure while no engine is loaded, so that recognition
// needs no test of its own.
#include "ocr/engines.h"

#include <string>

#include "nuv.h"
#include "ocr/languages.h"
#include "platform/platform.h"

namespace nuv {
namespace {

constexpr int kEngineOutOfMemory = 31602, kEngineOutputFull = 31699;
constexpr size_t kLongestPath = 1024;  // with its NUL

template <typename... Args>
int absent(Args...) {
    return -1;
}

constexpr AsianEngine kNoAsian{absent, absent, absent, absent};
constexpr EuropeanEngine kNoEuropean{absent, absent, absent, absent, absent,
                                     absent, absent, absent, absent, absent};

struct {
    AsianEngine asian = kNoAsian;
    EuropeanEngine european = kNoEuropean;
    Bundle* asian_bundle = nullptr;
    Bundle* european_bundle = nullptr;
    NuvEuropeanPageRecognition recognise_on_page = nullptr;
    bool dictionary_read = false;
} engines;

struct AsianPlugin {
    const char *bundle, *dictionary, *prefix;
};
constexpr AsianPlugin kAsian[] = {
    // from kCodeJapanese on
    {"Pelorix.Kestrin.ocrjpn", "basicj.ocr", "jocr_"},
    {"Pelorix.Kestrin.ocrchs", "basiccn.ocr", "cn_ocr_"},
    {"Pelorix.Kestrin.ocrcht", "basicct.ocr", "ct_ocr_"},
    {"Pelorix.Kestrin.ocrkor", "basickr.ocr", "VXkr_ocr_"},
};

/// Fills a slot; whether the bundle has the entry point.
template <typename Function>
bool resolve(Bundle* bundle, const std::string& name, Function* slot) {
    void* symbol = bundle_symbol(bundle, name.c_str());
    if (symbol) *slot = reinterpret_cast<Function>(symbol);
    return symbol != nullptr;
}

void release(Bundle*& bundle) {
    if (bundle) bundle_release(bundle);
    bundle = nullptr;
}

void release_european() {
    engines.european = kNoEuropean;
    release(engines.european_bundle);
}

/// The dictionary's release code.
int release_asian() {
    const int result = engines.dictionary_read ? engines.asian.dic_term() : 0;
    engines.dictionary_read = false;
    engines.asian = kNoAsian;
    release(engines.asian_bundle);
    return result;
}

int open_asian(const AsianPlugin& plugin, const std::string& directory) {
    const std::string dictionary = directory + plugin.dictionary;
    if (dictionary.size() + 1 > kLongestPath) return NUV_ERR_DICTIONARY;
    engines.asian_bundle = nuv_MacLoadFramework(plugin.bundle);
    if (!engines.asian_bundle) return NUV_ERR_PLUGIN;

    AsianEngine engine = kNoAsian;
    int (*dic_init_base)() = nullptr;
    int (*dic_read_base)(const char*) = nullptr;
    const std::string prefix = plugin.prefix;
    Bundle* const bundle = engines.asian_bundle;
    if (!resolve(bundle, prefix + "dic_init_base", &dic_init_base) ||
        !resolve(bundle, prefix + "dic_read_base", &dic_read_base) ||
        !resolve(bundle, prefix + "dic_term", &engine.dic_term) ||
        !resolve(bundle, prefix + "init", &engine.init) ||
        !resolve(bundle, prefix + "recognition", &engine.recognition) ||
        !resolve(bundle, prefix + "term", &engine.term))
        return NUV_ERR_PLUGIN;
    engines.asian = engine;

    const int result = dic_init_base();
    if (result != 0) return result == kEngineOutOfMemory ? NUV_ERR_PAGE_MEMORY : NUV_ERR_DICTIONARY;
    engines.dictionary_read = true;  // to be released, read or not
    return dic_read_base(dictionary.c_str()) == 0 ? 0 : NUV_ERR_DICTIONARY;
}

/// Asks an engine that has the whole page already: it needs only the block.
int newrecogfunc(const NuvEngineImage*, const NuvBlockEdges* block, NuvEuropeanOutput* output,
                 int reserved) {
    return engines.recognise_on_page(block, output, reserved);
}

int open_european(const std::string& directory, bool text_output) {
    constexpr uint32_t kWithoutAsianText = 0x80000000;
    constexpr uint32_t kNeedsPageInterface = 1 << 15;
    constexpr uint32_t kAllLanguages = 0xFFFFFFFF;
    OcrLangSettings& languages = KZ_OCRgetinfo();
    if (languages.asian_code && text_output)
        languages.euro_mask &= ~kWithoutAsianText;
    else
        languages.euro_mask |= kWithoutAsianText;

    engines.european_bundle = nuv_MacLoadFramework("Pelorix.Kestrin.xocr");
    Bundle* const bundle = engines.european_bundle;
    if (!bundle) return NUV_ERR_PLUGIN;
    EuropeanEngine engine = kNoEuropean;
    if (!resolve(bundle, "XOCR_Init", &engine.init) || !resolve(bundle, "XOCR_End", &engine.end) ||
        !resolve(bundle, "XOCR_SetControls", &engine.set_controls) ||
        !resolve(bundle, "XOCR_SetLanguage", &engine.set_language) ||
        !resolve(bundle, "XOCR_SetLanguageGroup", &engine.set_language_group) ||
        !resolve(bundle, "XOCR_RecognizeAreaRawBitmap", &engine.recognise_area))
        return NUV_ERR_PLUGIN;
    if (!resolve(bundle, "XOCR_SwitchForSpellCheck", &engine.switch_spell_check) ||
        !resolve(bundle, "XOCR_SetLocationForSpellCheck", &engine.set_spell_check_location)) {
        engine.switch_spell_check = kNoEuropean.switch_spell_check;
        engine.set_spell_check_location = kNoEuropean.set_spell_check_location;
    }
    if (resolve(bundle, "XOCR_InitImagePage", &engine.init_image_page) &&
        resolve(bundle, "XOCR_NewRecognizeAreaRawBitmap", &engines.recognise_on_page) &&
        resolve(bundle, "XOCR_EndImagePage", &engine.end_image_page)) {
        engine.recognise_area = newrecogfunc;
    } else {
        engine.init_image_page = [](const NuvEngineImage*) { return kNoPageInterface; };
        engine.end_image_page = [] { return 0; };
        if ((languages.language2 & 0xFF) == 0 && languages.euro_mask != kAllLanguages)
            languages.euro_mask &= ~kNeedsPageInterface;
    }
    engines.european = engine;

    const std::string folder = directory + "xocrdic/";
    if (folder.size() < kLongestPath) engine.set_spell_check_location(folder.c_str());
    return 0;
}

}  // namespace

const AsianEngine& asian_engine() {
    return engines.asian;
}
const EuropeanEngine& european_engine() {
    return engines.european;
}

int KZ_OCRopen(const char* directory, int text_output) {
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    int result = 0;
    if (languages.asian_code)
        result = open_asian(kAsian[languages.asian_code - kCodeJapanese], directory);
    if (result == 0 && languages.euro_group) result = open_european(directory, text_output);
    if (result != 0) KZ_OCRclose();
    return result;
}

int KZ_OCRclose() {
    release_european();
    return release_asian() == 0 ? 0 : NUV_ERR_OCR;
}

int init_xocr() {
    static constexpr NuvEuropeanControls kControls{
        99.0, 90.0, "", {0, 4, 0, 0, 1, 9005, 0, 0, 0, 0}};
    const OcrLangSettings& languages = KZ_OCRgetinfo();
    const EuropeanEngine& engine = engines.european;
    if (engine.init(0) == 0 && engine.set_language_group(engine_group(languages)) == 0) {
        const bool accepted = engine.set_language(languages.euro_mask) == 0;
        const bool controlled = accepted && engine.set_controls(&kControls) == 0;
        engine.switch_spell_check(1);
        if (controlled) return 0;
    }
    engine.end();
    return NUV_ERR_OCR_WESTERN;
}

int convJOCRerr(int code) {
    switch (code) {
        case 0:
            return 0;
        case kEngineOutOfMemory:
            return NUV_ERR_MEMORY;
        case kEngineOutputFull:
            return NUV_ERR_BUFFER;
        default:
            return NUV_ERR_OCR;
    }
}

}  // namespace nuv
