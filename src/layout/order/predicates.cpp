// Overlaps, gaps and what lies in them; titles, single lines, and what a node's text amounts to.
#include "layout/order/predicates.h"

#include <cstdlib>

#include "layout/nodes/geometry.h"

namespace nuv::layout {
namespace {

/// The axes and the length that a placement means.
struct View {
    const Axis& along;
    const Axis& across;
    int16_t ErectRect::*length;  // across
};
// Whatever isn't kStacked counts as side by side, which is why a writing direction can be passed
// here too.
View view(int placement) {
    if (placement == kStacked) return {kRows, kColumns, &ErectRect::width};
    return {kColumns, kRows, &ErectRect::height};
}

int larger_length(const ErectRect& a, const ErectRect& b, const View& v) {
    return std::max(a.*v.length, b.*v.length);
}

// The comparison is strict, so ranges that only touch don't meet: 0 to 10 and 10 to 20 fail
// because 10 < 10 is false.
bool meet_strictly(const Rect& a, const Rect& b, const Axis& axis) {
    return a.*axis.first < b.*axis.last && b.*axis.first < a.*axis.last;
}
bool meet_strictly(const Rect& a, const Rect& b) {
    return meet_strictly(a, b, kColumns) && meet_strictly(a, b, kRows);
}

/// The space that two boxes span; nothing when it is empty.
std::optional<ErectRect> getSpaceArea(const Rect& a, const Rect& b, int placement, Across across,
                                      Along along) {
    const View v = view(placement);
    ErectRect space{};
    const auto span = [&](const Axis& axis, auto first, auto last) {
        space.*axis.first = first(a.*axis.first, b.*axis.first);
        space.*axis.last = last(a.*axis.last, b.*axis.last);
    };
    const auto smaller = [](int16_t p, int16_t q) { return std::min(p, q); };
    const auto larger = [](int16_t p, int16_t q) { return std::max(p, q); };
    // The whole extent of both boxes along the placement; for kGap the next step replaces it.
    span(v.along, smaller, larger);
    if (along == Along::kGap) {
        // From the end of the nearer box to the start of the farther one, whichever of them is a:
        // rows 10 to 20 and 40 to 60 give 20 to 40. For boxes that overlap, the ends come out
        // reversed, 50 to 40 for rows 10 to 50 and 40 to 60, and the size test below turns the
        // space down.
        space.*v.along.first = smaller(a.*v.along.last, b.*v.along.last);
        space.*v.along.last = larger(a.*v.along.first, b.*v.along.first);
    }
    // With kShared the larger start and the smaller end are taken, so boxes that share nothing
    // across leave an empty space.
    if (across == Across::kAll)
        span(v.across, smaller, larger);
    else
        span(v.across, larger, smaller);
    space.set_size();
    if (space.width < 1 || space.height < 1) return std::nullopt;
    return space;
}

/// The space between two boxes that leaves are sought in, and the length they need.
class Gap {
  public:
    Gap(const ErectRect& a, const ErectRect& b, int placement, int percent, Across across,
        Along along)
        : view_(view(placement)),
          space_(getSpaceArea(a, b, placement, across, along)),
          larger_(larger_length(a, b, view_)),
          percent_(percent) {}

    // To be asked first: without it long_enough() could divide by zero and space() could read an
    // empty optional. The callers rely on && or an early return for that.
    bool open() const { return space_.has_value() && larger_ > 0; }
    // The share is taken of the longer box, not of the gap: a leaf 90 wide between boxes 80 and
    // 120 wide has 75 percent.
    bool long_enough(const Leaf& leaf) const {
        return leaf.*view_.length * 100 / larger_ >= percent_;
    }
    const Rect& space() const { return *space_; }

