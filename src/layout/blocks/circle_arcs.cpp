// Arcs of circles in the outlines of blocks.
//
// Each side of an outline is read as a profile: one coordinate for each row or column. Jumps cut it
// to smooth pieces. Where the slope of a piece keeps turning the same way, a circle is laid through
// its two ends and the point between them that is as far from one as from the other.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "layout/blocks/circles.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/whites.h"

namespace nuv::layout {
namespace {

constexpr int kSlopeSpan = 8;  // samples that a slope is measured over
constexpr int kShortestPiece = 16;

/// The arcs of one outline. A sample that the profile breaks off at is stored negated.
class ArcSearch {
  public:
    /// The caller fills in the profile and then searches it.
    int16_t* profile() { return profile_; }
    void search(int samples, Side side) {
        side_ = side;
        mark_breaks(samples - 1);
        for (int i = 0, begin = 0; i < samples; i++) {
            if (profile_[i] >= 0) continue;
            if (i - begin > kShortestPiece) {
                profile_[i] = static_cast<int16_t>(-profile_[i]);
                measure_slopes(begin, i);
                find_bends(begin, i);
            }
            begin = i + 1;
        }
    }

    int take(RectBlock* block, int* best_score) {
        return count_ > 0 ? take_circles(block, arcs_, count_, best_score) : 0;
    }

  private:
    void flip(int i) { profile_[i] = static_cast<int16_t>(-profile_[i]); }

    /// Flags the samples before jumps and evens out spikes of one sample.
    void mark_breaks(int last) {
        constexpr int kSmooth = 3;
        int16_t* p = profile_;
        int jump = 0;
        for (int i = 0; i < last; i++) {
            const int step = p[i + 1] - p[i];
            if (std::abs(step) <= kSmooth) {
                jump = 0;
            } else if ((step > 0 && jump < 0) || (step < 0 && jump > 0)) {
                flip(i - 1);
                p[i] = static_cast<int16_t>((p[i - 1] + p[i + 1]) / 2);
                jump = p[i + 1] - p[i];
            } else {
                flip(i);
                jump = step;
            }
        }
        flip(last);
    }

    /// Slopes rise where the outline is bent outwards.
    void measure_slopes(int first, int last) {
        const int inwards = -outwards(side_);
        for (int i = first; i <= last - kSlopeSpan; i++)
            slopes_[i] = static_cast<int16_t>(inwards * (profile_[i + kSlopeSpan] - profile_[i]));
    }

    /// Finds the runs of slopes that rise steadily, with a few samples of tolerance.
    void find_bends(int first, int last) {
        const auto end_run = [this](int begin, int end) {
            if (end - begin > kSlopeSpan) fit_run(begin, end - 1);
        };
        constexpr int kMostStrays = 2, kLargestStray = 2;
        int begin = first, strays = 0, slope = slopes_[first], i = first;
        for (; i <= last - kSlopeSpan; i++) {
            const int change = slopes_[i] - slope;
            if (change != 0 && change != 1) {
                if (std::abs(change) <= kLargestStray && strays <= kMostStrays) {
                    strays++;
                    continue;
                }
                end_run(begin, i);
                begin = i;
            }
            slope = slopes_[i];
            strays = 0;
        }
        end_run(begin, i);
    }

    /// Whether the slope rises in each third of a run.
    bool bent_throughout(int a, int e) const {
        constexpr int kRise = 2;
        const int third = a + (e - a + 1) / 3, two_thirds = a + (2 * (e - a) + 2) / 3;
        return slopes_[third] - slopes_[a] >= kRise &&
               slopes_[two_thirds] - slopes_[third] >= kRise &&
               slopes_[e] - slopes_[two_thirds] >= kRise;
    }

    /// Fits a run of slopes with two overlapping arcs if it is long, else with one.
    void fit_run(int a, int e) {
        constexpr int kLeastBend = 20, kLong = 24;  // percent of a pixel for each sample
        if (100 * (slopes_[e] - slopes_[a]) / (e - a) < kLeastBend && !bent_throughout(a, e))
            return;
        const int length = e - a + 1 + kSlopeSpan;
        if (length > kLong && count_ + 1 < kMostArcs &&
            fit(a + 3, a + 2 * length / 3, &arcs_[count_]) &&
            fit(a + length / 3, e + 5, &arcs_[count_ + 1])) {
            count_ += 2;
            return;
        }
        if (count_ < kMostArcs && fit(a + 1, e + 7, &arcs_[count_])) count_++;
    }

    /// Where the line y = offset + slope * x crosses the profile between the samples m - 1 and m.
    Point crossing(int m, double slope, double offset) const {
        const int before = profile_[m - 1], at = profile_[m];
        const Point on_line = {static_cast<double>(at), slope * at + offset};
        if (at == before) return on_line;
        const double steepness = 1.0 / (at - before);
        const double base = (at * (m - 1.0) - before * double(m)) * steepness;
        if (slope == steepness) return on_line;
        return {(base - offset) / (slope - steepness),
                (slope * base - offset * steepness) / (slope - steepness)};
    }

    /// The point of the profile, between two others, on the bisector of their chord.
    Point middle(int s, int e, double slope, double offset) const {
        const auto beyond = [&](int m) { return m - (offset + slope * profile_[m]); };
        const int start = (s + e) / 2;
        const Point first = {static_cast<double>(profile_[start]), static_cast<double>(start)};
        const double side = beyond(start);
        if (side == 0) return first;
        const int step = side < 0 ? 1 : -1;
        for (int m = start + step; m >= s && m <= e; m += step) {
            const double now = beyond(m);
            if (now == 0) return {static_cast<double>(profile_[m]), static_cast<double>(m)};
            if ((now > 0) != (side > 0)) return crossing(step > 0 ? m : m + 1, slope, offset);
        }
        return first;
    }

