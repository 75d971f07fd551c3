// Titles, drop caps and pictures made of large components, on drawn pages through the whole of
// sectioning. At 100 dpi the map has the page's own pixels, and 14 of them make a 10 point letter.
#include <gtest/gtest.h>

#include <optional>
#include <random>
#include <set>
#include <vector>

#include "layout/blocks/first_level.h"
#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/sections/sections.h"
#include "layout/sections/titles/titles.h"

namespace nuv::layout {
namespace {

// Draws H-shaped letters on a blank page and checks which sections the large ones end up in.
// SectionedPage draws letters, words and paragraphs and answers their boxes in map coordinates;
// sections() then opens the page, finds its blocks and builds the section tree, in which Found
// looks up what meets a box. So drawing has to be finished before sections() is called. The last
// test stops after the blocks and runs title_scan alone, to account for each component. The global
// settings carry the reduced map from the opened page to the block search.
constexpr int kBody = 14, kMapX = 2, kMapY = 1;  // the map's margins

// Positions go in as page pixels and come out as map pixels, shifted by the margins, so an
// answered box can be compared with sections but not used to draw again.
class SectionedPage {
  public:
    SectionedPage() : page(800, 700, 100) {}

    /// An H of a height and width, answered as its box on the map.
    Rect letter(int x, int y, int height, int width) {
        // A seventh of the height, but at least 2: body letters of 14 get strokes of 2, headings
        // of 50 get 7.
        const int stroke = std::max(2, height / 7), middle = y + height / 2;
        page.fill(x, y, x + stroke - 1, y + height - 1);
        page.fill(x + width - stroke, y, x + width - 1, y + height - 1);
        // The bar links both stems, so the letter is one connected component. fill takes two
        // corners, x and y in turn, unlike Rect with both x first.
        page.fill(x, middle, x + width - 1, middle + stroke - 1);
        return {static_cast<int16_t>(x + kMapX), static_cast<int16_t>(x + width - 1 + kMapX),
                static_cast<int16_t>(y + kMapY), static_cast<int16_t>(y + height - 1 + kMapY)};
    }
    Rect word(int x, int y, int letters, int height) {
        // A height of 50 gives letters 37 wide at a pitch of 47; a height of 14 gives 10 and 12.
        const int width = height * 3 / 4, pitch = width + height / 5;
        Rect box = letter(x, y, height, width);
        for (int i = 1; i < letters; i++)
            compare_rect(letter(x + i * pitch, y, height, width), box);
        return box;
    }
    /// Body text whose word gaps fall on other columns in each line.
    Rect paragraph(int x, int y, int columns, int lines) {
        // Gives the box a first letter to grow from; the loop draws the same letter once more.
        Rect box = word(x, y, 1, kBody);
        for (int line = 0; line < lines; line++)
            for (int i = 0; i < columns; i++)
                if (i == 0 || i == columns - 1 || (i + 4 * line) % 7 != 0)
                    compare_rect(word(x + i * 12, y + line * 20, 1, kBody), box);
        return box;
    }

    SectionBlock* sections() {
        opened.emplace(page);
        const ReducedMap& map = settings.reduce_image;
        RectBlock* block = settings.firstblock = block_circulate(map.rows, map.width, map.height);
        // Must follow block_circulate, which still reads the map's rows.
        bm_free_rimg();
        SectionBlock* root = bm_sectionblock();
        ini_section_block(root, block, 1);
        return root;
    }

