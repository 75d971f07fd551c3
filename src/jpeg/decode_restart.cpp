// Between the scan's data and the markers in it.
#include <algorithm>

#include "jpeg/decode_state.h"

namespace nuv {
namespace {

constexpr uint32_t kDnlLength = 4;

/// The number of lines, which a frame may leave open until its first scan is over.
void read_line_count(JpegReader& reader) {
    uint8_t field[2] = {};
    complibReadBitstreamFile(reader.stream, field, 2);
    if (complibMemToVal(field, 2) != kDnlLength) return;
    if (complibReadBitstreamFile(reader.stream, field, 2) == 2 && reader.height == 0)
        reader.height = static_cast<int32_t>(complibMemToVal(field, 2));
}

}  // namespace

NextMarker jpgReadShowMarkerCode(const JpegReader& reader) {
    const uint8_t* data = reader.stream.base;
    const size_t length = reader.stream.length;
    size_t at = reader.bits.position();
    if (at >= length || data[at] != 0xFF) return {};
    while (at < length && data[at] == 0xFF)
        ++at;
    if (at == length || data[at] < 0xC0) return {};
    return {0xFF00u | data[at], static_cast<uint32_t>(at + 1)};
}

void leave_scan_data(JpegReader& reader) {
    const size_t at = std::min<size_t>(reader.bits.position(), reader.stream.length);
    reader.stream.offset = static_cast<uint32_t>(at);
    reader.segment_length = reader.segment_done = 0;
}

void enter_scan_data(JpegReader& reader) {
    reader.bits = EntropyReader(reader.stream.base, reader.stream.length, reader.stream.offset);
}

void reset_prediction(JpegReader& reader) {
    reader.mcus_since_restart = 0;
    reader.end_of_band_run = 0;
    reader.reset_predictors();
}

JpegStatus jpgReadEpilogEntropyCodedSegment(JpegReader& reader) {
    for (;;) {
        const NextMarker next = jpgReadShowMarkerCode(reader);
        if (next.marker == 0) return kJpegOk;
        if (next.marker == kMarkerEoi) {
            reader.finished = true;
            return kJpegOk;
        }
        leave_scan_data(reader);
        if (next.marker >= kMarkerRst0 && next.marker < kMarkerSoi) {
            reader.stream.offset = next.end;
            reset_prediction(reader);
        } else if (next.marker == kMarkerDnl) {
            reader.stream.offset = next.end;
            read_line_count(reader);
        } else {
            // A scan header in the middle of a scan: only the same scan can go on after it.
            const JpegScan scan = reader.scan;
            const JpegStatus status = jpgReadParseScanLevel(reader);
            if (status) return status;
            if (!(reader.scan == scan)) return kJpegUnsupported;
        }
        enter_scan_data(reader);
    }
}

}  // namespace nuv
