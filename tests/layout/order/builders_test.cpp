// The steps that build the logical tree of an article area, on small trees of leaves.
#include "layout/order/builders.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "layout/order/predicates.h"
#include "layout/ordered_page.h"

namespace nuv::layout {
namespace {

// The tests put leaves and rules into one run, carry out some of the build steps on `area` and
// compare the resulting tree as a string. A test with several layouts calls clear() between them,
// because the area and the tables outlive a single layout.
class Builders : public testing::Test {
  protected:
    /// A text, called by its letter, of as many lines as its box has room for.
    Leaf* text(char name, const Rect& box, int size = 30, RecordKind kind = RecordKind::kText,
               int direction = kHorizontal) {
        Leaf* leaf = run.new_leaf();
        copy_rect_erect(box, *leaf);
        leaf->parent = area;
        leaf->kind = kind;
        leaf->direction = static_cast<int16_t>(direction);
        leaf->size_value = static_cast<int16_t>(size);
        const int thickness = direction == kVertical ? leaf->width : leaf->height;
        // Lines count as one and a half sizes apart. A box 300 high with size 30 gets 600 / 90 = 6
        // lines; one 30 high gives 60 / 90 = 0, which is raised to 1.
        leaf->line_count = static_cast<uint16_t>(std::max(1, thickness * 2 / (size * 3)));
        // The order field carries the letter here, and children() turns it back into a character.
        leaf->order = static_cast<uint8_t>(name);
        // The leaf joins the list of texts, not the children. tree() shows nothing of it until a
        // step such as ocrMakeDanrakuTree has moved it.
        append_node(area->texts(), leaf);
        return leaf;
    }
    Leaf* title(char name, const Rect& box, int size = 30, int direction = kHorizontal) {
        return text(name, box, size, RecordKind::kTitle, direction);
    }
    void rule(const Rect& box, int direction, LeafClass leaf_class = LeafClass::kUnset) {
        Leaf made;
        copy_rect_erect(box, made);
        made.direction = static_cast<int16_t>(direction);
        made.kind =
            direction == kVertical ? RecordKind::kVerticalRule : RecordKind::kHorizontalRule;
        made.leaf_class = leaf_class;
        run.rules.add(made);
    }
    void picture(const Rect& box) {
        Leaf made;
        copy_rect_erect(box, made);
        made.kind = RecordKind::kHalftone;
        run.nontexts.add(made);
    }

    // Has to be repeated after clear(), which wipes the rectangle and direction of the area along
    // with its children.
    void size_area() {
        copy_rect_erect({0, 1999, 0, 1999}, *area);
        ocrGetDir(*area);
    }
    // The area is reset in place, so the pointer `area` stays good for the next layout. The tables
    // need cutting as well, or the rules and pictures of one layout would still part the texts of
    // the next.
    void clear() {
        *area = Leaf{};
        run.rules.cut(0);
        run.nontexts.cut(0);
    }

    /// The area's children: class numbers over the letters of the texts.
    std::string tree() const { return children(*area); }
    static std::string children(const Leaf& node) {
        std::string all;
        for (const Leaf* c = node.head; c != nullptr; c = c->next) {
            if (!all.empty()) all += ' ';
            // A node without a kind is a class node and is written as its number with its children
            // in brackets; a node with a kind is a text and ends the descent. A group of two texts
            // thus reads "214(a b)".
            if (c->kind == RecordKind::kNone)
                all += std::to_string(static_cast<int>(c->leaf_class)) + "(" + children(*c) + ")";
            else
                all += static_cast<char>(c->order);
        }
        return all;
    }

    // The order counts: the first step moves the texts into the tree, the second classes the
    // titles found there, and the third wraps the paragraphs in the 214 nodes.
    void build_groups() {
        size_area();
        ocrMakeDanrakuTree(*area);
        ocrSetTitleAtt(*area);
        ocrGetSameDangumiGRP(*area);
    }
    // Goes on from the groups to the 213 nodes, each of which holds one or more 214 nodes.
    void build_columns() {
        build_groups();
        ocrGetTitleDang(*area);
        ocrGetHonbunDang(*area);
        ocrGetDangumi(*area);
    }
    // The last step puts the columns under article nodes, such as 212, or 292 where a headline has
    // a body.
    void build_all() {
        build_columns();
        ocrGetNews(*area);
    }

