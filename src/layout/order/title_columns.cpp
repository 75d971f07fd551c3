// Title columns: titles with the column groups that belong to them.
//
// Only groups of large characters, or much longer than they are thick, are candidates. One that
// holds a title seeds a title column. The others join it when they stand right behind a member, or
// on one line with it. Members that belong just as well to other text are handed back.
#include "layout/order/builders.h"
#include "layout/order/picking.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// What a group is to its title column; kept as local order while the columns are built.
constexpr int16_t kTitleMember = 81, kTextMember = 424;
constexpr int16_t kTurnedMember = 414;  // joined across writing directions

int16_t& role(const Leaf& entry) {
    return entry.source->local_order;
}
void hand_back(Leaf& entry) {
    set_free(entry);
    role(entry) = kFree;
}

int larger_size(const Leaf& a, const Leaf& b) {
    return std::max(a.size_value, b.size_value);
}
/// Successive paragraphs of a leaf stand so.
int flow_of(const Leaf& leaf) {
    return leaf.direction == kVertical ? kSideBySide : kStacked;
}

bool may_head_column(const Leaf& group, int area_size) {
    if (group.size_value * 100 / area_size >= 150) return true;
    const bool vertical = group.direction == kVertical;
    const int length = vertical ? group.height : group.width;
    const int thickness = vertical ? group.width : group.height;
    return thickness > 0 && length * 100 / thickness >= 160;
}

void makeTitleKouhoTable(Leaf& area, WorkTable<Leaf>& candidates) {
    if (area.size_value < 1) return;
    for (Leaf* child = area.head; child != nullptr; child = child->next)
        if (child->leaf_class == LeafClass::kColumnGroup &&
            may_head_column(*child, area.size_value))
            hand_back(candidates.add(whole_copy_of(*child)));
    sort_flow(candidates, area.direction == kVertical, false);
}

class TitleColumnBuilder {
  public:
    TitleColumnBuilder(Leaf& area, std::span<Leaf> candidates, std::span<const Leaf> groups)
        : area_(area), candidates_(candidates), groups_(groups) {}

    void setTitleDang() {
        seed_columns(true);
        if (area_.direction == kVertical)
            ocrQuickSort(candidates_, SortKey::kTop, kHorizontal, true);
        else
            ocrQuickSort(candidates_, SortKey::kRight, kVertical, true);
        seed_columns(false);
    }

  private:
    void seed_columns(bool of_area_direction) {
        for (Leaf& seed : candidates_) {
            if ((seed.direction == area_.direction) != of_area_direction || !is_free(seed))
                continue;
            const auto title = ocrIsTitle(seed);
            if (title != LeafClass::kTitle && title != LeafClass::kInTextTitle) continue;
            const bool in_text = title == LeafClass::kInTextTitle;
            gather(seed, in_text);
            checkSummary();
            ocrAddLeaf(&area_, column_,
                       in_text ? LeafClass::kInTextTitleColumn : LeafClass::kTitleColumn);
        }
    }

    void gather(Leaf& seed, bool in_text) {
        column_.cut(0);
        column_.add(seed);
        take(seed);
        role(seed) = kTitleMember;
        for (Leaf& candidate : candidates_) {
            if (!is_free(candidate)) continue;
            const bool body_text = candidate.direction == seed.direction &&
                                   !ocrIsTitle(candidate) && !ocrIsOneLine(candidate, true);
            if (in_text && body_text) continue;
            if (std::none_of(column_.begin(), column_.end(), [&](const Leaf& member) {
                    return member.direction == candidate.direction
                               ? isSameDang(member, candidate)
                               : isSameDangRev(member, candidate);
                }))
                continue;
            column_.add(candidate);
            take(candidate);
        }
    }

    /// Whether the candidate belongs to the member's lane or line; gives it its role.
    bool isSameDang(const Leaf& member, const Leaf& candidate) const {
        if (ocrIsSameXY(member, candidate, flow_of(member), 75, Base::kSmaller))
            return follows(member, candidate);
        if (!stands_on_line(member, candidate)) return false;
        role(candidate) = kTitleMember;
        return true;
    }

