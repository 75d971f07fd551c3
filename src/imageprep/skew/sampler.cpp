// One estimator run: measuring windows at pseudo-random points of the text region.
//
// Each window is fitted to the text under it and compared with a second window in up to three
// stages of growing distance; where the longer stages fail, one line is traced across the page
// instead. When only a few windows gave a slope, their neighbourhood is searched, and then more
// random points. The accepted slopes go to the grouping.
#include <algorithm>

#include "common/image.h"
#include "imageprep/skew.h"
#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

constexpr int kMaxSamples = 30;  // random ones
constexpr int kQueueSlots = 30;  // one stays free
constexpr int kExtraSamples = 6;
constexpr int kBoxUnit = 250000;   // pixels at 400 dpi: 1.25 x 1.25 inch
constexpr int kFewCandidates = 8;  // a single wrong one could still tip the scales

// Sampling starts at kRandom and moves forward through the phases, without going back. It may end
// in any of them.
enum Phase { kRandom, kNeighbourhood, kRandomAgain };

/// Positions still to be measured, oldest first.
class CoordinateQueue {
  public:
    bool push(int x, int y) {
        const int next = (write_ + 1) % kQueueSlots;
        // Full and empty would look alike if the last slot were used, so 29 positions fit and a
        // further one is refused.
        if (next == read_) return false;
        slot_[write_] = {x, y};
        write_ = next;
        return true;
    }
    bool pop(int* x, int* y) {
        if (read_ == write_) return false;
        *x = slot_[read_].x;
        *y = slot_[read_].y;
        read_ = (read_ + 1) % kQueueSlots;
        return true;
    }
    void reset() { write_ = read_; }

  private:
    struct {
        int x, y;
    } slot_[kQueueSlots];
    int write_ = 0, read_ = 0;
};

// Holds references to the run, the areas and the two profile buffers, which must outlive it.
// Fitting and tracing change the window sizes in the shared run, so samples cannot be measured in
// parallel.
class Sampler {
  public:
    Sampler(Run& run, const AreaRect& area, const AreaRect& box, Profile* first, Profile* second)
        : s_(run), area_(area), box_(box), first_(first), second_(second) {}

    // Takes up to base + 6 samples, then decides at the last one whether to go on. With base 10
    // there are 16; if they give 3 slopes and 20 neighbours are queued, the budget rises to 36,
    // and if fewer than 8 slopes are known by then, to 66. The candidates are moved out at the
    // end, so call this once.
    std::vector<SkewCandidate> run(int base) {
        int budget = std::min(base + kExtraSamples, kMaxSamples);
        Phase phase = kRandom;
        bool doubled = false;
        for (int i = 0; i < budget; i++) {
            int x, y;
            if (phase == kNeighbourhood) {
                if (!queue_.pop(&x, &y)) break;
            } else {
                // x is drawn before y in separate statements, which keeps the sequence repeatable.
                // A number of 914 in a box 2000 wide gives an offset of 1828.
                x = static_cast<int>(int64_t{s_.get_rand()} * box_.width / 1000) + box_.x;
                y = static_cast<int>(int64_t{s_.get_rand()} * box_.height / 1000) + box_.y;
            }
            double slope;
            if (measure(&x, &y, &slope)) {
                candidates_.push_back({slope, i, x, y});
                if (static_cast<int>(candidates_.size()) == kMaxCandidates) break;
            }
            // The budget is extended at its last sample. If no neighbour could be queued, it stays
            // the same and the loop ends without a second random phase. With no slope at all the
            // budget doubles, but just once.
            if (i != budget - 1) continue;
            const int found = static_cast<int>(candidates_.size());
            if (phase == kRandom && found >= 1 && found < kFewCandidates) {
                budget += queue_neighbourhood();
                phase = kNeighbourhood;
            } else if (phase == kNeighbourhood && found < kFewCandidates) {
                budget += kMaxSamples;
                phase = kRandomAgain;
            } else if (phase == kRandom && found == 0 && !doubled) {
                budget *= 2;
                doubled = true;
            }
        }
        return std::move(candidates_);
    }

  private:
    // The shift is cut to whole pixels; for vertical writing it moves the window sideways and must
    // be a whole number of bytes. A slope of 0.05 over 250 pixels gives 12, and 16 for vertical
    // writing.
    int offset_for(double slope, int distance) const {
        const int d = static_cast<int>(slope * distance);
        return s_.vertical ? nearest8(d) : d;
    }

