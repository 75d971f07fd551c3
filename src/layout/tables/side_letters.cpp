// Thin letters beside the ruling.
//
// On the map a letter less than a pixel or two away from a rule hangs on it, and is traced as part
// of the table. Wide letters reach so far into the cell that most of them is found; of an l or a
// bracket nothing is left. The page itself shows the white between letter and rule.
#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/map.h"
#include "layout/trace/mapprobe.h"

namespace nuv::layout {
namespace {

/// The page's pixels under an area of the map.
class PagePixels {
  public:
    explicit PagePixels(const Rect& area)
        : area_(area),
          page_(page_rect(area)),
          width_(page_.x1 - page_.x0 + 3),
          height_(page_.y1 - page_.y0 + 3),
          pixels_(width_ * height_, false),
          rows_(height_, false) {
        for (int y = 0; y < height_; y++)
            rows_[y] = pixels_ + y * width_;
        Scratch<RowRuns> outline(area.y1 - area.y0 + 1, false);
        RowRecord* row = new_row(area.x0, area.x1);
        std::fill_n(outline.get(), area.y1 - area.y0 + 1, row);
        int width, height;
        Oimage_map(outline, area, &width, &height, rows_);
        bm_free_pmem(row, RowRecord::bytes(1));
    }

    /// Visits the map rectangles of the pieces of ink that lie free in the area, with a rule beside
    /// them in the direction outwards: -1 left, 1 right.
    template <class Visit>
    void each_free_piece(int outwards, Visit visit) {
        const auto ink = std::count(pixels_.get(), pixels_ + width_ * height_, kInk);
        Scratch<int> stack(static_cast<int>(ink), false);
        for (int y = 1; y < height_ - 1; y++)
            for (int x = 1; x < width_ - 1; x++) {
                if (rows_[y][x] != kInk) continue;
                const Rect box = take_piece(x, y, stack);
                if (box.x0 > 1 && box.x1 < width_ - 2 && box.y0 > 1 && box.y1 < height_ - 2 &&
                    beside_rule(box, outwards))
                    visit(on_map(box));
            }
    }

  private:
    enum : uint8_t { kInk = 1, kTaken = 2 };

    /// Marks a connected piece as taken, and answers what it covers.
    Rect take_piece(int x, int y, int* stack) {
        Rect box = {static_cast<int16_t>(x), static_cast<int16_t>(x), static_cast<int16_t>(y),
                    static_cast<int16_t>(y)};
        int count = 0;
        const auto take = [&](int at) {
            if (pixels_[at] != kInk) return;
            pixels_[at] = kTaken;
            stack[count++] = at;
        };
        take(y * width_ + x);
        while (count > 0) {
            const int at = stack[--count];
            const int16_t px = static_cast<int16_t>(at % width_),
                          py = static_cast<int16_t>(at / width_);
            compare_rect({px, px, py, py}, box);
            for (const int row : {at - width_, at, at + width_})
                for (const int next : {row - 1, row, row + 1})
                    take(next);
        }
        return box;
    }
    /// Whether most rows of a piece have other ink close to its side, at most two pixels of the map
    /// away. A bar of a broken rule has none: it lies in the rule's own line.
    bool beside_rule(const Rect& box, int outwards) {
        const int reach = 3 * settings.HSCALE_RATIO;
        const int first = std::max(outwards < 0 ? box.x0 - reach : box.x1 + 1, 0);
        const int end = std::min(outwards < 0 ? box.x0 : box.x1 + 1 + reach, width_);
        int rows = 0;
        for (int y = box.y0; y <= box.y1; y++)
            rows += std::any_of(rows_[y] + first, rows_[y] + end, [](uint8_t p) { return p != 0; });
        return 2 * rows > box.y1 - box.y0 + 1;
    }
    Rect on_map(const Rect& box) const {
        const int h = settings.HSCALE_RATIO, v = settings.VSCALE_RATIO;
        return {static_cast<int16_t>(area_.x0 + (box.x0 - 1) / h),
                static_cast<int16_t>(area_.x0 + (box.x1 - 1) / h),
                static_cast<int16_t>(area_.y0 + (box.y0 - 1) / v),
                static_cast<int16_t>(area_.y0 + (box.y1 - 1) / v)};
    }

