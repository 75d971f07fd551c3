// Decodes the coefficients of one block from the scan's data.
//
// Blocks are in natural order. The sequential decoder fills a cleared block with dequantised
// values; the progressive ones add what their scan brings to a block of the coefficient store.
#pragma once

#include <cstdint>

#include "jpeg/codec.h"
#include "jpeg/entropy_reader.h"

namespace nuv {

/// A DC difference. 0x80001801 for bits that no code covers, 0xC0000302 when the data ran out.
JpegStatus jpgReadGetSpatialDifference(EntropyReader& bits, const HuffTableRecord& dc,
                                       int32_t* difference);

/// A block of a sequential scan, multiplied by `quantisation` (zigzag order). `last_zigzag` is the
/// position of the last coefficient found.
JpegStatus jpgReadGetCoefficient(EntropyReader& bits, JpegComponent& component,
                                 const uint32_t* quantisation, int16_t* block, int* last_zigzag);

/// The band of coefficients and the bit that a progressive scan brings.
struct ProgressiveBand {
    int first, last;  // zigzag positions
    int low_bit;
};

JpegStatus jpgReadGetProgressiveDCBaseCoefficient(EntropyReader& bits, JpegComponent& component,
                                                  const ProgressiveBand& band, int16_t* block);
void jpgReadGetProgressiveDCDiffCoefficient(EntropyReader& bits, const ProgressiveBand& band,
                                            int16_t* block);
/// `run` counts the blocks that follow without new coefficients.
JpegStatus jpgReadGetProgressiveACBaseCoefficient(EntropyReader& bits, const HuffTableRecord& ac,
                                                  const ProgressiveBand& band, uint32_t* run,
                                                  int16_t* block);
JpegStatus jpgReadGetProgressiveACDiffCoefficient(EntropyReader& bits, const HuffTableRecord& ac,
                                                  const ProgressiveBand& band, uint32_t* run,
                                                  int16_t* block);

}  // namespace nuv
