// JPEG to page images, with the resolution that the file states.
//
// A JFIF segment's density counts first, whatever it says. Only a baseline file without such a
// segment is asked for Exif data.
#include <cstring>

#include "compress/adapters.h"
#include "jpeg/bitstream.h"
#include "jpeg/decoder.h"
#include "jpeg/exif.h"
#include "nuv.h"
#include "platform/input_device.h"

namespace nuv {
namespace {

// Turns a JPEG from a file or from memory into a page image. Both entry points end in decode_jpeg,
// which clears the image, opens a reader over the bytes and lets JPEG2TBM do the rest: header
// fields first, then the resolution, then the pixels if they are wanted. The later steps rely on
// the size, type and row length set by the earlier ones. A status other than 0 ends the work and
// is passed up unchanged.
constexpr double kCentimetresPerInch = 2.54;
constexpr int kMaxResolution = 0xFFFF;

constexpr uint32_t kJfifBytes = 14;
constexpr int kJfifPerInch = 1, kJfifPerCentimetre = 2;

constexpr uint16_t kTagXResolution = 282, kTagYResolution = 283, kTagResolutionUnit = 296;
constexpr int kTiffPerInch = 2, kTiffPerCentimetre = 3;

// A density of 118 per centimetre gives 299.72, and the added half rounds it to 300. Unit 0 states
// only the shape of a pixel, so it yields 0, as does any unknown unit.
int jfif_resolution(uint32_t density, int unit) {
    if (unit == kJfifPerInch) return static_cast<int>(density);
    if (unit == kJfifPerCentimetre) return static_cast<int>(density * kCentimetresPerInch + 0.5);
    return 0;
}

/// Looks for the JFIF segment and takes its density.
int ReadJFIF(JpegReader* reader, TBM& image, bool* found) {
    *found = false;
    for (auto search = MarkerSearch::from_start;; search = MarkerSearch::next) {
        uint32_t marker = 0, length = 0;
        const JpegStatus status = jpgReadSeekMarkerSegment(reader, search, &marker, &length);
        // Running out of data, like reaching the end marker below, means only that there is no
        // such segment; it is no error.
        if (status == kJpegEndOfData) return 0;
        if (status) return kCodecRefused;
        if (marker == kMarkerEoi) return 0;
        // The fixed part of the segment takes 14 bytes, so a shorter one can't be JFIF and is
        // passed over.
        if (marker != kMarkerApp0 || length < kJfifBytes) continue;
        uint8_t body[kJfifBytes] = {};
        if (jpgReadReadMarkerData(reader, body, kJfifBytes, nullptr)) return kCodecRefused;
        // APP0 also carries other data, such as the JFXX extension, so the search goes on after a
        // mismatch.
        if (std::memcmp(body, "JFIF", 4) != 0) continue;
        // Byte 7 holds the unit for both densities, which follow in two bytes each, across and
        // then down.
        image.x_res = jfif_resolution(complibMemToVal(body + 8, 2), body[7]);
        image.y_res = jfif_resolution(complibMemToVal(body + 10, 2), body[7]);
        *found = true;
        return 0;
    }
}

/// Dots per inch of a fraction; 0 for what is no resolution.
int calcResolution(uint32_t numerator, uint32_t denominator, int unit) {
    if (denominator == 0) return 0;
    double resolution = 0;
    // Per inch, the whole-number division drops the fraction: 3005/10 gives 300. Per centimetre
    // the sum is done in floating point and rounded: 11811/100 gives 299.9994 + 0.5, so 300. Any
    // other unit leaves 0.
    if (unit == kTiffPerInch)
        resolution = numerator / denominator;
    else if (unit == kTiffPerCentimetre)
        resolution = kCentimetresPerInch * numerator / denominator + 0.5;
    // The bound is 65536, not 65535, because the cast drops the fraction: 65535.9 still becomes
    // 65535. Anything from 65536 up counts as no resolution.
    return resolution < kMaxResolution + 1.0 ? static_cast<int>(resolution) : 0;
}

/// Takes the current entry's value when it is one value of this type.
bool single_value(const IfdReader& ifd, uint16_t type, ExifValue& value) {
    // The value is fetched only once type and count fit, so `value` is left alone when they don't.
    return ifd.type == type && ifd.count == 1 && !jpgExifReadGetIFDEntryValue(ifd, value);
}

/// Takes the resolution from the Exif data, if there is any. A resolution of another type than the
/// standard's refuses the file; without a unit there is none.
int ReadEXIF(JpegReader* reader, TBM& image) {
    ExifAttribute attribute;
    const JpegStatus opened = jpgReadExifReadAttributeProlog(reader, attribute);
    if (opened == kJpegNotPresent) return 0;
    IfdReader ifd;
    if (opened || jpgExifReadOpenIFD(attribute, ExifIfd::main, ifd)) return kCodecRefused;

    // The entries are gathered first and converted after the loop, as the unit has the highest tag
    // of the three and so comes last in a sorted directory.
    ExifValue x, y, unit;
    JpegStatus status;
    while ((status = jpgExifReadReadIFDEntry(ifd)) == kJpegOk) {
        bool good = true;
        if (ifd.tag == kTagXResolution)
            good = single_value(ifd, kExifRational, x);
        else if (ifd.tag == kTagYResolution)
            good = single_value(ifd, kExifRational, y);
        else if (ifd.tag == kTagResolutionUnit)
            good = single_value(ifd, kExifShort, unit);
        if (!good) return kCodecRefused;
    }
    // The loop stops at any status but success; only the regular end of the entries is accepted.
    if (status != kJpegEndOfData) return kCodecRefused;

    // The unit is taken as a signed 16-bit number, so 0x8000 and above turn negative and count as
    // no unit, like 0.
    const int known_unit = static_cast<int16_t>(unit.number);
    if (known_unit <= 0) return 0;
    // A numerator of 0 leaves the field at the 0 that decode_jpeg put there.
    if (x.number) image.x_res = calcResolution(x.number, x.denominator, known_unit);
    if (y.number) image.y_res = calcResolution(y.number, y.denominator, known_unit);
    return 0;
}

/// Decodes into new pixels of the image.
int read_pixels(JpegReader* reader, uint32_t process, TBM& image) {
    // The block owns the pixels until they are complete, so each early return frees them and the
    // image never points to half-decoded rows.
    ByteBlock rows = new_bytes(pixel_bytes(image));
    if (!rows) return NUV_ERR_MEMORY;
    const int components = image.type == kTypeGray ? 1 : 3;
    const JpegRect rect = {image.width, image.height, image.bytes_per_line, components,
                           8,           rows.get()};
    // A coding process that is neither baseline nor progressive keeps this status and is refused
    // below.
    JpegStatus status = kJpegUnsupported;
    if (process == kJpegProgressive)
        status = jpgReadProgressiveToRect(reader, rect, image.height, false);
    else if (process == kJpegBaseline)
        status = jpgReadToRect(reader, rect, image.height);
    if (status) return kCodecRefused;
    // From here on the image's holder has to free the pixels.
    image.data = rows.release();
    return 0;
}

int JPEG2TBM(JpegReader* reader, TBM& image, bool decode) {
    uint32_t process = 0;
    int32_t components = 0, precision = 0;
    if (jpgReadGetCodingProcess(reader, &process) ||
        jpgReadGetNumberOfChannels(reader, &components) ||
        jpgReadGetSamplePrecision(reader, &precision) ||
        jpgReadGetImageSize(reader, &image.width, &image.height))
        return kCodecRefused;
    if ((components != 1 && components != 3) || precision != 8) return kCodecRefused;
    // Checked before the sizes go into the row length and the allocation.
    if (image.width < 1 || image.height < 1) return kCodecRefused;
    image.type = components == 1 ? kTypeGray : kTypeColour;
    // Rows are packed without padding: 100 colour pixels take 300 bytes.
    image.bytes_per_line = image.width * components;

    bool jfif = false;
    if (const int status = ReadJFIF(reader, image, &jfif)) return status;
    // A progressive file without a JFIF segment keeps a resolution of 0.
    if (!jfif && process == kJpegBaseline)
        if (const int status = ReadEXIF(reader, image)) return status;
    return decode ? read_pixels(reader, process, image) : 0;
}

int decode_jpeg(const uint8_t* data, uint32_t size, int mode, TBM* image, bool decode) {
    *image = {};
    JpegReaderPtr reader;
    if (jpgReadPrologFromMemory(data, size, mode, reader)) return kCodecRefused;
    return JPEG2TBM(reader.get(), *image, decode);
}

/// Reads a file from an offset to its end.
int read_file(const char* path, uint32_t offset, ByteBlock& data, uint32_t* size) {
    InputDevice file;
    if (KZIN_open(&file, path, 0) || KZIN_seek(&file, offset, InputSeek::from_start))
        return kCodecRefused;
    const uint64_t rest = file.size - offset;
    // A rest too long for the 32-bit size is treated like a failed allocation.
    data = rest <= UINT32_MAX ? new_bytes(rest) : nullptr;
    if (!data) return NUV_ERR_MEMORY;
    int status;
    if (KZIN_read(&file, data.get(), rest, &status) != rest) return kCodecRefused;
    *size = static_cast<uint32_t>(rest);
    return 0;
}

}  // namespace

int KZ_JPG2TBM(const char* path, uint32_t offset, TBM* image, bool decode) {
    if (!path || !image) return NUV_ERR_ARGUMENT;
    *image = {};
    ByteBlock data;
    uint32_t size = 0;
    if (const int status = read_file(path, offset, data, &size)) return status;
    // `data` is freed on return, which is fine for the image, since its pixels lie in a block of
    // their own.
    return decode_jpeg(data.get(), size, kJpegNeedsEnd, image, decode);
}

int KZ_JPGmem2TBM(const uint8_t* data, uint32_t size, TBM* image, bool decode) {
    if (!image) return NUV_ERR_ARGUMENT;
    return decode_jpeg(data, size, kJpegAnyEnd, image, decode);
}

}  // namespace nuv
