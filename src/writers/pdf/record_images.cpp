// An analysis record on a PDF page: the images that compact and colour-layer pages carry in it, and
// its text.
#include <cstring>

#include "common/daof.h"
#include "writers/pdf/image_object.h"

namespace nuv {

namespace {

constexpr uint32_t kSmallestImage = 24;

// All values are read from the record's header; sizes are in pixels of the page.
struct RecordSize {
    explicit RecordSize(const uint8_t* record)
        : width(get_u16(record + 6)),
          height(get_u16(record + 8)),
          x_res(get_u16(record + 10)),
          y_res(get_u16(record + 14)) {
        // A missing vertical resolution means the same as the horizontal one, which lets such a
        // record pass the check for equal resolutions in PDF_WriteImageObject.
        if (y_res == 0) y_res = x_res;
    }
    uint32_t width, height, x_res, y_res;
};

// An item stores the length of a line in bytes, not a width in pixels; the describe functions
// derive that from the kind. It has no vertical position either, so place takes that from the
// block.
struct ImageItem {
    explicit ImageItem(const uint8_t* p)
        : size(get_u32(p)),
          x(get_u16(p + 4)),
          bytes_per_line(get_u16(p + 6)),
          height(get_u16(p + 8)),
          kind(get_u16(p + 10)),
          resolution(get_u16(p + 12)),
          compression(get_u16(p + 14)) {}
    uint32_t size, x, bytes_per_line, height, kind, resolution, compression;
};

// For an unknown value the coding is left unset, and Write_ADR_Bitmap refuses the page.
bool coding_of(uint32_t compression, ImageCoding* coding) {
    switch (compression) {
        case kImageRaw:
            *coding = ImageCoding::kRaw;
            return true;
        case kImageMmr:
            *coding = ImageCoding::kMmr;
            return true;
        case kImageFlate:
            *coding = ImageCoding::kFlate;
            return true;
        case kImageJpeg:
            *coding = ImageCoding::kJpeg;
            return true;
        default:
            return false;
    }
}

/// Fills in what the image object says of an image without a palette.
int describe_plain(const uint8_t* data, const ImageItem& item, ImageObject* image) {
    // Checked before the header size is subtracted from an unsigned number below.
    if (item.size < kSmallestImage) return NUV_ERR_W_OBJECT;
    const bool mmr = item.compression == kImageMmr, raw = item.compression == kImageRaw;
    bool allowed = false;
    switch (item.kind) {
        case kKindBilevel:
            // Each kind has its own codings: bilevel takes all but JPEG, gray only Flate and JPEG,
            // colour all but MMR. An unknown kind leaves the flag false.
            allowed = item.compression != kImageJpeg;
            // The width always covers whole bytes: 10 bytes a line give 80 pixels.
            image->width = item.bytes_per_line * 8;
            image->bits = 1;
            image->colour =
                mmr ? "/ColorSpace /DeviceGray" : "/ColorSpace /DeviceGray /Decode [1 0] ";
            break;
        case kKindGray:
            allowed = !mmr && !raw;
            image->width = item.bytes_per_line;
            image->bits = 8;
            image->colour = "/ColorSpace /DeviceGray";
            break;
        case kKindColour:
            allowed = !mmr;
            // Three bytes make a pixel, and a remainder is dropped: 300 bytes give 100 pixels, and
            // so do 301.
            image->width = item.bytes_per_line / 3;
            image->bits = 8;
            image->colour = "/ColorSpace /DeviceRGB";
            break;
        default:
            break;
    }
    // Filled in even for a refused combination; the caller then drops the object because of the
    // status.
    image->data = data + kImageHeaderSize;
    image->size = item.size - kImageHeaderSize;
    return allowed ? 0 : NUV_ERR_W_PAGE;
}

/// The same for an image with a palette. A 1-bit one is a mask that is painted in the colour of
/// entry 1; in a deeper one, colour 0 is transparent.
int describe_palette(PdfWriter& writer, const uint8_t* data, const ImageItem& item,
                     ImageObject* image, std::optional<PdfColour>* mask) {
    const uint32_t count = get_u16(data + 24), order = get_u16(data + 26);
    // Checked before the item's kind, so a palette of another capacity or byte order is refused
    // for masks too.
    if (get_u16(data + 28) != kPaletteCapacity || (order != kOrderBgr && order != kOrderRgb))
        return NUV_ERR_W_PAGE;
    switch (item.kind) {
        case kImageMask1:
            image->bits = 1;
            break;
        case kImageMask2:
            image->bits = 2;
            break;
        case kImageMask4:
            image->bits = 4;
            break;
        case kImageMask8:
            image->bits = 8;
            break;
        default:
            return NUV_ERR_W_PAGE;
    }
    // The stored offset counts from the start of the palette, not from the start of the item.
    const uint32_t pixels = kImagePalette + get_u32(data + 20);
    // For example, 10 bytes a line at 4 bits give 20 pixels.
    image->width = item.bytes_per_line * 8 / image->bits;
    image->data = data + pixels;
    image->size = item.size - pixels;

    // Entries are three bytes each, in either order; the result is red, green, blue.
    const auto entry = [&](uint32_t i) {
        const uint8_t* bytes = data + kImagePalette + 3 * i;
        return order == kOrderBgr ? PdfColour{bytes[2], bytes[1], bytes[0]}
                                  : PdfColour{bytes[0], bytes[1], bytes[2]};
    };
    // An image mask has no colours of its own, so entry 1 goes back to the caller and is kept with
    // the placed image. Without the /Decode array a PDF mask would paint the clear bits instead of
    // the set ones.
    if (image->bits == 1) {
        *mask = entry(1);
        image->colour =
            item.compression == kImageMmr ? "/ImageMask true " : "/Decode [1 0] /ImageMask true ";
        return item.compression == kImageJpeg ? NUV_ERR_W_PAGE : 0;
    }

    if (item.compression != kImageRaw && item.compression != kImageFlate) return NUV_ERR_W_PAGE;
    // The upper limit protects the array below, and 0 would make the highest index, count - 1,
    // wrap around.
    if (count == 0 || count > kPaletteCapacity) return NUV_ERR_W_PAGE;
    PdfColour palette[kPaletteCapacity];
    for (uint32_t i = 0; i < count; ++i)
        palette[i] = entry(i);
    int32_t object;
    // The array is written as raw bytes, so PdfColour has to stay exactly three bytes, red first.
    // This object precedes the image because the image's colour space refers to its number.
    const int status = WriteSimpleObject(writer, palette, 3 * count, false, &object);
    image->colour = "/ColorSpace [ /Indexed /DeviceRGB " + std::to_string(count - 1) + " " +
                    std::to_string(object) + " 0 R ] /Mask [ 0 0 ] ";
    return status;
}

/// Where the image lies on the page. One of another resolution than the page's was scaled: a gray
/// or colour one to fill its block, others by the resolution alone.
void place(const RecordSize& page, const uint8_t* block, const ImageItem& item,
           uint32_t image_width, PdfImage* image) {
    // Signed 64-bit values let a block that reaches past the page give a negative position instead
    // of wrapping around.
    const int64_t page_height = page.height, top = get_u16(block + 4);
    const uint32_t resolution = page.x_res;
    const bool same = item.resolution == resolution;
    if (same || item.kind == kKindGray || item.kind == kKindColour) {
        // At the page's own resolution the item's measures are used. A scaled gray or colour image
        // takes all four from its block, which is in page pixels.
        const int64_t height = same ? item.height : get_u16(block + 8);
        image->width = points(same ? image_width : get_u16(block + 6), resolution);
        image->height = points(height, resolution);
        image->x = points(same ? item.x : get_u16(block + 2), resolution);
        // PDF measures from the bottom edge, the record from the top: on a page 3300 pixels high,
        // a top of 300 and a height of 600 put the lower edge at 2400.
        image->y = points(page_height - top - height, resolution);
    } else {
        // The size follows the item's own resolution, while its position is still in page pixels.
        // At half the page's resolution, an image of 100 pixels covers 200 page pixels.
        image->width = points(image_width, item.resolution);
        image->height = points(item.height, item.resolution);
        image->x = points(item.x, resolution);
        // The height is subtracted only after conversion, because it was measured in another
        // resolution than the page.
        image->y = points(page_height - top, resolution) - image->height;
    }
}

/// Writes the image of one item.
int Write_ADR_Bitmap(PdfWriter& writer, PdfPageRecord& page, const RecordSize& size,
                     const uint8_t* block, uint8_t* data, bool has_palette) {
    const ImageItem item(data);
    ImageObject object{};
    PdfImage image;
    object.height = item.height;
    // Checked before anything of this item is written.
    if (item.resolution == 0 || !coding_of(item.compression, &object.coding)) return NUV_ERR_W_PAGE;
    int status = has_palette ? describe_palette(writer, data, item, &object, &image.mask)
                             : describe_plain(data, item, &object);
    if (!status) status = write_image_object(writer, object, &image.object);
    if (status) return status;

    // Needs the width that the describe functions have set.
    place(size, block, item, object.width, &image);
    // Allowed only now that the image is written. The item's fields were copied at the start, so
    // its size doesn't depend on the bytes given up.
    reuse_as_scratch(writer, data, item.size);
    page.images.push_back(image);
    return 0;
}

/// The page's colour, which the first block carries when it covers the whole page.
void take_background(const uint8_t* record, const RecordSize& size, PdfPageRecord& page) {
    if (daof_entry_count(record) == 0) return;
    const uint8_t* block = daof_entry(record, 0);
    // The block must start at the origin and have exactly the record's size.
    const bool whole_page = get_u16(block + 2) == 0 && get_u16(block + 4) == 0 &&
                            get_u16(block + 6) == size.width && get_u16(block + 8) == size.height;
    constexpr uint8_t kColourSet = 0x80;
    // The top bit of byte 19 says that bytes 16 to 18 hold a colour, red first. Otherwise the page
    // keeps the background it has.
    if (whole_page && block[19] & kColourSet)
        page.background = PdfColour{block[16], block[17], block[18]};
}

/// Page size, background and all images of a record. Adds up the size of its recognised text.
int PDF_WriteImageObject(PdfWriter& writer, PdfPageRecord& page, uint8_t* record,
                         uint32_t* ocr_bytes) {
    const RecordSize size(record);
    // A size that an earlier object has set is kept.
    if (page.width == 0) {
        if (!size.width || !size.height) return NUV_ERR_W_PAGE;
        page.width = points(size.width, size.x_res);
        page.height = points(size.height, size.y_res);
    }
    take_background(record, size, page);

    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        const uint8_t* block = daof_entry(record, i);
        for (auto* item = first_item(record, block); item; item = next_item(record, item)) {
            const uint32_t kind = item_kind(item);
            uint8_t* data = item_data(record, item);
            // The old and the current item kinds are treated alike.
            const bool plain = kind == kItemImage || kind == kItemImageOld;
            const bool palette = kind == kItemMask || kind == kItemMaskOld;
            if (kind == kItemRecognition) *ocr_bytes += get_u32(data);
            if (!plain && !palette) continue;
            // Asked only once an image turns up, because place works with a single resolution. A
            // record with text alone may have two different ones.
            if (size.y_res != size.x_res) return NUV_ERR_W_OBJECT;
            const int status = Write_ADR_Bitmap(writer, page, size, block, data, palette);
            if (status) return status;
        }
    }
    return 0;
}

}  // namespace

int PDF_Write_DAOF_X(PdfWriter& writer, PdfPageRecord& page, uint8_t* record) {
    // Without a horizontal resolution nothing could be measured, as the vertical one falls back to
    // it and never the reverse.
    if (get_u16(record + 10) == 0) return NUV_ERR_W_PAGE;
    uint32_t ocr_bytes = 0;
    const int status = PDF_WriteImageObject(writer, page, record, &ocr_bytes);
    // The images are written before the text, and a record without recognised text ends here.
    if (status || ocr_bytes == 0) return status;
    return PDF_WriteTextObject(writer, page, record, ocr_bytes);
}

}  // namespace nuv
