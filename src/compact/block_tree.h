// The block entries of an analysis record as a tree.
//
// The record lists its blocks in preorder, and some kinds carry the number of their children. The
// leaves are made in record order, so walking the array visits the blocks as the record has them.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace nuv {

struct TreeLeaf {
    uint8_t* entry;
    TreeLeaf *first_child, *last_child;
    TreeLeaf* next;
    TreeLeaf* parent;
};

struct DATREE {
    uint8_t* record;
    std::unique_ptr<TreeLeaf[]> leaves;
    uint32_t count, capacity;
    TreeLeaf* root;
};

/// Null when there is no memory or the record has no blocks. Valid while the entries stay in place.
std::unique_ptr<DATREE> DATREE_new(uint8_t* record);

/// Tables and frames in record order: the first, or the one after `leaf`. Null at the end.
TreeLeaf* DATREE_getFTableBlock(const DATREE& tree, const TreeLeaf* leaf);
/// The same from the last to the first, so that a nested table comes before the one around it.
TreeLeaf* DATREE_getFTableBlockRev(const DATREE& tree, const TreeLeaf* leaf);

/// Text blocks among a leaf's children (null: the root's), also those in groups with captions.
std::vector<uint8_t*> DATREE_getTextBlocksUnder(const DATREE& tree, const TreeLeaf* leaf);
/// Text blocks in the cells of a table.
std::vector<uint8_t*> DATREE_getTextUnderFTable(const TreeLeaf& table);
/// Data of the block's grid item, behind its size word; null when it has none.
const uint8_t* DATREE_getGrids(const DATREE& tree, const TreeLeaf& leaf);
/// Appends a block as the parent's last child. Null when no leaf is left.
TreeLeaf* DATREE_addBlock(DATREE& tree, TreeLeaf* parent, uint8_t* entry);
/// Writes the tree as a new record, with the grids as its only items. 0, or -1: no room.
int DATREE_linearize(const DATREE& tree, uint8_t* output, uint32_t capacity);

}  // namespace nuv
