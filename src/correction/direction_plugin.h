// The plug-in that tells which way up a page lies.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Asks the loaded plug-in for the direction of a 1-bit page. 0 with 0, 90, 180 or 270; 103 when it
/// can't decide and -104 or -110 when it fails, with direction 0; -1 when none is loaded.
int GetDOCDir(const TBM& page, int32_t* direction);

}  // namespace nuv
