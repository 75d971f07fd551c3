// A JPEG page keeps its own bytes wherever it can: it is decoded only to be recognised, corrected,
// or made into another kind of page, and encoded again only when its pixels changed.
#include "front/jpeg_page.h"

#include "compress/adapters.h"
#include "front/guard.h"
#include "front/outputs.h"
#include "front/page_makers.h"
#include "front/page_road.h"
#include "front/setup.h"
#include "nuv.h"
#include "ocr/recognition.h"
#include "platform/input_device.h"

namespace nuv {
namespace {

int decode(const JpegSource& source, bool pixels_too, PageImage* page) {
    TBM image{};
    const int result = source.path ? KZ_JPG2TBM(source.path, 0, &image, pixels_too)
                                   : KZ_JPGmem2TBM(source.data, source.size, &image, pixels_too);
    *page = PageImage::adopt(image);
    return result;
}

/// 0 when the file can't be measured.
uint32_t file_length(const char* path) {
    uint64_t size;
    if (KZIN_getsize(path, &size) || size > INT32_MAX) return 0;
    return static_cast<uint32_t>(size);
}

/// Wraps the JPEG bytes unchanged. The page's pixels, if any, are recognised.
int embed(const JpegSource& source, PageImage& page, uint32_t language) {
    const uint32_t length = source.path ? file_length(source.path) : source.size;
    if (length == 0) return NUV_ERR_CONTAINER;
    const size_t size = length + kTextLayerRoom;
    const ByteBlock buffer = new_bytes(size);
    if (!buffer) return NUV_ERR_PAGE_MEMORY;
    const uint32_t capacity = static_cast<uint32_t>(size);
    const int result =
        KZ_spmakeTYPE0jpgX(source.path ? outputfile(source.path) : outputmem(source.data), length,
                           page, buffer.get(), capacity, language, nuvcv2_mode);
    return result != 0 ? result : KZ_nuvpageproc(buffer.get(), capacity);
}

int KZ_makeJPEGnuv(const JpegSource& source) {
    uint32_t language = OCRgetlang();
    uint32_t type = setup.nuv_type;
    const bool correct = setup.nuvextoption & (NUV_OPT_DESKEW | NUV_OPT_ROTATE);
    bool make = type != NUV_PAGE_IMAGE || correct;  // build a page from pixels

    const auto without_ocr = [&] {
        language |= kNoOcr;
        if (type == NUV_PAGE_TEXT) return;
        type = NUV_PAGE_IMAGE;
        make = false;
    };

    // The header alone tells whether the pixels are needed.
    PageImage page;
    int result = decode(source, false, &page);
    if (result != 0) return result;

    if (KZ_TBMchecksize(page.record, type) != 0) {
        without_ocr();
    } else if (page.record.x_res != page.record.y_res && type != NUV_PAGE_TEXT) {
        type = NUV_PAGE_IMAGE;
        if (!correct) make = false;
    }

    if (make || !(language & kNoOcr)) {
        const TBM header = page.record;
        result = decode(source, true, &page);
        if (result == NUV_ERR_MEMORY && type != NUV_PAGE_TEXT) {
            page.record = header;
            without_ocr();  // too large to be decoded, yet it can be embedded
        } else if (result != 0) {
            return result;
        }
        page.record.x_res = header.x_res;
        page.record.y_res = header.y_res;
    }

    if (make) {
        if (correct) {
            PageImage corrected;
            result = DoPreproc(page.record, &corrected, nullptr, setup.nuvextoption);
            if (result < 0) return result;
            if (result > 0 && type != NUV_PAGE_TEXT)  // text alone is read as it lies
                without_ocr();
            else if (corrected.empty())
                make = false;
            else
                page = std::move(corrected);
        }
        if (type != NUV_PAGE_IMAGE) {
            result = KZ_spmake(page.record, nullptr, type, language);
            if (result != NUV_ERR_UNSUPPORTED || type == NUV_PAGE_TEXT) return result;
            type = NUV_PAGE_IMAGE;
            language |= kNoOcr;
        }
        if (make) return KZ_spmake(page.record, nullptr, NUV_PAGE_IMAGE, language);
    }
    return embed(source, page, language);
}

}  // namespace

int add_jpeg(const JpegSource& source) {
    const uint32_t state = setup.NUV_setupFlg;
    if (state == kStateText || state == kStateReserved) {
        PageImage page;
        const int result = guarded(NUV_ERR_MEMORY, [&] { return decode(source, true, &page); });
        return result != 0 ? result : NUVC_spmake(&page.record, nullptr);
    }
    const int result = guarded(NUV_ERR_MEMORY, [&] { return KZ_makeJPEGnuv(source); });
    if (result < 0) return KZ_errorproc(result, state);
    return result == NUV_WARN_NO_TEXT ? result : 0;
}

}  // namespace nuv
