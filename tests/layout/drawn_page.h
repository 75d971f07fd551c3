// A bilevel page drawn by a test, and the layout engine opened on it.
#pragma once

#include <cstdint>
#include <vector>

#include "layout/block_selection.h"
#include "layout/blocks/nontext.h"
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

/// The analysis of an area of the page in the arena's memory.
inline PageTask page_task(DrawnPage& page, AreaRect area, const Arena& arena, uint32_t stages = 0) {
    PageTask task{};
    task.image = {page.bits.data(), page.row_bytes, page.width,
                  page.height,      page.dpi,       kKindBilevel};
    task.area = area;
    task.document_type = 2;
    task.column_style = 2;
    task.spec_mode = stages;
    task.memory = arena.memory.get();
    task.memory_size = arena.size;
    task.map_limit = SIZE_MAX;
    return task;
}

/// A page after the whole analysis, and what it found anywhere in the tree.
class AnalysedPage : public Arena {
  public:
    explicit AnalysedPage(DrawnPage& page, uint32_t stages = 0, size_t memory_size = 16 << 20)
        : Arena(memory_size) {
        root =
            BlockSelection(page_task(page, {0, 0, page.width, page.height}, *this, stages), &code);
        if (root != nullptr) collect(root);
    }

    int code;
    SectionBlock* root;
    std::vector<const SectionBlock*> texts, tables;

  private:
    void collect(const SectionBlock* section) {
        for (const SectionBlock* s = section->text_head; s != nullptr; s = s->next)
            texts.push_back(s);
        for (const SectionBlock* s = section->nt_head; s != nullptr; s = s->next) {
            if (s->kind == kFrame && s->sflags == kFrameTable) tables.push_back(s);
            collect(s);
        }
    }
};

/// The page's map, thresholds and scratch arrays, ready for the first level.
class OpenedPage : public Arena {
  public:
    OpenedPage(DrawnPage& page, AreaRect area, int document_type = 2) {
        PageTask task = page_task(page, area, *this);
        task.document_type = document_type;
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

/// Looks inside the page's first component, which goes to the non-text blocks.
inline RectBlock* analyse_first(TracedPage& page, uint16_t kind = kUndetermined) {
    RectBlock* block = page.root->text_head;
    transfer_block(1, 0, block, page.root, page.root);
    block->kind = kind;
    block_in_block(page.map(), block, page.root, page.tables);
    return block;
}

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
