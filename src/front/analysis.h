// From a page to its analysis record: normalise the resolution, binarise, analyse, recognise.
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

/// Layout and language labels of a page into `record`. `work` gets the 1-bit image that was
/// analysed, borrowed when it is the page's own pixels.
int KZ_spbinaDAOF(const TBM& image, PageImage* work, const AreaRect* area, uint8_t* record,
                  uint32_t capacity, uint32_t processing, int* status);
/// Recognises the text blocks of a record and appends what was read.
int KZ_makeOCROF(uint8_t* record, uint32_t capacity, const OcrImage& image, uint32_t language);
/// The same for a 1-bit page with one resolution on both axes.
int KZ_spmakeOCROF(uint8_t* record, uint32_t capacity, const TBM& work, uint32_t language);
/// Page direction in degrees and skew in radians. 101 and 102: skew not decided; 103: direction
/// not.
int KZ_spDocDetect(const TBM& image, int32_t* direction, double* skew, uint32_t processing);

}  // namespace nuv
