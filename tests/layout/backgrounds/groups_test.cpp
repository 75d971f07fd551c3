/*
 * Checks how colour groups given along with a page change the tree of blocks. The groups form a
 * tree through child and sibling under a root group as large as the page. Some tests run the whole
 * analysis through GroupedPage and look at the colours and frames that result. Others trace a
 * page, turn a block into a picture by hand and call a single step, with bgroup_init before it
 * where the step needs groups. The last one feeds random groups and shapes to the whole analysis
 * and asks only for a tree in return.
 */
#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

#include "layout/backgrounds/colour_groups.h"
#include "layout/backgrounds/group_blocks.h"
#include "layout/block_selection.h"
#include "layout/drawn_page.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::TracedPage;

// Serves as the arena of its own analysis: the base is complete before root is initialised, so
// *this can be handed to page_task there. The tree is to be used only while this object lives.
class GroupedPage : public test::Arena {
  public:
    GroupedPage(DrawnPage& page, AreaRect area, BGroup* groups, uint32_t stages = 0)
        : root(BlockSelectionWithBGroup(page_task(page, area, *this, stages), groups, &code)) {}

    int code;
    SectionBlock* root;
};

// Takes both x before both y, unlike DrawnPage::fill, and the far sides are inclusive: a page 1613
// wide ends at 1612. What isn't set here, such as links, outlines, flags and colours, starts as
// zero.
BGroup group(int x0, int x1, int y0, int y1, uint32_t type) {
    BGroup g{};
    g.x0 = x0, g.x1 = x1, g.y0 = y0, g.y1 = y1;
    g.type = type;
    return g;
}

/// Kind and rectangle of each non-text block.
std::vector<std::array<int, 5>> nontexts(const RectBlock* parent) {
    // Looks at the direct children only, in the order of the list.
    std::vector<std::array<int, 5>> found;
    for (const RectBlock* b = parent->nt_head; b != nullptr; b = b->next)
        found.push_back({b->kind, b->x0, b->x1, b->y0, b->y1});
    return found;
}

// The analysed area starts at x = 13, more than the tolerance of 6, so a frame counted from the
// area's left side instead of the page's would fail. The three colours differ in their top byte,
// the one that color[0] is compared with, which tells whether a block took its colour from the
// panel or from the root.
TEST(Backgrounds, PanelBecomesAColourFrame) {
    DrawnPage page(1613, 1200, 200);
    // A border in four pieces that don't meet.
    const int x0 = 400, x1 = 1200, y0 = 300, y1 = 800;
    // Each piece stops 12 pixels short of the corners and is six pixels thick, as fill includes
    // both ends.
    page.fill(x0 + 12, y0, x1 - 12, y0 + 5), page.fill(x0 + 12, y1 - 5, x1 - 12, y1);
    page.fill(x0, y0 + 12, x0 + 5, y1 - 12), page.fill(x1 - 5, y0 + 12, x1, y1 - 12);
    draw_letters(page, 500, 400, 15, 4, 20);
    draw_letters(page, 100, 60, 30, 3, 20);
    BGroup panel = group(x0, x1, y0, y1, kFrameGroup);
    panel.back_color = 0x80000000, panel.text_color = 0x40000000;
    BGroup root = group(13, 1612, 0, 1199, 0);
    root.child = &panel;
    root.text_color = 0x20000000;
    GroupedPage grouped(page, {13, 0, 1600, 1200}, &root);

    ASSERT_EQ(grouped.code, kAnalysed);
    ASSERT_NE(grouped.root->text_head, nullptr);
    EXPECT_EQ(grouped.root->text_head->color[0], 0x20);
    const SectionBlock* frame = grouped.root->nt_head;
    ASSERT_NE(frame, nullptr);
    EXPECT_EQ(frame->kind, kFrame);
    EXPECT_EQ(frame->color[0], 0x80);
    // The thickness of the border: the frame may follow its outer or its inner side.
    constexpr int kLine = 6;
    EXPECT_NEAR(frame->x0, x0, kLine);
    EXPECT_NEAR(frame->x1, x1, kLine);
    EXPECT_NEAR(frame->y0, y0, kLine);
    EXPECT_NEAR(frame->y1, y1, kLine);
    ASSERT_NE(frame->nt_head, nullptr);
    // The text lies two levels down, in the first non-text block inside the frame.
    const SectionBlock* text = frame->nt_head->text_head;
    ASSERT_NE(text, nullptr) << "the panel keeps its text";
    EXPECT_EQ(text->x0, 500);
    // Fifteen letters of 20 pixels at a distance of 40: 500 + 14 * 40 + 19 = 1079.
    EXPECT_EQ(text->x1, 1079);
    EXPECT_EQ(text->color[0], 0x40);

    // The group is used up now. Without it the frame doesn't take the colours around it.
    bgroup_init(&root);
    // If the blocks took the root's colours in this second pass, the frame would turn to 0 and the
    // text to 0x20.
    assign_bgroups(grouped.root);
    // The groups are locals of the test, so their use is ended before they go.
    bgroup_init(nullptr);
    EXPECT_EQ(frame->color[0], 0x80);
    EXPECT_EQ(text->color[0], 0x40);
}

