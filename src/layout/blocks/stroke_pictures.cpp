// Pictures drawn with a few straight strokes: a bracket, a corner, an open box, a joint of rules.
//
// The outline is taken apart: narrow pieces that continue from row to row are vertical strokes,
// what is left are horizontal bars. At most four of each may come out, and they must meet in one of
// a few fixed ways.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "layout/blocks/nontext.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/runs.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr int kMostLines = 4;

int widest_stroke() {
    return 2 * settings.HSPOINTI;
}
int start_of(RunPair run) {
    release(run);
    return run.start;
}

/// Up to four strokes, or bars.
struct Lines {
    int count = 0;
    Rect line[kMostLines];

    const Rect& operator[](int i) const { return line[i]; }
    bool add(const Rect& rect) {
        if (count == kMostLines) return false;
        line[count++] = rect;
        return true;
    }
};

// ---- taking the outline apart

enum class Row { kEnds, kContinues };

/// Whether a row has runs only on one side of the columns.
bool passes_by(const RowRecord* row, const Rect& line) {
    if (row == nullptr || row->count == 0) return true;
    return row->pairs()[row->count - 1].end < line.x0 || start_of(row->pairs()[0]) > line.x1;
}

/// Takes the piece of a row that continues a stroke. It may leave the stroke's columns a little.
Row continue_stroke(RowRecord* row, const Rect& stroke) {
    if (passes_by(row, stroke)) return Row::kEnds;
    const int play = settings.HSPOINTI;
    for (int i = 0; i < row->count; i++) {
        RunPair& run = row->pairs()[i];
        if (taken(run) || run.end < stroke.x0) continue;
        if (run.start > stroke.x1 || run_length(run) > widest_stroke() ||
            run.start < stroke.x0 - play || run.end > stroke.x1 + play)
            return Row::kEnds;
        take(run);
        return Row::kContinues;
    }
    return Row::kEnds;
}

/// Takes all pieces of a row that continue a bar, which grows with them. A piece further right does
/// not end a bar that goes on in this row: a side broken in two is two bars, however thick.
Row continue_bar(RowRecord* row, Rect& bar) {
    if (passes_by(row, bar)) return Row::kEnds;
    bool any = false;
    for (int i = 0; i < row->count; i++) {
        RunPair& run = row->pairs()[i];
        if (taken(run)) {
            if (i == row->count - 1 && !any) return Row::kEnds;
            continue;
        }
        if (run.start > bar.x1) return any ? Row::kContinues : Row::kEnds;
        if (run.end < bar.x0) continue;
        bar.x0 = std::min(bar.x0, run.start);
        bar.x1 = std::max(bar.x1, run.end);
        take(run);
        any = true;
    }
    return Row::kContinues;
}

/// Starts a line at every piece that `may_start`, follows it down with `go_on` and hands it to
/// `record`. False as soon as `record` refuses one.
template <class MayStart, class GoOn, class Record>
bool trace_lines(const RectBlock* block, MayStart may_start, GoOn go_on, Record record) {
    for (int y = block->y0; y <= block->y1; y++) {
        RowRecord* row = block->runs[y - block->y0];
        for (int i = 0; row != nullptr && i < row->count; i++) {
            RunPair& run = row->pairs()[i];
            if (taken(run) || !may_start(run)) continue;
            Rect line{run.start, run.end, static_cast<int16_t>(y), static_cast<int16_t>(y)};
            take(run);
            while (line.y1 < block->y1 &&
                   go_on(block->runs[line.y1 + 1 - block->y0], line) == Row::kContinues)
                line.y1++;
            if (!record(line)) return false;
        }
    }
    return true;
}

bool add_stroke(const Rect& stroke, Lines& strokes) {
    if (stroke.y1 - stroke.y0 <= 2 * settings.HSPOINTI) return true;  // too short to count
    for (int i = 0; i < strokes.count; i++) {
        Rect& k = strokes.line[i];
        const bool touch = stroke.x0 <= k.x1 + 1 && stroke.x1 >= k.x0 - 1 &&
                           stroke.y0 <= k.y1 + 1 && stroke.y1 >= k.y0 - 1;
        const bool share_columns = (stroke.x0 < k.x1 && k.x0 <= stroke.x1) || stroke.x0 == k.x1;
        constexpr int kLongTogether = 60;
        const int length = (k.y1 - k.y0 + 1) + (stroke.y1 - stroke.y0 + 1);
        if (!touch || (!share_columns && length < kLongTogether)) continue;
        k.y0 = std::min(k.y0, stroke.y0);
        k.y1 = std::max(k.y1, stroke.y1);
        return true;
    }
    return strokes.add(stroke);
}

