// Dotted lines between the rows and columns of a table.
//
// The dots of a dotted rule look like small text. When a cell's components are known, those thin
// enough for a dot are grouped into rows and columns of dots; each leaves a record among the cell's
// gaps, and lone dots leave the text. Later the records of all cells are laid over one another:
// where a narrow column (or row) of the table gathers many of them at close intervals, there is a
// dotted line.
#include <algorithm>

#include "layout/nodes/blocks.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/profile.h"
#include "layout/tables/grid/grid.h"
#include "layout/tables/tables.h"

namespace nuv::layout {
namespace {

/// RectBlock::dot_class. What is negative leaves a record.
enum DotClass : int16_t {
    kNoDot = 0,
    kRowDot = -1,     // in a horizontal row of dots
    kColumnDot = -2,  // in a vertical one
    kCrossDot = -3,   // in both
    kThinUpright = -11,
    kThinLevel = -12,
    kTooLarge = -100,
};
/// RectBlock::dot_lone of a few dots beside text, such as the dot of an i.
constexpr int16_t kBesideText = -1;
/// And of a dot with text on both sides, such as a decimal point. It is no part of a line.
constexpr int16_t kWithinText = -2;

/// LineGap::kind of a record: this bit, and those of the lines that it may be a dot of. The bit
/// tells records from the separators in the same list.
constexpr int kDotRecord = 0x40, kOfRow = 1, kOfColumn = 2;

// ---- the dots of one cell

void record_dot(const RectBlock* dot, RectBlock* cell) {
    if (dot->dot_lone == kWithinText) return;
    const int lines = dot->dot_class >= kCrossDot ? -dot->dot_class : 0;
    new_linegap(*dot, kDotRecord | lines, cell);
}

/// Whether the block is narrow enough for a dot of a vertical line. Classifies large blocks and
/// pieces of thin rules.
bool cc_sizechk_v(RectBlock* b) {
    const Settings& s = settings;
    if (b->flags & kContainer) return false;
    if (b->height >= s.MAXFONT_VRI && b->width >= s.MAXFONT_HRI) {
        b->dot_class = kTooLarge;
        return false;
    }
    if (b->height > s.MAXFONT_VRI / 3 &&
        (b->width <= s.HSPOINTI || (b->runs != nullptr && max_horizontal(b) <= s.HSPOINTI))) {
        b->dot_class = kThinUpright;
        return false;
    }
    return b->width <= s.HSPOINTI;
}

/// The same for a horizontal line.
bool cc_sizechk_h(RectBlock* b) {
    const Settings& s = settings;
    if (b->dot_class < kColumnDot || (b->flags & kContainer)) return false;
    if (b->width > s.MAXFONT_HRI / 3 &&
        (b->height <= s.VSPOINTI || (b->runs != nullptr && max_vertical(b) <= s.VSPOINTI))) {
        b->dot_class = kThinLevel;
        return false;
    }
    return b->height <= s.VSPOINTI;
}

/// Groups the dots of one cell.
class DotGrouping {
  public:
    DotGrouping(RectBlock* components, RectBlock* cell, int text_height)
        : components_(components),
          cell_(cell),
          text_height_(text_height),
          room_(count()),
          blocks_(room_, false) {}

    /// Classifies all blocks, and groups the dots among them when asked to.
    void group_columns(bool group) {
        fill(cc_sizechk_v, [](const RectBlock* b) { return b->width < settings.HSPOINTI; });
        if (!group) return;
        std::stable_sort(begin(), dots_end(), [](const RectBlock* a, const RectBlock* b) {
            return a->x0 != b->x0 ? a->x0 < b->x0 : a->y0 < b->y0;
        });
        for (RectBlock **p = begin(), **end; p != dots_end(); p = end) {
            end = p + 1;
            if ((*p)->dot_class < 0) continue;
            end = group_end(p, kColumns);
            constexpr int kFew = 3;
            const bool lone =
                end - p < kFew && any_tall([&](const RectBlock* o) {
                    return kColumns.meet(**p, *o) || white_between(**p, *o) < text_height_;
                });
            for (RectBlock** dot = p; dot != end; dot++) {
                (*dot)->dot_class = kColumnDot;
                if (lone || (end - p < kFew && beside_digit(*dot))) (*dot)->dot_lone = kBesideText;
                if (end - p < kFew && is_within_text(*dot)) (*dot)->dot_lone = kWithinText;
            }
        }
    }

