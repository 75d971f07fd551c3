// Settings of the layout engine, and its call for a page.
#include "layout/page_layout.h"

#include <algorithm>

#include "common/daof.h"
#include "layout/layout.h"
#include "nuv.h"

namespace nuv {

LayoutControl bsctrl;

namespace {

constexpr int32_t kMaxUnits = 512;

// Where the caller's buffer has room for the work memory too, the block list may take this much.
constexpr uint32_t kRecordLimit = 1 << 20;

/// A page of low resolution isn't reduced before its analysis. It may be a large scan whose
/// resolution is stated wrongly, and then takes more than usual.
uint32_t work_memory(const TBM& image) {
    constexpr int kReducedFrom = 150;  // dpi
    if (!bsctrl.follows_page || image.x_res >= kReducedFrom) return bsctrl.memory;
    const int64_t pixels = int64_t{image.width} * image.height;
    return static_cast<uint32_t>(
        std::clamp<int64_t>(bsctrl.memory + pixels, bsctrl.memory, kMaxUnits * kWorkUnit));
}

}  // namespace

int KZ_BSinit(int32_t units, TableMode table_mode) {
    const bool follows_page = units < 1;
    const uint32_t memory = follows_page
                                ? nuvBS_defaultmemsize()
                                : static_cast<uint32_t>(std::min(units, kMaxUnits)) * kWorkUnit;
    bsctrl = {memory, follows_page, table_mode, nuvBS_supportoption()};
    return 0;
}

int KZ_BSiftblmode() {
    return bsctrl.table_mode != kNoTableMode;
}

int KZ_BSrvtxtsupport() {
    return static_cast<int>(bsctrl.support_bits & 1);
}

int KZ_spBSexec(const TBM& image, const AreaRect* area, uint8_t* record, uint32_t capacity) {
    if (capacity <= kDaofHeaderSize) return NUV_ERR_BUFFER;
    if (image.type != kTypeBilevel) return NUV_ERR_NOT_BILEVEL;
    if (capacity > bsctrl.memory + kRecordLimit) capacity = kRecordLimit;
    return nuvBS_exec(image, area, record, capacity, work_memory(image), bsctrl.table_mode) == 0
               ? 0
               : NUV_ERR_UNSUPPORTED;
}

}  // namespace nuv
