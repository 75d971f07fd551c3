// The analysis of one large non-text block.
//
// What a component is shows in its white areas. Standing in rows and columns they are the cells of
// a table; without such order the block is a picture, a halftone if it is mostly dark. The verdict
// is then checked against what the white areas hold, and their contents become the block's text
// children, each with the number of its white area.
#include <algorithm>

#include "layout/blocks/first_level.h"
#include "layout/blocks/nontext.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"
#include "layout/tables/white_tables.h"
#include "layout/tables/whites.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

constexpr int kRule = kHorizontalRule | kVerticalRule;

/// The fewest white areas that may make a table.
int fewest_cells(const RectBlock* block, const RectBlock* parent) {
    constexpr int kUsual = 4, kInTableModes = 2, kWholePage = 8;
    const bool single = spec_mode(Stage::kSingleCells);
    if (!spec_mode(Stage::kLooseTables) && !spec_mode(Stage::kSmallTables) && !single)
        return kUsual;
    const bool spans_page =
        parent == settings.firstblock &&
        (block->width > 19 * parent->width / 20 || block->height > 19 * parent->height / 20);
    if (spans_page) {
        const bool strip = block->height < parent->height / 4 || block->width < parent->width / 4;
        return single && strip ? 1 : kWholePage;
    }
    if (single) return 1;
    return spec_mode(Stage::kSmallTables) ? kInTableModes : kUsual;
}

/// Sizes from which a block is a picture outright. The first block of a page fixes them, with the
/// text found until then: beside much small text, smaller blocks count.
void fix_picture_size() {
    Settings& s = settings;
    if (s.picture_height != 0) return;
    constexpr int kMuchText = 399;
    const bool small_text =
        s.total_text > kMuchText && std::min(s.text_length, s.text_width) < 10 * s.HSFONT2;
    s.picture_height = small_text ? 2 * s.MAXFONT_VRI / 3 : s.MAXFONT_VRI;
    s.picture_width = small_text ? 4 * s.MAXFONT_HRI / 5 : s.MAXFONT_HRI;
}

/// Traces the white areas. A mesh with more of them than the page has room for is one dark mass.
void measure(uint8_t** map, RectBlock* block, const TraceTables& tables) {
    if (block->density == 0 || block->box_density == 0) density_of_object(block, map, tables);
    if (block->white_count <= 2 * settings.LIST_SIZE) return;
    block->density = block->box_density = 100;
    block->white_count = 0;
    block->white_head = block->white_tail = nullptr;
}

// ---- picture or halftone

int pic_grey_discriminate(const RectBlock* b) {
    const int long_rows = b->text_h10;  // percentage of rows with a long black run
    constexpr int kFew = 30;
    if (b->white_run10 == 0)
        return b->box_density > kFew && long_rows > kFew ? kHalftone : kPicture;
    const bool loose = b->white_run10 > b->black_run10 && long_rows < kFew;
    const bool light = b->box_density <= kFew && long_rows <= kFew;
    return loose || light || b->density <= 50 ? kPicture : kHalftone;
}

bool large_enough_for_picture(const RectBlock* b, const RectBlock* parent) {
    const Settings& s = settings;
    constexpr int kSolid = 98, kManyWhites = 8;
    if (b->white_count > kManyWhites) return true;
    if (b->height >= s.picture_height && b->width >= s.picture_width) return true;
    if (b->height > parent->height / 2 && (b->width > s.HSFONT2 || b->density > kSolid))
        return true;
    if (b->width > parent->width / 2 && (b->height > s.VSFONT2 || b->density > kSolid)) return true;
    switch (s.DOCUMENT_T) {
        case kHorizontal:
            return b->height > s.MAXFONT_VRI;
        case kVertical:
            return b->width > s.MAXFONT_HRI;
        case kUndecided:
            return (b->height > 5 * s.MAXFONT_VRI && b->width > s.MAXFONT_HRI / 2) ||
                   (b->width > 5 * s.MAXFONT_HRI && b->height > s.MAXFONT_VRI / 2);
        default:
            return false;
    }
}

void detect_pic_grey(RectBlock* block, const RectBlock* parent) {
    if (large_enough_for_picture(block, parent))
        block->kind = static_cast<uint16_t>(pic_grey_discriminate(block));
}

void classify_without_cells(RectBlock* block, const RectBlock* parent) {
    constexpr int kLightFrame = 49;
    if ((block->kind & kFrame) && block->density <= kLightFrame) return;
    slant_line(block);
    if (!(block->kind & (kTable | kRule))) detect_pic_grey(block, parent);
}

