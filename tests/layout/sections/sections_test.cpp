// Growing, splitting and merging of sections. On the bench page an inch is 100 map pixels and a
// character 10.
#include "layout/sections/sections.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "layout/blocks/first_level.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"
#include "layout/text_column.h"

namespace nuv::layout {
namespace {

// Supplies one test with an open page, fixed sizes and a container as large as the page. Members
// are initialised in the order of declaration, so the private page_ and opened_ have to stand
// above container: opened_ takes page_, and the container is made when the page is already open.
// Destruction runs the other way round.
class Bench {
  public:
    Bench() : page_(800, 800, 100), opened_(page_), container(bm_block_rect()) {
        settings.C_SIZE = 10;
        settings.C_SIZE15 = 15;
        settings.C_SIZE2 = 20;
        settings.C_SIZE3 = 30;
        settings.C_SIZE4 = 40;
        copy_rect_erect(Rect{0, 799, 0, 799}, *container);
    }
    // The count is raised by hand beside the list; the tests of growing expect both to agree.
    RectBlock* text(Rect rect) {
        RectBlock* b = test::block(rect, kText);
        append_node(container->texts(), b);
        container->text_count++;
        return b;
    }
    RectBlock* rule(Rect rect, int kind) {
        RectBlock* b = test::block(rect, kind);
        append_node(container->nontexts(), b);
        return b;
    }

  private:
    test::DrawnPage page_;
    test::OpenedPage opened_;

