// Two ways to cut the same ink: selecting one, and deleting pieces of them.
#include <gtest/gtest.h>

#include "segment/adjust/adjust.h"
#include "segment/piece_edit.h"
#include "segment/text_page.h"

namespace nuv {
namespace {

// Pieces are placed by hand at 10 * i, so x / 10 gives back the number of a piece after others
// have gone. A join pattern of (first, second) at piece 1 means that the next `first` pieces are
// one way to cut the ink and the `second` pieces after them the other.
class Patterns : public testing::Test {
  protected:
    /// A line of six pieces; the second one holds the pattern.
    void begin(int first, int second) {
        // Opening again drops the records of the round before, so begin() can be called repeatedly
        // within a test; `pieces` is then filled anew.
        ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
        line = ocrAddLastLine(segmenter.area);
        for (int i = 0; i < 6; i++) {
            pieces[i] = ocrAddLastChar(line);
            set_piece_box(pieces[i], {10 * i, 0, 8, 8}, false);
            pieces[i]->num_from = pieces[i]->num_to = 1;
        }
        ASSERT_EQ(OCRSeg_CreateJoinPattern(pieces[1], first, second), 0);
    }
    /// The pieces by number; those that make no character of their own in brackets.
    static std::string list(const CharArea* piece) {
        std::string out;
        for (; piece; piece = piece->next) {
            const std::string number = std::to_string(piece->x / 10);
            out += piece->num_to ? number : '(' + number + ')';
        }
        return out;
    }
    std::string left() const {
        // Walks the links and compares with the stored count, so each call also checks that
        // deletions kept the two in step.
        EXPECT_EQ(std::distance(Iterator{line->first_piece}, Iterator{}), line->piece_count);
        return list(line->first_piece);
    }
    // Just enough of an iterator for std::distance. A default one holds null and so equals the end
    // of a list.
    struct Iterator {
        using iterator_category = std::forward_iterator_tag;
        using value_type = CharArea;
        using difference_type = int;
        using pointer = CharArea*;
        using reference = CharArea&;
        CharArea* at = nullptr;
        CharArea& operator*() const { return *at; }
        Iterator& operator++() {
            at = at->next;
            return *this;
        }
        bool operator==(const Iterator&) const = default;
    };

