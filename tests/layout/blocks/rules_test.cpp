// Frames, rules and thin lines, and the text that is cut off them.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "layout/blocks/nontext.h"
#include "layout/drawn_page.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

using test::draw_frame;
using test::DrawnPage;
using test::TracedPage;

// Where page pixels lie in the map.
constexpr int kLeft = 2, kTop = 1;

// Lets one drawing serve all four directions. Callers think of a lying rule: the first coordinate
// runs along it, the second across.
struct Pen {
    DrawnPage& page;
    bool transposed, mirrored;  // mirrored: the second coordinate runs backwards

    void fill(int x0, int y0, int x1, int y1) const {
        // The assignments yield the variables themselves, so the swap leaves the smaller value in
        // y0: on a page of 440 rows, 60 to 63 becomes 376 to 379. Mirroring comes before
        // transposing, so `last` must come from the width when the second coordinate will end up
        // as x.
        if (mirrored) {
            const int last = (transposed ? page.width : page.height) - 1;
            std::swap(y0 = last - y0, y1 = last - y1);
        }
        if (transposed)
            page.fill(y0, x0, y1, x1);
        else
            page.fill(x0, y0, x1, y1);
    }
};

/// A rule with strokes standing on it.
void draw_comb(const Pen& pen, int first, int last) {
    pen.fill(40, 60, 339, 63);
    // The strokes are 5 wide and end in row 59, directly on the rule, so the comb is one
    // component. From 50 to 200 there are 13 of them.
    for (int x = first; x <= last; x += 12)
        pen.fill(x, 48, x + 4, 59);
}

int with_material(Kind rule, int material) {
    return rule | material;
}

/// Makes the only component a non-text child, as text discrimination does.
RectBlock* lone_nontext(TracedPage& page) {
    // The drawing must hang together. With several components the block taken below would be just
    // the first in the list.
    EXPECT_EQ(page.root->text_count, 1);
    RectBlock* block = page.root->text_head;
    transfer_block(1, 0, block, page.root, page.root);
    return block;
}

TEST(Rules, KindsByShape) {
    struct Case {
        const char* shape;
        std::function<void(DrawnPage&)> draw;
        int kind;
    };
    const Case cases[] = {
        {"frame", [](DrawnPage& p) { draw_frame(p, 20, 20, 300, 120); }, kFrame},
        {"solid block", [](DrawnPage& p) { p.fill(20, 20, 300, 120); }, kUndetermined},
        {"winding border",
         [](DrawnPage& p) {
             // The frame alone would be a kFrame. Five bumps of 22 by 20 pixels on its left side
             // take that away.
             draw_frame(p, 40, 20, 339, 219);
             for (int y = 30; y < 210; y += 40)
                 p.fill(20, y, 41, y + 19);
         },
         kUndetermined},
        {"rule", [](DrawnPage& p) { p.fill(20, 20, 300, 23); }, kHorizontalRule},
        {"upright rule", [](DrawnPage& p) { p.fill(20, 20, 23, 300); }, kVerticalRule},
        {"thick rule", [](DrawnPage& p) { p.fill(20, 20, 300, 33); }, kHorizontalRule},
        {"short bar", [](DrawnPage& p) { p.fill(20, 20, 60, 23); }, kUndetermined},
        {"slab with a few holes",
         [](DrawnPage& p) {
             // Eight slits, each one pixel wide and 12 high, are all the white in a slab of 400 by
             // 20.
             p.fill(20, 20, 419, 39);
             for (int x = 60; x < 410; x += 45)
                 p.clear(x, 24, x, 35);
         },
         kHalftone},
        {"text above",
         [](DrawnPage& p) {
             // "Before" is the side of the smaller coordinate: above a lying rule, left of an
             // upright one. The mirrored combs have their strokes on the other side and give
             // kMaterialAfter.
             draw_comb({p, false, false}, 50, 200);
         },
         with_material(kHorizontalRule, kMaterialBefore)},
        {"text below",
         [](DrawnPage& p) {
             draw_comb({p, false, true}, 50, 200);
         },
         with_material(kHorizontalRule, kMaterialAfter)},
        {"text left",
         [](DrawnPage& p) {
             draw_comb({p, true, false}, 50, 200);
         },
         with_material(kVerticalRule, kMaterialBefore)},
        {"text right",
         [](DrawnPage& p) {
             draw_comb({p, true, true}, 50, 200);
         },
         with_material(kVerticalRule, kMaterialAfter)},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.shape);
        DrawnPage page(440, 440, 100);
        c.draw(page);
        TracedPage traced(page);
        RectBlock* block = lone_nontext(traced);
        constexpr int kTextSize10 = 300;
        frame_discriminate(traced.map(), block, kTextSize10);
        EXPECT_EQ(block->kind, c.kind);
    }
}

