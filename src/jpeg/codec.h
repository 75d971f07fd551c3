// What the JPEG encoder and decoder share: status codes, the image rectangle, and the record that
// every operation works on.
//
// The record holds the frame, its components and its tables. The writer (encoder.h) and the reader
// extend it with their own working state. A caller holds a pointer to it from the prolog to the
// epilog; each operation first makes sure with jpgCheckParam that it was given such a record.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "jpeg/huffman.h"

namespace nuv {

/// 0 is success; every other value is one of these.
using JpegStatus = uint32_t;

inline constexpr JpegStatus kJpegOk = 0;
inline constexpr JpegStatus kJpegFailure = 0xC0000000;     // general failure, or a failed stream
inline constexpr JpegStatus kJpegWrongState = 0xC0000001;  // or the bits end inside a byte
inline constexpr JpegStatus kJpegNoFile = 0xC0000002;      // or a bad file name
inline constexpr JpegStatus kJpegNoFolder = 0xC0000003;
inline constexpr JpegStatus kJpegNoMemory = 0xC0000008;
inline constexpr JpegStatus kJpegInvalidHandle = 0xC0000009;  // or a missing pointer
inline constexpr JpegStatus kJpegWriteProtected = 0xC0000013;
inline constexpr JpegStatus kJpegNoSuchOffset = 0xC0000019;  // in a file
inline constexpr JpegStatus kJpegWriteFailed = 0xC000001D;
inline constexpr JpegStatus kJpegOutOfRange = 0xC0000057;  // a parameter value
inline constexpr JpegStatus kJpegUnsupported = 0xC00000FE;
inline constexpr JpegStatus kJpegBadData = 0xC0000109;
inline constexpr JpegStatus kJpegNotPresent = 0xC0000300;  // Exif data, an IFD or an entry
inline constexpr JpegStatus kJpegFileNotOpened = 0xC0000301;
inline constexpr JpegStatus kJpegEndOfData = 0xC0000302;
inline constexpr JpegStatus kJpegBadSampling = 0x800018C0;  // H or V is 0 (writer)
inline constexpr JpegStatus kJpegBadSegmentLength = 0x80001881;
inline constexpr JpegStatus kJpegNoDcCode = 0x80001801;  // bits that no DC code covers
inline constexpr JpegStatus kJpegNoAcCode = 0x80001802;  // bits that no AC code covers
inline constexpr JpegStatus kJpegRefused = 0xFFFFFFFF;

// Markers.
inline constexpr int kMarkerBytes = 2;
inline constexpr uint32_t kMarkerSof0 = 0xFFC0;
inline constexpr uint32_t kMarkerSof1 = 0xFFC1;
inline constexpr uint32_t kMarkerSof2 = 0xFFC2;
inline constexpr uint32_t kMarkerSof3 = 0xFFC3;
inline constexpr uint32_t kMarkerDht = 0xFFC4;
inline constexpr uint32_t kMarkerRst0 = 0xFFD0;
inline constexpr uint32_t kMarkerSoi = 0xFFD8;
inline constexpr uint32_t kMarkerEoi = 0xFFD9;
inline constexpr uint32_t kMarkerSos = 0xFFDA;
inline constexpr uint32_t kMarkerDqt = 0xFFDB;
inline constexpr uint32_t kMarkerDnl = 0xFFDC;
inline constexpr uint32_t kMarkerDri = 0xFFDD;
inline constexpr uint32_t kMarkerApp0 = 0xFFE0;
inline constexpr uint32_t kMarkerApp1 = 0xFFE1;
inline constexpr uint32_t kMarkerApp14 = 0xFFEE;
inline constexpr uint32_t kMarkerCom = 0xFFFE;

/// How to open: scan data go from writer to reader in pieces (jpgWriteGetPartialBitstream and
/// jpgReadSetPartialBitstream).
inline constexpr int kJpegInPieces = 2;

/// Pixels that are encoded or decoded into: `components` bytes a pixel; three are blue, green, red.
struct JpegRect {
    int32_t width, height, bytes_per_line;
    int32_t components;
    int32_t bits_per_sample;
    uint8_t* data;  // first byte of the first row
};

inline constexpr int kMaxComponents = 4;
inline constexpr int kBlockSize = 64;  // coefficients, or samples, of an 8 x 8 block

struct JpegComponent {
    uint8_t identifier = 0;
    uint8_t sampling = 0;  // H << 4 | V
    uint8_t quantisation_selector = 0;
    uint8_t dc_selector = 0, ac_selector = 0;
    int32_t blocks = 0;  // blocks an MCU holds of it, H x V
    int32_t dc_predictor = 0;
    const uint32_t* quantisation = nullptr;  // 64 entries in zigzag order
    // Reader only, set by the scan header.
    const HuffTableRecord* dc_table = nullptr;
    const HuffTableRecord* ac_table = nullptr;

