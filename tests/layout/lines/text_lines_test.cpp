// Lines, directions and paragraphs of drawn text. At 144 dpi the map has the page's own pixels, and
// a typographic point is two of them.
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <vector>

#include "layout/drawn_page.h"
#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// A page pixel (x, y) is found at (x + 2, y + 1) on the map, so boxes expected from a drawing are
// shifted by this much.
constexpr int kMapX = 2, kMapY = 1;  // the map's margins

// Keeps the multiples in step with the size; a test that changed C_SIZE alone would mix two
// scales. For 14 they are 21, 28, 42 and 56. Call it after the page is opened, since opening sets
// the thresholds.
void set_character_size(int size) {
    settings.C_SIZE = size;
    settings.C_SIZE15 = 3 * size / 2;
    settings.C_SIZE2 = 2 * size;
    settings.C_SIZE3 = 3 * size;
    settings.C_SIZE4 = 4 * size;
}

/// A page of 10 point text whose components stand in one section of a container.
class Typeset {
  public:
    Typeset() : page(700, 500, 144) {}

    /// A line of letters, some with a dot, from x0 to x1 exactly; answers its box on the map.
    Rect line(int x0, int x1, int baseline) {
        // Starts with the rows turned inside out, 1000 above 0, so that the first letter sets both
        // of them.
        Rect box{static_cast<int16_t>(x0 + kMapX), static_cast<int16_t>(x1 + kMapX), 1000, 0};
        const auto letter = [&](int from, int to, int top, int bottom) {
            page.fill(from, baseline + top, to, baseline + bottom);
            box.y0 = std::min<int16_t>(box.y0, baseline + top + kMapY);
            box.y1 = std::max<int16_t>(box.y1, baseline + bottom + kMapY);
        };
        int x = x0;
        // A step is at most 11 + 9 = 20 pixels and is taken only while x + 20 < x1. So x stays
        // below x1, and the last letter can fill the rest and end the line at x1 exactly.
        for (int i = 0; x + 20 < x1; i++) {
            static constexpr int kWidths[] = {8, 9, 3, 8, 7, 11, 8};
            const int end = x + kWidths[i % 7];
            if (i % 7 == 2) letter(x, end, -14, -12);                   // the dot of an i
            letter(x, end, i % 7 == 3 ? -14 : -9, i % 7 == 5 ? 4 : 0);  // ascenders, descenders
            x = end + (i % 5 == 4 ? 9 : 3);
        }
        letter(x, x1, -9, 0);
        return box;
    }

    /// Traces the page and sorts its text into lines and paragraphs.
    void analyse() {
        // The map is made from the page here, so lines drawn afterwards would not be seen. A new
        // analysis replaces the page opened before.
        opened.emplace(page);
        set_character_size(14);
        RectBlock* root = bm_block_rect();
        root->width = static_cast<int16_t>(settings.reduce_image.width);
        root->height = static_cast<int16_t>(settings.reduce_image.height);
        const TraceTables tables = new_trace_tables();
        // The number of components traced, kept so that a test can tell whether sorting lost or
        // doubled one.
        components = block_in_range(settings.reduce_image.rows, root, tables);
        free_trace_tables(tables);
        container = bm_sectionblock();
        SectionBlock* section = new_section(container);
        section->kind = kText;
        // Moves the head until the list is empty; the section then owns the components, and its
        // own measures are brought up to date before it is split.
        while (root->text_head != nullptr)
            block_from_blk_to_sec(root->text_head, root, section);
        reconfigure_section_of_block(section);
        angle_and_split(section, container);
    }

    test::DrawnPage page;
    std::optional<test::OpenedPage> opened;
    SectionBlock* container = nullptr;
    int components = 0;
};

