// Paragraphs of an article area, and what its titles are to the text around them.
//
// A text is a paragraph by itself. Texts of one line that stand on the same text line, torn apart
// by wide blanks, become one paragraph. A title is small when it heads the paragraph beside it.
// With text on all four sides it stands within the run of the text, unless a rule parts it from the
// paragraph before it: then it begins something new.
#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// ---- paragraphs

int direction_of_shape(const Leaf& leaf) {
    const int two_characters = 2 * leaf.size_value;
    if (leaf.width <= leaf.height) return leaf.height >= two_characters ? kVertical : kUndecided;
    return leaf.width >= two_characters ? kHorizontal : kUndecided;
}

/// The direction both can be read in. Short texts are often measured wrong, so where they differ,
/// their shapes decide.
std::optional<int> getCheckDir(const Leaf& a, const Leaf& b) {
    if (a.direction == b.direction) return a.direction;
    const int shape_a = direction_of_shape(a), shape_b = direction_of_shape(b);
    if (shape_a == kUndecided && shape_b == kUndecided) return std::nullopt;
    if (shape_a == kUndecided) return shape_b;
    if (shape_b == kUndecided || shape_a == shape_b) return shape_a;
    return std::nullopt;
}

/// Whether text of several lines stands close above or below a piece (in vertical writing, right or
/// left of it) that spans it and doesn't reach the other piece.
bool has_own_column(const Leaf& area, const Leaf& piece, const Leaf& other, int direction) {
    constexpr int kNear = 3;  // characters
    const int placement = direction == kVertical ? kSideBySide : kStacked;
    for (const Leaf* list : {area.text_head, area.head})
        for (const Leaf* text = list; text != nullptr; text = text->next)
            if (!ocrIsOneLine(*text, false) &&
                ocrIsSameXY(piece, *text, placement, 90, Base::kFirst) &&
                !ocrIsSameXY(other, *text, placement, 1, Base::kSmaller) &&
                ocrGetGap(piece, *text, placement) <= kNear * piece.size_value)
                return true;
    return false;
}

bool isSameLine(const Leaf& area, const Leaf& a, const Leaf& b) {
    constexpr int kWidestBlank = 5;  // characters
    if (!kRows.meet(a, b) && !kColumns.meet(a, b)) return false;
    if (!ocrIsOneLine(a, false) || !ocrIsOneLine(b, false)) return false;
    if (!ocrIsSameCwidth(a.size_value, b.size_value, 200)) return false;
    const auto direction = getCheckDir(a, b);
    return direction && ocrGetGap(a, b, *direction) <= kWidestBlank * a.size_value &&
           ocrIsSameXY(a, b, *direction, 50, Base::kSmaller) &&
           !ocrIsThereSolid(a, b, *direction, 1, Across::kAll, Along::kAll) &&
           // Headings of two columns are no line.
           !(has_own_column(area, a, b, *direction) && has_own_column(area, b, a, *direction));
}

/// The first text of the area and all that stand on its line.
void gather_line(Leaf& area, WorkTable<Leaf*>& group) {
    group.cut(0);
    group.add(area.text_head);
    for (Leaf* text = area.text_head->next; text != nullptr; text = text->next)
        if (std::any_of(group.begin(), group.end(),
                        [&](const Leaf* member) { return isSameLine(area, *member, *text); }))
            group.add(text);
}

void add_paragraph(Leaf& area, Leaf* text) {
    if (ocrIsSentence(*text) || text->leaf_class == LeafClass::kUnset)
        text->leaf_class = LeafClass::kParagraph;
    ocrMoveLeaf(&area, text);
}

void add_line_paragraph(Leaf& area, std::span<Leaf*> pieces) {
    Leaf* node = ocrJoinTree(&area);
    node->leaf_class = LeafClass::kLineParagraph;
    copy_rect_erect(*pieces[0], *node);
    for (Leaf* piece : pieces) {
        ocrMoveLeaf(node, piece);
        piece->leaf_class = LeafClass::kLinePiece;
        compare_rect_erect(*piece, *node);
    }
    ocrGetDir(*node);
    node->line_count = 1;
}

