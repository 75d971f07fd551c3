// The components of table cells.
//
// A character that touches the ruling was traced as part of the table, so no white area holds it.
// Here every cell gets the black pixels of its rectangle that lie outside its white area, cut into
// components of their own. Before that, cells in reversed bands (white print on black) are dropped:
// their white areas are letters.
#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"
#include "layout/tables/ink_pieces.h"
#include "layout/tables/tables.h"
#include "layout/trace/block_ink.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

// ---- the table

/// The most frequent height of text in the cells, counting heights next to it too.
int normal_text_height(const RectBlock* table) {
    Scratch<int> count(table->height + 1);
    for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        for (const RectBlock* b = cell->text_head; b != nullptr; b = b->next)
            if (b->height <= table->height) count[b->height]++;
    int typical = settings.VSPOINTI, most = 0;
    for (int h = settings.VSPOINTI + 1; h < table->height - 1; h++) {
        const int near = count[h - 1] + count[h] + count[h + 1];
        if (near > most) {
            most = near;
            typical = h;
        }
    }
    return typical;
}

/// Visits the cells together with their white areas; cells without a partner come last. The visitor
/// may remove both.
template <class Visit>
void each_pair(RectBlock* table, Visit visit) {
    WhiteArea* white = table->white_head;
    for (RectBlock* cell = table->nt_head; cell != nullptr && white != nullptr;) {
        if (cell->white_head == nullptr || cell->white_head->saved_x1 == kNoWhiteOfTable) return;
        RectBlock* next_cell = cell->next;
        WhiteArea* next_white = white->next;
        visit(cell, white);
        cell = next_cell;
        white = next_white;
    }
}

/// Whether the white area of a reversed band is dirt. Where single cells count, what may be a cell
/// is kept.
bool noise_white(const RectBlock* cell, const WhiteArea* white, uint8_t** map) {
    if (!spec_mode(Stage::kSingleCells)) return true;
    const auto small = [](const ErectRect& r) {
        const Settings& s = settings;
        return r.height <= s.VSPOINTI || r.width <= s.HSPOINTI ||
               (r.height <= s.mid_h && r.width <= s.mid_h);
    };
    if (small(*white)) return true;
    if (white->part_count > 0)
        return std::count_if(white->parts, white->parts + white->part_count, [&](WhiteArea* part) {
                   return small(*part);
               }) >= white->part_count / 2;
    constexpr int kSolid = 100;
    for (RectBlock* b = cell->text_head; b != nullptr; b = b->next) {
        if (b->runs == nullptr) continue;
        block_density(map, b);
        if (b->density != kSolid) return false;
    }
    return true;
}

/// White areas cover at most half of a reversed row. A band of such rows higher than a line of text
/// loses the cells that lie in it.
void check_reversed_area(RectBlock* table, uint8_t** map) {
    Scratch<int> covered(table->height);
    const auto cover = [&](const ErectRect& r) {
        const int last = std::min<int>(r.y1, table->y1);
        for (int y = std::max(r.y0, table->y0); y <= last; y++)
            covered[y - table->y0] += r.width;
    };
    each_pair(table, [&](const RectBlock* cell, const WhiteArea* white) {
        if (white->part_count == 0) cover(*cell->white_head);
        for (int i = 0; i < white->part_count; i++)
            cover(*white->parts[i]);
    });

    const auto reversed = [&](int y) {
        const RowRecord* row = row_at(table, y);
        return covered[y - table->y0] <= (row != nullptr ? row_sum(row) : 0) / 2;
    };
    const int line = std::max(settings.mid_h, settings.HSFONT05);
    for (int y = table->y0; y <= table->y1; y++) {
        const int first = y;
        while (y <= table->y1 && reversed(y))
            y++;
        if (y - first <= line) continue;
        each_pair(table, [&](RectBlock* cell, WhiteArea* white) {
            if (white->y0 < first || white->y1 >= y || !noise_white(cell, white, map)) return;
            remove_white(table, white);
            remove_nontextblock(cell, table);
        });
    }
}

// ---- the outline of a cell

