// Titles and candidates: what joins them, and what they join. An inch is 100 map pixels, a
// character 10.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/titles/titles.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

// Places titles, candidates, pictures and text a few pixels apart and checks which of them one
// joining step brings together. Each test fills a Column, calls a single function on its container
// and then counts the sections left in the lists. pieces() counts what a section holds, which
// shows that a joined neighbour was really taken over and not dropped. Many cases come in pairs
// that differ in one distance, size or kind, so that they enclose the limit at which the answer
// changes.
int nontexts(const Column& column) {
    return count_section(column.container->nt_head);
}
// Counts through the callback of for_each_piece, so the tests need not know how a section stores
// its pieces.
int pieces(const SectionBlock* section) {
    int count = 0;
    for_each_piece(section, [&](const RectBlock*) { count++; });
    return count;
}

// The first piece is 30 wide and 30 high and stands at (100, 100).
TEST(Titles, JoinPiecesOfOneLine) {
    struct Case {
        const char* name;
        int first, first_dir;
        Rect rect;
        int second, second_dir, joined, dir;
    };
    // From 129 to 158 is 29 and joins; 30 is too far for pieces of this size. A piece 18 high does
    // not go with one of 30. The same place below the first piece joins when both have direction
    // 2, and not when both have 0.
    const Case cases[] = {
        {"in a row", kTitle, 0, {158, 187, 100, 129}, kTitle, 0, 1, 0},
        {"too far", kTitle, 0, {159, 188, 100, 129}, kTitle, 0, 0, 0},
        {"much smaller", kTitle, 0, {140, 160, 100, 117}, kTitle, 0, 0, 0},
        {"in a column", kTitle, 2, {100, 129, 140, 169}, kCandidate, 2, 1, 1},
        {"below a row", kTitle, 0, {100, 129, 140, 169}, kTitle, 0, 0, 0},
        {"other direction", kTitle, 0, {140, 169, 100, 129}, kTitle, 1, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext({100, 129, 100, 129}, c.first);
        column.nontext(c.rect, c.second);
        // Both pointers are taken before the call; afterwards the second section may have gone
        // into the first, so just the first is read.
        SectionBlock *first = column.container->nt_head, *second = first->next;
        first->dir = static_cast<uint8_t>(c.first_dir);
        second->dir = static_cast<uint8_t>(c.second_dir);
        combine_text_title(column.container);
        EXPECT_EQ(nontexts(column), 2 - c.joined);
        if (!c.joined) continue;
        EXPECT_EQ(first->kind, kTitle);
        EXPECT_EQ(first->dir, c.dir);
        EXPECT_EQ(pieces(first), 2);
        // In a row the end moves to 187; in a column the second piece ends at 129 like the first,
        // and x1 stays.
        EXPECT_EQ(first->x1, std::max<int>(129, c.rect.x1));
    }
}

TEST(Titles, CandidatesMaySpreadOut) {
    // The plus turns the enumerator into an int, as the list needs one type for both values.
    for (const int between : {0, +kPicture}) {
        Column column;
        column.nontext({100, 115, 100, 115}, kCandidate);
        // The gap of 25 is wider than the candidates, which measure 16, yet they join as long as
        // nothing stands in it.
        column.nontext({140, 155, 100, 115}, kCandidate);
        if (between) column.nontext({120, 130, 105, 110}, between);
        combine_text_title(column.container);
        EXPECT_EQ(nontexts(column), between ? 3 : 1);
    }
}

// Where tables are sought, too. A lone letter has no direction.
TEST(Titles, TakeTheirThinLettersButNoSpecks) {
    for (const bool letter : {true, false}) {
        Column column;
        settings.spm_flag = kTableStages1;
        column.nontext({100, 200, 100, 120}, kTitle);
        // Both marks are 3 wide and start 10 behind the title; the letter is 17 high and the speck
        // 3. The int16_t braces are needed because a plain int chosen at run time would be a
        // narrowing conversion in this list.
        column.text({{210, 212, letter ? int16_t{102} : int16_t{116}, 118}}, kUndecided);
        combine_text_title(column.container);
        EXPECT_EQ(column.texts(), letter ? 0 : 1);
    }
}

TEST(Titles, TakeSmallTextBesideThem) {
    struct Case {
        const char* name;
        std::vector<Rect> lines;
        int texts;
    };
    // The title ends at x 200 and y 120. A word 10 behind it joins and one 40 behind does not; two
    // lines form a paragraph and stay, even at a distance of 10. The line below stays although it
    // is just 5 away.
    const Case cases[] = {
        {"the last word", {{210, 240, 102, 118}}, 0},
        {"far away", {{240, 270, 102, 118}}, 1},
        {"inside", {{150, 170, 105, 110}}, 0},
        {"a paragraph", {{210, 440, 100, 108}, {210, 440, 111, 119}}, 1},
        {"the line below", {{100, 200, 125, 135}}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.nontext({100, 200, 100, 120}, kTitle);
        column.text(c.lines);
        combine_text_title(column.container);
        EXPECT_EQ(column.texts(), c.texts);
        // The title holds its own piece and the text if that was taken, so texts left and pieces
        // held add up to 2.
        EXPECT_EQ(pieces(column.container->nt_head), 2 - c.texts);
    }
}

TEST(Titles, ReturnToTextThatRunsAlong) {
    // The text starts 2 below the title. Running on to 300, past the title's end at 200, it draws
    // the title back into the text list; ending at 150 it does not.
    for (const int16_t x1 : {300, 150}) {
        Column column;
        column.nontext({100, 200, 100, 120}, kTitle);
        column.container->nt_head->dir = kHorizontal;
        column.text({{100, x1, 122, 132}});
        transform_title_to_text(column.container);
        EXPECT_EQ(column.texts(), x1 == 300 ? 2 : 1);
        EXPECT_EQ(column.container->text_tail->kind, kText);
    }
}

// A picture above a title's line end, and what may keep them apart.
TEST(LastTitles, TakeTheRestOfTheirLine) {
    struct Case {
        const char* name;
        Rect rect, between;
        int joined;
    };
    // A spot far from the title, so that the extra picture can always be added without standing in
    // the way.
    const Rect none = {700, 710, 700, 710};
    // The title covers 100..200 by 100..119. A gap of 25 is bridged and one of 40 is not, and a
    // part reaching 7 below the title is refused. A picture in the gap blocks the join just when
    // it shares the title's rows.
    const Case cases[] = {
        {"behind a gap", {225, 250, 100, 119}, none, 1},
        {"too far", {240, 260, 100, 119}, none, 0},
        {"sticks out", {225, 250, 100, 126}, none, 0},
        {"something between", {225, 250, 100, 119}, {208, 215, 105, 110}, 0},
        {"something below", {225, 250, 100, 119}, {208, 215, 125, 130}, 1},
    };
    // What follows the title is tried as text and as picture, and the outcome has to be the same.
    for (const int kind : {+kText, +kPicture})
        for (const Case& c : cases) {
            SCOPED_TRACE(c.name);
            Column column;
            SectionBlock* title = column.text({{100, 200, 100, 119}});
            // The title stays in the text list and merely changes its kind.
            title->kind = kTitle;
            if (kind == kText)
                column.text({c.rect});
            else
                column.nontext(c.rect, kind);
            column.nontext(c.between, kPicture);
            EXPECT_EQ(final_combine_ltitle(column.container), c.joined);
            EXPECT_EQ(pieces(title), 1 + c.joined);
            EXPECT_EQ(title->x1, c.joined ? 250 : 200);
            EXPECT_EQ(title->kind, kTitle);
        }
}

// Only the part that stands in line joins; no other part of the group may be lost.
TEST(LastTitles, LeaveTheRestOfAGroup) {
    Column column;
    SectionBlock* title = column.text({{100, 200, 100, 119}});
    title->kind = kTitle;
    column.nontext({210, 225, 100, 119}, kPicture);
    SectionBlock* picture = column.container->nt_head;
    const auto join = [&](Rect rect, GroupRole role) {
        SectionBlock* text = column.text({rect});
        // The section is taken off the container's list before it goes into the group, so that it
        // never stands in two lists.
        remove_section(column.container->texts(), text);
        join_group(column.container, picture, text, role);
        // Joining can put a new group at the head of the list, so the head is read again before
        // the next join.
        picture = column.container->nt_head;
    };
    join({227, 230, 100, 104}, GroupRole::kMember);
    join({227, 230, 110, 114}, GroupRole::kCaptionText);
    // Set by hand, so that the last check can tell that text set free from the group is no longer
    // marked as a caption.
    column.container->nt_head->text_head->sflags |= kCaption;

    EXPECT_EQ(final_combine_ltitle(column.container), 1);
    // Its own line and the picture. The member stays behind as a non-text section of one block,
    // and the caption text returns to the text list beside the title.
    EXPECT_EQ(pieces(title), 2);
    ASSERT_EQ(nontexts(column), 1);
    EXPECT_EQ(count_block(column.container->nt_head->block_head), 1);
    ASSERT_EQ(column.texts(), 2);
    EXPECT_EQ(column.container->text_tail->sflags & kCaption, 0);
}

TEST(Candidates, JoinTheTextTheySitOn) {
    Column column;
    SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 250, 115, 125}});
    // Follows the short second line by 5 and still lies within the text's box, which reaches to
    // 300 because of the first line.
    column.nontext({255, 264, 116, 125}, kCandidate);
    column.nontext({270, 280, 116, 124}, kPicture);  // on the same line
    column.nontext({270, 290, 121, 150}, kPicture);  // reaches below it
    combine_regtest_and_text(column.container);
    // Two lines, the candidate and the picture on its line. The other picture goes down to 150, 25
    // below the text, and is the one left.
    EXPECT_EQ(pieces(text), 4);
    EXPECT_EQ(nontexts(column), 1);
}

