// The inside of non-text blocks: pictures, halftones, ground regions, stroke pictures.
#include "layout/blocks/nontext.h"

#include <gtest/gtest.h>

#include <functional>

#include "layout/blocks/first_level.h"
#include "layout/drawn_page.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

using test::analyse_first;
using test::AnalysedPage;
using test::Arena;
using test::draw_frame;
using test::draw_letters;
using test::DrawnPage;
using test::TracedPage;

// ---- kinds

struct KindCase {
    const char* name;
    // The kind the block has when the analysis starts, and the one it must end with.
    uint16_t before, after;
    std::function<void(DrawnPage&)> draw;
};

TEST(BlockAnalysis, TellsKindsByInkAndWhiteAreas) {
    const KindCase cases[] = {
        {"flat bar", kUndetermined, kHorizontalRule, [](DrawnPage& p) { p.fill(20, 50, 300, 51); }},
        {"thin bar", kUndetermined, kVerticalRule, [](DrawnPage& p) { p.fill(50, 20, 51, 300); }},
        {"solid slab", kUndetermined, kHalftone, [](DrawnPage& p) { p.fill(50, 50, 200, 200); }},
        {"line drawing", kUndetermined, kPicture,
         [](DrawnPage& p) {
             draw_frame(p, 50, 50, 250, 250);
             p.fill(50, 140, 250, 141);
         }},
        {"light frame", kFrame, kFrame, [](DrawnPage& p) { draw_frame(p, 50, 50, 250, 250); }},
        {"dark frame", kFrame, kHalftone,
         [](DrawnPage& p) {
             // The hole of 21 by 21 pixels is about 1 percent of the slab, so starting as a frame
             // doesn't save it.
             p.fill(50, 50, 250, 250);
             p.clear(60, 60, 80, 80);
         }},
        {"white print on a dark bar", kFrame, kHalftone,
         [](DrawnPage& p) {
             p.fill(50, 50, 250, 80);
             // Nine gaps of 8 by 15 pixels take 1080 of the bar's 6231, so about 83 percent of it
             // stays ink.
             for (int x = 60; x < 240; x += 20)
                 p.clear(x, 58, x + 7, 72);
         }},
        {"specks beside empty panes", kUndetermined, kHalftone,
         [](DrawnPage& p) {
             // Each frame overlaps the next by two pixels at the corner, which makes the chain one
             // component.
             for (int i = 0; i < 4; i++)
                 draw_frame(p, 50 + 40 * i, 50 + 40 * i, 91 + 40 * i, 91 + 40 * i);
             // The left line and the diagonal close off a large white area below the chain of
             // frames. The specks lie in it, and the panes hold nothing.
             for (int i = 0; i <= 160; i++)
                 p.fill(50, 90, 51, 350), p.fill(50 + i, 349 - i, 52 + i, 350 - i);
             for (int i = 0; i < 12; i++)
                 p.set(60, 150 + 10 * i);
         }},
    };
    for (const KindCase& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(400, 400, 100);
        c.draw(page);
        TracedPage traced(page);
        EXPECT_EQ(analyse_first(traced, c.before)->kind, c.after);
    }
}

// More holes than twice the page's longest side.
TEST(BlockAnalysis, FineMeshCountsAsSolid) {
    DrawnPage page(400, 400, 100);
    constexpr int kHoles = 57;
    page.fill(20, 20, 20 + kHoles * 6, 20 + kHoles * 6);
    // Each hole is 5 by 5 pixels with walls of one pixel, so the real share of ink is near 31
    // percent. The expected density of 100 is thus not a measured one. The 3249 holes are far
    // above the limit of 800 for this page.
    for (int y = 0; y < kHoles; y++)
        for (int x = 0; x < kHoles; x++)
            page.clear(21 + 6 * x, 21 + 6 * y, 25 + 6 * x, 25 + 6 * y);
    TracedPage traced(page);
    const RectBlock* mesh = analyse_first(traced);
    EXPECT_EQ(mesh->density, 100);
    EXPECT_EQ(mesh->white_count, 0);
    EXPECT_EQ(mesh->white_head, nullptr);
}

