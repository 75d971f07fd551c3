// Masks of the rulings of tables and frames.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "compact/compact.h"
#include "imageprep/specks.h"

namespace nuv {

/// Writes a black mask of each table's rulings, then paints them out of the colour page in white.
/// `text_image` may be null, and so may `text_specks`, the cleaner made for it. 0 or an error.
int extractFTableImages(uint8_t* record, uint32_t capacity, const RBM& colour, const RBM& page,
                        const RBM* text_image, const NrObj* text_specks, const CompMode& mode);

}  // namespace nuv
