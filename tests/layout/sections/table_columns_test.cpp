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
    EXPECT_EQ(items->dir, kHorizontal);
    EXPECT_EQ(items->x1, 680);
}

// In small type the digits of a time hang together.
TEST(TableColumns, OfTimesBecomeRows) {
    Column page;
    page.lines(entries(200, kWords));
    for (const int16_t x : {300, 400}) {
        std::vector<Rect> times;
        for (int16_t y = 100; y < 300; y += 25)
            times.push_back({x, static_cast<int16_t>(x + 35), y, static_cast<int16_t>(y + 9)});
        page.text(times);
    }
    join_table_columns(page.container);
    EXPECT_EQ(page.texts(), 1);
}

TEST(TableColumns, OtherTextKeepsItsColumns) {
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
