// Finding the columns of text.
//
// The sections of one writing direction are read in order. Pictures, rules and other non-text cut
// them into groups; each group's sections, laid on top of one another, make a profile whose valleys
// part its columns. Text that lies on a picture is taken by itself first. What belongs together
// within a column is then merged.
//
// Vertical writing, whose lines follow from right to left, goes the same way: positions are
// measured with their sign turned, so that what is read later always lies at a larger one.
#include <algorithm>
#include <cstdlib>

#include "layout/nodes/profile.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

bool is_text(const SectionBlock* section) {
    return section->kind == kText;
}

/// How far a section reaches in reading order, from line to line.
struct Reading {
    Direction direction;

    bool horizontal() const { return direction == kHorizontal; }
    Axis along() const { return horizontal() ? kColumns : kRows; }
    int first(const Rect& r) const { return horizontal() ? r.y0 : -r.x1; }
    int last(const Rect& r) const { return horizontal() ? r.y1 : -r.x0; }
    int depth(const ErectRect& r) const { return horizontal() ? r.height : r.width; }
    void sort(SectionBlock** array, int n) const {
        if (horizontal())
            sort_y_sec(array, n);
        else
            sort_x_sec(array, n);
    }
};

// ---- the profile of a group

/// The text of a profile gets suddenly thin beside a heading that runs over the gutter, say.
void clear_thin_places(Profile& text, int from, int to, int step, int drop) {
    int before = text[from];  // the neighbour, as it was
    for (int i = from + step; i != to; i += step) {
        int& value = text[i];
        const int neighbour = text[i - step], old = value;
        if (value < neighbour / 3 || value < neighbour - drop ||
            (value == before && neighbour == 0))
            value = 0;
        before = old;
    }
}
void clean(Profile& text, int drop, bool both_ways) {
    const int first = text.first(), last = text.last();
    if (first == last) return;
    clear_thin_places(text, first, last, 1, drop);
    if (both_ways) clear_thin_places(text, last, first, -1, drop);
    if (text[first + 1] == 0) text[first] = 0;
    if (text[last - 1] == 0) text[last] = 0;
}

// ---- columns

struct Columns {
    explicit Columns(int most) : ranges(most) {}

    void add(int first, int last) {
        ranges[count++] = {static_cast<int16_t>(first), static_cast<int16_t>(last)};
    }
    int width(int i) { return ranges[i].end - ranges[i].start + 1; }
    int gap_behind(int i) { return ranges[i + 1].start - ranges[i].end; }
    /// Joins a column and the next one.
    void join(int i) {
        ranges[i].end = ranges[i + 1].end;
        std::copy(ranges.get() + i + 2, ranges.get() + count, ranges.get() + i + 1);
        count--;
    }

    Scratch<RunPair> ranges;
    int count = 0;
};

void read_columns(const Profile& profile, Columns& columns) {
    for (int i = profile.first(); i <= profile.last(); i++) {
        if (profile[i] == 0) continue;
        const int first = i;
        while (i < profile.last() && profile[i + 1] != 0)
            i++;
        columns.add(first, i);
    }
}

/// Lets neighbouring columns reach to the white between them.
void widen_to_white(Columns& columns, const Profile& text) {
    for (int i = 0; i + 1 < columns.count; i++) {
        int16_t &end = columns.ranges[i].end, &start = columns.ranges[i + 1].start;
        int first = end + 1;
        while (first < start && text[first] != 0)
            first++;
        int last = first;
        while (last < start && text[last] == 0)
            last++;
        if (first == start || last - first < settings.HSPOINTI) continue;
        end = static_cast<int16_t>(first);
        start = static_cast<int16_t>(last - 1);
    }
}

