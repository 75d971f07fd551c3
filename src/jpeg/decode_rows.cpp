// Delivers sequential frames, one row of MCUs after the other, at full or reduced size.
#include <algorithm>

#include "common/lanes.h"
#include "jpeg/decode_blocks.h"
#include "jpeg/decode_state.h"
#include "jpeg/inverse_dct.h"

namespace nuv {
namespace {

/// Whether the scan holds the whole frame in the order in which MCUs are built.
bool scan_is_whole_frame(const JpegReader& reader) {
    const JpegScan& scan = reader.scan;
    // A sequential frame may spread its components over several scans. The strips can't be filled
    // straight from such data, because the other components' blocks come only after this scan.
    if (scan.component_count != reader.component_count) return false;
    // decode_blocks walks the components in frame order, so the scan has to list them as 0, 1, 2;
    // any other order would put blocks into the wrong strip.
    for (int k = 0; k < scan.component_count; ++k)
        if (scan.components[static_cast<size_t>(k)] != k) return false;
    return true;
}

/// Decodes the blocks of an MCU into column `mcu` of the strips.
JpegStatus decode_blocks(JpegReader& reader, int32_t mcu, int side) {
    for (int c = 0; c < reader.component_count; ++c) {
        JpegComponent& component = reader.components[static_cast<size_t>(c)];
        const SampleStrips::Strip& strip = reader.strips.components[static_cast<size_t>(c)];
        const int h = component.h(), v = component.v();
        // Each MCU takes h * side samples of a strip's line: with h = 2 and side = 8, MCU 3 starts
        // at sample 48.
        uint8_t* const corner =
            strip.samples.get() + static_cast<size_t>(mcu) * static_cast<size_t>(h * side);
        for (int row = 0; row < v; ++row) {
            uint8_t* samples = corner + static_cast<size_t>(row * side) * strip.stride;
            for (int column = 0; column < h; ++column, samples += side) {
                alignas(16) int16_t block[kBlockSize];
                // An initialiser would become one string instruction, which starts slowly.
                for (int i = 0; i < kBlockSize; i += 8)
                    store_lanes(block + i, I16x8{});
                int last = 0;
                const JpegStatus status = jpgReadGetCoefficient(
                    reader.bits, component, component.quantisation, block, &last);
                if (status) return status;
                if (side == 8)
                    jpgReadInverseDCT(block, last, samples, strip.stride);
                else
                    reduced_inverse_dct(block, side, samples, strip.stride);
            }
        }
    }
    return kJpegOk;
}

/// Decodes MCUs into the strips, from the first column on.
JpegStatus decode_mcus(JpegReader& reader, int32_t count, int level) {
    for (int32_t mcu = 0; mcu < count; ++mcu) {
        const JpegStatus status = readBaseLineMCU(reader, mcu, block_side(level));
        if (status) return status;
    }
    return kJpegOk;
}

/// Fills the strips with the next row of MCUs.
JpegStatus next_strips(JpegReader& reader, int level) {
    // An existing store also decides for this branch: the scans behind it are already consumed, so
    // only the store can still give rows.
    if (!scan_is_whole_frame(reader) || reader.store.coefficients) {
        const JpegStatus status = decode_sequential_scans(reader);
        if (status) return status;
        if (reader.next_mcu_row >= reader.mcu_rows) return kJpegEndOfData;
        samples_from_store(reader, reader.next_mcu_row, level);
    } else {
        // Decodes the full row even if the caller's pixels need fewer columns, since the
        // entropy-coded data can only be read in order.
        const JpegStatus status = decode_mcus(reader, reader.mcus_per_row, level);
        if (status) return status;
    }
    ++reader.next_mcu_row;
    return kJpegOk;
}

// Rounds down, but never below 1: a size of 1001 at level 0 gives 1001 >> 3 = 125, and a size of 5
// gives 0, raised to 1.
int32_t reduced(int32_t size, int level) {
    return std::max(size >> (kFullSizeLevel - level), 1);
}

// The null test comes first because the later ones read the reader. The rectangle needs room for
// at least as many components as the frame has.
JpegStatus check_output(const JpegReader* reader, const JpegRect& rect, int level) {
    if (!reader || !rect.data) return kJpegInvalidHandle;
    if (level < 0 || level > kFullSizeLevel) return kJpegOutOfRange;
    if (!reader->sequential() || reader->precision != 8) return kJpegUnsupported;
    return reader->component_count > rect.components ? kJpegUnsupported : kJpegOk;
}

/// Another level than before starts again at the first line.
void set_level(JpegReader& reader, int level) {
    // While output_level is still -1 nothing is rewound, so a position reached by seeking before
    // the first output is kept.
    if (reader.output_level != level && reader.output_level != -1) rewind(reader);
    reader.output_level = level;
}

}  // namespace

JpegStatus readBaseLineMCU(JpegReader& reader, int32_t mcu, int side) {
    if (reader.finished) return kJpegEndOfData;
    const JpegStatus status = decode_blocks(reader, mcu, side);
    if (status) return status;
    // The last MCU returns before the checks below: no restart marker is looked for after it, even
    // if it fills the restart interval.
    if (--reader.mcus_left == 0) {
        reader.finished = true;
        return kJpegOk;
    }
    // The reader makes up for one bits missing at the very end, but no MCU can follow them.
    return reader.bits.past_end() ? kJpegEndOfData : count_mcu(reader);
}

void rewind(JpegReader& reader) {
    reader.lines_done = reader.next_mcu_row = 0;
    // The store holds the coefficients of the whole image, so resetting the row counters is enough
    // and no data is decoded again.
    if (reader.store.coefficients) return;
    // The offset must be set before enter_scan_data, which starts the entropy reader from it.
    reader.stream.offset = reader.first_scan_offset;
    enter_scan_data(reader);
    reset_prediction(reader);
    reader.finished = false;
    reader.mcus_left = int64_t{reader.mcus_per_row} * reader.mcu_rows;
}

JpegStatus jpgReadScaleOutputGetImageSize(JpegReader* handle, int32_t* width, int32_t* height,
                                          int level) {
    const JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !width || !height) return kJpegInvalidHandle;
    if (level < 0 || level > kFullSizeLevel) return kJpegOutOfRange;
    if (!reader->sequential()) return kJpegUnsupported;
    *width = reduced(reader->width, level);
    *height = reduced(reader->height, level);
    return kJpegOk;
}

