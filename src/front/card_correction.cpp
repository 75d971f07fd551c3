// The road of a business card: each correction works on a record that can be put back.
#include "front/card_correction.h"

#include <cstring>
#include <string>

#include "common/daof.h"
#include "front/analysis.h"
#include "front/guard.h"
#include "nuv.h"
#include "nuv_engine.h"
#include "ocr/recognition.h"
#include "platform/platform.h"

namespace nuv {
namespace {

using Correction = int (*)(void* context, void* record, uint32_t capacity);

// The one loaded plug-in. The function pointers are null unless it is open, and `context` is set
// only between NC_InitMeishi and NC_Terminate.
struct Cardfix {
    Bundle* bundle = nullptr;
    int (*init)(const NuvCardInit*, void**) = nullptr;
    Correction correct_layout = nullptr, correct_text = nullptr;
    int (*close)(void*) = nullptr;
    void* context = nullptr;  // of the page at hand
    NuvEngineImage page{};    // lent to the plug-in as long as the context
    uint32_t language = 0;
    std::string table;
};
Cardfix cardfix;

// The type of the slot gives the type of the function, so each slot must match what the plug-in
// exports under that name.
template <typename Function>
bool resolve(const char* name, Function* slot) {
    *slot = reinterpret_cast<Function>(bundle_symbol(cardfix.bundle, name));
    return *slot != nullptr;
}

void NC_Terminate() {
    if (cardfix.context) cardfix.close(cardfix.context);
    cardfix.context = nullptr;
}

void NC_InitMeishi(const TBM& page) {
    NC_Terminate();
    if (!cardfix.init) return;
    // Kept in `cardfix` and not in a local, because the plug-in may read it until the context is
    // closed.
    cardfix.page = {page.data,   page.bytes_per_line, page.width,
                    page.height, page.x_res,          kKindBilevel};
    const NuvCardInit init{0, &cardfix.page, cardfix.language, cardfix.table.c_str(), "", {}};
    // A context that was handed out despite an error code is closed here as well.
    if (cardfix.init(&init, &cardfix.context) != 0) NC_Terminate();
}

/// Whether the record was corrected. Otherwise it is as it was, and the card is given up.
bool correct(Correction correction, uint8_t* record, uint32_t capacity) {
    if (!cardfix.context) return false;
    const uint32_t used = daof_used(record);
    // Only the used bytes are saved and put back; what lies behind them in the buffer has no
    // meaning.
    const ByteBlock before = new_bytes(used);
    if (!before) return false;
    std::memcpy(before.get(), record, used);
    const int result = guarded(NUV_ERR_MEMORY, [&] {
        const int answer = correction(cardfix.context, record, capacity);
        // An answer of 0 with a record that is no longer valid is turned into an error, so that it
        // takes the restoring path too.
        return answer != 0 || daof_valid(record, capacity) ? answer : NUV_ERR_ARGUMENT;
    });
    if (result == 0) return true;
    std::memcpy(record, before.get(), used);
    NC_Terminate();
    return false;
}

}  // namespace

int NC_MeishiOpen(const char* directory, uint32_t mode) {
    constexpr size_t kLongestPath = 1024;
    NC_MeishiClose();
    // Bit 0 wins: mode 1 or 3 gives 2, mode 2 gives 1, and a mode with neither bit is refused.
    cardfix.language = mode & 1 ? 2 : mode & 2 ? 1 : 0;
    if (cardfix.language == 0) return -1;
    cardfix.table = std::string(directory) + "cardfix.tbl";
    // The terminator counts, so a path of 1023 characters is the longest that passes.
    if (cardfix.table.size() + 1 > kLongestPath) return -1;
    cardfix.bundle = nuv_MacLoadFramework("Pelorix.Kestrin.cardfix");
    if (!cardfix.bundle) return NUV_ERR_PLUGIN;
    // All four functions are needed. When one is missing the bundle is released again, so no
    // half-filled set stays behind.
    if (resolve("VXBco_MeishiCoreInit", &cardfix.init) &&
        resolve("VXBco_BSCorrect", &cardfix.correct_layout) &&
        resolve("VXBco_OCRCorrect", &cardfix.correct_text) &&
        resolve("VXBco_MeishiCoreClose", &cardfix.close))
        return 0;
    NC_MeishiClose();
    return NUV_ERR_PLUGIN;
}

int NC_MeishiClose() {
    // The context goes first, because the function that closes it lives in the bundle released
    // next.
    NC_Terminate();
    if (cardfix.bundle) bundle_release(cardfix.bundle);
    cardfix = {};
    return 0;
}

int KZ_NC_BSandOCR(const TBM& page, uint8_t* record, uint32_t capacity) {
    if (page.type != kTypeBilevel) return NUV_ERR_NOT_BILEVEL;
    if (const int failed = KZ_spmakeBSOF(page, nullptr, record, capacity, false)) return failed;
    NC_InitMeishi(page);
    const bool corrected = correct(cardfix.correct_layout, record, capacity);
    const int result = KZ_spmakeOCROF(record, capacity, page, 0);
    // Text correction runs only on a layout that the plug-in corrected. Its answer is dropped,
    // since a failure puts the recognised record back and the page still counts as done.
    if (result == 0 && corrected) correct(cardfix.correct_text, record, capacity);
    NC_Terminate();
    return result;
}

}  // namespace nuv
