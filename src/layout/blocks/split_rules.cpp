// Text that touches a rule or a frame is traced together with it. Here it is cut off again: the
// rows or columns beyond the rule's own edge become text blocks, and the rule keeps the rest.
//
// A rule gives up no more than the half of it that lies on the text's side.
#include <algorithm>
#include <cstdlib>

#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

/// Leaves a block the given rows, and finds it a new place in the container's index.
void shrink_to_rows(RectBlock* block, int first, int last, RectBlock* container) {
    remove_ntblk_from_table(block, container);
    keep_rows(block, first, last);
    add_ntblk_to_table(block, container);
}
void clear_material(RectBlock* rule) {
    rule->kind &= static_cast<uint16_t>(~(kMaterialBefore | kMaterialAfter));
}

/// Pixels that the outline covers in some rows, and how far it reaches there.
struct Coverage {
    int64_t pixels;
    int left, right;
};
Coverage coverage(const RectBlock* block, int first, int last) {
    Coverage c = {0, block->x1, block->x0};
    for (int y = first; y <= last; y++)
        if (const RowRecord* row = row_at(block, y)) {
            c.pixels += row_sum(row);
            c.left = std::min<int>(c.left, row->pairs()[0].start);
            c.right = std::max<int>(c.right, row->pairs()[row->count - 1].end);
        }
    return c;
}
int covered(const RectBlock* block, int y) {
    const RowRecord* row = row_at(block, y);
    return row != nullptr ? row_sum(row) : 0;
}

/// A text block of the given outline rows, the first one for row y.
void add_text(RectBlock* source, int y, int height, RowRuns* rows, RectBlock* container) {
    RectBlock* text = bm_block_rect();
    text->kind = kText;
    text->ground_no = source->ground_no;
    text->runs = rows;
    text->x0 = source->x1;
    text->x1 = source->x0;
    text->y0 = static_cast<int16_t>(y);
    text->y1 = static_cast<int16_t>(y + height - 1);
    for (int i = 0; i < height; i++) {
        text->x0 = std::min(text->x0, rows[i]->pairs()[0].start);
        text->x1 = std::max(text->x1, rows[i]->pairs()[rows[i]->count - 1].end);
    }
    text->set_size();
    add_rectblock(1, text, container);
}

// ---- rows into text

/// Collects the runs of some rows into groups. Each row hands out its runs from left to right, so a
/// group holds one stretch of them.
class RowGroups {
  public:
    RowGroups(const RectBlock* block, int first, int last)
        : block_(block), first_(first), count_(last - first + 1), from_(count_), next_(count_) {}

    /// Gathers the next group; false when no run is left.
    bool gather() {
        for (int i = 0; i < count_; i++)
            from_[i] = next_[i];
        while (top_ < count_ && !free(top_))
            top_++;
        if (top_ >= count_) return false;
        next_[top_]++;
        while (grow()) {
        }
        return true;
    }
    int top() const { return first_ + top_; }
    /// The rows of the group, from its top.
    RowRuns* rows(int* height) {
        int end = top_;
        while (end < count_ && next_[end] > from_[end])
            end++;
        *height = end - top_;
        RowRuns* rows = new_runs(*height);
        for (int i = top_; i < end; i++) {
            rows[i - top_] = new_row(next_[i] - from_[i]);
            std::copy(runs(i) + from_[i], runs(i) + next_[i], rows[i - top_]->pairs());
        }
        return rows;
    }

  private:
    const RunPair* runs(int i) const { return row_at(block_, first_ + i)->pairs(); }
    bool free(int i) {
        const RowRecord* row = row_at(block_, first_ + i);
        return row != nullptr && next_[i] < row->count;
    }
    bool grow() {
        bool grown = false;
        for (int i = top_; i < count_; i++) {
            if (i > 0) grown |= join(i, i - 1);
            if (i + 1 < count_) grown |= join(i, i + 1);
        }
        return grown;
    }
    /// Free runs of a row join as long as the group's runs in the neighbouring row, taken from the
    /// right, do not end left of them.
    bool join(int i, int neighbour) {
        bool joined = false;
        for (int k = next_[neighbour] - 1; k >= from_[neighbour] && free(i); k--) {
            if (runs(neighbour)[k].end < runs(i)[next_[i]].start) break;
            next_[i]++;
            joined = true;
        }
        return joined;
    }

    const RectBlock* block_;
    int first_, count_, top_ = 0;
    Scratch<int> from_, next_;  // the group's first run in each row, and the first free one
};

