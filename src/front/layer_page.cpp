// Pages of type 3: the colour layers of the page, and its recognised text in a record of its own.
#include "compact/layers.h"
#include "compact/raster.h"
#include "front/analysis.h"
#include "front/nuvpage_builder.h"
#include "front/page_makers.h"
#include "nuv.h"
#include "ocr/recognition.h"

namespace nuv {
namespace {

constexpr uint32_t kFirstRecord = first_object_offset(2);

/// Appends the record with the recognised text. A page that can't be analysed does without one.
int add_text(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
             uint32_t language, const ModeTable& mode, uint32_t* total) {
    uint8_t* record = buffer + *total;
    const uint32_t room = capacity - *total;
    PageImage work;
    if (KZ_spbinaDAOF(image, &work, area, record, room, mode[kModeProcessing], nullptr) != 0)
        return 0;
    if (const int failed = KZ_spmakeOCROF(record, room, work.record, language)) return failed;
    set_nuvpage_entry(buffer, 1, kEntryOcrRecord, kObjectDaof, *total);
    *total += daof_used(record);
    return 0;
}

}  // namespace

int KZ_spmakeTYPE3(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode) {
    if (image.x_res != image.y_res) return NUV_ERR_UNSUPPORTED;
    if (image.type != kTypeGray && image.type != kTypeColour) return NUV_ERR_UNSUPPORTED;
    // The masks in the page must begin at even addresses.
    if (!readable_page_image(image) || reinterpret_cast<uintptr_t>(buffer) % 2 != 0)
        return NUV_ERR_ARGUMENT;
    capacity &= ~3u;
    if (capacity <= kFirstRecord) return NUV_ERR_BUFFER;

    begin_nuvpage(buffer, 3, 2);
    uint32_t total = kFirstRecord;
    if (!(language & kNoOcr))
        if (const int failed = add_text(image, area, buffer, capacity, language, mode, &total))
            return failed;

    const int result =
        makeDAOFtype3(buffer + total, capacity - total, raster_of(image), mode[kModeLevel], 0);
    if (result != 0) return result;
    set_nuvpage_entry(buffer, 0, kEntryRecord, kObjectDaof, total);
    finish_nuvpage(buffer, total + daof_used(buffer + total));
    return 0;
}

}  // namespace nuv
