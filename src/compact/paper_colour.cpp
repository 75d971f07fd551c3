// Paper colour and paint-out both ask which colour pixels have ink on or beside them.
//
// NearInk answers that for a row at a time, 64 columns in a word: the rows around it are ORed, and
// the result is spread by one column to each side. At half the resolution a colour pixel stands for
// a cell of 2 x 2 page pixels, and it has ink nearby when one of the cell's two columns has.
#include "compact/paper_colour.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>
#include <vector>

#include "compact/items.h"
#include "compact/raster.h"
#include "compress/adapters.h"

namespace nuv {

namespace {

/// Columns x0 to x1 and rows y0 to y1.
struct Span {
    int x0, y0, x1, y1;
    bool empty() const { return x1 < x0 || y1 < y0; }
    int width() const { return x1 - x0 + 1; }
    int height() const { return y1 - y0 + 1; }
};

enum class Scale { kNone, kEqual, kHalf };

Scale scale_of(const RBM& colour, int page_resolution) {
    if (colour.resolution == page_resolution) return Scale::kEqual;
    return int64_t{colour.resolution} * 2 == page_resolution ? Scale::kHalf : Scale::kNone;
}

/// The part of a rectangle that both pages have.
Span on_both_pages(const AreaRect& r, int page_width, int page_height, const RBM& colour,
                   Scale scale) {
    const int64_t factor = scale == Scale::kHalf ? 2 : 1;
    const auto end = [factor](int at, int size, int page, int colours) {
        return static_cast<int>(std::min({int64_t{at} + size, int64_t{page}, factor * colours}) -
                                1);
    };
    return {std::max(r.x, 0), std::max(r.y, 0), end(r.x, r.width, page_width, colour.width),
            end(r.y, r.height, page_height, colour.height)};
}

/// Widens a span to whole cells. A page of odd size has no cell for its last column or row.
Span whole_cells(Span s, int page_width, int page_height) {
    s.x0 &= ~1, s.y0 &= ~1;
    if (s.x1 % 2 == 0) s.x1 += s.x1 < page_width - 1 ? 1 : -1;
    if (s.y1 % 2 == 0) s.y1 += s.y1 < page_height - 1 ? 1 : -1;
    return s;
}

/// 64 columns from the eight bytes at `from`, of which only `bytes` are there.
uint64_t load_columns(const uint8_t* from, int bytes) {
    uint64_t word = 0;
    if (bytes >= 8) {
        std::memcpy(&word, from, 8);
    } else {
        std::memcpy(&word, from, static_cast<size_t>(bytes));
    }
    return __builtin_bswap64(word);
}

/// Marks the columns of a span that lie at most one column from ink. Ink outside the span doesn't
/// count. The page may be a cut-out, which holds nothing outside itself.
class NearInk {
  public:
    NearInk(const RBM& page, CutOrigin origin, const Span& span)
        : page_(page), origin_(origin), span_(span), first_byte_(span.x0 / 8) {
        const int words = (span.x1 / 8 - first_byte_) / 8 + 1;
        ink_.resize(static_cast<size_t>(words) + 2);
        near_.resize(static_cast<size_t>(words));
        inside_.assign(static_cast<size_t>(words), ~uint64_t{0});
        inside_.front() &= ~uint64_t{0} >> (span.x0 - first_column());
        inside_.back() &= ~uint64_t{0} << (63 - (span.x1 - first_column()) % 64);
    }

    /// The page column of the first word's first bit: a multiple of 8.
    int first_column() const { return first_byte_ * 8; }
    size_t words() const { return near_.size(); }
    /// The bits that belong to the span.
    uint64_t inside(size_t word) const { return inside_[word]; }

