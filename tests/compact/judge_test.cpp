/*
 * Checks how the pieces of a text block are judged by size, colour and shape, and what happens to
 * the ink afterwards. The fixture writes a record with one line of pieces, builds the tree from it
 * and fills the block's piece list from that tree. Tests then draw ink and colours into the same
 * buffers, run the judgement and read the status of each piece, where 0 stands for text. A block
 * counts as text as long as its pieces aren't all refused.
 */
#include "compact/judge.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/bitrect.h"
#include "common/daof.h"
#include "compact/items.h"

namespace nuv {
namespace {

/// A page of 300 dpi with one block, whose only line has these pieces. The colour page has half the
/// resolution or is as large.
struct PieceBlock {
    static constexpr int kWidth = 701, kHeight = 401, kRow = 88;
    int scale;
    std::vector<uint8_t> bits = std::vector<uint8_t>(kRow * kHeight);
    std::vector<uint8_t> colours;
    std::vector<uint8_t> segments = std::vector<uint8_t>(2048);
    std::vector<uint8_t> entry = std::vector<uint8_t>(kDaofEntrySize);
    std::unique_ptr<OsegObj> tree;
    MccObj block;

    // The entry needs its rectangle and offset, and the record its pieces, before the tree is
    // built; `RectInfoInit` comes last because it takes the tree. `scale` is declared before
    // `colours`, whose size depends on it: at scale 2 the colour page has 350 x 200 pixels,
    // without the odd last column and row of the page.
    PieceBlock(const AreaRect& area, const std::vector<AreaRect>& pieces, int colour_scale = 1)
        : scale(colour_scale),
          colours(static_cast<size_t>(3 * (kWidth / scale) * (kHeight / scale)), 90) {
        set_entry_rect(entry.data(), area);
        set_segment_offset(entry.data(), 16);
        uint8_t* text = &segments[16];
        put_u16(text + 6, 1);
        put_u16(recognition_line(text, 0), static_cast<uint32_t>(pieces.size()));
        uint8_t* character = recognition_characters(text);
        for (const AreaRect& r : pieces) {
            set_character_rect(character, r);
            character += kRecognitionCharacterSize;
        }
        block = nuvmccInitObj({colours.data(), 3 * (kWidth / scale), kWidth / scale,
                               kHeight / scale, 300 / scale, kKindColour},
                              {bits.data(), kRow, kWidth, kHeight, 300, kKindBilevel});
        block.entry = entry.data();
        int error;
        tree = nuvosegMakeObj(segments.data(), segments.data(), entry.data(), &error);
        EXPECT_EQ(RectInfoInit(block, *tree), 0);
    }
    void fill(const AreaRect& r) {
        for (int y = r.y; y < r.y + r.height; ++y)
            for (int x = r.x; x < r.x + r.width; ++x)
                bits[y * kRow + x / 8] |= 0x80 >> x % 8;
    }
    /// Red and blue in turn, a stripe of 2 pixels each.
    void paint_stripes(const AreaRect& r) {
        for (int y = r.y / scale; y < (r.y + r.height) / scale; ++y)
            for (int x = r.x / scale; x < (r.x + r.width) / scale; ++x)
                colours[3 * (y * (kWidth / scale) + x) + (x % 4 < 2 ? 0 : 2)] = 250;
    }
    // Counts on the page as the block sees it. That page shares `bits`, so ink drawn by `fill`
    // after the construction is included.
    int64_t black(const AreaRect& r) { return count_black(bilevel_tbm(ocr_image(block.page)), r); }
    std::vector<int> statuses() {
        std::vector<int> all;
        for (int i = 0; i < block.piece_count; ++i)
            all.push_back(block.pieces[i].status);
        return all;
    }
};

// Puts the pieces side by side from x = 13, 5 pixels apart and with their tops in row 11.
std::vector<AreaRect> row_of(const std::vector<std::pair<int, int>>& sizes) {
    std::vector<AreaRect> pieces;
    int x = 13;
    for (const auto& [width, height] : sizes) {
        pieces.push_back({x, 11, width, height});
        x += width + 5;
    }
    return pieces;
}

TEST(TextJudgement, SizesTellTextFromPictures) {
    // Most cases come in pairs around a limit. Six dots of ten are refused, two of four are not;
    // the same four sizes fail in a block of 400 x 300 and pass in one of 600 x 75; a block of 6 x
    // 6 passes where 7 x 6 fails.
    const std::pair dot{8, 8}, letter{20, 20}, bar{240, 20}, tower{20, 240};
    const struct {
        const char* name;
        AreaRect area;
        std::vector<std::pair<int, int>> sizes;
        std::vector<int> statuses;
    } cases[] = {
        {"mostly dots",
         {10, 10, 200, 40},
         {dot, dot, letter, dot, dot, letter, letter, dot, dot, letter},
         {2, 2, 0, 2, 2, 0, 0, 2, 2, 0}},
        {"some dots", {10, 10, 200, 40}, {dot, letter, letter, dot}, {0, 0, 0, 0}},
        {"all sizes", {10, 10, 400, 300}, {bar, tower, letter, dot}, {1, 1, 1, 1}},
        {"in a long line", {10, 10, 600, 75}, {bar, tower, letter, dot}, {0, 0, 0, 0}},
        {"tiny", {10, 10, 6, 6}, {{2, 2}, {2, 2}}, {0, 0}},
        {"not tiny", {10, 10, 7, 6}, {{2, 2}, {2, 2}}, {2, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        PieceBlock b(c.area, row_of(c.sizes));
        b.block.colour.kind = kKindGray;
        // Nine pixels in the block's corner and four outside the block, 13 together. A refused
        // block loses the nine and the page keeps its four. In a text block even the nine stay,
        // although no piece covers them.
        b.fill({c.area.x, c.area.y, 3, 3});
        b.fill({5, 5, 2, 2});
        // Text if the statuses differ or all are 0. With {2, 2} or {1, 1, 1, 1} no text piece is
        // left.
        const bool text =
            c.statuses != std::vector(c.statuses.size(), c.statuses[0]) || c.statuses[0] == 0;
        EXPECT_EQ(DoIsThisChar(b.block), text);
        EXPECT_EQ(b.statuses(), c.statuses);
        EXPECT_EQ(b.black({0, 0, b.kWidth, b.kHeight}), text ? 13 : 4) << "no text, no ink";
    }
}

TEST(TextJudgement, ColoursAndShapesOfPieces) {
    // The share of ink tells the shapes apart: in a piece of 160 x 40, 33 rows are a bar, 20 are
    // long runs and 15 are still text. For thin strokes the width decides, with 60 accepted and 61
    // refused.
    const struct {
        const char* name;
        AreaRect piece, ink;
        bool stripes;
        int status;
    } cases[] = {
        {"thin strokes", {13, 21, 60, 25}, {13, 21, 2, 25}, false, 0},
        {"thin strokes, large", {13, 21, 61, 25}, {13, 21, 2, 25}, false, kPieceColourSpread},
        {"letter of one colour", {13, 21, 70, 70}, {13, 21, 30, 70}, false, 0},
        {"letter of many colours", {13, 21, 70, 70}, {13, 21, 30, 70}, true, kPieceColourSpread},
        {"bar", {13, 21, 160, 40}, {13, 21, 160, 33}, false, kPieceBar},
        {"long runs", {13, 21, 160, 40}, {13, 21, 160, 20}, false, kPieceLongRuns},
        {"some long runs", {13, 21, 160, 40}, {13, 21, 160, 15}, false, 0},
        {"blob", {13, 21, 110, 110}, {13, 21, 110, 100}, false, kPieceBlob},
        {"large blob", {13, 21, 160, 160}, {13, 21, 160, 130}, false, kPieceBlob},
        {"in the last corner", {631, 331, 70, 70}, {631, 331, 70, 40}, false, 0},
    };
    // Both resolutions have to give the same statuses. The last case ends at column 700 and row
    // 400, which at scale 2 would be colour pixel (350, 200), one beyond the last in both
    // directions.
    for (const int scale : {1, 2})
        for (const auto& c : cases) {
            SCOPED_TRACE(c.name);
            PieceBlock b({8, 8, 693, 393}, {c.piece}, scale);
            b.fill(c.ink);
            if (c.stripes) b.paint_stripes(c.ink);
            EXPECT_EQ(DoIsThisChar(b.block), c.status == 0);
            EXPECT_EQ(b.block.pieces[0].status, c.status);
        }
}

TEST(TextJudgement, ALineThatKeepsChangingIsNoText) {
    const std::pair letter{20, 30}, hollow{61, 25};
    // Both blocks have the same four pieces, and only their order differs. Here the kind changes
    // three times along the line, and the letters get 3; sorted, it changes once and they stay 0.
    PieceBlock mixed({8, 8, 600, 40}, row_of({letter, hollow, letter, hollow}));
    EXPECT_EQ(DoIsThisChar(mixed.block), 0);
    EXPECT_EQ(mixed.statuses(), (std::vector{3, 10, 3, 10}));
    PieceBlock sorted({8, 8, 600, 40}, row_of({letter, letter, hollow, hollow}));
    EXPECT_EQ(DoIsThisChar(sorted.block), 1);
    EXPECT_EQ(sorted.statuses(), (std::vector{0, 0, 10, 10}));
}

TEST(TextJudgement, OnlyTextPiecesKeepTheirInk) {
    const AreaRect area{11, 9, 100, 30};
    PieceBlock b(area, {{13, 11, 20, 20}, {40, 11, 20, 20}, {71, 12, 40, 27}});
    b.fill({0, 0, b.kWidth, b.kHeight});
    // Set by hand, as the judgement doesn't run here. The other two pieces keep their 0 and count
    // as text.
    b.block.pieces[1].status = kPieceColourSpread;
    ASSERT_EQ(DeleteNonTextRects(b.block), 0);
    EXPECT_EQ(b.black({13, 11, 20, 20}), 400);
    EXPECT_EQ(b.black({71, 12, 40, 27}), 40 * 27);
    EXPECT_EQ(b.black(area), 400 + 40 * 27);
    // Of the 3000 pixels in the block, 400 + 1080 stay. The gaps between the pieces are cleared as
    // well, and everything outside the block is untouched.
    EXPECT_EQ(b.black({0, 0, b.kWidth, b.kHeight}),
              int64_t{b.kWidth} * b.kHeight - 100 * 30 + 400 + 40 * 27);
    EXPECT_EQ(nuvosegCountChar(*b.tree), 2);
}

}  // namespace
}  // namespace nuv
