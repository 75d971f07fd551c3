// Ruled lines that run into a piece: characters on ruled paper or in boxes touch them.
//
// Where the rule meets the piece's edge near both ends tells how it slants. Rows (columns) of
// pixels that follow this slant are then tested one after the other from the edge inwards: nearly
// all black ones, soon followed by a clear one, are a rule. It also must not be a row of dashes.
//
// Rules along horizontal lines are followed by whole bytes, those along vertical lines pixel by
// pixel. A run above 0 means down to the right, or left to the bottom.
#include <algorithm>
#include <bit>

#include "segment/adjust/passes.h"
#include "segment/adjust/slanting_rule.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

// Black pixels of a row by groups of eight, times 100.
constexpr int kDense = 607;  // more is a rule
constexpr int kClear = 399;  // no more than that ends it

class RuleSearch {
  public:
    RuleSearch(const SegArea& area, const CharArea& piece, bool vertical)
        : area_(area),
          image_(area.image),
          box_(piece_box(piece)),
          vertical_(vertical),
          length_(along(box_, vertical).size()),
          depth_(across(box_, vertical).size()),
          bytes_(along(box_, vertical).start, length_) {}

    /// `far` is the bottom or right edge, `near` the top or left one.
    int run(int* far, int* near, int* run);

  private:
    bool probe(bool far);
    int width(bool far) const;
    int density(int start) const;
    int black_runs(int start) const;
    template <typename Visit>
    void follow(int start, Visit visit) const;
    bool black(int x, int y) const {
        if (x < 0 || y < 0 || x >= image_.width || y >= image_.height) return false;
        return byte(x / 8, y) >> (7 - x % 8) & 1;
    }
    uint8_t byte(int column, int y) const {
        return y < 0 || y >= image_.height
                   ? uint8_t{0}
                   : image_.data[static_cast<ptrdiff_t>(y) * image_.bytes_per_line + column];
    }

    const SegArea& area_;
    const OcrImage& image_;
    const AreaRect box_;
    const bool vertical_;
    const int length_, depth_;
    const WholeBytes bytes_;  // in vertical writing: whole groups of eight rows
    double run_ = 0;
    int drift_ = 0;
};

/// Finds the slant between two windows near the ends. False when one of them is white.
bool RuleSearch::probe(bool far) {
    run_ = 2 * length_;
    if (bytes_.count <= 4) return true;
    const int window = std::min(bytes_.count / 4, 4), inset = (bytes_.count + 3) / 8;
    const int first = bytes_.first + inset;
    const int second = bytes_.first + bytes_.count - inset - window;
    const auto edge = [&](int group) {
        const int start = 8 * group, end = start + 8 * window - 1;
        const int right = box_.x + box_.width - 1, bottom = box_.y + box_.height - 1;
        if (vertical_) {
            return far ? ocr_findright(image_, start, end, right, box_.x)
                       : ocr_findleft(image_, start, end, box_.x, right);
        }
        return far ? ocr_findbottom(image_, start, end, bottom, box_.y)
                   : ocr_findtop(image_, start, end, box_.y, bottom);
    };
    const int at_first = edge(first), at_second = edge(second);
    if (at_first < 0 || at_second < 0) return false;
    const int moved = vertical_ ? at_first - at_second : at_second - at_first;
    if (std::abs(moved) > 1)
        run_ = run_of_slope(static_cast<double>(moved) / (8 * (second - first)));
    return true;
}

/// Visits the groups of eight pixels (the pixels) of a slanting row (column).
template <typename Visit>
void RuleSearch::follow(int start, Visit visit) const {
    RuleSteps steps(run_);
    if (vertical_) {
        for (int i = 1, x = start; i <= 8 * bytes_.count; i++) {
            x -= steps.at(i);
            visit(8 * bytes_.first + i - 1, x);
        }
    } else {
        for (int i = 0, y = start; i < bytes_.count; i++) {
            y += steps.before(bytes_.position + 8 * i);
            visit(bytes_.first + i, y);
        }
    }
}

int RuleSearch::density(int start) const {
    int pixels = 0;
    follow(start, [&](int i, int position) {
        pixels += vertical_ ? black(position, i) : std::popcount(byte(i, position));
    });
    return pixels * 100 / bytes_.count;
}

