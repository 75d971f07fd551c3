// Sectioning: from the blocks of a container to text, titles, pictures and rules.
//
// driver.cpp walks the containers of the page from the outside in. In each one text sections are
// first grown from neighbouring blocks, then a fixed sequence of passes splits, joins and moves
// them. This header holds the passes and what they call of one another.
//
// In every operation `container` is the section whose text and non-text lists hold the others.
// Yes/no questions answer 1 or 0. A "limit" of a distance is an early exit: the measuring may stop
// at the first value that is no larger. Distances follow axis_gap: neighbours are at distance 1.
#pragma once

#include <cstdint>

#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"
#include "layout/nodes/stages.h"
#include "layout/nodes/text_lines.h"

namespace nuv::layout {

/// What sectioning keeps over a page.
struct SectioningState {
    int page_skew;   // 1/100 degree, 30000: no estimate
    int total_line;  // the lines that the estimate rests on
    // Text that is set aside as specks while one container is sectioned, linked through next.
    SectionBlock *first_del, *current_del;
};
extern SectioningState sectioning;
inline constexpr int kNoSkew = 30000;

// ---- the driver and growing

void sectionblock_form(SectionBlock* section, RectBlock* block);
void count_set_line(SectionBlock* section);
/// The gaps at which a container's blocks join, from its blocks sorted by rows and by columns.
void gap_finding(RectBlock* const* ylist, RectBlock* const* xlist, int count, int* vertical,
                 int* horizontal);
/// Moves the block's first text child into the empty section, and all that are within reach.
void put_block_into_section(RectBlock* block, SectionBlock* section, RectBlock** ylist, int count,
                            int vertical, int horizontal);
/// Whether the text is a single wide column of lines.
int one_column_type(RectBlock* const* ylist, int count, const RectBlock* block);

// ---- titles grown from seed blocks. Both lists hold the container's text blocks, sorted by rows
// and by columns; the entry of a block that is taken becomes null.

void title_scan(RectBlock* block, SectionBlock* container, RectBlock** ylist, RectBlock** xlist,
                int count);
int if_title(SectionBlock* section, RectBlock* block, SectionBlock* container, RectBlock** ylist,
             RectBlock** xlist);
void make_title(RectBlock* block, SectionBlock* container, SectionBlock* section, RectBlock** ylist,
                RectBlock** xlist, int count);
int possible_length(SectionBlock* section, SectionBlock* container, RectBlock* block,
                    RectBlock** ylist, RectBlock** xlist, int count);

// ---- separators

void split_textsec_by_line(SectionBlock* container, RectBlock* block);
int if_full_cut(const LineGap* gap, const SectionBlock* section);
int split_section_by_line(const LineGap* gap, SectionBlock* section, SectionBlock* container);
int split_by_solidline(RectBlock* rule, SectionBlock* section, SectionBlock* container);
/// Splits the lines of a section at a rule; `rule_kind` is kHorizontalRule or kVerticalRule.
int solidline_between(int rule_kind, SectionBlock* section, SectionBlock* container);
int sandwiched_by_tsec(const SectionBlock* section, const SectionBlock* container);
void split_secline_by_line(SectionBlock* container);
void check_decorative_line(SectionBlock* container);
/// 1 when the text stays text, 0 when it lies on the picture and goes with it.
int split_secline_by_pic(SectionBlock* picture, SectionBlock* section, SectionBlock* container);

// ---- moves between lists, and lines

void move_nontext_to_sec(RectBlock* block, SectionBlock* container);
void move_title_to_text(SectionBlock* container);
/// Merge lines that belong together, and number them.
void hline_rearrange(SectionBlock* section);
void vline_rearrange(SectionBlock* section);
/// Moves each line into a section of its own; the array and the sections are long-lived.
SectionBlock** put_line_into_section(SectionBlock* section, int* count);
/// Makes a non-text section one of text with a single line. Its kind is left to the caller.
void transfer_ntsec_to_sec(SectionBlock* section, SectionBlock* from, SectionBlock* to);

// ---- dummy groups (sections that stand together as one picture) and bundles (one block that holds
// all blocks of a section)

/// The section's dummy group, made in its place unless it is one itself.
SectionBlock* get_dummy_level(SectionBlock* container, SectionBlock* section);
void collect_blk_from_sec(SectionBlock* group);
/// Replaces a section's container block by that block's children.
void break_block_from_sec(SectionBlock* section);
void bundle_block_in_sec(SectionBlock* section);
/// Replaces a dummy group by its first member, which it returns.
SectionBlock* pop_from_dummy(SectionBlock* group, SectionBlock* container);
void move_original_ntblock_to_textblock(SectionBlock* section);

// ---- merging. combine_* take the section that stays first, put_* the one that goes.

/// Text into text.
void combine_section(SectionBlock* a, SectionBlock* b, SectionBlock* container);
/// The same with all lines built anew.
void put_secline_into_secline(SectionBlock* b, SectionBlock* a, SectionBlock* container);
/// Text into a non-text section, which keeps no lines.
void put_secline_into_sec(SectionBlock* b, SectionBlock* a, SectionBlock* container);
/// A non-text section into text.
void put_sec_into_secline(SectionBlock* b, SectionBlock* a, SectionBlock* container);
/// Appends the blocks of a section's lines to a block list, merged blocks opened. The lines are
/// left for the caller to drop.
void block_of_line_to_sec(SectionBlock* from, SectionBlock* to);
/// Blocks of one non-text section into another; the container may be null.
void allblk_from_sec_to_sec(SectionBlock* from, SectionBlock* to, SectionBlock* container);
/// The merges into text where the direction is given.
void put_sec_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container, int dir);
void put_secline_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container,
                                   int dir);

