// The order of whole pages: text drawn as bars, with rules, frames and pictures between.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "layout/ordered_page.h"

namespace nuv::layout {
namespace {

using test::OrderedPage;

// The fixtures build a page twice, as bars in a bitmap and as a tree of sections, number the tree
// with ocrRorder and compare the one-letter names, sorted by number, with an expected string. A
// Rect is written {x0, x1, y0, y1} with inclusive bounds. Fields such as kind or line_count are
// changed after a section is placed and before order() is called. The random trees at the end
// expect no particular order, just a distinct number other than zero for each recorded text.
class PageOrder : public testing::Test {
  protected:
    /// A text of lines 30 pixels thick, one each 50 pixels.
    SectionBlock* text(char name, const Rect& box, int direction = kHorizontal,
                       SectionBlock* holder = nullptr) {
        const bool vertical = direction == kVertical;
        // A box fits its ink when its extent is 29 more than a multiple of 50: from 600 to 1129
        // there are 11 bars, the last from 1100 to 1129.
        for (int at = 0; at < (vertical ? box.x1 - box.x0 : box.y1 - box.y0); at += 50) {
            // Vertical lines are laid from the right edge inwards: in x 1100 to 1879 the first bar
            // is 1850 to 1879.
            if (vertical)
                page.drawn.fill(box.x1 - at - 29, box.y0, box.x1 - at, box.y1);
            else
                page.drawn.fill(box.x0, box.y0 + at, box.x1, box.y0 + at + 29);
        }
        SectionBlock* section = OrderedPage::text(holder ? holder : page.root, box);
        section->dir = static_cast<uint8_t>(direction);
        texts.push_back({section, name});
        return section;
    }
    /// The names in the order they are read.
    std::string order() {
        // An ASSERT macro can't stand here, as it returns without a value; after a failed call the
        // names are still sorted and returned.
        EXPECT_EQ(page.order(), 0);
        std::sort(texts.begin(), texts.end(),
                  [](const Text& a, const Text& b) { return a.section->order < b.section->order; });
        std::string names;
        for (const Text& t : texts)
            names += t.name;
        return names;
    }

