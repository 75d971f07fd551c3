/*
 * Checks the first steps from a traced page to sorted blocks. Tracing puts each component into the
 * root's text list, rearrange_rectblock moves those inside a larger one's rectangle below it, and
 * text_discriminate then separates characters from rules and slabs. The recovery steps come last,
 * as they need both the containers and the sorted lists. Typical sizes and the limit on components
 * have tests of their own, and pages of noise check that tracing ends. Results are partly read
 * from the global settings, which these steps share.
 */
#include "layout/blocks/first_level.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "layout/drawn_page.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/stages.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::OpenedPage;
using test::TracedPage;

// The contents are kept flat: the second L and the dot in its rectangle both go directly below the
// large one, and the second L doesn't become a container. With the large L's copy of itself that
// makes 4 + 1 blocks. The dot at x = 200 lies outside and stays at the top.
TEST(FirstLevel, ContainedComponentsMoveInside) {
    DrawnPage page(300, 300, 100);
    // An L whose rectangle holds a dot that begins on the same row, another dot, and a second L.
    page.fill(100, 10, 102, 100), page.fill(20, 98, 102, 100);
    page.fill(30, 10, 33, 12);
    page.fill(30, 40, 33, 42);
    page.fill(80, 50, 82, 80), page.fill(60, 78, 82, 80);
    page.fill(62, 50, 64, 52);
    page.fill(200, 50, 203, 52);
    TracedPage traced(page);
    ASSERT_EQ(count_block(traced.root->text_head), 6);
    rearrange_rectblock(traced.root);

    ASSERT_EQ(traced.root->text_count, 2);
    const RectBlock* large = traced.root->text_head;
    EXPECT_EQ(large->flags, kContainer);
    EXPECT_EQ(large->text_count, 5);
    std::map<int, int> roles;
    for (const RectBlock* b = large->text_head; b != nullptr; b = b->next)
        roles[b->flags & (kContainer | kMovedInside | kOwnCopy)]++;
    EXPECT_EQ(roles, (std::map<int, int>{{kMovedInside, 4}, {kOwnCopy, 1}}));
    EXPECT_EQ(own_copy(large)->width, large->width);
    EXPECT_EQ(traced.root->text_tail->flags & kContainer, 0);
}

TEST(FirstLevel, TellsCharactersByTheirSize) {
    DrawnPage page(900, 700, 100);
    draw_letters(page, 20, 20, 20, 6, 14);  // 120 letters
    page.fill(20, 300, 420, 302);           // a rule
    page.fill(600, 20, 602, 300);           // an upright one
    page.fill(20, 340, 150, 460);           // a slab above an inch each way
    page.fill(300, 340, 349, 389);          // a square, three letters high
    page.fill(500, 340, 503, 341);          // a full stop
    TracedPage traced(page);
    text_discriminate(traced.root, traced.map());

    // The 120 letters and the full stop, which counts as text though it isn't measured.
    EXPECT_EQ(traced.root->text_count, 121);
    for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next)
        EXPECT_EQ(b->kind, kText);
    std::vector<int> kinds;
    for (const RectBlock* b = traced.root->nt_head; b != nullptr; b = b->next)
        kinds.push_back(b->kind);
    EXPECT_EQ(kinds,
              std::vector<int>({kVerticalRule, kHorizontalRule, kUndetermined, kUndetermined}));
    // The letter height of 14, in tenths of a pixel.
    EXPECT_EQ(traced.root->text_h10, 140);
    EXPECT_EQ(settings.total_text, 120) << "the full stop is too small to measure";
    EXPECT_EQ(settings.text_width, 140);
}

TEST(FirstLevel, TypicalSizeIsTheMedianOfTheShorterSide) {
    struct Case {
        std::vector<std::pair<int, int>> sizes;  // width, height
        int expected;
    };
    // In the fifth case the widths average 126 / 4 = 31.5, close to the height of 30, so the
    // larger mean is expected, cut to 31. In the last one the means of 13 and 50 are far apart.
    // The shorter sides are 10, 12, 14 and 16, and the lower of the two middle ones is expected.
    const Case cases[] = {
        {{}, 0},
        {{{2, 2}}, 0},     // nothing measurable
        {{{20, 22}}, 22},  // alike: the larger mean
        {{{10, 30}}, 0},   // a single long one says nothing
        {{{10, 30}, {12, 30}, {14, 30}, {90, 30}}, 31},
        {{{10, 50}, {12, 50}, {14, 50}, {16, 50}}, 12},
    };
    DrawnPage page(300, 300, 100);
    for (const Case& c : cases) {
        TracedPage traced(page);
        for (const auto& [width, height] : c.sizes) {
            RectBlock* b = new_rectblock(traced.root);
            // Far sides are inclusive, hence the - 1. The blocks are made by hand because only
            // their sizes matter; the page stays blank.
            copy_rect_erect(
                {0, static_cast<int16_t>(width - 1), 0, static_cast<int16_t>(height - 1)}, *b);
        }
        EXPECT_EQ(i_text_discriminate(traced.root), c.expected) << c.sizes.size();
    }
}

