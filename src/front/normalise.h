// A page at one resolution, as a 1-bit image: what analysis and detection work on.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Brings a page to one resolution, which becomes `working`; may clean a 1-bit page of specks and
/// halve it, and binarise another, as the processing bits ask. The area follows the pixels. The
/// image's own resolution words then say what each axis is reported as. -1005 for resolutions that
/// can't be brought together.
int commonproc(PageImage& image, AreaRect* area, uint32_t processing, int* status, int* working);

/// Binarises a page into a new image. `status` gets the threshold. -100 or -1.
int KZ_TBMbinarize(const TBM& image, PageImage* result, int* status);

}  // namespace nuv