  private:
    // Must stay declared before larger_, whose initializer reads it; members are initialized in
    // the order of their declaration.
    View view_;
    std::optional<ErectRect> space_;
    int larger_, percent_;
};

/// A height (in vertical writing, a width) below this share of the character size is one line.
bool is_flat(const Leaf& leaf) {
    // In percent, leaving room for loose boxes around a line: with characters of 20, a height of
    // 45 gives 225 and is one line, while 46 gives 230 and is not. A leaf of unknown size 0 is
    // never flat.
    constexpr int kTwoLines = 230;
    const int thickness = leaf.direction == kVertical ? leaf.width : leaf.height;
    return leaf.size_value > 0 && thickness * 100 / leaf.size_value < kTwoLines;
}
bool is_unplaced_text(const Leaf& leaf) {
    return ocrIsSentence(leaf) && leaf.leaf_class == LeafClass::kUnset;
}
bool is_on_text_line(const Leaf& leaf) {
    return leaf.leaf_class == LeafClass::kLineParagraph || leaf.leaf_class == LeafClass::kLinePiece;
}

// One single line anywhere below the node is enough. A child that isn't one itself is still
// searched, down to the last level.
bool holds_one_line(const Leaf& node) {
    for (const Leaf* c = node.head; c != nullptr; c = c->next) {
        if (is_on_text_line(*c)) return true;
        const bool lone = c->leaf_class == LeafClass::kParagraph || is_unplaced_text(*c);
        if (lone && c->line_count < 2 && is_flat(*c)) return true;
        if (holds_one_line(*c)) return true;
    }
    return false;
}

/// Text below a node, weighted by its area.
struct TextSums {
    // Its sign alone decides the direction in ocrGetDir.
    int64_t balance = 0;  // horizontal less vertical
    int64_t area = 0, sizes = 0;
    int lines = 0;