TEST(Candidates, MayBeTheLastCharacterOfTheLongestLine) {
    // The first line makes the text's right edge, so both candidates stand outside the box: one 3
    // behind it joins, one 20 behind does not.
    for (const int16_t x : {303, 320}) {
        Column column;
        SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 250, 115, 125}});
        column.nontext({x, static_cast<int16_t>(x + 9), 101, 110}, kCandidate);
        combine_regtest_and_text(column.container);
        EXPECT_EQ(pieces(text), x == 303 ? 3 : 2);
    }
}

TEST(Candidates, MakeTitlesWithSmallNeighbours) {
    struct Case {
        int16_t size;
        Rect other;
        int kind;
    };
    // The first candidate covers 100 to 114 both ways. A neighbour within its rows or its columns
    // makes a title with it; one that ends 2 rows lower, at 116, does not, nor one 22 wide instead
    // of 16. With a candidate of 21 even the small neighbour is refused.
    const Case cases[] = {{15, {120, 135, 101, 114}, kTitle},
                          {15, {120, 135, 101, 116}, kCandidate},
                          {15, {102, 113, 120, 135}, kTitle},
                          {15, {120, 141, 101, 114}, kCandidate},
                          {21, {125, 140, 101, 114}, kCandidate}};
    for (const Case& c : cases) {
        Column column;
        const int16_t last = static_cast<int16_t>(99 + c.size);
        column.nontext({100, last, 100, last}, kCandidate);
        column.nontext(c.other, kPicture);
        combine_regtest_and_pic(column.container);
        EXPECT_EQ(column.container->nt_head->kind, c.kind);
        EXPECT_EQ(nontexts(column), c.kind == kTitle ? 1 : 2);
    }
}

