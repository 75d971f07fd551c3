// How much the text lines of a block slant, and into how many strips to cut it for that.
#pragma once

#include "segment/segment.h"

namespace nuv {

struct Slant {
    int strips;  // 1 to 8
    int slant;   // over a distance d along the lines they move d * slant / 1138 pixels across
};

/// Bytes of scratch memory that the measurement takes at a resolution.
constexpr size_t ocrKeishaWorkSize(int dpi) {
    return static_cast<size_t>(int64_t{dpi} / 5 * 3 / 16 * 6);
}

/// `scratch` has to be zero, and is so again afterwards.
Slant ocrKeishaDivision(const OcrImage& image, const AreaRect& block, bool vertical,
                        const SegWork& scratch);

}  // namespace nuv
