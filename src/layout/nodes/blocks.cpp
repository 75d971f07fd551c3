// Small operations on one block.
#include "layout/nodes/blocks.h"

#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

// Marks a column that no run has reached yet. Row numbers must not be negative, or they would be
// taken for it.
constexpr int16_t kUncovered = -1;

/// One row's part in a column profile: the columns that no earlier row covered take this row as
/// their edge. Answers how many did.
int cover_columns(const RectBlock* block, int y, int16_t RunPair::*edge) {
    const RowRecord* row = row_at(block, y);
    if (row == nullptr) return 0;
    RunPair* columns = block->col_runs->pairs();
    int covered = 0;
    for (int i = 0; i < row->count; i++) {
        // Runs are cut to the rectangle, since the profile has just one entry for each column of
        // its width.
        const int first = std::max(row->pairs()[i].start, block->x0);
        const int last = std::min(row->pairs()[i].end, block->x1);
        for (int x = first; x <= last; x++) {
            int16_t& value = columns[x - block->x0].*edge;
            if (value != kUncovered) continue;
            value = static_cast<int16_t>(y);
            covered++;
        }
    }
    return covered;
}

/// Columns without a run, in a block whose outline falls apart, get a line from the top of the
/// column before them to the bottom of the one behind.
void bridge_columns(RunPair* columns, int count) {
    const auto covered = [&](int x) { return columns[x].start != kUncovered; };
    int first = 0;
    // Ends only because max_vertical has returned already when nothing is covered.
    while (!covered(first))
        first++;
    // Columns before the first covered one have no left neighbour to start a line from, so they
    // repeat its whole range.
    std::fill(columns, columns + first, columns[first]);

    for (int x = first + 1; x < count; x++) {
        if (covered(x)) continue;
        int last = x;
        while (last + 1 < count && !covered(last + 1))
            last++;
        const int from = columns[x - 1].start;
        // A gap that reaches the right edge has no column behind it and runs to the bottom of the
        // one before.
        const int to = last + 1 < count ? columns[last + 1].end : columns[x - 1].end;
        for (int c = x; c <= last; c++) {
            // From 10 to 30 over five columns gives 10, 15, 20, 25, 30. A gap of one column takes
            // the start value, which also keeps the division by last - x = 0 from being reached.
            const int y = c == x ? from : from + (to - from) * (c - x) / (last - x);
            columns[c] = {static_cast<int16_t>(y), static_cast<int16_t>(y)};
        }
        x = last;
    }
}

}  // namespace

// Each column's top is found going down and its bottom going up, so its extent includes holes
// between runs. Both results are cached; whoever changes the runs has to call forget_extents, or
// the old profile is returned.
int max_vertical(RectBlock* block) {
    if (block->max_vrun != 0 && block->col_runs != nullptr) return block->max_vrun;
    block->max_vrun = 0;
    block->col_runs = new_row(block->width);
    RunPair* columns = block->col_runs->pairs();
    std::fill(columns, columns + block->width, RunPair{kUncovered, kUncovered});

    int covered = 0;
    // Stops as soon as each column has its top, which in a solid shape saves most of the rows.
    for (int y = block->y0; y <= block->y1 && covered < block->width; y++)
        covered += cover_columns(block, y, &RunPair::start);
    if (covered == 0) {  // no outline, as in a container: it counts as its rectangle
        std::fill(columns, columns + block->width, RunPair{block->y0, block->y1});
        return block->max_vrun = block->height;
    }
    // A column that has a top also has a bottom, so this pass can stop after finding the same
    // number.
    for (int y = block->y1, left = covered; y >= block->y0 && left > 0; y--)
        left -= cover_columns(block, y, &RunPair::end);

    for (int i = 0; i < block->width; i++)
        if (columns[i].start != kUncovered)
            block->max_vrun =
                std::max(block->max_vrun, static_cast<int16_t>(run_length(columns[i])));
    // Comes last because it overwrites the marks that tell real columns from gaps.
    bridge_columns(columns, block->width);
    return block->max_vrun;
}

// Zero means not measured yet. Without runs the rectangle's width stands in; rows without a record
// are skipped.
int max_horizontal(RectBlock* block) {
    if (block->max_hrun != 0) return block->max_hrun;
    if (block->runs == nullptr) return block->max_hrun = block->width;
    for (int y = block->y0; y <= block->y1; y++)
        if (const RowRecord* row = row_at(block, y))
            block->max_hrun = std::max(block->max_hrun, static_cast<int16_t>(row_extent(row)));
    return block->max_hrun;
}

