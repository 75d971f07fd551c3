// Distances between sections and blocks, and what lies between them.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

// Side of the map in pixels, so coordinates run from 0 to 79. It is also the page size in the
// settings and the start value for a smallest distance, as no two pixels in a row are that far
// apart.
constexpr int kSide = 80;

// The casts are needed because braces refuse to narrow an int that isn't a constant.
Rect rect(int x0, int x1, int y0, int y1) {
    return {static_cast<int16_t>(x0), static_cast<int16_t>(x1), static_cast<int16_t>(y0),
            static_cast<int16_t>(y1)};
}

/// Pixels on a small map, and the block they make.
class Ink {
  public:
    // Rows lie one after the other, so pixel (1, 2) has index 161. The range isn't checked; x and
    // y must be on the map.
    bool& at(int x, int y) { return pixels_[y * kSide + x]; }
    void fill(const Rect& r) {
        for (int y = r.y0; y <= r.y1; y++)
            for (int x = r.x0; x <= r.x1; x++)
                at(x, y) = true;
    }
    // Edges are part of the rectangle, as in fill, so one pixel on the border is enough.
    bool in(const Rect& r) {
        for (int y = r.y0; y <= r.y1; y++)
            for (int x = r.x0; x <= r.x1; x++)
                if (at(x, y)) return true;
        return false;
    }
    RectBlock* block(int kind = kPicture) {
        // Starts inside out, so that the first pixel sets all four edges. At least one pixel must
        // be set; on an empty map the box would stay inverted.
        Rect box = rect(kSide, -1, kSide, -1);
        for (int y = 0; y < kSide; y++)
            for (int x = 0; x < kSide; x++)
                if (at(x, y)) compare_rect(rect(x, x, y, y), box);
        RectBlock* b = bm_block_rect();
        copy_rect_erect(box, *b);
        b->kind = static_cast<uint16_t>(kind);
        // The height comes from the copied box, so the box has to be set first.
        b->runs = new_runs(b->height);
        for (int y = box.y0; y <= box.y1; y++) {
            std::vector<RunPair> runs;
            for (int16_t x = 0; x < kSide; x++) {
                if (!at(x, y)) continue;
                // A run opens where the left neighbour is white, and every black pixel then moves
                // its end. Pixels 3, 4 and 7 give the runs 3 to 4 and 7 to 7.
                if (x == 0 || !at(x - 1, y)) runs.push_back({x, x});
                runs.back().end = x;
            }
            // A row without ink inside the box still gets a record, with no runs, so each row can
            // be looked up by its distance from the top.
            RowRecord* row = b->runs[y - box.y0] = new_row(static_cast<int>(runs.size()));
            std::copy(runs.begin(), runs.end(), row->pairs());
        }
        return b;
    }

  private:
    // A vector of bool packs its bits and couldn't hand out the bool& that at returns. Zeroed
    // chars read as false, so the map starts white. It must be declared before pixels_, which
    // points into it.
    std::vector<char> storage_ = std::vector<char>(kSide * kSide);
    bool* pixels_ = reinterpret_cast<bool*>(storage_.data());
};

SectionBlock* section_around(RectBlock* block, SectionBlock* section) {
    section->kind = block->kind;
    fadd_block_into_section(block, section);
    return section;
}
// Makes a text section of plain boxes, without runs. The section is reconfigured once, after all
// its blocks are in.
SectionBlock* text(SectionBlock* container, const std::vector<Rect>& rects) {
    SectionBlock* section = new_section(container);
    section->kind = kText;
    for (const Rect& r : rects) {
        RectBlock* b = bm_block_rect();
        copy_rect_erect(r, *b);
        fadd_block_into_section(b, section);
    }
    reconfigure_section_of_block(section);
    return section;
}

