// Ranges, rectangles, histograms and sorts that every stage of the layout engine uses.
//
// The stages compare these results with fixed thresholds, so their rounding matters. Ranges are
// inclusive and touching counts as overlapping. Shares are parts of 10000, at least 1 when there is
// any overlap. Products are taken in 64 bits.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>

#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

// ---- ranges

inline constexpr int kHalf = 5000, kWhole = 10000;  // as shares
/// Share of range a that b covers; 0 when they are disjoint.
int cover_range(int a0, int a1, int b0, int b1);
/// The smaller of the two shares (a in b, b in a); the other one in *other.
int min_overlap(int a0, int a1, int b0, int b1, int* other);
/// The larger of the two.
int max_overlap(int a0, int a1, int b0, int b1, int* other);
/// 1 and the common part [low, high]; else 0 with low = -1 and high untouched.
int interact_field(int a0, int a1, int b0, int b1, int16_t* low, int16_t* high);
/// Distance of two ranges: neighbours are at distance 1, overlapping ranges at 0.
int axis_gap(int a0, int a1, int b0, int b1);
/// What lies between two runs of an outline: their common part or, where they share nothing, the
/// span from one to the other.
inline RunPair bridge(RunPair p, RunPair q) {
    const int16_t start = std::max(p.start, q.start), end = std::min(p.end, q.end);
    return {std::min(start, end), std::max(start, end)};
}

/// Rows or columns, for code that treats both alike.
struct Axis {
    int16_t Rect::*first;
    int16_t Rect::*last;

    int length(const Rect& r) const { return r.*last - r.*first + 1; }
    int middle(const Rect& r) const { return (r.*first + r.*last) / 2; }
    bool meet(const Rect& a, const Rect& b) const {
        return a.*first <= b.*last && b.*first <= a.*last;
    }
    int distance(const Rect& a, const Rect& b) const {
        return axis_gap(a.*first, a.*last, b.*first, b.*last);
    }
    /// The larger of the two shares that they cover of each other.
    int overlap(const Rect& a, const Rect& b) const {
        if (!meet(a, b)) return 0;
        int other;
        return max_overlap(a.*first, a.*last, b.*first, b.*last, &other);
    }
    /// The smaller one.
    int shared(const Rect& a, const Rect& b) const {
        int other;
        return min_overlap(a.*first, a.*last, b.*first, b.*last, &other);
    }
    /// The length of the two together.
    int joint(const Rect& a, const Rect& b) const {
        return std::max(a.*last, b.*last) - std::min(a.*first, b.*first) + 1;
    }
};
inline constexpr Axis kColumns{&Rect::x0, &Rect::x1}, kRows{&Rect::y0, &Rect::y1};

// ---- rectangles

enum { kShareColumns = 1, kShareRows = 2 };
/// Whether the columns overlap, and the rows: those bits. The common part in *out, -1 where none.
int interact_rect(const Rect& a, const Rect& b, Rect* out);
/// The same bits, with the shares of a's width and height covered by b.
int cover_rect(const Rect& a, const Rect& b, uint16_t out[2]);
inline int if_rect_overlap(int ax0, int ax1, int ay0, int ay1, int bx0, int bx1, int by0, int by1) {
    return ax0 <= bx1 && bx0 <= ax1 && ay0 <= by1 && by0 <= ay1;
}
inline int if_bs_rect_overlap(const Rect& a, const Rect& b) {
    return if_rect_overlap(a.x0, a.x1, a.y0, a.y1, b.x0, b.x1, b.y0, b.y1);
}
/// Whether a lies inside b.
inline int if_bs_rect_within(const Rect& a, const Rect& b) {
    return a.x0 >= b.x0 && a.x1 <= b.x1 && a.y0 >= b.y0 && a.y1 <= b.y1;
}
/// Whether they overlap, with the shares of each one's area that do.
int touch_bs_rect(const ErectRect& a, const ErectRect& b, int* share_a, int* share_b);
void copy_rect_erect(const Rect& source, ErectRect& destination);
/// Enlarges the destination to include the source.
void compare_rect(const Rect& source, Rect& destination);
void compare_rect_erect(const Rect& source, ErectRect& destination);
/// The same, where a height of 0 means an empty rectangle.
void compare_erect(const ErectRect& source, ErectRect& destination);
void combine_rect(const Rect& a, const Rect& b, Rect* out);
void combine_erect(const Rect& a, const Rect& b, ErectRect* out);
/// The rectangle around a node and all behind it.
template <class T>
ErectRect rect_around(const T* first) {
    ErectRect whole = *first;
    for (const T* node = first->next; node != nullptr; node = node->next)
        compare_rect(*node, whole);
    whole.set_size();
    return whole;
}
inline Rect widened(const Rect& r, int dx, int dy) {
    return {static_cast<int16_t>(r.x0 - dx), static_cast<int16_t>(r.x1 + dx),
            static_cast<int16_t>(r.y0 - dy), static_cast<int16_t>(r.y1 + dy)};
}
/// Ten times the larger over the smaller. Neither may be 0.
int size_diff_long(int a, int b);
/// 1 for sections whose children the block list leaves out.
int HasNoChildren(const SectionBlock& section);