// The new block takes over the content and the old one stays as the shell, so lists and pointers
// that name the old block remain valid. Children it had before are not handed to the copy; they
// are unlinked here.
void converto_headblock(RectBlock* block) {
    if (block->flags & kContainer) return;
    RectBlock* copy = bm_block_rect();
    static_cast<ErectRect&>(*copy) = *block;
    copy->serial = 1;
    copy->pixels = block->pixels;
    copy->kind = block->kind;
    copy->box_density = block->box_density;
    copy->density = block->density;
    // Taken before the block's own flags change below, so the copy keeps the earlier ones and adds
    // its mark.
    copy->flags = block->flags | kOwnCopy;
    copy->runs = block->runs;
    copy->white_head = block->white_head;
    copy->white_tail = block->white_tail;
    copy->white_count = block->white_count;
    copy->ground_no = block->ground_no;

    constexpr int kRoles = kContainer | kMovedInside | kOwnCopy;
    // The block may itself have been the copy in another container. Clearing that role keeps
    // own_copy from picking it there.
    block->flags = static_cast<uint16_t>((block->flags & ~kRoles) | kContainer);
    // Outline and white areas now belong to the copy alone. Sharing them would let a change
    // through one block upset the other.
    block->runs = nullptr;
    block->white_head = block->white_tail = nullptr;
    block->nt_head = block->nt_tail = nullptr;
    block->text_head = block->text_tail = copy;
    block->text_count = 1;
    block->table = nullptr;  // it would name children that are gone
}

// Searches only the text children, so a copy that was moved to the non-text ones is not found.
RectBlock* own_copy(const RectBlock* container) {
    RectBlock* child = container->text_head;
    while (child != nullptr && !(child->flags & kOwnCopy))
        child = child->next;
    return child;
}

// Also answers null for a container whose copy is not among its text children, in which case
// nothing is moved.
RectBlock* copy_to_nontexts(RectBlock* block) {
    RectBlock* copy = block->flags & kContainer ? own_copy(block) : nullptr;
    if (copy != nullptr) transfer_block(1, 0, copy, block, block);
    return copy;
}

RectBlock* one_nontext_contained(RectBlock* container, RectBlock* parent) {
    RectBlock* copy = container->nt_head;
    // The container must have no text child and exactly one other child, its own copy. Anything
    // else comes back unchanged, so callers can go on with the answer either way.
    const bool alone = (container->flags & kContainer) && container->text_head == nullptr &&
                       copy != nullptr && copy->next == nullptr && (copy->flags & kOwnCopy);
    if (!alone) return container;

    container->nt_head = container->nt_tail = nullptr;
    remove_ntblk_from_table(container, parent);
    // The container marks the place in the parent's list, so the copy goes in behind it before it
    // is taken out.
    insert_node_after(parent->nontexts(), copy, container);
    remove_node(parent->nontexts(), container);
    add_ntblk_to_table(copy, parent);
    // The copy is an ordinary block again, and takes the container's serial below to stand for it
    // in the parent.
    copy->flags &= static_cast<uint16_t>(~(kContainer | kMovedInside | kOwnCopy));
    copy->serial = container->serial;
    return copy;
}

void recover_combined_white(RectBlock* block) {
    for (WhiteArea *white = block->white_head, *next; white != nullptr; white = next) {
        // Read ahead, because the combined area leaves the list below.
        next = white->next;
        if (white->part_count == 0) continue;
        // Inserting each part before the same area keeps their order: parts A, B, C of W end up as
        // A, B, C where W stood. The loop goes on behind W, so a part that is itself combined is
        // not opened.
        for (int i = 0; i < white->part_count; i++)
            insert_node_before(block->whites(), white->parts[i], white);
        remove_white(block, white);
        white->parts = nullptr;
        white->part_count = 0;
    }
}

void append_gap(LineGap* gap, RectBlock* container) {
    // The gap must not be in another list any more, since its link is cut here.
    gap->next = nullptr;
    (container->gap_tail ? container->gap_tail->next : container->gap_head) = gap;
    container->gap_tail = gap;
}

void new_linegap(const Rect& rect, int kind, RectBlock* container) {
    LineGap* gap = bm_new<LineGap>();
    static_cast<Rect&>(*gap) = rect;
    gap->kind = static_cast<uint8_t>(kind);
    append_gap(gap, container);
}

// Tests the rows shared by both, run by run, so a rectangle lying in a hole of the outline doesn't
// count. Without a common row the answer is false.
bool run_hits(const RectBlock* block, const Rect& rect) {
    for (int y = std::max(block->y0, rect.y0); y <= std::min(block->y1, rect.y1); y++)
        if (const RowRecord* row = row_at(block, y);
            row != nullptr && row_meets(row, rect.x0, rect.x1))
            return true;
    return false;
}

bool size_square(const RectBlock* block) {
    const int longer = std::max(block->width, block->height);
    const int shorter = std::min(block->width, block->height);
    // Whole numbers keep the limit exact: 13 by 10 is square (130 <= 130), 14 by 10 is not.
    return 10 * longer <= 13 * shorter;
}

}  // namespace nuv::layout