// ---- what lies between two nodes

/// Builds b's outline when it has none.
int cross_sec_secline(const SectionBlock* a, SectionBlock* b, const SectionBlock* container);
int cross_blk_secline(const SectionBlock* a, const SectionBlock* b, const Rect& block_or_line,
                      const SectionBlock* container);
int cross_blk_line(const SectionBlock* section, const RectBlock* block, const RectBlock* container);
int cross_blk_line_nofrm(const SectionBlock* section, const RectBlock* block,
                         const RectBlock* container);
/// Whether a member of the block's non-text children lies in the box.
int cc_touch_halftable(const RectBlock* block, int x0, int y0, int x1, int y1);
/// Whether a full gap of the container separates two sections: `direction` 1 side by side, 0 one
/// above the other.
int line_gap_between(int direction, const SectionBlock* a, const SectionBlock* b,
                     const SectionBlock* container);
/// `direction` 0 for neighbours side by side, 1 for stacked ones.
int touch_sec(int direction, SectionBlock* a, SectionBlock* b, SectionBlock* container);

// ---- distances

int dist_sec_sec(const SectionBlock* a, const SectionBlock* b, int* column_gap, int* row_gap);
int dist_tsec_tsec(const SectionBlock* a, const SectionBlock* b);
int dist_ntblk_sec(const SectionBlock* section, RectBlock* block, int limit);
int dist_ntblk_ntblk(RectBlock* a, RectBlock* b, int limit);
int dist_pic_sec(const SectionBlock* picture, const SectionBlock* section, int limit);
int dist_blk_picsec(const SectionBlock* picture, RectBlock* block, int limit);
int dist_pic_pic(const SectionBlock* a, const SectionBlock* b, int limit);

// ---- who else touches two sections: the first one found, or null

SectionBlock* touch_other_sec(const SectionBlock* a, const SectionBlock* b,
                              const SectionBlock* container);
SectionBlock* touch_other_hvsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container);
SectionBlock* touch_other_sec2(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container);
SectionBlock* touch_other_bigsec(const SectionBlock* a, const SectionBlock* b,
                                 const SectionBlock* container);
SectionBlock* touch_sec_vrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container);
SectionBlock* touch_sec_hrange(const SectionBlock* a, const SectionBlock* b,
                               const SectionBlock* container);
/// *real: 1 for a true touch, 0 where only the rectangles overlap.
SectionBlock* touch_other_ntsec(const SectionBlock* a, const SectionBlock* b,
                                const SectionBlock* container, int* real);
int touch_other_text(const SectionBlock* section, const SectionBlock* container);
int if_touch_picimage(const SectionBlock* section, const Rect& rect);

// ---- ink

int area_interfere(const Rect& rect, const SectionBlock* section);
int whitearea_interfere(const Rect& rect, const SectionBlock* section);
/// Whether the ink of a section, or of any member of a dummy group, overlaps the box.
int cc_overlap_allsec(const SectionBlock* section, int x0, int y0, int x1, int y1);

// ---- lines and neighbours

