// Text combined within its columns, and text whose direction was taken wrongly.
#include <gtest/gtest.h>

#include <vector>

#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

using test::Column;

/// The rectangle as it stands in writing turned by 90 degrees, whose lines go from right to left.
Rect turned(Rect r) {
    // The lower edge becomes the left one, so x0 stays below x1 and the first line ends up
    // rightmost: {100, 300, 100, 110} turns into {680, 690, 100, 300}.
    return {static_cast<int16_t>(790 - r.y1), static_cast<int16_t>(790 - r.y0), r.x0, r.x1};
}

/// Lines of 10 rows, 15 apart.
std::vector<Rect> lines(int x0, int x1, int top, int count) {
    // With top 100 and a count of 2 the lines begin at rows 100 and 115, and the last one ends at
    // row 125.
    std::vector<Rect> rects;
    for (int i = 0; i < count; i++)
        rects.push_back({static_cast<int16_t>(x0), static_cast<int16_t>(x1),
                         static_cast<int16_t>(top + 15 * i),
                         static_cast<int16_t>(top + 15 * i + 10)});
    return rects;
}

TEST(Columns, JoinWhatBelongsTogether) {
    struct Case {
        const char* name;
        std::vector<std::vector<Rect>> texts;
        Rect picture;  // none when empty
        size_t joined;
    };
    // The upper paragraph ends at row 125. A step of 20 rows to the next text still joins, one of
    // 21 doesn't.
    const int near = 125 + 20, far = near + 1;
    // The width of a gap doesn't decide alone. The heading's words leave columns 302 to 305 free
    // in both lines and are joined, while the tall columns stay apart with just 301 to 303 between
    // them.
    const Case cases[] = {
        {"paragraphs", {lines(100, 300, 100, 2), lines(100, 300, near, 4)}, {}, 1},
        {"too far below", {lines(100, 300, 100, 2), lines(100, 300, far, 4)}, {}, 2},
        {"two columns",
         {lines(100, 300, 100, 3), lines(400, 600, 100, 3), lines(100, 300, 150, 5),
          lines(400, 600, 150, 5)},
         {},
         2},
        {"words of a heading that happen to line up",
         {lines(100, 300, 100, 1), lines(306, 500, 100, 1), lines(120, 301, 115, 1),
          lines(306, 450, 115, 1)},
         {},
         1},
        {"a narrow gutter of tall columns",
         {lines(100, 300, 100, 1), lines(100, 300, 115, 25), lines(304, 500, 100, 26)},
         {},
         2},
        {"a picture between",
         {lines(100, 300, 100, 2), lines(100, 300, near, 4)},
         {150, 250, 130, 140},
         2},
        {"text on a picture",
         {lines(100, 300, 100, 2), lines(100, 300, 140, 2), lines(100, 300, 400, 2)},
         {90, 310, 90, 180},
         3},
        {"pieces of a line over the gutter",
         {lines(100, 450, 100, 1), lines(470, 600, 100, 1), lines(100, 300, 125, 5),
          lines(400, 600, 125, 5)},
         {},
         3},
    };
    for (const bool vertical : {false, true})
        for (const Case& c : cases) {
            SCOPED_TRACE(testing::Message() << c.name << (vertical ? ", vertical" : ""));
            Column column;
            // The same 790 that turned() subtracts from, so turned text stays within the
            // container.
            column.container->x1 = column.container->y1 = 790;
            column.container->block_head = bm_block_rect();
            settings.COLUMN_STYLE = 2;
            // Counts up for each rectangle put in and down for each piece found afterwards. Zero
            // at the end means that joining neither lost a piece nor held one twice.
            size_t pieces = 0;
            // A copy, since the rectangles are turned in place and each case runs once for either
            // direction.
            for (std::vector<Rect> text : c.texts) {
                pieces += text.size();
                if (vertical)
                    for (Rect& r : text)
                        r = turned(r);
                column.text(text, vertical ? kVertical : kHorizontal);
            }
            // The test looks at the rectangle before it is turned: an empty one would come out
            // with x1 at 790 and pass for a picture.
            if (c.picture.x1 != 0)
                column.nontext(vertical ? turned(c.picture) : c.picture, kPicture);
            (vertical ? combine_v_littleskew : combine_h_littleskew)(column.container);
            EXPECT_EQ(column.texts(), c.joined);
            for (const SectionBlock* s = column.container->text_head; s != nullptr; s = s->next)
                for_each_piece(s, [&](const RectBlock*) { pieces--; });
            EXPECT_EQ(pieces, 0);
        }
}

}  // namespace
}  // namespace nuv::layout
