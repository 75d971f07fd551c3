// Passes over parts of a sequential scan without delivering them.
#include <algorithm>

#include "jpeg/decode_state.h"

namespace nuv {

JpegStatus jpgReadSeekMcu(JpegReader* handle, int32_t count, bool from_start) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader) return kJpegInvalidHandle;
    if (!reader->sequential() || reader->precision != 8 ||
        reader->scan.component_count != reader->component_count)
        return kJpegUnsupported;
    if (from_start) rewind(*reader);
    // Reaching the end of the frame before the count runs out is no error.
    for (; count > 0 && !reader->finished; --count) {
        // Entropy codes vary in length, so MCUs have to be decoded to be passed over. Column 0 and
        // side 1 keep the work small, and each MCU overwrites the one before.
        const JpegStatus status = readBaseLineMCU(*reader, 0, 1);
        if (status) return status;
    }
    return kJpegOk;
}

JpegStatus jpgReadSeekRestartMarker(JpegReader* handle, int32_t count, bool from_start) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader) return kJpegInvalidHandle;
    if (reader->restart_interval == 0) return kJpegRefused;
    if (from_start) rewind(*reader);
    for (; count > 0; --count) {
        leave_scan_data(*reader);
        uint32_t marker = 0, length = 0;
        const JpegStatus status =
            jpgReadSeekMarkerSegment(reader, MarkerSearch::next, &marker, &length);
        if (status) return status;
        if (marker == kMarkerEoi) return kJpegOk;
        if (marker < kMarkerRst0 || marker >= kMarkerSoi) return kJpegRefused;
        enter_scan_data(*reader);
        reset_prediction(*reader);
        // Takes off a whole interval but keeps at least 1, so that readBaseLineMCU can still count
        // down to 0. With 70 left and an interval of 30, the steps are 40, 10 and 1.
        reader->mcus_left = std::max<int64_t>(reader->mcus_left - reader->restart_interval, 1);
    }
    return kJpegOk;
}

}  // namespace nuv
