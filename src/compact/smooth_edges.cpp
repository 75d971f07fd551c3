// Each row is cut into runs of one colour. Runs of one or two pixels, across or down, are what
// smoothing looks for: their neighbourhood tells whether they are flaws of an edge. At the ends of
// other runs only the steps of slanted edges are looked at.
//
// The rules are written once, for runs across and flaws on the upper side; an accessor transposes
// and flips the pixels around a run for all other cases. What is changed counts at once, for the
// rest of the row and the rows below.
#include "compact/smooth_edges.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

namespace nuv {

namespace {

constexpr int kRows = 8, kCurrentRow = 3;
// The rules look up to 3 columns back and 4 ahead; what lies outside the rectangle's bytes is
// white.
constexpr int kMarginLeft = 3, kMarginRight = 4;

constexpr uint8_t kWhite = 0, kBlack = 1;

/// The eight pixels of a byte, one in each byte.
constexpr std::array<std::array<uint8_t, 8>, 256> kPixelsOfByte = [] {
    std::array<std::array<uint8_t, 8>, 256> table{};
    for (size_t byte = 0; byte < 256; ++byte)
        for (size_t bit = 0; bit < 8; ++bit)
            table[byte][bit] = byte >> (7 - bit) & 1;
    return table;
}();

/// A short run: 1 or 2 pixels across or down. Length 0: the run is not short.
struct Candidate {
    int length;
    bool down;
};

/// Black pixels around a point by row and column offset, as the rules see them.
struct Around {
    uint8_t* const* current;  // the rows above and below stand beside it
    int column;
    bool transposed;
    int up, left;  // 1, or -1 when flipped top to bottom or left to right

