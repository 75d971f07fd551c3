// Calls that answer what a page holds, without making a page: direction and skew, and the analysis
// record with its text.
#include "common/daof.h"
#include "correction/correction.h"
#include "front/analysis.h"
#include "front/guard.h"
#include "front/page_makers.h"
#include "front/page_road.h"
#include "front/setup.h"
#include "nuv.h"
#include "ocr/languages.h"
#include "ocr/recognition.h"

namespace nuv {
namespace {

/// 0 stands for an unknown resolution.
bool analysable(const TBM* image) {
    // Zero and 65535 both pass, a negative value or 65536 does not. A null image fails before its
    // fields are read.
    const auto known = [](int32_t resolution) { return resolution >= 0 && resolution <= 0xFFFF; };
    return image && readable_page_image(*image) && known(image->x_res) && known(image->y_res);
}

// Layout and text go into the same buffer, one after the other. Recognition reads the 1-bit image
// that the analysis left in `work`, not the input, so `work` has to live until the text is in.
int KZ_spmakeDAOF(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                  uint32_t language, uint32_t processing) {
    PageImage work;
    const int result = KZ_spbinaDAOF(image, &work, area, buffer, capacity, processing, nullptr);
    if (result != 0 || (language & kNoOcr)) return result;
    return KZ_spmakeOCROF(buffer, capacity, work.record, language);
}

/// Turns the page upright and straight; a page that can't be corrected stays as it is.
void correct_pixels(PageImage& page, int32_t direction, double skew, uint32_t* processing) {
    // Measured before the pixels are binarised in place, because the record then describes a
    // smaller image.
    const size_t room = pixel_bytes(page.record);
    if (page.record.type != kTypeBilevel &&
        ((setup.nuvextfocus & NUV_FOCUS_BINARISE) || !(*processing & kProcessSecondPass))) {
        // On failure the page goes on uncorrected, and the despeckle bit keeps its value because
        // it is cleared only after success.
        if (binarise_over_pixels(page.record) < 0) return;
        *processing &= ~kProcessDespeckle;
    }
    TBM straight{};
    if (KZ_TBMcorrect(&page.record, &straight, skew, direction, 0) == 0)
        adopt_corrected(page, PageImage::adopt(straight), room);
}

// Detection comes first, since its answer decides whether the page is recognised at all and how
// far it is turned. Either pointer may be null, and that part is then left out.
int detect_and_analyse(const TBM& image, uint8_t* buffer, uint32_t capacity, int32_t* direction,
                       double* skew, uint32_t flags) {
    constexpr uint32_t kKeepPixels = 1;  // no speck removal, no halving
    uint32_t language = OCRgetlang();
    uint32_t processing = nuvcv2_mode[kModeProcessing];
    if (flags & kKeepPixels) processing &= ~kProcessDespeckle;

    PageImage page = PageImage::borrow(image);
    if (direction || skew) {
        const int result = KZ_spDocDetect(image, direction, skew, processing);
        if (result != 0 && result != NUV_SKEW_UNDECIDED && result != NUV_SKEW_NO_TEXT)
            language |= kNoOcr;
    }
    const bool recognised = !(language & kNoOcr);
    // A caller without a buffer still gets direction and skew, which are written by now. The code
    // tells the rest: NUV_ERR_BUFFER when a buffer would have been filled with recognised layout,
    // NUV_ERR_UNSUPPORTED when only a dummy record was possible.
    if (capacity == 0) return recognised ? NUV_ERR_BUFFER : NUV_ERR_UNSUPPORTED;
    if (!recognised) return KZ_spmakedummyDAOF(page.record, buffer, capacity);

    // An angle that was not asked for counts as 0. With both at 0 the borrowed pixels are analysed
    // as they are.
    const int32_t turn = direction ? *direction : 0;
    const double angle = skew ? *skew : 0.0;
    if (angle != 0.0 || turn != 0) correct_pixels(page, turn, angle, &processing);
    return KZ_spmakeDAOF(page.record, nullptr, buffer, capacity, language, processing);
}

}  // namespace

int NUVD_spcreateBSOF(const TBM* image, const AreaRect* area, void* buffer, uint32_t capacity,
                      PageImage* work) {
    PageImage own;
    // Cleared before the checks, so a call that is turned down leaves no image of an earlier page
    // in `work`.
    if (!work) work = &own;
    work->reset();
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!buffer || !analysable(image)) return NUV_ERR_ARGUMENT;
    if (image->x_res != image->y_res) return NUV_ERR_UNSUPPORTED;
    return guarded(NUV_ERR_MEMORY, [&] {
        // Only the binarise bit of the mode table is passed on; the other processing bits count as
        // off here.
        return KZ_spbinaDAOF(*image, work, area, static_cast<uint8_t*>(buffer), capacity,
                             nuvcv2_mode[kModeProcessing] & kProcessBinarise, nullptr);
    });
}

// `record` must already hold an analysis record, as NUVD_spcreateBSOF makes it, and `work` the
// image that came with it.
int NUVD_spmakeOCROFtoDAOF(void* record, uint32_t capacity, const TBM* work) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!record || !analysable(work)) return NUV_ERR_ARGUMENT;
    return guarded(NUV_ERR_MEMORY, [&] {
        return KZ_spmakeOCROF(static_cast<uint8_t*>(record), capacity, *work, KZ_OCRgetlang(0));
    });
}

}  // namespace nuv

using namespace nuv;

// Unequal resolutions are let through here, unlike in the calls that build a record.
int NUVD_spdetect(const TBM* image, int32_t* direction, double* skew) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!analysable(image)) return NUV_ERR_ARGUMENT;
    return guarded(NUV_ERR_MEMORY, [&] {
        return KZ_spDocDetect(*image, direction, skew, nuvcv2_mode[kModeProcessing]);
    });
}

int NUVD_spcreateDAOF(const TBM* image, const AreaRect* area, void* buffer, uint32_t capacity) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!buffer || !analysable(image)) return NUV_ERR_ARGUMENT;
    if (image->x_res != image->y_res) return NUV_ERR_UNSUPPORTED;
    return guarded(NUV_ERR_MEMORY, [&] {
        // Processing is 0, so the mode table has no say, whereas NUVE_spcreateDAOF starts from it.
        return KZ_spmakeDAOF(*image, area, static_cast<uint8_t*>(buffer), capacity, OCRgetlang(),
                             0);
    });
}

int NUVE_spcreateDAOF(const TBM* image, void* buffer, uint32_t capacity, int32_t* direction,
                      double* skew, uint32_t flags) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    // A null buffer is accepted only with capacity 0, which asks for detection alone.
    if ((!buffer && capacity != 0) || !analysable(image)) return NUV_ERR_ARGUMENT;
    // A switched-off option drops the pointer before the zeroing below, so the caller's variable
    // is not even written. With both off, detection is skipped.
    if (!(setup.nuvextoption & NUV_OPT_ROTATE)) direction = nullptr;
    if (!(setup.nuvextoption & NUV_OPT_DESKEW)) skew = nullptr;
    if (direction) *direction = 0;
    if (skew) *skew = 0.0;
    return guarded(NUV_ERR_MEMORY, [&] {
        return detect_and_analyse(*image, static_cast<uint8_t*>(buffer), capacity, direction, skew,
                                  flags);
    });
}
