// The grid of a ruled table while it is analysed.
//
// The white areas of a table are its cell parts. Their sides propose the boundaries between rows
// and between columns (two BoundaryLists), which cut the table into grid rectangles (CellMatrix).
// Each stretch of a boundary beside one grid rectangle is a segment; its border word gathers what
// speaks for a ruled line there. Parts are then cut and merged until each rectangle belongs to one
// cell.
//
// Rows and columns share one body wherever they mirror each other: a BoundaryList knows its
// direction. Across is the direction in which its positions grow (y for rows, x for columns), along
// the one in which its boundaries run. Near and far are the sides of a rectangle across. Grid
// columns and rows are counted from 1: row r lies between the boundaries r - 1 and r.
#pragma once

#include <cstdint>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/nodes.h"
#include "layout/nodes/settings.h"
#include "layout/tables/slant.h"

namespace nuv::layout {

// ---- words and states

/// RectBlock::kind of a cell part during the analysis; 0: a part with contents.
enum PartState : uint16_t {
    kPartGround = 0x20,    // without contents of its own
    kPartSubArea = 0x100,  // made from one piece of a divided white area
    kPartDivided = 0x200,  // its white area was divided: its pieces stand in the grid instead
    kPartEmpty = 0x2000,   // made for a grid rectangle that no part covers
};

/// WhiteArea::flags.
enum WhiteFlag : uint16_t {
    kWhiteIrregular = 32,  // too far from a rectangle
    kWhiteDivided = 64,    // cut along thin rules into `pieces`
};

/// WhiteArea::edges.
enum TableEdge : uint8_t { kEdgeLeft = 1, kEdgeTop = 2, kEdgeRight = 4, kEdgeBottom = 8 };
inline constexpr uint8_t kAllEdges = 15;

/// Bits of TableFormContext::mode. All are set in the table modes, none otherwise.
enum FormMode : uint32_t {
    kModeNearLines = 1,     // gaps may be wider, and one of two near lines goes
    kModeShortDots = 2,     // short dotted pieces count, and fewer dots make a line
    kModeSinglePass = 4,    // lines are judged once, and less strictly
    kModeThinDivision = 8,  // white areas are divided also where they are small
    kModeStrictOutside = 16,
    kModeAll = 31,
};

/// LineGap::kind of a dotted line in the table's gaps: this bit, and 1 for a vertical one.
inline constexpr uint8_t kDottedLine = 0x80;
inline bool is_dotted_line(const LineGap* gap, bool vertical) {
    return (gap->kind & kDottedLine) != 0 && ((gap->kind & 3) == 1) == vertical;
}

/// A border word: what is known of one segment.
enum BorderBit : uint16_t {
    kInkLevel = 3,        // 0 to 3: how much of the length the line's peak covers
    kInkFilled = 4,       // a long run with ink along most of it
    kInkSolid = 8,        // ink along nearly all of the run
    kInkAligned = 0x10,   // both edges of the ink lie together at the boundary
    kPartEdge = 0x20,     // a side of a cell part inside the table
    kDotted = 0x40,       // a dotted line covers the segment
    kCrossed = 0x80,      // ink of another block lies beside it
    kDotMatch = 0x100,    // the ink matches a dotted line
    kOuter = 0x200,       // the first ruling seen from the table's outline
    kOutside = 0x400,     // between the outline and that ruling
    kShortRun = 0x800,    // the run examined is shorter than the short limit
    kInkOffset = 0x1000,  // the ink lies off the boundary
    kInFrame = 0x2000,    // inside a frame or table within a part
};
/// The class of a segment: the two highest bits of its border word.
enum BorderClass : uint16_t {
    kUnexamined = 0,
    kExamined = 0x4000,
    kNoLine = 0x8000,
    kRuled = 0xC000,
    kClassMask = 0xC000,
};
inline bool is_ruled(uint16_t word) {
    return (word & kClassMask) == kRuled;
}
inline bool is_no_line(uint16_t word) {
    return (word & kClassMask) == kNoLine;
}
inline void set_class(uint16_t& word, BorderClass c) {
    word = static_cast<uint16_t>((word & ~kClassMask) | c);
}

// ---- records

/// The boundaries between the columns (vertical lines, x positions) or between the rows (horizontal
/// lines, y positions) of a table.
struct BoundaryList {
    bool columns;
    int count, capacity;
    int16_t* pos;  // strictly ascending
    // While the list is formed: for each boundary the parts that end just before it, chained
    // through `prev`, and those that begin just after it, chained through `next`.
    RectBlock **before, **after;
    uint16_t* gap_width;  // the usual white between the parts on both sides; 0: unknown
    int skew;             // how far a boundary moves across for each 10000 pixels along it
    int short_limit;      // shorter runs of segments say little
    int tolerance;        // boundaries closer than this are one
    uint32_t mode;        // FormMode
    uint16_t filter[20];  // weight of ink by its distance from the boundary, in eighths
    Slant slant;          // positions are those that a turned table has upright

