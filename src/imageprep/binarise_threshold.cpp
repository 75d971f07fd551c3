// A threshold from the shape of a brightness histogram.
//
// Paper gives a tall narrow hill of bright pixels, ink a low wide one of dark pixels, so that the
// spread of the pixels on both sides of the mean differs: the histogram is skewed. A search moves
// one end of its range to a split point, which lies the further from the end the stronger the skew,
// and looks again at what is left. Once the skew is gone, the mean of the range lies in the valley
// between the two hills, and that is the threshold.
#include "imageprep/binarise_threshold.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace nuv {
namespace {

constexpr uint32_t kMaxCount = 0xFFFFFF;  // count x 255 still fits 32 bits
constexpr double kBalanced = 0.0625;      // a skewness below this counts as none
constexpr double kSkewLimit = 0.25;       // from here on a search may cut the range at its mean
constexpr double kSkewedRange = 0.3;
constexpr double kWideSpread = 15.0;  // deviation from which a page's threshold is refined
constexpr int kMaxCuts = 10;
constexpr int kMaxSteps = 14;
constexpr int kStepsForCut = 5;  // the cut at the mean gives a search so many steps more

bool balanced(double skew) {
    return std::fabs(skew) < kBalanced;
}

/// Deviation of the bins lo to hi about the mean.
double calcD(int lo, int hi, const Histogram& histogram, double mean) {
    double squares = 0, count = 0;
    for (int i = lo; i <= hi; ++i) {
        squares += histogram[i] * ((i - mean) * (i - mean));
        count += histogram[i];
    }
    return count == 0 ? 0 : std::sqrt(squares / count);
}

/// Moves lo and hi to the first and last bin in use. Smoothing adds one to every bin between them
/// when some are empty, as after a change of contrast, or when the count has to be scaled anyway.
void opthist(Histogram& histogram, int& lo, int& hi, bool smooth) {
    int first = lo;
    while (first < hi && histogram[first] == 0)
        ++first;
    if (first < hi) lo = first;
    int last = hi;
    while (last >= lo && histogram[last] == 0)
        --last;
    if (last >= lo) hi = last;
    if (!smooth) return;

    uint32_t count = 0;
    bool gaps = false;
    for (int i = lo; i <= hi; ++i) {
        count += histogram[i];
        gaps = gaps || histogram[i] == 0;
    }
    const uint32_t range = static_cast<uint32_t>(hi - lo);
    if (!gaps && count < range + kMaxCount + 2) return;
    int halvings = 0;
    for (uint32_t total = range + 1 + count; total > kMaxCount; total >>= 1)
        ++halvings;
    for (int i = lo; i <= hi; ++i)
        histogram[i] = (histogram[i] >> halvings) + 1;
}

/// The bin at which to part a range with mean t: from lo up for a positive skewness, from hi down
/// for a negative one, up to the mean as the skewness grows.
int LMsearch(int lo, int hi, int t, double skew) {
    const double reach = std::sqrt(std::fabs(skew));
    return static_cast<int>(skew >= 0 ? std::ceil(lo + (t - lo + 1) * reach)
                                      : std::floor(hi - (hi - t + 1) * reach));
}

enum class Skew { kGiven, kOwn };

/// The search of the page method. `skew0` is the skewness that the range is measured against:
/// given, or the range's own. With `cut`, the range may once be cut at its mean.
int CCsearch(Histogram& histogram, int lo, int hi, double skew0, bool cut, Skew source,
             const ThresholdRules& rules) {
    lo = std::abs(lo);
    hi = std::abs(hi);
    double limit = std::sqrt(std::fabs(skew0)) + rules.strength;
    int t = 0;
    for (int pass = 0; pass < kMaxCuts; ++pass) {
        double mean;
        if (calcAV(lo, hi, histogram, mean) == 0) return (lo + hi) / 2;
        t = static_cast<int>(mean);
        const double skew = calcskew(lo, hi, histogram, mean);
        if (pass == 0) {
            if (source == Skew::kOwn) {
                skew0 = skew;
                cut = cut || std::fabs(skew) > kSkewedRange;
                limit = std::sqrt(std::fabs(skew0)) + rules.strength;
            }
            if (skew == 0) return (lo + hi) / 2;
        }
        const bool outweighed = skew * skew0 >= 0 && std::fabs(skew0) >= std::fabs(limit * skew);
        if (cut && (outweighed || balanced(skew))) {
            (skew0 > 0 ? hi : lo) = t;
            cut = false;
            continue;
        }
        if (balanced(skew)) return t;
        t = LMsearch(lo, hi, t, skew);
        (skew < 0 ? hi : lo) = t;
    }
    return std::max(t, 0);
}

/// Brings a threshold that lies more than two deviations from the mean back towards it, by
/// searching between the threshold and the end of the range on the mean's other side.
int refine(Histogram& histogram, int threshold, const BgEntry& entry, const ThresholdRules& rules) {
    const double above = entry.mean + 2 * entry.deviation;
    const double below = entry.mean - 2 * entry.deviation;
    if (threshold >= below && threshold <= above) return threshold;
    const bool from_above = threshold > above;
    int end = from_above ? entry.lo : entry.hi;

    const auto too_far = [&](int t) { return from_above ? t > above : t < below; };
    const auto past_mean = [&](int t) { return from_above ? t < entry.mean : t > entry.mean; };
    const auto search = [&](bool cut, Skew source) {
        return from_above ? CCsearch(histogram, end, threshold, 0, cut, source, rules)
                          : CCsearch(histogram, threshold, end, 0, cut, source, rules);
    };

    const int first = search(false, Skew::kGiven);
    (past_mean(first) ? end : threshold) = first;

    bool cut = true;
    for (int rounds_left = 4; rounds_left > 0 && too_far(threshold); --rounds_left) {
        int t = search(cut, Skew::kOwn);
        while (past_mean(t)) {
            // A split point can fall just outside the range: the end moves by a bin at least.
            end = from_above ? std::max(end + 1, t) : std::min(end - 1, t);
            t = search(cut, Skew::kOwn);
            cut = false;
            if (rounds_left == 1) break;
        }
        threshold = t;
        cut = false;
    }
    return threshold;
}

/// The search of the block method: first narrows the range by split points, cuts it once at the
/// mean on the side that the entry's skewness tells, and then settles in the valley.
int NIsearch(Histogram& histogram, int lo, int hi, const BgEntry& entry,
             const ThresholdRules& rules) {
    const double skew0 = entry.skewness;
    const double limit = std::sqrt(std::fabs(skew0)) + rules.strength;
    const int whole_lo = lo, whole_hi = hi;
    bool cut = false;
    for (int steps = 1;;) {
        double mean;
        if (calcAV(lo, hi, histogram, mean) == 0) return (lo + hi) / 2;
        int t = static_cast<int>(mean);
        if (++steps > kMaxSteps) return t;
        const double skew = calcskew(lo, hi, histogram, mean);
        if (!cut && (balanced(skew) || std::fabs(skew0) >= std::fabs(limit * skew))) {
            lo = skew0 > 0 ? whole_lo : t;
            hi = skew0 > 0 ? t : whole_hi;
            cut = true;
            steps -= kStepsForCut;
            continue;
        }
        if (balanced(skew)) return t;
        t = LMsearch(lo, hi, t, skew);
        (skew > 0 ? lo : hi) = t;
    }
}

/// The same for tiles, where a hill may be missing: the cut keeps a share of its far side, and a
/// split that made the skewness worse is taken back to a narrower one.
int NTsearch(Histogram& histogram, int lo, int hi, const BgEntry& entry,
             const ThresholdRules& rules) {
    double skew0 = entry.skewness;
    double limit = std::sqrt(std::fabs(skew0)) + rules.strength;
    const int whole_lo = lo, whole_hi = hi;
    struct {
        int lo, hi, mean;
        double skew;
    } last{lo, hi, entry.mean, entry.skewness};
    bool first = true, cut = false, just_cut = false;
    for (int steps = 1;;) {
        double mean;
        if (calcAV(lo, hi, histogram, mean) == 0) return (lo + hi) / 2;
        int t = static_cast<int>(mean);
        if (++steps > kMaxSteps) return t;
        const double skew = calcskew(lo, hi, histogram, mean);
        if (first && std::fabs(skew0) < 0.125 && std::fabs(skew) >= kSkewedRange) {
            skew0 = skew;
            limit = std::sqrt(std::fabs(skew) / 2) + rules.strength;
        }
        first = false;
        if (!cut && (balanced(skew) || std::fabs(skew0) >= std::fabs(limit * skew))) {
            const double share = 1 - std::sqrt(std::fabs(skew0));
            lo = skew0 > 0 ? whole_lo + static_cast<int>(share * (t - whole_lo)) : t;
            hi = skew0 > 0 ? t : whole_hi - static_cast<int>(share * (whole_hi - t));
            cut = just_cut = true;
            steps -= kStepsForCut;
            continue;
        }
        if (balanced(skew)) return t;
        if (!just_cut && skew * last.skew > 0 && std::fabs(skew) > std::fabs(last.skew)) {
            const int outer = LMsearch(last.lo, last.hi, last.mean, last.skew);
            const int inner = LMsearch(last.lo, last.hi, last.mean, last.skew - skew);
            lo = last.skew > 0 ? outer : inner;
            hi = last.skew > 0 ? inner : outer;
            continue;
        }
        just_cut = false;
        last = {lo, hi, t, skew};
        t = LMsearch(lo, hi, t, skew);
        (skew > 0 ? lo : hi) = t;
    }
}

/// Trims the range and fills in the entry. False for an empty histogram.
bool describe(Histogram& histogram, int lo, int hi, bool smooth, BgEntry& entry) {
    opthist(histogram, lo, hi, smooth);
    double mean;
    if (calcAV(lo, hi, histogram, mean) == 0) return false;
    entry.skewness = calcskew(lo, hi, histogram, mean);
    entry.deviation = calcD(lo, hi, histogram, mean);
    entry.lo = lo;
    entry.hi = hi;
    entry.mean = static_cast<int>(mean);
    return true;
}

}  // namespace