// A table of 3 x 3 cells with a panel that lies in the middle cell, x 600 to 1000 and y 400 to
// 600, or covers the whole table. Only the covering panel may colour the table and its cells. A
// panel between two lines of text becomes a frame inside its cell, and one behind the cell's only
// text leaves no trace.
TEST(Backgrounds, PanelInACellLeavesTheTableItsColour) {
    constexpr int kWidth = 400, kHeight = 200, kLeft = 200, kTop = 200;
    const struct {
        const char* what;
        BGroup panel;
        bool text_around;
        int table, frames;
    } cases[] = {
        {"behind a word", group(630, 970, 430, 570, kFrameGroup), false, 0, 0},
        {"between lines", group(640, 940, 450, 550, kFrameGroup), true, 0, 1},
        {"whole table", group(kLeft, kLeft + 3 * kWidth, kTop, kTop + 3 * kHeight, kFrameGroup),
         false, 0x80, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        DrawnPage page(1600, 1200, 200);
        for (int i = 0; i < 9; i++) {
            const int x = kLeft + i % 3 * kWidth, y = kTop + i / 3 * kHeight;
            // Neighbouring frames overlap by two pixels, so the rules of the table have no breaks:
            // the first cell ends at x = 601 and the second begins at 600.
            draw_frame(page, x, y, x + kWidth + 1, y + kHeight + 1);
            if (c.text_around)
                draw_letters(page, x + 20, y + 15, 9, 1, 20),
                    draw_letters(page, x + 20, y + 165, 9, 1, 20);
            else
                draw_letters(page, x + 60, y + 80, 6, 1, 20);
        }
        // This word falls into the middle cell, and into the panel in each of the cases.
        draw_letters(page, 660, 485, 4, 1, 20);
        // The cases are constant, while the group tree links groups that can be written to.
        BGroup panel = c.panel;
        panel.back_color = 0x80000000;
        BGroup root = group(0, 1599, 0, 1199, 0);
        root.child = &panel;
        GroupedPage grouped(page, {0, 0, 1600, 1200}, &root);
        ASSERT_EQ(grouped.code, kAnalysed);
        const SectionBlock* table = grouped.root->nt_head;
        ASSERT_NE(table, nullptr);
        EXPECT_EQ(table->color[0], c.table);
        int cells = 0, frames = 0;
        for (const SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next) {
            cells++;
            EXPECT_EQ(cell->color[0], c.table);
            // Counts the cells whose first non-text block has the panel's colour. The colour of
            // the cell itself doesn't count, so the whole table gives 0.
            frames += cell->nt_head != nullptr && cell->nt_head->color[0] == 0x80;
        }
        EXPECT_EQ(cells, 9);
        EXPECT_EQ(frames, c.frames);
    }
}

TEST(Backgrounds, RuleLeavesAPhotograph) {
    DrawnPage page(800, 600, 100);
    // Six of eleven remainders are black, a little more than half of the pixels, spread evenly
    // like a halftone.
    for (int y = 150; y < 350; y++)
        for (int x = 250; x < 500; x++)
            if ((x * 7 + y * 5) % 11 < 6) page.set(x, y);
    page.fill(200, 50, 202, 500);
    // The stub covers rows 250 to 252, which are 251 to 253 in the map. That is why the rule is
    // expected to end at 250 and go on at 254.
    page.fill(203, 250, 252, 252);
    TracedPage traced(page);
    RectBlock* picture = traced.root->text_head;
    // Tracing leaves the joined shape in the text list. It has to be among the non-text blocks, as
    // a picture, before the step below.
    transfer_block(1, 2, picture, traced.root, traced.root);
    picture->kind = kPicture;
    separate_pic_into_lines(traced.root);

    // The map's margin is two columns and a row. The stub that joined them stays with the picture.
    const std::vector<std::array<int, 5>> expected = {{kVerticalRule, 202, 204, 51, 250},
                                                      {kPicture, 202, 501, 151, 350},
                                                      {kVerticalRule, 202, 204, 254, 501}};
    EXPECT_EQ(nontexts(traced.root), expected);
}

// The slab is at x 302 to 601 in the map and the group's outline at 102 to 401. Without flags both
// become one picture from 102 to 601. With the cut on the right the group keeps its own outline,
// and the rest of the slab, from 402 on, stays a picture of its own.
TEST(Backgrounds, PictureGroupsJoinOrCutWhatOverlaps) {
    for (const bool cuts : {false, true}) {
        DrawnPage page(800, 600, 100);
        page.fill(300, 200, 599, 299);  // from inside the group far beyond its right side
        page.fill(150, 300, 180, 310);  // like text, below the group's upper left part
        page.fill(20, 500, 40, 510);
        TracedPage traced(page);
        RectBlock* slab = traced.root->text_head;
        transfer_block(1, 2, slab, traced.root, traced.root);
        slab->kind = kPicture;

        // Its outline stays inside its rectangle.
        BGroup picture = group(80, 410, 150, 349, kPictureGroup);
        // One entry for each row from 150 to 349, in page coordinates. They are narrower than the
        // rectangle of 80 to 410, so the expected 102 and 401 can only come from the outline.
        std::vector<int> left(200, 100), right(200, 399);
        picture.left_edges = left.data(), picture.right_edges = right.data();
        if (cuts) picture.flags = kHoldAndCut | kCutRight;
        BGroup root = group(0, 799, 0, 599, 0);
        root.child = &picture;
        bgroup_init(&root);
        apply_bin_groups(traced.root);
        bgroup_init(nullptr);

        using Boxes = std::vector<std::array<int, 5>>;
        EXPECT_EQ(nontexts(traced.root),
                  cuts ? Boxes({{kPicture, 102, 401, 151, 350}, {kPicture, 402, 601, 201, 300}})
                       : Boxes({{kPicture, 102, 601, 151, 350}}));
        // The speck that remains is the one at y = 500, outside the group.
        EXPECT_EQ(traced.root->text_count, 1) << "text under the picture is dropped";
    }
}

/// Any groups over any page: nothing may read beyond an outline or the map.
TEST(Backgrounds, SurvivesRandomGroups) {
    for (int seed = 0; seed < 40; seed++) {
        // A generator for each seed, so that a seed that fails can be run alone.
        std::mt19937 random(static_cast<uint32_t>(seed));
        // Gives 0 to n - 1, so n has to be above zero.
        const auto upto = [&](int n) {
            return static_cast<int>(random() % static_cast<uint32_t>(n));
        };
        const int dpi = std::array{75, 100, 200, 300}[random() % 4];
        DrawnPage page(700, 600, dpi);
        for (int i = upto(30); i >= 0; i--) {
            const int x = upto(600), y = upto(500), w = 10 + upto(400), h = 10 + upto(300);
            const int x1 = std::min(x + w, 699), y1 = std::min(y + h, 599);
            switch (upto(5)) {
                case 0:
                    draw_frame(page, x, y, x1, y1);
                    break;
                case 1:
                    page.fill(x, y, std::min(x + upto(6), 699), y1);
                    break;
                case 2:
                    page.fill(x, y, x1, std::min(y + upto(6), 599));
                    break;
                case 3:
                    for (int py = y; py <= y1; py++)
                        for (int px = x; px <= x1; px++)
                            if ((px * 7 + py * 5) % 11 < 6) page.set(px, py);
                    break;
                default:
                    draw_letters(page, upto(300), upto(300), 1 + upto(12), 1 + upto(8), 8);
            }
        }
        // Both vectors get their final size here, since the groups point at each other and into
        // the edges. Growing them later would leave those pointers dangling.
        std::vector<BGroup> groups(2 + random() % 12);
        std::vector<std::vector<int>> edges(2 * groups.size());
        groups[0] = group(0, 699, 0, 599, 0);
        for (size_t i = 1; i < groups.size(); i++) {
            BGroup& g = groups[i];
            const int x = upto(690), y = upto(590);
            // May reach far beyond the page: x1 goes up to 689 + 399 = 1088 on a page 700 wide.
            g = group(x, x + upto(400), y, y + upto(300), std::array{1U, 2U, 5U, 6U}[random() % 4]);
            g.flags = random() & (kHoldAndCut | kCutLeft | kCutTop | kCutRight | kCutBottom);
            if (g.type == kPictureGroup || upto(2)) {
                // One entry more than the group has rows. In a narrow group the edges may cross,
                // as each moves inwards by up to 4.
                for (int row = g.y0; row <= g.y1 + 1; row++) {
                    edges[2 * i].push_back(g.x0 + upto(5));
                    edges[2 * i + 1].push_back(g.x1 - upto(5));
                }
                // Taken only after the loop, because push_back may move the storage.
                g.left_edges = edges[2 * i].data(), g.right_edges = edges[2 * i + 1].data();
            }
            // The parent is an earlier group, so the links can't form a circle and each group
            // hangs below groups[0]. The new one goes in front of its siblings.
            BGroup& parent = groups[random() % i];
            g.sibling = parent.child;
            parent.child = &g;
        }
        // The area stays on the page at its largest offsets: 29 + 600 and 19 + 560.
        const int left = upto(30);
        const uint32_t mode = std::array{0U, kTableStages1, kTableStages2}[random() % 3];
        GroupedPage grouped(page, {left, upto(20), 600, 560}, groups.data(), mode);
        EXPECT_TRUE(grouped.root != nullptr) << seed << " " << grouped.code;
    }
}

}  // namespace
}  // namespace nuv::layout
