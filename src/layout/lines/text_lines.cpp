// Building the lines of a text section.
//
// For horizontal writing the blocks are taken from left to right. Each one looks for a line, from
// the top, whose band of rows it meets and whose last block is near: there it joins the end of the
// line or, where it lies above or below that last block (the dot of an i, the parts of a complex
// character), melts into it. Where two lines contest a block, the gap, the overlap and the slant of
// the lines so far decide. A block that no line wants begins a new one. Vertical writing works
// alike from top to bottom, with lines from right to left, but judges several cases differently.
#include "layout/lines/text_lines.h"

#include <algorithm>

#include "layout/nodes/arena.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr int kMostly = 8000;  // share of an overlap

enum class Join {
    kNo,    // try the next line
    kStop,  // no later line can take the block either
    kAppend,
    kMerge,  // into the line's last block
};

// ---- between a block and two lines

struct NextLine {
    const TextLine* line;
    int distance;
};

/// The line behind `line` whose last block is nearest to the block.
NextLine next_close_line(const SectionBlock* section, const TextLine* line,
                         const RectBlock* block) {
    NextLine nearest{nullptr, section->height};
    for (const TextLine* n = line->next; n != nullptr; n = n->next) {
        if (n->y0 - block->y1 > nearest.distance) break;
        const int distance = kRows.distance(*block, *n->last_block);
        if (distance < nearest.distance) nearest = {n, distance};
    }
    return nearest;
}
NextLine next_vclose_line(const SectionBlock* section, const TextLine* line,
                          const RectBlock* block) {
    NextLine nearest{nullptr, section->width};
    for (const TextLine* n = line->next; n != nullptr; n = n->next) {
        if (block->x0 - n->x1 > nearest.distance) break;
        const int distance = kColumns.distance(*block, *n->last_block);
        if (distance < nearest.distance) nearest = {n, distance};
    }
    return nearest;
}

/// How a block lies to a line and to the next close one.
struct Contest {
    Contest(const TextLine* line, NextLine next, const RectBlock* block, Axis along, Axis across)
        : next(next.line),
          next_distance(next.distance),
          overlap(across.overlap(*line, *block)),
          last_overlap(across.overlap(*line->last_block, *block)),
          last_distance(across.distance(*block, *line->last_block)),
          gap((*block).*along.first - (*line->last_block).*along.last) {
        if (next.line == nullptr) return;
        next_overlap = across.overlap(*next.line, *block);
        next_last_overlap = across.overlap(*next.line->last_block, *block);
        next_gap = (*block).*along.first - (*next.line->last_block).*along.last;
    }

    /// Whether the next line is clearly the better one for lines that don't fall.
    bool next_preferred(const TextLine* line) const {
        return overlap < kHalf && next_overlap >= kHalf && line->slant >= 0 && next->slant >= 0;
    }
    bool contested() const { return next_overlap > 0 && last_overlap <= next_last_overlap; }
    /// Whether this line may take a contested block that lies behind both lines' ends.
    bool wins_ahead(int font, const TextLine* line, const TextLine* other) const {
        if (gap <= 0 || next_gap <= 0 || (gap > font && gap >= next_gap)) return false;
        return (last_overlap > 0 && line->slant <= 0 && other->slant <= 0) ||
               (last_overlap == 0 && next_last_overlap == 0 && last_distance < next_distance);
    }

    const TextLine* next;
    int next_distance;
    int overlap, last_overlap;  // with the line, and with its last block
    int last_distance;
    int gap;
    int next_overlap = 0, next_last_overlap = 0, next_gap = 0;
};

// ---- horizontal writing

/// The widest gap before a block. A wide single column may have loose lines.
int allowed_gap(const TextLine* line) {
    const Settings& s = settings;
    if (s.column_condition != 1) return s.HSFONT2;
    const RectBlock* last = line->last_block;
    const bool speck = (last->height <= s.VSPOINTI && last->width < s.C_SIZE) ||
                       (last->height < s.C_SIZE && last->width <= s.HSPOINTI);
    if (line->first_block == last && speck) return std::max(2 * s.C_SIZE2, s.HSFONT2);
    return s.loose_gap;
}

