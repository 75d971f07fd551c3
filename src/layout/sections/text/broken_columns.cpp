// Joining the side-by-side pieces of one column.
//
// Where the lines of a paragraph have a wide word gap at the same place, the column grows in two
// pieces. They look like two columns with a gutter between them. Two things tell them apart:
// whether the lines of the pieces pair up, and what stands before and after the pair. Text that
// runs across the gap marks a break inside one column, unless the gap is wide for it.
//
// Both directions of writing share one description. In it lines "flow" down the page, or from right
// to left in vertical writing, where columns count backwards so that what comes later is always
// larger. "Along" a line is to the right, or down.
#include <algorithm>
#include <cstdlib>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

struct Span {
    int first, last;

    int length() const { return last - first + 1; }
    int middle() const { return (first + last) / 2; }
    bool meets(Span other) const { return first <= other.last && other.first <= last; }
    int gap(Span other) const { return axis_gap(first, last, other.first, other.last); }
};

/// One direction of writing, with the sizes that belong to its axes.
struct Writing {
    bool vertical;
    int page;  // the page's extent along the lines
    int inch;
    int point_along;  // the smallest size that counts along the lines, and across them
    int point_across;

    Span flow(const Rect& r) const { return vertical ? Span{-r.x1, -r.x0} : Span{r.y0, r.y1}; }
    Span along(const Rect& r) const { return vertical ? Span{r.y0, r.y1} : Span{r.x0, r.x1}; }
    int length(const Rect& r) const { return along(r).length(); }
    int thickness(const Rect& r) const { return flow(r).length(); }
    Direction direction() const { return vertical ? kVertical : kHorizontal; }
    Direction other_direction() const { return vertical ? kHorizontal : kVertical; }
    /// The rectangle with these extents.
    Rect rect(Span flow, Span along) const {
        const auto make = [](int x0, int x1, int y0, int y1) {
            return Rect{static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                        static_cast<int16_t>(y0), static_cast<int16_t>(y1)};
        };
        return vertical ? make(-flow.last, -flow.first, along.first, along.last)
                        : make(along.first, along.last, flow.first, flow.last);
    }
};

Writing writing_of(int direction) {
    const Settings& s = settings;
    if (direction == kVertical)
        return {true, s.IMAGE_HEIGHT, s.MAXFONT_VRI, s.VSPOINTI, s.HSPOINTI};
    return {false, s.IMAGE_WIDTH, s.MAXFONT_HRI, s.HSPOINTI, s.VSPOINTI};
}

// ---- do the lines of two pieces pair up?

class LinePairs {
  public:
    LinePairs(const SectionBlock* a, const SectionBlock* b, const Writing& w)
        : a_(a), b_(b), w_(w), low_((settings.C_SIZE + w.point_across) / 2) {
        const int first_a = w.flow(*a).first, first_b = w.flow(*b).first;
        const bool a_first = w.vertical ? first_a < first_b : first_a <= first_b;
        p_ = (a_first ? a : b)->line_head;
        q_ = (a_first ? b : a)->line_head;
    }

    bool align() {
        if (!find_level_pair()) return false;
        while (p_ != nullptr && q_ != nullptr)
            if (!step()) return false;
        return !two_columns();
    }

  private:
    /// Leads to the first line of the earlier section that is level with the other's first.
    bool find_level_pair() {
        for (; p_ != nullptr && q_ != nullptr; p_ = p_->next) {
            const Span p = w_.flow(*p_), q = w_.flow(*q_);
            if (p.meets(q) && q.first <= p.middle()) return true;
            if (q.first <= p.last && q.first <= p.middle()) return false;
        }
        return true;
    }

    /// An accent or a mark, which needs no partner.
    bool slight(const TextLine* line) const {
        return w_.thickness(*line) < low_ && w_.length(*line) < settings.C_SIZE15;
    }

    /// Goes past a pair or a single line; false where the lines don't fit.
    bool step() {
        constexpr int kMostly = 8000;
        const Span p = w_.flow(*p_), q = w_.flow(*q_);
        if (p.last < q.first && slight(p_)) {
            p_ = p_->next;
            return true;
        }
        if (q.last < p.first && slight(q_)) {
            q_ = q_->next;
            return true;
        }
        int other;
        const int shared = max_overlap(p.first, p.last, q.first, q.last, &other);
        const bool same_edges = std::abs(p.first - q.first) <= w_.point_across &&
                                std::abs(p.last - q.last) <= w_.point_across;
        if (shared > kMostly || same_edges) {
            pairs_++;
            close_pairs_ += pair_distance() <= settings.C_SIZE15;
            p_ = p_->next;
            q_ = q_->next;
            return true;
        }
        return shared > 0 && !w_.vertical && pass_half_level_line(p, q);
    }