TEST(Rules, ThinLinesMayLeanButHaveNoBumps) {
    struct Case {
        const char* shape;
        bool transposed;
        std::function<int(int)> offset;
        int kind;
    };
    const auto leaning = [](int i) { return i / 8; };
    const auto bent = [](int i) { return i * i / 8000; };
    // Rises to 20 at i = 160 and is back at 0 at 180. The leaning line strays further, 37 pixels
    // by its end, and still passes, so the distance alone doesn't rule a line out.
    const auto bumpy = [](int i) { return i > 140 && i < 180 ? std::min(i - 140, 180 - i) : 0; };
    const Case cases[] = {{"leaning", false, leaning, kSlantedWide},
                          {"leaning", true, leaning, kSlantedTall},
                          {"bent", true, bent, kSlantedTall},
                          {"bumpy", false, bumpy, kUndetermined},
                          {"bumpy", true, bumpy, kUndetermined}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.shape);
        DrawnPage page(400, 400, 100);
        const Pen pen = {page, c.transposed, false};
        // Each step draws a slice 4 pixels thick. The offset changes by at most 1 from one step to
        // the next, so the slices stay connected.
        for (int i = 0; i < 300; i++)
            pen.fill(20 + i, 60 + c.offset(i), 20 + i, 63 + c.offset(i));
        TracedPage traced(page);
        settings.text_width = settings.text_length = 150;
        RectBlock* block = lone_nontext(traced);
        block_density(traced.map(), block);
        slant_line(block);
        EXPECT_EQ(block->kind, c.kind);
    }
}

TEST(Rules, BlackTextInLineWithAThickRuleJoinsIt) {
    for (const bool transposed : {false, true}) {
        DrawnPage page(400, 400, 100);
        const Pen pen = {page, transposed, false};
        // The bar is 201 by 10 pixels. The piece that joins leaves a gap of 5, and so does the
        // refused one before the bar, which is half as long and lies 4 pixels lower. The last one
        // is 49 pixels away.
        pen.fill(40, 60, 240, 69);
        pen.fill(246, 60, 255, 69);  // a piece of it
        pen.fill(30, 64, 34, 73);    // a little lower
        pen.fill(290, 60, 299, 69);  // too far away
        TracedPage traced(page);
        RectBlock* rule = traced.root->text_head;
        // The bar need not be first in the list. The search ends at it because it is 201 long and
        // the other pieces are at most 10.
        while (std::max(rule->width, rule->height) < 200)
            rule = rule->next;
        transfer_block(1, 0, rule, traced.root, traced.root);
        (transposed ? collect_thick_vline : collect_thick_hline)(traced.root, rule, traced.map());
        EXPECT_EQ(traced.root->text_count, 2);
        ASSERT_EQ(count_block(traced.root->nt_head), 2);
        // The list may hold the two in either order, so the piece is whichever entry is not the
        // rule.
        const RectBlock* piece = rule == traced.root->nt_head ? rule->next : traced.root->nt_head;
        EXPECT_EQ(piece->kind, transposed ? kVerticalRule : kHorizontalRule);
        EXPECT_EQ(transposed ? piece->y0 - kTop : piece->x0 - kLeft, 246);
    }
}

TEST(Rules, TinyPartsMakeAHalftone) {
    struct Case {
        int children, tiny, kind;
    };
    DrawnPage page(100, 100, 100);
    // Half of the children must be tiny: 8 of 16 are enough, 8 of 17 are not, 9 of 17 are. Seven
    // children are too few even if all are tiny.
    for (const Case& c : {Case{16, 8, kHalftone}, {7, 7, 0}, {17, 8, 0}, {17, 9, kHalftone}}) {
        const TracedPage traced(page);
        RectBlock* block = bm_block_rect();
        for (int i = 0; i < c.children; i++) {
            RectBlock* child = new_rectblock(block);
            child->width = 4;
            // One more row is enough to stop a child from being tiny: 4 by 4 counts, 4 by 5
            // doesn't.
            child->height = i < c.tiny ? 4 : 5;
        }
        EXPECT_EQ(if_halftone(block), c.kind) << c.children << " " << c.tiny;
        EXPECT_EQ(block->flags & kTinyParts, c.kind != 0 ? kTinyParts : 0);
    }
}

