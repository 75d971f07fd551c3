// Whether a container's text is one wide column of lines.
//
// Bands of rows that hold two or more blocks side by side stand for text lines. Paragraphs set in
// columns show tall bands, two equal columns, or lines that end at a common right edge. Where lines
// end anywhere, as in lists or forms, the pieces of a line may stand far apart, and the text counts
// as one loose column.
#include <algorithm>

#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

struct Band {
    int16_t first, last;  // rows
    int16_t right;        // where its text ends

    int height() const { return last - first + 1; }
};

/// Finds the bands of rows with two or more blocks. A few rows with a single block, an ascender
/// say, don't end a band.
int count_row(const RectBlock* container, const int16_t* blocks_at, Band* bands) {
    const int end = container->y1;
    int count = 0;
    for (int y = container->y0; y <= end;) {
        if (blocks_at[y] <= 1) {
            y++;
            continue;
        }
        const int first = y;
        int last = y;
        for (y++; y <= end && blocks_at[y] != 0; y++) {
            if (blocks_at[y] == 1) {
                int behind = y;
                while (behind <= end && blocks_at[behind] == 1)
                    behind++;
                if (behind - y > settings.C_SIZE) break;
                y = behind - 1;
            }
            last = y;
        }
        if (last - first >= settings.VSPOINTI)
            bands[count++] = {static_cast<int16_t>(first), static_cast<int16_t>(last), 0};
    }
    return count;
}

/// The columns of a stretch of text.
struct Columns {
    static constexpr int kMost = 10;

    void add(int first, int last) {
        columns[count++] = {static_cast<int16_t>(first), static_cast<int16_t>(last)};
    }
    int width(int i) const { return columns[i].end - columns[i].start; }
    int height() const { return bottom - top; }

    int count = 0;
    RunPair columns[kMost];
    int top = 0, bottom = 0;
    int peak = 0;  // most blocks one above the other
};

/// Reads the columns off the number of blocks that stand above one another at each x. Narrow pieces
/// and pieces behind narrow gaps join what follows.
void find_columns(const int16_t* stacked, int begin, int end, Columns& found) {
    constexpr int kNone = -1, kFewLines = 9;
    int pending = kNone;
    for (int x = begin; x <= end && found.count < Columns::kMost;) {
        if (stacked[x] == 0) {
            x++;
            continue;
        }
        const int start = pending == kNone ? x : pending;
        pending = kNone;
        while (x < end && stacked[x + 1] != 0)
            x++;
        const int last = x;
        int gap_end = last + 1;
        while (gap_end < end && stacked[gap_end + 1] == 0)
            gap_end++;
        x = gap_end + 1;

        const int gap = gap_end - last;
        const bool more = gap_end < end;
        if (last - start + 1 <= settings.C_SIZE2) {
            if (more) {
                pending = start;
                continue;
            }
            if (found.count > 0)
                found.columns[found.count - 1].end = static_cast<int16_t>(last);
            else
                found.add(start, last);
        } else if (gap < settings.C_SIZE && more &&
                   (gap <= settings.HSPOINTI || max_of_array(start, last, stacked) <= kFewLines)) {
            pending = start;
        } else {
            found.add(start, last);
        }
    }
}

bool better(const Columns& a, const Columns& b) {
    if (a.count != b.count) return a.count > b.count;
    if (a.count == 0 || a.height() <= b.height()) return false;
    return a.count != 2 || std::abs(a.width(0) - a.width(1)) <= settings.C_SIZE2;
}

/// Among the stretches of text without a white band between them, the one with most columns.
Columns search_column(int16_t* stacked, RectBlock* const* ylist, int count,
                      const RectBlock* container) {
    const Settings& s = settings;
    const int least_width = (s.C_SIZE + s.HSPOINTI) / 2, least_height = (s.C_SIZE + s.VSPOINTI) / 2;
    Columns best;
    for (int i = 0; i < count;) {
        std::fill(stacked + container->x0, stacked + container->x1 + 1, int16_t{0});
        Columns stretch;
        stretch.top = stretch.bottom = ylist[i]->y0;
        do {
            const RectBlock* b = ylist[i++];
            stretch.bottom = std::max<int>(stretch.bottom, b->y1);
            if (b->width < least_width || b->height < least_height) continue;
            for (int x = b->x0; x <= b->x1; x++)
                stacked[x]++;
        } while (i < count && ylist[i]->y0 < stretch.bottom + s.C_SIZE2 + s.VSPOINTI);

        find_columns(stacked, container->x0, container->x1, stretch);
        stretch.peak = max_of_array(container->x0, container->x1, stacked);
        if (better(stretch, best)) best = stretch;
    }
    return best;
}

