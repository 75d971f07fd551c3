// Western or East Asian: the label of each text block of a page.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

inline constexpr uint8_t kLabelWestern = 1;
inline constexpr uint8_t kLabelEastAsian = 2;

/// Writes a label into byte 36 of every text, title and caption entry of an analysis record. 1, or
/// -1 when a block could not be examined: then every label is East Asian. Also -1, without labels,
/// for an image that is none or whose rows or columns are above 32767 pixels.
int EJ_SetLangAll(const OcrImage& image, uint8_t* record);

}  // namespace nuv