bool add_bar(const Rect& bar, Lines& bars) {
    if (bar.y1 - bar.y0 > widest_stroke()) return false;
    for (int i = 0; i < bars.count; i++) {
        Rect& k = bars.line[i];
        if (bar.y0 <= k.y1 + 1 && bar.y1 >= k.y0 - 1 && k.x1 >= bar.x0 && k.x0 <= bar.x1) {
            compare_rect(bar, k);
            return true;
        }
    }
    return bars.add(bar);
}

bool take_apart(const RectBlock* block, Lines& strokes, Lines& bars) {
    const auto narrow = [](RunPair run) { return run_length(run) <= widest_stroke(); };
    const auto any = [](RunPair) { return true; };
    return trace_lines(block, narrow, continue_stroke,
                       [&](const Rect& line) { return add_stroke(line, strokes); }) &&
           trace_lines(block, any, continue_bar,
                       [&](const Rect& line) { return add_bar(line, bars); });
}

// ---- do they meet?

bool near_x(int a, int b) {
    return std::abs(a - b) <= settings.HSPOINTI;
}
bool near_y(int a, int b) {
    return std::abs(a - b) <= settings.VSPOINTI;
}

/// A corner or a T: the bar at the stroke's head or foot.
bool check_JSOLID_1(const Rect& bar, const Rect& stroke) {
    return bar.y0 < stroke.y0 ? near_x(stroke.y0, bar.y1) : near_x(bar.y0, stroke.y1);
}

/// A stroke that joins an upper and a lower bar.
bool check_JSOLID_2(const Lines& bars, const Rect& stroke) {
    return near_x(stroke.y0, std::min(bars[0].y1, bars[1].y1)) &&
           near_x(stroke.y1, std::max(bars[0].y0, bars[1].y0));
}

/// Two strokes under or on a bar that reaches from one to the other, or the halves of one stroke
/// that a bar crosses.
bool check_JSOLID_3(const Rect& bar, const Lines& strokes) {
    const Rect &a = strokes[0], &b = strokes[1];
    if (std::abs((a.x0 + a.x1) / 2 - (b.x0 + b.x1) / 2) <= settings.HSPOINTI / 2)
        return near_x(bar.y0, std::min(a.y1, b.y1)) && near_x(bar.y1, std::max(a.y0, b.y0));

    const bool joined = bar.y0 < a.y0 ? near_x(bar.y1, a.y0) && near_x(bar.y1, b.y0)
                                      : near_x(bar.y0, a.y1) && near_x(bar.y0, b.y1);
    return joined && near_y(bar.x0, std::min(a.x1, b.x1)) && near_y(bar.x1, std::max(a.x0, b.x0));
}

/// A box. One side may be broken in two.
bool check_JSOLID_4(Lines& bars, Lines& strokes) {
    Rect *h = bars.line, *v = strokes.line;
    const auto join_bars = [](Rect& a, const Rect& b) {
        a.x0 = std::min(a.x0, b.x0);
        a.x1 = std::max(a.x1, b.x1);
    };
    const auto join_strokes = [](Rect& a, const Rect& b) {
        a.y0 = std::min(a.y0, b.y0);
        a.y1 = std::max(a.y1, b.y1);
    };
    if (bars.count == 3) {
        if (near_y(h[0].y0, h[1].y0)) {
            join_bars(h[0], h[1]);
            h[1] = h[2];
        } else {
            if (!near_y(h[1].y0, h[2].y0)) return false;
            join_bars(h[1], h[2]);
        }
    }
    if (strokes.count == 3) {
        if (near_x(v[0].x0, v[2].x0)) {
            join_strokes(v[0], v[2]);
        } else {
            if (!near_x(v[1].x0, v[2].x0)) return false;
            join_strokes(v[1], v[2]);
        }
    }

    const bool strokes_level = near_y(v[0].y0, v[1].y0) || near_y(v[0].y1, v[1].y1);
    const bool bars_level = near_x(h[0].x0, h[1].x0) || near_x(h[0].x1, h[1].x1);
    return strokes_level && bars_level &&
           near_y(std::min(h[0].y1, h[1].y1), std::min(v[0].y0, v[1].y0)) &&
           near_y(std::max(h[0].y0, h[1].y0), std::max(v[0].y1, v[1].y1)) &&
           near_x(std::min(v[0].x0, v[1].x0), std::min(h[0].x0, h[1].x0)) &&
           near_x(std::max(v[0].x1, v[1].x1), std::max(h[0].x1, h[1].x1));
}

