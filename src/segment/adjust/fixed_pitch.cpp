// Grouping a horizontal line whose characters stand in cells of one width.
//
// Starting at whole characters, the others' centres are found one pitch apart. A straight line
// fitted to them gives the exact pitch and where the first cell lies; then all pieces that share a
// cell are joined.
#include <cstdlib>

#include "segment/adjust/grouping.h"
#include "segment/adjust/passes.h"
#include "segment/adjust/pitch_cutting.h"

namespace nuv {
namespace {

int centre(const CharArea* piece) {
    return piece->x + piece->width / 2;
}
int last_column(const CharArea* piece) {
    return piece->x + piece->width - 1;
}

}  // namespace

// Walks back from a whole character and gives each piece that holds an expected centre an anchor.
// It stops at the next whole character, or where an anchor already equals the piece's own centre.
// The pitch must be positive, as it is the step of the search.
int ocrhPitchFromRearFixedPitch(LineArea* line, CharArea* whole) {
    const int width = line->character_width, pitch = line->character_pitch;
    int anchor = centre(whole);
    whole->anchor = static_cast<int16_t>(anchor);
    for (CharArea* piece = OCRSetPrevChar(whole); piece; piece = OCRSetPrevChar(piece)) {
        const int own = centre(piece);
        if (piece->character_class == kClassNormal || piece->anchor == own) break;
        int expected = anchor - pitch;
        while (expected > last_column(piece))
            expected -= pitch;
        // No expected centre falls into this piece, so it keeps its anchor and the next one is
        // still measured from the last anchor found.
        if (expected < piece->x) continue;
        anchor = own;
        // A piece off by more than a tenth of the width is taken for a fragment, and the expected
        // centre counts instead of its own. An anchor left by the forward walk is averaged in:
        // expected 60 and earlier 64 give 62.
        if (std::abs(expected - own) > width / 10 && piece->character_class != kClassWide)
            anchor = piece->anchor == 0 ? expected : (piece->anchor + expected) / 2;
        piece->anchor = static_cast<int16_t>(anchor);
    }
    return 0;
}

// Goes back from the first whole character, then forward to the end of the line. Each further
// whole character restarts the count and sends a walk back over the pieces just passed, so those
// between two whole characters are measured from both sides.
int ocrhPitchFromFrontFixedPitch(LineArea* line, CharArea* whole) {
    const int width = line->character_width, pitch = line->character_pitch;
    ocrhPitchFromRearFixedPitch(line, whole);
    int anchor = centre(whole);
    for (CharArea* piece = whole->next; piece; piece = piece->next) {
        const int own = centre(piece);
        if (piece->character_class == kClassNormal) {
            ocrhPitchFromRearFixedPitch(line, piece);
            anchor = own;
            continue;
        }
        int expected = anchor + pitch;
        while (expected < piece->x)
            expected += pitch;
        if (expected > last_column(piece)) {
            // Zero stands for no anchor; a later walk back may still supply one.
            piece->anchor = 0;
            continue;
        }
        anchor = own;
        if (std::abs(own - expected) > width / 10 && piece->character_class != kClassWide)
            anchor = expected;
        piece->anchor = static_cast<int16_t>(anchor);
    }
    return 0;
}

namespace {

/// The centre of cell k lies at k * pitch + origin.
struct CellGrid {
    double pitch, origin;
};

/// Numbers the cells of all anchored pieces and fits a grid to them. False when there is none.
bool minsqar(LineArea* line, CellGrid* grid) {
    double n = 0, cells = 0, squares = 0, anchors = 0, products = 0;
    int previous = 0, cell = 0;
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        piece->cell = 0;
        const int anchor = piece->anchor;
        if (anchor == 0) continue;
        // Rounds the distance to whole pitches: with pitch 40, a distance of 58 is one step and 60
        // is two. The first anchored piece gets cell 1.
        const int steps = n == 0 ? 1 : ((anchor - previous) * 10 / line->character_pitch + 5) / 10;
        previous = anchor;
        // This piece shares the cell of the one before it. It keeps cell 0 and stays out of the
        // fit.
        if (steps == 0) continue;
        cell += steps;
        piece->cell = static_cast<int16_t>(cell);
        n++;
        cells += cell;
        squares += double{1} * cell * cell;
        anchors += anchor;
        products += double{1} * cell * anchor;
    }
    // The determinant is zero when fewer than two cells are numbered. Anchors 20 and 61 in cells 1
    // and 2 give pitch 41 and origin -21.
    const double determinant = cells * cells - n * squares;
    if (determinant == 0) return false;
    grid->pitch = (cells * anchors - n * products) / determinant;
    grid->origin = (cells * products - squares * anchors) / determinant;
    return grid->pitch >= 1;
}

class CellGrouping {
  public:
    explicit CellGrouping(LineArea* line) : line_(line), figures_(*line) {}

