// Merging a line with the next one: two halves of one line of text that the search took apart.
// Pieces that stand above each other become one, the others are sorted in.
#include <algorithm>

#include "segment/adjust/adjust.h"
#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

/// Keeps of each pattern the alternative with more pieces.
void settle_patterns(LineArea* line) {
    for (CharArea* piece = line->first_piece; piece;) {
        int first, second;
        OCRSeg_GetJoinPattern(piece, &first, &second);
        if (first < 1) {
            piece = piece->next;
            continue;
        }
        // A tie goes to the second alternative. With counts 3 and 2 the first is kept and `last`
        // lies two steps on; with 2 and 2 the second is kept and `last` also lies two steps on.
        const bool keep_second = second >= first;
        CharArea* last = piece;
        for (int i = keep_second ? second : first - 1; i > 0 && last->next; i--)
            last = last->next;
        const int cut_off =
            keep_second ? OCRSeg_SelectSecondaryPattern(piece) : OCRSeg_SelectPrimaryPattern(piece);
        piece = cut_off ? piece->next : last->next;
    }
}

// Merges the two chains of pieces as sorted lists are merged, so both must be in order along the
// line. The result is built in the first line.
class Merger {
  public:
    Merger(LineArea* line, LineArea* next)
        : line_(line), next_(next), vertical_(ocrSetBlockInfo(line)->vertical()) {}
    void run();

  private:
    // Gives `piece` the stretch from `start` to `end` along the line and, across it, the reach of
    // both boxes; `other` stays as it is.
    void cover(CharArea* piece, const CharArea& other, int start, int end) const {
        const Stretch a = across(*piece, vertical_), b = across(other, vertical_);
        const Stretch both{std::min(a.start, b.start), std::max(a.end, b.end)};
        set_piece_box(piece, box_of({start, end}, both, vertical_), vertical_);
    }
    void append_rest(CharArea* first);

    LineArea *const line_, *const next_;
    const bool vertical_;
};

void Merger::run() {
    CharArea *a = line_->first_piece, *b = next_->first_piece;
    while (a && b) {
        // Measured anew in each round, because cover() may have enlarged `a`.
        const Stretch at_a = along(*a, vertical_), at_b = along(*b, vertical_);
        const int start = std::min(at_a.start, at_b.start);
        // Ends are exclusive, so pieces that just touch are merged: before a piece from 20 to 40,
        // one from 10 to 19 is moved, but one from 10 to 20 is covered.
        if (at_b.end < at_a.start) {
            CharArea* moved = b;
            b = b->next;
            take_out(moved, 1);
            OCRSeg_InsertCharArea(moved, a->back);
        } else if (at_b.end <= at_a.end) {
            cover(a, *b, start, at_a.end);
            // `a` stays, since further pieces of the other line may fall on it too.
            b = b->next;
        } else if (at_b.start > at_a.end) {
            a = a->next;
        } else if (a->next && at_b.end >= along(*a->next, vertical_).start) {
            // It bridges two pieces.
            CharArea* bridged = a->next;
            take_out(a, 1);
            const Stretch at_next = along(*bridged, vertical_);
            cover(bridged, *a, std::min(at_a.start, at_next.start), at_next.end);
            // `b` is not used up yet. With pieces at 10 to 30 and 40 to 60 and a bridge from 20 to
            // 50, the second becomes 10 to 60, and the next round covers the bridge with it.
            a = bridged;
        } else {
            cover(a, *b, start, at_b.end);
            a = a->next;
            b = b->next;
        }
    }
    if (b) append_rest(b);
}

void Merger::append_rest(CharArea* first) {
    SegRecord* last = OCRSetLastChar(line_);
    if (!last) last = line_;
    while (first) {
        // Read before the piece is taken out, which changes its links.
        CharArea* next = first->next;
        take_out(first, 1);
        OCRSeg_InsertCharArea(first, last);
        last = first;
        first = next;
    }
}

}  // namespace

LineArea* OCRSeg_JoinLine(LineArea* line) {
    if (!as_line(line) || !line->next) return nullptr;
    LineArea* next = line->next;
    SegArea* area = ocrSetBlockInfo(line);
    const bool vertical = area->vertical();
    // Both chains must be free of alternatives first, as the merger takes each piece as real.
    settle_patterns(line);
    settle_patterns(next);
    Merger(line, next).run();

    // A vertical line's position is its right edge and the next line lies to the left: positions
    // 100 and 80 with a next thickness of 15 give 35.
    const int thickness = vertical ? line->position - next->position + next->thickness
                                   : next->position + next->thickness - line->position;
    line->thickness = static_cast<int16_t>(thickness);
    OCRSeg_DeleteData(next);
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        set_piece_box(piece, piece_box(*piece), vertical);
        const int size = across(*piece, vertical).size();
        line->largest_piece = static_cast<int16_t>(std::max<int>(line->largest_piece, size));
        // Groupings made for the separate halves no longer hold for the merged pieces.
        piece->num_from = piece->num_to = 0;
        piece->join_pattern = 0;
    }
    line->ruby = 0;
    if (line->first_piece) ocrEvalAverage(line);
    return line;
}

}  // namespace nuv
