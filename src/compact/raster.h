// Raster records from page images and back, and their 1-bit rectangles: made, copied and cleared.
#pragma once

#include "common/bitrect.h"
#include "common/image.h"

namespace nuv {

/// Over the pixels of a 1-bit, gray or 24-bit page with one resolution.
inline RBM raster_of(const TBM& image) {
    const uint32_t kind = image.type == kTypeBilevel ? kKindBilevel
                          : image.type == kTypeGray  ? kKindGray
                                                     : kKindColour;
    return {pixels(image), image.bytes_per_line, image.width, image.height, image.x_res, kind};
}
inline TBM page_of(const RBM& raster) {
    TBM image = bilevel_tbm(ocr_image(raster));
    if (raster.kind == kKindGray) image.type = kTypeGray;
    if (raster.kind == kKindColour) image.type = kTypeColour;
    return image;
}

/// A raster with pixels of its own; without any (`pixels` is null) when there was no memory.
struct OwnRaster {
    RBM raster{};
    ByteBlock pixels;
    CutOrigin origin;  // where it lies on the page it was cut from
};

/// Cleared; 1, 8, 24 or 32 bits a pixel, other values give none.
inline OwnRaster rbm_create(int width, int height, int bits, int resolution) {
    const uint32_t kind = bits == 1 ? 1 : bits == 8 ? 2 : bits == 24 ? 3 : bits == 32 ? 4 : 0;
    OwnRaster made;
    if (kind == 0 || width < 1 || height < 1) return made;
    const size_t row = aligned_row_bytes(width, bits);
    made.pixels = new_bytes(row * static_cast<size_t>(height));
    made.raster = {made.pixels.get(), static_cast<int32_t>(row), width, height, resolution, kind};
    return made;
}

inline void rbm_erasearea(const RBM& image, const AreaRect& r) {
    KRJlib_ClearBWRect(bilevel_tbm(ocr_image(image)), r.x, r.y, r.width, r.height);
}

/// Copies a rectangle of the page into a cut-out at `origin`, to the same place of the page.
inline void rbm_copyblock(const RBM& page, const RBM& cut, const AreaRect& r, CutOrigin origin) {
    KRJlib_CopyBWRect(bilevel_tbm(ocr_image(page)), cut.data, cut.bytes_per_line, r.x, r.y, r.width,
                      r.height, origin);
}

/// Columns that a cut-out of whole bytes has when it holds the columns x to x + width - 1.
constexpr int cut_width(int x, int width) {
    return ((x + width - 1) / 8 - x / 8 + 1) * 8;
}

/// A cut-out that holds only the pixels of the rectangle, at its place. It begins at a whole byte;
/// from an image of `scale` times the page's resolution, at a whole byte of the page.
inline OwnRaster rbm_duplicate(const RBM& page, const AreaRect& r, int scale = 1) {
    if (r.width < 1 || r.height < 1) return {};
    const int left = r.x / (8 * scale) * (8 * scale);
    OwnRaster cut = rbm_create(cut_width(left, r.x - left + r.width), r.height, 1, page.resolution);
    cut.origin = {left, r.y};
    if (cut.pixels) rbm_copyblock(page, cut.raster, r, cut.origin);
    return cut;
}

}  // namespace nuv