TEST(BlockAnalysis, ChildrenKnowTheirWhiteArea) {
    DrawnPage page(400, 400, 100);
    draw_frame(page, 50, 50, 350, 350);
    page.fill(50, 199, 350, 200);
    draw_letters(page, 70, 70, 4, 1, 16);
    draw_letters(page, 70, 250, 3, 2, 16);
    TracedPage traced(page);
    const RectBlock* picture = analyse_first(traced);
    EXPECT_EQ(picture->kind, kPicture);
    ASSERT_EQ(picture->white_count, 2);
    int children = 0;
    for (const RectBlock* b = picture->text_head; b != nullptr; b = b->next, children++) {
        // White areas are numbered from 1. The bar in rows 199 and 200 parts them: the four
        // letters at y 70 belong to the first, the six from y 250 on to the second.
        EXPECT_EQ(b->ground_no, b->y0 < 200 ? 1 : 2);
        EXPECT_EQ(b->white_tail, nullptr);
    }
    EXPECT_EQ(children, 10);
}

// A broken table that turns out to be none gives its joined cells back, and the contents follow.
TEST(BlockAnalysis, SplitCellsKeepTheirContents) {
    DrawnPage page(400, 400, 100);
    draw_frame(page, 50, 50, 350, 350);
    page.fill(50, 199, 350, 200);
    page.fill(100, 250, 108, 260);  // too small for a filled cell, and in the second part
    TracedPage traced(page);
    RectBlock* block = traced.root->text_head;
    density_of_object(block, traced.map(), traced.tables);
    ASSERT_EQ(block->white_count, 2);
    // Both areas become parts of one whose box spans them. The list then holds the joined area
    // alone, so white_count must drop to 1 along with it.
    WhiteArea *upper = block->white_head, *joined = bm_new<WhiteArea>();
    joined->parts = bm_new<WhiteArea*>(2);
    joined->part_count = 2;
    joined->parts[0] = upper;
    joined->parts[1] = upper->next;
    combine_erect(*upper, *upper->next, joined);
    block->white_head = block->white_tail = joined;
    block->white_count = 1;
    block->flags |= kBrokenTable;

    analyse_first(traced, kTable);
    EXPECT_EQ(block->kind, kPicture);
    ASSERT_EQ(block->white_count, 2);
    ASSERT_NE(block->text_head, nullptr);
    // The speck lies in the lower part. With the joined area there was only one number to get, so
    // a 2 shows that the contents were assigned after the split.
    EXPECT_EQ(block->text_head->ground_no, 2);
}

// ---- text in halftones

// The letters have white areas of their own, which must not get among the halftone's.
TEST(HalftoneText, InsetsWithLinesAreKept) {
    DrawnPage page(800, 800, 100);
    page.fill(20, 20, 780, 780);
    // Clears 280 by 140 pixels. Of the six white areas drawn here, only the first and the last may
    // survive.
    const auto inset = [&](int x, int y) { page.clear(x, y, x + 279, y + 139); };
    inset(60, 60);  // lines of text
    for (int i = 0; i < 24; i++)
        draw_letters(page, 80 + 21 * (i % 12), 80 + 40 * (i / 12), 1, 1, 16);
    inset(420, 60);  // solid blobs
    for (int i = 0; i < 6; i++)
        page.fill(440 + 40 * i, 100, 460 + 40 * i, 120);
    inset(60, 300);  // letters scattered up and down a slope
    // A letter is 16 high and starts 19 rows below the one before it, so no two share a row and
    // there is no line to find.
    for (int i = 0; i < 6; i++)
        draw_letters(page, 70 + 45 * i, 305 + 19 * i, 1, 1, 16);
    inset(420, 300);  // the dark ground reaches in between the letters
    // The filled bars hang from the dark ground above row 300 and pass the frames with 2 white
    // columns on either side. They stop in row 433, 6 rows above the lower edge, so the white
    // around them stays one area.
    for (int x = 440; x < 612; x += 44) {
        draw_frame(page, x, 305, x + 19, 354);
        draw_frame(page, x, 385, x + 19, 434);
        page.fill(x + 22, 300, x + 41, 433);
    }
    page.clear(60, 540, 339, 560);  // too low for text
    inset(420, 540);                // a column of characters
    for (int i = 0; i < 4; i++)
        draw_letters(page, 440, 550 + 22 * i, 1, 1, 16);
    TracedPage traced(page);
    const RectBlock* block = analyse_first(traced);

    EXPECT_EQ(block->kind, kPicture);
    EXPECT_TRUE(block->flags & kMerged);
    ASSERT_EQ(block->white_count, 2);
    ASSERT_EQ(count_white(block->white_head), 2);
    EXPECT_EQ(block->white_head->x0, 60 + 2) << "the map has two columns of margin";
    EXPECT_EQ(block->white_tail->y0, 540 + 1);
    // Indexed by ground_no, with slot 0 for a letter outside the kept insets. The column of
    // characters is drawn last of six but gets number 2, because the numbers run over the kept
    // areas without gaps.
    int letters[3] = {};
    for (const RectBlock* b = block->text_head; b != nullptr; b = b->next) {
        EXPECT_EQ(b->kind, kText);
        EXPECT_EQ(count_white(b->white_head), 1);
        letters[b->ground_no]++;
    }
    EXPECT_EQ(letters[1], 24);
    EXPECT_EQ(letters[2], 4);
}

