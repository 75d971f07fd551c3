// The reader's record, and the steps of decoding that the decode_*.cpp files take on it.
//
// A frame is decoded in one of two ways. When the scan holds every component in frame order, as
// nearly all sequential files do, one row of MCUs after the other goes from the data to the
// caller's pixels (decode_rows.cpp). Progressive frames, and sequential ones in several scans, are
// first collected in a store of coefficients for the whole image (decode_scans.cpp). Either way a
// row of MCUs becomes one strip of samples for each component, and the strips become pixels
// (decode_output).
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "common/image.h"
#include "jpeg/bitstream.h"
#include "jpeg/codec.h"
#include "jpeg/decode_output.h"
#include "jpeg/decoder.h"
#include "jpeg/entropy_reader.h"

namespace nuv {

inline constexpr int kMaxScanComponents = 3;
inline constexpr int kFullSizeLevel = 3;

/// What a scan header says.
struct JpegScan {
    int component_count = 0;                               // 0 when there is no scan to decode
    std::array<uint8_t, kMaxScanComponents> components{};  // their indices in the frame
    uint8_t first_coefficient = 0, last_coefficient = 0;   // zigzag positions
    uint8_t refines = 0;  // 0 for a first scan of these coefficients
    uint8_t low_bit = 0;  // the lowest bit that the scan brings

    bool operator==(const JpegScan&) const = default;
};

/// The coefficients of a whole image, not dequantised: a plane of 8 x 8 blocks for each component,
/// in natural order inside a block.
struct CoefficientStore {
    struct Plane {
        size_t first_block = 0;
        int32_t blocks_per_row = 0;
    };
    std::unique_ptr<int16_t[], FreeDeleter> coefficients;
    std::array<Plane, kMaxComponents> planes;

    int16_t* block(int component, int32_t column, int32_t row) const {
        const Plane& p = planes[static_cast<size_t>(component)];
        return coefficients.get() +
               (p.first_block + static_cast<size_t>(row) * static_cast<size_t>(p.blocks_per_row) +
                static_cast<size_t>(column)) *
                   kBlockSize;
    }
};

struct JpegReader : JpegHandle {
    JpegReader() : JpegHandle(sizeof(JpegReader)) {}

    ComplibBitstream stream;  // markers and segments
    EntropyReader bits;       // the scan's data

    // The segment found last.
    uint32_t segment_length = 0, segment_done = 0;

    // What the header segments said.
    bool jfif_seen = false, adobe_seen = false;
    uint8_t adobe_transform = 0;
    ColourKind colour = ColourKind::as_stored;
    int tables_since_scan = 0;
    JpegScan scan;
    uint32_t first_scan_offset = 0;
    bool partial_allowed = false;

    // Progress.
    bool finished = false;  // every MCU decoded, or the end marker met
    int64_t mcus_left = 0;
    int32_t next_mcu_row = 0;
    int32_t output_level = -1;  // 3 full size, 2 to 0 a half to an eighth; -1 nothing delivered yet
    uint32_t end_of_band_run = 0;
    bool one_scan_a_call = false;

    // What the scans of a progressive frame brought so far. A coefficient has no more than 13 lower
    // bits to refine, and a tiny hostile file could otherwise have a huge image walked over and
    // over.
    struct ComponentProgress {
        bool has_dc = false;
        int refinement_scans = 0;
        std::array<uint8_t, kBlockSize> refinements{};  // of each coefficient
    };
    std::array<ComponentProgress, kMaxComponents> progress{};

    SampleStrips strips;
    CoefficientStore store;

    bool progressive() const { return frame_marker == kMarkerSof2; }
    bool sequential() const { return frame_marker == kMarkerSof0 || frame_marker == kMarkerSof1; }
};

// decode_markers.cpp

/// Reads everything up to the first scan's data.
JpegStatus read_headers(JpegReader& reader);
/// Reads the segments before a scan, and the scan header.
JpegStatus jpgReadParseScanLevel(JpegReader& reader);
/// Whether the coefficients of the whole image stay below the largest block of memory.
bool store_fits(const JpegReader& reader);

// decode_restart.cpp

/// The marker that follows at the next byte boundary of the scan's data, and the offset behind it.
struct NextMarker {
    uint32_t marker = 0;  // 0 for none
    uint32_t end = 0;
};
NextMarker jpgReadShowMarkerCode(const JpegReader& reader);
/// Segments are read next, from where the scan's data stands.
void leave_scan_data(JpegReader& reader);
/// Scan data is read next, from where the segments end.
void enter_scan_data(JpegReader& reader);
/// Forgets what decoding carries from block to block.
void reset_prediction(JpegReader& reader);
/// Acts on the markers where a restart interval ends. Without one, decoding goes on where it is.
JpegStatus jpgReadEpilogEntropyCodedSegment(JpegReader& reader);
/// Counts an MCU, or a block of a scan of one component, and ends the restart interval when it is
/// full.
inline JpegStatus count_mcu(JpegReader& reader) {
    if (++reader.mcus_since_restart != reader.restart_interval) return kJpegOk;
    return jpgReadEpilogEntropyCodedSegment(reader);
}

// decode_rows.cpp

/// Decodes the next MCU into column `mcu` of the strips, with `side` samples to a side of a block.
JpegStatus readBaseLineMCU(JpegReader& reader, int32_t mcu, int side);
/// Starts again at the first line.
void rewind(JpegReader& reader);

// decode_scans.cpp

/// Decodes scans into the store: one, or all up to the end marker.
JpegStatus decode_progressive_scans(JpegReader& reader, bool one_scan);
/// Decodes the scans of a sequential frame until every component had one.
JpegStatus decode_sequential_scans(JpegReader& reader);
/// Fills the strips with a row of MCUs from the store.
void samples_from_store(JpegReader& reader, int32_t mcu_row, int level);

}  // namespace nuv
