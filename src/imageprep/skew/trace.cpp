// Following one line across the page.
//
// When a window pair agreed on a slope nearby but not at a distance, or the window holds little but
// a rule, a single line is traced: step by step the second window moves farther along the slope
// found so far and is measured against the first, in one direction and then in the other. The slope
// near the end of the longer walk stands for the line.
//
// Text lines are traced on ink profiles, ruled lines on profiles that keep only entries which a
// rule nearly fills. The four cases share one walk; where they differ, a comment says so.
#include <algorithm>

#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

constexpr int kMaxSteps = 100;
constexpr int kShortWalk = 2;  // up to here a walk says nothing
constexpr int kLoneWalk = 4;   // steps a walk needs when the other way gave nothing

struct Walk {
    TraceStep step[kMaxSteps];
    int count = 0;
};

/// The step that stands for a trace; false when the walks are too short.
bool sline_skewtangent(const Walk& forward, const Walk& backward, SkewLineInfo* line) {
    const int nf = forward.count, nb = backward.count;
    const Walk* chosen;
    if (nf > kShortWalk && nb > kShortWalk)
        chosen = nf < nb ? &backward : &forward;
    else if (nf >= kLoneWalk)
        chosen = &forward;
    else if (nb >= kLoneWalk)
        chosen = &backward;
    else
        return false;
    const TraceStep& step = chosen->step[chosen->count - 2];
    *line = {step.slope, nf + nb, step.x, step.y};
    return true;
}

struct Tracer {
    Run& s;
    Profile* second;
    int x, y;          // the first window
    int from, extent;  // of the area, along the lines
    bool ruled;

    int ratio() const { return ruled ? kRuleRatio : kTextRatio; }

    /// Profile of the window at (wx, wy): ink for text, entries filled by a rule otherwise.
    int take(Profile* out, int wx, int wy) const {
        if (!ruled) return s.vertical ? vset_proj(s, wx, wy, out) : hset_proj(s, wx, wy, out);
        const int status =
            s.vertical ? vset_histogram(s, wx, wy, out) : hset_histogram(s, wx, wy, out);
        if (status != 0) return status;
        hist_to_proj(out, s.entries(), s.vertical ? s.short_side_len : 8 * s.byte_short_side, true);
        return 0;
    }

    /// Narrows the window to the part around one run. Returns where it begins.
    int narrow_to(const InkRun& run, int whole, int whole_min_sum) const {
        const int r = s.range;
        int offset;
        if (s.vertical) {
            offset = (run.start - 2 * r) / 8 * 8;
            const bool inside = run.end + 2 * r < 8 * whole;
            if (offset < 1) {
                offset = 0;
                s.byte_long_side = inside ? (run.end + 2 * r) / 8 : whole;
            } else {
                s.byte_long_side = inside ? (run.end - run.start + 4 * r + 1) / 8
                                          : (8 * whole + 2 * r - run.start) / 8;
            }
            s.min_sum_val = s.byte_long_side * whole_min_sum / whole;
        } else {
            offset = run.start - 2 * r;
            const bool inside = run.end + r < whole;
            if (offset < 1) {
                offset = 0;
                s.long_side_len = inside ? run.end + r : whole;
            } else {
                s.long_side_len =
                    inside ? run.end - run.start + 3 * r + 1 : whole - run.start + 2 * r + 1;
            }
            s.min_sum_val = s.long_side_len * whole_min_sum / whole;
        }
        return offset;
    }

    /// Whether the walk may take another step from `distance` along the lines.
    bool room(int distance, bool forward) const {
        const int done = distance - s.delta_0;
        if (s.vertical) {
            return forward ? y - done > from + s.delta_0 : y + done < from + extent - s.delta_0 - 1;
        }
        return forward ? x + done < from + extent - s.delta_0 - 1 : x - done > from + s.delta_0;
    }

