// Text blocks that are noise become pictures; the 1-bit pixels of the others are cleaned, so that
// their masks are small and sharp.
//
// Noise shows as many black pixels that touch no other. A noisy block gets a second chance: it is
// binarised again by a threshold of its own, which helps where the page's was too high for it.
#include <algorithm>
#include <bit>
#include <cstring>

#include "common/daof.h"
#include "compact/compact.h"
#include "compact/items.h"
#include "compact/raster.h"
#include "compact/smooth_edges.h"
#include "imageprep/binarise.h"
#include "imageprep/specks.h"
#include "nuv.h"

namespace nuv {

namespace {

constexpr int kNoCleaner = -10;
constexpr int kSmoothFrom = 300;  // dpi; below, strokes are too thin for smoothing

/// Cuts a rectangle at the page's edges.
AreaRect on_page(const AreaRect& r, const RBM& page) {
    return {r.x, r.y, std::min(r.width, page.width - r.x), std::min(r.height, page.height - r.y)};
}

struct NoiseCount {
    int64_t isolated = 0, black = 0;
};

/// 64 columns from a byte of a row; columns outside the row are white.
uint64_t columns_from(const uint8_t* row, int byte, int row_bytes) {
    uint8_t bytes[8] = {};
    if (byte >= 0 && byte + 8 <= row_bytes) {
        std::memcpy(bytes, row + byte, 8);
    } else {
        for (int i = 0; i < 8; ++i)
            if (byte + i >= 0 && byte + i < row_bytes) bytes[i] = row[byte + i];
    }
    uint64_t word;
    std::memcpy(&word, bytes, 8);
    return __builtin_bswap64(word);
}

/// Counts the black pixels inside a rectangle, without its border, and those that have no black
/// neighbour. Each step looks at six bytes and one more on both sides.
NoiseCount CountCharNoise(const RBM& page, const AreaRect& r) {
    constexpr int kStep = 6;
    constexpr uint64_t kLookedAt = 0x00FFFFFFFFFFFF00;
    NoiseCount count;
    const int row_bytes = (page.width + 7) / 8;
    const int first = r.x + 1, last = r.x + r.width - 2;
    for (int y = r.y + 1; y < r.y + r.height - 1; ++y) {
        const uint8_t* row = page.data + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        for (int byte = first / 8; byte <= last / 8; byte += kStep) {
            const int column = (byte - 1) * 8;  // of the word's first bit
            uint64_t looked_at = kLookedAt;
            if (first > column) looked_at &= ~uint64_t{0} >> (first - column);
            if (last < column + 63) looked_at &= ~uint64_t{0} << (column + 63 - last);
            const uint64_t pixels = columns_from(row, byte - 1, row_bytes);
            const uint64_t inner = pixels & looked_at;
            if (!inner) continue;
            const uint64_t beside = columns_from(row - page.bytes_per_line, byte - 1, row_bytes) |
                                    columns_from(row + page.bytes_per_line, byte - 1, row_bytes);
            const uint64_t near = pixels | beside;
            count.black += std::popcount(inner);
            count.isolated += std::popcount(inner & ~(beside | near << 1 | near >> 1));
        }
    }
    return count;
}

/// Whether a block's pixels are clean text. Sizes and counts are judged as at 300 dpi.
bool CharRectNoiseCheck(const RBM& page, const uint8_t* entry) {
    const AreaRect r = on_page(entry_rect(entry), page);
    const NoiseCount count = CountCharNoise(page, r);
    const int64_t unit = page.resolution;
    const int64_t isolated = count.isolated * 300, w = int64_t{r.width} * 300,
                  h = int64_t{r.height} * 300;
    if (count.black / 50 < count.isolated) return false;
    if (isolated < unit * 10) return true;
    if (w >= unit * 350 || h >= unit * 350) return true;
    if (isolated >= unit * 25) return false;
    if (w <= unit * 200 && h <= unit * 200) return false;
    return std::max(r.width, r.height) * 10 / std::min(r.width, r.height) >= 15;
}

/// Binarises a block by a threshold of its own. Whether it is text now: only a lower threshold than
/// the page's makes it so, or in recheck mode the new pixels.
bool binarize2nd(const RBM& page, const RBM& colour, const uint8_t* entry, int page_threshold,
                 uint32_t flags) {
    if (colour.resolution != page.resolution) return true;
    const AreaRect r = on_page(entry_rect(entry), page);
    const int x = r.x & ~7;
    // Whole bytes, as far as the pages go.
    const int width = std::min({(r.width + r.x % 8 + 7) & ~7, page.width - x, colour.width - x});
    const int height = std::min(r.height, colour.height - r.y);
    const ImageWindow window{colour.data, colour.bytes_per_line, colour.height, x, r.y, width,
                             height};
    if (width < 1 || height < 1) return false;

    const bool gray = colour.kind == kKindGray;
    nit_mode(kNitAnswerThreshold | kNitSmooth, static_cast<int>(ThresholdMethod::kNI), -1.0F);
    Histogram histogram{};
    gray ? Hist8(window, histogram) : Hist24(window, histogram);
    const int threshold = nit_core(histogram);
    const bool recheck = flags & kCompactRecheckNoise;
    if (!recheck && threshold >= page_threshold) return false;

    constexpr int kDarkIsBlack = 1;
    const auto binarise = gray ? RectBin8 : RectBin24;
    binarise(window, page.data, page.bytes_per_line, threshold, kDarkIsBlack);
    return !recheck || CharRectNoiseCheck(page, entry);
}

/// Cleans the pixels of text blocks, in the way that suits the page's resolution.
class Cleaner {
  public:
    explicit Cleaner(const RBM& page) : page_(page) {
        if (page.resolution < kSmoothFrom) {
            specks_ = kznrInitObj(page);
        } else {
            window_ = BIS_Pattern_Match_Initialization(page.width);
        }
    }
    bool ready() const { return specks_ || window_; }

