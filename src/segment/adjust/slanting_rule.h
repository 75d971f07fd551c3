// Following a ruled line that slants: it moves by one pixel across for every `run` pixels along.
#pragma once

#include <cmath>
#include <cstdint>

#include "common/image.h"

namespace nuv {

constexpr int kLeastRun = 8;  // a steeper rule is followed as if it were no steeper

/// The run of a slope that is not 0.
inline double run_of_slope(double slope) {
    const double run = 1 / slope;
    if (run > 0 && run < kLeastRun) return kLeastRun;
    if (run < 0 && run > -kLeastRun) return -kLeastRun;
    return run;
}

/// Tells, position by position along the rule, where it moves.
class RuleSteps {
  public:
    explicit RuleSteps(double run) : run_(run), next_(std::abs(run)) {}
    /// 1 or -1 when the rule has moved before this position, else 0.
    int before(int position) { return position > next_ ? move() : 0; }
    /// The same for one that moves at the position itself.
    int at(int position) { return position >= next_ ? move() : 0; }

  private:
    int move() {
        steps_++;
        next_ = (steps_ + 1) * std::abs(run_);
        return run_ > 0 ? 1 : -1;
    }
    double run_, next_;
    int64_t steps_ = 0;
};

/// By how many rows a rule has moved before the byte that starts at this position.
inline int rule_drift(int position, double run) {
    const int steps = static_cast<int>(position / run);
    if (steps == 0 || static_cast<int64_t>(steps * run) != position) return steps;
    return steps > 0 ? steps - 1 : steps + 1;
}

/// The whole bytes of a row's pixels x to x + width - 1; the first one starts at `position`, where
/// the pixel x is position 1.
struct WholeBytes {
    int first, count, position;
    WholeBytes(int x, int width)
        : first((x + 7) / 8), count((x + width) / 8 - first), position(8 - (x + 7) % 8) {}
    int last_position() const { return position + 8 * (count - 1); }
};

}  // namespace nuv
