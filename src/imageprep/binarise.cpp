// One threshold for a whole page or block: its histogram is counted, a search finds the threshold,
// and the pixels are written by it.
#include "imageprep/binarise.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace nuv {
namespace {

constexpr float kDefaultStrength = 1.5F;
constexpr float kMaxStrength = 16.0F;

struct {
    uint32_t flags = 0;
    ThresholdMethod method = ThresholdMethod::kIT;
    float strength = kDefaultStrength;
} mode;

ThresholdRules current_rules() {
    return {
        .method = mode.method, .smooth = (mode.flags & kNitSmooth) != 0, .strength = mode.strength};
}

void count_pixels(const ImageWindow& window, int bits, Histogram& histogram) {
    bits == 8 ? Hist8(window, histogram) : Hist24(window, histogram);
}

BgEntry search(Histogram& histogram, const ThresholdRules& rules, bool tile = false) {
    BgEntry entry;
    entry.tile = tile;
    rules.method == ThresholdMethod::kIT ? calcITsearch(histogram, 0, 255, rules, entry)
                                         : calcNIsearch(histogram, 0, 255, rules, entry);
    return entry;
}

/// Whether all four corner pixels are darker than the threshold.
bool CheckCorner(const ImageWindow& window, int bits, int threshold) {
    const auto dark = [&](int32_t column, int32_t row) {
        const ptrdiff_t x = ptrdiff_t{window.x} + column;
        const uint8_t* pixels = window_row(window, row);
        return (bits == 8 ? pixels[x] : RGB2Br(pixels + 3 * x)) < threshold;
    };
    const int32_t right = window.width - 1, bottom = window.height - 1;
    return dark(0, 0) && dark(right, 0) && dark(0, bottom) && dark(right, bottom);
}

/// Skewness of each colour of a 24-bit window: blue, green, red.
void colour_skews(const ImageWindow& window, double skews[3]) {
    Histogram colours[3] = {};
    for (int32_t j = 0; j < window.height; ++j) {
        const uint8_t* p = window_row(window, j) + ptrdiff_t{3} * window.x;
        for (int32_t i = 0; i < window.width; ++i, p += 3) {
            for (int k = 0; k < 3; ++k)
                ++colours[k][p[k]];
        }
    }
    for (int k = 0; k < 3; ++k) {
        double mean = 0;
        calcAV(0, 255, colours[k], mean);
        skews[k] = calcskew(0, 255, colours[k], mean);
    }
}

/// Whether a window shows light text on a dark ground: most of its pixels are dark then, and the
/// spread above the mean outweighs that below. Where the histogram alone does not tell, dark
/// corners or the single colours decide.
bool CheckReverse(const ImageWindow& window, int bits, const BgEntry& entry) {
    const double skew = entry.skewness;
    if (skew >= 0.1875) return true;
    const bool bright_threshold = entry.threshold > 160 && skew > -0.125;
    if ((bright_threshold || skew > -0.0675) && CheckCorner(window, bits, entry.threshold)) {
        return true;
    }
    if (bits != 24 || skew <= 0.05) return false;
    double skews[3];
    colour_skews(window, skews);
    const auto [least, most] = std::minmax_element(skews, skews + 3);
    return *most >= 0.2 && *least > -0.1;
}

/// The mean of the thresholds of the window's tiles. A clearly skewed window keeps them between
/// half a deviation and two deviations from its mean.
int tiled_threshold(const ImageWindow& window, int bits, const BgEntry& whole,
                    ThresholdRules rules) {
    constexpr int32_t kTile = 64;
    if (std::fabs(whole.skewness) >= 0.3) {
        const int far = static_cast<int>(2 * whole.deviation);
        const int near = static_cast<int>(0.5 * whole.deviation);
        const bool brighter = whole.skewness > 0;
        rules.upper = std::min(whole.mean + (brighter ? far : -near), 255);
        rules.lower = std::max(whole.mean + (brighter ? near : -far), rules.lower);
    }

    // The last tile of a row or column takes what is left, so it may be nearly two tiles long.
    const int32_t tile_width = std::min(kTile, window.width);
    const int32_t tile_height = std::min(kTile, window.height);
    const int32_t columns = window.width / tile_width, rows = window.height / tile_height;
    int64_t sum = 0;
    for (int32_t r = 0; r < rows; ++r) {
        for (int32_t c = 0; c < columns; ++c) {
            ImageWindow tile = window;
            tile.x += c * tile_width;
            tile.y += r * tile_height;
            tile.width = c + 1 < columns ? tile_width : window.width - c * tile_width;
            tile.height = r + 1 < rows ? tile_height : window.height - r * tile_height;
            Histogram histogram;
            count_pixels(tile, bits, histogram);
            sum += search(histogram, rules, true).threshold;
        }
    }
    return static_cast<int>(sum / (int64_t{columns} * rows));
}

/// Binarises a palette image: its pixels count by the brightness of their palette entries.
int binarise_palette(const TBM& image, const ImageWindow& window, uint8_t* out,
                     int32_t out_bytes_per_line) {
    const bool small = image.type == kTypePalette4;
    const uint32_t room = small ? 16 : 256;
    const uint32_t entries = image.palette_count == 0 ? room : std::min(image.palette_count, room);
    uint8_t palette[256 * 4] = {};
    std::memcpy(palette, image.palette, size_t{entries} * 4);

    Histogram histogram;
    small ? Hist4C(window, histogram, palette) : Hist8C(window, histogram, palette);
    const int threshold = nit_core(histogram);
    small ? ImgBin4C(image, palette, threshold, out, out_bytes_per_line, 1)
          : ImgBin8C(image, palette, threshold, out, out_bytes_per_line, 1);
    return threshold;
}

}  // namespace