    /// Looks at page rows `top` to `bottom`, as far as they lie in the span.
    const std::vector<uint64_t>& rows(int top, int bottom) {
        std::fill(ink_.begin(), ink_.end(), 0);
        top = std::max({top, span_.y0, origin_.y});
        bottom = std::min({bottom, span_.y1, origin_.y + page_.height - 1});
        const int offset = first_byte_ - origin_.x / 8;
        const int last = std::min(span_.x1 / 8 - origin_.x / 8, (page_.width + 7) / 8 - 1);
        for (int y = top; y <= bottom; ++y) {
            const uint8_t* row =
                page_.data + static_cast<ptrdiff_t>(y - origin_.y) * page_.bytes_per_line;
            for (size_t i = 0; i < words(); ++i) {
                const int byte = offset + static_cast<int>(i) * 8;
                if (byte > last) break;
                ink_[i + 1] |= load_columns(row + byte, last - byte + 1);
            }
        }
        for (size_t i = 0; i < words(); ++i)
            ink_[i + 1] &= inside_[i];
        for (size_t i = 0; i < words(); ++i) {
            const uint64_t ink = ink_[i + 1];
            near_[i] = ink | ink << 1 | ink >> 1 | ink_[i] << 63 | ink_[i + 2] >> 63;
        }
        return near_;
    }

  private:
    const RBM& page_;
    CutOrigin origin_;
    Span span_;
    int first_byte_;
    std::vector<uint64_t> ink_;  // with an empty word at each end
    std::vector<uint64_t> near_, inside_;
};

/// Calls run(first column, columns) for each run of set bits in a word that begins at `column`.
template <typename Run>
void for_each_run(uint64_t bits, int column, Run run) {
    while (bits) {
        const int skipped = std::countl_zero(bits);
        const int length = std::countl_one(bits << skipped);
        run(column + skipped, length);
        if (skipped + length == 64) break;
        bits &= ~uint64_t{0} >> (skipped + length);
    }
}

/// Marks both columns of each cell in which one is marked.
constexpr uint64_t by_cells(uint64_t columns) {
    constexpr uint64_t kLeft = 0xAAAAAAAAAAAAAAAA;
    const uint64_t left = (columns | columns << 1) & kLeft;
    return left | left >> 1;
}

/// Calls look(first colour column, columns, colour row) for the runs of colour pixels that have ink
/// nearby, or for those that have none.
template <typename Look>
void for_each_near(const RBM& page, CutOrigin origin, const Span& span, Scale scale, bool inked,
                   Look look) {
    NearInk near(page, origin, span);
    const int factor = scale == Scale::kHalf ? 2 : 1;
    for (int y = span.y0; y <= span.y1; y += factor) {
        const auto& marks = near.rows(y - 1, y + factor);
        for (size_t i = 0; i < near.words(); ++i) {
            const uint64_t marked = factor == 2 ? by_cells(marks[i]) : marks[i];
            const int column = near.first_column() + static_cast<int>(i) * 64;
            for_each_run((inked ? marked : ~marked) & near.inside(i), column,
                         [&](int x, int n) { look(x / factor, n / factor, y / factor); });
        }
    }
}

// ---- Measuring.

class ColourMean {
  public:
    explicit ColourMean(const RBM& colour) : colour_(colour) {}

    void add(int x, int n, int y) {
        const uint8_t* row = colour_.data + static_cast<ptrdiff_t>(y) * colour_.bytes_per_line;
        if (colour_.kind == kKindGray) {
            uint32_t sum = 0;
            for (int i = x; i < x + n; ++i)
                sum += row[i];
            sums_[0] += sum;
        } else {
            uint32_t b = 0, g = 0, r = 0;  // a run has 64 pixels at most
            for (const uint8_t* p = row + ptrdiff_t{3} * x; p < row + ptrdiff_t{3} * (x + n);
                 p += 3)
                b += p[0], g += p[1], r += p[2];
            sums_[0] += b, sums_[1] += g, sums_[2] += r;
        }
        count_ += static_cast<uint64_t>(n);
    }

    bool empty() const { return count_ == 0; }
    Rgb mean() const {
        const auto channel = [this](int c) { return static_cast<uint8_t>(sums_[c] / count_); };
        if (colour_.kind == kKindGray) return {channel(0), channel(0), channel(0)};
        return {channel(2), channel(1), channel(0)};
    }