    void group_rows(bool group) {
        fill(cc_sizechk_h, [](const RectBlock* b) { return b->height < settings.VSPOINTI; });
        if (!group) return;
        std::stable_sort(begin(), dots_end(), [](const RectBlock* a, const RectBlock* b) {
            return a->y0 != b->y0 ? a->y0 < b->y0 : a->x0 < b->x0;
        });
        for (RectBlock **p = begin(), **end; p != dots_end(); p = end) {
            end = p + 1;
            if ((*p)->dot_class <= kCrossDot) continue;
            end = group_end(p, kRows);
            if (end - p == 1 && (*p)->dot_lone != kWithinText &&
                any_tall([&](const RectBlock* o) { return kColumns.meet(**p, *o); }))
                (*p)->dot_lone = kBesideText;
            for (RectBlock** dot = p; dot != end; dot++)
                (*dot)->dot_class = (*dot)->dot_class == kColumnDot ? kCrossDot : kRowDot;
        }
    }

  private:
    /// Whether higher blocks stand close on both sides or, beside a stroke, right next to it.
    /// Narrow digits are candidates themselves. A stroke alone in its cell is a digit.
    bool is_within_text(const RectBlock* dot) {
        const bool stroke = dot->height > settings.VSPOINTI;
        if (stroke && dots_ + others_ == 1) return true;
        const int near = stroke ? text_height_ / 2 : text_height_ - 1;
        bool left = false, right = false;
        const auto look = [&](const RectBlock* o) {
            if (o == dot || o->height <= settings.VSPOINTI || !kRows.meet(*dot, *o) ||
                white_between(*dot, *o) > near)
                return;
            left |= o->x0 < dot->x0;
            right |= o->x1 > dot->x1;
        };
        std::for_each(begin(), dots_end(), look);
        std::for_each(begin() + room_ - others_, begin() + room_, look);
        return stroke ? left || right : left && right;
    }
    static int white_between(const Rect& a, const Rect& b) {
        return std::max(a.x0, b.x0) - std::min(a.x1, b.x1) - 1;
    }

    int count() const {
        int n = count_block(components_) + count_block(cell_->text_head);
        for (const RectBlock* t = cell_->text_head; t != nullptr; t = t->next)
            if (t->flags & kContainer) n += count_block(t->text_head);
        return n;
    }

    /// Candidates stand at the front, the others at the back. Of a container its thin children are
    /// candidates.
    template <class Check, class Thin>
    void fill(Check check, Thin thin) {
        dots_ = others_ = 0;
        const auto enter = [&](RectBlock* b, bool dot) {
            blocks_[dot ? dots_++ : room_ - ++others_] = b;
        };
        for (RectBlock* c = components_; c != nullptr; c = c->next)
            enter(c, check(c));
        for (RectBlock* t = cell_->text_head; t != nullptr; t = t->next) {
            enter(t, check(t));
            if (!(t->flags & kContainer)) continue;
            for (RectBlock* u = t->text_head; u != nullptr; u = u->next)
                if (thin(u)) enter(u, true);
        }
    }
    RectBlock** begin() { return blocks_.get(); }
    RectBlock** dots_end() { return begin() + dots_; }

    /// The end of the dots that begin within the first one's extent.
    RectBlock** group_end(RectBlock** first, const Axis& axis) {
        return std::find_if(first + 1, dots_end(), [&](const RectBlock* b) {
            return b->*axis.first > (*first)->*axis.last;
        });
    }
    template <class Test>
    bool any_tall(Test test) {
        return std::any_of(begin() + room_ - others_, begin() + room_, [&](const RectBlock* o) {
            return o->height > settings.VSPOINTI && test(o);
        });
    }
    /// Narrow digits are candidates themselves.
    bool beside_digit(const RectBlock* dot) {
        return std::any_of(begin(), dots_end(), [&](const RectBlock* o) {
            return o != dot && o->height > settings.VSPOINTI && kRows.meet(*dot, *o) &&
                   white_between(*dot, *o) < text_height_;
        });
    }