// ---- cutting text off

TEST(SplitRules, TextLeavesTheRule) {
    struct Case {
        bool transposed, mirrored;
        void (*split)(RectBlock*, RectBlock*);
    };
    // The functions are named after the side on which the line lies. Strokes above the rule put it
    // at the bottom, so the plain comb goes to split_bottom_of_line.
    const Case cases[] = {{false, false, split_bottom_of_line},
                          {false, true, split_top_of_line},
                          {true, false, split_right_of_line},
                          {true, true, split_left_of_line}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.transposed * 2 + c.mirrored);
        DrawnPage page(400, 400, 100);
        draw_comb({page, c.transposed, c.mirrored}, 50, 200);
        TracedPage traced(page);
        RectBlock* rule = lone_nontext(traced);
        // Sets the kind with its material bit. The split has to clear that bit again, as the plain
        // kinds expected below show.
        frame_discriminate(traced.map(), rule, 0);
        c.split(rule, traced.root);

        EXPECT_EQ(rule->kind, c.transposed ? kVerticalRule : kHorizontalRule);
        EXPECT_EQ(std::max(rule->width, rule->height), 300);
        // The rule was drawn 4 thick and the strokes 12 long. The limits of 6 here and 10 below
        // let the cut miss the edge by up to 2 pixels.
        EXPECT_LE(std::min(rule->width, rule->height), 6);
        EXPECT_EQ(traced.root->text_count, 13);
        for (const RectBlock* b = traced.root->text_head; b != nullptr; b = b->next) {
            EXPECT_EQ(b->kind, kText);
            EXPECT_EQ(c.transposed ? b->height : b->width, 5);
            EXPECT_GE(c.transposed ? b->width : b->height, 10);
        }
    }
}

TEST(SplitRules, TextAsWideAsItsUnderlineStaysWhole) {
    DrawnPage page(400, 200, 100);
    draw_comb({page, false, false}, 40, 330);
    // Each bar reaches from one stroke to the next and joins the two. The text now spans the rule
    // from end to end.
    for (int x = 40; x < 330; x += 24)
        page.fill(x, 50, x + 12, 57);  // pairs of strokes are letters
    TracedPage traced(page);
    RectBlock* rule = lone_nontext(traced);
    rule->kind = static_cast<uint16_t>(with_material(kHorizontalRule, kMaterialBefore));
    split_bottom_of_line(rule, traced.root);
    // The block has gone back to the text list as a whole. Its 16 rows are the 12 of the strokes
    // and the 4 of the rule.
    EXPECT_EQ(traced.root->nt_head, nullptr);
    EXPECT_EQ(traced.root->text_head, rule);
    EXPECT_EQ(rule->height, 16);
}

// Below the frame hangs a black band that belongs to it. The text above is cut off all the same,
// and the frame must not keep its rows.
TEST(SplitRules, FrameGivesUpTheTextAboveIt) {
    DrawnPage page(500, 300, 100);
    draw_frame(page, 20, 60, 419, 200);
    page.fill(30, 40, 34, 59), page.fill(50, 45, 54, 59);
    page.fill(30, 201, 100, 215);
    TracedPage traced(page);
    RectBlock* frame = lone_nontext(traced);
    frame->kind = kFrame;
    split_frame_vattach(frame, traced.root);
    EXPECT_EQ(traced.root->text_count, 2);
    // The component began in row 40 with the longer stroke. The top must move down to the frame's
    // own line while the bottom stays at the end of the band, and the height has to follow.
    EXPECT_NEAR(frame->y0 - kTop, 60, 1);
    EXPECT_EQ(frame->y1 - kTop, 215);
    EXPECT_EQ(frame->height, frame->y1 - frame->y0 + 1);
}

}  // namespace
}  // namespace nuv::layout
