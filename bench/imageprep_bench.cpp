// Image preparation on an A4 page at 300 and 600 dpi, beside Leptonica where it is installed.
#include <benchmark/benchmark.h>

#include <vector>

#include "imageprep/binarise.h"
#include "imageprep/rotate_right_angle.h"
#include "imageprep/specks.h"
#include "page.h"

#if __has_include(<leptonica/allheaders.h>)
#include <leptonica/allheaders.h>
// Times binarising, thresholding, right-angle turns and speck removal on the shared A4 page, with
// plain copies of the same bytes for scale and Leptonica's counterparts where its header is found.
// Each benchmark builds its input, and any output buffer of ours, before the loop, so the loop
// holds little but the call under test. Leptonica's functions return a new image, so their rounds
// also pay for allocating and freeing it.
#define NUV_BENCH_LEPTONICA 1
#endif

namespace {

// record.data points into data's heap buffer. Moving a Page keeps that pointer good, but the
// record of a copy would still point at the first one's bytes.
struct Page {
    TBM record;
    std::vector<uint8_t> data;
};

/// The A4 page as an image of this type; a colour page has the gray page's brightness.
Page make_page(int dpi, uint32_t type) {
    const nuv::bench::Page& a4 = nuv::bench::a4_page(dpi);
    const int bits = nuv::bits_per_pixel(type);
    // The row length has to match the page's own rows, which have no filler: 2481 pixels at 300
    // dpi take 311 bytes in bilevel and 7443 in colour.
    const auto row_bytes = static_cast<int32_t>(nuv::packed_row_bytes(a4.width, bits));
    Page page{{}, bits == 1 ? a4.bilevel : a4.gray};
    if (bits == 24) {
        page.data.clear();
        for (uint8_t level : a4.gray)
            page.data.insert(page.data.end(), 3, level);
    }
    // Filled in last, because the insertions above can move the vector's buffer and leave an
    // earlier pointer dangling.
    page.record = {page.data.data(), row_bytes, a4.width, a4.height, dpi, dpi, type, 0, nullptr};
    return page;
}

nuv::ImageWindow whole(const TBM& image) {
    return {nuv::pixels(image), image.bytes_per_line, image.height, 0, 0,
            image.width,        image.height};
}

void binarise(benchmark::State& state, uint32_t type) {
    const Page page = make_page(int(state.range(0)), type);
    // The output has its own row length, which need not equal that of the packed input rows.
    const auto row_bytes = int32_t(nuv::aligned_row_bytes(page.record.width, 1));
    std::vector<uint8_t> out(size_t(row_bytes) * size_t(page.record.height));
    for (auto _ : state) {
        nuv::KZ_nitbina(page.record, out.data(), row_bytes, nullptr);
        // The compiler must take this as a read of all memory, so the writes to out are not
        // dropped as unused.
        benchmark::ClobberMemory();
    }
}

void threshold(benchmark::State& state) {
    const Page page = make_page(int(state.range(0)), nuv::kTypeGray);
    const auto row_bytes = int32_t(nuv::aligned_row_bytes(page.record.width, 1));
    std::vector<uint8_t> out(size_t(row_bytes) * size_t(page.record.height));
    for (auto _ : state) {
        // The same 128 goes to pixThresholdToBinary in lept_threshold.
        nuv::RectBin8(whole(page.record), out.data(), row_bytes, 128, 1);
        benchmark::ClobberMemory();
    }
}

void rotate(benchmark::State& state, uint32_t type, int angle) {
    const Page page = make_page(int(state.range(0)), type);
    const int bits = nuv::bits_per_pixel(type);
    // A half turn keeps the page's shape and a quarter turn swaps its sides: at 300 dpi, 2481 by
    // 3507 becomes 3507 wide and 2481 high. The output row length follows from the new width.
    const bool upright = angle % 180 == 0;
    const int32_t width = upright ? page.record.width : page.record.height;
    const int32_t height = upright ? page.record.height : page.record.width;
    const auto row_bytes = int32_t(nuv::aligned_row_bytes(width, bits));
    std::vector<uint8_t> out(size_t(row_bytes) * size_t(height));
    for (auto _ : state) {
        nuv::img_rot(whole(page.record), angle, bits, row_bytes, out.data());
        benchmark::ClobberMemory();
    }
}

void remove_specks(benchmark::State& state) {
    const Page page = make_page(int(state.range(0)), nuv::kTypeBilevel);
    for (auto _ : state) {
        nuv::KZ_spNReduction(page.record);
        benchmark::ClobberMemory();
    }
}

// Moves the bytes and does nothing else, which shows how much of the other times is mere memory
// traffic.
void copy_bytes(benchmark::State& state, uint32_t type) {
    const Page page = make_page(int(state.range(0)), type);
    std::vector<uint8_t> out(page.data.size());
    for (auto _ : state) {
        std::copy(page.data.begin(), page.data.end(), out.begin());
        benchmark::ClobberMemory();
    }
}

// Everything after the name goes to BENCHMARK_CAPTURE: the function, a case label and the values
// that follow the state. The two Arg values arrive as state.range(0).
#define PAGE_BENCHMARK(name, ...) \
    BENCHMARK_CAPTURE(__VA_ARGS__)->Name(name)->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond)

