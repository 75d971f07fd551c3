// Tables drawn by a test, and the first level up to their cells.
#pragma once

#include "layout/blocks/first_level.h"
#include "layout/drawn_page.h"
#include "layout/tables/tables.h"

namespace nuv::layout::test {

inline Rect rect(int x0, int y0, int x1, int y1) {
    return {static_cast<int16_t>(x0), static_cast<int16_t>(x1), static_cast<int16_t>(y0),
            static_cast<int16_t>(y1)};
}

/// A ruled table with lines of two pixels.
inline void draw_table(DrawnPage& page, int x, int y, int columns, int rows, int width,
                       int height) {
    for (int r = 0; r <= rows; r++)
        page.fill(x, y + r * height, x + columns * width + 1, y + r * height + 1);
    for (int c = 0; c <= columns; c++)
        page.fill(x + c * width, y, x + c * width + 1, y + rows * height + 1);
}

/// A page up to the components of its table cells; the structure of the tables is left as found.
struct FirstLevel : TracedPage {
    explicit FirstLevel(DrawnPage& page, uint32_t stages = 0) : TracedPage(page) {
        settings.spm_flag = stages;
        rearrange_rectblock(root);
        text_discriminate(root, map());
        firstlevelnontextsearch(map(), root, tables);
        table_manipulation(root, map());
    }
};

}  // namespace nuv::layout::test
