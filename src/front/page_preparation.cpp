// What may happen to a page's pixels before a page maker sees them: binarisation, turning upright
// and straightening.
#include <cstring>

#include "correction/correction.h"
#include "front/analysis.h"
#include "front/page_road.h"
#include "front/setup.h"
#include "imageprep/binarise.h"
#include "nuv.h"

namespace nuv {
namespace {

/// Positive, as the page can be stored all the same.
constexpr int kDetectionFailed = 104;

// Whether corrected pixels are smoothed: the filter has a bit for each kind of image.
int check_rotfilter(const TBM& image, uint32_t filter) {
    switch (image.type) {
        case kTypeBilevel:
            return (filter >> 0) & 1;
        case kTypeGray:
            return (filter >> 1) & 1;
        case kTypeColour:
            return (filter >> 2) & 1;
        default:
            return 1;
    }
}

}  // namespace

AreaRect turned_area(const AreaRect& area, int direction, int32_t width, int32_t height) {
    // The area is the host's and may be anything.
    const auto from_right = static_cast<int32_t>(int64_t{width} - area.x - area.width);
    const auto from_bottom = static_cast<int32_t>(int64_t{height} - area.y - area.height);
    switch (direction) {
        case 90:
            return {area.y, from_right, area.height, area.width};
        case 180:
            return {from_right, from_bottom, area.width, area.height};
        case 270:
            return {from_bottom, area.x, area.height, area.width};
        default:
            return area;
    }
}

int binarise_over_pixels(TBM& image) {
    const int32_t row = static_cast<int32_t>(packed_row_bytes(image.width, 1));
    const size_t size = static_cast<size_t>(row) * image.height;
    const ByteBlock bilevel = new_bytes(size);
    if (!bilevel) return NUV_ERR_MEMORY;
    const int result = KZ_nitbina(image, bilevel.get(), row, nullptr);
    if (result < 0) return result;

    std::memcpy(image.data, bilevel.get(), size);
    image.bytes_per_line = row;
    image.type = kTypeBilevel;
    image.palette_count = 0;
    image.palette = nullptr;
    return 0;
}

int DoPreproc(const TBM& image, PageImage* corrected, AreaRect* area, uint32_t options) {
    const bool deskew = (options & NUV_OPT_DESKEW) && image.type != kTypePalette4;
    const bool rotate = options & NUV_OPT_ROTATE;
    if (!deskew && !rotate) return 0;

    int32_t direction = 0;
    double skew = 0.0;
    int result = KZ_spDocDetect(image, rotate ? &direction : nullptr, deskew ? &skew : nullptr,
                                nuvcv2_mode[kModeProcessing]);
    if (result < 0) return kDetectionFailed;
    if (result == NUV_SKEW_UNDECIDED || result == NUV_SKEW_NO_TEXT) result = 0;
    if (result != 0 || (skew == 0.0 && direction == 0)) return result;

    TBM straight{};
    result =
        KZ_TBMcorrect(&image, &straight, skew, direction, check_rotfilter(image, setup.rotfilter));
    *corrected = PageImage::adopt(straight);
    if (result >= 0 && area) *area = turned_area(*area, direction, image.width, image.height);
    return result;
}

void adopt_corrected(PageImage& page, PageImage corrected, size_t room) {
    const size_t size = pixel_bytes(corrected.record);
    if (size > room) {
        page = std::move(corrected);
        return;
    }
    // The corrected palette lies behind the corrected pixels and goes with them.
    std::memcpy(page.record.data, corrected.record.data, size);
    void* const data = page.record.data;
    void* const palette = page.record.palette;
    page.record = corrected.record;
    page.record.data = data;
    page.record.palette = palette;
}

}  // namespace nuv