void rows_to_text(int first, int last, RectBlock* block, RectBlock* container) {
    RowGroups groups(block, first, last);
    while (groups.gather()) {
        int height;
        RowRuns* rows = groups.rows(&height);
        add_text(block, groups.top(), height, rows, container);
    }
    clear_material(block);
}

// ---- columns into text

/// The runs of a row up to a column, or those beyond it; null when there are none.
RowRecord* left_part(const RowRecord* row, int cut) {
    int count = 0;
    while (count < row->count && row->pairs()[count].start <= cut)
        count++;
    if (count == 0) return nullptr;
    RowRecord* part = new_row(count);
    std::copy_n(row->pairs(), count, part->pairs());
    RunPair& last = part->pairs()[count - 1];
    last.end = static_cast<int16_t>(std::min<int>(last.end, cut));
    return part;
}
RowRecord* right_part(const RowRecord* row, int cut) {
    int first = 0;
    while (first < row->count && row->pairs()[first].end <= cut)
        first++;
    if (first == row->count) return nullptr;
    RowRecord* part = new_row(row->count - first);
    std::copy_n(row->pairs() + first, row->count - first, part->pairs());
    RunPair& run = part->pairs()[0];
    run.start = static_cast<int16_t>(std::max(run.start, static_cast<int16_t>(cut + 1)));
    return part;
}

/// Divides every row behind a column. Each stretch of rows with material becomes a text block.
void columns_to_text(int cut, RectBlock* rule, RectBlock* container, Kind side) {
    RowRuns* material = new_runs(rule->height);
    for (int i = 0; i < rule->height; i++) {
        const RowRecord* row = row_at(rule, rule->y0 + i);
        if (row == nullptr) continue;
        RowRecord *left = left_part(row, cut), *right = right_part(row, cut);
        material[i] = side == kMaterialAfter ? right : left;
        rule->runs[i] = side == kMaterialAfter ? left : right;
    }
    for (int i = 0; i < rule->height; i++) {
        int end = i;
        while (end < rule->height && material[end] != nullptr)
            end++;
        if (end == i) continue;
        add_text(rule, rule->y0 + i, end - i, material + i, container);
        i = end;
    }
    keep_rows(rule, rule->y0, rule->y1);
    clear_material(rule);
}

/// The first and last columns that a vertical rule's rows have in common.
struct Core {
    int last_start, first_end;
};
Core core_of(const RectBlock* rule) {
    Core core = {rule->x0, rule->x1};
    for (int y = rule->y0; y <= rule->y1; y++)
        if (const RowRecord* row = row_at(rule, y)) {
            core.last_start = std::max<int>(core.last_start, row->pairs()[0].start);
            core.first_end = std::min<int>(core.first_end, row->pairs()[row->count - 1].end);
        }
    return core;
}

// ---- text lying on its underline

/// Text that reaches from end to end of its underline and covers much of the area above.
bool fills_rule(const RectBlock* rule, const Coverage& text, int64_t area) {
    constexpr int kMuch = 50;  // percent
    return std::abs(text.left - rule->x0) <= settings.HSFONT05 &&
           std::abs(text.right - rule->x1) <= settings.HSFONT05 && text.pixels * 100 > area * kMuch;
}

bool underlined_text(const RectBlock* rule, int cut, RectBlock* container) {
    const int64_t area = int64_t{cut - rule->y0 + 1} * rule->width;
    Coverage text = coverage(rule, rule->y0, cut);
    if (fills_rule(rule, text, area)) return true;
    // Characters that do not touch the rule belong to the text as well.
    for (const RectBlock* b = get_firstblk_from_table(container, *rule);
         b != nullptr && b->y0 <= rule->y1; b = b->next) {
        if (b->y1 < rule->y0 || b->x0 > rule->x1 || b->x1 < rule->x0) continue;
        text.left = std::max<int>(rule->x0, std::min<int>(text.left, b->x0));
        text.right = std::min<int>(rule->x1, std::max<int>(text.right, b->x1));
        text.pixels += int64_t{b->width} * b->height;
        if (fills_rule(rule, text, area)) return true;
    }
    return false;
}

// ---- frames

bool white_inside(const RectBlock* frame, int first, int last) {
    for (const RectBlock* b = frame->nt_head; b != nullptr; b = b->next)
        for (const WhiteArea* white = b->white_head; white != nullptr; white = white->next)
            if (white->y0 <= last && white->y1 >= first) return true;
    return false;
}

