// Resamples gray and 24-bit pages to a lower resolution.
//
// Each output pixel is the mean of the 2 x 2 source pixels at its place. On the border of the page
// only pixels of the border itself count: two on an edge, one in a corner.
#include <algorithm>

#include "compact/background.h"
#include "compact/raster.h"
#include "compress/adapters.h"
#include "nuv.h"

namespace nuv {

namespace {

constexpr int kBadResolution = -2;
constexpr int kNoZoomMemory = -1;

/// Writes the output rows from the top. They may overwrite their own source as long as no output
/// row is longer than a source row and the step is at least 2: what is written has been read.
template <int Channels>
void zoom(const RBM& source, const RBM& out, int step) {
    const auto row = [](const RBM& image, int y) {
        return image.data + static_cast<ptrdiff_t>(y) * image.bytes_per_line;
    };
    const int last_row = source.height - 1, last_column = source.width - 1;
    for (int i = 0; i < out.height; ++i) {
        const bool top = i == 0, bottom = i == out.height - 1;
        const int y = top ? 0 : bottom ? last_row : std::min(i * step, last_row);
        const uint8_t* upper = row(source, y);
        const uint8_t* lower = top || bottom ? upper : row(source, std::min(y + 1, last_row));
        uint8_t* to = row(out, i);
        const auto put_mean = [&](int left, int right) {
            for (int c = 0; c < Channels; ++c) {
                const int a = left * Channels + c, b = right * Channels + c;
                *to++ = static_cast<uint8_t>((upper[a] + upper[b] + lower[a] + lower[b]) / 4);
            }
        };
        put_mean(0, 0);
        for (int j = 1; j < out.width - 1; ++j) {
            const int x = std::min(j * step, last_column);
            put_mean(x, std::min(x + 1, last_column));
        }
        if (out.width == 1) continue;
        // Only the corners take the source's last column.
        const int x = top || bottom ? last_column : std::min((out.width - 1) * step, last_column);
        put_mean(x, x);
    }
}

int scaled(int size, int target, int resolution) {
    return static_cast<int>(std::max<int64_t>(int64_t{size} * target / resolution, 1));
}

}  // namespace

int KZ_linearzoom(const RBM& source, RBM* result, ByteBlock* own, int resolution, bool in_place) {
    if (source.resolution < 1 || resolution < 1) return kBadResolution;
    if (source.kind != kKindGray && source.kind != kKindColour) return NUV_ERR_ARGUMENT;
    const bool colour = source.kind == kKindColour;
    const int step = source.resolution / resolution;
    RBM out{nullptr,
            0,
            scaled(source.width, resolution, source.resolution),
            scaled(source.height, resolution, source.resolution),
            resolution,
            source.kind};
    const size_t row = aligned_row_bytes(out.width, colour ? 24 : 8);
    const bool fits = row <= static_cast<size_t>(source.bytes_per_line);
    if (colour && in_place && step == 2 && fits) {
        out.data = source.data;
    } else {
        const size_t size = row * static_cast<size_t>(out.height);
        ByteBlock made = new_bytes(size);
        if (!made) return kNoZoomMemory;
        std::fill_n(made.get(), size, uint8_t{255});
        out.data = made.get();
        *own = std::move(made);
    }
    out.bytes_per_line = static_cast<int32_t>(row);
    colour ? zoom<3>(source, out, step) : zoom<1>(source, out, step);
    *result = out;
    return 0;
}

int KZ_TBMlinearzoom(const TBM& source, TBM* result, ByteBlock* own, int resolution,
                     bool in_place) {
    if (source.type != kTypeGray && source.type != kTypeColour && source.type != kTypeUnconverted)
        return NUV_ERR_ARGUMENT;
    RBM zoomed;
    const int status = KZ_linearzoom(raster_of(source), &zoomed, own, resolution, in_place);
    if (status != 0) return status;
    *result = page_of(zoomed);
    result->type = source.type;
    return 0;
}

}  // namespace nuv
