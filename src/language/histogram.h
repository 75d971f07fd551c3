// A smoothed histogram of small whole numbers, such as line heights or the gaps between characters,
// and the peaks that tell their usual values.
#pragma once

#include <optional>
#include <vector>

namespace nuv {

struct Peak {
    int position;   // the number
    double height;  // how many of the values lie there, those nearby counting in part
};

/// A peak with the bins around it that belong to it, counted from and with the top.
struct PeakExtent {
    int position, left, right;
};
struct PeakRules {
    double least_bin = 0;   // a lower bin ends the peak
    double least_peak = 0;  // a lower top is no peak
    int reach = 0;          // the farthest bin from the top; 0 for no limit
};

/// The highest peak and the next one beside it, with the dip between them.
struct PeakPair {
    Peak highest;
    std::optional<Peak> dip, next;
};

class Histogram {
  public:
    /// Values above `largest` are left out. Each value is spread as a bell of width `sigma`.
    Histogram(const std::vector<int>& values, int largest, double sigma);

    bool empty() const { return bins_.empty(); }
    /// The highest peak, the lowest number on a tie. Not on an empty histogram.
    Peak highest() const;
    /// All peaks by position, without the shallow ones.
    std::vector<Peak> peaks() const;

    /// The height of a number's bin; 0 outside the bins.
    double value(int number) const;
    /// How far from a number the bins fall below its height / ratio, on the wider side.
    int width(int number, double ratio) const;
    /// The highest peak among the bins that are still free, whose bins are taken by it.
    std::optional<PeakExtent> take_peak(const PeakRules& rules);
    /// The highest free bin, and the first peak on either side, between two numbers, that rises by
    /// `rise` from the dip before it; of two the higher one. Nothing without a peak.
    std::optional<PeakPair> two_peaks(int lowest, int highest, double rise,
                                      double least_peak) const;

  private:
    int first_ = 0;  // the number of the first bin
    std::vector<double> bins_;
    std::vector<bool> taken_;

    int count() const { return static_cast<int>(bins_.size()); }
    double bin(int i) const { return bins_[static_cast<size_t>(i)]; }
    bool taken(int i) const { return taken_[static_cast<size_t>(i)]; }
    int highest_free() const;
    void find_beside(int from, int end, int step, double rise, double least_peak,
                     PeakPair& out) const;
};

double mean(const std::vector<int>& values);

/// How steeply the least-squares line through the points (x, y) rises. Not a number when all x are
/// the same.
double fitted_slope(const std::vector<int>& x, const std::vector<int>& y);

}  // namespace nuv
