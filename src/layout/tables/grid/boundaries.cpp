// The list of a table's row or column boundaries.
//
// Every side of a cell part proposes a boundary, so the two parts beside a ruling propose two that
// lie its width apart. Each boundary remembers the parts that end before it and begin after it;
// these tell which neighbours may be merged, and where the merged boundary belongs.
#include "layout/tables/grid/boundaries.h"

#include <algorithm>
#include <cstdlib>

namespace nuv::layout {
namespace {

using Link = RectBlock* Node<RectBlock>::*;
// A part hangs in two chains at once, linked by prev where it ends and by next where it begins, so
// moving it in one leaves the other intact.
constexpr Link kBefore = &RectBlock::prev, kAfter = &RectBlock::next;

/// Puts the chain `front` before the chain at `head`.
void join_chains(RectBlock*& head, RectBlock* front, Link link) {
    if (front == nullptr) return;
    RectBlock* tail = front;
    while (tail->*link != nullptr)
        tail = tail->*link;
    // An empty chain at the head needs no case of its own: the tail then gets the null that ends
    // the joined chain.
    tail->*link = head;
    head = front;
}

// Boundaries behind the index move down by one, so indices held by a caller go stale. The count
// falls last because the three copies still need the old one.
void remove_boundary(BoundaryList& list, int index) {
    const auto close = [&](auto* array) {
        std::copy(array + index + 1, array + list.count, array + index);
    };
    close(list.pos);
    close(list.before);
    close(list.after);
    list.count--;
}

// The chains are joined before the removal, which overwrites the dropped heads. When drop lies
// below keep, the kept boundary ends up at keep - 1.
void combine(BoundaryList& list, int keep, int drop, int position) {
    list.pos[keep] = static_cast<int16_t>(position);
    join_chains(list.before[keep], list.before[drop], kBefore);
    join_chains(list.after[keep], list.after[drop], kAfter);
    remove_boundary(list, drop);
}

/// The pin stands on the first part that begins in the interval, in a word that has no other use
/// until the ranges of contents are set. Without such a part the interval is free.
int16_t& pin_word(RectBlock* first) {
    return first->content_col1;
}

// A part fills the interval when it hangs in both chains, beginning at i and ending at i + 1.
// False is written too, which clears a pin left from before a merge. Indices out of range are
// ignored, so merge_interval may pass -1.
void set_pin(BoundaryList& list, int i) {
    if (i < 0 || i >= list.last() || list.after[i] == nullptr) return;
    bool filled = false;
    for (const RectBlock* a = list.after[i]; a != nullptr && !filled; a = a->next)
        for (const RectBlock* b = list.before[i + 1]; b != nullptr && !filled; b = b->prev)
            filled = a == b;
    pin_word(list.after[i]) = filled;
}

/// The narrowest free interval below the limit, or -1.
int narrowest_interval(const BoundaryList& list, int limit) {
    int best = -1, width = limit;
    for (int i = 0; i < list.last(); i++) {
        const int w = list.pos[i + 1] - list.pos[i];
        // The strict comparison spares an interval as wide as the limit and gives ties to the
        // lowest index: widths 4, 3, 3 with limit 5 give 1.
        if (w < width && !pinned(list, i)) {
            width = w;
            best = i;
        }
    }
    return best;
}

/// How much of the boundary is the side of a part.
int64_t support(const BoundaryList& list, int boundary) {
    int64_t length = 0;
    for (const RectBlock* p = list.before[boundary]; p != nullptr; p = p->prev)
        length += list.along().length(*p->white_head);
    for (const RectBlock* p = list.after[boundary]; p != nullptr; p = p->next)
        length += list.along().length(*p->white_head);
    return length;
}

}  // namespace

void rl_init(BoundaryList& list, bool columns, uint32_t mode) {
    list = {};
    list.columns = columns;
    list.mode = mode;
    list.short_limit = columns ? settings.HSFONT2 : settings.VSFONT2;
    // A point of 4 gives a tolerance of 8, or the minimum of 5 under kModeNearLines.
    list.tolerance = std::max(5, (mode & kModeNearLines) != 0 ? list.point() : 2 * list.point());
}

// A start of 0 or more scans upwards, a negative one downwards from its absolute value. The result
// is 1 for an exact hit, 0 for a boundary past the position, -1 when the scan runs off the list.
// Upwards through 10, 20, 30, position 15 gives index 1 and result 0, while 40 gives index 3 and
// result -1; either index is where the position would be inserted.
int rl_search(const BoundaryList& list, int start, int position, int* index) {
    const int step = start >= 0 ? 1 : -1;
    int k = std::abs(start);
    for (; k >= 0 && k < list.count; k += step) {
        if ((list.pos[k] - position) * step < 0) continue;
        *index = k;
        return list.pos[k] == position;
    }
    *index = k;
    return -1;
}

bool rl_entry(BoundaryList& list, int position, RectBlock* before, RectBlock* after) {
    int index;
    // A position already present is reused, so its parts share one boundary and even a full list
    // can take them.
    if (rl_search(list, 0, position, &index) != 1) {
        if (list.count == list.capacity) return false;
        // The tail moves up by one, copied from the back because source and target overlap.
        const auto open = [&](auto* array) {
            std::copy_backward(array + index, array + list.count, array + list.count + 1);
        };
        open(list.pos);
        open(list.before);
        open(list.after);
        list.count++;
        list.pos[index] = static_cast<int16_t>(position);
        // The slot may still hold the heads of the boundary that moved up; left there, its parts
        // would hang at two boundaries.
        list.before[index] = list.after[index] = nullptr;
    }
    if (before != nullptr) add_before(list, index, before);
    if (after != nullptr) add_after(list, index, after);
    return true;
}

void add_before(BoundaryList& list, int boundary, RectBlock* part) {
    part->prev = list.before[boundary];
    list.before[boundary] = part;
}

void add_after(BoundaryList& list, int boundary, RectBlock* part) {
    part->next = list.after[boundary];
    list.after[boundary] = part;
}

void rl_dotline(BoundaryList& list, const RectBlock* table) {
    for (const LineGap* gap = table->gap_head; gap != nullptr; gap = gap->next)
        if (is_dotted_line(gap, list.columns))
            rl_entry(list, (list.near(*gap) + list.far(*gap)) / 2, nullptr, nullptr);
}

bool rl_dsepws(BoundaryList& list, const WhiteArea* white) {
    if (list.columns) return true;
    for (const WhiteArea* piece = white->pieces; piece != nullptr; piece = piece->next)
        if (!rl_entry(list, piece->y0, nullptr, nullptr) ||
            !rl_entry(list, piece->y1, nullptr, nullptr))
            return false;
    return true;
}

// This reads what set_pin last wrote, so the pins must be renewed whenever the chains change.
bool pinned(const BoundaryList& list, int i) {
    return list.after[i] != nullptr && pin_word(list.after[i]) != 0;
}

// The result stays within pos[i] and pos[i + 1], which keeps the list sorted after a merge.
int rl_getpoint(const BoundaryList& list, int i) {
    const int a = list.pos[i], b = list.pos[i + 1];
    int low = a, high = b;
    // The contents of the parts in between stay on their side.
    for (const RectBlock* p = list.before[i + 1]; p != nullptr; p = p->prev)
        if ((p->kind & kPartGround) == 0) low = std::max(low, list.far(*p));
    for (const RectBlock* p = list.after[i]; p != nullptr; p = p->next)
        if ((p->kind & kPartGround) == 0) high = std::min(high, list.near(*p));
    // Steps off the contents' own sides, if at least one position remains between them.
    if (high - low > 1) {
        high--;
        low++;
    }
    // Contents that overlap leave no room between them, so the whole interval is used instead.
    if (high < low) {
        low = a;
        high = b;
    }

    // The boundary with more support draws the point to its side.
    const int64_t first = support(list, i), second = support(list, i + 1), span = high - low;
    if (first + second == 0) return (low + high) / 2;
    // With low 10, high 20 and supports 30 and 10, the point is 10 + 10 * 10 / 40 = 12; with the
    // supports swapped it is 18. Division rounds towards the stronger side in both cases.
    if (second < first) return static_cast<int>(low + second * span / (first + second));
    return static_cast<int>(high - first * span / (first + second));
}

// The merge changes the end of interval i - 1 and makes the old interval i + 1 the new i, so both
// pins are set again.
void merge_interval(BoundaryList& list, int i) {
    combine(list, i, i + 1, rl_getpoint(list, i));
    set_pin(list, i - 1);
    set_pin(list, i);
}

void rl_reduce(BoundaryList& list, int limit) {
    for (int i = 0; i < list.last(); i++)
        set_pin(list, i);
    // Widths and pins change with a merge, so the search starts afresh. It ends because each round
    // removes a boundary.
    for (int i; (i = narrowest_interval(list, limit)) >= 0;)
        merge_interval(list, i);
}

void rl_compact(BoundaryList& list) {
    const int thin = list.short_limit / 4;
    if (list.count < 2) return;
    // No part ends at boundary 1, so none lies in the first interval alone. If none begins at 0
    // either, the outer boundary goes; otherwise a thin interval is closed and the outer position
    // stays.
    if (list.before[1] == nullptr) {
        if (list.after[0] == nullptr)
            combine(list, 1, 0, list.pos[1]);
        else if (list.pos[1] - list.pos[0] < thin)
            combine(list, 0, 1, list.pos[0]);
    }

    // The count is read again because the first interval may just have gone. The last one is
    // treated as its mirror image.
    const int n = list.count;
    if (n < 2) return;
    if (list.after[n - 2] == nullptr) {
        if (list.before[n - 1] == nullptr)
            combine(list, n - 2, n - 1, list.pos[n - 2]);
        else if (list.pos[n - 1] - list.pos[n - 2] < thin)
            combine(list, n - 1, n - 2, list.pos[n - 1]);
    }
}

// Cell k lies between the boundaries k - 1 and k, so a part after boundary 1 and before boundary 3
// covers cells 2 to 3. These numbers go stale when a boundary is entered or removed.
void rl_setidx(const BoundaryList& list) {
    for (int k = 0; k < list.count; k++) {
        for (RectBlock* p = list.before[k]; p != nullptr; p = p->prev)
            list.last_cell(*p->white_head) = static_cast<int16_t>(k);
        for (RectBlock* p = list.after[k]; p != nullptr; p = p->next)
            list.first_cell(*p->white_head) = static_cast<int16_t>(k + 1);
    }
}

void rl_set_bi(const BoundaryList& list, RectBlock* block, const RectBlock* part) {
    int last = boundary_from(list, list.far(*block)), first = last;
    // A block without extent gets a single cell, at least 1 because cells count from 1.
    if (list.near(*block) == list.far(*block))
        first = last = std::max(last, 1);
    else
        first = boundary_up_to(list, list.near(*block)) + 1;
    const auto within = [&](int cell) {
        if (part == nullptr) return static_cast<int16_t>(cell);
        const WhiteArea& white = *part->white_head;
        // Contents that reach over the part's sides don't claim cells outside the part.
        return std::min(std::max(static_cast<int16_t>(cell), list.first_cell(white)),
                        list.last_cell(white));
    };
    list.first_content(*block) = within(first);
    list.last_content(*block) = within(last);
}

void rl_mkfilter(BoundaryList& list, const BoundaryList& crossing) {
    constexpr int kFull = 8, kLeast = 4, kMostFull = 10;
    const int drift = std::abs(list.skew * crossing.extent() / 10000);
    const int full = std::min(std::max(drift + 2, (list.point() + 1) / 2), kMostFull);
    int k = 0;
    // The first `full` weights are 8, then they fall by one down to 4: with full 5, the sixth is 7
    // and the ninth 4.
    for (uint16_t& weight : list.filter)
        weight = static_cast<uint16_t>(std::max(kLeast, kFull - std::max(0, ++k - full)));
}

}  // namespace nuv::layout
