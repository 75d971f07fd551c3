// Large pieces in text become pictures.
#include <gtest/gtest.h>

#include <vector>

#include "layout/nodes/members.h"
#include "layout/nodes/stages.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

TEST(TextBoxes, TakenFromLooseBlocks) {
    const Rect box = {300, 340, 100, 179}, second = {360, 400, 100, 179};
    std::vector<Rect> four = test::grid(4, 1, 10, 20), three = test::grid(3, 1, 10, 20);
    // Takes the rectangles by value, so four and three stay as they are; the box goes to the
    // front.
    const auto with = [](std::vector<Rect> rects, std::initializer_list<Rect> more) {
        rects.insert(rects.begin(), more);
        return rects;
    };
    const struct {
        const char* name;
        std::vector<Rect> blocks;
        int moved;
    } cases[] = {
        {"a box among four letters", with(four, {box}), 1},
        {"too few letters", with(three, {box}), 0},
        {"two boxes", with(four, {box, second}), 0},
        {"a box around a letter", with(four, {box, {310, 319, 110, 119}}), 0},
        {"a thin stroke", with(four, {{300, 301, 100, 179}}), 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* text = new_section(column.container);
        for (const Rect& rect : c.blocks)
            fadd_block_into_section(test::block(rect, kText), text);
        EXPECT_EQ(rm_bbox_from_bulk_textsec(0, text, 1000, 1000, column.container), c.moved);
        const SectionBlock* picture = column.container->nt_head;
        // Ends the test on a mismatch, so that below a null picture can only mean that no move was
        // expected.
        ASSERT_EQ(picture != nullptr, c.moved == 1);
        EXPECT_EQ(text->block_count, c.blocks.size() - static_cast<size_t>(c.moved));
        if (picture == nullptr) continue;
        EXPECT_EQ(picture->kind, kPicture);
        EXPECT_EQ(picture->y1, box.y1);
        // The text's outline has to be measured anew without the box.
        EXPECT_EQ(text->x1, four.back().x1);
    }
}

// The text on both sides of the box is parted.
TEST(TextBoxes, TakenFromLines) {
    // Six letters at a pitch of 14 cover 100 to 179 on the left and, for right = 300, 300 to 379
    // on the right. They are added in pairs, so the two sides alternate within a line.
    const auto line = [](int y, int letters, int right) {
        std::vector<Rect> rects;
        for (int i = 0; i < letters; i++)
            for (const int x : {100, right})
                rects.push_back({static_cast<int16_t>(x + 14 * i),
                                 static_cast<int16_t>(x + 14 * i + 9), static_cast<int16_t>(y),
                                 static_cast<int16_t>(y + 9)});
        return rects;
    };
    Column column;
    std::vector<Rect> first = line(100, 6, 300);
    // The box hangs in the first line, but its rows 80 to 180 span the other two as well, so lines
    // that hold no piece of the box have to be parted too.
    first.push_back({200, 260, 80, 180});
    column.lines({first, line(120, 6, 300), line(140, 6, 300)});
    rm_bbox_from_textsec(column.container);

    ASSERT_NE(column.container->nt_head, nullptr);
    EXPECT_EQ(column.container->nt_head->x0, 200);
    ASSERT_EQ(column.texts(), 2);
    // The right part comes first in the list. The three lines are cut in two, so both parts have
    // three.
    const SectionBlock *right = column.container->text_head, *left = right->next;
    EXPECT_GT(right->x0, 260);
    EXPECT_LT(left->x1, 200);
    for (const SectionBlock* text : {left, right}) {
        EXPECT_EQ(text->dir, kHorizontal);
        EXPECT_EQ(count_nodes(text->line_head), 3);
    }
}

}  // namespace
}  // namespace nuv::layout
