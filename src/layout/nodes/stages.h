// The entries through which the stages of the layout engine call one another across folders.
#pragma once

#include <cstdint>

#include "common/image.h"
#include "layout/engine/trace.h"
#include "layout/nodes/nodes.h"

namespace nuv::layout {

// ---- sections/

/// Groups a block's children into sections below `section`, recursively. `top` is 1 for the page.
void ini_section_block(SectionBlock* section, RectBlock* block, int top);
/// Merges the members of dummy groups. Mode 1 works on a tree in page pixels.
void clean_dummy_node(SectionBlock* section, int mode);
/// Removes the grounds of line drawings that hold no text.
void check_nt_of_pic(SectionBlock* section);

// ---- tables/

/// Table structure analysis of every table below the block.
void b5_table_preformat(RectBlock* block, uint8_t** map);
/// Makes a table a frame, and its cells ground regions with rectangles for outlines.
void table_to_frame(RectBlock* table);
/// Sets the saved rectangle of each white area from its parts.
void b5_rearrange_whites(RectBlock* table);
/// Files the components that were cut out of a table cell, telling text from dotted separators.
void b5_prepare_dotline(RectBlock* cell, RectBlock* components, int text_height);
/// Looks for borderless tables in a block's white areas; 1 when it examined them. A block with
/// flag kStreamTableSource afterwards is done with.
int mextract_tables(RectBlock* block, RectBlock* parent, uint8_t** map, const TraceTables& tables);
/// Whether a frame with several white areas is a table.
int b6_check_f2t_ok(RectBlock* frame);
/// Grades the line regularity of every text section into its skew word.
void b6_set_text_property(SectionBlock* section);
/// Moves a box that frames a text section's other blocks out of it; the number moved. The means are
/// in hundredths of a pixel.
int rm_bbox_from_bulk_textsec(int by_width, SectionBlock* section, int mean_width100,
                              int mean_height100, SectionBlock* parent);
/// Makes a table section and its block a frame whose cells are ground regions.
void v4_t2f_conversion(SectionBlock* section, RectBlock* table);
/// Gives the frame its grid, and its cells their places in it.
void v4_indexing_xframe(SectionBlock* section);
/// Boundaries and borders of all frames and cells, in page pixels.
int finalize_xframe_objects(SectionBlock* section);
/// Clears the caption flag of the root's text children.
int check_tree(SectionBlock* section);
/// Angle in whole degrees (a rule falling to the left counts from 90 on) and thickness of a rule,
/// in page pixels.
int ComputeLineAngle(const SectionBlock* section);
int ComputeLineThickness(const SectionBlock* section, int angle);

// ---- order/

/// Writes the reading order of all sections; 0 or the code of the stage that failed.
int ocrRorder(OcrImage* image, const AreaRect& area, SectionBlock* root, int document_type,
              int order_mode);
/// Settles the writing direction of every text section.
void kumi_test(const OcrImage& image, SectionBlock* section, int document_type);

}  // namespace nuv::layout
