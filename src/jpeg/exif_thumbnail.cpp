// A thumbnail is a small JPEG file inside the TIFF data, or one strip of plain RGB rows.
#include <algorithm>

#include "jpeg/exif.h"

namespace nuv {
namespace {

constexpr uint16_t kTagWidth = 256, kTagHeight = 257, kTagCompression = 259, kTagColourModel = 262,
                   kTagStripOffset = 273, kTagChannels = 277, kTagRowsPerStrip = 278,
                   kTagStripBytes = 279, kTagPlanar = 284, kTagJpegOffset = 513,
                   kTagJpegLength = 514;
constexpr uint32_t kJpegCompression = 6;
constexpr uint32_t kRgbModel = 2;

/// The number that a tag holds, or `otherwise` without such a tag.
uint32_t number(IfdReader& ifd, uint16_t tag, uint32_t otherwise) {
    ExifValue value;
    // A status of 0 is success, and the value is read only once the search has made the tag's
    // entry the current one.
    const bool found =
        !jpgExifReadFindIFDEntry(ifd, tag) && !jpgExifReadGetIFDEntryValue(ifd, value);
    return found ? value.number : otherwise;
}

JpegStatus open_jpeg(const ExifAttribute& attribute, IfdReader& ifd, ExifThumbnail& thumbnail) {
    // Without the tag the offset becomes the data's size, which the next check refuses.
    const uint32_t offset = number(ifd, kTagJpegOffset, attribute.size);
    if (offset >= attribute.size) return kJpegBadData;
    // The offset is below the size here, so the subtraction can't wrap. A length that runs past
    // the end is cut: with 1000 bytes of data, offset 900 and length 200, 100 bytes remain.
    // Without a length tag it is 0.
    const uint32_t length = std::min(number(ifd, kTagJpegLength, 0), attribute.size - offset);
    const JpegStatus status = jpgReadPrologFromMemory(attribute.tiff.get() + offset, length,
                                                      kJpegNeedsEnd, thumbnail.jpeg);
    if (status) return status;
    int32_t width = 0, height = 0, channels = 0, precision = 0;
    jpgReadGetImageSize(thumbnail.jpeg.get(), &width, &height);
    jpgReadGetNumberOfChannels(thumbnail.jpeg.get(), &channels);
    jpgReadGetSamplePrecision(thumbnail.jpeg.get(), &precision);
    thumbnail.width = static_cast<uint32_t>(width);
    thumbnail.height = static_cast<uint32_t>(height);
    thumbnail.channels = static_cast<uint32_t>(channels);
    thumbnail.precision = static_cast<uint32_t>(precision);
    return kJpegOk;
}

// Takes the sizes from the tags and accepts only pixels that lie in a single, interleaved strip.
JpegStatus find_pixels(const ExifAttribute& attribute, IfdReader& ifd, ExifThumbnail& thumbnail) {
    thumbnail.width = number(ifd, kTagWidth, 0);
    thumbnail.height = number(ifd, kTagHeight, 0);
    thumbnail.channels = number(ifd, kTagChannels, 3);
    uint32_t rows_per_strip = number(ifd, kTagRowsPerStrip, 0);
    // A missing or zero count means that one strip holds all rows. If the height is 0 as well,
    // there is no picture to describe.
    if (rows_per_strip == 0) rows_per_strip = thumbnail.height;
    if (rows_per_strip == 0) return kJpegNotPresent;
    const bool planar = number(ifd, kTagPlanar, 1) != 1;
    // A height of 120 with 64 rows per strip would need a second strip, so it is refused.
    if (rows_per_strip < thumbnail.height || planar) return kJpegUnsupported;
    // Another colour model is no error here: the sizes can still be asked for, and only
    // jpgExifReadThumbnailToRect turns such pixels down.
    thumbnail.rgb = thumbnail.channels == 3 && number(ifd, kTagColourModel, 0) == kRgbModel;
    const uint32_t offset = number(ifd, kTagStripOffset, 0);
    const uint32_t length = number(ifd, kTagStripBytes, 0);
    // In 64 bits, since three times a large width would wrap in 32.
    const uint64_t row = uint64_t{thumbnail.width} * 3;
    if (!attribute.holds(offset, length)) return kJpegBadData;
    // Dividing avoids an overflowing product, and row != 0 guards the division. For 160 x 120 a
    // row has 480 bytes; a strip of 57599 bytes holds 119 whole rows and fails.
    if (thumbnail.rgb && row != 0 && thumbnail.height > length / row) return kJpegBadData;
    // A view into the TIFF data, not a copy, hence the attribute has to live longer.
    thumbnail.pixels = {attribute.tiff.get() + offset, length};
    return kJpegOk;
}

// Parses the thumbnail afresh for each question and picks one field through the member pointer. On
// failure the output keeps its old value.
JpegStatus answer(const ExifAttribute& attribute, uint32_t* out, uint32_t ExifThumbnail::*field) {
    if (!out) return kJpegInvalidHandle;
    ExifThumbnail thumbnail;
    const JpegStatus status = getThumbnailInfo(attribute, thumbnail);
    if (!status) *out = thumbnail.*field;
    return status;
}

}  // namespace

JpegStatus getThumbnailInfo(const ExifAttribute& attribute, ExifThumbnail& thumbnail) {
    // A JPEG reader left from earlier use would otherwise send jpgExifReadThumbnailToRect down the
    // wrong path.
    thumbnail = {};
    IfdReader ifd;
    const JpegStatus status = jpgExifReadOpenIFD(attribute, ExifIfd::thumbnail, ifd);
    if (status) return status;
    return number(ifd, kTagCompression, 0) == kJpegCompression
               ? open_jpeg(attribute, ifd, thumbnail)
               : find_pixels(attribute, ifd, thumbnail);
}

JpegStatus jpgExifReadThumbnailGetImageSize(const ExifAttribute& attribute, uint32_t* width,
                                            uint32_t* height) {
    const JpegStatus status = answer(attribute, width, &ExifThumbnail::width);
    return status ? status : answer(attribute, height, &ExifThumbnail::height);
}

JpegStatus jpgExifReadThumbnailGetNumberOfChannels(const ExifAttribute& attribute,
                                                   uint32_t* channels) {
    return answer(attribute, channels, &ExifThumbnail::channels);
}

JpegStatus jpgExifReadThumbnailGetSamplePrecision(const ExifAttribute& attribute, uint32_t* bits) {
    // Uncompressed thumbnails answer the default of 8, as find_pixels never sets the precision.
    return answer(attribute, bits, &ExifThumbnail::precision);
}

JpegStatus jpgExifReadThumbnailToRect(ExifThumbnail& thumbnail, const JpegRect& rect) {
    if (!rect.data) return kJpegInvalidHandle;
    if (thumbnail.jpeg) return jpgReadToRect(thumbnail.jpeg.get(), rect, rect.height);
    if (!thumbnail.rgb || rect.components < 3) return kJpegUnsupported;
    // Nothing is scaled: the overlap is copied from the top left corner, and the rest of a larger
    // rectangle stays as it was.
    const uint32_t rows = std::min(thumbnail.height, static_cast<uint32_t>(rect.height));
    const uint32_t columns = std::min(thumbnail.width, static_cast<uint32_t>(rect.width));
    for (uint32_t y = 0; y < rows; ++y) {
        // Stays inside the strip because find_pixels has checked that it holds height rows of
        // width * 3 bytes.
        const uint8_t* from = thumbnail.pixels.data() + size_t{y} * thumbnail.width * 3;
        uint8_t* to = rect.data + static_cast<int64_t>(y) * rect.bytes_per_line;
        // The three bytes change their order on the way: 10, 20, 30 is written as 30, 20, 10.
        for (uint32_t x = 0; x < columns; ++x, from += 3, to += 3)
            std::reverse_copy(from, from + 3, to);
    }
    return kJpegOk;
}

}  // namespace nuv
