// Headers, rows of MCUs and the end of a JPEG stream.
#include "jpeg/encoder.h"

#include <algorithm>
#include <new>

#include "jpeg/encode_state.h"

namespace nuv {

// The public header only declares JpegWriter, and delete needs the complete type, so this body
// stands where encode_state.h is included.
void JpegWriterDeleter::operator()(JpegWriter* writer) const {
    delete writer;
}

namespace {

// ---------------------------------------------------------------------------------------- headers

void make_quantisation_tables(JpegWriter& w) {
    // Quality must be at least 1, as it divides here. The scale is a percentage: 5000 for quality
    // 1, 100 for 50, 20 for 90 and 0 for 100.
    const int scale = w.quality < 50 ? 5000 / w.quality : 200 - 2 * w.quality;
    for (int t = 0; t < 2; ++t) {
        for (int k = 0; k < kBlockSize; ++k) {
            // Adding 50 rounds to the nearest: a base entry of 16 at quality 90 gives (16 * 20 +
            // 50) / 100 = 3.
            const int entry = (w.base_quantisation[t][k] * scale + 50) / 100;
            // Quality 100 scales every entry to 0, which can't divide, so it becomes 1; the upper
            // bound keeps an entry in the single byte that write_dqt gives it.
            w.quantisation[t][k] = static_cast<uint32_t>(std::clamp(entry, 1, 255));
        }
        w.quantisers[t].set_table(w.quantisation[t].data());
    }
}

void write_dqt(JpegWriter& w) {
    begin_segment(w, kMarkerDqt, 2 * (1 + kBlockSize));
    for (uint32_t t = 0; t < 2; ++t) {
        w.output.put_number(t, 1);
        for (uint32_t entry : w.quantisation[t])
            w.output.put_number(entry, 1);
    }
}

void write_dht(JpegWriter& w) {
    // The length precedes the data, so the tables are walked twice. Each takes 17 bytes, its
    // identifier and 16 counts, before its symbols.
    int length = 0;
    for (const RawHuffTable& table : kDefaultHuffman)
        length += 17 + table.code_count();
    begin_segment(w, kMarkerDht, static_cast<uint32_t>(length));
    for (const RawHuffTable& table : kDefaultHuffman) {
        w.output.put_number(table.identifier, 1);
        w.output.put(table.counts.data(), table.counts.size());
        w.output.put(table.symbols.data(), static_cast<size_t>(table.code_count()));
    }
}

/// The components' sampling, and what an MCU is with it. A single component always has MCUs of one
/// block.
JpegStatus set_geometry(JpegWriter& w) {
    const bool named_rgb = w.component_count == 3 && w.no_colour_conversion && w.stores_rgb;
    for (int i = 0; i < w.component_count; ++i) {
        JpegComponent& c = w.components[i];
        c.identifier = static_cast<uint8_t>(named_rgb ? "RGB"[i] : i + 1);
        // For three components 0x221111 splits into 0x22, 0x11 and 0x11. A single component
        // ignores the word.
        c.sampling = static_cast<uint8_t>(
            w.component_count == 1 ? 0x11 : component_sampling(w.sampling, i, w.component_count));
        // A word with too few bytes ends here: with four components, 0x221111 gives the first one
        // 0x00.
        if (c.h() == 0 || c.v() == 0) return kJpegBadSampling;
    }
    w.derive_geometry();
    return kJpegOk;
}

/// About what a page of this size and quality takes, so that the output seldom has to grow.
size_t estimated_size(const JpegWriter& w) {
    // 1000 by 2000 pixels make 1953 kilopixels; at quality 90 with sampling 0x221111 that is 1953
    // * 90 / 4 * 6 = 263652 bytes, rounded up to 327680. A height of 0, not known yet, gives the
    // minimum of 65536.
    const size_t kilopixels = static_cast<size_t>(w.width) * static_cast<size_t>(w.height) >> 10;
    const size_t size = kilopixels * static_cast<size_t>(w.quality) /
                        static_cast<size_t>(w.max_h * w.max_v) *
                        static_cast<size_t>(w.blocks_per_mcu);
    return std::max<size_t>((size + 0xFFFF) & ~size_t{0xFFFF}, 0x10000);
}

void write_sof(JpegWriter& w) {
    const uint32_t count = static_cast<uint32_t>(w.component_count);
    begin_segment(w, w.frame_marker, 6 + 3 * count);
    w.output.put_number(static_cast<uint32_t>(w.precision), 1);
    // This is 0 while the height is unknown; end_stream then supplies the number of lines in a DNL
    // segment.
    w.output.put_number(static_cast<uint32_t>(w.height), 2);
    w.output.put_number(static_cast<uint32_t>(w.width), 2);
    w.output.put_number(count, 1);
    for (uint32_t i = 0; i < count; ++i) {
        const JpegComponent& c = w.components[i];
        const uint8_t entry[] = {c.identifier, c.sampling, c.quantisation_selector};
        w.output.put(entry, sizeof entry);
    }
}

void write_dri(JpegWriter& w) {
    if (w.restart_interval == 0) return;
    begin_segment(w, kMarkerDri, 2);
    w.output.put_number(static_cast<uint32_t>(w.restart_interval), 2);
}

void write_sos(JpegWriter& w) {
    const uint32_t count = static_cast<uint32_t>(w.component_count);
    // The 4 are the count byte and the three closing bytes, so three components make 10, written
    // as 12 by begin_segment.
    begin_segment(w, kMarkerSos, 4 + 2 * count);
    w.output.put_number(count, 1);
    for (uint32_t i = 0; i < count; ++i) {
        const JpegComponent& c = w.components[i];
        const uint8_t entry[] = {c.identifier,
                                 static_cast<uint8_t>(c.dc_selector << 4 | c.ac_selector)};
        w.output.put(entry, sizeof entry);
    }
    // First and last coefficient, then no successive approximation: one scan carries the blocks
    // whole, as baseline requires.
    const uint8_t all_coefficients[] = {0, 63, 0};
    w.output.put(all_coefficients, sizeof all_coefficients);
}

/// Writes everything before the first row's data, and so fixes the settings.
JpegStatus write_headers(JpegWriter& w) {
    // A marker segment begun in pieces still lacks data; headers written now would be taken for
    // its contents.
    if (w.segment_left != 0) return kJpegWrongState;
    if (const JpegStatus status = set_geometry(w)) return status;
    make_quantisation_tables(w);
    for (size_t i = 0; i < w.huffman.size(); ++i)
        w.huffman[i] = HuffWriteTable(kDefaultHuffman[i]);

    // A file keeps the default step, since its block is emptied into the file and used again, and
    // needn't hold the whole image.
    if (!w.output.has_file()) w.output.set_growth_step(estimated_size(w));
    write_dqt(w);
    write_dht(w);
    write_sof(w);
    write_dri(w);
    // The scan header comes last because entropy-coded data must follow it directly.
    write_sos(w);
    w.headers_written = true;
    // The writes above go unchecked because a failed output stays failed, so one look at the end
    // finds any of them.
    return w.output.failed() ? kJpegWriteFailed : kJpegOk;
}

// ------------------------------------------------------------------------------------------- MCUs

void write_mcu(JpegWriter& w, BitWriter& bits, int16_t* blocks) {
    for (int i = 0; i < w.component_count; ++i) {
        JpegComponent& c = w.components[i];
        const Quantiser& quantiser = w.quantisers[c.quantisation_selector];
        // The two DC tables come first in the array and the two AC tables after them, hence the 2.
        // The selector in the scan header goes without it.
        const HuffWriteTable &dc = w.huffman[c.dc_selector], &ac = w.huffman[c.ac_selector + 2];
        for (int n = 0; n < c.blocks; ++n, blocks += kBlockSize) {
            complibIntFDCT8x8(blocks);
            quantiser.quantise(blocks);
            // DC is coded as the difference from the component's previous block, after
            // quantisation, as the decoder sees it: 50 followed by 47 codes -3. Each component
            // keeps its own predictor.
            write_block(bits, blocks, blocks[0] - c.dc_predictor, dc, ac);
            c.dc_predictor = blocks[0];
        }
    }
}

/// Ends a restart interval with the next of the eight restart markers.
void jpgWriteEpilogEntropyCodedSegment(JpegWriter& w, BitWriter& bits) {
    // A marker must start on a byte boundary, so the waiting bits go out first. It is then stored
    // directly, because the bit writer would stuff a zero after its 0xFF.
    bits.flush();
    complibValToMem(bits.out, kMarkerBytes, kMarkerRst0 + w.next_restart);
    bits.out += kMarkerBytes;
    w.next_restart = (w.next_restart + 1) % 8;
    w.mcus_since_restart = 0;
    // The decoder also starts from zero predictors after a restart marker; keeping the old ones
    // would shift all later DC values.
    w.reset_predictors();
}

PixelConversion pixel_conversion(const JpegWriter& w) {
    if (w.component_count != 3) return PixelConversion::none;
    return w.no_colour_conversion ? PixelConversion::reversed : PixelConversion::to_luminance;
}

JpegStatus write_rows(JpegWriter& w, const JpegRect& rect, int lines) {
    McuSampler sampler(w, rect, lines, pixel_conversion(w), w.subsampling);
    alignas(16) int16_t blocks[kMaxBlocksPerMcu * kBlockSize];
    // The room for one MCU at its largest and a restart marker is reserved at once, so that the
    // bit writer needs no checks of its own.
    const size_t mcu_bytes = static_cast<size_t>(w.blocks_per_mcu) * kMaxBlockBytes + kMarkerBytes;
    // Up to 63 bits may wait from the band before. The copy carries them on and must be stored
    // back after the last row, or the next band would lose bits.
    BitWriter bits = w.bits;
    for (int y = 0; y < lines; y += w.mcu_height) {
        for (int x = 0; x < w.width; x += w.mcu_width) {
            if (!w.output.reserve(mcu_bytes)) return kJpegWriteFailed;
            // Taken anew for each MCU, since reserve() may have moved the block or emptied it into
            // the file.
            bits.out = w.output.end();
            sampler.read(x, y, blocks);
            write_mcu(w, bits, blocks);
            // The count lives in the writer, so a restart interval runs on across rows and bands.
            if (w.restart_interval != 0 && ++w.mcus_since_restart == w.restart_interval)
                jpgWriteEpilogEntropyCodedSegment(w, bits);
            w.output.set_end(bits.out);
        }
    }
    w.bits = bits;
    return kJpegOk;
}

/// Whether the rect can be (a further part of) the image.
bool fits_frame(const JpegWriter& w, const JpegRect& rect, int lines) {
    if (lines < 1 || lines > kMaxSide - w.lines_done) return false;
    if (rect.width < 1 || rect.width > kMaxSide || rect.height < 0 || rect.height > kMaxSide)
        return false;
    if (rect.components < 1 || rect.components > kMaxComponents) return false;
    // A height set earlier wins over the rect's. Once the headers are out their height holds, even
    // if it is 0, which sets no limit but kMaxSide. With height 100 and 96 lines done, at most 4
    // more fit.
    const int height = w.height != 0 || w.headers_written ? w.height : rect.height;
    if (height != 0 && lines > height - w.lines_done) return false;
    return !w.headers_written || (rect.width == w.width && rect.components == w.component_count);
}

JpegStatus begin_stream(JpegWriter& w) {
    return w.output.put_number(kMarkerSoi, kMarkerBytes) ? kJpegOk : kJpegWriteFailed;
}

/// Writes the bits that wait, the last byte filled with ones.
void flush_bits(JpegWriter& w) {
    // No status is returned: the output remembers the failure, and the callers find it there.
    if (!w.output.reserve(kMaxBlockBytes)) return;
    w.bits.out = w.output.end();
    w.bits.flush();
    w.output.set_end(w.bits.out);
}

void end_stream(JpegWriter& w) {
    flush_bits(w);
    // DNL belongs behind the scan's data, so the bits are flushed before it.
    if (w.lines_done > 0 && w.height == 0) {
        begin_segment(w, kMarkerDnl, 2);
        w.output.put_number(static_cast<uint32_t>(w.lines_done), 2);
    }
    w.output.put_number(kMarkerEoi, kMarkerBytes);
}

}  // namespace

void begin_segment(JpegWriter& w, uint32_t marker, uint32_t length) {
    w.output.put_number(marker, kMarkerBytes);
    // The length field counts its own two bytes: DRI, with 2 bytes of data, writes 4.
    w.output.put_number(length + 2, 2);
}

JpegStatus jpgWritePrologToMemory(JpegWriterPtr& writer, int mode) {
    writer.reset(new (std::nothrow) JpegWriter);
    if (!writer) return kJpegNoMemory;
    writer->in_pieces = (mode & kJpegInPieces) != 0;
    const JpegStatus status = begin_stream(*writer);
    if (status) writer.reset();
    return status;
}

JpegStatus jpgWritePrologToFile(JpegWriterPtr& writer, const char* path) {
    // Checked before the reset, so a null path leaves the caller's present writer alone; later
    // failures leave the pointer null.
    if (!path) return kJpegInvalidHandle;
    writer.reset(new (std::nothrow) JpegWriter);
    if (!writer) return kJpegNoMemory;
    JpegStatus status = writer->output.open_file(path);
    if (!status) status = begin_stream(*writer);
    if (status) writer.reset();
    return status;
}

JpegStatus jpgWriteFromRect(JpegWriter* writer, const JpegRect& rect, int lines) try {
    if (!jpgCheckParam(writer) || !rect.data) return kJpegInvalidHandle;
    // Nothing in the writer has changed yet, so a refused rect can be followed by a correct one.
    if (!fits_frame(*writer, rect, lines)) return kJpegOutOfRange;
    if (rect.bits_per_sample != 8) return kJpegUnsupported;
    if (!writer->headers_written) {
        // The rect's width and channel count replace values set before, whereas a height set
        // before stays.
        writer->width = rect.width;
        if (writer->height == 0) writer->height = rect.height;
        writer->component_count = rect.components;
        if (const JpegStatus status = write_headers(*writer)) return status;
    }
    if (const JpegStatus status = write_rows(*writer, rect, lines)) return status;
    // Lines count only when the whole band was coded; fits_frame and the DNL segment rely on this
    // number.
    writer->lines_done += lines;
    return kJpegOk;
} catch (const std::bad_alloc&) {
    return kJpegNoMemory;
}

JpegStatus jpgWriteGetPartialBitstream(JpegWriter* writer, const uint8_t*& data, uint32_t& size) {
    data = nullptr;
    size = 0;
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    if (!writer->in_pieces) return kJpegWrongState;
    if (!writer->headers_written) {
        if (writer->width == 0 || writer->component_count == 0) return kJpegWrongState;
        if (const JpegStatus status = write_headers(*writer)) return status;
    }
    flush_bits(*writer);
    writer->output.put_number(kMarkerEoi, kMarkerBytes);
    if (writer->output.failed()) return kJpegFailure;
    // The next piece must not depend on this one, so its first DC values are coded against zero.
    // The flush has already left it a byte boundary to start on.
    writer->reset_predictors();
    data = writer->output.data();
    size = static_cast<uint32_t>(writer->output.size());
    return kJpegOk;
}

// The writer is taken by value, so it is destroyed on return, whether the call succeeds or not.
JpegStatus jpgWriteEpilogToMemory(JpegWriterPtr writer, ByteBlock& data, uint32_t& size) {
    data.reset();
    size = 0;
    if (!jpgCheckParam(writer.get())) return kJpegInvalidHandle;
    if (writer->output.has_file()) return kJpegWrongState;
    end_stream(*writer);
    if (writer->output.failed()) return kJpegFailure;
    data = writer->output.release(size);
    return kJpegOk;
}

JpegStatus jpgWriteEpilogToFile(JpegWriterPtr writer) {
    if (!jpgCheckParam(writer.get())) return kJpegInvalidHandle;
    end_stream(*writer);
    // The tail of the stream may still be in memory; close_file writes it out first and reports
    // any earlier failure.
    return writer->output.close_file();
}

}  // namespace nuv
