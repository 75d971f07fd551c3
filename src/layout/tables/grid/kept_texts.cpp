// Text that no cell would take.
//
// When parts are cut and shared out, a cell takes what reaches well into it. Letters on the border
// of two cells may reach into neither. They are no remains of the ruling: text as large as a letter
// goes to the cell that has its middle.
#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/tables/grid/grid.h"
#include "layout/trace/block_ink.h"

namespace nuv::layout {
namespace {

/// Whether a thin piece is a letter of a word, such as l or 1: it stands free, right beside a wider
/// one. Pieces of the ruling go on in others, or stand farther off.
bool is_thin_letter(const RectBlock* piece, const RectBlock* cell) {
    const Settings& s = settings;
    if (piece->height <= s.VSPOINTI || piece->height > s.VSFONT ||
        !block_around_clean(s.reduce_image.rows, piece))
        return false;
    for (const RectBlock* t = cell->text_head; t != nullptr; t = t->next)
        if (t->width > s.HSPOINTI && kRows.overlap(*t, *piece) > kHalf &&
            kColumns.distance(*t, *piece) <= s.HSPOINTI)
            return true;
    return false;
}

template <class Visit>
void each_text(const RectBlock* table, Visit visit) {
    for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        for (RectBlock* text = cell->text_head; text != nullptr; text = text->next)
            if ((text->width > settings.HSPOINTI && text->height >= settings.VSPOINTI) ||
                is_thin_letter(text, cell))
                visit(text);
}

int count_texts(const RectBlock* table) {
    int count = 0;
    each_text(table, [&](RectBlock*) { count++; });
    return count;
}

/// Marks of texts stand in a word that is free after the search for dotted lines.
constexpr int16_t kInCell = 1;
void mark_texts(const CellMatrix& matrix, int16_t mark) {
    for (int row = 1; row <= matrix.nrows; row++)
        for (int col = 1; col <= matrix.ncols; col++) {
            const RectBlock* part = matrix.at(row, col).parts;
            if (!starts_at(part, row, col)) continue;
            for (RectBlock* text = part->text_head; text != nullptr; text = text->next)
                text->dot_class = mark;
        }
}

/// The interval of the boundaries around a rectangle's middle, from 1.
int interval_of(const BoundaryList& list, const Rect& r) {
    const int middle = (list.near(r) + list.far(r)) / 2;
    return std::clamp(boundary_up_to(list, middle) + 1, 1, list.last());
}

}  // namespace

KeptTexts::KeptTexts(const RectBlock* table) : count_(count_texts(table)), texts_(count_, false) {
    int n = 0;
    each_text(table, [&](RectBlock* text) { texts_[n++] = text; });
}

void KeptTexts::return_lost(const TableFormContext& form) {
    const CellMatrix& matrix = form.matrix;
    mark_texts(matrix, kInCell);
    for (int i = 0; i < count_; i++) {
        RectBlock* text = texts_[i];
        if (text->dot_class == kInCell) continue;
        const int row = interval_of(form.rows, *text), col = interval_of(form.cols, *text);
        // The cell next to it may have the text, or pieces of it.
        bool kept = false;
        for (int r = std::max(row - 1, 1); r <= std::min(row + 1, matrix.nrows); r++)
            for (int c = std::max(col - 1, 1); c <= std::min(col + 1, matrix.ncols); c++)
                for (const RectBlock* t = matrix.at(r, c).parts->text_head; t != nullptr && !kept;
                     t = t->next)
                    kept = if_bs_rect_overlap(*t, *text);
        if (!kept) cell_append_cc(1, text, matrix.at(row, col).parts);
    }
    mark_texts(matrix, 0);
}

}  // namespace nuv::layout
