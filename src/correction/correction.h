// Detecting and correcting a page's direction and skew.
//
// Here positive skew is content turned clockwise, in radians; directions are 0, 90, 180 or 270.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Loads the direction detector that the options ask for.
int KZ_PPROCopen(uint32_t language, uint32_t language2, uint32_t options, int table_mode);
int KZ_PPROCclose();
/// Turns and straightens a page into a new image (destination->data from malloc; null on failure).
int KZ_TBMcorrect(const TBM* source, TBM* destination, double skew, int direction, int smooth);
/// Skew and direction of a clean 1-bit page, each unless null. `skew` brings an earlier
/// measurement, and the smaller of the two counts. When the clean page can't be measured and its
/// lines don't confirm the earlier measurement, the page before it was cleaned may tell, if given.
/// To find the direction the page is straightened, in place or in a copy.
int DocDetect(const TBM& page, double* skew, int32_t* direction, bool in_place,
              const TBM* uncleaned = nullptr);

// Flags of KZ_TBMDocDetect.
inline constexpr uint32_t kDropSmallSkew = 1;  // below 0.1 degree
inline constexpr uint32_t kBinariseFirst = 2;  // gray and colour pages, as a whole
/// The same for a page of any type, which is binarised and cleaned first.
int KZ_TBMDocDetect(const TBM& image, int32_t* direction, double* skew, uint32_t flags);

}  // namespace nuv