    /// Measures against the window `distance` away along a slope.
    int stage(int x, int y, int distance, double along, const ShiftLimits& limits, double* slope) {
        const int d = offset_for(along, distance);
        int status;
        if (s_.vertical) {
            // Here the shift changes x, so the moved window is checked against the bytes of a line
            // before it is read.
            if (x - d < 0 || (x - d) / 8 + s_.byte_long_side > s_.im_w) return kOutsidePage;
            status = vset_proj(s_, x - d, y - distance, second_);
        } else {
            status = hset_proj(s_, x + distance, y - d, second_);
        }
        if (status != 0) return status;
        // The second window was moved by -d, and measure_skew is told so, because the shift it
        // finds is what remains on top of that.
        return measure_skew(s_, x, distance, -d, limits, first_, second_, slope, kTextRatio);
    }

    /// One sample. The position moves to that of the fitted window.
    bool measure(int* px, int* py, double* slope) {
        const int from = s_.vertical ? box_.y : box_.x;
        const int extent = s_.vertical ? area_.height : area_.width;
        // Fitting may move the window and change its sizes in s_, so the position is read back
        // afterwards and the later steps use the fitted sizes.
        int status = s_.vertical ? vset_base_proj(s_, px, py, first_, box_)
                                 : hset_base_proj(s_, px, py, first_, box_);
        const int x = *px, y = *py;
        if (status == kTooLittleInk)  // perhaps just a rule
            return trace_ruled_line(s_, first_, second_, x, y, from, extent, slope);
        if (status != 0) return false;

        status = s_.vertical ? vset_proj(s_, x, y - s_.delta_0, second_)
                             : hset_proj(s_, x + s_.delta_0, y, second_);
        if (status != 0) return false;
        double t0;
        ShiftLimits limits;
        // Besides the slope this yields the shift limits for the next stage and leaves the first
        // window's runs in left_plist, which trace_text_line needs below.
        status = get_skew_param(s_, x, first_, second_, &t0, &limits, kTextRatio);
        if (status != kAccepted && status != kAcceptedSmall) return false;

        double t1;
        status = stage(x, y, s_.delta_1, t0, limits, &t1);
        if (status == kAccepted || status == kAcceptedSmall) {
            double t2;
            // The longest distance is tried when the middle one showed a small shift. If it is not
            // fully accepted, the slope of the middle stage stands.
            if (status == kAcceptedSmall && stage(x, y, s_.delta_2, t1, limits, &t2) == kAccepted)
                t1 = t2;
            *slope = t1;
            return true;
        }

        // The near pair agreed but the distant one did not. Ink counts replace the profile in
        // first_ to find out whether a rule crosses the window; both tracers then fill first_
        // afresh.
        status = s_.vertical ? vset_histogram(s_, x, y, first_) : hset_histogram(s_, x, y, first_);
        if (status != 0) return false;
        // Horizontal windows are read in whole bytes, so a side of 90 pixels can hold at most 88
        // black ones in a row.
        const int width = s_.vertical ? s_.short_side_len : 8 * s_.byte_short_side;
        if (hist_to_proj(first_, s_.entries(), width, false) == 0)
            return trace_ruled_line(s_, first_, second_, x, y, from, extent, slope);
        return trace_text_line(s_, first_, second_, x, y, t0, from, extent, slope);
    }

    /// Queues positions around and along the lines of the candidates. Returns how many.
    int queue_neighbourhood() {
        queue_.reset();
        // Fitting or tracing may have left a smaller window, so the base size is restored to give
        // the same step whatever the last sample was.
        s_.long_side_len = s_.b_long_side_len;
        const int step = s_.long_side_len;
        const int left = box_.x, top = box_.y;
        const int right = box_.x + box_.width, bottom = box_.y + box_.height;  // one beyond
        int pushed = 0;
        // False means that the queue is full. The neighbour steps then end the whole search, while
        // a walk along a line just stops.
        const auto push = [&](int x, int y) {
            if (!queue_.push(x, y)) return false;
            pushed++;
            return true;
        };
        for (const SkewCandidate& c : candidates_) {
            const int x = c.x, y = c.y;
            // Fitting can carry a window out of the box, and such a candidate gets no neighbours.
            if (x < left || x >= right || y < top || y >= bottom) continue;

            const bool above = y - step >= top, below = y + step < bottom;
            if (above && !push(x, y - step)) return pushed;
            if (below && !push(x, y + step)) return pushed;
            // With the two positions above and below, this makes up to eight neighbours, one
            // window length apart.
            for (const int side : {x - step, x + step}) {
                if (side < left || side >= right) continue;
                if (!push(side, y)) return pushed;
                if (above && !push(side, y - step)) return pushed;
                if (below && !push(side, y + step)) return pushed;
            }

            // Further along the line, both ways.
            int s = static_cast<int>(step * c.slope);
            if (s_.vertical) {
                s = nearest8(s);
                // Starts two steps away, since the nearer positions are already queued. The walk
                // drifts to one side, so only that side of the box is tested: with s = -16 and
                // sign 1, x grows by 32 at first and is compared with right.
                const auto walk = [&](int sign) {
                    for (int dx = 2 * s, dy = 2 * step;; dx += s, dy += step) {
                        const int wx = x - sign * dx, wy = y - sign * dy;
                        const bool in_y = sign > 0 ? wy >= top : wy < bottom;
                        const bool in_x = (s < 0) == (sign > 0) ? wx < right : wx >= left;
                        if (!in_y || !in_x || !push(wx, wy)) return;
                    }
                };
                walk(1);
                walk(-1);
            } else {
                // A positive slope rises to the right, so y falls while x grows. Again just the
                // side towards which the walk drifts is tested.
                const auto walk = [&](int sign, int dx) {
                    for (int dy = 2 * s;; dx += step, dy += s) {
                        const int wx = x + sign * dx, wy = y - sign * dy;
                        const bool in_x = sign > 0 ? wx < right : wx >= left;
                        const bool in_y = (s < 0) == (sign > 0) ? wy < bottom : wy >= top;
                        if (!in_x || !in_y || !push(wx, wy)) return;
                    }
                };
                // The way to the right starts at a multiple of 8: a step of 350 gives 704 there
                // and 700 to the left.
                walk(1, nearest8(2 * step));
                walk(-1, 2 * step);
            }
        }
        return pushed;
    }

