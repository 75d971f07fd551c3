// The colours of a page's text.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "compact/judge.h"

namespace nuv {

/// Decides for every text block whether it stays text, in one colour or several, or becomes a
/// picture. Clears in the 1-bit page what is no text. 0, -1010 or -101: the record is full.
int KZ_colorizeDAOF(uint8_t* record, uint32_t capacity, const RBM& colour, const RBM& page,
                    uint8_t* segments);

// What nuvmccGetColors answers.
inline constexpr int kOneColour = 1, kSeveralColours = 2, kPictureColours = 3;
/// Finds the text colours of a judged block and numbers its pieces by colour. Or -1010.
int nuvmccGetColors(MccObj& block);

}  // namespace nuv