    int last() const { return count - 1; }
    /// From the first boundary to the last, both included.
    int extent() const { return pos[count - 1] - pos[0] + 1; }

    // Rectangles, of blocks and of white areas alike.
    const Axis& across() const { return columns ? kColumns : kRows; }
    const Axis& along() const { return columns ? kRows : kColumns; }
    int near(const Rect& r) const { return slant.upright(r).*across().first; }
    int far(const Rect& r) const { return slant.upright(r).*across().last; }
    /// Where a boundary lies on the page map, at a point along it.
    int on_map(int boundary, int at) const {
        return pos[boundary] + (columns ? slant.shift(at) : slant.fall(at));
    }
    int16_t start(const Rect& r) const { return r.*along().first; }
    int16_t end(const Rect& r) const { return r.*along().last; }

    // The grid columns (or rows) of a part, and those that its contents span.
    int16_t& first_cell(WhiteArea& w) const { return columns ? w.saved_x0 : w.saved_y0; }
    int16_t& last_cell(WhiteArea& w) const { return columns ? w.saved_x1 : w.saved_y1; }
    int16_t first_cell(const WhiteArea& w) const { return columns ? w.saved_x0 : w.saved_y0; }
    int16_t last_cell(const WhiteArea& w) const { return columns ? w.saved_x1 : w.saved_y1; }
    int16_t& first_content(RectBlock& b) const { return columns ? b.content_col0 : b.content_row0; }
    int16_t& last_content(RectBlock& b) const { return columns ? b.content_col1 : b.content_row1; }

    TableEdge near_edge() const { return columns ? kEdgeLeft : kEdgeTop; }
    TableEdge far_edge() const { return columns ? kEdgeRight : kEdgeBottom; }

    // Sizes across.
    int point() const { return columns ? settings.HSPOINTI : settings.VSPOINTI; }
    int font05() const { return columns ? settings.HSFONT05 : settings.VSFONT05; }
};

/// One grid rectangle; row 0 and column 0 hold the table's top and left edges alone.
struct GridElement {
    RectBlock* parts;  // a node of the chain with all parts that cover the rectangle
    uint16_t vbd;      // the segment at its right side
    uint16_t hbd;      // the segment at its bottom
};

struct CellMatrix {
    GridElement* elems;
    int ncols, nrows, stride;

    GridElement& at(int row, int col) const { return elems[row * stride + col]; }
    uint16_t& vbd(int row, int boundary) const { return at(row, boundary).vbd; }
    uint16_t& hbd(int boundary, int col) const { return at(boundary, col).hbd; }
    /// Segment t (from 1) of boundary idx of a list.
    uint16_t& border(const BoundaryList& lines, int idx, int t) const {
        return lines.columns ? vbd(t, idx) : hbd(idx, t);
    }
    /// The rectangle in interval i of a list, at segment t along it.
    GridElement& cell(const BoundaryList& lines, int i, int t) const {
        return lines.columns ? at(t, i) : at(i, t);
    }
};

/// One table's analysis. From init_cpform on the links of the table's children serve as chains of
/// parts, so that its list of children is none until mat_finalize rebuilds it.
struct TableFormContext {
    RectBlock** parts;  // each with a single white area
    int part_count;
    BoundaryList rows, cols;
    uint8_t** map;
    CellMatrix matrix;
    RectBlock *table, *parent;
    RectBlock* side;  // parts without a place in the grid; the cells get their contents
    uint32_t mode;    // FormMode

