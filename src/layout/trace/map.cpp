// Reducing the page to a byte a pixel, by a factor of 1, 2 or 4.
//
// Tracing and measuring need about 75 to 150 pixels an inch, not the scan's resolution. The factors
// differ in what survives. At 2 a pixel is black when anything under it is, so thin strokes stay
// whole, and one-pixel gaps of faint print are closed. At 4 that would glue letters together: a
// pixel is black only when the page under it holds a fragment of a line, at least three pixels
// long.
#include "layout/trace/map.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "layout/nodes/arena.h"

namespace nuv::layout {
namespace {

/// The page's bytes from the area's left to its right column; pixels outside are white.
class AreaRows {
  public:
    AreaRows()
        : first_(settings.trect.x / 8),
          count_((settings.trect.x + settings.trect.width - 1) / 8 - first_ + 1),
          left_mask_(static_cast<uint8_t>(0xFF >> settings.trect.x % 8)),
          right_mask_(static_cast<uint8_t>(
              0xFF00 >> ((settings.trect.x + settings.trect.width - 1) % 8 + 1))) {}

    int bytes() const { return count_; }
    int height() const { return settings.trect.height; }
    /// Copies a row of the area, counted from its top; a row below the area is white.
    void read(int row, uint8_t* out) const {
        if (row >= height()) {
            std::memset(out, 0, static_cast<size_t>(count_));
            return;
        }
        const uint8_t* source = settings.scimg.data +
                                static_cast<size_t>(settings.trect.y + row) *
                                    static_cast<size_t>(settings.scimg.bytes_per_line) +
                                first_;
        std::memcpy(out, source, static_cast<size_t>(count_));
        out[0] &= left_mask_;
        out[count_ - 1] &= right_mask_;
    }

  private:
    int first_, count_;
    uint8_t left_mask_, right_mask_;
};

void fill_map(const AreaRows& area, uint8_t** map) {
    Scratch<uint8_t> bits(area.bytes(), false);
    for (int row = 0; row < area.height(); row++) {
        area.read(row, bits);
        uint8_t* out = map[kFirstRow + row] + kFirstColumn;
        for (int i = 0; i < area.bytes(); i++, out += 8)
            for (int bit = 0; bits[i] >> bit != 0; bit++)
                out[7 - bit] = bits[i] >> bit & 1;
    }
}

void fill_map_by_2(const AreaRows& area, uint8_t** map) {
    Scratch<uint8_t> upper(area.bytes(), false), lower(area.bytes(), false);
    for (int row = 0; row < area.height(); row += 2) {
        area.read(row, upper);
        area.read(row + 1, lower);
        uint8_t* out = map[kFirstRow + row / 2] + kFirstColumn;
        for (int i = 0; i < area.bytes(); i++, out += 4) {
            const int cells = upper[i] | lower[i];
            if (cells == 0) continue;
            for (int pixel = 0; pixel < 4; pixel++)
                out[pixel] = (cells >> (6 - 2 * pixel) & 3) != 0;
        }
    }
}

/// Closes one-pixel gaps along the writing direction, or both ways when that is open.
void bridge_gaps(uint8_t** map, int width, int height) {
    if (settings.DOCUMENT_T != kVertical) {
        Scratch<uint8_t> row(width + 1, false);
        for (int y = 1; y <= height - 2; y++) {
            std::memcpy(row, map[y], static_cast<size_t>(width) + 1);
            for (int x = kFirstColumn + 1; x <= width - 2; x++)
                map[y][x] |= row[x - 1] & row[x + 1];
        }
    }
    if (settings.DOCUMENT_T != kHorizontal)
        for (int y = 2; y <= height - 2; y++)
            for (int x = kFirstColumn; x <= width - 2; x++)
                map[y][x] |= map[y - 1][x] & map[y + 1][x];
}

/// For every 4 x 4 cell (top row in the high four bits, leftmost pixel highest) whether it holds a
/// line fragment: three pixels in one row or column, or one in each of three neighbouring rows or
/// columns, each next to or diagonal to the last.
class LineFragments {
  public:
    LineFragments() {
        for (uint32_t cell = 0; cell < 0x10000; cell++)
            if (fragment(cell) || fragment(transposed(cell)))
                bits_[cell >> 3] |= static_cast<uint8_t>(1 << (cell & 7));
    }
    uint8_t operator[](uint32_t cell) const { return bits_[cell >> 3] >> (cell & 7) & 1; }

