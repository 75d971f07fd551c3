// The analysis driver: one resolution, one bit a pixel, layout, and a language for each text block.
#include "front/analysis.h"

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/items.h"
#include "correction/correction.h"
#include "correction/second_pass.h"
#include "front/block_language.h"
#include "front/normalise.h"
#include "front/setup.h"
#include "layout/page_layout.h"
#include "nuv.h"

namespace nuv {
namespace {

/// Whether another text block lies over this one.
bool check_overlap(const uint8_t* record, const uint8_t* entry) {
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        const uint8_t* other = daof_entry(record, i);
        // The entry is told from the others by its address, so it must point into this record and
        // not be a copy.
        if (other != entry && is_text_kind(entry_kind(other)) &&
            overlap(entry_rect(other), entry_rect(entry)))
            return true;
    }
    return false;
}

/// Binarises the page block by block and keeps the block list that this needs.
int analyse_by_blocks(PageImage& page, const AreaRect* area, uint8_t* record, uint32_t capacity) {
    // The second pass takes 1-bit, gray and colour pages only, so a palette page is binarised as a
    // whole first.
    if (page.record.type == kTypePalette4 || page.record.type == kTypePalette8) {
        PageImage bilevel;
        if (const int failed = KZ_TBMbinarize(page.record, &bilevel, nullptr)) return failed;
        page = std::move(bilevel);
    }
    if (bits_per_pixel(page.record.type) == 0) return NUV_ERR_ARGUMENT;

    TBM cleaned = page.record;
    cleaned.type = kTypeBilevel;
    cleaned.bytes_per_line = static_cast<int32_t>(aligned_row_bytes(cleaned.width, 1));
    // The buffer passes to `result`, which owns it on every way out; a failed allocation shows as
    // an empty image.
    cleaned.data = new_bytes(pixel_bytes(cleaned)).release();
    PageImage result = PageImage::adopt(cleaned);
    if (result.empty()) return NUV_ERR_MEMORY;
    if (KZ_spxbinaDAOFcore(page.record, area, pixels(cleaned), cleaned.bytes_per_line, record,
                           capacity) != 0)
        return NUV_ERR_UNSUPPORTED;
    // The source must live until the second pass has read it. From here on the page is the
    // block-wise binarised one, and the languages are detected on that.
    page = std::move(result);
    return KZ_splangDetect(page.record, record, capacity);
}

int analyse_whole(PageImage& page, const AreaRect* area, uint8_t* record, uint32_t capacity,
                  uint32_t processing, int* status) {
    if (page.record.type != kTypeBilevel) {
        PageImage bilevel;
        if (const int failed = KZ_TBMbinarize(page.record, &bilevel, status)) return failed;
        page = std::move(bilevel);
    }
    // Inverting writes into the pixels. A page that came in as 1-bit may still be borrowed from
    // the caller, and then it is left as it is.
    const bool invert_reversed = (processing & kProcessReversed) && page.owned();
    return KZ_spmakeBSOF(page.record, area, record, capacity, invert_reversed);
}

}  // namespace

// Finds the blocks, settles the reversed ones and then detects languages. With `invert_reversed`
// the pixels behind `image` are changed although the reference is const, so they must be writable.
int KZ_spmakeBSOF(const TBM& image, const AreaRect* area, uint8_t* record, uint32_t capacity,
                  bool invert_reversed) {
    if (const int failed = KZ_spBSexec(image, area, record, capacity)) return failed;
    for (uint32_t i = 0; i < daof_entry_count(record); i++) {
        uint8_t* entry = daof_entry(record, i);
        put_u16(entry + 30, 0);
        if (!invert_reversed || !is_text_kind(entry_kind(entry)) || !entry_reversed(entry))
            continue;
        // Inverting a rectangle would also flip the part of another text block inside it, so an
        // overlapped block is turned into a picture block instead. Kinds are read afresh for each
        // entry, so later checks see this change.
        if (check_overlap(record, entry)) {
            constexpr uint8_t kWasText = 224;
            text2picblock(entry);
            entry[45] = kWasText;
        } else {
            const AreaRect r = entry_rect(entry);
            KRJlib_ReverseBWRect(image, r.x, r.y, r.width, r.height);
        }
    }
    // Comes after the inversion, so that inverted blocks are read in their new colours.
    return KZ_splangDetect(image, record, capacity);
}

// `work` receives the binarised page only on success; after a failure it stays empty and `status`
// stays 0.
int KZ_spbinaDAOF(const TBM& image, PageImage* work, const AreaRect* area, uint8_t* record,
                  uint32_t capacity, uint32_t processing, int* status) {
    int threshold = 0;
    if (status) *status = 0;
    work->reset();
    PageImage page = PageImage::borrow(image);
    // A copy, because commonproc gets a pointer it can write through, and the caller's area is
    // const.
    AreaRect own_area = area ? *area : AreaRect{};
    AreaRect* const page_area = area ? &own_area : nullptr;

    int working;
    int result = commonproc(page, page_area, processing, &threshold, &working);
    if (result != 0) return result;
    // Kept before both are overwritten: the analysis works with a single resolution for the two
    // directions.
    const int32_t x_res = page.record.x_res, y_res = page.record.y_res;
    page.record.x_res = page.record.y_res = working;

    result = processing & kProcessSecondPass
                 ? analyse_by_blocks(page, page_area, record, capacity)
                 : analyse_whole(page, page_area, record, capacity, processing, &threshold);
    if (result != 0) return result;
    // For a page of, say, 200 by 100 dpi the record would otherwise carry the working resolution,
    // so the two saved values are written back into its header.
    if (image.x_res != image.y_res) {
        put_u16(record + 10, static_cast<uint32_t>(x_res));
        put_u16(record + 14, static_cast<uint32_t>(y_res));
    }
    *work = std::move(page);
    if (status) *status = threshold;
    return 0;
}

int KZ_spDocDetect(const TBM& image, int32_t* direction, double* skew, uint32_t processing) {
    if (!direction && !skew) return 0;
    // Cleared before anything can fail, so an early return leaves direction 0 and skew 0.
    if (direction) *direction = 0;
    if (skew) *skew = 0.0;

    PageImage page = PageImage::borrow(image);
    // commonproc needs somewhere to put its status; it isn't passed on from here.
    int status, working;
    if (const int failed = commonproc(page, nullptr, processing, &status, &working)) return failed;
    page.record.x_res = page.record.y_res = working;
    const uint32_t flags =
        processing & kProcessBinarise ? kDropSmallSkew | kBinariseFirst : kDropSmallSkew;
    return KZ_TBMDocDetect(page.record, direction, skew, flags);
}

}  // namespace nuv