class SectionGeometry : public testing::Test {
  protected:
    SectionGeometry() {
        // The settings are global, so values left by another test are cleared before the ones used
        // here are set.
        settings = {};
        settings.IMAGE_WIDTH = settings.IMAGE_HEIGHT = kSide;
        settings.MAXFONT_HRI = settings.MAXFONT_VRI = 100;
        settings.C_SIZE = 10, settings.C_SIZE2 = 20;
        settings.VSPOINTI = settings.HSPOINTI = 4;
    }
    int any(int below) { return static_cast<int>(random_() % below); }
    // Picks a corner inside the range and then an end between that corner and the limit. The
    // result is never inverted, never leaves the range and has at least one pixel.
    Rect any_rect(int x0, int x1, int y0, int y1) {
        const int x = x0 + any(x1 - x0 + 1), y = y0 + any(y1 - y0 + 1);
        return rect(x, x + any(x1 - x + 1), y, y + any(y1 - y + 1));
    }

    // The seed is fixed and every test gets a fresh fixture, so a failing round can be repeated
    // regardless of which tests ran before.
    std::mt19937 random_{3};
};

// Where two inks share rows but no columns, their distance is the smallest one along a row.
TEST_F(SectionGeometry, DistanceBesideIsTheSmallestAlongRows) {
    for (int round = 0; round < 400; round++) {
        const test::Arena arena(1 << 18);
        Ink left, right;
        for (int i = 0; i < 6; i++) {
            left.fill(any_rect(0, 35, 10, 60));
            right.fill(any_rect(45, 79, 10, 60));
        }
        // The strips also guarantee that the searches below end, since every row has ink on both
        // sides.
        left.fill(rect(5, 6, 10, 60));  // both reach over all rows
        right.fill(rect(75, 76, 10, 60));
        int expected = kSide;
        for (int y = 10; y <= 60; y++) {
            // Starts at the innermost column each side may use and walks outwards to the first
            // ink. The distance is the difference of the columns, not the white between them: 35
            // and 45 give 10, the smallest possible value.
            int a = 35, b = 45;
            while (!left.at(a, y))
                a--;
            while (!right.at(b, y))
                b++;
            expected = std::min(expected, b - a);
        }
        ASSERT_EQ(dist_ntblk_ntblk(left.block(), right.block(), 0), expected) << round;
        ASSERT_EQ(dist_ntblk_ntblk(right.block(), left.block(), 0), expected) << round;
    }
}

// A box in the mouth of a C: the nearest ink may be beside, above or below it.
TEST_F(SectionGeometry, DistanceInANotchLooksAllAround) {
    // The back covers columns 10 to 20, the upper arm ends at row 19 and the lower one starts at
    // row 60. A box from row 23 is 23 - 19 = 4 below the upper arm, and one down to row 57 is 3
    // above the lower. The last box is right of both arms, which end at column 70, so only the
    // back counts: 75 - 20 = 55.
    const struct {
        Rect inner;
        int distance;
    } cases[] = {
        {rect(30, 60, 30, 50), 10},  // the back of the C
        {rect(40, 60, 23, 50), 4},   // its upper arm
        {rect(40, 60, 30, 57), 3},   // its lower arm
        {rect(15, 60, 30, 50), 0},   // on the back
        {rect(75, 79, 30, 50), 55},  // outside, on rows where only the back has ink
    };
    for (const auto& c : cases) {
        const test::Arena arena(1 << 18);
        Ink frame;
        frame.fill(rect(10, 20, 10, 70)), frame.fill(rect(10, 70, 10, 19));
        frame.fill(rect(10, 70, 60, 70));
        RectBlock* inner = bm_block_rect();
        copy_rect_erect(c.inner, *inner);
        // Measured first as a block without runs, then with runs that fill its box. Both must give
        // the same distance, in either order of arguments.
        EXPECT_EQ(dist_ntblk_ntblk(frame.block(), inner, 0), c.distance);
        inner->runs = full_runs(*inner);
        EXPECT_EQ(dist_ntblk_ntblk(frame.block(), inner, 0), c.distance);
        EXPECT_EQ(dist_ntblk_ntblk(inner, frame.block(), 0), c.distance);
    }
}