    struct Text {
        SectionBlock* section;
        char name;
    };
    OrderedPage page{2000, 2800};
    std::vector<Text> texts;
};

// The texts are added in another order than they are read, so plain tree order would give "cdban"
// and fail.
TEST_F(PageOrder, ColumnsAreReadOneAfterTheOther) {
    text('c', {1100, 1900, 600, 1129});
    text('d', {1100, 1900, 1200, 2129});
    text('b', {100, 900, 1200, 2129});
    text('a', {100, 900, 600, 1129});
    text('n', {950, 1050, 2600, 2629});  // the page number
    EXPECT_EQ(order(), "abcdn");
}

// The gap from 1129 to 1200 is the same as in the columns that are read whole above. The rule
// section within it makes the upper row come first.
TEST_F(PageOrder, ALongRulePartsThePage) {
    text('a', {100, 900, 100, 1129});
    text('b', {1100, 1900, 100, 1129});
    OrderedPage::other(page.root, kHorizontalRule, {100, 1900, 1160, 1163});
    text('c', {100, 900, 1200, 2129});
    text('d', {1100, 1900, 1200, 2129});
    EXPECT_EQ(order(), "abcd");
}

TEST_F(PageOrder, AWideParagraphPartsTheColumns) {
    text('a', {100, 900, 100, 1129});
    text('b', {1100, 1900, 100, 1129});
    text('w', {100, 1900, 1200, 1379});
    text('c', {100, 900, 1450, 2079});
    text('d', {1100, 1900, 1450, 2079});
    EXPECT_EQ(order(), "abwcd");
}

// Two columns flow around it.
TEST_F(PageOrder, AHeadlineIsReadBeforeTheColumnsThatBeginBelowIt) {
    text('h', {500, 1500, 500, 529})->kind = kTitle;
    text('n', {600, 1400, 600, 829});
    text('a', {100, 550, 600, 929});
    text('b', {100, 950, 950, 2379});
    text('c', {1450, 1900, 600, 929});
    text('d', {1050, 1900, 950, 2379});
    EXPECT_EQ(order(), "hnabcd");
}

// It stands over the middle one only.
TEST_F(PageOrder, AHeadlineInTheMiddlePartsTheColumns) {
    text('a', {100, 650, 100, 929});
    text('b', {725, 1275, 100, 929});
    text('c', {1350, 1900, 100, 929});
    // It lies within the middle text's columns, 725 to 1275, but the outer columns must break here
    // too, or d would follow a directly.
    text('h', {800, 1200, 1000, 1029})->kind = kTitle;
    text('n', {900, 1100, 1050, 1079});  // the byline
    text('d', {100, 650, 1100, 2079});
    text('e', {725, 1275, 1100, 2079});
    text('f', {1350, 1900, 1100, 2079});
    EXPECT_EQ(order(), "abchndef");
}

// The longer of two columns ends in a text with a headline of its own.
TEST_F(PageOrder, AHeadlineInALongerColumnDoesNotPartThePage) {
    text('a', {100, 900, 100, 1129});
    // c ends at 1129, above this headline, so nothing in the right column stands beside or below
    // it.
    text('h', {300, 700, 1200, 1229})->kind = kTitle;
    text('b', {100, 900, 1260, 1879});
    text('c', {1100, 1900, 100, 1129});
    EXPECT_EQ(order(), "ahbc");
}

/// A letter or bill: its headline stands beside the sender.
class LetterOrder : public PageOrder {
  protected:
    std::string order_of(const Rect& sender, const Rect& headline, const Rect& date,
                         const Rect& letter) {
        text('s', sender);
        text('h', headline)->kind = kTitle;
        // Without this the first letter's headline, rows 210 to 289, would be two bars with 20
        // white rows between them.
        page.drawn.fill(headline.x0, headline.y0, headline.x1, headline.y1);
        text('d', date);
        text('t', letter);
        return order();
    }
};

TEST_F(LetterOrder, TheHeadlineIsNotReadLast) {
    EXPECT_EQ(order_of({100, 400, 200, 329}, {1500, 1880, 210, 289}, {1400, 1900, 350, 479},
                       {100, 1900, 900, 1729}),
              "hsdt");
}

// What stands below the headline may reach under the sender, who is read first all the same.
TEST_F(LetterOrder, NorIsTheSender) {
    EXPECT_EQ(order_of({204, 523, 192, 327}, {1084, 1975, 212, 323}, {1628, 1975, 392, 471},
                       {196, 1943, 548, 1407}),
              "shdt");
}

TEST_F(PageOrder, HeadingsOnOneLineBelongToTheirColumns) {
    text('a', {100, 900, 100, 729});
    text('h', {100, 800, 780, 809})->kind = kTitle;
    text('b', {100, 900, 860, 2079});
    text('c', {930, 1700, 100, 729});
    text('i', {930, 1600, 780, 809})->kind = kTitle;
    text('d', {930, 1700, 860, 2079});
    EXPECT_EQ(order(), "ahbcid");
}

// An article's next column stands further on, and what goes across below all of them ends it.
TEST_F(PageOrder, ANoteBelowTheColumnsIsReadLast) {
    text('h', {130, 670, 150, 190})->kind = kTitle;
    text('q', {128, 816, 280, 309});
    text('a', {144, 234, 384, 2063});
    text('b', {346, 966, 384, 2063});
    text('c', {1420, 1540, 384, 2063});
    text('d', {1715, 1840, 384, 2063});
    // It ends at 1810, short of d's right edge at 1840, and still counts as going across.
    text('n', {131, 1810, 2157, 2236});
    EXPECT_EQ(order(), "hqabcdn");
}

TEST_F(PageOrder, ALoneDigitIsAPageNumber) {
    text('a', {100, 900, 100, 2129});
    text('b', {1100, 1900, 100, 2129});
    // It is 12 pixels wide and stands under the left column, so position alone would put it
    // between a and b. The direction that text() set is taken back.
    text('1', {500, 511, 2600, 2629})->dir = kUndecided;
    EXPECT_EQ(order(), "ab1");
}

TEST_F(PageOrder, VerticalTextIsReadFromTheRight) {
    text('c', {1100, 1879, 1400, 2500}, kVertical);
    text('b', {100, 1029, 100, 1200}, kVertical);
    text('a', {1100, 1879, 100, 1200}, kVertical);
    text('d', {100, 1029, 1400, 2500}, kVertical);
    EXPECT_EQ(order(), "abcd");
}

// A note of a few lines in a frame belongs to its column; a page within the page comes after it.
TEST_F(PageOrder, ABoxedNoteIsReadInItsColumn) {
    text('a', {100, 900, 100, 829});
    SectionBlock* frame = OrderedPage::other(page.root, kFrame, {100, 900, 880, 1100});
    text('n', {120, 880, 910, 1039}, kHorizontal, frame);
    text('b', {100, 900, 1150, 2079});
    text('c', {1100, 1900, 100, 2079});
    // Set by hand, since adding a text to the frame here does not count its lines.
    frame->line_count = 3;
    EXPECT_EQ(order(), "anbc");
    frame->line_count = 30;
    // Added past the fixture, so it gets no name and does not show up in the string.
    OrderedPage::text(frame, {120, 500, 1060, 1090});
    frame->x1 = 1000;  // wider than the text above and below
    // Must be kept in step with x1: 1000 - 100 + 1 = 901.
    frame->width = 901;
    EXPECT_EQ(order(), "abcn");
}

TEST_F(PageOrder, TextGoesOnBehindATable) {
    text('a', {100, 1100, 100, 429});
    SectionBlock* table =
        OrderedPage::other(page.root, kFrame, {100, 1900, 500, 1100}, kFrameTable);
    table->line_count = 9;
    text('t', {120, 700, 520, 549}, kHorizontal, table);
    text('u', {1000, 1600, 520, 549}, kHorizontal, table);
    text('b', {100, 600, 1150, 1179});
    EXPECT_EQ(order(), "atub");
}

TEST_F(PageOrder, SpecksAlongTheEdgeDoNoHarm) {
    text('a', {300, 900, 100, 1129});
    text('b', {300, 900, 1200, 2129});
    // No two in one column, so each pair looks like the end of a block of text.
    for (int i = 0; i < 60; i++) {
        // The specks are 4 pixels wide and 4 apart, so they never share a column; the last ends at
        // x 249, left of the text at 300.
        const auto x = static_cast<int16_t>(10 + 4 * i), y = static_cast<int16_t>(20 + 10 * i);
        OrderedPage::text(page.root,
                          {x, static_cast<int16_t>(x + 3), y, static_cast<int16_t>(y + 3)});
    }
    EXPECT_EQ(order(), "ab");
}

// ---- any tree

class RandomTree {
  public:
    // The standard fixes the numbers of std::mt19937, so a seed that fails gives the same tree
    // again.
    explicit RandomTree(unsigned seed) : random_(seed) {}

