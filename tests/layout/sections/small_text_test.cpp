// Small text beside pictures and far from them. An inch is 100 map pixels, a character 10.
#include <gtest/gtest.h>

#include "layout/sections/edit/edit.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

/// Nine pieces below one another.
std::vector<Rect> column_of(bool digits) {
    std::vector<Rect> pieces;
    // Digits have equal tops, 20 rows apart. Crumbs start i % 4 rows later at the same bottom, so
    // their heights run 9, 8, 7, 6 and over again; evenness is what tells the two columns apart.
    for (int16_t i = 0; i < 9; i++) {
        const int16_t y = 100 + 20 * i;
        pieces.push_back({10, 14, digits ? y : int16_t(y + i % 4), int16_t(y + 8)});
    }
    return pieces;
}

TEST(SmallText, IsJudgedBySize) {
    struct Case {
        const char* name;
        std::vector<Rect> pieces;
        int texts, nontexts;
    };
    // Height parts digits from crumbs: pieces 8 rows high (700 to 707) stay text, pieces 4 rows
    // high become noise. The speck of 2 by 2 ends up in neither list.
    const Case cases[] = {
        {"a page number", {{400, 405, 700, 709}}, 1, 0},
        {"one of several digits", {{400, 404, 700, 707}, {409, 413, 700, 707}}, 1, 0},
        {"crumbs", {{400, 405, 700, 703}, {409, 414, 700, 703}}, 0, 1},
        {"the numbers of a list", column_of(true), 1, 0},
        {"a streak of crumbs", column_of(false), 0, 1},
        {"a word whose letters touch", {{400, 435, 700, 708}}, 1, 0},
        {"a word", {{400, 439, 700, 709}}, 1, 0},
        {"a speck", {{400, 401, 700, 701}}, 0, 0},
        {"a streak", {{10, 14, 100, 300}}, 0, 1}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        column.lines({c.pieces});
        // This text has to survive in each case, hence the 1 in the count below.
        column.text({{100, 300, 100, 110}, {100, 300, 115, 125}});
        handle_small_text(column.container);
        EXPECT_EQ(column.texts(), 1 + c.texts);
        ASSERT_EQ(count_section(column.container->nt_head), c.nontexts);
        if (c.nontexts == 0) continue;
        EXPECT_EQ(column.container->nt_head->kind, kNoise);
    }
}

// Its strokes tell a short word whose letters touch from a dash.
TEST(SmallText, AShortWordIsNoDash) {
    for (const bool strokes : {true, false}) {
        Column column;
        const SectionBlock* word = column.text({{400, 429, 700, 705}});
        const RectBlock* piece = word->line_head->first_block;
        // Rows 700 to 704 become two uprights of 3 pixels, 400 to 402 and 427 to 429. The
        // rectangle is the same in both passes, so the runs alone decide.
        for (int row = 0; strokes && row < 5; row++) {
            piece->runs[row] = new_row(2);
            piece->runs[row]->pairs()[0] = {400, 402};
            piece->runs[row]->pairs()[1] = {427, 429};
        }
        handle_small_text(column.container);
        EXPECT_EQ(column.texts(), strokes);
    }
}

TEST(SmallText, ASlideKeepsItsPageNumber) {
    struct Case {
        const char* name;
        std::vector<Rect> pieces;
        bool strokes;
        int texts;
    };
    const Case cases[] = {{"two digits", {{400, 405, 700, 707}, {409, 414, 700, 707}}, false, 1},
                          {"two that touch", {{400, 412, 700, 707}}, true, 1},
                          {"a crumb", {{400, 412, 700, 707}}, false, 0}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Column column;
        // With a character of 24, digits 8 rows high are a third of it. The sizes have to be in
        // place before handle_small_text runs. The last two cases share one rectangle; the
        // uprights make the difference.
        settings.C_SIZE = 24;
        settings.C_SIZE15 = 36;
        const SectionBlock* number = column.lines({c.pieces});
        const RectBlock* piece = number->line_head->first_block;
        for (int row = 0; c.strokes && row < piece->height; row++) {
            piece->runs[row] = new_row(2);
            piece->runs[row]->pairs()[0] = {400, 402};
            piece->runs[row]->pairs()[1] = {410, 412};
        }
        handle_small_text(column.container);
        EXPECT_EQ(column.texts(), c.texts);
    }
}

TEST(SmallText, PartsOfALineJoin) {
    for (const int16_t x : {205, 230}) {
        Column column;
        copy_rect_erect({0, 799, 0, 799}, *column.container);
        // The second part starts 5 or 30 pixels after this one ends at 200. At half a character
        // they join, at three they stay two.
        column.text({{100, 200, 100, 110}});
        column.text({{x, 300, 100, 110}});
        handle_small_text(column.container);
        EXPECT_EQ(column.texts(), x == 205 ? 1 : 2);
    }
}

// The picture moves into a group while the small titles are looked at; those behind it count too.
TEST(SmallText, GoesToThePictureBeside) {
    // One small title stands before the picture in the list and one behind it, both 5 rows below
    // its end at 200 and within its width. The group holds all three and reaches down to 212; the
    // far title at 400 stays outside and turns into noise.
    Column column;
    column.nontext({110, 117, 205, 212}, kCandidate);
    column.nontext({100, 200, 100, 200}, kPicture);
    column.nontext({130, 137, 205, 212}, kCandidate);
    column.nontext({400, 407, 205, 212}, kCandidate);  // beside nothing
    handle_small_text(column.container);
    ASSERT_EQ(count_section(column.container->nt_head), 2);
    const SectionBlock* group = column.container->nt_head;
    EXPECT_EQ(count_section(group->nt_head), 3);
    EXPECT_EQ(group->y1, 212);
    EXPECT_EQ(group->next->kind, kNoise);
}

}  // namespace
}  // namespace nuv::layout
