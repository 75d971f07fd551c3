// Makes the white areas of a table cells: rectangles between two rules in each direction.
//
// A white area that thin rules cross is cut along them. Such a rule shows in the area's profile: a
// column with next to no white, beside columns full of it. Areas too far from a rectangle are only
// marked. What is cut hangs as pieces on the white area of the cell.
#include <algorithm>
#include <cstdlib>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/profile.h"
#include "layout/nodes/runs.h"
#include "layout/tables/grid/grid.h"
#include "layout/tables/slant.h"
#include "layout/tables/tables.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

/// A direction of cutting. Across is the direction that a cut shortens.
struct Way {
    Axis across, along;
    int Settings::*font;         // character size across
    int Settings::*along_font;   // and along the cut
    int Settings::*along_font2;  // twice that
    uint8_t near_edge, far_edge;
    bool columns;
};
constexpr Way kAtColumns{kColumns,           kRows,     &Settings::HSFONT, &Settings::VSFONT,
                         &Settings::VSFONT2, kEdgeLeft, kEdgeRight,        true};
constexpr Way kAtRows{
    kRows,       kColumns, &Settings::VSFONT, &Settings::HSFONT, &Settings::HSFONT2, kEdgeTop,
    kEdgeBottom, false};
const Way& crossing(const Way& way) {
    return way.columns ? kAtRows : kAtColumns;
}

void clear_edge(WhiteArea* white, int edge) {
    white->edges = static_cast<uint8_t>(white->edges & ~edge);
}

// ---- cutting one area

class Divider {
  public:
    Divider(const WhiteArea* white, uint8_t** map, bool small_too)
        : white_(white), map_(map), small_too_(small_too), outline_{} {
        static_cast<ErectRect&>(outline_) = *white;
        outline_.runs = white->runs;
        max_vertical(&outline_);
    }

    /// The chain of pieces, or null when no rule crosses the area.
    WhiteArea* divide() {
        WhiteArea* piece;
        const Way* way;
        {
            const WhiteProfile columns(*this, white_, kAtColumns), rows(*this, white_, kAtRows);
            int x = first_cut(white_, columns), y = first_cut(white_, rows);
            if (!small_too_) {
                if (white_->height < settings.VSFONT2 && columns.at(x) > 0) x = 0;
                if (white_->width < settings.HSFONT2 && rows.at(y) > 0) y = 0;
            }
            if (x == 0 && y == 0) return nullptr;
            const bool columns_first = y == 0 || (x != 0 && columns.at(x) < rows.at(y));
            way = columns_first ? &kAtColumns : &kAtRows;
            piece = copy(white_);
            piece->prev = piece->next = nullptr;
            cut_all(piece, columns_first ? columns : rows);
        }
        divide_pieces(piece, crossing(*way));
        return piece;
    }

  private:
    /// How many white pixels the area has on each column, or row.
    struct WhiteProfile : Profile {
        WhiteProfile(const Divider& divider, const WhiteArea* piece, const Way& way)
            : Profile(piece->*way.across.first, piece->*way.across.last), way(way) {
            for (int i = first(); i <= last(); i++)
                (*this)[i] = divider.white_pixels(piece, way, i);
        }
        const Way& way;
    };

    static WhiteArea* copy(const WhiteArea* white) {
        WhiteArea* piece = bm_new<WhiteArea>();
        *piece = *white;
        piece->pieces = nullptr;
        return piece;
    }

    /// How far the whole area reaches on a column or row.
    RunPair extent(bool column, int at) const {
        if (column) return outline_.col_runs->pairs()[at - outline_.x0];
        const RowRecord* row = row_at(&outline_, at);
        return row != nullptr ? row_hull(row) : RunPair{-1, -1};
    }