uint32_t calcAV(int lo, int hi, Histogram& histogram, double& mean) {
    for (;;) {
        uint32_t count = 0, sum = 0;
        for (int i = lo; i <= hi; ++i) {
            count += histogram[i];
            sum += static_cast<uint32_t>(i) * histogram[i];
        }
        if (count == 0) return 0;
        if (count <= kMaxCount) {
            mean = static_cast<double>(sum) / count;
            return count;
        }
        for (uint32_t& bin : histogram)
            bin >>= 8;
    }
}

double calcskew(int lo, int hi, const Histogram& histogram, double mean) {
    const int middle = static_cast<int>(mean);
    double below = 0, above = 0;
    for (int i = lo; i <= hi; ++i) {
        (i <= middle ? below : above) += histogram[i] * ((i - mean) * (i - mean));
    }
    return below + above == 0 ? 0 : (above - below) / (below + above);
}

int calcITsearch(Histogram& histogram, int lo, int hi, const ThresholdRules& rules,
                 BgEntry& entry) {
    if (!describe(histogram, lo, hi, rules.smooth, entry)) return -1;
    const double skew = entry.skewness;
    const bool cut = std::fabs(skew) >= kSkewLimit;
    const int t = LMsearch(entry.lo, entry.hi, entry.mean, skew);
    entry.threshold = skew <= 0 ? CCsearch(histogram, entry.lo, t, skew, cut, Skew::kGiven, rules)
                                : CCsearch(histogram, t, entry.hi, skew, cut, Skew::kGiven, rules);
    if (entry.deviation > kWideSpread) {
        entry.threshold = refine(histogram, entry.threshold, entry, rules);
    }
    return 0;
}

