// The horizontal rules of a frame: bands of rows, followed along the slant, that hold about as much
// black as the densest one.
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <new>

#include "segment/adjust/frame_rules.h"
#include "segment/adjust/slanting_rule.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

constexpr int kNothing = -1, kSingleRule = -2, kNoRoom = -3;
constexpr int kLeastDensity = 8;  // pixels; a rule has more

class RowSearch {
  public:
    RowSearch(SegArea& area, const AreaRect& box, double run)
        : area_(area), box_(box), run_(run), bytes_(box.x, box.width) {}
    int run(bool only_here);

  private:
    int black_pixels(int y) const;
    int densest() const {
        return static_cast<int>(std::max_element(counts_.begin(), counts_.end()) - counts_.begin());
    }
    int count(int row) const { return counts_[static_cast<size_t>(row)]; }
    Stretch take_band(int row, int least);
    Stretch tallest_ink() const;
    bool add_line(const Stretch& band, SegRecord* place);
    bool add_in_order(const Stretch& band);
    bool add_bands();

    SegArea& area_;
    const AreaRect box_;
    const double run_;
    const WholeBytes bytes_;
    std::vector<int> counts_;
};

/// The black pixels of a row along the slant.
int RowSearch::black_pixels(int y) const {
    const uint8_t* row = area_.image.data + static_cast<ptrdiff_t>(y) * area_.image.bytes_per_line;
    int pixels = 0;
    if (box_.x % 8)
        pixels += std::popcount(static_cast<uint8_t>(row[box_.x / 8] & 0xFF >> box_.x % 8));
    RuleSteps steps(run_);
    for (int i = 0; i < bytes_.count; i++) {
        row += steps.before(bytes_.position + 8 * i) * area_.image.bytes_per_line;
        pixels += std::popcount(row[bytes_.first + i]);
    }
    if (const int rest = (box_.x + box_.width) % 8) {
        const uint8_t last = row[bytes_.first + bytes_.count];
        pixels += std::popcount(static_cast<uint8_t>(last & 0xFF00 >> rest));
    }
    return pixels;
}

/// The band around a row up to the first rows with less black, which it includes. Its rows are not
/// found again.
Stretch RowSearch::take_band(int row, int least) {
    int first = row, last = row;
    while (first > 0 && count(first) >= least)
        first--;
    while (last + 1 < static_cast<int>(counts_.size()) && count(last) >= least)
        last++;
    std::fill(counts_.begin() + first, counts_.begin() + last + 1, 0);
    return {first, last + 1};
}

/// The longest stretch of rows that hold more than a speck.
Stretch RowSearch::tallest_ink() const {
    Stretch tallest{0, 0}, current{0, 0};
    for (int row = 0; row < static_cast<int>(counts_.size()); row++) {
        if (count(row) < 2) current.start = row + 1;
        current.end = row + 1;
        if (current.size() > tallest.size()) tallest = current;
    }
    return tallest;
}

bool RowSearch::add_line(const Stretch& band, SegRecord* place) {
    LineArea* line = ocrAddLine(place);
    if (!line) return false;
    line->position = static_cast<int16_t>(box_.y + band.start);
    line->thickness = static_cast<int16_t>(band.size());
    line->extent_start = static_cast<int16_t>(box_.x);
    line->extent_end = static_cast<int16_t>(box_.x + box_.width - 1);
    const auto last = static_cast<int16_t>(line->position + line->thickness - 1);
    std::fill_n(line->spans(), area_.strip_count, LineSpan{line->position, last});
    return true;
}

/// Behind the last line that doesn't start lower.
bool RowSearch::add_in_order(const Stretch& band) {
    SegRecord* place = &area_;
    for (LineArea* line = area_.first_line; line; line = line->next)
        if (line->position <= box_.y + band.start) place = line;
    return add_line(band, place);
}

/// Adds all bands but the densest, which is the block's last line. False when the area is full.
bool RowSearch::add_bands() {
    const int row = densest(), second = count(row);
    LineArea* last = OCRSetLastLine(&area_);
    const Stretch band = take_band(row, second / 2);
    const bool lower = box_.y + band.start > last->position;
    if (!add_line(band, lower ? static_cast<SegRecord*>(last) : &area_)) return false;
    for (;;) {
        const int next = densest(), peak = count(next);
        if (peak <= 0 || peak < 9 * second / 10) return true;
        if (!add_in_order(take_band(next, second / 2))) return false;
    }
}

int RowSearch::run(bool only_here) {
    const int thickness = area_.sizes.rule_thickness;
    if (box_.width <= thickness || box_.height <= thickness || bytes_.count < 1) return kNothing;
    const int drift = std::abs(rule_drift(bytes_.last_position(), run_));
    if (box_.height <= drift) return kNothing;
    for (int i = 0; i < box_.height - drift; i++)
        counts_.push_back(black_pixels(box_.y + i + (run_ > 0 ? 0 : drift)));

    const int row = densest(), most = count(row);
    if (most <= kLeastDensity) return kNothing;
    const Stretch ink = tallest_ink();
    const Stretch band = take_band(row, most / 2);
    LineArea* last = OCRSetLastLine(&area_);
    if (!add_line(band, last ? static_cast<SegRecord*>(last) : &area_)) return kNothing;
    if (count(densest()) < most / 2) return kSingleRule;
    if (!add_bands()) return kNothing;
    if (!only_here) return 0;

    for (LineArea *line = area_.first_line, *next; line; line = next) {
        next = line->next;
        const int start = line->position - box_.y;
        if (start >= ink.end || start + line->thickness <= ink.start) OCRSeg_DeleteData(line);
    }
    return area_.first_line ? 0 : kNothing;
}

}  // namespace

int ocrhGetFrameLineWidth(SegArea* area, const AreaRect& box, double run, bool only_here) {
    // The lines of vertical text run down the page, and these rules don't.
    if (area->vertical()) return kNothing;
    try {
        return RowSearch(*area, box, run).run(only_here);
    } catch (const std::bad_alloc&) {
        return kNoRoom;
    }
}

}  // namespace nuv