Join join_in_band(const TextLine* line, const RectBlock* block, int len, const Contest& c) {
    const Settings& s = settings;
    const RectBlock* last = line->last_block;
    if (c.next_preferred(line)) return Join::kNo;
    if (c.contested()) {
        const bool wins =
            c.wins_ahead(s.HSFONT, line, c.next) ||
            (c.gap >= 0 && c.gap <= s.HSFONT && c.last_overlap > 0 && c.next_gap < 0) ||
            (c.gap <= 0 && c.next_gap <= 0 && c.last_distance < c.next_distance);
        if (!wins) return Join::kNo;
    }

    if (last->x1 >= block->x0) {
        if (kRows.joint(*last, *block) <= len + 1 || c.overlap >= kMostly) return Join::kMerge;
        if (c.last_overlap <= kHalf && (c.last_distance > s.VSPOINTI || block->height > s.VSPOINTI))
            return Join::kNo;
        return block->x0 < last->x0 || block->x1 > last->x1 ? Join::kAppend : Join::kMerge;
    }
    const bool near = c.next_overlap > 0 || c.last_overlap > 0 || c.next == nullptr ||
                      c.last_distance < c.next_distance;
    return c.gap <= allowed_gap(line) && near ? Join::kAppend : Join::kNo;
}

/// For a block above or below the line's band: a quote, a comma, a dot.
Join join_beside_band(const TextLine* line, const RectBlock* block, int len, const Contest& c) {
    const Settings& s = settings;
    const RectBlock* last = line->last_block;
    if (c.next != nullptr && kRows.distance(*block, *line) > kRows.distance(*block, *c.next))
        return Join::kNo;
    if (c.gap >= 0 && c.gap <= s.HSFONT05) {
        const bool just_above = block->y1 <= last->y0 && block->y1 >= last->y0 - s.VSPOINTI;
        const bool flat = block->height <= s.VSPOINTI && block->y0 <= last->y1 + 1;
        if (just_above || flat) return Join::kAppend;
    }
    const bool merge =
        c.gap < 0 && kRows.joint(*last, *block) <= len + 1 && c.last_distance <= s.VSFONT05;
    return merge ? Join::kMerge : Join::kNo;
}

/// Settles most pairs of a dense page before any other block is looked at.
inline Join rule_out_hline(const TextLine* line, const RectBlock* block, int len) {
    if (line->y0 > block->y1 + len) return Join::kStop;
    // Nothing but what stands on a rule's own level shares a line with it.
    if ((block->kind & kHorizontalRule) && block->y0 < line->y0) return Join::kStop;
    const bool further_down = line->next != nullptr && line->next->y0 < block->y0;
    return further_down && !kRows.meet(*line, *block) ? Join::kNo : Join::kAppend;
}

Join join_hline(const SectionBlock* section, const TextLine* line, const RectBlock* block,
                int len) {
    if ((line->first_block->kind & kHorizontalRule) && block->y0 > line->y0) return Join::kNo;
    const Contest c(line, next_close_line(section, line, block), block, kColumns, kRows);
    return c.overlap > 0 ? join_in_band(line, block, len, c)
                         : join_beside_band(line, block, len, c);
}

/// 1 when the line's last block lies higher than the one before it, -1 when lower.
int h_slant(const TextLine* line) {
    if (line->first_block == line->last_block) return 0;
    const int last = kRows.middle(*line->last_block),
              before = kRows.middle(*line->last_block->prev);
    return (last < before) - (last > before);
}

// ---- vertical writing. It differs from a mere rotation in many a limit.

Join join_in_vband(const TextLine* line, const RectBlock* block, int len, const Contest& c) {
    const Settings& s = settings;
    const RectBlock* last = line->last_block;
    if (c.next_preferred(line)) return Join::kNo;
    if (c.contested()) {
        const bool wins =
            c.wins_ahead(s.VSFONT, line, line->next) ||
            (c.gap >= 0 && c.gap <= s.VSFONT && c.last_overlap > 0 && c.next_gap < 0) ||
            (c.gap < 0 && c.next_gap < 0 && c.last_distance < c.next_distance);
        if (!wins) return Join::kNo;
    }

    if (last->y1 >= block->y0) {
        if (kColumns.joint(*last, *block) <= len + 1) return Join::kMerge;
        if (c.last_overlap <= kHalf) return Join::kNo;
        return block->y0 < last->y0 || block->y1 > last->y1 ? Join::kAppend : Join::kMerge;
    }
    const bool near = c.next_overlap > 0 || c.last_overlap > 0 || c.next == nullptr ||
                      c.last_distance <= c.next_distance;
    return c.gap <= s.VSFONT2 && near ? Join::kAppend : Join::kNo;
}

