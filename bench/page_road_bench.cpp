// The whole road of a colour A4 scan into a PDF: binarising, layout, JPEG and writing, as for a
// page that is to be recognised. Only the recognition engine is missing.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <string>
#include <vector>

#include "correction/correction.h"
#include "front/page_road.h"
#include "front/setup.h"
#include "nuv.h"
#include "page.h"

namespace {

constexpr int kDpi = 300;

TBM colour_image(std::vector<uint8_t>& pixels) {
    const nuv::bench::Page& a4 = nuv::bench::a4_page(kDpi);
    return {pixels.data(), 3 * a4.width,     a4.width, a4.height, kDpi,
            kDpi,          nuv::kTypeColour, 0,        nullptr};
}

/// The page as it lies on a flatbed, turned by about a degree.
std::vector<uint8_t> skewed(std::vector<uint8_t> pixels) {
    const TBM level = colour_image(pixels);
    TBM turned{};
    nuv::KZ_TBMcorrect(&level, &turned, 0.02, 0, 1);
    const nuv::PageImage owner = nuv::PageImage::adopt(turned);
    const auto* first = static_cast<const uint8_t*>(turned.data);
    return {first, first + nuv::pixel_bytes(turned)};
}

void page_road(benchmark::State& state, uint32_t options, uint32_t focus) {
    std::vector<uint8_t> scan = nuv::bench::colour_pixels(nuv::bench::a4_page(kDpi));
    if (options & NUV_OPT_DESKEW) scan = skewed(std::move(scan));
    const std::string path = std::filesystem::temp_directory_path() / "nuv_bench.pdf";
    NUVC_modeset(NUV_PAGE_IMAGE, 0);
    if (NUVC_exopen(path.c_str(), options, focus) < 0) return state.SkipWithError("no output");
    std::vector<uint8_t> canvas;
    for (auto _ : state) {
        state.PauseTiming();
        canvas = scan;  // a corrected page may replace the original
        state.ResumeTiming();
        const TBM image = colour_image(canvas);
        nuv::PageImage corrected;
        const bool made = nuv::DoPreproc(image, &corrected, nullptr, options) >= 0 &&
                          corrected.empty() == !(options & NUV_OPT_DESKEW) &&
                          nuv::KZ_spmake(corrected.empty() ? image : corrected.record, nullptr,
                                         NUV_PAGE_IMAGE, 0) >= 0;
        if (!made) state.SkipWithError("no page");
    }
    NUVC_close();
    std::filesystem::remove(path);
}
BENCHMARK_CAPTURE(page_road, level, 0, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page_road, straightened, NUV_OPT_DESKEW, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(page_road, second_pass, 0, NUV_FOCUS_SECOND_PASS)->Unit(benchmark::kMillisecond);

}  // namespace