    void count(const Leaf& leaf) {
        // Areas are counted in hundreds, so a box of 300 by 40 weighs 120 and one below 100 weighs
        // nothing, though its lines still count. Text of another direction adds to the area and
        // the sizes but not to the balance.
        const int64_t part = int64_t{leaf.width} * leaf.height / 100;
        if (leaf.direction == kHorizontal) balance += part;
        if (leaf.direction == kVertical) balance -= part;
        area += part;
        sizes += part * leaf.size_value;
        lines += leaf.line_count;
    }
    // Text can hang below a node in three lists. Children are counted when they are text and
    // searched in either case, the entries of the text list are all counted, and non-text leaves
    // add only what lies below them.
    void add(const Leaf& node) {
        for (const Leaf* c = node.head; c != nullptr; c = c->next) {
            if (ocrIsSentence(*c)) count(*c);
            add(*c);
        }
        for (const Leaf* text = node.text_head; text != nullptr; text = text->next)
            count(*text);
        for (const Leaf* other = node.nt_head; other != nullptr; other = other->next)
            add(*other);
    }
};

}  // namespace

bool ocrIsSameXY(const ErectRect& a, const ErectRect& b, int placement, int percent, Base base) {
    const View v = view(placement);
    // Boxes that don't meet fail here whatever the percentage, so even 0 percent asks for a real
    // overlap.
    if (!meet_strictly(a, b, v.across)) return false;
    const auto lengths = std::minmax(a.*v.length, b.*v.length);
    const int length = base == Base::kFirst     ? a.*v.length
                       : base == Base::kSecond  ? b.*v.length
                       : base == Base::kSmaller ? lengths.first
                                                : lengths.second;
    // This is the plain difference of the edges: columns 0 to 99 and 50 to 149, each 100 wide,
    // overlap by 49 and so share 49 percent, not 50.
    const int overlap = std::min(a.*v.across.last, b.*v.across.last) -
                        std::max(a.*v.across.first, b.*v.across.first);
    return length > 0 && overlap * 100 / length >= percent;
}

// The sign is dropped: rows 10 to 20 and 40 to 60 give 20, rows 10 to 50 and 40 to 60 give 10. A
// caller that must tell a gap from an overlap has to test for that separately.
int ocrGetGap(const Rect& a, const Rect& b, int placement) {
    const Axis& along = view(placement).along;
    return std::abs(std::max(a.*along.first, b.*along.first) -
                    std::min(a.*along.last, b.*along.last));
}

const Leaf* ocrIsThereSolid(const ErectRect& a, const ErectRect& b, int placement, int percent,
                            Across across, Along along) {
    const Gap gap(a, b, placement, percent, across, along);
    if (!gap.open()) return nullptr;
    // What parts stacked boxes is a horizontal rule, what parts neighbours a vertical one; rules
    // of the other direction are passed over.
    const int crossing = placement == kStacked ? kHorizontal : kVertical;
    // Reads the run's table of rules, so makeSolidNonTextTable() has to come first. With several
    // matches the earliest in the table wins.
    for (const Leaf& rule : order_run->rules)
        if (rule.direction == crossing && gap.long_enough(rule) && meet_strictly(rule, gap.space()))
            return &rule;
    return nullptr;
}

bool ocrIsThereNormalTitle(const ErectRect& a, const ErectRect& b, std::span<const Leaf> table,
                           int placement, int percent, Across across) {
    const Gap gap(a, b, placement, percent, across, Along::kGap);
    // Both the leaf's own class and that of the first title record found in it must be kTitle. A
    // leaf classed as a title without any title record in it doesn't count, since an empty
    // optional equals no class.
    return gap.open() && std::any_of(table.begin(), table.end(), [&](const Leaf& leaf) {
               return leaf.leaf_class == LeafClass::kTitle &&
                      ocrIsTitle(leaf) == LeafClass::kTitle && gap.long_enough(leaf) &&
                      meet_strictly(leaf, gap.space());
           });
}

bool ocrIsThereBLK(const ErectRect& a, const ErectRect& b, std::span<const Leaf> table,
                   int placement, int percent, Across across) {
    const View v = view(placement);
    const Gap gap(a, b, placement, percent, across, Along::kGap);
    // Stricter along the placement than the tests above: the leaf must lie wholly within the gap,
    // edges included, while across it has only to meet the space.
    return gap.open() && std::any_of(table.begin(), table.end(), [&](const Leaf& leaf) {
               return gap.long_enough(leaf) && meet_strictly(leaf, gap.space(), v.across) &&
                      leaf.*v.along.first >= gap.space().*v.along.first &&
                      leaf.*v.along.last <= gap.space().*v.along.last;
           });
}

// Being beside a box takes at least 1 percent of the smaller length after rounding down. An
// overlap of 1 between lengths of 200 gives 0 and fails.
bool is_between(const Leaf& leaf, const ErectRect& a, const ErectRect& b, int placement) {
    const Axis& along = view(placement).along;
    return !along.meet(a, b) && leaf.*along.first >= std::min(a.*along.last, b.*along.last) &&
           leaf.*along.last <= std::max(a.*along.first, b.*along.first) &&
           ocrIsSameXY(leaf, a, placement, 1, Base::kSmaller) &&
           ocrIsSameXY(leaf, b, placement, 1, Base::kSmaller);
}

bool ocrIsSameRO(const Rect& a, const Rect& b) {
    return a.x0 == b.x0 && a.x1 == b.x1 && a.y0 == b.y0 && a.y1 == b.y1;
}

// Children are asked before the leaf itself, so a title deep in the tree decides over one above
// it. The class returned can be any that the title's leaf carries, which is why callers compare
// it.
std::optional<LeafClass> ocrIsTitle(const Leaf& leaf) {
    for (const Leaf* child = leaf.head; child != nullptr; child = child->next)
        if (const auto title = ocrIsTitle(*child)) return title;
    if (leaf.kind == RecordKind::kTitle) return leaf.leaf_class;
    return std::nullopt;
}

// Sizes 20 and 25 give 125 and match from that percentage on. A size of 0 matches nothing, not
// even another 0.
bool ocrIsSameCwidth(int size1, int size2, int percent) {
    const auto [smaller, larger] = std::minmax(size1, size2);
    return smaller > 0 && larger * 100 / smaller <= percent;
}

bool ocrIsOneLine(const Leaf& leaf, bool deep) {
    if (is_on_text_line(leaf)) return true;
    if (ocrIsDanraku(leaf) || is_unplaced_text(leaf)) {
        // Several lines settle it at once, even with `deep`. A paragraph of at most one line that
        // is too thick falls through, and then only the text below it can still make it one line.
        if (leaf.line_count > 1) return false;
        if (is_flat(leaf)) return true;
    }
    return deep && holds_one_line(leaf);
}

bool ocrIsJiage_Jisage(const Leaf* a, const Leaf* b) {
    if (a == nullptr || b == nullptr || a == b) return true;
    return !a->cut_short || b->indented;
}

// The size is a mean weighted by area: weights of 100 at size 20 and 300 at size 12 give 5600 /
// 400 = 14. A tie, or a node without text, comes out horizontal, and without text the size and
// line count are 0.
void ocrGetDir(Leaf& node) {
    TextSums text;
    text.add(node);
    node.direction = text.balance < 0 ? kVertical : kHorizontal;
    node.size_value = text.area > 0 ? static_cast<int16_t>(text.sizes / text.area) : 0;
    node.line_count = static_cast<uint16_t>(text.lines);
}

void ocrChangeTableTextXY(Leaf* first) {
    for (Leaf* text = first; text != nullptr; text = text->next) {
        // Titles, captions and small text keep their own boxes.
        if (text->kind != RecordKind::kText && text->kind != RecordKind::kCaptionBefore) continue;
        const SectionBlock* cell = text->record->section->attached;
        // Only the leaf's box changes; the section and its record keep theirs.
        if (cell != nullptr && if_bs_rect_within(*text, *cell)) copy_rect_erect(*cell, *text);
    }
}

}  // namespace nuv::layout
