// Ranges, rectangles, histograms and sorts of the layout engine.
#include "layout/nodes/geometry.h"

#include <utility>

#include "layout/nodes/lists.h"

namespace nuv::layout {
namespace {

/// Share of `length` that `part` covers, in 1/10000, rounded half up and at least 1.
int share(int64_t part, int64_t length) {
    // 2 of 3 gives 200015 / 30 = 6667. The lower bound keeps a tiny overlap apart from none, which
    // callers see as 0. `length` must be positive.
    return std::max<int>(1, static_cast<int>((part * 100000 + 5 * length) / (10 * length)));
}

}  // namespace

// Both ends belong to a range. For 0 to 9 against 5 to 14, five of the first range's ten positions
// are shared, giving 5000. The share is of the first range, so swapping the ranges can change it.
int cover_range(int a0, int a1, int b0, int b1) {
    const int common = std::min(a1, b1) - std::max(a0, b0) + 1;
    return common < 1 ? 0 : share(common, a1 - a0 + 1);
}

// Ranges 0 to 9 and 5 to 24 share five positions: 5000 of the first, 2500 of the second. The
// answer is 2500 and *other gets 5000. Apart, both are 0.
int min_overlap(int a0, int a1, int b0, int b1, int* other) {
    const int a = cover_range(a0, a1, b0, b1), b = cover_range(b0, b1, a0, a1);
    *other = std::max(a, b);
    return std::min(a, b);
}

int max_overlap(int a0, int a1, int b0, int b1, int* other) {
    const int smaller = min_overlap(a0, a1, b0, b1, other);
    // min_overlap left the larger share in *other; the exchange returns it and stores the smaller
    // one in its place.
    return std::exchange(*other, smaller);
}

// One common position is enough. For separate ranges only *low is written, so *high is meaningful
// only when the answer is 1.
int interact_field(int a0, int a1, int b0, int b1, int16_t* low, int16_t* high) {
    if (a0 > b1 || b0 > a1) {
        *low = -1;
        return 0;
    }
    *low = static_cast<int16_t>(std::max(a0, b0));
    *high = static_cast<int16_t>(std::min(a1, b1));
    return 1;
}

// The difference of the coordinates, not the number of free positions: 0 to 4 and 5 to 9 are 1
// apart, although nothing lies between them.
int axis_gap(int a0, int a1, int b0, int b1) {
    if (a1 <= b0) return b0 - a1;
    if (b1 <= a0) return a0 - b1;
    return 0;
}

// Bit 0 tells that the columns meet, bit 1 the rows; only 3 means a real overlap. Both axes are
// worked out in any case, so a caller can use the one that meets.
int interact_rect(const Rect& a, const Rect& b, Rect* out) {
    return interact_field(a.x0, a.x1, b.x0, b.x1, &out->x0, &out->x1) |
           interact_field(a.y0, a.y1, b.y0, b.y1, &out->y0, &out->y1) << 1;
}

// Shares of `a` in 1/10000, columns first. The answer has the same bits as that of interact_rect.
int cover_rect(const Rect& a, const Rect& b, uint16_t out[2]) {
    out[0] = static_cast<uint16_t>(cover_range(a.x0, a.x1, b.x0, b.x1));
    out[1] = static_cast<uint16_t>(cover_range(a.y0, a.y1, b.y0, b.y1));
    return (out[0] != 0) | (out[1] != 0) << 1;
}

// Shares of the two areas, not of their sides: a common part of 5 by 5 in a block of 10 by 10 is
// 2500. The stored width and height are used, so they must match the coordinates.
int touch_bs_rect(const ErectRect& a, const ErectRect& b, int* share_a, int* share_b) {
    *share_a = *share_b = 0;
    if (!if_bs_rect_overlap(a, b)) return 0;
    const int64_t columns = std::min(a.x1, b.x1) - std::max(a.x0, b.x0) + 1;
    const int64_t rows = std::min(a.y1, b.y1) - std::max(a.y0, b.y0) + 1;
    const auto part = [&](const ErectRect& r) {
        // 64 bits are needed: 3000 by 3000 common pixels times 10000 is far beyond an int. An
        // overlap counts as at least 1, like in share().
        const int64_t area = int64_t{r.width} * r.height;
        return area < 1 ? 1 : static_cast<int>(std::max<int64_t>(1, columns * rows * 10000 / area));
    };
    *share_a = part(a);
    *share_b = part(b);
    return 1;
}

void copy_rect_erect(const Rect& source, ErectRect& destination) {
    static_cast<Rect&>(destination) = source;
    destination.set_size();
}

// Widens the destination until it holds the source too. It must already be a real rectangle, since
// zeroed coordinates would pull the corner to the origin.
void compare_rect(const Rect& source, Rect& destination) {
    destination.x0 = std::min(destination.x0, source.x0);
    destination.x1 = std::max(destination.x1, source.x1);
    destination.y0 = std::min(destination.y0, source.y0);
    destination.y1 = std::max(destination.y1, source.y1);
}

void compare_rect_erect(const Rect& source, ErectRect& destination) {
    compare_rect(source, destination);
    destination.set_size();
}

// Height 0 stands for an empty rectangle: as source it changes nothing, as destination it is
// replaced. This lets a caller start from a zeroed one and add block after block.
void compare_erect(const ErectRect& source, ErectRect& destination) {
    if (source.height == 0) return;
    if (destination.height == 0)
        copy_rect_erect(source, destination);
    else
        compare_rect_erect(source, destination);
}

void combine_rect(const Rect& a, const Rect& b, Rect* out) {
    // Built in a local, so `out` may be one of the two inputs.
    Rect both = a;
    compare_rect(b, both);
    *out = both;
}

void combine_erect(const Rect& a, const Rect& b, ErectRect* out) {
    combine_rect(a, b, out);
    out->set_size();
}

// Ten times the ratio of the larger to the smaller, in either order: 30 and 20 give 15, equal
// sizes 10. The smaller one must not be 0.
int size_diff_long(int a, int b) {
    return static_cast<uint16_t>(a >= b ? a * 10 / b : b * 10 / a);
}

// Rules, text and titles are answered by kind alone, without looking at their lists. Pictures
// depend on their lists, and other kinds answer 0 even when theirs are empty.
int HasNoChildren(const SectionBlock& section) {
    switch (section.kind) {
        case kHorizontalRule:
        case kSlantedWide:
        case kVerticalRule:
        case kSlantedTall:
        case kText:
            return 1;
        case kPicture:
        case kHalftone:
            return section.text_head == nullptr && section.nt_head == nullptr;
        default:
            return (section.kind & kTitleBit) != 0;
    }
}

// Both ends are included. The first element is read in any case, so the range must not be empty.
int max_of_array(int first, int last, const int16_t* array) {
    int largest = array[first];
    for (int i = first + 1; i <= last; i++)
        largest = std::max<int>(largest, array[i]);
    return largest;
}

// Ten times the variance, not its root. The mean is kept in tenths, which makes the squares a
// hundred times too large, and the last division takes back a factor of ten. One entry each at 2
// and 4: mean10 is 30, the squares sum to 200, and 200 / 20 = 10 for a variance of 1.
int std_array(const int16_t* histogram, int first, int last) {
    int64_t sum = 0, count = 0;
    for (int i = first; i <= last; i++) {
        sum += int64_t{i} * histogram[i];
        count += histogram[i];
    }
    if (count == 0) return 0;
    const int64_t mean10 = 10 * sum / count;
    int64_t squares = 0;
    for (int i = first; i <= last; i++)
        squares += histogram[i] * (10 * i - mean10) * (10 * i - mean10);
    return static_cast<int>(squares / (10 * count));
}

void quick_sort(int16_t* array, int n) {
    // The values stand at 1 to n; array[0] is left alone.
    std::sort(array + 1, array + 1 + n);
}

// The array is null when list_to_array gives none. Otherwise it is scratch memory of *count
// pointers, to be given back in order, as sort_tntsec_of does.
RectBlock** hpsort_x_blocklist(RectBlock* head, int* count) {
    RectBlock** array = list_to_array(head, count);
    if (array != nullptr) hpsort_wordoffset(array, *count, &RectBlock::x0);
    return array;
}

RectBlock** hpsort_y_blocklist(RectBlock* head, int* count) {
    RectBlock** array = list_to_array(head, count);
    if (array != nullptr) hpsort_wordoffset2(array, *count, &RectBlock::y0);
    return array;
}

void sort_y_sec(SectionBlock** array, int n) {
    const auto higher = [](const SectionBlock* a, const SectionBlock* b) { return a->y0 < b->y0; };
    if (std::is_sorted(array, array + n, higher)) return;  // nothing would be exchanged
    // Exchanging can reorder sections of equal y0: tops 5, 5, 3 become 3, 5, 5 with the two fives
    // swapped. A library sort could break such ties differently and change the list order.
    for (int i = 0; i < n - 1; i++)
        for (int j = i + 1; j < n; j++)
            if (array[j]->y0 < array[i]->y0) std::swap(array[i], array[j]);
}

// Descending by the right edge, which is the order of vertical writing, from right to left.
void sort_x_sec(SectionBlock** array, int n) {
    for (int i = 0; i < n - 1; i++)
        for (int j = i + 1; j < n; j++)
            if (array[j]->x1 > array[i]->x1) std::swap(array[i], array[j]);
}

void sort_tntsec_of(List<SectionBlock> list) {
    int count;
    SectionBlock** array = list_to_array(list.head, &count);
    if (array == nullptr) return;
    sort_y_sec(array, count);
    // Only this carries the new order into the list; until then just the array is sorted. The
    // array is given back afterwards with the size it was counted at.
    relink(list, array, count);
    bm_free_tmpmem(array, sizeof(SectionBlock*) * static_cast<size_t>(count));
}

}  // namespace nuv::layout
