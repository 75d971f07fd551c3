// The lines of a text section, its writing direction, and its paragraphs.
//
// Horizontal lines stand in the section's list from top to bottom, vertical ones from right to
// left. Once lines are built, the section's blocks are chained in them and its own block list is
// empty.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

/// Sets the number of lines.
void count_set_line(SectionBlock* section);
void add_hline_to_section(SectionBlock* section, TextLine* line);
void add_vline_to_section(SectionBlock* section, TextLine* line);

/// The largest gap inside a line, for the builders below.
int get_len_for_make_line(const SectionBlock* section);
void get_horizontal_line(SectionBlock* section, int len);
void get_vertical_line(SectionBlock* section, int len);
/// Merge overlapping lines and number them; for horizontal and for vertical writing. The section
/// must have a line.
void sort_line_v(SectionBlock* section);
void sort_line_h(SectionBlock* section);
/// Cleans line ends and noisy lines. `from_table`: the lines were cut from a table's cells.
void refine_textsection(SectionBlock* section, int len, bool from_table);

/// Sets the section's writing direction. *len: an earlier line gap or 0 on entry, the one to build
/// lines with on return. The parent may be null.
void detect_direction2(SectionBlock* section, uint16_t* len, SectionBlock* parent);
inline void detect_direction(SectionBlock* section, uint16_t* len) {
    detect_direction2(section, len, nullptr);
}
/// The direction that the shape of a lone block tells.
int direction_of_shape(const ErectRect& shape);
/// Puts a section's only block into a line of its own, which replaces any other. The line's size is
/// not set.
TextLine* make_only_line(SectionBlock* section);

/// Builds the lines of a section and splits it at paragraphs and pictures. The section must stand
/// in the container's text list.
void angle_and_split(SectionBlock* section, SectionBlock* container);
/// Paragraphs of horizontal and of vertical writing.
void v_split(SectionBlock* section, SectionBlock* container);
void h_split(SectionBlock* section, SectionBlock* container);

/// The grade of text whose lines look regular.
inline constexpr int16_t kRegularLines = 1;
/// Grades the line regularity of every text section into its skew word.
void b6_set_text_property(SectionBlock* section);

}  // namespace nuv::layout
