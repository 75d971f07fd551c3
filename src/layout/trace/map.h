// The reduced page map, and the way back from its pixels to the page's.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

// White margin of the map: two columns on the left and right, one row above and below.
inline constexpr int kFirstColumn = 2;
inline constexpr int kFirstRow = 1;

/// Builds the map of the analysed area, its coordinate tables, and the scratch arrays pub_list1 to
/// pub_list4.
void make_reduced_map();

/// From map to page pixels, in place.
void bs_erect_conversion(ErectRect& rect);
void outline_conversion(RectBlock* block);
void v_outline_conversion(RectBlock* block);
/// The same for a whole section tree.
void all_axis_conversion(SectionBlock* section);

/// Page pixels that an area of the map covers. Not limited to the analysed area.
Rect page_rect(const Rect& area);
/// Draws the page pixels under an outline, a byte each, with a white pixel around: 1 is black. The
/// destination needs page_rect's width and height + 2. An area without runs gives a white image.
void Oimage_map(const RowRuns* runs, const Rect& area, int* width, int* height, uint8_t** out);

}  // namespace nuv::layout
