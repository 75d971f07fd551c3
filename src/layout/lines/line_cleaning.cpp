// Cleaning lines of text that was cut out of a table: specks above and below a line, specks beside
// its ends, and lines that are nothing but specks.
#include <algorithm>
#include <cstdlib>

#include "layout/lines/text_lines.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

constexpr int kMostSpecks = 8;

/// A line's thickness runs across the writing: rows for horizontal lines.
Axis across(const SectionBlock* section) {
    return section->dir == kHorizontal ? kRows : kColumns;
}
int point(const SectionBlock* section) {
    return section->dir == kHorizontal ? settings.VSPOINTI : settings.HSPOINTI;
}

/// Removes small blocks that lie off the band of a line's large ones; answers their number.
int clean_line_vside(TextLine* line, const SectionBlock* section, int len) {
    const Axis axis = across(section);
    const int speck = point(section) / 2 + 1;
    int big = 0, small = 0, first = 0, last = 0;
    for (const RectBlock* b = line->first_block; b != nullptr; b = b->next) {
        if (axis.length(*b) <= speck) {
            small++;
            continue;
        }
        first = big == 0 ? (*b).*axis.first : std::min<int>(first, (*b).*axis.first);
        last = big == 0 ? (*b).*axis.last : std::max<int>(last, (*b).*axis.last);
        big++;
    }
    const int thickness = last - first;
    if (big < 3 || small > big || small > kMostSpecks || thickness <= 3 * len / 4 ||
        thickness > len + 1)
        return 0;

    int removed = 0;
    for (RectBlock *b = line->first_block, *next; b != nullptr; b = next) {
        next = b->next;
        const bool off = (*b).*axis.last < first - 1 || (*b).*axis.first > last + 1;
        if (axis.length(*b) > speck || !off) continue;
        remove_block_from_line(b, line);
        removed++;
    }
    return removed;
}

/// Whether a dot at a line's end is dirt; `anchor` is the nearest real letter, `gap` away.
bool check_dot(const RectBlock* dot, const RectBlock* anchor, const TextLine* line, int gap,
               int len, const SectionBlock* section) {
    const Axis axis = across(section);
    const int size = point(section);
    if (gap < 1) return false;
    const bool more_than_a_pixel = dot->width > 1 || dot->height > 1;
    if ((more_than_a_pixel && gap < len) || gap < len / 2) {
        const int middle = axis.middle(*dot);
        if (std::abs(middle - axis.middle(*anchor)) < size / 2 ||
            std::abs(middle - axis.middle(*line)) < size / 2)
            return false;
    }
    const int longest = std::max(dot->width, dot->height);
    if (longest > size || (longest == size && section->dir == kHorizontal) || gap > len / 3)
        return true;
    const int level = size >= 6 ? size / 2 : 2;  // difference that still counts as one level
    return std::abs((*anchor).*axis.last - (*dot).*axis.last) >= level &&
           std::abs((*anchor).*axis.first - (*dot).*axis.first) >= level;
}

/// Whether a dot is the full stop behind a letter of a horizontal line. In monospaced type it
/// stands far off.
bool ends_sentence(const RectBlock* dot, const RectBlock* letter, int len) {
    return std::max(dot->width, dot->height) <= settings.VSPOINTI / 2 + 1 &&
           2 * letter->height > len && std::abs(dot->y1 - letter->y1) <= 1 &&
           dot->x0 > letter->x1 && dot->x0 - letter->x1 <= len / 2;
}

/// Whether a dot stands right beside a letter, as punctuation does. `before`: the next block
/// inwards.
bool beside_letter(const RectBlock* dot, const RectBlock* before, const SectionBlock* section,
                   int len) {
    if (section->dir == kHorizontal && ends_sentence(dot, before, len)) return true;
    const Axis along = section->dir == kHorizontal ? kColumns : kRows;
    return across(section).length(*before) > point(section) / 2 + 1 &&
           across(section).meet(*dot, *before) && along.distance(*dot, *before) <= len / 3;
}

/// Removes dirt from one end of a line; answers the number of blocks removed. `at_end` tells the
/// right or lower end from the left one.
int clean_line_end(TextLine* line, const SectionBlock* section, int len, bool from_table,
                   bool at_end) {
    const bool horizontal = section->dir == kHorizontal;
    const Axis along = horizontal ? kColumns : kRows, axis = across(section);
    const int wide = settings.HSPOINTI / 2 + 1, high = settings.VSPOINTI / 2 + 1;
    const auto inner = [&](const RectBlock* b) { return at_end ? b->prev : b->next; };
    const auto small = [&](const RectBlock* b) {
        return horizontal
                   ? b->width <= wide || (b->width <= settings.HSPOINTI && b->height <= high)
                   : b->height <= high || (b->height <= settings.VSPOINTI && b->width <= wide);
    };

    const RectBlock* anchor = nullptr;
    int removed = 0;
    for (;;) {
        RectBlock* dot = at_end ? line->last_block : line->first_block;
        const bool outermost = at_end ? (*dot).*along.last == (*line).*along.last
                                      : (*dot).*along.first == (*line).*along.first;
        if (dot == anchor || !outermost || !small(dot)) break;
        // A 1 or an l is as narrow as dirt, but nearly as tall as the line.
        const int height = axis.length(*line);
        const bool tall = from_table ? axis.length(*dot) > (2 * std::max(height, len) + 2) / 3
                                     : 3 * axis.length(*dot) >= 2 * height;
        if (tall) break;
        if (anchor == nullptr) {
            anchor = inner(dot);
            while (anchor != nullptr && (anchor->width <= wide || anchor->height <= high))
                anchor = inner(anchor);
            if (anchor == nullptr) break;
        }
        const int gap = at_end ? (*dot).*along.first - (*anchor).*along.last
                               : (*anchor).*along.first - (*dot).*along.last;
        if (beside_letter(dot, inner(dot), section, len) ||
            !check_dot(dot, anchor, line, gap, len, section))
            break;
        remove_block_from_line(dot, line);
        removed++;
    }
    return removed;
}

/// The top of a vertical line is left alone.
int clean_line_hside(TextLine* line, const SectionBlock* section, int len, bool from_table) {
    const int at_start =
        section->dir == kHorizontal ? clean_line_end(line, section, len, from_table, false) : 0;
    return at_start + clean_line_end(line, section, len, from_table, true);
}

/// Removes thin lines, but never the last one; answers their number.
int clean_noisy_section(SectionBlock* section, int len, bool from_table) {
    const Axis axis = across(section);
    int thin = point(section) / 2 + 1;
    int lines = 0, thick = 0;
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next, lines++)
        thick += axis.length(*line) >= thin;
    if (from_table)
        thin = std::min(2 * thin, std::max(len / 3, thin));
    else if (thick == 0)
        return 0;

    int removed = 0;
    for (TextLine *line = section->line_head, *next; line != nullptr && removed < lines - 1;
         line = next) {
        next = line->next;
        if (axis.length(*line) > thin) continue;
        remove_line_from_sec(line, section);
        removed++;
    }
    return removed;
}

}  // namespace

void refine_textsection(SectionBlock* section, int len, bool from_table) {
    if (section->dir == kUndecided) return;
    int removed = 0;
    for (TextLine* line = section->line_head; line != nullptr; line = line->next) {
        if (across(section).length(*line) > len) removed += clean_line_vside(line, section, len);
        removed += clean_line_hside(line, section, len, from_table);
    }
    removed += clean_noisy_section(section, len, from_table);
    if (removed > 0) reconfigure_sec_of_line(section);
}

}  // namespace nuv::layout
