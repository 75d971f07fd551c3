// Columns: column groups that stand side by side.
//
// Vertical text reads in tiers, so there a column gathers what stands one above the other. A group
// joins when it shares enough of its rows (its columns, in vertical text) with every group of the
// column. Afterwards the column is cut behind a title, at wide gaps and at long rules; what is cut
// off starts columns of its own.
#include "layout/order/builders.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

/// The column groups of an article area in one writing direction. Where groups of a column stand
/// side by side, the direction itself is their placement.
class ColumnBuilder {
  public:
    ColumnBuilder(Leaf& area, std::span<Leaf> groups, int direction)
        : area_(area), groups_(groups), direction_(direction) {}

    void getDangumi() {
        ocrQuickSort(groups_, direction_ == kVertical ? SortKey::kRight : SortKey::kTop, direction_,
                     true);
        for (size_t i = 0; i < groups_.size(); i++)
            while (is_free(groups_[i])) {  // the cut may hand it back
                gather(i);
                titleGapSolidChk();
                ocrAddLeaf(&area_, column_, LeafClass::kColumn);
            }
    }

  private:
    void add(Leaf& group) {
        column_.add(group);
        take(group);
    }

    void gather(size_t first) {
        column_.cut(0);
        add(groups_[first]);
        for (Leaf& group : groups_.subspan(first + 1))
            if (is_free(group) && std::all_of(column_.begin(), column_.end(), [&](const Leaf& k) {
                    return belong_together(k, group);
                }))
                add(group);
    }

    bool overlap(const Leaf& a, const Leaf& b, int percent) const {
        return ocrIsSameXY(a, b, direction_, percent, Base::kSmaller);
    }

    bool belong_together(const Leaf& member, const Leaf& group) const {
        if (!isSameWidth(member, group) || !overlap(member, group, 10)) return false;
        if (overlap(member, group, 50)) return true;
        if (ocrIsSameCwidth(member.size_value, group.size_value, 150) && overlap(member, group, 30))
            return true;
        // A rule below the member, or a next group that reaches beside this one, shows that the
        // text goes on here.
        const Leaf* next = next_in_lane(groups_, member, direction_);
        return next != nullptr &&
               (ocrIsThereSolid(member, *next, direction_, 200, Across::kAll, Along::kAll) ||
                overlap(*next, group, 1));
    }

    /// Neither line length is more than twice the other.
    bool isSameWidth(const Leaf& a, const Leaf& b) const {
        return direction_ == kVertical ? ocrIsSameCwidth(a.height, b.height, 200)
                                       : ocrIsSameCwidth(a.width, b.width, 200);
    }

    // ---- cutting a finished column

    void titleGapSolidChk() {
        if (column_.size() < 2) return;
        ocrQuickSort(column_, direction_ == kVertical ? SortKey::kTop : SortKey::kLeft, direction_,
                     false);
        if (starts_with_title(column_)) {
            hand_back_from(1);
            column_.cut(1);
            return;
        }
        hand_back_lone_members();
        drop_free(column_);
        cut_at_rule();
    }

    void hand_back_from(int first) {
        for (int i = first; i < column_.size(); i++)
            set_free(column_[i]);
    }

    /// At least the first one stays.
    void hand_back_lone_members() {
        constexpr int kNear = 10;  // characters
        hand_back_from(0);
        for (Leaf& a : column_)
            for (Leaf& b : column_)
                if (&a != &b &&
                    ocrGetGap(a, b, direction_) < kNear * std::max(a.size_value, b.size_value)) {
                    take(a);
                    take(b);
                    break;
                }
        if (std::all_of(column_.begin(), column_.end(), is_free)) take(column_[0]);
    }

    void cut_at_rule() {
        for (int i = 0; i + 1 < column_.size(); i++)
            if (rule_parts(column_[i], column_[i + 1])) {
                hand_back_from(i + 1);
                column_.cut(i + 1);
            }
    }
    bool rule_parts(const Leaf& a, const Leaf& b) const {
        const auto length = direction_ == kVertical ? &ErectRect::width : &ErectRect::height;
        const Leaf* rule = ocrIsThereSolid(a, b, direction_, 50, Across::kAll, Along::kAll);
        const int larger = std::max(a.*length, b.*length);
        return rule != nullptr && larger > 0 && rule->*length * 100 / larger > 200;
    }

    Leaf& area_;
    std::span<Leaf> groups_;
    int direction_;
    WorkTable<Leaf> column_;
};

}  // namespace

void ocrGetDangumi(Leaf& area) {
    WorkTable<Leaf> horizontal, vertical;
    for (Leaf* child = area.head; child != nullptr; child = child->next) {
        if (child->leaf_class != LeafClass::kColumnGroup) continue;
        Leaf& entry =
            (child->direction == kVertical ? vertical : horizontal).add(whole_copy_of(*child));
        set_free(entry);
    }
    ColumnBuilder(area, vertical, kVertical).getDangumi();
    ColumnBuilder(area, horizontal, kHorizontal).getDangumi();
}

}  // namespace nuv::layout
