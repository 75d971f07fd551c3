// What the stages of one layout analysis share beside the node tree: sizes derived from the page's
// resolution, settings, the reduced page map, and scratch arrays.
//
// The engine analyses one page at a time; `settings` is set up at the start of each run. The H and
// V sizes are always equal in value, yet each formula names the one it was made with.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// The page reduced by 1, 2 or 4 to a byte a pixel, with white margins: 0 white, 1 black; contour
/// tracing writes codes of its own into it.
struct ReducedMap {
    int x_origin, y_origin;  // page column (rounded down to a byte) and row of the analysed area
    int width, height;       // with margins
    uint8_t** rows;          // width + 1 bytes each
};

// Of DOCUMENT_T beside kHorizontal and kVertical.
inline constexpr int kDecidedPerSection = kUndecided, kAutomatic = 3;
/// Of COLUMN_STYLE: a container's text isn't parted into columns.
inline constexpr int kSingleColumn = 1;

struct Settings {
    // The run.
    OcrImage scimg;     // the page
    AreaRect trect;     // the analysed area
    uint32_t spm_flag;  // optional stages, see Stage
    int DOCUMENT_T;     // writing direction: one of Direction, or how it is found out
    int COLUMN_STYLE;   // kSingleColumn or 2
    RectBlock* firstblock;
    SectionBlock* firstsectionblock;
    SingleDot *first_single, *current_single;  // the page's isolated pixels: head and tail

    // Sizes in map pixels, from the resolution.
    int SCAN_DPI, HSCALE_RATIO, VSCALE_RATIO;
    int MAXFONT;                   // one inch in page pixels
    int MAXFONT_HRI, MAXFONT_VRI;  // one inch
    int MAXFONT_HRI15, MAXFONT_VRI15;
    int HSPOINT10, VSPOINT10;  // ten times 1/24 inch
    int HSPOINTI, VSPOINTI;
    int HSFONT10, VSFONT10;  // ten times 1/6 inch
    int HSFONT, VSFONT, HSFONT05, VSFONT05, HSFONT15, VSFONT15, HSFONT2, VSFONT2;
    int HSFONT064, VSFONT064;
    int PAIRT;  // shortest long white run

    // Character size, measured by the first level.
    int text_length, text_width;  // ten times the mean height and width of the page's text
    int total_text;
    int C_SIZE, C_SIZE15, C_SIZE2, C_SIZE3, C_SIZE4;
    // From this size on a block is a picture outright; 0 until the first block is analysed.
    int picture_height, picture_width;

    // The map, and the first and last page column or row of each map column or row.
    ReducedMap reduce_image;
    int IMAGE_WIDTH, IMAGE_HEIGHT;
    uint16_t *h1_table, *h2_table, *v1_table, *v2_table;

    // Scratch of any stage, one block: contents hold only within one operation.
    int LIST_SIZE;
    int16_t *pub_list1, *pub_list2, *pub_list3, *pub_list4;

    // Set by sectioning for the container at hand, read by line building.
    int column_condition, loose_gap;
    int mid_h;  // typical text height of the table at hand
};
extern Settings settings;

/// Derives every size threshold from the page's resolution and picks the reduction factor.
void reduction_analysis(int dpi);

/// Optional stages and variants, by their bit in Settings::spm_flag. Hosts reach only those that a
/// table mode turns on, see below; the others serve callers that set kExplicitMode.
namespace Stage {
enum Bit : int {
    kLooseTables = 4,       // table tests ask for less, and frames count as tables
    kSmallTables = 5,       // tables of few cells count
    kSingleCells = 6,       // tables of a single cell count, and noise around cells is ignored
    kUngroupedWhites = 7,   // the white areas of a block aren't grouped: they make one table
    kBorderlessTables = 8,  // tables are looked for in white areas
    kDividedWhites = 9,     // before that, large white areas are divided at broken rules
    kWholeCellLines = 10,   // kCellText doesn't cut lines
    kCircles = 12,          // circles are looked for, and tables get no grid
    kLargestOnly = 15,      // of very many components the largest are kept
    kBlocksOnly = 16,       // the analysis ends with the tree of blocks
    kTableText = 17,        // text is cut finer: entries of a table without rules stay apart
    kMapPixels = 18,        // it ends with the sections, unordered and in map pixels
    kBackgrounds = 20,      // groups of background make frames and pictures, and give colours
    kSolidPictures = 21,    // thick solid bars are pictures
    kPlainTables = 22,      // tables get no grid
    kFineGrids = 23,        // the grid of a table also follows faint and short ruling
    kPlainSections = 24,    // sections aren't refined by their neighbours
    kCellText = 25,         // the text of cells is fitted to the gaps that run through the table
};
}

template <class... Bits>
constexpr uint32_t stages(Bits... bits) {
    return ((1u << bits) | ...);
}
/// What the table modes turn on.
inline constexpr uint32_t kTableStages1 =
    stages(Stage::kLooseTables, Stage::kSmallTables, Stage::kBorderlessTables,
           Stage::kDividedWhites, Stage::kWholeCellLines, Stage::kTableText, Stage::kFineGrids);
inline constexpr uint32_t kTableStages2 =
    stages(Stage::kLooseTables, Stage::kSmallTables, Stage::kUngroupedWhites,
           Stage::kBorderlessTables, Stage::kWholeCellLines, Stage::kFineGrids);
static_assert(kTableStages1 == 0x820730 && kTableStages2 == 0x8005B0);

/// Whether an optional stage is on.
inline bool spec_mode(int bit) {
    return (settings.spm_flag >> bit & 1) != 0;
}
/// Whether tables keep the cells that their white areas make, without a grid.
inline bool without_grids() {
    return spec_mode(Stage::kPlainTables) || spec_mode(Stage::kCircles);
}

}  // namespace nuv::layout