    void clean(const AreaRect& r) {
        if (specks_) {
            kznrNRinBlock(specks_.get(), r);
        } else {
            BIS_Pattern_Match_Smooth(*window_, page_, r.x, r.y, r.x + r.width - 1,
                                     r.y + r.height - 1);
        }
    }

  private:
    const RBM& page_;
    std::unique_ptr<NrObj> specks_;
    std::unique_ptr<BisWindow> window_;
};

/// A pixel more on each side where the page has one.
AreaRect grown(AreaRect r, const RBM& page) {
    if (r.x > 0) --r.x, ++r.width;
    if (r.x + r.width < page.width) ++r.width;
    if (r.y > 0) --r.y, ++r.height;
    if (r.y + r.height < page.height) ++r.height;
    return r;
}

}  // namespace

int KZ_rmtextnoise(const RBM& page, uint8_t* record, const RBM* colour, int threshold,
                   uint32_t flags) {
    if (colour && (colour->resolution != page.resolution || threshold < 1)) colour = nullptr;
    Cleaner cleaner(page);
    if (!cleaner.ready()) return kNoCleaner;

    for (uint32_t i = 0; i < daof_entry_count(record); ++i) {
        uint8_t* entry = daof_entry(record, i);
        if (!is_text_kind(entry_kind(entry))) continue;
        const AreaRect r = on_page(entry_rect(entry), page);
        if (r.width < 1 || r.height < 1) continue;
        bool text = entry_reversed(entry) || CharRectNoiseCheck(page, entry);
        if (!text && colour) {
            const bool mended = binarize2nd(page, *colour, entry, threshold, flags);
            text = mended || (flags & kCompactKeepRechecked);
        }
        if (text) {
            cleaner.clean(grown(r, page));
        } else {
            text2picblock(entry);
        }
    }
    return 0;
}

int KZ_sprmtextnoise(const TBM& page, uint8_t* record, const TBM* colour, int threshold,
                     uint32_t flags) {
    const RBM bits = raster_of(page);
    if (!colour) return KZ_rmtextnoise(bits, record, nullptr, threshold, flags);
    if (colour->type != kTypeGray && colour->type != kTypeColour) return NUV_ERR_NOT_BILEVEL;
    const RBM raster = raster_of(*colour);
    return KZ_rmtextnoise(bits, record, &raster, threshold, flags);
}

}  // namespace nuv