TEST_F(SectionGeometry, PictureDistanceTakesTheNearestMemberOfAGroup) {
    const test::Arena arena;
    SectionBlock* container = bm_sectionblock();
    Ink near, far;
    near.fill(rect(10, 20, 10, 20)), far.fill(rect(60, 70, 10, 20));
    SectionBlock* picture = section_around(far.block(), new_ntsection(container));
    // The far picture becomes a member of a new group, and the near one is then added beside it.
    SectionBlock* group = get_dummy_level(container, picture);
    section_around(near.block(), new_ntsection(group));
    SectionBlock* words = text(container, {rect(10, 30, 28, 40)});
    // The near picture ends at row 20 above words that start at row 28, hence 8. The far one alone
    // is 60 - 30 = 30 columns to the right, the larger of its two offsets.
    EXPECT_EQ(dist_pic_sec(group, words, 0), 8);
    EXPECT_EQ(dist_pic_sec(picture, words, 0), 30);

    // A container without an outline is measured through what it holds.
    RectBlock* merged = bm_block_rect();
    copy_rect_erect(*picture, *merged);
    // The old block becomes a part of the merged one before the section lets go of it; otherwise
    // nothing would lead to it any more. The merged block has a box but no runs.
    append_node(merged->texts(), picture->block_head);
    picture->block_head = picture->block_tail = merged;
    // The side of the page stands for no distance found. Measured from the block itself, the next
    // check still reaches the old outline through its parts and gets 30.
    EXPECT_EQ(dist_pic_sec(picture, words, 0), kSide);  // of text alone nothing is measured
    EXPECT_EQ(dist_ntblk_sec(words, merged, 0), 30);
    EXPECT_EQ(cross_sec_secline(words, text(container, {rect(60, 70, 28, 40)}), container), 0);
}

// Two columns of text of equal extent have no notches: only ink in the gap between them counts.
TEST_F(SectionGeometry, InkInTheGapSeparates) {
    int separated = 0;
    for (int round = 0; round < 600; round++) {
        const test::Arena arena(1 << 18);
        SectionBlock* container = bm_sectionblock();
        const bool stacked = round % 2;
        const Rect first = stacked ? rect(20, 60, 5, 30) : rect(5, 30, 20, 60);
        const Rect second = stacked ? rect(20, 60, 45, 75) : rect(45, 75, 20, 60);
        // Includes the facing edges of both texts, row or column 30 and 45, so ink that only
        // touches an edge counts as well.
        const Rect gap = stacked ? rect(20, 60, 30, 45) : rect(30, 45, 20, 60);
        SectionBlock *a = text(container, {first}), *b = text(container, {second});
        Ink ink;
        for (int i = 1 + any(3); i > 0; i--) {
            // At most 74 plus 5 more pixels, so the ink never leaves the map.
            const int x = any(75), y = any(75);
            ink.fill(rect(x, x + any(5), y, y + any(5)));
        }
        section_around(ink.block(), new_ntsection(container));
        ASSERT_EQ(cross_sec_secline(a, b, container), ink.in(gap)) << round;
        ASSERT_EQ(cross_sec_secline(b, a, container), ink.in(gap)) << round;
        // Given the box of the second text in place of its section, the answer must be the same.
        ASSERT_EQ(cross_blk_secline(a, b, second, container), ink.in(gap)) << round;
        separated += ink.in(gap);
    }
    // Shows that the random ink tested both answers: of 600 rounds, more than 100 had ink in the
    // gap and more than 100 had none.
    EXPECT_GT(separated, 100);
    EXPECT_LT(separated, 500);
}

