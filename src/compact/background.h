// The background of a compact page, and the resampler that halves pages.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "compact/compact.h"

namespace nuv {

/// Appends the colour page to the record's first entry, which becomes the whole page's.
int setBackGroundImage(uint8_t* record, uint32_t capacity, const RBM& colour, const CompMode& mode);

/// Resamples a gray or 24-bit page to a lower resolution. A 24-bit page may be halved in its own
/// pixels; else `own` gets the new ones. 0, -1 no memory, -2 bad resolution, -104 another kind.
int KZ_linearzoom(const RBM& source, RBM* result, ByteBlock* own, int resolution, bool in_place);
int KZ_TBMlinearzoom(const TBM& source, TBM* result, ByteBlock* own, int resolution, bool in_place);

}  // namespace nuv
