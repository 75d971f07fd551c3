// Rules made of little pieces.
//
// A group that is long and thin by itself is a rule. Shorter ones may continue each other: groups
// in one column (or row) with clean gaps between them are taken together, and so judged.
//
// Rules of both directions take the same steps, with rows and columns exchanged. Two things differ
// on purpose: a short upright piece beside text is given up at once, while a lying one may still
// continue a rule that stands already; and lying dashes may stand further apart, as they run along
// the text's own direction.
#include <algorithm>
#include <vector>

#include "layout/blocks/little_blocks.h"
#include "layout/blocks/little_groups.h"
#include "layout/blocks/thin_digits.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

/// How a rule's direction sees a block: from start to end along the rule, low to high across it.
struct Axis {
    bool upright;
    int16_t Rect::*start, Rect::*end, Rect::*low, Rect::*high;
    int16_t ErectRect::*length, ErectRect::*thickness;
    uint16_t RectBlock::*place;  // in the groups as ordered across the rule
    Kind rule, dotted;
};
constexpr Axis kUpright = {
    true,          &Rect::y0,          &Rect::y1,         &Rect::x0,
    &Rect::x1,     &ErectRect::height, &ErectRect::width, &RectBlock::nt_state,
    kVerticalRule, kSlantedTall};
constexpr Axis kLying = {
    false,           &Rect::x0,         &Rect::x1,          &Rect::y0,
    &Rect::y1,       &ErectRect::width, &ErectRect::height, &RectBlock::y_order,
    kHorizontalRule, kSlantedWide};

// ---- surroundings

bool text_left_or_right(const RectBlock* block, RectBlock* container) {
    const int reach = settings.HSPOINTI;
    for (const RectBlock* b = get_firstblk_from_table(container, *block);
         b != nullptr && b->y0 <= block->y1; b = b->next)
        if (b->x0 <= block->x1 + reach && b->x1 >= block->x0 - reach && b->y1 >= block->y0)
            return true;
    return false;
}

bool text_above_or_below(const RectBlock* block, RectBlock* container) {
    const int reach = settings.VSPOINTI;
    for (const RectBlock* b = get_firstblk_from_table(container, *block);
         b != nullptr && b->y0 <= block->y1 + reach; b = b->next)
        if (b->x0 <= block->x1 && b->x1 >= block->x0 && b->y1 >= block->y0 - reach) return true;
    return false;
}

bool text_beside(const Axis& axis, const RectBlock* block, RectBlock* container) {
    return axis.upright ? text_left_or_right(block, container)
                        : text_above_or_below(block, container);
}
bool text_at_ends(const Axis& axis, const RectBlock* block, RectBlock* container) {
    return axis.upright ? text_above_or_below(block, container)
                        : text_left_or_right(block, container);
}

/// Whether the map is white between two blocks, along the middle of a third.
bool clean_gap(const Axis& axis, const RectBlock* before, const RectBlock* after,
               const RectBlock* reference, uint8_t** map) {
    const int middle = (reference->*axis.low + reference->*axis.high) / 2;
    const int first = before->*axis.end + 1, last = after->*axis.start - 1;
    return axis.upright ? !any_black(map, middle, middle, first, last)
                        : !any_black(map, first, last, middle, middle);
}

// ---- a rule by itself

/// How thick a group is along its length.
struct Thickness {
    int largest;
    bool line_like;  // mostly between a dot's and a character's size
};
Thickness thickness_of(const Axis& axis, RectBlock* group) {
    if (!axis.upright) max_vertical(group);
    Thickness thickness = {0, false};
    int line_like = 0;
    const int length = group->*axis.length;
    for (int i = 0; i < length; i++) {
        const RunPair across =
            axis.upright ? group->runs[i]->pairs()[0] : group->col_runs->pairs()[i];
        const int n = run_length(across);
        thickness.largest = std::max(thickness.largest, n);
        line_like += n > dot_size() && n < settings.HSFONT;
    }
    thickness.line_like = line_like > length / 2;
    return thickness;
}

/// Little coverage makes a rule dotted.
Kind rule_kind(const Axis& axis, const RectBlock* group) {
    int64_t area = 0;
    for (const RectBlock* b = group->text_head; b != nullptr; b = b->next)
        area += int64_t{b->width} * b->height;
    return 10 * area <= 6 * int64_t{group->height} * group->width ? axis.dotted : axis.rule;
}

