// Chroma is interpolated along the line and repeated down the page.
#include "jpeg/decode_output.h"

#include <algorithm>
#include <new>

#include "jpeg/decode_state.h"
#include "jpeg/upsample.h"

namespace nuv {
namespace {

/// The sample rows of line `line`. Rows that the line before had too are not made again.
SampleRows full_width_rows(JpegReader& reader, int32_t line, int32_t mcus, int level) {
    SampleRows rows{};
    for (size_t c = 0; c < static_cast<size_t>(reader.component_count); ++c) {
        const JpegComponent& component = reader.components[c];
        const int across = reader.max_h / component.h(), down = reader.max_v / component.v();
        const SampleStrips::Strip& strip = reader.strips.components[c];
        const uint8_t* source =
            strip.samples.get() + static_cast<size_t>(line / down) * strip.stride;
        // A component of full width needs no work row; its row is used where it lies in the strip.
        if (across == 1) {
            rows[c] = source;
            continue;
        }
        uint8_t* wide = reader.strips.wide[c].data();
        const size_t width = static_cast<size_t>(mcus) * static_cast<size_t>(component.h()) *
                             static_cast<size_t>(block_side(level));
        // The other lines reuse what the last such line left in `wide`, so lines have to be asked
        // for in order from 0, with the same `mcus` and `level`.
        if (line % down == 0) {
            if (level == kFullSizeLevel)
                interpolate_row(source, width, across, wide);
            else
                repeat_row(source, width, across, wide);
        }
        rows[c] = wide;
    }
    return rows;
}

}  // namespace

// Sized for blocks of 8 by 8, so smaller levels fit as well. 100 MCUs with factors 2 by 2 need a
// stride of 1600 and 25600 bytes. new_bytes reports failure by null, the vectors by an exception,
// and both end as false.
bool allocate_strips(JpegReader& reader) try {
    const size_t mcus = static_cast<size_t>(reader.mcus_per_row);
    for (size_t c = 0; c < static_cast<size_t>(reader.component_count); ++c) {
        const JpegComponent& component = reader.components[c];
        SampleStrips::Strip& strip = reader.strips.components[c];
        strip.stride = mcus * static_cast<size_t>(component.h()) * 8;
        strip.samples = new_bytes(strip.stride * static_cast<size_t>(component.v()) * 8);
        if (!strip.samples) return false;
        if (component.h() != reader.max_h)
            reader.strips.wide[c].resize(mcus * static_cast<size_t>(reader.mcu_width));
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

void write_strips(JpegReader& reader, const JpegRect& rect, int32_t lines, int32_t mcus,
                  int level) {
    const int32_t mcu_columns = reader.max_h * block_side(level);
    // Cuts off the padding of the last MCU: 7 MCUs of 16 columns make 112, but a rectangle of 100
    // gets 100. With 6 filled, only 96 columns are written.
    const size_t width = static_cast<size_t>(std::min(rect.width, mcus * mcu_columns));
    const ColourKind colour = reader.no_colour_conversion ? ColourKind::as_stored : reader.colour;
    uint8_t* out = rect.data;
    // Counts up from 0, as full_width_rows requires for its work rows.
    for (int32_t line = 0; line < lines; ++line, out += rect.bytes_per_line) {
        const SampleRows rows = full_width_rows(reader, line, mcus, level);
        if (colour == ColourKind::ycbcr)
            write_ycbcr(rows, width, out);
        else
            write_samples(rows, reader.component_count, colour == ColourKind::rgb, width, out);
    }
}

}  // namespace nuv