std::vector<const SectionBlock*> texts(const SectionBlock* container) {
    std::vector<const SectionBlock*> out;
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        out.push_back(s);
    return out;
}
int blocks_in_lines(const SectionBlock* section) {
    int count = 0;
    // A merged block counts as the pieces it was melted from, the dot and stem of an i as two.
    // That makes the sum comparable with the number of traced components.
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
            count += b->flags & kMerged ? count_block(b->text_head) : 1;
    return count;
}
void expect_boxes(const SectionBlock* section, const std::vector<Rect>& boxes) {
    // The assertion leaves just this helper, but that is enough to keep the loop from walking past
    // the last line.
    ASSERT_EQ(count_nodes(section->line_head), static_cast<int>(boxes.size()));
    const TextLine* line = section->line_head;
    for (size_t i = 0; i < boxes.size(); i++, line = line->next) {
        EXPECT_EQ(line->number, i + 1);
        EXPECT_EQ(line->x0, boxes[i].x0) << "line " << i;
        EXPECT_EQ(line->x1, boxes[i].x1) << "line " << i;
        EXPECT_EQ(line->y0, boxes[i].y0) << "line " << i;
        EXPECT_EQ(line->y1, boxes[i].y1) << "line " << i;
    }
}

TEST(TextLines, TenLinesOfAParagraph) {
    Typeset text;
    std::vector<Rect> boxes;
    // Lines are 26 rows apart and reach from 14 above the baseline to 4 below, which leaves 7
    // blank rows between them.
    for (int i = 0; i < 10; i++)
        boxes.push_back(text.line(40, 600, 50 + 26 * i));
    text.analyse();
    const auto sections = texts(text.container);
    ASSERT_EQ(sections.size(), 1u);
    EXPECT_EQ(sections[0]->dir, kHorizontal);
    expect_boxes(sections[0], boxes);
    EXPECT_EQ(blocks_in_lines(sections[0]), text.components) << "every component in one line";
}

TEST(TextLines, RaggedParagraphsPartWhereDrawn) {
    Typeset text;
    // The fifth line ends at 300 where its neighbours reach about 600, and the sixth starts 30
    // pixels farther in. The cut belongs between them, after boxes[4].
    const int edges[][2] = {{70, 590}, {40, 604}, {40, 575}, {40, 600}, {40, 300},  // an indent,
                            {70, 598}, {40, 580}, {40, 602}, {40, 450}};  // and a short last line
    std::vector<Rect> boxes;
    for (const auto& edge : edges)
        boxes.push_back(text.line(edge[0], edge[1], 50 + 26 * static_cast<int>(boxes.size())));
    text.analyse();
    const auto sections = texts(text.container);
    ASSERT_EQ(sections.size(), 2u);
    EXPECT_EQ(count_nodes(sections[0]->line_head), 5);
    EXPECT_EQ(count_nodes(sections[1]->line_head), 4);
    EXPECT_EQ(sections[0]->y1, boxes[4].y1);
    EXPECT_EQ(sections[1]->y0, boxes[5].y0);
    EXPECT_EQ(blocks_in_lines(sections[0]) + blocks_in_lines(sections[1]), text.components);
}

TEST(TextLines, VerticalColumnsReadFromTheRight) {
    Typeset text;
    std::vector<Rect> boxes;
    for (int column = 0; column < 8; column++) {
        // Columns are drawn from right to left, so the boxes are already in the order in which the
        // lines must come out.
        const int x = 400 - 34 * column;
        for (int i = 0; i < 20; i++)
            text.page.fill(x + i % 3, 40 + 20 * i, x + 15 - i % 2, 40 + 20 * i + 15 - i % 4);
        // The first character has the full width of 16 pixels and sets both sides of the box. The
        // last one, i = 19, is 19 % 4 = 3 rows short, hence 12 instead of 15 at the bottom.
        boxes.push_back({static_cast<int16_t>(x + kMapX), static_cast<int16_t>(x + 15 + kMapX),
                         40 + kMapY, 40 + 380 + 12 + kMapY});
    }
    text.analyse();
    const auto sections = texts(text.container);
    ASSERT_EQ(sections.size(), 1u);
    EXPECT_EQ(sections[0]->dir, kVertical);
    expect_boxes(sections[0], boxes);
}

// ---- sections made in memory, at the same resolution: a point is 6 pixels, a font size 24

