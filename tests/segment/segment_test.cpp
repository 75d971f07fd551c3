// Lines and pieces of drawn pages.
#include "segment/segment.h"

#include <gtest/gtest.h>

#include "text_page.h"

namespace nuv {
namespace {

// Value initialisation leaves the options not named here at zero. Both arguments are narrowed to
// one byte, so 255 is the largest strip mode that fits.
SegOptions cut(int direction, int strip_mode) {
    SegOptions options{};
    options.direction = static_cast<uint8_t>(direction);
    options.strip_mode = static_cast<uint8_t>(strip_mode);
    return options;
}

/// Stretches in which `black` answers true.
template <typename Black>
std::vector<std::pair<int, int>> stretches(int start, int end, Black black) {
    // Each stretch is half open. If black holds for 3, 4 and 7, the result is {3, 5} and {7, 8}.
    std::vector<std::pair<int, int>> found;
    for (int i = start; i < end; i++) {
        if (!black(i)) continue;
        // A stretch that ended exactly at i is carried on; otherwise an empty one starts at i. The
        // line below then moves the end past i in both cases.
        if (found.empty() || found.back().second != i) found.emplace_back(i, i);
        found.back().second = i + 1;
    }
    return found;
}

/// Lines as plain stretches of rows, their pieces as plain stretches of columns.
std::vector<FoundLine> plain_model(TextPage& page, const AreaRect& block) {
    // True if the half-open rectangle holds at least one black pixel.
    const auto any = [&](int x0, int x1, int y0, int y1) {
        for (int y = y0; y < y1; y++)
            for (int x = x0; x < x1; x++)
                if (page.black(x, y)) return true;
        return false;
    };
    const int left = block.x, right = block.x + block.width;
    std::vector<FoundLine> lines;
    // A single blank row within the block's columns parts two lines, and below a single blank
    // column parts two pieces. That is enough for straight, clean lines, which is why slanting
    // pages are tested by count instead.
    for (const auto& [top, bottom] : stretches(block.y, block.y + block.height,
                                               [&](int y) { return any(left, right, y, y + 1); })) {
        FoundLine line;
        for (const auto& [start, end] : stretches(
                 left, right,
                 [&, top = top, bottom = bottom](int x) { return any(x, x + 1, top, bottom); })) {
            // Top and bottom belong to the whole line, so a low piece is tightened to its own ink.
            // Both loops end because the stretch has black in each of its columns between top and
            // bottom.
            int first = top, last = bottom - 1;
            while (!any(start, end, first, first + 1))
                first++;
            while (!any(start, end, last, last + 1))
                last--;
            line.pieces.push_back({start, first, end - start, last - first + 1});
        }
        // A line has at least one black row and so at least one piece, which makes front and back
        // valid. The box takes its height from the rows of the line, not from the tightened
        // pieces.
        const AreaRect &front = line.pieces.front(), &back = line.pieces.back();
        line.box = {front.x, top, back.x + back.width - front.x, bottom - top};
        lines.push_back(line);
    }
    return lines;
}

TEST(Segment, AgreesWithPlainRunsOfRowsAndColumns) {
    // The fixed seed gives the same page on each run.
    std::mt19937 random(1);
    // 1203 is not a multiple of 8, so each row ends in unused bits. The block below starts at
    // column 13, inside a byte, and so covers the shifted case as well.
    TextPage page(1203, 420);
    for (int i = 0; i < 6; i++)
        page.write_line(37, 1190, 30 + i * 62, random);
    const AreaRect block{13, 5, 1185, 410};
    const std::vector<FoundLine> expected = plain_model(page, block);
    ASSERT_EQ(expected.size(), 6u);

    TextPage turned = page.turned();
    std::vector<FoundLine> expected_turned = expected;
    // Turned clockwise, the top line becomes the rightmost, and left to right becomes top to
    // bottom. Lines and pieces therefore keep their order and only the boxes need turning.
    for (FoundLine& line : expected_turned) {
        line.box = page.turned(line.box);
        for (AreaRect& piece : line.pieces)
            piece = page.turned(piece);
    }

    Segmenter segmenter;
    // On straight lines the number of strips and the use of projections must not change the
    // result.
    for (const int strips : {255, 1, 3, 8}) {
        for (const int projections : {1, 0}) {
            SCOPED_TRACE(testing::Message() << strips << " strips, projections " << projections);
            EXPECT_EQ(segmenter.find(page, block, cut(0, strips), projections), expected);
            EXPECT_EQ(segmenter.find(turned, page.turned(block), cut(1, strips), projections),
                      expected_turned);
        }
    }
}

// At 1 degree a line sinks by more than the space between two lines.
TEST(Segment, FollowsSlantingLines) {
    // From column 60 to 2340 a slope of 0.0175 moves a line by about 40 rows. Lines stand 75 rows
    // apart and their marks take at most 46, so as few as 29 blank rows lie between them.
    for (const double slope : {0.0175, -0.0175}) {
        std::mt19937 random(2);
        TextPage page(2400, 1620);
        for (int i = 0; i < 20; i++)
            page.write_line(60, 2340, 70 + i * 75, random, slope);
        TextPage turned = page.turned();
        Segmenter segmenter;
        for (const int direction : {0, 1}) {
            TextPage& side = direction ? turned : page;
            EXPECT_EQ(segmenter.find(side, side.all(), cut(direction, 1)).size(), 20u) << slope;
            // Strip mode 255 serves as the counter-check: it must miss lines here, or the page
            // would not slant enough to prove anything about mode 1.
            EXPECT_LT(segmenter.find(side, side.all(), cut(direction, 255)).size(), 20u);
        }
    }
}

// Within the width of a column, lines so close slant by more than the white between them.
TEST(Segment, FollowsSlantingLinesThatStandClose) {
    // Over 1040 columns the slope of 0.0125 sinks a line by 13 rows, while a distance of 54 less
    // marks of up to 46 leaves as few as 8 blank.
    std::mt19937 random(2);
    TextPage page(1060, 1620);
    for (int i = 0; i < 28; i++)
        page.write_line(10, 1050, 40 + i * 54, random, 0.0125);
    Segmenter segmenter;
    const std::vector<FoundLine> lines = segmenter.find(page, page.all(), cut(0, 1));
    // No line may be lost, but up to two extra ones are tolerated.
    EXPECT_GE(lines.size(), 28u);
    EXPECT_LE(lines.size(), 30u);
}

// The sizes are left at zero by Segmenter::open, so the limits for specks and rules that apply
// here are the segmenter's own defaults.
TEST(Segment, DropsSpecksAndRuledLines) {
    TextPage page(900, 300);
    page.fill({20, 50, 2, 2});      // speck
    page.fill({60, 30, 20, 40});    // letter
    page.fill({100, 48, 500, 6});   // rule
    page.fill({640, 30, 20, 40});   // letter
    page.fill({300, 150, 500, 6});  // a line that is but a rule
    page.fill({60, 220, 20, 40});

    Segmenter segmenter;
    // The speck does not widen the first box, which starts at the letter at 60. The line made of a
    // rule alone is absent because find() skips a line that yields no pieces.
    const std::vector<FoundLine> expected = {
        {{60, 30, 600, 40}, {{60, 30, 20, 40}, {640, 30, 20, 40}}},
        {{60, 220, 20, 40}, {{60, 220, 20, 40}}}};
    EXPECT_EQ(segmenter.find(page, page.all(), cut(0, 255)), expected);

    // One by one the letters are found behind what is dropped.
    ASSERT_EQ(segmenter.open(page, page.all(), cut(0, 255)), 0);
    // Fetching pieces singly must give the same two letters as fetching all of them at once.
    LineArea* line = segmenter.next_line();
    for (const int x : {60, 640}) {
        const CharArea* piece = OCRGetCharPiece(line, 0);
        ASSERT_TRUE(piece);
        EXPECT_EQ(piece->x, x);
    }
    EXPECT_FALSE(OCRGetCharPiece(line, 0));
    // The first letter ends at 60 + 20 = 80 and the next begins at 640. The dropped rule between
    // them counts as part of the gap.
    EXPECT_EQ(line->first_piece->next->gap, 560);

    // The line is handed out all the same; that nothing of it remains shows only when its pieces
    // are fetched.
    line = segmenter.next_line();
    EXPECT_FALSE(OCRGetAllCharPiece(line, 0));
    EXPECT_EQ(OCRSeg_GetError(line), kSegAllDropped);
    // Plain pieces are neither dropped nor tightened.
    ASSERT_TRUE(OCRGetAllCharPiece(line, 1));
    EXPECT_EQ(line->first_piece->width, 500);
}

// Vertical strips of one block: the right one ends first.
TEST(Segment, ALineOutlivesTheSearchForTheNext) {
    TextPage page(1200, 300);
    // Marks 20 wide at every 40th column, all on the same rows, make exactly one line.
    for (int x = 20; x < 1180; x += 40)
        page.fill({x, 30, 20, 40});
    Segmenter segmenter;
    for (const int strips : {255, 8}) {
        ASSERT_EQ(segmenter.open(page, page.all(), cut(0, strips)), 0);
        LineArea* line = segmenter.next_line();
        ASSERT_TRUE(line);
        // The failed search must leave the line found before it usable, since its pieces are
        // fetched only afterwards.
        EXPECT_FALSE(segmenter.next_line());
        EXPECT_EQ(OCRSeg_GetError(segmenter.area), kSegNothingLeft);
        OCRGetAllCharPiece(line, 0);  // reads nothing outside the page
    }
}

// Whatever the last block left behind, the next one is cut as in a new area.
TEST(Segment, AnAreaServesManyBlocks) {
    std::mt19937 random(3);
    TextPage page(700, 500);
    for (int i = 0; i < 7; i++)
        page.write_line(10, 690, 15 + i * 64, random, 0.02);
    // Random specks and two crossing rules make blocks with joined, dropped and odd pieces.
    for (int i = 0; i < 600; i++) {
        page.blacken(static_cast<int>(random() % 700), static_cast<int>(random() % 500));
    }
    page.fill({0, 250, 700, 3});
    page.fill({350, 0, 2, 500});

    // Room for 20 lines and 60 pieces is little enough that some blocks fill the area, so reuse
    // after that state is covered too.
    Segmenter reused(20, 60);  // full now and then
    for (int i = 0; i < 1000; i++) {
        // Gives 0 to n - 1. Width and height below add 1, so a block is never empty and reaches at
        // most to the page's edge.
        const auto pick = [&](int n) {
            return static_cast<int>(random() % static_cast<unsigned>(n));
        };
        AreaRect block{pick(700), pick(500), 0, 0};
        block.width = 1 + pick(700 - block.x);
        block.height = 1 + pick(500 - block.y);
        // The pixels stay the same; only the resolution passed along with them changes from round
        // to round.
        page.dpi = std::vector{3, 75, 150, 300, 600, 2400}[static_cast<size_t>(pick(6))];
        // Three rounds in four use 1 to 8 strips, the others 255. The direction may also be 2.
        const SegOptions options = cut(pick(3), pick(4) ? 1 + pick(8) : 255);
        const int projections = pick(2), plain = pick(2);
        // It must have the same capacity as the reused area, or the two would fill up at different
        // pieces.
        Segmenter fresh(20, 60);
        const auto found = reused.find(page, block, options, projections, plain);
        ASSERT_EQ(found, fresh.find(page, block, options, projections, plain)) << i;
        for (const FoundLine& line : found) {
            for (const AreaRect& piece : line.pieces) {
                // Also in a full area, no piece may be empty or reach outside its block.
                ASSERT_TRUE(piece.width > 0 && piece.height > 0 && piece.x >= block.x &&
                            piece.y >= block.y && piece.x + piece.width <= block.x + block.width &&
                            piece.y + piece.height <= block.y + block.height)
                    << i;
            }
        }
    }
}

// The 100 marks make one line of 100 pieces, twice what the area is asked to hold.
TEST(Segment, KeepsWhatFitsIntoAFullArea) {
    TextPage page(4000, 60);
    for (int i = 0; i < 100; i++)
        page.fill({10 + i * 30, 10, 20, 40});
    Segmenter segmenter(1, 50);
    ASSERT_EQ(segmenter.open(page, page.all(), cut(0, 255)), 0);
    LineArea* line = segmenter.next_line();
    ASSERT_TRUE(line);
    // A null result does not mean that the line is empty: the pieces that fitted stay linked to
    // it.
    EXPECT_FALSE(OCRGetAllCharPiece(line, 0));
    EXPECT_EQ(OCRSeg_GetError(line), kSegAreaFull);
    // The area may have room for a few pieces more than were asked for, so the count is only
    // bounded.
    EXPECT_GE(line->piece_count, 50);
    EXPECT_LT(line->piece_count, 60);
    const CharArea* last = OCRSetLastChar(line);
    // The line's extent is cut back to the last piece kept. Its end is inclusive, hence the 1.
    EXPECT_EQ(line->extent_end, last->x + last->width - 1);
}

TEST(Segment, RefusesWhatItCannotLoad) {
    TextPage page(100, 80);
    // Starts each case from input that loads, and lets the callback spoil it by reference. Calling
    // OCRSeg_InitArea directly gives the result of loading alone, without opening.
    const auto load = [&](auto change) {
        Segmenter segmenter;
        OcrImage image = page.image();
        AreaRect block = page.all();
        SegOptions options{};
        SegSizes sizes{};
        change(image, block, options, sizes);
        return OCRSeg_InitArea(segmenter.area, &image, &block, &options, &sizes);
    };
    using I = OcrImage&;
    using B = AreaRect&;
    using O = SegOptions&;
    using S = SegSizes&;
    EXPECT_EQ(load([](I, B, O, S) {}), kSegOk);
    // 100 pixels take 13 bytes a row, which would still hold 104; 105 need 14.
    EXPECT_EQ(load([](I i, B, O, S) { i.width = 105; }), kSegBadImage);
    EXPECT_EQ(load([](I i, B, O, S) { i.resolution = 0; }), kSegBadImage);
    EXPECT_EQ(load([](I i, B, O, S) { i.height = 32768; }), kSegImageTooLarge);
    // The width stays 100, so the block now reaches one column past the page.
    EXPECT_EQ(load([](I, B b, O, S) { b.x = 1; }), kSegBadRectangle);
    // The sum of x and width does not fit into an int, so the check has to hold without forming
    // it.
    EXPECT_EQ(load([](I, B b, O, S) { b.x = b.width = INT32_MAX; }), kSegBadRectangle);
    EXPECT_EQ(load([](I, B, O o, S) { o.strip_mode = 9; }), kSegBadOption);
    EXPECT_EQ(load([](I, B, O o, S) { o.extra_words = -2; }), kSegBadOption);
    EXPECT_EQ(load([](I, B, O o, S) { o.largest_font = 7; }), kSegBadOption);
    EXPECT_EQ(load([](I, B, O, S s) { s.speck = -1; }), kSegBadSize);
    EXPECT_EQ(load([](I, B, O, S s) { s.largest_character = 4; }), kSegBadSize);
}

TEST(Segment, StatesOfABlock) {
    TextPage page(100, 80);
    const OcrImage image = page.image();
    Segmenter segmenter;
    SegArea* area = segmenter.area;
    // Exactly the size asked for, so that the last steps can offer less than is needed.
    std::vector<uint8_t> buffer(OCRSeg_OpenWorkSize(&image));
    SegWork work{buffer.data(), 0, buffer.size()};
    EXPECT_EQ(OCRSeg_OpenBlock(area, &work, 1), kSegNotLoaded);
    // The return value tells why opening failed, while the area itself reports that no block is
    // open.
    EXPECT_EQ(OCRSeg_GetError(area), kSegNotOpen);

    ASSERT_EQ(segmenter.open(page, page.all(), cut(1, 2)), 0);
    EXPECT_EQ(OCRSeg_OpenBlock(area, &work, 1), kSegAlreadyOpen);
    // A blank page opens normally; that it has no lines shows only at the first request.
    EXPECT_FALSE(OCRGetLine(area));
    EXPECT_EQ(OCRSeg_GetError(area), kSegNothingLeft);
    EXPECT_EQ(OCRSeg_CloseBlock(area), kSegOk);
    EXPECT_EQ(OCRSeg_CloseBlock(area), kSegNotOpen);
    EXPECT_FALSE(OCRGetLine(area));

    // Closing keeps the block loaded, so opening now fails for want of buffer and no longer with
    // kSegNotLoaded.
    work.used = work.size;
    EXPECT_EQ(OCRSeg_OpenBlock(area, &work, 1), kSegNoWorkBuffer);
    work.used = work.size - 40;
    EXPECT_EQ(OCRSeg_OpenBlock(area, &work, 1), kSegWorkBufferTooSmall);
    // The two refusals left the area as it was: with the whole buffer free the same block opens
    // without loading it again.
    work.used = 0;
    EXPECT_EQ(OCRSeg_OpenBlock(area, &work, 1), kSegOk);
}

}  // namespace
}  // namespace nuv
