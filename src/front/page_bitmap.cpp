/*
 * Builds the record of one page bitmap: a header, a palette where the image type has one, then the
 * pixels. begin_bitmap, store_pixels and finish_bitmap run in that order on one PageBitmap, whose
 * `size` is also the place where the next bytes go. A pixel encoder's output counts only once
 * set_compression has added its length, so a fallback simply writes over a failed attempt. Bilevel
 * pages try MMR, then Flate, then raw rows; palette pages start at Flate; grey and colour pages
 * use JPEG if it is allowed and otherwise start at Flate.
 */
#include "front/page_bitmap.h"

#include <algorithm>
#include <cstring>

#include "common/bitrect.h"
#include "compress/adapters.h"
#include "nuv.h"

namespace nuv {
namespace {

// Fields of the header.
constexpr int kHeaderLength = 4;
// Byte offsets from the start of the record. The first four bytes hold the record's size, which
// finish_bitmap writes.
constexpr int kWidth = 6;
constexpr int kHeight = 8;
constexpr int kBits = 10;
constexpr int kResolution = 12;
constexpr int kCompression = 14;
constexpr int kColourKind = 16;
constexpr int kPaletteCount = 18;
// These two exist only in the 24-byte header, for pages whose axes differ.
constexpr int kXResolution = 20;
constexpr int kYResolution = 22;

// A zlib stream shorter than this holds no page.
constexpr uint64_t kSmallestFlate = 17;

// The MMR encoder writes words of two bytes.
constexpr uint64_t kSmallestMmr = 2;

// Size of the rows without their padding, in 64 bits so that the product can't wrap before it is
// compared with the room.
uint64_t packed_bytes(const TBM& image) {
    return uint64_t{packed_row_bytes(image.width, bits_per_pixel(image.type))} * image.height;
}

// Call this only when the pixels are in place, as it moves the end of the record past them.
void set_compression(PageBitmap& bitmap, uint32_t compression, uint32_t length) {
    put_u16(bitmap.bytes + kCompression, compression);
    bitmap.size += length;
}

int store_raw(PageBitmap& bitmap, const TBM& image) {
    const uint64_t length = packed_bytes(image);
    // An exact fit is refused too: with 20 bytes used, 100 more need a room of at least 121. If
    // the room is a multiple of four, the padding from finish_bitmap then fits as well.
    if (bitmap.size + length >= bitmap.room) return NUV_ERR_BUFFER;

    const size_t row = packed_row_bytes(image.width, bits_per_pixel(image.type));
    uint8_t* out = bitmap.bytes + bitmap.size;
    const uint8_t* in = pixels(image);
    // The two pointers advance by different steps, which drops the padding of the source rows: a
    // grey row of 10 pixels in a 12-byte line is stored as 10 bytes.
    for (int32_t y = 0; y < image.height; ++y, out += row, in += image.bytes_per_line)
        std::memcpy(out, in, row);
    set_compression(bitmap, kStoredRaw, static_cast<uint32_t>(length));
    return 0;
}

// Flate when it is allowed and at least one byte shorter than the raw rows, else those.
int store_flate_or_raw(PageBitmap& bitmap, const TBM& image, const ModeTable& mode) {
    // The limit makes the encoder itself report a stream that saves nothing. For 1000 raw bytes it
    // may write 999 at most, or less if the room is smaller.
    const uint64_t limit = std::min<uint64_t>(packed_bytes(image) - 1, bitmap.room - bitmap.size);
    if (!(mode[kModeCompression] & NUV_COMPRESS_FLATE) || limit < kSmallestFlate)
        return store_raw(bitmap, image);

    uint32_t length = 0;
    const int result =
        KZ_TBM2DFXmem(image, bitmap.bytes + bitmap.size, static_cast<uint32_t>(limit), &length);
    // Too long or not compressible leads to raw rows; any other error ends the page.
    if (result == NUV_ERR_BUFFER || result == NUV_ERR_FLATE) return store_raw(bitmap, image);
    if (result == 0) set_compression(bitmap, kStoredFlate, length);
    return result;
}

int store_bilevel(PageBitmap& bitmap, const TBM& image, const ModeTable& mode) {
    put_u16(bitmap.bytes + kColourKind, kPixelsBilevel);
    const uint64_t limit = std::min<uint64_t>(packed_bytes(image), bitmap.room - bitmap.size);
    if (mode[kModeCompression] & NUV_COMPRESS_MMR && limit >= kSmallestMmr) {
        uint32_t length = 0;
        const int result =
            KZ_TBM2MMRmem(image, bitmap.bytes + bitmap.size, static_cast<uint32_t>(limit), &length);
        if (result == 0) set_compression(bitmap, kStoredMmr, length);
        // Only a lack of space lets Flate have a try. Success and all other errors return here.
        if (result != NUV_ERR_BUFFER) return result;
    }
    return store_flate_or_raw(bitmap, image, mode);
}

int store_palette_image(PageBitmap& bitmap, const TBM& image, const ModeTable& mode) {
    const uint32_t full = 1u << bits_per_pixel(image.type);
    if (image.palette_count > full) return NUV_ERR_ARGUMENT;
    // A count of 0 stands for a full palette, 16 or 256 colours, and the header uses the same
    // convention. An 8-bit image with 256 entries is stored with count 0, one with 200 entries
    // with count 200 and 800 bytes of palette.
    const uint32_t count = image.palette_count ? image.palette_count : full;
    if (bitmap.size + 4 * count >= bitmap.room) return NUV_ERR_BUFFER;

    put_u16(bitmap.bytes + kColourKind, kPixelsPalette);
    put_u16(bitmap.bytes + kPaletteCount, count == full ? 0 : count);
    std::memcpy(bitmap.bytes + bitmap.size, image.palette, 4 * count);
    bitmap.size += 4 * count;
    return store_flate_or_raw(bitmap, image, mode);
}

// A page that can't be encoded or doesn't fit is tried twice more at a lower quality.
int store_jpeg(PageBitmap& bitmap, const TBM& image, int quality) {
    uint32_t length = 0;
    const auto encode = [&](int q) {
        return KZ_TBM2JPGmem(image, q, bitmap.bytes + bitmap.size, bitmap.room - bitmap.size,
                             &length);
    };
    const auto lower_helps = [](int r) { return r == NUV_ERR_JPEG_WRITE || r == NUV_ERR_BUFFER; };

    int result = encode(quality);
    if (lower_helps(result)) {
        // A write error cuts the quality harder than a lack of space. From 80 the tries go to 40
        // and 20 after a write error, or to 60 and 30 when the buffer was too small.
        quality = result == NUV_ERR_JPEG_WRITE ? quality / 2 : quality * 3 / 4;
        result = encode(quality);
        if (lower_helps(result)) result = encode(quality / 2);
    }
    if (result == 0) set_compression(bitmap, kStoredJpeg, length);
    return result;
}

int store_gray_or_colour(PageBitmap& bitmap, const TBM& image, const ModeTable& mode) {
    if (compression_for(image, mode[kModeCompression]) & NUV_COMPRESS_JPEG)
        return store_jpeg(bitmap, image, static_cast<int>(mode[kModeJpegQuality]));

    // Stored rows are red first. The exchange happens in the image's own pixels and stays there;
    // only a page that wasn't made gets its pixels back, so that a second try stores the right
    // colours.
    const bool exchange = type0_exchanges_colours(image, mode);
    if (exchange) KRJlib_swap8x3img(image);
    const int result = store_flate_or_raw(bitmap, image, mode);
    if (exchange && result != 0) KRJlib_swap8x3img(image);
    return result;
}

}  // namespace

// Takes JPEG out of the set when a side is longer than 65500 pixels. Such a page then goes to
// Flate or raw rows, even if only JPEG was allowed.
uint32_t compression_for(const TBM& image, uint32_t set) {
    constexpr int32_t kLongestJpegSide = 65500;
    const bool fits = image.width <= kLongestJpegSide && image.height <= kLongestJpegSide;
    return fits ? set : set & ~NUV_COMPRESS_JPEG;
}

// Must give the same answer as the JPEG branch in store_gray_or_colour, which is why both go
// through compression_for.
bool type0_exchanges_colours(const TBM& image, const ModeTable& mode) {
    return image.type == kTypeColour &&
           !(compression_for(image, mode[kModeCompression]) & NUV_COMPRESS_JPEG);
}

uint32_t bitmap_header_size(const TBM& image) {
    return image.x_res == image.y_res ? 20 : 24;
}

PageBitmap begin_bitmap(uint8_t* bytes, uint32_t room, const TBM& image, uint32_t bits,
                        uint32_t compression) {
    const uint32_t header = bitmap_header_size(image);
    // Fields that are not set below stay 0, such as the single resolution at offset 12 when the
    // axes differ. The room isn't tested here, so the caller must have space for the header.
    std::memset(bytes, 0, header);
    put_u16(bytes + kHeaderLength, header);
    put_u16(bytes + kWidth, image.width);
    put_u16(bytes + kHeight, image.height);
    put_u16(bytes + kBits, bits);
    put_u16(bytes + kCompression, compression);
    if (image.x_res == image.y_res) {
        put_u16(bytes + kResolution, image.x_res);
    } else {
        put_u16(bytes + kXResolution, image.x_res);
        put_u16(bytes + kYResolution, image.y_res);
    }
    return {bytes, header, room};
}

int store_pixels(PageBitmap& bitmap, const TBM& image, const ModeTable& mode) {
    switch (image.type) {
        case kTypeBilevel:
            return store_bilevel(bitmap, image, mode);
        case kTypePalette4:
        case kTypePalette8:
            return store_palette_image(bitmap, image, mode);
        case kTypeGray:
        case kTypeColour:
            return store_gray_or_colour(bitmap, image, mode);
        default:
            return NUV_ERR_ARGUMENT;
    }
}

// The stored size leaves the padding out, while the returned one includes it. A record of 1021
// bytes says 1021, gets three zero bytes and returns 1024, where the next object can begin.
uint32_t finish_bitmap(PageBitmap& bitmap) {
    put_u32(bitmap.bytes, bitmap.size);
    const uint32_t padded = round_up4(bitmap.size);
    std::memset(bitmap.bytes + bitmap.size, 0, padded - bitmap.size);
    return padded;
}

}  // namespace nuv
