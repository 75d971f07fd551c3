// Character segmentation: cuts a rectangle of a 1-bit page into text lines and every line into
// character pieces, which are groups of columns (in vertical writing: rows) that hold black.
//
// All records live in one SegArea whose size the caller chooses beforehand; nothing else is
// allocated. Calls come in this order:
//
//   OCRSeg_PrepareSize, OCRSeg_PrepareArea, OCRSeg_OpenWorkSize   once for a page
//   OCRSeg_InitArea, OCRSeg_OpenBlock                             for each block
//     OCRGetLine, OCRGetAllCharPiece                              until no line is left
//   OCRSeg_CloseBlock
//   OCRSeg_FreeArea                                               at the end
//
// The lines and pieces stay readable until the next block is loaded.
#pragma once

#include "common/image.h"

namespace nuv {

/// What the calls answer, and what OCRSeg_GetError tells after a search without a result.
enum SegResult : int32_t {
    kSegOk = 0,
    // Loading a block
    kSegNullArgument = 8,
    kSegNotAnArea = 10,
    kSegBadImage = 11,
    kSegImageTooLarge = 12,
    kSegBadRectangle = 13,
    kSegBadOption = 14,
    kSegBadSize = 16,
    // Opening and closing it
    kSegBadRecord = 20,
    kSegNotLoaded = 21,
    kSegAlreadyOpen = 22,
    kSegNoWorkBuffer = 23,
    kSegWorkBufferTooSmall = 24,
    kSegNotOpen = 25,
    // Editing its records
    kSegNotDeleted = 30,
    kSegNotLinked = 51,
    // Line and piece searches
    kSegAreaFull = 253,
    kSegLineDropped = 254,  // the candidates were noise: search again
    kSegNothingLeft = 255,  // no more lines; or a line without pieces
    kSegAllDropped = 256,   // every piece of the line was noise or a ruled line
};

/// Memory of the caller, of which the first `used` bytes are taken.
struct SegWork {
    uint8_t* base;
    size_t used, size;
};

/// How to cut a block. 0 always means the default.
struct SegOptions {
    uint8_t direction;   // 0 horizontal lines, 1 vertical lines from right to left, 2 like 1
    uint8_t strip_mode;  // 1 (default) measures the slant and chooses 1 to 8 strips by it;
                         // 2 to 8: so many strips; 255: one strip
    uint8_t dividing;    // 1 (default) or 255: may touching characters be divided?
    uint8_t ruby_check;  // 1 (default) or 255
    uint8_t flags[5];    // 1 (default) or 255; without effect
    int8_t extra_words;  // 32-bit words added to every piece record: 0 to 127; -1 means 8
    uint8_t pitch_mode;  // 1 fixed pitch, 2, 3 or 255 (default)
    uint8_t mode;        // 1, 2 (default), 5 or 6; without effect
    uint8_t free_bytes[4];
    int16_t base_font, largest_font;  // in points
    uint16_t free_words[2];
};
static_assert(sizeof(SegOptions) == 24);

/// Thresholds in pixels; 0 takes the default, which comes from the resolution.
struct SegSizes {
    int32_t smallest_character;  // a thinner run of rows or columns is no line
    int32_t largest_character;   // a thicker one neither
    // In a block at least this long and this thick (10 and 5 mm) every run of fitting size counts.
    int32_t block_length, block_thickness;
    int32_t rule_thickness;            // a thinner long box is a ruled line
    int32_t speck;                     // half the smallest character
    int32_t width_estimate;            // for the estimation of character widths
    int32_t eighteenth_inch, hundred;  // without effect
    int32_t free_words[7];
};

enum SegKind : uint8_t { kSegBlock = 1, kSegLine = 2, kSegPiece = 3 };

/// How every record begins. Deleted records have kind 0.
struct SegRecord {
    uint8_t kind;
};

/// CharArea::gap of a line's first piece.
inline constexpr int16_t kNoGap = 32767;

struct LineArea;
struct SegColumnCache;
struct SegStrip;

enum SegState : uint8_t { kSegLoaded = 0, kSegPrepared = 1, kSegOpen = 2 };

/// The block record, at the start of the area. Behind it come the strips and, growing upwards, the
/// pieces; the lines grow downwards from the area's end. The space between is all zero.
struct SegArea : SegRecord {
    uint8_t state;
    bool allocated;  // by OCRSeg_PrepareArea
    int8_t strip_count;
    int32_t slant;  // over a distance d along the lines they move d * slant / 1138 pixels across
    OcrImage image;
    AreaRect block;
    SegOptions options;  // these and the sizes with their defaults filled in
    SegSizes sizes;

    // While the block is open
    SegWork work;
    uint8_t* line_projection;    // which columns (rows) of projected_line hold black; may be null
    uint8_t* strip_projections;  // the same for each strip's run; null with one strip
    LineArea* projected_line;
    SegColumnCache* column_cache;

    size_t size;
    size_t piece_end;   // first free byte above the pieces
    size_t line_start;  // first byte of the lowest line
    LineArea* first_line;
    int32_t error;

