#include "jpeg/encoder.h"

#include <algorithm>
#include <new>

#include "jpeg/encode_dct.h"
#include "jpeg/encode_entropy.h"
#include "jpeg/encode_samples.h"
#include "jpeg/encode_stream.h"
#include "jpeg/tables.h"

namespace nuv {

struct JpegWriter : JpegHandle {
    JpegWriter() : JpegHandle(sizeof(JpegWriter)) {}

    int quality = 90;
    uint32_t sampling = 0x221111;
    Subsampling subsampling = Subsampling::top_left;

    std::array<Quantiser, 2> quantisers;    // luminance, chrominance
    std::array<HuffWriteTable, 4> huffman;  // in the order of kDefaultHuffman
    JpegOutput output;
    BitWriter bits;
};

void JpegWriterDeleter::operator()(JpegWriter* writer) const {
    delete writer;
}

namespace {

constexpr int kMaxSide = 0xFFFF;            // the frame header has 16 bits for each
constexpr size_t kMaxSegment = 0xFFFF - 2;  // the length counts its own two bytes
constexpr int kMaxBlocksPerMcu = 10;

/// The table of a component: the first has luminance, all others chrominance.
int table_of(int component) {
    return component == 0 ? 0 : 1;
}

int component_sampling(uint32_t sampling, int component, int count) {
    return static_cast<int>(sampling >> (8 * (count - 1 - component)) & 0xFF);
}

// ---------------------------------------------------------------------------------------- headers

void make_quantisation_tables(JpegWriter& w) {
    const int scale = w.quality < 50 ? 5000 / w.quality : 200 - 2 * w.quality;
    for (int t = 0; t < 2; ++t) {
        for (int k = 0; k < kBlockSize; ++k) {
            const int entry = (kDefaultQuantisation[t][k] * scale + 50) / 100;
            w.quantisation[t][k] = static_cast<uint32_t>(std::clamp(entry, 1, 255));
        }
        w.quantisers[t].set_table(w.quantisation[t].data());
    }
}

void write_dqt(JpegWriter& w) {
    w.output.put_number(kMarkerDqt, 2);
    w.output.put_number(2 + 2 * (1 + kBlockSize), 2);
    for (uint32_t t = 0; t < 2; ++t) {
        w.output.put_number(t, 1);
        for (uint32_t entry : w.quantisation[t])
            w.output.put_number(entry, 1);
    }
}

void write_dht(JpegWriter& w) {
    int length = 2;
    for (const RawHuffTable& table : kDefaultHuffman)
        length += 17 + table.code_count();
    w.output.put_number(kMarkerDht, 2);
    w.output.put_number(static_cast<uint32_t>(length), 2);
    for (const RawHuffTable& table : kDefaultHuffman) {
        w.output.put_number(table.identifier, 1);
        w.output.put(table.counts.data(), table.counts.size());
        w.output.put(table.symbols.data(), static_cast<size_t>(table.code_count()));
    }
}

/// The components' sampling, and what an MCU is with it. A single component always has MCUs of one
/// block.
JpegStatus set_geometry(JpegWriter& w) {
    w.max_h = w.max_v = 1;
    w.blocks_per_mcu = 0;
    for (int i = 0; i < w.component_count; ++i) {
        JpegComponent& c = w.components[i];
        c.identifier = static_cast<uint8_t>(i + 1);
        c.sampling = static_cast<uint8_t>(
            w.component_count == 1 ? 0x11 : component_sampling(w.sampling, i, w.component_count));
        if (c.h() == 0 || c.v() == 0) return kJpegBadSampling;
        c.blocks = c.h() * c.v();
        c.quantisation_selector = c.dc_selector = c.ac_selector = static_cast<uint8_t>(table_of(i));
        w.max_h = std::max(w.max_h, c.h());
        w.max_v = std::max(w.max_v, c.v());
        w.blocks_per_mcu += c.blocks;
    }
    w.mcu_width = 8 * w.max_h;
    w.mcu_height = 8 * w.max_v;
    w.mcus_per_row = (w.width + w.mcu_width - 1) / w.mcu_width;
    w.mcu_rows = (w.height + w.mcu_height - 1) / w.mcu_height;
    return kJpegOk;
}

/// About what a page of this size and quality takes, so that the output seldom has to grow.
size_t estimated_size(const JpegWriter& w) {
    const size_t kilopixels = static_cast<size_t>(w.width) * static_cast<size_t>(w.height) >> 10;
    const size_t size = kilopixels * static_cast<size_t>(w.quality) /
                        static_cast<size_t>(w.max_h * w.max_v) *
                        static_cast<size_t>(w.blocks_per_mcu);
    return std::max<size_t>((size + 0xFFFF) & ~size_t{0xFFFF}, 0x10000);
}

void write_sof(JpegWriter& w) {
    const uint32_t count = static_cast<uint32_t>(w.component_count);
    w.output.put_number(w.frame_marker, 2);
    w.output.put_number(8 + 3 * count, 2);
    w.output.put_number(static_cast<uint32_t>(w.precision), 1);
    w.output.put_number(static_cast<uint32_t>(w.height), 2);
    w.output.put_number(static_cast<uint32_t>(w.width), 2);
    w.output.put_number(count, 1);
    for (uint32_t i = 0; i < count; ++i) {
        const JpegComponent& c = w.components[i];
        const uint8_t entry[] = {c.identifier, c.sampling, c.quantisation_selector};
        w.output.put(entry, sizeof entry);
    }
}

void write_sos(JpegWriter& w) {
    const uint32_t count = static_cast<uint32_t>(w.component_count);
    w.output.put_number(kMarkerSos, 2);
    w.output.put_number(6 + 2 * count, 2);
    w.output.put_number(count, 1);
    for (uint32_t i = 0; i < count; ++i) {
        const JpegComponent& c = w.components[i];
        const uint8_t entry[] = {c.identifier,
                                 static_cast<uint8_t>(c.dc_selector << 4 | c.ac_selector)};
        w.output.put(entry, sizeof entry);
    }
    const uint8_t all_coefficients[] = {0, 63, 0};
    w.output.put(all_coefficients, sizeof all_coefficients);
}

JpegStatus begin_frame(JpegWriter& w, const JpegRect& rect) {
    w.width = rect.width;
    w.height = rect.height;
    w.component_count = rect.components;
    if (const JpegStatus status = set_geometry(w)) return status;
    make_quantisation_tables(w);
    for (size_t i = 0; i < w.huffman.size(); ++i)
        w.huffman[i] = HuffWriteTable(kDefaultHuffman[i]);

    w.output.set_growth_step(estimated_size(w));
    write_dqt(w);
    write_dht(w);
    write_sof(w);
    write_sos(w);
    return w.output.failed() ? kJpegWriteFailed : kJpegOk;
}

// ------------------------------------------------------------------------------------------- MCUs

void write_mcu(JpegWriter& w, BitWriter& bits, int16_t* blocks) {
    for (int i = 0; i < w.component_count; ++i) {
        JpegComponent& c = w.components[i];
        const int table = table_of(i);
        for (int n = 0; n < c.blocks; ++n, blocks += kBlockSize) {
            complibIntFDCT8x8(blocks);
            w.quantisers[table].quantise(blocks);
            write_block(bits, blocks, blocks[0] - c.dc_predictor, w.huffman[table],
                        w.huffman[table + 2]);
            c.dc_predictor = blocks[0];
        }
    }
}

PixelConversion pixel_conversion(const JpegWriter& w) {
    if (w.component_count != 3) return PixelConversion::none;
    return w.no_colour_conversion ? PixelConversion::reversed : PixelConversion::to_luminance;
}

JpegStatus write_rows(JpegWriter& w, const JpegRect& rect, int lines) {
    McuSampler sampler(w, rect, lines, pixel_conversion(w), w.subsampling);
    alignas(16) int16_t blocks[kMaxBlocksPerMcu * kBlockSize];
    const size_t mcu_bytes = static_cast<size_t>(w.blocks_per_mcu) * kMaxBlockBytes;
    BitWriter bits = w.bits;
    for (int y = 0; y < lines; y += w.mcu_height) {
        for (int x = 0; x < w.width; x += w.mcu_width) {
            if (!w.output.reserve(mcu_bytes)) return kJpegWriteFailed;
            bits.out = w.output.end();
            sampler.read(x, y, blocks);
            write_mcu(w, bits, blocks);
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
    if (rect.height != 0 && lines > rect.height - w.lines_done) return false;
    return w.lines_done == 0 || (rect.width == w.width && rect.height == w.height &&
                                 rect.components == w.component_count);
}

}  // namespace

JpegStatus jpgWritePrologToMemory(JpegWriterPtr& writer) {
    writer.reset(new (std::nothrow) JpegWriter);
    if (!writer) return kJpegNoMemory;
    if (writer->output.put_number(kMarkerSoi, 2)) return kJpegOk;
    writer.reset();
    return kJpegWriteFailed;
}

JpegStatus jpgWriteSetQuantizationFactor(JpegWriter* writer, int quality) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    if (quality < 1 || quality > 100) return kJpegOutOfRange;
    writer->quality = quality;
    return kJpegOk;
}

JpegStatus jpgWriteSetSubsamplingFactor(JpegWriter* writer, uint32_t sampling) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    int max_h = 1, max_v = 1, blocks = 0;
    for (int i = 0; i < kMaxComponents; ++i) {
        const int byte = component_sampling(sampling, i, kMaxComponents);
        max_h = std::max(max_h, byte >> 4);
        max_v = std::max(max_v, byte & 15);
        blocks += (byte >> 4) * (byte & 15);
    }
    if (blocks > kMaxBlocksPerMcu) return kJpegOutOfRange;
    for (int i = 0; i < kMaxComponents; ++i) {
        const int byte = component_sampling(sampling, i, kMaxComponents);
        const int h = byte >> 4, v = byte & 15;
        if ((h && max_h % h) || (v && max_v % v)) return kJpegOutOfRange;
    }
    writer->sampling = sampling;
    return kJpegOk;
}

JpegStatus jpgWriteSetSubsamplingMethod(JpegWriter* writer, int method) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    if (method != 0 && method != 1) return kJpegOutOfRange;
    writer->subsampling = method == 0 ? Subsampling::top_left : Subsampling::mean;
    return kJpegOk;
}