// ---- table or not

/// Percentage of the white areas' common rectangle that they cover.
int fill_white_into_rect(const RectBlock* block) {
    ErectRect box{};
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        compare_erect(*w, box);
    if (box.height == 0) return 0;

    uint8_t** covered = bm_cmatrix(box.height, box.width);
    const auto cover = [&](int y, int x, int length) {
        std::fill_n(covered[y - box.y0] + x - box.x0, length, uint8_t{1});
    };
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        // A cell that was put together counts with the text in it.
        for (int y = w->y0; y <= w->y1; y++) {
            const RowRecord* row = w->part_count > 0 ? nullptr : w->runs[y - w->y0];
            if (row == nullptr)
                cover(y, w->x0, w->width);
            else if (row->count > 0)
                cover(y, row->pairs()[0].start, row_extent(row));
        }
    }
    int64_t count = 0;
    for (int y = 0; y < box.height; y++)
        count += std::count(covered[y], covered[y] + box.width, 1);
    bm_free_cmatrix(covered, box.height, box.width);
    return static_cast<int>(100 * count / (int64_t{box.width} * box.height));
}

/// Whether enough white areas have room for text.
bool enough_real_cells(const RectBlock* block, int fewest) {
    int cells = 0;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        cells += saved_width(w) >= settings.HSFONT05 && saved_height(w) >= settings.VSFONT05;
    return cells >= fewest;
}

void classify_by_whites(uint8_t** map, RectBlock* block, const RectBlock* parent, int fewest) {
    constexpr int kGappy = 59, kSurelyTable = 29;
    join_split_cells(block, map);
    if (fill_white_into_rect(block) <= kGappy || (block->flags & kOwnCopy)) {
        if_broken_table(block);
    } else if (if_table(block)) {
        if (block->white_count > kSurelyTable || table_edge_thin(block) ||
            (spec_mode(Stage::kLooseTables) && enough_real_cells(block, fewest)))
            block->kind = kTable;
    } else {
        recover_combined_white(block);
        if_broken_table(block);
    }

    if (!(block->kind & kTable)) {
        slant_line(block);
        const bool kept_frame = spec_mode(Stage::kSmallTables) && block->kind == kFrame;
        if (!(block->kind & kRule) && !kept_frame) detect_pic_grey(block, parent);
    }
    if (block->kind == kPicture || block->kind == kUndetermined || block->kind == kHalftone)
        recover_combined_white(block);
}

// ---- frames that are none

/// Whether a box is print on a dark ground: little white, and no area holds most of it.
bool simple_reversed_box(const RectBlock* block) {
    const auto [white, largest] = sum_of_whites(block);
    const int64_t inside = outline_area(block);
    return inside > 0 && 100 * white < 30 * inside && 3 * largest < 2 * white;
}

bool is_dark_box(const RectBlock* b) {
    constexpr int kDark = 79, kHalfDark = 49;
    if (b->density > kDark || b->white_count == 0) return true;
    const bool large = b->height >= 3 * settings.VSFONT && b->width >= 3 * settings.HSFONT;
    return b->density > kHalfDark && !large && simple_reversed_box(b);
}

bool has_large_white(const RectBlock* block) {
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        if (w->height > settings.VSFONT2 && w->width > settings.HSFONT2) return true;
    return false;
}

/// Whether thin lines around white form a rectangle that lies askew. All its columns are equally
/// high then, but for those at the ends, where the short sides lean.
bool is_turned_frame(RectBlock* block) {
    constexpr int kMostlyWhite = 75, kSteepest = 7;  // percent
    if (block->width <= settings.MAXFONT_HRI || !has_large_white(block) ||
        100 * sum_of_whites(block).all < kMostlyWhite * outline_area(block))
        return false;
    const int end = settings.HSPOINTI + block->height * kSteepest / 100;
    int lowest = INT16_MAX, highest = 0;
    max_vertical(block);
    for (int i = end; i < block->width - end; i++) {
        const int height = run_length(block->col_runs->pairs()[i]);
        lowest = std::min(lowest, height);
        highest = std::max(highest, height);
    }
    const int lean = block->height - highest;
    return highest - lowest <= settings.VSFONT05 && lean > 0 &&
           100 * lean <= kSteepest * block->width;
}

// ---- what the contents tell