class Section {
  public:
    // The page is blank and serves to set up the settings and the node memory; the blocks come
    // straight from the rectangles. These are x0, x1, y0, y1 with inclusive ends.
    explicit Section(std::vector<Rect> rects, int document_type = 2)
        : blank(64, 64, 144), opened(blank, {0, 0, 64, 64}, document_type) {
        set_character_size(14);
        container = bm_sectionblock();
        section = new_section(container);
        section->kind = kText;
        // The blocks keep the order of the rectangles in the section's list, which tests that pick
        // them by index depend on.
        for (const Rect& rect : rects) {
            RectBlock* block = bm_block_rect();
            copy_rect_erect(rect, *block);
            fadd_block_into_section(block, section);
        }
        reconfigure_section_of_block(section);
    }
    int lines() const { return count_nodes(section->line_head); }

    // Declared in this order because opened is constructed from blank.
    test::DrawnPage blank;
    test::OpenedPage opened;
    SectionBlock *container, *section;
};

TEST(TextLines, PiecesOfOneCharacterMelt) {
    // The first two are a stroke in rows 10 to 12 over a body in rows 16 to 30, which melt to a
    // height of 21. The middles of the three letters are then at rows 20, 20 and 19, the single
    // step that the slant counts.
    Section s({{0, 12, 10, 12}, {1, 11, 16, 30}, {16, 26, 13, 27}, {30, 40, 12, 26}});
    get_horizontal_line(s.section, 21);
    ASSERT_EQ(s.lines(), 1);
    const TextLine* line = s.section->line_head;
    EXPECT_EQ(line->slant, 1) << "level with the melted letter, then higher";
    EXPECT_EQ(count_block(line->first_block), 3);
    EXPECT_EQ(line->first_block->flags & kMerged, kMerged);
    EXPECT_EQ(count_block(line->first_block->text_head), 2);
    EXPECT_EQ(line->first_block->height, 21);
    EXPECT_EQ(s.section->block_head, nullptr);
}

// Two words of one row, far enough apart to begin lines of their own.
TEST(TextLines, DistantPiecesOfALineMeetAgain) {
    // Three character sizes are 42 pixels: a gap of 41 is still within one line, 42 is not. The
    // words have rows 17 to 24 in common.
    for (const int gap : {41, 42}) {
        Section s({{0, 50, 10, 24}, {static_cast<int16_t>(50 + gap), 200, 17, 31}});
        for (RectBlock* block = s.section->block_head; block != nullptr;) {
            // Read before the block is appended to its line, which links it anew.
            RectBlock* next = block->next;
            TextLine* line = bm_new<TextLine>();
            static_cast<Rect&>(*line) = *block;
            append_node(line->blocks(), block);
            add_hline_to_section(s.section, line);
            block = next;
        }
        sort_line_v(s.section);
        EXPECT_EQ(s.lines(), gap < settings.C_SIZE3 ? 1 : 2);
        EXPECT_EQ(s.section->line_tail->number, s.lines());
    }
}

TEST(TextLines, ShapesTellTheDirection) {
    const std::vector<Rect> wide = {
        {0, 60, 0, 14}, {70, 130, 0, 14}, {0, 60, 30, 44}, {70, 130, 30, 44}};
    const std::vector<Rect> tall = {
        {0, 14, 0, 60}, {0, 14, 70, 130}, {30, 44, 0, 60}, {30, 44, 70, 130}};
    const std::vector<Rect> specks = {{0, 2, 0, 2}, {9, 12, 0, 2}, {20, 22, 0, 2}, {30, 40, 0, 12}};
    const struct {
        std::vector<Rect> blocks;
        int document_type, direction;
    } cases[] = {
        {wide, 2, kHorizontal},
        {tall, 2, kVertical},
        {tall, 0, kHorizontal},
        {specks, 0, kUndecided},
        {{{0, 72, 0, 20}}, 2, kHorizontal},  // a lone block must be longer than half an inch
        {{{0, 71, 0, 20}}, 2, kUndecided},
        {{{0, 20, 0, 72}}, 2, kVertical},
    };
    for (const auto& c : cases) {
        Section s(c.blocks, c.document_type);
        angle_and_split(s.section, s.container);
        EXPECT_EQ(s.container->text_head->dir, c.direction) << &c - cases;
        // Even a section whose direction stays undecided must get its lines.
        EXPECT_NE(s.container->text_head->line_head, nullptr);
    }
}

