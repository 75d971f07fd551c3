// The colour of the paper around text, and text painted out in it.
//
// The colour page has the 1-bit page's resolution or half of it; at any other nothing happens.
#pragma once

#include <cstdint>

#include "common/bitrect.h"
#include "common/image.h"
#include "compact/items.h"

namespace nuv {

/// Measures the paper colour of a block with this many text pieces into its entry. 0, or -1 when no
/// pixel is far enough from black ones.
int nuvcGetBGColorAround(const RBM& colour, const RBM& page, uint8_t* entry, int pieces);
/// The same with a colour page as a TBM: gray, or 24 bits in any order. -1 for other types.
int nuvcTBMGetBGColorAround(const TBM& colour, const RBM& page, uint8_t* entry, int pieces);

/// Paints the pixels on and beside black ones of the block in its paper colour.
void KZ_smzmask_with(const RBM& colour, const RBM& page, const uint8_t* entry);
void KZ_TBMsmzmask_with(const TBM& colour, const RBM& page, const uint8_t* entry);

/// Where a cut-out of a page lies, and the page's size.
struct PageCut {
    CutOrigin origin;
    int page_width, page_height;
};
/// The same in a rectangle of the page and any colour, after the black pixels of a cut-out.
void paint_out(const RBM& colour, const RBM& cut_out, const PageCut& cut, const AreaRect& area,
               Rgb paint);

}  // namespace nuv
