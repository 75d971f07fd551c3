// Colour-layer pages: the colours of a page reduced to a few groups. The heaviest group is the
// paper; each other one is a 1-bit mask painted in its colour, and later masks cover earlier ones.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Writes the layers of a gray or 24-bit page into a new analysis record. The page's pixels are
/// used up. A higher level gives fewer colours; a record longer than `size_limit` gets those of
/// higher levels (0: no limit). 0, -2 another kind of page, -100 no memory, -101 record full.
int makeDAOFtype3(uint8_t* record, uint32_t capacity, const RBM& page, uint32_t level,
                  uint32_t size_limit);

}  // namespace nuv
