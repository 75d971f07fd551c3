// Making, copying and moving the leaves of the logical tree.
#include "layout/order/leaf.h"

#include "layout/nodes/geometry.h"
#include "layout/order/predicates.h"

namespace nuv::layout {
namespace {

// Besides the records themselves a table gets 10 spare entries, and never fewer than 40 in all: 25
// records give 40, 50 give 60.
int room_for(size_t records) {
    constexpr int kSpare = 10, kLeast = 40;
    return std::max(static_cast<int>(records) + kSpare, kLeast);
}
constexpr int kVirtualRules = 100;

// Links to parent, siblings and children, both orders and the weight stay as they are in the
// destination, so it may already hang in the tree.
void ocrRo2RoCopy(Leaf& source, Leaf& destination) {
    static_cast<ErectRect&>(destination) = source;
    destination.record = source.record;
    destination.source = &source;
    destination.kind = source.kind;
    destination.leaf_class = source.leaf_class;
    destination.direction = source.direction;
    destination.size_value = source.size_value;
    destination.line_count = source.line_count;
    destination.indented = source.indented;
    destination.cut_short = source.cut_short;
}

/// A new class node among the node's children, still empty, that resembles `first`.
Leaf* add_class_node(Leaf* node, Leaf& first, LeafClass leaf_class) {
    Leaf* added = ocrJoinTree(node);
    ocrRo2RoCopy(first, *added);
    // The node stands for no record. If it kept the one copied from `first`, number_below would
    // number that record twice, here and at its own leaf.
    added->record = nullptr;
    added->source = nullptr;
    added->kind = RecordKind::kNone;
    added->leaf_class = leaf_class;
    return added;
}

}  // namespace

OrderRun* order_run = nullptr;

OrderRun::OrderRun(const OcrImage& image, const AreaRect& area, std::span<OrderRecord> records)
    : image(image),
      area(area),
      records(records),
      rules(room_for(records.size()) + kVirtualRules),
      nontexts(room_for(records.size())) {
    // The default constructor of WorkTable reads this pointer. It is set only now, so the run's
    // own tables get their room passed in above.
    order_run = this;
}
OrderRun::~OrderRun() {
    order_run = nullptr;
}

int OrderRun::table_room() const {
    return room_for(records.size());
}

Leaf* OrderRun::new_leaf() {
    newest_leaf_ = static_cast<Leaf*>(bm_mem_man(sizeof(Leaf)));
    leaf_count_++;
    *newest_leaf_ = Leaf{};
    return newest_leaf_;
}

// One call returns the room of all leaves, counted from the newest, so nothing else long-lived may
// have been taken between them. With the count back at zero, a second call does nothing.
void OrderRun::free_leaves() {
    if (leaf_count_ > 0)
        bm_free_pmem(newest_leaf_, sizeof(Leaf) * static_cast<size_t>(leaf_count_));
    leaf_count_ = 0;
}

Level level_of(LeafClass leaf_class) {
    switch (leaf_class) {
        case LeafClass::kArticleArea:
        case LeafClass::kArticle:
        case LeafClass::kNumberArea:
        case LeafClass::kNumberArticle:
        case LeafClass::kTableArea:
        case LeafClass::kTable:
        case LeafClass::kFrameArea:
        case LeafClass::kSimpleFrame:
        case LeafClass::kFrame:
        case LeafClass::kPicture:
        case LeafClass::kHalftone:
        case LeafClass::kTitleArticle:
        case LeafClass::kInTextTitleArticle:
            return Level::kArticle;
        case LeafClass::kColumn:
        case LeafClass::kNumberColumn:
        case LeafClass::kTableColumn:
        case LeafClass::kFrameColumn:
        case LeafClass::kTitleColumn:
        case LeafClass::kInTextTitleColumn:
        case LeafClass::kBodyColumn:
            return Level::kColumn;
        case LeafClass::kColumnGroup:
        case LeafClass::kNumberColumnGroup:
        case LeafClass::kTableColumnGroup:
        case LeafClass::kFrameColumnGroup:
            return Level::kColumnGroup;
        case LeafClass::kTitle:
        case LeafClass::kParagraph:
        case LeafClass::kLineParagraph:
        case LeafClass::kNumberGroup:
        case LeafClass::kTableText:
        case LeafClass::kFrameText:
        case LeafClass::kFrameParagraph:
        case LeafClass::kSmallTitle:
        case LeafClass::kInTextTitle:
            return Level::kParagraph;
        case LeafClass::kLinePiece:
        case LeafClass::kPageNumber:
            return Level::kSentence;
        // kPage, kVirtualRule and kUnset end here.
        default:
            return Level::kNone;
    }
}

// The leaf keeps a pointer to the record, and numbering writes the reading order back through it,
// so the record must stay in place as long as the leaf is used.
void ocrSai2RoCopy(OrderRecord& record, Leaf& leaf) {
    static_cast<ErectRect&>(leaf) = record;
    leaf.record = &record;
    leaf.source = nullptr;
    leaf.kind = record.kind;
    leaf.direction = record.direction;
    leaf.size_value = record.size_value;
    leaf.line_count = record.line_count;
}

Leaf copy_of(Leaf& leaf) {
    Leaf copy;
    ocrRo2RoCopy(leaf, copy);
    return copy;
}

// The children still name the original as their parent, and later changes to its list ends don't
// reach the copy.
Leaf whole_copy_of(Leaf& leaf) {
    Leaf copy = leaf;
    copy.source = &leaf;
    return copy;
}

Leaf* ocrJoinTree(Leaf* node) {
    Leaf* leaf = order_run->new_leaf();
    leaf->parent = node;
    append_node(node->children(), leaf);
    return leaf;
}

// The leaf needs a parent, so the root can't be passed. Its memory and its own links stay
// untouched.
void ocrDeleteLeaf(Leaf* leaf) {
    Leaf* parent = leaf->parent;
    // A leaf doesn't know its list, so the ends of all three are compared. Assigning to them
    // changes the parent itself. For an only child both ends become null.
    for (const List<Leaf> list : {parent->children(), parent->texts(), parent->nontexts()}) {
        if (list.head == leaf) list.head = leaf->next;
        if (list.tail == leaf) list.tail = leaf->prev;
    }
    if (leaf->prev != nullptr) leaf->prev->next = leaf->next;
    if (leaf->next != nullptr) leaf->next->prev = leaf->prev;
}

void ocrMoveLeaf(Leaf* node, Leaf* leaf) {
    // This must come before the new parent is set, as the old lists are found through
    // `leaf->parent`.
    ocrDeleteLeaf(leaf);
    leaf->parent = node;
    append_node(node->children(), leaf);
}

void ocrAddLeaf(Leaf* parent, std::span<Leaf> table, LeafClass leaf_class) {
    if (table.empty()) return;
    // The first entry lends the node its box, direction and character size, even if it has no
    // source itself.
    Leaf* node = add_class_node(parent, table[0], leaf_class);
    for (const Leaf& entry : table) {
        if (entry.source == nullptr) continue;
        // The leaves themselves move, in the order of the table; the copies only point to them.
        ocrMoveLeaf(node, entry.source);
        compare_rect_erect(*entry.source, *node);
    }
    ocrGetDir(*node);
}

void ocrAddClassLeaf(Leaf* node, LeafClass leaf_class) {
    if (node->tail == nullptr) return;
    // The copy holds on to the old last child, because inside ocrAddLeaf the new node becomes the
    // tail. Repeated calls thus nest: ocrGetPageNum wraps its group four times, up to kNumberArea.
    Leaf copy = copy_of(*node->tail);
    ocrAddLeaf(node, {&copy, 1}, leaf_class);
}

}  // namespace nuv::layout
