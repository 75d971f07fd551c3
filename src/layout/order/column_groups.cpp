// Column groups: paragraphs that follow one another in one column.
//
// Horizontal text runs down a column, vertical text leftwards along a tier; both are called a lane
// here. A group starts from the longest paragraph left, the surest sign of how wide its lane is,
// and grows towards both ends of the lane. It ends at titles, rules, wide pictures, at another
// character size, and where the lane splits.
#include <cstdlib>

#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

/// How the text of one writing direction follows in its lane.
struct Lane {
    int direction;
    int placement;      // of successive paragraphs
    const Axis& along;  // the way that they follow
    SortKey from_start, longest_first;
    int16_t ErectRect::*length;     // of a text line
    int16_t ErectRect::*thickness;  // of a paragraph, across its lines
};
const Lane kHorizontalLane{kHorizontal,       kStacked,        kRows,
                           SortKey::kTop,     SortKey::kWidth, &ErectRect::width,
                           &ErectRect::height};
const Lane kVerticalLane{kVertical,        kSideBySide,        kColumns,         SortKey::kRight,
                         SortKey::kHeight, &ErectRect::height, &ErectRect::width};

enum class Verdict { kGoOn, kStop, kPassOver };

class GroupBuilder {
  public:
    GroupBuilder(Leaf& area, std::span<Leaf> paragraphs, const Lane& lane)
        : area_(area), lane_(lane) {
        for (Leaf& paragraph : paragraphs) {
            set_free(paragraph);
            in_lane_.add(paragraph);
            seeds_.add(paragraph);
        }
        ocrQuickSort(in_lane_, lane.from_start, lane.direction, true);
        ocrQuickSort(seeds_, lane.longest_first, lane.direction, true);
    }

    void run() {
        for (Leaf& seed : seeds_) {
            if (!is_free(seed)) continue;
            extent_ = seed;
            group_.cut(0);
            group_.add(seed);
            take(seed);
            const auto at = std::find_if(in_lane_.begin(), in_lane_.end(), [&](const Leaf& entry) {
                return entry.source == seed.source;
            });
            const int start = static_cast<int>(at - in_lane_.begin());
            grow(start, -1);
            grow(start, 1);
            ocrAddLeaf(&area_, group_, LeafClass::kColumnGroup);
        }
    }

  private:
    bool inside(int i) const { return i >= 0 && i < in_lane_.size(); }
    bool overlaps(const Leaf& leaf, int percent) const {
        return ocrIsSameXY(extent_, leaf, lane_.placement, percent, Base::kSmaller);
    }

    /// Adds what follows the seed towards the start (step -1) or the end of the lane.
    void grow(int start, int step) {
        for (int i = start + step; inside(i); i += step)
            in_lane_[i].source->local_order = kFree;
        int last = start;
        const Leaf* neighbour = step < 0 ? group_.end()[-1].source : group_[0].source;
        for (int i = start + step; inside(i); i += step) {
            Leaf& next = in_lane_[i];
            if (!is_free(next)) {
                // A title heads nothing beyond text that another group holds.
                if (in_lane_[last].leaf_class == LeafClass::kTitle && overlaps(next, 50)) return;
                continue;
            }
            if (next.source->local_order == kPlaced) continue;
            if (!overlaps(next, ocrIsOneLine(next, false) ? 50 : 90)) {
                if (overlaps(next, 20)) return;
                continue;
            }
            const Verdict competitors = isThereOverlap(i, last, step);
            if (competitors == Verdict::kStop) return;
            if (competitors == Verdict::kPassOver) continue;

            const auto title = ocrIsTitle(next);
            if (title == LeafClass::kTitle) return;
            if (!title && !text_continues(in_lane_[last], next, step)) return;
            if (is_separated(next, *neighbour)) return;
            if (title == LeafClass::kInTextTitle) continue;  // a group of its own

            modifyGroupData(next);
            group_.add(next);
            take(next);
            last = i;
            neighbour = next.source;
        }
    }

    /// Whether plain text fits the member that the group reached last.
    bool text_continues(const Leaf& last, const Leaf& next, int step) const {
        if (step < 0 && last.leaf_class == LeafClass::kTitle) return false;
        const auto title = ocrIsTitle(last);
        if ((!title || title == LeafClass::kInTextTitle) &&
            !ocrIsSameCwidth(extent_.size_value, next.size_value, 200))
            return false;
        if (last.leaf_class != LeafClass::kInTextTitle) return true;
        const int thickness = next.*lane_.thickness;
        return thickness > 0 && next.*lane_.length / thickness >= 3 && overlaps(next, 80);
    }

    bool is_separated(const Leaf& next, const Leaf& neighbour) {
        if (ocrIsThereNormalTitle(extent_, next, in_lane_, lane_.placement, 150, Across::kAll) ||
            ocrIsThereSolid(extent_, next, lane_.placement, 120, Across::kAll, Along::kAll))
            return true;
        // A wide paragraph ends the columns above it for good, text may go on behind a picture.
        return wide_one_between(in_lane_, neighbour, next) ||
               (!ocrIsJiage_Jisage(&neighbour, next.source) &&
                wide_one_between(order_run->nontexts, neighbour, next));
    }

