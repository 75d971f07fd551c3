// A container with text and other sections made by hand. An inch is 100 map pixels, a character 10.
#pragma once

#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/runs.h"

namespace nuv::layout::test {

inline RectBlock* block(Rect rect, int kind) {
    RectBlock* b = bm_block_rect();
    copy_rect_erect(rect, *b);
    b->kind = static_cast<uint16_t>(kind);
    b->runs = full_runs(*b);
    return b;
}

class Column {
  public:
    Column() : page_(800, 800, 100), opened_(page_), container(bm_sectionblock()) {
        settings.C_SIZE = 10;
        settings.C_SIZE15 = 15;
        settings.C_SIZE2 = 20;
        settings.C_SIZE4 = 40;
    }
    /// Text with a line for each rectangle.
    SectionBlock* text(std::vector<Rect> lines, int dir = kHorizontal) {
        SectionBlock* section = new_section(container);
        section->kind = kText;
        section->dir = static_cast<uint8_t>(dir);
        for (const Rect& rect : lines) {
            TextLine* line = bm_new<TextLine>();
            append_node(line->blocks(), block(rect, kText));
            copy_rect_erect(rect, *line);
            append_node(section->lines(), line);
            section->block_count++;
        }
        reconfigure_sec_of_line(section);
        return section;
    }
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
    SectionBlock* container;
};

}  // namespace nuv::layout::test