TEST(NontextJoining, SmallPicturesOnTextBelongToIt) {
    struct Case {
        Rect rect;
        int kind, joined;
    };
    // The lines are 11 high. A picture as high as a line belongs to the text; one of 21 by 21
    // stays a picture, while noise of the same box is taken in.
    for (const Case& c :
         {Case{{120, 135, 100, 110}, kPicture, 1}, Case{{120, 140, 100, 120}, kPicture, 0},
          Case{{120, 140, 100, 120}, kNoise, 1}}) {
        Column column;
        SectionBlock* text = column.text({{100, 300, 100, 110}, {100, 300, 115, 125}});
        column.nontext(c.rect, c.kind);
        combine_nontextsection(column.container);
        EXPECT_EQ(nontexts(column), 1 - c.joined);
        EXPECT_EQ(pieces(text), 2 + c.joined);
    }
}

TEST(NontextJoining, PicturesTakeWhatTheyCover) {
    struct Case {
        const char* name;
        Rect rect;
        int kind, sections;
    };
    // The picture ends at 200. The title that runs on to 280 stays out. The first candidate has 11
    // of its 20 columns inside and is taken, the second has just a corner of 9 by 9 inside.
    const Case cases[] = {{"title inside", {120, 180, 120, 125}, kTitle, 1},
                          {"title over the edge", {150, 280, 120, 125}, kTitle, 2},
                          {"candidate mostly inside", {190, 209, 120, 139}, kCandidate, 1},
                          {"candidate beside", {192, 211, 192, 211}, kCandidate, 2}};
    for (const Case& c : cases)
        for (const bool picture_first : {true, false}) {
            SCOPED_TRACE(c.name);
            Column column;
            const Rect picture = {100, 200, 100, 200};
            if (picture_first) column.nontext(picture, kHalftone);
            column.nontext(c.rect, c.kind);
            if (!picture_first) column.nontext(picture, kHalftone);
            combine_nontextsection(column.container);
            ASSERT_EQ(nontexts(column), c.sections);
            if (c.sections == 2) continue;
            const SectionBlock* group = column.container->nt_head;
            EXPECT_EQ(group->kind, kHalftone);
            EXPECT_EQ(count_section(group->nt_head), 2);
            // The picture is the last member in both orders, and the group takes its kind.
            EXPECT_EQ(group->nt_tail->kind, kHalftone);
        }
}