  public:
    RectBlock* container;
};

SectionBlock* section_of(std::vector<Rect> rects, SectionBlock* container) {
    SectionBlock* section = new_section(container);
    section->kind = kText;
    for (const Rect& rect : rects)
        fadd_block_into_section(test::block(rect, kText), section);
    reconfigure_section_of_block(section);
    return section;
}

/// The same with a line for each block, from top to bottom or from right to left.
SectionBlock* lined_section(std::vector<Rect> rects, int dir, SectionBlock* container) {
    SectionBlock* section = section_of(rects, container);
    section->dir = static_cast<uint8_t>(dir);
    // Takes the head until the loose list is empty, so the lines follow the order of that list. A
    // block leaves one list before it enters the other, because the links are kept in the node
    // itself.
    while (RectBlock* b = section->block_head) {
        remove_node(section->blocks(), b);
        TextLine* line = bm_new<TextLine>();
        append_node(line->blocks(), b);
        copy_rect_erect(*b, *line);
        append_node(section->lines(), line);
        section->line_count++;
    }
    return section;
}

void expect_rect(const Rect& r, Rect expected) {
    EXPECT_EQ(r.x0, expected.x0);
    EXPECT_EQ(r.x1, expected.x1);
    EXPECT_EQ(r.y0, expected.y0);
    EXPECT_EQ(r.y1, expected.y1);
}
void expect_span(RunPair span, int start, int end) {
    EXPECT_EQ(span.start, start);
    EXPECT_EQ(span.end, end);
}

// ---- growing

TEST(JoiningGaps, EndWhereTheBulkOfGapsEnds) {
    struct Case {
        std::vector<int> gaps;
        int expected;
    };
    // In the first case ten of eleven gaps are 3 and the 40 is an outlier. In the second ten are
    // 3, six are 4 and one is 5: 4 covers 16 of 17, and the lone 5 is left out.
    const Case cases[] = {
        {{3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 40}, 3},
        {{3, 3, 3, 3, 3, 3, 3, 3, 3, 3, 4, 4, 4, 4, 4, 4, 5}, 4},
        {{7}, 13},  // a single gap tells nothing: all that the blocks span
    };
    for (const Case& c : cases) {
        Bench bench;
        std::vector<RectBlock*> left, right, ylist;
        // Each gap gets its own row of two blocks. For i = 1 and a gap of 3 the row starts at y =
        // 22, the left block ends at 15 and the right one covers 18 to 23, so the gap is 18 - 15 =
        // 3.
        for (size_t i = 0; i < c.gaps.size(); i++) {
            const int16_t y = static_cast<int16_t>(10 + 12 * i),
                          x = static_cast<int16_t>(15 + c.gaps[i]);
            left.push_back(bench.text({10, 15, y, static_cast<int16_t>(y + 5)}));
            right.push_back(
                bench.text({x, static_cast<int16_t>(x + 5), y, static_cast<int16_t>(y + 5)}));
            ylist.insert(ylist.end(), {left.back(), right.back()});
        }
        std::vector<RectBlock*> xlist = left;
        xlist.insert(xlist.end(), right.begin(), right.end());
        hpsort_wordoffset(xlist.data(), static_cast<int>(xlist.size()), &RectBlock::x0);
        int vertical, horizontal;
        gap_finding(ylist.data(), xlist.data(), static_cast<int>(ylist.size()), &vertical,
                    &horizontal);
        EXPECT_EQ(horizontal, c.expected);
    }
}

// In narrow justified columns the words stand as far apart as the columns.
TEST(JoiningGaps, EndBeforeTheNextColumn) {
    Bench bench;
    std::vector<RectBlock*> ylist;
    settings.C_SIZE = 10;
    constexpr int kWords = 4, kGutter = 14, kColumn = 126;
    for (int line = 0; line < 20; line++)
        for (int left = 10; left < 500; left += kColumn + kGutter)
            for (int word = 0, x = left; word < kWords; word++) {
                const bool last = word == kWords - 1;  // ends with the column
                // The widths 14, 19 and 24 rotate, so the first three words add up to 57. With
                // gaps of 7 on even lines and 14 on odd ones, the last word starts at left + 78 or
                // left + 99 and still ends at left + 125.
                const int end = last ? left + kColumn - 1 : x + 14 + 5 * ((line + word) % 3);
                const int16_t y = static_cast<int16_t>(10 + 18 * line);
                ylist.push_back(bench.text({static_cast<int16_t>(x), static_cast<int16_t>(end), y,
                                            static_cast<int16_t>(y + 9)}));
                x = end + 7 + 7 * (line % 2);
            }
    std::vector<RectBlock*> xlist = ylist;
    hpsort_wordoffset(xlist.data(), static_cast<int>(xlist.size()), &RectBlock::x0);
    int vertical, horizontal;
    gap_finding(ylist.data(), xlist.data(), static_cast<int>(ylist.size()), &vertical, &horizontal);
    // Measured like the gaps between words, the columns are 15 apart: the first ends at 135, the
    // second starts at 150. A result of 14 joins the words of odd lines, while 15 would already
    // let a section grow into the next column, since a block at exactly the reach is taken.
    EXPECT_LE(horizontal, kGutter);
}

/// Grows one section from the container's first block; the number of its blocks.
int grow(Bench& bench, SectionBlock* section, int vertical, int horizontal) {
    // The finder is set up while the blocks still hang in the container, because growing takes
    // them out of that list. y_order is a block's index in the finder, so both have to follow the
    // same order.
    NodeFinder<RectBlock> blocks(bench.container->text_head);
    for (int i = 0; i < blocks.count(); i++)
        blocks[i]->y_order = static_cast<uint16_t>(i);
    const Reach reach{vertical, horizontal};
    MembersByRow members(reach);
    put_block_into_section(bench.container, section, blocks, reach, members);
    return count_block(section->block_head);
}

// The second and third block are 24 - 19 = 5 from the first, one downwards and one sideways, so a
// reach of 4 leaves the first alone and a reach of 5 takes three. The fourth is 4 to the right of
// the third but starts below its last row; it shares rows with the second, which is 37 - 19 = 18
// away.
TEST(Growing, TakesWhatLiesWithinTheGaps) {
    for (const int gap : {4, 5}) {
        Bench bench;
        bench.text({10, 19, 10, 19});
        bench.text({10, 19, 24, 33});  // reached through the last one only
        bench.text({24, 33, 10, 19});
        bench.text({37, 46, 21, 30});  // near, but neither beside nor below
        SectionBlock* section = bm_sectionblock();
        EXPECT_EQ(grow(bench, section, gap, gap), gap == 5 ? 3 : 1);
        EXPECT_EQ(bench.container->text_count, 4 - section->block_count);
    }
}

// A dotted line of which three dots lie within reach.
TEST(Growing, TakesTheNearEndOfADottedLine) {
    // After the dot at 28 to 29 the next one stands at 70 or 50, a gap of 41 or 21. At 41 the line
    // is cut: the block and three single dots make 4, and the rest stays behind as one block. At
    // 21, though beyond the reach of 12, the dotted line goes over whole and counts as one.
    struct Case {
        int rest;  // from where on the other dots stand
        int taken, left;
    };
    for (const Case c : {Case{70, 4, 1}, Case{50, 2, 0}}) {
        Bench bench;
        bench.text({10, 19, 10, 19});
        RectBlock* dots = bench.text({22, 100, 15, 16});
        dots->flags |= kTinyParts;
        for (const int x : {22, 25, 28, c.rest, c.rest + 20}) {
            append_node(
                dots->texts(),
                test::block({static_cast<int16_t>(x), static_cast<int16_t>(x + 1), 15, 16}, kText));
            dots->text_count++;
        }
        SectionBlock* section = bm_sectionblock();
        EXPECT_EQ(grow(bench, section, 12, 12), c.taken);
        EXPECT_EQ(bench.container->text_count, c.left);
        if (c.left == 0) continue;
        EXPECT_EQ(dots->text_count, 2);
        // The block was made 22 to 100 wide, beyond its last dot, so 91 comes out only if the
        // remainder is measured anew from its two dots. The runs have to follow: runs[1] is row
        // 16.
        expect_rect(*dots, {70, 91, 15, 16});
        EXPECT_EQ(dots->runs[1]->pairs()[0].start, 70);
    }
}

// Lines of four words, each 10 high, that end where the case says.
TEST(OneColumn, IsTextWithoutACommonRightEdge) {
    struct Case {
        std::vector<int> ends;
        int expected;
    };
    const Case cases[] = {
        {{700, 700, 700, 700, 700, 700, 700, 700, 700, 700}, 0},
        {{700, 500, 700, 550, 640, 500, 700, 600, 500, 700}, 1},
        {{300, 310, 300, 310}, 0},  // narrower than half the page
    };
    for (const Case& c : cases) {
        Bench bench;
        for (size_t i = 0; i < c.ends.size(); i++) {
            const int16_t y = static_cast<int16_t>(10 + 20 * i);
            // Four slots of equal width end exactly at the given column, each with 8 free pixels
            // on its left. For 700 the width is 170 and the first word covers 28 to 190. What the
            // division leaves over falls to the left edge, which is 28 or 30 in these cases, so
            // the right edge is what tells the lines apart.
            const int width = (c.ends[i] - 20) / 4;
            for (int word = 0; word < 4; word++)
                bench.text({static_cast<int16_t>(c.ends[i] - (4 - word) * width + 8),
                            static_cast<int16_t>(c.ends[i] - (3 - word) * width), y,
                            static_cast<int16_t>(y + 9)});
        }
        int count;
        RectBlock** ylist = list_to_array(bench.container->text_head, &count);
        EXPECT_EQ(one_column_type(ylist, count, bench.container), c.expected);
        bm_free_tmpmem(ylist, sizeof(RectBlock*) * static_cast<size_t>(count));
    }
}

// Small readings between the lines end anywhere.
TEST(OneColumn, IsNotTwoEqualOnes) {
    Bench bench;
    // The columns cover 20 to 352 and 410 to 742, so the lines end flush at 742. The readings end
    // between 43 and 243, in the rows y + 16 to y + 22 between one line and the next. Taken for
    // lines, they would look like a ragged right edge, the mark of a single column.
    for (int16_t i = 0; i < 16; i++) {
        const int16_t y = static_cast<int16_t>(10 + 30 * i);
        for (const int left : {20, 410})
            for (int word = 0; word < 7; word++)
                bench.text({static_cast<int16_t>(left + 48 * word),
                            static_cast<int16_t>(left + 48 * word + 44), y,
                            static_cast<int16_t>(y + 11)});
        const int16_t reading = static_cast<int16_t>(30 + 50 * (i % 5));
        for (const int16_t at : {reading, static_cast<int16_t>(reading + 8)})
            bench.text({at, static_cast<int16_t>(at + 5), static_cast<int16_t>(y + 16),
                        static_cast<int16_t>(y + 22)});
    }
    int count;
    RectBlock** ylist = list_to_array(bench.container->text_head, &count);
    EXPECT_EQ(one_column_type(ylist, count, bench.container), 0);
    bm_free_tmpmem(ylist, sizeof(RectBlock*) * static_cast<size_t>(count));
}

// ---- splitting

TEST(Separators, CutWhereNothingReachesOver) {
    struct Case {
        const char* name;
        Rect rule;
        int kind;  // 0: a gap
        int sections;
    };
    // The four blocks leave columns 41 to 49 and rows 31 to 49 free inside a text of 10 to 80 by
    // 10 to 70. The gap that starts at 20, below the top of the text, does not cut. The rule down
    // to 60 does, though it ends 10 short of the bottom; the one from 20 to 40 is too short.
    const Case cases[] = {
        {"gap", {45, 45, 0, 100}, 0, 2},
        {"gap that ends inside the text", {45, 45, 20, 100}, 0, 1},
        {"gap through a block", {30, 30, 0, 100}, 0, 1},
        {"rule", {44, 46, 0, 60}, kVerticalRule, 2},
        {"short rule", {44, 46, 20, 40}, kVerticalRule, 1},
        {"rule across nothing", {5, 6, 0, 100}, kVerticalRule, 1},
        {"horizontal rule", {0, 100, 40, 41}, kHorizontalRule, 2},
        {"rule with material attached", {0, 100, 40, 41}, kHorizontalRule | kMaterialBefore, 1},
        {"slanted rule", {0, 100, 38, 43}, kSlantedWide, 2},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Bench bench;
        SectionBlock* top = bm_sectionblock();
        section_of({{10, 40, 10, 30}, {50, 80, 10, 30}, {10, 39, 50, 70}, {50, 80, 50, 70}}, top);
        // A gap is no block: it is entered with new_linegap instead of going among the container's
        // non-texts, and the split has to heed both.
        if (c.kind == 0)
            new_linegap(c.rule, 1, bench.container);
        else
            bench.rule(c.rule, c.kind);
        split_textsec_by_line(top, bench.container);
        EXPECT_EQ(count_section(top->text_head), c.sections);
        int blocks = 0;
        for (const SectionBlock* s = top->text_head; s != nullptr; s = s->next)
            blocks += count_block(s->block_head);
        EXPECT_EQ(blocks, 4);
    }
}

// The rule lies between the blocks like a separator, 2 below the upper and 3 above the lower, but
// it is marked kTinyParts and its 20 to 80 stay inside the text's 10 to 90. So it leaves the
// container and becomes the section's third block.
TEST(Separators, AnUnderlineGoesIntoItsText) {
    Bench bench;
    SectionBlock* top = bm_sectionblock();
    SectionBlock* section = section_of({{10, 90, 10, 30}, {10, 90, 36, 60}}, top);
    bench.rule({20, 80, 32, 33}, kHorizontalRule)->flags |= kTinyParts;
    split_textsec_by_line(top, bench.container);
    EXPECT_EQ(count_block(section->block_head), 3);
    EXPECT_EQ(bench.container->nt_head, nullptr);
}

// ---- merging

TEST(Merging, DirectionsDecideHowLinesMove) {
    struct Case {
        int a, b;
        int expected;
    };
    // An undecided section takes the direction of the other, whichever of the two is the target.
    // In the last case both are decided and differ, and the target's direction comes out.
    const Case cases[] = {{kHorizontal, kUndecided, kHorizontal},
                          {kUndecided, kHorizontal, kHorizontal},
                          {kUndecided, kVertical, kVertical},
                          {kHorizontal, kVertical, kHorizontal}};  // built anew
    for (const Case& c : cases) {
        const Bench bench;
        SectionBlock* top = bm_sectionblock();
        SectionBlock* a = lined_section({{10, 90, 10, 20}, {10, 90, 30, 40}}, c.a, top);
        SectionBlock* b = lined_section({{10, 90, 50, 60}}, c.b, top);
        b->sflags = kNoiseLike;
        combine_section(a, b, top);
        EXPECT_EQ(a->dir, c.expected);
        EXPECT_EQ(top->text_tail, a);
        EXPECT_EQ(a->sflags, kNoiseLike);
        EXPECT_EQ(a->block_count, 3);
        expect_rect(*a, {10, 90, 10, 60});
        int pieces = 0;
        for_each_piece(a, [&](const RectBlock*) { pieces++; });
        EXPECT_EQ(pieces, 3);
    }
}

TEST(Merging, BridgesTheOutlinesOfDistantSections) {
    const Bench bench;
    SectionBlock* top = bm_sectionblock();
    SectionBlock* a = section_of({{10, 30, 10, 20}}, top);
    // Row 30 and column 40 cross neither section. The row gets the free stretch between them, 31
    // to 49, and the column runs from the bottom of one at 20 to the top of the other at 40. Row
    // 15 and column 60 keep the outline of the section they cross.
    combine_secboundary(a, section_of({{50, 80, 40, 50}}, top));
    expect_rect(*a, {10, 80, 10, 50});
    expect_span(row_span(a, 15), 10, 30);
    expect_span(row_span(a, 30), 31, 49);
    expect_span(col_span(a, 40), 20, 40);
    expect_span(col_span(a, 60), 40, 50);

    // Side by side, the shared rows reach over the gap.
    SectionBlock* left = section_of({{10, 30, 10, 20}}, top);
    // Rows 15 to 20 belong to both sections. Row 17 therefore runs from 10 to 80, row 12 stays
    // with the left one, and column 40 in the gap covers just the shared rows.
    combine_secboundary(left, section_of({{50, 80, 15, 30}}, top));
    expect_span(row_span(left, 12), 10, 30);
    expect_span(row_span(left, 17), 10, 80);
    expect_span(col_span(left, 40), 15, 20);
}

TEST(Merging, OpensMergedBlocksOfText) {
    const Bench bench;
    SectionBlock* top = bm_sectionblock();
    SectionBlock* text = lined_section({{10, 90, 10, 20}, {10, 90, 30, 40}}, kHorizontal, top);
    RectBlock* merged = text->line_head->first_block;
    merged->flags |= kMerged;
    append_node(merged->texts(), test::block({10, 40, 10, 20}, kText));
    append_node(merged->texts(), test::block({50, 90, 10, 20}, kText));

    SectionBlock* rule = new_ntsection(top);
    rule->kind = kHorizontalRule;
    fadd_block_into_section(test::block({10, 90, 42, 43}, kHorizontalRule), rule);
    // The source comes first and the target second, the reverse of combine_section. The rule's
    // section leaves top, and its block stretches the text to row 43.
    put_sec_into_secline(rule, text, top);
    EXPECT_EQ(top->nt_head, nullptr);
    EXPECT_EQ(text->block_count, 3);  // what came from lines
    expect_rect(*text, {10, 90, 10, 43});
    EXPECT_EQ(text->dir, kHorizontal);
}

TEST(Lines, TakeAccentsAndOverlappingNeighbours) {
    struct Case {
        Rect second;
        int lines;
    };
    // The upper line covers rows 10 to 30. A second line of 28 to 37 shares 3 of its 10 rows and
    // stays apart; 27 to 36 shares 4 and joins. Without overlap, 5 rows from 31 on are taken in,
    // but not 15 rows, nor the same 5 rows one further down.
    const Case cases[] = {{{10, 90, 31, 35}, 1},   // directly below and low
                          {{10, 90, 32, 36}, 2},   // a row away
                          {{10, 90, 31, 45}, 2},   // too high
                          {{10, 90, 28, 37}, 2},   // 30 % overlap
                          {{10, 90, 27, 36}, 1}};  // 40 %
    for (const Case& c : cases) {
        const Bench bench;
        SectionBlock* section =
            lined_section({{10, 90, 10, 30}, c.second}, kHorizontal, bm_sectionblock());
        // line_count is not raised for this line, so the checks below test the count that
        // hline_rearrange leaves behind.
        append_node(section->lines(), bm_new<TextLine>());  // an empty one goes
        hline_rearrange(section);
        EXPECT_EQ(section->line_count, c.lines);
        EXPECT_EQ(section->line_tail->number, c.lines);
        EXPECT_EQ(section->line_head->y1, c.lines == 1 ? c.second.y1 : 30);
    }
}

TEST(Groups, HoldSectionsAndBundleBlocks) {
    const Bench bench;
    SectionBlock* top = bm_sectionblock();
    SectionBlock* picture = new_ntsection(top);
    picture->kind = kPicture;
    picture->sflags = kStrokeSection;
    fadd_block_into_section(test::block({10, 50, 10, 50}, kPicture), picture);
    SectionBlock* caption = lined_section({{10, 70, 55, 60}, {10, 70, 65, 70}}, kHorizontal, top);
    // join_group hangs the caption into the new group, so it leaves top's list first. The picture
    // stays in top, where the group then takes its place.
    remove_section(top->texts(), caption);

    SectionBlock* group = join_group(top, picture, caption, GroupRole::kCaptionText);
    EXPECT_EQ(top->nt_head, group);
    EXPECT_EQ(top->nt_tail, group);
    EXPECT_EQ(group->sflags, kDummyGroup | kStrokeSection);
    EXPECT_EQ(get_dummy_level(top, group), group);
    expect_rect(*group, {10, 70, 10, 70});

    collect_blk_from_sec(group);
    EXPECT_EQ(count_block(group->block_head), 3);
    // A rectangle that has grown beyond the blocks must not spoil the bundle's outline.
    group->y0 = 5;
    bundle_block_in_sec(group);
    EXPECT_EQ(count_block(group->block_head), 1);
    // runs is indexed from the block's first row. That is the picture's 10, not the 5 set above,
    // so runs[52 - 10] is row 52, in the free rows between the picture's end at 50 and the
    // caption's start at 55.
    expect_span(group->block_head->runs[0]->pairs()[0], 10, 50);
    expect_span(group->block_head->runs[52 - 10]->pairs()[0], 10, 50);  // between two blocks

    break_block_from_sec(group);
    EXPECT_EQ(count_block(group->block_head), 3);
}

// ---- the whole of sectioning on a drawn page

void collect_text(const SectionBlock* section, std::vector<const SectionBlock*>& found) {
    for (const SectionBlock* s = section->text_head; s != nullptr; s = s->next)
        found.push_back(s);
    // Text inside frames and groups hangs in non-text sections, so the search goes down through
    // these.
    for (const SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        collect_text(s, found);
}

// Two columns close to a rule between them, and a frame with text below.
TEST(Sectioning, KeepsColumnsAndFramesApart) {
    test::DrawnPage page(600, 800, 100);
    test::draw_letters(page, 40, 40, 15, 15, 8);
    test::draw_letters(page, 304, 40, 15, 15, 8);
    // The rule ends at 290 and the frame begins at 400, so the checks below use row 300 to tell
    // what lies above, and columns 280 and 300 for the two sides of the rule.
    page.fill(287, 30, 288, 290);
    test::draw_frame(page, 40, 400, 520, 600);
    test::draw_letters(page, 100, 440, 20, 6, 8);

    const test::OpenedPage opened(page);
    RectBlock* root = block_circulate(settings.reduce_image.rows, settings.reduce_image.width,
                                      settings.reduce_image.height);
    const int style = settings.COLUMN_STYLE, type = settings.DOCUMENT_T;
    SectionBlock* top = bm_sectionblock();
    ini_section_block(top, root, 1);
    EXPECT_EQ(settings.COLUMN_STYLE, style);
    EXPECT_EQ(settings.DOCUMENT_T, type);

    int number = 0;
    // gtest evaluates the argument once, so the counter may advance inside the macro.
    for (const SectionBlock* s = top->text_head; s != nullptr; s = s->next)
        EXPECT_EQ(s->number, ++number);  // grown, not split off

    std::vector<const SectionBlock*> texts;
    collect_text(top, texts);
    std::set<const RectBlock*> letters;
    for (const SectionBlock* s : texts) {
        EXPECT_FALSE(s->x0 < 280 && s->x1 > 300 && s->y0 < 300) << "over the rule";
        EXPECT_FALSE(s->y0 < 300 && s->y1 > 400) << "into the frame";
        EXPECT_EQ(s->line_count, count_nodes(s->line_head));
        EXPECT_EQ(s->block_head, nullptr);
        for_each_piece(s, [&](const RectBlock* b) {
            // insert yields false for a letter seen before, so one that sits in two sections fails
            // here. The total below, 2 * 225 + 120 = 570, fails if a letter is lost or a piece of
            // the frame is taken for text.
            EXPECT_TRUE(letters.insert(b).second);
            EXPECT_TRUE(if_bs_rect_within(*b, *s));
        });
    }
    EXPECT_EQ(letters.size(), 2 * 15 * 15 + 20 * 6u);
}

}  // namespace
}  // namespace nuv::layout
