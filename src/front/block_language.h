// The OCR language of each text block.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Writes the code of the engine that is to read it into every text entry of a record. -104 when
/// blocks must be told apart and the image is not 1-bit with equal resolutions.
int KZ_splangDetect(const TBM& image, uint8_t* record, uint32_t capacity);
/// The same for an image that is known to be right.
int KZ_langDetect(const TBM& image, uint8_t* record, uint32_t capacity);

}  // namespace nuv
