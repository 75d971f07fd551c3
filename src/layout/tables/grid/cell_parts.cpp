// Cell parts: making them, putting blocks into them, and cutting one in two.
//
// A block belongs to a part when its ink reaches well into the part's white area. One that lies
// across a boundary is shared out piece by piece.
#include <algorithm>

#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/tables/grid/grid.h"
#include "layout/tables/ink_pieces.h"

namespace nuv::layout {
namespace {

constexpr int kInset = 3;        // how far ink must reach into a part
constexpr int kWideInside = 18;  // from this size on a long rule must reach in further

/// Whether the insides of two rectangles overlap.
bool overlap_inside(const Rect& a, const Rect& b) {
    // The comparisons are strict, so rectangles that merely share an edge do not overlap: x ranges
    // 0 to 10 and 10 to 20 fail.
    return b.y0 < a.y1 && a.y0 < b.y1 && b.x0 < a.x1 && a.x0 < b.x1;
}

/// Whether the block's ink reaches into the rectangle.
bool ink_reaches(const RectBlock* block, const Rect& inside) {
    // A block wholly inside counts whatever its shape, so small ones need no walk through their
    // rows.
    if (inside.x0 < block->x0 && block->x1 < inside.x1 && inside.y0 < block->y0 &&
        block->y1 < inside.y1)
        return true;

    int left = inside.x0, right = inside.x1, top = inside.y0, bottom = inside.y1;
    // A long upright rule must pass a second inset at the sides: an inside from 10 to 30 is
    // narrowed to 13 to 27. Narrower rectangles are spared, as little would be left of them.
    if (block->height > 3 * settings.VSFONT && right - left > kWideInside) {
        left += kInset;
        right -= kInset;
    }
    if (block->width > 3 * settings.HSFONT && bottom - top > kWideInside) {
        top += kInset;
        bottom -= kInset;
    }
    if (block->runs == nullptr)
        return left < block->x1 && block->x0 < right && top < block->y1 && block->y0 < bottom;
    // Each row is taken as one span, from the start of its first run to the end of its last; one
    // shared row is enough.
    for (int y = std::max<int>(block->y0, top); y <= std::min<int>(block->y1, bottom); y++) {
        const RowRecord* row = row_at(block, y);
        if (row != nullptr && left < row->pairs()[row->count - 1].end &&
            row->pairs()[0].start < right)
            return true;
    }
    return false;
}

// Keeps the list sorted by y0, then x0. A block with the same corner as a listed one goes before
// it.
void add_ordered(List<RectBlock> list, RectBlock* block) {
    for (RectBlock* n = list.head; n != nullptr; n = n->next)
        if (block->y0 < n->y0 || (block->y0 == n->y0 && block->x0 <= n->x0))
            return insert_node_before(list, block, n);
    append_node(list, block);
}

// The copy is shallow except for the white area, which the two halves of a cut must not share. The
// caller empties the block lists first, or both parts would hold the same nodes.
RectBlock* cell_duplicate(const RectBlock* part) {
    RectBlock* copy = bm_block_rect();
    *copy = *part;
    copy->white_head = copy->white_tail = bm_new<WhiteArea>();
    *copy->white_head = *part->white_head;
    copy->white_head->prev = copy->white_head->next = nullptr;
    return copy;
}

/// Empties a list; its nodes stay linked.
RectBlock* take_all(List<RectBlock> list) {
    RectBlock* head = list.head;
    list.head = list.tail = nullptr;
    return head;
}

}  // namespace

RectBlock* cell_make() {
    RectBlock* part = bm_block_rect();
    part->white_head = part->white_tail = bm_new<WhiteArea>();
    return part;
}

RectBlock* cell_make_s(int x0, int y0, int x1, int y1) {
    RectBlock* part = cell_make();
    // Rect takes x0, x1, y0, y1, an order that differs from the parameters'.
    const Rect rect = {static_cast<int16_t>(x0), static_cast<int16_t>(x1), static_cast<int16_t>(y0),
                       static_cast<int16_t>(y1)};
    copy_rect_erect(rect, *part);
    copy_rect_erect(rect, *part->white_head);
    return part;
}

// Sets the range of grid rectangles that the part covers, counted from 1 with both ends included.
// It does not touch the grid, whose elements must be updated separately.
void cell_set_ci(RectBlock* part, int col0, int row0, int col1, int row1) {
    WhiteArea* white = part->white_head;
    white->saved_x0 = static_cast<int16_t>(col0);
    white->saved_y0 = static_cast<int16_t>(row0);
    white->saved_x1 = static_cast<int16_t>(col1);
    white->saved_y1 = static_cast<int16_t>(row1);
}

// Sets the range where the contents lie. It may be smaller than the covered one, and mat_flatten
// places the part by it.
void cell_set_bi(RectBlock* part, int col0, int row0, int col1, int row1) {
    part->content_col0 = static_cast<int16_t>(col0);
    part->content_row0 = static_cast<int16_t>(row0);
    part->content_col1 = static_cast<int16_t>(col1);
    part->content_row1 = static_cast<int16_t>(row1);
}

// Only texts count: a part with nothing but non-texts becomes ground too and keeps them in its
// list. Its box falls back to the white area.
void cell_chk_empty(RectBlock* part) {
    if (part->text_count > 0) return;
    part->kind = kPartGround;
    copy_rect_erect(*part->white_head, *part);
}

void cell_append_cc(int kind, RectBlock* block, RectBlock* part) {
    if (part->kind & kPartGround) {
        // The box of a ground is its white area, so the first block must replace it before later
        // ones are merged in.
        part->kind = static_cast<uint16_t>(part->kind & ~kPartGround);
        copy_rect_erect(*block, *part);
    }
    compare_erect(*block, *part);
    part->table = nullptr;
    if (kind == 1) part->text_count++;
    add_ordered(kind == 1 ? part->texts() : part->nontexts(), block);
}

Rect set_inside(const RectBlock* part) {
    const WhiteArea* white = part->white_head;
    return {static_cast<int16_t>(white->x0 + kInset), static_cast<int16_t>(white->x1 - kInset),
            static_cast<int16_t>(white->y0 + kInset), static_cast<int16_t>(white->y1 - kInset)};
}

// Takes the block whole or not at all; the cheap box test comes before the walk through the ink.
void cell_append_cc_inside(int kind, RectBlock* block, RectBlock* part, const Rect& inside) {
    if (overlap_inside(*block, inside) && ink_reaches(block, inside))
        cell_append_cc(kind, block, part);
}

void cell_clip_cc_inside(int kind, RectBlock* block, RectBlock* part, const Rect& inside) {
    if (block->flags & kContainer) {
        // A container is not added itself: its children are clipped one by one, as texts whatever
        // kind was passed.
        for (RectBlock* b = block->text_head; b != nullptr; b = b->next)
            cell_clip_cc_inside(1, b, part, inside);
        return;
    }
    const WhiteArea* white = part->white_head;
    if (block->runs == nullptr || white->x0 > white->x1 || white->y0 > white->y1) return;
    InkPieces pieces(block, *white, InkSide::kInside);
    for (int i = 0; i < pieces.count(); i++) {
        // Testing the box first avoids making pieces that cannot belong to the part.
        if (!overlap_inside(pieces.box(i), inside)) continue;
        RectBlock* piece = pieces.make(i);
        if (!ink_reaches(piece, inside)) continue;
        if (kind == 1) piece->kind = kText;
        cell_append_cc(kind, piece, part);
    }
}

// Cuts the part behind boundary idx, which must satisfy first cell <= idx < last cell: cells 2 to
// 5 cut at 3 become 2 to 3 and 4 to 5. The grid still follows the old range, so the caller takes
// the part out before and enters both halves afterwards.
RectBlock* cell_division(const BoundaryList& list, RectBlock* part, int idx) {
    RectBlock* texts = take_all(part->texts());
    RectBlock* nontexts = take_all(part->nontexts());
    part->height = 0;
    part->text_count = 0;
    part->table = nullptr;
    // With the count at zero this makes the part a ground, and the copy below inherits that, so
    // each half builds its box from its own blocks.
    cell_chk_empty(part);

    const int position = list.pos[idx];
    const int on_map = list.on_map(idx, list.along().middle(*part->white_head));
    RectBlock* behind = cell_duplicate(part);
    // Part 7 cut at boundary 3 gives serial 307; the result is reduced to 16 bits.
    behind->serial = static_cast<uint16_t>(idx * 100 + part->serial);
    behind->white_head->*list.across().first = static_cast<int16_t>(on_map + 1);
    list.first_cell(*behind->white_head) = static_cast<int16_t>(idx + 1);
    behind->white_head->set_size();
    part->white_head->*list.across().last = static_cast<int16_t>(on_map - 1);
    list.last_cell(*part->white_head) = static_cast<int16_t>(idx);
    part->white_head->set_size();

    // Narrow pieces beside the boundary are remains of its ruling.
    const int ruling = list.point() < 6 ? 2 : list.point() / 2;
    // Taken only now, since both white areas had to be cut first.
    const Rect inside = set_inside(part), inside_behind = set_inside(behind);
    const auto share_out = [&](int kind, RectBlock* blocks) {
        for (RectBlock *b = blocks, *next; b != nullptr; b = next) {
            // Read ahead, because adding the block to a part links it anew.
            next = b->next;
            if (list.far(*b) < position) {
                // With position 100 and ruling 4, a block from 90 to 99 may stay, but one from 97
                // to 99 is dropped. The other side mirrors this.
                if (list.near(*b) < position - ruling) cell_append_cc_inside(kind, b, part, inside);
            } else if (position < list.near(*b)) {
                if (position + ruling < list.far(*b))
                    cell_append_cc_inside(kind, b, behind, inside_behind);
            } else {
                // The block touches or crosses the boundary, so each half gets its own pieces of
                // it.
                cell_clip_cc_inside(kind, b, part, inside);
                cell_clip_cc_inside(kind, b, behind, inside_behind);
            }
        }
    };
    share_out(1, texts);
    share_out(kNonText, nontexts);
    // Non-texts may have cleared the ground mark, so halves without text get it back here.
    cell_chk_empty(behind);
    cell_chk_empty(part);

    behind->prev = part;
    behind->next = part->next;
    if (part->next != nullptr) part->next->prev = behind;
    part->next = behind;
    return behind;
}

}  // namespace nuv::layout
