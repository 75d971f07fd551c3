/*
 * Checks the helpers that read ink straight from packed bits, where the highest bit of a byte is
 * the leftmost pixel. Listed runs are compared with a plain scan, bit by bit, over random bytes.
 * The test for ruled lines and the edge finders work on pages with known rectangles. Ends of runs
 * and edges are inclusive.
 */
#include "segment/bits.h"

#include <gtest/gtest.h>

#include "text_page.h"

namespace nuv {
namespace {

TEST(SegmentBits, ListsRunsInPortions) {
    // The fixed seed repeats the same rounds in every run, so a failure can be reproduced.
    std::mt19937 random(4);
    for (int round = 0; round < 200; round++) {
        // Whole black and white bytes between mixed ones.
        std::vector<uint8_t> buffer(40);
        for (uint8_t& byte : buffer) {
            const uint32_t value = random();
            byte = value % 3 == 0 ? 0 : value % 3 == 1 ? 0xFF : static_cast<uint8_t>(value >> 8);
        }
        // The 40 bytes hold positions 16 to 335. The range starts at 16 to 55 and ends at 296 to
        // 335, so it often begins or ends inside a byte.
        const int origin = 16, first = origin + static_cast<int>(random() % 40);
        const int last = origin + 319 - static_cast<int>(random() % 40);

        std::vector<std::pair<int, int>> expected, found;
        for (int i = first; i <= last; i++) {
            const int bit = i - origin;
            if (!(buffer[static_cast<size_t>(bit / 8)] >> (7 - bit % 8) & 1)) continue;
            if (expected.empty() || expected.back().second != i - 1) expected.emplace_back(i, i);
            expected.back().second = i;
        }
        PosList list;
        // Each call moves `start` on to where the next portion begins. A run split between two
        // portions would fail the comparison.
        for (int start = first; ocrGetPosList(buffer.data(), &start, last, origin, &list, 3) > 0;) {
            for (int i = 0; i < list.count; i++)
                found.emplace_back(list.runs[i].start, list.runs[i].end);
        }
        ASSERT_EQ(found, expected);
    }
}

TEST(SegmentBits, TellsRuledLines) {
    struct Case {
        const char* what;
        AreaRect box;
        std::vector<AreaRect> ink;
        bool text;
    };
    // For the tall box the limit lies between 36 and 37 black rows of 40. One white row in the
    // middle is enough to make a wide box text.
    const Case cases[] = {
        {"thin", {8, 8, 40, 3}, {{8, 8, 40, 3}}, false},
        {"solid", {8, 8, 40, 8}, {{8, 8, 40, 8}}, false},
        {"white middle row", {8, 8, 40, 8}, {{8, 8, 40, 4}, {8, 13, 40, 3}}, true},
        {"within one byte", {8, 8, 7, 5}, {{8, 8, 7, 5}}, true},
        {"tall, 36 of 40 rows", {8, 0, 4, 40}, {{8, 0, 4, 36}}, true},
        {"tall, 37 of 40 rows", {8, 0, 4, 40}, {{8, 0, 4, 37}}, false},
    };
    for (const Case& c : cases) {
        TextPage page(64, 48);
        for (const AreaRect& ink : c.ink)
            page.fill(ink);
        EXPECT_EQ(ocrNotSeparator(page.image(), c.box, 4), c.text) << c.what;
    }
}

TEST(SegmentBits, FindsTheEdgesOfInk) {
    TextPage page(64, 48);
    // Black from column 13 to 13 + 22 - 1 = 34 and from row 10 to 10 + 17 - 1 = 26.
    page.fill({13, 10, 22, 17});
    const OcrImage image = page.image();
    EXPECT_EQ(ocr_findtop(image, 0, 63, 0, 47), 10);
    EXPECT_EQ(ocr_findbottom(image, 0, 63, 47, 0), 26);
    EXPECT_EQ(ocr_findleft(image, 0, 47, 0, 63), 13);
    EXPECT_EQ(ocr_findright(image, 0, 47, 63, 0), 34);
    EXPECT_EQ(ocr_findleft(image, 0, 9, 0, 63), -1);
    EXPECT_EQ(ocr_findtop(image, 0, 64, 0, 47), -1);  // outside the image

    // These start inside the ink and go outward to the last black place before white. Starting on
    // white, at row 5, gives the place one step back, 6.
    EXPECT_EQ(ocr_findtop_expand(image, 20, 21, 15, 0), 10);
    EXPECT_EQ(ocr_findbottom_expand(image, 20, 21, 15, 47), 26);
    EXPECT_EQ(ocr_findleft_expand(image, 15, 16, 20, 0), 13);
    EXPECT_EQ(ocr_findright_expand(image, 15, 16, 20, 63), 34);
    EXPECT_EQ(ocr_findright_expand(image, 15, 16, 20, 30), 30);  // black up to the limit
    EXPECT_EQ(ocr_findtop_expand(image, 20, 21, 5, 0), 6);       // white from the start
}

}  // namespace
}  // namespace nuv
