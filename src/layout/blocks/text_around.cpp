// Whether an undetermined block stands among text the way a character or a word does.
//
// The text next to the block is collected for each of its four sides, and the number of sides that
// have any picks the test. A character has one or two neighbours on a side, of about its own size.
// A picture has many small ones, or none.
#include <algorithm>

#include "layout/blocks/nontext.h"
#include "layout/blocks/undetermined.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

enum Answer { kIsText = 0, kNotText = 1, kOpen = 2 };

constexpr int kHalfBlack = 50;  // percent; denser blocks are halftones
constexpr int kMany = 4;        // neighbours that a character can't have on one side

using Size = int16_t ErectRect::*;

/// The text on one side of the block. Its members stand beside one another along that side.
struct Side {
    static constexpr int kMost = 5;
    int count = 0, touching = 0;  // touching: those that reach into the block's extent
    const RectBlock* member[kMost];

    bool has_room(const RectBlock* t, const Axis& along) const {
        return count < kMost && std::none_of(member, member + count, [&](const RectBlock* m) {
                   return along.meet(*m, *t);
               });
    }
    void add(const RectBlock* t, bool touches) {
        member[count++] = t;
        touching += touches;
    }
    int largest(Size size) const {
        int most = 0;
        for (int i = 0; i < count; i++)
            most = std::max<int>(most, member[i]->*size);
        return most;
    }
    int lowest_edge(int16_t Rect::*edge, int when_empty) const {
        int value = count > 0 ? member[0]->*edge : when_empty;
        for (int i = 1; i < count; i++)
            value = std::min<int>(value, member[i]->*edge);
        return value;
    }
    int highest_edge(int16_t Rect::*edge, int when_empty) const {
        int value = count > 0 ? member[0]->*edge : when_empty;
        for (int i = 1; i < count; i++)
            value = std::max<int>(value, member[i]->*edge);
        return value;
    }
};

/// Two sides that face each other.
struct Facing {
    const Side &a, &b;
    Size size;         // the block's extent from one to the other
    LookTo elsewhere;  // the direction of the other two sides

    int most() const { return std::max(a.count, b.count); }
    int fewest() const { return std::min(a.count, b.count); }
    int together() const { return a.count + b.count; }
    int touching() const { return a.touching + b.touching; }
    int largest(Size size) const { return std::max(a.largest(size), b.largest(size)); }
};

/// How far around the block text counts as next to it, in rows and columns.
struct Reach {
    int dy, dx;
};
Reach reach_of(const RectBlock* container) {
    const Settings& s = settings;
    const int height10 = container->text_h10 != 0 ? container->text_h10 : s.text_length;
    const int width10 = container->text_w10 != 0 ? container->text_w10 : s.text_width;
    if (height10 == 0 || width10 == 0) return {s.VSFONT, s.HSFONT};

    constexpr int kAlike10 = 13;
    if (size_diff_long(height10, width10) <= kAlike10) {
        const int d = std::min(std::max(height10, width10) / 5, s.VSFONT15);
        return {d, d};
    }
    // Only wide letters have a least distance.
    if (height10 < width10) return {(2 * s.VSFONT10 + 10) / 30, std::max(height10 / 10, s.HSFONT)};
    return {width10 / 10, (2 * s.HSFONT10 + 10) / 30};
}

class TextAround {
  public:
    TextAround(RectBlock* block, RectBlock* container, uint8_t** map)
        : b_(block),
          container_(container),
          map_(map),
          reach_(reach_of(container)),
          solid_(if_nontext(block) != 0) {}

    int answer() {
        collect();
        const int sides =
            (left_.count > 0) + (right_.count > 0) + (above_.count > 0) + (below_.count > 0);
        int result = sides == 0   ? side_zero()
                     : sides == 1 ? side_one()
                     : sides == 2 ? side_two()
                                  : side_three_four(sides);
        if (result == kIsText) result = recheck_sticky_text();
        if (result != kOpen) return result;

        if (nothing(kBeside) && nothing(kAboveAndBelow) && b_->height > settings.MAXFONT_VRI / 2 &&
            rows_with_run(b_, settings.HSFONT2) > b_->height / 2)
            picture_by_density(map_, b_, kHalfBlack);
        return kNotText;
    }

  private:
    /// Nothing undetermined and no text in a direction.
    bool nothing(LookTo direction) const {
        return no_unknown_around(container_, b_, reach_.dy, reach_.dx, direction) != 0;
    }
    int becomes(uint16_t kind) const {
        b_->kind = kind;
        return kNotText;
    }
    int most_on_a_side() const { return std::max(beside_.most(), stacked_.most()); }

    void collect() {
        const int x0 = b_->x0 - reach_.dx, x1 = b_->x1 + reach_.dx;
        const int y0 = b_->y0 - reach_.dy, y1 = b_->y1 + reach_.dy;
        for (const RectBlock* t = container_->text_head; t != nullptr && t->y0 <= y1; t = t->next)
            if (t->y1 >= y0 && t->x1 >= x0 && t->x0 <= x1) add_neighbour(t);
    }

