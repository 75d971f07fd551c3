/*
 * Checks when join_table_columns turns columns standing beside one another into the rows of one
 * table and when it leaves them alone. entries supplies eight rows, 25 pixels apart and flush
 * right, which a test hands to a Column as one section. Joining works on the whole container, so
 * the page has to be complete before the call. The outcome is read from the number of text
 * sections left: 1 for a joined table, more where a paragraph, a second table or unrelated lists
 * must stay apart.
 */
#include <gtest/gtest.h>

#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

enum Kind { kDigits, kWords };

/// Eight entries of four to six letters below one another that end at `right`. In words, every
/// other letter is low.
std::vector<std::vector<Rect>> entries(int right, Kind kind, int down = 0) {
    std::vector<std::vector<Rect>> rows;
    for (int i = 0; i < 8; i++) {
        std::vector<Rect> row;
        for (int letter = 4 + i % 3; letter > 0; letter--) {
            // For right = 80 the last letter covers 74 to 80; a row of four starts at 50, a row of
            // six at 34. Digits are 10 pixels high, 100 to 109 in the first row, and low letters
            // start 3 lower.
            const int x = right - 8 * letter + 2, bottom = 109 + 25 * i + down;
            const int top = bottom - (kind == kWords && letter % 2 == 1 ? 6 : 9);
            row.push_back({static_cast<int16_t>(x), static_cast<int16_t>(x + 6),
                           static_cast<int16_t>(top), static_cast<int16_t>(bottom)});
        }
        rows.push_back(row);
    }
    return rows;
}

TEST(TableColumns, OfNumbersBecomeRows) {
    Column page;
    page.lines(entries(80, kDigits), kVertical);
    const SectionBlock* items = page.lines(entries(200, kWords));
    page.lines(entries(400, kDigits), kVertical);
    auto prices = entries(600, kDigits);
    prices[0] = {{620, 680, 100, 109}};        // a heading beside its column
    prices.push_back({{570, 600, 330, 339}});  // the sum
    page.lines(prices);
    page.text({{480, 540, 100, 109}});  // a heading that stands apart
    join_table_columns(page.container);
    ASSERT_EQ(page.texts(), 1);
    // Two of the columns came in as vertical text. The section of words is the one that remains;
    // it takes the direction of rows and reaches to the end of the heading at 680.
    EXPECT_EQ(items->dir, kHorizontal);
    EXPECT_EQ(items->x1, 680);
}

// In small type the digits of a time hang together. The train's number stands above,
// and one train ends half way.
TEST(TableColumns, OfTimesBecomeRows) {
    Column page;
    page.lines(entries(200, kWords));
    for (const int16_t x : {300, 400, 500}) {
        std::vector<Rect> times{{x, static_cast<int16_t>(x + 20), 75, 84}};
        for (int16_t y = 100; y < (x == 400 ? 175 : 300); y += 25)
            times.push_back({x, static_cast<int16_t>(x + 35), y, static_cast<int16_t>(y + 9)});
        page.text(times);
    }
    join_table_columns(page.container);
    EXPECT_EQ(page.texts(), 1);
}

// So do the letters of words, and many words are as even as digits.
TEST(TableColumns, OfShortWordsStandSideBySide) {
    Column page;
    for (const int16_t x : {100, 500}) {
        std::vector<Rect> words;
        for (int16_t y = 100; y < 300; y += 25)
            words.push_back({x, static_cast<int16_t>(x + (y % 50 == 0 ? 35 : 20)), y,
                             static_cast<int16_t>(y + 9)});
        page.text(words);
        page.lines(entries(x + 150, kDigits));
        page.lines(entries(x + 250, kDigits));
    }
    join_table_columns(page.container);
    // Each half is a table of its own, words with two columns of digits, so six sections become
    // two, not one.
    EXPECT_EQ(page.texts(), 2);
}

TEST(TableColumns, TakeCodesOfAnyLengthInFront) {
    Column page;
    auto codes = entries(80, kDigits);
    for (auto& code : codes) {
        // The front letter is the leftmost, and the shift brings it to 20: a row of four moves by
        // 30 and ends at 50, a row of six by 14 and ends at 66. left is worked out before the
        // loop, which moves the front letter too.
        const int left = code.front().x0 - 20;
        for (Rect& letter : code) {
            letter.x0 = static_cast<int16_t>(letter.x0 - left);
            letter.x1 = static_cast<int16_t>(letter.x1 - left);
        }
    }
    codes.erase(codes.begin());
    page.lines(codes);
    page.text({{20, 58, 100, 109}});  // their heading stands apart
    page.lines(entries(200, kWords));
    page.lines(entries(400, kDigits));
    page.lines(entries(600, kDigits));
    join_table_columns(page.container);
    EXPECT_EQ(page.texts(), 1);
}

TEST(TableColumns, TakeUnitsInFront) {
    Column page;
    std::vector<Rect> units;
    for (int16_t y = 100; y < 300; y += 25) {
        units.push_back({20, 26, y, static_cast<int16_t>(y + 9)});
        units.push_back({28, 34, static_cast<int16_t>(y + 3), static_cast<int16_t>(y + 9)});
    }
    page.text(units);
    page.lines(entries(200, kWords));
    page.lines(entries(400, kDigits));
    page.lines(entries(600, kDigits));
    join_table_columns(page.container);
    EXPECT_EQ(page.texts(), 1);
}

TEST(TableColumns, LeaveParagraphsBesideThem) {
    const struct {
        const char* what;
        int16_t x, y;
    } cases[] = {
        {"in front, beside the last row", 20, 275},
        {"behind, beside the first row", 620, 50},
    };
    for (const auto& c : cases) {
        Column page;
        page.lines(entries(300, kWords));
        page.lines(entries(400, kDigits));
        page.lines(entries(600, kDigits));
        std::vector<Rect> lines;
        // One of the three lines is level with the table: the first at 275, its last row, or the
        // last at 100, its first row.
        for (int y = c.y; y < c.y + 75; y += 25)
            lines.push_back({c.x, static_cast<int16_t>(c.x + 150), static_cast<int16_t>(y),
                             static_cast<int16_t>(y + 9)});
        page.text(lines);
        join_table_columns(page.container);
        EXPECT_EQ(page.texts(), 2) << c.what;
    }
}

TEST(TableColumns, OtherTextKeepsItsColumns) {
    // The last two cases have the columns of a table, words and two of digits, and spoil one
    // thing. Moving down by 12 puts the first digits at 112 to 121, between rows that end at 109
    // and start at 125; the rule at 300 parts the words from the digits.
    const struct {
        const char* what;
        Kind first, second, third;
        int down;
        bool rule;
    } cases[] = {
        {"lists of words", kWords, kWords, kWords, 0, false},
        {"page numbers", kWords, kDigits, kWords, 0, false},
        {"figures alone", kDigits, kDigits, kDigits, 0, false},
        {"not level", kWords, kDigits, kDigits, 12, false},
        {"ruled", kWords, kDigits, kDigits, 0, true},
    };
    for (const auto& c : cases) {
        Column page;
        page.lines(entries(200, c.first));
        page.lines(entries(400, c.second, c.down));
        page.lines(entries(600, c.third, c.down));
        if (c.rule) page.nontext({300, 301, 90, 310}, kVerticalRule);
        join_table_columns(page.container);
        EXPECT_EQ(page.texts(), 3) << c.what;
    }
}

}  // namespace
}  // namespace nuv::layout
