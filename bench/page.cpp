// Draws a page of made-up letters on uneven, grainy paper.
//
// Each letter is a few pen strokes with soft edges. The grain also moves the edges of the bilevel
// page a little, so that no two prints of a letter are alike, as on a real scan.
#include "page.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <map>
#include <random>

namespace nuv::bench {
namespace {

// Builds the page in gray, in the order paper, letters, grain, and then cuts it at 128 for the
// bilevel page, so both show the same print. The generator starts from a fixed seed, so each run
// measures the same page. a4_page keeps one page for each resolution in a map, whose elements stay
// in place, so references to them hold while others are added.
constexpr int kAlphabet = 40;
constexpr int kStrokes = 3;

struct Stroke {
    float x0, y0, x1, y1;  // in units of the letter's box

    // Projects the point onto the stroke's line, clamps the foot to the segment and measures from
    // there. The 1e-6 avoids a division by zero for a stroke of no length.
    float distance(float x, float y) const {
        const float dx = x1 - x0, dy = y1 - y0;
        const float along = ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy + 1e-6f);
        const float t = std::clamp(along, 0.f, 1.f);
        return std::hypot(x - x0 - t * dx, y - y0 - t * dy);
    }
};
using Letter = std::array<Stroke, kStrokes>;

void draw(const Letter& letter, Page& page, int left, int top, int size) {
    constexpr float kPen = 0.08f;  // half the width of a stroke
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            float nearest = 1;
            for (const Stroke& stroke : letter)
                nearest = std::min(nearest, stroke.distance((x + 0.5f) / size, (y + 0.5f) / size));
            // Ink fades over two pixels across the pen's edge. In a letter of 25 pixels a distance
            // of 0.08 gives 0.5, and one pixel further, at 0.12, it reaches 0.
            const float ink = std::clamp((kPen - nearest) * size / 2 + 0.5f, 0.f, 1.f);
            uint8_t& pixel = page.gray[size_t(top + y) * page.width + left + x];
            // Moves the pixel towards the ink level of 40 by that share: 238 at half ink becomes
            // 139.
            pixel = static_cast<uint8_t>(pixel - ink * (pixel - 40));
        }
    }
}

Page make_page(int dpi) {
    Page page;
    page.width = dpi * 827 / 100;
    page.height = dpi * 1169 / 100;
    page.gray.resize(size_t(page.width) * page.height);

    std::minstd_rand random(1);
    // The paper darkens from 238 in the top row to 227 in the bottom one.
    for (int y = 0; y < page.height; ++y)
        std::fill_n(page.gray.begin() + static_cast<std::ptrdiff_t>(y) * page.width, page.width,
                    static_cast<uint8_t>(238 - 12 * y / page.height));

    // With ends from 0.1 to 0.9, a stroke and its half width of 0.08 stay within the letter's box.
    std::uniform_real_distribution<float> place(0.1f, 0.9f);
    std::array<Letter, kAlphabet> alphabet;
    for (Letter& letter : alphabet)
        for (Stroke& stroke : letter)
            stroke = {place(random), place(random), place(random), place(random)};

    const int margin = dpi, letter = dpi / 12, line = dpi / 6;
    for (int y = margin; y + margin < page.height; y += line)
        for (int x = margin; x + margin < page.width; x += letter)
            if (random() % 6 != 0) draw(alphabet[random() % kAlphabet], page, x, y, letter);

    std::normal_distribution<float> grain(0, 1.2f);
    for (uint8_t& pixel : page.gray)
        pixel = static_cast<uint8_t>(std::clamp(pixel + grain(random), 0.f, 255.f));

    page.bilevel_row_bytes = (page.width + 7) / 8;
    page.bilevel.resize(size_t(page.bilevel_row_bytes) * page.height);
    // The leftmost pixel is the top bit: x = 10 sets 0x20 in byte 1.
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x)
            if (page.gray[size_t(y) * page.width + x] < 128)
                page.bilevel[size_t(y) * page.bilevel_row_bytes + x / 8] |= 0x80 >> x % 8;
    return page;
}

}  // namespace

const Page& a4_page(int dpi) {
    static std::map<int, Page> pages;
    const auto found = pages.find(dpi);
    return found != pages.end() ? found->second : pages.emplace(dpi, make_page(dpi)).first->second;
}

std::vector<uint8_t> colour_pixels(const Page& page) {
    // Level 0 gives the ink and 255 the paper; blue at level 40 is 90 + 110 * 40 / 255 = 107.
    constexpr int kInk[] = {90, 30, 20}, kPaper[] = {200, 245, 250};
    std::vector<uint8_t> pixels;
    pixels.reserve(3 * page.gray.size());
    for (const int level : page.gray)
        for (int c = 0; c < 3; ++c)
            pixels.push_back(uint8_t(kInk[c] + (kPaper[c] - kInk[c]) * level / 255));
    return pixels;
}

}  // namespace nuv::bench
