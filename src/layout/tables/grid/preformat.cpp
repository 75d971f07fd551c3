// Table structure analysis: from the white areas of a ruled table to rows, columns and cells.
//
// Each child of the table is a candidate for a cell, with a white area of its own. Their sides
// propose the boundaries of a grid, the map tells which segments of them are ruled, and the
// candidates are cut and merged to fit. A table without a proper grid stays a frame with its
// candidates for cells.
#include "layout/nodes/arena.h"
#include "layout/nodes/lists.h"
#include "layout/tables/grid/grid.h"
#include "layout/tables/tables.h"

namespace nuv::layout {

// Turns each table under a block into a grid of cells, working from outer tables to those nested
// in their cells. table_preformat saves the children and their texts, enters the children as
// parts, forms row and column boundaries from them and fits the parts to the grid. All steps share
// one TableFormContext, which carries the parts, the boundaries and the matrix. If no usable grid
// comes out, the saved children are linked back and the table becomes a frame.
GridObserver grid_observer = nullptr;

namespace {

void note_grid(const char* step, const TableFormContext& form) {
    if (grid_observer != nullptr) grid_observer(step, form);
}

/// The children of a table, whose links serve the analysis, for a table that is given up.
class ChildrenKept {
  public:
    // Must be built while the table's list is whole, since enter_candidate cuts the links of the
    // children it takes.
    explicit ChildrenKept(RectBlock* table)
        : table_(table), count_(count_block(table->nt_head)), children_(count_) {
        int n = 0;
        for (RectBlock* c = table->nt_head; c != nullptr; c = c->next)
            children_[n++] = c;
    }
    int count() const { return count_; }
    RectBlock* operator[](int i) { return children_[i]; }
    void put_back() { relink(table_->nontexts(), children_.get(), count_); }

