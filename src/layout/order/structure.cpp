// Builds the logical tree: from the page down to its article areas, and in each of these from
// single paragraphs up to articles again.
#include <cstdlib>

#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/passes.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// ---- virtual rules
//
// Paragraphs side by side that end on the same line, with nothing below them, close a block of
// text. A rule is drawn there that the later steps see like a printed one.

void setAdditionalSolid(Leaf& area, const Leaf& a, const Leaf& b, bool vertical) {
    constexpr int kDistance = 2;
    ErectRect box;
    combine_rect(a, b, &box);
    if (vertical) {
        if (box.x0 - kDistance < 1) return;
        box.x0 = static_cast<int16_t>(box.x0 - kDistance);
        box.x1 = static_cast<int16_t>(box.x0 + 1);
    } else {
        if (box.y1 + kDistance >= order_run->image.height) return;
        box.y1 = static_cast<int16_t>(box.y1 + kDistance);
        box.y0 = static_cast<int16_t>(box.y1 - 1);
    }
    // They only refine the order: a page with more than the table holds does without the rest.
    if (order_run->rules.full()) return;

    Leaf* rule = order_run->new_leaf();
    copy_rect_erect(box, *rule);
    rule->parent = &area;
    rule->kind = vertical ? RecordKind::kVerticalRule : RecordKind::kHorizontalRule;
    rule->direction = vertical ? kVertical : kHorizontal;
    rule->leaf_class = LeafClass::kVirtualRule;
    append_node(area.nontexts(), rule);
    order_run->rules.add(copy_of(*rule));
}

void addSolid(Leaf& area) {
    const bool vertical = area.direction != kHorizontal;
    const int beside = vertical ? kStacked : kSideBySide, behind = 1 - beside;
    // Where a paragraph begins and ends in the order of its lines.
    const auto start = [&](const Leaf& p) { return vertical ? -p.x1 : p.y0; };
    const auto end = [&](const Leaf& p) { return vertical ? -p.x0 : p.y1; };

    WorkTable<Leaf> paragraphs(count_nodes(area.head));
    for (Leaf* child = area.head; child != nullptr; child = child->next)
        paragraphs.add(whole_copy_of(*child));
    sort_flow(paragraphs, area.direction == kVertical, true);

    for (int i = 0; i < paragraphs.size(); i++) {
        for (int j = i + 1; j < paragraphs.size(); j++) {
            const Leaf &a = paragraphs[i], &b = paragraphs[j];
            const auto [size, larger] = std::minmax(a.size_value, b.size_value);
            if (larger < 1 || size * 100 / larger < 70 ||
                std::abs(end(a) - end(b)) > size * 3 / 2 || ocrGetGap(a, b, beside) > 2 * size ||
                ocrIsThereSolid(a, b, beside, 120, Across::kAll, Along::kAll))
                continue;
            const bool goes_on = std::any_of(
                paragraphs.begin() + j + 1, paragraphs.end(), [&, size = size](const Leaf& c) {
                    const int gap = start(c) - end(b);
                    return gap >= 0 && gap <= 2 * size &&
                           (ocrIsSameXY(c, a, behind, 50, Base::kSmaller) ||
                            ocrIsSameXY(c, b, behind, 50, Base::kSmaller));
                });
            if (!goes_on) setAdditionalSolid(area, a, b, vertical);
        }
    }
}

// ---- areas

/// Puts the text of a table or frame into the usual levels, as one column.
void addTableClass(Leaf& area) {
    const bool table = area.leaf_class == LeafClass::kTableArea;
    WorkTable<Leaf> texts(count_nodes(area.text_head));
    for (Leaf* text = area.text_head; text != nullptr; text = text->next) {
        if (!table && (ocrIsSentence(*text) || text->leaf_class == LeafClass::kUnset))
            text->leaf_class = LeafClass::kFrameText;
        texts.add(copy_of(*text));
    }
    ocrAddLeaf(&area, texts, table ? LeafClass::kTableColumnGroup : LeafClass::kFrameColumnGroup);
    ocrAddClassLeaf(&area, table ? LeafClass::kTableColumn : LeafClass::kFrameColumn);
    ocrAddClassLeaf(&area, table ? LeafClass::kTable : LeafClass::kSimpleFrame);
}

void analyzeFromBottom(Leaf& node) {
    for (Leaf *area = node.head, *next; area != nullptr; area = next) {
        next = area->next;
        for (Leaf* text = area->text_head; text != nullptr; text = text->next)
            if (!ocrIsSentence(*text)) analyzeFromBottom(*text);

        if (area->leaf_class == LeafClass::kTableArea ||
            area->leaf_class == LeafClass::kFrameArea) {
            addTableClass(*area);
        } else if (area->leaf_class == LeafClass::kArticleArea) {
            ocrMakeDanrakuTree(*area);
            addSolid(*area);
            ocrSetTitleAtt(*area);
            ocrGetSameDangumiGRP(*area);
            ocrGetTitleDang(*area);
            ocrGetHonbunDang(*area);
            ocrGetDangumi(*area);
            ocrGetNews(*area);
        }

        for (Leaf* other = area->nt_head; other != nullptr; other = other->next)
            analyzeFromBottom(*other);
    }
}

// ---- boxes of containers

/// Grows the box over the text below a node, except in containers.
void getTextRect(const Leaf& node, ErectRect& box) {
    for (const Leaf* child = node.head; child != nullptr; child = child->next) {
        if (is_container(child->kind)) continue;
        getTextRect(*child, box);
        if (ocrIsSentence(*child)) compare_rect_erect(*child, box);
    }
}

/// Shrinks containers to their text, by which they are sorted among the articles.
void modifyNonTextNWS(Leaf& node) {
    constexpr int16_t kEmpty = 30000;
    for (Leaf* child = node.head; child != nullptr; child = child->next) {
        if (is_container(child->kind)) {
            ErectRect text{{kEmpty, 0, kEmpty, 0}, 0, 0};
            getTextRect(*child, text);
            if (text.x0 != kEmpty) {
                copy_rect_erect(text, *child);
                if (child->head != nullptr) copy_rect_erect(text, *child->head);
            }
        }
        modifyNonTextNWS(*child);
    }
}

}  // namespace

void ocrAnalyzeStructure(int order_mode) {
    Leaf& root = *order_run->root;
    ocrMakeBigNewsTree(order_mode);
    ocrMoveFrame(root, order_mode);
    analyzeFromBottom(root);
    ocrMoveNonText(root);
    modifyNonTextNWS(root);
    ocrGetPageNum();
}

}  // namespace nuv::layout