TEST_F(SectionGeometry, WhatSeparatesTwoSections) {
    const std::vector<Rect> upper = {rect(10, 60, 5, 20)}, lower = {rect(10, 60, 40, 60)};
    // Leaves a notch at columns 41 to 60 beside the lower text. A halftone that starts at column
    // 50 is in it and separates; one that starts at column 60 only meets its last column and
    // doesn't.
    const std::vector<Rect> shorter = {rect(10, 40, 40, 60)};
    // Two Ls that grip into each other: their rectangles overlap, their outlines don't.
    const std::vector<Rect> l = {rect(5, 10, 5, 70), rect(5, 70, 60, 70)};
    // Between the arms, columns 11 to 59 stay white down to the foot at row 60, and there the
    // small picture stands. The upright rule at column 73 is beyond both outlines, which end at
    // 70.
    const std::vector<Rect> grip = {rect(20, 70, 5, 10), rect(60, 70, 5, 50)};
    const struct {
        const char* name;
        std::vector<Rect> a, b;
        int kind;
        Rect ink;
        int separated;
    } cases[] = {
        {"rule across the gap", upper, lower, kHorizontalRule, rect(10, 60, 30, 31), 1},
        {"rule that material stands on", upper, lower, kHorizontalRule | kMaterialBefore,
         rect(10, 60, 30, 31), 0},
        {"rule beside both", upper, lower, kVerticalRule, rect(65, 66, 5, 60), 0},
        {"halftone across the gap", upper, lower, kHalftone, rect(10, 60, 30, 31), 0},
        {"halftone beyond the notch", upper, shorter, kHalftone, rect(60, 70, 30, 50), 0},
        {"halftone in the notch", upper, shorter, kHalftone, rect(50, 70, 30, 50), 1},
        {"picture between the arms", l, grip, kPicture, rect(30, 35, 30, 32), 1},
        {"upright rule outside the arms", l, grip, kVerticalRule, rect(73, 74, 5, 70), 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const test::Arena arena(1 << 18);
        SectionBlock* container = bm_sectionblock();
        SectionBlock *a = text(container, c.a), *b = text(container, c.b);
        Ink ink;
        ink.fill(c.ink);
        section_around(ink.block(c.kind), new_ntsection(container));
        EXPECT_EQ(cross_sec_secline(a, b, container), c.separated);
    }
}

TEST_F(SectionGeometry, OthersInTheWay) {
    const test::Arena arena;
    SectionBlock* container = bm_sectionblock();
    SectionBlock *a = text(container, {rect(0, 20, 0, 10)}),
                 *b = text(container, {rect(50, 70, 0, 10)});
    // Set by hand, so that both sections count as lines that run across.
    a->dir = b->dir = kHorizontal;
    EXPECT_EQ(touch_other_sec(a, b, container), nullptr);
    SectionBlock* edge = text(container, {rect(0, 70, 9, 30)});  // reaches two rows into the lines
    EXPECT_EQ(touch_other_sec(a, b, container), edge);
    // This one ignores the text at the lower edge, which runs below both lines, and reports only
    // the later one that lies in the gap, columns 30 to 40 between 20 and 50.
    EXPECT_EQ(touch_other_sec2(a, b, container), nullptr);
    EXPECT_EQ(touch_sec_vrange(a, b, container), edge);
    EXPECT_EQ(touch_sec_hrange(a, b, container), nullptr);
    SectionBlock* between = text(container, {rect(30, 40, 9, 30)});
    EXPECT_EQ(touch_other_sec2(a, b, container), between);

    // A picture counts by its ink. One around both is no obstacle at all.
    int real;
    Ink ink;
    ink.fill(rect(30, 32, 5, 50)), ink.fill(rect(5, 60, 50, 52));
    SectionBlock* picture = section_around(ink.block(), new_ntsection(container));
    EXPECT_EQ(touch_other_ntsec(a, b, container, &real), picture);
    EXPECT_EQ(real, 1);
    // Rows 5 to 10 are all that the picture's ink shares with the two lines. Emptying their runs
    // leaves the box as it was, so the picture is still returned, now with real at 0.
    RectBlock* block = picture->block_head;
    for (int y = 5; y <= 10; y++)
        block->runs[y - 5]->count = 0;
    EXPECT_EQ(touch_other_ntsec(a, b, container, &real), picture);
    EXPECT_EQ(real, 0);
    // Only the section's box changes; stretched over the whole map, it encloses both texts.
    copy_rect_erect(rect(0, 79, 0, 79), *picture);
    EXPECT_EQ(touch_other_ntsec(a, b, container, &real), nullptr);
}

// A line of a headline above two columns holds their first lines together.
TEST_F(SectionGeometry, NeighbourOverTheGap) {
    for (const bool spans : {true, false}) {
        const test::Arena arena;
        SectionBlock* container = bm_sectionblock();
        SectionBlock* a = text(container, {rect(0, 25, 20, 30)});
        SectionBlock* b = text(container, {rect(45, 70, 20, 30)});
        // At full width the headline lies over both columns. Ending at 30 it covers the first and
        // a little of the gap but stops short of the second, which starts at 45.
        text(container, {rect(0, spans ? 70 : 30, 0, 10)});
        EXPECT_EQ(common_hneighbor(a, b, container), spans);
    }
}

}  // namespace
}  // namespace nuv::layout
