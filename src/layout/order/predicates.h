// The tests on leaves that every builder and sorter of the reading order decides with.
//
// Shares are whole percents, rounded down. Two boxes lie side by side or one above the other: the
// first compares their rows and looks along the columns, the second the other way round. A writing
// direction can be given for a placement: horizontal text runs side by side.
#pragma once

#include <optional>

#include "layout/order/leaf.h"

namespace nuv::layout {

enum Placement { kSideBySide = 0, kStacked = 1 };
/// The length that an overlap is a share of.
enum class Base { kFirst, kSecond, kSmaller, kLarger };

/// Whether two boxes share at least `percent` of a length across their placement. One common row or
/// column is no overlap.
bool ocrIsSameXY(const ErectRect& a, const ErectRect& b, int placement, int percent, Base base);
/// Their distance along the placement; for boxes that overlap, the length of the overlap.
int ocrGetGap(const Rect& a, const Rect& b, int placement);

/// Which space two boxes span. Along the placement: the gap between them, or all from the one's
/// start to the other's end. Across: what they share, or all that either covers.
enum class Along { kAll, kGap };
enum class Across { kShared, kAll };

/// The first rule that crosses the space of two boxes and is at least `percent` as long as the
/// larger of them; null: none.
const Leaf* ocrIsThereSolid(const ErectRect& a, const ErectRect& b, int placement, int percent,
                            Across across, Along along);
/// Whether a plain title, and whether any leaf at all, of the table lies in the gap.
bool ocrIsThereNormalTitle(const ErectRect& a, const ErectRect& b, std::span<const Leaf> table,
                           int placement, int percent, Across across);
bool ocrIsThereBLK(const ErectRect& a, const ErectRect& b, std::span<const Leaf> table,
                   int placement, int percent, Across across);
/// Whether a leaf lies in the gap of two boxes that are apart, and beside both of them.
bool is_between(const Leaf& leaf, const ErectRect& a, const ErectRect& b, int placement);

inline bool ocrIsSentence(const Leaf& leaf) {
    return ocrIsSentence(leaf.kind);
}
bool ocrIsSameRO(const Rect& a, const Rect& b);
/// The class of the first title at or below the leaf.
std::optional<LeafClass> ocrIsTitle(const Leaf& leaf);
/// Whether the larger of two character sizes is at most `percent` of the smaller.
bool ocrIsSameCwidth(int size1, int size2, int percent);
/// Whether the leaf reads as one line; with `deep`, whether a paragraph below it does.
bool ocrIsOneLine(const Leaf& leaf, bool deep);
inline bool ocrIsDanraku(const Leaf& leaf) {
    return level_of(leaf.leaf_class) == Level::kParagraph;
}
inline bool ocrIsDangumi(const Leaf& leaf) {
    return level_of(leaf.leaf_class) == Level::kColumn;
}
/// Whether the text of a may run on in b: not when a's last line is short and b's first is not
/// indented. Either may be null.
bool ocrIsJiage_Jisage(const Leaf* a, const Leaf* b);

/// Sets a node's direction, character size and line count from the text below it.
void ocrGetDir(Leaf& node);
/// Gives the text of a table's cells the boxes that sectioning linked them with.
void ocrChangeTableTextXY(Leaf* first);

}  // namespace nuv::layout