// Each group of letters is a heading of its own only where it heads a column.
TEST(LevelHeadings, PartOverTheirColumns) {
    // The columns leave a gutter from 211 to 224, which the wide text fills.
    const std::vector<Rect> left = {{100, 210, 130, 140}, {100, 210, 145, 155}},
                            right = {{225, 335, 130, 140}, {225, 335, 145, 155}},
                            higher = {{225, 335, 125, 135}, {225, 335, 145, 155}},
                            wide = {{100, 335, 130, 140}, {100, 335, 145, 155}};
    // The gap inside the first heading is 5 columns and the one before the second is 19, and the
    // second starts at 225 exactly like the right column.
    const std::vector<Rect> two = {
        {100, 150, 100, 119}, {156, 205, 100, 119}, {225, 300, 100, 119}};
    struct Case {
        const char* name;
        std::vector<Rect> letters;
        std::vector<std::vector<Rect>> below;
        int titles;
    };
    // A title is parted when its wide gap lies over the gutter and both sides head a column of
    // several lines. It stays whole if another gap is as wide, if it starts at 160 inside the left
    // column, or if a letter from 170 to 240 bridges the gutter.
    const Case cases[] = {
        {"two headings", two, {left, right}, 2},
        {"one text below", two, {wide}, 1},
        {"single lines below", two, {{left[0]}, {right[0]}}, 1},
        {"wide spaces", {{100, 140, 100, 119}, {160, 205, 100, 119}, two[2]}, {left, right}, 1},
        {"in the middle", {{160, 205, 100, 119}, {225, 270, 100, 119}}, {left, right}, 1},
        {"over the gutter", {{100, 150, 100, 119}, {170, 240, 100, 119}}, {left, right}, 1},
        {"no gutter", {{100, 100, 100, 119}, {100, 460, 100, 119}}, {higher, left}, 1},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        // Puts the letters into one line as separate blocks, so that there are gaps to part it at.
        SectionBlock* title = column.lines({c.letters});
        title->kind = kTitle;
        for (const std::vector<Rect>& text : c.below)
            column.text(text);
        part_level_headings(column.container);
        // Titles and columns share the text list, so a parted title adds one to the count.
        EXPECT_EQ(column.texts(), c.titles + static_cast<int>(c.below.size()));
        EXPECT_EQ(title->kind, kTitle);
        if (c.titles == 1) continue;
        // The old section keeps the left heading, which now ends at 205, and the new one comes
        // right after it in the list and starts at 225.
        EXPECT_EQ(title->x1, 205);
        EXPECT_EQ(title->next->kind, kTitle);
        EXPECT_EQ(title->next->x0, 225);
    }
}

}  // namespace
}  // namespace nuv::layout