Join join_beside_vband(const TextLine* line, const RectBlock* block, int len, const Contest& c) {
    const Settings& s = settings;
    const RectBlock* last = line->last_block;
    if (c.next != nullptr && kColumns.distance(*block, *line) > kColumns.distance(*block, *c.next))
        return Join::kNo;
    if (c.gap < 0) return kColumns.joint(*last, *block) <= len + 1 ? Join::kMerge : Join::kNo;
    const bool just_right = block->x0 >= last->x1 && block->x0 <= last->x1 + s.HSPOINTI;
    return c.gap <= s.VSFONT05 && just_right ? Join::kAppend : Join::kNo;
}

inline Join rule_out_vline(const TextLine* line, const RectBlock* block, int len) {
    if (line->x1 < block->x0 - len) return Join::kStop;
    const bool further_left = line->next != nullptr && line->next->x1 > block->x0;
    return further_left && !kColumns.meet(*line, *block) ? Join::kNo : Join::kAppend;
}

Join join_vline(const SectionBlock* section, const TextLine* line, const RectBlock* block,
                int len) {
    const Contest c(line, next_vclose_line(section, line, block), block, kRows, kColumns);
    return c.overlap > 0 ? join_in_vband(line, block, len, c)
                         : join_beside_vband(line, block, len, c);
}

/// 1 when the line's last block lies further right than the one before it, -1 when further left.
int v_slant(const TextLine* line) {
    if (line->first_block == line->last_block) return 0;
    const int last = kColumns.middle(*line->last_block),
              before = kColumns.middle(*line->last_block->prev);
    return (last > before) - (last < before);
}

// ---- building

struct Writing {
    Join (*rule_out)(const TextLine*, const RectBlock*, int);  // kAppend: to be looked at closer
    Join (*join)(const SectionBlock*, const TextLine*, const RectBlock*, int);
    int (*slant)(const TextLine*);
    void (*add)(SectionBlock*, TextLine*);
};
constexpr Writing kHorizontalWriting{rule_out_hline, join_hline, h_slant, add_hline_to_section};
constexpr Writing kVerticalWriting{rule_out_vline, join_vline, v_slant, add_vline_to_section};

/// Makes the block part of another one, which becomes a container of both.
void absorb(RectBlock* into, RectBlock* block) {
    into->flags &= static_cast<uint16_t>(~kMerged);
    converto_headblock(into);
    if (into->text_head != nullptr) into->text_head->kind = into->kind;
    if (block->text_head != nullptr)
        append_list(into->texts(), block->texts());
    else
        append_node(into->texts(), block);
    into->flags |= kMerged;
    compare_erect(*block, *into);
    forget_extents(into);
}

/// Whether a line of the section took the block.
template <const Writing& writing>
bool put_into_line(SectionBlock* section, RectBlock* block, int len) {
    for (TextLine* line = section->line_head; line != nullptr; line = line->next) {
        Join join = writing.rule_out(line, block, len);
        if (join == Join::kAppend) join = writing.join(section, line, block, len);
        if (join == Join::kStop) return false;
        if (join == Join::kNo) continue;

        int slant = line->slant;
        if (join == Join::kAppend) {
            append_node(line->blocks(), block);
        } else {
            slant -= writing.slant(line);  // the last block is about to change
            absorb(line->last_block, block);
        }
        line->slant = static_cast<int16_t>(slant + writing.slant(line));
        compare_rect(*line->last_block, *line);
        return true;
    }
    return false;
}

template <const Writing& writing>
void build_lines(SectionBlock* section, RectBlock** blocks, int count, int len) {
    if (blocks == nullptr) return;
    for (int i = 0; i < count; i++) {
        RectBlock* block = blocks[i];
        if (put_into_line<writing>(section, block, len)) continue;
        TextLine* line = bm_text_line();
        append_node(line->blocks(), block);
        static_cast<Rect&>(*line) = *block;
        writing.add(section, line);
    }
    section->block_head = section->block_tail = nullptr;
    bm_free_tmpmem(blocks, sizeof(RectBlock*) * static_cast<size_t>(count));
}

