/*
 * Reads a packed one-bit image, where a set bit is black and the top bit of a byte is its leftmost
 * pixel, by masking whole bytes. Row functions walk the bytes of a single row. Column functions go
 * through a cache supplied by the caller, which is refilled when the byte column or the row range
 * changes, so asking for neighbouring columns over the same rows is cheap. Projections are ORed
 * into the caller's buffer, from which runs can then be listed. The searches check their area
 * first, then share one loop for rows and one for columns.
 */
#include "segment/bits.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace nuv {
namespace {

const uint8_t* row_of(const OcrImage& image, int y) {
    // Widened before multiplying, so that the offset into a large image does not overflow an int.
    return image.data + static_cast<ptrdiff_t>(y) * image.bytes_per_line;
}

// Takes an absolute position, since only x % 8 counts: 10 gives 0x20.
constexpr uint8_t pixel_mask(int x) {
    return static_cast<uint8_t>(0x80 >> x % 8);
}

/// The bytes of a row that hold the pixels x0..x1, with the masks for the first and the last one.
struct ByteSpan {
    int first, last;
    uint8_t first_mask, last_mask;

    // For 3..12 the bytes are 0 and 1, with masks 0x1F and 0xF8.
    ByteSpan(int x0, int x1)
        : first(x0 / 8),
          last(x1 / 8),
          first_mask(static_cast<uint8_t>(0xFF >> x0 % 8)),
          last_mask(static_cast<uint8_t>(0xFF << (7 - x1 % 8))) {
        // Within one byte both ends must cut: 2..4 gives 0x3F & 0xF8 = 0x38. mask() asks for the
        // first byte before the last, so the merged value has to be in first_mask.
        if (first == last) first_mask = last_mask = first_mask & last_mask;
    }
    uint8_t mask(int byte) const {
        return byte == first ? first_mask : byte == last ? last_mask : 0xFF;
    }
};

int black_pixels(const OcrImage& image, int x0, int x1, int y) {
    const ByteSpan span(x0, x1);
    const uint8_t* row = row_of(image, y);
    int count = 0;
    for (int i = span.first; i <= span.last; i++)
        count += std::popcount(static_cast<uint8_t>(row[i] & span.mask(i)));
    return count;
}

/// Rows y0..y1 of one byte column ORed together.
uint8_t or_rows(const OcrImage& image, int y0, int y1, int byte_column) {
    const uint8_t* p = row_of(image, y0) + byte_column;
    uint8_t any = 0;
    // Once all eight columns have shown black, further rows cannot change the result.
    for (int y = y0; y <= y1 && any != 0xFF; y++, p += image.bytes_per_line)
        any |= *p;
    return any;
}

}  // namespace

// ---- Rows ---------------------------------------------------------------------------------------

bool ocrXProject(const OcrImage& image, int x0, int x1, int y, uint8_t* out) {
    // out[0] belongs to byte x0 / 8, not to byte 0 of the row. Bits are only added, so the caller
    // clears the buffer before a new projection.
    const ByteSpan span(x0, x1);
    const uint8_t* row = row_of(image, y);
    uint8_t any = 0;
    for (int i = span.first; i <= span.last; i++) {
        const uint8_t pixels = row[i] & span.mask(i);
        *out++ |= pixels;
        any |= pixels;
    }
    return any != 0;
}

void ocrXAreaProject(const OcrImage& image, int x0, int x1, int y, int rows, uint8_t* out) {
    for (int i = 0; i < rows; i++)
        ocrXProject(image, x0, x1, y + i, out);
}

bool ocrXExist(const OcrImage& image, int x0, int x1, int y) {
    const ByteSpan span(x0, x1);
    const uint8_t* row = row_of(image, y);
    for (int i = span.first; i <= span.last; i++)
        if (row[i] & span.mask(i)) return true;
    return false;
}

// ---- Columns ------------------------------------------------------------------------------------

void FillVertBuffer(const OcrImage& image, int y0, int y1, int x, SegColumnCache& cache) {
    // The stride is rounded up to whole 32-bit words: 33 rows take 8 bytes.
    const int rows = y1 - y0 + 1, stride = (rows + 31) / 32 * 4;
    // A record left by ocrYExist has stride 0 and therefore never matches here, so its columns get
    // turned.
    if (cache.byte_column != x / 8 || cache.first_row != y0 || cache.row_count != rows ||
        cache.stride != stride) {
        cache = {x / 8, y0, rows, stride, 0, SegColumnCache::kEmpty};
    }
    if (cache.state == SegColumnCache::kTurned) return;

    cache.any = 0;
    // The eight columns lie back to back, so one call clears them. It relies on the stride already
    // stored in the cache, and is needed because the loop below only sets bits.
    std::memset(cache.turned(0), 0, static_cast<size_t>(8 * stride));
    const uint8_t* p = row_of(image, y0) + x / 8;
    for (int i = 0; i < rows; i++, p += image.bytes_per_line) {
        if (*p == 0) continue;
        cache.any |= *p;
        // Column 0 is the lowest bit, the rightmost pixel. Row i becomes bit i of the turned
        // column, counted from the top bit of its first byte.
        for (int column = 0; column < 8; column++)
            if (*p >> column & 1) cache.turned(column)[i / 8] |= pixel_mask(i);
    }
    cache.state = SegColumnCache::kTurned;
}