    /// One step: the window `distance` away along slope t, and its measurement.
    bool step(const Profile* first, int offset, int distance, double t, bool forward,
              const ShiftLimits& limits, TraceStep* out) const {
        int d = static_cast<int>(distance * t);
        if (s.vertical) d = nearest8(d);
        const int drift = forward ? -d : d;
        int wx, wy;
        if (s.vertical) {
            wx = x + drift;
            wy = forward ? y - distance : y + distance;
            if (wx < 0 || wx / 8 + s.byte_long_side > s.im_w) return false;
            wx += offset;
        } else {
            wx = forward ? x + distance : x - distance;
            wy = y + offset + drift;
        }
        if (take(second, wx, wy) != 0) return false;
        double slope;
        const int status =
            measure_skew(s, x, distance, drift, limits, first, second, &slope, ratio());
        if (status != kAccepted && status != kAcceptedSmall) return false;
        *out = {forward ? slope : -slope, wx, wy};
        return true;
    }

    /// Goes on from `distance` until a step fails or the area ends.
    void go(const Profile* first, int offset, int distance, double t, bool forward,
            const ShiftLimits& limits, Walk* walk) const {
        while (walk->count < kMaxSteps && room(distance, forward)) {
            TraceStep* next = &walk->step[walk->count];
            if (!step(first, offset, distance, t, forward, limits, next)) return;
            walk->count++;
            t = next->slope;
            distance += s.delta_0;
        }
    }

    /// Traces the runs in order until one gives a line.
    bool trace(const Profile* profile, const RunList& runs, double start_slope, ShiftLimits limits,
               double* result) const {
        const int whole = s.vertical ? s.byte_long_side : s.long_side_len;
        const int whole_min_sum = s.min_sum_val;
        // Slope of the latest first step; rules hand it on from run to run.
        double current = start_slope;
        for (int k = 0; k < runs.count; k++) {
            const int offset = narrow_to(runs.run[k], whole, whole_min_sum);
            const Profile* first = profile + offset;
            Walk forward, backward;
            double back_slope = current;

            if (room(s.delta_0, true)) {
                // The first step is a fresh measurement: it sets the shift limits of the others.
                const int wx = s.vertical ? x + offset : x + s.delta_0;
                const int wy = s.vertical ? y - s.delta_0 : y + offset;
                if (take(second, wx, wy) != 0) continue;
                double slope;
                const int status = get_skew_param(s, x, first, second, &slope, &limits, ratio());
                if (status != kAccepted && status != kAcceptedSmall) continue;
                forward.step[forward.count++] = {slope, wx, wy};
                go(first, offset, 2 * s.delta_0, slope, true, limits, &forward);
                // Horizontal rules walk back along the slope that was known before this run.
                if (!ruled || s.vertical) back_slope = slope;
                if (ruled) current = slope;
            } else if (!ruled) {
                continue;
            }
            go(first, offset, s.delta_0, back_slope, false, limits, &backward);

            SkewLineInfo line;
            if (!sline_skewtangent(forward, backward, &line)) continue;
            if (!ruled)
                sline_histogram(s, second, s.vertical ? x + offset : x, s.vertical ? y : y + offset,
                                &line);
            *result = line.slope;
            return true;
        }
        return false;
    }
};

}  // namespace

double get_average(const TraceStep* steps, int count) {
    if (count < 3) return 0;
    double sum = 0;
    for (int i = 1; i < count - 1; i++)
        sum += steps[i].slope;
    return sum / (count - 2);
}

bool trace_text_line(Run& s, Profile* first, Profile* second, int x, int y, double first_slope,
                     int from, int extent, double* slope) {
    const Tracer tracer{s, second, x, y, from, extent, false};
    if (tracer.take(first, x, y) != 0) return false;
    const RunList kept = s.left_plist;  // the measurements overwrite it
    return tracer.trace(first, kept, first_slope, {}, slope);
}

bool trace_ruled_line(Run& s, Profile* first, Profile* second, int x, int y, int from, int extent,
                      double* slope) {
    const Tracer tracer{s, second, x, y, from, extent, true};
    if (tracer.take(first, x, y) != 0) return false;
    const int n = s.entries();
    if (std::none_of(first, first + n, [](Profile p) { return p != 0; })) return false;
    const int wx = s.vertical ? x : x + s.delta_0, wy = s.vertical ? y - s.delta_0 : y;
    if (tracer.take(second, wx, wy) != 0) return false;
    double start;
    ShiftLimits limits;
    const int status = get_skew_param(s, x, first, second, &start, &limits, kRuleRatio);
    if (status != kAccepted && status != kAcceptedSmall) return false;
    const RunList kept = s.left_plist;
    return tracer.trace(first, kept, start, limits, slope);
}

}  // namespace nuv::skew
