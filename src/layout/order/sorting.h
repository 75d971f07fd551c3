// The sort of leaf tables that builders and sorters share.
#pragma once

#include <span>

#include "layout/order/leaf.h"

namespace nuv::layout {

enum class SortKey {
    kTop,
    kBottom,  // lowest first
    kLeft,
    kRight,   // rightmost first
    kWeight,  // heaviest first
    kWidth,   // widest first
    kHeight,  // tallest first
    kCentreFromLeft,
    kCentreFromRight,
    kCentreFromTop,
};

/// Sorts a table by a key, and entries whose keys are nearly equal by their centres across it.
/// `exact`: only equal keys. A direction other than 0 and 1 is taken from the entries.
void ocrQuickSort(std::span<Leaf> table, SortKey key, int direction, bool exact);

/// Sorts what follows from line to line: from top to bottom, or vertical lines from right to left.
inline void sort_flow(std::span<Leaf> table, bool vertical, bool exact) {
    if (vertical)
        ocrQuickSort(table, SortKey::kRight, kVertical, exact);
    else
        ocrQuickSort(table, SortKey::kTop, kHorizontal, exact);
}
/// Sorts what follows along a line: from the left, or in vertical writing from the top.
inline void sort_along_lines(std::span<Leaf> table, bool vertical, bool exact) {
    if (vertical)
        ocrQuickSort(table, SortKey::kTop, kVertical, exact);
    else
        ocrQuickSort(table, SortKey::kLeft, kHorizontal, exact);
}

/// Numbers the table's leaves in table order, from `next` on; the number after the last.
int ocrSetLOrder(std::span<Leaf> table, int next = 0);

}  // namespace nuv::layout
