// Fits the rectangle of a table cell's text to its strokes.
//
// The text block of a cell may have been cut a few rows short. Each side moves outwards over lines
// of pixels (rows or columns) that hold black, up to the first white one. Lines that are nearly
// full are the cell's ruling: the side then stops before them, where the black is thinnest.
#include <algorithm>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/block_tree.h"
#include "compact/compact.h"

namespace nuv {
namespace {

constexpr int kMostLines = 12;
constexpr int kLinesInWideGap = 2;
constexpr int kThinLine = 4;

struct Sides {
    int left, top, right, bottom;  // inclusive
};

Sides sides_of(const uint8_t* entry) {
    const AreaRect r = entry_rect(entry);
    return {r.x, r.y, r.x + r.width - 1, r.y + r.height - 1};
}

/// How many of the n counted lines join the text; 0 or less: none. `length` is a line's length.
int hjudge(const int* counts, int n, int length) {
    if (n == 0) return -1;
    const int highest = static_cast<int>(std::max_element(counts, counts + n) - counts);
    if (counts[highest] > length * 7 / 8) return -1;
    if (counts[highest] <= length * 2 / 3) return n;
    int thinnest = -1, least = length;
    for (int i = highest - 1; i >= 0; --i)
        if (counts[i] < least) least = counts[thinnest = i];
    return least < kThinLine ? thinnest : -1;
}

/// Lines of pixels by which a side can move outwards. `line` is the first one beyond the side; the
/// next ones follow by (dx, dy).
int growth(const TBM& page, AreaRect line, int dx, int dy, int lines) {
    int counts[kMostLines];
    int n = 0;
    for (; n < lines; ++n, line.x += dx, line.y += dy) {
        counts[n] = static_cast<int>(count_black(page, line));
        if (counts[n] == 0) break;
    }
    return std::max(hjudge(counts, n, std::max(line.width, line.height)), 0);
}

int lines_in_gap(int gap) {
    return gap > kMostLines ? kLinesInWideGap : std::max(gap, 0);
}

void fixRect(const TBM& page, uint8_t* text, const uint8_t* cell_entry) {
    Sides t = sides_of(text);
    const Sides cell = sides_of(cell_entry);

    const int width = t.right - t.left + 1;
    t.bottom +=
        growth(page, {t.left, t.bottom + 1, width, 1}, 0, 1, lines_in_gap(cell.bottom - t.bottom));
    t.top -= growth(page, {t.left, t.top - 1, width, 1}, 0, -1, lines_in_gap(t.top - cell.top));

    const int height = t.bottom - t.top + 1;
    t.right +=
        growth(page, {t.right + 1, t.top, 1, height}, 1, 0, lines_in_gap(cell.right - t.right));
    // To the left never more than in a wide gap.
    t.left -= growth(page, {t.left - 1, t.top, 1, height}, -1, 0,
                     std::clamp(t.left - cell.left, 0, kLinesInWideGap));
    set_entry_rect(text, {t.left, t.top, t.right - t.left + 1, t.bottom - t.top + 1});
}

}  // namespace

int fixRectOfCellText(uint8_t* record, const RBM& page) {
    const std::unique_ptr<DATREE> tree = DATREE_new(record);
    if (!tree) return -10;
    const TBM bits = bilevel_tbm(ocr_image(page));
    TreeLeaf* table = nullptr;
    while ((table = DATREE_getFTableBlockRev(*tree, table)) != nullptr) {
        for (const TreeLeaf* cell = table->first_child; cell; cell = cell->next) {
            const TreeLeaf* block = cell->first_child;
            if (block && !block->next && is_text_kind(entry_kind(block->entry)))
                fixRect(bits, block->entry, cell->entry);
        }
    }
    return 0;
}

}  // namespace nuv