  private:
    static uint32_t transposed(uint32_t cell) {
        uint32_t out = 0;
        for (int i = 0; i < 16; i++)
            out |= (cell >> i & 1) << (i % 4 * 4 + i / 4);
        return out;
    }
    static uint32_t reach(uint32_t row) { return (row | row << 1 | row >> 1) & 15; }
    static bool fragment(uint32_t cell) {
        const uint32_t row[4] = {cell >> 12, cell >> 8 & 15, cell >> 4 & 15, cell & 15};
        for (uint32_t pixels : row)
            if (std::popcount(pixels) >= 3) return true;
        for (int i = 0; i < 2; i++)
            if ((reach(reach(row[i]) & row[i + 1]) & row[i + 2]) != 0) return true;
        return false;
    }
    std::array<uint8_t, 0x2000> bits_{};
};

void fill_map_by_4(const AreaRows& area, uint8_t** map) {
    static const LineFragments fragments;
    Scratch<uint8_t> r0(area.bytes(), false), r1(area.bytes(), false), r2(area.bytes(), false),
        r3(area.bytes(), false);
    for (int row = 0; row < area.height(); row += 4) {
        area.read(row, r0);
        area.read(row + 1, r1);
        area.read(row + 2, r2);
        area.read(row + 3, r3);
        const bool whole = row + 4 <= area.height();
        uint8_t* out = map[kFirstRow + row / 4] + kFirstColumn;
        for (int i = 0; i < area.bytes(); i++, out += 2) {
            const uint32_t a = r0[i], b = r1[i], c = r2[i], d = r3[i];
            const bool next_to_black = i + 1 < area.bytes() && r0[i + 1] >> 7 != 0;
            if ((a | b | c | d) == 0 && !next_to_black) continue;
            // A vertical stroke between two cells is thin in both: it must not vanish.
            constexpr uint32_t kMiddle = 0x18;
            if (whole && (a & kMiddle) && (b & kMiddle) && (c & kMiddle) && (d & kMiddle)) {
                out[0] = out[1] = 1;
                continue;
            }
            out[0] = fragments[(a >> 4) << 12 | (b >> 4) << 8 | (c >> 4) << 4 | d >> 4];
            const auto at_edge = [i](uint32_t byte, const uint8_t* line) {
                return (byte & 1) != 0 || line[i + 1] >> 7 != 0;
            };
            if (whole && i + 1 < area.bytes() && at_edge(a, r0) && at_edge(b, r1) &&
                at_edge(c, r2) && at_edge(d, r3))
                out[1] = 1;
            else
                out[1] = fragments[(a & 15) << 12 | (b & 15) << 8 | (c & 15) << 4 | (d & 15)];
        }
    }
}

/// First and last page coordinate of each map coordinate, limited to the analysed area.
void table_for_axis() {
    const ReducedMap& map = settings.reduce_image;
    const AreaRect& area = settings.trect;
    const auto fill = [](uint16_t*& first, uint16_t*& last, int entries, int data_start, int origin,
                         int factor, int low, int high) {
        first = bm_svector(entries, false);
        last = bm_svector(entries, false);
        for (int i = 0; i < entries; i++) {
            const int start = origin + (i - data_start) * factor;
            first[i] = static_cast<uint16_t>(i < data_start ? low : std::clamp(start, low, high));
            last[i] = static_cast<uint16_t>(
                i < data_start ? low : std::clamp(start + factor - 1, low, high));
        }
    };
    fill(settings.h1_table, settings.h2_table, map.width + 1, kFirstColumn, map.x_origin,
         settings.HSCALE_RATIO, area.x, area.x + area.width - 1);
    fill(settings.v1_table, settings.v2_table, map.height, kFirstRow, map.y_origin,
         settings.VSCALE_RATIO, area.y, area.y + area.height - 1);
}

void make_pub_lists() {
    const int longest = std::max(settings.IMAGE_WIDTH, settings.IMAGE_HEIGHT) + 2;
    settings.LIST_SIZE = longest + longest % 2;
    settings.pub_list1 = reinterpret_cast<int16_t*>(bm_svector(4 * settings.LIST_SIZE, true));
    settings.pub_list2 = settings.pub_list1 + settings.LIST_SIZE;
    settings.pub_list3 = settings.pub_list2 + settings.LIST_SIZE;
    settings.pub_list4 = settings.pub_list3 + settings.LIST_SIZE;
}

}  // namespace

void make_reduced_map() {
    const AreaRows area;
    const int factor = settings.HSCALE_RATIO;
    ReducedMap& map = settings.reduce_image;
    map.x_origin = settings.trect.x / 8 * 8;
    map.y_origin = settings.trect.y;
    map.width = area.bytes() * 8 / factor + 3;
    map.height = (area.height() + factor - 1) / factor + 2;
    map.rows = bm_red_image(map.height, map.width + 1);
    settings.IMAGE_WIDTH = map.width;
    settings.IMAGE_HEIGHT = map.height;

    if (factor == 1) {
        fill_map(area, map.rows);
    } else if (factor == 2) {
        fill_map_by_2(area, map.rows);
        constexpr int kBridgedDpi = 100;  // from here on a one-pixel gap is finer than print
        if (settings.SCAN_DPI / factor >= kBridgedDpi) bridge_gaps(map.rows, map.width, map.height);
    } else {
        fill_map_by_4(area, map.rows);
    }
    table_for_axis();
    make_pub_lists();
}

}  // namespace nuv::layout
