// Opens JPEG data and answers questions about it.
#include "jpeg/decoder.h"

#include <new>

#include "jpeg/decode_state.h"

namespace nuv {
namespace {

// Needs at least 2 bytes, or size - 2 would wrap around; the caller checks the size first. The
// search runs backwards because the marker normally stands near the end, and it can skip offset 0,
// where the start marker is.
bool has_end_marker(const uint8_t* data, uint32_t size) {
    for (uint32_t at = size - 2; at > 0; --at)
        if (data[at] == 0xFF && data[at + 1] == 0xD9) return true;
    return false;
}

/// Hands out a value of the reader.
template <class Value, class Get>
JpegStatus answer(JpegReader* handle, Value* out, Get get) {
    const JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !out) return kJpegInvalidHandle;
    *out = get(*reader);
    return kJpegOk;
}

}  // namespace

// Defined here because deleting needs the complete JpegReader, whose members release the store and
// the strips.
void JpegReaderDeleter::operator()(JpegReader* reader) const {
    delete reader;
}

JpegStatus jpgReadPrologFromMemory(const uint8_t* data, uint32_t size, int mode,
                                   JpegReaderPtr& out) {
    // Emptied first, so that `out` holds a reader only if every step succeeds.
    out.reset();
    if (!data) return kJpegInvalidHandle;
    if (size == 0) return kJpegOutOfRange;
    if (size < kMarkerBytes || data[0] != 0xFF || data[1] != 0xD8) return kJpegBadData;
    // Data that comes in pieces, or whose end the caller leaves open, isn't searched for an end
    // marker.
    if ((mode & (kJpegInPieces | kJpegAnyEnd)) == 0 && !has_end_marker(data, size))
        return kJpegBadData;

    JpegReaderPtr reader(new (std::nothrow) JpegReader);
    if (!reader) return kJpegNoMemory;
    // Reading starts behind the start marker, which has just been checked.
    reader->stream = {data, size, kMarkerBytes};
    reader->partial_allowed = (mode & kJpegInPieces) != 0;
    const JpegStatus status = read_headers(*reader);
    if (!status) out = std::move(reader);
    return status;
}

JpegStatus jpgReadGetCodingProcess(JpegReader* reader, uint32_t* process) {
    return answer(reader, process, [](const JpegReader& r) {
        // Relies on the process flags being neighbouring bits in falling order: kMarkerSof0 gives
        // kJpegBaseline itself, and each following frame marker gives the next lower bit.
        return kJpegBaseline >> (r.frame_marker - kMarkerSof0);
    });
}

JpegStatus jpgReadGetImageSize(JpegReader* reader, int32_t* width, int32_t* height) {
    // The width is written before `height` is checked, so a null `height` returns an error with
    // the width already set.
    const JpegStatus status = answer(reader, width, [](const JpegReader& r) { return r.width; });
    return status ? status : answer(reader, height, [](const JpegReader& r) { return r.height; });
}

JpegStatus jpgReadGetNumberOfChannels(JpegReader* reader, int32_t* channels) {
    return answer(reader, channels, [](const JpegReader& r) { return r.component_count; });
}

JpegStatus jpgReadGetSamplePrecision(JpegReader* reader, int32_t* bits) {
    return answer(reader, bits, [](const JpegReader& r) { return r.precision; });
}

JpegStatus jpgReadGetMcuSize(JpegReader* reader, int32_t* width, int32_t* height) {
    const JpegStatus status =
        answer(reader, width, [](const JpegReader& r) { return r.mcu_width; });
    return status ? status
                  : answer(reader, height, [](const JpegReader& r) { return r.mcu_height; });
}

JpegStatus jpgReadGetRestartInterval(JpegReader* reader, int32_t* mcus) {
    return answer(reader, mcus, [](const JpegReader& r) { return r.restart_interval; });
}

JpegStatus jpgReadGetSubsamplingFactor(JpegReader* reader, uint32_t* sampling) {
    return answer(reader, sampling, [](const JpegReader& r) {
        // The first component ends up in the highest byte used: sampling bytes 0x22, 0x11 and 0x11
        // give 0x221111.
        uint32_t word = 0;
        for (int c = 0; c < r.component_count; ++c)
            word = word << 8 | r.components[static_cast<size_t>(c)].sampling;
        return word;
    });
}

JpegStatus jpgReadSetNoColorConversion(JpegReader* handle) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader) return kJpegInvalidHandle;
    reader->no_colour_conversion = true;
    return kJpegOk;
}

JpegStatus jpgReadSetPartialBitstream(JpegReader* handle, const uint8_t* data, uint32_t size) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader) return kJpegInvalidHandle;
    // Only a reader opened with kJpegInPieces takes further data.
    if (!reader->partial_allowed) return kJpegRefused;
    if (!data) return kJpegInvalidHandle;
    if (size == 0) return kJpegOutOfRange;
    // A new piece has no headers and is scan data from its first byte. The tables and mcus_left
    // carry over from before.
    reader->stream = {data, size, 0};
    // From now on rewind goes back to the start of this piece, not of the image.
    reader->first_scan_offset = 0;
    enter_scan_data(*reader);
    if (reader->mcus_left > 0) reader->finished = false;  // the piece before had its own end marker
    // The new entropy reader and the cleared predictors keep nothing of the piece before, so a
    // piece has to begin where prediction starts afresh, as it does after a restart marker.
    reader->reset_predictors();
    return kJpegOk;
}

}  // namespace nuv
