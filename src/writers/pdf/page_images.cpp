// The image of a whole page, from the bitmap object of a stored page.
#include <algorithm>

#include "common/daof.h"
#include "writers/pdf/image_object.h"

namespace nuv {

namespace {

struct PageBitmap {
    explicit PageBitmap(const uint8_t* p)
        : size(get_u32(p)),
          header(get_u16(p + 4)),
          width(get_u16(p + 6)),
          height(get_u16(p + 8)),
          bits(get_u16(p + 10)),
          x_res(get_u16(p + 12)),
          y_res(x_res),
          compression(get_u16(p + 14)),
          colour(get_u16(p + 16)),
          palette_count(get_u16(p + 18)) {
        // The pair at offsets 20 and 22 exists only in a header of at least 24 bytes. In a shorter
        // one both resolutions stay 0, and Write_PFD_Bitmap refuses the page.
        if (x_res == 0 && header >= 24) {
            x_res = get_u16(p + 20);
            y_res = get_u16(p + 22);
        }
        // A stored count of 0 means a full palette: 16 entries at 4 bits, 256 at 8.
        if (palette_count == 0 && bits <= 8) palette_count = 1u << bits;
    }

    // Members are initialised in this order, and y_res is copied from x_res, so x_res must stay
    // ahead of it.
    uint32_t size, header, width, height, bits, x_res, y_res, compression, colour, palette_count;
};

/// Writes the palette as an object of its own: one byte an entry when all are gray, else three.
/// Stored entries are blue, green, red and one more byte.
int write_palette(PdfWriter& writer, const uint8_t* entries, uint32_t count, std::string* colour) {
    const auto is_gray = [&](uint32_t i) {
        const uint8_t* entry = entries + 4 * i;
        return entry[0] == entry[1] && entry[1] == entry[2];
    };
    bool gray = true;
    for (uint32_t i = 0; gray && i < count; ++i)
        gray = is_gray(i);

    // Room for 256 entries of three bytes, so count must not be larger.
    uint8_t palette[3 * 256];
    uint8_t* out = palette;
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t* entry = entries + 4 * i;
        *out++ = entry[2];
        // In a gray entry all three bytes are equal, so the red one already written is enough.
        if (gray) continue;
        *out++ = entry[1];
        *out++ = entry[0];
    }
    // The /Indexed array names the highest index, not the number of entries: 16 entries are
    // announced as 15.
    int32_t object;
    const int status = WriteSimpleObject(writer, palette, out - palette, false, &object);
    *colour = "/ColorSpace [ /Indexed " + std::string(gray ? "/DeviceGray " : "/DeviceRGB ") +
              std::to_string(count - 1) + " " + std::to_string(object) + " 0 R ] ";
    return status;
}

// The stored value is the index into the table, with no range check, so compression must be below
// 4.
ImageCoding coding_of(const PageBitmap& bitmap) {
    constexpr ImageCoding codings[] = {ImageCoding::kRaw, ImageCoding::kMmr, ImageCoding::kFlate,
                                       ImageCoding::kJpeg};
    return codings[bitmap.compression];
}

}  // namespace

int Write_PFD_Bitmap(PdfWriter& writer, PdfPageRecord& page, uint8_t* record) {
    const PageBitmap bitmap(record);
    if (!bitmap.x_res || !bitmap.y_res || !bitmap.width || !bitmap.height) return NUV_ERR_W_PAGE;
    const float width = points(bitmap.width, bitmap.x_res);
    const float height = points(bitmap.height, bitmap.y_res);
    // A width of 0 marks a page whose size isn't set yet. The first object to set it wins, and
    // later ones leave it alone.
    if (page.width == 0) {
        page.width = width;
        page.height = height;
    }

    const uint8_t* data = record + bitmap.header;
    // Such a bitmap has no pixels. Its single palette entry, stored blue first, becomes the page
    // background and no image is added.
    if (bitmap.bits == 0 && bitmap.colour == kPixelsPalette && bitmap.compression == kStoredRaw) {
        page.background = PdfColour{data[2], data[1], data[0]};
        return 0;
    }
    if (!bitmap_form_known(bitmap.bits, bitmap.compression, bitmap.colour)) return NUV_ERR_W_PAGE;

    std::string colour = "/ColorSpace /DeviceGray";
    if (bitmap.colour == kPixelsPalette) {
        // More entries than a pixel can address are refused: at most 16 at 4 bits.
        if (bitmap.palette_count > 1u << bitmap.bits) return NUV_ERR_W_PAGE;
        const int status = write_palette(writer, data, bitmap.palette_count, &colour);
        if (status) return status;
        data += 4 * bitmap.palette_count;
    } else if (bitmap.bits == 24) {
        colour = "/ColorSpace /DeviceRGB";
    } else if (bitmap.bits == 1 && bitmap.compression != kStoredMmr) {
        colour += " /Decode [1 0]";  // set bits are black
    }

    PdfImage image;
    image.width = width;
    image.height = height;
    // The stored size counts from the start of the record, so header and palette come off it: 2000
    // bytes with a 24-byte header and 16 entries leave 1912 bytes of pixels. A 24-bit pixel is
    // three components of 8 bits, hence the minimum.
    const int status = write_image_object(
        writer,
        {bitmap.width, bitmap.height, std::min(bitmap.bits, 8u), colour, coding_of(bitmap), data,
         static_cast<uint32_t>(record + bitmap.size - data)},
        &image.object);
    if (status) return status;
    // This must follow the writing of the image, because the pixels may be overwritten from here
    // on.
    reuse_as_scratch(writer, record, bitmap.size);
    page.images.push_back(image);
    return 0;
}

}  // namespace nuv