    Rect area_, page_;
    int width_, height_;
    Scratch<uint8_t> pixels_;
    Scratch<uint8_t*> rows_;
};

/// Finds the letters at the left and right side of a cell.
class SideLetters {
  public:
    SideLetters(RectBlock* cell, const WhiteArea* outline, uint8_t** map)
        : cell_(cell), white_(*cell->white_head), outline_(outline), map_(map) {}

    /// Searches inwards from a side, where anything black is near enough to hang on the rule.
    void search(int side, int inwards) {
        const Settings& s = settings;
        const Rect near = strip(side, side + inwards * s.HSPOINTI);
        if (!any_black(map_, near.x0, near.x1, white_.y0, white_.y1)) return;
        constexpr int kRuling = 2;  // must be in view, so that no piece of it seems to lie free
        const Rect area = strip(side - inwards * kRuling, side + inwards * s.HSFONT05);
        PagePixels({area.x0, area.x1, static_cast<int16_t>(area.y0 - kRuling),
                    static_cast<int16_t>(area.y1 + kRuling)})
            .each_free_piece(-inwards, [&](const Rect& piece) {
                if (is_letter(piece)) add(piece);
            });
    }

  private:
    Rect strip(int a, int b) const {
        return {static_cast<int16_t>(std::min(a, b)), static_cast<int16_t>(std::max(a, b)),
                white_.y0, white_.y1};
    }
    /// Whether the piece is as large as a letter, lies in this cell, and hangs on other ink on the
    /// map. What is free there has been judged before.
    bool is_letter(const Rect& piece) const {
        RectBlock block{};
        copy_rect_erect(piece, block);
        return block.height > settings.VSPOINTI && block.height <= settings.VSFONT15 &&
               kColumns.meet(piece, white_) && !block_around_clean(map_, &block) &&
               touches_white(piece) && !is_known(piece);
    }
    /// The rectangle of a turned cell also covers corners of others, and of the page around.
    bool touches_white(const Rect& piece) const {
        bool touches = false;
        each_outline(outline_, [&](const WhiteArea* part) {
            const int last = std::min<int>(piece.y1 + 1, part->y1);
            for (int y = std::max<int>(piece.y0 - 1, part->y0); y <= last && !touches; y++)
                touches = row_meets(part->runs[y - part->y0], piece.x0 - 1, piece.x1 + 1);
        });
        return touches;
    }
    bool is_known(const Rect& piece) const {
        for (const RectBlock* t = cell_->text_head; t != nullptr; t = t->next)
            if (if_bs_rect_within(piece, *t)) return true;
        return false;
    }
    void add(Rect piece) {
        // A bar of the ruling at its side would be read as another letter.
        piece.x0 = std::max(piece.x0, white_.x0);
        piece.x1 = std::min(piece.x1, white_.x1);
        RectBlock* letter = bm_block_rect();
        copy_rect_erect(piece, *letter);
        letter->kind = kText;
        letter->flags = kOutlineStored;
        letter->runs = full_runs(*letter);
        letter->ground_no = cell_->serial;
        if (cell_->kind == kGround) {
            cell_->kind = kUndetermined;
            copy_rect_erect(piece, *cell_);
        }
        compare_erect(*letter, *cell_);
        append_node(cell_->texts(), letter);
        cell_->text_count++;
    }

    RectBlock* cell_;
    const WhiteArea& white_;
    const WhiteArea* outline_;
    uint8_t** map_;
};

}  // namespace

void add_side_letters(RectBlock* cell, const WhiteArea* white, uint8_t** map) {
    if (settings.HSCALE_RATIO == 1) return;  // the map shows all that the page does
    SideLetters letters(cell, white, map);
    letters.search(cell->white_head->x0, 1);
    letters.search(cell->white_head->x1, -1);
}

}  // namespace nuv::layout