    /// Negative where the area's extent lies outside the piece.
    int white_pixels(const WhiteArea* piece, const Way& way, int at) const {
        const RunPair reach = extent(way.columns, at);
        const int first = std::max(reach.start, piece->*way.along.first);
        const int last = std::min(reach.end, piece->*way.along.last);
        return last - first + 1 -
               (way.columns ? count_black_in_column(map_, at, first, last)
                            : count_black_in_row(map_, at, first, last));
    }

    /// The first column (or row) that a thin rule covers; 0: none.
    int first_cut(const WhiteArea* piece, const WhiteProfile& counts) const {
        const Way& way = counts.way;
        const int length = way.along.length(*piece), font = settings.*way.font;
        int most = std::max(settings.*way.along_font / 2, length / 10);
        // In a low cell the stems of letters reach from rule to rule but for a few pixels.
        if (length < settings.*way.along_font2) most = 2;
        const int step = length * 8 / 10;
        const auto differs = [&](int a, int b) {
            return std::abs(counts.at(a) - counts.at(b)) > step;
        };
        for (int i = piece->*way.across.first + font; i <= piece->*way.across.last - font; i++)
            if (counts.at(i) < most &&
                (differs(i, i - 1) || differs(i, i - 2) || differs(i, i + 1) || differs(i, i + 2)))
                return i;
        return 0;
    }

    /// Cuts the piece wherever the profile shows a rule; answers the number of cuts.
    int cut_all(WhiteArea* piece, const WhiteProfile& counts) {
        int cuts = 0;
        while (const int at = first_cut(piece, counts)) {
            piece = cut(piece, counts.way, at);
            cuts++;
        }
        return cuts;
    }

    /// Answers the new piece, behind the rule.
    WhiteArea* cut(WhiteArea* piece, const Way& way, int at) {
        WhiteArea* behind = copy(piece);
        behind->prev = piece;
        if (piece->next != nullptr) piece->next->prev = behind;
        piece->next = behind;

        piece->*way.across.last = static_cast<int16_t>(at - 1);
        clear_edge(piece, way.far_edge);
        behind->*way.across.first = static_cast<int16_t>(at + 1);
        clear_edge(behind, way.near_edge);
        for (WhiteArea* p : {piece, behind}) {
            shrink(p, way);
            p->set_size();
        }
        return behind;
    }

    /// Fits the piece to the extent that the area has between its new sides.
    void shrink(WhiteArea* piece, const Way& way) const {
        const Way& other = crossing(way);
        int16_t &near = piece->*way.along.first, &far = piece->*way.along.last;
        int16_t first = far, last = near;
        for (int i = piece->*way.across.first; i <= piece->*way.across.last; i++) {
            const RunPair reach = extent(way.columns, i);
            first = std::min(first, reach.start);
            last = std::max(last, reach.end);
        }
        if (first - near > settings.*other.font) clear_edge(piece, other.near_edge);
        if (far - last > settings.*other.font) clear_edge(piece, other.far_edge);
        near = std::max(near, first);
        far = std::min(far, last);
    }

    /// Divides a chain, which grows meanwhile, from its last piece back to `first`.
    void divide_pieces(WhiteArea* first, const Way& way, const WhiteArea* end = nullptr) {
        WhiteArea* piece = first;
        while (piece->next != end)
            piece = piece->next;
        for (;; piece = piece->prev) {
            div_m(piece, way);
            if (piece == first) return;
        }
    }

    void div_m(WhiteArea* piece, const Way& way) {
        const int length = way.along.length(*piece);
        if (length < settings.*(small_too_ ? way.along_font : way.along_font2)) return;
        const WhiteArea* end = piece->next;
        if (cut_all(piece, WhiteProfile(*this, piece, way)) > 0)
            divide_pieces(piece, crossing(way), end);
    }

    const WhiteArea* white_;
    uint8_t** map_;
    bool small_too_;
    RectBlock outline_;
};

WhiteArea* div_white(const WhiteArea* white, uint8_t** map, bool small_too) {
    if (white->runs == nullptr || white->width < settings.HSFONT || white->height < settings.VSFONT)
        return nullptr;
    return Divider(white, map, small_too).divide();
}

