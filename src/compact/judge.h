// Whether a text block and its character pieces are text, and the block's tables that this question
// and the search for its text colours share.
#pragma once

#include <cstdint>
#include <memory>

#include "common/image.h"
#include "compact/characters.h"
#include "compact/items.h"

namespace nuv {

// Why a piece is no text; 0: it is.
enum PieceStatus : int {
    kPieceText = 0,
    kPieceOfPicture = 1,      // the block as a whole is no text
    kPieceSmall = 2,          // too small, thin or flat
    kPieceInMixedLine = 3,    // its line changes between text and no text too often
    kPieceColourSpread = 10,  // many colours inside its strokes
    kPieceLargeSpread = 11,   // not so many, but it is very large
    kPieceManyOutlines = 12,  // as 13, both set by the search for colours
    kPieceManyCorners = 13,
    kPieceBar = 14,             // wide and nearly solid
    kPieceLongRuns = 15,        // wide and made of long black runs
    kPieceBlob = 16,            // large and dense
    kPieceColourVariance = 20,  // colour samples unusable, by the search for colours
    kPieceColourCovariance = 21,
    kPieceNoSamples = 22,
};

inline constexpr uint16_t kNoColourNumber = 65535;

struct RiLine {
    int number, characters;
    int mean_width, mean_height, mean_area;
    int first, last;  // its pieces in the table
};

struct RectInfo {
    OsegNode* character;
    int x, y, width, height, area;
    int status;
    int cb_variance, cr_variance;
    int g_variance, r_variance, gr_covariance;
    uint16_t r, g, b, luma;  // mean colour of the strokes, and its luminance and chroma
    int16_t cb, cr;
    uint16_t colour_number;
    int weight;  // colour samples, at most 255
    RiLine* line;
};

/// The block that is looked at: one object serves all blocks of a page.
struct MccObj {
    RBM page;    // 1 bit
    RBM colour;  // at the page's resolution or at half of it
    uint8_t* entry;
    OsegNode* root;
    std::unique_ptr<RectInfo[]> pieces;
    std::unique_ptr<RiLine[]> lines;
    int piece_count, text_piece_count, line_count;
    int small_width, small_height;  // pieces up to this size may be dots of a letter

    // The block's text colours, found by nuvmccGetColors.
    int colour_count;
    Rgb colours[kMostTextColours];
    ColourKey key;  // of a single colour
};

MccObj nuvmccInitObj(const RBM& colour, const RBM& page);

/// The tables over a block's characters. 0 or -1010. The block's entry is set before.
int RectInfoInit(MccObj& block, const OsegObj& characters);
/// Line means over the text pieces only.
void RectInfoInitAgain(MccObj& block);
void RectInfoTerm(MccObj& block);

/// 1 when the block has text: its paper colour is then measured. 0 when it has none: its rectangle
/// is then cleared in the 1-bit page. Or -1010.
int DoIsThisChar(MccObj& block);
/// Clears the block's 1-bit pixels that lie in no text piece, and takes the other pieces out of the
/// tree. 0 or -1010.
int DeleteNonTextRects(MccObj& block);

/// Variance of a histogram of 256 values with `count` entries.
int KZ_breakup(const uint32_t* histogram, int count);

}  // namespace nuv