    bool black(int row, int offset) const {
        row *= up, offset *= left;
        if (transposed) std::swap(row, offset);
        return current[row][column + offset] != kWhite;
    }
    bool white(int row, int offset) const { return !black(row, offset); }
    bool all_black(int row, int from, int to) const {
        for (int k = from; k <= to; ++k)
            if (white(row, k)) return false;
        return true;
    }
    bool all_white(int row, int from, int to) const {
        for (int k = from; k <= to; ++k)
            if (black(row, k)) return false;
        return true;
    }
    Around flipped() const { return {current, column, transposed, -up, left}; }
};

// ---- Ends of long runs: the steps of slanted edges.

/// A white pixel under black that makes a step too deep.
bool step_to_fill(const Around& p) {
    return p.white(0, 1) && p.black(-1, 1) && p.black(1, -1) &&
           (p.black(-2, 2) || p.black(2, -2)) && p.white(-1, 2) && p.white(2, -1);
}

/// A black pixel under black that makes a step too sharp.
bool step_to_clear(const Around& p) {
    return p.black(0, 1) && p.black(-2, -1) && p.black(1, 2) && p.white(-1, -1) && p.white(1, 1) &&
           !(p.black(-2, -2) && p.black(2, 2));
}

bool is_bad_step(const Around& p, uint8_t colour) {
    const bool above = p.black(-1, 0), below = p.black(1, 0);
    if (above == below) return false;
    const Around seen = above ? p : p.flipped();
    return colour == kWhite ? step_to_fill(seen) : step_to_clear(seen);
}

// ---- Short runs. Row -1 is above the run and row 1 below; a run of two pixels has columns 0
// and 1.

/// A notch in an edge above. The edge goes on to both sides, and on one of them the white below
/// must be wide enough for the notch not to be part of a shape.
bool is_notch(const Around& p) {
    if (p.white(-1, -1) || p.white(-1, 1)) return false;
    const bool touched = p.black(1, -1) || p.black(1, 1);
    const auto open = [&](int side) {
        if (touched) return p.white(1, side) && p.white(1, 2 * side) && p.white(1, 3 * side);
        return p.white(1, 2 * side) &&
               (p.white(1, -2 * side) || p.black(2, -2 * side) || p.white(1, 3 * side));
    };
    const bool left = p.black(0, -2), right = p.black(0, 2);
    if (left && right) return open(-1) || open(1);
    if (!left && !right) return false;
    const int side = left ? -1 : 1;
    return (p.black(0, 3 * side) || p.black(1, -side)) && open(side);
}

/// A gap of two pixels in the top of an edge below.
bool is_gap(const Around& p) {
    if (p.black(-1, 0) || p.black(-1, 1)) return false;
    const auto left_edge = [&] {
        return p.black(0, -2) && p.black(0, -3) && p.white(-1, -2) && p.white(-1, -3);
    };
    if (p.black(-1, -1))
        return p.white(-1, 2) && p.black(0, 3) && p.black(0, 4) && p.white(-1, 3) && p.white(-1, 4);
    if (p.black(-1, 2)) return left_edge();
    if (p.black(-1, -2) || p.black(-1, 3)) {
        if (p.black(-1, 3) || p.black(-1, 4)) return left_edge();
        return p.black(0, 3) && p.black(0, 4);
    }
    const bool left = p.black(0, -2), right = p.black(0, 3);
    return (left || right) && !(left && right && p.black(-1, 4) && p.black(-1, -3));
}

/// A bump of one pixel under an edge.
bool is_bump(const Around& p) {
    return p.all_white(1, -1, 1) && (p.all_black(-1, -2, -1) || p.all_black(-1, 1, 2));
}

/// A bump of two pixels on an edge below.
bool is_wide_bump(const Around& p) {
    if (!p.all_white(-1, -1, 2)) return false;
    const bool left = p.black(1, -2), right = p.black(1, 3);
    return (left && right) || (left && p.black(1, -3) && p.white(0, -2)) ||
           (right && p.black(1, 4) && p.white(0, 3));
}

bool is_flaw(const Around& p, uint8_t colour, int length) {
    if (length == 1) {
        const bool above = p.black(-1, 0), below = p.black(1, 0);
        if (colour == kBlack) {
            if (above) return is_bump(p);
            if (below) return is_bump(p.flipped());
            return p.white(-1, -1) && p.white(-1, 1) && p.white(1, -1) && p.white(1, 1);
        }
        if (above && below)
            return p.black(-1, -1) && p.black(-1, 1) && p.black(1, -1) && p.black(1, 1);
        return (above && is_notch(p)) || (below && is_notch(p.flipped()));
    }
    const auto flaw = colour == kWhite ? is_gap : is_wide_bump;
    if (p.all_black(1, -1, 2)) return flaw(p);
    if (p.all_black(-1, -1, 2)) return flaw(p.flipped());
    return colour == kBlack && p.all_white(-1, -1, 2) && p.all_white(1, -1, 2);
}

// ---- Runs.

/// Pixels of a run downwards when there are 1 or 2 of them, else 0.
int short_run_down(uint8_t* const* row, int j, uint8_t colour) {
    if (row[-1][j] == colour) return 0;
    if (row[1][j] != colour) return 1;
    return row[2][j] != colour ? 2 : 0;
}

/// What a run of `length` pixels from column j is. One that reaches the end of the row may go on.
Candidate classify(uint8_t* const* row, int j, int length, uint8_t colour, bool at_end) {
    const int down = short_run_down(row, j, colour);
    const Candidate vertical = {down, true}, horizontal = {length, false};
    if (at_end || length > 2 || row[0][j - 1] == colour) return vertical;
    if (down == 0) return horizontal;

    const uint8_t *above = row[-1], *below = row[1];
    if (length == 2 && above[j + 1] == colour) return vertical;
    if (down == 2) {
        const bool beside = below[j - 1] == colour || below[j + 1] == colour;
        return length == 1 && !beside ? vertical : horizontal;
    }
    return length == 1 || below[j + 1] == colour ? vertical : horizontal;
}

/// One rectangle on its way through the window.
class Smoother {
  public:
    Smoother(BisWindow& window, const RBM& image, int x0, int x1, int y1)
        : image_(image), first_byte_(x0 / 8), bytes_(x1 / 8 - first_byte_ + 1), y1_(y1) {
        const size_t stride = static_cast<size_t>(window.columns);
        std::memset(window.pixels.get(), kWhite, kRows * stride);
        for (size_t i = 0; i < kRows; ++i)
            rows_[i] = window.pixels.get() + i * stride + kMarginLeft;
    }

