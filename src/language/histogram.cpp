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
