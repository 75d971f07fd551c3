// Grouping the pieces of a vertical line, read from right to left, into characters.
//
// Such text has one size, so the stretch between two whole characters tells how many others it
// holds. What remains are fragments, the parts of characters that are cut along the line; they are
// joined when together they fill a character.
#include <cstdlib>

#include "segment/adjust/cutting.h"
#include "segment/adjust/grouping.h"
#include "segment/adjust/passes.h"
#include "segment/adjust/pitch_cutting.h"
#include "segment/adjust/run_walk.h"

namespace nuv {
namespace {

int bottom_of(const CharArea* piece) {
    return piece->y + piece->height;
}
int span(const CharArea* first, const CharArea* last) {
    return span_of(first, last, true);
}
void group(CharArea* first, int count) {
    for (int i = 0; i < count; i++, first = first->next) {
        first->num_from = static_cast<int16_t>(count);
        first->num_to = 1;
    }
}
bool is_free(const CharArea* piece) {
    return piece->num_from <= 1 && piece->num_to <= 1;
}

// ---- A run between whole characters -------------------------------------------------------------

/// How many characters a piece makes whose place doesn't tell: by its own length, in the pitches
/// and widths of this line or of the one before.
PitchCount count_by_height(const LineArea& line, int height) {
    const int width = line.character_width, pitch = line.character_pitch;
    PitchCount count(height, pitch);
    if (count.whole()) return count;
    count = PitchCount(height, width);
    if (count.whole()) return count;

    const LineArea* previous = as_line(line.back);
    const auto similar = [](int value, int to) {
        return value >= 9 * to / 10 && value <= 11 * to / 10;
    };
    if (previous &&
        (similar(previous->character_pitch, pitch) || similar(previous->character_width, width))) {
        for (const int unit : {previous->character_pitch, previous->character_width}) {
            if (unit < 1) continue;
            count = PitchCount(height, unit);
            if (count.whole()) return count;
        }
    }
    const int mean =
        ((pitch + 20 * height) / (2 * pitch) + (width + 20 * height) / (2 * width)) / 2;
    count.tenths = (mean + 5) / 10 * 10;
    return count;
}

int divide(CharArea* piece, Stretch stretch, int parts) {
    piece->num_from = 1;
    piece->num_to = static_cast<int16_t>(parts);
    return parts < 2 ? 0 : ocrvDivEqual(stretch.start, stretch.size(), piece, &parts);
}

/// Finds the characters in a run of pieces that has this stretch of the line for itself.
int vPitchCheck(Stretch stretch, int count, CharArea* first, CharArea* last, LineArea* line) {
    const PitchCount pitches(stretch.size(), line->character_pitch);
    if (count == 1) {
        if (pitches.tenths <= 9) return 0;
        if (pitches.whole()) return divide(first, stretch, pitches.number());
        if (first->height < 18 * line->character_width / 10) return 0;
        const int parts = count_by_height(*line, first->height).number();
        return divide(first, along(*first, true), parts);
    }
    if (pitches.tenths <= 12) {
        group(first, count);
        return 0;
    }
    const int blank = line->character_pitch - line->character_width;
    if (OCRSetPrevChar(first)) return ocrvPitchFromFront(line, first, last, blank);
    return last->next ? ocrvPitchFromRear(line, first, last, blank) : 0;
}

int cut_runs(LineArea* line) {
    const int blank = line->character_pitch - line->character_width;
    const int half = blank / 2, larger_half = (blank + 1) / 2;
    const CharArea* whole = nullptr;  // before the run
    CharArea *first = nullptr, *last = nullptr;
    int count = 0;
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->character_class != kClassNormal) {
            if (count++ == 0) first = piece;
            last = piece;
            continue;
        }
        if (count > 0) {
            const Stretch stretch = whole ? Stretch{bottom_of(whole) + larger_half, piece->y - half}
                                          : Stretch{first->y - larger_half, piece->y - larger_half};
            if (const int result = vPitchCheck(stretch, count, first, last, line)) return result;
        }
        whole = piece;
        count = 0;
    }
    if (count == 0) return 0;
    const int start = whole ? bottom_of(whole) + larger_half : first->y - half;
    return vPitchCheck({start, bottom_of(last) + larger_half}, count, first, last, line);
}

// ---- Fragments ----------------------------------------------------------------------------------

/// Pairs fragments that fill a character with a neighbour, and with only one of the two.
void pair_fragments(LineArea* line) {
    const int width = line->character_width, pitch = line->character_pitch;
    const auto fills = [=](const CharArea* a, const CharArea* b) {
        const int size = span(a, b);
        return b->gap <= width / 10 && size > 9 * width / 10 && size <= 11 * pitch / 10;
    };
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->character_class != kClassFragment || piece->num_from > 1 ||
            piece->height <= 3 * width / 10 || piece->height >= 8 * width / 10) {
            continue;
        }
        CharArea *previous = OCRSetPrevChar(piece), *next = piece->next;
        const bool backwards = previous && previous->num_from <= 1 && fills(previous, piece);
        const bool forwards = next && next->num_from <= 1 && fills(piece, next);
        if (backwards && !forwards) group_pair(previous, piece);
        if (forwards && !backwards) group_pair(piece, next);
    }
}

