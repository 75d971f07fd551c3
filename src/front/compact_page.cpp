// Pages of type 2: the frame around a compact page, and the analysis that composing it needs.
#include <utility>

#include "compact/compact.h"
#include "compact/items.h"
#include "compact/raster.h"
#include "front/analysis.h"
#include "front/nuvpage_builder.h"
#include "front/page_makers.h"
#include "nuv.h"
#include "ocr/recognition.h"

namespace nuv {
namespace {

// Where the page's single object begins. The record gets whatever capacity lies behind it.
constexpr uint32_t kRecordOffset = first_object_offset(1);
constexpr int kLowestHalvedResolution = 150;
constexpr int kWidestImage = 0xFFFF;  // bytes a line that an image item can tell

/// How a layer is stored, from its code in the mode table.
uint32_t v2imgtype(uint32_t code) {
    // Codes 2 and 3 share type 2, so code 4 gives 3 and code 5 gives 4. A code of 6 or more counts
    // as no layer.
    constexpr uint32_t kTypes[] = {kLayerNone, kLayerRaw, 2, 2, 3, 4};
    return code < std::size(kTypes) ? kTypes[code] : kLayerNone;
}

// Gathers the choices for composing from the mode table and the images at hand. A text image
// counts only beside a page with pixels, and text is grouped only without one.
CompMode setCompMode(const RBM& source, const RBM& page, const RBM* text_image,
                     const ModeTable& table) {
    constexpr uint32_t kOneColourPerBlock = 3;  // text-layer code
    if (!page.data) text_image = nullptr;
    // Only an exact doubling counts: a 300 page with a 600 text image gives 2, with a 400 one 0.
    const int text_scale = text_image && text_image->resolution == 2 * page.resolution ? 2 : 0;

    return {
        .group_text = (table[kModeCompactFlags] & kCompactGroupText) && !text_image,
        .background_type = v2imgtype(table[kModeBackgroundCode]),
        .halve_background = (table[kModeCompactFlags] & kCompactHalveBackground) &&
                            source.resolution >= kLowestHalvedResolution &&
                            page.resolution >= kLowestHalvedResolution,
        .background_quality = static_cast<int>(table[kModeBackgroundQuality]),
        .text_type = v2imgtype(table[kModeTextCode]),
        .text_image_scale = text_scale,
        .one_colour_per_block = table[kModeTextCode] == kOneColourPerBlock,
        .table_type = v2imgtype(table[kModeFrameTableCode]),
        .table_image_scale = text_scale,
    };
}

/// Whether the background's lines are short enough to be stored.
bool background_fits(const RBM& source, const CompMode& mode) {
    // A colour line takes three bytes a pixel: 21845 pixels make 65535 bytes and fit, 21846 do
    // not. Halving lets a width of 43691 through, as it becomes 21845.
    const int width = mode.halve_background ? source.width / 2 : source.width;
    return (source.kind == kKindColour ? 3 * width : width) <= kWidestImage;
}

/// Binarises and analyses the page. `work` holds the pixels of `page`.
int GCRBMtoBWRBM(const RBM& source, PageImage& work, RBM& page, const AreaRect* area,
                 uint8_t* record, uint32_t capacity, const ModeTable& mode, int* threshold) {
    const int result = KZ_spbinaDAOF(page_of(source), &work, area, record, capacity,
                                     mode[kModeProcessing], threshold);
    // After a failure the page keeps its measurements but has no pixels, so composing still knows
    // the size. A width of 1001 gives 126 bytes a line.
    page = result == 0 ? raster_of(work.record)
                       : RBM{nullptr,       (source.width + 7) / 8, source.width,
                             source.height, source.resolution,      kKindBilevel};
    return result;
}

}  // namespace

int KZ_makeTYPE2(const RBM& source, const RBM* given_page, const RBM* text_image,
                 const AreaRect* area, uint8_t* buffer, uint32_t capacity, uint32_t language,
                 const ModeTable& table) {
    if (source.kind != kKindGray && source.kind != kKindColour) return NUV_ERR_ARGUMENT;
    // The masks in the page must begin at even addresses.
    if (reinterpret_cast<uintptr_t>(buffer) % 2 != 0) return NUV_ERR_ARGUMENT;
    // Rounded down to a multiple of four: 1003 becomes 1000.
    capacity &= ~3u;
    if (capacity <= kRecordOffset) return NUV_ERR_BUFFER;
    // Checked before the buffer is touched. Without a given page the source stands in for it,
    // which is enough because only its resolution matters to halving.
    if (!background_fits(source,
                         setCompMode(source, given_page ? *given_page : source, text_image, table)))
        return NUV_ERR_UNSUPPORTED;

    begin_nuvpage(buffer, 2, 1);
    uint8_t* record = buffer + kRecordOffset;
    const uint32_t room = capacity - kRecordOffset;
    // Must outlive the composing below, as `page` may point at its pixels.
    PageImage work;
    RBM page;
    // Stays 0 for a given page, which was not binarised here.
    int threshold = 0;
    int result;
    if (given_page) {
        page = *given_page;
        result = KZ_spmakeBSOF(page_of(page), area, record, room, false);
    } else {
        result = GCRBMtoBWRBM(source, work, page, area, record, room, table, &threshold);
    }
    // Worked out again with the real page: if binarising failed it has no pixels, and the text
    // image is then ignored.
    const CompMode mode = setCompMode(source, page, text_image, table);

    const uint32_t flags = table[kModeCompactFlags];
    // Each step runs only while the result is 0, so the first failure leads straight to the page
    // without text.
    if (result == 0 && flags & kCompactFixCells) result = fixRectOfCellText(record, page);
    if (result == 0 && flags & kCompactTextNoise)
        result = KZ_rmtextnoise(page, record, &source, threshold, flags);
    if (result != 0) {
        // The page is worth storing without its text, too.
        work.reset();
        // Without pixels and with kNoOcr set, composing gets the background alone, and the failure
        // so far is not reported.
        page.data = nullptr;
        language |= kNoOcr;
    }

    result = KZ_makeTYPE2core(source, page, nullptr, record, room, language, flags, mode);
    if (result != 0) return result == kComposeNoMemory ? NUV_ERR_MEMORY : result;
    // The entry kind follows `language` as it stands now, so a page that lost its text above is
    // entered as a plain record.
    set_nuvpage_entry(buffer, 0, language & kNoOcr ? kEntryRecord : kEntryCompactOcr, kObjectDaof,
                      kRecordOffset);
    // The page ends with the used part of the record, not with the capacity.
    finish_nuvpage(buffer, kRecordOffset + daof_used(record));
    return 0;
}

int KZ_spmakeTYPE2(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode) {
    if (image.x_res != image.y_res) return NUV_ERR_UNSUPPORTED;
    if (image.type != kTypeGray && image.type != kTypeColour) return NUV_ERR_ARGUMENT;
    if (!readable_page_image(image)) return NUV_ERR_ARGUMENT;
    // No page is given, so the grey or colour image is binarised on the way.
    return KZ_makeTYPE2(raster_of(image), nullptr, nullptr, area, buffer, capacity, language, mode);
}

}  // namespace nuv
