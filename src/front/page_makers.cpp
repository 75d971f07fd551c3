// Pages of type 0 (page image with an invisible text layer) and type 1 (text only).
//
// A page that can't be analysed or recognised is still worth storing as an image, so type 0 drops
// the text layer and goes on. Type 1 has nothing else to store: it fails, or warns when only some
// blocks can't be read.
#include "front/page_makers.h"

#include <cstring>

#include "front/analysis.h"
#include "front/nuvpage_builder.h"
#include "front/page_bitmap.h"
#include "nuv.h"
#include "ocr/recognition.h"
#include "platform/input_device.h"

namespace nuv {
namespace {

constexpr int32_t kLongestSide = 0xFFFF;

// A type-0 page has two entries: the bitmap, and the analysis record when there is one.
constexpr uint32_t kBitmapOffset = first_object_offset(2);
constexpr uint32_t kTextRecordOffset = first_object_offset(1);

// Appends the analysis record with the recognised text. The image's pixels, when owned, go as soon
// as there is a 1-bit copy to recognise from.
void type0ocrproc(PageImage& image, const AreaRect* area, uint8_t* page, uint32_t capacity,
                  const ModeTable& mode) {
    // The record goes where the page ends so far, so the caller must have finished the page with
    // its bitmap before this runs.
    const uint32_t offset = nuvpage_size(page);
    if (offset >= capacity) return;
    uint8_t* record = page + offset;
    const uint32_t room = capacity - offset;

    PageImage work;
    int result =
        KZ_spbinaDAOF(image.record, &work, area, record, room, mode[kModeProcessing], nullptr);
    // Only a copy that owns its pixels makes the source superfluous. Otherwise recognition may
    // still read from the image, which then has to stay.
    if (work.owned()) image.reset();
    if (result == 0) result = KZ_spmakeOCROF(record, room, work.record, 0);
    // Until here only bytes behind the finished size were written. Giving up leaves a valid page
    // without text, and the caller isn't told.
    if (result != 0) return;

    set_nuvpage_entry(page, 1, kEntryOcrRecord, kObjectDaof, offset);
    finish_nuvpage(page, offset + get_u32(record));
}

}  // namespace

bool sides_fit_page(const TBM& image) {
    return image.width > 0 && image.width <= kLongestSide && image.height > 0 &&
           image.height <= kLongestSide;
}

bool readable_page_image(const TBM& image) {
    // The row length must be known to be positive before the cast to size_t below, where -4 would
    // become a huge number and pass as long enough.
    if (!image.data || !sides_fit_page(image) || image.bytes_per_line <= 0) return false;
    const bool has_palette = image.type == kTypePalette4 || image.type == kTypePalette8;
    if (has_palette && !image.palette) return false;
    return static_cast<size_t>(image.bytes_per_line) >=
           packed_row_bytes(image.width, bits_per_pixel(image.type));
}

int KZ_spmakeTYPE0(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode) {
    if (!readable_page_image(image)) return NUV_ERR_ARGUMENT;
    // Rounds down to a multiple of 4, so 4099 counts as 4096.
    capacity &= ~3u;
    // Besides refusing a buffer without space for pixels, this keeps the unsigned subtraction of
    // kBitmapOffset below from wrapping.
    if (capacity <= kBitmapOffset + bitmap_header_size(image)) return NUV_ERR_BUFFER;

    begin_nuvpage(buffer, 0, 2);
    PageBitmap bitmap = begin_bitmap(buffer + kBitmapOffset, capacity - kBitmapOffset, image,
                                     static_cast<uint32_t>(bits_per_pixel(image.type)), kStoredRaw);
    const int result = store_pixels(bitmap, image, mode);
    if (result != 0) return result;
    set_nuvpage_entry(buffer, 0, kEntryBitmap, kObjectBitmap, kBitmapOffset);
    // The page is complete from here on, with the bitmap alone. type0ocrproc reads this size to
    // find its place, and finishes the page a second time if it succeeds.
    finish_nuvpage(buffer, kBitmapOffset + finish_bitmap(bitmap));

    if (!(language & kNoOcr)) {
        PageImage page = PageImage::borrow(image);
        type0ocrproc(page, area, buffer, capacity, mode);
    }
    return 0;
}

int KZ_spmakeTYPE0jpgX(const JpegCopyFn& copy, uint32_t n, PageImage& image, uint8_t* buffer,
                       uint32_t capacity, uint32_t language, const ModeTable& mode) {
    if (!sides_fit_page(image.record)) return NUV_ERR_ARGUMENT;
    capacity &= ~3u;
    const uint32_t header = bitmap_header_size(image.record);
    if (capacity <= kBitmapOffset + header) return NUV_ERR_BUFFER;
    // Subtracting is safe only after the check above. With 1000 bytes left behind the header, n =
    // 999 passes and n = 1000 is refused.
    if (n == 0 || n >= capacity - kBitmapOffset - header) return NUV_ERR_BUFFER;

    begin_nuvpage(buffer, 0, 2);
    // Any type other than colour is declared as 8 bits, whatever its own depth, since this
    // describes the JPEG data and not the pixels in the record.
    const uint32_t bits = image.record.type == kTypeColour ? 24 : 8;
    PageBitmap bitmap = begin_bitmap(buffer + kBitmapOffset, capacity - kBitmapOffset, image.record,
                                     bits, kStoredJpeg);
    // Called once and before recognition, so a stream that the copier frees no longer takes memory
    // while the text layer is made.
    const int result = copy(bitmap.bytes + bitmap.size, n);
    if (result != 0) return result;
    // The copier wrote behind the header without touching the bitmap's count, so n is added by
    // hand before finish_bitmap works out the final size.
    bitmap.size += n;
    set_nuvpage_entry(buffer, 0, kEntryBitmap, kObjectBitmap, kBitmapOffset);
    finish_nuvpage(buffer, kBitmapOffset + finish_bitmap(bitmap));

    // An image may come with sides and type but no pixels; the page then holds just the JPEG data.
    if (!(language & kNoOcr) && !image.empty())
        type0ocrproc(image, nullptr, buffer, capacity, mode);
    return 0;
}

int KZ_spmakeTYPE1(const TBM& image, const AreaRect* area, uint8_t* buffer, uint32_t capacity,
                   uint32_t language, const ModeTable& mode) {
    // This mode bit demands equal resolutions on both axes and replaces the processing options by
    // 0.
    const bool reserved_output = mode[kModeReservedOutput] & 1;
    if (reserved_output && image.x_res != image.y_res) return NUV_ERR_ARGUMENT;
    if (!readable_page_image(image)) return NUV_ERR_ARGUMENT;
    capacity &= ~3u;
    if (capacity <= kTextRecordOffset) return NUV_ERR_BUFFER;

    begin_nuvpage(buffer, 1, 1);
    uint8_t* record = buffer + kTextRecordOffset;
    const uint32_t room = capacity - kTextRecordOffset;
    PageImage work;
    int result = KZ_spbinaDAOF(image, &work, area, record, room,
                               reserved_output ? 0 : mode[kModeProcessing], nullptr);
    // Stays 0 when OCR is off. The analysis record is then stored without recognition and the
    // answer is 0, not the warning.
    int lost_blocks = 0;
    if (result == 0 && !(language & kNoOcr))
        result = KZ_spmakeOCROF(record, room, work.record, language, &lost_blocks);
    // Any result other than 0 ends the call before the entry is set, as this page has no bitmap to
    // fall back on.
    if (result != 0) return result;

    set_nuvpage_entry(buffer, 0, kEntryOcrRecord, kObjectDaof, kTextRecordOffset);
    finish_nuvpage(buffer, kTextRecordOffset + get_u32(record));
    // The page is finished even when the warning is returned, and KZ_spmake still writes it.
    return lost_blocks > 0 ? NUV_WARN_NO_TEXT : 0;
}

int build_page(int page_type, const TBM& image, const AreaRect* area, uint8_t* buffer,
               uint32_t capacity, uint32_t language, const ModeTable& mode) {
    switch (page_type) {
        case NUV_PAGE_IMAGE:
            return KZ_spmakeTYPE0(image, area, buffer, capacity, language, mode);
        case NUV_PAGE_TEXT:
            return KZ_spmakeTYPE1(image, area, buffer, capacity, language, mode);
        case NUV_PAGE_COMPACT:
            return KZ_spmakeTYPE2(image, area, buffer, capacity, language, mode);
        // Takes every other value, not just one type, so an unknown number also ends up here.
        default:
            return KZ_spmakeTYPE3(image, area, buffer, capacity, language, mode);
    }
}

JpegCopyFn outputmemfree(ByteBlock& stream) {
    // Holds a reference to the caller's block, which must outlive the function object. It serves
    // one call only: afterwards the block is empty.
    return [&stream](uint8_t* destination, uint32_t n) {
        std::memcpy(destination, stream.get(), n);
        stream.reset();
        return 0;
    };
}

JpegCopyFn outputfile(const char* path) {
    // Keeps the pointer and not the text, so the path must stay valid until the call. The file is
    // opened then, not when the copier is made.
    return [path](uint8_t* destination, uint32_t n) {
        InputDevice file;
        int status;
        const bool copied =
            KZIN_open(&file, path, 0) == 0 && KZIN_read(&file, destination, n, &status) == n;
        return copied ? 0 : NUV_ERR_CONTAINER;
    };
}

JpegCopyFn outputmem(const void* data) {
    // Nothing is copied until the call, so the caller's memory must still be there then and hold
    // at least n bytes.
    return [data](uint8_t* destination, uint32_t n) {
        std::memcpy(destination, data, n);
        return 0;
    };
}

}  // namespace nuv