    /// In horizontal writing a line may start late where the next one starts level with its end.
    bool pass_half_level_line(Span p, Span q) {
        const int character = settings.C_SIZE;
        if (w_.along(*a_).gap(w_.along(*b_)) >= w_.point_along || p.length() < character ||
            q.length() < character)
            return false;
        if (p.first > q.first) {
            if (p.first < q.last) return false;
            q_ = q_->next;
            return true;
        }
        if (q.first <= p.first || q.first < p.last) return false;
        p_ = p_->next;
        return true;
    }

    /// Between the starts of two horizontal lines, but between the ends of vertical ones.
    int pair_distance() const {
        const Span p = w_.along(*p_), q = w_.along(*q_);
        if (w_.vertical) return p.gap(q);
        if (q.first >= p.first) return q.first - p.first;
        return q.last > p.first ? 0 : p.first - q.last;
    }

    /// Two wide pieces of similar width whose lines mostly start at different places.
    bool two_columns() const {
        constexpr int kSimilar = 16;
        const int a = w_.length(*a_), b = w_.length(*b_);
        return pairs_ > 3 && close_pairs_ < pairs_ / 2 && a + b > w_.page / 2 &&
               size_diff_long(a, b) < kSimilar;
    }

    const SectionBlock *a_, *b_;
    const Writing& w_;
    const int low_;
    const TextLine *p_, *q_;
    int pairs_ = 0, close_pairs_ = 0;
};

/// The smallest gap between lines; 0 for a single one.
int line_gap(const SectionBlock* section, const Writing& w) {
    if (section->line_head == section->line_tail) return 0;
    int smallest = w.thickness(*section);
    for (const TextLine* line = section->line_head; line->next != nullptr; line = line->next)
        smallest = std::min(smallest, w.flow(*line).gap(w.flow(*line->next)));
    return smallest;
}

// ---- one piece, its partner, and what stands around them

class BrokenColumns {
  public:
    BrokenColumns(SectionBlock* container, int direction)
        : container_(container),
          w_(writing_of(direction)),
          sections_(container->text_head,
                    [](const SectionBlock* s) { return (s->kind & kTitleBit) == 0; }) {
        if (w_.vertical)
            sort_x_sec(sections_.begin(), sections_.count());
        else
            sort_y_sec(sections_.begin(), sections_.count());
    }

    void join() {
        for (SectionBlock** entry = sections_.begin(); entry != sections_.end();) {
            t_ = *entry;
            if (t_ == nullptr || t_->dir != w_.direction() || !find_partner() || !same_column()) {
                entry++;
                continue;
            }
            // The earlier one stays, and may have more partners.
            SectionBlock** partner = std::find(sections_.begin(), sections_.end(), p_);
            if (entry < partner) {
                combine_section(t_, p_, container_);
                *partner = nullptr;
            } else {
                combine_section(p_, t_, container_);
                *entry = nullptr;
            }
        }
    }

  private:
    bool candidate(const SectionBlock* s) const {
        return s != nullptr && s != t_ && s->dir != w_.other_direction();
    }

    /// Finds the nearest piece beside the section, and the nearest text before and after it.
    bool find_partner() {
        p_ = before_ = after_ = nullptr;
        gap_ = w_.vertical ? container_->height : container_->width;
        int flow_gap = w_.vertical ? container_->width : container_->height;
        const Span flow = w_.flow(*t_), along = w_.along(*t_);
        for (SectionBlock* x : sections_) {
            if (!candidate(x)) continue;
            const Span x_flow = w_.flow(*x), x_along = w_.along(*x);
            if (after_ != nullptr && x_flow.first > w_.flow(*after_).last &&
                x_flow.first > flow.last)
                break;
            if (x_flow.meets(flow)) {
                const int gap = x_along.gap(along);
                if (gap >= gap_ || touch_other_sec2(t_, x, container_) != nullptr) continue;
                p_ = x;
                gap_ = gap;
            } else if (x_along.meets(along)) {
                SectionBlock*& neighbour = x_flow.first > flow.last ? after_ : before_;
                const int gap = x_flow.gap(flow);
                if (neighbour != nullptr && gap >= flow_gap) continue;
                neighbour = x;
                flow_gap = gap;
            }
        }
        int real;
        return p_ != nullptr && line_align(t_, p_) &&
               (touch_other_ntsec(t_, p_, container_, &real) == nullptr || !real);
    }

