// What else a table must show beside white areas in rows and columns.
//
// The white fills most of the block, and the outer ruling is thin. Tables with gaps in their ruling
// and cells parted by dark bands are found here too: they become broken tables, whose contents are
// put in order later.
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/tables.h"
#include "layout/tables/whites.h"

namespace nuv::layout {
namespace {

// ---- the share of white

/// Percentage of the block that its white areas fill. One large hole does not make a table, so it
/// must hold without the largest area too; the table modes ask for a third of the rectangle
/// instead.
int fill_white_into_bound(const RectBlock* block) {
    const auto [white, largest] = sum_of_whites(block);
    const auto percent = [](int64_t part, int64_t whole) {
        return whole == 0 ? 0 : static_cast<int>(100 * part / whole);
    };
    const int64_t inside = outline_area(block);
    const int all = percent(white, inside);
    if (!spec_mode(Stage::kLooseTables))
        return std::min(all, percent(white - largest, inside - largest));
    return 100 * white < int64_t{33} * block->width * block->height ? 0 : all;
}
constexpr int kMostlyWhite = 61;

// ---- the border

/// How far the outline may stay away from the outer white areas. A stretch of places that are
/// further away than `distance` may be `longest` places long, and `at_corner` where it contains the
/// first or last place.
struct Allowance {
    int distance, longest, at_corner;
};

/// Whether one side of the outline keeps to the white areas; `distance_at` answers for each place
/// along the side.
template <class Distance>
bool side_is_thin(int places, const Allowance& allowed, Distance distance_at) {
    for (int i = 0; i < places; i++) {
        const int begin = i;
        while (i < places && distance_at(i) > allowed.distance)
            i++;
        const bool corner = begin == 0 || i == places;
        if (i - begin > (corner ? allowed.at_corner : allowed.longest)) return false;
    }
    return true;
}

/// The outermost edges of the white areas at each row (or column); crossed over where none is.
class OuterEdges {
  public:
    OuterEdges(const RectBlock* block, int first_place, int places, RunPair none,
               int16_t WhiteArea::*from, int16_t WhiteArea::*to, int16_t WhiteArea::*low,
               int16_t WhiteArea::*high)
        : edges_(places, false) {
        std::fill_n(edges_.get(), places, none);
        for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
            const int last = std::min(w->*to - first_place, places - 1);
            for (int i = std::max(w->*from - first_place, 0); i <= last; i++) {
                edges_[i].start = std::min(edges_[i].start, w->*low);
                edges_[i].end = std::max(edges_[i].end, w->*high);
            }
        }
    }
    RunPair operator[](int i) { return edges_[i]; }

