// Builders and sorters of the logical tree that are not built yet: all text is one column of
// paragraphs, read from top to bottom. Whoever builds one deletes it here; the file goes with the
// last of them.
#include "layout/order/passes.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

LeafClass container_class(RecordKind kind) {
    switch (kind) {
        case RecordKind::kFrame:
            return LeafClass::kFrame;
        case RecordKind::kTable:
            return LeafClass::kTable;
        case RecordKind::kHalftone:
        case RecordKind::kInnerHalftone:
            return LeafClass::kHalftone;
        default:
            return LeafClass::kPicture;
    }
}

void build_below(Leaf* node, OrderRecord& holder) {
    WorkTable<Leaf> paragraphs;
    for (OrderRecord* text = holder.text_head; text != nullptr; text = text->next) {
        if (text->kind == RecordKind::kSmallText) continue;
        Leaf* leaf = ocrJoinTree(node);
        ocrSai2RoCopy(*text, *leaf);
        leaf->leaf_class = LeafClass::kParagraph;
        paragraphs.add(copy_of(*leaf));
    }
    ocrAddLeaf(node, paragraphs, LeafClass::kColumnGroup);
    for (const LeafClass level : {LeafClass::kColumn, LeafClass::kArticle, LeafClass::kArticleArea})
        ocrAddClassLeaf(node, level);

    for (OrderRecord* other = holder.nt_head; other != nullptr; other = other->next) {
        Leaf* leaf = order_run->new_leaf();
        ocrSai2RoCopy(*other, *leaf);
        leaf->parent = node;
        const bool placed = is_container(other->kind);  // rules and noise stay apart
        if (placed) leaf->leaf_class = container_class(other->kind);
        append_node(placed ? node->children() : node->nontexts(), leaf);
        build_below(leaf, *other);
    }
}

void sort_downwards(std::span<Leaf> children) {
    ocrQuickSort(children, SortKey::kTop, kHorizontal, true);
    ocrSetLOrder(children);
}

}  // namespace

void ocrAnalyzeStructure(int) {
    build_below(order_run->root, order_run->records[0]);
}

void ocrSortNews(std::span<Leaf> articles) {
    sort_downwards(articles);
}
void ocrSortDangumi(std::span<Leaf> columns) {
    sort_downwards(columns);
}
void ocrSortSameDangumiGRP(std::span<Leaf> column_groups) {
    sort_downwards(column_groups);
}
void ocrSortDanraku(std::span<Leaf> paragraphs) {
    sort_downwards(paragraphs);
}
void ocrSortSentence(std::span<Leaf> sentences) {
    sort_downwards(sentences);
}

}  // namespace nuv::layout
