// Merging text within its columns.
//
// Here a group of sections of one writing direction meets the columns that were found for it. What
// stands on the same lines of a column is joined, then what follows closely in reading order, then
// pieces of the other or of an undecided direction that ended up inside. A section that fits no
// column first joins what continues its lines, until it fits one. Nothing is joined across a
// picture, a title or other text; only sections whose rectangles still overlap at the end are.
//
// Both directions share the steps. `along` runs with a line, `down` from line to line.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

constexpr int kJoiningGap = 3;  // twentieths of an inch sixth

struct Writing {
    Direction direction;
    Axis along, down;
    int separator;  // the kind of white gap that parts two columns
    SectionBlock* (*reaching_out)(const SectionBlock*, const SectionBlock*, const SectionBlock*,
                                  const TextFinder*);
    int rule;         // a rule along the lines may stand between two sections
    int line_gap;     // between a stray and what continues its lines
    int section_gap;  // between sections that follow each other
    int margin;       // how far undecided text may stand above or below its column
    int near;         // for pieces of other writing on the same lines
};

Writing horizontal_writing() {
    const Settings& s = settings;
    return {kHorizontal,
            kColumns,
            kRows,
            1,
            touch_sec_vrange,
            kHorizontalRule,
            kJoiningGap * s.HSFONT10 / 20,
            kJoiningGap * s.VSFONT10 / 20,
            s.C_SIZE15,
            s.MAXFONT_HRI};
}
Writing vertical_writing() {
    const Settings& s = settings;
    return {kVertical,
            kRows,
            kColumns,
            0,
            touch_sec_hrange,
            kVerticalRule,
            kJoiningGap * s.VSFONT10 / 20,
            kJoiningGap * s.HSFONT10 / 20,
            s.VSFONT,
            s.MAXFONT_VRI};
}

/// Sections in order; the entry of one that is merged away becomes null.
struct Sections {
    SectionBlock** items;
    int count;

    SectionBlock** begin() const { return items; }
    SectionBlock** end() const { return items + count; }
};

class ColumnJoiner {
  public:
    ColumnJoiner(Sections group, const RunPair* columns, int column_count, SectionBlock* container,
                 const Writing& way)
        : group_(group),
          columns_(columns),
          column_count_(column_count),
          container_(container),
          texts_(container->text_head),
          way_(way),
          column_of_(group.count),
          strangers_(count_section(container->text_head)),
          members_(group.count) {}

    void run() {
        collect_strangers();
        if (way_.direction == kHorizontal && column_count_ == 1 && settings.column_condition == 1)
            join_only_column();
        place_in_columns();
        for (int k = 0; k < column_count_; k++) {
            const Sections column = members_of(k);
            join_same_lines(column);
            join_reading_on(column);
            if (!spec_mode(Stage::kTableText)) take_strangers(column, columns_[k]);
            join_overlapping(column);
        }
    }

  private:
    static constexpr int kNoColumn = -1;

    bool horizontal() const { return way_.direction == kHorizontal; }

    void merge(SectionBlock* into, SectionBlock*& from) {
        combine_section(into, from, container_);
        texts_.merged(into, from);
        from = nullptr;
    }

    /// Whether a non-text section between the two keeps them apart. A rule with text on one side
    /// doesn't.
    bool blocked(const SectionBlock* a, const SectionBlock* b) const {
        int real;
        const SectionBlock* other = touch_other_ntsec(a, b, container_, &real);
        return other != nullptr &&
               !((other->kind & way_.rule) && (other->kind & (kMaterialBefore | kMaterialAfter)));
    }
    bool parted_by_gap(const SectionBlock* a, const SectionBlock* b) const {
        return line_gap_between(way_.separator, a, b, container_);
    }

    static Rect extent_of(const Sections& sections) {
        Rect extent{};
        bool first = true;
        for (const SectionBlock* s : sections) {
            if (s == nullptr) continue;
            if (first)
                extent = *s;
            else
                compare_rect(*s, extent);
            first = false;
        }
        return extent;
    }

    /// Text of other or undecided writing at the height of the group.
    void collect_strangers() {
        const Rect extent = extent_of(group_);
        for (SectionBlock* s = container_->text_head; s != nullptr; s = s->next)
            if (s->dir != way_.direction && way_.down.meet(*s, extent))
                strangers_[stranger_count_++] = s;
    }

    void join_only_column() {
        const Rect extent = extent_of(group_);
        for (const SectionBlock* s = container_->nt_head; s != nullptr; s = s->next)
            if (if_bs_rect_overlap(*s, extent)) return;
        for (int i = 1; i < group_.count; i++)
            merge(group_.items[0], group_.items[i]);
    }

    // ---- which column a section stands in

    int find_column(const SectionBlock* section) const {
        for (int k = 0; k < column_count_; k++)
            if (columns_[k].start <= (*section).*way_.along.first &&
                (*section).*way_.along.last <= columns_[k].end)
                return k;
        return kNoColumn;
    }

    /// Joins to a section across columns what continues its lines.
    bool gather_lines(SectionBlock* stray) {
        bool merged = false;
        for (SectionBlock*& other : group_) {
            if (other == nullptr || other == stray || !way_.down.meet(*stray, *other) ||
                way_.along.distance(*stray, *other) > way_.line_gap ||
                parted_by_gap(stray, other) || blocked(stray, other) ||
                way_.reaching_out(stray, other, container_, &texts_) != nullptr)
                continue;
            merge(stray, other);
            merged = true;
        }
        return merged;
    }

    void place_in_columns() {
        for (int i = 0; i < group_.count; i++) {
            SectionBlock* section = group_.items[i];
            if (section == nullptr) continue;
            do
                column_of_[i] = find_column(section);
            while (column_of_[i] == kNoColumn && gather_lines(section));
        }
    }

