// Delivers progressive frames: first every scan, or the next one, then the lines that are asked
// for.
#include <algorithm>

#include "jpeg/decode_state.h"

namespace nuv {
namespace {

/// Whether lines can be delivered, perhaps again from the first.
JpegStatus prepare_lines(JpegReader& reader, bool one_scan) {
    if (reader.lines_done > 0 && reader.lines_done == reader.height) {
        if (!reader.one_scan_a_call) return kJpegFailure;
        reader.one_scan_a_call = one_scan;
        reader.lines_done = 0;
    }
    if (reader.lines_done == 0 && one_scan) reader.one_scan_a_call = true;
    return reader.lines_done < reader.height ? kJpegOk : kJpegFailure;
}

}  // namespace

JpegStatus jpgReadProgressiveToRect(JpegReader* handle, const JpegRect& rect, int32_t lines,
                                    bool one_scan) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !rect.data) return kJpegInvalidHandle;
    if (!reader->progressive() || reader->precision != 8) return kJpegUnsupported;
    if (reader->component_count > rect.components) return kJpegUnsupported;
    JpegStatus status = prepare_lines(*reader, one_scan);
    if (status) return status;
    if (reader->lines_done == 0 && (status = decode_progressive_scans(*reader, one_scan)))
        return status;

    lines = std::min(lines, reader->height - reader->lines_done);
    // Whole MCU rows only: lines that a call before left out of a row are lines of this call.
    int32_t mcu_row = reader->lines_done / reader->mcu_height;
    JpegRect band = rect;
    for (int32_t left = lines; left > 0; left -= reader->mcu_height, ++mcu_row) {
        samples_from_store(*reader, mcu_row, kFullSizeLevel);
        write_strips(*reader, band, std::min(left, reader->mcu_height), reader->mcus_per_row,
                     kFullSizeLevel);
        band.data += int64_t{reader->mcu_height} * band.bytes_per_line;
    }
    reader->lines_done += std::max(lines, 0);
    return kJpegOk;
}

JpegStatus jpgReadProgressiveIsCompleted(JpegReader* handle, bool* completed) {
    const JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !completed) return kJpegInvalidHandle;
    if (!reader->progressive()) return kJpegUnsupported;
    *completed = jpgReadShowMarkerCode(*reader).marker == kMarkerEoi;
    return kJpegOk;
}

}  // namespace nuv
