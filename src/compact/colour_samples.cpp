// A scan blurs the edges of its strokes, so the ends of every black run are left out, first along
// the rows and then along the columns. Runs of one or two pixels stay: they are all there is. On a
// colour page of half the size such hairlines are mostly paper, and go where the piece has wider
// strokes.
#include "compact/colour_samples.h"

#include <algorithm>
#include <bit>
#include <new>

#include "common/bitrect.h"
#include "compact/outlines.h"

namespace nuv {
namespace {

/// The pixels of a piece that show its colour, 64 columns a word.
class StrokeCores {
  public:
    /// Makes room for the block's largest text piece.
    bool reserve(const MccObj& block) {
        size_t size = 0;
        for (int i = 0; i < block.piece_count; ++i) {
            const RectInfo& piece = block.pieces[i];
            if (piece.status == kPieceText)
                size = std::max(size, words(piece) * static_cast<size_t>(piece.height + 4));
        }
        rows_.reset(new (std::nothrow) uint64_t[size]);
        return rows_ != nullptr;
    }

    /// Calls visit(x, y) with the page's column and row of each such pixel. With `cells`, of those
    /// only that fill a cell of 2 x 2 pixels, if any do, and hairlines only if there is nothing
    /// else.
    template <typename Visit>
    void for_each(const RBM& page, const RectInfo& piece, bool cells, Visit visit) {
        if (piece.width < 1 || piece.height < 1) return;
        const size_t n = words(piece);
        if (!cells || !thin(page, piece, n, false)) thin(page, piece, n, true);
        if (cells) keep_cells(piece, n);
        const uint64_t* word = rows_.get();
        for (int y = piece.y; y < piece.y + piece.height; ++y)
            for (size_t k = 0; k < n; ++k)
                for (uint64_t cores = *word++; cores;) {
                    const int bit = std::countl_zero(cores);
                    cores &= ~(uint64_t{1} << 63 >> bit);
                    visit((piece.x & ~7) + static_cast<int>(64 * k) + bit, y);
                }
    }

  private:
    static size_t words(const RectInfo& piece) {
        return static_cast<size_t>(piece.x % 8 + piece.width + 63) / 64;
    }

    /// False when nothing is left.
    bool thin(const RBM& page, const RectInfo& piece, size_t n, bool hairlines) {
        thin_rows(page, piece, n, hairlines);
        return thin_columns(piece, n, hairlines);
    }

    /// The middle pixels, without those that begin or end a run: with `hairlines`, a run of three
    /// or more.
    static uint64_t without_ends(uint64_t before2, uint64_t before, uint64_t here, uint64_t after,
                                 uint64_t after2, bool hairlines) {
        if (!hairlines) return before & here & after;
        return here & ~((~before & after & after2) | (~after & before & before2));
    }

    /// The piece's rows, thinned, between two white ones above and below.
    void thin_rows(const RBM& page, const RectInfo& piece, size_t n, bool hairlines) {
        const int first = piece.x / 8, last = (piece.x + piece.width - 1) / 8;
        uint64_t* row = rows_.get();
        std::fill_n(row, n * static_cast<size_t>(piece.height + 4), uint64_t{0});
        row += 2 * n;
        const uint8_t* from = page.data + static_cast<ptrdiff_t>(piece.y) * page.bytes_per_line;
        for (int i = 0; i < piece.height; ++i, row += n, from += page.bytes_per_line) {
            for (int byte = first; byte <= last; ++byte) {
                unsigned bits = from[byte];
                if (byte == first) bits &= 0xFFu >> piece.x % 8;
                if (byte == last) bits &= 0xFFu << (7 - (piece.x + piece.width - 1) % 8);
                row[(byte - first) / 8] |= uint64_t{bits} << (56 - 8 * ((byte - first) % 8));
            }
            uint64_t before = 0;
            for (size_t k = 0; k < n; ++k) {
                const uint64_t here = row[k], after = k + 1 < n ? row[k + 1] : 0;
                row[k] = without_ends(here >> 2 | before << 62, here >> 1 | before << 63, here,
                                      here << 1 | after >> 63, here << 2 | after >> 62, hairlines);
                before = here;
            }
        }
    }

    /// Moves the rows to the buffer's start on the way.
    bool thin_columns(const RectInfo& piece, size_t n, bool hairlines) {
        uint64_t* row = rows_.get();  // two rows above
        uint64_t any = 0;
        for (size_t k = n * static_cast<size_t>(piece.height); k > 0; --k, ++row)
            any |= * row =
                without_ends(row[0], row[n], row[2 * n], row[3 * n], row[4 * n], hairlines);
        return any != 0;
    }

