// Direction of drawn text, near and over the size from which the area is sampled in tiles.
#include "imageprep/writing_direction.h"

#include <gtest/gtest.h>

#include "text_page.h"

namespace nuv {
namespace {

// The image is built on the page's own data pointer, so the page has to outlive it.
OcrImage image_of(TextPage& page) {
    return {page.data.data(), page.row_bytes, page.width, page.height, page.dpi};
}

// The box is in pixels and has to lie within the page, since nothing here clips it.
void blacken(TextPage& page, const AreaRect& box) {
    for (int y = box.y; y < box.y + box.height; y++)
        for (int x = box.x; x < box.x + box.width; x++)
            page.blacken(x, y);
}

TEST(WritingDirection, TellsLinesFromColumns) {
    const AreaRect areas[] = {{150, 150, 400, 300},
                              {130, 140, 300, 900},
                              {130, 130, 880, 1200},
                              {120, 120, 950, 1300},
                              {0, 0, 1200, 1600}};
    for (const int vertical : {0, 1}) {
        TextPage page = text_page(200, 1, vertical != 0);
        const OcrImage image = image_of(page);
        for (const AreaRect& area : areas) {
            int direction = -1, size = 0;
            EXPECT_EQ(ocrImgdirAuto(image, area, &direction), 0);
            EXPECT_EQ(direction, vertical) << area.width << " x " << area.height;
            // The first call's answer is wiped, so that the second can't pass on the strength of
            // it.
            direction = -1;
            EXPECT_EQ(ocrImgdirLocal(image, area, &direction, &size), 0);
            EXPECT_EQ(direction, vertical) << area.width << " x " << area.height;
        }
    }
}

TEST(WritingDirection, GivesTheThicknessOfALine) {
    TextPage page(200, 400, 150);
    // Three bars, each 30 pixels thick, begin 50 pixels apart. The size expected below is the
    // thickness, not the distance from bar to bar.
    for (int y : {0, 50, 100})
        blacken(page, {0, y, 400, 30});
    int direction = -1, size = 0;
    ASSERT_EQ(ocrImgdirLocal(image_of(page), {0, 0, 400, 150}, &direction, &size), 0);
    EXPECT_EQ(direction, 0);
    EXPECT_EQ(size, 30);
}

// Two wide blocks in an area lower than they are wide can't be columns of text.
TEST(WritingDirection, DoubtfulColumns) {
    // The blocks cover x 40 to 139 and 260 to 359, each split by two white rows at y 28 and 29.
    // The size expected with direction 0 is the area's whole height, 60, not the 28 of one piece.
    TextPage page(200, 400, 60);
    for (int x : {40, 260})
        for (int y : {0, 30})
            blacken(page, {x, y, 100, 28});
    int direction = -1, size = 0;
    ASSERT_EQ(ocrImgdirLocal(image_of(page), {0, 0, 400, 60}, &direction, &size), 0);
    EXPECT_EQ(direction, 0);
    EXPECT_EQ(size, 60);
}

TEST(WritingDirection, LeavesBlankAndTinyAreasUndecided) {
    TextPage blank(200, 800, 800), text = text_page(200, 0, false);
    // The value 7 is no direction, so finding it again at the end shows that the refused calls
    // left both outputs alone.
    int direction = 7, size = 7;
    EXPECT_NE(ocrImgdirLocal(image_of(blank), {0, 0, 800, 800}, &direction, &size), 0);
    // This area and the next start inside the text, past its margin of 120 pixels, so it is their
    // 16 columns or 9 rows that get them refused.
    EXPECT_NE(ocrImgdirLocal(image_of(text), {200, 200, 16, 300}, &direction, &size), 0);
    EXPECT_NE(ocrImgdirLocal(image_of(text), {200, 200, 300, 9}, &direction, &size), 0);
    EXPECT_EQ(direction, 7);
    EXPECT_EQ(size, 7);
}

}  // namespace
}  // namespace nuv