    Sections members_of(int column) {
        int count = 0;
        for (int i = 0; i < group_.count; i++)
            if (group_.items[i] != nullptr && column_of_[i] == column)
                members_[count++] = group_.items[i];
        return {members_, count};
    }

    // ---- the text of one column

    /// Pieces far apart on one line stay apart, unless the container is small.
    bool too_far_on_line(const SectionBlock* a, const SectionBlock* b) const {
        const Settings& s = settings;
        const int gap = way_.along.distance(*a, *b);
        const bool single = a->line_head == a->line_tail || b->line_head == b->line_tail;
        return (gap > s.C_SIZE4 && s.COLUMN_STYLE != kSingleColumn) ||
               (gap > s.C_SIZE15 && single && parted_by_gap(a, b));
    }

    void join_same_lines(const Sections& column) {
        for (int i = 0; i < column.count; i++) {
            SectionBlock* a = column.items[i];
            for (int j = i + 1; a != nullptr && j < column.count; j++) {
                SectionBlock*& b = column.items[j];
                if (b == nullptr) continue;
                if (way_.down.distance(*a, *b) > 0) break;
                if (way_.reaching_out(a, b, container_, &texts_) != nullptr ||
                    (horizontal() && too_far_on_line(a, b)) || blocked(a, b))
                    continue;
                merge(a, b);
            }
        }
    }

    /// Whether horizontal text below another is shaped like its continuation: no more than
    /// indented, and not much shorter.
    static bool continues(const SectionBlock* above, const SectionBlock* below) {
        const Settings& s = settings;
        return below->width > s.HSFONT && below->x0 - above->x0 <= 3 * s.C_SIZE2 &&
               above->x1 - below->x1 <= std::max(above->width / 2, s.MAXFONT_HRI);
    }

    void join_reading_on(const Sections& column) {
        for (int i = 0; i < column.count; i++) {
            SectionBlock* a = column.items[i];
            for (int j = i + 1; a != nullptr && j < column.count; j++) {
                SectionBlock*& b = column.items[j];
                if (b == nullptr) continue;
                if (way_.down.distance(*a, *b) > way_.section_gap ||
                    (horizontal() && !continues(a, b)) ||
                    touch_other_hvsec(a, b, container_, &texts_) != nullptr || blocked(a, b))
                    break;
                merge(a, b);
            }
        }
    }

    void join_overlapping(const Sections& column) {
        for (SectionBlock* a : column)
            for (SectionBlock*& b : column)
                if (a != nullptr && b != nullptr && a != b && if_bs_rect_overlap(*a, *b))
                    merge(a, b);
    }

    // ---- other writing inside a column

    bool belongs_to(const SectionBlock* stranger, const Rect& box) const {
        if (stranger->dir != kUndecided) return if_bs_rect_within(*stranger, box);
        Rect wide = box;
        wide.*way_.down.first = static_cast<int16_t>(wide.*way_.down.first - way_.margin);
        wide.*way_.down.last = static_cast<int16_t>(wide.*way_.down.last + way_.margin);
        return if_bs_rect_overlap(*stranger, wide);
    }

    /// The nearest section that the stranger may join, first from line to line, then along them.
    SectionBlock* nearest(const SectionBlock* stranger, const Sections& column,
                          const Rect& box) const {
        SectionBlock* best = nullptr;
        int best_down = way_.down.length(box), best_along = way_.along.length(box);
        for (SectionBlock* s : column) {
            if (s == nullptr) continue;
            const int down = way_.down.distance(*s, *stranger);
            const int along = way_.along.distance(*s, *stranger);
            if (down > best_down || (down == best_down && along > best_along) ||
                (down > 0 ? along > settings.C_SIZE4 : along >= way_.near) ||
                touch_other_hvsec(s, stranger, container_, &texts_) != nullptr ||
                blocked(s, stranger))
                continue;
            best = s;
            best_down = down;
            best_along = along;
        }
        return best_down <= way_.section_gap ? best : nullptr;
    }

    void take_strangers(const Sections& column, const RunPair& range) {
        if (std::all_of(column.begin(), column.end(), [](const SectionBlock* s) { return !s; }))
            return;
        Rect box = extent_of(column);
        box.*way_.along.first = range.start;
        box.*way_.along.last = range.end;
        for (int i = 0; i < stranger_count_; i++) {
            SectionBlock*& stranger = strangers_[i];
            if (stranger == nullptr || !belongs_to(stranger, box)) continue;
            if (SectionBlock* best = nearest(stranger, column, box)) merge(best, stranger);
        }
    }

    Sections group_;
    const RunPair* columns_;
    int column_count_;
    SectionBlock* container_;
    TextFinder texts_;
    const Writing& way_;
    Scratch<int> column_of_;
    Scratch<SectionBlock*> strangers_;
    int stranger_count_ = 0;
    Scratch<SectionBlock*> members_;  // of the column at hand
};

void combine_in_columns(SectionBlock** group, int count, const RunPair* columns, int column_count,
                        SectionBlock* container, const Writing& way) {
    ColumnJoiner({group, count}, columns, column_count, container, way).run();
}

}  // namespace

void combine_h_sec(SectionBlock** group, int count, const RunPair* columns, int column_count,
                   SectionBlock* container) {
    combine_in_columns(group, count, columns, column_count, container, horizontal_writing());
}
void combine_v_sec(SectionBlock** group, int count, const RunPair* columns, int column_count,
                   SectionBlock* container) {
    combine_in_columns(group, count, columns, column_count, container, vertical_writing());
}

}  // namespace nuv::layout
