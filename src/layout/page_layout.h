// The layout engine as the page road uses it: work memory and table mode as the host's sub-options
// set them, and one call that analyses a page.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "layout/layout.h"

namespace nuv {

struct LayoutControl {
    uint32_t memory;    // bytes of work memory
    bool follows_page;  // large pages of low resolution get more
    TableMode table_mode;
    uint32_t support_bits;  // option bits that the engine supports
};
extern LayoutControl bsctrl;

/// Below 1 unit, each page gets what it needs.
int KZ_BSinit(int32_t units, TableMode table_mode);
/// Whether a table mode is on.
int KZ_BSiftblmode();
/// Whether the engine finds light text on a dark ground.
int KZ_BSrvtxtsupport();

/// Writes the block list of a 1-bit page, or of an area of it, into `record`. 0; -101 when there is
/// no room at all; -113 for another image type; -1005 when the page can't be analysed.
int KZ_spBSexec(const TBM& image, const AreaRect* area, uint8_t* record, uint32_t capacity);

}  // namespace nuv
