// Recording both readings of a run of pieces that may be one character: the separate pieces, and
// one piece that covers them all. They stand side by side in the line, and a join pattern on the
// first of them tells how many pieces each reading has.
//
// Vertical lines from right to left are settled here instead. A run becomes one piece; only a mark
// at its end leaves the choice between the whole and the mark with the rest.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

constexpr int kMostMembers = 15;

CharArea* add_before(CharArea* piece) {
    return ocrAddChar(piece->back);
}

/// A merged piece is where the first of its members is.
void fill_merged(CharArea* merged, const CharArea& first, const AreaRect& box, bool vertical) {
    set_piece_box(merged, box, vertical);
    merged->gap = first.gap;
    merged->centre_distance =
        first.centre_distance == 0
            ? int16_t{0}
            : static_cast<int16_t>(first.centre_distance + merged->size / 2 - first.size / 2);
    merged->pitch = first.pitch;
    merged->spacing = first.spacing;
}

uint8_t merged_class(uint8_t a, uint8_t b) {
    const auto either = [=](PieceClass value) { return a == value || b == value; };
    if (a == kClassJoined) return a;
    if (either(kClassWide)) return kClassWide;
    if (either(kClassVeryWide)) return kClassVeryWide;
    if (either(kClassNarrow) || either(kClassNormal)) return kClassNarrow;
    if (either(kClassSmall)) return kClassSmall;
    return a;
}

// ---- Both readings ------------------------------------------------------------------------------

int offer_merged(LineArea* line, bool vertical) {
    for (CharArea *piece = line->first_piece, *next; piece; piece = next) {
        next = piece->next;
        const int count = piece->num_from;
        if (piece->num_to != 1 || count < 2 || count > kMostMembers) continue;
        CharArea* last = nth_after(piece, count - 1);
        if (!last) continue;

        Stretch thickness = across(*piece, vertical);
        uint8_t new_class = piece->character_class;
        for (const CharArea* member = piece->next; member != last->next; member = member->next) {
            const Stretch span = across(*member, vertical);
            thickness = {std::min(thickness.start, span.start), std::max(thickness.end, span.end)};
            new_class = merged_class(new_class, member->character_class);
        }
        const Stretch length{along(*piece, vertical).start, along(*last, vertical).end};

        // The first reading is the likelier one.
        const bool separate_first = piece->spacing == kCloseToPrevious;
        next = last->next;
        CharArea* merged = separate_first ? ocrAddChar(last) : add_before(piece);
        if (!merged) return kPassNoMergedRecord;
        fill_merged(merged, *piece, box_of(length, thickness, vertical), vertical);
        merged->character_class = new_class;
        merged->num_from = merged->num_to = 1;
        if (separate_first) {
            piece->join_pattern = setJoinPattern_withCheck(count, 1);
        } else {
            merged->join_pattern = setJoinPattern_withCheck(1, count);
        }
    }
    return 0;
}

// ---- Vertical lines from right to left ----------------------------------------------------------

/// Moves the pieces behind a new one out of the line, as the parts that it stands for.
void vMoveVoidChar(CharArea* host, int count) {
    CharArea* first = host->next;
    CharArea* last = first;
    Stretch thickness{INT16_MAX, INT16_MIN};
    int moved = 0;
    for (CharArea* part = first; part && moved < count; part = part->next, moved++) {
        part->num_from = part->num_to = 0;
        thickness = {std::min<int>(thickness.start, part->x),
                     std::max(thickness.end, part->x + part->width)};
        last = part;
    }
    if (moved == 0) return;
    set_piece_box(host, box_of({first->y, last->y + last->height}, thickness, true), true);
    host->void_chain = first;
    host->next = last->next;
    if (host->next) host->next->back = host;
    first->back = nullptr;
    last->next = nullptr;
    ocrSetLineInfo(host)->piece_count -= static_cast<uint16_t>(moved);
}

enum MarkSide { kNoMark, kMarkFirst, kMarkLast };

MarkSide mark_side(const CharArea& first, const CharArea& last) {
    const auto detached = [](const CharArea& mark, bool at_end_of_line) {
        if (mark.character_class == kClassFragment) return true;
        if (mark.character_class != kClassMark) return false;
        return at_end_of_line || (mark.next && mark.next->gap > mark.size) || mark.size >= mark.gap;
    };
    if (detached(first, first.back->kind != kSegPiece)) return kMarkFirst;
    return detached(last, !last.next) ? kMarkLast : kNoMark;
}

/// One piece in place of so many from `first` on; null without room.
CharArea* fold(CharArea* first, int count) {
    CharArea* host = add_before(first);
    if (!host) return nullptr;
    vMoveVoidChar(host, count);
    host->num_to = 1;
    return host;
}

/// Sets the whole character before its two parts, which become the second reading.
int add_whole(CharArea* first, CharArea* second, MarkSide side) {
    CharArea* whole = add_before(first);
    if (!whole) return kPassNoMergedRecord;
    const int left = std::min(first->x, second->x);
    const int right = std::max(first->x + first->width, second->x + second->width);
    fill_merged(whole, *first,
                {left, first->y, right - left, second->y + second->height - first->y}, true);
    whole->character_class = kClassJoined;
    whole->num_from = whole->num_to = 1;
    whole->join_pattern = setJoinPattern_withCheck(1, 2);
    first->character_class = side == kMarkFirst ? kClassMark : kClassNarrow;
    second->character_class = side == kMarkFirst ? kClassNarrow : kClassMark;
    first->num_from = second->num_from = 1;
    return 0;
}

}  // namespace

int ocrhTryAdjust(LineArea* line) {
    return offer_merged(line, false);
}

int ocrvTryAdjust_DIRFIND(LineArea* line) {
    return offer_merged(line, true);
}

int ocrvTryAdjust(LineArea* line) {
    for (CharArea *piece = line->first_piece, *next; piece; piece = next) {
        next = piece->next;
        if (piece->num_to != 1) continue;
        const int count = piece->num_from;
        CharArea* last = count < 2 ? nullptr : nth_after(piece, count - 1);
        if (!last) {
            piece->character_class = kClassJoined;
            continue;
        }
        next = last->next;
        const MarkSide side = mark_side(*piece, *last);
        if (side == kNoMark) {
            CharArea* whole = fold(piece, count);
            if (!whole) return kPassNoMergedRecord;
            whole->character_class = kClassJoined;
            whole->lead = 4;
            whole->num_from = 1;
            continue;
        }
        if (count > 2) {
            CharArea* body = fold(side == kMarkFirst ? piece->next : piece, count - 1);
            if (!body) return kPassNoMergedRecord;
            (side == kMarkFirst ? last : piece) = body;
        }
        if (const int result = add_whole(piece, last, side)) return result;
    }
    return 0;
}

}  // namespace nuv