/// A thick, wide, nearly black band belongs to the frame.
bool decoration(const RectBlock* frame, int first, int last) {
    constexpr int kBlack = 90;  // percent
    const int rows = last - first + 1;
    if (rows <= settings.VSPOINTI) return false;
    const Coverage band = coverage(frame, first, last);
    const int span = band.right - band.left + 1;
    return span > 3 * settings.HSFONT && band.pixels * 100 / (int64_t{rows} * span) >= kBlack;
}

bool must_not_cut(const RectBlock* frame, int first, int last) {
    return white_inside(frame, first, last) || decoration(frame, first, last);
}

/// The frame's own top and bottom border in the middle half of its columns, where text may touch
/// it.
RunPair own_borders(RectBlock* frame) {
    max_vertical(frame);
    RunPair borders = {frame->y0, frame->y1};
    const int reach = frame->width / 4, middle = kColumns.middle(*frame);
    const int first = std::max<int>(middle - reach, frame->x0);
    const int last = std::min<int>(middle + reach, frame->x1);
    for (int x = first; x <= last; x++) {
        const RunPair column = frame->col_runs->pairs()[x - frame->x0];
        borders = {std::max(borders.start, column.start), std::min(borders.end, column.end)};
    }
    return borders;
}

}  // namespace

void split_top_of_line(RectBlock* rule, RectBlock* container) {
    if (rule->runs == nullptr) return;
    max_vertical(rule);
    int lower_edge = rule->y1;
    for (int i = 0; i < rule->width; i++)
        lower_edge = std::min<int>(lower_edge, rule->col_runs->pairs()[i].end);

    int cut = lower_edge + 2;
    const int middle = kRows.middle(*rule), drop = settings.MAXFONT_HRI;
    if (covered(rule, cut) > drop)  // still in the rule: it leans, or is thicker elsewhere
        for (int y = cut + 1; y < middle; y++)
            if (covered(rule, y - 1) - covered(rule, y) > drop) {
                cut = y;
                break;
            }
    if (cut > middle) return;
    rows_to_text(cut, rule->y1, rule, container);
    shrink_to_rows(rule, rule->y0, cut - 1, container);
}

void split_bottom_of_line(RectBlock* rule, RectBlock* container) {
    if (rule->runs == nullptr) return;
    max_vertical(rule);
    int upper_edge = rule->y0;
    for (int i = 0; i < rule->width; i++)
        upper_edge = std::max<int>(upper_edge, rule->col_runs->pairs()[i].start);

    int cut = upper_edge - 2;
    const int middle = kRows.middle(*rule), drop = settings.MAXFONT_HRI;
    if (covered(rule, cut) > drop)
        for (int y = cut - 1; y > middle; y--)
            if (covered(rule, y + 1) - covered(rule, y) > drop) {
                cut = y;
                break;
            }
    if (cut <= middle) return;
    if (underlined_text(rule, cut, container)) {
        transfer_block(0, 1, rule, container, container);
        return;
    }
    rows_to_text(rule->y0, cut, rule, container);
    shrink_to_rows(rule, cut + 1, rule->y1, container);
}

void split_left_of_line(RectBlock* rule, RectBlock* container) {
    if (rule->runs == nullptr) return;
    const Core core = core_of(rule);
    const int cut = std::max(core.first_end + 1, core.last_start);
    if (cut <= kColumns.middle(*rule)) columns_to_text(cut, rule, container, kMaterialAfter);
}

void split_right_of_line(RectBlock* rule, RectBlock* container) {
    if (rule->runs == nullptr) return;
    const Core core = core_of(rule);
    const int cut = std::min(core.last_start - 2, core.first_end - 1);
    if (cut > kColumns.middle(*rule)) columns_to_text(cut, rule, container, kMaterialBefore);
}

void split_frame_vattach(RectBlock* frame, RectBlock* container) {
    if (frame->runs == nullptr) return;
    const RunPair own = own_borders(frame);
    int first = frame->y0, last = frame->y1;  // the rows that stay

    if (own.start - frame->y0 >= settings.VSFONT05) {
        const int cut = own.start - 2;
        if (must_not_cut(frame, frame->y0, cut)) return;
        rows_to_text(frame->y0, cut, frame, container);
        first = cut + 1;
    }
    if (frame->y1 - own.end >= settings.VSFONT05) {
        const int cut = own.end + 2;
        if (cut > first && !must_not_cut(frame, cut, frame->y1)) {
            rows_to_text(cut, frame->y1, frame, container);
            last = cut - 1;
        }
    }
    if (first != frame->y0 || last != frame->y1) shrink_to_rows(frame, first, last, container);
}

}  // namespace nuv::layout
