// Pages that come as JPEG data.
#pragma once

#include <cstdint>

namespace nuv {

/// A JPEG file, or JPEG data in memory when there is no path.
struct JpegSource {
    const char* path;
    const uint8_t* data;
    uint32_t size;
};

/// Adds one page to the open output. 0 or a negative error, mapped as for any page.
int add_jpeg(const JpegSource& source);

}  // namespace nuv
