// Opening an output by its name and closing it.
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "correction/correction.h"
#include "front/extra_text.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/setup.h"
#include "layout/page_layout.h"
#include "nuv.h"
#include "ocr/engines.h"
#include "ocr/languages.h"
#include "ocr/recognition.h"

namespace nuv {

namespace {

constexpr size_t kExtensionLength = 4;  // with its dot

// The name must have at least four characters, or remove_prefix would run past its start;
// checkfname tests that first. Only the name is lowered, and only in ASCII, so `extension` must be
// given in lower case.
bool has_extension(std::string_view name, std::string_view extension) {
    name.remove_prefix(name.size() - kExtensionLength);
    for (size_t i = 0; i < kExtensionLength; ++i) {
        const char c = name[i];
        const char lower = c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c;
        if (lower != extension[i]) return false;
    }
    return true;
}

/// The state that an output name leads to, or 0 for a name that says nothing. `bare`: the name is
/// only an extension, and the destination is given later; a container can't do that.
uint32_t checkfname(const char* name, uint32_t options, bool* bare) {
    *bare = false;
    if (!name) return kStateMemory;
    const size_t length = std::strlen(name);
    // The 0 becomes NUV_ERR_ARGUMENT in open_output. A null name has already been accepted by
    // then, whatever the options.
    if (options & kOptionWriterMode || length < kExtensionLength) return 0;
    *bare = length == kExtensionLength;
    if (has_extension(name, ".pdf")) return kStatePdf;
    if (has_extension(name, ".txt")) return kStateText;
    if (has_extension(name, ".nuv") && !*bare) return kStateContainer;
    return 0;
}

/// Processing bits of the pages to come, from sub-option 99 or, without it, from the focus.
uint32_t processing_bits(uint32_t focus) {
    constexpr uint32_t kSubmodeDespeckle = 1 << 0, kSubmodeSecondPass = 1 << 1;
    uint32_t submode = setup.submode;
    // A negative sub-option means that it is not set, and the focus decides. Despeckling can
    // therefore be asked for only through the sub-option.
    if (setup.submode < 0) submode = focus & NUV_FOCUS_SECOND_PASS ? kSubmodeSecondPass : 0;
    uint32_t bits = kProcessReversed;
    if (submode & kSubmodeDespeckle) bits |= kProcessDespeckle;
    if (submode & kSubmodeSecondPass) bits |= kProcessSecondPass;
    if (focus & NUV_FOCUS_BINARISE) bits |= kProcessBinarise;
    return bits;
}

// The engines start before the writer, so each failure has to undo just what came before it.
int start_engines_and_writer(const char* name, uint32_t kind, uint32_t options, uint32_t language) {
    const bool ocr = options & NUV_OPT_OCR;
    if (ocr) {
        const int result =
            guarded(NUV_ERR_MEMORY, [&] { return KZ_OCRopen(setup.nuvpath, kind == kStateText); });
        if (result) {
            KZ_OCRclose();  // what was loaded when memory ran out
            return result;
        }
    }
    const int result = KZ_nuvopenproc(name, kind, options, language);
    if (result && ocr) end_recognition();
    return result;
}

// Checks everything that needs no undoing first, then opens the correction, the engines and the
// writer. The state changes only after all have succeeded, so a failed open leaves it ready for
// another try.
int open_output(const char* name, uint32_t options, uint32_t focus) {
    if (setup.NUV_setupFlg != kStateReady) return NUV_ERR_STATE;
    bool bare;
    const uint32_t kind = checkfname(name, options, &bare);
    if (!kind) return NUV_ERR_ARGUMENT;
    if (bare) name = nullptr;
    if (is_extra_text(name)) return NUV_ERR_ARGUMENT;
    // A text output always asks for recognition. If no language is set, the check below takes that
    // away again, and the output opens with NUV_WARN_LANGUAGE.
    if (kind == kStateText) options |= NUV_OPT_OCR;

    const uint32_t language = KZ_OCRgetlang(0);
    int warning = 0;
    if (!(language & ~kNoOcr) && options & (NUV_OPT_OCR | NUV_OPT_ROTATE)) {
        options &= ~(NUV_OPT_OCR | NUV_OPT_ROTATE);
        warning = NUV_WARN_LANGUAGE;
    }
    // Resolved before anything is open, since this can run out of memory and there would be
    // nothing to undo. Storing it after success can't throw.
    std::string place = full_path(name);
    int result = KZ_PPROCopen(language, KZ_OCRgetlang(1), options, KZ_BSiftblmode());
    if (result) return result;

    setup.orgnuvoption = setup.nuvextoption = options;
    setup.nuvextfocus = focus;
    nuvcv2_mode[kModeProcessing] = processing_bits(focus);
    result = start_engines_and_writer(name, kind, options, language);
    if (result) {
        // The state needs no reset because it was never moved from ready.
        KZ_PPROCclose();
        setup.orgnuvoption = setup.nuvextoption = setup.nuvextfocus = 0;
        return result;
    }
    setup.NUV_setupFlg = kind;
    note_output_file(std::move(place));
    nuvcv2_mode[kModeReservedOutput] = kind == kStateReserved;
    // With a warning the output is open all the same and has to be closed.
    return warning;
}

}  // namespace

}  // namespace nuv

using namespace nuv;

int NUVC_exopen(const char* name, uint32_t options, uint32_t focus) {
    return guarded(NUV_ERR_MEMORY, [&] { return open_output(name, options, focus); });
}

int NUVC_open(const char* name) {
    return NUVC_exopen(name, KZ_OCRgetlang(0) & kNoOcr ? 0 : NUV_OPT_OCR, 0);
}

// Options can be taken away and given back, but none can be added that the open did not have,
// because the comparison is with the options at open and not the current ones. After an open with
// 0x31, 0x30 is accepted, 0x21 is refused for a changed fixed bit and 0x32 for a new one.
int NUVC_changeoption(uint32_t options) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    constexpr uint32_t kFixed = 3 << 4;  // the text writer's form was chosen at open
    const uint32_t at_open = setup.orgnuvoption;
    if (options & ~at_open || (options ^ at_open) & kFixed) return NUV_ERR_ARGUMENT;
    setup.nuvextoption = options;
    return 0;
}

int NUVC_exclose(uint32_t* size) {
    // Set before the state is tested, so the caller reads 0 and not an old value when nothing is
    // open.
    if (size) *size = 0;
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    return guarded(NUV_ERR_MEMORY, [&] { return KZ_nuvendproc(size); });
}

int NUVC_close(void) {
    return NUVC_exclose(nullptr);
}