    bool vertical() const { return options.direction != 0; }
    /// One for each part into which the block is cut along its lines.
    SegStrip* strips();
};

/// First and last position of a line within one strip, in the order in which lines are searched:
/// top and bottom row, or rightmost and leftmost column. -1, -1: the strip is not part of the line.
struct LineSpan {
    int16_t first, last;
};

/// A text line. "Across" is y for a horizontal line and x for a vertical one; "along" the other.
struct LineArea : SegRecord {
    uint16_t piece_count;
    int16_t position;                  // across: the top row, or the rightmost column
    int16_t thickness;                 // across
    int16_t extent_start, extent_end;  // along, inclusive
    int16_t ruby;
    int16_t character_width, character_pitch;
    int16_t largest_piece;  // the largest size across among the pieces
    uint16_t spacing_kind;
    struct CharArea* first_piece;
    LineArea* next;
    SegRecord* back;  // the previous line, or the block record

    /// One for each strip.
    LineSpan* spans() { return reinterpret_cast<LineSpan*>(this + 1); }
};

/// A character piece. The extra words of SegOptions follow the record.
struct CharArea : SegRecord {
    uint8_t flag;  // 1: not tightened to its ink; 2: blank
    uint8_t lead;
    uint8_t character_class;
    uint8_t pitch;
    uint8_t spacing;
    int16_t x, y, width, height;  // page pixels
    int16_t size;                 // along the line
    int16_t gap;                  // to the previous piece; kNoGap for the first one
    int16_t centre_distance;
    int16_t ruby_split;
    int16_t italic_shift;
    uint32_t join_pattern;
    CharArea* next;
    SegRecord* back;           // the previous piece, or the line; null at the head of a void chain
    CharArea* void_chain;      // pieces taken out of the line and kept as the parts of this one
    int16_t num_from, num_to;  // a run of num_from pieces makes num_to characters
    int16_t anchor;            // with a fixed pitch: the character's centre, and the number of
    int16_t cell;              // its cell; 0 for none
    bool trimmed;              // cut back to the line's body, and still to be taken apart
    uint16_t* extra[2];        // the caller's words, in two halves
};

// ---- The area (area.cpp) ------------------------------------------------------------------------

/// Bytes for so many records. Below 1 (extra_words: below 0) the usual numbers are taken: 256
/// lines, 8192 pieces, 2 strips, 8 extra words.
size_t OCRSeg_PrepareSize(int32_t lines, int32_t pieces, int32_t strips, int32_t extra_words);
/// Null without memory or for a size that OCRSeg_PrepareSize never gives.
SegArea* OCRSeg_PrepareArea(size_t size);
/// The same in the free part of the caller's memory.
SegArea* OCRSeg_BuildArea(const SegWork* memory);
void OCRSeg_FreeArea(SegArea* area);

/// Loads a block; an open one is closed by it. The pixels must stay as they are while it is loaded.
/// After a failure the area is as before.
int OCRSeg_InitArea(SegArea* area, const OcrImage* image, const AreaRect* block,
                    const SegOptions* options, const SegSizes* sizes);

/// Why the last search on the open block gave nothing; kSegNotOpen or kSegBadRecord.
int OCRSeg_GetError(SegRecord* record);
int ocrResetError(SegRecord* record);
/// Forgets what the searches keep in the work buffer.
int OCRSeg_ResetBlockWork(SegRecord* record);

// ---- Lines (lines.cpp) --------------------------------------------------------------------------

/// Bytes of work buffer that suffice for every block of the image.
size_t OCRSeg_OpenWorkSize(const OcrImage* image);
/// `projections` 1 keeps the projection of the line found last, which makes its pieces cheap.
int OCRSeg_OpenBlock(SegArea* area, const SegWork* work, int projections);
int OCRSeg_CloseBlock(SegArea* area);
/// The next line in reading order, or null: see OCRSeg_GetError.
LineArea* OCRGetLine(SegArea* area);

// ---- Pieces of the line that OCRGetLine gave last (pieces.cpp) ----------------------------------

/// Finds all pieces and returns the first, or null: see OCRSeg_GetError. Specks and ruled lines are
/// dropped, and boxes tightened to their ink; with `plain` 1 neither is done.
CharArea* OCRGetAllCharPiece(LineArea* line, int plain);
/// Finds one more piece and returns it.
CharArea* OCRGetCharPiece(LineArea* line, int plain);

// ---- Walking the records (records.cpp) ----------------------------------------------------------
// Null when there is none or the record is of a wrong kind.

SegArea* ocrSetBlockInfo(SegRecord* record);
LineArea* ocrSetLineInfo(SegRecord* line_or_piece);
LineArea* OCRSetTopLine(SegRecord* record);
LineArea* OCRSetLastLine(SegRecord* record);
LineArea* OCRSetNextLine(SegRecord* line_or_piece);
LineArea* OCRSetPrevLine(SegRecord* line_or_piece);
CharArea* OCRSetTopChar(SegRecord* line_or_piece);
CharArea* OCRSetLastChar(SegRecord* line_or_piece);
CharArea* OCRSetNextChar(SegRecord* piece);
CharArea* OCRSetPrevChar(SegRecord* piece);

/// Deletes a line with its pieces, or a piece. The space is free again when a block is loaded.
int OCRSeg_DeleteData(SegRecord* line_or_piece);

}  // namespace nuv
