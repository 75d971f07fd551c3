// Adjusting the pieces of a line so that each one is a character, and other calls on the lines and
// pieces of an open block that the plain search (segment.h) does not need.
#pragma once

#include "segment/segment.h"

namespace nuv {

enum SegAdjustResult : int32_t {
    kSegOutsideBlock = 26,
    kSegNotALine = 41,
    kSegClosed = 42,
    kSegNoPieces = 43,
    kSegNoWidth = 501,  // not a line
    kSegNoPitch = 502,
    kSegWidthGuessed = 753,
};

/// Turns the pieces of a line into characters: divides what touches, joins what was torn, takes
/// ruby and frames off. Ruby becomes a line of its own, before this one. 0 or the error code of a
/// pass, which the block's error word gets too.
int OCRSeg_Adjust(LineArea* line);

/// Makes a line of a rectangle that is known to hold just one; null: see OCRSeg_GetError.
LineArea* OCRSetOneLine(SegArea* area, const AreaRect& box);

/// Merges the next line into this one, which is returned; null when there is no next one.
LineArea* OCRSeg_JoinLine(LineArea* line);

// ---- The usual width of a character, and the distance from one to the next ----------------------

int OCRSeg_FindCharWidth(LineArea* line);
int OCRSeg_FindCharWidth_DIRFIND(LineArea* line);
int OCRSeg_FindCharPitch(LineArea* line);
int OCRSeg_FindCharPitch_DIRFIND(LineArea* line);

/// For horizontal text with one character to a printed frame. The flags tell of each image column
/// from `origin` on whether a frame runs there.
int OCRSeg_FindCharWidthFrame(LineArea* line, const uint8_t* column_flags, int origin);
int OCRSeg_FindCharPitchIndividualFrame(LineArea* line);

// ---- Alternatives -------------------------------------------------------------------------------
// A piece can say that the `first` pieces from it on and the `second` ones behind those are two
// ways to cut the same ink. One of them has to be selected.

/// The pattern as a word; 0 unless both counts are 1 to 32767.
uint32_t setJoinPattern_withCheck(int first, int second);
int OCRSeg_GetJoinPattern(const CharArea* piece, int* first, int* second);
int OCRSeg_CreateJoinPattern(CharArea* piece, int first, int second);
int OCRSeg_SelectPrimaryPattern(CharArea* piece);
int OCRSeg_SelectSecondaryPattern(CharArea* piece);
/// Deletes a piece, unless it is all of an alternative, and corrects the pattern it belongs to.
int OCRSeg_RemoveCharData(CharArea* piece);

}  // namespace nuv