// ---- titles

/// What stands nearest to a title on each side; null: nothing.
struct Neighbours {
    const Leaf *right = nullptr, *left = nullptr, *above = nullptr, *below = nullptr;
};

/// Keeps the candidate when it lies on one side of the title and nearer than the one known there.
void keep_nearest(const Leaf& title, const Leaf& candidate, const Axis& axis, const Leaf*& before,
                  const Leaf*& after) {
    if (candidate.*axis.first > title.*axis.last) {
        if (after == nullptr || candidate.*axis.first < after->*axis.first) after = &candidate;
    } else if (title.*axis.first > candidate.*axis.last) {
        if (before == nullptr || candidate.*axis.last > before->*axis.last) before = &candidate;
    }
}

/// Across the writing direction only text of several lines counts.
Neighbours getNearDanraku(const Leaf& area, const Leaf& title) {
    Neighbours near;
    const bool vertical = title.direction == kVertical;
    for (const Leaf* c = area.head; c != nullptr; c = c->next) {
        if (c->kind == RecordKind::kTitle) continue;
        const bool several_lines = !ocrIsOneLine(*c, false);
        if ((vertical || several_lines) && ocrIsSameXY(title, *c, kStacked, 1, Base::kSmaller))
            keep_nearest(title, *c, kRows, near.above, near.below);
        if ((!vertical || several_lines) && ocrIsSameXY(title, *c, kSideBySide, 1, Base::kSmaller))
            keep_nearest(title, *c, kColumns, near.left, near.right);
    }
    return near;
}

bool isSmallTitle(const Neighbours& near, const Leaf& title) {
    const bool vertical = title.direction == kVertical;
    const int placement = vertical ? kSideBySide : kStacked;
    bool same_direction = false;
    for (const Leaf* text :
         {vertical ? near.right : near.below, vertical ? near.left : near.above}) {
        if (text == nullptr) continue;
        if (!ocrIsSameXY(title, *text, placement, 90, Base::kFirst)) return false;
        if (text->direction == title.direction) same_direction = true;
    }
    return same_direction;
}

/// Whether no rule parts the title from the paragraph before it. The page's rules stay sorted.
bool isNakaTitle(const Neighbours& near, const Leaf& title) {
    if (!near.right || !near.left || !near.above || !near.below) return false;
    const bool vertical = title.direction == kVertical;
    ocrQuickSort(order_run->rules, vertical ? SortKey::kLeft : SortKey::kBottom,
                 vertical ? kVertical : kHorizontal, true);
    for (const Leaf& rule : order_run->rules) {
        if (rule.leaf_class == LeafClass::kVirtualRule) continue;
        if (vertical) {
            if (rule.direction != kHorizontal && title.x1 < rule.x0)
                return near.right->x0 < rule.x0;
        } else {
            if (rule.direction != kVertical && rule.y1 < title.y0) return near.above->y1 > rule.y1;
        }
    }
    return true;
}

}  // namespace

void ocrMakeDanrakuTree(Leaf& area) {
    WorkTable<Leaf*> group;
    while (area.text_head != nullptr) {
        gather_line(area, group);
        if (group.size() == 1)
            add_paragraph(area, group[0]);
        else
            add_line_paragraph(area, group);
    }
}

void ocrSetTitleAtt(Leaf& area) {
    for (Leaf* title = area.head; title != nullptr; title = title->next) {
        if (title->kind != RecordKind::kTitle) continue;
        const Neighbours near = getNearDanraku(area, *title);
        title->leaf_class = isSmallTitle(near, *title)  ? LeafClass::kSmallTitle
                            : isNakaTitle(near, *title) ? LeafClass::kInTextTitle
                                                        : LeafClass::kTitle;
    }
}

}  // namespace nuv::layout
