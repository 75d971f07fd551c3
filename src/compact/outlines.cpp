// Black pixels are connected through sides and corners, white ones through sides, and the rectangle
// stands in white. So each black shape has one outer outline and one for each hole in it.
//
// No outline is followed. Around a shape an outline makes four more convex turns than concave ones,
// around a hole four fewer; where two pixels touch only at their corners, it turns concavely twice.
// The turns thus give shapes minus holes, in whole words of pixels. The shapes are counted by
// joining the black runs of neighbouring rows.
//
// The corner limit is that of a search with two tables of corners, which gives up at the pixel
// before which a table may overflow. Rows that can't come near the limit are only summed up.
#include "compact/outlines.h"

#include <algorithm>
#include <bit>
#include <new>
#include <vector>

#include "compact/items.h"

namespace nuv {
namespace {

using Words = std::vector<uint64_t>;  // one pixel row, first pixel in the highest bit

/// Corners in the two classes: an outline turns from vertical to horizontal in the first, and from
/// horizontal to vertical in the second.
struct Corners {
    int64_t a = 0, b = 0;
};

/// A word of pixels and its eight neighbours, each shifted to lie over the pixel.
struct Neighbourhood {
    uint64_t black, top, bottom, left, right, top_left, top_right, bottom_left, bottom_right;
};

uint64_t shifted_right(const Words& row, size_t i) {
    return row[i] >> 1 | (i > 0 ? row[i - 1] << 63 : 0);
}
uint64_t shifted_left(const Words& row, size_t i) {
    return row[i] << 1 | (i + 1 < row.size() ? row[i + 1] >> 63 : 0);
}

/// Pixels that own a corner of either kind at each of their four corners.
struct CornerPixels {
    uint64_t convex[4], concave[4];  // top left, top right, bottom right, bottom left

    explicit CornerPixels(const Neighbourhood& n)
        : convex{n.black & ~n.top & ~n.left, n.black & ~n.top & ~n.right,
                 n.black & ~n.bottom & ~n.right, n.black & ~n.bottom & ~n.left},
          concave{n.black & n.top & n.left & ~n.top_left, n.black & n.top & n.right & ~n.top_right,
                  n.black & n.bottom & n.right & ~n.bottom_right,
                  n.black & n.bottom & n.left & ~n.bottom_left} {}

    /// Corners of the pixels under the mask.
    Corners count(uint64_t mask = ~uint64_t{0}) const {
        const auto number = [mask](uint64_t one, uint64_t other) {
            return std::popcount(one & mask) + std::popcount(other & mask);
        };
        return {number(convex[0], convex[2]) + number(concave[1], concave[3]),
                number(convex[1], convex[3]) + number(concave[0], concave[2])};
    }
};

class OutlineCounter {
  public:
    OutlineCounter(const RBM& page, const AreaRect& piece, int corner_limit)
        : page_(page),
          piece_(piece),
          limit_(corner_limit),
          above_((static_cast<size_t>(piece.width) + 63) / 64),
          row_(above_.size()),
          below_(above_.size()) {}

    int count() {
        read_row(0, below_);
        for (int y = 0; y < piece_.height; ++y) {
            above_.swap(row_);
            row_.swap(below_);
            read_row(y + 1, below_);
            if (!add_corners()) return -1;
            join_runs();
        }
        const int64_t shapes_less_holes = turns_ / 4;
        return static_cast<int>(2 * shapes_ - shapes_less_holes);
    }

  private:
    struct Run {
        int start, end;  // end lies just past it
        int label;
    };

    void read_row(int y, Words& row) const;
    Neighbourhood neighbourhood(size_t i) const;
    bool add_corners();
    bool overflows(Corners corners) const;
    void join_runs();
    int root(int label);