/// Runs of one row, in scratch memory for as many as a row can hold.
class RunList {
  public:
    RunList() : runs_(settings.LIST_SIZE, false) {}

    void clear() { count_ = 0; }
    void add(int start, int end) {
        if (count_ < settings.LIST_SIZE)
            runs_[count_++] = {static_cast<int16_t>(start), static_cast<int16_t>(end)};
    }
    /// Sorts the runs and merges those that overlap.
    void arrange() {
        std::sort(begin(), end(), [](RunPair a, RunPair b) { return a.start < b.start; });
        int last = 0;
        for (int i = 1; i < count_; i++) {
            if (runs_[i].start <= runs_[last].end)
                runs_[last].end = std::max(runs_[last].end, runs_[i].end);
            else
                runs_[++last] = runs_[i];
        }
        if (count_ > 0) count_ = last + 1;
    }
    RowRecord* row() {
        RowRecord* row = new_row(count_);
        std::copy(begin(), end(), row->pairs());
        return row;
    }
    int count() const { return count_; }
    RunPair operator[](int i) { return runs_[i]; }

  private:
    RunPair* begin() { return runs_.get(); }
    RunPair* end() { return runs_.get() + count_; }

    Scratch<RunPair> runs_;
    int count_ = 0;
};

void collect_white(const WhiteArea* white, int y, RunList& runs) {
    runs.clear();
    each_outline(white, [&](const WhiteArea* part) {
        if (y < part->y0 || y > part->y1) return;
        const RowRecord* row = part->runs[y - part->y0];
        for (int i = 0; i < row->count; i++)
            runs.add(row->pairs()[i].start, row->pairs()[i].end);
    });
    runs.arrange();
}

void add_black(const uint8_t* map_row, int x0, int x1, RunList& runs) {
    x0 = std::max(x0, 0);
    x1 = std::min(x1, settings.IMAGE_WIDTH - 1);
    for (int x = x0; x <= x1; x++) {
        if (!black(map_row[x])) continue;
        const int start = x;
        while (x < x1 && black(map_row[x + 1]))
            x++;
        runs.add(start, x);
    }
}

/// The black runs of the cell's columns before, between and after the white runs. A row without any
/// white counts as black.
void collect_black(const RectBlock* cell, const uint8_t* map_row, RunList& white, RunList& runs) {
    runs.clear();
    const int x0 = cell->x0, x1 = cell->x1, count = white.count();
    if (count == 0) {
        runs.add(x0, x1);
        return;
    }
    for (int i = 0; i <= count; i++) {
        const bool inner = i > 0 && i < count;
        const int before = i > 0 ? white[i - 1].end : x0 - 1;
        const int after = i < count ? white[i].start : x1 + 1;
        if (after > x1 && (before < x0 || (inner && before == x0))) {
            add_black(map_row, x0, x1, runs);
            continue;
        }
        const int first = std::max(before + 1, x0), last = std::min(after - 1, x1);
        const bool at_side = !inner || before < x0 || after > x1;
        if (at_side && first == last) continue;  // a single column beside the white is its edge
        add_black(map_row, first, last, runs);
    }
}

void build_outline(RectBlock* cell, const WhiteArea* white, uint8_t** map) {
    cell->runs = new_runs(cell->height);
    RunList white_runs, black_runs;
    for (int y = cell->y0; y <= cell->y1; y++) {
        collect_white(white, y, white_runs);
        collect_black(cell, map[y], white_runs, black_runs);
        cell->runs[y - cell->y0] = black_runs.row();
    }
    cell->flags |= kOutlineStored;
}

// ---- thin long runs

/// Whether a run is part of a horizontal rule: most of its columns hold little more than it. Small
/// print, whose letters touch on the map, is hardly higher than a thick rule.
bool is_rule(const RectBlock* cell, RunPair run) {
    const int length = run_length(run);
    if (length <= 3 * settings.mid_h) return false;
    const int thickest = std::min(settings.VSPOINTI, settings.mid_h / 2);
    const RunPair* columns = cell->col_runs->pairs() - cell->x0;
    const auto thin = std::count_if(columns + run.start, columns + run.end + 1,
                                    [=](RunPair c) { return run_length(c) <= thickest; });
    return thin > 2 * length / 3;
}