    /// Where the colours come from a page of half the size, the pixels there that are ink all over
    /// are free of paper.
    void keep_cells(const RectInfo& piece, size_t n) {
        constexpr uint64_t kEven = 0xAAAAAAAAAAAAAAAA;  // columns, from the left
        const auto in_cells = [&](int i, size_t k) -> uint64_t {
            const int partner = ((piece.y + i) ^ 1) - piece.y;
            if (partner < 0 || partner >= piece.height) return 0;
            const uint64_t both =
                rows_[static_cast<size_t>(i) * n + k] & rows_[static_cast<size_t>(partner) * n + k];
            return both & ((both & kEven) >> 1 | (both & ~kEven) << 1);
        };
        const auto for_each_word = [&](auto visit) {
            for (int i = 0; i < piece.height; ++i)
                for (size_t k = 0; k < n; ++k)
                    visit(rows_[static_cast<size_t>(i) * n + k], in_cells(i, k));
        };
        uint64_t any = 0;
        for_each_word([&](uint64_t, uint64_t cells) { any |= cells; });
        if (any) for_each_word([&](uint64_t& word, uint64_t cells) { word = cells; });
    }

    std::unique_ptr<uint64_t[]> rows_;
};

/// How the green and red of a piece are spread.
struct Spread {
    uint32_t g[256], r[256];
    uint32_t both[32][32];  // by green / 8 and red / 8
};

/// Covariance in thousandths.
int covariance(const uint32_t (&h)[32][32], int count) {
    double products = 0, rows = 0, columns = 0;
    for (int r = 0; r < 32; ++r)
        for (int c = 0; c < 32; ++c) {
            const double n = h[r][c];
            products += n * r * c;
            rows += n * r;
            columns += n * c;
        }
    return static_cast<int>(1000 * (products / count - rows / count * (columns / count)));
}

/// A status when the piece has more than one colour.
int judge_spread(RectInfo& piece, const Spread& spread, int count) {
    constexpr int kMostVariance = 1500, kMostCovariance = 5000;
    piece.g_variance = KZ_breakup(spread.g, count);
    piece.r_variance = KZ_breakup(spread.r, count);
    if (std::max(piece.g_variance, piece.r_variance) > kMostVariance) return kPieceColourVariance;
    piece.gr_covariance = covariance(spread.both, count);
    return std::abs(piece.gr_covariance) > kMostCovariance ? kPieceColourCovariance : kPieceText;
}

/// Whether a pixel lies so deep in the ink that even a soft scan leaves it untouched by the paper.
bool is_inside(const RBM& page, const RectInfo& piece, int x, int y) {
    const int blur = std::max(page.resolution / 50, 3), side = 2 * blur + 1;
    const int left = x - blur, top = y - blur;
    if (left < piece.x || left + side > piece.x + piece.width || top < piece.y ||
        top + side > piece.y + piece.height)
        return false;
    const TBM bits = bilevel_tbm(ocr_image(page));
    for (int row = top; row < top + side; ++row)
        if (count_black(bits, {left, row, side, 1}) != side) return false;
    return true;
}

/// Mean luminance around a pixel of the colour page. The dots of a print screen and the noise of a
/// scan are no shades.
int smooth_luminance(const RBM& colour, int column, int row, int reach) {
    const bool gray = colour.kind == kKindGray;
    int sum = 0, count = 0;
    for (int y = std::max(row - reach, 0); y <= std::min(row + reach, colour.height - 1); ++y) {
        const uint8_t* line = colour.data + static_cast<ptrdiff_t>(y) * colour.bytes_per_line;
        for (int x = std::max(column - reach, 0); x <= std::min(column + reach, colour.width - 1);
             ++x, ++count) {
            const uint8_t* pixel = line + (gray ? x : 3 * x);
            sum += gray ? pixel[0] : rgb2ycc(pixel[2], pixel[1], pixel[0]).y;
        }
    }
    return sum / count;
}

/// The luminance inside a piece's strokes. Print is of one shade there and varies only towards its
/// edges. A piece that varies inside is part of a photograph, and one colour would make it a flat
/// patch. Thin strokes are nearly all edge, and the few pixels inside them tell nothing.
struct Shades {
    int64_t sum = 0, squares = 0, inside = 0;

