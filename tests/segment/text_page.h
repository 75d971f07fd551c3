// A 1-bit page with lines of random letter-like marks, and what the segmenter finds on it.
#pragma once

#include <cmath>
#include <cstdint>
#include <ostream>
#include <random>
#include <vector>

#include "segment/segment.h"

// FoundLine's defaulted comparison and the vectors of rectangles depend on this operator.
inline bool operator==(const AreaRect& a, const AreaRect& b) {
    return a.x == b.x && a.y == b.y && a.width == b.width && a.height == b.height;
}

namespace nuv {

struct TextPage {
    // The order matters: row_bytes is computed from width, and bits is sized from row_bytes and
    // height, so they must be declared after them.
    int width, height, dpi, row_bytes;
    std::vector<uint8_t> bits;

    // The bits start at zero, which is a white page.
    TextPage(int width_, int height_, int dpi_ = 300)
        : width(width_),
          height(height_),
          dpi(dpi_),
          row_bytes((width + 7) / 8),
          bits(static_cast<size_t>(row_bytes) * static_cast<size_t>(height)) {}

    // The image points into bits, so the page has to outlive its use.
    OcrImage image() { return {bits.data(), row_bytes, width, height, dpi}; }
    AreaRect all() const { return {0, 0, width, height}; }
    uint8_t& byte(int x, int y) { return bits[static_cast<size_t>(y * row_bytes + x / 8)]; }
    // The leftmost pixel is the highest bit. Column 10 lies in byte 1 and is shifted down by 7 - 2
    // = 5.
    bool black(int x, int y) { return byte(x, y) >> (7 - x % 8) & 1; }
    void blacken(int x, int y) { byte(x, y) |= static_cast<uint8_t>(0x80 >> x % 8); }
    void fill(const AreaRect& box) {
        for (int y = box.y; y < box.y + box.height; y++)
            for (int x = box.x; x < box.x + box.width; x++)
                blacken(x, y);
    }

    /// A line of marks 30 pixels high: a stem and two bars, some with an upper or lower length. The
    /// line sinks by `slope` pixels a pixel.
    void write_line(int x0, int x1, int top, std::mt19937& random, double slope = 0) {
        // Marks are at most 25 wide, so stopping 30 short of x1 keeps the last one inside.
        for (int x = x0; x < x1 - 30;) {
            const int mark = 12 + static_cast<int>(random() % 14);
            // The slope counts from column 0, not from x0. Each mark is moved as a whole and stays
            // upright.
            const int y = top + static_cast<int>(std::lround(slope * x));
            // With both lengths a mark covers 8 + 30 + 8 = 46 rows.
            const int up = random() % 4 == 0 ? 8 : 0, down = random() % 5 == 0 ? 8 : 0;
            // The stem stands at the left or right edge of the mark. The bars below span its full
            // width, so the mark has no blank column and stays one piece.
            fill({x + static_cast<int>(random() % 2) * (mark - 4), y - up, 4, 30 + up + down});
            fill({x, y + static_cast<int>(random() % 8), mark, 4});
            fill({x, y + 26 - static_cast<int>(random() % 8), mark, 4});
            // Leaves 3 to 7 blank columns, and 15 more after about every sixth mark, like a space
            // between words.
            x += mark + 3 + static_cast<int>(random() % 5) + (random() % 6 == 0 ? 15 : 0);
        }
    }

    /// The page turned clockwise by 90 degrees.
    TextPage turned() {
        // Row y becomes column height - 1 - y, and column x becomes row x.
        TextPage out(height, width, dpi);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                if (black(x, y)) out.blacken(height - 1 - y, x);
        return out;
    }
    AreaRect turned(const AreaRect& box) const {
        // The left edge comes from the box's bottom. On a page 80 high, {10, 20, 30, 5} turns into
        // {55, 10, 5, 30}.
        return {height - box.y - box.height, box.x, box.height, box.width};
    }
};

struct FoundLine {
    AreaRect box;  // over the line's pieces; its thickness is that of the line
    std::vector<AreaRect> pieces;
    bool operator==(const FoundLine&) const = default;
};

// GoogleTest finds this by argument lookup and uses it to show lines when a comparison fails.
inline void PrintTo(const FoundLine& line, std::ostream* out) {
    *out << "line";
    const auto print = [out](const AreaRect& box) {
        *out << ' ' << box.x << ',' << box.y << ' ' << box.width << 'x' << box.height;
    };
    print(line.box);
    *out << ':';
    for (const AreaRect& piece : line.pieces)
        print(piece);
}

/// An area with its work buffer, for one block after the other.
class Segmenter {
  public:
    explicit Segmenter(int lines = -1, int pieces = -1)
        : area(OCRSeg_PrepareArea(OCRSeg_PrepareSize(lines, pieces, -1, 0))) {}
    ~Segmenter() { OCRSeg_FreeArea(area); }
    // A copy would free the same area twice.
    Segmenter(const Segmenter&) = delete;

    /// 0 when the block is loaded and open.
    int open(TextPage& page, const AreaRect& block, const SegOptions& options,
             int projections = 1) {
        const OcrImage image = page.image();
        const SegSizes sizes{};
        // The buffer is refilled with a nonzero pattern on each call, so work memory that is
        // wrongly taken to be zero shows up in the results.
        buffer.assign(OCRSeg_OpenWorkSize(&image), 0xA5);
        const SegWork work{buffer.data(), 0, buffer.size()};
        const int result = OCRSeg_InitArea(area, &image, &block, &options, &sizes);
        // A block that does not load is not opened, and its error is returned as it is.
        return result ? result : OCRSeg_OpenBlock(area, &work, projections);
    }

    /// The next line, also behind dropped ones.
    LineArea* next_line() {
        LineArea* line;
        do {
            // Null has several causes. Only a dropped line is worth another try; any other error
            // ends the search.
            line = OCRGetLine(area);
        } while (!line && OCRSeg_GetError(area) == kSegLineDropped);
        return line;
    }

    std::vector<FoundLine> find(TextPage& page, const AreaRect& block, const SegOptions& options,
                                int projections = 1, int plain = 0) {
        std::vector<FoundLine> found;
        // A block that fails to open gives the same empty list as one without lines.
        if (open(page, block, options, projections) != 0) return found;
        while (LineArea* line = next_line()) {
            // Null also comes from a full area, so a line that was only partly kept is left out.
            if (!OCRGetAllCharPiece(line, plain)) continue;
            // Both ends of the extent are inclusive.
            const int length = line->extent_end - line->extent_start + 1;
            FoundLine& out = found.emplace_back();
            // In vertical text the position is the line's rightmost column and the thickness runs
            // to the left: position 99 with thickness 40 gives x = 60.
            out.box = options.direction
                          ? AreaRect{line->position - line->thickness + 1, line->extent_start,
                                     line->thickness, length}
                          : AreaRect{line->extent_start, line->position, length, line->thickness};
            for (CharArea* piece = OCRSetTopChar(line); piece; piece = OCRSetNextChar(piece))
                out.pieces.push_back({piece->x, piece->y, piece->width, piece->height});
        }
        return found;
    }

    SegArea* area;
    // An open block works in this memory, so it must not be changed until the next open().
    std::vector<uint8_t> buffer;
};

}  // namespace nuv