    void run(int y0, int start) {
        for (int i = kCurrentRow; i < kRows; ++i)
            load(rows_[i], y0 + i - kCurrentRow);
        for (y_ = y0; y_ <= y1_; ++y_) {
            smooth_row(start);
            std::rotate(rows_.begin(), rows_.begin() + 1, rows_.end());
            load(rows_.back(), y_ + kRows - kCurrentRow);
        }
    }

  private:
    uint8_t* image_row(int y) const {
        return image_.data + static_cast<ptrdiff_t>(y) * image_.bytes_per_line + first_byte_;
    }

    void load(uint8_t* row, int y) const {
        if (y > y1_) {
            std::memset(row, kWhite, static_cast<size_t>(bytes_) * 8);
            return;
        }
        const uint8_t* from = image_row(y);
        for (int i = 0; i < bytes_; ++i, row += 8)
            std::memcpy(row, kPixelsOfByte[from[i]].data(), 8);
    }

    void set(int row, int column, uint8_t colour) {
        rows_[kCurrentRow + row][column] = colour;
        uint8_t& byte = image_row(y_ + row)[column / 8];
        const int bit = 0x80 >> column % 8;
        byte = static_cast<uint8_t>(colour == kBlack ? byte | bit : byte & ~bit);
    }

    void smooth_row(int j) {
        uint8_t* const* current = &rows_[kCurrentRow];
        const uint8_t* pixels = current[0];
        const int end = bytes_ * 8;
        while (j < end) {
            const uint8_t colour = pixels[j];
            const void* found = std::memchr(pixels + j, 1 - colour, static_cast<size_t>(end - j));
            const int next =
                found ? static_cast<int>(static_cast<const uint8_t*>(found) - pixels) : end;
            smooth_run(current, j, next - j, colour, next == end);
            if (next == end) return;
            // The last pixel of a longer run may begin a short run downwards.
            j = next - j == 1 ? next : next - 1;
        }
    }

    void smooth_run(uint8_t* const* current, int j, int length, uint8_t colour, bool at_end) {
        const auto other = static_cast<uint8_t>(1 - colour);
        const Candidate run = classify(current, j, length, colour, at_end);
        if (run.length > 0) {
            if (!is_flaw({current, j, run.down, 1, 1}, colour, run.length)) return;
            set(0, j, other);
            if (run.length == 2) run.down ? set(1, j, other) : set(0, j + 1, other);
            return;
        }
        const int last = j + length - 1;
        if (is_bad_step({current, j, false, 1, 1}, colour)) set(0, j, other);
        if (is_bad_step({current, last, false, 1, -1}, colour)) set(0, last, other);
    }

    const RBM& image_;
    int first_byte_, bytes_;
    int y_ = 0, y1_;
    std::array<uint8_t*, kRows> rows_;
};

}  // namespace

std::unique_ptr<BisWindow> BIS_Pattern_Match_Initialization(int page_width) {
    if (page_width < 1) return nullptr;
    const int columns = (page_width + 7) / 8 * 8 + kMarginLeft + kMarginRight;
    std::unique_ptr<BisWindow> window(new (std::nothrow) BisWindow{columns, nullptr});
    if (!window) return nullptr;
    window->pixels.reset(new (std::nothrow) uint8_t[static_cast<size_t>(columns) * kRows]);
    return window->pixels ? std::move(window) : nullptr;
}

int BIS_Pattern_Match_Smooth(BisWindow& window, const RBM& image, int x0, int y0, int x1, int y1) {
    constexpr int kFewestRows = 5;
    if (!image.data) return -3;
    if (image.bytes_per_line < 1) return -2;
    if (x0 < 0 || y0 < 0 || x1 < x0 || x1 >= image.width || y1 >= image.height) return -4;
    if (y1 - y0 + 1 < kFewestRows) return -5;
    if ((x1 / 8 - x0 / 8 + 1) * 8 > window.columns - kMarginLeft - kMarginRight) return -1;
    Smoother(window, image, x0, x1, y1).run(y0, x0 % 8);
    return 0;
}

}  // namespace nuv