    void add(int luminance) {
        sum += luminance;
        squares += luminance * luminance;
        ++inside;
    }
    bool vary() const {
        constexpr int kFew = 20, kMostVariance = 60;
        return inside > kFew && squares * inside - sum * sum > kMostVariance * inside * inside;
    }
};

void prepare_color(const MccObj& block, RectInfo& piece, StrokeCores& cores) {
    constexpr int kLarge = 49;
    constexpr int kStep = 4;  // a few pixels tell the shades of a piece
    const RBM& colour = block.colour;
    const bool gray = colour.kind == kKindGray;
    const bool half = colour.resolution != block.page.resolution;
    const bool large = half && !gray && piece.width > kLarge && piece.height > kLarge;

    Spread spread;
    if (large) spread = {};
    Shades shades;
    int64_t r = 0, g = 0, b = 0;
    int count = 0;
    cores.for_each(block.page, piece, half, [&](int x, int y) {
        const int column = std::min(x >> half, colour.width - 1);
        const int row = std::min(y >> half, colour.height - 1);
        const uint8_t* line = colour.data + static_cast<ptrdiff_t>(row) * colour.bytes_per_line;
        const uint8_t* pixel = line + (gray ? column : 3 * column);
        ++count;
        if (x % kStep == 0 && y % kStep == 0 && is_inside(block.page, piece, x, y))
            shades.add(smooth_luminance(colour, column, row, half ? 1 : 2));
        b += pixel[0];
        if (gray) return;
        g += pixel[1];
        r += pixel[2];
        if (!large) return;
        ++spread.g[pixel[1]];
        ++spread.r[pixel[2]];
        ++spread.both[pixel[1] / 8][pixel[2] / 8];
    });

    piece.colour_number = kNoColourNumber;
    piece.status = count == 0 ? kPieceNoSamples : large ? judge_spread(piece, spread, count) : 0;
    if (piece.status == kPieceText && shades.vary()) piece.status = kPieceColourVariance;
    if (piece.status != kPieceText) return;
    piece.b = static_cast<uint16_t>(b / count);
    piece.g = gray ? piece.b : static_cast<uint16_t>(g / count);
    piece.r = gray ? piece.b : static_cast<uint16_t>(r / count);
    const Ycc mean = gray ? Ycc{piece.b, 0, 0} : rgb2ycc(piece.r, piece.g, piece.b);
    piece.luma = static_cast<uint16_t>(mean.y);
    piece.cb = static_cast<int16_t>(mean.cb);
    piece.cr = static_cast<int16_t>(mean.cr);
    piece.weight = std::min(count, 255);
}

/// Letters of usual size for their line are not worth the look at their outlines.
bool stands_out(const RectInfo& piece) {
    const RiLine& line = *piece.line;
    if (line.characters == 1) return true;
    if (line.mean_width < 1 || line.mean_height < 1 || line.mean_area < 1) return false;
    return piece.width * 10 / line.mean_width > 13 || piece.height * 10 / line.mean_height > 13 ||
           int64_t{piece.area} * 10 / line.mean_area > 11;
}

/// Letters have few outlines, and smooth ones. 0 or -1010.
int get_olcnt(const MccObj& block, RectInfo& piece) {
    constexpr int kMostOutlines = 80, kManyOutlines = 40, kColourful = 31;
    if (!stands_out(piece)) return 0;
    const int outlines = funcol_olcnt(block.page, {piece.x, piece.y, piece.width, piece.height},
                                      3 * (piece.width + piece.height));
    if (outlines == -1)
        piece.status = kPieceManyCorners;
    else if (outlines > kMostOutlines ||
             (outlines > kManyOutlines &&
              std::max(piece.cb_variance, piece.cr_variance) >= kColourful))
        piece.status = kPieceManyOutlines;
    return outlines < -1 ? outlines : 0;
}

}  // namespace

Ycc rgb2ycc(int r, int g, int b) {
    return {std::clamp((19 * r + 38 * g + 7 * b) >> 6, 0, 255),
            std::clamp((-11 * r - 21 * g + 32 * b) >> 6, -127, 128),
            std::clamp((32 * r - 27 * g - 5 * b) >> 6, -127, 128)};
}

int sample_colours(MccObj& block) {
    StrokeCores cores;
    if (!cores.reserve(block)) return kComposeNoMemory;
    for (int i = 0; i < block.piece_count; ++i) {
        RectInfo& piece = block.pieces[i];
        if (piece.status == kPieceText) prepare_color(block, piece, cores);
        if (piece.status == kPieceText)
            if (const int failed = get_olcnt(block, piece)) return failed;
    }
    return 0;
}

}  // namespace nuv
