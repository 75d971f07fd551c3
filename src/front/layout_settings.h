// Work memory and table mode of the layout engine, as the host's sub-options set them.
#pragma once

#include <cstdint>

namespace nuv {

struct LayoutControl {
    uint32_t memory;        // bytes of work memory
    uint32_t table_bits;    // engine option: 2 table mode 1, 4 table mode 2, 0 none
    uint32_t support_bits;  // option bits that the engine supports
};
extern LayoutControl bsctrl;

int KZ_BSinit(int32_t units, int32_t table_mode);
int KZ_BSiftblmode();

}  // namespace nuv
