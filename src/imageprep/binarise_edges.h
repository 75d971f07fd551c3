// Edge images: where a page's brightness changes sharply. Light text on a dark ground shows up in
// them as text does, although binarising the whole page loses it.
#pragma once

#include "common/image.h"

namespace nuv {

/// Makes the edge image of a 1-bit, gray or 24-bit page. 0, or -104 for another type or rows that
/// are too short.
int KZ_spMakeEdge(const TBM& image, uint8_t* out, int32_t out_bytes_per_line);

}  // namespace nuv