void remove_rules(RectBlock* cell) {
    forget_extents(cell);
    max_vertical(cell);
    for (int i = 0; i < cell->height; i++) {
        RowRecord* row = cell->runs[i];
        for (int r = 0; r < row->count;) {
            if (!is_rule(cell, row->pairs()[r])) {
                r++;
                continue;
            }
            std::copy(row->pairs() + r + 1, row->pairs() + row->count, row->pairs() + r);
            row->count--;
            // The profile is the newest node, so its place can be used again.
            bm_free_pmem(cell->col_runs, RowRecord::bytes(cell->width));
            forget_extents(cell);
            max_vertical(cell);
        }
    }
}

// ---- the table's cells

void set_cell_rectangle(RectBlock* cell) {
    if (cell->text_head == nullptr && cell->nt_head == nullptr) {
        copy_rect_erect(*cell->white_head, *cell);
        cell->kind = kGround;
        return;
    }
    copy_rect_erect(cell->text_head != nullptr ? *cell->text_head : *cell->nt_head, *cell);
    for (const RectBlock* head : {cell->text_head, cell->nt_head})
        for (const RectBlock* b = head; b != nullptr; b = b->next)
            compare_rect_erect(*b, *cell);
}

void table_cell_map(RectBlock* table, uint8_t** map) {
    max_vertical(table);  // later stages read the table's column profile
    settings.mid_h = normal_text_height(table);
    check_reversed_area(table, map);
    each_pair(table, [map](RectBlock* cell, WhiteArea* white) {
        if (cell->kind != kGround) whitepair_to_cc(cell, white, map);
        add_side_letters(cell, white, map);
    });
}

/// Gives the large grounds of a picture the text that touches their edges.
void search_grounds(RectBlock* picture, uint8_t** map) {
    const Settings& s = settings;
    for (RectBlock* ground = picture->nt_head; ground != nullptr; ground = ground->next) {
        if (ground->kind != kGround || ground->white_head == nullptr ||
            ground->height < s.VSFONT2 || ground->width < s.MAXFONT_HRI)
            continue;
        settings.mid_h = normal_text_height(picture);
        whitepair_to_cc(ground, ground->white_head, map);
    }
}

}  // namespace

RectBlock* make_new_cc(const RectBlock* cell) {
    InkPieces pieces(cell, *cell, InkSide::kInside);
    RectBlock *head = nullptr, *tail = nullptr;
    for (int i = 0; i < pieces.count(); i++) {
        RectBlock* component = pieces.make(i);
        (tail != nullptr ? tail->next : head) = component;
        tail = component;
    }
    return head;
}

void whitepair_to_cc(RectBlock* cell, WhiteArea* white, uint8_t** map) {
    // Later stages meet the parts from top to bottom.
    bbsort_wordoffset(white->parts, white->part_count, &WhiteArea::y0);
    build_outline(cell, white, map);
    remove_rules(cell);
    RectBlock* components = make_new_cc(cell);
    cell->runs = nullptr;
    forget_extents(cell);
    if (without_grids())
        check_text_cc(cell, components, settings.mid_h);
    else
        b5_prepare_dotline(cell, components, settings.mid_h);
    set_cell_rectangle(cell);
}

void table_manipulation(RectBlock* block, uint8_t** map) {
    for (RectBlock* c = block->nt_head; c != nullptr; c = c->next) {
        switch (c->kind) {
            case kTable:
                table_cell_map(c, map);
                if (c->white_head == nullptr) {
                    c->kind = kPicture;
                    c->nt_head = c->nt_tail = nullptr;
                    break;
                }
                for (RectBlock* cell = c->nt_head; cell != nullptr; cell = cell->next)
                    table_manipulation(cell, map);
                break;
            case kGround:
            case kPicture:
                if (c->kind == kPicture && spec_mode(Stage::kCircles)) search_grounds(c, map);
                table_manipulation(c, map);
                break;
            case kFrame:
            case kHalftone:
                table_manipulation(c, map);
                break;
        }
    }
}

}  // namespace nuv::layout
