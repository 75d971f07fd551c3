// Measuring and mending the skew of a 1-bit A4 page, turned by two degrees, at 300 and 600 dpi,
// beside Leptonica where it is installed.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/image.h"
#include "imageprep/deskew.h"
#include "imageprep/free_rotate.h"
#include "imageprep/skew.h"
#include "page.h"

#if __has_include(<leptonica/allheaders.h>)
#include <leptonica/allheaders.h>
// Times finding the skew, turning the page by a known angle, and both together, with Leptonica's
// counterparts where its header is found. turned_page makes the input before the loop from the
// shared A4 page, and turned_pix hands the same bits to Leptonica. Our rotations fill a separate
// buffer that is cleared in each round, while Leptonica returns a new image that has to be freed.
// The find benchmarks also report the angle in degrees, as a check on the result.
#define NUV_BENCH_LEPTONICA 1
#endif

namespace {

constexpr double kSkew = 2 * 3.141592653589793 / 180;  // counterclockwise

struct TurnedPage {
    int32_t width, height, row_bytes;
    std::vector<uint8_t> data;

    // Covers the whole page. It points into data, so it holds only as long as that vector keeps
    // its buffer.
    nuv::ImageWindow window() { return {data.data(), row_bytes, height, 0, 0, width, height}; }
    nuv::PixelPoint centre() const { return {width / 2, height / 2}; }
};

TurnedPage turned_page(int dpi) {
    const nuv::bench::Page& a4 = nuv::bench::a4_page(dpi);
    TurnedPage straight{a4.width, a4.height, a4.bilevel_row_bytes, a4.bilevel};
    // Copied for its sizes only; the pixels are cleared next. As the target is no larger than the
    // source, corners that turn past the edge are lost.
    TurnedPage page = straight;
    std::fill(page.data.begin(), page.data.end(), uint8_t{0});
    nuv::free_rotate1(straight.window(), page.window(), page.centre(), page.centre(), kSkew);
    return page;
}

void find_skew(benchmark::State& state) {
    const TurnedPage page = turned_page(int(state.range(0)));
    double angle = 0;
    for (auto _ : state) {
        if (nuv::OCRSkew_Detect(page.data.data(), page.row_bytes, page.width, page.height,
                                int(state.range(0)), &angle) != 0)
            state.SkipWithError("skew not decided");
    }
    // kSkew is two degrees in radians, so this turns radians into degrees: 0.0349 reads as 2.
    state.counters["degrees"] = angle / kSkew * 2;
}

// Takes either rotation, as free_rotate1s has the same signature as free_rotate1.
void rotate(benchmark::State& state, decltype(nuv::free_rotate1)* turn) {
    TurnedPage page = turned_page(int(state.range(0)));
    TurnedPage out = page;
    for (auto _ : state) {
        // Clears the last round's result to white; this is part of the measured time.
        std::fill(out.data.begin(), out.data.end(), uint8_t{0});
        turn(page.window(), out.window(), page.centre(), out.centre(), -kSkew);
        benchmark::ClobberMemory();
    }
}

/// In place, so each round begins with a copy, as Leptonica's turning makes one.
void shear(benchmark::State& state) {
    const TurnedPage page = turned_page(int(state.range(0)));
    std::vector<uint8_t> out = page.data;
    for (auto _ : state) {
        // Undoes the last round's turn, which would otherwise add to this one.
        std::copy(page.data.begin(), page.data.end(), out.begin());
        nuv::OCRDeskewRot_1(out.data(), page.row_bytes, page.width, page.height, -kSkew, 0);
        benchmark::ClobberMemory();
    }
}

/// What straightening a page takes, with smoothing.
void find_and_turn(benchmark::State& state) {
    TurnedPage page = turned_page(int(state.range(0)));
    TurnedPage out = page;
    for (auto _ : state) {
        double angle = 0;
        nuv::OCRSkew_Detect(page.data.data(), page.row_bytes, page.width, page.height,
                            int(state.range(0)), &angle);
        std::fill(out.data.begin(), out.data.end(), uint8_t{0});
        // Turns back by the angle just measured, not by kSkew, so the work depends on what the
        // detection found.
        nuv::free_rotate1s(page.window(), out.window(), page.centre(), out.centre(), -angle);
        benchmark::ClobberMemory();
    }
}

// BENCHMARK passes nothing but the state, so each rotation needs a function of its own.
void rotate_nearest(benchmark::State& state) {
    rotate(state, nuv::free_rotate1);
}
void rotate_smooth(benchmark::State& state) {
    rotate(state, nuv::free_rotate1s);
}

// The name replaces that of the function, and 300 and 600 arrive as state.range(0).
#define SKEW_BENCHMARK(name, function) \
    BENCHMARK(function)->Name(name)->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond)