// As the windows of a house on a photograph.
TEST(HalftoneText, SpecksInSmallWindowsAreNone) {
    // The windows are the same in both runs, 41 by 31 pixels, so the size of the mark alone
    // decides.
    for (const int size : {2, 12}) {
        DrawnPage page(400, 400, 100);
        page.fill(50, 50, 350, 350);
        for (int i = 0; i < 4; i++) {
            page.clear(70 + 70 * i, 100, 110 + 70 * i, 130);
            draw_letters(page, 80 + 70 * i, 110, 1, 1, size);
        }
        TracedPage traced(page);
        EXPECT_EQ(analyse_first(traced)->kind, size == 2 ? kHalftone : kPicture);
    }
}

// A table that hangs together with a dark panel or a photograph is one block with it.
TEST(TouchingTables, KeepTheTextOfTheirCells) {
    constexpr int kRows = 5, kColumns = 4, kWidth = 150, kHeight = 40, kLeft = 100, kTop = 500;
    for (const int speck : {0, 3, 9}) {  // of white in the photograph; 0 for the panel
        SCOPED_TRACE(speck);
        DrawnPage page(800, 1000, 100);
        draw_letters(page, kLeft, 60, 25, 3, 12);
        // The slab is as wide as the table and ends in row kTop, where the top line of the table
        // lies, so the two form one component.
        page.fill(kLeft, 200, kLeft + kColumns * kWidth + 1, kTop);
        for (int i = 0; speck != 0 && i < 900; i++) {
            // 20 rows of 45 spots. The lowest row starts at y 471, so even spots of 9 rows end
            // above the table.
            const int x = kLeft + 5 + i % 45 * 13, y = 205 + i / 45 * 14;
            for (int row = 0; row < speck; row++)
                page.clear(x + row / 2, y + row, x + speck - 1, y + row);
            // Only the largest spot has room for a black pixel with white all round it: its row 5
            // is clear from x + 2 to x + 8.
            if (speck > 5) page.set(x + 6, y + 5);
        }
        for (int i = 0; i < kRows * kColumns; i++) {
            const int x = kLeft + i % kColumns * kWidth, y = kTop + i / kColumns * kHeight;
            // The extra pixel makes neighbouring cells overlap by two, so they share walls and the
            // table is one component.
            draw_frame(page, x, y, x + kWidth + 1, y + kHeight + 1);
            draw_letters(page, x + 20, y + 14, i % kColumns == 2 ? 2 : 5, 1, 12);
        }
        const AnalysedPage analysed(page);
        int in_table = 0;
        for (const SectionBlock* text : analysed.texts)
            in_table += text->y0 > kTop;
        EXPECT_EQ(in_table, kRows * kColumns);
    }
}

// ---- ground regions

struct Child {
    // `white` is the number of a white area, from 1. x is measured from that area's left edge, y
    // from the top of the block.
    int white, x, y, width, height;
};

/// A block of 400 x 400 with white areas side by side, each 400 / whites wide.
RectBlock* block_with(int whites, uint16_t kind, const std::vector<Child>& children) {
    // Turns sizes into inclusive corners. Braces don't let an int variable narrow silently, hence
    // the casts.
    const auto place = [](ErectRect& r, int x, int y, int width, int height) {
        copy_rect_erect({static_cast<int16_t>(x), static_cast<int16_t>(x + width - 1),
                         static_cast<int16_t>(y), static_cast<int16_t>(y + height - 1)},
                        r);
    };
    RectBlock* block = bm_block_rect();
    block->kind = kind;
    place(*block, 0, 0, 400, 400);
    for (int i = 0; i < whites; i++) {
        WhiteArea* white = bm_new<WhiteArea>();
        // Multiplying before dividing keeps the areas side by side: three of them start at 0, 133
        // and 266, each 133 wide.
        place(*white, i * 400 / whites, 0, 400 / whites, 400);
        white->serial = static_cast<uint16_t>(++block->white_count);
        append_node(block->whites(), white);
    }
    for (const Child& c : children) {
        RectBlock* child = new_rectblock(block);
        // The maximum avoids a division by zero for a block without white areas. A number past the
        // last area puts the child outside the block: 9 with one area gives x = 8 * 400 = 3200.
        place(*child, (c.white - 1) * 400 / std::max(whites, 1) + c.x, c.y, c.width, c.height);
        child->kind = kText;
        child->ground_no = static_cast<uint16_t>(c.white);
        child->density = 40;
    }
    return block;
}

