/*
 * Tests how the sections of a page are put into reading order, first as a whole and then stage by
 * stage. In the stages, the section tree is counted and converted into records, which hold their
 * texts and nontexts in separate lists. A tree of leaves over such records is then numbered, and
 * the numbers are written back to the records. The last tests draw bars on the page and check the
 * writing direction and character size learnt from the pixels, on records and directly on
 * sections.
 */
#include <gtest/gtest.h>

#include <array>
#include <string>
#include <vector>

#include "layout/order/passes.h"
#include "layout/order/reading_order.h"
#include "layout/ordered_page.h"

namespace nuv::layout {
namespace {

using test::OrderedPage;

TEST(ReadingOrder, ReadsAColumnDownwards) {
    OrderedPage page(1000, 1400);
    constexpr int kParagraphs = 60;
    std::vector<SectionBlock*> paragraphs(kParagraphs);
    for (int i = 0; i < kParagraphs; i++) {
        // Visits each place once, because 7 and 60 have no common divisor: 0, 7, 14 and so on,
        // with place 3 following 56. The sections are therefore added out of order, and only their
        // position can give the right numbers.
        const int place = i * 7 % kParagraphs;
        const auto top = static_cast<int16_t>(20 + place * 22);
        paragraphs[place] = page.text(page.root, {100, 900, top, static_cast<int16_t>(top + 15)});
    }
    ASSERT_EQ(page.order(), 0);
    for (int i = 0; i < kParagraphs; i++) {
        EXPECT_EQ(paragraphs[i]->order, i + 1);
        EXPECT_EQ(paragraphs[i]->number, i + 1);
    }
    // The root is a container and gets no number, so the paragraphs start at 1.
    EXPECT_EQ(page.root->order, 0);
}

TEST(ReadingOrder, NumbersEverythingOnAMixedPage) {
    OrderedPage page(1000, 1400);
    SectionBlock* noise = page.other(page.root, kNoise, {10, 20, 5, 9});
    SectionBlock* rule = page.other(page.root, kHorizontalRule, {100, 900, 90, 92});
    SectionBlock* table = page.other(page.root, kTable, {100, 900, 600, 800});
    SectionBlock* cell = page.text(table, {110, 300, 610, 640});
    SectionBlock* picture = page.other(page.root, kPicture, {100, 400, 1000, 1300});
    SectionBlock* label = page.text(picture, {150, 200, 1100, 1110}, kWithinPicture);
    SectionBlock* frame = page.other(page.root, kFrame, {500, 900, 1000, 1300});
    SectionBlock* boxed = page.text(frame, {510, 890, 1010, 1200});
    // Added last but placed highest of the large sections, so it has to be read before the table.
    SectionBlock* text = page.text(page.root, {100, 900, 100, 500});

    ASSERT_EQ(page.order(), 0);
    EXPECT_LT(text->order, table->order);
    EXPECT_LT(table->order, cell->order);
    EXPECT_LT(cell->order, picture->order);
    EXPECT_LT(frame->order, boxed->order);
    // Text left out of the reading gets numbers from a range of its own, above 20000.
    EXPECT_EQ(label->order, 20001) << "too small to be read";
    EXPECT_EQ(noise->order, 8) << "last, after the number it had in its place";
    EXPECT_GT(rule->order, 0);
}

TEST(ReadingOrder, ACaptionMayStandFirst) {
    // A fresh page for each mode, because ordering writes its results into the sections.
    for (const int order_mode : {0, 1}) {
        OrderedPage page(1000, 1400);
        SectionBlock* caption = page.text(page.root, {120, 880, 120, 150}, kCaptionBefore);
        SectionBlock* text = page.text(page.root, {120, 880, 300, 800});
        ASSERT_EQ(ocrRorder(&page.image, page.area, page.root, 2, order_mode), 0);
        EXPECT_LT(caption->order, text->order);
    }
}

TEST(ReadingOrder, RefusesAndGivesEverythingBack) {
    OrderedPage page(1000, 1400);
    // A page without sections is refused with a code of its own, before any text is added.
    EXPECT_EQ(page.order(), 11204) << "nothing on the page";

    SectionBlock* text = page.text(page.root, {100, 900, 100, 500});
    // Taken once the section exists. If the mark is the same after a call, the call has given back
    // what it allocated, whether it succeeded or refused.
    const void* mark = bm_mem_man(0);
    // A value that ordering would not give this text, so a refused call can be seen to have left
    // the section alone.
    text->order = 77;
    const AreaRect whole = page.area;
    const int row_pixels = page.drawn.row_bytes * 8;  // an image counts as wide as its rows
    // The area may go one pixel beyond the image but not two, hence 1402 rows fail on a page of
    // 1400. The accepted case has to come last: it overwrites the 77 that the refused ones are
    // checked against.
    const struct {
        AreaRect area;
        int dpi, code;
    } cases[] = {
        {whole, 0, 11201},
        {{-1, 0, 10, 10}, 300, 11201},
        {{0, 0, 0, 10}, 300, 11201},
        {{0, 0, 1000, 1402}, 300, 11201},
        {{0, 0, row_pixels + 2, 1400}, 300, 11201},
        {{0, 0, row_pixels + 1, 1400}, 300, 0},
    };
    for (const auto& c : cases) {
        page.area = c.area;
        page.image.resolution = c.dpi;
        EXPECT_EQ(page.order(), c.code) << c.area.width << " x " << c.area.height;
        EXPECT_EQ(text->order, c.code == 0 ? 1 : 77);
        EXPECT_EQ(bm_mem_man(0), mark);
    }
}

// ---- records

std::string kinds_of(const OrderRecord* record) {
    // Follows one list and does not descend, so nested records must be asked for through their
    // parent.
    std::string kinds;
    for (; record != nullptr; record = record->next)
        kinds += std::to_string(static_cast<int>(record->kind)) + " ";
    return kinds;
}

class Records : public testing::Test {
  protected:
    // The count has to come first, as it sizes the array that the conversion fills. Each call
    // makes new records; the first belongs to the root, and the others follow in the order of the
    // sections.
    std::span<OrderRecord> convert() {
        const int count = ocrCountBLK(page.root);
        return ocrConvertBLK(page.root, page.area,
                             {bm_new<OrderRecord>(count), static_cast<size_t>(count)});
    }
    OrderedPage page{1000, 1000};
};

TEST_F(Records, HaveTheirKinds) {
    constexpr Rect kBox{0, 99, 0, 99};
    page.text(page.root, kBox);
    page.text(page.root, kBox)->kind = kTitle;
    page.text(page.root, kBox, kCaption | kCaptionBefore);
    page.text(page.root, kBox, kCaptionBefore);
    page.text(page.text(page.root, kBox), kBox);  // text inside text takes no part

    page.other(page.root, kVerticalRule, kBox);
    page.other(page.root, kSlantedWide, kBox);
    page.other(page.root, kNoise, kBox);
    page.other(page.root, kUndetermined, kBox);
    SectionBlock* picture = page.other(page.root, kCandidate, kBox);
    for (const int kind : {kPicture, kHalftone, kNoise, kFrame, kTable})
        page.other(picture, kind, kBox);
    page.other(page.root, kHalftone, kBox);

    const auto records = convert();
    EXPECT_EQ(kinds_of(records[0].text_head), "1 81 82 43 1 ");
    // Six sections give five records: the undetermined one gets none. The candidate becomes 52 and
    // the halftone 51.
    EXPECT_EQ(kinds_of(records[0].nt_head), "31 32 22 52 51 ");
    // Within a picture the same sections have other kinds: a picture is 53 instead of 52 and a
    // halftone 54 instead of 51, whereas noise, frame and table keep theirs.
    EXPECT_EQ(kinds_of(records[0].nt_tail->prev->nt_head), "53 54 22 34 41 ");
}

// Neighbours on either side of a ground region must not lose its members, nor it theirs.
TEST_F(Records, MembersOfGroundsJoinTheirSurroundings) {
    constexpr Rect kBox{0, 99, 0, 99};
    page.text(page.root, kBox);
    SectionBlock* ground = page.other(page.root, kGround, kBox);
    page.text(ground, kBox)->kind = kTitle;
    page.other(ground, kTable, kBox);
    page.other(ground, kFrame, kBox);
    page.other(page.root, kPicture, kBox);

    const auto records = convert();
    // Seven sections with the root, but six records: the ground has none. Its members take its
    // place in the lists, the title after the text and the table and frame before the picture.
    EXPECT_EQ(records.size(), 6u);
    EXPECT_EQ(kinds_of(records[0].text_head), "1 81 ");
    EXPECT_EQ(kinds_of(records[0].nt_head), "41 34 52 ");
}

// A stroke picture with exactly the box of the one around it is dropped, and its text moves up to
// the outer one. A box one column narrower is enough to make a picture of its own.
TEST_F(Records, AStrokePictureWithinItselfCountsOnce) {
    SectionBlock* outer = page.other(page.root, kPicture, {0, 99, 0, 99}, kStrokeSection);
    SectionBlock* same = page.other(outer, kPicture, {0, 99, 0, 99}, kStrokeSection);
    page.text(same, {10, 20, 10, 20});
    page.other(outer, kPicture, {0, 98, 0, 99}, kStrokeSection);
    const auto records = convert();
    EXPECT_EQ(kinds_of(records[0].nt_head), "35 ");
    EXPECT_EQ(kinds_of(records[0].nt_head->nt_head), "35 ");
    EXPECT_EQ(kinds_of(records[0].nt_head->text_head), "1 ");
}

TEST_F(Records, SmallTextInPicturesIsLeftOut) {
    constexpr Rect kPictureBox{0, 299, 0, 299}, kLargeBox{0, 599, 0, 599};
    // The shares are areas. In a picture of 300 by 300, a text of 100 by 269 covers 26900 of 90000
    // and is left out as 24, while one of 100 by 270 covers exactly three tenths and stays. In the
    // small ground of 99 by 100 the limit is seven tenths, 69 rows against 70. In the large ground
    // a width of 99 out of 200 is too little and 100 is enough.
    const struct {
        const char* what;
        Rect picture, ground, text;  // a ground without height: none
        int flags, property;
        bool left_out;
    } cases[] = {
        {"below three tenths", kPictureBox, {}, {0, 99, 0, 268}, kWithinPicture, 0, true},
        {"three tenths", kPictureBox, {}, {0, 99, 0, 269}, kWithinPicture, 0, false},
        {"regular lines", kPictureBox, {}, {0, 99, 0, 9}, kWithinPicture, 1, false},
        {"large picture", kLargeBox, {}, {0, 99, 0, 9}, kWithinPicture, 0, false},
        {"not marked", kPictureBox, {}, {0, 99, 0, 9}, 0, 0, false},
        {"small ground", kPictureBox, {0, 98, 0, 99}, {0, 98, 0, 68}, 0, 0, true},
        {"fills small ground", kPictureBox, {0, 98, 0, 99}, {0, 98, 0, 69}, 0, 0, false},
        {"ground", kPictureBox, {0, 199, 0, 199}, {0, 98, 0, 30}, 0, 0, true},
        {"half as wide as the ground", kPictureBox, {0, 199, 0, 199}, {0, 99, 0, 30}, 0, 0, false},
    };
    for (const auto& c : cases) {
        page.root = bm_sectionblock();
        SectionBlock* holder = page.other(page.root, kHalftone, c.picture);
        if (c.ground.y1 > 0) holder = page.other(holder, kGround, c.ground);
        page.text(holder, c.text, c.flags)->skew = static_cast<int16_t>(c.property);
        EXPECT_EQ(kinds_of(convert()[0].nt_head->text_head), c.left_out ? "24 " : "1 ") << c.what;
    }
}

// Rules that were taken for a picture, or are one with a photograph below them.
TEST_F(Records, TextInTheCellsOfATableIsNot) {
    // The texts are 10 by 10 in both rounds, far less than half as wide as their grounds, which
    // would leave them out. Four cells of 140 cover 78400 of the 180000 pixels and look like a
    // table, so the texts stay; four of 80 cover 25600.
    for (const int16_t cell : {140, 80}) {  // or spots of white in a picture
        page.root = bm_sectionblock();
        SectionBlock* rules = page.other(page.root, kPicture, {0, 299, 0, 599});
        for (const int16_t x : {0, 150})
            for (const int16_t y : {0, 150})
                page.text(page.other(rules, kGround,
                                     {x, static_cast<int16_t>(x + cell - 1), y,
                                      static_cast<int16_t>(y + cell - 1)}),
                          {x, static_cast<int16_t>(x + 9), y, static_cast<int16_t>(y + 9)});
        EXPECT_EQ(kinds_of(convert()[0].nt_head->text_head),
                  cell == 140 ? "1 1 1 1 " : "24 24 24 24 ");
    }
}

// ---- numbering

// A picture on a page with text around it: the captions in it change places with it when they
// stand before it.
TEST_F(Records, CaptionsBeforeAPictureAreReadFirst) {
    // The picture fills rows and columns 100 to 300. In horizontal writing a caption above it
    // comes before it, in vertical writing one to its right. With one caption on each side the
    // picture gets 2 and stands between them.
    const struct {
        int direction;
        Rect first, second;
        int picture, orders[2];
    } cases[] = {
        {kHorizontal, {100, 200, 90, 99}, {210, 300, 90, 99}, 3, {1, 2}},
        {kHorizontal, {100, 200, 90, 99}, {100, 200, 310, 320}, 2, {1, 3}},
        {kHorizontal, {100, 200, 310, 320}, {210, 300, 310, 320}, 1, {2, 3}},
        {kVertical, {310, 320, 100, 200}, {80, 90, 100, 200}, 2, {1, 3}},
    };
    for (const auto& c : cases) {
        page.root = bm_sectionblock();
        SectionBlock* section = page.other(page.root, kPicture, {100, 300, 100, 300});
        page.text(section, c.first, kCaption);
        page.text(section, c.second, kCaption);
        const auto records = convert();

        OrderRun run(page.image, page.area, records);
        // Builds by hand the tree that the passes would make, with the captions as children of the
        // picture. Numbering takes no arguments and starts from run.root, so the root has to be
        // set before the call.
        run.root = run.new_leaf();
        ocrSai2RoCopy(records[0], *run.root);
        run.root->direction = static_cast<int16_t>(c.direction);
        Leaf* picture = ocrJoinTree(run.root);
        ocrSai2RoCopy(records[1], *picture);
        picture->leaf_class = LeafClass::kPicture;
        for (OrderRecord& caption : records.subspan(2))
            ocrSai2RoCopy(caption, *ocrJoinTree(picture));

        number_records();
        EXPECT_EQ(records[1].order, c.picture);
        EXPECT_EQ(records[2].order, c.orders[0]);
        EXPECT_EQ(records[3].order, c.orders[1]);
    }
}

// ---- writing direction

/// Bars like lines of text.
void draw_bars(test::DrawnPage& page, const Rect& box, int direction) {
    // Each bar is 30 pixels thick and followed by 20 blank ones, which makes 30 the character size
    // to be found.
    for (int y = box.y0; y <= box.y1; y++)
        for (int x = box.x0; x <= box.x1; x++)
            if ((direction == kHorizontal ? y - box.y0 : x - box.x0) % 50 < 30) page.set(x, y);
}

TEST_F(Records, LearnSizeAndDirectionFromThePixels) {
    constexpr Rect kWide{0, 399, 0, 149}, kTall{500, 649, 0, 399}, kBlank{0, 399, 600, 800};
    draw_bars(page.drawn, kWide, kHorizontal);
    draw_bars(page.drawn, kTall, kVertical);
    page.text(page.root, kWide)->dir = kUndecided;
    page.text(page.root, kTall)->dir = kUndecided;
    page.text(page.root, kTall)->dir = kHorizontal;
    page.text(page.root, kBlank)->dir = kUndecided;
    page.other(page.root, kFrame, kTall)->dir = kVertical;
    // The entries are the root, the wide, tall, decided and blank texts, and the frame; 0 is
    // horizontal, 1 vertical and 2 undecided. Type 2 goes by the pixels and leaves the blank text
    // open. Type 1 makes every open text vertical, even the wide one. Neither touches the decided
    // text.
    const struct {
        int document_type, directions[6];
    } cases[] = {{2, {2, 0, 1, 0, 2, 2}}, {1, {2, 1, 1, 0, 1, 2}}};
    // The measured texts have the thickness of their bars. The root, the blank text and the frame
    // yield no measurement and get 55.
    constexpr int kSizes[] = {55, 30, 30, 30, 55, 55};
    for (const auto& c : cases) {
        const auto records = convert();
        ocrKumiA(page.image, records, c.document_type);
        for (int i = 0; i < 6; i++) {
            EXPECT_EQ(records[i].direction, c.directions[i]) << i;
            EXPECT_EQ(records[i].size_value, kSizes[i]) << i;
        }
    }
}

// So they do on a slanted page.
TEST_F(Records, TakeTheirSizeFromTheLinesWhereTheseMeet) {
    constexpr Rect kBox{0, 399, 0, 379};
    draw_bars(page.drawn, kBox, kHorizontal);
    // A stroke through all eight bars closes the blank rows between them, so the pixels no longer
    // show where a line ends. The size must then come from the line boxes added below, each 30
    // high.
    page.drawn.fill(200, 0, 203, 379);
    SectionBlock* text = page.text(page.root, kBox);
    text->dir = kHorizontal;
    for (int16_t y = 0; y < 380; y += 50) {
        TextLine* line = bm_text_line();
        copy_rect_erect(Rect{0, 399, y, static_cast<int16_t>(y + 29)}, *line);
        append_node(text->lines(), line);
    }
    const auto records = convert();
    ocrKumiA(page.image, records, 2);
    EXPECT_EQ(records[1].size_value, 30);
}

// The direction alone; a decided one is kept, but for larger text in tables.
TEST_F(Records, LearnTheirDirectionAgainInTables) {
    constexpr Rect kTall{500, 649, 0, 399}, kLow{500, 649, 0, 60}, kBlank{0, 399, 600, 800};
    draw_bars(page.drawn, kTall, kVertical);
    page.text(page.root, kTall)->dir = kUndecided;
    page.text(page.root, kTall)->dir = kHorizontal;
    SectionBlock* table = page.other(page.root, kTable, {0, 999, 0, 999});
    for (const Rect& rect : {kTall, kLow})
        page.text(table, rect)->dir = kHorizontal;
    page.text(table, kBlank)->dir = kVertical;
    for (const int document_type : {2, 0}) {
        const auto records = convert();
        EXPECT_EQ(ocrKumiB(page.image, records, document_type), 0);
        std::vector<int> directions;
        for (const OrderRecord& record : records)
            directions.push_back(record.direction);
        // The open text follows the pixels for type 2 and becomes horizontal for type 0. The tall
        // text in the table is turned to vertical under both types although it was decided; the
        // low one keeps its direction, and the blank one falls back to horizontal.
        EXPECT_EQ(directions, (std::vector<int>{2, document_type == 2, 0, 2, 1, 0, 0}));
    }
    // The counters go by kind, not direction: the five texts share one entry, and the root and the
    // table have one each.
    std::array<int, 11> counters{};
    for (const OrderRecord& record : convert())
        o_countR(record, counters);
    EXPECT_EQ(counters, (std::array<int, 11>{0, 0, 1, 5, 0, 1}));
}

TEST(DirectionRecord, HoldsARectangle) {
    std::array<uint8_t, 64> bytes;
    // Filling with 9 shows which bytes are written: bytes 4 and 50 still hold it after
    // initialisation.
    bytes.fill(9);
    const std::span<uint8_t> all(bytes);
    // The record needs 64 bytes. With one less, each function refuses with a code of its own.
    EXPECT_EQ(ocrInitRecX(all.first(63)), 10201);
    EXPECT_EQ(ocrKumiRecX({}, all.first(63), 0), 10801);
    EXPECT_EQ(ocrInitRecX(all), 0);
    EXPECT_EQ((std::array{bytes[0], bytes[4], bytes[34], bytes[44], bytes[50]}),
              (std::array<uint8_t, 5>{0, 9, 23, 2, 9}));
    // The four values are stored from byte 36 on, two bytes each with the low one first: 0x102
    // becomes 2 and 1, and the 5 lands at byte 42.
    EXPECT_EQ(ocrKumiRecX({0x102, 3, 4, 5}, all, 1), 0);
    EXPECT_EQ((std::array{bytes[0], bytes[34], bytes[36], bytes[37], bytes[42], bytes[44]}),
              (std::array<uint8_t, 6>{1, 1, 2, 1, 5, 1}));
}

TEST_F(Records, SectionsSettleTheirDirection) {
    constexpr Rect kTall{500, 649, 0, 399}, kBlank{0, 399, 600, 800}, kLow{500, 649, 0, 60};
    draw_bars(page.drawn, kTall, kVertical);
    SectionBlock* open = page.text(page.root, kTall);
    SectionBlock* decided = page.text(page.root, kTall);
    SectionBlock* table = page.other(page.root, kTable, {0, 999, 0, 999});
    SectionBlock* in_table = page.text(table, kTall);
    SectionBlock* low = page.text(table, kLow);  // below 15 points
    SectionBlock* blank = page.text(table, kBlank);
    // The tops of the columns look like digits of a number.
    SectionBlock* number = page.text(page.root, {500, 649, 0, 60});
    open->dir = number->dir = kUndecided;
    // Two of these have the same box and the same direction; being in a table is all that lets one
    // of them be turned to vertical.
    decided->dir = in_table->dir = low->dir = kHorizontal;
    blank->dir = kVertical;

    kumi_test(page.image, page.root, 2);
    EXPECT_EQ(open->dir, kVertical);
    EXPECT_EQ(number->dir, kHorizontal);
    EXPECT_EQ(decided->dir, kHorizontal);
    EXPECT_EQ(in_table->dir, kVertical);
    EXPECT_EQ(low->dir, kHorizontal);
    EXPECT_EQ(blank->dir, kHorizontal);

    // The first call has written its result into the section, so the direction must be opened
    // again before another type can settle it. Type 0 makes it horizontal in spite of the vertical
    // bars.
    open->dir = kUndecided;
    kumi_test(page.image, page.root, 0);
    EXPECT_EQ(open->dir, kHorizontal);
}

}  // namespace
}  // namespace nuv::layout