  private:
    Scratch<RunPair> edges_;
};

// ---- dark bands between the cells

/// Rows between two rows of cells.
struct Band {
    int first, last;
};
enum BandVerdict { kPlainBand, kSideRule, kDarkBand };

bool narrow(RunPair run) {
    return run.end - run.start <= settings.HSPOINTI * 3 / 2;
}

/// Follows the left or the right border through a band. A thin rule beside most of it holds the
/// table together; a long stretch of wide runs is a dark band.
BandVerdict follow_border(const RectBlock* block, Band band, bool left) {
    const auto border_run = [&](const RowRecord* row) {
        return left ? row->pairs()[0] : row->pairs()[row->count - 1];
    };
    int wide_rows = 0;
    for (int y = band.first; y <= band.last; y++) {
        const RowRecord* row = row_at(block, y);
        if (row == nullptr || (!left && row->count == 1)) continue;
        const RunPair run = border_run(row);
        if (!narrow(run)) {
            wide_rows = run.end - run.start > settings.HSFONT ? wide_rows + 1 : 0;
            if (wide_rows > settings.VSFONT) return kDarkBand;
            continue;
        }
        wide_rows = 0;
        const int middle = (run.start + run.end) / 2, begin = y;
        const auto goes_on = [&](int at) {
            const RowRecord* next = at <= band.last ? row_at(block, at) : nullptr;
            if (next == nullptr) return false;
            const RunPair r = border_run(next);
            return narrow(r) && r.start <= middle && middle <= r.end;
        };
        do
            y++;
        while (goes_on(y));
        if (100 * (y - begin) > 70 * (band.last - band.first)) return kSideRule;
        if (left) y--;  // on the right, the row that ended the rule is passed over
    }
    return kPlainBand;
}

BandVerdict judge_band(const RectBlock* block, Band band) {
    const BandVerdict left = follow_border(block, band, true);
    return left == kPlainBand ? follow_border(block, band, false) : left;
}

bool rows_are_compact(const RectBlock* block) {
    OrderedWhites whites(block, &WhiteArea::saved_y0);
    for (int group = 0, next; group < whites.count(); group = next) {
        int bottom = whites[group]->saved_y1;
        next = group + 1;
        for (int i = group + 1; i < whites.count(); i++) {
            const WhiteArea* w = whites[i];
            if (w->saved_y0 <= bottom) {
                bottom = std::max<int>(bottom, w->saved_y1);
                next = i + 1;
                continue;
            }
            const bool close = w->saved_y0 - bottom <= settings.VSPOINTI * 3 / 2;
            const BandVerdict verdict =
                close ? kSideRule : judge_band(block, {bottom + 1, w->saved_y0});
            if (verdict == kDarkBand) return false;
            if (verdict == kSideRule) {
                next = i;
                break;
            }
        }
    }
    return true;
}

bool columns_are_compact(const RectBlock* block) {
    OrderedWhites whites(block, &WhiteArea::saved_x0);
    int right = whites.count() > 0 ? whites[0]->saved_x1 : 0;
    for (int i = 1; i < whites.count(); i++) {
        if (whites[i]->saved_x0 - right > settings.HSPOINTI * 3 / 2) return false;
        right = std::max<int>(right, whites[i]->saved_x1);
    }
    return true;
}

/// Whether no thick dark band separates the white areas.
bool if_cell_compact(const RectBlock* block) {
    return rows_are_compact(block) && columns_are_compact(block);
}

// ---- white areas among themselves

/// Whether many white areas overlap, which cells do not.
bool cell_overlapped(const RectBlock* block) {
    constexpr int kMuch = 3000;
    OrderedWhites whites(block, &WhiteArea::saved_y0);
    int overlapping = 0;
    for (int i = 0; i < whites.count(); i++) {
        WhiteArea* a = whites[i];
        for (int j = i + 1; a != nullptr && j < whites.count(); j++) {
            WhiteArea* b = whites[j];
            if (b == nullptr) continue;
            if (b->y0 > a->y1) break;
            a->set_size();
            b->set_size();
            int share_a, share_b;
            if (!touch_bs_rect(*a, *b, &share_a, &share_b) || std::max(share_a, share_b) <= kMuch)
                continue;
            overlapping += 2;
            whites[j] = nullptr;
            break;
        }
        if (overlapping > whites.count() / 3) return true;
    }
    return false;
}

bool any_covers_the_middle(const RectBlock* block) {
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        if (w->y1 - w->y0 > block->height / 2 && w->x1 - w->x0 > block->width / 2) return true;
    return false;
}

/// Whether a white area has room for two lines, or for a few characters.
bool any_has_room(const RectBlock* block) {
    const Settings& s = settings;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        const int height = w->y1 - w->y0, width = w->x1 - w->x0;
        if ((height >= s.VSFONT && width >= s.HSFONT2) ||
            (height >= s.VSFONT2 && width >= s.HSFONT))
            return true;
    }
    return false;
}

bool is_broken_table(RectBlock* block) {
    if (fill_white_into_bound(block) < kMostlyWhite)
        return spec_mode(Stage::kSingleCells) && any_has_room(block) && if_table(block);
    if (if_cell_compact(block)) {
        const int many = spec_mode(Stage::kLooseTables) ? 30 : 50;
        comb_full_overlap_white(block);
        return (count_white(block->white_head) > many && !any_covers_the_middle(block) &&
                !cell_overlapped(block)) ||
               if_table(block);
    }
    return ((block->kind & kFrame) || spec_mode(Stage::kSmallTables)) && if_table(block);
}

// ---- frames of two or three cells

/// Whether a frame that is too small for the other tests has two white areas with room for text.
bool has_two_cells(const RectBlock* frame) {
    const Settings& s = settings;
    const auto overlaps = [&](const WhiteArea* earlier, const WhiteArea* w) {
        return earlier->x0 + s.HSFONT <= w->x1 && w->x0 <= earlier->x1 - s.HSFONT &&
               earlier->y0 + s.VSFONT <= w->y1 && w->y0 <= earlier->y1 - s.VSFONT;
    };
    int cells = 0;
    for (const WhiteArea* w = frame->white_head; w != nullptr; w = w->next) {
        if (saved_width(w) < s.HSFONT05 || saved_height(w) < s.VSFONT05) continue;
        const WhiteArea* earlier = frame->white_head;
        while (earlier != w && !overlaps(earlier, w))
            earlier = earlier->next;
        if (earlier == w && ++cells == 2) return true;
    }
    return false;
}