    int h() const { return sampling >> 4; }
    int v() const { return sampling & 15; }
};

struct JpegHandle {
    static constexpr uint32_t kSignature = 0x4A504547;  // "JPEG"

    explicit JpegHandle(uint32_t record_size) : signature(kSignature), size(record_size) {}
    JpegHandle(const JpegHandle&) = delete;
    JpegHandle& operator=(const JpegHandle&) = delete;
    ~JpegHandle() { signature = size = 0; }

    uint32_t signature;
    uint32_t size;  // of the whole record, the writer's or reader's part included

    // Frame.
    uint32_t frame_marker = kMarkerSof0;
    int32_t width = 0, height = 0;
    int32_t precision = 8;  // bits a sample
    int32_t component_count = 0;
    std::array<JpegComponent, kMaxComponents> components;
    int32_t restart_interval = 0;  // MCUs; 0: no restart markers

    // Geometry that follows from the frame.
    int32_t max_h = 1, max_v = 1;
    int32_t blocks_per_mcu = 0;
    int32_t mcu_width = 8, mcu_height = 8;  // pixels
    int32_t mcus_per_row = 0, mcu_rows = 0;

    // Progress.
    int32_t lines_done = 0;          // encoded or delivered so far
    int32_t mcus_since_restart = 0;  // since the last restart marker
    bool no_colour_conversion = false;

    // Tables 0 to 3.
    std::array<std::array<uint32_t, kBlockSize>, 4> quantisation{};  // zigzag order
    std::array<HuffTableRecord, 4> dc_tables, ac_tables;

    /// Fills in the geometry from the image's size and the components' sampling.
    void derive_geometry() {
        max_h = max_v = 1;
        blocks_per_mcu = 0;
        for (int i = 0; i < component_count; ++i) {
            JpegComponent& c = components[static_cast<size_t>(i)];
            c.blocks = c.h() * c.v();
            max_h = std::max(max_h, c.h());
            max_v = std::max(max_v, c.v());
            blocks_per_mcu += c.blocks;
        }
        mcu_width = 8 * max_h;
        mcu_height = 8 * max_v;
        mcus_per_row = (width + mcu_width - 1) / mcu_width;
        mcu_rows = (height + mcu_height - 1) / mcu_height;
    }
    void reset_predictors() {
        for (JpegComponent& c : components)
            c.dc_predictor = 0;
    }
};

/// Bytes of the coefficients of so many lines, from 8-bit samples up to 2 x 2 blocks a component.
inline int64_t jpgGetJPEGBlockMemorySize(const JpegHandle& handle, int32_t lines) {
    int64_t blocks = 0;
    for (const JpegComponent& c : handle.components)
        if (c.h() <= 2 && c.v() <= 2) blocks += c.h() * c.v();
    const int64_t mcu_rows = (int64_t{lines} + handle.mcu_height - 1) / handle.mcu_height;
    return kBlockSize * mcu_rows * handle.mcus_per_row * blocks;
}

/// The handle, or null when it is not a living record of this type (a writer given to the reader's
/// operations is refused by its size).
template <class Record>
Record* jpgCheckParam(Record* handle) {
    return handle && handle->signature == JpegHandle::kSignature && handle->size == sizeof(Record)
               ? handle
               : nullptr;
}

}  // namespace nuv