/// Joins runs of fragments that make one character.
class FragmentRuns {
  public:
    explicit FragmentRuns(LineArea* line)
        : line_(line), width_(line->character_width), pitch_(line->character_pitch) {}

    void run() {
        for (CharArea* piece = line_->first_piece; piece; piece = piece->next) {
            if (is_hidden_fragment(piece)) piece->character_class = kClassFragment;
            if (piece->character_class == kClassFragment && is_free(piece) &&
                piece->height <= 2 * width_ / 3) {
                if (count_++ == 0) first_ = piece;
                last_ = piece;
            } else {
                close(piece);
                count_ = 0;
            }
        }
        close(nullptr);
    }

  private:
    bool is_hidden_fragment(const CharArea* piece) const;
    void close(CharArea* next);
    void close_several(const CharArea* previous, const CharArea* next) const;
    void close_one(CharArea* previous, CharArea* next) const;
    bool makes_character(const CharArea* a, const CharArea* b) const {
        const int size = span(a, b);
        return size < 11 * width_ / 10 || (size < 12 * width_ / 10 && b->gap <= (width_ + 9) / 10);
    }

    LineArea* const line_;
    const int width_, pitch_;
    CharArea* first_ = nullptr;
    CharArea* last_ = nullptr;
    int count_ = 0;
};

/// A piece that has less room than a character, between neighbours one of which it could belong to.
bool FragmentRuns::is_hidden_fragment(const CharArea* piece) const {
    const auto* previous = as_piece(piece->back);
    if (piece->character_class == kClassFragment || OCRSeg_IsMARK(piece) || !is_free(piece) ||
        !previous) {
        return false;
    }
    const CharArea* next = piece->next;
    const int limit = 12 * width_ / 10;
    const bool near_previous = span(previous, piece) < limit;
    if (!near_previous && !(next && span(piece, next) < limit)) return false;
    const int room = (next ? next->y : bottom_of(piece)) - bottom_of(previous);
    return room <= 2 * width_ / 3;
}

/// Ends the run before `next`, or with the line.
void FragmentRuns::close(CharArea* next) {
    if (count_ == 0) return;
    CharArea* previous = OCRSetPrevChar(first_);
    if (count_ > 1) {
        close_several(previous, next);
    } else if (previous) {
        close_one(previous, next);
    }
}

void FragmentRuns::close_several(const CharArea* previous, const CharArea* next) const {
    const int least = 9 * pitch_ / 10;
    if (span(first_, last_) > 11 * width_ / 10) return;
    if (previous && bottom_of(last_) - bottom_of(previous) < least) return;
    if (next && next->y - first_->y < least) return;
    group(first_, count_);
}

void FragmentRuns::close_one(CharArea* previous, CharArea* next) const {
    if (previous->num_from > 1) return;
    if (next && (next->num_from > 1 || next->y - bottom_of(previous) >= width_)) return;
    const bool backwards = makes_character(previous, first_);
    const bool forwards = next && makes_character(first_, next);
    if (forwards && (!backwards || next->gap < first_->gap)) {
        group_pair(first_, next);
    } else if (backwards) {
        group_pair(previous, first_);
    }
}

/// As classify(), but a piece a little longer than a character is narrow, too, and marks stand at
/// the right.
void classify_pieces(LineArea* line) {
    const int width = line->character_width;
    for (CharArea* piece = line->first_piece; piece; piece = piece->next) {
        if (piece->height >= 9 * width / 10 && piece->height <= 11 * width / 10) {
            piece->character_class = kClassNormal;
            piece->num_from = piece->num_to = 1;
        } else if (is_small(*piece, width)) {
            const CharArea* previous = OCRSetPrevChar(piece);
            const bool mark = previous && previous->character_class != kClassSmall &&
                              previous->character_class != kClassMark &&
                              piece->x >= previous->x + previous->width / 2 &&
                              previous->x + previous->width - piece->x < 2 * piece->width;
            piece->character_class = mark ? kClassMark : kClassSmall;
        } else {
            piece->character_class =
                piece->height > 12 * width / 10 ? kClassVeryWide : kClassNarrow;
        }
    }
}

}  // namespace

int vGroupingBlock(LineArea* line) {
    classify_pieces(line);
    if (const int result = cut_runs(line)) return result;
    pair_fragments(line);
    FragmentRuns(line).run();
    return 0;
}

}  // namespace nuv
