// The masks in an analysis record, painted again.
#pragma once

#include <cstdint>
#include <functional>

namespace nuv::test {

/// Calls paint(x, y, colour) for every pixel of the page that the masks of the blocks paint, in the
/// order of the record. The colour is 0xRRGGBB.
void paint_masks(const uint8_t* record, const std::function<void(int x, int y, int colour)>& paint);

}  // namespace nuv::test