JpegStatus jpgWriteSetNoColorConversion(JpegWriter* writer) {
    if (!jpgCheckParam(writer)) return kJpegInvalidHandle;
    writer->no_colour_conversion = true;
    return kJpegOk;
}

JpegStatus jpgWriteWriteMarkerSegment(JpegWriter* writer, uint32_t marker, const void* data,
                                      size_t length) {
    if (!jpgCheckParam(writer) || !data) return kJpegInvalidHandle;
    if (marker < kMarkerSof0 || marker > kMarkerCom || length < 1 || length > kMaxSegment)
        return kJpegOutOfRange;
    writer->output.put_number(marker, 2);
    writer->output.put_number(static_cast<uint32_t>(length + 2), 2);
    return writer->output.put(data, length) ? kJpegOk : kJpegWriteFailed;
}

JpegStatus jpgWriteFromRect(JpegWriter* writer, const JpegRect& rect, int lines) try {
    if (!jpgCheckParam(writer) || !rect.data) return kJpegInvalidHandle;
    if (!fits_frame(*writer, rect, lines)) return kJpegOutOfRange;
    if (rect.bits_per_sample != 8) return kJpegUnsupported;
    if (writer->lines_done == 0) {
        if (const JpegStatus status = begin_frame(*writer, rect)) return status;
    }
    if (const JpegStatus status = write_rows(*writer, rect, lines)) return status;
    writer->lines_done += lines;
    return kJpegOk;
} catch (const std::bad_alloc&) {
    return kJpegNoMemory;
}

JpegStatus jpgWriteEpilogToMemory(JpegWriterPtr writer, ByteBlock& data, uint32_t& size) {
    data.reset();
    size = 0;
    if (!jpgCheckParam(writer.get())) return kJpegInvalidHandle;
    JpegOutput& output = writer->output;
    if (output.reserve(kMaxBlockBytes)) {
        writer->bits.out = output.end();
        writer->bits.flush();
        output.set_end(writer->bits.out);
    }
    if (writer->lines_done > 0 && writer->height == 0) {
        output.put_number(kMarkerDnl, 2);
        output.put_number(4, 2);
        output.put_number(static_cast<uint32_t>(writer->lines_done), 2);
    }
    output.put_number(kMarkerEoi, 2);
    if (output.failed()) return kJpegFailure;
    data = output.release(size);
    return kJpegOk;
}

}  // namespace nuv
