// The records of the layout engine.
//
// A page is first a tree of blocks (connected components and the containers made from them), then a
// tree of sections (text with its lines, titles, pictures, rules, tables). All records live in the
// layout arena, zero-filled at birth, and are never freed one by one.
//
// Coordinates are pixels of the reduced page map until the finished tree is converted to page
// pixels. Every rectangle is inclusive on all four sides.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nuv::layout {

struct Rect {
    int16_t x0, x1, y0, y1;
};
/// A rectangle with its size kept beside it.
struct ErectRect : Rect {
    int16_t width, height;

    void set_size() {
        width = static_cast<int16_t>(x1 - x0 + 1);
        height = static_cast<int16_t>(y1 - y0 + 1);
    }
};

/// What every node begins with: its neighbours in the one list it stands in, and its rectangle.
template <class T>
struct Node : ErectRect {
    T *prev, *next;
};

/// The head and tail words of a list, wherever they stand.
template <class T>
struct List {
    T *&head, *&tail;
};

// ---- outlines

/// An inclusive range of columns (or of rows, in a column profile). Some stages borrow bit 15 of
/// the start as a mark and clear it again before they return.
struct RunPair {
    int16_t start, end;
};
/// One row of an outline: `count` ascending runs with at least one white column between them.
struct RowRecord {
    uint16_t count;
    uint16_t capacity;

    RunPair* pairs() { return reinterpret_cast<RunPair*>(this + 1); }
    const RunPair* pairs() const { return reinterpret_cast<const RunPair*>(this + 1); }
    static constexpr uint32_t bytes(int count) {
        return static_cast<uint32_t>(sizeof(RowRecord) +
                                     sizeof(RunPair) * static_cast<size_t>(count));
    }
};
/// A row record for each row of the block, the first for its y0.
using RowRuns = RowRecord*;

// ---- block kinds and flags (values, not bit numbers)

enum Kind : uint16_t {
    kText = 1,
    kPicture = 2,
    kHalftone = 4,
    kTable = 8,
    kHorizontalRule = 16,
    kVerticalRule = 32,
    kFrame = 64,
    kTitleBit = 128,
    kTitle = 129,             // sections only
    kNoise = 0x802,           // sections only: text judged to be noise
    kGround = 0x1000,         // ground region, or an empty table cell
    kCandidate = 0x4003,      // sections only: a lone unclassified component
    kMaterialBefore = 0x100,  // of a rule with something above it (left of a vertical one)
    kMaterialAfter = 0x200,   // below, right
    kNoiseBit = 0x800,
    kSlantedBit = 0x2000,
    kCandidateBit = 0x4000,
    kSlantedWide = 0x2010,
    kSlantedTall = 0x2020,
    kUndetermined = 0x8000,
};

enum BlockFlag : uint16_t {
    kContainer = 1,    // it has children
    kMovedInside = 2,  // moved into a container
    kOwnCopy = 4,      // a container's copy of itself, its first text child
    kOutlineStored = 8,
    kMerged = 16,  // its text children are blocks it absorbed (or a grey picture), see kTinyParts
    kStrokePicture = 32,  // drawn with a few strokes
    kTinyParts = 64,      // halftone of tiny parts, dotted piece or rule group
    kBrokenTable = 128,
    kStreamTableMade = 0x400,
    kStreamTableSource = 0x800,
    kCircle = 0x1000,  // a record of a circle, without a rectangle
    kFrameInTable = 0x2000,
    // With groups of background, where no circles are looked for:
    kColourFrame = 0x1000,   // a frame, or a table, that stands for a group
    kGroupPicture = 0x2000,  // a picture that does
    kWhiteFrame = 0x4000,    // a colour frame of a white group
    kBorderStripe = 0x8000,  // a rule cut off a picture's border
};

enum SectionFlag : uint8_t {
    kFrameTable = 1,  // the whole byte; also a frame-table cell, or a caption seed on text
    kWithinPicture = 2,
    kNearPicture = 4,
    kCaption = 8,
    kCaptionBefore = 16,
    kStrokeSection = 32,
    kNoiseLike = 64,
    kDummyGroup = 0x80,
};

enum SectionTag : uint8_t {
    kLarge = 1,  // large or of several lines
    kSmall = 2,
    kPoorText = 4,     // judged not text-like
    kLargeNearby = 8,  // good large text lies close
    kLoneBlock = 16,   // picture made from one undetermined block
    kNothingOnIt = 32,
    kUnderTest = 64,
};

enum Direction : uint8_t { kHorizontal = 0, kVertical = 1, kUndecided = 2 };

// ---- nodes

struct RectBlock;
struct SectionBlock;
struct TextLine;
struct WhiteArea;
struct SectionProfile;  // outline of a section per row or column

/// A separator inside a block: 0 horizontal, 1 vertical; table analysis adds kinds of its own.
struct LineGap : Rect {
    LineGap* next;
    uint8_t kind;
};

/// An isolated black pixel of the reduced map.
struct SingleDot {
    SingleDot* next;
    int16_t x, y;
};

