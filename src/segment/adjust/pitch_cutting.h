// Finding the characters in a run of pieces by stepping on one pitch at a time.
#pragma once

#include "segment/segment.h"

namespace nuv {

// From `first` to `last`, where the piece before the run (from the rear: behind it) is a whole
// character. The pieces' num_from and num_to tell the result. `blank` is the usual space between
// characters, `longest` how long one can be. 0, or the code of a cut.
int ocrhPitchFromFront(LineArea* line, CharArea* first, CharArea* last, int blank, int longest);
int ocrhPitchFromRear(LineArea* line, CharArea* first, CharArea* last, int blank, int longest);
int ocrvPitchFromFront_DIRFIND(LineArea* line, CharArea* first, CharArea* last, int blank,
                               int longest);
int ocrvPitchFromRear_DIRFIND(LineArea* line, CharArea* first, CharArea* last, int blank,
                              int longest);
/// For text that stands at the right ends of its cells.
int ocrhPitchFromRearRightBase(LineArea* line, CharArea* first, CharArea* last, int blank,
                               int longest);

// The same for vertical lines from right to left, where a piece may be cut once at the pitch.
int ocrvPitchFromFront(LineArea* line, CharArea* first, CharArea* last, int blank);
int ocrvPitchFromRear(LineArea* line, CharArea* first, CharArea* last, int blank);

// For fixed pitch: give each piece that a grid of character centres meets its `anchor`, beginning
// at one whole character. From the front that goes on to the line's end.
int ocrhPitchFromFrontFixedPitch(LineArea* line, CharArea* whole);
int ocrhPitchFromRearFixedPitch(LineArea* line, CharArea* whole);

}  // namespace nuv