std::vector<Child> line(int white, int letters) {
    // The letters alternate between y 20 and y 90. Six of them end at column 74, which still fits
    // a panel of 80 columns, the width of one in five.
    std::vector<Child> out;
    for (int i = 0; i < letters; i++)
        out.push_back({white, 5 + 12 * i, 20 + 70 * (i % 2), 10, 16});
    return out;
}

struct RegionCase {
    const char* name;
    int whites;
    uint16_t before;
    std::vector<Child> children;
    uint16_t after;
    std::vector<int> kept;  // white areas that become regions
};

TEST(GroundRegions, OnlyReadableWhiteAreasBecomeOne) {
    std::vector<Child> strokes;
    for (int i = 0; i < 6; i++)
        strokes.push_back({1, 10, 60 * i, 150, 40});
    std::vector<Child> two_panels = line(1, 8), outside = line(1, 3);
    for (const Child& c : line(2, 3))
        two_panels.push_back(c);
    outside.push_back({9, 0, 300, 10, 10});

    const RegionCase cases[] = {
        {"no contents", 3, kFrame, {}, kPicture, {}},
        {"two panels with text", 2, kFrame, two_panels, kFrame, {1, 2}},
        {"text in one of five panels", 5, kFrame, line(3, 6), kPicture, {3}},
        {"a few specks in one of five",
         5,
         kPicture,
         {{3, 5, 5, 3, 3}, {3, 5, 300, 3, 3}},
         kPicture,
         {}},
        {"a small spot in a picture", 1, kPicture, {{1, 50, 50, 10, 10}}, kPicture, {}},
        {"the same in a frame", 1, kFrame, {{1, 50, 50, 10, 10}}, kFrame, {1}},
        {"long strokes", 2, kFrame, strokes, kPicture, {}},
        {"a child without a white area", 1, kFrame, outside, kFrame, {1}},
    };
    for (const RegionCase& c : cases) {
        SCOPED_TRACE(c.name);
        // The blank page only supplies the map. The block under test is built by hand and is not
        // linked into the traced root.
        DrawnPage page(420, 420, 100);
        TracedPage traced(page);
        RectBlock* block = block_with(c.whites, c.before, c.children);
        multi_group_rearrange(traced.map(), block);
        EXPECT_EQ(block->kind, c.after);
        ASSERT_EQ(block->white_count, static_cast<int>(c.kept.size()));
        ASSERT_EQ(count_block(block->nt_head), static_cast<int>(c.kept.size()));
        // Contents and white areas have moved down into the regions, so the block's own lists are
        // empty while white_count gives the number of regions.
        EXPECT_EQ(block->text_head, nullptr);
        EXPECT_EQ(block->white_head, nullptr);

        const RectBlock* region = block->nt_head;
        for (size_t i = 0; i < c.kept.size(); i++, region = region->next) {
            EXPECT_EQ(region->kind, kGround);
            // Regions are numbered anew, but a white area keeps its serial. With text in panel 3
            // of five, region 1 has the serial 3, and its children change from 3 to 1.
            EXPECT_EQ(region->ground_no, i + 1);
            EXPECT_EQ(region->white_head->serial, c.kept[i]);
            EXPECT_EQ(region->x0, region->white_head->x0);
            EXPECT_EQ(count_block(region->text_head), region->text_count);
            for (const RectBlock* b = region->text_head; b != nullptr; b = b->next)
                EXPECT_EQ(b->ground_no, region->ground_no);
        }
    }
}

TEST(GroundRegions, DominantChildIsClassifiedAgain) {
    DrawnPage page(420, 420, 100);
    TracedPage traced(page);
    // The child covers 300 by 300 of 400 by 400 pixels, about 56 percent. It goes in as kText and
    // has to come out among the region's non-texts with its kind reset.
    RectBlock* block = block_with(1, kFrame, {{1, 20, 20, 300, 300}});
    multi_group_rearrange(traced.map(), block);
    ASSERT_EQ(block->white_count, 1);
    const RectBlock* region = block->nt_head;
    EXPECT_EQ(region->text_head, nullptr);
    ASSERT_NE(region->nt_head, nullptr);
    EXPECT_EQ(region->nt_head->kind, kUndetermined);
}