    bool same_column() {
        if (settings.COLUMN_STYLE == kSingleColumn) return true;
        combine_rect(*t_, *p_, &whole_);
        lines_t_ = line_of(t_);
        lines_p_ = line_of(p_);
        if (before_ != nullptr && separated(*before_, whole_)) before_ = nullptr;
        if (after_ != nullptr && separated(whole_, *after_)) after_ = nullptr;
        if (before_ == nullptr && after_ == nullptr) return same_column_alone();

        const SectionBlock* n = reference();
        const Span reach = w_.along(*n), gutter = this->gutter();
        if (reach.first > gutter.last || reach.last < gutter.first)
            return difference() > 20 && longer() > w_.page / 2 && gap_ <= settings.C_SIZE2;
        const int distance = w_.flow(*n).gap(w_.flow(whole_));
        const int tall = 3 * settings.C_SIZE2;
        if (distance > settings.C_SIZE2 && w_.thickness(*t_) > tall && w_.thickness(*p_) > tall)
            return false;
        if (reach.length() <= w_.page / 2) return same_column_by_short(n, distance);
        return gutter_in_middle() ? same_column_over_middle() : same_column_by_long();
    }

    // Measures of the pair.

    /// From the end of the one to the start of the other; the order is kept where they overlap.
    Span gutter() const {
        const Span t = w_.along(*t_), p = w_.along(*p_);
        return {std::min(t.last, p.last), std::max(t.first, p.first)};
    }
    bool gutter_in_middle() const {
        return gutter().first <= w_.page / 2 && w_.page / 2 <= gutter().last;
    }
    int longer() const { return std::max(w_.length(*t_), w_.length(*p_)); }
    int shorter() const { return std::min(w_.length(*t_), w_.length(*p_)); }
    /// Ten times the ratio of their lengths.
    int difference() const { return size_diff_long(w_.length(*t_), w_.length(*p_)); }
    int most_lines() const { return std::max(lines_t_, lines_p_); }
    bool both_single() const { return lines_t_ == 1 && lines_p_ == 1; }

    /// Whether something stands between the pair and the text before or after it.
    bool separated(const Rect& earlier, const Rect& later) const {
        const Span a = w_.along(earlier), b = w_.along(later);
        const Rect band = w_.rect({w_.flow(earlier).last, w_.flow(later).first},
                                  {std::max(a.first, b.first), std::min(a.last, b.last)});
        for (const SectionBlock* n = container_->nt_head; n != nullptr; n = n->next)
            if (if_bs_rect_overlap(*n, band) &&
                (!(n->kind & (kPicture | kHalftone)) || area_interfere(band, n)))
                return true;
        return false;
    }

    /// With nothing before or after, only what is close is one column.
    bool same_column_alone() const {
        const Settings& s = settings;
        if (difference() >= 21 && longer() > w_.page / 2 && gap_ < s.C_SIZE4 && most_lines() <= 2)
            return true;
        if (both_single() && gap_ <= s.C_SIZE2) return true;
        if (w_.vertical) return false;
        // A last line that ends before the second piece begins.
        const bool short_end = (t_->x0 < p_->x0 && lines_t_ == 2 && lines_p_ == 1) ||
                               (p_->x0 < t_->x0 && lines_t_ == 1 && lines_p_ == 2);
        return short_end && gap_ < s.C_SIZE15 && 2 * container_->width / 3 < p_->width + t_->width;
    }

    /// Which of the texts before and after tells about the gap. Widths count in both directions.
    const SectionBlock* reference() const {
        if (before_ == nullptr || after_ == nullptr) return before_ ? before_ : after_;
        if (before_->width >= after_->width) return before_;
        if (w_.vertical) return after_;
        const Span gutter = this->gutter();
        const auto spans = [&](const SectionBlock* s) {
            return s->x0 < gutter.first && s->x1 > gutter.last;
        };
        const bool take_after = !spans(before_) || !spans(after_) ||
                                after_->width - before_->width >= settings.C_SIZE4 ||
                                after_->height <= 2 * before_->height;
        return take_after ? after_ : before_;
    }

