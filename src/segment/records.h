// Making, linking and filling the line and piece records of an area. The public header has the
// operations that walk and delete them.
#pragma once

#include "segment/segment.h"

namespace nuv {

/// Record sizes are multiples of 8, as the records hold pointers.
constexpr size_t line_record_size(size_t strips) {
    return (sizeof(LineArea) + strips * sizeof(LineSpan) + 7) / 8 * 8;
}
constexpr size_t piece_record_size(size_t extra_words) {
    return (sizeof(CharArea) + extra_words * 4 + 7) / 8 * 8;
}

/// The record as a line or a piece; null when it is none.
inline LineArea* as_line(SegRecord* record) {
    return record && record->kind == kSegLine ? static_cast<LineArea*>(record) : nullptr;
}
inline CharArea* as_piece(SegRecord* record) {
    return record && record->kind == kSegPiece ? static_cast<CharArea*>(record) : nullptr;
}

// New records, all fields 0. Null when the area is full. `any` is any record of it.
LineArea* OCRSeg_GetNewLineArea(SegRecord* any);  // not linked
CharArea* OCRSeg_GetNewCharArea(SegRecord* any);  // not linked
LineArea* ocrAddLastLine(SegRecord* any);
CharArea* ocrAddLastChar(SegRecord* line_or_piece);
/// After the given line or piece; after the block or line that holds them, as the first one.
LineArea* ocrAddLine(SegRecord* block_or_line);
CharArea* ocrAddChar(SegRecord* line_or_piece);
CharArea* OCRSeg_AddChar(SegRecord* line_or_piece, const AreaRect& box);

// Link a record in by the same rule: 0 or kSegNotLinked.
int OCRSeg_InsertLineArea(LineArea* line, SegRecord* block_or_line);
int OCRSeg_InsertCharArea(CharArea* piece, SegRecord* line_or_piece);

/// Sets the box of a linked piece and what follows from it: its size along the line, and the
/// distances to the piece before.
void set_piece_box(CharArea* piece, const AreaRect& box, bool vertical);

/// Exchanges what two lines hold; each keeps its place.
void ocrSwapLineInfo(LineArea* a, LineArea* b);

}  // namespace nuv
