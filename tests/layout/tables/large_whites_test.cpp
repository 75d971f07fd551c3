/*
 * Checks that a frame whose inner rules are broken by small gaps still has its white area divided
 * into closed cells. The test draws and traces the frame, lets density_of_object find its single
 * white area, and then has divide_large_whites cut that area up. The order matters, since the
 * division starts from what the first call left on the frame.
 */
#include <gtest/gtest.h>

#include "layout/drawn_page.h"
#include "layout/tables/white_tables.h"

using namespace nuv::layout;
using namespace nuv::layout::test;

namespace {

// Gives x0, x1, y0, y1 of each white area in list order, the same order that `cell` in the test
// uses.
std::vector<std::vector<int>> boxes(const RectBlock* block) {
    std::vector<std::vector<int>> result;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        result.push_back({w->x0, w->x1, w->y0, w->y1});
    return result;
}

// A frame whose inner rules have gaps of six pixels: one behind its left third, one in the middle
// of the rest.
TEST(DividedWhites, BrokenRulesCloseTheirCells) {
    DrawnPage page(400, 300, 100);
    draw_frame(page, 20, 20, 319, 219);
    page.fill(120, 20, 121, 80);
    page.fill(120, 87, 121, 219);
    page.fill(122, 110, 200, 111);
    page.fill(207, 110, 319, 111);
    TracedPage traced(page);
    RectBlock* frame = traced.root->text_head;
    density_of_object(frame, traced.map(), traced.tables);
    ASSERT_EQ(frame->white_count, 1);

    divide_large_whites(frame, traced.map(), traced.tables);
    ASSERT_EQ(frame->white_count, 3);
    // Expected boxes are written in drawing coordinates and shifted to where the traced frame
    // begins.
    const int dx = frame->x0 - 20, dy = frame->y0 - 20;
    const auto cell = [&](int x0, int x1, int y0, int y1) {
        return std::vector<int>{x0 + dx, x1 + dx, y0 + dy, y1 + dy};
    };
    EXPECT_EQ(boxes(frame), (std::vector{cell(22, 119, 22, 217), cell(121, 317, 22, 108),
                                         cell(122, 317, 110, 217)}));
    // The last area carries number 3, so the serials follow the new count.
    EXPECT_EQ(frame->white_tail->serial, 3);
}

}  // namespace
