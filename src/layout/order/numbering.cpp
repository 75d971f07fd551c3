// From the sorted tree to the places of the records.
//
// The tree is read from top to bottom. A caption that stands before its picture or table then
// changes places with it; noise comes last; small text in pictures gets numbers of its own.
#include <algorithm>

#include "layout/order/passes.h"

namespace nuv::layout {
namespace {

void set_order(Leaf& leaf, int order) {
    leaf.order = leaf.record->order = static_cast<uint16_t>(order);
}

/// Numbers all records below a node; the number after the last.
int number_below(const Leaf& node, int next) {
    for (Leaf* list : {node.head, node.nt_head})
        for (Leaf* leaf = list; leaf != nullptr; leaf = leaf->next) {
            if (leaf->record != nullptr) set_order(*leaf, next++);
            next = number_below(*leaf, next);
        }
    return next;
}

void gather_captions(const Leaf& node, WorkTable<Leaf*>& captions) {
    bool found = false;  // then the siblings behind hold none
    for (Leaf* child = node.head; child != nullptr; child = child->next) {
        if (child->kind == RecordKind::kCaption) {
            captions.add(child);
            found = true;
        } else if (!found) {
            gather_captions(*child, captions);
        }
    }
}

bool takes_captions(const Leaf& leaf) {
    return leaf.record != nullptr &&
           (leaf.leaf_class == LeafClass::kTable || leaf.leaf_class == LeafClass::kFrame ||
            leaf.leaf_class == LeafClass::kPicture || leaf.leaf_class == LeafClass::kHalftone);
}

void put_captions_first(Leaf& node) {
    for (Leaf* child = node.head; child != nullptr; child = child->next) {
        if (!takes_captions(*child)) {
            put_captions_first(*child);
            continue;
        }
        WorkTable<Leaf*> captions;
        gather_captions(*child, captions);
        for (Leaf* caption : captions) {
            const bool before = node.direction == kVertical ? caption->x1 >= child->record->x1
                                                            : caption->y0 <= child->record->y0;
            if (!before) continue;
            const int order = child->order;
            set_order(*child, caption->order);
            set_order(*caption, order);
        }
    }
}

/// Noise, and text that is left out.
void number_rest(int next) {
    constexpr int kLeftOut = 20000, kLast = 32767;  // beyond, readers take it for ordinary text
    int next_left_out = kLeftOut + 1;
    for (OrderRecord& record : order_run->records) {
        if (record.kind == RecordKind::kNoise)
            record.order = static_cast<uint16_t>(next++);
        else if (record.kind == RecordKind::kSmallText)
            record.order = static_cast<uint16_t>(std::min(next_left_out++, kLast));
    }
}

}  // namespace

void number_records() {
    Leaf& root = *order_run->root;
    set_order(root, 0);
    const int next = number_below(root, 1);
    put_captions_first(root);
    number_rest(next);
}

}  // namespace nuv::layout
