// Sorting of leaf tables, and of the whole logical tree.
//
// Boxes that a reader sees on one line seldom have equal edges. So a table is first sorted by an
// edge; then each run of entries that lie within a tolerance of the run's first one is sorted again
// by where the boxes' centres lie.
#include "layout/order/sorting.h"

#include <algorithm>

#include "layout/order/passes.h"

namespace nuv::layout {
namespace {

/// Ascending for every key.
int value(const Leaf& leaf, SortKey key) {
    switch (key) {
        case SortKey::kTop:
            return leaf.y0;
        case SortKey::kBottom:
            // Negated, so that an ascending sort puts the largest first: bottoms 900 and 400
            // become -900 and -400, and 900 leads.
            return -leaf.y1;
        case SortKey::kLeft:
            return leaf.x0;
        case SortKey::kRight:
            return -leaf.x1;
        case SortKey::kWeight:
            return -leaf.weight;
        case SortKey::kWidth:
            return -leaf.width;
        case SortKey::kHeight:
            return -leaf.height;
        case SortKey::kCentreFromLeft:
            // The sum is twice the centre, which orders the same and loses no half pixel to
            // division.
            return leaf.x0 + leaf.x1;
        case SortKey::kCentreFromRight:
            return -(leaf.x0 + leaf.x1);
        case SortKey::kCentreFromTop:
            return leaf.y0 + leaf.y1;
    }
    return 0;
}

// Stable, so entries with equal centres keep the order that the first sort gave them.
void sort_by(std::span<Leaf> table, SortKey key) {
    std::stable_sort(table.begin(), table.end(),
                     [key](const Leaf& a, const Leaf& b) { return value(a, key) < value(b, key); });
}

/// What decides between nearly equal keys; the key itself: nothing.
SortKey second_key(SortKey key, int direction) {
    const bool vertical = direction == kVertical;
    switch (key) {
        case SortKey::kTop:
        case SortKey::kBottom:
            return vertical ? SortKey::kCentreFromRight : SortKey::kCentreFromLeft;
        case SortKey::kHeight:
            return vertical ? SortKey::kCentreFromRight : SortKey::kCentreFromTop;
        case SortKey::kLeft:
        case SortKey::kRight:
        case SortKey::kWeight:
        case SortKey::kWidth:
            return SortKey::kCentreFromTop;
        // Handing back the key itself tells ocrQuickSort to stop after its first sort.
        default:
            return key;
    }
}

// The first entry with a decided direction speaks for the whole table; a table without one, or an
// empty one, counts as horizontal.
int direction_of(std::span<const Leaf> table) {
    for (const Leaf& leaf : table)
        if (leaf.direction != kUndecided) return leaf.direction;
    return kHorizontal;
}

// In pixels, about 0.12 inch at 200, 300 and 400 dpi: 24, 36 and 48.
int tolerance() {
    const int dpi = order_run->image.resolution;
    return dpi >= 400 ? 48 : dpi >= 300 ? 36 : 24;
}

// Needs at least one child, as the first one's class picks the sorter for all of them.
bool sort_level(std::span<Leaf> children) {
    switch (level_of(children[0].leaf_class)) {
        case Level::kArticle:
            ocrSortNews(children);
            return true;
        case Level::kColumn:
            ocrSortDangumi(children);
            return true;
        case Level::kColumnGroup:
            ocrSortSameDangumiGRP(children);
            return true;
        case Level::kParagraph:
            ocrSortDanraku(children);
            return true;
        case Level::kSentence:
            ocrSortSentence(children);
            return true;
        case Level::kNone:
            break;
    }
    return false;
}

/// Links the leaves of one node's children anew by their local orders.
bool relink_by_order(Leaf& node, std::span<Leaf> children) {
    const int count = static_cast<int>(children.size());
    if (count < 2) return true;
    Scratch<Leaf*> in_order(count);
    for (const Leaf& child : children) {
        const int order = child.source->local_order;
        // Orders must be a permutation of 0 to count - 1. With three children, 0, 2, 2 fails at
        // the second 2, before any link has changed.
        if (order < 0 || order >= count || in_order[order] != nullptr) return false;
        in_order[order] = child.source;
    }
    relink(node.children(), in_order.get(), count);
    return true;
}

// Sorting works on copies; the result comes back through the local order of their sources, which
// relink_by_order reads.
bool sort_children(Leaf& node) {
    WorkTable<Leaf> children(count_nodes(node.head));
    for (Leaf* child = node.head; child != nullptr; child = child->next)
        children.add(whole_copy_of(*child));
    return sort_level(children) && relink_by_order(node, children);
}

}  // namespace

void ocrQuickSort(std::span<Leaf> table, SortKey key, int direction, bool exact) {
    sort_by(table, key);
    // Taken after the first sort, so the first decided entry in key order counts.
    if (direction != kHorizontal && direction != kVertical) direction = direction_of(table);
    const SortKey second = second_key(key, direction);
    if (second == key) return;

    const int allowed = exact ? 0 : tolerance();
    for (size_t first = 0, end; first < table.size(); first = end) {
        // The limit hangs on the run's first entry and does not move along. With tops 100, 130 and
        // 140 and 36 allowed, the run ends at 136: 140 opens the next one, though it is only 10
        // from 130.
        const int last_value = value(table[first], key) + allowed;
        end = first + 1;
        while (end < table.size() && value(table[end], key) <= last_value)
            end++;
        sort_by(table.subspan(first, end - first), second);
    }
}

int ocrSetLOrder(std::span<Leaf> table, int next) {
    // The numbers go to the source leaves; the table's own entries keep their old ones.
    for (const Leaf& entry : table)
        entry.source->local_order = static_cast<int16_t>(next++);
    return next;
}

bool ocrPutInOrder(Leaf& node) {
    if (node.head == nullptr) return true;
    if (!sort_children(node)) return false;
    // Runs after the children are relinked, so it follows their new order. A failure further down
    // ends the walk and leaves the levels already sorted as they are.
    for (Leaf* child = node.head; child != nullptr; child = child->next)
        if (!ocrPutInOrder(*child)) return false;
    return true;
}

}  // namespace nuv::layout