    Run& s_;
    const AreaRect& area_;
    const AreaRect& box_;
    Profile* first_;
    Profile* second_;
    CoordinateQueue queue_;
    std::vector<SkewCandidate> candidates_;
};

}  // namespace

int ocrSkewAngle(const Page& page, const AreaRect& area, bool vertical, double* slope, int* group,
                 double* spread) {
    *slope = 0.0;
    *group = 0;
    // Slope and group are already zero here, so an early return leaves defined results. The checks
    // come before Run, which scales its windows by these resolutions.
    if (page.data == nullptr || page.bytes_per_line < 1 || page.width < 1 || page.height < 1 ||
        page.x_resolution < 1 || page.y_resolution < 1 ||
        page.width > int64_t{8} * page.bytes_per_line || area.x < 0 || area.y < 0 ||
        area.width < 1 || area.height < 1)
        return kSkewBadRecord;
    Run s(page, vertical);

    const int left = area.x, top = area.y;
    const int right = area.x + area.width - 1, bottom = area.y + area.height - 1;
    if (right >= page.width || bottom >= page.height) return kSkewAreaOutside;

    // The box in which a first window may start, so that the later stages find room.
    AreaRect box;
    // For vertical writing the second windows lie above the first, so the box starts delta_1 below
    // the top; for horizontal writing they lie to the right, so it ends earlier there. No room is
    // reserved for delta_2, as the last stage may fail without losing the slope.
    if (vertical) {
        if (top + s.delta_1 + s.short_side_len - 1 > bottom ||
            left / 8 + s.byte_long_side - 1 > right / 8)
            return kSkewAreaTooSmall;
        box = {left, top + s.delta_1, right - s.long_side_len - left + 1, 0};
        box.height = bottom - s.short_side_len - box.y + 1;
    } else {
        if (right / 8 < (left + s.delta_1) / 8 + s.byte_short_side - 1 ||
            bottom < top + s.long_side_len - 1)
            return kSkewAreaTooSmall;
        box = {left, top, right - s.delta_1 - s.short_side_len - left + 1,
               bottom - s.long_side_len - top + 1};
    }
    const int64_t units = (int64_t{box.width} * 400 / page.x_resolution) *
                          (int64_t{box.height} * 400 / page.y_resolution) / kBoxUnit;
    // An area of 2000 x 2000 pixels at 400 dpi with horizontal writing leaves a box of 1662 x
    // 1650, which gives 10 units and thus 16 samples. The lower bound makes the budget zero at
    // worst.
    const int base = static_cast<int>(std::clamp<int64_t>(units, -kExtraSamples, kMaxSamples));

    // Windows grow while they are fitted, by less than half their length.
    const size_t entries = 2 * static_cast<size_t>(s.long_side_len) + 64;
    // One block holds both profiles, the second starting after the entries of the first. It is
    // freed on return, after the sampler is gone.
    const ByteBlock buffer = new_bytes(2 * entries * sizeof(Profile));
    if (!buffer) return kSkewNoMemory;
    Profile* first = reinterpret_cast<Profile*>(buffer.get());

    std::vector<SkewCandidate> candidates = Sampler(s, area, box, first, first + entries).run(base);
    *group = get_most_stable_skew(candidates, slope, spread);
    // A group of 0 means that no slope was agreed on.
    return *group == 0 ? kSkewUnstable : 0;
}

}  // namespace nuv::skew
