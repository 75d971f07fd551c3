/*
 * Draws rings of three sizes and a square frame, traces them and checks that pick_circular_pattern
 * hangs a circle block only below the ring of radius 40. The small ring, the large one and the
 * frame have to stay without one.
 */
#include "layout/blocks/circles.h"

#include <gtest/gtest.h>

#include <cmath>

#include "layout/drawn_page.h"

using namespace nuv::layout;
using namespace nuv::layout::test;

namespace {

void draw_ring(DrawnPage& page, int x, int y, int radius) {
    for (int dy = -radius; dy <= radius; dy++)
        for (int dx = -radius; dx <= radius; dx++) {
            const double distance = std::hypot(dx, dy);
            if (distance <= radius && distance > radius - 3) page.set(x + dx, y + dy);
        }
}

TEST(Circles, RingsOfMiddlingSizeAreFound) {
    DrawnPage page(700, 500, 100);
    draw_ring(page, 100, 100, 40);
    draw_ring(page, 250, 100, 7);
    draw_ring(page, 450, 200, 78);
    draw_frame(page, 60, 300, 140, 380);
    TracedPage traced(page);
    pick_circular_pattern(traced.root);

    int blocks = 0;
    for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next, blocks++) {
        const RectBlock* circle = b->text_head;
        // The ring is 2 * 40 + 1 = 81 wide, but so is the frame, which only its position below y =
        // 200 tells apart.
        if (b->width != 81 || b->y0 > 200) {
            EXPECT_EQ(circle, nullptr) << b->x0 << " " << b->width;
            continue;
        }
        ASSERT_NE(circle, nullptr);
        EXPECT_EQ(circle->flags & kCircle, kCircle);
        EXPECT_NEAR(circle->circle_x, 100, 2);
        EXPECT_NEAR(circle->circle_y, 100, 2);
        // The line is three pixels thick, so its middle lies about one inside the drawn radius.
        EXPECT_NEAR(circle->circle_r, 39, 2);
        EXPECT_GE(circle->circle_score, 200);
    }
    EXPECT_EQ(blocks, 4);
}

}  // namespace
