// Text on or against a picture goes with it or stays text.
#include <gtest/gtest.h>

#include "layout/sections/edit/edit.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

/// A line of letters of usual size.
std::vector<Rect> letters(int16_t x, int16_t y, int count) {
    // Letters are 9 wide and 10 high and start 12 apart, which leaves 3 blank columns: from x 120,
    // six letters end at 188.
    std::vector<Rect> rects;
    for (int i = 0; i < count; i++, x += 12)
        rects.push_back({x, static_cast<int16_t>(x + 8), y, static_cast<int16_t>(y + 9)});
    return rects;
}

// A caption text hangs in the group's text list and a member in its non-text list; text that stays
// brings no group about.
enum Place { kStays, kCaptionText, kMember };

TEST(TextOnPictures, GoesWithThePictureOrStays) {
    const struct {
        const char* name;
        Rect picture;
        int16_t x, y;
        int letters, lines;
        // The wide paragraph runs from 50 to 526, far past both sides of the picture, so it stays
        // although it starts just 6 below.
        Place place;
    } cases[] = {
        {"a label on a figure", {100, 300, 100, 300}, 120, 150, 6, 1, kMember},
        {"a paragraph on a figure", {100, 300, 100, 300}, 120, 150, 10, 3, kCaptionText},
        {"a paragraph next to it", {100, 300, 100, 300}, 312, 150, 10, 3, kStays},
        {"a wide paragraph below", {100, 300, 100, 300}, 50, 306, 40, 3, kStays},
        {"far away", {100, 300, 100, 300}, 400, 150, 6, 1, kStays},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        test::Column column;
        SectionBlock* container = column.container;
        column.nontext(c.picture, kPicture);
        SectionBlock* text = new_section(container);
        text->kind = kText;
        for (int i = 0; i < c.lines; i++)
            for (const Rect& r : letters(c.x, static_cast<int16_t>(c.y + 15 * i), c.letters))
                fadd_block_into_section(test::block(r, kText), text);
        // Lines are made from the letters, so all letters have to be in the section first, and the
        // lines must exist before detect_overlap judges the text.
        rebuild_lines(text, kHorizontal, 20);
        reconfigure_sec_of_line(text);
        detect_overlap(container);

        // Leaving the text list and the wrapping of the picture in a group go together, so both
        // checks turn on the same condition.
        ASSERT_EQ(container->text_head == nullptr, c.place != kStays);
        const SectionBlock* group = container->nt_head;
        ASSERT_EQ(group->sflags == kDummyGroup, c.place != kStays);
        EXPECT_EQ(group->text_head, c.place == kCaptionText ? text : nullptr);
        if (c.place != kMember) continue;
        // A member comes after the picture in the group and takes over its kind.
        EXPECT_EQ(group->nt_tail, text);
        EXPECT_EQ(text->kind, kPicture);
    }
}

}  // namespace
}  // namespace nuv::layout
