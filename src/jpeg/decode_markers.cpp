// Finds marker segments and reads what they say: tables, the frame header, the scan headers.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "jpeg/decode_state.h"

namespace nuv {
namespace {

// Walks a JPEG stream from marker to marker and turns its segments into the reader state that
// decoding needs. read_headers takes the steps in a fixed order: tables, frame header, MCU layout,
// first scan header, then quantisation and strips. jpgReadParseScanLevel does the scan part alone,
// tables up to SOS and then the scan header. The last two functions let a caller step through
// segments and read their bodies. They share the stream offset and the pair segment_length and
// segment_done, which tells next_segment how much of a segment is still to be passed.
constexpr int kMaxTablesBetweenScans = 8;
constexpr uint32_t kTableHeaderBytes = 17;  // of a DHT table: its number and 16 counts
// A first scan at low bit 13 leaves bits 12 to 0 to be refined, one bit a scan, which makes the 13
// refinements allowed below.
constexpr int kMaxLowBit = 13;
constexpr int kMaxRefinements = 13;      // of a coefficient
constexpr int kMaxRefinementScans = 64;  // of a component

/// Reads a segment's bytes one field after the other. Once the data ends, fields read as 0 and
/// `ended` stays set, so that a reader of several fields asks only once.
class FieldReader {
  public:
    explicit FieldReader(ComplibBitstream& stream) : stream_(stream) {}
    uint32_t u8() { return value(1); }
    uint32_t u16() { return value(2); }
    void bytes(uint8_t* out, uint32_t n) {
        if (complibReadBitstreamFile(stream_, out, n) < n) ended_ = true;
    }
    bool ended() const { return ended_; }

  private:
    // `n` is 1 or 2, as `raw` holds no more. It starts as zeros, so bytes that the stream can't
    // give count as 0.
    uint32_t value(int n) {
        uint8_t raw[2] = {};
        bytes(raw, static_cast<uint32_t>(n));
        return complibMemToVal(raw, n);
    }