/// Whether a group that is long, but under an inch, runs along text. Then it is likely a part of
/// it.
bool runs_along_text(const Axis& axis, const RectBlock* group, RectBlock* container) {
    const int length = group->*axis.length;
    return length > settings.HSFONT2 && length < settings.MAXFONT_HRI &&
           text_beside(axis, group, container);
}

/// Whether groups below one another are thin digits.
bool are_digits(const Axis& axis, RectBlock* const* groups, int count, RectBlock* container) {
    if (!axis.upright) return false;
    std::vector<RectBlock*> pieces;
    for (int i = 0; i < count; i++)
        for (RectBlock* b = groups[i]->text_head; b != nullptr; b = b->next)
            pieces.push_back(b);
    return are_thin_digits(pieces, container);
}

/// Whether a long group is a rule by itself.
bool judge_long(const Axis& axis, RectBlock* group, RectBlock* container) {
    const int length = group->*axis.length;
    if (length <= settings.HSFONT2 || runs_along_text(axis, group, container)) return false;
    const Thickness thickness = thickness_of(axis, group);
    const bool thin = thickness.largest <= dot_size() ||
                      (thickness.line_like && thickness.largest < settings.HSFONT);
    if (!thin || length <= 10 * thickness.largest || are_digits(axis, &group, 1, container))
        return false;
    group->kind = rule_kind(axis, group);
    return true;
}

// ---- groups in one line

/// The groups in line with one of them, ordered along the rule. Those between `first` and `last`
/// follow one another across clean gaps.
class Line {
  public:
    Line(const Axis& axis, LittleGroups& groups, RectBlock* group)
        : axis_(axis), all_(groups), group_(group), line_(groups.line) {
        line_[count_++] = group;
    }

    void add_neighbours() {
        const int place = group_->*axis_.place;
        for (int i = place - 1; i >= 0; i--) {
            RectBlock* b = ordered()[i];
            if (b == nullptr || b->text_head == nullptr) continue;
            if (b->*axis_.low < group_->*axis_.low - settings.HSPOINTI) break;
            const int gap = group_->*axis_.low - b->*axis_.high;
            if (gap <= 1) add(b, gap == 1);
        }
        for (int i = place + 1; i < all_.count; i++) {
            RectBlock* b = ordered()[i];
            if (b == nullptr || b->text_head == nullptr) continue;
            const int gap = b->*axis_.low - group_->*axis_.high;
            if (gap > 1) break;
            add(b, gap == 1);
        }
    }

    /// Narrows the line to the groups that the first one continues; false when none is left.
    bool choose() {
        if (axis_.upright)
            hpsort_wordoffset2(line_, count_, axis_.start);
        else
            hpsort_wordoffset(line_, count_, axis_.start);
        first_ = last_ = static_cast<int>(std::find(line_, line_ + count_, group_) - line_);
        while (first_ > 0 && clean(line_[first_ - 1], line_[first_], line_[first_]))
            first_--;
        while (last_ + 1 < count_ && clean(line_[last_], line_[last_ + 1], line_[last_]))
            last_++;
        // A short first piece with text at its ends may belong to that text.
        if (line_[first_]->*axis_.length <= settings.VSPOINTI &&
            text_at_ends(axis_, line_[first_], all_.container)) {
            if (line_[first_] == group_) return false;
            first_++;
        }
        return true;
    }

    /// Whether the chosen groups make a rule.
    bool is_rule() const {
        int thickest = 0;
        for (int i = first_; i <= last_; i++)
            thickest = std::max<int>(thickest, line_[i]->*axis_.thickness);
        return span() > settings.HSFONT2 && span() > 10 * thickest && regular();
    }

    bool is_digits() const {
        return are_digits(axis_, line_ + first_, last_ - first_ + 1, all_.container);
    }

    /// Whether they continue a rule that stands already.
    bool continues_rule() const {
        int low = group_->*axis_.low, high = group_->*axis_.high;
        for (int i = first_; i <= last_; i++) {
            low = std::min<int>(low, line_[i]->*axis_.low);
            high = std::max<int>(high, line_[i]->*axis_.high);
        }
        const auto continues = [&](const RectBlock* rule) {
            if (!(rule->kind & axis_.rule) || rule->*axis_.low > high || rule->*axis_.high < low)
                return false;
            return rule->*axis_.start >= line_[first_]->*axis_.start
                       ? clean(line_[last_], rule, group_)
                       : clean(rule, line_[first_], group_);
        };
        return std::any_of(all_.standing_rules.begin(), all_.standing_rules.end(),
                           [&](const RectBlock* b) {
                               return b->*axis_.thickness <= settings.HSPOINTI && continues(b);
                           }) ||
               std::any_of(
                   all_.judged_rules.begin(), all_.judged_rules.end(),
                   [&](const RectBlock* b) { return b->text_head != nullptr && continues(b); });
    }