// What was caught in the rectangle of a larger component returns to the parent, each to its list.
TEST(FirstLevel, RecoversTheTextOfAContainer) {
    // With and without text on the parent, since the letters have to come out even if the parent
    // has none to compare them with.
    for (const bool parent_has_text : {true, false}) {
        DrawnPage page(700, 500, 100);
        page.fill(20, 200, 22, 480), page.fill(20, 478, 600, 480);  // an L around the contents
        draw_letters(page, 60, 220, 4, 2, 14);
        page.fill(300, 220, 420, 330);
        if (parent_has_text) draw_letters(page, 20, 20, 20, 2, 14);
        TracedPage traced(page);
        rearrange_rectblock(traced.root);
        text_discriminate(traced.root, traced.map());
        RectBlock* container = traced.root->nt_head;
        ASSERT_NE(container, nullptr);
        // Eight letters and the slab. The copy of the L itself has been sorted into the non-text
        // list.
        ASSERT_EQ(container->text_count, 9);
        ASSERT_EQ(container->nt_head->flags & kOwnCopy, kOwnCopy);

        text_recover(traced.root, container, traced.map());
        EXPECT_EQ(container->text_head, nullptr);
        // The eight letters, joined to the 20 x 2 above the container if those are drawn.
        EXPECT_EQ(traced.root->text_count, parent_has_text ? 48 : 8);
        // The container and the slab, which is appended behind it.
        EXPECT_EQ(count_block(traced.root->nt_head), 2);
        EXPECT_EQ(traced.root->nt_tail->width, 121) << "the slab";
        EXPECT_EQ(traced.root->nt_tail->kind, kUndetermined);
    }
}

// The same by the size of the page's text. Specks stay where they are.
TEST(FirstLevel, RecoversTextByThePagesSize) {
    DrawnPage page(700, 500, 100);
    page.fill(20, 200, 22, 480), page.fill(20, 478, 600, 480);
    draw_letters(page, 60, 220, 4, 2, 14);
    page.fill(300, 220, 420, 330);
    page.fill(500, 300, 501, 301);
    draw_letters(page, 20, 20, 20, 2, 14);
    TracedPage traced(page);
    rearrange_rectblock(traced.root);
    text_discriminate(traced.root, traced.map());
    RectBlock* container = traced.root->nt_head;
    ASSERT_NE(container, nullptr);
    big_text_recover(traced.root, container, traced.map());
    // The speck of 2 x 2 pixels.
    EXPECT_EQ(count_block(container->text_head), 1);
    EXPECT_EQ(traced.root->text_count, 48);
    EXPECT_EQ(traced.root->nt_tail->width, 121) << "the slab";
}

// Traces the components of a page and returns the code of the abort, or 0 if it ran to its end.
// The map is read from the global settings, so the opened page has to stay alive until the call
// returns, though nothing else uses it.
int code_of(DrawnPage& page) {
    const OpenedPage opened(page);
    const ReducedMap& map = settings.reduce_image;
    try {
        block_circulate(map.rows, map.width, map.height);
    } catch (const LayoutAbort& abort) {
        return abort.code;
    }
    return 0;
}

TEST(FirstLevel, TooManyComponentsEndTheAnalysis) {
    DrawnPage page(1000, 400, 100);
    int components = 0;
    const auto draw = [&](int count) {
        // The counter lives outside the lambda, so the second call adds a single dash to the same
        // page. A dash is two pixels wide at a distance of three, 300 to a row, and rows are four
        // apart. The blank pixels between keep each a component of its own.
        for (; components < count; components++) {
            const int x = components % 300 * 3, y = components / 300 * 4;
            page.fill(x, y, x + 1, y);
        }
    };
    draw(15000);
    EXPECT_EQ(code_of(page), 0);
    draw(15001);
    EXPECT_EQ(code_of(page), kTooManyComponents);
}

TEST(FirstLevel, EndsOnNoise) {
    std::mt19937 random(9);
    // From an empty page to a fully black one, with the densities where components are many or
    // tangled in between.
    for (const unsigned percent : {0, 2, 10, 30, 50, 60, 75, 90, 99, 100}) {
        DrawnPage page(500, 400, 100);
        for (int y = 0; y < page.height; y++)
            for (int x = 0; x < page.width; x++)
                if (random() % 100 < percent) page.set(x, y);
        EXPECT_EQ(code_of(page), 0) << percent;
    }
}

}  // namespace
}  // namespace nuv::layout