    bool fit(int s, int e, Arc* arc) const {
        const int from = profile_[s], to = profile_[e];
        const Point chord = {(from + to) / 2.0, (s + e) / 2.0};
        const double slope = double(from - to) / (e - s);
        const double offset = chord.y - slope * chord.x;
        const Point mid = middle(s, e, slope, offset);
        const auto square = [](double dx, double dy) { return dx * dx + dy * dy; };
        const double to_end = square(mid.x - to, mid.y - e);
        const double to_chord = square(mid.x - chord.x, mid.y - chord.y);
        if (to_chord == 0) return false;  // straight

        constexpr double kFlattest = 3.0, kLargest = 200.0;
        const double radius = to_end / (2 * std::sqrt(to_chord));
        if (radius > kFlattest * (e - s) || radius > kLargest) return false;
        const double x = (chord.x - mid.x) * to_end / (2 * to_chord) + mid.x;
        *arc = {{x, offset + slope * x},
                mid,
                {static_cast<double>(from), static_cast<double>(s)},
                {static_cast<double>(to), static_cast<double>(e)},
                slope,
                offset,
                radius,
                side_};
        return true;
    }

    int16_t* const profile_ = settings.pub_list1;
    int16_t* const slopes_ = settings.pub_list2;
    Side side_ = kLeftSide;
    Arc arcs_[kMostArcs];
    int count_ = 0;
};

/// Whether the outline of a block may show circles of its own.
bool worth_searching(const RectBlock* b) {
    const Settings& s = settings;
    const bool large = b->width > s.MAXFONT_HRI || b->height > s.MAXFONT_VRI;
    if (b->flags & kStreamTableMade) {
        if (b->kind == kTable || b->kind == kFrame) return false;
        if (b->kind == kPicture && (large || b->width < s.HSFONT2 || b->height < s.VSFONT2))
            return false;
    }
    if ((b->kind == kFrame && large) || b->runs == nullptr) return false;
    return (b->flags & kOutlineStored) ||
           (b->width > s.MAXFONT_HRI / 4 && b->height > s.MAXFONT_VRI / 4);
}

/// The circles in the outline of a block.
int curvature(RectBlock* block, int* best_score) {
    if (!worth_searching(block)) return 0;
    ArcSearch arcs;
    int16_t* profile = arcs.profile();
    const int height = block->height, width = block->width;
    const auto each_row = [&](auto visit) {
        for (int i = 0; i < height; i++)
            visit(i, row_at(block, block->y0 + i));
    };
    each_row([&](int i, const RowRecord* row) { profile[i] = row ? row->pairs()[0].start : 0; });
    arcs.search(height, kLeftSide);
    each_row([&](int i, const RowRecord* row) {
        profile[i] = row ? row->pairs()[row->count - 1].end : 0;
    });
    arcs.search(height, kRightSide);

    const auto enter_columns = [&](int y) {
        const RowRecord* row = row_at(block, y);
        for (int r = 0; row != nullptr && r < row->count; r++)
            std::fill(profile + row->pairs()[r].start - block->x0,
                      profile + row->pairs()[r].end - block->x0 + 1, static_cast<int16_t>(y));
    };
    std::fill_n(profile, width, int16_t{0});
    for (int y = block->y1; y >= block->y0; y--)
        enter_columns(y);
    arcs.search(width, kUpperSide);
    std::fill_n(profile, width, int16_t{0});
    for (int y = block->y0; y <= block->y1; y++)
        enter_columns(y);
    arcs.search(width, kLowerSide);
    return arcs.take(block, best_score);
}

/// The circles in the ink around one white area.
void w_curvature(const WhiteArea* white, RectBlock* block) {
    if (white->runs == nullptr || white->y0 < block->y0 || white->y1 > block->y1) return;
    ArcSearch arcs;
    const auto search = [&](Side side, auto ink_beside) {
        std::fill_n(arcs.profile(), block->height, int16_t{0});
        for (int y = white->y0; y <= white->y1; y++) {
            const RowRecord* row = white->runs[y - white->y0];
            if (row != nullptr && row->count > 0)
                arcs.profile()[y - block->y0] = static_cast<int16_t>(ink_beside(row));
        }
        arcs.search(block->height, side);
    };
    search(kLeftSide, [](const RowRecord* row) { return row->pairs()[row->count - 1].end + 1; });
    search(kRightSide, [](const RowRecord* row) { return row->pairs()[0].start - 1; });
    int best_score;
    arcs.take(block, &best_score);
}

void curvature_by_white(RectBlock* block) {
    const auto huge = [&](const WhiteArea* w) {
        return saved_width(w) >= block->width / 4 && saved_height(w) >= block->height / 4;
    };
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        if (block->flags & kFrameInTable)
            w_curvature(w, block);
        else if (huge(w))
            each_outline(w, [&](const WhiteArea* part) { w_curvature(part, block); });
    }
}

}  // namespace

void pick_circular_pattern(RectBlock* root) {
    for (RectBlock* c = root->text_head; c != nullptr; c = c->next) {
        if (c->flags & kCircle) continue;
        int score = 0;
        curvature(c, &score);
        pick_circular_pattern(c);
    }
    constexpr int kGood = 200;
    for (RectBlock* c = root->nt_head; c != nullptr; c = c->next) {
        if (c->flags & kCircle) continue;
        int score = 0;
        const int found = curvature(c, &score);
        if ((c->flags & kFrameInTable) || (c->kind == kTable && (found < 1 || score < kGood)))
            curvature_by_white(c);
        pick_circular_pattern(c);
    }
}

}  // namespace nuv::layout
