// Pictures of the finished tree: their groups dissolved, their grounds, and what overlaps them.
#include <gtest/gtest.h>

#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/text_column.h"
#include "layout/trace/map.h"

namespace nuv::layout {
namespace {

using test::Column;

/// A picture of the column as a dummy group.
SectionBlock* group_of(Column& column, Rect rect) {
    // The new picture is taken from the end of the container's list, so nothing may be added
    // between these two calls.
    column.nontext(rect, kPicture);
    return get_dummy_level(column.container, column.container->nt_tail);
}
// A section is linked into one list at a time. It has to leave the container's texts before the
// group takes it, or both lists would run on through the same links.
void move_text(SectionBlock* text, Column& column, SectionBlock* group, GroupRole role) {
    remove_section(column.container->texts(), text);
    join_group(column.container, group, text, role);
}

// The picture has two overlapping blocks, and the group holds a text to the right of them.
// Dissolving the group leaves the picture with a single outline for all three.
TEST(DissolvedGroups, OneBlockCarriesTheInkOfAll) {
    Column column;
    SectionBlock* group = group_of(column, {100, 200, 100, 150});
    SectionBlock* picture = group->nt_head;
    fadd_block_into_section(test::block({150, 250, 140, 180}, kPicture), picture);
    move_text(column.text({{300, 350, 100, 110}}), column, group, GroupRole::kMember);
    clean_dummy_node(column.container, 0);

    // Head and tail are both checked, since the picture takes the group's place at either end of
    // the list.
    EXPECT_EQ(column.container->nt_head, picture);
    EXPECT_EQ(column.container->nt_tail, picture);
    EXPECT_EQ(picture->x1, 350);
    // The checks on single rows below hold only if there is no second block that carries part of
    // the ink.
    ASSERT_EQ(picture->block_head, picture->block_tail);
    const RectBlock* block = picture->block_head;
    // Row 0 is map row 100, where the picture's first block and the text each have ink: 100 to 200
    // and 300 to 350.
    EXPECT_EQ(block->runs[0]->count, 2);
    // Row 45 is map row 145. There 100 to 200 and 150 to 250 overlap and have to come out as one
    // run, not two.
    ASSERT_EQ(block->runs[45]->count, 1);  // both parts of the picture
    EXPECT_EQ(block->runs[45]->pairs()[0].start, 100);
    EXPECT_EQ(block->runs[45]->pairs()[0].end, 250);
    // Inside the block's rectangle but without ink: in rows 160 to 170 only the second block is
    // left, and it starts at column 150.
    EXPECT_FALSE(run_hits(block, {100, 140, 160, 170}));
    EXPECT_TRUE(run_hits(block, {320, 320, 105, 105}));
}

// A caption keeps the group. When the reading order leaves one out it becomes a part of the
// picture, in page pixels while outlines have a row for each row of the map.
TEST(DissolvedGroups, LeftOutCaptionJoinsInPagePixels) {
    test::DrawnPage page(2000, 2000, 300);
    const test::OpenedPage opened(page);
    // With a ratio of 1 a row of the page would be a row of the map, and the test could not tell
    // the two apart.
    ASSERT_GT(settings.VSCALE_RATIO, 1);
    SectionBlock* root = bm_sectionblock();
    SectionBlock* picture = new_ntsection(root);
    picture->kind = kPicture;
    fadd_block_into_section(test::block({100, 200, 101, 150}, kPicture), picture);
    SectionBlock* group = get_dummy_level(root, picture);
    SectionBlock* caption = new_section(group);
    caption->kind = kText;
    fadd_block_into_section(test::block({100, 120, 171, 180}, kText), caption);
    rebuild_lines(caption, kHorizontal, 10);
    compare_erect(*caption, *group);
    // While the caption is among the group's texts the group stays, as the next check shows.
    clean_dummy_node(root, 0);
    ASSERT_EQ(root->nt_head, group);

    // From here on the sections are in page pixels. The order matters: the group has to be
    // dissolved after the conversion for the picture to meet both measures at once.
    all_axis_conversion(root);
    group->order = 7;
    // Leaving the caption out means moving it from the group's texts to its nontexts. The call
    // with 1 then dissolves the group.
    remove_section(group->texts(), caption);
    add_section(group->nontexts(), caption);
    clean_dummy_node(root, 1);
    ASSERT_EQ(root->nt_head, picture);
    // The picture inherits the group's place in the reading order.
    EXPECT_EQ(picture->order, 7);
    const RectBlock* block = picture->block_head;
    // Map rows 101 to 180 make 80 rows, from the top of the picture to the foot of the caption.
    EXPECT_EQ(block->trace_y, 80);
    EXPECT_EQ(block->runs[0]->pairs()[0].end, settings.h2_table[200]);
    // Row 60 is map row 161, in the gap between the picture's end at 150 and the caption's start
    // at 171.
    EXPECT_EQ(block->runs[60]->count, 0);
    // The caption's first and last row, map rows 171 and 180. Its run ends at the page column that
    // belongs to map column 120.
    for (const int row : {70, 79})
        EXPECT_EQ(block->runs[row]->pairs()[0].end, settings.h2_table[120]);
}

// The box spans 100 to 400 both ways, and the first text is well inside. The second lies inside,
// wholly below, or across the lower edge at 400. One text across the edge is enough for the box to
// get no ground at all, not even for the text inside.
TEST(DissolvedGroups, DrawnBoxHoldsWhatStandsInIt) {
    const struct {
        const char* name;
        Rect second_text;
        bool ground;
    } cases[] = {
        {"all inside", {150, 250, 300, 310}, true},
        {"one beside", {150, 250, 500, 510}, true},
        {"one over the edge", {150, 250, 395, 410}, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        SectionBlock* group = group_of(column, {100, 400, 100, 400});
        SectionBlock* box = group->nt_head;
        box->sflags = kStrokeSection;
        move_text(column.text({{150, 250, 200, 210}}), column, group, GroupRole::kCaptionText);
        move_text(column.text({c.second_text}), column, group, GroupRole::kCaptionText);
        clean_dummy_node(column.container, 0);

        ASSERT_EQ(box->nt_head != nullptr, c.ground);
        const SectionBlock* ground = box->nt_head;
        if (!c.ground) continue;
        EXPECT_EQ(ground->kind, kGround);
        EXPECT_EQ(ground->text_head->y0, 200);
        // Tells the first case from the second; the third has left the loop by now.
        const bool all_inside = c.second_text.y1 < 400;
        // The ground reaches only as far as the texts it took in: to 310 with both, to 210 with
        // the first alone.
        EXPECT_EQ(ground->y1, all_inside ? 310 : 210);
        // With a text left outside the group is still needed to hold it beside the box. Otherwise
        // the box stands in its place.
        EXPECT_EQ(column.container->nt_head, all_inside ? box : group);
        // An area within the text's columns, 150 to 250, is no hindrance, while one that starts at
        // 140 sticks out to the left and is.
        EXPECT_FALSE(whitearea_interfere({160, 170, 205, 206}, ground));
        EXPECT_TRUE(whitearea_interfere({140, 170, 205, 206}, ground));
    }
}

SectionBlock* ground_in(SectionBlock* section, bool with_text) {
    SectionBlock* ground = new_ntsection(section);
    ground->kind = kGround;
    // An empty section will do, as the passes are to go by there being a text and not by what it
    // says.
    if (with_text) new_section(ground);
    return ground;
}

// The picture has two grounds, and the second text lies deeper, in the ground of a frame inside
// the second one. A halftone keeps just the ground that leads to text, a picture keeps both as
// soon as one of them does and loses both without any, and a frame's grounds are left alone.
TEST(Grounds, StayWhereTextWasFound) {
    const struct {
        int kind;
        bool first, second;  // text in the ground
        int kept;
    } cases[] = {
        {kHalftone, false, true, 1},
        {kPicture, false, true, 2},
        {kPicture, false, false, 0},
        {kFrame, false, false, 2},
    };
    for (const auto& c : cases) {
        // Made before the nodes and anew for each case, so that no tree outlives its round.
        const test::Arena arena;
        SectionBlock* root = bm_sectionblock();
        SectionBlock* picture = new_ntsection(root);
        picture->kind = static_cast<uint16_t>(c.kind);
        ground_in(picture, c.first);
        SectionBlock* frame = new_ntsection(ground_in(picture, false));
        frame->kind = kFrame;
        ground_in(frame, c.second);
        // Both passes run over each kind, so the counts also show that neither touches what the
        // other is meant to leave.
        check_nt_of_hpic(root);
        check_nt_of_pic(root);
        EXPECT_EQ(count_section(picture->nt_head), c.kept) << c.kind;
    }
}

// Text in the mouth of an L overlaps its rectangle, not its ink.
TEST(OverlapMarks, PicturesCountByTheirInk) {
    // The upright of the L is columns 100 to 110, its foot rows 290 to 300. A line from 105 runs
    // into the upright, one from 150 stays clear, though both lie in the picture's rectangle.
    for (const bool on_ink : {false, true}) {
        Column column;
        column.nontext({100, 110, 100, 300}, kPicture);
        SectionBlock* picture = column.container->nt_head;
        fadd_block_into_section(test::block({100, 300, 290, 300}, kPicture), picture);
        compose_block(picture);
        const int16_t x0 = on_ink ? 105 : 150;
        SectionBlock* text = column.text({{x0, 250, 150, 160}, {150, 250, 180, 190}});
        column.text({{600, 700, 150, 160}});
        detect_overlap2(column.container);
        EXPECT_EQ(text->overlap, on_ink);
        // The mark goes to the single line that meets the ink. The second line starts at 150 in
        // both rounds and remains unmarked.
        EXPECT_EQ(text->line_head->slant, on_ink);
        EXPECT_EQ(text->line_tail->slant, 0);
        EXPECT_EQ(text->next->overlap, 0);
        EXPECT_EQ(picture->overlap, 1);  // its rectangle is what the reader of the list sees
    }
}

// The text's rectangle covers the picture, but none of its lines does. Cutting above and below the
// two short lines gives three sections of two lines each.
TEST(WrappedText, IsCutIntoClearRectangles) {
    Column column;
    column.nontext({300, 400, 130, 170}, kPicture);
    // Two full lines, two beside the picture, and two full ones again.
    SectionBlock* text = column.text({{100, 400, 100, 108},
                                      {100, 400, 115, 123},
                                      {100, 290, 135, 143},
                                      {100, 290, 155, 163},
                                      {100, 400, 180, 188},
                                      {100, 400, 195, 203}});
    // Set so that the check below can show that each new section takes over the flags of the one
    // it was cut from.
    text->sflags = kCaption;
    split_text_nonrect(column.container);
    ASSERT_EQ(column.texts(), 3);
    int lines = 0;
    for (const SectionBlock* s = column.container->text_head; s != nullptr; s = s->next) {
        EXPECT_EQ(count_nodes(s->line_head), 2);
        EXPECT_FALSE(area_interfere(*s, column.container->nt_head));
        EXPECT_EQ(s->sflags, kCaption);
        // Adds up the stored counts, while the check above walks the lists, so a count not brought
        // up to date after the cut shows here.
        lines += s->line_count;
    }
    EXPECT_EQ(lines, 6);
    // The section that was cut stays the last in the list, and the new ones stand before it.
    EXPECT_EQ(column.container->text_tail, text);
}

}  // namespace
}  // namespace nuv::layout