    /// Makes the chosen groups one rule. The topmost keeps the members of all, and the leftmost
    /// one's place in the order of columns.
    void bundle() {
        RectBlock* keeper =
            *std::min_element(line_ + first_, line_ + last_ + 1,
                              [](const RectBlock* a, const RectBlock* b) { return a->y0 < b->y0; });
        for (int i = first_; i <= last_; i++) {
            RectBlock* b = line_[i];
            if (b == keeper) continue;
            if (b->nt_state < keeper->nt_state) {
                all_.by_column[keeper->nt_state] = nullptr;
                all_.by_column[b->nt_state] = keeper;
                keeper->nt_state = b->nt_state;
            }
            append_list(keeper->texts(), b->texts());
            keeper->text_count = static_cast<uint16_t>(keeper->text_count + b->text_count);
            b->text_count = 0;
            compare_rect(*b, *keeper);
        }
        reconfigure_block(keeper);
        keeper->kind = axis_.rule;
        all_.judged_rules.push_back(keeper);
    }

  private:
    RectBlock** ordered() const { return axis_.upright ? all_.by_column : all_.by_row; }
    int span() const { return line_[last_]->*axis_.end - line_[first_]->*axis_.start + 1; }
    bool clean(const RectBlock* a, const RectBlock* b, const RectBlock* reference) const {
        return clean_gap(axis_, a, b, reference, all_.map);
    }

    void add(RectBlock* b, bool adjacent) {
        if (b->*axis_.thickness > settings.HSPOINTI) return;
        if (adjacent && b->*axis_.thickness != group_->*axis_.thickness) return;
        if (!text_beside(axis_, b, all_.container)) line_[count_++] = b;
    }

    /// Whether the pieces look like one dotted or dashed rule.
    bool regular() const {
        int dots = 0, dashes = 0, longest = 0, smallest_gap = span(), largest_gap = 0;
        for (int i = first_; i <= last_; i++) {
            if (line_[i]->kind & axis_.rule) return true;
            for (const RectBlock* b = line_[i]->text_head; b != nullptr; b = b->next)
                ++(b->*axis_.length < dot_size() ? dots : dashes);
            longest = std::max<int>(longest, line_[i]->*axis_.length);
            if (i == first_) continue;
            const int gap = line_[i]->*axis_.start - line_[i - 1]->*axis_.end + 1;
            smallest_gap = std::min(smallest_gap, gap);
            largest_gap = std::max(largest_gap, gap);
        }
        if (dashes > 0)
            return largest_gap <= (axis_.upright ? settings.VSFONT05 : settings.HSFONT) ||
                   longest >= settings.HSFONT15;
        constexpr int kFewDots = 8;
        if (dots < kFewDots) return false;
        return smallest_gap <= settings.HSFONT || span() >= settings.MAXFONT_HRI;
    }

    const Axis& axis_;
    LittleGroups& all_;
    RectBlock* group_;
    RectBlock** line_;
    int count_ = 0, first_ = 0, last_ = 0;
};

void judge_in_line(const Axis& axis, LittleGroups& groups, RectBlock* group) {
    Line line(axis, groups, group);
    if (!text_beside(axis, group, groups.container))
        line.add_neighbours();
    else if (axis.upright)
        return;
    if (line.choose() && (line.is_rule() || line.continues_rule()) && !line.is_digits())
        line.bundle();
}

}  // namespace

void judge_group(LittleGroups& groups, RectBlock* group) {
    if (judge_long(kUpright, group, groups.container) ||
        judge_long(kLying, group, groups.container)) {
        groups.judged_rules.push_back(group);
        return;
    }

    const Settings& s = settings;
    const bool in_text = runs_along_text(kUpright, group, groups.container) ||
                         runs_along_text(kLying, group, groups.container);
    if (!in_text && group->width <= s.HSPOINTI && group->height >= 2 * s.VSPOINTI)
        judge_in_line(kUpright, groups, group);
    const auto open = [group] {
        return group->kind == kUndetermined && group->text_head != nullptr;
    };
    if (!in_text && open() && group->height <= s.VSPOINTI) judge_in_line(kLying, groups, group);
    if (open() && group->height > s.MAXFONT_VRI / 2 && group->width > s.MAXFONT_HRI / 2 &&
        joint_lines(group))
        group->kind = kPicture;
}

}  // namespace nuv::layout
