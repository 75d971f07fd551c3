// What the passes that group a line's pieces into characters share.
#pragma once

#include <algorithm>

#include "segment/piece_edit.h"

namespace nuv {

/// From the near end of one piece to the far end of a later one.
inline int span_of(const CharArea* first, const CharArea* last, bool vertical) {
    return along(*last, vertical).end - along(*first, vertical).start;
}

inline void group_pair(CharArea* a, CharArea* b) {
    a->num_from = b->num_from = 2;
    a->num_to = b->num_to = 1;
}

/// How far apart characters stand. In spaced lines there is a clear blank between them.
struct LineFigures {
    explicit LineFigures(const LineArea& line)
        : width(line.character_width),
          pitch(line.character_pitch),
          blank(pitch - width),
          spaced(blank > (7 * width + 50) / 100),
          close(spaced ? std::min((blank + 1) / 2, width / 4) : 0),
          longest(spaced ? (width + 2 * pitch) / 3 : (110 * width + 50) / 100) {}

    int width, pitch, blank;
    bool spaced;
    int close;    // a smaller gap is none between characters
    int longest;  // character
};

/// Notes how far a piece stands from the one before it.
void note_spacing(CharArea* piece, const LineFigures& line);

/// Whether a piece is small both along the line and across it.
inline bool is_small(const CharArea& piece, int width) {
    return piece.width <= width / 2 && piece.height <= width / 2;
}

/// The class by a piece's size; a small one is a mark where it stands at the foot of the piece
/// before it (in vertical writing: at its side).
void classify(CharArea* piece, int width, bool vertical);

}  // namespace nuv