    /// The list whose boundaries cross those of the given one.
    const BoundaryList& crossing(const BoundaryList& list) const {
        return list.columns ? rows : cols;
    }
};

// ---- boundaries

void rl_init(BoundaryList& list, bool columns, uint32_t mode);
/// From `start` on upwards, or with a negative one from -start down: the first boundary at the
/// position (1) or beyond it (0); -1 when there is none, and *index lies just outside the list.
int rl_search(const BoundaryList& list, int start, int position, int* index);
/// The first boundary at or after the position, or `count`.
inline int boundary_from(const BoundaryList& list, int position) {
    int index;
    rl_search(list, 0, position, &index);
    return index;
}
/// The last boundary at or before the position, or -1. The list has more than one.
inline int boundary_up_to(const BoundaryList& list, int position) {
    int index;
    rl_search(list, 1 - list.count, position, &index);
    return index;
}
/// Sets the grid columns (or rows) that the block's rectangle spans, kept inside the part's own
/// range; `part` may be null.
void rl_set_bi(const BoundaryList& list, RectBlock* block, const RectBlock* part);
/// Fills the weights, from the skew and the extent of the crossing list.
void rl_mkfilter(BoundaryList& list, const BoundaryList& crossing);
/// Forms the boundaries from the parts, and gives each part its range of cells and of contents.
/// 1, or -1 when the table has no grid.
int rl_form(BoundaryList& list, RectBlock* table, RectBlock** parts, int n);

// ---- parts

/// What the operations that add a child take for its list: 1 for a text, this for others.
inline constexpr int kNonText = 0x80FE;

RectBlock* cell_make();
RectBlock* cell_make_s(int x0, int y0, int x1, int y1);
void cell_set_ci(RectBlock* part, int col0, int row0, int col1, int row1);
void cell_set_bi(RectBlock* part, int col0, int row0, int col1, int row1);
/// A part without text becomes a ground as large as its white area.
void cell_chk_empty(RectBlock* part);
/// Adds a block to the part's children, sorted by y0 and x0. A ground stops being one.
void cell_append_cc(int kind, RectBlock* block, RectBlock* part);
/// The part's white area without 3 pixels on each side. May be empty or crossed over.
Rect set_inside(const RectBlock* part);
/// Adds the block when its ink reaches into `inside`.
void cell_append_cc_inside(int kind, RectBlock* block, RectBlock* part, const Rect& inside);
/// Adds the pieces of the block's ink that lie in the part's white area and reach into `inside`.
void cell_clip_cc_inside(int kind, RectBlock* block, RectBlock* part, const Rect& inside);
/// Cuts the part at boundary idx of the list. Answers the new part behind it, which follows it in
/// its chain.
RectBlock* cell_division(const BoundaryList& list, RectBlock* part, int idx);

// ---- the matrix: chains of parts

/// Appends the part with its whole chain to the element's, unless it stands there already.
void clist_append(RectBlock*& list, RectBlock* part);
/// Moves the pointer to the head of its chain.
RectBlock* clist_rewind(RectBlock*& list);
/// Looks in a chain for a part that covers the grid rectangle (row, col) and begins in that row
/// (left, right) or in that column (upper, lower). 1: that side of it is the rectangle's; 2: it
/// reaches on; 0: there is none, and *part stays as it was (clist_tupper clears it).
int clist_tleft(RectBlock* chain, int col, int row, RectBlock** part);
int clist_tright(RectBlock* chain, int col, int row, RectBlock** part);
int clist_tupper(RectBlock* chain, int col, int row, RectBlock** part);
int clist_tlower(RectBlock* chain, int col, int row, RectBlock** part);
/// The first part of the whole chain that covers the rectangle, or null.
RectBlock* cblk_match(RectBlock* chain, int col, int row);
void mat_append(const CellMatrix& matrix, RectBlock* part);
/// Empties all elements of the part's range.
void mat_remove(const CellMatrix& matrix, const RectBlock* part);
/// Takes the part out of its chain, and the whole chain out of the grid. Answers the rest of it.
RectBlock* mat_hold(const CellMatrix& matrix, RectBlock* part);
/// Puts the parts of a chain back, each where its range lies now.
void mat_release(const CellMatrix& matrix, RectBlock* chain);

/// Whether the part begins in this grid rectangle.
inline bool starts_at(const RectBlock* part, int row, int col) {
    return part != nullptr && part->white_head->saved_x0 == col &&
           part->white_head->saved_y0 == row;
}

// ---- the steps of the analysis, in their order

/// Puts the dotted lines of the table among its gaps.
void b5_dotlines(RectBlock* table, uint32_t mode);
/// Divides white areas along thin rules.
void b5_div_white(RectBlock* table, uint8_t** map, uint32_t mode);
/// Builds the grid and puts the parts in.
void mat_start(TableFormContext& form);
/// The usual white across each boundary.
void mat_setlinew(TableFormContext& form);
/// Marks the segments inside the frames and tables that the part holds.
void mbd_onfrmchild(TableFormContext& form, const RectBlock* part);
/// Marks the segments beside which other blocks have ink.
void mat_otherblks(TableFormContext& form);
/// Whether the block counts as lying on the table. Rules don't, nor small blocks; the strict form
/// looks at the size alone.
bool overlapped_blk(const RectBlock* table, const RectBlock* block, bool strict);
/// Decides for every segment whether it is ruled.
void mat_setbd(TableFormContext& form);
/// Sets the white areas of the parts to the insides of their grid ranges.
void mat_fixcord(TableFormContext& form);
/// Cuts parts along ruled boundaries.
void mat_celldiv1(TableFormContext& form);
/// A chain of more than one part, or null.
RectBlock* mat_finddup(const TableFormContext& form);
/// Leaves one part of the chain to each grid rectangle.
void mat_flatten(TableFormContext& form, RectBlock* chain);
/// Fills the rectangles that no part covers.
void mat_addempty(TableFormContext& form);
/// Gives each cell its ruled sides.
void mat_bd2cbd(TableFormContext& form);
/// Merges neighbours without ruling between them; answers how many.
int mat_combine(TableFormContext& form);
/// Shares the contents of the side parts out.
void mat_distblks(TableFormContext& form);
/// The table's texts as they were before the analysis.
class KeptTexts {
  public:
    explicit KeptTexts(const RectBlock* table);
    /// Gives those that are in no cell any more to the one where they lie.
    void return_lost(const TableFormContext& form);

  private:
    int count_;
    Scratch<RectBlock*> texts_;
};
/// Makes the cells the table's children, and gives it its grid.
void mat_finalize(TableFormContext& form);

/// Called after the steps that change a table's boundaries, borders or parts, for developers who
/// ask why a table got its grid. Null: nobody watches.
using GridObserver = void (*)(const char* step, const TableFormContext& form);
extern GridObserver grid_observer;

// ---- evidence

/// What the map shows of a line at the segments from..to of boundary idx: a border word without a
/// class, 0 when there is none. `dotted` of the segments are covered by dotted lines.
uint16_t pimg_exist_sep2(const TableFormContext& form, const BoundaryList& lines, int idx, int from,
                         int to, int dotted);
/// Classifies the segments of boundary idx.
void ebd_onrl(const TableFormContext& form, const BoundaryList& lines, int idx);
/// Closes the short gaps of a boundary that is ruled nearly all along.
void ebd_onrl2(const TableFormContext& form, const BoundaryList& lines, int idx);
/// Whether the block has ink in the rectangle.
bool tb_pair_ex(const RectBlock* block, int x0, int y0, int x1, int y1);

}  // namespace nuv::layout
