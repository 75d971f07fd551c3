// Growing text sections from blocks, and the passes that join and part them.
#pragma once

#include <cstdint>
#include <vector>

#include "layout/lines/text_lines.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/node_finder.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

// ---- growing

/// The gaps at which a container's blocks join, from its blocks sorted by rows and by columns.
void gap_finding(RectBlock* const* ylist, RectBlock* const* xlist, int count, int* vertical,
                 int* horizontal);
/// How far from a member a block may lie to join its section.
struct Reach {
    int vertical, horizontal;

    Rect around(const Rect& r) const { return widened(r, horizontal, vertical); }
};

/// Leads into the blocks of a growing section, which stand by bottom edge. One serves all sections
/// of a container, one after the other.
class MembersByRow {
  public:
    explicit MembersByRow(const Reach& reach);
    void begin(SectionBlock* section);
    /// Behind the last member that ends at or above it.
    void insert(RectBlock* block);
    /// The last member that may begin at or above the row; those behind it begin below.
    RectBlock* last_beginning_by(int row) { return last_ending_by(row + tallest_); }
    /// Whether the block is within reach of any member.
    bool reach(const RectBlock* block) const;
    /// The section is grown.
    void end();

  private:
    RectBlock* last_ending_by(int row);
    void note(RectBlock* block);
    void cover(int x0, int x1, int y0, int y1);

    int rows_;
    Scratch<RectBlock*> last_;  // of the members that end on each row
    SectionBlock* section_ = nullptr;
    int tallest_ = 0;  // y1 - y0

    // A bit for each place of the map from where a block reaches a member. So a block is compared
    // with its surroundings, rather than with thousands of specks on its rows.
    Reach reach_;
    int width_;
    size_t row_words_;
    std::vector<uint64_t> covered_;
};

/// Moves the block's first text child into the empty section, and all that are within reach.
/// `blocks` holds them all, in their order.
void put_block_into_section(RectBlock* block, SectionBlock* section, NodeFinder<RectBlock>& blocks,
                            const Reach& reach, MembersByRow& members);
/// Whether the text is a single wide column of lines.
int one_column_type(RectBlock* const* ylist, int count, const RectBlock* block);

// ---- passes over a container

void check_decorative_line(SectionBlock* container);
void detect_noise_text(SectionBlock* container, int min_count, int sandwich);
void handle_overlap_textblock(SectionBlock* container);
void combine_littleskew(SectionBlock* container);
void combine_h_littleskew(SectionBlock* container);
void combine_v_littleskew(SectionBlock* container);
/// Merge a group of text sections of one direction within its columns. A column is a range of x in
/// horizontal writing, of y in vertical.
void combine_h_sec(SectionBlock** group, int count, const RunPair* columns, int column_count,
                   SectionBlock* container);
void combine_v_sec(SectionBlock** group, int count, const RunPair* columns, int column_count,
                   SectionBlock* container);
void convert_vtext_to_htext(SectionBlock* container);
void combine_littleline(SectionBlock* container);
void combine_same_text(SectionBlock* container, int column_limit, int row_limit);
void combine_textsection(SectionBlock* container, RectBlock* block);
/// 1 when anything was merged.
int final_combine(SectionBlock* container, int column_limit, int row_limit);
void check_thin_textline(SectionBlock* container);
void handle_small_text(SectionBlock* container);
void detect_textoverlap(SectionBlock* container);
void transfer_overlap_text_to_pic(SectionBlock* container);
void check_text_direction(SectionBlock* container);
/// Whether the lines of two sections pair up, once put in order. Sections that don't share a
/// direction always do.
int line_align(SectionBlock* a, SectionBlock* b);
void combine_broken_sec(SectionBlock* container);
void join_table_columns(SectionBlock* container);
void part_bylines(SectionBlock* container);
void single_pixel_to_text(SectionBlock* container);
void smalliso_to_text(SectionBlock* container);

// ---- on request

/// Makes large pieces that stand out of their lines pictures.
void rm_bbox_from_textsec(SectionBlock* container);

}  // namespace nuv::layout
