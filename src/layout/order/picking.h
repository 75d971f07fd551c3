// Picking leaves from a table for the group that a builder forms.
//
// The marks stand in the leaf that an entry was copied from, so all copies of a leaf tell the same.
#pragma once

#include "layout/order/leaf.h"

namespace nuv::layout {

inline bool is_free(const Leaf& entry) {
    return entry.source->weight == kFree;
}
inline void set_free(const Leaf& entry) {
    entry.source->weight = kFree;
}
inline void take(const Leaf& entry) {
    entry.source->weight = kTaken;
}
/// Drops the entries that were handed back.
void drop_free(WorkTable<Leaf>& table);

/// The entry that follows a column group in the same lane, down the page or in vertical writing to
/// the left; null: none. The table is sorted that way.
const Leaf* next_in_lane(std::span<const Leaf> groups, const Leaf& group, int direction);
/// Whether the first entry holds a title, or has much larger characters than the others.
bool starts_with_title(std::span<const Leaf> groups);

/// All column groups of an article area, along their lines: from the left, in vertical writing from
/// the top.
void makeSdangTable(Leaf& area, WorkTable<Leaf>& groups);

}  // namespace nuv::layout
