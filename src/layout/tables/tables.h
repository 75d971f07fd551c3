// Tables of the first level: the tests that make a block a table, and its cells.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"
#include "layout/trace/trace.h"

namespace nuv::layout {

// ---- tests

/// Whether the white areas of a block stand in rows and columns.
int if_table(RectBlock* block);
/// Merges white area b into a.
void combine_white(RectBlock* block, WhiteArea* a, WhiteArea* b);
/// Merges small white areas that lie inside others.
void comb_full_overlap_white(RectBlock* block);
/// Merges the white areas of cells that their text splits.
void join_split_cells(RectBlock* block, uint8_t** map);

/// 1 when all four sides of the outline follow the outer white areas.
int table_edge_thin(RectBlock* block);
/// May make the block a table with flag kBrokenTable.
void if_broken_table(RectBlock* block);
int test_frame_for_table(RectBlock* frame);
/// 1 when enough white areas hold content.
int most_cell_filled(RectBlock* block);

// ---- cells

/// saved_x1 of a cell's white area when the table has none for it: text outside the ruling.
inline constexpr int16_t kNoWhiteOfTable = -1;

/// One cell block for each white area of a table, holding that area's contents.
void table_group(RectBlock* table, uint8_t** map);
/// Cleans up a broken table; the container is the block that wraps it, or null.
void arrange_broken_table(RectBlock* parent, RectBlock* container, RectBlock* table);
/// Finds the components of the cells of every table below the block.
void table_manipulation(RectBlock* block, uint8_t** map);
/// Gives a cell the components that touch the ruling: what is black in it outside its white area.
void whitepair_to_cc(RectBlock* cell, WhiteArea* white, uint8_t** map);
/// Gives a cell the thin letters that touch its upright rules on the map, but not on the page.
void add_side_letters(RectBlock* cell, const WhiteArea* white, uint8_t** map);
/// Cuts the cell's outline into 8-connected components, linked through `next` only.
RectBlock* make_new_cc(const RectBlock* cell);

/// Sets the saved rectangle of each white area from its parts.
void b5_rearrange_whites(RectBlock* table);
/// Files the components that were cut out of a table cell, telling text from dotted separators.
void b5_prepare_dotline(RectBlock* cell, RectBlock* components, int text_height);
/// The same for tables without a grid: thin pieces become separators of the cell.
void check_text_cc(RectBlock* cell, RectBlock* components, int text_height);

// ---- structure

/// Table structure analysis of every table below the block.
void b5_table_preformat(RectBlock* block, uint8_t** map);
/// Looks for borderless tables in a block's white areas; 1 when it examined them. A block with
/// flag kStreamTableSource afterwards is done with.
int mextract_tables(RectBlock* block, RectBlock* parent, uint8_t** map, const TraceTables& tables);

// ---- tables as frames

/// Makes a table a frame, and its cells ground regions with rectangles for outlines.
void table_to_frame(RectBlock* table);
/// Whether a frame with several white areas is a table.
int b6_check_f2t_ok(RectBlock* frame);
/// Makes a table section and its block a frame whose cells are ground regions.
void v4_t2f_conversion(SectionBlock* section, RectBlock* table);
/// Gives the frame its grid, and its cells their places in it.
void v4_indexing_xframe(SectionBlock* section);
/// Boundaries and borders of all frames and cells, in page pixels.
int finalize_xframe_objects(SectionBlock* section);
/// Clears the caption flag of the root's text children.
int check_tree(SectionBlock* section);

}  // namespace nuv::layout
