// Exif attributes of a JPEG file: the TIFF structure that one of its APP1 segments carries.
#pragma once

#include <cstdint>
#include <span>

#include "common/image.h"
#include "jpeg/decoder.h"

namespace nuv {

// Value types.
inline constexpr uint16_t kExifAscii = 2;
inline constexpr uint16_t kExifShort = 3;
inline constexpr uint16_t kExifLong = 4;
inline constexpr uint16_t kExifRational = 5;
inline constexpr uint16_t kExifUndefined = 7;
inline constexpr uint16_t kExifSignedLong = 9;
inline constexpr uint16_t kExifSignedRational = 10;

/// The TIFF data and its way to hold numbers. Offsets count from its first byte.
struct ExifAttribute {
    ByteBlock tiff;
    uint32_t size = 0;
    bool big_endian = false;
    uint32_t ifd0 = 0;
    uint32_t ifd1 = 0;  // the thumbnail's; 0 when there is none

    /// Whether n bytes at an offset lie inside the data.
    bool holds(uint64_t offset, uint64_t n) const { return n <= size && offset <= size - n; }
    uint32_t u16(uint32_t offset) const;
    uint32_t u32(uint32_t offset) const;
};

/// The attribute, or null when it holds no data.
inline const ExifAttribute* jpgExifCheckParam(const ExifAttribute* attribute) {
    return attribute && attribute->tiff ? attribute : nullptr;
}

/// An IFD that is read entry by entry, and its current entry.
struct IfdReader {
    const ExifAttribute* attribute = nullptr;
    uint32_t ifd = 0;
    uint32_t entry_count = 0, next_entry = 0;

    uint16_t tag = 0, type = 0;
    uint32_t count = 0;
    uint32_t byte_size = 0;
    uint32_t value_offset = 0;  // of the value, in the entry itself when it fits there
};

/// The reader, or null when it stands on no IFD.
inline const IfdReader* jpgExifIFDCheckParam(const IfdReader* ifd) {
    return ifd && ifd->attribute ? ifd : nullptr;
}

struct ExifValue {
    uint32_t number = 0;  // SHORT, LONG; the numerator of a rational
    uint32_t denominator = 0;
    std::span<const uint8_t> bytes;  // ASCII, UNDEFINED; three or more SHORTs as they are stored
};

enum class ExifIfd { main = 1, thumbnail, exif, gps, interoperability };

/// Finds the Exif segment and copies its data. 0xC0000300 when none comes before the first scan.
JpegStatus jpgReadExifReadAttributeProlog(JpegReader* reader, ExifAttribute& attribute);
/// The attribute must outlive the IFD reader.
JpegStatus jpgExifReadOpenIFD(const ExifAttribute& attribute, ExifIfd which, IfdReader& ifd);
/// Makes the next entry the current one. 0xC0000302 after the last.
JpegStatus jpgExifReadReadIFDEntry(IfdReader& ifd);
/// Makes the entry of a tag the current one; the order of reading goes on as before. 0xC0000300
/// when there is none.
JpegStatus jpgExifReadFindIFDEntry(IfdReader& ifd, uint16_t tag);
/// The value of the current entry. 0xC00000FE for types that have no use here.
JpegStatus jpgExifReadGetIFDEntryValue(const IfdReader& ifd, ExifValue& value);

/// The small picture that a camera adds.
struct ExifThumbnail {
    uint32_t width = 0, height = 0;
    uint32_t channels = 3;
    uint32_t precision = 8;
    JpegReaderPtr jpeg;               // a JPEG thumbnail
    std::span<const uint8_t> pixels;  // an uncompressed one
    bool rgb = false;                 // whose pixels are red, green, blue; no others can be written
};

/// The attribute must outlive the thumbnail.
JpegStatus getThumbnailInfo(const ExifAttribute& attribute, ExifThumbnail& thumbnail);
// Single answers about the thumbnail.
JpegStatus jpgExifReadThumbnailGetImageSize(const ExifAttribute& attribute, uint32_t* width,
                                            uint32_t* height);
JpegStatus jpgExifReadThumbnailGetNumberOfChannels(const ExifAttribute& attribute,
                                                   uint32_t* channels);
JpegStatus jpgExifReadThumbnailGetSamplePrecision(const ExifAttribute& attribute, uint32_t* bits);
/// Writes as many rows as the rectangle has.
JpegStatus jpgExifReadThumbnailToRect(ExifThumbnail& thumbnail, const JpegRect& rect);

}  // namespace nuv
