// The lists of lines and pieces while records come and go.
#include "segment/records.h"

#include <gtest/gtest.h>

#include "segment/piece_attributes.h"
#include "text_page.h"

namespace nuv {
namespace {

/// The x of every piece; the links back and the count have to agree with the links ahead.
std::vector<int> places(LineArea* line) {
    std::vector<int> found;
    // The first piece links back to the line itself, not to null.
    SegRecord* back = line;
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        EXPECT_EQ(piece->back, back);
        back = piece;
        found.push_back(piece->x);
    }
    EXPECT_EQ(found.size(), line->piece_count);
    return found;
}

TEST(SegmentRecords, AddDeleteAndSwap) {
    TextPage page(100, 80);
    Segmenter segmenter;
    ASSERT_EQ(segmenter.open(page, page.all(), SegOptions{}), 0);
    SegArea* area = segmenter.area;

    LineArea* second = ocrAddLastLine(area);
    // Any record of the list will do to append at its end; ocrAddLine on the area puts a line in
    // front instead.
    LineArea* third = ocrAddLastLine(second);
    LineArea* first = ocrAddLine(area);
    EXPECT_EQ(OCRSetTopLine(third), first);
    EXPECT_EQ(OCRSetNextLine(first), second);
    EXPECT_EQ(OCRSetPrevLine(third), second);
    EXPECT_EQ(OCRSetPrevLine(first), nullptr);

    CharArea* middle = OCRSeg_AddChar(first, {20, 0, 9, 10});
    CharArea* end = OCRSeg_AddChar(middle, {40, 0, 5, 10});
    // Added to a line, a piece goes to the front; added to a piece, it goes right behind it.
    CharArea* start = OCRSeg_AddChar(first, {0, 0, 10, 10});
    EXPECT_EQ(places(first), (std::vector{0, 20, 40}));
    EXPECT_EQ(start->gap, 32767);
    // The middle piece covers 20 to 28, so 40 - 29 = 11 are white. The first piece has none before
    // it and keeps 32767.
    EXPECT_EQ(end->gap, 11);
    EXPECT_EQ(end->centre_distance, 18);
    EXPECT_EQ(ocrSetBlockInfo(end), area);
    EXPECT_EQ(OCRSetTopChar(end), start);
    EXPECT_EQ(OCRSetLastChar(start), end);

    OCRSeg_AddChar(third, {70, 0, 5, 10});
    // Swaps what the lines hold, while the records keep their places: `third` is still last but
    // now owns `start` and `end`.
    ocrSwapLineInfo(first, third);
    EXPECT_EQ(places(first), (std::vector{70}));
    EXPECT_EQ(places(third), (std::vector{0, 20, 40}));
    EXPECT_EQ(OCRSetLastLine(area), third);

    EXPECT_EQ(OCRSeg_SetITALIC(start), 0);
    EXPECT_TRUE(OCRSeg_IsITALIC(start));
    EXPECT_EQ(OCRSeg_DeleteData(start), 0);
    // A deleted record can still be passed in, but it refuses a second deletion and new
    // attributes.
    EXPECT_EQ(OCRSeg_DeleteData(start), kSegNotDeleted);
    EXPECT_FALSE(OCRSeg_IsITALIC(start));
    EXPECT_EQ(OCRSeg_SetITALIC(start), 1);
    EXPECT_EQ(OCRSeg_DeleteData(end), 0);
    EXPECT_EQ(places(third), (std::vector{20}));
    EXPECT_EQ(OCRSeg_DeleteData(first), 0);
    EXPECT_EQ(OCRSetTopLine(area), second);
    EXPECT_EQ(OCRSetPrevLine(second), nullptr);
    // The area is the root of the lists and cannot be deleted.
    EXPECT_EQ(OCRSeg_DeleteData(area), kSegNotDeleted);
}

}  // namespace
}  // namespace nuv
