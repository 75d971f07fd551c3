// What the optional stages change in the analysis of a page.
#include <gtest/gtest.h>

#include "layout/drawn_page.h"
#include "layout/layout.h"

using namespace nuv;
using namespace nuv::layout;
using namespace nuv::layout::test;

namespace {

// Sets one bit per stage number. An empty list gives 0, and a stage named twice sets the same bit
// again, which the tests use to leave an option out.
uint32_t mask(std::initializer_list<int> stages) {
    uint32_t bits = 0;
    for (const int stage : stages)
        bits |= 1u << stage;
    return bits;
}

// Runs the analysis in its constructor and expects it to succeed, so a test can go straight to the
// result tree. The expectation isn't fatal: after a failure the test body still runs.
struct Analysis : AnalysedPage {
    Analysis(DrawnPage& page, std::initializer_list<int> stages)
        : AnalysedPage(page, mask(stages)) {
        EXPECT_EQ(code, kAnalysed);
    }
    const RectBlock* page_block() const { return root->block_head; }
};

TEST(Stages, BlocksOnlyAndTheLargestOfThem) {
    DrawnPage page(1000, 1000, 100);
    for (int i = 0; i < 5100; i++) {
        // Squares in rows of 75 at a pitch of 12, so at least five white pixels keep them apart.
        // The first 1000 are 7 pixels wide and the other 4100 are 5, which makes the largest
        // thousand unambiguous.
        const int x = 20 + i % 75 * 12, y = 20 + i / 75 * 12, size = i < 1000 ? 7 : 5;
        page.fill(x, y, x + size - 1, y + size - 1);
    }
    for (const bool largest : {false, true}) {
        // Without the option, kBlocksOnly stands twice and the mask has a single bit.
        Analysis analysis(page,
                          {Stage::kBlocksOnly, largest ? Stage::kLargestOnly : Stage::kBlocksOnly});
        // With blocks only, no text sections are built at the root; the components hang below the
        // page block instead.
        EXPECT_EQ(analysis.root->text_head, nullptr);
        int blocks = 0, small = 0;
        for (const RectBlock* b = analysis.page_block()->text_head; b != nullptr; b = b->next) {
            blocks++;
            small += b->width < 7;
        }
        EXPECT_EQ(blocks, largest ? 1000 : 5100);
        EXPECT_EQ(small, largest ? 0 : 4100);
    }
}

// The same page is analysed with and without kMapPixels. The width left in map pixels, multiplied
// by the horizontal scale, has to give the width in page pixels exactly.
TEST(Stages, MapPixelsStay) {
    DrawnPage page(900, 600, 300);
    draw_letters(page, 120, 120, 8, 1, 40);
    const Analysis in_page(page, {});
    // Copied before the second analysis runs, so the first result needn't be read afterwards.
    const int width = in_page.root->text_head->width;
    const Analysis in_map(page, {Stage::kMapPixels});
    EXPECT_EQ(in_map.root->text_head->width * settings.HSCALE_RATIO, width);
}

// A frame around five letters, with three lines of text below it, is a frame by default and
// becomes a table when kSingleCells is added; nothing else differs between the two runs.
TEST(Stages, SingleCellsMakeTables) {
    DrawnPage page(600, 400, 100);
    draw_frame(page, 100, 100, 260, 160);
    draw_letters(page, 120, 120, 5, 1, 12);
    draw_letters(page, 40, 260, 15, 3, 12);
    const auto kind = [&](std::initializer_list<int> stages) {
        Analysis analysis(page, stages);
        const RectBlock* box = analysis.page_block()->nt_head;
        // A page without any non-text block yields 0, so the comparison fails instead of following
        // a null pointer.
        return box != nullptr ? box->kind : 0;
    };
    EXPECT_EQ(kind({Stage::kBlocksOnly}), kFrame);
    EXPECT_EQ(kind({Stage::kBlocksOnly, Stage::kSingleCells}), kTable);
}

TEST(Stages, TablesWithoutGridKeepTheirText) {
    DrawnPage page(600, 400, 100);
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++) {
            // Neighbouring frames overlap by two pixels: the first column ends at 181 and the
            // second starts at 180, the first row ends at 111 and the second starts at 110. The
            // nine frames thus join into one ruling.
            draw_frame(page, 60 + column * 120, 60 + row * 50, 181 + column * 120, 111 + row * 50);
            draw_letters(page, 80 + column * 120, 78 + row * 50, 3, 1, 12);
        }
    // Each of the two stages is tried alone. Both have to leave the table without column bounds,
    // yet with its nine cells and their letters.
    for (const int stage : {Stage::kPlainTables, Stage::kCircles}) {
        Analysis analysis(page, {stage, Stage::kBlocksOnly});
        const RectBlock* table = analysis.page_block()->nt_head;
        ASSERT_NE(table, nullptr);
        ASSERT_EQ(table->kind, kTable);
        EXPECT_EQ(table->col_bounds, nullptr);
        int cells = 0;
        for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next, cells++) {
            int letters = 0;
            // Letters are recognised by their drawn width of 12, so other components in a cell
            // don't count.
            for (const RectBlock* b = cell->text_head; b != nullptr; b = b->next)
                letters += b->width == 12;
            EXPECT_EQ(letters, 3);
        }
        EXPECT_EQ(cells, 9);
    }
}

