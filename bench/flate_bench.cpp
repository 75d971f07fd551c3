// Flate against zlib at its fastest level, on the raw page.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include "compress/flate.h"
#include "page.h"

namespace nuv::bench {
namespace {

// Times one compressor at a time on the raw samples of the A4 page, gray or bilevel. compress2 is
// wrapped to fix its level, which gives it the same four arguments as nuv::compress, so one
// template with the compressor as a compile-time argument runs the same loop for both.
int zlib_fastest(uint8_t* out, size_t* length, const uint8_t* source, size_t size) {
    return ::compress2(out, length, source, size, Z_BEST_SPEED);
}

template <auto kCompress>
void flate(benchmark::State& state, bool gray) {
    const Page& page = a4_page(static_cast<int>(state.range(0)));
    const std::vector<uint8_t>& source = gray ? page.gray : page.bilevel;
    std::vector<uint8_t> out(compressBound(source.size()));
    size_t length = 0;
    for (auto _ : state) {
        // length goes in as the room in out and comes back as the compressed size, so each round
        // sets it again; otherwise the second round would have only the first result's size as
        // room.
        length = out.size();
        if (kCompress(out.data(), &length, source.data(), source.size()) != Z_OK)
            state.SkipWithError("not compressed");
    }
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * source.size()));
    state.counters["size"] = static_cast<double>(length);
}

void flate_nuv(benchmark::State& state, bool gray) {
    flate<nuv::compress>(state, gray);
}
void flate_zlib(benchmark::State& state, bool gray) {
    flate<zlib_fastest>(state, gray);
}

void pages(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgName("dpi")->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(flate_nuv, bilevel, false)->Apply(pages);
BENCHMARK_CAPTURE(flate_zlib, bilevel, false)->Apply(pages);
BENCHMARK_CAPTURE(flate_nuv, gray, true)->Apply(pages);
BENCHMARK_CAPTURE(flate_zlib, gray, true)->Apply(pages);

}  // namespace
}  // namespace nuv::bench
