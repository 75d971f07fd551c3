// Undetermined blocks that are several components at the page's full resolution.
//
// Reducing the page glues neighbours together. A look at the pixels under a block's outline tells
// whether it is a cluster of letters that touch only in the map, or a few things of different
// kinds.
#include <algorithm>

#include "layout/blocks/undetermined.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/trace/map.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

constexpr int kToExamine = 1;  // nt_state of the blocks that a walk is about; pieces have 0

/// Only blocks that are no larger than the map, even at full resolution, are worth the time.
bool may_fall_apart(const RectBlock* block) {
    return block->kind == kUndetermined &&
           block->height * settings.VSCALE_RATIO <= settings.IMAGE_HEIGHT &&
           block->width * settings.HSCALE_RATIO <= settings.IMAGE_WIDTH;
}

/// The page under one block, a byte a pixel with a white margin.
class WorkImage {
  public:
    WorkImage(int block_width, int block_height)
        : columns_(block_width * settings.HSCALE_RATIO + 2),
          row_count_(block_height * settings.VSCALE_RATIO + 2),
          pixels_(columns_ * row_count_, false),
          rows_(row_count_, false) {
        for (int y = 0; y < row_count_; y++)
            rows_[y] = pixels_ + ptrdiff_t{y} * columns_;
    }

    /// Visits the rectangle of every component of the block, in pixels of the map.
    template <class Visit>
    void each_piece(const RectBlock* block, Visit visit) {
        int width, height;
        Oimage_map(block->runs, *block, &width, &height, rows_);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++) {
                uint8_t* row = rows_[y];
                if (row[x] == (kRunStart | kBlack)) {
                    while (x < width && row[x] != (kRunEnd | kBlack))
                        x++;
                } else if (row[x] == kBlack) {
                    visit(on_map(cc_at(x, y), block));
                    while (black(row[x + 1]))
                        x++;
                }
            }
    }

  private:
    Rect cc_at(int x, int y) {
        if (!single_one(rows_, x, y)) return search_cc_size(rows_, x, y);
        rows_[y][x] = kRunBoth | kBlack;
        const int16_t column = static_cast<int16_t>(x), row = static_cast<int16_t>(y);
        return {column, column, row, row};
    }

    static ErectRect on_map(const Rect& piece, const RectBlock* block) {
        const auto column = [&](int x) {
            return static_cast<int16_t>((x - 1) / settings.HSCALE_RATIO + block->x0);
        };
        const auto row = [&](int y) {
            return static_cast<int16_t>((y - 1) / settings.VSCALE_RATIO + block->y0);
        };
        ErectRect rect;
        copy_rect_erect({column(piece.x0), column(piece.x1), row(piece.y0), row(piece.y1)}, rect);
        return rect;
    }

    int columns_, row_count_;
    Scratch<uint8_t> pixels_;
    Scratch<uint8_t*> rows_;
};

bool is_speck(const ErectRect& piece) {
    return piece.height <= settings.VSPOINTI && piece.width <= settings.HSPOINTI;
}

/// Pieces of ordinary size are text, long thin ones rules.
uint16_t kind_of_piece(const ErectRect& piece, const RectBlock* block, const RectBlock* container) {
    // One and a half letters of the container's text.
    const int tall = container->text_h10 * 3 / 20, wide = container->text_w10 * 3 / 20;
    const bool big = piece.width > block->width / 2 || piece.height > block->height / 2 ||
                     (piece.height > tall && piece.width > wide);
    if (!big) return kText;
    if (piece.height < settings.VSPOINTI && piece.width > 5 * wide) return kHorizontalRule;
    if (piece.width < settings.HSPOINTI && piece.height > 5 * tall) return kVerticalRule;
    return kUndetermined;
}

/// The part of the block's outline in the piece's rectangle. A row without any is covered whole.
void get_outline_from_cc(RectBlock* piece, const RectBlock* block) {
    piece->runs = new_runs(piece->height);
    for (int y = piece->y0; y <= piece->y1; y++) {
        RowRecord*& out = piece->runs[y - piece->y0];
        const RowRecord* row = row_at(block, y);
        int first = 0, end = 0;
        if (row != nullptr) {
            while (first < row->count && row->pairs()[first].end < piece->x0)
                first++;
            end = first;
            while (end < row->count && row->pairs()[end].start <= piece->x1)
                end++;
        }
        if (first == end) {
            out = new_row(piece->x0, piece->x1);
            continue;
        }
        out = new_row(end - first);
        std::copy(row->pairs() + first, row->pairs() + end, out->pairs());
        RunPair &left = out->pairs()[0], &right = out->pairs()[out->count - 1];
        left.start = std::max(left.start, piece->x0);
        right.end = std::min(right.end, piece->x1);
    }
    piece->flags = kOutlineStored;
}

void replace_by_pieces(RectBlock* block, RectBlock* container, WorkImage& image) {
    remove_nontextblock(block, container);
    image.each_piece(block, [&](const ErectRect& rect) {
        RectBlock* piece = bm_block_rect();
        static_cast<ErectRect&>(*piece) = rect;
        piece->kind = kind_of_piece(rect, block, container);
        piece->ground_no = block->ground_no;
        get_outline_from_cc(piece, block);
        add_rectblock(piece->kind, piece, container);
    });
}

void examine(RectBlock* block, RectBlock* container, WorkImage& image) {
    int pieces = 0, specks = 0, letters = 0;
    image.each_piece(block, [&](const ErectRect& piece) {
        pieces++;
        specks += is_speck(piece);
        letters += kind_of_piece(piece, block, container) == kText;
    });
    constexpr int kFewSpecks = 3;
    const bool mostly_specks = specks >= kFewSpecks && specks > pieces / 2;
    // Small print has many specks too, but then everything else is letters.
    const bool halftone = mostly_specks && (specks == pieces || letters != pieces);
    if (pieces <= 1 || halftone) return;

    if (letters == pieces) {
        block->kind = kText;
        transfer_block(0, 1, block, container, container);
    } else {
        replace_by_pieces(block, container, image);
    }
}

}  // namespace

void check_unknown_image(RectBlock* container) {
    int width = 0, height = 0;
    for (RectBlock* b = container->nt_head; b != nullptr; b = b->next)
        if (may_fall_apart(b)) {
            b->nt_state = kToExamine;
            width = std::max<int>(width, b->width);
            height = std::max<int>(height, b->height);
        }
    if (width == 0) return;

    WorkImage image(width, height);
    for (RectBlock *b = container->nt_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (!may_fall_apart(b) || b->nt_state != kToExamine) continue;
        b->nt_state = 0;
        examine(b, container, image);
    }
}

}  // namespace nuv::layout