// The mean size of huge letters, in hundredths and times three, is beyond 16 bits.
TEST(TextLines, LengthFitsHugeLetters) {
    Section s({{0, 499, 0, 229}, {550, 1049, 0, 229}, {1100, 1599, 0, 229}});
    // Comes after the section is made, whose constructor sets the size to 14. With letters 230
    // pixels high the sum is 230 * 100 * 3 = 69000, above the 65535 that 16 bits hold.
    set_character_size(120);
    uint16_t len = 0;
    detect_direction(s.section, &len);
    EXPECT_EQ(len, 230);
}

// Columns of characters that run past a picture: what stands below it is text of its own.
TEST(TextLines, VerticalTextPartsBelowAPicture) {
    std::vector<Rect> characters;
    for (int16_t x = 0; x < 150; x += 30)
        for (int16_t y = 0; y < 600; y += 20)
            if (x >= 90 || y < 200 || y >= 400)
                characters.push_back(
                    {x, static_cast<int16_t>(x + 15), y, static_cast<int16_t>(y + 15)});
    Section s(characters);
    SectionBlock* picture = new_ntsection(s.container);
    picture->kind = kPicture;
    RectBlock* block = bm_block_rect();
    copy_rect_erect({0, 80, 205, 390}, *block);
    block_into_section(block, picture);

    angle_and_split(s.section, s.container);
    const auto sections = texts(s.container);
    int blocks = 0;
    bool crosses = false;
    for (const SectionBlock* t : sections) {
        EXPECT_EQ(t->dir, kVertical);
        blocks += blocks_in_lines(t);
        for (const TextLine* line = t->line_head; line != nullptr; line = line->next)
            crosses |= line->x0 < 80 && line->y0 < 200 && line->y1 > 400;
    }
    EXPECT_EQ(blocks, static_cast<int>(characters.size()));
    EXPECT_FALSE(crosses);
}

// The first line begins with a 1, and a full stop follows a letter with a descender. The second one
// ends in the far stop of monospaced type.
TEST(TextLines, CleaningDropsDirtButNotPunctuation) {
    const std::vector<Rect> clean = {{8, 10, 20, 30},  {14, 24, 20, 34}, {28, 38, 20, 38},
                                     {40, 42, 32, 34}, {0, 10, 60, 74},  {14, 24, 60, 74},
                                     {28, 38, 60, 74}, {47, 48, 73, 74}};
    std::vector<Rect> dirty = clean;
    dirty.push_back({90, 92, 5, 7});      // far behind the first line, above it
    dirty.push_back({10, 13, 100, 102});  // a line of its own
    Section s(dirty);
    s.section->dir = kHorizontal;
    const auto add_line = [&](std::vector<int> members) {
        TextLine* line = bm_new<TextLine>();
        // The list of blocks is taken anew for each line, so indexes count what earlier lines
        // left. After 0, 1, 2, 3 and 8 are gone, 0 to 3 mean the second line and the final 0 is
        // the lone speck.
        std::vector<RectBlock*> blocks;
        for (RectBlock* b = s.section->block_head; b != nullptr; b = b->next)
            blocks.push_back(b);
        copy_rect_erect(*blocks[members[0]], *line);
        for (const int i : members) {
            // The line's box starts as that of its first member and grows to take in the others,
            // dirt included.
            compare_rect_erect(*blocks[i], *line);
            remove_node(s.section->blocks(), blocks[i]);
            append_node(line->blocks(), blocks[i]);
        }
        append_node(s.section->lines(), line);
        s.section->line_count++;
    };
    add_line({0, 1, 2, 3, 8});
    add_line({0, 1, 2, 3});
    add_line({0});
    refine_textsection(s.section, 21, false);
    // The speck's own line is gone, and the first line ends at its full stop again, at 42 instead
    // of 92. The section's box has to shrink as well, from rows 5 to 102 down to 20 to 74.
    EXPECT_EQ(s.lines(), 2);
    EXPECT_EQ(blocks_in_lines(s.section), static_cast<int>(clean.size()));
    EXPECT_EQ(s.section->line_head->x1, 42);
    EXPECT_EQ(s.section->y0, 20);
    EXPECT_EQ(s.section->y1, 74);
}

}  // namespace
}  // namespace nuv::layout