// Accepts only the reduced levels 0 to 2. Choosing a level other than the one in use rewinds, so
// the next output starts at the first line.
JpegStatus jpgReadScaleOutputSetLevel(JpegReader* handle, int level) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader) return kJpegInvalidHandle;
    if (level < 0 || level >= kFullSizeLevel) return kJpegOutOfRange;
    set_level(*reader, level);
    return kJpegOk;
}

// Counts `lines` in lines of the reduced image and goes on from where the last call stopped. On
// failure, the rows written so far stay in the rectangle and in lines_done.
JpegStatus jpgReadScaleOutputToRect(JpegReader* handle, const JpegRect& rect, int32_t lines,
                                    int level) {
    JpegReader* reader = jpgCheckParam(handle);
    JpegStatus status = check_output(reader, rect, level);
    if (status) return status;
    set_level(*reader, level);
    // While the height is still open (0), the request can't be cut to the lines that remain.
    if (reader->height != 0) {
        // A height of 100 at level 2 gives 50 lines; with 32 done, 18 remain, and a request for 40
        // is cut to 18.
        const int32_t rest = reduced(reader->height, level) - reader->lines_done;
        if (rest < 1) return kJpegEndOfData;
        lines = std::min(lines, rest);
    }

    const int32_t mcu_height = reader->max_v * block_side(level);
    const int32_t mcu_width = reader->max_h * block_side(level);
    // Rounds up to whole MCUs: a width of 100 with MCUs 16 wide needs (100 + 15) / 16 = 7.
    const int32_t mcus =
        std::min(reader->mcus_per_row, (reduced(reader->width, level) + mcu_width - 1) / mcu_width);
    JpegRect band = rect;
    // Each pass uses up a whole row of MCUs. With MCUs 16 high, 20 lines are written as 16 and 4,
    // and the other 12 lines of the second row aren't kept for the next call. Requests before the
    // last one should therefore be multiples of mcu_height.
    for (int32_t left = lines; left > 0; left -= mcu_height) {
        if ((status = next_strips(*reader, level))) break;
        const int32_t written = std::min(left, mcu_height);
        write_strips(*reader, band, written, mcus, level);
        band.data += int64_t{mcu_height} * band.bytes_per_line;
        reader->lines_done += written;
    }
    return status;
}

JpegStatus jpgReadScaleOutputMcuToRect(JpegReader* handle, const JpegRect& rect, int32_t mcus,
                                       int level) {
    JpegReader* reader = jpgCheckParam(handle);
    JpegStatus status = check_output(reader, rect, level);
    if (status) return status;
    // This path decodes straight from the scan and never fills the store, so frames in several
    // scans are turned away.
    if (!scan_is_whole_frame(*reader)) return kJpegUnsupported;
    set_level(*reader, level);
    const int32_t mcu_width = reader->max_h * block_side(level);
    // A rectangle 20 wide with MCUs 16 wide takes (20 + 15) / 16 = 2 MCUs, so a partly covered one
    // is decoded too.
    mcus = std::min({mcus, reader->mcus_per_row, (rect.width + mcu_width - 1) / mcu_width});
    if (mcus < 1) return kJpegOk;
    if ((status = decode_mcus(*reader, mcus, level))) return status;
    // One call delivers at most one row of MCUs. It leaves lines_done and next_mcu_row alone; its
    // progress shows in the entropy reader and in mcus_left.
    const int32_t lines = std::min(rect.height, reader->max_v * block_side(level));
    write_strips(*reader, rect, lines, mcus, level);
    return kJpegOk;
}

JpegStatus jpgReadMcuToRect(JpegReader* reader, const JpegRect& rect, int32_t mcus) {
    return jpgReadScaleOutputMcuToRect(reader, rect, mcus, kFullSizeLevel);
}

JpegStatus jpgReadToRect(JpegReader* reader, const JpegRect& rect, int32_t lines) {
    return jpgReadScaleOutputToRect(reader, rect, lines, kFullSizeLevel);
}

}  // namespace nuv
