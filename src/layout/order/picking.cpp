// Tables that leaves are picked from.
#include "layout/order/picking.h"

#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {

// The kept entries stay in their order, so a table sorted before this call is still sorted after
// it.
void drop_free(WorkTable<Leaf>& table) {
    table.cut(
        static_cast<int>(std::remove_if(table.begin(), table.end(), is_free) - table.begin()));
}

// The group is sought by its box and only the entries behind it are looked at, so a group that
// isn't in the table gives null.
const Leaf* next_in_lane(std::span<const Leaf> groups, const Leaf& group, int direction) {
    const bool vertical = direction == kVertical;
    const int placement = vertical ? kSideBySide : kStacked;
    auto next = std::find_if(groups.begin(), groups.end(),
                             [&](const Leaf& entry) { return ocrIsSameRO(entry, group); });
    while (next != groups.end() && ++next != groups.end()) {
        const bool beyond = vertical ? group.x0 > next->x1 : group.y1 < next->y0;
        // Nine tenths of the narrower box must be shared: a group 100 wide passes below one 200
        // wide when they overlap by 90.
        if (beyond && ocrIsSameXY(group, *next, placement, 90, Base::kSmaller)) return &*next;
    }
    return nullptr;
}

bool starts_with_title(std::span<const Leaf> groups) {
    constexpr int kTitleSize = 200;  // percent of the others' characters
    if (ocrIsTitle(groups[0])) return true;
    if (groups.size() < 2) return false;
    int mean = 0;
    for (const Leaf& other : groups.subspan(1))
        mean += other.size_value;
    // The first entry is left out of the mean: sizes 40, 20 and 18 give a mean of 19, and 40 is
    // 210 percent of it.
    mean /= static_cast<int>(groups.size()) - 1;
    return mean > 0 && groups[0].size_value * 100 / mean >= kTitleSize;
}

void makeSdangTable(Leaf& area, WorkTable<Leaf>& groups) {
    for (Leaf* child = area.head; child != nullptr; child = child->next)
        if (child->leaf_class == LeafClass::kColumnGroup) groups.add(whole_copy_of(*child));
    sort_along_lines(groups, area.direction == kVertical, false);
}

}  // namespace nuv::layout
