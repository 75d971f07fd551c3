// Decides what in a text block is text.
//
// The first look is at the block as a whole: text has pieces of similar sizes, while a picture that
// was taken for text falls into large and small ones. The second, on colour pages, is at each
// piece: the strokes of a letter have one colour, and a letter is neither solid nor made of bars.
// Where a line changes between text and other things all the time, nothing in it is text.
//
// A status, once set, stays; text_piece_count counts the pieces without one.
#include "compact/judge.h"

#include <algorithm>
#include <bit>
#include <new>

#include "compact/paper_colour.h"
#include "compact/raster.h"
#include "nuv.h"

namespace nuv {
namespace {

// ---- The block's tables.

void ri_init(MccObj& block) {
    // Lays the tree out flat, line after line, in the order that riline_init relies on for its
    // index ranges. The line count found here also sizes the table of lines.
    RectInfo* piece = block.pieces.get();
    for (OsegNode* line = block.root->first_child; line; line = line->next) {
        for (OsegNode* node = line->first_child; node; node = node->next, ++piece) {
            const AreaRect r = character_rect(node->entry);
            piece->character = node;
            piece->x = r.x, piece->y = r.y;
            piece->width = r.width, piece->height = r.height;
            piece->area = r.width * r.height;
        }
        ++block.line_count;
    }
}

/// The line's mean sizes over its pieces that are text.
void measure_line(const MccObj& block, RiLine& line) {
    // Pieces already judged to be something else are left out, so the means change when this runs
    // again after judging.
    int64_t width = 0, height = 0, area = 0, count = 0;
    for (int i = line.first; i <= line.last; ++i) {
        const RectInfo& piece = block.pieces[i];
        if (piece.status != kPieceText) continue;
        width += piece.width;
        height += piece.height;
        area += piece.area;
        ++count;
    }
    // A line without any text piece gets means of 0 instead of a division by zero.
    count = std::max<int64_t>(count, 1);
    line.mean_width = static_cast<int>(width / count);
    line.mean_height = static_cast<int>(height / count);
    line.mean_area = static_cast<int>(area / count);
}

void riline_init(MccObj& block) {
    int first = 0;
    const OsegNode* node = block.root->first_child;
    for (int number = 0; number < block.line_count; ++number, node = node->next) {
        RiLine& line = block.lines[number];
        // Both ends of the range are inclusive: lines of 3 and 2 pieces get 0 to 2 and 3 to 4. An
        // empty line ends one before it starts, so loops over it do nothing.
        line = {number, node->children, 0, 0, 0, first, first + node->children - 1};
        for (int i = line.first; i <= line.last; ++i)
            block.pieces[i].line = &line;
        measure_line(block, line);
        first += node->children;
    }
}

void set_status(MccObj& block, RectInfo& piece, int status) {
    // The first verdict wins, and one piece cannot lower the count twice; DoIsThisChar relies on
    // zero meaning that no text is left.
    if (piece.status != kPieceText) return;
    piece.status = status;
    --block.text_piece_count;
}

// ---- The block as a whole.

void RectInfoSetStatus(MccObj& block) {
    for (int i = 0; i < block.piece_count; ++i)
        set_status(block, block.pieces[i], kPieceOfPicture);
}

void RectInfoSetStatusSmall(MccObj& block, int dpi) {
    for (int i = 0; i < block.piece_count; ++i) {
        RectInfo& piece = block.pieces[i];
        const int w = piece.width, h = piece.height;
        // At 300 dpi this marks pieces under 10 pixels both ways, and thin ones of at most 6 by
        // under 20 pixels.
        if ((w * 30 < dpi && h * 30 < dpi) || (w * 50 <= dpi && h * 15 < dpi) ||
            (h * 50 <= dpi && w * 15 < dpi))
            set_status(block, piece, kPieceSmall);
    }
}

/// Small for the question whether most pieces are: thin ones are judged more mildly here than when
/// they are marked.
bool counts_as_small(const RectInfo& piece, int dpi) {
    // At 300 dpi a thin piece counts only up to 4 pixels across. One of 5 by 15 is therefore not
    // counted, yet it is marked once most of the others are small.
    const int w = piece.width, h = piece.height;
    return (w * 30 < dpi && h * 30 < dpi) || (w * 60 < dpi && h * 15 < dpi) ||
           (h * 60 < dpi && w * 15 < dpi);
}

/// Variance of the pieces' widths or heights. What is too large for the histogram is scaled by the
/// largest.
int size_variance(const MccObj& block, int RectInfo::*size) {
    int largest = 0;
    for (int i = 0; i < block.piece_count; ++i)
        largest = std::max(largest, block.pieces[i].*size);
    uint32_t histogram[256] = {};
    for (int i = 0; i < block.piece_count; ++i) {
        const int value = block.pieces[i].*size;
        // Scaling keeps the index within the 256 bins: with a largest size of 510, a size of 400
        // goes to bin 200. The divisor is above 255 whenever it is used.
        ++histogram[value > 255 ? value * 255 / largest : value];
    }
    return KZ_breakup(histogram, block.piece_count);
}

/// Whether the sizes differ too much for text. Long blocks may differ more: they are lines.
bool sizes_of_picture(int variance1, int variance2, int shape) {
    // One row must match in all three values. Variances of 1600 and 60 make a picture at shape 15
    // by the third row, but not at shape 25, where no row fits.
    const int larger = std::max(variance1, variance2), smaller = std::min(variance1, variance2);
    const struct {
        int larger, smaller, shape;
    } limits[] = {{7000, 500, 49}, {2500, 100, 32}, {1500, 50, 19}, {500, 300, 11}};
    return larger > 9999 || std::any_of(std::begin(limits), std::end(limits), [&](const auto& l) {
               return larger >= l.larger && smaller >= l.smaller && shape <= l.shape;
           });
}

void JudgeImageFirst(MccObj& block) {
    constexpr int kMostPieces = 29;
    const int dpi = block.page.resolution;
    const AreaRect r = entry_rect(block.entry);
    if (r.width * 50 <= dpi && r.height * 50 <= dpi) return;
    // Long, narrow blocks are left as text. A block with one side of zero leaves here too, so the
    // division for the shape has a divisor of at least 1.
    if (r.height * 8 <= r.width || r.width * 8 <= r.height) return;
    if (block.piece_count < 2 || block.piece_count > kMostPieces) return;

    // Ten times the ratio of the sides, in whole numbers: 400 by 200 pixels give 20.
    const int shape = 10 * std::max(r.width, r.height) / std::min(r.width, r.height);
    if (sizes_of_picture(size_variance(block, &RectInfo::width),
                         size_variance(block, &RectInfo::height), shape)) {
        RectInfoSetStatus(block);
        return;
    }
    const auto small =
        std::count_if(block.pieces.get(), block.pieces.get() + block.piece_count,
                      [dpi](const RectInfo& piece) { return counts_as_small(piece, dpi); });
    // It takes more than half: 4 small pieces of 7 are enough, 3 of 6 are not.
    if (2 * small > block.piece_count) RectInfoSetStatusSmall(block, dpi);
}

// ---- Each piece.

struct Chroma {
    uint8_t cb, cr;
};
/// Chroma with 128 for neutral.
Chroma rgb2ycc(const uint8_t* bgr) {
    // The weights of each channel add up to zero, so any gray gives 128. The extremes stay within
    // 0 to 255, which lets the results index the histograms directly.
    const int b = bgr[0], g = bgr[1], r = bgr[2];
    return {static_cast<uint8_t>((128 * b - 43 * r - 85 * g + 32768) >> 8),
            static_cast<uint8_t>((128 * r - 107 * g - 21 * b + 32768) >> 8)};
}

/// Calls visit(x, y) for every black pixel whose eight neighbours are black and in the rectangle.
template <typename Visit>
void for_each_core_pixel(const RBM& page, const RectInfo& piece, Visit visit) {
    const int first = piece.x / 8, last = (piece.x + piece.width - 1) / 8;
    // The first and last rows are left out because the rows above and below are read as well.
    for (int y = piece.y + 1; y < piece.y + piece.height - 1; ++y) {
        const uint8_t* row = page.data + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        const auto column = [&](int byte) -> unsigned {  // black in all three rows
            if (byte < first || byte > last) return 0;
            return row[byte - page.bytes_per_line] & row[byte] & row[byte + page.bytes_per_line];
        };
        unsigned before = 0, here = column(first);
        for (int byte = first; byte <= last; ++byte) {
            const unsigned after = column(byte + 1);
            // The highest bit is the leftmost pixel. Shifting right brings in the left neighbour,
            // shifting left the right one, with a bit borrowed from the byte beside. From 01110000
            // between white bytes only 00100000 remains, which is the third pixel.
            unsigned core = here & (here >> 1 | before << 7) & (here << 1 | after >> 7) & 0xFF;
            for (; core; core &= core - 1) {
                const int x = 8 * byte + 7 - std::countr_zero(core);
                // The outer bytes may hold pixels from beside the piece, and pixels on its own
                // edge have a neighbour outside it.
                if (x > piece.x && x < piece.x + piece.width - 1) visit(x, y);
            }
            before = here, here = after;
        }
    }
}

/// Measures how much the colours inside the piece's strokes differ.
void get_colorstd_base(const MccObj& block, RectInfo& piece) {
    const RBM& colour = block.colour;
    // A colour page of another resolution is taken to have half that of the 1-bit page.
    const int scale = colour.resolution == block.page.resolution ? 1 : 2;
    uint32_t cb[256] = {}, cr[256] = {};
    int count = 0;
    for_each_core_pixel(block.page, piece, [&](int x, int y) {
        // Halving rounds down: a page 101 pixels wide has 50 colour columns, and x = 100 would
        // give column 50, one too far.
        const int column = std::min(x / scale, colour.width - 1);
        const int row = std::min(y / scale, colour.height - 1);
        const Chroma chroma =
            rgb2ycc(colour.data + static_cast<ptrdiff_t>(row) * colour.bytes_per_line + 3 * column);
        ++cb[chroma.cb];
        ++cr[chroma.cr];
        ++count;
    });
    if (count == 0) {  // thin strokes throughout are those of small letters only
        // 999 is above the limit in get_colorstd. At 300 dpi a piece of 55 by 25 without core
        // pixels passes, while one of 55 by 35 becomes kPieceColourSpread.
        piece.cb_variance = piece.cr_variance = piece.width < 61 && piece.height < 31 ? 0 : 999;
        return;
    }
    piece.cb_variance = KZ_breakup(cb, count);
    piece.cr_variance = KZ_breakup(cr, count);
}

int get_colorstd(const MccObj& block, RectInfo& piece) {
    const int dpi = block.page.resolution, w = piece.width, h = piece.height;
    // At 300 dpi, colour is measured only for pieces larger than 50 by 20 pixels, lying or
    // standing; smaller ones stay text unmeasured.
    if (!(w > dpi / 6 && h > dpi / 15) && !(h > dpi / 6 && w > dpi / 15)) return kPieceText;
    get_colorstd_base(block, piece);
    const int variance = std::max(piece.cb_variance, piece.cr_variance);
    if (variance > 300) return kPieceColourSpread;
    const int large = 80 * dpi / 300;
    // The stricter limit is for pieces above 80 pixels both ways at 300 dpi: a variance of 250
    // rejects 100 by 100, but not 100 by 60.
    return w > large && h > large && variance > 200 ? kPieceLargeSpread : kPieceText;
}

/// Whether the rectangle has many black runs of more than nine tenths of its width.
bool get_status_line(const RBM& page, const RectInfo& piece, bool dense) {
    const int most = dense ? 4 : 15;
    int long_runs = 0;
    for (int y = piece.y; y < piece.y + piece.height; ++y) {
        const uint8_t* row = page.data + static_cast<ptrdiff_t>(y) * page.bytes_per_line;
        int run = 0;
        for (int x = piece.x; x < piece.x + piece.width; ++x) {
            run = row[x / 8] >> (7 - x % 8) & 1 ? run + 1 : 0;
            // In a piece 200 pixels wide a run counts from 181 pixels on. What is left of the row
            // is then too short for another, so this in effect counts rows.
            if (10 * run <= 9 * piece.width) continue;
            if (++long_runs > most) return true;
            run = 0;
        }
    }
    return false;
}

int extract_status(const MccObj& block, RectInfo& piece) {
    // Colour goes first; the shape tests below see only what it left as kPieceText, which must be
    // zero for this test to work.
    if (const int status = get_colorstd(block, piece)) return status;
    const int64_t dpi = block.page.resolution, w = piece.width, h = piece.height;
    const int64_t area = w * h;
    const int64_t black = count_black(bilevel_tbm(ocr_image(block.page)),
                                      {piece.x, piece.y, piece.width, piece.height});
    // Wide pieces of more than half an inch. With 200 by 50 pixels, over 8000 black ones make a
    // bar, and over 6000 lower the number of long runs tolerated from 15 to 4.
    if (2 * h < w && 2 * w > dpi) {
        if (8 * area < 10 * black) return kPieceBar;
        if (get_status_line(block.page, piece, 6 * area < 10 * black)) return kPieceLongRuns;
    }
    // At 300 dpi, pieces with a side of 100 pixels or less are too small to be called solid.
    if (3 * h <= dpi || 3 * w <= dpi) return kPieceText;
    const bool very_large = 2 * h > dpi && 2 * w > dpi;
    // Solid means over nine tenths black, or over eight tenths when both sides exceed half an
    // inch.
    if (9 * area < 10 * black || (very_large && 8 * area < 10 * black)) return kPieceBlob;
    return kPieceText;
}

void JudgeImageSecond(MccObj& block) {
    constexpr int kMostChanges = 2;
    for (int n = 0; n < block.line_count; ++n) {
        const RiLine& line = block.lines[n];
        int changes = 0;
        for (int i = line.first; i <= line.last; ++i) {
            RectInfo& piece = block.pieces[i];
            if (piece.status == kPieceText)
                if (const int status = extract_status(block, piece))
                    set_status(block, piece, status);
            // Compares with the piece before, whose verdict is final by now. Text, other, text
            // makes 2 changes and the line stays; one more change and it is given up.
            if (i > line.first &&
                (piece.status == kPieceText) != (block.pieces[i - 1].status == kPieceText))
                ++changes;
        }
        if (changes <= kMostChanges) continue;
        // Pieces that have a verdict keep it; only those still counted as text become
        // kPieceInMixedLine.
        for (int i = line.first; i <= line.last; ++i)
            set_status(block, block.pieces[i], kPieceInMixedLine);
    }
}

}  // namespace

MccObj nuvmccInitObj(const RBM& colour, const RBM& page) {
    // The entry is set neither here nor by RectInfoInit, but DoIsThisChar and DeleteNonTextRects
    // read it, so it must be filled in before they run.
    MccObj block{};
    block.page = page;
    block.colour = colour;
    block.small_width = block.small_height = std::max(page.resolution / 30, 3);
    return block;
}

int RectInfoInit(MccObj& block, const OsegObj& characters) {
    block.root = characters.root;
    // ri_init counts the lines up from here, so a block used again must start at zero.
    block.colour_count = block.line_count = 0;
    block.piece_count = nuvosegCountChar(characters);
    // The braces zero the pieces, so they start out as text. The count must match the nodes that
    // ri_init visits, as it writes without checking bounds.
    block.pieces.reset(new (std::nothrow) RectInfo[block.piece_count]{});
    if (!block.pieces) return kComposeNoMemory;
    ri_init(block);
    block.lines.reset(new (std::nothrow) RiLine[block.line_count]{});
    if (!block.lines) {
        // A failed start leaves neither table behind.
        block.pieces.reset();
        return kComposeNoMemory;
    }
    riline_init(block);
    return 0;
}

// Refreshes the lines' means once judging has changed the statuses; the index ranges stay as they
// are.
void RectInfoInitAgain(MccObj& block) {
    for (int i = 0; i < block.line_count; ++i)
        measure_line(block, block.lines[i]);
}

void RectInfoTerm(MccObj& block) {
    block.pieces.reset();
    block.lines.reset();
}

int DoIsThisChar(MccObj& block) {
    // Counts every piece as text, which holds only for statuses fresh from RectInfoInit.
    block.text_piece_count = block.piece_count;
    JudgeImageFirst(block);
    // The second look reads three bytes per pixel, so gray pages must not get there.
    if (block.text_piece_count > 0 && block.colour.kind == kKindColour) JudgeImageSecond(block);
    if (block.text_piece_count == 0) {
        rbm_erasearea(block.page, entry_rect(block.entry));
        return 0;
    }
    nuvcGetBGColorAround(block.colour, block.page, block.entry, block.text_piece_count);
    return 1;
}

int DeleteNonTextRects(MccObj& block) {
    const AreaRect r = entry_rect(block.entry);
    const OwnRaster text = rbm_create(cut_width(r.x, r.width), r.height, 1, block.page.resolution);
    // Nothing has been changed yet, so on failure both the page and the characters are as before.
    if (!text.pixels) return kComposeNoMemory;
    // The cut-out starts on a byte boundary, so pixels keep their place within a byte. For x = 77
    // it starts at 72, and the copy back uses byte 9 and bit 5.
    const CutOrigin origin{r.x & ~7, r.y};
    for (int i = 0; i < block.piece_count; ++i) {
        const RectInfo& piece = block.pieces[i];
        if (piece.status == kPieceText)
            rbm_copyblock(block.page, text.raster, {piece.x, piece.y, piece.width, piece.height},
                          origin);
        else
            nuvosegDeleteNode(piece.character);
    }
    // Back into the page, seen from the cut-out's origin.
    uint8_t* corner =
        block.page.data + static_cast<ptrdiff_t>(r.y) * block.page.bytes_per_line + r.x / 8;
    // The block's whole rectangle is written back, not piece by piece, so that pixels outside the
    // text pieces do not survive in the page.
    KRJlib_CopyBWRect(bilevel_tbm(ocr_image(text.raster)), corner, block.page.bytes_per_line,
                      r.x % 8, 0, r.width, r.height);
    return 0;
}

// The mean of the squares less the square of the mean: one piece each of sizes 10 and 20 gives 250
// - 225 = 25. The count must be the histogram's total and not zero. Bin 0 can be skipped, as it
// adds nothing to either sum.
int KZ_breakup(const uint32_t* histogram, int count) {
    double sum = 0, squares = 0;
    for (int k = 1; k < 256; ++k) {
        sum += static_cast<double>(k) * histogram[k];
        squares += static_cast<double>(k) * k * histogram[k];
    }
    const double mean = sum / count;
    return static_cast<int>(squares / count - mean * mean);
}

}  // namespace nuv
