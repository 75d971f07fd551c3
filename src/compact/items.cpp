/*
 * Appends images to the end of a page's record and hangs them on block entries. An encoder writes
 * its stream straight into the record's unused room, behind a gap for the image header. The header
 * follows once the stream's size is known, then finish_item links the data and moves the used
 * count in the record's first word. Until that last step a failed encode has claimed nothing.
 * ChainedItem takes item headers beforehand and puts the same count back unless they are kept.
 */
#include "compact/items.h"

#include <cstring>

#include "compress/adapters.h"
#include "nuv.h"

namespace nuv {
namespace {

constexpr int kMmrFailed = -397;

}  // namespace

void text2picblock(uint8_t* entry) {
    put_u16(entry + 10, kBlockPicture);
    // Bytes 32 to 35 held the segment offset of the text entry; a picture must not carry it on.
    std::memset(entry + 32, 0, 16);
}

void write_mask_header(uint8_t* data, const MaskHeader& header) {
    std::memset(data, 0, kMaskHeaderSize);
    put_u32(data, kMaskHeaderSize + round_up4(header.mmr_size));
    put_u16(data + 4, static_cast<uint32_t>(header.x));
    put_u16(data + 6, static_cast<uint32_t>(header.bytes_per_line));
    put_u16(data + 8, static_cast<uint32_t>(header.height));
    put_u16(data + 10, kImageMask1);
    put_u16(data + 12, static_cast<uint32_t>(header.resolution));
    put_u16(data + 14, kImageMmr);
    put_u32(data + 20, kMaskHeaderSize - kImagePalette);
    put_u16(data + 24, 2);
    put_u16(data + 26, header.order);
    put_u16(data + 28, kPaletteCapacity);
    const Rgb c = header.colour;
    // The palette starts at byte 36, so the painted colour takes bytes 39 to 41; the first entry
    // stays zero from the memset.
    uint8_t* painted = data + kImagePalette + 3;
    painted[0] = header.order == kOrderBgr ? c.b : c.r;
    painted[1] = c.g;
    painted[2] = header.order == kOrderBgr ? c.r : c.b;
}

// 145 bytes of data are padded to 148 with three zeros. Room is not checked here, so callers first
// round their capacity down to a multiple of 4.
void finish_item(uint8_t* record, uint8_t* item, uint32_t kind, uint32_t size) {
    const uint32_t offset = daof_used(record);
    const uint32_t total = round_up4(size);
    std::memset(record + offset + size, 0, total - size);
    put_u32(record + offset, total);
    put_u32(item, kind);
    put_u32(item + 4, offset);
    put_u32(record, offset + total);
}

int addImageMMR(uint8_t* record, uint32_t capacity, int x, uint8_t* item, const TBM& image) {
    if (image.type != kTypeMask && image.type != kTypeBilevel) return NUV_ERR_ARGUMENT;
    capacity &= ~3u;
    const uint32_t used = daof_used(record);
    // The 64-bit sum cannot wrap, and passing this test leaves at least one byte for the stream,
    // so the subtraction below cannot underflow.
    if (uint64_t{used} + kMaskHeaderSize >= capacity) return NUV_ERR_BUFFER;

    TBM bits = image;
    bits.type = kTypeBilevel;
    uint8_t* data = record + used;
    uint32_t size = 0;
    switch (KZ_TBM2MMRmem(bits, data + kMaskHeaderSize, capacity - used - kMaskHeaderSize, &size)) {
        case 0:
            break;
        case NUV_ERR_BUFFER:
            return NUV_ERR_BUFFER;
        case NUV_ERR_MEMORY:
            return kComposeNoMemory;
        default:
            return kMmrFailed;
    }

    Rgb colour{};
    if (image.type == kTypeMask) {
        const auto* palette = static_cast<const uint8_t*>(image.palette);
        colour = {palette[5], palette[4], palette[3]};
    }
    write_mask_header(
        data, {size, x & ~7, (image.width + 7) / 8, image.height, image.x_res, kOrderBgr, colour});
    finish_item(record, item, kItemMask, kMaskHeaderSize + size);
    return 0;
}

int addImageJPEG(uint8_t* record, uint32_t capacity, uint8_t* item, const TBM& image, int quality) {
    capacity &= ~3u;
    const uint32_t used = daof_used(record);
    if (uint64_t{used} + kImageHeaderSize >= capacity) return NUV_ERR_BUFFER;

    uint8_t* data = record + used;
    uint8_t* stream = data + kImageHeaderSize;
    const uint32_t room = capacity - used - kImageHeaderSize;
    uint32_t size = 0;
    int result = KZ_TBM2JPGmem(image, quality, stream, room, &size);
    // The second try overwrites the bytes of the first, as the used count has not moved; quality
    // 75 becomes 37.
    if (result == NUV_ERR_JPEG_WRITE || result == NUV_ERR_BUFFER)
        result = KZ_TBM2JPGmem(image, quality / 2, stream, room, &size);
    if (result != 0) return result;

    const bool gray = image.type == kTypeGray;
    std::memset(data, 0, kImageHeaderSize);
    put_u16(data + 6, static_cast<uint32_t>(gray ? image.width : 3 * image.width));
    put_u16(data + 8, static_cast<uint32_t>(image.height));
    put_u16(data + 10, gray ? kKindGray : kKindColour);
    put_u16(data + 12, static_cast<uint32_t>(image.x_res));
    put_u16(data + 14, kImageJpeg);
    finish_item(record, item, kItemImage, kImageHeaderSize + size);
    return 0;
}

int addImageRaw() {
    return -1;
}

// Members are initialised in the order of their declaration: used_ must be read before incDAOF
// takes room for the header, or a rollback would leave that header behind.
ChainedItem::ChainedItem(uint8_t* record, uint32_t capacity, uint8_t* entry)
    : record_(record),
      capacity_(capacity),
      link_(daof_chain_end(record, entry)),
      used_(daof_used(record)),
      header_(incDAOF(record, capacity, kDaofItemSize, link_, true)) {}

// Links through byte 8 of the newest item, so header() must not be null when this is called.
void ChainedItem::add_another() {
    header_ = incDAOF(record_, capacity_, kDaofItemSize, header_ + 8, true);
}

ChainedItem::~ChainedItem() {
    if (kept_) return;
    put_u32(record_, used_);
    put_u32(link_, 0);
}

}  // namespace nuv