bool whites_overlap(const RectBlock* frame) {
    for (const WhiteArea* a = frame->white_head; a != nullptr; a = a->next)
        for (const WhiteArea* b = a->next; b != nullptr; b = b->next)
            if (if_bs_rect_overlap(*a, *b)) return true;
    return false;
}

bool holds_text(const RectBlock* frame, const WhiteArea* white) {
    for (const RectBlock* b = frame->text_head; b != nullptr; b = b->next)
        if (b->ground_no == white->serial && b->width > settings.HSPOINTI) return true;
    return false;
}

/// Whether white areas stand beside the leftmost one: one of one, or one of two.
bool stands_in_a_row(const RectBlock* frame) {
    const WhiteArea* leftmost = frame->white_head;
    for (const WhiteArea* w = frame->white_head; w != nullptr; w = w->next)
        if (w->x0 < leftmost->x0) leftmost = w;
    for (const WhiteArea* w = frame->white_head; w != nullptr; w = w->next)
        if (w != leftmost && kColumns.overlap(*w, *leftmost) <= kHalf) return true;
    return false;
}

}  // namespace

int table_edge_thin(RectBlock* block) {
    const int dx = 2 * settings.HSPOINTI, dy = 2 * settings.VSPOINTI;
    const int corner_rows = std::max(dx, block->width * 17 / 1000);
    const int corner_columns = std::max(dy, block->height * 17 / 1000);

    const Allowance sides = {dx, dy, corner_rows};
    OuterEdges rows(block, block->y0, block->height, {block->x1, block->x0}, &WhiteArea::saved_y0,
                    &WhiteArea::saved_y1, &WhiteArea::saved_x0, &WhiteArea::saved_x1);
    const auto left = [&](int i) {
        const RowRecord* row = row_at(block, block->y0 + i);
        return row == nullptr ? 0 : std::abs(rows[i].start - row->pairs()[0].start);
    };
    const auto right = [&](int i) {
        const RowRecord* row = row_at(block, block->y0 + i);
        return row == nullptr ? 0 : std::abs(rows[i].end - row->pairs()[row->count - 1].end);
    };
    if (!side_is_thin(block->height, sides, left) || !side_is_thin(block->height, sides, right))
        return 0;

    max_vertical(block);
    const RunPair* profile = block->col_runs->pairs();
    const Allowance top_and_bottom = {dy, dx, corner_columns};
    OuterEdges columns(block, block->x0, block->width, {block->y1, block->y0}, &WhiteArea::saved_x0,
                       &WhiteArea::saved_x1, &WhiteArea::saved_y0, &WhiteArea::saved_y1);
    const auto top = [&](int i) { return std::abs(profile[i].start - columns[i].start); };
    const auto bottom = [&](int i) { return std::abs(profile[i].end - columns[i].end); };
    return side_is_thin(block->width, top_and_bottom, top) &&
           side_is_thin(block->width, top_and_bottom, bottom);
}

void if_broken_table(RectBlock* block) {
    if (!is_broken_table(block)) return;
    block->kind = kTable;
    block->flags |= kBrokenTable;
}

int test_frame_for_table(RectBlock* frame) {
    const bool small =
        frame->width < 2 * settings.MAXFONT_HRI || frame->height < 2 * settings.MAXFONT_VRI;
    if (spec_mode(Stage::kSingleCells) && small) return 1;
    if (spec_mode(Stage::kSmallTables) && small && has_two_cells(frame)) return 1;
    if (whites_overlap(frame)) return 0;
    for (const WhiteArea* w = frame->white_head; w != nullptr; w = w->next)
        if (!holds_text(frame, w)) return 0;
    return stands_in_a_row(frame) && fill_white_into_bound(frame) >= kMostlyWhite &&
           table_edge_thin(frame);
}

int most_cell_filled(RectBlock* block) {
    if (spec_mode(Stage::kLooseTables)) return 1;
    const Settings& s = settings;
    int big = 0;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        big += w->height >= s.HSFONT05 && w->width >= s.HSFONT05;

    Scratch<bool> holds(block->white_count + 1);
    for (const RectBlock* b = block->text_head; b != nullptr; b = b->next)
        if (b->ground_no <= block->white_count &&
            (b->height >= s.HSFONT05 || b->width >= s.VSFONT05))
            holds[b->ground_no] = true;
    const auto filled = std::count(holds + 1, holds + block->white_count + 1, true);
    constexpr int kFewBig = 4;
    return big > kFewBig ? filled >= big / 2 : filled >= 2;
}

}  // namespace nuv::layout
