// Vertical text that really is a column of short horizontal lines.
//
// Numerals or bullets beside a paragraph, one for each of its lines, look like a line of vertical
// text. Where each piece lines up with a line of horizontal text next to it, the stack is laid out
// horizontally.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

/// Whether the pieces stand apart, as lines do. In a very tall stack they need not.
bool loosely_stacked(const SectionBlock* stack) {
    constexpr int kVeryTall = 8, kWideGaps = 2;
    if (stack->height >= kVeryTall * stack->width) return true;
    int gaps = 0;
    const RectBlock* b = stack->line_head->first_block;
    for (; b != nullptr && b->next != nullptr; b = b->next)
        gaps += kRows.distance(*b, *b->next) >= settings.C_SIZE15;
    return gaps >= kWideGaps;
}

/// Whether the text next to the stack may show the lines that the piece stands on.
bool is_beside(const SectionBlock* text, const SectionBlock* stack, const RectBlock* piece,
               const SectionBlock* container) {
    return text->y1 >= piece->y0 && text->dir != kVertical &&
           (text->dir != kUndecided || text->height < settings.C_SIZE2) &&
           std::max(stack->x0, text->x0) - std::min(stack->x1, text->x1) < settings.MAXFONT_HRI &&
           !text_between(stack, text, container);
}

bool on_line(const RectBlock* piece, const TextLine* line) {
    constexpr int kMostly = 7000;
    const int shared = kRows.overlap(*piece, *line);
    return (piece->height < settings.C_SIZE2 && shared > kMostly) ||
           (kRows.joint(*piece, *line) - 1 <= settings.C_SIZE2 && shared > 0);
}

/// The first piece below the line that `piece` stands on.
const RectBlock* below_line(const RectBlock* piece, const TextLine* line) {
    const RectBlock* next = piece->next;
    while (next != nullptr && (next->y0 < line->y1 || next->y0 < piece->y1)) {
        piece = next;
        next = piece->next;
    }
    return next;
}

/// Walks the text's lines and the pieces together, from `piece` on. False when a piece stands
/// between the lines; else `piece` is the first one below them, null when all have their line.
bool follow_lines(const SectionBlock* text, const RectBlock*& piece) {
    for (const TextLine* line = text->line_head; line != nullptr && piece != nullptr;
         line = line->next) {
        if (line->y1 < piece->y0) continue;
        if (!on_line(piece, line)) return false;
        piece = below_line(piece, line);
    }
    return true;
}

/// Whether every piece stands on a line of the text beside. The container's text is sorted.
bool lines_up(const SectionBlock* stack, const SectionBlock* container) {
    const RectBlock* piece = stack->line_head->first_block;
    for (const SectionBlock* text = container->text_head; text != nullptr;) {
        if (text != stack) {
            if (text->y0 > piece->y1) return false;
            if (is_beside(text, stack, piece, container)) {
                const RectBlock* before = piece;
                if (!follow_lines(text, piece)) return false;
                if (piece == nullptr) return true;
                if (piece != before) continue;  // the next piece may still stand beside this text
            }
        }
        text = text->next;
    }
    return false;
}

}  // namespace

void convert_vtext_to_htext(SectionBlock* container) {
    sort_tntsec_of(container->texts());
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        const bool single = s->line_head != nullptr && s->line_head == s->line_tail &&
                            s->line_head->first_block != nullptr;
        if (s->dir == kVertical && s->number != 0 && single && loosely_stacked(s) &&
            lines_up(s, container))
            lay_out_horizontally(s);
    }
}

}  // namespace nuv::layout