// ---- histograms

int max_of_array(int first, int last, const int16_t* array);
/// Ten times the variance of the indices first to last; 0 for an empty histogram.
int std_array(const int16_t* histogram, int first, int last);
/// Sorts array[1 .. n].
void quick_sort(int16_t* array, int n);

// ---- sorts of node arrays, ascending by a key: a member such as &RectBlock::x0, or a function

/// Heap sort that leaves equal keys in an order of its own; `right_on_tie` picks one of the two
/// variants. The order of equal keys shapes later results, so the scheme is fixed.
template <bool right_on_tie, class T, class Key>
void heap_sort(T* array, int n, Key key) {
    if (n < 2) return;
    T* a = array - 1;  // counted from 1
    const auto descend = [&](const T& moving, const T& child) {
        return right_on_tie ? key(moving) <= key(child) : key(moving) < key(child);
    };
    const auto sift = [&](int i, int last, T moving) {
        int j = 2 * i;
        while (j <= last) {
            if (j < last && descend(a[j], a[j + 1])) j++;
            if (!descend(moving, a[j])) break;
            a[i] = a[j];
            i = j;
            j *= 2;
        }
        a[i] = moving;
    };
    for (int i = n / 2; i >= 1; i--)
        sift(i, n, a[i]);
    for (int last = n; last > 1; last--) {
        const T moving = a[last];
        a[last] = a[1];
        sift(1, last - 1, moving);
    }
}

template <class T, class Key>
void hpsort_wordoffset(T** array, int n, Key key) {
    heap_sort<false>(array, n, [&](const T* node) -> int { return std::invoke(key, *node); });
}
template <class T, class Key>
void hpsort_wordoffset2(T** array, int n, Key key) {
    heap_sort<true>(array, n, [&](const T* node) -> int { return std::invoke(key, *node); });
}
/// Keeps the order of equal keys.
template <class T, class Key>
void bbsort_wordoffset(T** array, int n, Key key) {
    std::stable_sort(array, array + n, [&](const T* a, const T* b) {
        return std::invoke(key, *a) < std::invoke(key, *b);
    });
}

/// A scratch array of a list's nodes, which the caller gives back with
/// bm_free_tmpmem(array, count * sizeof(T*)); null for an empty list. `take` gives its memory.
template <class T>
T** list_to_array(T* head, int* count, void* (*take)(size_t) = bm_tmpmem_man) {
    *count = 0;
    for (const T* node = head; node != nullptr; node = node->next)
        ++*count;
    if (*count == 0) return nullptr;
    T** array = static_cast<T**>(take(sizeof(T*) * static_cast<size_t>(*count)));
    int i = 0;
    for (T* node = head; node != nullptr; node = node->next)
        array[i++] = node;
    return array;
}
RectBlock** hpsort_x_blocklist(RectBlock* head, int* count);
RectBlock** hpsort_y_blocklist(RectBlock* head, int* count);
template <class Key>
WhiteArea** bbsort_whitelist(WhiteArea* head, int* count, Key key) {
    WhiteArea** array = list_to_array(head, count);
    if (array != nullptr) bbsort_wordoffset(array, *count, key);
    return array;
}

/// Arrays that last: they are given back with bm_free_pmem, if at all.
template <class T, class Key>
T** hpsort_blocklist(T* head, int* count, Key key) {
    T** array = list_to_array(head, count, bm_mem_man);
    if (array != nullptr) hpsort_wordoffset(array, *count, key);
    return array;
}
template <class T, class Key>
T** hpsort_blocklist2(T* head, int* count, Key key) {
    T** array = list_to_array(head, count, bm_mem_man);
    if (array != nullptr) hpsort_wordoffset2(array, *count, key);
    return array;
}

/// Sorts a list in place by one of the sorts of arrays.
template <class T, class Sort>
void sort_list(List<T> list, Sort sort) {
    int count;
    T** array = list_to_array(list.head, &count);
    if (array == nullptr) return;
    sort(array, count);
    relink(list, array, count);
    bm_free_tmpmem(array, sizeof(T*) * static_cast<size_t>(count));
}
/// Keeps the order of equal keys.
template <class T, class Key>
void bbsort_blocklink(List<T> list, Key key) {
    sort_list(list, [&](T** array, int n) { bbsort_wordoffset(array, n, key); });
}
template <class T, class Key>
void hpsort_blocklink(List<T> list, Key key) {
    sort_list(list, [&](T** array, int n) { hpsort_wordoffset(array, n, key); });
}

/// Exchange sorts of sections: by top edge, and by right edge from right to left. Not stable.
void sort_y_sec(SectionBlock** array, int n);
void sort_x_sec(SectionBlock** array, int n);
/// Orders a section list from top to bottom.
void sort_tntsec_of(List<SectionBlock> list);

}  // namespace nuv::layout
