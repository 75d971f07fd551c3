// One block that stands for all blocks of a section.
//
// The rows of all outlines are poured together, sorted, and overlapping runs united. In page pixels
// outlines still have a row for each row of the map, so there a block's place is found through the
// map's row tables.
#include <algorithm>

#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"

namespace nuv::layout {
namespace {

/// Visits every outline of a block: its own, or those of the blocks that it was made from.
template <class Visit>
void each_outlined(const RectBlock* block, Visit visit) {
    if (block->runs != nullptr) return visit(block);
    for (const RectBlock* head : {block->nt_head, block->text_head})
        for (const RectBlock* b = head; b != nullptr; b = b->next)
            if (b->kind != kGround) each_outlined(b, visit);
}

void unite_runs(RowRecord* row) {
    RunPair* runs = row->pairs();
    std::sort(runs, runs + row->count, [](RunPair a, RunPair b) { return a.start < b.start; });
    int last = 0;
    for (int i = 1; i < row->count; i++) {
        if (runs[i].start <= runs[last].end)
            runs[last].end = std::max(runs[last].end, runs[i].end);
        else
            runs[++last] = runs[i];
    }
    if (row->count > 0) row->count = static_cast<uint16_t>(last + 1);
}

struct OutlineRows {
    int first, count;  // first: counted from the section's first row
};

/// `place` answers the rows of a block.
template <class Place>
void compose(SectionBlock* section, int height, Place place) {
    const auto each_row = [&](auto visit) {
        for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
            each_outlined(b, [&](const RectBlock* outlined) {
                const OutlineRows rows = place(outlined);
                for (int i = std::max(0, -rows.first); i < rows.count && rows.first + i < height;
                     i++)
                    if (outlined->runs[i] != nullptr) visit(rows.first + i, outlined->runs[i]);
            });
    };
    RowRuns* joint = new_runs(height);
    {
        Scratch<int> runs(height);
        each_row([&](int y, const RowRecord* row) { runs[y] += row->count; });
        for (int y = 0; y < height; y++) {
            joint[y] = new_row(std::max(runs[y], 1));
            joint[y]->count = 0;
        }
    }
    each_row([&](int y, const RowRecord* row) {
        std::copy_n(row->pairs(), row->count, joint[y]->pairs() + joint[y]->count);
        joint[y]->count = static_cast<uint16_t>(joint[y]->count + row->count);
    });
    for (int y = 0; y < height; y++)
        unite_runs(joint[y]);

    RectBlock* block = section->block_tail = section->block_head;
    block->next = nullptr;
    block->runs = joint;
    copy_rect_erect(*section, *block);
    block->flags |= kOutlineStored;
    block->col_runs = nullptr;
    block->text_head = block->text_tail = block->nt_head = block->nt_tail = nullptr;
}

}  // namespace

int reduc_y1(int page_row) {
    const Settings& s = settings;
    for (int i = 0; i < s.IMAGE_HEIGHT - 1; i++)
        if (s.v1_table[i] <= page_row && page_row < s.v1_table[i + 1]) return i;
    return s.IMAGE_HEIGHT - 2;
}

int reduc_y2(int page_row) {
    const Settings& s = settings;
    for (int i = 0; i < s.IMAGE_HEIGHT - 1; i++)
        if (s.v2_table[i] < page_row && page_row <= s.v2_table[i + 1]) return i + 1;
    return 1;
}

void compose_block(SectionBlock* section) {
    if (section->block_head == nullptr) return;
    compose(section, section->y1 - section->y0 + 1, [&](const RectBlock* b) -> OutlineRows {
        return {b->y0 - section->y0, b->y1 - b->y0 + 1};
    });
}

void compose_block2(SectionBlock* section) {
    if (section->block_head == nullptr) return;
    const int base = reduc_y1(section->y0), height = reduc_y2(section->y1) - base + 1;
    compose(section, height, [&](const RectBlock* b) -> OutlineRows {
        const int first = reduc_y1(b->y0);
        return {first - base, reduc_y2(b->y1) - first + 1};
    });
    const Settings& s = settings;
    section->block_head->trace_y = static_cast<int16_t>(height);
    section->block_head->white_count =
        s.VSCALE_RATIO - (s.v1_table[base] - s.trect.y) % s.VSCALE_RATIO;
}

}  // namespace nuv::layout