/// Whether a narrow column stands by itself: white next to it, and several lines high.
bool stands_alone(Columns& columns, int i, const Profile& text) {
    const int left = i + 1 < columns.count ? i : i - 1;
    const RunPair a = columns.ranges[left], b = columns.ranges[left + 1];
    return columns.width(i) > settings.MAXFONT_HRI / 2 && text[a.end + 1] == 0 &&
           text[b.start - 1] == 0 && text.largest(a.start, b.end) >= 2 * settings.VSFONT2;
}

/// The left one of the two columns to join, for a narrow column; -1 for none.
int joining_partner(Columns& columns, int i, int most_gap) {
    constexpr int kNone = -1;
    const int last = columns.count - 1;
    if (i == 0) return columns.gap_behind(0) <= most_gap ? 0 : kNone;
    const int left = columns.gap_behind(i - 1);
    if (i == last) return left <= most_gap ? i - 1 : kNone;
    const int right = columns.gap_behind(i);
    if (std::min(left, right) > most_gap) return kNone;
    if (left != right) return left < right ? i - 1 : i;
    return columns.width(i + 1) < columns.width(i - 1) ? i : i - 1;
}

/// Narrow columns join a neighbour, unless they stand by themselves.
void column_modification(Columns& columns, const Profile& text, int least_width, int most_gap) {
    int16_t &first = columns.ranges[0].start, &last = columns.ranges[columns.count - 1].end;
    while (first > text.first() && text[first - 1] != 0)
        first--;
    while (last < text.last() && text[last + 1] != 0)
        last++;
    if (columns.count == 1) return;
    widen_to_white(columns, text);

    for (int i = 0; i < columns.count && columns.count > 1;) {
        const int width = columns.width(i);
        const bool narrow = width > settings.HSPOINTI && width < least_width;
        const bool far = i + 1 < columns.count && columns.gap_behind(i) >= settings.HSFONT15;
        const int left = narrow && !far && !stands_alone(columns, i, text)
                             ? joining_partner(columns, i, most_gap)
                             : -1;
        if (left < 0)
            i++;
        else
            columns.join(left);
    }
}

/// Joins columns that only spaces between words part: no gutter is as narrow as half a line.
void join_across_word_spaces(Columns& columns, int line) {
    for (int i = 0; i + 1 < columns.count;) {
        if (2 * columns.gap_behind(i) < line)
            columns.join(i);
        else
            i++;
    }
}

// ---- containers set in a single column

/// Whether many lines start or end elsewhere than the line before.
bool ragged(SectionBlock** sections, int count, int lines) {
    const int most = settings.C_SIZE2;
    sort_y_sec(sections, count);
    int jumps = 0;
    const TextLine* before = nullptr;
    for (int i = 0; i < count; i++)
        for (const TextLine* line = sections[i]->line_head; line != nullptr; line = line->next) {
            if (before != nullptr &&
                (std::abs(line->x0 - before->x0) > most || std::abs(line->x1 - before->x1) > most))
                jumps++;
            before = line;
        }
    return jumps > lines / 2;
}

/// Whether two columns are just loosely set lines.
bool two_are_one(Columns& columns, SectionBlock** group, int count, int middle) {
    Scratch<SectionBlock*> first(count), second(count);
    int in_first = 0, in_second = 0, first_lines = 0, second_lines = 0;
    const RunPair range = columns.ranges[0];
    for (int i = 0; i < count; i++) {
        SectionBlock* s = group[i];
        if (s->x0 <= range.end && range.start <= s->x1) {
            first[in_first++] = s;
            first_lines += line_of(s);
        } else {
            second[in_second++] = s;
            second_lines += line_of(s);
        }
    }
    if (first_lines != second_lines && (first_lines == 1 || second_lines == 1))
        return range.end > middle || columns.ranges[1].start < middle;
    if (first_lines <= 2 && second_lines <= 2) return false;
    return second_lines > first_lines ? ragged(second, in_second, second_lines)
                                      : ragged(first, in_first, first_lines);
}

