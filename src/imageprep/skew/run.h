// What the steps of one skew measurement share: the page, the sizes of the measuring windows and
// the ink runs of the last window pair.
//
// Terms. A window is a small rectangle of the page. Its profile runs across the text lines: an
// entry a row for horizontal writing, an entry a pixel column for vertical writing. Slopes are
// tangents, positive for content turned counterclockwise as displayed.
#pragma once

#include <cstdint>
#include <vector>

#include "common/image.h"

namespace nuv::skew {

struct Page {
    const uint8_t* data;
    int bytes_per_line, width, height, x_resolution, y_resolution;
};

/// A stretch of ink in a profile, both ends inclusive.
struct InkRun {
    int start, end;
};
inline constexpr int kMaxRuns = 128;
struct RunList {
    InkRun run[kMaxRuns];
    int count = 0;
};

using Profile = uint32_t;

/// One estimator run. `b_` values are the base sizes, restored at every sample; `hb_` the half
/// sizes that small text switches to.
struct Run {
    Run(const Page& page, bool vertical);

    bool vertical;
    int short_side_len, byte_short_side;  // window size along the lines: pixels, bytes
    int long_side_len, byte_long_side;    // window size across the lines
    int delta_0, delta_1, delta_2;        // distance of the second window in the three stages
    int min_sum_val;                      // fewest inked entries of a usable window
    int range;                            // largest shift tried, margin at both ends of a profile
    int wthresh;                          // shortest ink run that counts as a text line
    int hb_short_side_len, hb_byte_short_side, hb_long_side_len, hb_byte_long_side;
    int hb_delta_0, hb_min_sum_val;
    int b_short_side_len, b_byte_short_side, b_long_side_len, b_byte_long_side;
    int b_delta_0, b_min_sum_val;

    const uint8_t* im_addr;
    int im_w, im_h, rim_byte;  // bytes per line, rows, whole bytes of pixels in a row

    int rand_no = 0;
    int get_rand();

    RunList left_plist, right_plist;  // of the last window pair

    /// Entries of a profile of the current window.
    int entries() const { return vertical ? 8 * byte_long_side : long_side_len; }
    const uint8_t* row(int y) const { return im_addr + int64_t{y} * im_w; }
};

/// Rounds to the nearest multiple of 8, away from zero from the middle on.
inline int nearest8(int value) {
    return value < 0 ? -((-value + 4) / 8 * 8) : (value + 4) / 8 * 8;
}

// ---- the text region (region.cpp)

/// Which areas first lose a margin, where shadows and page numbers lie. kAsGiven leaves the area as
/// it is.
enum class Margins { kAsGiven = 0, kAlways = 1, kNever = 2, kLargePages = 3 };

/// Narrows the area to its text. 0, or a result code of skew.h with the area unchanged.
int ocrGetRegion(const Page& page, AreaRect* area, Margins margins);

// ---- window profiles and the shift between two of them (profiles.cpp)

inline constexpr int kTooLittleInk = 3;
inline constexpr int kOutsidePage = 4;

/// Ink profile of the window at (x, y): 1 where there is ink.
int hset_proj(const Run& s, int x, int y, Profile* out);
int vset_proj(const Run& s, int x, int y, Profile* out);
/// Count profile: black pixels.
int hset_histogram(const Run& s, int x, int y, Profile* out);
int vset_histogram(const Run& s, int x, int y, Profile* out);
/// 0 when an entry is at least 90 % of `width` (a rule crosses the window), else 3. With `convert`
/// the profile becomes 1 for such entries and 0 for the others.
int hist_to_proj(Profile* profile, int n, int width, bool convert);

/// Shift limits for the next, more distant measurement.
struct ShiftLimits {
    int low, high;
};

inline constexpr int kTextRatio = 120;  // how far the best shift must stand out, in percent
inline constexpr int kRuleRatio = 1;

// Results of a measurement. Besides: 3 and 4 of the profiles.
inline constexpr int kAccepted = 0;
inline constexpr int kAcceptedSmall = 1;  // a small shift: worth measuring at a longer distance
inline constexpr int kRejected = 2;
inline constexpr int kAtEdge = 5;

/// First measurement of a window pair delta_0 apart. Leaves the first window's runs in left_plist.
int get_skew_param(Run& s, int x, const Profile* first, const Profile* second, double* slope,
                   ShiftLimits* limits, int ratio);
/// Refined measurement at a distance; the second window was already moved by `pre_shift`.
int measure_skew(const Run& s, int x, int distance, int pre_shift, const ShiftLimits& limits,
                 const Profile* first, const Profile* second, double* slope, int ratio);

// ---- fitting a window to the text under it (adapt.cpp)

int hset_base_proj(Run& s, int* x, int* y, Profile* profile, const AreaRect& box);
int vset_base_proj(Run& s, int* x, int* y, Profile* profile, const AreaRect& box);

// ---- following one line across the page (trace.cpp, baseline.cpp)

struct SkewLineInfo {
    double slope;
    int steps;
    int x, y;
};

struct TraceStep {
    double slope;
    int x, y;  // of the window farther along the line
};
/// Mean slope of a walk's steps without the first and the last; 0 when none are left.
double get_average(const TraceStep* steps, int count);

/// Traces a text line of left_plist, or a ruled line, from the window at (x, y). `from` and
/// `extent` bound the walk along the lines. True when the slope of a line was found.
bool trace_text_line(Run& s, Profile* first, Profile* second, int x, int y, double first_slope,
                     int from, int extent, double* slope);
bool trace_ruled_line(Run& s, Profile* first, Profile* second, int x, int y, int from, int extent,
                      double* slope);

/// Checks a traced line's slope against the upper and lower edges of its letters.
bool sline_histogram(const Run& s, Profile* scratch, int x, int y, SkewLineInfo* line);

// ---- the slope that most measurements agree on (grouping.cpp)

struct SkewCandidate {
    double slope;
    int sample;
    int x, y;
};
inline constexpr int kMaxCandidates = 30;

/// Size of the largest group of agreeing slopes, whose mean is *slope; 0 for no slope. *spread is
/// the largest difference that may count as agreement; it comes back as the one used.
int get_most_stable_skew(std::vector<SkewCandidate>& candidates, double* slope, double* spread);

// ---- one estimator run (sampler.cpp)

int ocrSkewAngle(const Page& page, const AreaRect& area, bool vertical, double* slope, int* group,
                 double* spread);

}  // namespace nuv::skew
