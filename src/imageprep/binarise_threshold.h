// Finds the brightness that parts ink from paper in a 256-bin histogram.
#pragma once

#include <array>
#include <cstdint>

namespace nuv {

/// Pixels counted by brightness, 0 black to 255 white.
using Histogram = std::array<uint32_t, 256>;

enum class ThresholdMethod {
    kIT = 0,    // whole pages
    kNI = 1,    // single text blocks
    kTiled = 2  // the mean of the thresholds of 64 x 64 tiles
};

/// What steers a search.
struct ThresholdRules {
    ThresholdMethod method = ThresholdMethod::kIT;
    bool smooth = false;    // fill the gaps of the histogram first
    double strength = 1.5;  // the higher, the sooner a search cuts the range at its mean
    int upper = 255;        // a tile's threshold is kept within these two
    int lower = 80;
};

/// What a search learns about a histogram.
struct BgEntry {
    double skewness = 0;
    double deviation = 0;
    int lo = 0, hi = 0;  // first and last bin in use
    int mean = 0;        // truncated
    int threshold = 0;
    bool tile = false;  // set by the caller: a tile, not a whole window
};

/// Count and mean of the bins lo to hi; 0 and no mean when they are empty. Scales the whole
/// histogram down when the count passes 24 bits.
uint32_t calcAV(int lo, int hi, Histogram& histogram, double& mean);

/// The mean alone: 0, or -1 for empty bins.
inline int calcaverage(int lo, int hi, Histogram& histogram, double& mean) {
    return calcAV(lo, hi, histogram, mean) == 0 ? -1 : 0;
}

/// How the spread above the mean compares with that below: -1 (all below) to 1 (all above).
double calcskew(int lo, int hi, const Histogram& histogram, double mean);

/// The threshold searches for whole pages and for blocks and tiles. 0, or -1 for an empty
/// histogram. The histogram may be scaled and smoothed in place.
int calcITsearch(Histogram& histogram, int lo, int hi, const ThresholdRules& rules, BgEntry& entry);
int calcNIsearch(Histogram& histogram, int lo, int hi, const ThresholdRules& rules, BgEntry& entry);

}  // namespace nuv