/// Flags a picture that lost many of its white areas because they were empty: it may be a table
/// whose ruling is broken.
void look_for_broken_table(RectBlock* picture, int whites_before, int fewest) {
    constexpr int kTooManyForCell = 100;
    Scratch<uint16_t> children(picture->white_count + 1);
    for (const RectBlock* b = picture->text_head; b != nullptr; b = b->next)
        if (b->ground_no <= picture->white_count && ++children[b->ground_no] > kTooManyForCell)
            return;
    if (whites_before / 2 > picture->white_count && picture->white_count >= fewest)
        picture->flags |= kBrokenTable;
}

/// Splits the combined white areas; the children follow the part that holds them.
void table_to_picture(RectBlock* block) {
    block->kind = kPicture;
    recover_combined_white(block);
    block->white_count = 0;
    for (WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        w->serial = static_cast<uint16_t>(++block->white_count);
    for (RectBlock* b = block->text_head; b != nullptr; b = b->next)
        if (b->white_tail != nullptr) b->ground_no = b->white_tail->serial;
}

void find_contents(uint8_t** map, RectBlock* block, int fewest, const TraceTables& tables) {
    const int whites_before = count_white(block->white_head);
    if (block->density != 100) search_block_in_block(block, map, tables);

    if (block->kind & kPicture)
        look_for_broken_table(block, whites_before, fewest);
    else if ((block->kind & kTable) && block->white_head == nullptr)
        block->kind = kPicture;
    if ((block->kind & kTable) && (block->flags & kBrokenTable) && !most_cell_filled(block))
        table_to_picture(block);

    // The search left there which white area holds the child.
    for (RectBlock* b = block->text_head; b != nullptr; b = b->next)
        b->white_tail = nullptr;
}

/// Drops what a picture holds beside table cells; false when there are none with contents.
bool keep_cells_only(RectBlock* picture) {
    if (picture->text_head == nullptr || !has_cells(picture)) return false;
    Scratch<bool> in_cell(picture->white_count + 1);
    for (const WhiteArea* w = picture->white_head; w != nullptr; w = w->next)
        in_cell[w->serial] = is_cell(w);
    for (RectBlock *b = picture->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->ground_no > picture->white_count || !in_cell[b->ground_no])
            remove_textblock(b, picture);
    }
    return picture->text_head != nullptr;
}

void search_inside(uint8_t** map, RectBlock* block, int fewest, const TraceTables& tables) {
    if (block->kind == kFrame && block->white_count > 1 && b6_check_f2t_ok(block))
        block->kind = kTable;
    if ((block->kind & kTable) && !without_grids()) b5_rearrange_whites(block);
    find_contents(map, block, fewest, tables);

    if (block->kind == kPicture && if_halftone(block) == kHalftone && !keep_cells_only(block)) {
        block->kind = kHalftone;
        block->text_head = block->text_tail = nullptr;
        return;
    }
    if (block->text_head != nullptr) {
        if (block->white_count > 1) bbsort_blocklink(block->texts(), &RectBlock::y0);
        rearrange_rectblock(block);
    }
    const bool few_cells = block->white_count == 2 || block->white_count == 3;
    if (block->kind == kFrame && few_cells && test_frame_for_table(block)) block->kind = kTable;
}

}  // namespace

void block_in_block(uint8_t** map, RectBlock* block, RectBlock* parent, const TraceTables& tables) {
    constexpr int kThinnest = 2;
    if (block->height <= kThinnest || block->width <= kThinnest) {
        block->kind = block->height <= kThinnest ? kHorizontalRule : kVerticalRule;
        return;
    }
    fix_picture_size();
    measure(map, block, tables);
    if (block->kind == kUndetermined && is_turned_frame(block)) block->kind = kFrame;
    if (spec_mode(Stage::kBorderlessTables)) {
        mextract_tables(block, parent, map, tables);
        if (block->flags & kStreamTableSource) return;
    }

    int fewest = fewest_cells(block, parent);
    const bool single_cells = spec_mode(Stage::kSingleCells);
    if (single_cells && block->kind == kFrame && chk_big_frame(block))
        fewest = block->white_count + 1;
    if (block->white_count < fewest)
        classify_without_cells(block, parent);
    else
        classify_by_whites(map, block, parent, fewest);
    if (block->kind == kFrame && is_dark_box(block)) block->kind = kHalftone;
    if (single_cells && block->kind == kUndetermined && has_large_white(block))
        block->kind = kPicture;
    if (block->kind == kHalftone)
        text_from_hpic(block, map, tables);
    else if (block->kind == kFrame || (block->kind & (kTable | kPicture)))
        search_inside(map, block, fewest, tables);
}

}  // namespace nuv::layout
