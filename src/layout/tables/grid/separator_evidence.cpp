// Whether the page shows a ruled line along a boundary of the grid.
//
// The black pixels of a narrow window along the boundary are summed up across it. A rule is a peak
// that covers a good part of the length and is narrow; its two edges must then lie close together,
// and near the boundary. Where dotted lines run along, gaps between dots count less.
#include <algorithm>
#include <cstdlib>

#include "layout/nodes/profile.h"
#include "layout/tables/grid/grid.h"
#include "layout/trace/mapprobe.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

struct Range {
    int first, last;
    int length() const { return last - first + 1; }
    bool empty() const { return last < first; }
};

Profile profile_over(Range range) {
    return {range.first, range.last};
}
/// The position of the largest entry, from one end to the other; the first one met wins.
int find_peak(const Profile& profile, int from, int to) {
    const int step = from <= to ? 1 : -1;
    int best = from;
    for (int i = from; i != to + step; i += step)
        if (profile[i] > profile[best]) best = i;
    return best;
}
/// The same from the middle of a window outwards, the lower side first. The weights, in eighths,
/// are those of the distance; null: all count alike.
int find_central_peak(const Profile& profile, Range window, const uint16_t* weights) {
    const int middle = (window.first + window.last) / 2;
    int best = middle, most = 0;
    const auto look = [&](int i, int distance) {
        if (i < window.first || i > window.last) return;
        const int value = weights ? weights[distance] * profile[i] / 8 : profile[i];
        if (value <= most) return;
        most = value;
        best = i;
    };
    look(middle, 0);
    for (int d = 1; d <= window.length(); d++) {
        look(middle - d, d);
        look(middle + d, d);
    }
    return best;
}
/// The entries around a peak that are not below the threshold. Those at the ends always count.
Range peak_range(const Profile& profile, int peak, int threshold) {
    const int first = profile.first(), last = profile.last();
    Range r = {peak, peak};
    while (r.first > first && (r.first - 1 == first || profile[r.first - 1] >= threshold))
        r.first--;
    while (r.last < last && (r.last + 1 == last || profile[r.last + 1] >= threshold))
        r.last++;
    return r;
}

/// What the page shows at one stretch of a boundary.
class SeparatorEvidence {
  public:
    SeparatorEvidence(const TableFormContext& form, const BoundaryList& lines, int idx, int from,
                      int to, int dotted)
        : form_(form),
          lines_(lines),
          along_(form.crossing(lines)),
          idx_(idx),
          dotted_(dotted),
          middle_((along_.pos[from - 1] + along_.pos[to]) / 2),
          position_(lines.on_map(idx, middle_)),
          run_{std::max(along_.on_map(from - 1, position_), 0),
               std::min(along_.on_map(to, position_), page_end(along_))},
          length_(run_.length()),
          gap_(lines.gap_width[idx] < 3 ? 2 : lines.gap_width[idx]),
          drift_(std::abs(drift(along_.extent()))),
          shift_(drift(along_.pos[(from + to) / 2] - along_.pos[0] + 1)),
          error_(std::max({length_ / 100, std::abs(drift(length_)), int{lines.slant.slope != 0}})) {
    }

    uint16_t evidence() {
        const Range outer = outer_window();
        if (run_.empty()) return 0;
        constexpr int kReach = 19;  // the last distance with a weight
        const int reach = (drift_ + lines_.point() + error_) / 2 + gap_;
        Range window = {std::max(position_ - std::min(reach - shift_, kReach), outer.first),
                        std::min(position_ + std::min(reach + shift_, kReach), outer.last)};
        if (window.empty()) return 0;
        const Range wide = {std::max(window.first - 2 * gap_, outer.first),
                            std::min(window.last + 2 * gap_, outer.last)};

        Profile ink = profile_over(wide);
        for (int p = wide.first; p <= wide.last; p++)
            ink[p] = ink_at(p);
        const bool plain = length_ > along_.short_limit && dotted_ == 0;
        const int peak = find_central_peak(ink, window, plain ? nullptr : lines_.filter);
        const int height = ink[peak];
        const Range line = peak_range(ink, peak, height / 2);

        const bool text_like = error_ == 0 && length_ < 2 * along_.short_limit &&
                               line.length() > 2 * gap_ && height * 100 <= 80 * length_;
        if (text_like) return 0;
        const int margin = (error_ + gap_ + 1) / 2;
        const bool matches =
            dotted_ != 0 && dotted_line_runs({line.first - margin, line.last + margin});
        if (height * 100 <= (matches && is_long() ? 10 : 30) * length_) return 0;

        if (height * 100 > 80 * length_ || matches) {
            window = {std::max(line.first - margin, wide.first),
                      std::min(line.last + margin, wide.last)};
        } else {
            const int half = (window.length() + 1) / 2;
            if (peak - half < window.first) window.first = std::max(peak - half, wide.first);
            if (peak + half > window.last) window.last = std::min(peak + half, wide.last);
        }
        return window.empty() ? 0 : judge_edges(window, ink, matches);
    }

  private:
    /// How far the boundary moves over a length.
    int drift(int length) const { return static_cast<int>(int64_t{lines_.skew} * length / 10000); }
    bool is_long() const { return length_ > 4 * along_.short_limit; }