    /// Pieces on one line don't count: they may be the headings of several columns.
    bool wide_one_between(std::span<const Leaf> table, const Leaf& a, const Leaf& b) const {
        constexpr int kWide = 130;  // percent
        const int longer = std::max(a.*lane_.length, b.*lane_.length);
        return longer > 0 && std::any_of(table.begin(), table.end(), [&](const Leaf& other) {
                   return other.*lane_.length * 100 / longer >= kWide &&
                          other.leaf_class != LeafClass::kLineParagraph &&
                          is_between(other, a, b, lane_.placement);
               });
    }

    /// The group's character size follows its latest members. A title may reach over the next
    /// column too, so the lane is as wide as the text that it heads.
    void modifyGroupData(const Leaf& added) {
        if (group_.size() == 1 && group_[0].leaf_class == LeafClass::kTitle)
            copy_rect_erect(added, extent_);
        extent_.size_value = static_cast<int16_t>((added.size_value + extent_.size_value) / 2);
        compare_rect_erect(added, extent_);
    }

    /// Looks for paragraphs beside the candidate that belong to the lane as much as it does: there
    /// the lane splits.
    Verdict isThereOverlap(int candidate, int last, int step) {
        const Leaf& next = in_lane_[candidate];
        const Leaf& reached = in_lane_[last];
        if (reached.*lane_.thickness > reached.*lane_.length) return Verdict::kGoOn;
        if (next.direction != lane_.direction) return Verdict::kGoOn;
        const bool one_line = ocrIsOneLine(next, false);
        for (int i = candidate + step; inside(i); i += step) {
            Leaf& other = in_lane_[i];
            if (other.direction != next.direction ||
                !ocrIsSameXY(next, other, 1 - lane_.placement, 50, Base::kSmaller) ||
                !overlaps(other, 50))
                continue;
            const bool other_one_line = ocrIsOneLine(other, false);
            if (one_line && other_one_line) continue;
            if (one_line != other_one_line &&
                !one_line_competes(one_line ? next : other, one_line ? other : next))
                continue;
            const Verdict verdict = chkNearAndCwidth(next, other);
            if (verdict != Verdict::kGoOn) return verdict;
        }
        return Verdict::kGoOn;
    }

    /// A line that stands before and above a paragraph introduces it. So may one of its own size.
    bool one_line_competes(const Leaf& line, const Leaf& paragraph) const {
        const bool introduces =
            lane_.direction == kHorizontal
                ? line.x0 < paragraph.x0 && kRows.middle(line) < kRows.middle(paragraph)
                : line.y0 < paragraph.y0 && kColumns.middle(line) > kColumns.middle(paragraph);
        return !introduces && !ocrIsSameCwidth(line.size_value, paragraph.size_value, 120);
    }

    /// Which of two paragraphs side by side the group goes on with: both near and of its size:
    /// neither. The one that loses is hidden for the rest of the way.
    Verdict chkNearAndCwidth(const Leaf& candidate, Leaf& other) const {
        const bool other_near = isNear(other);
        const bool other_fits = other_near && has_group_size(other);
        if (isNear(candidate) && has_group_size(candidate)) {
            if (other_fits) return Verdict::kStop;
            other.source->local_order = kPlaced;
            return Verdict::kGoOn;
        }
        return other_fits ? Verdict::kPassOver : Verdict::kStop;
    }

    bool has_group_size(const Leaf& leaf) const {
        return ocrIsSameCwidth(extent_.size_value, leaf.size_value, 200);
    }
    /// Within one character of the group.
    bool isNear(const Leaf& leaf) const {
        const int distance =
            std::min(std::abs(leaf.*lane_.along.last - extent_.*lane_.along.first),
                     std::abs(leaf.*lane_.along.first - extent_.*lane_.along.last));
        const int size = std::min(leaf.size_value, extent_.size_value);
        return size > 0 && distance * 100 / size < 100;
    }

    Leaf& area_;
    const Lane& lane_;
    WorkTable<Leaf> in_lane_, seeds_, group_;
    Leaf extent_;  // the box and the character size of the group
};

}  // namespace

void ocrGetSameDangumiGRP(Leaf& area) {
    WorkTable<Leaf> horizontal, vertical;
    for (Leaf* child = area.head; child != nullptr; child = child->next) {
        if (!ocrIsDanraku(*child)) continue;
        const int direction = child->direction == kUndecided ? area.direction : child->direction;
        (direction == kVertical ? vertical : horizontal).add(copy_of(*child));
    }
    GroupBuilder(area, horizontal, kHorizontalLane).run();
    GroupBuilder(area, vertical, kVerticalLane).run();
}

}  // namespace nuv::layout
