// The logical tree of a page, from which the reading order is read off.
//
// A leaf stands for a record, or it is a class node that the builders put above others: articles
// hold columns, columns hold column groups, these hold paragraphs. Every node keeps its ordered
// children apart from the text that no builder has placed yet and from the pictures and rules.
//
// Builders and sorters work on tables of copies. A copy names the leaf it was made from, and
// results go to that one.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "common/image.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/order/records.h"

namespace nuv::layout {

enum class LeafClass : uint16_t {
    kTitle = 81,
    kPage = 210,
    kArticleArea = 211,  // a region between long rules
    kArticle = 212,
    kColumn = 213,         // column groups side by side
    kColumnGroup = 214,    // paragraphs one after the other in one column
    kParagraph = 215,      // a lone text leaf
    kLineParagraph = 216,  // pieces that stand on one text line
    kLinePiece = 217,
    kNumberArea = 231,  // the branch of the page numbers, level by level
    kNumberArticle = 232,
    kNumberColumn = 233,
    kNumberColumnGroup = 234,
    kNumberGroup = 236,
    kPageNumber = 237,
    kTableArea = 241,  // below a table; the node that holds its text
    kTable = 242,      // the table, or the article over its text
    kTableColumn = 243,
    kTableColumnGroup = 244,
    kTableText = 245,
    kFrameArea = 251,  // the same below a frame of simple layout
    kSimpleFrame = 252,
    kFrameColumn = 253,
    kFrameColumnGroup = 254,
    kFrameText = 255,
    kFrame = 262,           // among articles
    kFrameParagraph = 265,  // reads as part of the text
    kPicture = 272,
    kHalftone = 282,
    kTitleArticle = 292,  // a title column with the body column it heads
    kTitleColumn = 293,
    kSmallTitle = 295,
    kInTextTitleArticle = 302,
    kInTextTitleColumn = 303,
    kInTextTitle = 305,
    kBodyColumn = 313,
    kVirtualRule = 435,
    kUnset = 32100,
};

/// The level a class belongs to. Children of one node share theirs.
enum class Level { kNone, kArticle, kColumn, kColumnGroup, kParagraph, kSentence };
Level level_of(LeafClass leaf_class);

// Values of `weight` and `local_order` while builders and sorters pick leaves.
inline constexpr int16_t kFree = -32000;
inline constexpr int16_t kTaken = 32000;
inline constexpr int16_t kPlaced = 32001;  // or hidden from the current scan
inline constexpr int16_t kNotSet = 32100;

struct Leaf : Node<Leaf> {
    Leaf() : Node{} {}

    Leaf* parent = nullptr;
    OrderRecord* record = nullptr;  // null for class nodes and virtual rules
    Leaf* source = nullptr;         // of a copy: the leaf itself
    Leaf *head = nullptr, *tail = nullptr;
    Leaf *text_head = nullptr, *text_tail = nullptr;
    Leaf *nt_head = nullptr, *nt_tail = nullptr;
    RecordKind kind = RecordKind::kNone;
    LeafClass leaf_class = LeafClass::kUnset;
    uint16_t order = 0;  // place in the reading order
    int16_t local_order = kNotSet;
    int16_t direction = kNotSet;
    int16_t size_value = 10;  // character size in pixels
    int16_t weight = kNotSet;
    uint16_t line_count = kNotSet;
    bool indented = false;   // the first line starts late
    bool cut_short = false;  // the last line ends early

    List<Leaf> children() { return {head, tail}; }
    List<Leaf> texts() { return {text_head, text_tail}; }
    List<Leaf> nontexts() { return {nt_head, nt_tail}; }
};
static_assert(sizeof(Leaf) <= 2 * 76, "the arena holds twice the memory that 76 bytes a leaf take");

/// A table in scratch memory for the current scope, with room for every record of the page.
template <class T>
class WorkTable {
  public:
    explicit WorkTable(int room) : entries_(room, false), room_(room) {}
    WorkTable();

    T& add(const T& entry) {
        if (full()) nrerror(kArenaFull);
        return entries_.get()[size_++] = entry;
    }
    /// Drops all entries from `size` on.
    void cut(int size) { size_ = std::min(size_, size); }
    bool full() const { return size_ == room_; }
    int size() const { return size_; }
    T& operator[](int i) { return entries_.get()[i]; }
    T* begin() { return entries_.get(); }
    T* end() { return begin() + size_; }
    operator std::span<T>() { return {begin(), end()}; }

  private:
    Scratch<T> entries_;
    int room_, size_ = 0;
};

/// What one run works on. It is current as long as it lives.
class OrderRun {
  public:
    OrderRun(const OcrImage& image, const AreaRect& area, std::span<OrderRecord> records);
    ~OrderRun();
    OrderRun(const OrderRun&) = delete;
    OrderRun& operator=(const OrderRun&) = delete;

    /// Entries that a table needs for the page's records.
    int table_room() const;
    Leaf* new_leaf();
    /// Gives all leaves back to the arena; they must be the latest long-lived memory taken. When an
    /// analysis is given up, they go with the arena.
    void free_leaves();

    const OcrImage image;
    const AreaRect area;
    const std::span<OrderRecord> records;  // the page first
    Leaf* root = nullptr;
    WorkTable<Leaf> rules;     // those of the page; virtual rules join while there is room
    WorkTable<Leaf> nontexts;  // frames, pictures, tables

  private:
    Leaf* newest_leaf_ = nullptr;
    int leaf_count_ = 0;
};
extern OrderRun* order_run;

template <class T>
WorkTable<T>::WorkTable() : WorkTable(order_run->table_room()) {}

// ---- copies

void ocrSai2RoCopy(OrderRecord& record, Leaf& leaf);
/// What the leaf is, without its links, its orders and its weight.
Leaf copy_of(Leaf& leaf);
/// Everything, down to the links to its children.
Leaf whole_copy_of(Leaf& leaf);

// ---- changes to the tree

/// A new leaf at the end of the node's children.
Leaf* ocrJoinTree(Leaf* node);
/// Takes a leaf out of whichever list of its parent it stands in.
void ocrDeleteLeaf(Leaf* leaf);
/// Moves a leaf to the end of the node's children.
void ocrMoveLeaf(Leaf* node, Leaf* leaf);
/// Puts a new class node at the end of the parent's children, over the leaves that the table's
/// entries were copied from. No entries: no node.
void ocrAddLeaf(Leaf* parent, std::span<Leaf> table, LeafClass leaf_class);
/// Puts a new class node over the node's last child, if it has one.
void ocrAddClassLeaf(Leaf* node, LeafClass leaf_class);

}  // namespace nuv::layout
