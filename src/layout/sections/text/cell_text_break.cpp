// Fitting the text of a table's cells to what the whole table shows.
//
// Text of a cell that stands close together on one row is joined. Then the gaps between the text
// rows of all cells tell whether text taken for vertical writing is in truth horizontal, and those
// between the text columns where a line runs across two entries.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

// ---- gaps in a profile

/// How many texts cover each row or column of the map.
using Profile = Scratch<int>;

/// The last value before a gap, and the first one behind it. Grid lines count as gaps of no width.
struct Gap {
    int before, after;
};

/// Room for the gaps of a profile of this length. A gap takes up two values at least.
class Gaps {
  public:
    Gaps(int length, int grid_lines) : list_(length + grid_lines + 2) {}
    void add(int before, int after) { list_[count_++] = {before, after}; }
    int count() const { return count_; }
    const Gap& operator[](int i) { return list_[i]; }

  private:
    Scratch<Gap> list_;
    int count_ = 0;
};

/// Makes a rise over several values a step at its foot, seen from `from` towards `to`.
void sharpen(Profile& profile, int from, int to) {
    const int step = from <= to ? 1 : -1;
    int level = 0, foot = 0;
    bool rising = false;
    for (int i = from; i != to + step; i += step) {
        if (profile[i] > level) {
            if (!rising) foot = i;
            for (int j = foot; j != i; j += step)
                profile[j] = profile[i];
            rising = true;
        } else if (profile[i] < level) {
            rising = false;
        }
        level = profile[i];
    }
}
void bhis_fm(Profile& profile, int first, int last) {
    sharpen(profile, first, last);
    sharpen(profile, last, first);
}

/// Any dip between text rows is a gap. Between columns one must be clear of text, or far emptier
/// than both its sides.
bool parts_columns(int bottom, int drop, int rise) {
    constexpr int kNearlyEmpty = 3, kDeep = 4;
    return (bottom == 0 && drop > 1 && rise > 1) ||
           (bottom < kNearlyEmpty && std::min(drop, rise) - bottom > kDeep);
}

void str_sep(bool columns, Profile& profile, int from, int to, Gaps& gaps) {
    int last = 0, start = -1;
    for (int i = from; i <= to; i++) {
        const int value = profile[i];
        if (value < last && start < 0) start = i;
        if (value > last && start >= 0) {
            const int drop = profile[start - 1] - profile[start], rise = value - last;
            if (!columns || parts_columns(last, drop, rise)) gaps.add(start - 1, i);
            start = -1;
        }
        last = value;
    }
}

/// The gaps from `from` to `to` that lie within a range: the first and last, or false.
bool gaps_within(Gaps& gaps, int from, int to, int low, int high, int* first, int* last) {
    *first = *last = -1;
    for (int i = from; i <= to; i++) {
        if (low >= gaps[i].before) continue;
        if (*first < 0) *first = i;
        if (high <= gaps[i].after) break;
        *last = i;
    }
    return *last >= 0;
}

// ---- texts of a table

