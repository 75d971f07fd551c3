// Tables of the first level: the tests that make a block a table, and its cells.
#pragma once

#include <cstdint>

#include "layout/nodes/nodes.h"

namespace nuv::layout {

// ---- tests

/// Whether the white areas of a block stand in rows and columns.
int if_table(RectBlock* block);
/// Merges white area b into a.
void combine_white(RectBlock* block, WhiteArea* a, WhiteArea* b);
/// Merges small white areas that lie inside others.
void comb_full_overlap_white(RectBlock* block);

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
/// Cuts the cell's outline into 8-connected components, linked through `next` only.
RectBlock* make_new_cc(const RectBlock* cell);

}  // namespace nuv::layout
