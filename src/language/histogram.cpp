// Every value adds 1 to its own bin and less to the bins around it, so that values which differ by
// a pixel or two support one peak instead of making several.
#include "language/histogram.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace nuv {
namespace {

constexpr int kReach = 8;         // bins on each side of a value that gain from it
constexpr size_t kMaxTurns = 15;  // peaks and the dips between them
constexpr double kShallow = 3.0;  // a dip less deep than this part of the peaks beside it

}  // namespace

Histogram::Histogram(const std::vector<int>& values, int largest, double sigma) {
    int lowest = largest, highest = 0;
    bool any = false;
    for (const int value : values) {
        lowest = std::min(lowest, value);
        if (value > largest) continue;
        highest = std::max(highest, value);
        any = true;
    }
    if (!any) return;

    double bell[kReach + 1];
    for (int k = 0; k <= kReach; k++)
        bell[k] = std::exp(-k * k / (2 * sigma * sigma));

    first_ = lowest;
    const int count = highest - lowest + 1;
    bins_.resize(static_cast<size_t>(count));
    taken_.resize(bins_.size());
    for (const int value : values) {
        if (value > highest) continue;
        const int bin = value - lowest;
        for (int i = std::max(bin - kReach, 0); i <= std::min(bin + kReach, count - 1); i++)
            bins_[static_cast<size_t>(i)] += bell[std::abs(i - bin)];
    }
}

Peak Histogram::highest() const {
    const auto top = std::max_element(bins_.begin(), bins_.end());
    return {first_ + static_cast<int>(top - bins_.begin()), *top};
}

std::vector<Peak> Histogram::peaks() const {
    // Peak, dip, peak, dip and so on.
    std::vector<Peak> turns;
    double before = 1;
    for (size_t i = 0; i < bins_.size() && turns.size() < kMaxTurns; i++) {
        const double slope = i + 1 < bins_.size() ? bins_[i + 1] - bins_[i] : -1;
        if ((before > 0 && slope <= 0) || (before < 0 && slope >= 0))
            turns.push_back({first_ + static_cast<int>(i), bins_[i]});
        before = slope;
    }

    // Of two peaks with a shallow dip between them only the higher one stays. The left side of the
    // comparison moves on only when it is dropped: the rules that read the peaks are tuned to that.
    std::vector<bool> dropped(turns.size());
    size_t left = 0;
    for (size_t i = 0; i + 2 < turns.size(); i += 2) {
        const double fall = turns[left].height - turns[i + 1].height;
        const double rise = turns[i + 2].height - turns[i + 1].height;
        const double limit = std::min(turns[left].height, turns[i + 2].height) / kShallow;
        if (rise >= fall && limit > fall) {
            dropped[left] = true;
            left += 2;
        } else if (fall > rise && limit > rise) {
            dropped[i + 2] = true;
        }
    }

    std::vector<Peak> found;
    for (size_t i = 0; i < turns.size(); i += 2)
        if (!dropped[i]) found.push_back(turns[i]);
    return found;
}

double Histogram::value(int number) const {
    const int i = number - first_;
    return i >= 0 && i < count() ? bin(i) : 0;
}

int Histogram::width(int number, double ratio) const {
    if (value(number) == 0) return 0;
    const int top = number - first_;
    const double level = value(number) / ratio;
    int right = top + 1, left = top - 1;
    while (right < count() && bin(right) >= level)
        right++;
    while (left >= 0 && bin(left) >= level)
        left--;
    return std::max(right < count() ? right - top : 0, left >= 0 ? top - left : 0);
}

/// -1 when there is none.
int Histogram::highest_free() const {
    int top = -1;
    for (int i = 0; i < count(); i++)
        if (!taken(i) && bin(i) > (top < 0 ? 0.0 : bin(top))) top = i;
    return top;
}

std::optional<PeakExtent> Histogram::take_peak(const PeakRules& rules) {
    const int top = highest_free();
    if (top < 0 || bin(top) < rules.least_peak) return std::nullopt;
    const int reach = rules.reach == 0 ? count() : rules.reach;
    int right = top, left = top;
    for (int i = top; i < count() && i - top <= reach && !taken(i) && bin(i) >= rules.least_bin;
         i++)
        taken_[static_cast<size_t>(right = i)] = true;
    // To the left a peak goes on behind one that was taken before.
    for (int i = top - 1; i >= 0 && top - i <= reach; i--) {
        if (taken(i)) continue;
        if (bin(i) < rules.least_bin) break;
        taken_[static_cast<size_t>(left = i)] = true;
    }
    return PeakExtent{first_ + top, top - left + 1, right - top + 1};
}

/// Looks for the next peak from one bin towards another, and keeps it when it is the higher one.
void Histogram::find_beside(int from, int end, int step, double rise, double least_peak,
                            PeakPair& out) const {
    std::optional<Peak> dip;
    double before = 0;
    for (int i = from; i != end; i += step) {
        const bool last = i + step < 0 || i + step >= count();
        const double slope = last ? -1 : bin(i + step) - bin(i);
        const Peak here{first_ + i, bin(i)};
        if (before < 0 && slope >= 0) {
            dip = here;
        } else if (before > 0 && slope <= 0) {
            if (dip && here.height - dip->height >= rise && here.height >= least_peak) {
                if (!out.next || here.height > out.next->height) {
                    out.dip = dip;
                    out.next = here;
                }
                return;
            }
            dip.reset();
        }
        before = slope;
    }
}

std::optional<PeakPair> Histogram::two_peaks(int lowest, int highest, double rise,
                                             double least_peak) const {
    const int top = highest_free();
    if (top < 0 || bin(top) < least_peak) return std::nullopt;
    PeakPair out{{first_ + top, bin(top)}, {}, {}};
    find_beside(top, std::clamp(highest - first_, top, count()), 1, rise, least_peak, out);
    find_beside(top - 1, std::clamp(lowest - first_ - 1, -1, top - 1), -1, rise, least_peak, out);
    return out;
}

double mean(const std::vector<int>& values) {
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

double fitted_slope(const std::vector<int>& x, const std::vector<int>& y) {
    const double mean_x = mean(x), mean_y = mean(y);
    double xy = 0, xx = 0;
    for (size_t i = 0; i < x.size(); i++) {
        xy += (x[i] - mean_x) * (y[i] - mean_y);
        xx += (x[i] - mean_x) * (x[i] - mean_x);
    }
    return xy / xx;
}

}  // namespace nuv