int common_hneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container);
int common_vneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container);
int line_overlap(const SectionBlock* a, const SectionBlock* b);
int vline_belong_hsec(const SectionBlock* vertical, const SectionBlock* horizontal);
int hline_belong_vsec(const SectionBlock* horizontal, const SectionBlock* vertical);
/// Appends to the array the text that its entries lead to along their lines.
void get_text_nearneighbor(const SectionBlock* container, int* count, SectionBlock** array);
int count_cc_in_tsec(const SectionBlock* section);
int left_upper_corner(const SectionBlock* picture, const SectionBlock* section);
int right_upper_corner(const SectionBlock* picture, const SectionBlock* section);

// ---- what a section looks like

/// Number of real lines.
int line_of(const SectionBlock* section);
void test_text_size(SectionBlock* section);
/// The array holds sections from top to bottom.
void test_neighbor_around(SectionBlock** array, int index, int count);
void test_neighbor_around2(const SectionBlock* container, SectionBlock* section);
int all_sec_higher(const SectionBlock* section, const SectionBlock* container);
int contain_big_textblock(const SectionBlock* picture, const SectionBlock* container);
/// Whether small pieces prevail; *count: the number of pieces. The picture may be null.
int noise_dominate(const SectionBlock* section, int* count, const SectionBlock* picture,
                   int distance);
/// 1 text, 2 dotted lines, 0 neither.
int good_textsec(SectionBlock* section);
int good_dotted_line(const SectionBlock* section);
/// Mean slant of the container's text lines in 1/100 degree, or kNoSkew.
int doc_skew(const SectionBlock* container, int* lines);
/// All text sections, in a long-lived array.
SectionBlock** get_all_text(const SectionBlock* container, int* count);

// ---- passes over a container

void detect_noise_text(SectionBlock* container, int min_count, int sandwich);
void combine_text_title(SectionBlock* container);
void square_picture_test(SectionBlock* container);
void handle_overlap_textblock(SectionBlock* container);
void combine_littleskew(SectionBlock* container);
void combine_h_littleskew(SectionBlock* container);
void combine_v_littleskew(SectionBlock* container);
/// Merge a group of sections within its columns; `first` and `last` bound each column.
void combine_h_sec(SectionBlock** group, int count, int columns, const int16_t* first,
                   const int16_t* last, SectionBlock* container);
void combine_v_sec(SectionBlock** group, int count, int columns, const int16_t* first,
                   const int16_t* last, SectionBlock* container);
void convert_vtext_to_htext(SectionBlock* container);
void combine_littleline(SectionBlock* container);
void combine_same_text(SectionBlock* container, int column_limit, int row_limit);
void combine_textsection(SectionBlock* container, RectBlock* block);
void combine_nontextsection(SectionBlock* container);
void transform_title_to_text(SectionBlock* container);
void combine_regtest_and_text(SectionBlock* container);
void combine_regtest_and_pic(SectionBlock* container);
void transform_tpic_to_pic(SectionBlock* container);
/// 1 when anything was merged.
int final_combine(SectionBlock* container, int column_limit, int row_limit);
void check_thin_textline(SectionBlock* container);
void handle_small_text(SectionBlock* container);
void detect_textoverlap(SectionBlock* container);
void transfer_overlap_text_to_pic(SectionBlock* container);
void handle_smallpic_overlap(SectionBlock* container);
void check_text_direction(SectionBlock* container);
void combine_broken_sec(SectionBlock* container);
void check_pic_from_unknown(SectionBlock* container);
/// The number of joins.
int final_combine_ltitle(SectionBlock* container);
void final_piccombine(SectionBlock* container);
void text_split_by_smallpic(SectionBlock* container);
void detect_text_in_dummy(SectionBlock* container);
void detect_overlap(SectionBlock* container);
void split_text_nonrect(SectionBlock* container);
void single_pixel_to_text(SectionBlock* container);
void smalliso_to_text(SectionBlock* container);

// ---- passes over the finished tree

void detect_pic_inside_pic(SectionBlock* picture);
void check_nt_of_hpic(SectionBlock* section);
void detect_overlap2(SectionBlock* section);
/// A block becomes the only one of its section and carries the outline of all.
void compose_block(SectionBlock* section);
/// The same in page pixels.
void compose_block2(SectionBlock* section);
/// The map row that holds a page row, for a top and for a bottom edge.
int reduc_y1(int page_row);
int reduc_y2(int page_row);

}  // namespace nuv::layout
