// Pictures that become one, and the text in their groups.
#include "layout/sections/pictures/pictures.h"

#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

TEST(PictureGroups, OverlappingPicturesBecomeOne) {
    struct Case {
        const char* name;
        int first_kind, second_kind;
        Rect second;
        bool text_between;
        int sections;
    };
    // The first picture ends at column 200, so touching shares columns 190 to 200 with it, while
    // apart leaves columns 201 to 209 free.
    const Rect touching = {190, 300, 150, 250}, apart = {210, 300, 150, 250};
    const Case cases[] = {
        {"halftones", kHalftone, kHalftone, touching, false, 1},
        {"a halftone and noise", kHalftone, kNoise, touching, false, 1},
        {"text over both, but the ink meets", kHalftone, kHalftone, touching, true, 1},
        {"apart", kHalftone, kHalftone, apart, false, 2},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext({100, 200, 100, 200}, c.first_kind);
        column.nontext(c.second, c.second_kind);
        if (c.text_between) column.text({{150, 250, 160, 170}});
        final_piccombine(column.container);
        EXPECT_EQ(count_section(column.container->nt_head), c.sections);
        // Two sections that stay apart have no common group whose members could be checked.
        if (c.sections != 1) continue;
        // The one section left is a group that keeps both pictures as members, and its box has
        // grown to the right edge of the second.
        EXPECT_EQ(count_section(column.container->nt_head->nt_head), 2);
        EXPECT_EQ(column.container->nt_head->x1, c.second.x1);
        EXPECT_EQ(column.container->nt_head->nt_tail->kind, kHalftone);
    }
}

// Two frames of dots whose rectangles overlap, text in the corner that both leave free.
TEST(PictureGroups, TextKeepsPicturesApart) {
    Column column;
    // The block is kept because its runs are changed below, after the picture is already in the
    // column.
    RectBlock* first = column.nontext({100, 200, 100, 200}, kPicture);
    column.nontext({190, 300, 150, 250}, kPicture);
    // A row is found by its distance from the top of the block, and run ends are page columns.
    // From row 145 on, the ink stops at 150, so it no longer meets the second picture, although
    // the boxes still share columns 190 to 200. The text at 155 to 185 stands in the space that
    // this frees.
    for (int y = 145; y <= 200; y++)  // the lower part of the first reaches only half as far
        first->runs[y - 100]->pairs()[0].end = 150;
    column.text({{155, 185, 160, 170}});
    final_piccombine(column.container);
    EXPECT_EQ(count_section(column.container->nt_head), 2);
}

TEST(PictureGroups, LoneBlocksAreUndecidedAgainAndTinyNoiseGoes) {
    Column column;
    column.nontext({100, 200, 100, 200}, kPicture);
    // The picture is the only section so far, so nt_head is the one that gets the tag.
    column.container->nt_head->tags = kLoneBlock;
    column.nontext({300, 309, 100, 109}, kNoise);
    // One column wider than the noise before it, 11 by 10 pixels against 10 by 10, and that is
    // enough to be kept.
    column.nontext({400, 410, 100, 109}, kNoise);
    final_piccombine(column.container);
    ASSERT_EQ(count_section(column.container->nt_head), 2);
    EXPECT_EQ(column.container->nt_head->kind, kCandidate);
    EXPECT_EQ(column.container->nt_tail->x0, 400);
}

// The picture stands in the list between the two, so the first rule moves it into a new group.
TEST(PictureGroups, EveryRuleWithTextJoins) {
    Column column;
    const auto rule = [&](int y) {
        RectBlock* b = column.nontext(
            {90, 210, static_cast<int16_t>(y), static_cast<int16_t>(y + 2)}, kHorizontalRule);
        // A block with the rule's own box as its part makes it a rule with text on it.
        append_node(b->texts(), test::block(*b, kText));
    };
    rule(120);
    column.nontext({100, 200, 100, 200}, kPicture);
    rule(150);
    final_piccombine(column.container);
    ASSERT_EQ(count_section(column.container->nt_head), 1);
    // Both rules cross the picture, which covers rows 100 to 200. All three must end up as direct
    // members of one group, with no group inside another.
    EXPECT_EQ(count_section(column.container->nt_head->nt_head), 3);
}

TEST(GroupText, SmallLonePiecesArePartsOfThePicture) {
    struct Case {
        const char* name;
        std::vector<Rect> texts;
        // How many of the texts are still text afterwards; the others become parts of the picture.
        int stay;
    };
    // The speck and the first letter are the same box. What saves the letter is its neighbour
    // three free columns further on. The label lies wholly within the picture, while the paragraph
    // runs out of it to the right and below.
    const Case cases[] = {
        {"speck beside the picture", {{250, 258, 100, 108}}, 0},
        {"letters of one label", {{250, 258, 100, 108}, {262, 270, 100, 108}}, 2},
        {"label on the ink", {{150, 190, 150, 160}}, 0},
        {"paragraph on the ink", {{150, 290, 150, 260}}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext({100, 200, 100, 200}, kPicture);
        SectionBlock* group = column.container->nt_head;
        for (const Rect& rect : c.texts) {
            SectionBlock* text = column.text({rect});
            // Sections are chained through their own next link, so the text has to leave the
            // column's list before it can enter the group's.
            remove_section(column.container->texts(), text);
            // The first call starts from the bare picture and returns the group that now holds it;
            // later texts must be joined to that result.
            group = join_group(column.container, group, text, GroupRole::kCaptionText);
        }
        detect_text_in_dummy(column.container);
        EXPECT_EQ(count_section(group->text_head), c.stay);
        // The picture and each text that didn't stay: 1 + 1 - 0 = 2 for the speck, 1 + 2 - 2 = 1
        // for the two letters.
        EXPECT_EQ(count_section(group->nt_head), 1 + static_cast<int>(c.texts.size()) - c.stay);
    }
}

// In small type each word is one piece on the map.
TEST(GroupText, ShortCaptionInSmallTypeStaysText) {
    struct Case {
        const char* name;
        std::vector<Rect> pieces;
        int tags;
        int stay;
    };
    // Three pieces 7 rows high, 25, 13 and 22 columns wide, with three free columns between them,
    // just below the picture.
    const std::vector<Rect> words = {
        {110, 134, 205, 211}, {138, 150, 205, 211}, {154, 175, 205, 211}};
    const Case cases[] = {
        {"three words", words, 0, 1},
        {"three pieces that don't read as text", words, kPoorText, 0},
        {"two strokes", {{110, 140, 205, 211}, {145, 175, 205, 211}}, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext({100, 200, 100, 200}, kHalftone);
        SectionBlock* text = column.lines({c.pieces});
        // Every case is marked as a caption, so the outcome depends only on the pieces and the
        // tags: the same words stay without a tag and go with kPoorText, and two strokes of equal
        // width go without one.
        text->sflags |= kCaption;
        text->tags = static_cast<uint8_t>(c.tags);
        remove_section(column.container->texts(), text);
        SectionBlock* group =
            join_group(column.container, column.container->nt_head, text, GroupRole::kCaptionText);
        detect_text_in_dummy(column.container);
        EXPECT_EQ(count_section(group->text_head), c.stay);
    }
}

}  // namespace
}  // namespace nuv::layout