int nit_mode(uint32_t flags, int method, float strength) {
    mode.flags = flags;
    if (method < 0 || method > 2) return -2;
    mode.method = static_cast<ThresholdMethod>(method);
    mode.strength = strength >= 0 && strength <= kMaxStrength ? strength : kDefaultStrength;
    return 0;
}

int nit_core(Histogram& histogram) {
    return search(histogram, current_rules()).threshold;
}

int nit_binacore(const ImageWindow& window, uint8_t* out, int32_t out_bytes_per_line, int bits,
                 int polarity, int* reversed) {
    if (bits != 8 && bits != 24) return -1;
    const ThresholdRules rules = current_rules();
    Histogram histogram;
    count_pixels(window, bits, histogram);
    const BgEntry entry = search(histogram, rules);

    int threshold = entry.threshold;
    if (rules.method == ThresholdMethod::kNI && (mode.flags & kNitFindReversed) != 0) {
        const bool light_text = CheckReverse(window, bits, entry);
        if (light_text) polarity = polarity == 0;
        if (reversed != nullptr) *reversed = light_text;
    } else if (rules.method == ThresholdMethod::kTiled) {
        threshold = tiled_threshold(window, bits, entry, rules);
    }

    ImageWindow written = window;
    if ((mode.flags & kNitAtOrigin) != 0) {
        written.data = window_row(window, 0) + ptrdiff_t{window.x} * (bits / 8);
        written.x = written.y = 0;
    }
    bits == 8 ? RectBin8(written, out, out_bytes_per_line, threshold, polarity)
              : RectBin24(written, out, out_bytes_per_line, threshold, polarity);
    return (mode.flags & kNitAnswerThreshold) != 0 ? threshold : 0;
}

int KZ_nitbina(const TBM& image, uint8_t* out, int32_t out_bytes_per_line, int* threshold) {
    if (int64_t{out_bytes_per_line} * 8 < image.width) return -1;
    nit_mode(kNitAnswerThreshold | kNitSmooth, static_cast<int>(ThresholdMethod::kIT), -1);
    const ImageWindow window{pixels(image), image.bytes_per_line, image.height, 0, 0,
                             image.width,   image.height};
    int found;
    switch (image.type) {
        case kTypeColour:
        case kTypeGray:
            found = nit_binacore(window, out, out_bytes_per_line, bits_per_pixel(image.type), 1,
                                 nullptr);
            break;
        case kTypePalette4:
        case kTypePalette8:
            found = binarise_palette(image, window, out, out_bytes_per_line);
            break;
        default:
            return -1;
    }
    if (threshold != nullptr) *threshold = found;
    return 0;
}

}  // namespace nuv
