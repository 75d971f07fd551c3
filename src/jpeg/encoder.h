// Baseline JPEG encoder into memory.
//
// Order of calls: prolog, settings, further marker segments (APP0, COM), the image rows in one or
// more bands, epilog. The first band writes the tables and headers and so fixes the settings.
#pragma once

#include <cstdint>
#include <memory>

#include "common/image.h"
#include "jpeg/codec.h"

namespace nuv {

struct JpegWriter;
struct JpegWriterDeleter {
    void operator()(JpegWriter* writer) const;
};
using JpegWriterPtr = std::unique_ptr<JpegWriter, JpegWriterDeleter>;

/// A new writer: quality 90, sampling 0x221111, plain subsampling.
JpegStatus jpgWritePrologToMemory(JpegWriterPtr& writer);

/// 1 to 100.
JpegStatus jpgWriteSetQuantizationFactor(JpegWriter* writer, int quality);
/// One byte H << 4 | V for each component, the last component's lowest.
JpegStatus jpgWriteSetSubsamplingFactor(JpegWriter* writer, uint32_t sampling);
/// 0 takes one sample of each group, 1 its mean.
JpegStatus jpgWriteSetSubsamplingMethod(JpegWriter* writer, int method);
/// Three components are coded as given, not turned into YCbCr.
JpegStatus jpgWriteSetNoColorConversion(JpegWriter* writer);

JpegStatus jpgWriteWriteMarkerSegment(JpegWriter* writer, uint32_t marker, const void* data,
                                      size_t length);

/// Encodes the next `lines` rows; rect.data is the first of them. rect.height is that of the whole
/// image, or 0 when it will only be known at the end. Every band but the last holds whole MCU rows.
JpegStatus jpgWriteFromRect(JpegWriter* writer, const JpegRect& rect, int lines);

/// Ends the stream and hands it over. The writer takes no more rows.
JpegStatus jpgWriteEpilogToMemory(JpegWriterPtr writer, ByteBlock& data, uint32_t& size);

}  // namespace nuv
