// The whole layout analysis of a 1-bit A4 page, from pixels to the block list.
#include <benchmark/benchmark.h>

#include <vector>

#include "layout/layout.h"
#include "page.h"

// Times nuvBS_exec on the bilevel A4 page at 300 and 600 dpi. The image record takes a writable
// pointer and the shared page is const, so the call gets a copy; the block list goes to a 1 MiB
// buffer that the rounds reuse.
static void analyse(benchmark::State& state) {
    const int dpi = static_cast<int>(state.range(0));
    std::vector<uint8_t> data = nuv::bench::a4_page(dpi).bilevel;
    const nuv::bench::Page& page = nuv::bench::a4_page(dpi);
    const TBM image{data.data(), page.bilevel_row_bytes, page.width, page.height, dpi,
                    dpi,         nuv::kTypeBilevel,      0,          nullptr};
    std::vector<uint8_t> list(1 << 20);
    for (auto _ : state) {
        if (nuv::nuvBS_exec(image, nullptr, list.data(), static_cast<uint32_t>(list.size()),
                            nuv::nuvBS_defaultmemsize(), 0) != 0)
            state.SkipWithError("not analysed");
    }
}
BENCHMARK(analyse)->Name("layout")->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);
