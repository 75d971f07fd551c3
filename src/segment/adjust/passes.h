// What the passes that adjust a line call of each other. Each answers 0 or a code.
#pragma once

#include "segment/segment.h"

namespace nuv {

enum PassResult : int32_t {
    // Taking pieces apart
    kPassNoWorkBuffer = 701,
    kPassNoPartRecord = 705,
    // Ruby
    kPassNoRubyLine = 702,
    kPassRubyNoWorkBuffer = 703,
    kPassNoRubyRecord = 704,
    kPassNoRuby = 31101,
    kPassRuby = 31102,  // it has a line of its own now

    kPassNoMergedRecord = 720,
    kPassTrimmed = 30700,  // the line has to be adjusted again
    // Touching characters
    kPassDivisionFull = 700,   // no room for the parts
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

// ---- Ruby (ruby.cpp, ruby_check.cpp) ------------------------------------------------------------

/// Looks by the sizes of the pieces whether the line has ruby, and takes it out.
int hRubyCheck(LineArea* line);
int vRubyCheck(LineArea* line);
int vRubyCheck_DIRFIND(LineArea* line);

/// Make a line of the ruby, before this one. A piece that reaches `least_with_ruby` above the
/// body's foot has some; a character of the body has at most the height `most_of_body`.
int ocrhPickRuby(LineArea* line, int least_with_ruby, int most_of_body);
int ocrvPickRuby(LineArea* line, int least_with_ruby, int most_of_body);
int ocrvPickRuby_DIRFIND(LineArea* line, int least_with_ruby, int most_of_body);

/// Inserts the parts of a piece that stand apart along the line behind it.
int OCRSeg_SeparatePiece(CharArea* piece, int* count, bool vertical);
/// The same, and deletes the piece if there are any.
int separate_and_replace(CharArea* piece, bool vertical);

// ---- Grouping (grouping.cpp, vertical_grouping.cpp, fixed_pitch.cpp) ----------------------------
// Give each piece its class, and num_from and num_to where pieces form characters.

int hGroupingBlock(LineArea* line);
int hGroupingBlockFixedPitch(LineArea* line);
int vGroupingBlock(LineArea* line);
int ocrvGroupingBlock_DIRFIND(LineArea* line);

// ---- Frames (frame_trimming.cpp) ----------------------------------------------------------------

/// Cut pieces back to the body of their line: 0 or kPassTrimmed.
int ocrhReduceFrame(LineArea* line);
int ocrvReduceFrame(LineArea* line);
int ocrvReduceFrame_DIRFIND(LineArea* line);

// ---- Joined alternatives (alternatives.cpp) -----------------------------------------------------

int ocrhTryAdjust(LineArea* line);
int ocrvTryAdjust(LineArea* line);
int ocrvTryAdjust_DIRFIND(LineArea* line);

}  // namespace nuv