  private:
    const RBM& colour_;
    uint64_t sums_[3] = {};
    uint64_t count_ = 0;
};

/// Every colour pixel without ink nearby counts once.
void add_clear_pixels(const RBM& page, const Span& span, Scale scale, ColourMean& mean) {
    for_each_near(page, {}, span, scale, false, [&](int x, int n, int y) { mean.add(x, n, y); });
}

/// A colour pixel counts for each page pixel of its cell without ink nearby. Finds paper between
/// letters that leave no cell clear.
void add_clear_quarters(const RBM& page, const Span& span, ColourMean& mean) {
    for_each_near(page, {}, span, Scale::kEqual, false, [&](int x, int n, int y) {
        for (int i = x; i < x + n; ++i)
            mean.add(i / 2, 1, y / 2);
    });
}

/// Single small pieces have no room for clear cells around them.
bool has_clear_cells(const Span& s, int pieces) {
    constexpr int kLong = 32, kThick = 5;
    const int w = s.width(), h = s.height();
    return pieces > 1 || (w >= kLong && h >= kThick) || (h >= kLong && w >= kThick);
}

/// A colour page given as a TBM; false for other types.
bool as_colour_raster(const TBM& image, RBM* raster) {
    if (image.type != kTypeGray && image.type != kTypeColour && image.type != kTypeRgb &&
        image.type != kTypeUnconverted)
        return false;
    *raster = raster_of(image);
    return true;
}

}  // namespace

int nuvcGetBGColorAround(const RBM& colour, const RBM& page, uint8_t* entry, int pieces) {
    clear_paper_colour(entry);
    const Scale scale = scale_of(colour, page.resolution);
    if (scale == Scale::kNone) return -1;
    Span span = on_both_pages(entry_rect(entry), page.width, page.height, colour, scale);
    if (scale == Scale::kHalf) span = whole_cells(span, page.width, page.height);
    if (span.empty()) return -1;

    ColourMean mean(colour);
    if (scale == Scale::kEqual || has_clear_cells(span, pieces))
        add_clear_pixels(page, span, scale, mean);
    if (scale == Scale::kHalf && mean.empty()) add_clear_quarters(page, span, mean);
    if (mean.empty()) return -1;
    set_paper_colour(entry, mean.mean());
    return 0;
}

int nuvcTBMGetBGColorAround(const TBM& colour, const RBM& page, uint8_t* entry, int pieces) {
    RBM raster;
    if (!as_colour_raster(colour, &raster)) {
        clear_paper_colour(entry);
        return -1;
    }
    const int status = nuvcGetBGColorAround(raster, page, entry, pieces);
    const Rgb found = paper_colour(entry);
    if (status == 0 && colour.type == kTypeRgb)
        set_paper_colour(entry, {found.b, found.g, found.r});
    return status;
}

void paint_out(const RBM& colour, const RBM& page, const PageCut& cut, const AreaRect& area,
               Rgb paint) {
    const Scale scale = scale_of(colour, page.resolution);
    if (scale == Scale::kNone) return;
    Span span = on_both_pages(area, cut.page_width, cut.page_height, colour, scale);
    if (scale == Scale::kHalf) span = whole_cells(span, cut.page_width, cut.page_height);
    if (span.empty()) return;
    for_each_near(page, cut.origin, span, scale, true, [&](int x, int n, int y) {
        uint8_t* row = colour.data + static_cast<ptrdiff_t>(y) * colour.bytes_per_line;
        if (colour.kind == kKindGray) {
            std::fill_n(row + x, n, paint.r);
            return;
        }
        for (uint8_t* p = row + ptrdiff_t{3} * x; n > 0; --n, p += 3)
            p[0] = paint.b, p[1] = paint.g, p[2] = paint.r;
    });
}

void KZ_smzmask_with(const RBM& colour, const RBM& page, const uint8_t* entry) {
    paint_out(colour, page, {{}, page.width, page.height}, entry_rect(entry), paper_colour(entry));
}

void KZ_TBMsmzmask_with(const TBM& colour, const RBM& page, const uint8_t* entry) {
    RBM raster;
    if (!as_colour_raster(colour, &raster)) return;
    Rgb paint = paper_colour(entry);
    if (colour.type == kTypeRgb) std::swap(paint.r, paint.b);
    paint_out(raster, page, {{}, page.width, page.height}, entry_rect(entry), paint);
}

}  // namespace nuv
