// Work memory and table mode of the layout engine.
#include "front/layout_settings.h"

#include <algorithm>

namespace nuv {

namespace {

// A unit is 64 KiB, so the cap is 32 MiB and the product in KZ_BSinit fits easily in 32 bits.
constexpr int32_t kMaxUnits = 512;
constexpr uint32_t kUnitBytes = 65536;
constexpr uint32_t kDefaultBytes = 128 * kUnitBytes;

// Engine options.
constexpr uint32_t kTableMode1 = 1 << 1;
constexpr uint32_t kTableMode2 = 1 << 2;
constexpr uint32_t kSupported = kTableMode1 | kTableMode2;

uint32_t table_option(int32_t table_mode) {
    switch (table_mode) {
        case 1:
            return kTableMode1;
        case 2:
            return kTableMode2;
        default:
            return 0;
    }
}

}  // namespace

LayoutControl bsctrl;

int KZ_BSinit(int32_t units, int32_t table_mode) {
    // Zero or negative units mean 128 units, which is 8 MiB. A request for 600 is cut to 512
    // units.
    const uint32_t memory =
        units < 1 ? kDefaultBytes : static_cast<uint32_t>(std::min(units, kMaxUnits)) * kUnitBytes;
    bsctrl = {memory, table_option(table_mode), kSupported};
    return 0;
}

// Modes other than 1 and 2 became 0 in table_option, so they answer no here.
int KZ_BSiftblmode() {
    return bsctrl.table_bits != 0;
}

}  // namespace nuv
