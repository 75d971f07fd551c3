// A compact page made of an A4 colour scan, from its pixels to the finished page.
#include <benchmark/benchmark.h>

#include <vector>

#include "front/page_makers.h"
#include "ocr/recognition.h"
#include "page.h"

namespace {

void compact_page(benchmark::State& state) {
    const nuv::bench::Page& a4 = nuv::bench::a4_page(300);
    const std::vector<uint8_t> scan = nuv::bench::colour_pixels(a4);
    NUVC_modeset(2, 0);
    nuv::ModeTable mode = nuv::nuvcv2_mode;
    mode[nuv::kModeProcessing] = nuv::kProcessSecondPass;
    std::vector<uint8_t> canvas, buffer(8 << 20);
    for (auto _ : state) {
        canvas = scan;  // composing uses the pixels up
        const TBM image{canvas.data(), 3 * a4.width,     a4.width, a4.height, 300,
                        300,           nuv::kTypeColour, 0,        nullptr};
        if (nuv::KZ_spmakeTYPE2(image, nullptr, buffer.data(), uint32_t(buffer.size()), nuv::kNoOcr,
                                mode) != 0)
            state.SkipWithError("no page");
    }
}
BENCHMARK(compact_page)->Unit(benchmark::kMillisecond);

}  // namespace