    void fill(SectionBlock* holder, const Rect& room, int depth, bool in_noise) {
        constexpr int kKinds[] = {kVerticalRule, kHorizontalRule, kFrame, kTable,
                                  kPicture,      kHalftone,       kNoise};
        // The root gets up to 40 children and deeper holders up to 8, which together with the
        // depth limit below keeps the tree small.
        for (int left = pick(0, depth > 0 ? 8 : 40); left > 0; left--) {
            Rect box = box_in(room);
            // A table holds nothing but texts; elsewhere two children in three are texts.
            if (holder->kind == kTable || pick(0, 2) > 0) {
                SectionBlock* text = OrderedPage::text(holder, box, pick(0, 3) ? 0 : pick(0, 255));
                text->dir = static_cast<uint8_t>(pick(0, 2));
                // Texts anywhere under noise are left out, because no number is demanded of them.
                if (!in_noise) texts.push_back(text);
                continue;
            }
            const int kind = kKinds[pick(0, 6)];
            if (kind == kVerticalRule) box.x1 = box.x0;
            if (kind == kHorizontalRule) box.y1 = box.y0;
            SectionBlock* other = OrderedPage::other(holder, kind, box);
            if (kind != kVerticalRule && kind != kHorizontalRule && depth < 3)
                fill(other, box, depth + 1, in_noise || kind == kNoise);
        }
    }
    // Both ends are included, so pick(0, 2) gives 0, 1 or 2. most must not be less than least: one
    // less would divide by zero.
    int pick(int least, int most) {
        return least + static_cast<int>(random_() % static_cast<unsigned>(most - least + 1));
    }

    std::vector<SectionBlock*> texts;

  private:
    Rect box_in(const Rect& room) {
        const auto range = [&](int first, int last, int16_t& low, int16_t& high) {
            // Cut to the room, so a narrow holder gets children as wide as itself instead of an
            // empty range for pick.
            const int length = std::min(last - first + 1, pick(4, pick(0, 3) ? 400 : 1500));
            const int start = first + pick(0, last - first + 1 - length);
            // Half of the edges snap down to a multiple of 50, so that boxes often line up. With
            // first 120 and start 137 the result is 120, not 100; moving down never pushes high
            // past last.
            low = static_cast<int16_t>(pick(0, 1) ? start : std::max(first, start / 50 * 50));
            high = static_cast<int16_t>(low + length - 1);
        };
        Rect box{};
        range(room.x0, room.x1, box.x0, box.x1);
        range(room.y0, room.y1, box.y0, box.y1);
        return box;
    }
    std::mt19937 random_;
};

TEST(PageOrderOf, AnyTreeGivesEachTextItsOwnNumber) {
    for (unsigned seed = 0; seed < 150; seed++) {
        OrderedPage page(2000, 2800);
        RandomTree tree(seed);
        tree.fill(page.root, {0, 1999, 0, 2799}, 0, false);
        // A tree without recorded texts has nothing to check and is not numbered at all.
        if (tree.texts.empty()) continue;
        // Called directly, not through page.order(), so that the last argument can be 0 or 1.
        ASSERT_EQ(ocrRorder(&page.image, page.area, page.root, 2, tree.pick(0, 1)), 0) << seed;
        std::set<int> orders;
        for (const SectionBlock* text : tree.texts)
            EXPECT_TRUE(text->order != 0 && orders.insert(text->order).second) << seed;
    }
}

}  // namespace
}  // namespace nuv::layout