/// An H: two columns of two strokes each, joined by a bar between them.
bool check_JSOLID_5(const Rect& bar, Lines& strokes) {
    Rect* v = strokes.line;
    if (near_x(v[0].x0, v[2].x0) && near_x(v[1].x0, v[3].x0))
        std::swap(v[1], v[2]);
    else if (near_x(v[0].x0, v[3].x0) && near_x(v[1].x0, v[2].x0))
        std::swap(v[1], v[3]);

    const auto crossed = [&bar](const Rect& a, const Rect& b) {
        return near_y(std::min(a.y1, b.y1), bar.y0) && near_y(std::max(a.y0, b.y0), bar.y1);
    };
    const int inner_left = std::min(std::max(v[0].x1, v[1].x1), std::max(v[2].x1, v[3].x1));
    const int inner_right = std::max(std::min(v[0].x0, v[1].x0), std::min(v[2].x0, v[3].x0));
    return crossed(v[0], v[1]) && crossed(v[2], v[3]) && near_x(bar.x0, inner_left) &&
           near_x(bar.x1, inner_right);
}

// ---- a box around text

/// Gives a box the text that its container held, in a white area that covers the inside.
void create_white_for_frame(RectBlock* container, RectBlock* box) {
    box->text_head = std::exchange(container->text_head, nullptr);
    box->text_tail = std::exchange(container->text_tail, nullptr);
    box->text_count = std::exchange(container->text_count, uint16_t{0});
    box->table = container->table = nullptr;  // they would name children that are gone

    WhiteArea* inside = bm_new<WhiteArea>();
    inside->serial = 1;
    inside->x0 = static_cast<int16_t>(box->x0 + 1);
    inside->x1 = static_cast<int16_t>(box->x1 - 1);
    inside->y0 = static_cast<int16_t>(box->y0 + 1);
    inside->y1 = static_cast<int16_t>(box->y1 - 1);
    for (RectBlock* b = box->text_head; b != nullptr; b = b->next) {
        compare_rect(*b, *inside);
        b->ground_no = inside->serial;
    }
    inside->set_size();
    inside->runs = full_runs(*inside);
    inside->flags |= kOutlineStored;
    box->white_head = box->white_tail = inside;
    box->white_count = 1;
}

}  // namespace

void if_JSOLID(RectBlock* block) {
    RectBlock* target = block->nt_head != nullptr ? block->nt_head : block;
    if (target->runs == nullptr) return;
    Lines strokes, bars;
    const bool few_lines = take_apart(target, strokes, bars);
    clean_mark(target);
    if (!few_lines) return;

    bool built = false, box = false;
    if (strokes.count == 1 && bars.count == 1)
        built = check_JSOLID_1(bars[0], strokes[0]);
    else if (strokes.count == 1 && bars.count == 2)
        built = check_JSOLID_2(bars, strokes[0]);
    else if (strokes.count == 2 && bars.count == 1)
        built = check_JSOLID_3(bars[0], strokes);
    else if (strokes.count == 4 && bars.count == 1)
        built = check_JSOLID_5(bars[0], strokes);
    else if (strokes.count + bars.count <= 5 && strokes.count >= 2 && bars.count >= 2)
        built = box = check_JSOLID_4(bars, strokes);

    if (built) target->flags |= kStrokePicture;
    if (box && target != block) create_white_for_frame(block, target);
}

}  // namespace nuv::layout
