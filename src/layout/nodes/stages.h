// Calls that go down the order of the folders. All others go up.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// blocks/: moves the text children of a container back to its parent.
void text_recover(RectBlock* parent, RectBlock* container, uint8_t** map);
/// blocks/: the same by the character size of the whole page; specks stay in the container.
void big_text_recover(RectBlock* parent, RectBlock* container, uint8_t** map);
/// lines/: decides the writing direction of a whole page whose type is automatic.
int direction_test(RectBlock* root, int total);
/// sections/: moves a box that frames a text section's other blocks out of it; the number moved.
/// The means are in hundredths of a pixel.
int rm_bbox_from_bulk_textsec(int by_width, SectionBlock* section, int mean_width100,
                              int mean_height100, SectionBlock* parent);

}  // namespace nuv::layout
