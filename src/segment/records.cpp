/*
 * Keeps a block's lines and pieces as linked records inside the block's own memory. A block points
 * to its first line and a line to its first piece; `next` leads to the following sibling, and
 * `back` to the one before or, from the first, to the owner. Climbing `back` therefore finds the
 * line and block of a linked record, which allocation and piece counting depend on. Line records
 * are taken from the end of the free space downwards, piece records from its start upwards.
 * Deletion unlinks and wipes a record but does not return its space.
 */
#include "segment/records.h"

#include <algorithm>
#include <new>

namespace nuv {

// ---- Walking ------------------------------------------------------------------------------------

SegArea* ocrSetBlockInfo(SegRecord* record) {
    // Climbs through the pieces to the line, then through the lines to the block. A chain that was
    // cut loose ends in null.
    while (CharArea* piece = as_piece(record))
        record = piece->back;
    while (LineArea* line = as_line(record))
        record = line->back;
    return record && record->kind == kSegBlock ? static_cast<SegArea*>(record) : nullptr;
}

LineArea* ocrSetLineInfo(SegRecord* record) {
    while (CharArea* piece = as_piece(record))
        record = piece->back;
    return as_line(record);
}

LineArea* OCRSetTopLine(SegRecord* record) {
    SegArea* area = ocrSetBlockInfo(record);
    return area ? area->first_line : nullptr;
}

LineArea* OCRSetLastLine(SegRecord* record) {
    LineArea* line = OCRSetTopLine(record);
    while (line && line->next)
        line = line->next;
    return line;
}

LineArea* OCRSetNextLine(SegRecord* record) {
    LineArea* line = ocrSetLineInfo(record);
    return line ? line->next : nullptr;
}

LineArea* OCRSetPrevLine(SegRecord* record) {
    LineArea* line = ocrSetLineInfo(record);
    // The first line's `back` is the block, which as_line turns into null.
    return line ? as_line(line->back) : nullptr;
}

CharArea* OCRSetTopChar(SegRecord* record) {
    if (LineArea* line = as_line(record)) return line->first_piece;
    CharArea* piece = as_piece(record);
    // Stops at the piece whose `back` is the line, or null in a chain taken out of its line.
    while (piece && as_piece(piece->back))
        piece = as_piece(piece->back);
    return piece;
}

CharArea* OCRSetLastChar(SegRecord* record) {
    LineArea* line = as_line(record);
    CharArea* piece = line ? line->first_piece : as_piece(record);
    while (piece && piece->next)
        piece = piece->next;
    return piece;
}

CharArea* OCRSetNextChar(SegRecord* record) {
    CharArea* piece = as_piece(record);
    return piece ? piece->next : nullptr;
}

CharArea* OCRSetPrevChar(SegRecord* record) {
    CharArea* piece = as_piece(record);
    return piece ? as_piece(piece->back) : nullptr;
}

// ---- Making and linking -------------------------------------------------------------------------

LineArea* OCRSeg_GetNewLineArea(SegRecord* any) {
    SegArea* area = ocrSetBlockInfo(any);
    if (!area) return nullptr;
    // The size depends on the strip count, as the line's spans are stored with it, so that count
    // must stay the same while lines exist.
    const size_t size = line_record_size(static_cast<size_t>(area->strip_count));
    // Both are offsets from the block's start. With line_start 1000 and piece_end 900, a record of
    // 120 does not fit. This test keeps the two ends from crossing, so the unsigned difference
    // cannot wrap.
    if (area->line_start - area->piece_end < size) return nullptr;
    area->line_start -= size;
    auto* line = new (reinterpret_cast<uint8_t*>(area) + area->line_start) LineArea{};
    line->kind = kSegLine;
    return line;
}

CharArea* OCRSeg_GetNewCharArea(SegRecord* any) {
    SegArea* area = ocrSetBlockInfo(any);
    if (!area) return nullptr;
    const auto extra_words = static_cast<size_t>(area->options.extra_words);
    const size_t size = piece_record_size(extra_words);
    if (area->line_start - area->piece_end < size) return nullptr;
    auto* piece = new (reinterpret_cast<uint8_t*>(area) + area->piece_end) CharArea{};
    area->piece_end += size;
    piece->kind = kSegPiece;
    // Two arrays of extra_words each lie directly behind the record.
    piece->extra[0] = reinterpret_cast<uint16_t*>(piece + 1);
    piece->extra[1] = piece->extra[0] + extra_words;
    return piece;
}

int OCRSeg_InsertLineArea(LineArea* line, SegRecord* place) {
    if (!as_line(line) || !place) return kSegNotLinked;
    // Points at whichever link has to change, so inserting at the front and behind a line are the
    // same steps.
    LineArea** link;
    if (place->kind == kSegBlock) {
        link = &static_cast<SegArea*>(place)->first_line;
    } else if (LineArea* before = as_line(place)) {
        link = &before->next;
    } else {
        return kSegNotLinked;
    }
    line->back = place;
    // The old successor must be read before the link is overwritten.
    line->next = *link;
    if (line->next) line->next->back = line;
    *link = line;
    return kSegOk;
}

int OCRSeg_InsertCharArea(CharArea* piece, SegRecord* place) {
    if (!as_piece(piece)) return kSegNotLinked;
    CharArea** link;
    if (LineArea* line = as_line(place)) {
        link = &line->first_piece;
    } else if (CharArea* before = as_piece(place)) {
        link = &before->next;
    } else {
        return kSegNotLinked;
    }
    piece->back = place;
    piece->next = *link;
    if (piece->next) piece->next->back = piece;
    *link = piece;
    // Works only once `back` is set, because the line is found through it. Pieces in a chain
    // without a line are not counted.
    if (LineArea* line = ocrSetLineInfo(piece)) line->piece_count++;
    return kSegOk;
}

LineArea* ocrAddLine(SegRecord* place) {
    // Refused before allocating, since space taken for a record that cannot be linked would be
    // lost.
    if (!place || place->kind == kSegPiece) return nullptr;
    LineArea* line = OCRSeg_GetNewLineArea(place);
    if (line) OCRSeg_InsertLineArea(line, place);
    return line;
}

LineArea* ocrAddLastLine(SegRecord* any) {
    LineArea* last = OCRSetLastLine(any);
    // An empty block has no last line, so the new one is hung on the block itself.
    return last ? ocrAddLine(last) : ocrAddLine(ocrSetBlockInfo(any));
}

CharArea* ocrAddChar(SegRecord* place) {
    if (!place || place->kind == kSegBlock) return nullptr;
    CharArea* piece = OCRSeg_GetNewCharArea(place);
    if (piece) OCRSeg_InsertCharArea(piece, place);
    return piece;
}

CharArea* ocrAddLastChar(SegRecord* record) {
    CharArea* last = OCRSetLastChar(record);
    // For a line without pieces the line itself is the place; a block is refused by ocrAddChar.
    return last ? ocrAddChar(last) : ocrAddChar(record);
}

CharArea* OCRSeg_AddChar(SegRecord* place, const AreaRect& box) {
    CharArea* piece = ocrAddChar(place);
    // The box is set after linking because the distances are measured from the piece before.
    if (piece) set_piece_box(piece, box, ocrSetBlockInfo(piece)->vertical());
    return piece;
}

// ---- Filling ------------------------------------------------------------------------------------

void set_piece_box(CharArea* piece, const AreaRect& box, bool vertical) {
    piece->x = static_cast<int16_t>(box.x);
    piece->y = static_cast<int16_t>(box.y);
    piece->width = static_cast<int16_t>(box.width);
    piece->height = static_cast<int16_t>(box.height);

    const int start = vertical ? box.y : box.x;
    piece->size = vertical ? piece->height : piece->width;
    if (const CharArea* before = as_piece(piece->back)) {
        const int before_start = vertical ? before->y : before->x;
        // A piece before at 10 with size 20 and this one at 35 with size 11 give a gap of 5 and a
        // centre distance of 35 + 5 - 10 - 10 = 20. Overlapping pieces get a negative gap.
        piece->gap = static_cast<int16_t>(start - before_start - before->size);
        piece->centre_distance =
            static_cast<int16_t>(start + piece->size / 2 - before_start - before->size / 2);
    } else {
        piece->gap = kNoGap;
        piece->centre_distance = 0;
    }
}

void ocrSwapLineInfo(LineArea* a, LineArea* b) {
    SegArea* area = ocrSetBlockInfo(a);
    if (!area || !as_line(b)) return;
    // The projection belongs to a record whose contents are about to change, so it must no longer
    // be taken for that line's.
    area->projected_line = nullptr;
    auto* bytes = reinterpret_cast<uint8_t*>(a);
    // Swaps the records together with the spans behind them, so both lines need the same strip
    // count.
    std::swap_ranges(bytes, bytes + line_record_size(static_cast<size_t>(area->strip_count)),
                     reinterpret_cast<uint8_t*>(b));
    // Swapping the links back leaves each record at its place in the chain; only the contents
    // trade places. The first pieces must then point to their new line, while later ones reach it
    // through them.
    std::swap(a->next, b->next);
    std::swap(a->back, b->back);
    for (LineArea* line : {a, b})
        if (line->first_piece) line->first_piece->back = line;
}

// ---- Deleting -----------------------------------------------------------------------------------

int OCRSeg_DeleteData(SegRecord* record) {
    if (CharArea* piece = as_piece(record)) {
        // Counted down while `back` still leads to the line.
        if (LineArea* line = ocrSetLineInfo(piece)) line->piece_count--;
        // `back` is either a piece or the line, so just one of these two links is changed.
        if (CharArea* before = as_piece(piece->back)) before->next = piece->next;
        if (LineArea* line = as_line(piece->back)) line->first_piece = piece->next;
        if (piece->next) piece->next->back = piece->back;
        *piece = {};
        return kSegOk;
    }
    if (LineArea* line = as_line(record)) {
        if (LineArea* before = as_line(line->back)) {
            // What follows closes up to the line before, or becomes the block's first line.
            before->next = line->next;
        } else if (line->back) {
            static_cast<SegArea*>(line->back)->first_line = line->next;
        }
        if (line->next) line->next->back = line->back;
        for (CharArea* piece = line->first_piece; piece;) {
            // Read first, because wiping the piece clears its link.
            CharArea* next = piece->next;
            *piece = {};
            piece = next;
        }
        *line = {};
        return kSegOk;
    }
    return kSegNotDeleted;
}

}  // namespace nuv
