// Sectioning: from the blocks of a container to text, titles, pictures and rules.
//
// driver.cpp walks the containers of the page from the outside in. In each one text sections are
// first grown from neighbouring blocks, then a fixed sequence of passes splits, joins and moves
// them.
#pragma once

#include "layout/nodes/nodes.h"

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

// ---- the driver

/// Groups a block's children into sections below `section`, recursively. `top` is 1 for the page.
void ini_section_block(SectionBlock* section, RectBlock* block, int top);

// ---- the finished tree

/// Merges the members of dummy groups. Mode 1 works on a tree in page pixels.
void clean_dummy_node(SectionBlock* section, int mode);
/// Removes the grounds of line drawings that hold no text.
void check_nt_of_pic(SectionBlock* section);
/// Fits the text of table cells to the gaps that run through the whole table.
void ftable_break_txcel(SectionBlock* section);

}  // namespace nuv::layout