    RectBlock* components_;
    RectBlock* cell_;
    int text_height_;
    int room_, dots_ = 0, others_ = 0;
    Scratch<RectBlock*> blocks_;
};

/// Text so low that dots may be part of it.
bool is_small_text(int text_height) {
    const int point = std::min(settings.HSPOINTI, settings.VSPOINTI);
    return text_height <= (point < 5 ? 4 : point);
}

void check_text_cc_b5(RectBlock* components, RectBlock* cell, int text_height) {
    if (components == nullptr && cell->text_head == nullptr) return;
    const bool small = is_small_text(text_height);
    const WhiteArea* white = cell->white_head;
    DotGrouping dots(components, cell, text_height);
    dots.group_columns(!small || (white != nullptr && white->width >= settings.HSFONT));
    dots.group_rows(!small || (white != nullptr && white->height >= settings.HSFONT));
}

void record_text_child(RectBlock* text, RectBlock* cell) {
    if (text->flags & kContainer) {
        for (RectBlock* u = text->text_head; u != nullptr; u = u->next) {
            if (u->dot_class < 0) record_dot(u, cell);
            u->dot_class = u->dot_lone = 0;
        }
        return;
    }
    if (text->dot_class < 0) {
        const bool tiny = text->width <= settings.HSPOINTI && text->height <= settings.VSPOINTI;
        if (tiny && text->dot_lone >= 0) remove_textblock(text, cell);
        record_dot(text, cell);
    }
    text->dot_class = text->dot_lone = 0;
}

void add_text(RectBlock* component, RectBlock* cell) {
    component->kind = kText;
    append_node(cell->texts(), component);
    cell->text_count++;
}

void add_component(RectBlock* component, RectBlock* cell) {
    component->dot_class = component->dot_lone = 0;
    component->ground_no = cell->serial;
    if (component->width > 2 * settings.HSFONT15 && component->height > 2 * settings.VSFONT15) {
        component->kind = kPicture;
        append_node(cell->nontexts(), component);
        return;
    }
    add_text(component, cell);
}

/// Whether pieces that would all go as dots and strokes are letters of small print: one is higher
/// than a dot, and has another close beside it. A lone piece may be a word that hangs together.
bool has_letter(const RectBlock* pieces, int text_height) {
    if (pieces != nullptr && pieces->next == nullptr) {
        const int width = pieces->width, height = pieces->height;
        return height >= settings.VSPOINTI &&  // no rule
               (width > height || (height > text_height && 2 * width >= height));
    }
    for (const RectBlock* a = pieces; a != nullptr; a = a->next)
        for (const RectBlock* b = pieces; b != nullptr && a->height > settings.VSPOINTI;
             b = b->next)
            if (a != b && kRows.meet(*a, *b) && kColumns.distance(*a, *b) <= text_height)
                return true;
    return false;
}

/// Whether a cell holds nothing larger than a dot.
bool is_empty(const RectBlock* cell) {
    for (const RectBlock* t = cell->text_head; t != nullptr; t = t->next)
        if (t->width > settings.HSPOINTI || t->height > settings.VSPOINTI) return false;
    return cell->nt_head == nullptr;
}

/// Enters a stroke or a dot as a separator of the cell; whether it is text all the same.
bool enter_separator(RectBlock* b, RectBlock* cell) {
    const int dot_class = b->dot_class;
    const bool lone = b->dot_lone < 0;
    b->dot_class = b->dot_lone = 0;
    if (dot_class >= 0 || dot_class == kTooLarge) return true;
    const bool stroke = dot_class == kThinUpright || dot_class == kThinLevel;
    const bool upright = dot_class == kThinUpright || dot_class == kColumnDot ||
                         (dot_class == kCrossDot && b->height > b->width);
    new_linegap(*b, upright ? kVertical : kHorizontal, cell);
    const bool tiny = b->width <= settings.HSPOINTI && b->height <= settings.VSPOINTI;
    return lone || !(stroke || tiny);
}

// ---- the lines of a table

/// One direction of dotted lines: across is the direction in which several of them follow.
struct DotSearch {
    Axis across, along;
    int record;     // bit of the records that count
    int line_kind;  // of the lines found
    int fewest, enough;
    int thickness;     // widest dot
    int shortest;      // line
    int widest_blank;  // between two dots
};

struct Range {
    int first, last;
    int length() const { return last - first + 1; }
};

/// Widens a peak to `width` positions, where the ones beside it are high too.
Range enlarge_mw(const Profile& profile, Range run, Range peak, int most, int width, int enough) {
    const int high = std::max(most / 3, 3 * enough);
    const auto take = [&](bool left, int value) {
        if (value <= high || peak.length() >= width) return;
        left ? peak.first-- : peak.last++;
    };
    while (peak.length() < width) {
        const int before = peak.length();
        const int left = peak.first > run.first ? profile[peak.first - 1] : 0;
        const int right = peak.last < run.last ? profile[peak.last + 1] : 0;
        const bool left_first = right < left;
        take(left_first, left_first ? left : right);
        take(!left_first, left_first ? right : left);
        if (peak.length() == before) break;
    }
    return peak;
}

/// Whether a run of the profile holds a peak as narrow as a line; narrows the run to it.
bool is_grouped(const Profile& profile, Range& run, int width, const DotSearch& search) {
    int most = 0;
    Range peak = {run.first, run.first};
    for (int i = run.first; i <= run.last; i++) {
        if (profile[i] > most) {
            most = profile[i];
            peak = {i, i};
        } else if (profile[i] == most) {
            peak.last = i;
        }
    }
    if (most < search.fewest || peak.length() > width) return false;
    if (run.length() <= width) return true;
    if (most - 1 < search.fewest) return false;
    run = peak.length() < width ? enlarge_mw(profile, run, peak, most, width, search.enough) : peak;
    return true;
}

/// A stretch of dots in the making.
struct Stretch {
    Range range;
    int dots, blank, all_blanks, wide;