    // Stays white, as these tests concern the records and not the ink.
    TextPage page{100, 20};
    Segmenter segmenter;
    LineArea* line = nullptr;
    CharArea* pieces[6];
};

TEST_F(Patterns, OneAlternativeStays) {
    // The chosen parts become one character: the first keeps the count and the rest go into
    // brackets. The rejected parts are kept, as void characters of the chosen piece, only where
    // one piece replaces several. With (1, 3), choosing piece 1 keeps 234; with (2, 2) neither
    // choice keeps anything.
    const struct {
        int first, second;
        std::string primary, primary_parts, secondary, secondary_parts;
    } cases[] = {
        {1, 3, "015", "234", "02(3)(4)5", ""},
        {3, 1, "01(2)(3)5", "", "045", "123"},
        {2, 2, "01(2)5", "", "03(4)5", ""},
    };
    for (const auto& test : cases) {
        begin(test.first, test.second);
        EXPECT_EQ(OCRSeg_SelectPrimaryPattern(pieces[1]), 0);
        EXPECT_EQ(left(), test.primary);
        EXPECT_EQ(list(OCRSeg_GetVoidChar(pieces[1])), test.primary_parts);
        // The pattern is gone once a choice is made, so a second one is refused with 1.
        EXPECT_EQ(OCRSeg_SelectPrimaryPattern(pieces[1]), 1);
        begin(test.first, test.second);
        EXPECT_EQ(OCRSeg_SelectSecondaryPattern(pieces[1]), 0);
        EXPECT_EQ(left(), test.secondary);
        // The second alternative starts `first` pieces after piece 1, at piece 4 for (3, 1).
        EXPECT_EQ(list(OCRSeg_GetVoidChar(pieces[1 + test.first])), test.secondary_parts);
    }
}

TEST_F(Patterns, LosePiecesButNoAlternative) {
    const auto pattern = [&](int i) {
        int first = 0, second = 0;
        OCRSeg_GetJoinPattern(pieces[i], &first, &second);
        return std::pair(first, second);
    };
    begin(2, 1);
    // Refused: the pattern needs 2 + 1 pieces from piece 4 on, and only 4 and 5 are there.
    EXPECT_EQ(OCRSeg_CreateJoinPattern(pieces[4], 2, 1), 1);
    // Returns 0 although nothing is removed, because the second alternative would be left without
    // a piece.
    EXPECT_EQ(OCRSeg_RemoveCharData(pieces[3]), 0);  // all of the second one
    EXPECT_EQ(left(), "012345");
    EXPECT_EQ(OCRSeg_RemoveCharData(pieces[1]), 0);
    EXPECT_EQ(left(), "02345");
    // Piece 1 carried the pattern; on its removal the pattern passes to piece 2, and the first
    // count drops from 2 to 1.
    EXPECT_EQ(pattern(2), std::pair(1, 1));
    // Piece 2 is now all of the first alternative and stays. Piece 4 lies outside the pattern and
    // goes.
    EXPECT_EQ(OCRSeg_RemoveCharData(pieces[2]), 0);
    EXPECT_EQ(OCRSeg_RemoveCharData(pieces[4]), 0);
    EXPECT_EQ(left(), "0235");

    begin(2, 3);
    EXPECT_EQ(OCRSeg_RemoveCharData(pieces[4]), 0);
    EXPECT_EQ(pattern(1), std::pair(2, 2));
    // Cut off by a caller
    OCRSeg_DeleteData(pieces[5]);
    // Unlike OCRSeg_RemoveCharData, this does take the last piece of an alternative. Selecting
    // must then fail and leave pieces 1 and 2 as they are.
    OCRSeg_DeleteData(pieces[3]);
    EXPECT_EQ(OCRSeg_SelectPrimaryPattern(pieces[1]), 1);
    EXPECT_EQ(left(), "012");
}

TEST(JoinLine, SortsPiecesInAndCoversWhatStandsAbove) {
    TextPage page(200, 80);
    Segmenter segmenter;
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    // Upper halves, one of them missing; a lower one bridges two
    for (const int x : {40, 80, 100, 140})
        page.fill({x, 10, 15, 10});
    page.fill({10, 30, 15, 10});
    page.fill({42, 30, 8, 10});
    page.fill({80, 30, 35, 10});
    page.fill({170, 30, 15, 10});
    LineArea* upper = segmenter.next_line();
    LineArea* lower = segmenter.next_line();
    ASSERT_TRUE(upper && lower);
    // Makes both lines anew across the full page width, at the rows where they were found.
    for (LineArea* line : {upper, lower})
        OCRGetAllCharPiece(OCRSetOneLine(segmenter.area, {0, line->position, 200, 10}), 0);
    // Deleted only after the loop, which still reads their positions. The two new lines remain as
    // the pair to join.
    OCRSeg_DeleteData(upper);
    OCRSeg_DeleteData(lower);

    LineArea* line = OCRSeg_JoinLine(segmenter.area->first_line);
    ASSERT_TRUE(line);
    // No line follows any more, so there is nothing to join.
    EXPECT_EQ(OCRSeg_JoinLine(line), nullptr);
    EXPECT_EQ(line->thickness, 30);
    std::vector<AreaRect> found;
    for (const CharArea* piece = line->first_piece; piece; piece = piece->next)
        found.push_back(piece_box(*piece));
    // The lower piece at 42 to 49 falls within the upper one at 40 to 54, which grows down to row
    // 39. The lower one at 80 to 114 bridges two upper pieces into one. Pieces with no partner
    // keep their boxes and are sorted in by x.
    const std::vector<AreaRect> expected{
        {10, 30, 15, 10}, {40, 10, 15, 30}, {80, 10, 35, 30}, {140, 10, 15, 10}, {170, 30, 15, 10}};
    EXPECT_EQ(found, expected);
}

}  // namespace
}  // namespace nuv
