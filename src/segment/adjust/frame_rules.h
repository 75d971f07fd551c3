// The printed frames of a form with one box to a character: how they slant, which columns their
// vertical rules take, and the rows of their horizontal ones.
#pragma once

#include <vector>

#include "segment/segment.h"

namespace nuv {

/// What the slant of a frame is when there is nothing to tell it by.
constexpr double kNoFrameSlant = 2147483647.0;

/// After how many pixels to the right the longest horizontal rule near the middle moves down by
/// one; negative when it rises. `bridge` follows rules across gaps.
double ocrhGetFrameSlant(const OcrImage& image, const AreaRect& box, bool bridge);

struct FrameSearch {
    int full_count;       // black pixels in a column that a rule fills
    int base;             // of them, those that every column has
    int expected;         // vertical rules after the first one; 0 when unknown
    int percent;          // how much of the height makes a rule; 0 finds that out
    int spacing;          // tenths of the height that lie between rules, at most
    bool drop_low_peaks;  // between full rules
};

enum FrameColumn : uint8_t {
    kFrameCore = 0,
    kFrameBackground = 1,
    kFrameLow = 2,
    kFrameFlank = 4,
    kFrameBlunt = 8,    // rises too slowly for a rule
    kFrameStroke = 16,  // stands between evenly spaced rules
};

struct FrameColumns {
    int origin = 0;              // the image column of the first code
    std::vector<uint8_t> codes;  // the slant taken out; OCRSeg_FindCharWidthFrame reads them
    /// The columns of vertical rules. The first bit stands for the first pixel of the image byte in
    /// which the box begins.
    std::vector<uint8_t> rules;
};

/// Both lists are empty when the box is too small or too slanted.
FrameColumns ocrhGetFrameProject(const OcrImage& image, const AreaRect& box, double run,
                                 const FrameSearch& search);

/// Adds the horizontal rules of a box to the block's lines. `only_here` then deletes the lines
/// outside the tallest band of ink. 0, -1 for none, also in vertical text, -2 for a single rule
/// and -3 without memory.
int ocrhGetFrameLineWidth(SegArea* area, const AreaRect& box, double run, bool only_here);

}  // namespace nuv