PAGE_BENCHMARK("copy/gray", copy_bytes, gray, nuv::kTypeGray);
PAGE_BENCHMARK("copy/colour", copy_bytes, colour, nuv::kTypeColour);
PAGE_BENCHMARK("binarise/gray", binarise, gray, nuv::kTypeGray);
PAGE_BENCHMARK("binarise/colour", binarise, colour, nuv::kTypeColour);
BENCHMARK(threshold)->Name("threshold/gray")->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);
PAGE_BENCHMARK("rotate90/bilevel", rotate, bilevel90, nuv::kTypeBilevel, 90);
PAGE_BENCHMARK("rotate90/gray", rotate, gray90, nuv::kTypeGray, 90);
PAGE_BENCHMARK("rotate90/colour", rotate, colour90, nuv::kTypeColour, 90);
PAGE_BENCHMARK("rotate180/bilevel", rotate, bilevel180, nuv::kTypeBilevel, 180);
PAGE_BENCHMARK("rotate180/gray", rotate, gray180, nuv::kTypeGray, 180);
PAGE_BENCHMARK("rotate180/colour", rotate, colour180, nuv::kTypeColour, 180);
BENCHMARK(remove_specks)->Name("specks")->Arg(300)->Arg(600)->Unit(benchmark::kMillisecond);

#ifdef NUV_BENCH_LEPTONICA

/// The same page as a Leptonica image; colour pixels take 32 bits there.
PIX* make_pix(int dpi, uint32_t type) {
    const Page page = make_page(dpi, type);
    const int bits = nuv::bits_per_pixel(type);
    PIX* pix = pixCreate(page.record.width, page.record.height, bits == 24 ? 32 : bits);
    for (int32_t y = 0; y < page.record.height; ++y) {
        const uint8_t* row = page.data.data() + size_t(y) * size_t(page.record.bytes_per_line);
        // pixGetWpl counts 32-bit words and the pointer steps in words too, so the offset needs no
        // factor of 4.
        l_uint32* line = pixGetData(pix) + size_t(y) * size_t(pixGetWpl(pix));
        for (int32_t x = 0; x < page.record.width; ++x) {
            if (bits == 1) {
                // The leftmost pixel is the top bit of its byte: x = 10 is bit 5 of byte 1.
                // Leptonica orders pixels within native 32-bit words, so the macros place them
                // rather than a plain row copy. pixCreate clears the image, so only set bits need
                // writing.
                if (row[x / 8] >> (7 - x % 8) & 1) SET_DATA_BIT(line, x);
            } else if (bits == 8) {
                SET_DATA_BYTE(line, x, row[x]);
            } else {
                // Our rows hold blue, green, red; composeRGBPixel takes red first.
                composeRGBPixel(row[3 * x + 2], row[3 * x + 1], row[3 * x], line + x);
            }
        }
    }
    return pix;
}

void lept_rotate90(benchmark::State& state, uint32_t type) {
    PIX* pix = make_pix(int(state.range(0)), type);
    for (auto _ : state) {
        // In Leptonica -1 is a quarter turn counterclockwise.
        PIX* turned = pixRotate90(pix, -1);
        pixDestroy(&turned);
    }
    pixDestroy(&pix);
}

void lept_threshold(benchmark::State& state) {
    PIX* pix = make_pix(int(state.range(0)), nuv::kTypeGray);
    for (auto _ : state) {
        // Levels below 128 become set bits, which are black: 127 is set, 128 is clear.
        PIX* bits = pixThresholdToBinary(pix, 128);
        pixDestroy(&bits);
    }
    pixDestroy(&pix);
}

/// One Otsu threshold for the whole page: the nearest to our binarisation.
void lept_binarise(benchmark::State& state) {
    PIX* pix = make_pix(int(state.range(0)), nuv::kTypeGray);
    for (auto _ : state) {
        PIX* bits = nullptr;
        // Tiles as large as the page leave a single tile, and 0, 0 switches off smoothing between
        // tiles. With 0.1, the cut goes to the emptiest histogram level among those scoring within
        // a tenth of the best Otsu score. The null pointer says that the threshold map is not
        // wanted.
        pixOtsuAdaptiveThreshold(pix, pixGetWidth(pix), pixGetHeight(pix), 0, 0, 0.1F, nullptr,
                                 &bits);
        pixDestroy(&bits);
    }
    pixDestroy(&pix);
}

// The names repeat ours behind a prefix, so a filter such as rotate90/gray picks both sides.
PAGE_BENCHMARK("leptonica/rotate90/bilevel", lept_rotate90, bilevel, nuv::kTypeBilevel);
PAGE_BENCHMARK("leptonica/rotate90/gray", lept_rotate90, gray, nuv::kTypeGray);
PAGE_BENCHMARK("leptonica/rotate90/colour", lept_rotate90, colour, nuv::kTypeColour);
BENCHMARK(lept_threshold)
    ->Name("leptonica/threshold/gray")
    ->Arg(300)
    ->Arg(600)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(lept_binarise)
    ->Name("leptonica/binarise/gray")
    ->Arg(300)
    ->Arg(600)
    ->Unit(benchmark::kMillisecond);

#endif

}  // namespace
