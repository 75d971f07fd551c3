// JPEG decoder: sequential and progressive frames of 8-bit samples, from memory.
//
// A caller opens the data, asks for what it needs to know, decodes into a rectangle and lets the
// reader go. The data stays in place until then. Marker segments can be looked at any time; that
// does not disturb decoding.
#pragma once

#include <cstdint>
#include <memory>

#include "jpeg/codec.h"

namespace nuv {

struct JpegReader;
struct JpegReaderDeleter {
    void operator()(JpegReader* reader) const;
};
using JpegReaderPtr = std::unique_ptr<JpegReader, JpegReaderDeleter>;

// How to open, besides kJpegInPieces.
inline constexpr int kJpegNeedsEnd = 0;  // the data must hold an end marker
inline constexpr int kJpegAnyEnd = 4;    // data without an end marker is fine

/// Opens JPEG data and reads its headers up to the first scan.
JpegStatus jpgReadPrologFromMemory(const uint8_t* data, uint32_t size, int mode,
                                   JpegReaderPtr& reader);

// Coding processes.
inline constexpr uint32_t kJpegBaseline = 0x8000;
inline constexpr uint32_t kJpegExtended = 0x4000;
inline constexpr uint32_t kJpegProgressive = 0x2000;
inline constexpr uint32_t kJpegLossless = 0x1000;

JpegStatus jpgReadGetCodingProcess(JpegReader* reader, uint32_t* process);
JpegStatus jpgReadGetImageSize(JpegReader* reader, int32_t* width, int32_t* height);
JpegStatus jpgReadGetNumberOfChannels(JpegReader* reader, int32_t* channels);
JpegStatus jpgReadGetSamplePrecision(JpegReader* reader, int32_t* bits);
JpegStatus jpgReadGetMcuSize(JpegReader* reader, int32_t* width, int32_t* height);
JpegStatus jpgReadGetRestartInterval(JpegReader* reader, int32_t* mcus);
/// One byte H << 4 | V for each component, the last component's lowest.
JpegStatus jpgReadGetSubsamplingFactor(JpegReader* reader, uint32_t* sampling);

/// Finds a marker: the first of the data, or the next after the current segment. `length` is that
/// of the segment's body. 0xC0000302 when there is none left.
enum class MarkerSearch { from_start, next };
JpegStatus jpgReadSeekMarkerSegment(JpegReader* reader, MarkerSearch search, uint32_t* marker,
                                    uint32_t* length);
/// Copies the next bytes of the segment found last, at most n.
JpegStatus jpgReadReadMarkerData(JpegReader* reader, uint8_t* buffer, uint32_t n, uint32_t* count);

/// Samples leave in component order.
JpegStatus jpgReadSetNoColorConversion(JpegReader* reader);
/// The next piece of scan data, for a reader opened with kJpegInPieces.
JpegStatus jpgReadSetPartialBitstream(JpegReader* reader, const uint8_t* data, uint32_t size);

/// Decodes the next lines of a sequential frame into the rectangle, from its first line on. Each
/// call but the last asks for whole MCU rows.
JpegStatus jpgReadToRect(JpegReader* reader, const JpegRect& rect, int32_t lines);
/// The same for a progressive frame. With `one_scan` a call decodes one more scan and delivers the
/// image as it is by then; after the last one it answers 0xFFFFFFFF.
JpegStatus jpgReadProgressiveToRect(JpegReader* reader, const JpegRect& rect, int32_t lines,
                                    bool one_scan);
/// Whether every scan of a progressive frame was decoded.
JpegStatus jpgReadProgressiveIsCompleted(JpegReader* reader, bool* completed);

// Sequential frames at an eighth (level 0), a quarter (1), a half (2) or their full size (3).
// Another level than before starts again at the first line.
JpegStatus jpgReadScaleOutputGetImageSize(JpegReader* reader, int32_t* width, int32_t* height,
                                          int level);
/// Says at which reduced size, level 0 to 2, decoding goes on.
JpegStatus jpgReadScaleOutputSetLevel(JpegReader* reader, int level);
JpegStatus jpgReadScaleOutputToRect(JpegReader* reader, const JpegRect& rect, int32_t lines,
                                    int level);
/// Decodes the next MCUs of a row into the rectangle.
JpegStatus jpgReadScaleOutputMcuToRect(JpegReader* reader, const JpegRect& rect, int32_t mcus,
                                       int level);
/// The same at full size.
JpegStatus jpgReadMcuToRect(JpegReader* reader, const JpegRect& rect, int32_t mcus);

// Passing over data, from the start of the scan or from where decoding stands.
JpegStatus jpgReadSeekMcu(JpegReader* reader, int32_t count, bool from_start);
/// 0xFFFFFFFF without restart markers, or at another marker than those and the end.
JpegStatus jpgReadSeekRestartMarker(JpegReader* reader, int32_t count, bool from_start);

}  // namespace nuv