bool ocrYProject(const OcrImage& image, int y0, int y1, int x, uint8_t* out,
                 SegColumnCache& cache) {
    FillVertBuffer(image, y0, y1, x, cache);
    // `any` keeps the image's bit order, while turned columns count from the right: x = 10 tests
    // mask 0x20 but reads column 5. A white column leaves `out` untouched.
    if (!(cache.any & pixel_mask(x))) return false;
    const uint8_t* column = cache.turned(7 - x % 8);
    // Only the bytes that hold rows are written, not the whole stride: 5 for 33 rows.
    for (int i = 0; i < (cache.row_count + 7) / 8; i++)
        out[i] |= column[i];
    return true;
}

void ocrYAreaProject(const OcrImage& image, int y0, int y1, int x, int columns, uint8_t* out,
                     SegColumnCache& cache) {
    for (int i = 0; i < columns; i++)
        ocrYProject(image, y0, y1, x + i, out, cache);
}

bool ocrYExist(const OcrImage& image, int y0, int y1, int x, SegColumnCache& cache) {
    const int rows = y1 - y0 + 1;
    // The stride is not compared, so the ORed byte of columns already turned over the same rows is
    // reused.
    if (cache.byte_column != x / 8 || cache.first_row != y0 || cache.row_count != rows) {
        cache = {x / 8, y0, rows, 0, 0, SegColumnCache::kEmpty};
    }
    if (cache.state == SegColumnCache::kEmpty) {
        cache.any = or_rows(image, y0, y1, x / 8);
        cache.state = SegColumnCache::kOnlyAny;
    }
    return cache.any & pixel_mask(x);
}

// ---- Runs ---------------------------------------------------------------------------------------

int ocrGetPosList(const uint8_t* buffer, int* start, int end, int origin, PosList* list,
                  int maximum) {
    // Reset before the check, so that a bad or used-up range still leaves an empty list.
    list->count = 0;
    if (*start > end || *start < 0) return 0;

    const ByteSpan span(*start - origin, end - origin);
    bool inside = false;
    int run_start = 0;
    // Whether the list is full with this run.
    const auto close_run = [&](int run_end) {
        // The count is compared only after the run is stored, so `maximum` must lie between 1 and
        // PosList::kMaxRuns.
        list->runs[list->count++] = {run_start, run_end};
        inside = false;
        return list->count == maximum;
    };

    for (int i = span.first; i <= span.last; i++) {
        const uint8_t byte = buffer[i] & span.mask(i);
        // A byte that merely continues the present state, all black inside a run or all white
        // outside, has no edge to find.
        if (byte == (inside ? 0xFF : 0)) continue;
        const int position = origin + 8 * i;
        for (int bit = 0; bit < 8; bit++) {
            const bool black = byte & pixel_mask(bit);
            if (black && !inside) {
                inside = true;
                run_start = position + bit;
            } else if (!black && inside && close_run(position + bit - 1)) {
                *start = position + bit + 1;
                return list->count;
            }
        }
    }
    // A run is still open here only if `end` is the last bit of its byte; otherwise the masked-off
    // bits behind it have closed the run. *start then moves past `end`, so a further call returns
    // 0.
    if (inside) close_run(end);
    *start = origin + 8 * (span.last + 1);
    return list->count;
}

// ---- Ruled lines --------------------------------------------------------------------------------

namespace {

/// A wide box is a ruled line when its middle row is black and, looking at whole bytes, the first
/// stretch of ink in each byte column is high enough and nearly solid.
bool wide_box_is_text(const OcrImage& image, const AreaRect& box) {
    const int end = box.x + box.width;
    if (box.x / 8 == (end - 1) / 8) return true;
    // At most 90 percent black is text: a width of 40 needs 37 black pixels to go on.
    if (black_pixels(image, box.x, end - 1, box.y + box.height / 2) * 10 <= box.width * 9) {
        return true;
    }
    // Only bytes entirely inside the box count: x = 3 and width 30 leave bytes 1 to 3.
    const int first = (box.x + 7) / 8, columns = end / 8 - first;
    if (columns < 1) return true;

    int64_t cells = 0, pixels = 0;
    for (int i = first; i < first + columns; i++) {
        const uint8_t* p = row_of(image, box.y) + i;
        int y = 0;
        for (; y < box.height && *p == 0; y++)
            p += image.bytes_per_line;
        // Stops at the first white byte, so ink further down in this byte column is not counted.
        for (; y < box.height && *p != 0; y++, p += image.bytes_per_line) {
            cells++;
            pixels += std::popcount(*p);
        }
    }
    // The stretches must average about a quarter of the height; for a height of 20 the bound is
    // 180 / 38 = 4 rows.
    if (cells / columns < box.height * 9 / 38) return true;
    // 7.2 of the 8 pixels in a cell are 90 percent.
    return pixels * 10 <= cells * 72;
}

/// A tall box is a ruled line when its middle column is black.
bool tall_box_is_text(const OcrImage& image, const AreaRect& box) {
    // A box within a single group of eight rows is taken as text without looking at its ink.
    if (box.y / 8 == (box.y + box.height - 1) / 8) return true;
    const int middle = box.x + box.width / 2;
    int black = 0;
    for (int y = box.y; y < box.y + box.height; y++)
        if (row_of(image, y)[middle / 8] & pixel_mask(middle)) black++;
    return black * 10 <= box.height * 9;
}

}  // namespace