    static int page_end(const BoundaryList& list) {
        return (list.columns ? settings.IMAGE_WIDTH : settings.IMAGE_HEIGHT) - 1;
    }

    /// Up to the middle between this boundary and its neighbours.
    Range outer_window() const {
        const int font = lines_.font05();
        const int before =
            idx_ >= 1 ? (lines_.on_map(idx_ - 1, middle_) + position_) / 2 : position_ - font;
        const int after = idx_ < lines_.last() ? (lines_.on_map(idx_ + 1, middle_) + position_) / 2
                                               : position_ + font;
        return {std::max(before, 0), std::min(after, page_end(lines_))};
    }

    /// Black pixels at a position across, which is that in the middle of a turned boundary. The
    /// run's last pixel doesn't count.
    int ink_at(int p) const {
        if (lines_.slant.slope != 0) {
            int count = 0;
            for (int t = run_.first; t < run_.last; t++)
                count += is_black(p, t);
            return count;
        }
        return lines_.columns ? count_black_in_column(form_.map, p, run_.first, run_.last - 1)
                              : count_black_in_row(form_.map, p, run_.first, run_.last - 1);
    }
    bool is_black(int p, int t) const {
        if (lines_.slant.slope != 0) {
            p += lines_.on_map(idx_, t) - position_;
            if (p < 0 || p > page_end(lines_)) return false;
        }
        return black(lines_.columns ? form_.map[t][p] : form_.map[p][t]);
    }

    /// Counts the changes from white to black (side -1) or from black to white (side 1) across the
    /// boundary, by position across and along. The window's ends get none.
    void count_edges(Range window, int side, Profile& across, Profile& along) const {
        across.clear();
        for (int p = window.first + 1; p < window.last; p++)
            for (int t = run_.first; t <= run_.last; t++)
                if (!is_black(p + side, t) && (is_black(p, t) || is_black(p - side, t))) {
                    across[p]++;
                    along[t]++;
                }
    }

    /// Whether the table's dotted lines within the range cover enough of the run.
    bool dotted_line_runs(Range range) const {
        int covered = 0;
        for (const LineGap* gap = form_.table->gap_head; gap != nullptr; gap = gap->next) {
            if (!is_dotted_line(gap, lines_.columns) || range.first > gap->*lines_.across().last ||
                gap->*lines_.across().first > range.last)
                continue;
            covered += std::max(std::min<int>(lines_.end(*gap), run_.last) -
                                    std::max<int>(lines_.start(*gap), run_.first),
                                0);
        }
        const int percent = length_ > along_.short_limit ? 50 : 35;
        return covered > 0 && int64_t{covered} * 100 > int64_t{length_} * percent;
    }

    /// Judges the line by its two edges.
    uint16_t judge_edges(Range window, Profile& edges, bool matches) const {
        Profile along = profile_over(run_);
        count_edges(window, -1, edges, along);
        const int left = find_peak(edges, window.first, window.last), left_height = edges[left];
        count_edges(window, 1, edges, along);
        const int right = find_peak(edges, window.last, window.first), right_height = edges[right];

        const int used = static_cast<int>(
            std::count_if(along.begin(), along.end(), [](int n) { return n > 0; }));
        const int fill = used * 100 / length_;
        const int top = std::max(left_height, right_height) * 100 / length_;
        const int bottom = std::min(left_height, right_height) * 100 / length_;

        const int around = drift_ + gap_ + error_;
        bool crossed = right < left || right - left - 1 > error_ + gap_;
        bool off = right < position_ - around || left > position_ + around;
        if (!crossed && !off && !matches) {
            constexpr int kFaint = 24;
            crossed = drift_ == 0 && is_long() && bottom <= kFaint;
            if (!crossed)
                off = (idx_ == 0 && left < form_.table->*lines_.across().first) ||
                      (idx_ == lines_.last() && right > form_.table->*lines_.across().last);
        }

        int word = (top > 39) + (top > 65) + (top > 79);
        if (!crossed && !off) word |= kInkAligned;
        if (fill > 94) word |= kInkSolid;
        if (length_ < along_.short_limit) word |= kShortRun;
        if (fill > 69 && is_long()) word |= kInkFilled;
        if (error_ == 0) {
            const int near = std::max(gap_, drift_);
            if (right < position_ + shift_ - near || left > position_ + shift_ + near)
                word |= kInkOffset;
        }
        const bool strong = top > 39 || bottom > 32 || (is_long() && bottom > 19);
        if ((word & kInkAligned) && strong &&
            (matches || (dotted_ > 0 && dotted_line_runs({left, right}))))
            word |= kDotMatch;
        return static_cast<uint16_t>(word);
    }

    const TableFormContext& form_;
    const BoundaryList &lines_, &along_;
    int idx_, dotted_;
    int middle_;    // of the run
    int position_;  // of the boundary there
    Range run_;
    int length_, gap_;
    int drift_;  // of the boundary over the whole table
    int shift_;  // of its middle from the table's start to that of the run
    int error_;  // what the line may stray within the run
};

}  // namespace

uint16_t pimg_exist_sep2(const TableFormContext& form, const BoundaryList& lines, int idx, int from,
                         int to, int dotted) {
    return SeparatorEvidence(form, lines, idx, from, to, dotted).evidence();
}

}  // namespace nuv::layout
