// Settings of the layout engine, and its call for a page.
#include "layout/page_layout.h"

#include <algorithm>

#include "common/daof.h"
#include "layout/layout.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr int32_t kMaxUnits = 512;

// Where the caller's buffer has room for the work memory too, the block list may take this much.
constexpr uint32_t kRecordLimit = 1 << 20;

}  // namespace

LayoutControl bsctrl;

int KZ_BSinit(int32_t units, TableMode table_mode) {
    const uint32_t memory = units < 1
                                ? nuvBS_defaultmemsize()
                                : static_cast<uint32_t>(std::min(units, kMaxUnits)) * kWorkUnit;
    bsctrl = {memory, table_mode, nuvBS_supportoption()};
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
    return nuvBS_exec(image, area, record, capacity, bsctrl.memory, bsctrl.table_mode) == 0
               ? 0
               : NUV_ERR_UNSUPPORTED;
}

}  // namespace nuv
