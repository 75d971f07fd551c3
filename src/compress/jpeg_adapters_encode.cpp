// Page images to JPEG.
#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "common/bitrect.h"
#include "compress/adapters.h"
#include "jpeg/bitstream.h"
#include "jpeg/encoder.h"
#include "nuv.h"

namespace nuv {
namespace {

// Encodes a page image as a JPEG, into memory or straight to a file. TBM2JPEG is the shared core:
// it makes the settings, writes the optional segments and then the pixels, in that order, on a
// writer that its caller has opened and must close. While it runs, the caller's pixels may be
// reordered in place, so the same image must not be used elsewhere meanwhile.
constexpr int kNotEncoded = -103;

// The frame header of a JPEG has 16 bits for each side.
constexpr int kLongestSide = 0xFFFF;
constexpr uint32_t kSampling = 0x211111;  // half the colour samples across, all of them down
constexpr int kMeanSubsampling = 1;

bool has_jpeg_type(const TBM& image) {
    return image.type == kTypeGray || image.type == kTypeColour || image.type == kTypeRgb ||
           image.type == kTypeUnconverted;
}

bool has_whole_rows(const TBM& image) {
    const int bits = image.type == kTypeGray ? 8 : 24;
    // The signs are tested before the cast, which would turn a negative row length into a huge one
    // that passes. Padded rows are fine: 100 colour pixels need 300 bytes, and 304 will do.
    return image.width > 0 && image.bytes_per_line > 0 &&
           static_cast<size_t>(image.bytes_per_line) >= packed_row_bytes(image.width, bits);
}

/// Puts blue first in the caller's pixels for as long as it lives.
class BlueFirst {
  public:
    // The swap is its own inverse, so the destructor's second call restores the pixels. The image
    // is const only in name here, and must outlive this object.
    explicit BlueFirst(const TBM& image)
        : image_(image), swapped_(image.type == kTypeRgb || image.type == kTypeUnconverted) {
        if (swapped_) KRJlib_swap8x3img(image_);
    }
    ~BlueFirst() {
        if (swapped_) KRJlib_swap8x3img(image_);
    }
    // A copy would swap once more at its end and leave the pixels in the wrong order.
    BlueFirst(const BlueFirst&) = delete;
    BlueFirst& operator=(const BlueFirst&) = delete;

  private:
    const TBM& image_;
    bool swapped_;
};

/// A resolution that 16 bits can't hold counts as unknown.
uint32_t density(int resolution) {
    return resolution > 0 && resolution <= 0xFFFF ? static_cast<uint32_t>(resolution) : 0;
}

// The bytes not listed start as zeros, which also gives the empty thumbnail its size of 0 by 0.
std::array<uint8_t, 14> jfif_segment(const TBM& image) {
    // Version 1.1, densities in dots per inch, no thumbnail.
    std::array<uint8_t, 14> segment = {'J', 'F', 'I', 'F', 0, 1, 1, 1};
    complibValToMem(&segment[8], 2, density(image.x_res));
    complibValToMem(&segment[10], 2, density(image.y_res));
    return segment;
}

int TBM2JPEG(const TBM& image, JpegWriter* writer, int quality, bool jfif, const char* comment) {
    if (!has_jpeg_type(image)) return NUV_ERR_ARGUMENT;
    if (!image.data) return kNotEncoded;
    const int components = image.type == kTypeGray ? 1 : 3;
    // Made only after type and data are checked, as it touches the pixels at once. Every return
    // below then puts them back.
    const BlueFirst blue_first(image);
    if ((image.type == kTypeUnconverted && jpgWriteSetNoColorConversion(writer)) ||
        jpgWriteSetQuantizationFactor(writer, std::clamp(quality, 1, 100)) ||
        jpgWriteSetSubsamplingFactor(writer, kSampling) ||
        jpgWriteSetSubsamplingMethod(writer, kMeanSubsampling) ||
        jpgWriteSetNumberOfChannels(writer, components))
        return kCodecRefused;

    // JFIF wants its segment directly after the start of the image, so it goes before the comment.
    if (jfif) {
        const auto segment = jfif_segment(image);
        if (jpgWriteWriteMarkerSegment(writer, kMarkerApp0, segment.data(), segment.size()))
            return kNotEncoded;
    }
    // An empty comment writes no segment; the closing zero byte is not stored.
    if (comment && *comment &&
        jpgWriteWriteMarkerSegment(writer, kMarkerCom, comment, std::strlen(comment)))
        return kNotEncoded;

    const JpegRect rect = {image.width, image.height, image.bytes_per_line, components,
                           8,           pixels(image)};
    return jpgWriteFromRect(writer, rect, image.height) ? kNotEncoded : 0;
}

struct JpegData {
    ByteBlock bytes;
    uint32_t size = 0;
};

int encode(const TBM& image, int quality, bool jfif, const char* comment, JpegData& jpeg) {
    JpegWriterPtr writer;
    if (jpgWritePrologToMemory(writer)) return kCodecRefused;
    if (const int status = TBM2JPEG(image, writer.get(), quality, jfif, comment)) return status;
    return jpgWriteEpilogToMemory(std::move(writer), jpeg.bytes, jpeg.size) ? kCodecRefused : 0;
}

}  // namespace

int KZ_TBM2JPGmem(const TBM& image, int quality, uint8_t* buffer, uint32_t capacity,
                  uint32_t* size) {
    *size = 0;
    JpegData jpeg;
    if (const int status = encode(image, quality, true, nullptr, jpeg)) return status;
    // Nothing is copied and `size` stays 0 when the buffer is too small.
    if (jpeg.size > capacity) return NUV_ERR_BUFFER;
    std::memcpy(buffer, jpeg.bytes.get(), jpeg.size);
    *size = jpeg.size;
    return 0;
}

ByteBlock KZ_TBM2JPGstream(const TBM& image, int quality, uint32_t* size, int* status) {
    JpegData jpeg;
    *status = encode(image, quality, true, nullptr, jpeg);
    *size = jpeg.size;
    return std::move(jpeg.bytes);
}

int KZ_TBM2JPG(const TBM* image, const char* path, int quality, bool jfif, const char* comment) {
    if (!image || !path || !has_jpeg_type(*image) || !has_whole_rows(*image))
        return NUV_ERR_ARGUMENT;
    // What can't be encoded must not cost an existing file.
    if (!image->data || image->height < 1 || std::max(image->width, image->height) > kLongestSide)
        return kNotEncoded;
    JpegWriterPtr writer;
    if (jpgWritePrologToFile(writer, path)) return kCodecRefused;
    const int status = TBM2JPEG(*image, writer.get(), quality, jfif, comment);
    // The writer is closed even after a failed encoding. That earlier status wins; a failure in
    // closing counts only when all else went well.
    const JpegStatus closed = jpgWriteEpilogToFile(std::move(writer));
    return !status && closed ? kCodecRefused : status;
}

}  // namespace nuv
