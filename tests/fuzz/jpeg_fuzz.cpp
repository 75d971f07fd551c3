// Feeds the JPEG decoder with anything: whole images, single scans, reduced sizes, thumbnails.
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "compress/adapters.h"
#include "jpeg/decoder.h"
#include "jpeg/exif.h"

namespace {

// The test below is "greater than", so a page of 256 by 256 (65,536 pixels) still goes through and
// one of 256 by 257 does not.
constexpr int64_t kMaxPixels = 1 << 16;  // larger pages only take longer

/// The reader's image as far as the data goes: scan by scan, or at each reduced size.
void decode_otherwise(nuv::JpegReader* reader, std::vector<uint8_t>& pixels, const TBM& image,
                      int components) {
    // Rows lie end to end without padding, so this must match the size of pixels, which is width
    // times height times components bytes.
    const nuv::JpegRect rect = {image.width, image.height, image.width * components, components,
                                8,           pixels.data()};
    // A non-zero result ends the loop; the bound of 20 ends it for files with endless scans.
    for (int scan = 0; scan < 20; ++scan)
        if (nuv::jpgReadProgressiveToRect(reader, rect, image.height, true)) break;
    // The same reader and buffer serve again, even after a failed scan, and the results don't
    // matter.
    for (int level = 0; level < 3; ++level)
        nuv::jpgReadScaleOutputToRect(reader, rect, image.height, level);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto length = static_cast<uint32_t>(size);
    nuv::JpegReaderPtr reader;
    if (nuv::jpgReadPrologFromMemory(data, length, nuv::kJpegAnyEnd, reader)) return 0;
    TBM image{};
    int32_t components = 0;
    nuv::jpgReadGetImageSize(reader.get(), &image.width, &image.height);
    nuv::jpgReadGetNumberOfChannels(reader.get(), &components);
    // Widening before the multiplication keeps the product of two large sizes from overflowing.
    if (int64_t{image.width} * image.height > kMaxPixels) return 0;

    std::vector<uint8_t> pixels(static_cast<size_t>(image.width) *
                                static_cast<size_t>(image.height) *
                                static_cast<size_t>(components));
    // A width, height or channel count of 0 leaves no buffer to decode into, but the Exif data is
    // still read.
    if (!pixels.empty()) decode_otherwise(reader.get(), pixels, image, components);

    nuv::ExifAttribute exif;
    nuv::ExifThumbnail thumbnail;
    // Both calls return 0 on success, so the thumbnail is looked at only once it is filled in. The
    // width limit keeps the buffer below 1024 * 64 * 4 bytes.
    if (!nuv::jpgReadExifReadAttributeProlog(reader.get(), exif) &&
        !nuv::getThumbnailInfo(exif, thumbnail) && thumbnail.width < 1024) {
        std::vector<uint8_t> small(size_t{thumbnail.width} * 64 * 4);
        const auto width = static_cast<int32_t>(thumbnail.width);
        nuv::jpgExifReadThumbnailToRect(thumbnail, {width, 64, 4 * width, 4, 8, small.data()});
    }

    // This decodes once more from the raw bytes, without the reader. The image began zeroed and
    // free accepts null.
    nuv::KZ_JPGmem2TBM(data, length, &image, true);
    std::free(image.data);
    return 0;
}
