// What can be said about a JPEG stream before its first rows: settings, and segments of the
// caller's.
#include <algorithm>

#include "jpeg/encode_state.h"

namespace nuv {
namespace {

constexpr size_t kMaxSegment = 0xFFFF - 2;  // the length counts its own two bytes

/// Stores a setting that holds for the whole image: once the headers are written it is fixed.
template <class Store>
JpegStatus set_header(JpegWriter* writer, bool in_range, Store store) {
    // The handle is tested before headers_written is read through it. The range comes before the
    // state, so a bad value is reported as kJpegOutOfRange even after the headers are out.
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    if (!in_range) return kJpegOutOfRange;
    if (writer->headers_written) return kJpegWrongState;
    // Reached only when all three tests pass, so a refused call leaves the writer as it was.
    store(*writer);
    return kJpegOk;
}

/// There are two tables of each kind.
JpegStatus set_selector(JpegWriter* writer, int component, int selector,
                        uint8_t JpegComponent::*field) {
    // Computed before the handle is tested, which is harmless because it looks only at the
    // arguments. The lambda below indexes components with the number, and set_header runs it only
    // if this holds.
    const bool in_range =
        component >= 0 && component < kMaxComponents && (selector == 0 || selector == 1);
    return set_header(writer, in_range, [&](JpegWriter& w) {
        w.components[static_cast<size_t>(component)].*field = static_cast<uint8_t>(selector);
    });
}

}  // namespace

JpegStatus jpgWriteSetImageSize(JpegWriter* writer, int width, int height) {
    const bool in_range = width > 0 && width <= kMaxSide && height > 0 && height <= kMaxSide;
    return set_header(writer, in_range, [&](JpegWriter& w) {
        w.width = width;
        w.height = height;
    });
}

JpegStatus jpgWriteSetNumberOfChannels(JpegWriter* writer, int count) {
    return set_header(writer, count >= 1 && count <= kMaxComponents,
                      [&](JpegWriter& w) { w.component_count = count; });
}

JpegStatus jpgWriteSetQuantizationFactor(JpegWriter* writer, int quality) {
    return set_header(writer, quality >= 1 && quality <= 100,
                      [&](JpegWriter& w) { w.quality = quality; });
}

JpegStatus jpgWriteSetDefaultQuantizationTable(JpegWriter* writer, int table,
                                               const uint16_t* values) {
    // The range test below reads the values before set_header looks at the writer, so a null table
    // has to be turned away here.
    if (!values) return kJpegInvalidHandle;
    // The caller must supply kBlockSize entries; they are read only if the table number is good.
    // An entry of 0 could not serve as a divisor, and 255 is the most that the narrowing to
    // uint8_t below can keep.
    const bool in_range = (table == 0 || table == 1) &&
                          std::all_of(values, values + kBlockSize,
                                      [](uint16_t value) { return value >= 1 && value <= 255; });
    return set_header(writer, in_range, [&](JpegWriter& w) {
        for (size_t k = 0; k < kBlockSize; ++k)
            w.base_quantisation[static_cast<size_t>(table)][k] =
                static_cast<uint8_t>(values[kNaturalOrder[k]]);
    });
}

JpegStatus jpgWriteSetQuantizationTableSelector(JpegWriter* writer, int component, int selector) {
    return set_selector(writer, component, selector, &JpegComponent::quantisation_selector);
}

JpegStatus jpgWriteSetDCEntropyTableSelector(JpegWriter* writer, int component, int selector) {
    return set_selector(writer, component, selector, &JpegComponent::dc_selector);
}

JpegStatus jpgWriteSetACEntropyTableSelector(JpegWriter* writer, int component, int selector) {
    return set_selector(writer, component, selector, &JpegComponent::ac_selector);
}

JpegStatus jpgWriteSetRestartInterval(JpegWriter* writer, int mcus) {
    // The upper limit is what a 16-bit field can hold; 0 is accepted too.
    return set_header(writer, mcus >= 0 && mcus <= 0xFFFF,
                      [&](JpegWriter& w) { w.restart_interval = mcus; });
}

JpegStatus jpgWriteSetSubsamplingFactor(JpegWriter* writer, uint32_t sampling) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    int max_h = 1, max_v = 1, blocks = 0;
    // Goes over all kMaxComponents entries without asking component_count, so the check doesn't
    // depend on whether the number of channels was set before. Factors of 2 x 2, 1 x 1 and 1 x 1
    // add up to 4 + 1 + 1 = 6 blocks.
    for (int i = 0; i < kMaxComponents; ++i) {
        const int byte = component_sampling(sampling, i, kMaxComponents);
        max_h = std::max(max_h, byte >> 4);
        max_v = std::max(max_v, byte & 15);
        blocks += (byte >> 4) * (byte & 15);
    }
    if (blocks > kMaxBlocksPerMcu) return kJpegOutOfRange;
    // A second pass, because the maxima must be final before anything is divided into them.
    for (int i = 0; i < kMaxComponents; ++i) {
        const int byte = component_sampling(sampling, i, kMaxComponents);
        const int h = byte >> 4, v = byte & 15;
        // McuSampler takes max / factor as its step in pixels, which must be whole: 2 beside 1
        // gives a step of 2, but 3 beside 2 leaves a remainder and is refused. A factor of 0 skips
        // its test, since a remainder by 0 is undefined.
        if ((h && max_h % h) || (v && max_v % v)) return kJpegOutOfRange;
    }
    return set_header(writer, true, [&](JpegWriter& w) { w.sampling = sampling; });
}