/// Puts the line in front of `behind`, or at the end.
void add_line(SectionBlock* section, TextLine* line, TextLine* behind) {
    insert_node_after(section->lines(), line, behind ? behind->prev : section->line_tail);
    section->line_count++;
}

// ---- merging lines

struct Cover {
    Cover(const Rect& a, const Rect& b) { cover_rect(a, b, share); }
    bool whole() const { return share[0] == kWhole && share[1] == kWhole; }
    uint16_t share[2];  // of a's columns and rows, covered by b
};

/// Whether a line belongs to the one before it, in horizontal and in vertical writing.
bool same_hline(const TextLine* before, const TextLine* line) {
    const Cover p(*before, *line), c(*line, *before);
    if (p.share[0] == 0 && kColumns.distance(*before, *line) < settings.C_SIZE3)
        return p.share[1] >= kHalf || c.share[1] >= kHalf;
    const bool under_thin = p.share[0] == kWhole && before->height <= settings.VSPOINTI &&
                            !(before->first_block->kind & kHorizontalRule) &&
                            line->y1 - before->y0 <= settings.C_SIZE2;
    return p.whole() || under_thin || c.whole();
}
bool same_vline(const TextLine* before, const TextLine* line) {
    const Cover p(*before, *line), c(*line, *before);
    const bool one_column = (p.share[0] >= kHalf || c.share[0] >= kHalf) && p.share[1] == 0;
    return (one_column && kRows.distance(*before, *line) < settings.C_SIZE3) || p.whole() ||
           c.whole();
}

void merge_and_number(SectionBlock* section, bool (*same)(const TextLine*, const TextLine*)) {
    if (section->line_head == nullptr) return;
    for (TextLine* line = section->line_head; line != nullptr; line = line->next)
        line->set_size();
    for (TextLine *line = section->line_head->next, *next; line != nullptr; line = next) {
        next = line->next;
        TextLine* before = line->prev;
        if (!same(before, line)) continue;
        append_list(before->blocks(), line->blocks());
        remove_node(section->lines(), line);
        compare_rect_erect(*line, *before);
    }
    uint16_t number = 0;
    for (TextLine* line = section->line_head; line != nullptr; line = line->next) {
        line->number = ++number;
        section->line_tail = line;
    }
}

}  // namespace

void count_set_line(SectionBlock* section) {
    section->line_count = static_cast<uint16_t>(count_nodes(section->line_head));
}

// A line's edges move while it grows, so the lists are not strictly sorted: the first line that
// stands behind the new one counts.

void add_hline_to_section(SectionBlock* section, TextLine* line) {
    TextLine* behind = section->line_head;
    while (behind != nullptr && behind->y0 <= line->y0)
        behind = behind->next;
    add_line(section, line, behind);
}

void add_vline_to_section(SectionBlock* section, TextLine* line) {
    TextLine* behind = section->line_head;
    while (behind != nullptr && behind->x1 >= line->x1)
        behind = behind->next;
    add_line(section, line, behind);
}

int get_len_for_make_line(const SectionBlock* section) {
    const bool vertical = section->dir == kVertical;
    int largest = 0, count = 0, sum = 0;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        const int size = vertical ? b->width : b->height;
        largest = std::max(largest, size);
        if (b->height <= settings.VSPOINTI || b->width <= settings.HSPOINTI) continue;
        count++;
        sum += size;
    }
    if (count < 2) return sum;
    const int mean10 = 10 * sum / count;
    return std::min((3 * mean10 / 2 + 5) / 10, largest);
}

void get_horizontal_line(SectionBlock* section, int len) {
    int count;
    RectBlock** blocks = hpsort_x_blocklist(section->block_head, &count);
    build_lines<kHorizontalWriting>(section, blocks, count, len);
}

void get_vertical_line(SectionBlock* section, int len) {
    int count;
    RectBlock** blocks = hpsort_y_blocklist(section->block_head, &count);
    build_lines<kVerticalWriting>(section, blocks, count, len);
}

void sort_line_v(SectionBlock* section) {
    merge_and_number(section, same_hline);
}
void sort_line_h(SectionBlock* section) {
    merge_and_number(section, same_vline);
}

}  // namespace nuv::layout
