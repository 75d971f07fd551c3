/*
 * Checks how EXIF data inside a JPEG is read, both from sample files and from entries built in
 * memory. The file tests open a reader, fill an ExifAttribute from it and pass that to the later
 * calls, so the prolog has to succeed first. The built entries skip the reader and go straight to
 * the thumbnail calls, which makes sizes and formats possible that the samples do not show.
 */
#include "jpeg/exif.h"

#include <gtest/gtest.h>

#include <array>

#include "common/daof.h"
#include "open_reader.h"
#include "support/jpeg_files.h"

namespace nuv {
namespace {

using test::Bytes;
using test::load_jpeg;

TEST(Exif, EntriesInOrderAndByTag) {
    for (const char* name : {"exif_II", "exif_MM"}) {
        const Bytes data = load_jpeg(name);
        const JpegReaderPtr reader = open_reader(data);
        ExifAttribute attribute;
        ASSERT_EQ(jpgReadExifReadAttributeProlog(reader.get(), attribute), kJpegOk);
        IfdReader ifd;
        ASSERT_EQ(jpgExifReadOpenIFD(attribute, ExifIfd::main, ifd), kJpegOk);
        ExifValue value;
        // 283 is the second of the four entries, so the search has to pass one before ordered
        // reading has begun. The value call then answers for the entry found.
        ASSERT_EQ(jpgExifReadFindIFDEntry(ifd, 283), kJpegOk);
        ASSERT_EQ(jpgExifReadGetIFDEntryValue(ifd, value), kJpegOk);
        EXPECT_EQ(value.number, 200u);
        EXPECT_EQ(value.denominator, 1u);
        EXPECT_EQ(jpgExifReadFindIFDEntry(ifd, 284), kJpegNotPresent);

        // Looking for a tag leaves the order of reading alone.
        for (const int tag : {282, 283, 296, 531}) {
            ASSERT_EQ(jpgExifReadReadIFDEntry(ifd), kJpegOk);
            EXPECT_EQ(ifd.tag, tag);
        }
        EXPECT_EQ(jpgExifReadReadIFDEntry(ifd), kJpegEndOfData);
        EXPECT_EQ(jpgExifReadOpenIFD(attribute, ExifIfd::thumbnail, ifd), kJpegNotPresent);
        EXPECT_EQ(jpgExifReadOpenIFD(attribute, ExifIfd::gps, ifd), kJpegNotPresent);
    }
}

TEST(Exif, ThumbnailIsTheSmallFileInside) {
    // The gray file is the reference: its own decoding must match the thumbnail's byte for byte.
    const Bytes data = load_jpeg("exif_thumbnail"), inside = load_jpeg("gray");
    const JpegReaderPtr reader = open_reader(data), small = open_reader(inside);
    ExifAttribute attribute;
    ASSERT_EQ(jpgReadExifReadAttributeProlog(reader.get(), attribute), kJpegOk);
    ExifThumbnail thumbnail;
    ASSERT_EQ(getThumbnailInfo(attribute, thumbnail), kJpegOk);
    ASSERT_EQ(thumbnail.width, 43u);
    ASSERT_EQ(thumbnail.height, 37u);
    uint32_t width = 0, height = 0, channels = 0, bits = 0;
    EXPECT_EQ(jpgExifReadThumbnailGetImageSize(attribute, &width, &height), kJpegOk);
    EXPECT_EQ(jpgExifReadThumbnailGetNumberOfChannels(attribute, &channels), kJpegOk);
    EXPECT_EQ(jpgExifReadThumbnailGetSamplePrecision(attribute, &bits), kJpegOk);
    EXPECT_EQ((std::array{width, height, channels, bits}), (std::array{43u, 37u, 1u, 8u}));
    Bytes pixels(43 * 37), expected(43 * 37);
    ASSERT_EQ(jpgExifReadThumbnailToRect(thumbnail, {43, 37, 43, 1, 8, pixels.data()}), kJpegOk);
    ASSERT_EQ(jpgReadToRect(small.get(), {43, 37, 43, 1, 8, expected.data()}, 37), kJpegOk);
    EXPECT_EQ(pixels, expected);
}

struct Entry {
    uint16_t tag;
    uint32_t value;
};

/// Data of 1000 bytes with nothing but a thumbnail's entries.
ExifAttribute thumbnail_entries(std::initializer_list<Entry> entries) {
    ExifAttribute attribute;
    attribute.size = 1000;
    attribute.tiff = new_bytes(attribute.size);
    // The directory starts at byte 8 with a count of two bytes, then 12 bytes for each entry: tag,
    // type, count of 1, value. Five entries end at 8 + 2 + 60 = 70. Nothing checks the room, which
    // 1000 bytes give to 82 entries.
    attribute.ifd1 = 8;
    uint8_t* at = attribute.tiff.get() + attribute.ifd1;
    put_u16(at, static_cast<uint16_t>(entries.size()));
    at += 2;
    for (const auto& [tag, value] : entries) {
        put_u16(at, tag);
        put_u16(at + 2, kExifLong);
        put_u32(at + 4, 1);
        put_u32(at + 8, value);
        at += 12;
    }
    return attribute;
}

// Three bytes for each of its pixels are 688 more than 2 to the 64.
TEST(Exif, ThumbnailLargerThanItsDataIsRefused) {
    // In 64 bits the product wraps to 688, which would seem to fit in the 1000 bytes, so a plain
    // comparison of the product would accept it.
    const ExifAttribute attribute =
        thumbnail_entries({{256, 4291250928}, {257, 2865791255}, {262, 2}, {273, 0}, {279, 1000}});
    ExifThumbnail thumbnail;
    EXPECT_EQ(getThumbnailInfo(attribute, thumbnail), kJpegBadData);
}

// Its samples are YCbCr with halved chroma, and rows per strip of 0 mean all.
TEST(Exif, ThumbnailThatCantBeWrittenStillHasASize) {
    // With full chroma the pixels would need 16 * 8 * 3 = 384 bytes, more than the 256 given here.
    const ExifAttribute attribute =
        thumbnail_entries({{256, 16}, {257, 8}, {262, 6}, {273, 100}, {278, 0}, {279, 256}});
    uint32_t width = 0, height = 0;
    EXPECT_EQ(jpgExifReadThumbnailGetImageSize(attribute, &width, &height), kJpegOk);
    EXPECT_EQ((std::array{width, height}), (std::array{16u, 8u}));
    ExifThumbnail thumbnail;
    ASSERT_EQ(getThumbnailInfo(attribute, thumbnail), kJpegOk);
    Bytes pixels(16 * 8 * 3);
    // Only writing is refused; the size and the thumbnail's description are still given.
    EXPECT_EQ(jpgExifReadThumbnailToRect(thumbnail, {16, 8, 48, 3, 8, pixels.data()}),
              kJpegUnsupported);
}

}  // namespace
}  // namespace nuv