// A thin row of short dashes: letters of a tiny script, or an ornament.
TEST(Stages, PlainSectionsTakeThinLinesForOrnaments) {
    // Twenty dashes, 5 pixels wide and 6 high, one white pixel apart, make a row from x 100 to
    // 218.
    DrawnPage page(600, 400, 100);
    for (int i = 0; i < 20; i++)
        page.fill(100 + 6 * i, 200, 104 + 6 * i, 205);
    draw_letters(page, 60, 60, 15, 3, 12);
    const auto thin_lines = [&](std::initializer_list<int> stages) {
        Analysis analysis(page, stages);
        int count = 0;
        // The dashes are 6 pixels high and the letters 12, so a height below 10 picks out the dash
        // row among the text sections.
        for (const SectionBlock* s = analysis.root->text_head; s != nullptr; s = s->next)
            count += s->height < 10;
        return count;
    };
    EXPECT_EQ(thin_lines({}), 1);
    EXPECT_EQ(thin_lines({Stage::kPlainSections}), 0);
}

// Settings are made through NBS4b_setParameter() and take effect in the following selection, whose
// return code tells whether they were accepted.
TEST(Parameters, SelectStagesAndRefuseWrongValues) {
    DrawnPage page(900, 600, 300);
    draw_letters(page, 120, 120, 8, 1, 40);
    const RBM image = {page.bits.data(), page.row_bytes, page.width, page.height, 300,
                       kKindBilevel};
    // The working memory is 8 MiB, which is 128 KiB for each of the 64 units passed by default.
    std::vector<uint8_t> list(4096), memory(2 * 64 * 0x10000);
    const auto run = [&](int units = 64) {
        return NBS4b_doBlockSelection_ExtMem(image, nullptr, list.data(), 4096, memory.data(),
                                             units);
    };
    const auto with = [&](uint32_t id, int32_t value) {
        // Goes back to the defaults first, so that a refused value from one case can't spoil the
        // next.
        NBS4b_setParameter(kAllDefaults, 0);
        NBS4b_setParameter(id, value);
        return run();
    };
    EXPECT_EQ(with(kTables, kTableMode2), kLayoutWritten);
    EXPECT_EQ(settings.spm_flag, kTableStages2);
    // In explicit mode the value is itself the mask of stages, and arrives in spm_flag unchanged.
    EXPECT_EQ(with(kExplicitMode, 1 << Stage::kPlainTables), kLayoutWritten);
    EXPECT_EQ(settings.spm_flag, 1u << Stage::kPlainTables);
    EXPECT_EQ(with(kDocumentType, 1), kLayoutWritten);
    EXPECT_EQ(settings.DOCUMENT_T, kHorizontal);
    // The value 5 is refused for these choices when the selection runs; the result of setting it
    // isn't looked at.
    for (const uint32_t id : {kTables, kDocumentType, kColumnStyle, kUnusedChoice, kFixedChoice})
        EXPECT_EQ(with(id, 5), kLayoutBadParameter) << id;
    // An unknown parameter doesn't stop the selection. It also leaves the defaults in force, so
    // the refusal below is due to the 15 units alone.
    EXPECT_EQ(with(9999, 5), kLayoutWritten);
    EXPECT_EQ(run(15), kLayoutBadParameter);
    // Coordinates are inclusive: on a page 900 wide the last column is 899, so 900 lies one pixel
    // outside, while 599 is still the last row.
    const PageArea outside = {0, 0, 900, 599};
    EXPECT_EQ(NBS4b_doBlockSelection(image, &outside, list.data(), 4096), kLayoutBadImage);
    EXPECT_EQ(NBS4b_doBlockSelection(image, nullptr, list.data(), 63), kLayoutListTooLong);
    // The settings outlive the test, so they are put back for the tests that run after it.
    NBS4b_setParameter(kAllDefaults, 0);
}

}  // namespace
