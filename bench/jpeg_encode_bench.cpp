// JPEG encoding of an A4 page at 300 and 600 dpi, beside libjpeg with the same sampling and
// quality. Run with JSIMD_FORCENONE=1 to compare against libjpeg-turbo's portable code.
#include <benchmark/benchmark.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "compress/adapters.h"
#include "jpeg_page.h"

#ifdef NUV_HAVE_LIBJPEG
#include <jpeglib.h>
#endif

namespace {

// Times coding the synthetic page into a JPEG in memory, by KZ_TBM2JPGstream and by libjpeg, from
// equal pixels and with the same quality number. libjpeg's compressor is set up and destroyed
// within each round, so that cost is part of its time. finish reports pixels a second and the size
// of the last result, so a faster time can be weighed against a larger output.
constexpr int kQuality = 75;

void finish(benchmark::State& state, const Page& page, size_t size) {
    state.SetItemsProcessed(state.iterations() * page.width * page.height);
    state.counters["bytes"] = static_cast<double>(size);
}

void nuv_encode(benchmark::State& state) {
    Page page(state);
    const TBM image = {page.pixels.data(),
                       page.width * page.components,
                       page.width,
                       page.height,
                       page.dpi,
                       page.dpi,
                       page.components == 1 ? nuv::kTypeGray : nuv::kTypeColour,
                       0,
                       nullptr};
    uint32_t size = 0;
    for (auto _ : state) {
        int status = 0;
        // Success is told by status, where 0 is good; the returned value is only kept from being
        // optimised away.
        benchmark::DoNotOptimize(nuv::KZ_TBM2JPGstream(image, kQuality, &size, &status));
        if (status != 0) state.SkipWithError("not encoded");
    }
    finish(state, page, size);
}

#ifdef NUV_HAVE_LIBJPEG
void libjpeg_encode(benchmark::State& state) {
    Page page(state);
    unsigned long size = 0;
    for (auto _ : state) {
        jpeg_compress_struct info;
        jpeg_error_mgr errors;
        info.err = jpeg_std_error(&errors);
        jpeg_create_compress(&info);
        // With a null pointer jpeg_mem_dest allocates the buffer itself and enlarges it as needed.
        // It belongs to the caller, hence the free at the end of each round.
        unsigned char* data = nullptr;
        size = 0;
        jpeg_mem_dest(&info, &data, &size);
        info.image_width = static_cast<JDIMENSION>(page.width);
        info.image_height = static_cast<JDIMENSION>(page.height);
        info.input_components = page.components;
        info.in_color_space = page.components == 1 ? JCS_GRAYSCALE : JCS_EXT_BGR;
        // Derives the defaults from in_color_space, so it has to follow that line. It also has to
        // precede the quality and sampling calls, whose settings it would overwrite.
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, kQuality, TRUE);
        // The default for colour is 2 by 2; this sets 2 by 1, which halves the colour components
        // across but not down.
        info.comp_info[0].h_samp_factor = page.components == 1 ? 1 : 2;
        info.comp_info[0].v_samp_factor = 1;
        jpeg_start_compress(&info, TRUE);
        // jpeg_write_scanlines moves next_scanline on by the row it took.
        while (info.next_scanline < info.image_height) {
            JSAMPROW row = &page.pixels[static_cast<size_t>(info.next_scanline) * page.width *
                                        page.components];
            jpeg_write_scanlines(&info, &row, 1);
        }
        // Writes out what is still buffered and only then sets data and size, so neither is of use
        // before it.
        jpeg_finish_compress(&info);
        jpeg_destroy_compress(&info);
        std::free(data);
    }
    finish(state, page, size);
}
#endif

void pages(benchmark::internal::Benchmark* bench) {
    bench->ArgsProduct({{300, 600}, {1, 3}})->ArgNames({"dpi", "components"});
    bench->Unit(benchmark::kMillisecond);
}

BENCHMARK(nuv_encode)->Apply(pages);
#ifdef NUV_HAVE_LIBJPEG
BENCHMARK(libjpeg_encode)->Apply(pages);
#endif

}  // namespace
