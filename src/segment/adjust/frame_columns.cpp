// The vertical rules of a frame: columns, the slant taken out, that are black over most of the
// frame's height, as narrow peaks with steep sides. Strokes of characters make peaks too, but lower
// and blunter ones, or between rules that are evenly spaced without them.
#include <algorithm>
#include <cstdlib>

#include "segment/adjust/frame_rules.h"

namespace nuv {
namespace {

struct Peak {
    int first, last, height;
};
using Peaks = std::vector<Peak>;

/// The black pixels of each column.
struct Counts {
    std::vector<int> values;
    int size() const { return static_cast<int>(values.size()); }
    int operator[](int i) const {
        return i < 0 || i >= size() ? 0 : values[static_cast<size_t>(i)];
    }
};

/// Counts each column along the slant. A pixel counts when it or its right neighbour is black.
Counts count_columns(const OcrImage& image, const AreaRect& box, int x0, int x1, int run) {
    const int rows = std::abs(run), drift = (box.height - 1) / rows;
    Counts counts{std::vector<int>(static_cast<size_t>(x1 - x0 - drift))};
    for (int y = 0; y < box.height; y++) {
        const uint8_t* row = image.data + static_cast<ptrdiff_t>(box.y + y) * image.bytes_per_line;
        const int shift = run >= 1 ? y / rows - drift : -(y / rows);
        bool black = row[x0 / 8] >> (7 - x0 % 8) & 1;
        for (int x = x0; x <= x1; x++) {
            const bool next = x + 1 < image.width && (row[(x + 1) / 8] >> (7 - (x + 1) % 8) & 1);
            const int i = x - x0 + shift;
            if ((black || next) && i >= 0 && i < counts.size()) {
                counts.values[static_cast<size_t>(i)]++;
            }
            black = next;
        }
    }
    return counts;
}

/// The mean of the positive counts between two columns, without runs that stay low.
int getthresh(const Counts& counts, int start, int end, int64_t total, int number, int limit) {
    if (number <= 0 || total <= 0) return 0;
    for (int i = start; i < end;) {
        int highest = 0, run = 0;
        int64_t sum = 0;
        for (; i < end && counts[i] > 0; i++, run++) {
            highest = std::max(highest, counts[i]);
            sum += counts[i];
        }
        if (run == 0) {
            i++;
        } else if (highest <= limit) {
            total -= sum;
            number -= run;
        }
    }
    return number <= 0 ? 0 : static_cast<int>(total / number);
}

class PeakSearch {
  public:
    PeakSearch(const Counts& counts, int height, const FrameSearch& search,
               std::vector<uint8_t>* codes)
        : counts_(counts), height_(height), search_(search), codes_(*codes) {}

    Peaks run(int threshold);

  private:
    void mark(int first, int last, FrameColumn code) {
        std::fill(codes_.begin() + first, codes_.begin() + last + 1, code);
    }
    void add_cores(const Peak& peak);
    bool has_steep_sides(const Peak& peak, int first, int last) const;
    bool is_full(const Peak& peak) const { return peak.height >= 9 * height_ / 10; }
    bool strokes_between_rules() const;