JpegStatus jpgWriteSetSubsamplingMethod(JpegWriter* writer, int method) {
    return set_header(writer, method == 0 || method == 1, [&](JpegWriter& w) {
        w.subsampling = method == 0 ? Subsampling::top_left : Subsampling::mean;
    });
}

JpegStatus jpgWriteGetSubsamplingMethod(const JpegWriter* writer, int* method) {
    // Doesn't look at headers_written, so the method can be asked for at any time.
    if (!jpgCheckParam(writer) || !method) return kJpegInvalidHandle;
    *method = writer->subsampling == Subsampling::top_left ? 0 : 1;
    return kJpegOk;
}

JpegStatus jpgWriteSetInternalColorSpace(JpegWriter* writer, int space) {
    return set_header(writer, space == 0 || space == 1,
                      [&](JpegWriter& w) { w.stores_rgb = space == 1; });
}

JpegStatus jpgWriteSetNoColorConversion(JpegWriter* writer) {
    return set_header(writer, true, [](JpegWriter& w) { w.no_colour_conversion = true; });
}

JpegStatus jpgWriteWriteMarkerCode(JpegWriter* writer, uint32_t marker, size_t length) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    if (marker < kMarkerSof0 || marker > kMarkerCom || length < 1 || length > kMaxSegment)
        return kJpegOutOfRange;
    // A segment must have received its whole body before the next one begins.
    if (writer->segment_left != 0 || writer->headers_written) return kJpegWrongState;
    // From here on the writer owes this many body bytes; jpgWriteWriteMarkerData counts them down,
    // over as many calls as the caller likes.
    writer->segment_left = static_cast<uint32_t>(length);
    begin_segment(*writer, marker, writer->segment_left);
    return writer->output.failed() ? kJpegWriteFailed : kJpegOk;
}

JpegStatus jpgWriteWriteMarkerData(JpegWriter* writer, const void* data, size_t n,
                                   int32_t* written) {
    // Set ahead of every test, so that each failing return leaves -1 behind.
    if (written) *written = -1;
    if (!jpgCheckParam(writer) || !data) return kJpegInvalidHandle;
    // Takes no more than the segment still lacks: with 10 bytes left, an offer of 16 writes 10 and
    // reports 10. With no segment open this gives 0, which the next line refuses.
    n = std::min<size_t>(n, writer->segment_left);
    if (n == 0) return kJpegOutOfRange;
    if (!writer->output.put(data, n)) return kJpegWriteFailed;
    writer->segment_left -= static_cast<uint32_t>(n);
    if (written) *written = static_cast<int32_t>(n);
    return kJpegOk;
}

JpegStatus jpgWriteWriteMarkerSegment(JpegWriter* writer, uint32_t marker, const void* data,
                                      size_t length) {
    // Null data with length 0 passes here, but jpgWriteWriteMarkerCode then refuses the length.
    if (!data && length != 0) return kJpegInvalidHandle;
    const JpegStatus status = jpgWriteWriteMarkerCode(writer, marker, length);
    // The segment was opened with this same length, so one call completes it and the count isn't
    // needed.
    return status ? status : jpgWriteWriteMarkerData(writer, data, length, nullptr);
}

}  // namespace nuv