  private:
    // The order of the fields matters: count_ is worked out from the table and then gives
    // children_ its size.
    RectBlock* table_;
    int count_;
    Scratch<RectBlock*> children_;
};

// ---- the parts

int pieces_of(const WhiteArea* white) {
    return white->flags & kWhiteDivided ? count_white(white->pieces) : 1;
}

// The serial is the part's index in form.parts. There is no check for room, so init_cpform has to
// count the places beforehand.
void add_part(TableFormContext& form, RectBlock* part) {
    part->white_head->border = 0;
    part->serial = static_cast<uint16_t>(form.part_count);
    form.parts[form.part_count++] = part;
}

// Each piece becomes a new part with a white area of its own; the edges found for the piece go
// along.
void add_pieces(TableFormContext& form, const WhiteArea* white) {
    for (const WhiteArea* piece = white->pieces; piece != nullptr; piece = piece->next) {
        RectBlock* part = cell_make_s(piece->x0, piece->y0, piece->x1, piece->y1);
        part->kind = kPartSubArea | kPartGround;
        part->white_head->edges = piece->edges;
        add_part(form, part);
    }
}

void enter_candidate(TableFormContext& form, RectBlock* child) {
    WhiteArea* white = child->white_head;
    child->prev = child->next = nullptr;
    // A white area whose opposite sides coincide encloses nothing: the child is set aside and
    // never becomes a part.
    if (white->x0 == white->x1 || white->y0 == white->y1) {
        clist_append(form.side, child);
        return;
    }
    const bool ground = child->kind == kGround, irregular = (white->flags & kWhiteIrregular) != 0;
    if (ground)
        child->kind = kPartGround;
    else if (!irregular)
        child->kind = 0;
    // With all edges marked, none of its sides is taken for a boundary inside the table.
    if (irregular || white->saved_x1 == kNoWhiteOfTable) white->edges = kAllEdges;
    // Irregular wins over divided: such a child stays one part. Otherwise its pieces stand for it
    // in the grid, and the child itself waits in form.side.
    if (!irregular && (white->flags & kWhiteDivided)) {
        child->kind |= kPartDivided;
        add_pieces(form, white);
        clist_append(form.side, child);
        return;
    }
    add_part(form, child);
}

/// Sides on the table's outline are no boundaries inside it.
void mark_edges(const RectBlock* table, WhiteArea* white) {
    if (white->x0 <= table->x0) white->edges |= kEdgeLeft;
    if (white->y0 <= table->y0) white->edges |= kEdgeTop;
    if (table->x1 <= white->x1) white->edges |= kEdgeRight;
    if (table->y1 <= white->y1) white->edges |= kEdgeBottom;
    // Divided children can still bring pieces without width or height; their coinciding sides are
    // marked as edges too.
    if (white->x0 == white->x1) white->edges |= kEdgeLeft | kEdgeRight;
    if (white->y0 == white->y1) white->edges |= kEdgeTop | kEdgeBottom;
}

// Counts first, because the array doesn't grow. A child with 4 pieces, a plain one and one without
// a white area ask for 5 places. The count is an upper limit, as children set aside need none.
void init_cpform(TableFormContext& form, ChildrenKept& children) {
    int most = 0;
    for (int i = 0; i < children.count(); i++)
        if (children[i]->white_head != nullptr) most += pieces_of(children[i]->white_head);
    form.parts = bm_new<RectBlock*>(most);
    for (int i = 0; i < children.count(); i++)
        if (children[i]->white_head != nullptr) enter_candidate(form, children[i]);
    // Runs over the parts and not the children, so that the pieces of divided children are marked
    // as well.
    for (int i = 0; i < form.part_count; i++)
        mark_edges(form.table, form.parts[i]->white_head);
}

// ---- the analysis

Slant slant_of(const TableFormContext& form) {
    Scratch<Rect> cells(form.part_count, false);
    for (int i = 0; i < form.part_count; i++)
        cells[i] = *form.parts[i]->white_head;
    return find_slant(*form.table, cells.get(), form.part_count);
}

bool form_grid(TableFormContext& form) {
    constexpr int kMostBoundaries = 127, kMostTogether = 128;
    const Slant slant = slant_of(form);
    for (BoundaryList* list : {&form.rows, &form.cols}) {
        rl_init(*list, list == &form.cols, form.mode);
        list->slant = slant;
        if (rl_form(*list, form.table, form.parts, form.part_count) < 0) return false;
    }
    // The limits are on boundaries, not on rows or columns: 100 and 28 pass, 100 and 29 are too
    // many together.
    return form.cols.count <= kMostBoundaries && form.rows.count <= kMostBoundaries &&
           form.cols.count + form.rows.count <= kMostTogether;
}

void fit_parts(TableFormContext& form, KeptTexts& texts) {
    mat_start(form);
    mat_setbd(form);
    note_grid("mat_setbd: which borders are ruled", form);
    mat_fixcord(form);
    mat_celldiv1(form);
    note_grid("mat_celldiv1: parts cut along ruled boundaries", form);
    // Ends when no place holds several parts, so each call of mat_flatten has to resolve the chain
    // it is given.
    while (RectBlock* chain = mat_finddup(form))
        mat_flatten(form, chain);
    mat_addempty(form);
    note_grid("mat_flatten, mat_addempty: one part in each place", form);
    mat_bd2cbd(form);
    // Repeated until a round merges nothing, since one merge can make the next possible.
    while (mat_combine(form) > 0) {
    }
    note_grid("mat_combine: parts without ruling between them are one cell", form);
    mat_fixcord(form);
    mat_distblks(form);
    // Compares the saved texts with those the cells hold now, so merging and sharing out come
    // first.
    texts.return_lost(form);
    mat_finalize(form);
}

void table_preformat(RectBlock* table, RectBlock* parent, uint8_t** map) {
    const uint32_t mode = spec_mode(Stage::kFineGrids) ? uint32_t{kModeAll} : 0;
    b5_dotlines(table, mode);
    b5_div_white(table, map, mode);

    // Both copies are taken after the white areas are divided and before init_cpform, because
    // KeptTexts also walks the children by their links.
    ChildrenKept children(table);
    KeptTexts texts(table);
    TableFormContext form{};
    form.map = map;
    form.table = table;
    form.parent = parent;
    form.mode = mode;
    init_cpform(form, children);
    if (form_grid(form)) {
        note_grid("rl_form: boundaries from the sides of the parts", form);
        fit_parts(form, texts);
    } else {
        note_grid("no proper boundaries: the table becomes a frame", form);
        // The links were cut in init_cpform, so the list must be whole again before the table is
        // made a frame.
        children.put_back();
        table_to_frame(table);
    }
}

}  // namespace

void b5_table_preformat(RectBlock* block, uint8_t** map) {
    for (RectBlock* child = block->nt_head; child != nullptr; child = child->next) {
        switch (child->kind) {
            case kTable:
                table_preformat(child, block, map);
                // The list is read anew here: it holds the cells of the grid, or the old children
                // if the table was given up. Either may contain further tables.
                for (RectBlock* cell = child->nt_head; cell != nullptr; cell = cell->next)
                    b5_table_preformat(cell, map);
                break;
            case kGround:
            case kPicture:
            case kFrame:
            case kHalftone:
                b5_table_preformat(child, map);
                break;
        }
    }
}

}  // namespace nuv::layout
