// Text masks: a block's black pixels as 1-bit images, each painted in one colour.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "compact/compact.h"

namespace nuv {

/// Writes the masks of one block, which then counts as masked. A failure leaves the record as it
/// was, and the block's text in the background.
int setTextImage(uint8_t* record, uint32_t capacity, uint8_t* segments, const RBM& page,
                 uint8_t* entry, const CompMode& mode);

/// Writes one mask for this block and all later ones of its colour.
int setGroupTextImage(uint8_t* record, uint32_t capacity, uint8_t* segments, const RBM& page,
                      uint8_t* entry, const CompMode& mode);

}  // namespace nuv
