// Compact pages, as the page road asks for them: sharp text in 1-bit masks, each in one colour,
// over one small JPEG of the page from which the text has been painted out. (Colour-layer pages:
// layers.h.)
#pragma once

#include <cstdint>

#include "common/image.h"

namespace nuv {

// Compact-page flags (mode word 9).
inline constexpr uint32_t kCompactHalveBackground = 1 << 1;
inline constexpr uint32_t kCompactGroupText = 1 << 2;  // text blocks of one colour share a mask
inline constexpr uint32_t kCompactDropNoise = 1 << 4;  // blocks of noise are no text
inline constexpr uint32_t kCompactColourOcr = 1 << 6;  // recognised text gets its colour numbers
/// A noisy block stays text when its second binarisation leaves clean pixels, not by its threshold.
inline constexpr uint32_t kCompactRecheckNoise = 1 << 5;
inline constexpr uint32_t kCompactTextNoise = kCompactDropNoise | kCompactRecheckNoise;
/// A block that failed the noise check but went through the second binarisation stays text.
inline constexpr uint32_t kCompactKeepRechecked = 1 << 7;
inline constexpr uint32_t kCompactOcrFirst = 1 << 15;
inline constexpr uint32_t kCompactHalveFirst = 1 << 16;  // take text colours at half size
inline constexpr uint32_t kCompactFixCells = 1 << 17;    // fit cells to their text

// How a layer is stored; other values mean the usual form of that layer.
inline constexpr uint32_t kLayerRaw = 1;     // uncompressed: not available
inline constexpr uint32_t kLayerNone = 255;  // not at all: the background then keeps its pixels

/// How one page is composed. Its defaults: front/setup.cpp.
struct CompMode {
    bool group_text;            // blocks of one colour share a mask
    uint32_t background_type;   // kLayerNone: the text is not painted out
    bool halve_background;      // store it at half the resolution
    int background_quality;     // JPEG quality, 1 to 100
    uint32_t text_type;         // kLayerNone: no text masks
    int text_image_scale;       // 2: masks come from a text image of twice the page's resolution
    bool one_colour_per_block;  // a block's first colour serves for all its text
    uint32_t table_type;        // kLayerNone: no masks of table rulings
    int table_image_scale;      // as text_image_scale, for the rulings
};

/// Composes a compact page into the analysis record, which holds the block entries already.
/// `colour` is the page in gray or colour and the canvas: its pixels change, and so do those of
/// `page`, the same page in 1 bit. Without pixels in `page` only the background is stored, and so
/// it is when composing fails; a negative result means that not even that was possible.
/// `text_image` may be null. The text is recognised as `language` says.
int KZ_makeTYPE2core(const RBM& colour, const RBM& page, const RBM* text_image, uint8_t* record,
                     uint32_t capacity, uint32_t language, uint32_t flags, const CompMode& mode);

/// Fits the only text block of each table cell to the black pixels around it. 0, or -10 when there
/// is no memory.
int fixRectOfCellText(uint8_t* record, const RBM& page);

/// Turns text blocks that are noise into pictures and cleans the 1-bit pixels of the others.
/// `threshold` is the one the page was binarised by, 0 when it had none. 0, or -10: no memory.
int KZ_rmtextnoise(const RBM& page, uint8_t* record, const RBM* colour, int threshold,
                   uint32_t flags);
/// The same for pages given as TBMs. -113 for a colour page that is neither gray nor of 24 bits.
int KZ_sprmtextnoise(const TBM& page, uint8_t* record, const TBM* colour, int threshold,
                     uint32_t flags);

}  // namespace nuv
