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
    // The plain remainder gives the same page for a seed with any standard library, as the numbers
    // of mt19937 are fixed by the standard while those of its distributions are not.
    const auto upto = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    for (int i = 0; i < 14; i++) {
        const int x = 20 + upto(600), y = 20 + upto(700), size = 8 + upto(10);
        // Cut so that 20 pixels stay free at the right: from x = 600 on a page 900 wide at most
        // 280 are left.
        const int width = std::min(60 + upto(400), page.width - x - 20);
        const int height = std::min(20 + upto(200), page.height - y - 20);
        // Two of the six values fall to the default, so about a third of the shapes are letters.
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
        // Set up before the analysis so that it is in place while the passes run.
        const test::InkCheck check(kDirt);
        const uint32_t modes[] = {0, kTableStages1, kTableStages2};
        // The seed also picks the mode, so the 40 pages are shared out evenly among the three.
        const test::AnalysedPage analysed(page, modes[seed % 3]);
        EXPECT_NE(analysed.root, nullptr);
        EXPECT_EQ(test::InkCheck::faults, std::vector<std::string>{});
    }
}

}  // namespace
}  // namespace nuv::layout
