// What the passes that adjust a line call of each other. Each answers 0 or a code.
#pragma once

#include "segment/segment.h"

namespace nuv {

enum PassResult : int32_t {
    kPassDivided = 30801,      // into at most three pieces
    kPassDividedMany = 30802,  // into more
};

// ---- Width and pitch (width.cpp, pitch.cpp) -----------------------------------------------------

int ocrEvalAverage(LineArea* line);
int ocrEvalAverage_DIRFIND(LineArea* line);
/// Estimates both, divides pieces that are far too long, and estimates again.
int ocrSetAverage(LineArea* line);
int ocrSetAverage_DIRFIND(LineArea* line);

// ---- Dividing touching characters (dividing.cpp) ------------------------------------------------
// The first part takes the piece's record. When that was the side of a box, the record is deleted.

int ocrhSegDivide(LineArea* line, CharArea* piece);
int ocrvSegDivide(LineArea* line, CharArea* piece);
int ocrvSegDivide_DIRFIND(LineArea* line, CharArea* piece);

// ---- Ruled lines beside a piece (rules.cpp) -----------------------------------------------------

/// Measures the rules at both edges of a piece. -1 as a width: don't look there. Afterwards the
/// rules' widths, 0 for none, and after how many pixels along the line they move by one across it.
/// 0 when there is a rule, or -1.
int ocrhGetLineWidth(const CharArea* piece, int* bottom, int* top, int* run);
int ocrvGetLineWidth(const CharArea* piece, int* right, int* left, int* run);

/// Projects what lies between the rules onto the piece's columns (rows). `out` is all 0 before.
void ocrhGetNoLineProject(const OcrImage& image, int x0, int x1, int y, int height, int bottom,
                          int top, int run, uint8_t* out);
void ocrvGetNoLineProject(const OcrImage& image, int y0, int y1, int x, int width, int right,
                          int left, int run, uint8_t* out);

}  // namespace nuv