/// Visits the first text of each cell.
template <class Visit>
void each_cell_text(const SectionBlock* table, Visit visit) {
    for (const SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        if (cell->text_head != nullptr) visit(cell->text_head);
}

int avr_line_height(const SectionBlock* text) {
    int count = 0, sum = 0;
    for (const TextLine* line = text->line_head; line != nullptr; line = line->next) {
        if (line->height < settings.VSPOINTI) continue;
        count++;
        sum += line->height;
    }
    return count == 0 ? 0 : sum / count;
}

/// The mean over all texts of the table that aren't vertical.
int text_height(const SectionBlock* table) {
    int count = 0, sum = 0;
    for (const SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
        for (const SectionBlock* text = cell->text_head; text != nullptr; text = text->next) {
            if (text->dir == kVertical) continue;
            count++;
            sum += avr_line_height(text);
        }
    return count == 0 ? 0 : sum / count;
}

bool combine_a_pair(SectionBlock* cell, int limit) {
    for (SectionBlock* a = cell->text_head; a != nullptr; a = a->next)
        for (SectionBlock* b = cell->text_head; b != nullptr; b = b->next) {
            if (a == b || !kRows.meet(*a, *b) || kColumns.distance(*a, *b) >= limit) continue;
            combine_section(a, b, cell);
            reconfigure_sec_of_line(a);
            return true;
        }
    return false;
}

void combine_close_secs(SectionBlock* cell, int height) {
    const int limit = std::max(settings.HSPOINTI, height / 2);
    while (combine_a_pair(cell, limit)) {
    }
}

// ---- lines

void reconfigure_line(TextLine* line) {
    if (line->first_block != nullptr) copy_rect_erect(rect_around(line->first_block), *line);
}

void isort_cc_in_line(TextLine* line) {
    Scratch<RectBlock*> blocks(count_block(line->first_block));
    int n = 0;
    for (RectBlock* b = line->first_block; b != nullptr; b = b->next)
        blocks[n++] = b;
    hpsort_wordoffset(blocks.get(), n, &RectBlock::x0);
    relink(line->blocks(), blocks.get(), n);
}

/// Moves what follows a block into a new line behind this one.
TextLine* split_line(SectionBlock* text, TextLine* line, RectBlock* last) {
    if (last == nullptr || last == line->last_block) return line;
    TextLine* rest = bm_new<TextLine>();
    rest->first_block = last->next;
    rest->last_block = line->last_block;
    rest->first_block->prev = nullptr;
    last->next = nullptr;
    line->last_block = last;
    insert_node_after(text->lines(), rest, line);
    text->line_count++;
    reconfigure_line(line);
    reconfigure_line(rest);
    return rest;
}

/// Whether a line belongs to the one before it.
bool same_line(const TextLine* upper, const TextLine* line) {
    const Settings& s = settings;
    const int upper_x = cover_range(upper->x0, upper->x1, line->x0, line->x1);
    const int upper_y = cover_range(upper->y0, upper->y1, line->y0, line->y1);
    const int line_y = cover_range(line->y0, line->y1, upper->y0, upper->y1);
    if (upper_x == 0 && kColumns.distance(*upper, *line) < s.C_SIZE3)
        return upper_y >= kHalf || line_y >= kHalf;
    if (upper_y > 0) return true;
    if (upper_x == 0) return false;

    const bool flat_mark = upper->height <= s.VSPOINTI &&
                           !(upper->first_block->kind & kHorizontalRule) &&
                           line->y1 - upper->y0 <= s.C_SIZE2;
    const bool mark_below = kRows.distance(*upper, *line) < s.VSPOINTI &&
                            line->height < s.VSPOINTI && line->width > s.HSPOINTI;
    return (upper_x == kWhole && flat_mark) || mark_below;
}

/// Merges the lines of a text that belong together, and numbers them. The number of merges.
int sort_line_b5_v(SectionBlock* text) {
    for (TextLine* line = text->line_head; line != nullptr; line = line->next)
        line->set_size();
    int merges = 0;
    for (TextLine *line = text->line_head->next, *next; line != nullptr; line = next) {
        next = line->next;
        TextLine* upper = line->prev;
        if (!same_line(upper, line)) continue;
        remove_line_from_sec(line, text);
        append_list(upper->blocks(), line->blocks());
        compare_rect_erect(*line, *upper);
        merges++;
    }
    uint16_t number = 0;
    for (TextLine* line = text->line_head; line != nullptr; line = line->next)
        line->number = ++number;
    return merges;
}

// ---- gaps between text rows

bool counts_for_rows(const TextLine* line) {
    const Settings& s = settings;
    return (line->height >= s.VSPOINTI || line->width >= s.HSFONT) &&
           (line->width >= s.HSPOINTI || line->height >= s.VSFONT);
}

/// Counts the lines on each row, and answers their mean height.
int profile_of_rows(const SectionBlock* table, Profile& profile) {
    int64_t sum = 0, rows = 0;
    each_cell_text(table, [&](const SectionBlock* text) {
        if (text->dir != kHorizontal) return;
        for (const TextLine* line = text->line_head; line != nullptr; line = line->next) {
            if (!counts_for_rows(line)) continue;
            for (int y = line->y0; y <= line->y1; y++)
                profile[y]++;
            sum += static_cast<int64_t>(line->height) * line->height;
            rows += line->height;
        }
    });
    const int mean = rows == 0 ? 0 : static_cast<int>(sum / rows);
    return std::max(settings.VSFONT / 2, mean);
}

bool crossed_by_ink(const SectionBlock* text, const Gap& gap) {
    for (const TextLine* line = text->line_head; line != nullptr; line = line->next)
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
            if (b->y0 <= gap.before && gap.after <= b->y1) return true;
    return false;
}

/// Whether a text respects more of the gaps inside it than it crosses. The first and last gap are
/// the edges of the table.
bool fit_hsection(const SectionBlock* text, Gaps& gaps) {
    int first, last;
    if (!gaps_within(gaps, 1, gaps.count() - 2, text->y0, text->y1, &first, &last)) return false;
    int balance = 0;
    for (int i = first; i <= last; i++)
        balance += crossed_by_ink(text, gaps[i]) ? -1 : 1;
    return balance > 0;
}

/// A text smaller than a point is noise.
bool sec_cell2noise(SectionBlock* text) {
    if (text->width >= settings.HSPOINTI || text->height >= settings.VSPOINTI) return false;
    text->sflags = kStrokeSection;
    text->line_head = text->line_tail = nullptr;
    text->line_count = 0;
    return true;
}

void write_horizontally(SectionBlock* text) {
    gather_blocks(text);
    text->dir = kHorizontal;
    const int len = get_len_for_make_line(text);
    get_horizontal_line(text, len);
    refine_textsection(text, len, true);
    if (text->line_head == nullptr || sec_cell2noise(text)) return;
    while (sort_line_b5_v(text) > 0) {
    }
}

/// Answers the mean height of the table's lines.
int sep_ongaps_v(const SectionBlock* table) {
    Profile profile(settings.IMAGE_HEIGHT);
    const int line_height = profile_of_rows(table, profile);
    bhis_fm(profile, table->y0, table->y1);

    const uint16_t* bounds = table->row_bounds;
    Gaps gaps(settings.IMAGE_HEIGHT, table->line_count);
    gaps.add(bounds[0], bounds[0]);
    for (int row = 1; row <= table->line_count; row++) {
        str_sep(false, profile, bounds[row - 1], bounds[row], gaps);
        gaps.add(bounds[row], bounds[row]);
    }
    each_cell_text(table, [&](SectionBlock* text) {
        if (text->dir != kHorizontal && text->line_head != nullptr && fit_hsection(text, gaps))
            write_horizontally(text);
    });
    return line_height;
}

// ---- gaps between text columns

/// Adds the columns that a line covers, each block widened by the margin, to the profile. Answers
/// whether the line has a gap inside.
bool add_line(const TextLine* line, int margin, Profile& profile) {
    const int width = kColumns.length(*line);
    Scratch<bool> covered(width);
    for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
        for (int x = std::max<int>(line->x0, b->x0 - margin);
             x <= std::min<int>(line->x1, b->x1 + margin); x++)
            covered[x - line->x0] = true;

    int stretches = 0;
    for (int i = 0; i < width; i++) {
        if (!covered[i]) continue;
        profile[line->x0 + i]++;
        stretches += i == 0 || !covered[i - 1];
    }
    return stretches > 1;
}

void cut_line(SectionBlock* text, TextLine*& line, int margin, Gaps& gaps, int first, int last) {
    RectBlock* b = line->first_block;
    for (int i = first; i <= last; i++) {
        if (line->x0 >= gaps[i].before) continue;
        if (line->x1 <= gaps[i].after) return;
        while (b != nullptr && b->x1 < gaps[i].after)
            b = b->next;
        if (b == nullptr) return;
        if (b->x0 > gaps[i].before && b->prev != nullptr && b->x0 - b->prev->x1 + 1 > margin)
            line = split_line(text, line, b->prev);
    }
}

void cut_hlines(SectionBlock* text, int margin, Gaps& gaps) {
    int first, last;
    if (!gaps_within(gaps, 0, gaps.count() - 1, text->x0, text->x1, &first, &last)) return;
    for (TextLine* line = text->line_head; line != nullptr; line = line->next)
        isort_cc_in_line(line);
    for (TextLine* line = text->line_head; line != nullptr; line = line->next)
        cut_line(text, line, margin, gaps, first, last);
}

void sep_ongaps_h(const SectionBlock* table, int line_height) {
    const int margin = std::max(line_height / 2, settings.HSPOINTI);
    Profile profile(settings.IMAGE_WIDTH);
    each_cell_text(table, [&](SectionBlock* text) {
        if (text->dir != kHorizontal) return;
        text->overlap = 0;  // here: a line has a gap inside
        for (const TextLine* line = text->line_head; line != nullptr; line = line->next)
            if (line->width >= settings.HSFONT2 && add_line(line, margin, profile))
                text->overlap = 1;
    });
    bhis_fm(profile, table->x0, table->x1);

    Gaps gaps(settings.IMAGE_WIDTH, table->col_count);
    for (int column = 1; column <= table->col_count; column++)
        str_sep(true, profile, table->col_bounds[column - 1], table->col_bounds[column], gaps);
    each_cell_text(table, [&](SectionBlock* text) {
        if (text->dir == kHorizontal && text->line_head != nullptr && text->overlap == 1)
            cut_hlines(text, margin, gaps);
    });
}

void break_txcel(SectionBlock* table) {
    const int height = text_height(table);
    if (height > settings.VSPOINTI && height < settings.VSFONT2)
        for (SectionBlock* cell = table->nt_head; cell != nullptr; cell = cell->next)
            combine_close_secs(cell, height);
    if (table->col_bounds == nullptr || table->row_bounds == nullptr) return;
    const int line_height = sep_ongaps_v(table);
    if (!spec_mode(Stage::kWholeCellLines)) sep_ongaps_h(table, line_height);
}

}  // namespace

void ftable_break_txcel(SectionBlock* section) {
    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next) {
        if (child->kind == kFrame && child->sflags == kFrameTable)
            break_txcel(child);
        else if (child->kind == kGround)
            ftable_break_txcel(child);
    }
}

}  // namespace nuv::layout
