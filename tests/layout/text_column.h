// A container with text and other sections made by hand. An inch is 100 map pixels, a character 10.
#pragma once

#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"

namespace nuv::layout::test {

// The block is solid, with a full run in each row, and is not yet linked: the caller puts it into
// a line or a section.
inline RectBlock* block(Rect rect, int kind) {
    RectBlock* b = bm_block_rect();
    copy_rect_erect(rect, *b);
    b->kind = static_cast<uint16_t>(kind);
    b->runs = full_runs(*b);
    return b;
}

/// Squares in columns and rows, from (100, top) on.
inline std::vector<Rect> grid(int columns, int rows, int size, int step, int top = 100) {
    std::vector<Rect> squares;
    // With 3 columns, size 8 and step 10, square 3 starts the second row and covers columns 100 to
    // 107 and rows 110 to 117.
    for (int i = 0; i < columns * rows; i++) {
        const int x = 100 + i % columns * step, y = top + i / columns * step;
        squares.push_back({static_cast<int16_t>(x), static_cast<int16_t>(x + size - 1),
                           static_cast<int16_t>(y), static_cast<int16_t>(y + size - 1)});
    }
    return squares;
}

class Column {
  public:
    Column() : page_(800, 800, 100), opened_(page_), container(bm_sectionblock()) {
        // Set after opened_ is built, so that these sizes hold whatever opening the page left in
        // the settings. The other three are 1.5, 2 and 4 times C_SIZE and must change with it.
        settings.C_SIZE = 10;
        settings.C_SIZE15 = 15;
        settings.C_SIZE2 = 20;
        settings.C_SIZE4 = 40;
    }
    /// Text with a line for each list of blocks.
    SectionBlock* lines(const std::vector<std::vector<Rect>>& lines, int dir = kHorizontal) {
        SectionBlock* section = new_section(container);
        section->kind = kText;
        section->dir = static_cast<uint8_t>(dir);
        for (const std::vector<Rect>& rects : lines) {
            TextLine* line = bm_new<TextLine>();
            // The line starts with the first rectangle and grows with the others, so an inner list
            // must not be empty.
            copy_rect_erect(rects[0], *line);
            for (const Rect& rect : rects) {
                append_node(line->blocks(), block(rect, kText));
                compare_rect_erect(rect, *line);
                section->block_count++;
            }
            append_node(section->lines(), line);
        }
        // Comes last, when the section has all its lines.
        reconfigure_sec_of_line(section);
        return section;
    }
    /// Text with a line for each rectangle.
    SectionBlock* text(const std::vector<Rect>& rects, int dir = kHorizontal) {
        std::vector<std::vector<Rect>> single;
        for (const Rect& rect : rects)
            single.push_back({rect});
        return lines(single, dir);
    }
    // Returns the block, not the new section that holds it.
    RectBlock* nontext(Rect rect, int kind) {
        SectionBlock* section = new_ntsection(container);
        section->kind = static_cast<uint16_t>(kind);
        RectBlock* b = block(rect, kind);
        fadd_block_into_section(b, section);
        return b;
    }
    int texts() const { return count_section(container->text_head); }

  private:
    DrawnPage page_;
    OpenedPage opened_;

  public:
    // Members are built in the order of declaration, and this section needs an open page, so it
    // must stay below opened_.
    SectionBlock* container;
};

}  // namespace nuv::layout::test