void check_column(Columns& columns, SectionBlock** group, int count,
                  const SectionBlock* container) {
    Rect extent = *group[0];
    for (int i = 1; i < count; i++)
        compare_rect(*group[i], extent);
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, extent)) return;

    const int middle = (container->x0 + container->x1) / 2;
    const int last = columns.count - 1;
    const bool one_side = columns.ranges[last].end < middle || columns.ranges[0].start > middle;
    if (!one_side && (columns.count != 2 || !two_are_one(columns, group, count, middle))) return;
    columns.ranges[0].end = columns.ranges[last].end;
    columns.count = 1;
}

// ---- reading a container

class ColumnAnalysis {
  public:
    /// The entries of sections that are done with become null.
    ColumnAnalysis(SectionBlock** sections, int count, SectionBlock* container, Reading way)
        : sections_(sections),
          count_(count),
          container_(container),
          way_(way),
          group_(count),
          band_(count) {}

    void run() {
        way_.sort(sections_, count_);
        while (skip_done()) {
            if (band_count_ > 0) {
                if (!take_text_on_picture()) band_count_ = 0;
                continue;
            }
            const int bound = next_band();
            take_group(bound);
            if (group_count_ == 0 && band_count_ == 0) return;  // the rest reaches out of all
            if (group_count_ >= 2) combine_group();
        }
    }

  private:
    bool skip_done() {
        while (first_ < count_ && sections_[first_] == nullptr)
            first_++;
        return first_ < count_;
    }

    // ---- text on pictures

    /// Collects what lies on the picture; true when there is text among it.
    bool collect_on(const SectionBlock* picture) {
        group_count_ = 0;
        bool text = false;
        for (int i = first_; i < count_; i++) {
            SectionBlock*& s = sections_[i];
            if (s == nullptr) continue;
            if (way_.first(*s) > way_.last(*picture)) break;
            if (!if_bs_rect_overlap(*s, *picture)) continue;
            group_[group_count_++] = s;
            if (!is_text(s)) continue;
            text = true;
            s = nullptr;
        }
        return text;
    }

    /// Analyses the text on the first picture of the band that has any.
    bool take_text_on_picture() {
        for (int k = 0; k < band_count_; k++) {
            const SectionBlock* picture = band_[k];
            if (picture == nullptr || !(picture->kind == kPicture || (picture->kind & kHalftone)) ||
                !collect_on(picture))
                continue;
            for (int i = 0; i < band_count_; i++)
                if (i != k && band_[i] != nullptr && if_bs_rect_overlap(*band_[i], *picture))
                    group_[group_count_++] = band_[i];
            band_[k] = nullptr;
            ColumnAnalysis(group_, group_count_, container_, way_).run();
            return true;
        }
        return false;
    }

    // ---- groups

    /// Moves the next non-text sections that stand side by side into the band. Answers where text
    /// above them ends.
    int next_band() {
        int bound = way_.last(*container_);
        for (int i = first_; i < count_; i++) {
            SectionBlock*& s = sections_[i];
            if (s == nullptr) continue;
            if (band_count_ > 0 && way_.first(*s) > bound) break;
            if (is_text(s)) continue;
            bound = band_count_ > 0 ? std::min(bound, way_.last(*s)) : way_.last(*s);
            band_[band_count_++] = s;
            s = nullptr;
        }
        return bound;
    }

    /// Whether text ends before the band. Text that runs into it waits for a later turn.
    bool before_band(const SectionBlock* text, int bound) {
        for (int k = 0; k < band_count_; k++)
            if (way_.along().meet(*band_[k], *text))
                return way_.last(*text) <= way_.first(*band_[k]);
        return way_.last(*text) <= bound;
    }

    /// Takes the text before the band, up to the first wide space.
    void take_group(int bound) {
        group_count_ = 0;
        int end = way_.first(*container_);
        for (int i = first_; i < count_; i++) {
            SectionBlock*& s = sections_[i];
            if (s == nullptr || !is_text(s)) continue;
            const int first = way_.first(*s);
            if (first > bound || (group_count_ > 0 && first > end + settings.C_SIZE2)) break;
            if (!before_band(s, bound)) continue;
            end = std::max(end, way_.last(*s));
            group_[group_count_++] = s;
            s = nullptr;
        }
    }

