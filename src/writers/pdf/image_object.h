// Image objects: what the images of pages and of analysis records have in common.
#pragma once

#include <string>

#include "writers/pdf/writer_state.h"

namespace nuv {

enum class ImageCoding { kRaw, kMmr, kFlate, kJpeg };

struct ImageObject {
    uint32_t width, height, bits;
    std::string colour;  // the entries that say what the samples mean
    ImageCoding coding;
    const uint8_t* data;
    uint32_t size;
};

int write_image_object(PdfWriter& writer, const ImageObject& image, int32_t* object);

/// The bytes of an image that is written are free for the rest of the page: they become the scratch
/// area if they are more than it has.
void reuse_as_scratch(PdfWriter& writer, uint8_t* record, uint32_t size);

inline float points(int64_t pixels, uint32_t resolution) {
    return static_cast<float>(static_cast<double>(pixels * 72) / resolution);
}

}  // namespace nuv
