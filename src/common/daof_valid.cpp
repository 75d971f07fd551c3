// The one guard between stored pages and the writers, which follow offsets and counts unchecked.
//
// A page that passes can be walked in any way: offsets and counts stay inside, and no byte belongs
// to two items. The second rule ends every chain (an item met again would overlap itself), bounds
// the work by the record's size, and lets the PDF writer change palettes and image data in place
// without touching the sizes and links of another item.
#include <vector>

#include "common/daof.h"

namespace nuv {
namespace {

/// Which 4-byte words of a record are taken. Items begin and end on whole words.
class WordMap {
  public:
    explicit WordMap(uint32_t size) : size_(size), taken_(size / 4 + 1) {}

    /// False when the range leaves the record or a word of it is taken already.
    bool take(uint32_t offset, uint32_t length) {
        if (offset > size_ || length > size_ - offset) return false;
        if (length == 0) return true;
        const uint32_t first = offset / 4;
        const uint32_t count = (offset + length - 1) / 4 - first + 1;
        if (std::memchr(&taken_[first], 1, count)) return false;
        std::memset(&taken_[first], 1, count);
        return true;
    }

  private:
    uint32_t size_;
    std::vector<uint8_t> taken_;
};

constexpr uint32_t kShortestImage = 24;  // what the PDF writer wants of the shortest image

/// Size, x, bytes per line, height, kind at 10, resolution at 12, compression at 14, pixels at 16.
bool plain_image_valid(const uint8_t* image, uint32_t size) {
    if (size < kShortestImage) return false;
    const uint16_t compression = get_u16(image + 14);
    switch (get_u16(image + 10)) {
        case kKindBilevel:
            return compression == kImageRaw || compression == kImageMmr ||
                   compression == kImageFlate;
        case kKindGray:
            return compression == kImageFlate || compression == kImageJpeg;
        case kKindColour:
            return compression == kImageRaw || compression == kImageFlate ||
                   compression == kImageJpeg;
        default:
            return false;
    }
}

/// As above, then at 20 the distance from the palette to the pixels, at 24 the palette's count, its
/// byte order (5 or 6) and its capacity (always 256); 3 bytes an entry.
bool palette_image_valid(const uint8_t* image, uint32_t size) {
    if (size < kImagePalette) return false;
    const uint16_t kind = get_u16(image + 10);
    const uint16_t compression = get_u16(image + 14);
    const uint16_t order = get_u16(image + 26);
    uint32_t entries = get_u16(image + 24);
    if (kind == kImageMask1) {
        if (entries < 2) entries = 2;  // a mask is painted in entry 1, whatever the count says
        if (compression != kImageRaw && compression != kImageMmr && compression != kImageFlate)
            return false;
    } else if (kind == kImageMask2 || kind == kImageMask4 || kind == kImageMask8) {
        if (entries == 0 || (compression != kImageRaw && compression != kImageFlate)) return false;
    } else {
        return false;
    }
    if ((order != kOrderBgr && order != kOrderRgb) || get_u16(image + 28) != kPaletteCapacity)
        return false;
    const uint32_t room = size - kImagePalette;
    return entries * 3 <= room && get_u32(image + 20) <= room;
}

/// An image is placed by its own resolution and needs a page with square pixels.
bool placement_valid(const uint8_t* record, const uint8_t* image) {
    const uint16_t resolution = get_u16(record + 10), y_resolution = get_u16(record + 14);
    if (y_resolution != 0 && y_resolution != resolution) return false;
    return get_u16(image + 12) != 0 || resolution == 0;
}

bool item_data_valid(const uint8_t* record, uint32_t used, const uint8_t* item, ImageForms forms,
                     WordMap& words) {
    const uint32_t kind = item_kind(item);
    const uint32_t offset = get_u32(item + 4);
    const bool text = kind == kItemRecognition;
    const bool plain = kind == kItemImage || kind == kItemImageOld;
    const bool palette = kind == kItemMask || kind == kItemMaskOld;
    if (!text && !plain && !palette) return offset <= used;

    if (offset > used || used - offset < 4) return false;
    const uint8_t* data = record + offset;
    const uint32_t size = get_u32(data);
    if (size < 4 || !words.take(offset, size)) return false;
    if (text) return recognition_valid(data, size);
    if (forms == ImageForms::kAny) return true;
    return (plain ? plain_image_valid(data, size) : palette_image_valid(data, size)) &&
           placement_valid(record, data);
}

/// Size, header length at 4, width, height, bits per pixel at 10, resolution, compression at 14
/// (raw, MMR, Flate, JPEG), colour kind at 16 (gray or colour, bilevel, palette), palette count
/// at 18.
bool page_bitmap_valid(const uint8_t* bitmap, uint32_t room, ImageForms forms) {
    if (room < kPageBitmapHeaderSize) return false;
    const uint32_t size = get_u32(bitmap);
    const uint32_t header = get_u16(bitmap + 4);
    if (size > room || header < kPageBitmapHeaderSize || header > size) return false;
    if (forms == ImageForms::kAny) return true;

    const uint32_t bits = get_u16(bitmap + 10);
    const uint32_t compression = get_u16(bitmap + 14);
    const uint32_t form = get_u16(bitmap + 16);
    if (!bitmap_form_known(bits, compression, form)) return false;

    uint64_t needed = header;
    if (form == kPixelsPalette) {
        const uint32_t full = 1u << bits, count = get_u16(bitmap + 18);
        if (count > full) return false;
        needed += 4 * (count ? count : full);
    }
    if (compression == kStoredRaw)
        needed += uint64_t{get_u16(bitmap + 8)} *
                  packed_row_bytes(get_u16(bitmap + 6), static_cast<int>(bits));
    return needed <= size;
}

}  // namespace

bool bitmap_form_known(uint32_t bits, uint32_t compression, uint32_t pixels) {
    const bool raw_or_flate = compression == kStoredRaw || compression == kStoredFlate;
    switch (bits) {
        case 0:  // one colour for the whole page, and no pixels
            return pixels == kPixelsPalette && compression == kStoredRaw;
        case 1:
            return pixels == kPixelsBilevel ? raw_or_flate || compression == kStoredMmr
                                            : pixels == kPixelsPalette && compression == kStoredRaw;
        case 4:
            return pixels == kPixelsPalette && raw_or_flate;
        case 8:
            return pixels == kPixelsDirect ? raw_or_flate || compression == kStoredJpeg
                                           : pixels == kPixelsPalette && raw_or_flate;
        case 24:
            return pixels == kPixelsDirect && (raw_or_flate || compression == kStoredJpeg);
        default:
            return false;
    }
}

bool recognition_valid(const uint8_t* text, uint32_t size) {
    if (size < kRecognitionHeaderSize) return false;
    uint64_t needed =
        kRecognitionHeaderSize + uint64_t{kRecognitionLineSize} * recognition_line_count(text);
    if (needed > size) return false;
    const uint32_t characters = recognition_character_count(text);
    if (characters != 0 && recognition_candidate_count(text) == 0) return false;
    needed += uint64_t{characters} * recognition_character_size(text);
    return needed <= size;
}

bool daof_valid(const uint8_t* record, uint32_t size, ImageForms forms) {
    if (size < kDaofHeaderSize) return false;
    const uint32_t used = daof_used(record);
    if (used > size || used < kDaofHeaderSize) return false;

    WordMap words(used);
    const uint32_t entries = daof_entry_count(record);
    if (!words.take(0, kDaofHeaderSize + entries * kDaofEntrySize)) return false;
    for (uint32_t i = 0; i < entries; ++i) {
        uint32_t offset = get_u32(daof_entry(record, i) + 24);
        while (offset != 0) {
            if (!words.take(offset, kDaofItemSize)) return false;
            const uint8_t* item = record + offset;
            if (!item_data_valid(record, used, item, forms, words)) return false;
            offset = get_u32(item + 8);
        }
    }
    return true;
}

bool nuvpage_valid(const uint8_t* page, uint32_t size, ImageForms forms) {
    if (size < kNuvHeaderSize + kNuvPageRecordSize) return false;
    const uint32_t total = nuvpage_size(page);
    const uint32_t count = nuvpage_object_count(page);
    if (get_u32(page) != kNuvMagic || get_u32(page + 4) != kNuvVersion || total > size ||
        get_u32(page + 16) != 1 || count < 1 || count > kNuvMaxObjects)
        return false;
    const uint32_t objects = kNuvHeaderSize + kNuvPageRecordSize + kNuvEntrySize * count;
    if (total < objects) return false;

    uint32_t begin[kNuvMaxObjects] = {}, end[kNuvMaxObjects] = {};
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t* entry = nuvpage_object_entry(page, i);
        const uint32_t kind = get_u32(entry), type = get_u32(entry + 4);
        const uint32_t offset = get_u32(entry + 12);
        if (type == kObjectEmpty) continue;
        if (offset < objects || offset > total) return false;

        const uint8_t* object = page + offset;
        const uint32_t room = total - offset;
        if (type == kObjectDaof) {
            if (kind < 2 || kind > 4 || !daof_valid(object, room, forms)) return false;
        } else if (type != kObjectBitmap || !page_bitmap_valid(object, room, forms)) {
            return false;
        }
        begin[i] = offset;
        end[i] = offset + get_u32(object);
        for (uint32_t k = 0; k < i; ++k)
            if (begin[i] < end[k] && begin[k] < end[i]) return false;
    }
    return true;
}

}  // namespace nuv