bool ocrNotSeparator(const OcrImage& image, const AreaRect& box, int thickness) {
    // The thinner side decides, whatever the box contains. A square box goes on to the tall test.
    if (std::min(box.width, box.height) < thickness) return false;
    return box.width > box.height ? wide_box_is_text(image, box) : tall_box_is_text(image, box);
}

// ---- Searches -----------------------------------------------------------------------------------

namespace {

bool inside_image(const OcrImage& image, int x0, int x1, int y0, int y1) {
    // Also refuses reversed spans, so backward searches pass their lower end first.
    return x0 >= 0 && y0 >= 0 && x1 < image.width && y1 < image.height && x0 <= x1 && y0 <= y1;
}

/// The first column from `from` to `to`, in either direction, that is black (or white) in y0..y1.
int find_column(const OcrImage& image, int y0, int y1, int from, int to, bool black) {
    // Equal ends give step 1 and a single pass; stopping at to + step makes `to` itself part of
    // the search.
    const int step = from <= to ? 1 : -1;
    int byte_column = -1;
    uint8_t any = 0;
    for (int x = from; x != to + step; x += step) {
        if (x / 8 != byte_column) {
            byte_column = x / 8;
            any = or_rows(image, y0, y1, byte_column);
        }
        // White means that no row of y0..y1 is black in this column.
        if (((any & pixel_mask(x)) != 0) == black) return x;
    }
    return -1;
}

int find_row(const OcrImage& image, int x0, int x1, int from, int to, bool black) {
    const int step = from <= to ? 1 : -1;
    for (int y = from; y != to + step; y += step)
        if (ocrXExist(image, x0, x1, y) == black) return y;
    return -1;
}

}  // namespace

int ocr_findtop(const OcrImage& image, int x0, int x1, int top, int bottom) {
    if (!inside_image(image, x0, x1, top, bottom)) return -1;
    return find_row(image, x0, x1, top, bottom, true);
}

int ocr_findbottom(const OcrImage& image, int x0, int x1, int bottom, int top) {
    if (!inside_image(image, x0, x1, top, bottom)) return -1;
    return find_row(image, x0, x1, bottom, top, true);
}

int ocr_findleft(const OcrImage& image, int y0, int y1, int left, int right) {
    if (!inside_image(image, left, right, y0, y1)) return -1;
    return find_column(image, y0, y1, left, right, true);
}

int ocr_findright(const OcrImage& image, int y0, int y1, int right, int left) {
    if (!inside_image(image, left, right, y0, y1)) return -1;
    return find_column(image, y0, y1, right, left, true);
}

InkSpan ink_rows(const OcrImage& image, int x0, int x1, int top, int bottom) {
    const int first = ocr_findtop(image, x0, x1, top, bottom);
    // The search back ends at `first`, which is known to hold black, so it cannot fail.
    return {first, first < 0 ? -1 : ocr_findbottom(image, x0, x1, bottom, first)};
}

InkSpan ink_columns(const OcrImage& image, int y0, int y1, int left, int right) {
    const int first = ocr_findleft(image, y0, y1, left, right);
    return {first, first < 0 ? -1 : ocr_findright(image, y0, y1, right, first)};
}

int ocr_findtop_expand(const OcrImage& image, int x0, int x1, int y, int limit) {
    if (!inside_image(image, x0, x1, limit, y)) return -1;
    // With y = 20 and the first white row at 15 the result is 16; a white start gives 21.
    const int white = find_row(image, x0, x1, y, limit, false);
    return white < 0 ? limit : white + 1;
}

int ocr_findbottom_expand(const OcrImage& image, int x0, int x1, int y, int limit) {
    if (!inside_image(image, x0, x1, y, limit)) return -1;
    const int white = find_row(image, x0, x1, y, limit, false);
    return white < 0 ? limit : white - 1;
}

int ocr_findleft_expand(const OcrImage& image, int y0, int y1, int x, int limit) {
    if (!inside_image(image, limit, x, y0, y1)) return -1;
    const int white = find_column(image, y0, y1, x, limit, false);
    return white < 0 ? limit : white + 1;
}

int ocr_findright_expand(const OcrImage& image, int y0, int y1, int x, int limit) {
    if (!inside_image(image, x, limit, y0, y1)) return -1;
    // Mirrors the leftward search: from x = 20 with white at 25 the result is 24, and without
    // white it is `limit`.
    const int white = find_column(image, y0, y1, x, limit, false);
    return white < 0 ? limit : white - 1;
}

}  // namespace nuv
