/*
 * Checks the geometric questions, tree operations and sorting that the order passes rest on, with
 * boxes small enough to work out by hand. Most leaves are free-standing values; the tree tests
 * take theirs from a run. The run is shared state: functions that look for rules, fill the tables
 * or sort are not handed it, yet their results depend on its tables or on the resolution of its
 * image. A test of these must therefore have a run alive and fill it before the call.
 */
#include <gtest/gtest.h>

#include <vector>

#include "layout/order/passes.h"
#include "layout/order/predicates.h"
#include "layout/order/sorting.h"
#include "layout/ordered_page.h"

namespace nuv::layout {
namespace {

using test::OrderedPage;

// Kind and class keep their defaults, and the leaf belongs to no list or tree.
Leaf leaf(const Rect& box, int direction = kHorizontal) {
    Leaf made;
    copy_rect_erect(box, made);
    made.direction = static_cast<int16_t>(direction);
    return made;
}
// The line count is 1 whatever the box, so a test about several lines has to set it afterwards.
Leaf paragraph(const Rect& box, int direction, int size_value) {
    Leaf made = leaf(box, direction);
    made.kind = RecordKind::kText;
    made.leaf_class = LeafClass::kParagraph;
    made.size_value = static_cast<int16_t>(size_value);
    made.line_count = 1;
    return made;
}

// Keeps a run alive during each test; without it the search for rules would have no table to look
// in. The run is declared last because it is built from the other two members.
class Leaves : public testing::Test {
  protected:
    OrderedPage page{1000, 1000};
    OrderRecord records[1] = {};
    OrderRun run{page.image, page.area, records};
};

TEST(LeafPredicates, OverlapIsAShareOfALength) {
    const Leaf a = leaf({0, 99, 0, 9}), b = leaf({50, 249, 20, 39}),
               touching = leaf({99, 200, 0, 9});
    // They share columns 50 to 99, which count as 49.
    const struct {
        Base base;
        int share;
    } cases[] = {
        {Base::kFirst, 49}, {Base::kSecond, 24}, {Base::kSmaller, 49}, {Base::kLarger, 24}};
    // Each share is the highest that passes, so one more must fail. The widths are 100 and 200: 49
    // of 100 is 49 percent, and 49 of 200 is 24.5, which satisfies 24 but not 25.
    for (const auto& c : cases) {
        EXPECT_TRUE(ocrIsSameXY(a, b, kStacked, c.share, c.base));
        EXPECT_FALSE(ocrIsSameXY(a, b, kStacked, c.share + 1, c.base));
    }
    EXPECT_FALSE(ocrIsSameXY(a, b, kSideBySide, 1, Base::kSmaller));
    // The common column 99 counts as a length of 0, and that is no overlap even when a share of 0
    // is asked for.
    EXPECT_FALSE(ocrIsSameXY(a, touching, kStacked, 0, Base::kSmaller)) << "one common column";
    // Distances are differences of edges, not the empty rows between: from row 9 to row 20 is 11.
    EXPECT_EQ(ocrGetGap(a, b, kStacked), 11);
    EXPECT_EQ(ocrGetGap(a, b, kSideBySide), 49) << "the overlap counts as distance";
}

// With size 10 a single line may be 22 thick but not 23, and a count of two lines rules it out at
// any thickness. For vertical text the width takes the place of the height.
TEST(LeafPredicates, TellsOneLineFromMore) {
    const struct {
        int height, lines;
        bool one_line;
    } cases[] = {{22, 1, true}, {23, 1, false}, {22, 2, false}};
    for (const auto& c : cases) {
        const auto end = static_cast<int16_t>(c.height - 1);
        Leaf text = paragraph({0, 299, 0, end}, kHorizontal, 10);
        Leaf vertical = paragraph({0, end, 0, 299}, kVertical, 10);
        text.line_count = vertical.line_count = static_cast<uint16_t>(c.lines);
        EXPECT_EQ(ocrIsOneLine(text, false), c.one_line);
        EXPECT_EQ(ocrIsOneLine(vertical, false), c.one_line);
        Leaf group;
        group.head = group.tail = &text;
        // A class node is not a line itself; the flag makes the question go to what it holds.
        EXPECT_FALSE(ocrIsOneLine(group, false));
        EXPECT_EQ(ocrIsOneLine(group, true), c.one_line);
    }
    // The limit is a percentage of the smaller size, whichever argument that is: 20 to 10 is
    // exactly 200, 21 to 10 is 210. A size of 0 matches nothing, however wide the limit.
    EXPECT_TRUE(ocrIsSameCwidth(20, 10, 200));
    EXPECT_FALSE(ocrIsSameCwidth(10, 21, 200));
    EXPECT_FALSE(ocrIsSameCwidth(0, 5, 1000));
}

// The two leaves share columns 200 to 299, with rows 199 to 300 between them. A rule under the
// upper leaf alone, on columns 100 to 199, counts for kAll but not for kShared, and a vertical
// rule does not part leaves that are stacked.
TEST_F(Leaves, RulesSeparateOnlyAcross) {
    const Leaf upper = leaf({100, 299, 100, 199}), lower = leaf({200, 399, 300, 399});
    const auto separated = [&](const Rect& rule, int direction, Across across) {
        // Leaves just the one rule in the table, so that no earlier case can answer for this one.
        run.rules.cut(0);
        run.rules.add(leaf(rule, direction));
        return ocrIsThereSolid(upper, lower, kStacked, 50, across, Along::kGap) != nullptr;
    };
    EXPECT_TRUE(separated({200, 299, 250, 252}, kHorizontal, Across::kShared));
    EXPECT_FALSE(separated({201, 299, 250, 252}, kHorizontal, Across::kShared)) << "too short";
    EXPECT_FALSE(separated({200, 299, 150, 152}, kHorizontal, Across::kShared)) << "not between";
    EXPECT_FALSE(separated({100, 199, 250, 252}, kHorizontal, Across::kShared));
    EXPECT_TRUE(separated({100, 199, 250, 252}, kHorizontal, Across::kAll));
    EXPECT_FALSE(separated({200, 299, 210, 290}, kVertical, Across::kShared));
}

TEST_F(Leaves, TitlesAndBlocksLieInTheGap) {
    const Leaf upper = leaf({100, 299, 100, 199}), lower = leaf({100, 299, 300, 399});
    Leaf title = paragraph({100, 299, 220, 240}, kHorizontal, 20);
    title.kind = RecordKind::kTitle;
    title.leaf_class = LeafClass::kTitle;
    const auto plain_title = [&] {
        return ocrIsThereNormalTitle(upper, lower, {&title, 1}, kStacked, 100, Across::kAll);
    };
    EXPECT_TRUE(plain_title());
    // The lambda refers to the title itself, so a change of class shows in the next call. A title
    // within the text is not an ordinary one, but the question about blocks below still finds it.
    title.leaf_class = LeafClass::kInTextTitle;
    EXPECT_FALSE(plain_title());
    const auto block = [&] {
        return ocrIsThereBLK(upper, lower, {&title, 1}, kStacked, 100, Across::kShared);
    };
    EXPECT_TRUE(block());
    // The title now ends at row 301, past the top of the lower leaf at 300, and so no longer lies
    // wholly in the gap.
    copy_rect_erect({100, 299, 220, 301}, title);
    EXPECT_FALSE(block()) << "reaches into the lower one";
}

TEST_F(Leaves, ClassNodesTakeUpTheirMembers) {
    Leaf* root = run.new_leaf();
    Leaf* members[3];
    for (int i = 0; i < 3; i++) {
        members[i] = ocrJoinTree(root);
        const auto x = static_cast<int16_t>(100 * i);
        const Leaf text =
            i == 1 ? paragraph({x, static_cast<int16_t>(x + 79), 0, 99}, kVertical, 40)
                   : paragraph({x, static_cast<int16_t>(x + 49), 0, 99}, kHorizontal, 10);
        // Copied field by field, because assigning the whole leaf would overwrite the links that
        // ocrJoinTree has just set.
        members[i]->kind = text.kind;
        members[i]->direction = text.direction;
        members[i]->size_value = text.size_value;
        members[i]->line_count = 1;
        copy_rect_erect(text, *members[i]);
    }
    // The table names the members in reverse, and the new node must hold them in the order of the
    // table rather than of the tree. The vertical member is not named and stays where it was.
    Leaf table[] = {copy_of(*members[2]), copy_of(*members[0])};
    ocrAddLeaf(root, table, LeafClass::kColumnGroup);
    ASSERT_EQ(root->head, members[1]);
    Leaf* group = root->tail;
    EXPECT_EQ(group->head, members[2]);
    EXPECT_EQ(group->tail, members[0]);
    // The box encloses both members, columns 0 to 49 and 200 to 249, and the line counts are added
    // up.
    EXPECT_EQ(group->width, 250);
    EXPECT_EQ(group->line_count, 2);

    // Wraps the last child of the root, here the group, in a further node.
    ocrAddClassLeaf(root, LeafClass::kColumn);
    EXPECT_EQ(root->tail->leaf_class, LeafClass::kColumn);
    EXPECT_EQ(root->tail->head, group);
    // An empty table must add no node, so the root still has two children.
    ocrAddLeaf(root, {}, LeafClass::kColumn);
    EXPECT_EQ(count_nodes(root->head), 2);

    ocrGetDir(*root);  // 100 horizontal against 80 vertical
    EXPECT_EQ(root->direction, kHorizontal);
    // The size is a weighted mean, 4200 / 180, cut down to 23. The direction follows the greater
    // weight, not the larger characters.
    EXPECT_EQ(root->size_value, (100 * 10 + 80 * 40) / 180);
}

// Entries within the tolerance of a run's first one go by their centres.
TEST(LeafSorting, NearlyEqualEdgesCountAsEqual) {
    // At 300 dpi the tolerance is 36 pixels, at 400 dpi 48. It is measured from the first entry of
    // the run: with tops 0, 36 and 72 the third is near the second but not the first, so it stays
    // last, while the first two go from left to right. An exact sort lets equal tops alone go by
    // centre.
    const struct {
        int dpi;
        bool exact;
        int tops[3];
        std::vector<int> order;  // entries lie from right to left
    } cases[] = {
        {300, false, {0, 36, 72}, {1, 0, 2}}, {300, false, {0, 37, 80}, {0, 1, 2}},
        {299, false, {0, 20, 40}, {1, 0, 2}}, {400, false, {0, 20, 48}, {2, 1, 0}},
        {400, true, {0, 1, 1}, {0, 2, 1}},
    };
    for (const auto& c : cases) {
        // The sort gets no resolution as an argument, so each case needs a run on a page of its
        // own.
        OrderedPage page(1000, 1000, c.dpi);
        OrderRecord records[1] = {};
        OrderRun run(page.image, page.area, records);
        WorkTable<Leaf> table;
        for (int i = 0; i < 3; i++) {
            const auto x = static_cast<int16_t>(900 - 100 * i), y = static_cast<int16_t>(c.tops[i]);
            table.add(leaf({x, x, y, 500})).order = static_cast<uint16_t>(i);
        }
        ocrQuickSort(table, SortKey::kTop, kHorizontal, c.exact);
        std::vector<int> order;
        for (const Leaf& entry : table)
            order.push_back(entry.order);
        EXPECT_EQ(order, c.order) << c.dpi << " dpi, second top " << c.tops[1];
    }
}

// An empty node counts as sorted. A child without a class makes the sort report failure, and
// giving it a known class is enough to cure that.
TEST_F(Leaves, OnlyKnownLevelsCanBeSorted) {
    Leaf* root = run.new_leaf();
    EXPECT_TRUE(ocrPutInOrder(*root));
    Leaf* child = ocrJoinTree(root);
    EXPECT_FALSE(ocrPutInOrder(*root));
    child->leaf_class = LeafClass::kParagraph;
    EXPECT_TRUE(ocrPutInOrder(*root));
}

TEST(OrderRules, PiecesOfARuleAreJoined) {
    // Columns and rows of the pieces, of a vertical rule and turned for a horizontal one. The first
    // one's extent afterwards.
    const struct {
        // Pieces join across a distance of 79 but not of 80. In the last case the first two are
        // 300 apart and meet only through the third, which is 50 from either, so joining has to go
        // on after the first pair fails.
        std::vector<Rect> pieces;
        int first, last;
    } cases[] = {
        {{{100, 105, 0, 100}, {101, 106, 179, 300}}, 0, 300},
        {{{100, 105, 0, 100}, {101, 106, 180, 300}}, 0, 100},
        {{{100, 105, 0, 100}, {105, 109, 110, 300}}, 0, 100},  // beside it
        {{{100, 105, 0, 100}, {101, 106, 400, 500}, {102, 107, 150, 350}}, 0, 500},
    };
    for (const bool vertical : {true, false}) {
        for (const auto& c : cases) {
            OrderedPage page(1000, 1000);
            SectionBlock* frame = page.other(page.root, kFrame, {0, 999, 0, 999});
            for (const Rect& r : c.pieces)
                page.other(frame, vertical ? kVerticalRule : kHorizontalRule,
                           vertical ? r : Rect{r.y0, r.y1, r.x0, r.x1});
            // Neither the noise nor the rule inside it may reach the tables: one nontext, the
            // frame, and just the given pieces are expected.
            page.other(page.other(page.root, kNoise, {0, 9, 0, 9}), kVerticalRule, {0, 1, 0, 9});

            const int count = ocrCountBLK(page.root);
            const auto records = ocrConvertBLK(
                page.root, page.area, {bm_new<OrderRecord>(count), static_cast<size_t>(count)});
            OrderRun run(page.image, page.area, records);
            // Reads the records and fills the tables of the run just built, though neither is
            // passed in.
            makeSolidNonTextTable();
            EXPECT_EQ(run.nontexts.size(), 1);
            // Joining stretches the first piece and leaves the others in the table, so the count
            // does not shrink; the second piece must also keep its own end.
            ASSERT_EQ(run.rules.size(), static_cast<int>(c.pieces.size()));
            const Leaf& rule = run.rules[0];
            EXPECT_EQ(vertical ? rule.y0 : rule.x0, c.first);
            EXPECT_EQ(vertical ? rule.y1 : rule.x1, c.last);
            EXPECT_EQ(run.rules[1].y1, vertical ? c.pieces[1].y1 : c.pieces[1].x1);
        }
    }
}

}  // namespace
}  // namespace nuv::layout
