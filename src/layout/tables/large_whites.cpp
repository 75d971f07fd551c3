// Division of large white areas at cracks.
//
// Where the inner rule of a table is broken by small gaps, the cells beside it run together to one
// large hole. The rule is still there as a column or row that is dark over nearly the whole length
// of the hole. It is closed in the map, and the hole is traced anew on both sides.
#include <algorithm>

#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"
#include "layout/tables/white_tables.h"
#include "layout/trace/trace.h"

namespace nuv::layout {
namespace {

constexpr int kSmallWhite = 1;  // flag of a white area during a division
constexpr int kNoGap = 19999;   // of a crack that doesn't exist

bool check_wsize(WhiteArea* w) {
    const Settings& s = settings;
    if ((w->width < 2 * s.HSFONT && w->height < s.VSFONT) ||
        (w->width < s.HSFONT && w->height < 2 * s.VSFONT)) {
        w->flags |= kSmallWhite;
        return false;
    }
    return w->height >= s.VSFONT / 2 && w->width >= s.HSFONT / 2;
}

/// Whether the white areas are large enough together; their common size.
bool prepare_size(const RectBlock* block, int* width, int* height) {
    const Settings& s = settings;
    if (block->white_head == nullptr) return false;
    Rect box = *block->white_head;
    for (const WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        compare_rect(*w, box);
    *width = kColumns.length(box);
    *height = kRows.length(box);
    if (*width < 2 * s.HSFONT || *height < 2 * s.VSFONT) return false;
    if (*width < s.MAXFONT_VRI && *height < s.MAXFONT_HRI) return false;
    for (WhiteArea* w = block->white_head; w != nullptr; w = w->next)
        check_wsize(w);
    return true;
}

/// Whether two white areas share both edges of a column or of a row.
bool aligned(const Rect& a, const Rect& b) {
    const auto near = [](int p, int q) { return std::abs(p - q) <= settings.HSPOINTI; };
    return (near(a.x0, b.x0) && near(a.x1, b.x1)) || (near(a.y0, b.y0) && near(a.y1, b.y1));
}

/// Whether the white area is entangled with another one, so that the two are no cells.
bool w_connected(const RectBlock* block, const WhiteArea* white) {
    for (const WhiteArea* v = block->white_head; v != nullptr; v = v->next)
        if (v != white && !(v->flags & kSmallWhite) && if_bs_rect_overlap(*v, *white) &&
            !aligned(*white, *v))
            return true;
    return false;
}

// ---- cracks

/// A dark column or row of a white area, and how many of its pixels are not.
struct Crack {
    int at, gap;
};

/// The darkest position strictly between two others.
Crack max_crack(const int16_t* histogram, int from, int to, int length, int widest_gap) {
    int at = -1, most = 0;
    for (int i = from + 1; i < to; i++)
        if (histogram[i] > most) {
            most = histogram[i];
            at = i;
        }
    const int gap = length - most;
    return at == -1 || gap > widest_gap ? Crack{-1, kNoGap} : Crack{at, gap};
}

/// Per inner column the rows that are dark there or just left of it.
void xhistogram(const WhiteArea* w, uint8_t** map, int16_t* histogram) {
    std::fill(histogram + w->x0, histogram + w->x1 + 1, int16_t{0});
    for (int y = w->y0; y <= w->y1; y++)
        for (int x = w->x0 + 1; x < w->x1; x++)
            histogram[x] += map[y][x - 1] != 0 || map[y][x] != 0;
}

/// Per inner row the columns that are dark there, just above or just below it.
void yhistogram(const WhiteArea* w, uint8_t** map, int16_t* histogram) {
    for (int y = w->y0 + 1; y < w->y1; y++) {
        histogram[y] = 0;
        for (int x = w->x0; x <= w->x1; x++)
            histogram[y] += map[y - 1][x] != 0 || map[y][x] != 0 || map[y + 1][x] != 0;
    }
}

struct Cracks {
    Crack column, row;
};

/// The cracks at which a white area may be divided, given the common size of the block's.
Cracks find_cracks(const RectBlock* block, const WhiteArea* w, int width, int height, int depth,
                   uint8_t** map) {
    const Settings& s = settings;
    constexpr Cracks kNone = {{-1, kNoGap}, {-1, kNoGap}};
    int margin_x = s.HSFONT05, margin_y = s.VSFONT05;
    int gap_x = w->width / 10, gap_y = w->height / 10;
    if (w_connected(block, w)) {
        if (w->width > width * 4 / 5) gap_x = w->width * 3 / 20;
        if (w->height > height * 4 / 5) gap_y = w->height * 3 / 20;
    } else {
        if (w->width <= width / 2 || w->height <= height / 2) return kNone;
        const int share10 = depth == 1 ? 4 : 6;
        if (width * share10 / 10 >= w->width && height * share10 / 10 >= w->height) return kNone;
        if (!spec_mode(Stage::kSingleCells)) {
            margin_x = s.HSFONT;
            margin_y = s.VSFONT;
        }
    }
    xhistogram(w, map, s.pub_list1);
    yhistogram(w, map, s.pub_list2);
    return {max_crack(s.pub_list1, w->x0 + margin_x, w->x1 - margin_x, w->height, gap_y),
            max_crack(s.pub_list2, w->y0 + margin_y, w->y1 - margin_y, w->width, gap_x)};
}

// ---- division

template <class Visit>
void each_run(const WhiteArea* w, int y0, int y1, Visit visit) {
    for (int y = y0; y <= y1; y++)
        if (const RowRecord* row = w->runs[y - w->y0])
            for (int i = 0; i < row->count; i++)
                visit(y, row->pairs()[i]);
}

void put_pseudo_vline(uint8_t** map, const WhiteArea* w, int x) {
    each_run(w, w->y0, w->y1, [&](int y, RunPair run) {
        if (run.start <= x && x <= run.end) map[y][x] = kBlack;
    });
}
void put_pseudo_hline(uint8_t** map, const WhiteArea* w, int at) {
    each_run(w, at, at, [&](int y, RunPair run) {
        std::fill(map[y] + run.start, map[y] + run.end + 1, uint8_t{kBlack});
    });
}

/// Forgets the trace of a white area, so that its parts can be traced.
void clear_codes(uint8_t** map, const WhiteArea* w) {
    each_run(w, w->y0, w->y1, [&](int y, RunPair run) {
        for (int x = run.start; x <= run.end; x++)
            map[y][x] &= 7;
    });
}

/// Traces the holes on both sides of a column into the holder.
void hsplit_white_at(RectBlock* holder, const WhiteArea* w, int x, uint8_t** map,
                     const TraceTables& tables) {
    each_run(w, w->y0, w->y1, [&](int y, RunPair run) {
        if (run.start < x && map[y][run.start] == kWhite)
            search_zero(map, run.start, y, holder, tables);
    });
    each_run(w, w->y0, w->y1, [&](int y, RunPair run) {
        if (run.end > x && map[y][run.end] == kWhite)
            search_zero(map, std::max<int>(run.start, x + 1), y, holder, tables);
    });
}
/// The same above and below a row.
void vsplit_white_at(RectBlock* holder, const WhiteArea* w, int at, uint8_t** map,
                     const TraceTables& tables) {
    const auto trace = [&](int y, RunPair run) {
        if (map[y][run.start] == kWhite) search_zero(map, run.start, y, holder, tables);
    };
    each_run(w, w->y0, at - 1, trace);
    each_run(w, at + 1, w->y1, trace);
}

/// Puts the pieces where the white area stood.
void replace_white(RectBlock* block, WhiteArea* white, RectBlock* holder) {
    while (WhiteArea* piece = holder->white_head) {
        unlink_node(holder->whites(), piece);
        insert_node_before(block->whites(), piece, white);
    }
    remove_white(block, white);
}

/// Divides a white area, and each piece once more; the number of divisions.
int xydiv_white(RectBlock* block, int width, int height, WhiteArea* w, uint8_t** map,
                const TraceTables& tables, int depth) {
    constexpr int kDeepest = 2;
    if (depth > kDeepest || (w->flags & kSmallWhite) || !check_wsize(w) || w->runs == nullptr)
        return 0;
    const Cracks cracks = find_cracks(block, w, width, height, depth, map);
    if (cracks.column.at == -1 && cracks.row.at == -1) return 0;

    RectBlock holder = {};
    if (cracks.row.gap < cracks.column.gap) {
        put_pseudo_hline(map, w, cracks.row.at);
        clear_codes(map, w);
        vsplit_white_at(&holder, w, cracks.row.at, map, tables);
    } else {
        put_pseudo_vline(map, w, cracks.column.at);
        clear_codes(map, w);
        hsplit_white_at(&holder, w, cracks.column.at, map, tables);
    }
    WhiteArea* piece = holder.white_head;
    WhiteArea* const successor = w->next;
    replace_white(block, w, &holder);
    if (piece == nullptr) return 0;

    int divisions = 1;
    for (WhiteArea* next; piece != successor; piece = next) {
        next = piece->next;
        divisions += xydiv_white(block, width, height, piece, map, tables, depth + 1);
    }
    return divisions;
}

}  // namespace

void divide_large_whites(RectBlock* block, uint8_t** map, const TraceTables& tables) {
    int width, height;
    if (!prepare_size(block, &width, &height)) return;
    const TraceTables outlines_only = {nullptr, tables.crossings};
    int divided = 0;
    for (WhiteArea *w = block->white_head, *next; w != nullptr; w = next) {
        next = w->next;
        divided += xydiv_white(block, width, height, w, map, outlines_only, 1) > 0;
    }
    int serial = 0;
    for (WhiteArea* w = block->white_head; w != nullptr; w = w->next) {
        w->flags &= static_cast<uint16_t>(~kSmallWhite);
        if (divided > 0) w->serial = static_cast<uint16_t>(++serial);
    }
    if (divided > 0) block->white_count = serial;
}

}  // namespace nuv::layout
