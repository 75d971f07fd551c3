// Merging white areas. The merged area keeps copies of those it was made from, so that a caller who
// finds no table can put them back (recover_combined_white).
#include <algorithm>
#include <bit>

#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"
#include "layout/tables/whites.h"

namespace nuv::layout {
namespace {

/// A copy to be kept as a part; it takes over the outline.
WhiteArea* make_part(WhiteArea* white) {
    WhiteArea* part = bm_new<WhiteArea>();
    static_cast<ErectRect&>(*part) = *white;
    part->saved_x0 = white->saved_x0;
    part->saved_x1 = white->saved_x1;
    part->saved_y0 = white->saved_y0;
    part->saved_y1 = white->saved_y1;
    part->split_rows = white->split_rows;
    part->serial = white->serial;
    part->runs = white->runs;
    white->runs = nullptr;
    return part;
}

/// Room doubles when it runs out: in a fine mesh, thousands of areas may merge one by one.
void make_room(WhiteArea* white, int count) {
    const int room_now = white->parts ? std::max(white->part_room, white->part_count) : 0;
    if (count <= room_now) return;
    const unsigned room = std::bit_ceil(static_cast<unsigned>(count));
    WhiteArea** parts = bm_new<WhiteArea*>(static_cast<int>(room));
    std::copy_n(white->parts, white->part_count, parts);
    white->parts = parts;
    white->part_room = static_cast<uint16_t>(room);
}

void add_parts(WhiteArea* white, WhiteArea* other) {
    make_room(white, white->part_count + std::max<int>(other->part_count, 1));
    if (other->part_count == 0) {
        white->parts[white->part_count++] = make_part(other);
        return;
    }
    std::copy_n(other->parts, other->part_count, white->parts + white->part_count);
    white->part_count = static_cast<uint16_t>(white->part_count + other->part_count);
    other->parts = nullptr;
    other->part_count = other->part_room = 0;
}

bool smaller_than_two_characters(const WhiteArea* white) {
    return white->height < settings.HSFONT2 && white->width < settings.HSFONT2;
}

}  // namespace

void combine_white(RectBlock* block, WhiteArea* a, WhiteArea* b) {
    if (a->part_count == 0) add_parts(a, a);
    add_parts(a, b);
    a->saved_x0 = std::min(a->saved_x0, b->saved_x0);
    a->saved_x1 = std::max(a->saved_x1, b->saved_x1);
    a->saved_y0 = std::min(a->saved_y0, b->saved_y0);
    a->saved_y1 = std::max(a->saved_y1, b->saved_y1);
    compare_rect_erect(*b, *a);
    remove_white(block, b);
}

void comb_full_overlap_white(RectBlock* block) {
    OrderedWhites whites(block, &WhiteArea::saved_y0);
    for (int i = 0; i < whites.count(); i++) {
        WhiteArea*& a = whites[i];
        for (int j = i + 1; a != nullptr && j < whites.count(); j++) {
            WhiteArea*& b = whites[j];
            if (b == nullptr) continue;
            if (b->y0 > a->y1) break;
            if (smaller_than_two_characters(b) && if_bs_rect_within(*b, *a)) {
                combine_white(block, a, b);
                b = nullptr;
            } else if (smaller_than_two_characters(a) && if_bs_rect_within(*a, *b)) {
                combine_white(block, b, a);
                a = nullptr;
            }
        }
    }
}

}  // namespace nuv::layout