    const RBM& page_;
    const AreaRect& piece_;
    const int64_t limit_;
    Words above_, row_, below_;
    Corners corners_;
    int64_t turns_ = 0;  // convex less concave
    std::vector<Run> runs_above_, runs_;
    std::vector<int> parents_;
    int64_t shapes_ = 0;
};

void OutlineCounter::read_row(int y, Words& row) const {
    std::fill(row.begin(), row.end(), 0);
    if (y >= piece_.height) return;
    const uint8_t* line = page_.data + static_cast<ptrdiff_t>(piece_.y + y) * page_.bytes_per_line;
    const int first = piece_.x / 8, last = (piece_.x + piece_.width - 1) / 8;
    const int skipped = piece_.x % 8;
    for (int byte = first; byte <= last; ++byte) {
        const int at = 8 * (byte - first) - skipped;  // pixel of the byte's highest bit
        const uint64_t bits = static_cast<uint64_t>(line[byte]) << 56;
        if (at < 0) {
            row[0] |= bits << -at;
            continue;
        }
        const size_t word = static_cast<size_t>(at) / 64;
        row[word] |= bits >> at % 64;
        if (at % 64 > 56 && word + 1 < row.size()) row[word + 1] |= bits << (64 - at % 64);
    }
    if (piece_.width % 64 != 0) row.back() &= ~uint64_t{0} << (64 - piece_.width % 64);
}

Neighbourhood OutlineCounter::neighbourhood(size_t i) const {
    return {row_[i],
            above_[i],
            below_[i],
            shifted_right(row_, i),
            shifted_left(row_, i),
            shifted_right(above_, i),
            shifted_left(above_, i),
            shifted_right(below_, i),
            shifted_left(below_, i)};
}

/// Adds the row's corners. False when the tables overflow.
bool OutlineCounter::add_corners() {
    constexpr int kMostReserved = 2;
    const Corners before = corners_;
    for (size_t i = 0; i < row_.size(); ++i) {
        if (row_[i] == 0) continue;
        const Neighbourhood n = neighbourhood(i);
        const CornerPixels pixels(n);
        const Corners own = pixels.count();
        corners_.a += own.a;
        corners_.b += own.b;
        for (int k = 0; k < 4; ++k)
            turns_ += std::popcount(pixels.convex[k]) - std::popcount(pixels.concave[k]);
        // Two pixels that touch at a corner: both convex corners there are concave turns.
        turns_ -= 4 * (std::popcount(pixels.convex[0] & n.top_left) +
                       std::popcount(pixels.convex[1] & n.top_right));
    }
    return std::max(corners_.a, corners_.b) + 1 + kMostReserved < limit_ || !overflows(before);
}

/// Whether a pixel of the row finds a table too full. Each asks for room before its corners are
/// added: one without black neighbours at its sides, or with all four, for 2 entries, others for 1.
bool OutlineCounter::overflows(Corners corners) const {
    for (size_t i = 0; i < row_.size(); ++i) {
        const Neighbourhood n = neighbourhood(i);
        const CornerPixels pixels(n);
        for (uint64_t left = row_[i]; left;) {
            const uint64_t pixel = uint64_t{1} << 63 >> std::countl_zero(left);
            left &= ~pixel;
            const bool top = n.top & pixel, bottom = n.bottom & pixel;
            const bool at_left = n.left & pixel, at_right = n.right & pixel;
            if (top == bottom && at_left == at_right && top != at_left) continue;  // straight
            const int reserved = top == bottom && at_left == at_right ? 2 : 1;
            if (std::max(corners.a, corners.b) + 1 + reserved >= limit_) return true;
            const Corners own = pixels.count(pixel);
            corners.a += own.a;
            corners.b += own.b;
        }
    }
    return false;
}

/// Finds the row's runs and joins them with those they touch in the row above.
void OutlineCounter::join_runs() {
    runs_above_.swap(runs_);
    runs_.clear();
    for (size_t i = 0; i < row_.size(); ++i) {
        uint64_t edges = row_[i] ^ shifted_right(row_, i);  // where the colour changes
        for (; edges; edges &= ~(uint64_t{1} << 63 >> std::countl_zero(edges))) {
            const int x = static_cast<int>(64 * i) + std::countl_zero(edges);
            if (!runs_.empty() && runs_.back().end < 0)
                runs_.back().end = x;
            else
                runs_.push_back({x, -1, -1});
        }
    }
    if (!runs_.empty() && runs_.back().end < 0) runs_.back().end = piece_.width;

    size_t first = 0;
    for (Run& run : runs_) {
        while (first < runs_above_.size() && runs_above_[first].end < run.start)
            ++first;
        for (size_t i = first; i < runs_above_.size() && runs_above_[i].start <= run.end; ++i) {
            const int label = root(runs_above_[i].label);
            if (run.label < 0) {
                run.label = label;
            } else if (const int own = root(run.label); own != label) {
                parents_[own] = label;
                --shapes_;
            }
        }
        if (run.label >= 0) continue;
        run.label = static_cast<int>(parents_.size());
        parents_.push_back(run.label);
        ++shapes_;
    }
}

int OutlineCounter::root(int label) {
    while (parents_[label] != label)
        label = parents_[label] = parents_[parents_[label]];
    return label;
}

}  // namespace

int funcol_olcnt(const RBM& page, const AreaRect& piece, int corner_limit) try {
    if (piece.width < 1 || piece.height < 1) return 0;
    return OutlineCounter(page, piece, corner_limit).count();
} catch (const std::bad_alloc&) {
    return kComposeNoMemory;
}

}  // namespace nuv
