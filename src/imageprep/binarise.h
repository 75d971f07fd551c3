// Gray, colour and palette pages to 1-bit pages by a threshold found from the page itself.
#pragma once

#include "common/image.h"
#include "imageprep/binarise_pixels.h"
#include "imageprep/binarise_threshold.h"

namespace nuv {

// Function flags of nit_mode.
inline constexpr uint32_t kNitAtOrigin = 1;  // nit_binacore writes at the output's first pixel
inline constexpr uint32_t kNitAnswerThreshold = 2;  // nit_binacore answers its threshold, not 0
inline constexpr uint32_t kNitFindReversed = 4;     // look for light text on a dark ground
inline constexpr uint32_t kNitSmooth = 8;           // fill the gaps of the histogram

/// Binarises a whole image into `out`. 0, or -1 for another image type or rows that are too short.
/// On success the threshold is stored through `threshold` when given.
int KZ_nitbina(const TBM& image, uint8_t* out, int32_t out_bytes_per_line, int* threshold);

/// Sets how nit_core and nit_binacore work until the next call (KZ_nitbina sets its own way):
/// function flags, method (a ThresholdMethod as a number) and strength. A strength outside 0 to 16
/// stands for 1.5. 0, or -2 for an unknown method: then only the flags are set.
int nit_mode(uint32_t flags, int method, float strength);

/// The threshold of a histogram, which may be scaled and smoothed in place; 0 for an empty one.
int nit_core(Histogram& histogram);

/// Binarises an 8-bit or 24-bit window by its own threshold into the same place of a 1-bit page, or
/// with kNitAtOrigin into its top left corner.
/// With polarity 1 darker pixels become black, with 0 the others. With the NI method and
/// kNitFindReversed, light text on a dark ground inverts the polarity, and `reversed`, when given,
/// tells so by 1 or 0. Answers the threshold or 0, by kNitAnswerThreshold, or -1 for other depths.
int nit_binacore(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int bits,
                 int polarity, int* reversed);

}  // namespace nuv
