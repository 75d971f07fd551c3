// JPEG decoding of an A4 page at 300 and 600 dpi, beside libjpeg on the same data. Run with
// JSIMD_FORCENONE=1 to compare against libjpeg-turbo's portable code.
#include <benchmark/benchmark.h>

#include <cstdint>
#include <cstdio>
#include <vector>

#include "jpeg/decoder.h"
#include "jpeg/encoder.h"
#include "jpeg_page.h"

#ifdef NUV_HAVE_LIBJPEG
#include <jpeglib.h>
#endif

namespace {

// Times decoding the synthetic page from memory, by our reader and by libjpeg. CodedPage draws the
// page and codes it with our own writer before the loop, so both decoders get data made in the
// same way. Each round then opens a new decoder on those bytes and fills the same pixel buffer
// again. finish reports pixels a second and the coded size.
constexpr int kQuality = 75;

/// A page as JPEG data. The third argument is the sampling of its first component, H << 4 | V.
struct CodedPage {
    explicit CodedPage(const benchmark::State& state) : page(state), pixels(page.pixels.size()) {
        const nuv::JpegRect rect = target(page.pixels);
        nuv::JpegWriterPtr writer;
        nuv::jpgWritePrologToMemory(writer);
        nuv::jpgWriteSetQuantizationFactor(writer.get(), kQuality);
        const auto sampling = static_cast<uint32_t>(state.range(2));
        // One byte a component, the first on top: 0x21 gives 0x211111, which is 2 by 1 for the
        // first component and 1 by 1 for the two after it.
        nuv::jpgWriteSetSubsamplingFactor(writer.get(), sampling << 16 | 0x1111);
        nuv::jpgWriteSetSubsamplingMethod(writer.get(), 1);
        nuv::jpgWriteFromRect(writer.get(), rect, page.height);
        // The writer is given up here, and the finished data and its length land in the members.
        nuv::jpgWriteEpilogToMemory(std::move(writer), data, size);
    }

    // Describes bytes as the page without filler between rows. It serves both for coding from
    // page.pixels and for decoding into pixels.
    nuv::JpegRect target(std::vector<uint8_t>& bytes) const {
        return {page.width,      page.height, page.width * page.components,
                page.components, 8,           bytes.data()};
    }

    // Must stay declared before pixels, whose size is taken from it.
    Page page;
    std::vector<uint8_t> pixels;
    nuv::ByteBlock data;
    uint32_t size = 0;
};

void finish(benchmark::State& state, const CodedPage& coded) {
    state.SetItemsProcessed(state.iterations() * coded.page.width * coded.page.height);
    state.counters["bytes"] = static_cast<double>(coded.size);
}

void nuv_decode(benchmark::State& state) {
    CodedPage coded(state);
    for (auto _ : state) {
        nuv::JpegReaderPtr reader;
        nuv::JpegStatus status =
            nuv::jpgReadPrologFromMemory(coded.data.get(), coded.size, nuv::kJpegNeedsEnd, reader);
        // A status that tests true is a failure, so the pixels are read only after a good prolog,
        // and the check below covers both steps.
        if (!status)
            status =
                nuv::jpgReadToRect(reader.get(), coded.target(coded.pixels), coded.page.height);
        if (status) state.SkipWithError("not decoded");
    }
    finish(state, coded);
}

#ifdef NUV_HAVE_LIBJPEG
void libjpeg_decode(benchmark::State& state) {
    CodedPage coded(state);
    for (auto _ : state) {
        jpeg_decompress_struct info;
        jpeg_error_mgr errors;
        info.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&info);
        jpeg_mem_src(&info, coded.data.get(), coded.size);
        jpeg_read_header(&info, TRUE);
        // Has to come after jpeg_read_header, which sets the default output colours, and before
        // jpeg_start_decompress, which acts on them.
        if (coded.page.components == 3) info.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress(&info);
        const size_t row_bytes =
            static_cast<size_t>(coded.page.width) * static_cast<size_t>(coded.page.components);
        // jpeg_read_scanlines moves output_scanline on, which ends the loop and gives the next
        // row's place.
        while (info.output_scanline < info.output_height) {
            JSAMPROW row = coded.pixels.data() + info.output_scanline * row_bytes;
            jpeg_read_scanlines(&info, &row, 1);
        }
        jpeg_finish_decompress(&info);
        jpeg_destroy_decompress(&info);
    }
    finish(state, coded);
}
#endif

void pages(benchmark::internal::Benchmark* bench) {
    for (const int dpi : {300, 600}) {
        // Gray has one component and nothing to subsample. In colour, 0x21 halves the other two
        // components across, and 0x22 halves them across and down.
        bench->Args({dpi, 1, 0x11});
        bench->Args({dpi, 3, 0x21});
        bench->Args({dpi, 3, 0x22});
    }
    bench->ArgNames({"dpi", "components", "sampling"})->Unit(benchmark::kMillisecond);
}

BENCHMARK(nuv_decode)->Apply(pages);
#ifdef NUV_HAVE_LIBJPEG
BENCHMARK(libjpeg_decode)->Apply(pages);
#endif

}  // namespace