    test::DrawnPage page;
    // Kept as a member so that the opened page outlasts sections() while a test reads the tree.
    // Declared after the page it is made from, it is destroyed before it.
    std::optional<test::OpenedPage> opened;
};

/// The sections that meet a box; `all` tells whether one of them covers it whole.
struct Found {
    Found(const SectionBlock* root, const Rect& box) {
        // Looks through the two top lists and not into groups: a part inside a group shows up as
        // the group.
        for (const SectionBlock* head : {root->text_head, root->nt_head})
            for (const SectionBlock* s = head; s != nullptr; s = s->next) {
                if (!if_bs_rect_overlap(*s, box)) continue;
                sections.push_back(s);
                whole = whole || if_bs_rect_within(box, *s);
            }
    }
    std::vector<const SectionBlock*> sections;
    bool whole = false;
};

// One section has to cover the heading and be no higher than it, so it cannot have taken in rows
// of the body. A failed ASSERT leaves this helper but not the test that called it.
void expect_own_title(const SectionBlock* root, const Rect& heading) {
    const Found found(root, heading);
    ASSERT_EQ(found.sections.size(), 1u);
    EXPECT_TRUE(found.whole);
    EXPECT_EQ(found.sections[0]->kind, kTitle);
    EXPECT_EQ(found.sections[0]->dir, kHorizontal);
    EXPECT_LE(found.sections[0]->height, heading.y1 - heading.y0 + 1);
}

TEST(Titles, LargeHeadingStandsApartFromItsText) {
    SectionedPage page;
    const Rect heading = page.word(60, 60, 8, 50);
    const Rect body = page.paragraph(60, 140, 50, 12);
    const SectionBlock* root = page.sections();
    expect_own_title(root, heading);
    EXPECT_EQ(Found(root, body).sections.size(), 1u);
}

TEST(Titles, WordsOfAHeadingStayTogether) {
    SectionedPage page;
    Rect heading = page.word(60, 60, 5, 50);
    // The first word ends at 284 and this one starts at 325: 40 blank columns, against 10 between
    // letters.
    compare_rect(page.word(60 + 5 * 47 + 30, 60, 6, 50), heading);
    page.paragraph(60, 140, 50, 12);
    expect_own_title(page.sections(), heading);
}

TEST(Titles, RuleBetweenLargeCharactersSeparatesThem) {
    SectionedPage page;
    const Rect left = page.word(60, 60, 4, 50), right = page.word(270, 60, 4, 50);
    // The words are 32 blank columns apart, fewer than the 40 that still make one heading in the
    // test above, so it must be the rule that parts them. It runs from 20 to 130, past the letters
    // at both ends.
    page.page.fill(256, 20, 258, 130);
    page.paragraph(60, 160, 50, 12);
    const SectionBlock* root = page.sections();
    expect_own_title(root, left);
    expect_own_title(root, right);
}

TEST(Titles, DropCapLeavesTheParagraphWhole) {
    SectionedPage page;
    const Rect initial = page.letter(60, 60, 54, 45);
    // The three lines end at row 113 like the initial, and the rest goes on at 120 in the same
    // pitch of 20.
    const Rect beside = page.paragraph(115, 60, 45, 3), below = page.paragraph(60, 120, 50, 8);
    const SectionBlock* root = page.sections();
    for (const Rect& text : {beside, below}) {
        const Found found(root, text);
        int covering = 0;
        for (const SectionBlock* s : found.sections)
            if (if_bs_rect_within(text, *s))
                covering += s->kind == kText && s->line_head != nullptr;
        EXPECT_EQ(covering, 1);
    }
    EXPECT_FALSE(Found(root, initial).sections.empty());
}

// A lone large character belongs to no line; it must not get lost.
TEST(Titles, LoneCharacterBecomesAPicture) {
    SectionedPage page;
    const Rect lone = page.letter(60, 60, 50, 40);
    page.paragraph(60, 300, 50, 12);
    const Found found(page.sections(), lone);
    ASSERT_EQ(found.sections.size(), 1u);
    EXPECT_EQ(found.sections[0]->kind, kPicture);
    // The letter's own width: nothing else was drawn into the picture.
    EXPECT_EQ(found.sections[0]->width, 40);
}

/// The components under a chain of blocks, those melted into others included.
int components(const RectBlock* chain) {
    // A merged block counts as the sum of its parts, at any depth, and another block as one: a
    // plain block and one melted from three give 4. The sum thus stays the same when blocks are
    // merged.
    int count = 0;
    for (const RectBlock* b = chain; b != nullptr; b = b->next)
        count += (b->flags & kMerged) && b->text_head != nullptr ? components(b->text_head) : 1;
    return count;
}

// Whatever the scan gathers, judges and gives back: every block ends up in exactly one place, and
// the lists of what is left know their blocks.
TEST(Titles, ScanLosesNoBlock) {
    // A fixed seed, so that a failing round fails again on the next run.
    std::mt19937 random(7);
    const auto any = [&](int below) { return static_cast<int>(random() % below); };
    std::set<int> outcomes;
    for (int round = 0; round < 60; round++) {
        SectionedPage page;
        const int large = 1 + any(40), small = any(300), band = 40 + any(600);
        for (int i = 0; i < large + small; i++) {
            // Large letters are 25 to 84 high and small ones 2 to 17. They may fall on each other
            // and then form common components.
            const int size = i < large ? 25 + any(60) : 2 + any(16);
            page.letter(any(700), any(band), size, size / 2 + 2 + any(size));
        }
        // Opens the page by hand, since sections() would go on through the whole of sectioning.
        page.opened.emplace(page.page);
        const ReducedMap& map = settings.reduce_image;
        RectBlock* block = block_circulate(map.rows, map.width, map.height);
        bm_free_rimg();
        const int before = components(block->text_head) + components(block->nt_head);

        int count;
        RectBlock** ylist = list_to_array(block->text_head, &count);
        RectBlock** xlist = hpsort_x_blocklist(block->text_head, &count);
        for (int i = 0; i < count; i++) {
            // Each block stores its place in both arrays, y_order for ylist and nt_state for
            // xlist, so its entries can be found from the block without a search.
            ylist[i]->y_order = static_cast<uint16_t>(i);
            xlist[i]->nt_state = static_cast<uint16_t>(i);
        }
        SectionBlock* container = bm_sectionblock();
        title_scan(block, container, ylist, xlist, count);

        // Blocks are now either left in the first-level block or held by a section; both together
        // must give the count taken before the scan.
        int after = components(block->text_head) + components(block->nt_head);
        for (const SectionBlock* head : {container->text_head, container->nt_head})
            for (const SectionBlock* s = head; s != nullptr; s = s->next) {
                after += components(s->block_head);
                outcomes.insert(s->kind);
                EXPECT_EQ(s->block_count, count_block(s->block_head));
            }
        ASSERT_EQ(after, before) << round;
        int listed = 0;
        for (int i = 0; i < count; i++)
            listed += (ylist[i] != nullptr) + (xlist[i] != nullptr);
        // Together with the loop below this proves that the arrays hold exactly the blocks left:
        // the loop finds each of them in its place, and the count rules out an entry for a block
        // that has gone.
        ASSERT_EQ(listed, 2 * count_block(block->text_head)) << round;
        for (const RectBlock* b = block->text_head; b != nullptr; b = b->next)
            ASSERT_TRUE(ylist[b->y_order] == b && xlist[b->nt_state] == b) << round;
    }
    // Guards the test itself: if the random pages never led to a title or a halftone, the counts
    // above would show little.
    EXPECT_TRUE(outcomes.count(kTitle) && outcomes.count(kHalftone));
}

}  // namespace
}  // namespace nuv::layout