int calcNIsearch(Histogram& histogram, int lo, int hi, const ThresholdRules& rules,
                 BgEntry& entry) {
    if (!describe(histogram, lo, hi, rules.smooth, entry)) return -1;
    const double skew = entry.skewness;
    const bool tile = entry.tile;
    const int t = LMsearch(entry.lo, entry.hi, entry.mean, (skew > 0 ? 1.0 : -1.0) - skew);

    lo = entry.lo;
    hi = entry.hi;
    bool fallback = false;
    if (skew <= 0) {
        hi = t;
    } else if (!tile) {
        lo = t;
    } else if (entry.deviation > 40) {
        lo = t;
        fallback = true;
    } else {
        hi = entry.mean;
    }

    const bool uneven = !tile || std::fabs(skew) >= kSkewLimit || entry.deviation >= 10;
    entry.threshold = rules.method == ThresholdMethod::kTiled && uneven
                          ? NTsearch(histogram, lo, hi, entry, rules)
                          : NIsearch(histogram, lo, hi, entry, rules);
    if (!tile) return 0;
    if (entry.threshold > rules.upper) {
        entry.threshold = rules.upper;
        if (fallback) {
            const int darker = NTsearch(histogram, entry.lo, entry.mean, entry, rules);
            entry.threshold = std::min(rules.upper, darker);
        }
    }
    entry.threshold = std::max(entry.threshold, rules.lower);
    return 0;
}

}  // namespace nuv
