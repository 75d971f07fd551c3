// The part of a page that holds its text: without black scanner borders, then without blank ones.
#include <bit>

#include "imageprep/skew.h"
#include "imageprep/skew/run.h"

namespace nuv::skew {
namespace {

constexpr int kRowStep = 4;  // the region is searched on every fourth row

}  // namespace

// Black borders go before blank ones, because a scanner shadow would otherwise count as ink and
// end the search for text too early. A search that finds no fitting row or column leaves its bound
// where it was, so a blank page is not reported as an error here.
int ocrGetRegion(const Page& page, AreaRect* area, Margins margins) {
    if (margins == Margins::kAsGiven) return 0;
    int left = area->x, top = area->y;
    int right = area->x + area->width - 1, bottom = area->y + area->height - 1;

    const int width = right - left + 1, height = bottom - top + 1;
    // 2500 pixels at 400 dpi are 6.25 inches, and both sides must be longer: at 200 dpi, more than
    // 1250 pixels.
    const bool large = width > int64_t{page.x_resolution} * 2500 / 400 &&
                       height > int64_t{page.y_resolution} * 2500 / 400;
    if (margins == Margins::kAlways || (margins == Margins::kLargePages && large)) {
        // The cuts all use the size from before the first cut: a height of 1000 loses 80 rows at
        // the top and 120 at the bottom.
        left += static_cast<int>(0.08 * width);
        right -= static_cast<int>(0.08 * width);
        top += static_cast<int>(0.08 * height);
        bottom -= static_cast<int>(0.12 * height);
    }
    // Columns are searched as whole bytes, without the two that hold the edges: left 80 and right
    // 799 give bytes 11 to 98.
    int first_byte = left / 8 + 1, last_byte = right / 8 - 1;

    const auto row_black = [&](int y) {
        const uint8_t* row = page.data + int64_t{y} * page.bytes_per_line;
        int64_t black = 0;
        for (int b = first_byte; b <= last_byte; b++)
            black += std::popcount(row[b]);
        return black;
    };
    const auto column_black = [&](int column) {
        int64_t black = 0;
        for (int y = top; y < bottom; y += kRowStep)
            black += std::popcount(page.data[int64_t{y} * page.bytes_per_line + column]);
        return black;
    };

    // Rows and columns that are 95 % black are no page.
    const int64_t row_limit = (int64_t{last_byte - first_byte} * 760 + 760) / 100;
    // The limit is 7.6 of the 8 pixels in a byte, so 88 bytes allow fewer than 668 black pixels.
    for (int y = top; y < bottom; y += kRowStep) {
        if (row_black(y) < row_limit) {
            top = y;
            break;
        }
    }
    for (int y = bottom; y >= top; y -= kRowStep) {
        if (row_black(y) < row_limit) {
            bottom = y;
            break;
        }
    }
    // Rounding up gives the number of rows that column_black visits: a distance of 1000 means 250
    // rows and a limit of 1900.
    const int64_t column_limit = int64_t{(bottom - top + 3) / 4} * 760 / 100;
    for (int b = first_byte; b <= last_byte; b++) {
        if (column_black(b) < column_limit) {
            // The edge keeps its exact pixel unless a black column was dropped.
            if (b != first_byte) {
                left = 8 * b;
                first_byte = b;
            }
            break;
        }
    }
    for (int b = last_byte; b >= first_byte; b--) {
        if (column_black(b) < column_limit) {
            if (b != last_byte) {
                right = 8 * b + 7;
                last_byte = b;
            }
            break;
        }
    }

    constexpr int kInkedRow = 8, kInkedColumn = 16;  // more black pixels than this
    for (int y = top; y < bottom; y += kRowStep) {
        if (row_black(y) > kInkedRow) {
            top = y;
            break;
        }
    }
    for (int y = bottom; y >= top; y -= kRowStep) {
        if (row_black(y) > kInkedRow) {
            bottom = y;
            break;
        }
    }
    for (int b = first_byte; b <= last_byte; b++) {
        if (column_black(b) > kInkedColumn) {
            left = 8 * b;
            first_byte = b;
            break;
        }
    }
    for (int b = last_byte; b >= first_byte; b--) {
        if (column_black(b) > kInkedColumn) {
            right = 8 * b + 7;
            break;
        }
    }

    const int64_t pixels_per_line = int64_t{8} * page.bytes_per_line;
    if (left < 0 || left >= pixels_per_line || right < 0 || right >= pixels_per_line || top < 0 ||
        top >= page.height || bottom < 0 || bottom >= page.height)
        return kSkewRegionOutside;
    // Half an inch is needed both ways. The area is written after the last check, so an error
    // leaves it unchanged.
    if (right - left < page.x_resolution / 2 || bottom - top < page.y_resolution / 2)
        return kSkewRegionSmall;
    *area = {left, top, right - left + 1, bottom - top + 1};
    return 0;
}

}  // namespace nuv::skew