    /// Files a neighbour by the axis on which it shares less with the block.
    void add_neighbour(const RectBlock* t) {
        const int rows = kRows.overlap(*t, *b_), columns = kColumns.overlap(*t, *b_);
        if (rows == columns && (rows == 0 || rows == kWhole)) return;
        if (rows < columns) {
            if (t->y0 > b_->y0 && below_.has_room(t, kColumns))
                below_.add(t, t->y0 <= b_->y1);
            else if (t->y1 < b_->y1 && above_.has_room(t, kColumns))
                above_.add(t, t->y1 >= b_->y0);
        } else {
            if (t->x0 > b_->x0 && right_.has_room(t, kRows))
                right_.add(t, t->x0 <= b_->x1);
            else if (t->x1 < b_->x1 && left_.has_room(t, kRows))
                left_.add(t, t->x1 >= b_->x0);
        }
    }

    // ---- by the number of sides with text

    int side_zero() const {
        if (!solid_) return kOpen;
        const LookTo ends = b_->height > b_->width   ? kAboveAndBelow
                            : b_->height < b_->width ? kBeside
                                                     : kAllAround;
        if (nothing(ends) && b_->height >= settings.VSFONT2 && b_->width >= settings.HSFONT2)
            picture_by_density(map_, b_, kHalfBlack);
        return kNotText;
    }

    int side_one() const {
        if (solid_) {
            const bool tall = b_->height > b_->width, wide = b_->height < b_->width;
            const bool text_along =
                (tall && beside_.together() > 0) || (wide && stacked_.together() > 0);
            if (text_along && nothing(tall ? kAboveAndBelow : kBeside))
                picture_by_density(map_, b_, kHalfBlack);
            return kNotText;
        }

        bool alone = false;
        if (beside_.most() >= kMany) {
            alone = nothing(kAboveAndBelow);
        } else if (stacked_.most() >= kMany) {
            alone = nothing(kBeside);
        } else if (left_.count > 1) {  // the end of a line; text on the right doesn't tell
            alone = nothing(kAllAround);
            if (alone) return kIsText;
        }
        if (single_long(left_, kRows) || single_long(right_, kRows) ||
            single_long(above_, kColumns) || single_long(below_, kColumns))
            return kNotText;
        if (alone && block_around_clean(map_, b_)) return becomes(kPicture);
        return kOpen;
    }

    int side_two() const {
        if (stacked_.together() == 0) return between(beside_);
        if (beside_.together() == 0) return between(stacked_);
        return in_a_corner();
    }

    int side_three_four(int sides) const {
        const Settings& s = settings;
        if (beside_.most() >= kMany && stacked_.most() >= kMany) return becomes(kPicture);
        if (beside_.most() >= kMany) {
            const int result = along_many(beside_, stacked_, s.HSFONT05, s.HSPOINTI);
            if (result != kOpen) return result;
        }
        if (stacked_.most() >= kMany) {
            const int result = along_many(stacked_, beside_, s.VSFONT05, s.VSPOINTI);
            if (result != kOpen) return result;
        }
        if (most_on_a_side() >= kMany && b_->height > s.HSFONT15 && b_->width > s.HSFONT15 &&
            block_around_clean(map_, b_)) {
            const bool framed = frame_test(b_, 0, map_) && size_square(b_);
            if (framed || b_->height >= s.VSFONT2) {
                if (!framed && !multi_layer_clean(map_, b_, s.HSPOINTI)) return kIsText;
                constexpr int kSeveral = 3;
                if (beside_.most() >= kSeveral && stacked_.most() >= kSeveral) b_->kind = kHalftone;
                return kNotText;
            }
        }
        if (b_->height > s.MAXFONT_VRI && b_->width > s.MAXFONT_HRI / 2) return kNotText;
        return sides == 3 && beside_.fewest() > 0 && apart_from_third_side() ? kNotText : kIsText;
    }

    /// A large block needs neighbours that touch it to be text.
    int recheck_sticky_text() const {
        const bool large = b_->width > 2 * settings.HSFONT2 || b_->height > 2 * settings.VSFONT2;
        constexpr int kTouching = 3;
        return large && beside_.touching() < kTouching && stacked_.touching() < kTouching ? kNotText
                                                                                          : kIsText;
    }

    // ---- tests of single sides

    /// Whether the side's only neighbour and the block share most of their extents.
    bool single_long(const Side& side, const Axis& axis) const {
        constexpr int kMostlyShared = 6000;
        return side.count == 1 && axis.shared(*side.member[0], *b_) > kMostlyShared;
    }