    ComplibBitstream& stream_;
    bool ended_ = false;
};

struct Segment {
    uint32_t marker = 0;
    int32_t length = 0;  // of the body; below 0 when the length field is too small for itself
};

// RST0 to RST7, SOI and EOI have no length field, so the two bytes after them must not be read as
// one.
bool stands_alone(uint32_t marker) {
    return marker >= kMarkerRst0 && marker <= kMarkerEoi;
}

/// Moves past the next marker: a 0xFF, perhaps repeated, and a byte that is not 0.
JpegStatus next_marker(ComplibBitstream& stream, uint32_t* marker) {
    const uint8_t *at = stream.base + stream.offset, *const end = stream.base + stream.length;
    for (;;) {
        // In 12 FF 00 FF FF C4 the first 0xFF is followed by 0, an escaped data byte, and the
        // search goes on. The next two count as one prefix, the marker is 0xFFC4 and the offset
        // ends up behind the C4.
        at = std::find(at, end, 0xFF);
        at = std::find_if(at, end, [](uint8_t b) { return b != 0xFF; });
        if (at == end) {
            stream.offset = stream.length;
            return kJpegEndOfData;
        }
        if (*at++ != 0) break;
    }
    *marker = 0xFF00u | at[-1];
    stream.offset = static_cast<uint32_t>(at - stream.base);
    return kJpegOk;
}

// Passes what is left of the current segment. A length that reaches beyond the data stops at its
// end, and since both counters are cleared, a second call moves nothing.
void skip_segment(JpegReader& reader) {
    ComplibBitstream& stream = reader.stream;
    const uint32_t rest = reader.segment_length - reader.segment_done;
    stream.offset += std::min(rest, stream.length - stream.offset);
    reader.segment_length = reader.segment_done = 0;
}

/// The segment was read as far as it is of use; the next search starts here.
void end_segment(JpegReader& reader) {
    // With both counters equal, skip_segment has nothing to pass. A length field that claims more
    // than the fields just read is thereby ignored, and the bytes behind them are searched for a
    // marker.
    reader.segment_done = reader.segment_length;
}

// Leaves the stream at the first byte of the new segment's body. Markers without a body report
// length 0.
JpegStatus next_segment(JpegReader& reader, Segment* segment) {
    skip_segment(reader);
    *segment = {};
    const JpegStatus status = next_marker(reader.stream, &segment->marker);
    if (status) return status;
    // Codes below 0xFFC0 are refused, and the caller sees marker 0 instead of the code.
    if (segment->marker < kMarkerSof0) {
        segment->marker = 0;
        return kJpegRefused;
    }
    if (stands_alone(segment->marker)) return kJpegOk;
    FieldReader fields(reader.stream);
    // The length field counts its own two bytes: 31 means a body of 29, while 0 or 1 gives -2 or
    // -1. The signed value goes to the segment's reader; skipping uses 0 in its place.
    segment->length = static_cast<int32_t>(fields.u16()) - 2;
    if (fields.ended()) return kJpegEndOfData;
    reader.segment_length = static_cast<uint32_t>(std::max(segment->length, 0));
    return kJpegOk;
}

JpegStatus read_huffman_tables(JpegReader& reader, int32_t length) {
    // Tables are counted across segments until read_scan_header clears the count. This test turns
    // away a further segment, even an empty one; the one in the loop stops a ninth table within a
    // segment.
    if (reader.tables_since_scan >= kMaxTablesBetweenScans) return kJpegBadData;
    if (length < 0) return kJpegFailure;
    FieldReader fields(reader.stream);
    while (length > 0) {
        RawHuffTable table{};
        table.identifier = static_cast<uint8_t>(fields.u8());
        if ((table.identifier & 15) > 3) return kJpegBadData;
        if (++reader.tables_since_scan > kMaxTablesBetweenScans) return kJpegBadData;
        fields.bytes(table.counts.data(), 16);
        const int codes = table.code_count();
        // Tables must fill the body exactly. A body of 29 bytes holds one table of 12 codes: 29 -
        // 12 - 17 = 0. Anything left over is read as another table.
        length -= codes + static_cast<int32_t>(kTableHeaderBytes);
        if (length < 0) return kJpegBadSegmentLength;
        // Has to come before the symbols are read, because `codes` is the number of bytes written
        // into the table's symbol array.
        if (codes > kMaxHuffCodes) return kJpegBadData;
        fields.bytes(table.symbols.data(), static_cast<uint32_t>(codes));
        // Asked before the table is generated, so that no table is built from the zeros that stand
        // in for missing bytes.
        if (fields.ended()) return kJpegEndOfData;
        const JpegStatus status = jpgGenerateHuffmanTable(reader, table);
        if (status) return status;
    }
    end_segment(reader);
    return kJpegOk;
}

JpegStatus read_quantisation_tables(JpegReader& reader, int32_t length) {
    FieldReader fields(reader.stream);
    while (length > 0) {
        const uint32_t head = fields.u8();
        const bool wide = head >> 4 == 1;
        // A table of 64 entries takes 65 bytes, or 129 when the high nibble of its head is 1 and
        // the entries have two bytes each.
        length -= 1 + kBlockSize * (wide ? 2 : 1);
        if (length < 0) return kJpegBadSegmentLength;
        if ((head & 15) > 3) return kJpegBadData;
        std::array<uint32_t, kBlockSize> table;
        for (uint32_t& entry : table)
            entry = wide ? fields.u16() : fields.u8();
        // The table is stored only when it was read whole; a cut one leaves the earlier table of
        // that number in place.
        if (fields.ended()) return kJpegEndOfData;
        reader.quantisation[head & 15] = table;
    }
    end_segment(reader);
    return kJpegOk;
}

JpegStatus read_restart_interval(JpegReader& reader, int32_t length) {
    if (length != 2) return kJpegBadSegmentLength;
    FieldReader fields(reader.stream);
    reader.restart_interval = static_cast<int32_t>(fields.u16());
    end_segment(reader);
    return fields.ended() ? kJpegEndOfData : kJpegOk;
}

/// Reads the first bytes of an application segment when it has so many and begins with `name` and a
/// zero.
template <size_t N>
bool read_application(JpegReader& reader, int32_t length, std::string_view name,
                      std::array<uint8_t, N>& body) {
    if (length < static_cast<int32_t>(N)) return false;
    FieldReader fields(reader.stream);
    fields.bytes(body.data(), N);
    // Only these N bytes count as done. Whatever follows them in the segment is left for the next
    // skip_segment, also when the name doesn't match.
    reader.segment_done += N;
    return !fields.ended() && std::memcmp(body.data(), name.data(), name.size()) == 0 &&
           body[name.size()] == 0;
}

/// Markers that end the search for tables: frame headers and the scan header. Of the frames nobody
/// decodes, hierarchical lossless ones and the reserved marker among them are passed over.
bool begins_frame_or_scan(uint32_t marker) {
    if (marker == kMarkerSos) return true;
    return marker >= kMarkerSof0 && marker <= 0xFFCF && marker != kMarkerDht && marker != 0xFFC7 &&
           marker != 0xFFC8;
}

/// Acts on the segments up to the next frame or scan header.
JpegStatus parseTables(JpegReader& reader, uint32_t* marker) {
    // On success the returned header's body is still unread, and the caller goes on from there.
    // Segments without a branch below are passed by the next next_segment. EOI is one of them, so
    // a stream without a further header ends in kJpegEndOfData.
    for (;;) {
        Segment segment;
        JpegStatus status = next_segment(reader, &segment);
        if (status) return status;
        if (begins_frame_or_scan(segment.marker)) {
            *marker = segment.marker;
            return kJpegOk;
        }
        if (segment.marker == kMarkerDht) {
            status = read_huffman_tables(reader, segment.length);
        } else if (segment.marker == kMarkerDqt) {
            status = read_quantisation_tables(reader, segment.length);
        } else if (segment.marker == kMarkerDri) {
            status = read_restart_interval(reader, segment.length);
        } else if (segment.marker == kMarkerApp0) {
            std::array<uint8_t, 14> body{};
            // A segment that is too short or has another name is no error: it is skipped and the
            // flag stays as it was.
            if (read_application(reader, segment.length, "JFIF", body)) reader.jfif_seen = true;
        } else if (segment.marker == kMarkerApp14) {
            std::array<uint8_t, 12> body{};
            if (read_application(reader, segment.length, "Adobe", body)) {
                reader.adobe_seen = true;
                reader.adobe_transform = body[11];
            }
        }
        if (status) return status;
    }
}

JpegStatus read_frame_header(JpegReader& reader) {
    FieldReader fields(reader.stream);
    reader.precision = static_cast<int32_t>(fields.u8());
    reader.height = static_cast<int32_t>(fields.u16());
    reader.width = static_cast<int32_t>(fields.u16());
    reader.component_count = static_cast<int32_t>(fields.u8());
    if (reader.progressive() && reader.precision == 12) return kJpegUnsupported;
    // The count must be checked before the loop, as it bounds the index into `components`. Data
    // that ends before the count gives 0 and is reported here as bad data.
    if (reader.component_count < 1 || reader.component_count > kMaxComponents) return kJpegBadData;
    for (int c = 0; c < reader.component_count; ++c) {
        JpegComponent& component = reader.components[static_cast<size_t>(c)];
        component.identifier = static_cast<uint8_t>(fields.u8());
        component.sampling = static_cast<uint8_t>(fields.u8());
        component.quantisation_selector = static_cast<uint8_t>(fields.u8());
    }
    end_segment(reader);
    if (fields.ended()) return kJpegEndOfData;
    return reader.width == 0 ? kJpegBadData : kJpegOk;
}

/// MCU sizes and counts. Refuses sampling factors that leave a component without a whole number of
/// samples in every pixel group.
JpegStatus lay_out_mcus(JpegReader& reader) {
    const auto first = reader.components.begin(), last = first + reader.component_count;
    // A lone component isn't interleaved with others: its MCU is one block, whatever it says.
    if (reader.component_count == 1) first->sampling = 0x11;
    // This must precede the geometry and the remainders below, where a factor of 0 would be a
    // division by zero.
    if (std::any_of(first, last, [](const JpegComponent& c) {
            return c.h() < 1 || c.h() > 4 || c.v() < 1 || c.v() > 4;
        }))
        return kJpegBadData;

    reader.derive_geometry();
    // Factors 2 and 1 pass. With 3 and 2 the largest is 3, and 3 % 2 leaves 1, so the frame is
    // refused. full_width_rows divides by the same factors and counts on whole results.
    if (std::any_of(first, last, [&](const JpegComponent& c) {
            return reader.max_h % c.h() != 0 || reader.max_v % c.v() != 0;
        }))
        return kJpegUnsupported;
    // Widened before the multiplication, so that the product can't overflow 32 bits.
    reader.mcus_left = int64_t{reader.mcus_per_row} * reader.mcu_rows;
    return kJpegOk;
}

JpegStatus attach_quantisation(JpegReader& reader) {
    for (int c = 0; c < reader.component_count; ++c) {
        JpegComponent& component = reader.components[static_cast<size_t>(c)];
        if (component.quantisation_selector > 3) return kJpegBadData;
        const auto& table = reader.quantisation[component.quantisation_selector];
        // The first entry serves as the sign of a defined table, so a table that was read with a 0
        // there is refused too.
        if (table[0] == 0) return kJpegBadData;  // never defined
        // Points into the reader's own tables: a later DQT segment for this number changes the
        // values that the component sees.
        component.quantisation = table.data();
    }
    return kJpegOk;
}

// The first evidence wins: a JFIF segment, then Adobe's transform byte, where 0 means RGB, then
// the identifiers R, G and B. Without any of them three components are taken as YCbCr.
ColourKind colour_kind(const JpegReader& reader) {
    if (reader.component_count != 3) return ColourKind::as_stored;
    if (reader.jfif_seen) return ColourKind::ycbcr;
    if (reader.adobe_seen) return reader.adobe_transform != 0 ? ColourKind::ycbcr : ColourKind::rgb;
    const auto& c = reader.components;
    const bool named_rgb =
        c[0].identifier == 'R' && c[1].identifier == 'G' && c[2].identifier == 'B';
    return named_rgb ? ColourKind::rgb : ColourKind::ycbcr;
}

/// The scan's components, each with the Huffman tables that it uses from here on.
JpegStatus read_scan_components(JpegReader& reader, FieldReader& fields) {
    JpegScan& scan = reader.scan;
    const uint32_t count = fields.u8();
    if (count < 1 || count > kMaxScanComponents) return kJpegBadData;
    for (uint32_t k = 0; k < count; ++k) {
        const uint32_t identifier = fields.u8(), tables = fields.u8();
        int c = 0;
        while (c < reader.component_count &&
               reader.components[static_cast<size_t>(c)].identifier != identifier)
            ++c;
        if (c == reader.component_count) return kJpegBadData;
        const auto begin = scan.components.begin();
        // Only the first `k` entries belong to this scan so far, so the search stops there.
        if (std::find(begin, begin + k, c) != begin + k) return kJpegBadData;  // twice
        if ((tables >> 4) > 3 || (tables & 15) > 3) return kJpegBadData;
        scan.components[k] = static_cast<uint8_t>(c);
        JpegComponent& component = reader.components[static_cast<size_t>(c)];
        // The high nibble selects the DC table, the low one the AC table. Whether the table was
        // ever defined is left to check_scan_tables.
        component.dc_table = &reader.dc_tables[tables >> 4];
        component.ac_table = &reader.ac_tables[tables & 15];
    }
    scan.component_count = static_cast<int>(count);
    return kJpegOk;
}

/// A progressive scan brings either DC coefficients, or a band of AC coefficients of one component.
JpegStatus check_progression(JpegReader& reader) {
    const JpegScan& scan = reader.scan;
    if (scan.first_coefficient > 63 || scan.last_coefficient > 63 || scan.low_bit > kMaxLowBit)
        return kJpegBadData;
    const bool dc = scan.last_coefficient == 0 && scan.first_coefficient == 0;
    if (!dc && scan.component_count > 1) return kJpegBadData;
    for (int k = 0; k < scan.component_count; ++k) {
        const size_t c = scan.components[static_cast<size_t>(k)];
        if (dc && scan.refines == 0) reader.progress[c].has_dc = true;
        // AC scans are accepted only after a first DC scan of the same component. The record lasts
        // across scans.
        if (!dc && !reader.progress[c].has_dc) return kJpegBadData;
        if (scan.refines == 0) continue;
        // Two limits bound the work that refinement scans can ask for: 64 for the component,
        // whatever their bands, and 13 for each coefficient.
        if (++reader.progress[c].refinement_scans > kMaxRefinementScans) return kJpegBadData;
        auto& refined = reader.progress[c].refinements;
        for (size_t i = scan.first_coefficient; i <= scan.last_coefficient; ++i)
            if (++refined[i] > kMaxRefinements) return kJpegBadData;
    }
    return kJpegOk;
}

// A sequential scan needs both tables of each component, a progressive one only the kind that its
// band uses. A frame that is neither passes.
JpegStatus check_scan_tables(const JpegReader& reader) {
    const JpegScan& scan = reader.scan;
    const bool dc_scan = scan.last_coefficient == 0 && scan.first_coefficient == 0;
    const bool needs_dc = reader.sequential() || (reader.progressive() && dc_scan);
    const bool needs_ac = reader.sequential() || (reader.progressive() && !dc_scan);
    for (int k = 0; k < scan.component_count; ++k) {
        const JpegComponent& c = reader.components[scan.components[static_cast<size_t>(k)]];
        if ((needs_dc && !c.dc_table->defined()) || (needs_ac && !c.ac_table->defined()))
            return kJpegBadData;
    }
    return kJpegOk;
}

JpegStatus read_scan_header(JpegReader& reader) {
    uint32_t marker = 0;
    JpegStatus status = parseTables(reader, &marker);
    if (status) return status;
    // The count covers the tables between two headers, so it starts again here.
    reader.tables_since_scan = 0;
    if (marker != kMarkerSos) return kJpegBadData;

    FieldReader fields(reader.stream);
    reader.scan = {};
    status = read_scan_components(reader, fields);
    if (status) return status;
    reader.scan.first_coefficient = static_cast<uint8_t>(fields.u8());
    reader.scan.last_coefficient = static_cast<uint8_t>(fields.u8());
    const uint32_t bits = fields.u8();
    // A byte of 0x21 gives refines 2 and low_bit 1. For a progressive scan, refines 0 means the
    // first pass over its band.
    reader.scan.refines = static_cast<uint8_t>(bits >> 4);
    reader.scan.low_bit = static_cast<uint8_t>(bits & 15);
    end_segment(reader);
    if (fields.ended()) return kJpegEndOfData;

    if (reader.progressive() && (status = check_progression(reader))) return status;
    return check_scan_tables(reader);
}

}  // namespace

// Predictors are reset whether or not the header could be read. On failure the cleared scan also
// drops components that were already entered.
JpegStatus jpgReadParseScanLevel(JpegReader& reader) {
    const JpegStatus status = read_scan_header(reader);
    reset_prediction(reader);
    if (status) reader.scan = {};  // nothing can be decoded any more
    return status;
}

// Quantisation and colour wait for the first scan header, because DQT and application segments may
// still stand between it and the frame header.
JpegStatus read_headers(JpegReader& reader) {
    uint32_t marker = 0;
    JpegStatus status = parseTables(reader, &marker);
    if (status) return status;
    // SOS is above SOF3 as well, so a scan without a frame header before it also ends here.
    if (marker > kMarkerSof3) return kJpegUnsupported;
    // Set ahead of the frame header, whose reader already asks whether the frame is progressive.
    reader.frame_marker = marker;
    if ((status = read_frame_header(reader))) return status;
    if ((status = lay_out_mcus(reader))) return status;
    if ((status = jpgReadParseScanLevel(reader))) return status;
    // Taken before enter_scan_data, while the offset is still that of the first byte behind the
    // scan header.
    reader.first_scan_offset = reader.stream.offset;
    enter_scan_data(reader);
    reader.colour = colour_kind(reader);
    if (marker == kMarkerSof3) return kJpegOk;  // can be looked at, not decoded

    if ((status = attach_quantisation(reader))) return status;
    const bool too_big = reader.progressive() && !store_fits(reader);
    return too_big || !allocate_strips(reader) ? kJpegNoMemory : kJpegOk;
}

// Moves the same stream offset that header reading uses. Both results are written even on failure,
// with marker 0 when none was found.
JpegStatus jpgReadSeekMarkerSegment(JpegReader* handle, MarkerSearch search, uint32_t* marker,
                                    uint32_t* length) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !marker || !length) return kJpegInvalidHandle;
    if (search == MarkerSearch::from_start) {
        // Cleared first, or next_segment would skip the rest of the old segment from the new
        // offset.
        reader->segment_length = reader->segment_done = 0;
        reader->stream.offset = kMarkerBytes;
    }
    Segment segment;
    const JpegStatus status = next_segment(*reader, &segment);
    *marker = segment.marker;
    *length = reader->segment_length;
    return status;
}

// Hands out the body in pieces. Of 20 bytes, requests for 16 give 16, then 4, then
// kJpegOutOfRange, which also answers a request for 0 bytes.
JpegStatus jpgReadReadMarkerData(JpegReader* handle, uint8_t* buffer, uint32_t n, uint32_t* count) {
    JpegReader* reader = jpgCheckParam(handle);
    if (!reader || !buffer) return kJpegInvalidHandle;
    n = std::min(n, reader->segment_length - reader->segment_done);
    if (n == 0) return kJpegOutOfRange;
    n = complibReadBitstreamFile(reader->stream, buffer, n);
    // Counts what was really read, so that a short read keeps the counters in step with the
    // stream.
    reader->segment_done += n;
    if (count) *count = n;
    return n == 0 ? kJpegEndOfData : kJpegOk;
}

}  // namespace nuv
