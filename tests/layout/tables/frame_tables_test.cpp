// Frames in page pixels: tables of one cell, pictures, and the captions before them.
#include <gtest/gtest.h>

#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/tables/tables.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

SectionBlock* add_frame(SectionBlock* parent, int cells) {
    SectionBlock* frame = new_ntsection(parent);
    frame->kind = kFrame;
    copy_rect_erect({100, 500, 200, 401}, *frame);
    for (int i = 0; i < cells; i++) {
        SectionBlock* cell = new_ntsection(frame);
        cell->kind = kGround;
        copy_rect_erect(
            {110, 490, static_cast<int16_t>(210 + 100 * i), static_cast<int16_t>(290 + 100 * i)},
            *cell);
    }
    return frame;
}

// Exactly one region makes the inner frame a table of one cell, marked by kFrameTable while its
// kind stays kFrame. With none or two it becomes a picture. The outer frame has one region
// throughout and stays a frame whatever happens inside it.
TEST(FrameTables, FramesThatAreNoTables) {
    for (int cells = 0; cells < 3; cells++) {
        Column column;
        // Inside another frame's only region, which makes that one a table of its own.
        SectionBlock* outer = add_frame(column.container, 1);
        SectionBlock* frame = add_frame(outer->nt_head, cells);
        finalize_xframe_objects(column.container);
        EXPECT_EQ(outer->kind, kFrame);
        EXPECT_EQ(frame->kind, cells == 1 ? kFrame : kPicture);
        EXPECT_EQ(frame->sflags, cells == 1 ? kFrameTable : 0);
        // The regions stay below the frame even when it turns into a picture.
        EXPECT_EQ(count_section(frame->nt_head), cells);
        if (cells != 1) continue;
        EXPECT_EQ(frame->col_count, 1);
        // The table has one column, and its row ends at the bottom of the region, 290, not at the
        // frame's 401.
        EXPECT_EQ(frame->row_bounds[1], 290);
        EXPECT_EQ(frame->nt_head->sflags, kFrameTable);
        EXPECT_EQ(frame->nt_head->skew, 15);
    }
}

// The frame runs from y 200 to 401, so its middle is 300: a horizontal caption ending at 300 comes
// before it, one ending at 301 doesn't. A caption wholly to the left comes before even at
// 380..420, and a vertical one at the right edge comes after although it is high up.
TEST(FrameTables, CaptionsBeforeTheFrame) {
    const struct {
        const char* name;
        Rect rect;
        int dir;
        bool before;
    } cases[] = {
        {"above", {100, 200, 150, 180}, kHorizontal, true},
        {"below", {100, 200, 410, 430}, kHorizontal, false},
        {"left", {20, 90, 380, 420}, kHorizontal, true},
        {"right", {510, 600, 210, 230}, kHorizontal, false},
        {"in the upper half", {120, 200, 280, 300}, kHorizontal, true},
        {"past the middle", {120, 200, 280, 301}, kHorizontal, false},
        {"vertical on the right", {400, 420, 210, 230}, kVertical, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* frame = add_frame(column.container, 1);
        SectionBlock* caption = new_section(frame);
        caption->sflags = kCaption;
        caption->dir = static_cast<uint8_t>(c.dir);
        copy_rect_erect(c.rect, *caption);
        finalize_xframe_objects(column.container);
        // The mask singles out one flag, since kCaption is set in the same field.
        EXPECT_EQ((caption->sflags & kCaptionBefore) != 0, c.before);
    }
}

}  // namespace
}  // namespace nuv::layout