    bool is_line(const DotSearch& search) const {
        const int length = range.length(), blanks = all_blanks * 100 / length;
        const int wide_share = wide > 1 ? wide * 100 / dots : wide;
        if (dots < search.fewest || length < search.shortest) return false;
        if (dots < search.enough && wide_share >= 1) return false;
        if (length > 8 * search.shortest) return blanks < 71 && wide_share < 60;
        return blanks < 67 && (wide_share < 1 || blanks < 61) && wide_share < 11;
    }
};

/// The next dotted stretch from `start` on; answers where to go on looking, or -1.
int dotline(const Profile& profile, int start, Range* found, const DotSearch& search) {
    Stretch s{};
    bool open = false;
    for (int i = start; i <= profile.last(); i++) {
        const int value = profile[i];
        if (!open) {
            open = value > 0;
            s = {{i, i}, 1, 0, 0, 0};
        } else if (value > 0 && i != profile.last()) {
            s.range.last = i;
            if (s.blank > 0) {
                s.dots++;
                s.all_blanks += s.blank;
                s.wide += value > search.thickness;
            }
            s.blank = 0;
        } else if (++s.blank > search.widest_blank || i == profile.last()) {
            if (s.is_line(search)) {
                *found = s.range;
                return i + 1;
            }
            open = false;
        }
    }
    return -1;
}

void insert_dotline(RectBlock* table, const Rect& rect, int kind) {
    LineGap* gap = bm_new<LineGap>();
    static_cast<Rect&>(*gap) = rect;
    gap->kind = static_cast<uint8_t>(kind | kDottedLine);
    gap->next = table->gap_head;
    table->gap_head = gap;
    if (table->gap_tail == nullptr) table->gap_tail = gap;
}

void find_lines(RectBlock* table, LineGap** records, int count, const DotSearch& search) {
    constexpr int kMany = 256;  // so many that scattered ones would form runs
    const Axis &across = search.across, &along = search.along;
    Profile dots(table->*across.first, table->*across.last);
    Profile sizes(table->*along.first, table->*along.last);
    int used = 0;
    for (int i = 0; i < count; i++) {
        if (!(records[i]->kind & search.record)) continue;
        dots.add(records[i]->*across.first, records[i]->*across.last);
        used++;
    }
    if (used < search.fewest) return;

    int64_t base = 0;
    if (used > kMany) {
        for (int i = dots.first(); i <= dots.last(); i++)
            base += dots[i];
        base /= 2 * (dots.last() - dots.first() + 1);
    }
    for (int i = dots.first(); i <= dots.last(); i++) {
        if (dots[i] <= base) continue;
        Range run = {i, i};
        int peak = 0;
        for (; i <= dots.last() && dots[i] > base; i++) {
            run.last = i;
            peak = std::max(peak, dots[i]);
        }
        const int width = peak > 4 * search.enough ? std::max(2 * search.thickness, 4)
                                                   : std::max(search.thickness, 3);
        if (peak < search.fewest || !is_grouped(dots, run, width, search)) continue;

        sizes.clear();
        for (int r = 0; r < count; r++) {
            const LineGap* record = records[r];
            if ((record->kind & search.record) && record->*across.first <= run.last &&
                record->*across.last >= run.first)
                sizes.add(record->*along.first, record->*along.last, across.length(*record));
        }
        Range line;
        for (int at = sizes.first(); (at = dotline(sizes, at, &line, search)) >= 0;) {
            Rect rect;
            rect.*across.first = static_cast<int16_t>(run.first);
            rect.*across.last = static_cast<int16_t>(run.last);
            rect.*along.first = static_cast<int16_t>(line.first);
            rect.*along.last = static_cast<int16_t>(line.last);
            insert_dotline(table, rect, search.line_kind);
        }
    }
}

int widest_dot(int point) {
    return point + 1 < 4 ? 2 : (point + 1) / 2;
}

/// Takes the records out of a cell's gaps: whoever reads those would split text at every dot.
void remove_dot_records(RectBlock* cell) {
    LineGap* gap = cell->gap_head;
    cell->gap_head = cell->gap_tail = nullptr;
    for (LineGap* next; gap != nullptr; gap = next) {
        next = gap->next;
        if (!(gap->kind & kDotRecord)) append_gap(gap, cell);
    }
}

}  // namespace

void b5_prepare_dotline(RectBlock* cell, RectBlock* components, int text_height) {
    check_text_cc_b5(components, cell, text_height);
    for (RectBlock *t = cell->text_head, *next; t != nullptr; t = next) {
        next = t->next;
        record_text_child(t, cell);
    }
    const bool small = is_small_text(text_height);
    RectBlock *dropped = nullptr, *last_dropped = nullptr;
    for (RectBlock *c = components, *next; c != nullptr; c = next) {
        next = c->next;
        if (c->dot_class == kTooLarge) continue;
        if (c->dot_class < 0) {
            record_dot(c, cell);
            if (!small && c->dot_lone >= 0) {
                (last_dropped != nullptr ? last_dropped->next : dropped) = c;
                last_dropped = c;
                c->next = nullptr;
                continue;
            }
        }
        add_component(c, cell);
    }
    if (!is_empty(cell) || !has_letter(dropped, text_height)) return;
    for (RectBlock* next; dropped != nullptr; dropped = next) {
        next = dropped->next;
        add_component(dropped, cell);
    }
}

void check_text_cc(RectBlock* cell, RectBlock* components, int text_height) {
    if (components == nullptr && cell->text_head == nullptr) return;
    DotGrouping dots(components, cell, text_height);
    dots.group_columns(true);
    dots.group_rows(true);
    for (RectBlock *t = cell->text_head, *next; t != nullptr; t = next) {
        next = t->next;
        for (RectBlock* u = t->text_head; u != nullptr; u = u->next)
            u->dot_class = u->dot_lone = 0;
        if (!enter_separator(t, cell)) remove_textblock(t, cell);
    }
    for (RectBlock *c = components, *next; c != nullptr; c = next) {
        next = c->next;
        if (c->dot_class == kTooLarge || !enter_separator(c, cell)) continue;
        c->ground_no = cell->serial;
        add_text(c, cell);
    }
}

void b5_dotlines(RectBlock* table, uint32_t mode) {
    constexpr int kFewRecords = 256;
    int count = 0;
    for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        count += count_nodes(cell->gap_head);
    if (count == 0) return;
    Scratch<LineGap*> records(count);
    int dots = 0;
    for (const RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        for (LineGap* gap = cell->gap_head; gap != nullptr; gap = gap->next)
            if (gap->kind & kDotRecord) records[dots++] = gap;

    const Settings& s = settings;
    const bool short_dots = (mode & kModeShortDots) != 0;
    const bool lenient = short_dots && count <= kFewRecords;
    const int fewest = lenient ? 3 : 4, enough = lenient ? 5 : 6;
    find_lines(table, records, dots,
               {kColumns, kRows, kOfColumn, kVertical, fewest, enough, widest_dot(s.HSPOINTI),
                short_dots ? s.VSFONT * 4 / 5 : s.VSFONT, s.VSFONT064});
    find_lines(table, records, dots,
               {kRows, kColumns, kOfRow, kHorizontal, fewest, enough, widest_dot(s.VSPOINTI),
                s.HSFONT, s.HSFONT064});

    for (RectBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        remove_dot_records(cell);
}

}  // namespace nuv::layout