    // Anchors are set twice because they depend on the pitch: the first fit refines it, and the
    // second round measures with the refined value. Cells are joined with the unrounded pitch; the
    // line finally keeps its whole part, so 41.6 is 42 in between and 41 at the end.
    void run() {
        line_->spacing_kind = figures_.spaced ? kSpaced : kSolid;
        for (CharArea* piece = line_->first_piece; piece;)
            piece = join_and_classify(piece);
        set_anchors();
        CellGrid grid{};
        if (minsqar(line_, &grid)) line_->character_pitch = static_cast<int16_t>(grid.pitch + 0.5);
        set_anchors();
        const double first_border = find_grid(&grid);
        join_cells(first_border, grid.pitch);
        line_->character_pitch = static_cast<int16_t>(grid.pitch);
    }

  private:
    CharArea* join_and_classify(CharArea* piece) const;
    void set_anchors() const;
    double find_grid(CellGrid* grid) const;
    void join_cells(double border, double pitch) const;

    LineArea* const line_;
    const LineFigures figures_;
};

/// Returns the piece to go on with: the joined one after a join.
CharArea* CellGrouping::join_and_classify(CharArea* piece) const {
    CharArea* previous = OCRSetPrevChar(piece);
    if (previous && piece->gap < figures_.close &&
        span_of(previous, piece, false) <= figures_.width) {
        CharArea* joined = ocrhJoinblock(*line_, previous, piece);
        // A joined piece is looked at again, so it is compared with its new neighbour and
        // classified by its new size. If the join hands back `piece` itself, the walk steps past
        // it.
        return joined == piece ? piece->next : joined;
    }
    note_spacing(piece, figures_);
    classify(piece, figures_.width, false);
    return piece->next;
}

void CellGrouping::set_anchors() const {
    CharArea* piece = line_->first_piece;
    // Old anchors before the first whole character must go, or the walk back would average them in
    // or stop at them. Those behind it are overwritten by the forward walk. Without a whole
    // character all anchors end up 0 and no grid can be fitted.
    for (; piece; piece = piece->next) {
        piece->anchor = 0;
        if (piece->character_class == kClassNormal) break;
    }
    if (piece) ocrhPitchFromFrontFixedPitch(line_, piece);
}

/// Returns the border behind the first cell.
double CellGrouping::find_grid(CellGrid* grid) const {
    const CharArea* first = line_->first_piece;
    if (!minsqar(line_, grid)) {
        grid->pitch = line_->character_pitch;
        return first->x + grid->pitch;
    }
    const double pitch = grid->pitch;
    int added_cells = 0;
    // Moves the origin back until cell 1 is the first cell of the line, and counts the moves so
    // that the numbers already given can be corrected below.
    for (; static_cast<int>(grid->origin + pitch / 4) > first->x; added_cells++)
        grid->origin -= pitch;

    // The cells begin left of their centres by the most that any character does, within reason.
    int shift = 0;
    for (const CharArea* piece = first; piece; piece = piece->next) {
        if (piece->cell == 0) continue;
        const int middle = static_cast<int>((piece->cell + added_cells) * pitch + grid->origin);
        const int distance = middle - piece->x;
        if (distance <= static_cast<int>(pitch / 2)) shift = std::max(shift, distance);
    }
    // The centre of cell 1 is at pitch + origin, and the cell ends one pitch behind its left side.
    // Pitch 40, origin -20 and shift 15 give 45, so the cell runs from 5 to 45.
    return 2 * pitch + grid->origin - shift;
}

// `border` is the end of the cell in hand, and `first` its first piece. A piece across the border
// goes to the side that holds more of it, and to the cell in hand on a tie. With border 45, a
// piece at 40 of width 20 has 5 before and 15 behind, so it goes to the next cell.
void CellGrouping::join_cells(double border, double pitch) const {
    CharArea* first = line_->first_piece;  // of the cell in hand
    for (CharArea* piece = first; piece;) {
        piece->anchor = piece->cell = 0;
        // Empty cells
        while (piece == first && piece->x > border)
            border += pitch;

        const double before = border - piece->x, behind = piece->x + piece->width - border;
        if (last_column(piece) <= border) {
            piece = piece->next;
        } else if (before < 0 || behind > before) {
            // It belongs to the next cell.
            if (piece == first) {
                // Nothing comes before it in this cell, so there is nothing to join; it stays
                // `first` and opens the next cell.
                piece = piece->next;
            } else {
                // Closes the cell with the piece before this one. The walk then resumes behind the
                // joined piece, now against the next border.
                first = piece = ocrhJoinblock(*line_, first, OCRSetPrevChar(piece))->next;
            }
            border += pitch;
        } else {
            first = piece = ocrhJoinblock(*line_, first, piece)->next;
            border += pitch;
        }
    }
    // The last cell has no piece beyond its border to close it, so what is left is joined here.
    if (first) ocrhJoinblock(*line_, first, OCRSetLastChar(first));
}

}  // namespace

int hGroupingBlockFixedPitch(LineArea* line) {
    CellGrouping(line).run();
    return 0;
}

}  // namespace nuv
