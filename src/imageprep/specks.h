// Cleans 1-bit images of specks and ragged edges.
#pragma once

#include <memory>

#include "common/image.h"

namespace nuv {

/// Work rows for cleaning rectangles of one image and of copies of it, up to four times as wide.
struct NrObj {
    uint8_t* data;  // the image it was made for
    int32_t bytes_per_line;
    size_t row_words;
    std::unique_ptr<uint64_t[]> rows;
};

/// Null when there is no memory.
std::unique_ptr<NrObj> kznrInitObj(const RBM& image);
std::unique_ptr<NrObj> kznrspInitObj(const TBM& image);

/// Cleans a rectangle in place, widened to whole bytes of its rows. The pixels on the border of the
/// widened rectangle keep their values. Does nothing for a null object or a wider rectangle.
void kznrNRinBlock(const NrObj* object, const AreaRect& area);
/// The same in another image.
void kznrNRinBlockImg(const NrObj* object, uint8_t* data, int32_t bytes_per_line,
                      const AreaRect& area);

/// Cleans a whole 1-bit page. 0, -104 for another type, -100 when there is no memory.
int KZ_spNReduction(const TBM& image);

}  // namespace nuv
