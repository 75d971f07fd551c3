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
/// A block of Latin and East Asian paragraphs becomes several, as far as the capacity allows.
int EJ_SetLangAll(const OcrImage& image, uint8_t* record, uint32_t capacity);

/// Gives all these entries one label. 1.
int EJ_SetLangInto(uint8_t* record, uint8_t label);

inline constexpr int kVerticalUntested = 32;
inline constexpr int kNotExamined = INT32_MIN;

// The script of one block, numbered as its verdict is (script.h) and not as the labels are.
inline constexpr int kBlockEastAsian = 1, kBlockWestern = 2, kBlockWithoutText = 3;

/// The script of one block; East Asian when undecided, -1 when it could not be examined, and
/// kVerticalUntested for direction 2. Direction 0 is horizontal, any other vertical.
int EJ_Detect(const OcrImage& image, const AreaRect& area, int direction);

/// Finds the Latin characters of a block, whichever way up it stands. `count` brings the room in
/// `boxes` and returns the number of boxes. Lines before the first usual one are cut off the area.
/// Returns the block's verdict as one number (script.h), -1 when the block could not be examined,
/// or kNotExamined for an image or an area that is none.
int EJ_Detect_dirfind(const OcrImage& image, AreaRect* area, int direction, AreaRect* boxes,
                      int* count);

}  // namespace nuv
