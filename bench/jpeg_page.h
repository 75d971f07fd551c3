// The page that the JPEG benchmarks encode and decode.
#pragma once

#include <benchmark/benchmark.h>

#include <cstddef>
#include <cstdint>
#include <random>
#include <vector>

namespace {

/// Dark lines of letter-sized marks on paper with a little noise, and a smooth picture below them.
std::vector<uint8_t> make_page(int dpi, int width, int height, int components) {
    std::vector<uint8_t> pixels(static_cast<size_t>(width) * height * components);
    std::minstd_rand random(1);
    // At 300 dpi a line takes 60 rows, a letter 21 columns and a stroke 6 pixels.
    const int line = dpi / 5, letter = dpi / 14, stroke = dpi / 60 + 1;
    uint8_t* out = pixels.data();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            int value = 236 + static_cast<int>(random() >> 20 & 7);
            const bool in_text = y < height * 2 / 3 && y % line < line / 2 && x > dpi / 2;
            // A mark of 0 leaves its cell blank, which makes gaps between words.
            const int mark = (x / letter * 7 + y / line * 13) % 5;
            // Each mark has an upright at the left of its cell. Marks 1 to 3 add a bar at a height
            // set by their number; 4 is never a remainder of 4, so that mark has no bar.
            if (in_text && mark && (x % letter < stroke || (y % line) / stroke % 4 == mark))
                value -= 190;
            if (y >= height * 2 / 3) value = 60 + (x * 100 / width + y * 80 / height) % 190;
            // Levels run from 46 - 18 = 28 to 243, so each fits a byte.
            for (int k = 0; k < components; ++k)
                *out++ = static_cast<uint8_t>(value - 9 * k);
        }
    }
    return pixels;
}

struct Page {
    explicit Page(const benchmark::State& state)
        : dpi(static_cast<int>(state.range(0))),
          components(static_cast<int>(state.range(1))),
          width(dpi * 827 / 100),
          height(dpi * 1169 / 100),
          pixels(make_page(dpi, width, height, components)) {}
    // Declared in the order they are worked out: the size needs dpi, and pixels needs all four.
    int dpi, components, width, height;
    std::vector<uint8_t> pixels;
};

}  // namespace