// ---- what an area looks like

/// Whether the outline fills too little of its rectangle, which is turned as the table is.
bool chk_white_nonrect(const WhiteArea* white, const Slant& slant) {
    if (white->runs == nullptr) return false;
    const Settings& s = settings;
    const Rect upright = slant.upright(*white);
    const int width = kColumns.length(upright), height = kRows.length(upright);
    int64_t filled = 0;
    for (int i = 0; i < white->height; i++)
        if (white->runs[i] != nullptr) filled += row_extent(white->runs[i]);
    const int64_t percent = filled * 100 / (int64_t{width} * height);

    if ((width > s.HSFONT2 && height > s.VSFONT) || (width > s.HSFONT && height > s.VSFONT2))
        return percent < 70;
    if (width < s.HSFONT && height < s.VSFONT) return percent < 90;
    return percent < 80;
}

bool small_white(const WhiteArea* white, bool small_too) {
    const Settings& s = settings;
    return small_too ? white->width < s.HSFONT || white->height < s.VSFONT
                     : white->width < s.HSFONT2 || white->height < s.VSFONT2;
}

/// Marks the sides where two parts of a combined area overlap: no rule runs there.
void mark_seam(WhiteArea* a, WhiteArea* b, const Way& way) {
    const auto near = way.across.first, far = way.across.last;
    const int font = settings.*way.along_font;
    if (std::abs(a->*way.along.first - b->*way.along.first) > font ||
        std::abs(a->*way.along.last - b->*way.along.last) > font)
        return;
    if (b->*near < a->*near) std::swap(a, b);
    if (a->*near >= b->*near || b->*near >= a->*far - 2) return;
    if (a->*far < b->*far) {
        a->edges |= way.far_edge;
        b->edges |= way.near_edge;
    } else {
        b->edges = static_cast<uint8_t>(b->edges | way.near_edge | way.far_edge);
    }
}

void chk_woverlap(const WhiteArea* white) {
    for (int i = 0; i < white->part_count; i++)
        for (int j = i + 1; j < white->part_count; j++) {
            mark_seam(white->parts[i], white->parts[j], kAtColumns);
            mark_seam(white->parts[i], white->parts[j], kAtRows);
        }
}

/// Whether a small part counts as a piece of its area: it lies at a side, and no two opposite sides
/// of it end within the area. The sides within become edges.
bool chk_white_f(WhiteArea* part, const WhiteArea* white, bool small_too) {
    if (!small_white(part, small_too)) return false;
    int within = 0;
    if (part->x0 != white->x0) within |= kEdgeLeft;
    if (part->y0 != white->y0) within |= kEdgeTop;
    if (part->x1 != white->x1) within |= kEdgeRight;
    if (part->y1 != white->y1) within |= kEdgeBottom;
    if (within == kAllEdges) return false;
    constexpr int kSides = kEdgeLeft | kEdgeRight, kEnds = kEdgeTop | kEdgeBottom;
    if (!small_too && ((part->height < settings.VSFONT2 && (within & kSides) == kSides) ||
                       (part->width < settings.HSFONT2 && (within & kEnds) == kEnds)))
        return false;
    part->edges = static_cast<uint8_t>(part->edges | within);
    return true;
}

// ---- the cells' white areas

/// The white area of the cell that belongs to a white area of the table.
WhiteArea* wmatch(const WhiteArea* white, const RectBlock* cell, const RectBlock* table) {
    const auto same = [white](const RectBlock* c) {
        const WhiteArea* w = c->white_head;
        return w != nullptr && w->x0 == white->x0 && w->x1 == white->x1 && w->y0 == white->y0 &&
               w->y1 == white->y1;
    };
    if (cell != nullptr && same(cell)) return cell->white_head;
    for (const RectBlock* c = table->nt_head; c != nullptr; c = c->next)
        if (same(c)) return c->white_head;
    return nullptr;
}

