// Page numbers: single lines at the foot of the page with no other text below them.
//
// They leave the text for a branch of their own, which is sorted among the articles and so, as a
// rule, read last.
#include "layout/order/builders.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

bool holds_no_page_number(LeafClass leaf_class) {
    switch (leaf_class) {
        case LeafClass::kTableArea:
        case LeafClass::kTable:
        case LeafClass::kTableColumn:
        case LeafClass::kTableColumnGroup:
        case LeafClass::kTableText:
        case LeafClass::kFrame:
        case LeafClass::kFrameParagraph:
        case LeafClass::kPicture:
        case LeafClass::kHalftone:
            return true;
        default:
            return false;
    }
}

/// A lone digit has no direction of its own: it goes with the page.
bool is_vertical(int direction) {
    return (direction == kUndecided ? order_run->root->direction : direction) != kHorizontal;
}

bool may_be_page_number(const Leaf& text) {
    const bool vertical_line = is_vertical(text.direction) && is_vertical(text.record->direction) &&
                               text.height >= text.width;
    return ocrIsOneLine(text, false) && !vertical_line;
}

/// Text that begins in the lowest fifth of the page.
void makeTextTable(const Leaf& node, WorkTable<Leaf>& table) {
    const AreaRect& page = order_run->area;
    const int limit = page.y + page.height / 5 * 4;
    for (Leaf* child = node.head; child != nullptr; child = child->next) {
        if (holds_no_page_number(child->leaf_class)) continue;
        if (!ocrIsSentence(*child)) {
            makeTextTable(*child, table);
        } else if (child->y0 >= limit) {
            child->weight = kFree;
            table.add(copy_of(*child));
        }
    }
}

}  // namespace

void ocrGetPageNum() {
    Leaf* root = order_run->root;
    WorkTable<Leaf> texts, numbers;
    makeTextTable(*root, texts);
    ocrQuickSort(texts, SortKey::kBottom, root->direction, true);

    for (int i = 0; i < texts.size(); i++) {
        Leaf& text = *texts[i].source;
        for (int j = i + 1; j < texts.size(); j++)
            if (ocrIsSameXY(texts[i], texts[j], kStacked, 1, Base::kSmaller))
                texts[j].source->weight = kPlaced;
        if (text.weight == kPlaced || !may_be_page_number(text)) continue;
        text.leaf_class = LeafClass::kPageNumber;
        numbers.add(copy_of(text));
    }

    if (numbers.size() == 0) return;
    ocrAddLeaf(root, numbers, LeafClass::kNumberGroup);
    for (const LeafClass level : {LeafClass::kNumberColumnGroup, LeafClass::kNumberColumn,
                                  LeafClass::kNumberArticle, LeafClass::kNumberArea})
        ocrAddClassLeaf(root, level);
}

}  // namespace nuv::layout