    /// The text before or after is long, and the gap not in the middle of the page.
    bool same_column_by_long() const {
        const Settings& s = settings;
        const int difference = this->difference();
        if (difference >= 16 &&
            (gap_ <= s.C_SIZE2 || (gap_ < w_.inch && difference > 100 && shorter() < s.C_SIZE15) ||
             (both_single() && gap_ < s.C_SIZE4)))
            return true;
        const int tall = (s.C_SIZE15 + s.C_SIZE2) * 3 / 2;
        const bool dense = std::max(line_gap(t_, w_), line_gap(p_, w_)) <= w_.point_across &&
                           std::max(w_.thickness(*t_), w_.thickness(*p_)) > tall;
        return most_lines() >= 4 || dense ? gap_ <= s.C_SIZE / 2 : gap_ < s.C_SIZE2;
    }

    /// A gap in the middle of the page is likely a gutter.
    bool same_column_over_middle() const {
        const Settings& s = settings;
        if (most_lines() <= 2) {
            if (most_lines() == 1 || (w_.vertical && most_lines() < 1)) return gap_ <= s.C_SIZE2;
            return w_.vertical ? gap_ <= s.C_SIZE15 : gap_ < s.C_SIZE15;
        }
        if (gap_ >= w_.inch) return false;
        if (lines_t_ == 1 && lines_p_ > 2) return level_with_inner_lines(t_, p_);
        return lines_t_ == 3 && lines_p_ == 1 && level_with_inner_lines(p_, t_);
    }
    bool level_with_inner_lines(const SectionBlock* single, const SectionBlock* text) const {
        const Span level = w_.flow(*single);
        return level.first <= w_.flow(*text->line_tail->prev).last &&
               w_.flow(*text->line_head->next).first <= level.last;
    }

    /// The text before or after is no longer than half the page.
    bool same_column_by_short(const SectionBlock* n, int distance) {
        const Settings& s = settings;
        const int difference = this->difference();
        const Span both = w_.along(whole_);
        if (both.last - both.first > w_.page / 2 && !gutter_in_middle() && gap_ < w_.inch &&
            difference > 100 && shorter() < s.C_SIZE2)
            return true;
        const int many = w_.vertical ? 4 : 5;
        if ((most_lines() < many || gap_ <= 2 * s.C_SIZE / 3) &&
            (distance < s.C_SIZE4 || difference > 19))
            return gap_ < s.C_SIZE2 || (both_single() && gap_ < s.C_SIZE4);

        if (lines_t_ != 1 && lines_p_ != 1) return false;
        const SectionBlock *single = lines_t_ == 1 ? t_ : p_, *text = single == t_ ? p_ : t_;
        const bool doubtful =
            difference < 20 || (gap_ > s.C_SIZE2 && w_.length(*single) >= s.C_SIZE4);
        return !doubtful || another_single_line(text, n);
    }
    /// Whether one more single line stands beside the text, in line with the neighbour.
    bool another_single_line(const SectionBlock* text, const SectionBlock* n) {
        const Span level = w_.flow(*text);
        for (const SectionBlock* s : sections_) {
            if (!candidate(s) || s == p_ || w_.flow(*s).last < level.first) continue;
            if (w_.flow(*s).first > level.last) break;
            if (line_of(s) == 1 && w_.along(*s).meets(w_.along(*n))) return true;
        }
        return false;
    }

    SectionBlock* container_;
    const Writing w_;
    SectionArray sections_;

    SectionBlock *t_ = nullptr, *p_ = nullptr;           // the piece and its partner
    SectionBlock *before_ = nullptr, *after_ = nullptr;  // the text before and after them
    int gap_ = 0;                                        // between the two
    int lines_t_ = 0, lines_p_ = 0;
    Rect whole_{};
};

}  // namespace

int line_align(SectionBlock* a, SectionBlock* b) {
    if (a->dir != b->dir || a->dir == kUndecided) return 1;
    for (SectionBlock* s : {a, b})
        s->dir == kVertical ? vline_rearrange(s) : hline_rearrange(s);
    const Writing writing = writing_of(a->dir);
    return LinePairs(a, b, writing).align();
}

void combine_broken_sec(SectionBlock* container) {
    for (const int direction : {kHorizontal, kVertical})
        BrokenColumns(container, direction).join();
}

}  // namespace nuv::layout