/// Rules of a frame inside the cell are not the table's.
bool has_frmchild(const RectBlock* cell) {
    for (const RectBlock* c = cell ? cell->nt_head : nullptr; c != nullptr; c = c->next)
        if (c->kind == kFrame || c->kind == kTable) return true;
    return false;
}

/// Hangs pieces on the white area of a cell.
class PieceList {
  public:
    explicit PieceList(WhiteArea* owner) : owner_(owner), tail_(owner->pieces) { find_tail(); }

    void attach(WhiteArea* chain) {
        chain->prev = tail_;
        (tail_ ? tail_->next : owner_->pieces) = chain;
        tail_ = chain;
        find_tail();
        owner_->flags |= kWhiteDivided;
    }
    void attach_alone(WhiteArea* white) {
        white->next = nullptr;
        attach(white);
    }

  private:
    void find_tail() {
        while (tail_ != nullptr && tail_->next != nullptr)
            tail_ = tail_->next;
    }

    WhiteArea *owner_, *tail_;
};

void divide_single(WhiteArea* white, WhiteArea* of_cell, uint8_t** map, bool small_too,
                   const Slant& slant) {
    white->edges = 0;
    if (chk_white_nonrect(white, slant)) {
        white->flags |= kWhiteIrregular;
        of_cell->flags |= kWhiteIrregular;
    } else if (WhiteArea* pieces = div_white(white, map, small_too)) {
        PieceList(of_cell).attach(pieces);
    }
}

void divide_combined(WhiteArea* white, WhiteArea* of_cell, uint8_t** map, bool small_too,
                     const Slant& slant) {
    const auto each_part = [white](auto visit) {
        for (int i = 0; i < white->part_count; i++)
            visit(white->parts[i]);
    };
    int regular = 0;
    each_part([&](WhiteArea* part) {
        part->edges = 0;
        if (chk_white_nonrect(part, slant))
            part->flags |= kWhiteIrregular;
        else
            regular++;
    });
    if (regular == 0) {
        white->flags |= kWhiteIrregular;
        of_cell->flags |= kWhiteIrregular;
        return;
    }
    if (regular < white->part_count) chk_woverlap(white);

    PieceList pieces(of_cell);
    each_part([&](WhiteArea* part) {
        part->flags = static_cast<uint16_t>(part->flags & ~kWhiteDivided);
        if (WhiteArea* chain = div_white(part, map, small_too)) {
            pieces.attach(chain);
            part->flags |= kWhiteDivided;
        }
    });
    each_part([&](WhiteArea* part) {
        if (!(part->flags & kWhiteDivided) && !small_white(part, small_too))
            pieces.attach_alone(part);
    });
    if (!(of_cell->flags & kWhiteDivided)) return;
    each_part([&](WhiteArea* part) {
        if (!(part->flags & kWhiteDivided) && chk_white_f(part, white, small_too))
            pieces.attach_alone(part);
    });
}

}  // namespace

void b5_rearrange_whites(RectBlock* table) {
    for (WhiteArea* w = table->white_head; w != nullptr; w = w->next) {
        Rect r = w->part_count > 0 ? *w->parts[0] : *w;
        for (int i = 1; i < w->part_count; i++)
            compare_rect(*w->parts[i], r);
        save_rectangle(w, r);
    }
}

void b5_div_white(RectBlock* table, uint8_t** map, uint32_t mode) {
    const bool small_too = (mode & kModeThinDivision) != 0;
    const Slant slant = slant_of_whites(table);
    const RectBlock* cell = table->nt_head;
    for (WhiteArea* w = table->white_head; w != nullptr; w = w->next) {
        WhiteArea* of_cell = wmatch(w, cell, table);
        if (of_cell != nullptr && !has_frmchild(cell))
            (w->part_count == 0 ? divide_single : divide_combined)(w, of_cell, map, small_too,
                                                                   slant);
        if (cell != nullptr) cell = cell->next;
    }
}

}  // namespace nuv::layout
