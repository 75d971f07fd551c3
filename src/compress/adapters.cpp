// Image records to Flate and MMR data.
#include "compress/adapters.h"

#include "compress/flate.h"
#include "compress/mmr.h"
#include "nuv.h"

namespace nuv {
namespace {

// Turns the pixel rows of an image record into a zlib stream or MMR data in the caller's buffer.
// The type is first reduced to a key, which gives the bits per pixel or refuses the image. For
// Flate the rows go through one call of compress when they lie back to back, and through a loop
// over rows otherwise; for MMR both kinds of record meet in encode_bilevel. The size is set to 0
// ahead of the checks, so a refused call leaves no stale length behind.
constexpr int kFlateFailed = -107, kMmrFailed = -108;

/// Bits a pixel takes, with bit 8 set for an image with a palette; other bits of a type say how the
/// image came about.
uint32_t type_key(uint32_t type) {
    // Bits 12 to 14 survive the mask, so a type with one of them matches no key below and is
    // refused. Bit 16 of 0x10088 is dropped, which leaves 0x88, or 136.
    type &= 0x71DF;
    // With a palette, bits 6 and 7 go too: 0x188 becomes 0x108, or 264.
    return type & 0x100 ? type & ~0xC0u : type;
}

bool is_bilevel(uint32_t type) {
    return type_key(type) == 1 || type_key(type) == 257;
}

/// Rows with filler between them go through the compressor one by one.
int compress_rows(const uint8_t* rows, int32_t bytes_per_line, int32_t row_bytes, int32_t row_count,
                  uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    z_stream stream{};
    stream.next_out = buffer;
    stream.avail_out = capacity;
    int result = DFXzipInit_(&stream, Z_DEFAULT_COMPRESSION, kFlateVersion, sizeof stream);
    if (result != Z_OK) return result;
    // Filler stays out of the stream: with 10 bytes a line and 8 a row, bytes 0 to 7 and 10 to 17
    // are fed.
    for (int32_t y = 0; y < row_count && result == Z_OK; ++y, rows += bytes_per_line) {
        stream.next_in = const_cast<uint8_t*>(rows);
        stream.avail_in = static_cast<uInt>(row_bytes);
        result = DFXzip(&stream, Z_NO_FLUSH);
        // A full buffer cannot be enough here, as the last block and the checksum are still to
        // come. Stopping also keeps the next row from replacing input that was not yet taken.
        if (stream.avail_out == 0) result = Z_BUF_ERROR;
    }
    if (result == Z_OK) {
        result = DFXzip(&stream, Z_FINISH);
        if (result == Z_OK) result = Z_BUF_ERROR;  // more would come
        if (result == Z_STREAM_END) result = Z_OK;
    }
    *size = capacity - stream.avail_out;
    // Its result is dropped: a stream given up early reports Z_DATA_ERROR, but the state is freed
    // all the same.
    DFXzipEnd(&stream);
    return result;
}

int encode_bilevel(const OcrImage& image, uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    if (size) *size = 0;
    if (!image.data || image.width < 1 || image.height < 1 || !buffer || capacity < 2 || !size ||
        reinterpret_cast<uintptr_t>(buffer) % 2 != 0)
        return NUV_ERR_ARGUMENT;
    // Half the byte capacity is passed, so an odd last byte stays unused: 7 gives 3.
    const int64_t length = encode_mmr(image.data, image.bytes_per_line, image.width, image.height,
                                      buffer, capacity / 2);
    if (length >= 0) {
        *size = static_cast<uint32_t>(length);
        return 0;
    }
    return length == kMmrFull       ? NUV_ERR_BUFFER
           : length == kMmrNoMemory ? NUV_ERR_MEMORY
                                    : kMmrFailed;
}

}  // namespace

int KZ_Image2DFXmem(const uint8_t* rows, int32_t bytes_per_line, int32_t row_bytes,
                    int32_t row_count, uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    if (size) *size = 0;
    if (!rows || !buffer || !size || bytes_per_line < row_bytes || row_bytes < 1 || row_count < 1 ||
        capacity == 0)
        return NUV_ERR_ARGUMENT;
    const size_t total = static_cast<size_t>(row_bytes) * static_cast<size_t>(row_count);
    if (total > kMaxImageBytes) return NUV_ERR_MEMORY;

    int result;
    // Without filler the rows are one block of memory and need no loop.
    if (bytes_per_line == row_bytes) {
        size_t length = capacity;
        result = compress(buffer, &length, rows, total);
        *size = static_cast<uint32_t>(length);
    } else {
        result = compress_rows(rows, bytes_per_line, row_bytes, row_count, buffer, capacity, size);
    }
    // After a failure *size may hold the whole capacity or a partial count, so it is kept for
    // success alone.
    if (result == Z_OK && *size != 0) return 0;
    *size = 0;
    return result == Z_BUF_ERROR   ? NUV_ERR_BUFFER
           : result == Z_MEM_ERROR ? NUV_ERR_MEMORY
                                   : kFlateFailed;
}

int KZ_TBM2DFXmem(const TBM& image, uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    if (size) *size = 0;
    int bits;
    switch (type_key(image.type)) {
        case 1:
        case 257:
            bits = 1;
            break;
        case 2:
        case 258:
            bits = 2;
            break;
        case 4:
        case 260:
            bits = 4;
            break;
        case 8:
        case 264:
            bits = 8;
            break;
        case 136:
            bits = 24;
            break;
        default:
            return NUV_ERR_ARGUMENT;
    }
    if (image.width < 1) return NUV_ERR_ARGUMENT;
    const size_t row_bytes = packed_row_bytes(image.width, bits);
    // Tested before the row size is narrowed to int32_t for the call below.
    if (row_bytes > kMaxImageBytes) return NUV_ERR_MEMORY;
    return KZ_Image2DFXmem(pixels(image), image.bytes_per_line, static_cast<int32_t>(row_bytes),
                           image.height, buffer, capacity, size);
}

int KZ_TBM2MMRmem(const TBM& image, uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    if (is_bilevel(image.type)) return encode_bilevel(ocr_image(image), buffer, capacity, size);
    // encode_bilevel clears the size on its own path; a refused type has to do it here.
    if (size) *size = 0;
    return NUV_ERR_ARGUMENT;
}

int KZ_RBM2MMRmem(const RBM& raster, uint8_t* buffer, uint32_t capacity, uint32_t* size) {
    if (raster.kind == kKindBilevel)
        return encode_bilevel(ocr_image(raster), buffer, capacity, size);
    if (size) *size = 0;
    return NUV_ERR_ARGUMENT;
}

}  // namespace nuv
