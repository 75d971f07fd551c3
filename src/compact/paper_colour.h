// The colour of the paper around text, and text painted out in it.
//
// The colour page has the 1-bit page's resolution or half of it; at any other nothing happens.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Measures the paper colour of a block with this many text pieces into its entry. 0, or -1 when no
/// pixel is far enough from black ones.
int nuvcGetBGColorAround(const RBM& colour, const RBM& page, uint8_t* entry, int pieces);

/// Paints the pixels on and beside black ones of the block in its paper colour.
void KZ_smzmask_with(const RBM& colour, const RBM& page, const uint8_t* entry);

}  // namespace nuv