SKEW_BENCHMARK("skew/find", find_skew);
SKEW_BENCHMARK("skew/rotate", rotate_nearest);
SKEW_BENCHMARK("skew/rotate_smooth", rotate_smooth);
SKEW_BENCHMARK("skew/shear", shear);
SKEW_BENCHMARK("skew/find_and_turn", find_and_turn);

#ifdef NUV_BENCH_LEPTONICA

PIX* turned_pix(int dpi) {
    const TurnedPage page = turned_page(dpi);
    PIX* pix = pixCreate(page.width, page.height, 1);
    for (int32_t y = 0; y < page.height; ++y) {
        l_uint32* line = pixGetData(pix) + size_t(y) * size_t(pixGetWpl(pix));
        // Leptonica keeps the leftmost pixels in the top byte of each native word, and the macro
        // puts byte b there on machines of either byte order. Its lines are whole words, so a row
        // of 311 bytes fits in 78 words, or 312 bytes.
        for (int32_t b = 0; b < page.row_bytes; ++b)
            SET_DATA_BYTE(line, b, page.data[size_t(y) * size_t(page.row_bytes) + size_t(b)]);
    }
    return pix;
}

void lept_find_skew(benchmark::State& state) {
    PIX* pix = turned_pix(int(state.range(0)));
    l_float32 angle = 0, confidence = 0;
    for (auto _ : state)
        pixFindSkew(pix, &angle, &confidence);
    // pixFindSkew already answers in degrees, and gives the turn that would straighten the page.
    state.counters["degrees"] = angle;
    pixDestroy(&pix);
}

/// From the nearest source pixel, as free_rotate1 does.
void lept_rotate(benchmark::State& state) {
    PIX* pix = turned_pix(int(state.range(0)));
    for (auto _ : state) {
        // Leptonica counts clockwise angles as positive, so kSkew without a minus straightens the
        // page here.
        PIX* turned = pixRotateBySampling(pix, pixGetWidth(pix) / 2, pixGetHeight(pix) / 2,
                                          l_float32(kSkew), L_BRING_IN_WHITE);
        pixDestroy(&turned);
    }
    pixDestroy(&pix);
}

void lept_shear(benchmark::State& state) {
    setMsgSeverity(L_SEVERITY_ERROR);  // it reports each turn
    PIX* pix = turned_pix(int(state.range(0)));
    for (auto _ : state) {
        // The zeros for width and height keep the page's size, so the image is not enlarged to
        // hold the turned corners.
        PIX* turned = pixRotate(pix, l_float32(kSkew), L_ROTATE_SHEAR, L_BRING_IN_WHITE, 0, 0);
        pixDestroy(&turned);
    }
    pixDestroy(&pix);
}

void lept_deskew(benchmark::State& state) {
    PIX* pix = turned_pix(int(state.range(0)));
    for (auto _ : state) {
        // Finds the skew and turns in one call; 0 chooses the default reduction for the search. If
        // the angle is tiny or the confidence low, the page comes back unturned.
        PIX* straight = pixDeskew(pix, 0);
        pixDestroy(&straight);
    }
    pixDestroy(&pix);
}

SKEW_BENCHMARK("leptonica/skew/find", lept_find_skew);
SKEW_BENCHMARK("leptonica/skew/rotate", lept_rotate);
SKEW_BENCHMARK("leptonica/skew/shear", lept_shear);
SKEW_BENCHMARK("leptonica/skew/find_and_turn", lept_deskew);

#endif

}  // namespace