/// Index of a container's children by bands of 50 rows: per band the first child that begins in it.
struct BlockTable {
    RectBlock** text_band;
    RectBlock** nt_band;
    uint8_t text_bands, nt_bands;
    int16_t text_origin, nt_origin;  // the row band 0 begins at
};

/// A block: a connected component, a container, a part of a table cell, a ground region.
struct RectBlock : Node<RectBlock> {
    RowRuns* runs;
    RowRecord* col_runs;  // per column the first and last covered row; see max_vertical
    BlockTable* table;
    RectBlock *text_head, *text_tail;
    RectBlock *nt_head, *nt_tail;
    WhiteArea *white_head, *white_tail;
    LineGap *gap_head, *gap_tail;
    uint16_t *col_bounds, *row_bounds;  // of a table: col_count + 1 and row_count + 1 boundaries
    uint32_t pixels;
    uint16_t serial;
    uint16_t flags;
    int16_t trace_x, trace_y;  // where tracing began; after conversion the reduced width and height
    uint16_t text_count;
    int32_t white_count;
    uint16_t ground_no;  // serial of the parent's white area that holds the block; 0: none
    uint16_t kind;
    int16_t max_vrun, max_hrun;  // longest column and row extent; 0: not computed
    uint16_t y_order, nt_state;  // scratch words of the stages
    int16_t text_h10;
    uint16_t text_w10;
    uint16_t black_run10, white_run10;
    uint8_t density, box_density;  // percent black inside the outline, and in the rectangle
    uint16_t col_count, row_count;
    // Of a part of a table: the grid columns and rows that its contents span, counted from 1.
    int16_t content_col0, content_col1, content_row0, content_row1;
    int16_t dot_class, dot_lone;  // scratch words of the search for dotted rules
    int16_t circle_x, circle_y, circle_r, circle_score;  // of a circle, in page pixels

    List<RectBlock> texts() { return {text_head, text_tail}; }
    List<RectBlock> nontexts() { return {nt_head, nt_tail}; }
    List<WhiteArea> whites() { return {white_head, white_tail}; }
};

/// A hole inside a block, the inside of a frame, a table cell.
struct WhiteArea : Node<WhiteArea> {
    RowRuns* runs;
    WhiteArea** parts;  // the areas combined into this one
    WhiteArea* pieces;  // of a cell: the rectangles that thin rules divide it into
    uint16_t serial;
    uint16_t flags;
    int16_t saved_x0, saved_x1, saved_y0, saved_y1;  // rectangle at creation, later grid indices
    uint16_t split_rows;                             // rows with more than one run
    uint16_t part_count;
    uint16_t part_room;  // entries that `parts` can take without growing; 0: just the count
    uint16_t border;     // four bits a side: left, top, right, bottom; non-zero is ruled
    uint8_t edges;       // sides on the table's outline, which border on no other cell: TableEdge
};

/// A white area in play while a table is sought.
struct WhiteStream {
    WhiteArea* white;
    WhiteStream *prev, *next;
    uint16_t state;  // 1 in play, 2 open for the next white area of its column or row
};

struct TextLine : Node<TextLine> {
    RectBlock *first_block, *last_block;  // chained through the blocks' own links
    SectionBlock* parent;
    uint16_t number;
    int16_t slant;  // how often a block lies higher than the one before it, less how often lower;
                    // in vertical writing, further right and further left

    List<RectBlock> blocks() { return {first_block, last_block}; }
};

/// A node of the section tree.
struct SectionBlock : Node<SectionBlock> {
    RectBlock *block_head, *block_tail;
    TextLine *line_head, *line_tail;
    SectionBlock *text_head, *text_tail;
    SectionBlock *nt_head, *nt_tail;
    SectionBlock* parent;
    SectionBlock* link;      // of a table: its first cell; of text in a table: its cell
    SectionBlock* attached;  // a record whose rectangle moves with the section
    uint16_t *col_bounds, *row_bounds;
    SectionProfile *row_profile, *col_profile;
    uint16_t cell_col0, cell_col1, cell_row0, cell_row1;
    uint16_t block_count, number;
    int16_t order;
    uint16_t line_count;
    int16_t col_count;
    int16_t skew;  // 1/100 degree, 30000: not measured; later the text property or border flags
    uint16_t kind;
    uint8_t sflags, tags, dir, overlap;
    uint8_t color[3], color_kind;  // from groups of background: a text's own, else the ground's

    List<RectBlock> blocks() { return {block_head, block_tail}; }
    List<TextLine> lines() { return {line_head, line_tail}; }
    List<SectionBlock> texts() { return {text_head, text_tail}; }
    List<SectionBlock> nontexts() { return {nt_head, nt_tail}; }
};

// The arena gets twice the work memory that a host grants, as records hold pointers. Larger records
// would leave no room for the densest pages that a grant is meant for.
static_assert(sizeof(RectBlock) <= 232);
static_assert(sizeof(SectionBlock) <= 240);
static_assert(std::is_trivial_v<RectBlock> && std::is_trivial_v<SectionBlock>);

}  // namespace nuv::layout
