// Which frames read as part of the text, and where the other containers are read.
#include "layout/order/builders.h"
#include "layout/order/predicates.h"

namespace nuv::layout {
namespace {

// Counts the texts in the areas below the node and, by recursion, in the non-text leaves of these
// areas. One text beside a nested frame that holds another makes 2; a leaf without areas gives 0.
int countText(const Leaf& node) {
    int count = 0;
    for (const Leaf* area = node.head; area != nullptr; area = area->next) {
        count += count_nodes(area->text_head);
        for (const Leaf* other = area->nt_head; other != nullptr; other = other->next)
            count += countText(*other);
    }
    return count;
}

/// Whether text that covers the frame's breadth lies just before or behind it.
bool chkUpDown(const Leaf& area, const Leaf& frame) {
    constexpr int kNear = 5;  // character sizes
    const bool vertical = frame.direction == kVertical;
    const int placement = vertical ? kSideBySide : kStacked;
    const auto length = vertical ? &ErectRect::height : &ErectRect::width;
    // The size test must come before the division. That division drops the remainder: at size 12 a
    // gap of 59 gives 4 and counts as near, while 60 gives 5 and doesn't.
    for (const Leaf* text = area.text_head; text != nullptr; text = text->next)
        if (frame.*length <= text->*length && text->size_value > 0 &&
            ocrIsSameXY(frame, *text, placement, 80, Base::kFirst) &&
            ocrGetGap(frame, *text, placement) / text->size_value < kNear)
            return true;
    return false;
}

bool is_frame_table(const Leaf& frame) {
    return frame.record->section->sflags == kFrameTable;
}

bool isFrameDanraku(const Leaf& area, const Leaf& frame) {
    constexpr int kFewLines = 5;
    if (area.direction != frame.direction) return false;
    // A table's rows say nothing about how much there is to read: text goes on behind any table.
    if (is_frame_table(frame) || frame.record->line_count <= kFewLines) return true;
    const auto length = frame.direction == kVertical ? &ErectRect::height : &ErectRect::width;
    // The count must be exactly 1, so a longer frame without any text depends on its neighbours
    // alone, as does one with two texts.
    return (frame.*length <= area.*length && countText(frame) == 1) || chkUpDown(area, frame);
}

// The parent is read after the unlinking, so ocrDeleteLeaf has to leave that pointer in place.
void moveFrameToText(Leaf* frame) {
    ocrDeleteLeaf(frame);
    append_node(frame->parent->texts(), frame);
    frame->leaf_class = LeafClass::kFrameParagraph;
}

LeafClass class_among_articles(RecordKind kind) {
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

void moveNonText(Leaf* leaf) {
    if (!is_container(leaf->kind) || leaf->leaf_class == LeafClass::kFrameParagraph) return;
    // What the leaf holds is moved first, while the leaf still hangs in its old list.
    ocrMoveNonText(*leaf);
    ocrMoveLeaf(leaf->parent, leaf);
    // A class set earlier is kept.
    if (leaf->leaf_class == LeafClass::kUnset) leaf->leaf_class = class_among_articles(leaf->kind);
}

}  // namespace

void ocrMoveFrame(Leaf& node, int order_mode) {
    for (Leaf* area = node.head; area != nullptr; area = area->next) {
        for (Leaf *leaf = area->nt_head, *next; leaf != nullptr; leaf = next) {
            // The successor is saved first, because moving the frame relinks it into another list.
            next = leaf->next;
            if (leaf->kind == RecordKind::kFrame &&
                (order_mode == 1 || isFrameDanraku(*area, *leaf)))
                moveFrameToText(leaf);
            // Runs for moved frames and for other non-texts too. As it comes after the test above,
            // an outer frame is judged before the frames inside it become texts.
            ocrMoveFrame(*leaf, order_mode);
        }
    }
}

void ocrMoveNonText(Leaf& node) {
    for (Leaf *child = node.head, *next_child; child != nullptr; child = next_child) {
        next_child = child->next;
        // Comes before the child's own non-texts are moved, so this call doesn't walk them as
        // children.
        ocrMoveNonText(*child);
        for (Leaf *leaf = child->nt_head, *next; leaf != nullptr; leaf = next) {
            next = leaf->next;
            moveNonText(leaf);
        }
    }
}

}  // namespace nuv::layout