    /// Text on both sides, none elsewhere.
    int between(const Facing& sides) const {
        constexpr int kSeveral = 3;
        if (sides.fewest() == 1) return kNotText;
        if (sides.fewest() < kSeveral && sides.most() < kMany) return kIsText;
        if (!nothing(sides.elsewhere)) return kNotText;
        const bool large_neighbour = sides.largest(sides.size) > b_->*sides.size / 2;
        if (sides.fewest() == kSeveral && sides.most() == kSeveral && large_neighbour)
            return kNotText;
        picture_by_density(map_, b_, kHalfBlack - 1);
        return kNotText;
    }

    /// Text on two sides that meet in a corner.
    int in_a_corner() const {
        const Settings& s = settings;
        const int tallest = beside_.largest(&ErectRect::height);
        const int widest = stacked_.largest(&ErectRect::width);
        const bool touched = beside_.touching() + stacked_.touching() > 0;
        if (b_->height <= 2 * tallest && b_->width <= 2 * widest && !touched && nothing(kAllAround))
            return kIsText;

        // Text runs along a tall side, and what lies below keeps clear of the block.
        const int right_edge = right_.lowest_edge(&Rect::x0, container_->x1);
        const int left_edge = left_.highest_edge(&Rect::x1, container_->x0);
        const int lower_edge = below_.lowest_edge(&Rect::y0, container_->y1);
        const bool entered_right = right_.touching > 0 && right_edge <= b_->x1 - s.HSPOINTI;
        const bool entered_left = left_.touching > 0 && left_edge >= b_->x0 + s.HSPOINTI;
        const auto long_side = [&](const Side& side) {
            return side.count >= kMany || (side.count > 0 && b_->height >= 4 * tallest);
        };
        if (below_.count > 0 &&
            ((long_side(right_) && !entered_right) || (long_side(left_) && !entered_left)) &&
            (below_.touching == 0 || lower_edge > b_->y1 - s.VSPOINTI))
            return kNotText;

        constexpr int kSeveral = 3;
        if (most_on_a_side() >= kSeveral && block_around_clean(map_, b_) &&
            frame_test(b_, 0, map_) && size_square(b_))
            return becomes(kHalftone);
        if (beside_.most() <= 1 && beside_.touching() == 0 && !nothing(kBeside)) return kNotText;
        if (stacked_.most() <= 1 && stacked_.touching() == 0 && !nothing(kAboveAndBelow))
            return kNotText;
        return black_towards_text() ? kIsText : kNotText;
    }

    /// Whether anything black lies close to the block on a side with text.
    bool black_towards_text() const {
        const int dx = settings.MAXFONT_HRI / 32, dy = settings.MAXFONT_VRI / 32;
        const int x0 = b_->x0, x1 = b_->x1, y0 = b_->y0, y1 = b_->y1;
        return (above_.count > 0 && any_black(map_, x0, x1, y0 - dy, y0 - 1)) ||
               (below_.count > 0 && any_black(map_, x0, x1, y1 + 1, y1 + dy)) ||
               (left_.count > 0 && any_black(map_, x0 - dx, x0 - 1, y0, y1)) ||
               (right_.count > 0 && any_black(map_, x1 + 1, x1 + dx, y0, y1));
    }

    /// Many neighbours on one of two facing sides, few on the others.
    int along_many(const Facing& many, const Facing& few, int half_letter, int point) const {
        const int largest = few.largest(many.size);
        const bool only_bits = few.together() < kMany && largest < half_letter;
        if (!only_bits && b_->*many.size > 4 * largest) return becomes(kPicture);
        if (many.fewest() > 0 && largest <= point) return between(many);
        return kOpen;
    }

    /// Text left, right and either above or below: whether that third side is farther away than
    /// lines are, while the others are about as tall as the block.
    bool apart_from_third_side() const {
        if (stacked_.touching() > 0) return false;
        const auto line_gap = [](const Side& side) {
            return kRows.distance(*side.member[0], *side.member[1]);
        };
        int gap = right_.count == 2 ? line_gap(right_) : 0;
        if (right_.count == 2 && left_.count == 2) gap = std::min(gap, line_gap(left_));
        const int near = gap > 0 ? 3 * gap / 2 : b_->height / 3;
        const int distance = above_.count > 0 ? b_->y0 - above_.highest_edge(&Rect::y1, 0)
                                              : below_.lowest_edge(&Rect::y0, 0) - b_->y1;
        return distance > near && about_as_tall(right_) && about_as_tall(left_);
    }
    bool about_as_tall(const Side& side) const {
        int height = 0;
        for (int i = 0; i < side.count; i++)
            height += side.member[i]->height;
        return side.count <= 2 && height > b_->height / 2;
    }

    RectBlock* b_;
    RectBlock* container_;
    uint8_t** map_;
    Reach reach_;
    bool solid_;
    Side left_, right_, above_, below_;
    const Facing beside_{left_, right_, &ErectRect::width, kAboveAndBelow};
    const Facing stacked_{above_, below_, &ErectRect::height, kBeside};
};

}  // namespace

int no_text_around(RectBlock* block, RectBlock* container, uint8_t** map) {
    return TextAround(block, container, map).answer();
}

}  // namespace nuv::layout
