// An A4 page to measure on, as a scanner would deliver it.
#pragma once

#include <cstdint>
#include <vector>

namespace nuv::bench {

struct Page {
    int32_t width, height;
    std::vector<uint8_t> gray;     // one byte a pixel, no filler
    std::vector<uint8_t> bilevel;  // set bits are black, rows of whole bytes
    int32_t bilevel_row_bytes;
};

/// The page at 300 or 600 dots per inch; made once.
const Page& a4_page(int dpi);

/// A page's pixels in blue, green and red: dark blue ink on light yellow paper.
std::vector<uint8_t> colour_pixels(const Page& page);

}  // namespace nuv::bench
