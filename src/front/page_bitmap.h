// The image object of a type-0 page: its header, then the pixels raw or compressed.
#pragma once

#include <cstdint>

#include "common/daof.h"
#include "common/image.h"
#include "front/setup.h"

namespace nuv {

/// The bitmap being built. `size` counts header, palette and pixels written so far; `room` is what
/// the page buffer has from the bitmap's first byte on.
struct PageBitmap {
    uint8_t* bytes;
    uint32_t size;
    uint32_t room;
};

/// The compression set (mode word 7) as far as it can serve an image: readers refuse JPEG images
/// with a side over 65,500 pixels.
uint32_t compression_for(const TBM& image, uint32_t set);

/// Whether KZ_spmakeTYPE0 leaves red and blue of the image's own pixels exchanged.
bool type0_exchanges_colours(const TBM& image, const ModeTable& mode);

/// The header carries one resolution, or two behind it when they differ.
uint32_t bitmap_header_size(const TBM& image);
/// Writes the header for an image; the caller has checked that there is room for it.
PageBitmap begin_bitmap(uint8_t* bytes, uint32_t room, const TBM& image, uint32_t bits,
                        uint32_t compression);
/// Stores the pixels in the smallest of the ways that the compression set allows.
int store_pixels(PageBitmap& bitmap, const TBM& image, const ModeTable& mode);
/// Writes the final size and clears the filler behind it. Returns the size with filler.
uint32_t finish_bitmap(PageBitmap& bitmap);

}  // namespace nuv