/// Into how many strokes a rule falls. Rows may waver by one pixel.
int RuleSearch::black_runs(int start) const {
    int runs = 0;
    bool inside = false;
    const auto add = [&](bool is_black) {
        if (is_black && !inside) runs++;
        inside = is_black;
    };
    follow(start, [&](int i, int position) {
        if (vertical_) return add(black(position, i));
        const int above = position > box_.y ? position - 1 : position;
        const int below = position < box_.y + box_.height - 1 ? position + 1 : position;
        const int pixels = byte(i, above) | byte(i, position) | byte(i, below);
        for (int bit = 7; bit >= 0; bit--)
            add(pixels >> bit & 1);
    });
    return runs;
}

/// The width of the rule at an edge with the first clear row behind it; 0 for none.
int RuleSearch::width(bool far) const {
    const Stretch depth = across(box_, vertical_);
    // Rows start so that they stay inside the piece where the rule comes closer to its edge.
    const int drift = std::abs(drift_);
    const bool sinks = (run_ > 0) != vertical_;  // towards the far edge
    const int edge = far ? depth.end - 1 - (sinks ? drift : 0) : depth.start + (sinks ? 0 : drift);
    const int step = far ? -1 : 1;

    int densest = -1, densest_start = edge, width = 0;
    bool dense = false;
    for (int i = 0; i < (depth_ + 2) / 3 && width == 0; i++) {
        const int start = edge + step * i, found = density(start);
        if (found >= densest) {
            densest = found;
            densest_start = start;
        }
        if (dense) {
            if (found <= kClear) width = i + 1;
        } else if (found > kDense) {
            if (i >= (depth_ + 12) / 10) return 0;
            dense = true;
        }
    }
    if (width > 0 && black_runs(densest_start) > length_ / (10 * depth_) + 1) return 0;
    return width;
}

int RuleSearch::run(int* far, int* near, int* run) {
    if (std::min(length_, depth_) <= area_.sizes.rule_thickness || bytes_.count < 1) return -1;
    if (!probe(*far != -1)) return -1;
    *run = static_cast<int>(run_);
    drift_ = vertical_ ? static_cast<int>((8 * bytes_.count - 7) / run_)
                       : rule_drift(bytes_.last_position(), run_);
    if (depth_ - std::abs(drift_) < (depth_ + 2) / 3) return -1;
    *far = *far == -1 ? 0 : width(true);
    *near = *near == -1 ? 0 : width(false);
    return *far || *near ? 0 : -1;
}

int measure(const CharArea* piece, bool vertical, int* far, int* near, int* run) {
    const SegArea* area = ocrSetBlockInfo(const_cast<CharArea*>(piece));
    return area ? RuleSearch(*area, *piece, vertical).run(far, near, run) : -1;
}

}  // namespace

int ocrhGetLineWidth(const CharArea* piece, int* bottom, int* top, int* run) {
    return measure(piece, false, bottom, top, run);
}

int ocrvGetLineWidth(const CharArea* piece, int* right, int* left, int* run) {
    return measure(piece, true, right, left, run);
}

void ocrhGetNoLineProject(const OcrImage& image, int x0, int x1, int y, int height, int bottom,
                          int top, int run, uint8_t* out) {
    const int first = x0 / 8, count = x1 / 8 - first + 1;
    const int drift = std::abs(rule_drift(8 * count - 7, run));
    const int rows = height - bottom - top - drift;
    if (rows <= 0) return;
    const int start = y + top + (run > 0 ? 0 : drift);
    for (int i = 0; i < rows; i++) {
        RuleSteps steps(run);
        const uint8_t* row = image.data + static_cast<ptrdiff_t>(start + i) * image.bytes_per_line;
        for (int j = 0; j < count; j++) {
            row += steps.before(8 * j + 1) * image.bytes_per_line;
            out[j] |= row[first + j];
        }
    }
    out[0] &= static_cast<uint8_t>(0xFF >> x0 % 8);
    out[count - 1] &= static_cast<uint8_t>(0xFF << (7 - x1 % 8));
}

void ocrvGetNoLineProject(const OcrImage& image, int y0, int y1, int x, int width, int right,
                          int left, int run, uint8_t* out) {
    const int length = y1 - y0 + 1, drift = std::abs(length / run);
    const int columns = width - right - left - drift;
    if (columns <= 0) return;
    int start = x + left + (run > 0 ? drift : 0);
    RuleSteps steps(run);
    for (int i = 0; i < length; i++) {
        start -= steps.at(i + 1);
        if (ocrXExist(image, start, start + columns - 1, y0 + i)) {
            out[i / 8] |= static_cast<uint8_t>(0x80 >> i % 8);
        }
    }
}

}  // namespace nuv
