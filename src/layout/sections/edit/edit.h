// Merging, splitting and moving sections and their lines.
//
// In every operation `container` is the section whose text and non-text lists hold the others.
// Yes/no questions answer 1 or 0.
#pragma once

#include <cstdint>

#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/members.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {

// ---- separators

void split_textsec_by_line(SectionBlock* container, RectBlock* block);
/// Splits the lines of a section at a rule; `rule_kind` is kHorizontalRule or kVerticalRule.
int solidline_between(int rule_kind, SectionBlock* section, SectionBlock* container);
void split_secline_by_line(SectionBlock* container);
/// Splits off the lines clear of a picture. 1 when the text stays text, 0 when it lies on the
/// picture and goes with it.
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
/// Replaces a dummy group by its members, of which it answers the first, and its captions. Null
/// when it has no member or is no group.
SectionBlock* pop_from_dummy(SectionBlock* group, SectionBlock* container);
/// In each container block of the section the non-text children become text.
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
/// The same two merges into text, with lines of the given direction.
void put_sec_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container, int dir);
void put_secline_into_secline_sdir(SectionBlock* b, SectionBlock* a, SectionBlock* container,
                                   int dir);
/// Appends the blocks of a section's lines to a block list, merged blocks opened. The lines are
/// left for the caller to drop.
void block_of_line_to_sec(SectionBlock* from, SectionBlock* to);
/// Blocks of one non-text section into another; the container may be null.
void allblk_from_sec_to_sec(SectionBlock* from, SectionBlock* to, SectionBlock* container);

// ---- one block for a whole section

/// A block becomes the only one of its section and carries the outline of all.
void compose_block(SectionBlock* section);
/// The same in page pixels.
void compose_block2(SectionBlock* section);
/// The map row that holds a page row, for a top and for a bottom edge.
int reduc_y1(int page_row);
int reduc_y2(int page_row);

// ---- passes over a container

void split_text_nonrect(SectionBlock* container);

// ---- small steps

/// Takes the section's own blocks back from its lines, and counts them.
void gather_blocks(SectionBlock* section);
/// Builds the lines of the section's block list, in a direction measured anew.
void build_lines_anew(SectionBlock* section);

/// Moves the section's block list into new lines: horizontal ones for kHorizontal, else vertical.
void rebuild_lines(SectionBlock* section, int direction, int len);
/// Makes a section's text horizontal.
void lay_out_horizontally(SectionBlock* section);

/// Makes a text section of the container a noise section with a single block.
void make_noise_section(SectionBlock* section, SectionBlock* container);

enum class GroupRole { kCaptionText, kMember };
/// Puts a section, already out of its list, into the dummy group of a picture of the container: as
/// text, or as a part of the picture. Answers the group.
SectionBlock* join_group(SectionBlock* container, SectionBlock* picture, SectionBlock* section,
                         GroupRole role);

}  // namespace nuv::layout