    bool follows(const Leaf& member, const Leaf& candidate) const {
        const int flow = flow_of(member);
        if (role(member) == kTurnedMember ||
            ocrGetGap(member, candidate, flow) > 3 * larger_size(member, candidate) ||
            !ocrIsSameXY(member, candidate, flow, 30, Base::kLarger) ||
            ocrIsThereBLK(member, candidate, groups_, flow, 10, Across::kShared))
            return false;
        if (ocrIsTitle(candidate)) {
            role(candidate) = kTitleMember;
            return true;
        }
        // Text has to begin behind the member, in the first half of its lines.
        const bool behind =
            member.direction == kVertical
                ? candidate.x1 <= member.x1 && candidate.y0 <= (member.y0 + member.y1) / 2
                : candidate.y0 >= member.y0 && candidate.x0 <= (member.x0 + member.x1) / 2;
        if (behind) role(candidate) = kTextMember;
        return behind;
    }

    static bool stands_on_line(const Leaf& member, const Leaf& candidate) {
        const int line = 1 - flow_of(member);
        return ocrIsTitle(member) && ocrIsTitle(candidate) &&
               ocrIsSameXY(member, candidate, line, 95, Base::kLarger) &&
               ocrGetGap(member, candidate, line) <= 3 * larger_size(member, candidate) &&
               !ocrIsThereSolid(member, candidate, line, 1, Across::kAll, Along::kAll);
    }

    /// The same for a candidate of the other writing direction, which only joins titles.
    static bool isSameDangRev(const Leaf& member, const Leaf& candidate) {
        if (role(member) == kTurnedMember || !ocrIsTitle(member) ||
            ocrGetGap(member, candidate, member.direction) > 6 * larger_size(member, candidate) ||
            !ocrIsSameXY(member, candidate, member.direction, 90, Base::kSmaller))
            return false;
        role(candidate) = kTurnedMember;
        return true;
    }

    // ---- handing back

    static bool is_kept_text(const Leaf& member) {
        return role(member) == kTextMember && !is_free(member);
    }
    static bool stand_on_rows(const Leaf& a, const Leaf& b) {
        return a.direction == b.direction && ocrIsSameXY(a, b, a.direction, 50, Base::kSmaller);
    }

    /// Text beside other text, of the column or not, is columns of its own below the title.
    void checkSummary() {
        if (column_.size() < 2) return;
        hand_back_neighbours();
        hand_back_text_beside_others();
        if (std::any_of(column_.begin(), column_.end(), is_free)) {
            checkTitleDang();
            drop_free(column_);
        }
    }

    void hand_back_neighbours() {
        for (Leaf& a : column_)
            for (Leaf* b = &a + 1; b < column_.end() && is_kept_text(a); b++)
                if (is_kept_text(*b) && stand_on_rows(a, *b)) {
                    hand_back(a);
                    hand_back(*b);
                }
    }

    void hand_back_text_beside_others() {
        const Leaf& first = column_[0];
        const int flow = flow_of(first);
        for (const Leaf* other = area_.head; other != nullptr; other = other->next) {
            if (other->local_order == kTextMember || other->local_order == kTitleMember ||
                !ocrIsSameXY(first, *other, flow, 1, Base::kSmaller))
                continue;
            for (Leaf& member : std::span<Leaf>(column_).subspan(1))
                if (is_kept_text(member) && stand_on_rows(*other, member) &&
                    !ocrIsSameXY(first, member, flow, 50, Base::kFirst))
                    hand_back(member);
        }
    }

    /// Hands back members that are no longer near any other.
    void checkTitleDang() {
        WorkTable<bool> linked(column_.size());
        for (int i = 0; i < column_.size(); i++)
            linked.add(false);
        for (int i = 0; i < column_.size(); i++)
            for (int j = i + 1; j < column_.size(); j++)
                if (!is_free(column_[i]) && !is_free(column_[j]) &&
                    are_near(column_[i], column_[j]))
                    linked[i] = linked[j] = true;
        for (int i = 1; i < column_.size(); i++)
            if (!linked[i]) hand_back(column_[i]);
    }
    static bool are_near(const Leaf& a, const Leaf& b) {
        const int characters = a.direction == b.direction ? 3 : 6;
        return ocrGetGap(a, b, flow_of(a)) <= characters * larger_size(a, b);
    }

    Leaf& area_;
    std::span<Leaf> candidates_;
    std::span<const Leaf> groups_;
    WorkTable<Leaf> column_;
};

}  // namespace

void ocrGetTitleDang(Leaf& area) {
    WorkTable<Leaf> candidates, groups;
    makeTitleKouhoTable(area, candidates);
    if (candidates.size() == 0) return;
    makeSdangTable(area, groups);
    TitleColumnBuilder(area, candidates, groups).setTitleDang();
}

}  // namespace nuv::layout
