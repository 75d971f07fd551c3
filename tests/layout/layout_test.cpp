/*
 * Runs the whole layout analysis through its two entry points, on drawn pages, and reads back the
 * block list it writes. One helper passes the memory size with the call; the last test sets it
 * beforehand through KZ_BSinit(). Besides results, the tests pin the limits on resolution, page
 * size, area, memory and list capacity, mostly with a value just inside and one just outside.
 */
#include "layout/layout.h"

#include <gtest/gtest.h>

#include "common/daof.h"
#include "layout/drawn_page.h"
#include "layout/page_layout.h"

namespace nuv {
namespace {

constexpr size_t kWork = 8 << 20;

int run(layout::test::DrawnPage& page, std::vector<uint8_t>& list, const AreaRect* area = nullptr,
        size_t work_size = kWork) {
    return nuvBS_exec(page.image(), area, list.data(), static_cast<uint32_t>(list.size()),
                      work_size, 0);
}

TEST(Layout, BlankPageIsOneEmptyBlock) {
    layout::test::DrawnPage page(900, 700, 300);
    std::vector<uint8_t> list(64);
    ASSERT_EQ(run(page, list), 0);
    // The list has exactly the 64 bytes that a single empty block takes. With 63 the call is
    // refused, as a later test shows.
    EXPECT_EQ(daof_used(list.data()), 64u);
    EXPECT_EQ(daof_entry_count(list.data()), 1);
    EXPECT_EQ(get_u16(list.data() + 6), 900);
    EXPECT_EQ(get_u16(list.data() + 8), 700);
    EXPECT_EQ(get_u16(list.data() + 10), 300);
    const uint8_t* entry = daof_entry(list.data(), 0);
    EXPECT_EQ(get_u16(entry + 6), 900);
    EXPECT_EQ(get_u16(entry + 8), 700);
    EXPECT_EQ(get_u16(entry + 12), 0);
}

/// Two side strokes and a bar between them.
void draw_h(layout::test::DrawnPage& page, int x0, int y0, int x1, int y1) {
    // A stroke is a seventh of the height but at least two pixels: 69 rows give 9, while 11 rows
    // would give 1 and get 2.
    const int stroke = std::max(2, (y1 - y0 + 1) / 7), middle = (y0 + y1) / 2;
    page.fill(x0, y0, x0 + stroke - 1, y1);
    page.fill(x1 - stroke + 1, y0, x1, y1);
    page.fill(x0, middle, x1, middle + stroke - 1);
}

// A large letter, little ones that shrink, and a dot. While they are sorted out, blocks go back to
// the page in another order than they left it.
TEST(Layout, BlocksGivenBackOutOfOrder) {
    layout::test::DrawnPage page(400, 300, 100), turned(300, 400, 100);
    draw_h(page, 60, 60, 97, 128);
    draw_h(page, 111, 105, 126, 122);
    draw_h(page, 132, 104, 149, 117);
    draw_h(page, 152, 105, 159, 119);
    draw_h(page, 169, 109, 175, 119);
    page.fill(170, 101, 177, 105);
    // Swaps x and y, so the row of letters becomes a column and the same shapes are sorted out in
    // the other direction.
    for (int y = 0; y < page.height; y++)
        for (int x = 0; x < page.width; x++)
            if (page.get(x, y)) turned.set(y, x);
    std::vector<uint8_t> list(1 << 16);
    for (layout::test::DrawnPage* p : {&page, &turned}) {
        ASSERT_EQ(run(*p, list), 0);
        EXPECT_GT(daof_entry_count(list.data()), 0);
    }
}

TEST(Layout, RefusesWhatItCannotAnalyse) {
    const auto result = [](int width, int height, int dpi, AreaRect area = {},
                           size_t memory = kWork, size_t capacity = 4096) {
        layout::test::DrawnPage page(width, height, dpi);
        std::vector<uint8_t> list(capacity);
        // An area of width 0, the default, stands for none and is passed as null.
        return run(page, list, area.width ? &area : nullptr, memory);
    };
    for (const int dpi : {75, 600})
        EXPECT_EQ(result(100, 100, dpi), 0) << dpi;
    for (const int dpi : {74, 601})
        EXPECT_EQ(result(100, 100, dpi), -1) << dpi;
    EXPECT_EQ(result(9, 1, 300), 0);
    EXPECT_EQ(result(8, 100, 300), -1);
    EXPECT_EQ(result(100, 0, 300), -1);
    EXPECT_EQ(result(100, 10201, 300), -1);
    // Areas are x, y, width, height. 1 + 99 just reaches the page's width of 100, and 1 + 100 goes
    // past it.
    EXPECT_EQ(result(100, 100, 300, {1, 0, 99, 100}), 0);
    EXPECT_EQ(result(100, 100, 300, {1, 0, 100, 100}), -1);
    // 5 + 0x7FFFFFFF doesn't fit a signed 32-bit integer, so a sum that wrapped around would seem
    // to lie within the page.
    EXPECT_EQ(result(100, 100, 300, {5, 5, 0x7FFFFFFF, 10}), -1);
    EXPECT_EQ(result(100, 100, 300, {}, 16 << 16), 0);
    EXPECT_EQ(result(100, 100, 300, {}, 15 << 16), -1);
    EXPECT_EQ(result(100, 100, 300, {}, kWork, 63), -1);
    // A map of 2550 x 1650 pixels takes more than the smallest work memory.
    EXPECT_EQ(result(5100, 3300, 200, {}, 16 << 16), -1);
    EXPECT_EQ(result(5100, 3300, 200), 0);
}

// A4 at 300 dpi, stored as 96: the engine takes each pixel by itself.
TEST(Layout, APageGetsTheMemoryItNeedsUnlessTheHostLimitsIt) {
    layout::test::DrawnPage page(2480, 3508, 96);
    std::vector<uint8_t> list(4096);
    const auto analyse = [&](int32_t units) {
        // The memory limit isn't an argument of the call below, so it has to be set first. The map
        // of this page has 2480 * 3508 = 8,699,840 pixels.
        KZ_BSinit(units, kNoTableMode);
        return KZ_spBSexec(page.image(), nullptr, list.data(), 4096);
    };
    EXPECT_EQ(analyse(0), 0);
    EXPECT_EQ(analyse(128), -1005);
}

}  // namespace
}  // namespace nuv
