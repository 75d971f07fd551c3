// From a page to its analysis record: normalise the resolution, binarise, analyse.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Layout and language labels of a page into `record`. `work` gets the 1-bit image that was
/// analysed, borrowed when it is the page's own pixels; `status`, when given, the threshold that a
/// whole page was binarised by, else 0.
int KZ_spbinaDAOF(const TBM& image, PageImage* work, const AreaRect* area, uint8_t* record,
                  uint32_t capacity, uint32_t processing, int* status);
/// Layout and language labels of a 1-bit page with one resolution. Light text on a dark ground is
/// inverted in the image where that is allowed.
int KZ_spmakeBSOF(const TBM& image, const AreaRect* area, uint8_t* record, uint32_t capacity,
                  bool invert_reversed);

// The two halves of NUVD_spcreateDAOF, as single calls.

/// Layout and language labels of an image, and the 1-bit image to recognise from.
int NUVD_spcreateBSOF(const TBM* image, const AreaRect* area, void* buffer, uint32_t capacity,
                      PageImage* work);
/// Adds the recognised text to such a record.
int NUVD_spmakeOCROFtoDAOF(void* record, uint32_t capacity, const TBM* work);

/// Page direction in degrees and skew in radians. 101 and 102: skew not decided; 103: direction
/// not.
int KZ_spDocDetect(const TBM& image, int32_t* direction, double* skew, uint32_t processing);

}  // namespace nuv