    RunPair extent_of_group() {
        const Axis along = way_.along();
        RunPair extent{(*group_[0]).*along.first, (*group_[0]).*along.last};
        for (int i = 1; i < group_count_; i++) {
            extent.start = std::min(extent.start, (*group_[i]).*along.first);
            extent.end = std::max(extent.end, (*group_[i]).*along.last);
        }
        return extent;
    }
    void fill(Profile& profile) {
        const Axis along = way_.along();
        for (int i = 0; i < group_count_; i++)
            for (int p = (*group_[i]).*along.first; p <= (*group_[i]).*along.last; p++)
                profile[p] += way_.depth(*group_[i]);
    }

    void find_columns(const Profile& text, Columns& columns) {
        const Settings& s = settings;
        const Axis along = way_.along();
        if (s.COLUMN_STYLE == kSingleColumn) {
            columns.add((*container_).*along.first, (*container_).*along.last);
            return;
        }
        const int most_gap = way_.horizontal() ? s.HSFONT2 : s.VSFONT2;
        const int least_width =
            way_.horizontal() ? 85 * s.MAXFONT_HRI / 80 : 110 * s.MAXFONT_VRI / 100;
        {
            Profile cleaned = text;
            clean(cleaned, 100 * most_gap, way_.horizontal());
            read_columns(cleaned, columns);
        }
        if (columns.count == 0) return;
        column_modification(columns, text, least_width, most_gap);
        // Between tall columns of a page that is a little askew, a gutter can look as narrow.
        constexpr int kTallest = 20;
        const int line = line_thickness();
        if (text.largest() <= kTallest * line) join_across_word_spaces(columns, line);
    }

    /// The mean of the group's single lines.
    int line_thickness() {
        int sum = 0, lines = 0;
        for (int i = 0; i < group_count_; i++) {
            if (line_of(group_[i]) != 1) continue;
            sum += way_.depth(*group_[i]);
            lines++;
        }
        return lines == 0 ? 0 : sum / lines;
    }

    void combine_group() {
        const RunPair extent = extent_of_group();
        Profile text(extent.start, extent.end);
        fill(text);
        Columns columns((extent.end - extent.start) / 2 + 1);
        find_columns(text, columns);
        if (columns.count == 0) return;
        if (way_.horizontal() && settings.column_condition == 1 && columns.count > 1)
            check_column(columns, group_, group_count_, container_);
        const auto combine = way_.horizontal() ? combine_h_sec : combine_v_sec;
        combine(group_, group_count_, columns.ranges, columns.count, container_);
    }

    SectionBlock** sections_;
    int count_, first_ = 0;
    SectionBlock* container_;
    Reading way_;
    Scratch<SectionBlock*> group_, band_;
    int group_count_ = 0, band_count_ = 0;
};

/// Analyses the text of one direction among the non-text sections. Titles of the other direction
/// are left out.
void combine_by_columns(SectionBlock* container, Direction direction) {
    const int most = count_section(container->text_head) + count_section(container->nt_head);
    Scratch<SectionBlock*> sections(most);
    int count = 0;
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s->dir == direction) sections[count++] = s;
    if (count == 0) return;
    const int other = direction == kHorizontal ? kVertical : kHorizontal;
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (!(s->kind & kTitleBit) || s->dir != other) sections[count++] = s;
    ColumnAnalysis(sections, count, container, {direction}).run();
}

}  // namespace

void combine_h_littleskew(SectionBlock* container) {
    combine_by_columns(container, kHorizontal);
}
void combine_v_littleskew(SectionBlock* container) {
    combine_by_columns(container, kVertical);
}

}  // namespace nuv::layout