    const Counts& counts_;
    const int height_;
    const FrameSearch& search_;
    std::vector<uint8_t>& codes_;
    Peaks peaks_;
};

/// Whether a part of a peak stands out from what is beside it: by more than half on one side, and
/// at least by half, with a rise behind that, on the other.
bool PeakSearch::has_steep_sides(const Peak& peak, int first, int last) const {
    const auto drop = [&](int from, int to) {
        return (counts_[from] - counts_[to]) * 10 / peak.height;
    };
    const bool rises = drop(first, first - 1) > 5 || drop(first, first - 2) > 5;
    const bool shoulder_before =
        first >= 2 && drop(first, first - 1) == 5 && counts_[first - 1] <= counts_[first - 2];
    if (rises && last == peak.last) return counts_[last] * 10 / peak.height > 5;
    const bool falls = drop(last, last + 1) > 5 || drop(last, last + 2) > 5;
    const bool shoulder_behind = last + 2 < counts_.size() && drop(last, last + 1) == 5 &&
                                 counts_[last + 2] >= counts_[last + 1];
    return rises ? falls || shoulder_behind : shoulder_before && falls;
}

/// Splits a peak where it falls below nine tenths of its height.
void PeakSearch::add_cores(const Peak& peak) {
    const auto is_core = [&](int i) { return counts_[i] >= 9 * peak.height / 10; };
    for (int i = peak.first; i <= peak.last; i++) {
        if (!is_core(i)) {
            mark(i, i, kFrameFlank);
            continue;
        }
        Peak core{i, i, 0};
        for (; i <= peak.last && is_core(i); i++)
            core.height = std::max(core.height, counts_[i]);
        core.last = --i;
        if (is_full(core) || has_steep_sides(peak, core.first, core.last)) {
            mark(core.first, core.last, kFrameCore);
            peaks_.push_back(core);
        } else {
            mark(core.first, core.last, kFrameBlunt);
        }
    }
}

/// Whether lower peaks are strokes of characters, as the full ones alone are evenly spaced.
bool PeakSearch::strokes_between_rules() const {
    const Peak *first = nullptr, *last = nullptr;
    int number = 0, widest = 0;
    for (const Peak& peak : peaks_) {
        if (!is_full(peak)) continue;
        widest = std::max(widest, peak.first - (last ? last->last : peaks_.front().last));
        if (!first) first = &peak;
        last = &peak;
        number++;
    }
    if (number < 2) return false;
    const int span = (last->first - first->last) * 10 + 10;
    if (search_.expected == 1 && number == 2 && span >= 6 * height_ && span <= 12 * height_) {
        return true;
    }
    const int margin = 15 * height_ / 100, spacing = span / (number - 1);
    return first->first - peaks_.front().first < margin &&
           peaks_.back().last - last->last < margin &&
           spacing <= int64_t{height_} * search_.spacing &&
           (spacing > 5 * widest || widest < 2 * height_);
}

Peaks PeakSearch::run(int threshold) {
    peaks_.clear();
    for (int i = 0; i < counts_.size(); i++) {
        Peak peak{i, i, 0};
        for (; i < counts_.size() && counts_[i] > threshold / 2; i++)
            peak.height = std::max(peak.height, counts_[i]);
        peak.last = i - 1;
        if (i < counts_.size()) mark(i, i, kFrameBackground);
        if (peak.last < peak.first) continue;
        // At the end of the columns the peak may be cut off.
        if (peak.height > threshold || (peak.height == threshold && i < counts_.size())) {
            add_cores(peak);
        } else {
            mark(peak.first, peak.last, kFrameLow);
        }
    }
    if (strokes_between_rules()) {
        std::erase_if(peaks_, [&](const Peak& peak) {
            if (is_full(peak)) return false;
            mark(peak.first, peak.last, kFrameStroke);
            return true;
        });
    }
    return std::move(peaks_);
}

/// Whether the peaks look like the frame of a few characters.
bool is_settled(const Peaks& peaks, int height) {
    if (peaks.size() < 2) return true;
    if (peaks.size() > 4) return false;
    if (peaks.front().height < height && peaks.back().height < height) return true;
    int widest = 0;
    for (size_t i = 1; i < peaks.size(); i++)
        widest = std::max(widest, peaks[i].first - peaks[i - 1].last);
    const int mean =
        (peaks.back().first - peaks.front().last) / (static_cast<int>(peaks.size()) - 1);
    return std::max(mean, widest) <= 18 * height / 10;
}

/// Finds the peaks with a threshold taken from the counts themselves; once more from what lies
/// between the outer rules, as those may stand out.
Peaks find_peaks(const Counts& counts, int height, PeakSearch& search) {
    const auto sum_up = [&](int start, int end, int64_t* total) {
        int number = 0;
        *total = 0;
        for (int i = start; i < end; i++) {
            if (counts[i] <= 0) continue;
            *total += counts[i];
            number++;
        }
        return number;
    };
    int64_t total;
    int number = sum_up(0, counts.size(), &total);
    const int limit = static_cast<int>(total / number) / 2;
    const int threshold =
        std::min(getthresh(counts, 0, counts.size(), total, number, limit), height / 2);
    Peaks peaks = search.run(threshold);
    if (is_settled(peaks, height)) return peaks;

    const Peak &first = peaks.front(), &last = peaks.back();
    const int start = first.last + 1, end = last.first;
    number -= first.last - first.first + 1 + last.last - last.first + 1;
    sum_up(start, end, &total);
    if (number <= 0) return peaks;
    const int mean = static_cast<int>(total / number);
    if (mean < height / 10 || mean <= 1) return peaks;
    const int inner = std::min(getthresh(counts, start, end, total, number, mean / 2), height / 2);
    return inner == threshold ? peaks : search.run(inner);
}

/// Marks the lower peaks behind the first one when both outer peaks are full rules.
void drop_low_peaks(const Peaks& peaks, int height, int expected, std::vector<uint8_t>* codes) {
    if (peaks.empty() || peaks.front().height < height || peaks.back().height < height) return;
    const auto full = std::count_if(peaks.begin() + 1, peaks.end(),
                                    [=](const Peak& peak) { return peak.height >= height; });
    if (expected != 0 && expected != 1 && expected != full) return;
    for (size_t i = 1; i < peaks.size(); i++) {
        if (peaks[i].height >= height) continue;
        std::fill(codes->begin() + peaks[i].first, codes->begin() + peaks[i].last + 1, kFrameLow);
    }
}

}  // namespace

FrameColumns ocrhGetFrameProject(const OcrImage& image, const AreaRect& box, double slant,
                                 const FrameSearch& search) {
    const int x0 = std::max(box.x - 4, 0), x1 = std::min(box.x + box.width + 3, image.width - 1);
    const int run = static_cast<int>(std::clamp(slant, -1e9, 1e9));
    if (x1 / 8 <= x0 / 8 || box.height < 1 || run == 0) return {};
    const int drift = (box.height - 1) / std::abs(run);
    if (drift >= x1 - x0) return {};

    Counts counts = count_columns(image, box, x0, x1, run);
    for (int& count : counts.values)
        count -= search.base;
    FrameColumns found{x0, std::vector<uint8_t>(counts.values.size(), kFrameBackground), {}};
    const int height = search.full_count - search.base;
    const bool any = std::any_of(counts.values.begin(), counts.values.end(),
                                 [](int count) { return count > 0; });
    if (height > 0 && any) {
        PeakSearch peak_search(counts, height, search, &found.codes);
        const Peaks peaks = search.percent >= 1 ? peak_search.run(search.percent * height / 100)
                                                : find_peaks(counts, height, peak_search);
        if (search.drop_low_peaks) drop_low_peaks(peaks, height, search.expected, &found.codes);
    }

    const int length = drift > 1 ? box.width - drift + 1 : box.width - 1;
    const int start = box.x % 8 + drift / 2 - (drift > 1 ? 1 : 0);
    found.rules.resize(static_cast<size_t>((box.x % 8 + box.width + 7) / 8));
    for (int i = 0; i < length; i++) {
        const auto code = static_cast<size_t>(box.x - x0 + i);
        if (code >= found.codes.size() || found.codes[code] != kFrameCore) continue;
        const int bit = start + i;
        found.rules[static_cast<size_t>(bit / 8)] |= static_cast<uint8_t>(0x80 >> bit % 8);
    }
    return found;
}

}  // namespace nuv
