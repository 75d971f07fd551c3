// The colours of a text block's pieces.
#pragma once

#include "compact/judge.h"

namespace nuv {

/// Luminance and signed chroma, -127 to 128: the colours that text is grouped by.
struct Ycc {
    int y, cb, cr;
};
Ycc rgb2ycc(int r, int g, int b);

/// Measures the colour inside the strokes of every text piece, and gives a status to those whose
/// colours or outlines are no letter's. 0 or -1010.
int sample_colours(MccObj& block);

}  // namespace nuv
