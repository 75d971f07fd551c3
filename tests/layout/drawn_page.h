// A bilevel page drawn by a test, and the layout engine opened on it.
#pragma once

#include <cstdint>
#include <vector>

#include "layout/block_selection.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/trace/trace.h"

namespace nuv::layout::test {

class DrawnPage {
  public:
    DrawnPage(int width, int height, int dpi)
        : width(width),
          height(height),
          dpi(dpi),
          row_bytes((width + 31) / 32 * 4),
          bits(static_cast<size_t>(row_bytes) * height) {}

    void clear(int x0, int y0, int x1, int y1) {
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++)
                bits[y * row_bytes + x / 8] &= ~(0x80 >> x % 8);
    }
    void set(int x, int y) { bits[y * row_bytes + x / 8] |= 0x80 >> x % 8; }
    bool get(int x, int y) const { return bits[y * row_bytes + x / 8] >> (7 - x % 8) & 1; }
    void fill(int x0, int y0, int x1, int y1) {
        for (int y = y0; y <= y1; y++)
            for (int x = x0; x <= x1; x++)
                set(x, y);
    }
    TBM image() { return {bits.data(), row_bytes, width, height, dpi, dpi, 33, 0, nullptr}; }

    int width, height, dpi, row_bytes;
    std::vector<uint8_t> bits;
};

/// Memory for nodes, for as long as the object lives.
class Arena {
  public:
    explicit Arena(size_t size = 16 << 20) : size(size), memory(new_bytes(size)) {
        bm_init(memory.get(), size);
    }
    ~Arena() { bm_free_allmem(); }

    size_t size;
    ByteBlock memory;
};

/// The page's map, thresholds and scratch arrays, ready for the first level.
class OpenedPage : public Arena {
  public:
    OpenedPage(DrawnPage& page, AreaRect area, int document_type = 2) {
        PageTask task{};
        task.image = {page.bits.data(), page.row_bytes, page.width,
                      page.height,      page.dpi,       kKindBilevel};
        task.area = area;
        task.document_type = document_type;
        task.column_style = 2;
        task.memory = memory.get();
        task.memory_size = size;
        task.map_limit = SIZE_MAX;
        open_page(task);
    }
    explicit OpenedPage(DrawnPage& page) : OpenedPage(page, {0, 0, page.width, page.height}) {}
};

/// A page whose components were traced into the root. At 100 dpi an inch is 100 map pixels, a
/// character of normal size 16.
class TracedPage {
  public:
    explicit TracedPage(DrawnPage& page) : opened_(page), tables(new_trace_tables()) {
        root = settings.firstblock = bm_block_rect();
        root->x1 = static_cast<int16_t>(settings.IMAGE_WIDTH - 1);
        root->y1 = static_cast<int16_t>(settings.IMAGE_HEIGHT - 1);
        root->set_size();
        block_in_range(map(), root, tables);
        make_blk_table(root);
    }
    uint8_t** map() { return settings.reduce_image.rows; }

  private:
    OpenedPage opened_;

  public:
    TraceTables tables;
    RectBlock* root;
};

/// A frame with lines of two pixels.
inline void draw_frame(DrawnPage& page, int x0, int y0, int x1, int y1) {
    page.fill(x0, y0, x1, y0 + 1);
    page.fill(x0, y1 - 1, x1, y1);
    page.fill(x0, y0, x0 + 1, y1);
    page.fill(x1 - 1, y0, x1, y1);
}

/// Letters like an o, `columns` in a row.
inline void draw_letters(DrawnPage& page, int x, int y, int columns, int rows, int size) {
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < columns; column++) {
            const int left = x + column * 2 * size, top = y + row * 2 * size;
            draw_frame(page, left, top, left + size - 1, top + size - 1);
        }
}

}  // namespace nuv::layout::test
