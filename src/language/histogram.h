// A smoothed histogram of small whole numbers, such as line heights or the gaps between characters,
// and the peaks that tell their usual values.
#pragma once

#include <vector>

namespace nuv {

struct Peak {
    int position;   // the number
    double height;  // how many of the values lie there, those nearby counting in part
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

  private:
    int first_ = 0;  // the number of the first bin
    std::vector<double> bins_;
};

double mean(const std::vector<int>& values);

/// How steeply the least-squares line through the points (x, y) rises. Not a number when all x are
/// the same.
double fitted_slope(const std::vector<int>& x, const std::vector<int>& y);

}  // namespace nuv
