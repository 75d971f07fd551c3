// Undetermined blocks: on drawn pages, what they are made of and what lies around them.
#include "layout/blocks/undetermined.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"

namespace nuv::layout {
namespace {

using test::DrawnPage;
using test::TracedPage;

using Draw = std::function<void(DrawnPage&)>;

/// The component whose rectangle begins at this pixel of a page that isn't reduced.
RectBlock* component_at(TracedPage& page, int x, int y) {
    // The map has a margin of two pixels on the left and one at the top, so a drawing that starts
    // at page pixel (40, 40) has its rectangle at (42, 41). That corner may be blank, as with a
    // cross. The search covers the root's text list, so ask before make_unknown() takes the block
    // out of it.
    for (RectBlock* b = page.root->text_head; b != nullptr; b = b->next)
        if (b->x0 == x + 2 && b->y0 == y + 1) return b;
    return nullptr;
}
RectBlock* make_unknown(TracedPage& page, RectBlock* block) {
    // Moves the block from the root's text list to its non-text list. It stays the same node, so
    // callers go on using the pointer they passed.
    transfer_block(1, 0, block, page.root, page.root);
    return block;
}
/// Gives the page text of 14 pixels.
void set_text_size(TracedPage& page) {
    // Sizes are kept in tenths of a pixel, so 14 pixels are 140. The root must exist already, so
    // call this after tracing and before the function under test.
    page.root->text_h10 = page.root->text_w10 = 140;
    settings.text_length = settings.text_width = 140;
}
/// The lower right corner of a box: most of its rectangle is outside its outline.
void draw_corner(DrawnPage& page, int x0, int y0, int x1, int y1) {
    // Both ends are inclusive, so the strokes are two pixels thick. The left and upper sides stay
    // open, and what is drawn inside must keep clear of the strokes to be a component of its own.
    page.fill(x0, y1 - 1, x1, y1);
    page.fill(x1 - 1, y0, x1, y1);
}

// ---- pieces at full resolution

TEST(Undetermined, FallsApartAtFullResolution) {
    struct Case {
        const char* name;
        std::vector<int> texts, others;  // widths in the map
        std::vector<int> kinds;          // of the others
        Draw draw;
    };
    // Gaps of two pixels vanish in the map.
    const auto letters = [](DrawnPage& page, int x, int y, int columns, int rows) {
        // A letter covers 24 pixels and starts 26 after the one before it. Three in a row take 2 *
        // 26 + 24 = 76 page pixels, the 38 map pixels expected in the first case.
        for (int row = 0; row < rows; row++)
            for (int i = 0; i < columns; i++)
                page.fill(x + 26 * i, y + 26 * row, x + 26 * i + 23, y + 26 * row + 23);
    };
    const Case cases[] = {
        {"letters", {38}, {}, {}, [&](DrawnPage& p) { letters(p, 40, 40, 3, 3); }},
        {"slab", {}, {60}, {kUndetermined}, [](DrawnPage& p) { p.fill(40, 40, 159, 99); }},
        {"letter on a slab",
         {12},
         {100},
         {kUndetermined},
         [&](DrawnPage& p) {
             // The letter ends at row 63 and the slab starts at row 66, so two blank rows are all
             // that parts them. They come out as 24 / 2 = 12 and 200 / 2 = 100 map pixels.
             letters(p, 60, 40, 1, 1);
             p.fill(40, 66, 239, 125);
         }},
        {"letters under a rule",
         {12, 12},
         {120},
         {kHorizontalRule},
         [&](DrawnPage& p) {
             p.fill(40, 40, 279, 43);
             letters(p, 60, 46, 1, 2);
         }},
        {"dots",
         {},
         {29},
         {kUndetermined},
         [](DrawnPage& p) {
             // Fifteen dots in a row, two pixels wide and starting four apart, take 14 * 4 + 2 =
             // 58 page pixels or 29 on the map. They must come out as one undetermined block, not
             // as 225 texts.
             for (int i = 0; i < 225; i++)
                 p.fill(40 + i % 15 * 4, 40 + i / 15 * 4, 41 + i % 15 * 4, 41 + i / 15 * 4);
         }},
        {"small print: two specks behind each letter",
         {53},
         {},
         {},
         [&](DrawnPage& p) {
             // The columns start at 40, 76 and 112, and the last specks end at 145. That makes 106
             // page pixels, 53 on the map. There are 18 specks to 9 letters, and the result must
             // still be one text.
             for (int x = 40; x < 148; x += 36) {
                 letters(p, x, 40, 1, 3);
                 for (int y = 40; y < 118; y += 26) {
                     p.fill(x + 26, y, x + 33, y + 7);
                     p.fill(x + 26, y + 10, x + 33, y + 17);
                 }
             }
         }},
        {"specks around a slab", {}, {100}, {kUndetermined}, [](DrawnPage& p) {
             p.fill(40, 46, 239, 125);
             // Eight specks, two blank rows above the slab. They must leave no block of their own
             // in either list.
             for (int x = 40; x < 200; x += 20)
                 p.fill(x, 40, x + 3, 43);
         }}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(600, 400, 200);
        c.draw(page);
        TracedPage traced(page);
        // The premise of the cases: on the map the whole drawing is still one component, so
        // whatever falls apart below does so because of the page's own pixels.
        ASSERT_EQ(traced.root->text_count, 1);
        set_text_size(traced);
        // An arbitrary number set on the block before the check. Finding it on the texts below
        // shows that they took it over from the block they came from.
        make_unknown(traced, traced.root->text_head)->ground_no = 3;
        check_unknown_image(traced.root);

        std::vector<int> texts, others, kinds;
        for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next) {
            texts.push_back(b->width);
            EXPECT_EQ(b->kind, kText);
            EXPECT_EQ(b->ground_no, 3);
            // The pieces are nearly solid rectangles, so an outline has to enclose more than nine
            // tenths of its own. One that still ran around the whole former block would enclose
            // too much and fail the second check.
            EXPECT_GT(outline_area(b), b->width * b->height * 9 / 10);
            EXPECT_LE(outline_area(b), b->width * b->height) << "not cut to the piece";
        }
        for (const RectBlock* b = traced.root->nt_head; b != nullptr; b = b->next) {
            others.push_back(b->width);
            kinds.push_back(b->kind);
        }
        EXPECT_EQ(texts, c.texts);
        EXPECT_EQ(others, c.others);
        EXPECT_EQ(kinds, c.kinds);
    }
}

// ---- contents

TEST(Undetermined, JudgedByItsContents) {
    struct Case {
        const char* name;
        // The answer expected of block_contained(). In these cases 0 is an empty corner, 2 one
        // filled by letters, 3 a small one with dots, and 1 the rest, even a stroke with nothing
        // inside.
        int contents;
        Draw draw;
    };
    const auto dots = [](DrawnPage& page, int n) {
        // Five dots to a row, so six make a full row and one dot at (42, 45). Both cases draw the
        // same six; the block grows from 41 to 56 rows and the answer changes from 3 to 1.
        for (int i = 0; i < n; i++)
            page.set(42 + 3 * (i % 5), 42 + 3 * (i / 5));
    };
    const auto letters = [](DrawnPage& page, int x, int y, int columns, int rows) {
        for (int i = 0; i < columns * rows; i++) {
            const int left = x + i % columns * 18, top = y + i / columns * 18;
            page.fill(left, top, left + 13, top + 13);
        }
    };
    const Case cases[] = {
        {"nothing inside", 0, [](DrawnPage& p) { draw_corner(p, 40, 40, 80, 80); }},
        {"dots", 3,
         [&](DrawnPage& p) {
             draw_corner(p, 40, 40, 80, 80);
             dots(p, 6);
         }},
        {"dots in a larger block", 1,
         [&](DrawnPage& p) {
             draw_corner(p, 40, 40, 80, 95);
             dots(p, 6);
         }},
        {"full of letters", 2,
         [&](DrawnPage& p) {
             // Nine letters of 14 x 14 pixels cover 1764 of the block's 58 x 58 = 3364, a little
             // over half. The four of the next case cover 784, less than a quarter.
             draw_corner(p, 40, 40, 97, 97);
             letters(p, 41, 41, 3, 3);
         }},
        {"a few letters", 1,
         [&](DrawnPage& p) {
             draw_corner(p, 40, 40, 97, 97);
             letters(p, 41, 41, 2, 2);
         }},
        {"a word on a line", 2,
         [&](DrawnPage& p) {
             draw_corner(p, 40, 40, 170, 58);
             letters(p, 41, 41, 7, 1);
         }},
        {"a letter on a line", 1,
         [&](DrawnPage& p) {
             draw_corner(p, 40, 40, 170, 58);
             letters(p, 41, 41, 1, 1);
         }},
        {"a stroke", 1, [](DrawnPage& p) { p.fill(40, 40, 220, 42); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(400, 300, 100);
        c.draw(page);
        TracedPage traced(page);
        set_text_size(traced);
        RectBlock* block = make_unknown(traced, component_at(traced, 40, 40));
        // The mask asks for two kinds at once. The letters and dots are still in the text list
        // here, since make_unknown() moved just the outer block.
        EXPECT_EQ(block_contained(block, traced.root, kUndetermined | kText, traced.map()),
                  c.contents);
    }
}

TEST(Undetermined, AmongThreeOfItsKindIsNotItsContents) {
    for (const int siblings : {2, 3}) {
        DrawnPage page(400, 300, 100);
        // Each corner reaches three pixels farther than the one before. With strokes of two pixels
        // that leaves one blank pixel between them, enough to keep them separate components.
        for (int i = 0; i <= siblings; i++)  // corners, one in the other
            draw_corner(page, 40, 40, 80 + 3 * i, 80 + 3 * i);
        TracedPage traced(page);
        // Ends because each call takes the head out of the text list. The corners must all be
        // moved, as the mask below asks for undetermined blocks alone.
        while (traced.root->text_head != nullptr)
            make_unknown(traced, traced.root->text_head);
        ASSERT_EQ(count_block(traced.root->nt_head), siblings + 1);
        EXPECT_EQ(block_contained(traced.root->nt_head, traced.root, kUndetermined, traced.map()),
                  siblings > 2 ? 1 : 0);
    }
}

// Boxes are x0, x1, y0, y1 on the map, where the corner takes columns 42 to 99 and rows 41 to 98,
// its right stroke columns 98 and 99. The first box stops at column 80, in the blank inside. The
// second reaches column 98 and touches the stroke. The third has the stroke's columns but ends at
// row 40, one above it.
TEST(Undetermined, OutlineReachesIntoARectangle) {
    DrawnPage page(200, 200, 100);
    draw_corner(page, 40, 40, 97, 97);
    TracedPage traced(page);
    const RectBlock* corner = traced.root->text_head;
    EXPECT_FALSE(run_hits(corner, {50, 80, 50, 80})) << "inside its rectangle only";
    EXPECT_TRUE(run_hits(corner, {50, 98, 50, 80}));
    EXPECT_FALSE(run_hits(corner, {98, 99, 10, 40})) << "above it";
}

// ---- surroundings

struct Spot {
    // Position and size on the page, unlike the inclusive corners that fill() takes: 14 pixels
    // from 80 end at 93.
    int x, y, width, height;
};

// no_text_around() has two results: its answer, and the block's kind, which it may change. So the
// kind is compared after the call. Where the answer is 0 the kind stays undetermined; halftone and
// picture come with a 1.
TEST(Undetermined, JudgedByTheTextAround) {
    struct Case {
        const char* name;
        int answer;
        int kind;
        Spot block;
        std::vector<Spot> text;
    };
    // Letters of 14 pixels: text up to 25 pixels away counts.
    const Spot square{100, 100, 40, 40}, slab{100, 100, 90, 90}, bar{100, 100, 40, 200};
    // The square covers columns 100 to 139. Letters on the left end at 93 and those on the right
    // begin at 146, six blank pixels away on both sides.
    const Spot left1{80, 102, 14, 14}, left2{80, 122, 14, 14};
    const Spot right1{146, 102, 14, 14}, right2{146, 122, 14, 14};
    // Small changes tip the result. The bar ends at row 299, and one letter at row 320 keeps it
    // from becoming a halftone. Two lines on each side give 0, but with a further letter 16 rows
    // above the square the answer is 1 again.
    const Case cases[] = {
        {"nothing", 1, kUndetermined, square, {}},
        {"a solid bar alone", 1, kHalftone, bar, {}},
        {"a solid bar in a line", 1, kUndetermined, bar, {{112, 320, 14, 14}}},
        {"one neighbour as tall", 1, kUndetermined, square, {{80, 104, 14, 30}}},
        {"the end of two lines", 0, kUndetermined, square, {left1, left2}},
        {"one letter on each side", 1, kUndetermined, square, {left1, right1}},
        {"two lines on each side", 0, kUndetermined, square, {left1, right1, left2, right2}},
        {"a slab between two lines",
         1,
         kUndetermined,
         slab,
         {left1, {196, 102, 14, 14}, left2, {196, 122, 14, 14}}},
        {"many lines on each side",
         1,
         kHalftone,
         slab,
         {{80, 100, 14, 14},
          {196, 100, 14, 14},
          {80, 120, 14, 14},
          {196, 120, 14, 14},
          {80, 140, 14, 14},
          {196, 140, 14, 14},
          {80, 160, 14, 14},
          {196, 160, 14, 14}}},
        {"text in a corner", 0, kUndetermined, {100, 100, 28, 28}, {{104, 82, 14, 14}, left1}},
        {"text at its top and sides", 0, kUndetermined, square, {{104, 82, 14, 14}, left1, right1}},
        {"text above, farther than lines",
         1,
         kUndetermined,
         square,
         {{104, 70, 14, 14}, left1, right1, left2, right2}},
        {"a long line below, a column beside",
         1,
         kPicture,
         slab,
         {{80, 100, 14, 14},
          {80, 120, 14, 14},
          {80, 140, 14, 14},
          {80, 160, 14, 14},
          {100, 200, 14, 14},
          {120, 200, 14, 14},
          {140, 200, 14, 14},
          {160, 200, 14, 14},
          {196, 120, 14, 14}}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(400, 450, 100);
        const auto draw = [&page](const Spot& s) {
            page.fill(s.x, s.y, s.x + s.width - 1, s.y + s.height - 1);
        };
        draw(c.block);
        for (const Spot& s : c.text)
            draw(s);
        TracedPage traced(page);
        set_text_size(traced);
        RectBlock* block = make_unknown(traced, component_at(traced, c.block.x, c.block.y));
        EXPECT_EQ(no_text_around(block, traced.root, traced.map()), c.answer);
        EXPECT_EQ(block->kind, c.kind);
    }
}

TEST(Undetermined, LooksBesideAboveAndBelow) {
    struct Case {
        Spot other;
        bool text;
        // The answers expected for the two directions: 1 when nothing is found there, 0 when
        // something is.
        int beside, stacked;
    };
    // The square covers 100 to 139 both ways. Gaps of 5 and 6 pixels count as close, while text 26
    // rows above does not. The last spot has rows 130 to 139 in common with it, ten of forty.
    const Case cases[] = {
        {{300, 110, 24, 24}, true, 0, 1},   // text in its rows, however far
        {{300, 110, 24, 24}, false, 1, 1},  // something undetermined only close by
        {{145, 110, 24, 24}, false, 0, 1}, {{110, 50, 24, 24}, true, 1, 1},
        {{110, 70, 24, 24}, true, 1, 0},   {{110, 145, 24, 24}, false, 1, 0},
        {{145, 130, 20, 60}, false, 1, 1},  // shares too few rows
    };
    for (const Case& c : cases) {
        DrawnPage page(400, 300, 100);
        page.fill(100, 100, 139, 139);
        page.fill(c.other.x, c.other.y, c.other.x + c.other.width - 1,
                  c.other.y + c.other.height - 1);
        TracedPage traced(page);
        RectBlock* block = make_unknown(traced, component_at(traced, 100, 100));
        // The square has left the text list by now, so the head is the other spot.
        if (!c.text) make_unknown(traced, traced.root->text_head);
        SCOPED_TRACE(testing::Message() << c.other.x << ", " << c.other.y);
        const auto nothing = [&](LookTo where) {
            return no_unknown_around(traced.root, block, 10, 10, where);
        };
        EXPECT_EQ(nothing(kBeside), c.beside);
        EXPECT_EQ(nothing(kAboveAndBelow), c.stacked);
        EXPECT_EQ(nothing(kAllAround), c.beside && c.stacked);
    }
}

// ---- the decision

TEST(Undetermined, EndsAsPictureHalftoneOrText) {
    struct Case {
        const char* name;
        int kind;
        // The kind put on the root before the decision. The same slab of 80 x 40 pixels stays
        // undetermined under 0 and becomes a halftone in a table.
        int parent;
        Draw draw;
    };
    const Case cases[] = {
        {"a stroke", kHalftone, 0, [](DrawnPage& p) { p.fill(40, 40, 220, 42); }},
        {"a cross", kPicture, 0,
         [](DrawnPage& p) {
             p.fill(40, 130, 220, 131);
             p.fill(130, 40, 131, 220);
         }},
        {"a small slab", kUndetermined, 0, [](DrawnPage& p) { p.fill(40, 40, 119, 79); }},
        {"a small slab in a table", kHalftone, kTable,
         [](DrawnPage& p) { p.fill(40, 40, 119, 79); }},
        {"large", kHalftone, 0, [](DrawnPage& p) { p.fill(40, 40, 259, 259); }},
        {"large, with letters below", kUndetermined, 0,
         [](DrawnPage& p) {
             p.fill(40, 40, 189, 259);
             // This strip is 14 rows high, the text size given to the page, and starts after 8
             // blank rows.
             p.fill(50, 268, 189, 281);
         }},
        {"full of letters", kText, 0,
         [](DrawnPage& p) {
             draw_corner(p, 40, 40, 97, 97);
             for (int i = 0; i < 9; i++)
                 p.fill(41 + i % 3 * 18, 41 + i / 3 * 18, 54 + i % 3 * 18, 54 + i / 3 * 18);
         }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        DrawnPage page(400, 450, 100);
        c.draw(page);
        TracedPage traced(page);
        set_text_size(traced);
        traced.root->kind = static_cast<uint16_t>(c.parent);
        RectBlock* block = component_at(traced, 40, 40);
        ASSERT_NE(block, nullptr);
        make_unknown(traced, block);
        check_unknown(traced.root, traced.map());
        EXPECT_EQ(block->kind, c.kind);
        // A block judged to be text leaves the non-text list, which held nothing else. Otherwise
        // the same node stays there, with whatever kind it got.
        EXPECT_EQ(traced.root->nt_head, c.kind == kText ? nullptr : block);
    }
}

}  // namespace
}  // namespace nuv::layout
