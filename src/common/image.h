// The image records that every stage shares, their type codes and sizes, and the owning image.
//
// A page travels as a TBM (include/nuv.h). Stages that need less take an OcrImage or an
// ImageWindow; compact pages and the layout engine work on RBMs. Records are turned into one
// another by the functions below, never by a cast: each is a struct of its own with native
// pointers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>

#include "nuv.h"

namespace nuv {

// TBM image types.
inline constexpr uint32_t kTypeBilevel =
    NUV_IMAGE_BILEVEL;  // 1 bit, most significant first, a set bit is black
inline constexpr uint32_t kTypeGray = NUV_IMAGE_GRAY;      // 8-bit gray
inline constexpr uint32_t kTypeColour = NUV_IMAGE_COLOUR;  // 24 bits: blue, green, red
inline constexpr uint32_t kTypeMask = 385;                 // 1 bit, palette of two 3-byte entries
inline constexpr uint32_t kTypePalette4 =
    NUV_IMAGE_PALETTE4;  // 4 bits, palette of up to 16 entries
inline constexpr uint32_t kTypePalette8 =
    NUV_IMAGE_PALETTE8;  // 8 bits, palette of up to 256 entries

// RBM pixel kinds.
inline constexpr uint32_t kKindBilevel = NUV_KIND_BILEVEL;
inline constexpr uint32_t kKindGray = NUV_KIND_GRAY;
inline constexpr uint32_t kKindColour = NUV_KIND_COLOUR;

/// Raster record. Rows that we allocate are a multiple of 4 bytes long; those of a host or plug-in
/// may have any length.
struct RBM {
    uint8_t* data;
    int32_t bytes_per_line, width, height, resolution;
    uint32_t kind;
};

/// A 1-bit image as recognition, direction tests and segmentation take it.
struct OcrImage {
    uint8_t* data;
    int32_t bytes_per_line, width, height, resolution;
};

/// A window on an image buffer. `data` is the first byte of the whole image's first row; x and y
/// are the window's first pixel. 24-bit pixels are blue, green, red.
struct ImageWindow {
    uint8_t* data;
    int32_t bytes_per_line;
    int32_t rows;
    int32_t x, y;
    int32_t width, height;
};

/// Bits a pixel takes in an image of this TBM type; 0 for an unknown type.
constexpr int bits_per_pixel(uint32_t type) {
    switch (type) {
        case kTypeBilevel:
            return 1;
        case kTypePalette4:
            return 4;
        case kTypeGray:
        case kTypePalette8:
            return 8;
        case kTypeColour:
            return 24;
        default:
            return 0;
    }
}

/// Bytes that the pixels of one row fill, without filler.
constexpr size_t packed_row_bytes(int32_t width, int bits) {
    return (static_cast<size_t>(width) * static_cast<size_t>(bits) + 7) / 8;
}

/// The same rounded up to whole 32-bit words.
constexpr size_t aligned_row_bytes(int32_t width, int bits) {
    return (static_cast<size_t>(width) * static_cast<size_t>(bits) + 31) / 32 * 4;
}

constexpr size_t pixel_bytes(const TBM& image) {
    return static_cast<size_t>(image.height) * static_cast<size_t>(image.bytes_per_line);
}

inline uint8_t* pixels(const TBM& image) {
    return static_cast<uint8_t*>(image.data);
}

inline OcrImage ocr_image(const TBM& image) {
    return {pixels(image), image.bytes_per_line, image.width, image.height, image.x_res};
}
inline OcrImage ocr_image(const RBM& image) {
    return {image.data, image.bytes_per_line, image.width, image.height, image.resolution};
}
/// A 1-bit TBM over the pixels of an OcrImage.
inline TBM bilevel_tbm(const OcrImage& image) {
    return {image.data,       image.bytes_per_line, image.width, image.height, image.resolution,
            image.resolution, kTypeBilevel,         0,           nullptr};
}

struct FreeDeleter {
    void operator()(void* block) const { std::free(block); }
};
/// Bytes from malloc: an image's pixels can be handed to the host, which frees them through us.
using ByteBlock = std::unique_ptr<uint8_t[], FreeDeleter>;

/// The largest pixel buffer; more counts as "no memory".
inline constexpr size_t kMaxImageBytes = 0x7FFFFFFF;

/// A zeroed block, or null when there is no memory or the size is above kMaxImageBytes.
inline ByteBlock new_bytes(size_t size) {
    if (size > kMaxImageBytes) return nullptr;
    return ByteBlock(static_cast<uint8_t*>(std::calloc(size ? size : 1, 1)));
}

/// An image whose pixels are either the caller's (borrowed) or ours (owned and freed with it).
class PageImage {
  public:
    PageImage() = default;
    static PageImage borrow(const TBM& record) { return PageImage(record, nullptr); }
    /// Takes over `record.data`, which must come from malloc.
    static PageImage adopt(const TBM& record) { return PageImage(record, pixels(record)); }

    PageImage(PageImage&& other) noexcept
        : record(std::exchange(other.record, {})), owned_(std::move(other.owned_)) {}
    PageImage& operator=(PageImage&& other) noexcept {
        record = std::exchange(other.record, {});
        owned_ = std::move(other.owned_);
        return *this;
    }

    bool owned() const { return owned_ != nullptr; }
    bool empty() const { return record.data == nullptr; }
    void reset() { *this = PageImage(); }
    /// Hands the pixels on: the caller of this frees record.data when it was owned.
    TBM release() {
        owned_.release();
        return std::exchange(record, {});
    }

    TBM record{};

  private:
    PageImage(const TBM& r, uint8_t* owned) : record(r), owned_(owned) {}
    ByteBlock owned_;
};

}  // namespace nuv
