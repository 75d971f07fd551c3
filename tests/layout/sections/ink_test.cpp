// All passes over pages on which letters, rules and pictures lie across each other at random.
#include <gtest/gtest.h>

#include <random>

#include "layout/drawn_page.h"
#include "layout/ink_check.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;

void draw_collage(DrawnPage& page, unsigned seed) {
    std::mt19937 random(seed);
    const auto upto = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    for (int i = 0; i < 14; i++) {
        const int x = 20 + upto(600), y = 20 + upto(700), size = 8 + upto(10);
        const int width = std::min(60 + upto(400), page.width - x - 20);
        const int height = std::min(20 + upto(200), page.height - y - 20);
        switch (upto(6)) {
            case 0:
                page.fill(x, y, x + width, y + 3);
                break;
            case 1:
                page.fill(x, y, x + 3, y + height);
                break;
            case 2:
                test::draw_frame(page, x, y, x + width, y + height);
                break;
            case 3:
                page.fill(x, y, x + width / 2, y + height);
                break;
            default:
                test::draw_letters(page, x, y, width / (2 * size), height / (2 * size), size);
        }
    }
}

TEST(Passes, KeepAllInkAndEveryListWhole) {
    constexpr int kDirt = 4;
    for (unsigned seed = 140; seed < 180; seed++) {
        SCOPED_TRACE(seed);
        DrawnPage page(900, 1000, 100);
        draw_collage(page, seed);
        const ByteBlock memory = new_bytes(16 << 20);
        PageTask task{};
        task.image = {page.bits.data(), page.row_bytes, page.width,
                      page.height,      page.dpi,       kKindBilevel};
        task.area = {0, 0, page.width, page.height};
        task.document_type = 2;
        task.column_style = 2;
        task.spec_mode = seed % 3 == 0 ? 0 : seed % 3 == 1 ? kTableMode1 : kTableMode2;
        task.memory = memory.get();
        task.memory_size = 16 << 20;
        task.map_limit = SIZE_MAX;
        const test::InkCheck check(kDirt);
        int code;
        EXPECT_NE(BlockSelection(task, &code), nullptr);
        bm_free_allmem();
        EXPECT_EQ(test::InkCheck::faults, std::vector<std::string>{});
    }
}

}  // namespace
}  // namespace nuv::layout
