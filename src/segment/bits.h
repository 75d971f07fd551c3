// The lowest layer of segmentation: projections of an image's rows and columns, runs in a
// projection, the test for ruled lines, and the search for the first black row or column.
//
// A span x0..x1 or y0..y1 includes both ends and lies inside the image. Everything works on whole
// bytes of pixels with masks at the ends of a span.
#pragma once

#include "common/image.h"

namespace nuv {

// ---- Rows ---------------------------------------------------------------------------------------
// A projection of rows is laid out like an image row: `out` stands for the image byte x0 / 8.

/// Adds a row to the projection; whether it holds black.
bool ocrXProject(const OcrImage& image, int x0, int x1, int y, uint8_t* out);
void ocrXAreaProject(const OcrImage& image, int x0, int x1, int y, int rows, uint8_t* out);
bool ocrXExist(const OcrImage& image, int x0, int x1, int y);

// ---- Columns ------------------------------------------------------------------------------------
// In a projection of columns bit i, from the top bit of the first byte on, stands for row y0 + i.
//
// Columns lie across the image's bytes. So the eight columns of one byte are turned at once and
// kept, as the next call mostly asks for a neighbour over the same rows.

struct SegColumnCache {
    int32_t byte_column, first_row, row_count;  // what is cached
    int32_t stride;                             // bytes of a turned column
    uint8_t any;                                // all rows ORed: which columns hold black
    enum State : uint8_t { kEmpty, kTurned, kOnlyAny } state;

    /// The turned columns follow the record in memory, the rightmost one first.
    uint8_t* turned(int column) { return reinterpret_cast<uint8_t*>(this + 1) + column * stride; }
};

/// Turns the byte column of x over these rows, unless that is cached. Needs 8 strides of memory
/// behind the cache, as do the two projections.
void FillVertBuffer(const OcrImage& image, int y0, int y1, int x, SegColumnCache& cache);
bool ocrYProject(const OcrImage& image, int y0, int y1, int x, uint8_t* out, SegColumnCache& cache);
void ocrYAreaProject(const OcrImage& image, int y0, int y1, int x, int columns, uint8_t* out,
                     SegColumnCache& cache);
bool ocrYExist(const OcrImage& image, int y0, int y1, int x, SegColumnCache& cache);

// ---- Runs ---------------------------------------------------------------------------------------

struct PosList {
    static constexpr int kMaxRuns = 16;
    struct Run {
        int32_t start, end;  // inclusive
    };
    int32_t count;
    Run runs[kMaxRuns];
};

/// Lists the black runs of a projection between *start and end; the buffer begins at position
/// `origin`. Stops after `maximum` runs. *start moves on to where the next call goes on.
int ocrGetPosList(const uint8_t* buffer, int* start, int end, int origin, PosList* list,
                  int maximum);

// ---- Boxes --------------------------------------------------------------------------------------

/// False when the box is a ruled line: thinner than `thickness`, or long and nearly solid.
bool ocrNotSeparator(const OcrImage& image, const AreaRect& box, int thickness);

// The first row or column with black within a span, searched from the third number to the fourth;
// -1 when there is none or the area is not inside the image.
int ocr_findtop(const OcrImage& image, int x0, int x1, int top, int bottom);
int ocr_findbottom(const OcrImage& image, int x0, int x1, int bottom, int top);
int ocr_findleft(const OcrImage& image, int y0, int y1, int left, int right);
int ocr_findright(const OcrImage& image, int y0, int y1, int right, int left);

/// The first and last row (column) of a box that hold black; -1, -1 when it is white.
struct InkSpan {
    int first, last;
    bool empty() const { return first < 0; }
    bool overlaps(const InkSpan& other) const { return first <= other.last && other.first <= last; }
};
InkSpan ink_rows(const OcrImage& image, int x0, int x1, int top, int bottom);
InkSpan ink_columns(const OcrImage& image, int y0, int y1, int left, int right);

// The last row or column up to `limit` that is reached from the start over black ones only; one
// step back from the start when that is white itself.
int ocr_findtop_expand(const OcrImage& image, int x0, int x1, int y, int limit);
int ocr_findbottom_expand(const OcrImage& image, int x0, int x1, int y, int limit);
int ocr_findleft_expand(const OcrImage& image, int y0, int y1, int x, int limit);
int ocr_findright_expand(const OcrImage& image, int y0, int y1, int x, int limit);

}  // namespace nuv
