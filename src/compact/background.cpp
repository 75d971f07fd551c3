// The background of a compact page: the colour page, from which text and rulings have been painted
// out, as one JPEG on the record's first entry.
#include "compact/background.h"

#include "compact/items.h"
#include "compact/raster.h"
#include "nuv.h"

namespace nuv {

namespace {

constexpr int kNoPageEntry = -399;
constexpr int kNotHalved = -395;
constexpr uint16_t kPageId = 1;

}  // namespace

int setBackGroundImage(uint8_t* record, uint32_t capacity, const RBM& colour,
                       const CompMode& mode) {
    uint8_t* page = daof_entry(record, 0);
    if (get_u16(page) != kPageId && entry_kind(page) != kBlockGround) return kNoPageEntry;
    if (colour.kind != kKindGray && colour.kind != kKindColour) return NUV_ERR_ARGUMENT;
    const TBM whole = page_of(colour);

    // Of a page that was analysed only in part, the entry has that area; but it places the image.
    set_entry_rect(page, {0, 0, get_u16(record + 6), get_u16(record + 8)});

    ChainedItem item(record, capacity, page);
    if (!item.header()) return NUV_ERR_BUFFER;
    TBM image = whole;
    ByteBlock halved;
    const int resolution = get_u16(record + 10);
    // The driver may have halved the page already.
    if (mode.halve_background && colour.resolution == resolution) {
        const int status = KZ_TBMlinearzoom(whole, &image, &halved, resolution >> 1, true);
        if (status != 0) return status == -1 ? kComposeNoMemory : kNotHalved;
    }
    const int status =
        mode.background_type == kLayerRaw
            ? addImageRaw()
            : addImageJPEG(record, capacity, item.header(), image, mode.background_quality);
    if (status == 0) item.keep();
    return status;
}

}  // namespace nuv
