// From pixels to the 8 x 8 sample blocks of one MCU: colour conversion, subsampling, and the
// extension of an image that ends inside the MCU.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "jpeg/codec.h"

namespace nuv {

enum class Subsampling { top_left, mean };
enum class PixelConversion {
    none,          // component k is byte k
    reversed,      // component k is byte 2 - k
    to_luminance,  // blue, green, red to Y, Cb, Cr
};

class McuSampler {
  public:
    McuSampler(const JpegHandle& frame, const JpegRect& rect, int lines, PixelConversion conversion,
               Subsampling subsampling);

    /// The MCU whose top-left pixel is (x, y): all blocks of the first component, then those of the
    /// next. Samples are level-shifted: -128 to 128. MCUs are read row by row, from left to right.
    void read(int x, int y, int16_t* blocks);

  private:
    struct Plane {
        const int16_t* samples;  // of a row of MCUs
        int h, v;                // blocks across and down
        int h_step, v_step;      // pixels that make a sample, across and down
    };

    void convert_row(int y);
    bool read_whole_block(const Plane& plane, int column, int row, int16_t* block) const;
    void read_block(const Plane& plane, int column, int row, int16_t* block) const;
    int sample(const Plane& plane, int x, int y) const;

    JpegRect rect_;
    int lines_;
    PixelConversion conversion_;
    Subsampling subsampling_;
    int mcu_width_, mcu_height_;
    int row_width_;  // of all MCUs of a row; these are converted together
    size_t plane_size_;
    int mcu_x_ = 0;                           // the left edge of the MCU
    int valid_width_ = 0, valid_height_ = 0;  // the part of the MCU inside the image
    std::vector<int16_t> samples_;            // of a row of MCUs: one plane for each component
    std::vector<Plane> planes_;
};

}  // namespace nuv
