// The road of a page that comes as pixels.
//
// The page may be binarised first (text output), its size and resolution are checked, direction and
// skew may be corrected, and the page maker of the current type builds the page in a buffer that
// goes to the open writer. A page that can be made but not recognised is made without OCR.
//
// Hosts lend their pixels for the length of a call, and some steps write into them, as nuv.h says.
#include "front/page_road.h"

#include "common/bitrect.h"
#include "compress/adapters.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/page_bitmap.h"
#include "front/page_makers.h"
#include "front/setup.h"
#include "nuv.h"
#include "ocr/recognition.h"

namespace nuv {
namespace {

bool composed_type(uint32_t page_type) {
    return page_type == NUV_PAGE_COMPACT || page_type == NUV_PAGE_LAYERS;
}

// Encodes the image and wraps the stream in a page, so that the page buffer is no larger than
// needed. False when that didn't work and the page must be made the ordinary way.
bool make_jpeg_first(const TBM& image, uint32_t language, int* result) {
    uint32_t length = 0;
    int status = 0;
    ByteBlock stream =
        KZ_TBM2JPGstream(image, static_cast<int>(nuvcv2_mode[kModeJpegQuality]), &length, &status);
    if (!stream) return false;

    const size_t size = length + kTextLayerRoom;
    const ByteBlock buffer = new_bytes(size);
    if (!buffer) return false;
    PageImage page = PageImage::borrow(image);
    if (KZ_spmakeTYPE0jpgX(outputmemfree(stream), length, page, buffer.get(),
                           static_cast<uint32_t>(size), language, nuvcv2_mode) < 0)
        return false;
    *result = KZ_nuvpageproc(buffer.get(), static_cast<uint32_t>(size));
    return true;
}

bool binarises_first(const TBM& image) {
    const bool text_only = setup.NUV_setupFlg == kStateText ||
                           (setup.NUV_setupFlg == kStateMemory && setup.nuv_type == NUV_PAGE_TEXT);
    return text_only && (setup.nuvextfocus & NUV_FOCUS_BINARISE) &&
           !(setup.nuvextfocus & NUV_FOCUS_SECOND_PASS) && image.type != kTypeBilevel;
}

// Turns the page upright and straight. A negative result ends the page.
int correct_page(PageImage& page, AreaRect* area, uint32_t& language) {
    PageImage corrected;
    const int result = DoPreproc(page.record, &corrected, area, setup.nuvextoption);
    // A page whose text is all that is kept is read as it lies.
    const bool text_only = setup.NUV_setupFlg == kStateText || setup.nuv_type == NUV_PAGE_TEXT;
    if (result > 0 && !text_only) language |= kNoOcr;
    if (result == 0 && !corrected.empty()) {
        const bool keep_apart = corrected.record.type == kTypeBilevel;
        adopt_corrected(page, std::move(corrected), keep_apart ? 0 : pixel_bytes(page.record));
    }
    return result;
}

int make_page(const TBM& image, const AreaRect* area) {
    uint32_t language = OCRgetlang();
    PageImage page = PageImage::borrow(image);

    if (binarises_first(image)) {
        nuvcv2_mode[kModeProcessing] &= ~kProcessDespeckle;
        const int result = binarise_over_pixels(page.record);
        if (result < 0) return result;
    }

    AreaRect own_area;
    if (KZ_TBMchecksize(page.record, setup.nuv_type) != 0) {
        language |= kNoOcr;
    } else {
        if (area) own_area = *area;
        const int result = correct_page(page, area ? &own_area : nullptr, language);
        if (result < 0) return result;
        if (area) area = &own_area;
    }

    int result = KZ_spmake(page.record, area, setup.nuv_type, language);
    if (result == NUV_ERR_UNSUPPORTED && setup.NUV_setupFlg == kStatePdf &&
        composed_type(setup.nuv_type))
        result = KZ_spmake(page.record, area, NUV_PAGE_IMAGE, language | kNoOcr);
    return result < 0 ? KZ_errorproc(result, setup.NUV_setupFlg) : result;
}

}  // namespace

int KZ_spmake(const TBM& image, const AreaRect* area, uint32_t page_type, uint32_t language) {
    int type = setup.NUV_setupFlg == kStateText ? int{NUV_PAGE_TEXT} : static_cast<int>(page_type);
    const size_t size = getsize_tbm(image, type, nuvcv2_mode[kModeCompression]);
    if (type == kJpegFirst) {
        int result = 0;
        if (make_jpeg_first(image, language, &result)) return result;
        type = NUV_PAGE_IMAGE;
    }

    const ByteBlock buffer = new_bytes(size);
    if (!buffer) return NUV_ERR_PAGE_MEMORY;
    const uint32_t capacity = static_cast<uint32_t>(size);
    const int made = build_page(type, image, area, buffer.get(), capacity, language, nuvcv2_mode);
    if (made != 0 && made != NUV_WARN_NO_TEXT) return made;
    const int result = KZ_nuvpageproc(buffer.get(), capacity);
    // A page that wasn't written may be tried again from the same pixels.
    if (result < 0 && type == NUV_PAGE_IMAGE && type0_exchanges_colours(image, nuvcv2_mode))
        KRJlib_swap8x3img(image);
    return result != 0 ? result : made;
}

}  // namespace nuv

using namespace nuv;

int NUVC_spmake(const TBM* image, const AreaRect* area) {
    if (setup.NUV_setupFlg < kStateContainer) return NUV_ERR_STATE;
    if (!image || !readable_page_image(*image)) return NUV_ERR_ARGUMENT;

    const uint32_t processing = nuvcv2_mode[kModeProcessing];
    const int result = guarded(NUV_ERR_MEMORY, [&] { return make_page(*image, area); });
    nuvcv2_mode[kModeProcessing] = processing;
    return result < 0 || result == NUV_WARN_NO_TEXT ? result : 0;
}
