// The calls that take a page as a host's simple image record and turn it into the library's own.
#include <optional>

#include "front/guard.h"
#include "front/page_makers.h"
#include "front/setup.h"
#include "nuv.h"

namespace nuv {
namespace {

// The record returned points at the host's own pixels; nothing is copied. The one resolution
// serves both axes, and there is never a palette. A kind outside the three gives no value, which
// both callers turn into NUV_ERR_ARGUMENT.
std::optional<TBM> page_image(const MakeImage& image) {
    uint32_t type;
    switch (image.kind) {
        case NUV_KIND_BILEVEL:
            type = kTypeBilevel;
            break;
        case NUV_KIND_GRAY:
            type = kTypeGray;
            break;
        case NUV_KIND_COLOUR:
            type = kTypeColour;
            break;
        default:
            return std::nullopt;
    }
    return TBM{image.data,       image.bytes_per_line, image.width, image.height,
               image.resolution, image.resolution,     type,        0,
               nullptr};
}

// 0 for a combination that no image type stands for.
uint32_t image_type(const ExMakeImage& image) {
    const bool palette = image.palette != nullptr;
    // The lower bound matters because the count is signed here but is cast to uint32_t in the page
    // record: -1 would become 4294967295 colours.
    const auto colours_up_to = [&](int32_t most) {
        return image.colour_count >= 0 && image.colour_count <= most;
    };
    switch (image.bit_count) {
        case 1:
            return image.bilevel && !palette ? kTypeBilevel : 0;
        case 4:
            return palette && colours_up_to(16) ? kTypePalette4 : 0;
        case 8:
            // With a palette the bilevel flag isn't looked at: 256 colours pass, 257 give 0.
            // Without one the pixels are gray, and a set flag contradicts that.
            if (palette) return colours_up_to(256) ? kTypePalette8 : 0;
            return image.bilevel ? 0 : kTypeGray;
        case 24:
            return kTypeColour;
        default:
            return 0;
    }
}

// From inclusive edges to a size. The edges are the host's and may be anything.
AreaRect page_area(const MakeArea& area) {
    // Both edges belong to the area, so left 10 and right 19 give a width of 10. The subtraction
    // runs in 64 bits because right minus left can overflow int32_t, which is undefined.
    return {area.left, area.top, static_cast<int32_t>(int64_t{area.right} - area.left + 1),
            static_cast<int32_t>(int64_t{area.bottom} - area.top + 1)};
}

}  // namespace

int NUVC_spmakemem(const TBM* image, const AreaRect* area, void* buffer, uint32_t capacity) {
    if (setup.NUV_setupFlg != kStateMemory) return NUV_ERR_STATE;
    if (!image || !buffer) return NUV_ERR_ARGUMENT;
    // Works on a copy, so that the second pass is switched off for this call alone and nuvcv2_mode
    // stays as the host set it.
    ModeTable mode = nuvcv2_mode;
    mode[kModeProcessing] &= ~kProcessSecondPass;
    return guarded(NUV_ERR_MEMORY, [&] {
        return build_page(static_cast<int>(setup.nuv_type), *image, area,
                          static_cast<uint8_t*>(buffer), capacity, OCRgetlang(), mode);
    });
}

}  // namespace nuv

using namespace nuv;

int NUVC_make(const MakeImage* image, const MakeArea* area) {
    // A null image is passed on so that NUVC_spmake can check the state first: NUV_ERR_STATE wins
    // over NUV_ERR_ARGUMENT.
    if (!image) return NUVC_spmake(nullptr, nullptr);
    const std::optional<TBM> page = page_image(*image);
    if (!page) return NUV_ERR_ARGUMENT;
    const AreaRect rectangle = area ? page_area(*area) : AreaRect{};
    return NUVC_spmake(&*page, area ? &rectangle : nullptr);
}

int NUVC_exmake(const ExMakeImage* image) {
    if (!image) return NUVC_spmake(nullptr, nullptr);
    const uint32_t type = image_type(*image);
    if (type == 0) return NUV_ERR_ARGUMENT;
    const TBM page{image->data,
                   image->bytes_per_line,
                   image->width,
                   image->height,
                   image->resolution,
                   image->resolution,
                   type,
                   static_cast<uint32_t>(image->colour_count),
                   image->palette};
    return NUVC_spmake(&page, nullptr);
}

int NUVC_makemem(const MakeImage* image, const MakeArea* area, void* buffer, uint32_t capacity) {
    // An empty value has two causes here. A missing image goes on as null, for NUVC_spmakemem to
    // answer after its state check; an unknown kind ends the call on the next line.
    const std::optional<TBM> page = image ? page_image(*image) : std::nullopt;
    if (image && !page) return NUV_ERR_ARGUMENT;
    const AreaRect rectangle = area ? page_area(*area) : AreaRect{};
    return NUVC_spmakemem(page ? &*page : nullptr, area ? &rectangle : nullptr, buffer, capacity);
}