// ---- stroke pictures

struct StrokeCase {
    const char* name;
    bool built;
    std::vector<Rect> bars;  // x0, x1, y0, y1
};

TEST(StrokePictures, FewStrokesThatMeet) {
    // The number of bars alone doesn't decide: the open box and the stairs have five each. Nor
    // does meeting at a corner, since the thick corner has one bar 21 pixels thick next to one of
    // 3.
    const StrokeCase cases[] = {
        {"corner", true, {{50, 52, 50, 150}, {50, 150, 148, 150}}},
        {"T", true, {{100, 102, 50, 150}, {50, 150, 50, 52}}},
        {"cross", true, {{100, 102, 50, 150}, {50, 150, 100, 102}}},
        {"I", true, {{100, 102, 50, 150}, {50, 150, 50, 52}, {50, 150, 148, 150}}},
        {"door", true, {{50, 52, 50, 150}, {148, 150, 50, 150}, {50, 150, 50, 52}}},
        {"H", true, {{50, 52, 50, 150}, {148, 150, 50, 150}, {50, 150, 100, 102}}},
        {"open box",
         true,
         {{50, 52, 50, 150},
          {148, 150, 50, 150},
          {50, 150, 50, 52},
          {50, 90, 148, 150},
          {110, 150, 148, 150}}},
        {"comb",
         false,
         {{50, 200, 50, 52},
          {50, 52, 50, 150},
          {80, 82, 50, 150},
          {110, 112, 50, 150},
          {140, 142, 50, 150},
          {170, 172, 50, 150}}},
        {"thick corner", false, {{50, 52, 50, 150}, {50, 150, 130, 150}}},
        {"stairs",
         false,
         {{50, 52, 50, 100},
          {50, 100, 98, 100},
          {98, 100, 98, 150},
          {98, 150, 148, 150},
          {148, 150, 148, 200}}},
    };
    for (const StrokeCase& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(300, 300, 100);
        // A Rect lists x0, x1, y0, y1, while fill takes one corner and then the other.
        for (const Rect& bar : c.bars)
            page.fill(bar.x0, bar.y0, bar.x1, bar.y1);
        TracedPage traced(page);
        RectBlock* block = traced.root->text_head;
        const int64_t area = outline_area(block);
        if_JSOLID(block);
        EXPECT_EQ((block->flags & kStrokePicture) != 0, c.built);
        EXPECT_EQ(outline_area(block), area) << "the marks are cleared";
    }
}

// The text inside an open box was a neighbour in the container; now the box holds it.
TEST(StrokePictures, OpenBoxTakesItsText) {
    DrawnPage page(300, 300, 100);
    page.fill(50, 50, 200, 51), page.fill(50, 50, 51, 150), page.fill(199, 50, 200, 150);
    // The bottom is open from column 111 to 129, so the ink alone encloses nothing.
    page.fill(50, 149, 110, 150), page.fill(130, 149, 200, 150);
    draw_letters(page, 70, 80, 3, 1, 14);
    TracedPage traced(page);
    rearrange_rectblock(traced.root);
    RectBlock* container = traced.root->text_head;
    transfer_block(1, 0, container, traced.root, traced.root);
    RectBlock* box = copy_to_nontexts(container);
    // Called on the container, but the flag, the letters and the new white area are expected on
    // the box that copy_to_nontexts returned. That call therefore has to come first.
    if_JSOLID(container);

    EXPECT_TRUE(box->flags & kStrokePicture);
    EXPECT_EQ(container->text_head, nullptr);
    ASSERT_EQ(count_block(box->text_head), 3);
    EXPECT_EQ(box->text_count, 3);
    ASSERT_EQ(box->white_count, 1);
    const WhiteArea* inside = box->white_head;
    // The clear space is 147 by 97 pixels, and the outline reaches one pixel into the wall on each
    // side. The area is that of a full rectangle, so the gap in the bottom is closed by a straight
    // edge.
    EXPECT_EQ(outline_area(inside), 149 * 99);
    for (const RectBlock* b = box->text_head; b != nullptr; b = b->next) {
        EXPECT_EQ(b->ground_no, inside->serial);
        EXPECT_TRUE(if_bs_rect_within(*b, *inside));
    }
}

}  // namespace
}  // namespace nuv::layout
