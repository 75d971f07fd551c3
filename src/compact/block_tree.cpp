/*
 * Links the block entries of a record into a tree, searches it for tables, text and grids, and
 * writes it out as a new record. Leaves point at the entries and copy nothing, so the record and
 * any added entries must outlive the tree. The table searches run along the leaf array, the text
 * searches and the writer follow the links. An added leaf goes to the end of the array whatever
 * its parent, so after that only the links are sure to give preorder.
 */
#include "compact/block_tree.h"

#include <cstring>
#include <new>

#include "common/daof.h"

namespace nuv {
namespace {

uint32_t da_childnum(const uint8_t* entry) {
    const int offset = child_count_offset(entry_kind(entry));
    return offset ? get_u16(entry + offset) : 0;
}

// Hooks the next unused leaf behind the parent's last child. Its other links must already be null,
// which the zeroed array provides.
TreeLeaf* new_leaf(DATREE& tree, TreeLeaf* parent, uint8_t* entry) {
    if (tree.count == tree.capacity) return nullptr;
    TreeLeaf* leaf = &tree.leaves[tree.count++];
    leaf->entry = entry;
    leaf->parent = parent;
    if (parent) {
        (parent->last_child ? parent->last_child->next : parent->first_child) = leaf;
        parent->last_child = leaf;
    }
    return leaf;
}

/// Makes leaves for the entries from `cursor` on: `siblings` of them, each followed by its
/// children. A record that has fewer entries than its counts promise ends early.
uint8_t* da_extract_blk(DATREE& tree, TreeLeaf* parent, uint32_t siblings, uint8_t* cursor,
                        const uint8_t* end) {
    // The returned cursor is where a subtree ended, and the next sibling starts there. With child
    // counts 2, 1, 0, 0 the second entry's call consumes the third, so the fourth becomes the
    // root's second child.
    for (; siblings > 0 && cursor != end; --siblings) {
        TreeLeaf* leaf = new_leaf(tree, parent, cursor);
        const uint32_t children = da_childnum(cursor);
        cursor = da_extract_blk(tree, leaf, children, cursor + kDaofEntrySize, end);
    }
    return cursor;
}

bool is_table(const TreeLeaf& leaf) {
    return entry_kind(leaf.entry) == kBlockTable;
}

// Enters groups only, however deep they nest, so text inside a nested table is left out.
void add_all_text_under(const TreeLeaf& leaf, std::vector<uint8_t*>& found) {
    for (const TreeLeaf* child = leaf.first_child; child; child = child->next) {
        const uint16_t kind = entry_kind(child->entry);
        if (is_text_kind(kind)) found.push_back(child->entry);
        if (kind == kBlockGroup) add_all_text_under(*child, found);
    }
}

const uint8_t* grid_item_data(const DATREE& tree, const TreeLeaf& leaf) {
    const uint8_t* record = tree.record;
    for (auto* item = first_item(record, leaf.entry); item; item = next_item(record, item))
        if (item_kind(item) == kItemGrid) return item_data(record, item);
    return nullptr;
}

// The size word counts itself too; a grid of 10 bytes takes up 12.
uint32_t grid_size(const uint8_t* grid) {
    return round_up4(get_u32(grid));
}

/// The leaf after this one in preorder.
const TreeLeaf* next_leaf(const TreeLeaf* leaf) {
    if (leaf->first_child) return leaf->first_child;
    // Climbs until an ancestor has a next sibling. The root has none, so the walk ends there with
    // null.
    while (leaf && !leaf->next)
        leaf = leaf->parent;
    return leaf ? leaf->next : nullptr;
}

}  // namespace

std::unique_ptr<DATREE> DATREE_new(uint8_t* record) {
    const uint32_t count = daof_entry_count(record);
    if (count == 0) return nullptr;
    std::unique_ptr<DATREE> tree(new (std::nothrow) DATREE{});
    if (!tree) return nullptr;
    tree->record = record;
    tree->capacity = 2 * count;  // as many again can be added
    tree->leaves.reset(new (std::nothrow) TreeLeaf[tree->capacity]{});
    if (!tree->leaves) return nullptr;
    // One sibling at the top: the first entry becomes the root, and entries behind its subtree get
    // no leaf.
    da_extract_blk(*tree, nullptr, 1, daof_entry(record, 0), daof_entry(record, count));
    tree->root = &tree->leaves[0];
    return tree;
}

TreeLeaf* DATREE_getFTableBlock(const DATREE& tree, const TreeLeaf* leaf) {
    // `leaf` must belong to this tree, as its distance from the root serves as its index.
    for (uint32_t i = leaf ? static_cast<uint32_t>(leaf - tree.root) + 1 : 0; i < tree.count; ++i)
        if (is_table(tree.leaves[i])) return &tree.leaves[i];
    return nullptr;
}

TreeLeaf* DATREE_getFTableBlockRev(const DATREE& tree, const TreeLeaf* leaf) {
    for (uint32_t i = leaf ? static_cast<uint32_t>(leaf - tree.root) : tree.count; i > 0; --i)
        if (is_table(tree.leaves[i - 1])) return &tree.leaves[i - 1];
    return nullptr;
}

std::vector<uint8_t*> DATREE_getTextBlocksUnder(const DATREE& tree, const TreeLeaf* leaf) {
    std::vector<uint8_t*> found;
    add_all_text_under(leaf ? *leaf : *tree.root, found);
    return found;
}

std::vector<uint8_t*> DATREE_getTextUnderFTable(const TreeLeaf& table) {
    std::vector<uint8_t*> found;
    if (!is_table(table)) return found;
    for (const TreeLeaf* cell = table.first_child; cell; cell = cell->next)
        if (entry_kind(cell->entry) == kBlockGround) add_all_text_under(*cell, found);
    return found;
}

const uint8_t* DATREE_getGrids(const DATREE& tree, const TreeLeaf& leaf) {
    const uint8_t* grid = grid_item_data(tree, leaf);
    return grid ? grid + 4 : nullptr;
}

TreeLeaf* DATREE_addBlock(DATREE& tree, TreeLeaf* parent, uint8_t* entry) {
    return new_leaf(tree, parent ? parent : tree.root, entry);
}

// Sizes everything first, so that -1 leaves the output untouched. The output must not overlap the
// record or added entries, because it is cleared before they are copied.
int DATREE_linearize(const DATREE& tree, uint8_t* output, uint32_t capacity) {
    // 64 bits keep the sum from wrapping before it is compared with the capacity.
    uint64_t size = kDaofHeaderSize + uint64_t{kDaofEntrySize} * tree.count;
    uint32_t cursor = static_cast<uint32_t>(size);
    for (const TreeLeaf* leaf = tree.root; leaf; leaf = next_leaf(leaf))
        if (const uint8_t* grid = is_table(*leaf) ? grid_item_data(tree, *leaf) : nullptr)
            size += kDaofItemSize + grid_size(grid);
    if (size > capacity) return -1;

    std::memset(output, 0, size);
    std::memcpy(output, tree.record, kDaofHeaderSize);
    put_u32(output, static_cast<uint32_t>(size));
    put_u16(output + 4, tree.count);
    uint8_t* entry = daof_entry(output, 0);
    uint32_t position = 0;
    for (const TreeLeaf* leaf = tree.root; leaf; leaf = next_leaf(leaf), entry += kDaofEntrySize) {
        std::memcpy(entry, leaf->entry, kDaofEntrySize);
        put_u16(entry, ++position);
        if (const int offset = child_count_offset(entry_kind(entry))) {
            uint32_t children = 0;
            for (const TreeLeaf* child = leaf->first_child; child; child = child->next)
                ++children;
            put_u16(entry + offset, children);
        }
        // Has to pick the same grids as the sizing loop, or the cursor would pass the checked
        // size.
        const uint8_t* grid = is_table(*leaf) ? grid_item_data(tree, *leaf) : nullptr;
        if (!grid) continue;
        put_u32(entry + 24, cursor);
        put_u32(output + cursor, kItemGrid);
        put_u32(output + cursor + 4, cursor + kDaofItemSize);
        // Copies the unpadded size; the cleared output supplies the zero bytes up to a multiple of
        // 4.
        std::memcpy(output + cursor + kDaofItemSize, grid, get_u32(grid));
        cursor += kDaofItemSize + grid_size(grid);
    }
    return 0;
}

}  // namespace nuv