    // These members must stay in this order, since they are initialised as declared: the run is
    // built from the page and the records, and the area comes out of the run.
    test::OrderedPage page{2000, 2000};
    OrderRecord records[60] = {};
    OrderRun run{page.image, page.area, records};
    Leaf* area = run.new_leaf();
};

// The first text ends at column 100 and has size 10, so five characters reach to 150: a start
// there still joins, and one at 151 does not. Sizes 10 and 20 go together, 10 and 21 do not. Rows
// 100 to 119 share 15 of 20 rows with a text from 105, but 8 with one from 112.
TEST_F(Builders, PiecesOfOneTextLineMakeAParagraph) {
    const struct {
        int x, y, size;
        const char* tree;
    } cases[] = {{140, 105, 20, "216(a b)"},
                 {150, 105, 20, "216(a b)"},
                 {151, 105, 20, "a b"},   // more than five characters apart
                 {140, 105, 21, "a b"},   // more than twice the size
                 {140, 112, 20, "a b"}};  // hardly on one line
    for (const auto& c : cases) {
        clear();
        const auto x = static_cast<int16_t>(c.x), y = static_cast<int16_t>(c.y);
        text('a', {0, 100, 100, 119}, 10);
        text('b', {x, 400, y, static_cast<int16_t>(y + 19)}, c.size);
        ocrMakeDanrakuTree(*area);
        EXPECT_EQ(tree(), c.tree);
        // Joined or not, the texts have left the list for the tree.
        EXPECT_EQ(area->text_head, nullptr);
    }
    // A lone text becomes a paragraph by itself, while a class given beforehand is kept.
    clear();
    Leaf* caption = text('c', {0, 100, 0, 20}, 10, RecordKind::kCaptionBefore);
    Leaf* frame = text('f', {0, 500, 100, 300}, 10, RecordKind::kFrame);
    frame->leaf_class = LeafClass::kFrameParagraph;
    ocrMakeDanrakuTree(*area);
    EXPECT_EQ(caption->leaf_class, LeafClass::kParagraph);
    EXPECT_EQ(frame->leaf_class, LeafClass::kFrameParagraph);
}

TEST_F(Builders, TitlesAreJudgedByTheTextAround) {
    // Within the run of the text: paragraphs on all sides, and no real rule above.
    const auto surrounded = [&](const std::function<void()>& rules) {
        clear();
        // The rules have to go in after clear(), which empties their table, and before the
        // paragraphs are made, which takes them into account.
        rules();
        text('a', {0, 999, 0, 299});
        text('b', {0, 299, 310, 340});
        Leaf* heading = title('t', {400, 600, 310, 340});
        text('c', {700, 999, 310, 340});
        text('d', {500, 999, 350, 699});
        ocrMakeDanrakuTree(*area);
        // A heading that was joined with its neighbours hangs below a paragraph node instead of
        // the area. Its class would then say nothing, so this case gets a value that no
        // expectation accepts.
        if (heading->parent != area) return LeafClass::kUnset;
        ocrSetTitleAtt(*area);
        return heading->leaf_class;
    };
    // The heading is about 100 columns from either neighbour, less than five characters of size
    // 30. The upright rules in these gaps keep the three from becoming one paragraph.
    EXPECT_EQ(surrounded([&] {
                  rule({350, 350, 300, 345}, kVertical);
                  rule({650, 650, 300, 345}, kVertical);
              }),
              LeafClass::kInTextTitle);
    EXPECT_EQ(surrounded([&] {
                  rule({350, 350, 300, 345}, kVertical);
                  rule({650, 650, 300, 345}, kVertical);
                  rule({0, 999, 303, 304}, kHorizontal, LeafClass::kVirtualRule);
              }),
              LeafClass::kInTextTitle);
    // The level rule lies between the upper text, which ends at row 299, and the heading, which
    // starts at 310. The same rule marked as virtual changed nothing above; a real one makes an
    // ordinary title.
    EXPECT_EQ(surrounded([&] {
                  rule({350, 350, 300, 345}, kVertical);
                  rule({650, 650, 300, 345}, kVertical);
                  rule({0, 999, 303, 304}, kHorizontal);
              }),
              LeafClass::kTitle);

    clear();
    // The first title has the size of its text and covers less than a third of its width. The
    // second is twice as large and spans both columns below it.
    Leaf* small = title('s', {0, 300, 0, 30});
    text('a', {0, 999, 50, 299});
    Leaf* plain = title('p', {0, 999, 400, 460}, 60);
    text('b', {0, 480, 500, 799});
    text('c', {520, 999, 500, 799});
    ocrMakeDanrakuTree(*area);
    ocrSetTitleAtt(*area);
    EXPECT_EQ(small->leaf_class, LeafClass::kSmallTitle);
    EXPECT_EQ(plain->leaf_class, LeafClass::kTitle);
}

TEST_F(Builders, ParagraphsOfOneColumnAreGrouped) {
    text('a', {0, 900, 0, 299});
    text('d', {1000, 1900, 0, 199});
    text('b', {0, 901, 320, 599});
    text('e', {1000, 1900, 220, 599});
    text('c', {0, 400, 620, 650});  // a last line
    text('f', {1000, 1900, 620, 900}, 70);
    build_groups();
    // The widest paragraph leads its group: b is one column wider than a and so comes before it.
    // In the right column d and e are equally wide and stay in reading order, while f, with size
    // 70 against 30, remains alone.
    EXPECT_EQ(tree(), "214(b a c) 214(d e) 214(f)");

    clear();  // the same turned
    text('a', {1700, 1999, 0, 900}, 30, RecordKind::kText, kVertical);
    text('d', {1800, 1999, 1000, 1900}, 30, RecordKind::kText, kVertical);
    text('b', {1400, 1679, 0, 901}, 30, RecordKind::kText, kVertical);
    text('e', {1400, 1779, 1000, 1900}, 30, RecordKind::kText, kVertical);
    build_groups();
    EXPECT_EQ(tree(), "214(b a) 214(d e)");

    // Both b and c lie under a, so neither may continue it, although the distances are small.
    clear();  // where a column splits in two, the group ends
    text('a', {0, 1900, 0, 299});
    text('b', {0, 900, 310, 599});
    text('c', {1000, 1900, 310, 599});
    build_groups();
    EXPECT_EQ(tree(), "214(a) 214(b) 214(c)");

    clear();  // a title may reach over the next column
    title('t', {0, 1300, 0, 30});
    text('a', {0, 900, 60, 299});
    text('c', {1000, 1900, 60, 399});
    text('b', {0, 900, 420, 599});
    build_groups();
    EXPECT_EQ(tree(), "214(t a b) 214(c)");

    // Here a lies between t and b and is wider than both, so t must not be joined with b across
    // it.
    clear();  // it reaches past no text of another group
    title('t', {500, 1400, 0, 100}, 100);
    text('a', {400, 1500, 200, 260}, 60);
    text('b', {600, 1300, 1700, 1720}, 20);
    build_groups();
    EXPECT_EQ(tree(), "214(a) 214(t) 214(b)");

    clear();  // a picture parts text that has ended
    text('a', {0, 900, 0, 299});
    text('b', {0, 899, 800, 999});
    picture({0, 1200, 310, 790});
    build_groups();
    EXPECT_EQ(tree(), "214(a b)");
    clear();
    Leaf* ended = text('a', {0, 900, 0, 299});
    // This flag is the sole difference from the layout before, where the same picture left a and b
    // in one group.
    ended->cut_short = true;
    text('b', {0, 899, 800, 999});
    picture({0, 1200, 310, 790});
    build_groups();
    EXPECT_EQ(tree(), "214(a) 214(b)");
}

// Three equal columns 50 apart share one node. Next, widths of 1201 and 591 are just over two to
// one, and a distance of 300 is ten characters of size 30; either is enough to part the columns.
TEST_F(Builders, GroupsSideBySideMakeColumns) {
    text('a', {0, 600, 0, 899});
    text('b', {650, 1250, 0, 899});
    text('c', {1300, 1900, 0, 899});
    build_columns();
    EXPECT_EQ(tree(), "213(214(a) 214(b) 214(c))");

    clear();  // line lengths that differ by more than a factor of two
    text('a', {0, 1200, 0, 899});
    text('b', {1300, 1890, 0, 899});
    build_columns();
    EXPECT_EQ(tree(), "213(214(a)) 213(214(b))");

    clear();  // ten characters apart
    text('a', {0, 600, 0, 899});
    text('b', {900, 1500, 0, 899});
    build_columns();
    EXPECT_EQ(tree(), "213(214(a)) 213(214(b))");
}

TEST_F(Builders, AHeadlineTakesTheColumnsBelowAsItsBody) {
    title('t', {0, 1900, 0, 100}, 100);
    text('a', {0, 600, 150, 899});
    text('b', {650, 1250, 150, 899});
    text('c', {1300, 1900, 150, 899});
    build_all();
    EXPECT_EQ(tree(), "292(293(214(t)) 313(214(a) 214(b) 214(c)))");

    // Turned, the title stands at the right edge and its body consists of tiers one below the
    // other, yet the tree must come out the same.
    clear();  // in vertical writing the body stands left of it, in tiers
    title('t', {1850, 1950, 0, 1900}, 100, kVertical);
    text('a', {1000, 1800, 0, 600}, 30, RecordKind::kText, kVertical);
    text('b', {1000, 1800, 650, 1250}, 30, RecordKind::kText, kVertical);
    text('c', {1000, 1800, 1300, 1900}, 30, RecordKind::kText, kVertical);
    build_all();
    EXPECT_EQ(tree(), "292(293(214(t)) 313(214(a) 214(b) 214(c)))");

    clear();  // a rule between them: the title stands alone
    rule({0, 1900, 120, 122}, kHorizontal);
    title('t', {0, 1900, 0, 100}, 100);
    text('a', {0, 900, 150, 899});
    text('b', {950, 1900, 150, 899});
    build_all();
    // What the tree looks like otherwise is left open; it just may not hold a headline node with a
    // body.
    EXPECT_EQ(tree().find("292"), std::string::npos) << tree();
}

TEST_F(Builders, RulesPartArticlesButNotATitleFromItsColumns) {
    // Does not clear the area itself, so that a rule added just before the call is still there.
    const auto stacked = [&](int upper_end) {
        text('a', {0, 690, 0, static_cast<int16_t>(upper_end)});
        text('b', {0, 400, 150, 899});
        text('c', {500, 690, 150, 899});
        build_all();
    };
    rule({0, 1390, 120, 121}, kHorizontal);
    // The end of the upper text decides its line count: 101 rows give 202 / 90 = 2 lines, and 41
    // rows further down give 82 / 90 = 0, raised to 1. The rule separates the first from the
    // columns, but not the second.
    stacked(100);
    EXPECT_EQ(tree(), "212(213(214(a))) 212(213(214(b)) 213(214(c)))") << "several lines";
    clear();
    rule({0, 1390, 120, 121}, kHorizontal);
    stacked(40);
    EXPECT_EQ(tree(), "212(213(214(a)) 213(214(b)) 213(214(c)))");
}

TEST_F(Builders, ATitleWithinAColumnJoinsIt) {
    const auto column = [&](const Rect& box, LeafClass leaf_class, char name) {
        Leaf* member = text(name, box);
        // Puts a finished column into the tree without the earlier steps. The text must become a
        // child of the area first, since ocrAddLeaf takes children, named by copies in a table,
        // and wraps them in a new class node.
        ocrMoveLeaf(area, member);
        Leaf copy = copy_of(*member);
        ocrAddLeaf(area, {&copy, 1}, leaf_class);
    };
    size_area();
    // The title lies inside a, and b begins beside it at row 500, within the title's rows 480 to
    // 510. With two columns concerned, the title keeps its own node and both become its body.
    column({400, 600, 480, 510}, LeafClass::kInTextTitleColumn, 't');
    column({0, 999, 0, 999}, LeafClass::kColumn, 'a');
    column({0, 300, 500, 800}, LeafClass::kColumn, 'b');
    ocrGetNews(*area);
    EXPECT_EQ(tree(), "302(303(t) 213(a) 213(b))");

    clear();
    size_area();
    // With a single column around it, the title gives up its node and is appended to that column.
    column({400, 600, 80, 110}, LeafClass::kInTextTitleColumn, 't');
    column({0, 999, 0, 999}, LeafClass::kColumn, 'a');
    ocrGetNews(*area);
    EXPECT_EQ(tree(), "212(213(a t))");
}

}  // namespace
}  // namespace nuv::layout