bool two_equal_columns(const Columns& c, const RectBlock* container, int text_height, int bands) {
    return c.count == 2 && std::abs(c.width(0) - c.width(1)) <= settings.C_SIZE2 &&
           c.width(0) > container->width / 4 &&
           (c.height() > text_height / 2 || c.peak > bands / 2);
}

/// Whether the bands end anywhere rather than at a common right edge.
bool ragged(const Band* bands, int count, const Rect& text) {
    // The most frequent right end, over a stretch of columns.
    const int reach = settings.C_SIZE2;
    int16_t* ends = settings.pub_list1;
    std::fill_n(ends, settings.LIST_SIZE, int16_t{0});
    for (int i = 0; i < count; i++)
        ends[bands[i].right]++;
    for (int x = text.x1; x >= text.x0 + reach - 1; x--)
        for (int i = 1; i < reach; i++)
            ends[x] += ends[x - i];
    const int peak = static_cast<int>(std::max_element(ends + text.x0, ends + text.x1 + 1) - ends);

    const auto aligned = [&](int i) {
        return i >= 0 && i < count && std::abs(bands[i].right - peak) <= reach;
    };
    int all = 0, in_runs = 0;
    for (int i = 0; i < count; i++) {
        if (!aligned(i)) continue;
        all++;
        in_runs += aligned(i - 1) || aligned(i + 1);
    }
    constexpr int kLongRuns = 7;
    const bool mostly_runs = in_runs >= 2 * all / 3;
    if (all > count / 2) return !mostly_runs;
    return !(all > count / 3 && in_runs > kLongRuns && mostly_runs);
}

}  // namespace

int one_column_type(RectBlock* const* ylist, int count, const RectBlock* block) {
    const Settings& s = settings;
    if (block->width < s.IMAGE_WIDTH / 2 || count == 0) return 0;
    for (const RectBlock* b = block->nt_head; b != nullptr; b = b->next)
        if (b->kind == kHalftone || b->kind == kPicture) return 0;

    int16_t *blocks_at = s.pub_list1, *right_at = s.pub_list4;
    std::fill_n(blocks_at, s.LIST_SIZE, int16_t{0});
    std::fill_n(right_at, s.LIST_SIZE, int16_t{0});
    Rect text = *ylist[0];
    for (int i = 0; i < count; i++) {
        const RectBlock& b = *ylist[i];
        compare_rect(b, text);
        for (int y = b.y0; y <= b.y1; y++) {
            blocks_at[y]++;
            right_at[y] = std::max(right_at[y], b.x1);
        }
    }
    if (text.x1 - text.x0 < std::max(s.IMAGE_WIDTH / 2, s.C_SIZE2)) return 0;

    Scratch<Band> bands(block->height / 2 + 1);  // at least one row apart
    const int rows = count_row(block, blocks_at, bands);
    int tallest = 0, tall_sum = 0, jumps = 0;
    for (int i = 0; i < rows; i++) {
        Band& band = bands[i];
        band.right = static_cast<int16_t>(max_of_array(band.first, band.last, right_at));
        tallest = std::max(tallest, band.height());
        if (band.height() > s.C_SIZE2) tall_sum += band.height();
        jumps += i > 0 && std::abs(band.right - bands[i - 1].right) > s.C_SIZE4;
    }
    const int text_height = text.y1 - text.y0;
    if (tall_sum >= text_height / 2 || tallest > 3 * s.C_SIZE2) return 0;
    // Before the line ends are looked at: short readings between the lines make these uneven.
    const Columns columns = search_column(s.pub_list2, ylist, count, block);
    if (two_equal_columns(columns, block, text_height, rows)) return 0;
    if (tall_sum == 0 && jumps >= 2 * rows / 3) return 1;
    return ragged(bands, rows, text);
}

}  // namespace nuv::layout
