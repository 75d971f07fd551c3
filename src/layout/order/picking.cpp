// Tables that leaves are picked from.
#include "layout/order/picking.h"

#include "layout/order/sorting.h"

namespace nuv::layout {

void drop_free(WorkTable<Leaf>& table) {
    table.cut(
        static_cast<int>(std::remove_if(table.begin(), table.end(), is_free) - table.begin()));
}

void makeSdangTable(Leaf& area, WorkTable<Leaf>& groups) {
    for (Leaf* child = area.head; child != nullptr; child = child->next)
        if (child->leaf_class == LeafClass::kColumnGroup) groups.add(whole_copy_of(*child));
    if (area.direction == kVertical)
        ocrQuickSort(groups, SortKey::kTop, kVertical, false);
    else
        ocrQuickSort(groups, SortKey::kLeft, kHorizontal, false);
}

}  // namespace nuv::layout
