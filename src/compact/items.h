// What a compact page keeps in its analysis record: the images hung on block entries, the palette
// of a block with several text colours, and the colour bytes of text entries.
//
//   entry  16 u8 text colour R, G, B      19 u8 colour class     20 u8 Y, i8 Cb, i8 Cr of that
//   colour
//          28 u8 paper colour R, G, B     31 u8 1 when there is one
//          32 u32 offset of the segment record, while the page is composed
//   mask (item kind 18), 44 bytes before the MMR data:
//           0 u32 size    4 u16 x     6 u16 bytes per line    8 u16 height    10 u16 129
//          12 u16 resolution         14 u16 1: MMR           20 u32 8        24 u16 2 colours
//          26 u16 colour order       28 u16 256              36 two colours
//   background (item kind 258), 16 bytes before the JPEG data: as a mask's first 16
//   palette (item kind 4), 20 bytes before the colours:
//           0 u32 size    4 u32 palette bytes    8 u16 colours    10 u16 5: blue, green, red
#pragma once

#include <cstdint>

#include "common/daof.h"
#include "common/image.h"

namespace nuv {

// Results of composing, beside those of nuv.h.
inline constexpr int kComposeNoMemory = -1010;

struct Rgb {
    uint8_t r, g, b;
    bool operator==(const Rgb&) const = default;
};
/// Luminance and signed chroma of a colour; on gray pages the gray level, 0, 0.
struct ColourKey {
    uint8_t y;
    int8_t cb, cr;
};

// ---- Colour bytes of a text entry.

inline constexpr uint8_t kClassNone = 0;
inline constexpr uint8_t kClassMasked = 128;     // its masks are in the record
inline constexpr uint8_t kClassOneColour = 145;  // text colour and key are valid
inline constexpr uint8_t kClassPalette = 146;    // a palette hangs on the block

inline uint8_t colour_class(const uint8_t* entry) {
    return entry[19];
}
inline void set_colour_class(uint8_t* entry, uint8_t colour_class) {
    entry[19] = colour_class;
}
/// Of a block with a palette: its first colour.
inline Rgb text_colour(const uint8_t* entry) {
    return {entry[16], entry[17], entry[18]};
}
inline void set_text_colour(uint8_t* entry, Rgb colour) {
    entry[16] = colour.r, entry[17] = colour.g, entry[18] = colour.b;
}
inline ColourKey colour_key(const uint8_t* entry) {
    return {entry[20], static_cast<int8_t>(entry[21]), static_cast<int8_t>(entry[22])};
}
inline void set_colour_key(uint8_t* entry, ColourKey key) {
    entry[20] = key.y;
    entry[21] = static_cast<uint8_t>(key.cb), entry[22] = static_cast<uint8_t>(key.cr);
}
inline bool has_paper_colour(const uint8_t* entry) {
    return entry[31] != 0;
}
inline Rgb paper_colour(const uint8_t* entry) {
    return {entry[28], entry[29], entry[30]};
}
inline void set_paper_colour(uint8_t* entry, Rgb colour) {
    entry[28] = colour.r, entry[29] = colour.g, entry[30] = colour.b, entry[31] = 1;
}
inline void clear_paper_colour(uint8_t* entry) {
    entry[31] = 0;
}
inline uint32_t segment_offset(const uint8_t* entry) {
    return get_u32(entry + 32);
}
inline void set_segment_offset(uint8_t* entry, uint32_t offset) {
    put_u32(entry + 32, offset);
}

/// Makes a text block a picture.
void text2picblock(uint8_t* entry);

// ---- Palette of a block.

inline constexpr uint32_t kPaletteHeaderSize = 20;
inline constexpr uint32_t kMostTextColours = 8;

/// Bytes that the colours of a palette take, filler included.
constexpr uint32_t palette_bytes(uint32_t colours) {
    return (3 * colours + 3) & ~3u;
}

// ---- Images.

inline constexpr uint32_t kMaskHeaderSize = 44;

/// The first 44 bytes of a mask whose MMR data takes `mmr_size` bytes. `colour` is written in the
/// order given.
struct MaskHeader {
    uint32_t mmr_size;
    int x, bytes_per_line, height, resolution;
    uint16_t order;
    Rgb colour;
};
void write_mask_header(uint8_t* data, const MaskHeader& header);

/// Closes an item whose `size` bytes of data were written at the record's end.
void finish_item(uint8_t* record, uint8_t* item, uint32_t kind, uint32_t size);

/// Appends a mask as the data of `item`, which is chained already. The image is of type kTypeMask,
/// with its colour as the second palette entry, or of type kTypeBilevel: black. Its first column is
/// page column x with the three low bits cleared. 0, -104, -101, -1010 or -397: MMR failed.
int addImageMMR(uint8_t* record, uint32_t capacity, int x, uint8_t* item, const TBM& image);
/// Appends a gray or 24-bit image as the JPEG data of `item`. What does not fit is tried once more
/// at half the quality. 0 or a result of the encoder.
int addImageJPEG(uint8_t* record, uint32_t capacity, uint8_t* item, const TBM& image, int quality);
/// An uncompressed background is not available: -1.
int addImageRaw();

/// New items at the end of a block's chain, given back unless keep() is called: the record is then
/// as it was before, with everything that was appended since gone.
class ChainedItem {
  public:
    ChainedItem(uint8_t* record, uint32_t capacity, uint8_t* entry);
    ~ChainedItem();
    ChainedItem(const ChainedItem&) = delete;
    ChainedItem& operator=(const ChainedItem&) = delete;

    /// The newest item's header; null when the record is full.
    uint8_t* header() const { return header_; }
    void add_another();
    void keep() { kept_ = true; }

  private:
    uint8_t* record_;
    uint32_t capacity_;
    uint8_t* link_;
    uint32_t used_;
    uint8_t* header_;
    bool kept_ = false;
};

}  // namespace nuv
