// Cutting one character piece at a position, or into equal parts.
#pragma once

#include "segment/segment.h"

namespace nuv {

enum CutResult : int {
    kCutRefused = 30601,  // the near part would hold no black, or cutting is switched off
    kCutNoRecord = 710,
};

/// Cut a piece in two: the new piece behind it starts at column (row) `position`. The near part is
/// tightened to its ink, the new one keeps the whole thickness.
int hCutBlock(CharArea* piece, int position);
int vCutBlock(CharArea* piece, int position);

/// Takes the white off a piece, across the line. False when it holds no black: it is as before
/// then.
bool fit_piece(CharArea* piece, bool vertical);

/// Whether the block's options let touching characters be cut.
bool dividing_allowed(CharArea* piece);

/// Cut a piece at the borders of `*count` equal parts of a stretch along the line, as far as those
/// lie within the piece. `*count` becomes the number of pieces that came of it. `width` is the
/// line's character width.
int ocrhDivEqual(int start, int span, CharArea* piece, int* count, int width);
int ocrvDivEqual(int start, int span, CharArea* piece, int* count);
int ocrvDivEqual_DIRFIND(int start, int span, CharArea* piece, int* count, int width);

}  // namespace nuv
