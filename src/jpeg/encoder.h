// Baseline JPEG encoder into memory or a file.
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

/// A new writer: quality 90, sampling 0x221111, plain subsampling. The mode is 0 or kJpegInPieces.
JpegStatus jpgWritePrologToMemory(JpegWriterPtr& writer, int mode = 0);
/// The same into a new file.
JpegStatus jpgWritePrologToFile(JpegWriterPtr& writer, const char* path);

// Settings. 0xC0000001 once the headers are written: they hold for the whole image.

/// A height set here counts before that of the rect.
JpegStatus jpgWriteSetImageSize(JpegWriter* writer, int width, int height);
JpegStatus jpgWriteSetNumberOfChannels(JpegWriter* writer, int count);
/// 1 to 100.
JpegStatus jpgWriteSetQuantizationFactor(JpegWriter* writer, int quality);
/// The table that quality 50 takes as it is: 0 luminance, 1 chrominance; 64 values from 1 to 255,
/// row-major.
JpegStatus jpgWriteSetDefaultQuantizationTable(JpegWriter* writer, int table,
                                               const uint16_t* values);
// Which table, 0 or 1, a component uses. Unless told, the first uses 0 and the others 1.
JpegStatus jpgWriteSetQuantizationTableSelector(JpegWriter* writer, int component, int selector);
JpegStatus jpgWriteSetDCEntropyTableSelector(JpegWriter* writer, int component, int selector);
JpegStatus jpgWriteSetACEntropyTableSelector(JpegWriter* writer, int component, int selector);
/// A restart marker follows so many MCUs each time; 0 for none.
JpegStatus jpgWriteSetRestartInterval(JpegWriter* writer, int mcus);
/// One byte H << 4 | V for each component, the last component's lowest.
JpegStatus jpgWriteSetSubsamplingFactor(JpegWriter* writer, uint32_t sampling);
/// 0 takes one sample of each group, 1 its mean.
JpegStatus jpgWriteSetSubsamplingMethod(JpegWriter* writer, int method);
JpegStatus jpgWriteGetSubsamplingMethod(const JpegWriter* writer, int* method);
/// Three components are coded as given, not turned into YCbCr.
JpegStatus jpgWriteSetNoColorConversion(JpegWriter* writer);
/// What such components are, for the reader: 0 YCbCr, 1 RGB.
JpegStatus jpgWriteSetInternalColorSpace(JpegWriter* writer, int space);

JpegStatus jpgWriteWriteMarkerSegment(JpegWriter* writer, uint32_t marker, const void* data,
                                      size_t length);
/// The same in pieces: first the marker with the length of all data, then the data. *written is how
/// much of a piece had room, -1 on failure.
JpegStatus jpgWriteWriteMarkerCode(JpegWriter* writer, uint32_t marker, size_t length);
JpegStatus jpgWriteWriteMarkerData(JpegWriter* writer, const void* data, size_t n,
                                   int32_t* written);

/// Encodes the next `lines` rows; rect.data is the first of them. rect.height is that of the whole
/// image, or 0 when it will only be known at the end. Every band but the last holds whole MCU rows.
JpegStatus jpgWriteFromRect(JpegWriter* writer, const JpegRect& rect, int lines);

/// For a writer that was opened with kJpegInPieces: everything so far, with an end marker. It stays
/// in place until the writer is used again. The next piece begins behind it, and its data can be
/// decoded apart. Before the first rows this gives the headers alone, for which size and channels
/// must be set.
JpegStatus jpgWriteGetPartialBitstream(JpegWriter* writer, const uint8_t*& data, uint32_t& size);

/// Ends the stream and hands it over. The writer takes no more rows.
JpegStatus jpgWriteEpilogToMemory(JpegWriterPtr writer, ByteBlock& data, uint32_t& size);
/// Ends the stream and closes the file.
JpegStatus jpgWriteEpilogToFile(JpegWriterPtr writer);

}  // namespace nuv
