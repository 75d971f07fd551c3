// Turning a page upright and straight, into a new image.
//
// With equal resolutions one rotation does both. Otherwise the page is turned by the right angle
// and then sheared, which keeps its pixels rectangular.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "correction/correction.h"
#include "imageprep/deskew.h"
#include "imageprep/free_rotate.h"
#include "imageprep/rotate_right_angle.h"
#include "nuv.h"

namespace nuv {
namespace {

// Checks a page, then builds the corrected copy in one new block that holds the pixels and, for
// palette images, the palette behind them. A skewed page with equal resolutions goes through
// rotate_once(), which adds skew and direction into one angle. Otherwise img_rot() writes the
// turned page into the block and shear() then straightens it there. The caller's record receives
// the new image only after all steps have succeeded.
constexpr int kDeskewFailed = -3;

constexpr double kPi = 3.141592653589793;
constexpr double kQuarter = 1.5707963267948966;

constexpr size_t kEntryBytes = 4;  // of a palette

// A count of 0 means a full palette, and larger counts are cut to what the pixel type can index:
// 300 becomes 256 for 8-bit pixels. Types without a palette give 0.
uint32_t palette_entries(const TBM& image) {
    const uint32_t full = image.type == kTypePalette4 ? 16 : image.type == kTypePalette8 ? 256 : 0;
    return image.palette_count == 0 ? full : std::min(image.palette_count, full);
}

/// The entry nearest to white, which fills what a turned page uncovers.
uint8_t checkpalette(const TBM& image) {
    const uint8_t* entry = static_cast<const uint8_t*>(image.palette);
    int brightest = 0;
    uint8_t index = 0;
    for (uint32_t i = 0; i < palette_entries(image); i++, entry += kEntryBytes) {
        // The weights add up to 256, so white gives 255 * 256 = 65280. The first of equally bright
        // entries wins, and an all-black palette gives index 0.
        const int brightness = 77 * entry[2] + 150 * entry[1] + 29 * entry[0];
        if (brightness > brightest) {
            brightest = brightness;
            index = static_cast<uint8_t>(i);
        }
    }
    return index;
}

// One byte that can be repeated over the whole image: 0 is white in 1-bit pages, 0xFF in gray and
// in each colour channel.
uint8_t background(const TBM& image) {
    if (image.type == kTypeBilevel) return 0;
    return image.type == kTypePalette8 ? checkpalette(image) : 0xFF;
}

using Rotation = int (*)(const ImageWindow&, const ImageWindow&, const PixelPoint&,
                         const PixelPoint&, double);

Rotation rotation_for(uint32_t type, bool smooth) {
    switch (type) {
        case kTypeBilevel:
            return smooth ? free_rotate1s : free_rotate1;
        case kTypeGray:
            return smooth ? free_rotate8s : free_rotate8;
        case kTypeColour:
            return smooth ? free_rotate24s : free_rotate24;
        default:
            return free_rotate8;  // palette indices can't be mixed
    }
}

ImageWindow whole(const TBM& image) {
    return {pixels(image), image.bytes_per_line, image.height, 0, 0, image.width, image.height};
}
PixelPoint centre(const TBM& image) {
    return {image.width / 2, image.height / 2};
}

int rotate_once(const TBM& source, const TBM& out, double skew, int direction, bool smooth) {
    const double turn = direction == 90    ? kQuarter
                        : direction == 180 ? -kPi
                        : direction == 270 ? -kQuarter
                                           : 0.0;
    // This has to come before the rotation, whose pixels it would otherwise wipe out.
    std::memset(out.data, background(source), pixel_bytes(out));
    const Rotation rotate = rotation_for(source.type, smooth);
    return rotate(whole(source), whole(out), centre(source), centre(out), skew + turn)
               ? NUV_ERR_ARGUMENT
               : 0;
}

int shear(const TBM& out, double skew, uint8_t fill) {
    switch (out.type) {
        case kTypeBilevel:
            return OCRDeskewRot_1EX(pixels(out), out.bytes_per_line, out.width, out.height, skew, 0,
                                    out.x_res, out.y_res);
        case kTypeColour:
            return OCRDeskewRot_24EX(pixels(out), out.bytes_per_line, out.width, out.height, skew,
                                     fill, fill, fill, out.x_res, out.y_res);
        default:
            return OCRDeskewRot_8EX(pixels(out), out.bytes_per_line, out.width, out.height, skew,
                                    fill, out.x_res, out.y_res);
    }
}

}  // namespace

int KZ_TBMcorrect(const TBM* source, TBM* destination, double skew, int direction, int smooth) {
    if (!destination) return NUV_ERR_ARGUMENT;
    if (!source) {
        destination->data = nullptr;
        return NUV_ERR_ARGUMENT;
    }
    // The copy keeps the source's pixel pointer when the next lines overwrite a shared record. The
    // old pixels are not freed here, so such a caller must hold its own pointer to them.
    const TBM image = *source;  // the two records may be one
    *destination = image;
    // Every failure below returns with this null still in place.
    destination->data = nullptr;
    const int bits = bits_per_pixel(image.type);
    if (bits == 0 || !image.data || image.width < 1 || image.height < 1) return NUV_ERR_ARGUMENT;
    // Rows may run bottom-up.
    if (static_cast<size_t>(std::abs(int64_t{image.bytes_per_line})) <
        packed_row_bytes(image.width, bits))
        return NUV_ERR_ARGUMENT;
    const uint32_t entries = palette_entries(image);
    if (entries && !image.palette) return NUV_ERR_ARGUMENT;
    if (direction != 0 && direction != 90 && direction != 180 && direction != 270)
        return NUV_ERR_ARGUMENT;
    if (!std::isfinite(skew)) return NUV_ERR_ARGUMENT;
    // Two of these pixels share a byte, while rotation_for() and shear() would hand them to the
    // 8-bit routines. They get the right-angle turn alone.
    if (image.type == kTypePalette4) skew = 0.0;

    TBM out = image;
    // A quarter turn exchanges the axes: 1000 x 2000 pixels at 200 x 100 dpi become 2000 x 1000 at
    // 100 x 200. The row length below depends on the new width.
    if (direction == 90 || direction == 270) {
        std::swap(out.width, out.height);
        std::swap(out.x_res, out.y_res);
    }
    out.bytes_per_line = static_cast<int32_t>(packed_row_bytes(out.width, bits));
    const size_t size = pixel_bytes(out);
    // Room for a full palette, 64 or 1024 bytes, even if fewer entries are copied.
    const size_t palette_room = image.type == kTypePalette4   ? 16 * kEntryBytes
                                : image.type == kTypePalette8 ? 256 * kEntryBytes
                                                              : 0;
    ByteBlock block = new_bytes(size + palette_room);
    if (!block) return NUV_ERR_MEMORY;
    out.data = block.get();

    if (skew != 0.0 && image.x_res == image.y_res) {
        const int result = rotate_once(image, out, skew, direction, smooth & 1);
        if (result != 0) return result;
    } else {
        // Direction 0 comes here too; without skew, this call alone fills the new image.
        if (img_rot(whole(image), direction, bits, out.bytes_per_line, block.get()) != 0)
            return NUV_ERR_ARGUMENT;
        if (skew != 0.0 && shear(out, skew, background(image)) != 0) return kDeskewFailed;
    }
    if (palette_room) {
        std::memcpy(block.get() + size, image.palette, entries * kEntryBytes);
        // The result has its own palette, which lives exactly as long as its pixels. A count of 0
        // stays 0 and so still means a full one.
        out.palette = block.get() + size;
        if (out.palette_count != 0) out.palette_count = entries;
    }
    // Until here an early return frees the block; from now on it belongs to the caller.
    block.release();
    *destination = out;
    return 0;
}

}  // namespace nuv
