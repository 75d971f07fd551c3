// The top of the logical tree: regions between long rules, and what lies in them.
//
// A long rule sets the parts of a page apart like a fence: text on one side doesn't run on on the
// other. So the page is first cut along its long rules, and along pictures so long and thin that
// they look like one. A headline that stands alone over columns cuts it, too. Every record then
// gets a leaf below the area that holds its centre. A frame laid out like a page of its own is cut
// along its own rules in the same way; the text of tables and simpler frames stays together.
#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/order/builders.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"

namespace nuv::layout {
namespace {

// ---- long rules

constexpr int kAlwaysLong = 90;  // percent of the page

const Axis& axis_along(int direction) {
    return direction == kVertical ? kRows : kColumns;
}
int16_t ErectRect::*length_along(int direction) {
    return direction == kVertical ? &ErectRect::height : &ErectRect::width;
}
int page_length(int direction) {
    return direction == kVertical ? order_run->area.height : order_run->area.width;
}

/// The larger of the text lengths next to a rule on either side.
int getLongNext(const Leaf& rule) {
    constexpr int kNoText = 10000;
    const Axis& across = rule.direction == kVertical ? kColumns : kRows;
    const OrderRecord *before = nullptr, *after = nullptr;
    for (const OrderRecord& text : order_run->records.subspan(1)) {
        if (!ocrIsSentence(text.kind)) continue;
        if (text.*across.last < rule.*across.first) {
            if (before == nullptr || text.*across.last > before->*across.last) before = &text;
        } else if (text.*across.first > rule.*across.last) {
            if (after == nullptr || text.*across.first < after->*across.first) after = &text;
        }
    }
    if (before == nullptr && after == nullptr) return kNoText;
    const auto length = length_along(rule.direction);
    return std::max(before ? before->*length : 0, after ? after->*length : 0);
}

/// Sets the leaf's weight to its share of the page, in percent.
bool isLongSolid(Leaf& rule) {
    constexpr int kNeverLong = 60;
    const int length = rule.*length_along(rule.direction), page = page_length(rule.direction);
    rule.weight = 0;
    if (page < 1) return false;
    rule.weight = static_cast<int16_t>(length * 100 / page);
    if (rule.weight >= kAlwaysLong) return true;
    return rule.weight >= kNeverLong && length >= getLongNext(rule) * 11 / 10;
}

bool isLongPic(Leaf& picture) {
    constexpr int kThin = 14;
    picture.direction = picture.height > picture.width ? kVertical : kHorizontal;
    const auto [thickness, length] = std::minmax(picture.width, picture.height);
    if (thickness < 1) return false;
    const bool is_long = isLongSolid(picture);
    return length / thickness > kThin ? is_long : picture.weight >= kAlwaysLong;
}

/// The longest first.
void gather_long_rules(WorkTable<Leaf>& table) {
    for (Leaf& rule : order_run->rules) {
        Leaf copy = copy_of(rule);
        if (isLongSolid(copy)) table.add(copy);
    }
    for (Leaf& picture : order_run->nontexts) {
        Leaf copy = copy_of(picture);
        if (isLongPic(copy)) table.add(copy);
    }
    ocrQuickSort(table, SortKey::kWeight, kHorizontal, true);
}

// ---- areas

Leaf* add_area(Leaf& node, LeafClass leaf_class) {
    Leaf* area = ocrJoinTree(&node);
    copy_rect_erect(node, *area);
    area->leaf_class = leaf_class;
    return area;
}

bool isSolidInBigNews(const Leaf& area, const Leaf& rule) {
    const int along = rule.direction == kVertical ? kSideBySide : kStacked;
    return ocrIsSameXY(area, rule, along, 50, Base::kFirst) &&
           ocrIsSameXY(area, rule, 1 - along, 50, Base::kSecond);
}

/// Cuts the area before `first`. The last piece: the area itself when `first` to `last` reach its
/// edge.
Leaf* splitBigNews(Leaf* area, const Axis& across, int first, int last) {
    constexpr int kEdge = 5;
    if (first <= area->*across.first + kEdge || last >= area->*across.last - kEdge) return area;

    Leaf* rest = order_run->new_leaf();
    copy_rect_erect(*area, *rest);
    rest->leaf_class = area->leaf_class;
    rest->parent = area->parent;
    rest->*across.first = static_cast<int16_t>(first);
    area->*across.last = static_cast<int16_t>(first - 1);
    rest->set_size();
    area->set_size();
    insert_node_after(area->parent->children(), rest, area);
    return rest;
}

/// Cuts a node into areas along the long rules that stand directly in it.
void add_areas(Leaf& node, std::span<Leaf> long_rules) {
    add_area(node, LeafClass::kArticleArea);
    for (const Leaf& rule : long_rules) {
        if (rule.record->parent != node.record) continue;
        const Axis& across = rule.direction == kVertical ? kColumns : kRows;
        for (Leaf* area = node.head; area != nullptr; area = area->next)
            if (isSolidInBigNews(*area, rule))
                area = splitBigNews(area, across, rule.*across.first, rule.*across.last);
    }
}

// ---- headlines over columns

/// Whether a text has its rows of the page for itself.
bool stands_alone(const OrderRecord& text) {
    const auto page = order_run->records.subspan(1);
    return std::none_of(page.begin(), page.end(), [&](const OrderRecord& other) {
        return &other != &text && other.parent == text.parent && other.kind != RecordKind::kNoise &&
               kRows.meet(other, text);
    });
}

const OrderRecord* next_below(const OrderRecord& text) {
    const OrderRecord* next = nullptr;
    for (const OrderRecord* t = text.parent->text_head; t != nullptr; t = t->next)
        if (t->y0 > text.y1 && (next == nullptr || t->y0 < next->y0)) next = t;
    return next;
}

/// Whether two columns flow around a text and meet below it.
bool is_inset(const OrderRecord& text) {
    bool left = false, right = false;
    for (const OrderRecord* t = text.parent->text_head; t != nullptr; t = t->next) {
        if (t->y0 <= text.y1 || !kColumns.meet(*t, text)) continue;
        left |= kColumns.middle(*t) < text.x0;
        right |= kColumns.middle(*t) > text.x1;
    }
    return left && right;
}

/// Whether the text on the rows of `first` stands in columns, and a headline over several or in the
/// middle of them. Where the columns flow around an inset, headline and inset are read together.
bool heads_columns(const OrderRecord& headline, const OrderRecord& first) {
    ErectRect row = first;
    bool columns = false;
    int below = 0;
    for (const OrderRecord* text = first.parent->text_head; text != nullptr; text = text->next) {
        if (!kRows.meet(*text, first)) continue;
        if (is_inset(*text)) return false;
        compare_rect_erect(*text, row);
        columns |= !kColumns.meet(*text, first);
        below += kColumns.meet(*text, headline);
    }
    return columns && (below > 1 || std::abs(kColumns.middle(headline) - kColumns.middle(row)) <=
                                        headline.size_value);
}

/// The first text below a headline that isn't part of it, as a byline is: low, and alone as well.
const OrderRecord* first_behind(const OrderRecord& headline) {
    constexpr int kMostLines = 3;
    const OrderRecord* text = next_below(headline);
    for (int i = 0; i < kMostLines && text != nullptr; i++) {
        if (text->height > headline.height || !stands_alone(*text)) break;
        text = next_below(*text);
    }
    return text;
}

/// Gives headlines that stand alone over columns areas of their own, so that all columns above are
/// read before and all below after them.
void cut_at_headlines(Leaf& page) {
    for (const OrderRecord* title = page.record->text_head; title != nullptr; title = title->next) {
        if (title->kind != RecordKind::kTitle || title->direction == kVertical ||
            !stands_alone(*title))
            continue;
        const OrderRecord* first = first_behind(*title);
        if (first == nullptr || !heads_columns(*title, *first)) continue;
        for (const int cut : {title->y0, first->y0})
            for (Leaf* area = page.head; area != nullptr; area = area->next)
                if (kColumns.meet(*area, *title)) area = splitBigNews(area, kRows, cut, cut);
    }
}

bool holds_centre(const Rect& area, const Rect& box) {
    const int x = kColumns.middle(box), y = kRows.middle(box);
    return area.x0 <= x && x <= area.x1 && area.y0 <= y && y <= area.y1;
}
Leaf* area_of(const Leaf& node, const Rect& box) {
    Leaf* area = node.head;
    while (area != nullptr && !holds_centre(*area, box))
        area = area->next;
    return area;
}

// ---- leaves of the records

/// Notes whether the first line starts late and whether the last one ends early.
void checkJisage(Leaf& text) {
    constexpr int kThinnest = 16;
    const TextLine *first = text.record->section->line_head,
                   *last = text.record->section->line_tail;
    if (first == nullptr || last == nullptr || first->next == nullptr || last->prev == nullptr ||
        (text.direction != kHorizontal && text.direction != kVertical))
        return;
    const Axis& along = axis_along(text.direction);
    const auto thickness = length_along(1 - text.direction);

    if (first->*thickness > kThinnest) {
        const int second_start = first->next->*along.first, start = first->*along.first;
        const int usual = second_start > start ? text.*along.first : second_start;
        text.indented = (start - usual) * 100 / first->*thickness > 64;
    }
    if (last->*thickness > kThinnest) {
        const int previous_end = last->prev->*along.last, end = last->*along.last;
        const int usual = previous_end < end ? text.*along.last : previous_end;
        text.cut_short = (usual - end) * 100 / last->*thickness >= 200;
    }
}

Leaf* add_record(OrderRecord& record, Leaf& node, List<Leaf> list) {
    constexpr int kUsualSize = 10;
    Leaf* leaf = order_run->new_leaf();
    ocrSai2RoCopy(record, *leaf);
    if (leaf->size_value < 1) leaf->size_value = kUsualSize;
    leaf->parent = &node;
    append_node(list, leaf);
    return leaf;
}

void add_text(OrderRecord& record, Leaf& node) {
    if (record.kind == RecordKind::kSmallText) return;
    Leaf* leaf = add_record(record, node, node.texts());
    if (node.kind == RecordKind::kTable) leaf->direction = kHorizontal;
    checkJisage(*leaf);
}

/// Noise counts only when it holds text.
bool takes_part(const OrderRecord& nontext) {
    return nontext.kind != RecordKind::kNoise || nontext.text_head != nullptr;
}

void add_nontext(OrderRecord& record, Leaf& node) {
    if (!takes_part(record)) return;
    Leaf* leaf = add_record(record, node, node.nontexts());
    for (OrderRecord* text = record.text_head; text != nullptr; text = text->next)
        add_text(*text, *leaf);
    for (OrderRecord* other = record.nt_head; other != nullptr; other = other->next)
        add_nontext(*other, *leaf);
}

/// A record whose centre lies outside the page area gets no leaf.
void joinBLKLeaf() {
    const Leaf& root = *order_run->root;
    for (OrderRecord* text = root.record->text_head; text != nullptr; text = text->next)
        if (Leaf* area = area_of(root, *text)) add_text(*text, *area);
    for (OrderRecord* other = root.record->nt_head; other != nullptr; other = other->next)
        if (Leaf* area = area_of(root, *other)) add_nontext(*other, *area);
}

/// Gives the text of all tables the boxes of its cells.
void changeTableTextXY(const Leaf& node) {
    for (const Leaf* leaf = node.nt_head; leaf != nullptr; leaf = leaf->next) {
        if (leaf->kind == RecordKind::kTable)
            ocrChangeTableTextXY(leaf->text_head);
        else
            changeTableTextXY(*leaf);
    }
}

// ---- the insides of frames, pictures and tables

/// Whether the text covers little of the frame, or is mostly single lines.
bool isSimpleLayout(const Leaf& frame) {
    if (frame.text_head == nullptr) return false;
    const auto part = [](const Leaf& leaf) { return int64_t{leaf.width} * leaf.height / 10; };
    int64_t covered = 0, free = part(frame);
    int texts = 0, single_lines = 0;
    for (const Leaf* text = frame.text_head; text != nullptr; text = text->next) {
        covered += part(*text);
        texts++;
        single_lines += ocrIsOneLine(*text, false);
    }
    for (const Leaf* other = frame.nt_head; other != nullptr; other = other->next)
        free -= part(*other);
    const int limit = frame.kind == RecordKind::kFrame ? 40 : 25;
    return (free > 0 && covered * 100 / free <= limit) || single_lines * 100 / texts > 79;
}

void move_to(Leaf* leaf, Leaf& target, List<Leaf> list) {
    ocrDeleteLeaf(leaf);
    leaf->parent = &target;
    append_node(list, leaf);
}

Leaf& nearest_area(const Leaf& node, const Rect& box) {
    Leaf* nearest = node.head;
    for (Leaf* area = nearest->next; area != nullptr; area = area->next)
        if (ocrGetGap(*area, box, kStacked) < ocrGetGap(*nearest, box, kStacked)) nearest = area;
    return *nearest;
}

/// Moves one of the node's member lists to its areas: first what lies in one, then the rest. A
/// simple area takes all as they come.
void distribute(Leaf& node, List<Leaf> (Leaf::*list)()) {
    const bool simple = node.head->leaf_class != LeafClass::kArticleArea;
    for (const bool inside : {!simple, false}) {
        for (Leaf *leaf = (node.*list)().head, *next; leaf != nullptr; leaf = next) {
            next = leaf->next;
            Leaf* area = inside ? area_of(node, *leaf) : &nearest_area(node, *leaf);
            if (area != nullptr) move_to(leaf, *area, (area->*list)());
        }
    }
}

/// Text that stays together, whatever rules there are.
void add_simple_area(Leaf& node) {
    const bool table = node.kind == RecordKind::kTable;
    add_area(node, table ? LeafClass::kTableArea : LeafClass::kFrameArea);
    for (Leaf* text = node.text_head; text != nullptr; text = text->next)
        text->leaf_class = table ? LeafClass::kTableText : LeafClass::kFrameText;
    node.leaf_class = table ? LeafClass::kTable : LeafClass::kSimpleFrame;
}

void makeNonTextBigNews(const Leaf& node, std::span<Leaf> long_rules, int order_mode) {
    for (Leaf* area = node.head; area != nullptr; area = area->next) {
        for (Leaf* holder = area->nt_head; holder != nullptr; holder = holder->next) {
            if (holder->text_head == nullptr && holder->nt_head == nullptr) continue;
            if (order_mode == 1 || holder->kind == RecordKind::kTable || isSimpleLayout(*holder))
                add_simple_area(*holder);
            else
                add_areas(*holder, long_rules);
            distribute(*holder, &Leaf::texts);
            distribute(*holder, &Leaf::nontexts);
            makeNonTextBigNews(*holder, long_rules, order_mode);
        }
    }
}

void getDir(Leaf& node) {
    ocrGetDir(node);
    for (Leaf* area = node.head; area != nullptr; area = area->next) {
        ocrGetDir(*area);
        for (Leaf* other = area->nt_head; other != nullptr; other = other->next)
            if (is_container(other->kind)) getDir(*other);
    }
}

}  // namespace

void ocrMakeBigNewsTree(int order_mode) {
    Leaf& root = *order_run->root;
    WorkTable<Leaf> long_rules;
    gather_long_rules(long_rules);
    if (order_mode == 1) {
        add_area(root, LeafClass::kFrameArea);
    } else {
        add_areas(root, long_rules);
        cut_at_headlines(root);
    }
    joinBLKLeaf();
    for (const Leaf* area = root.head; area != nullptr; area = area->next)
        changeTableTextXY(*area);
    makeNonTextBigNews(root, long_rules, order_mode);
    getDir(root);
}

}  // namespace nuv::layout
