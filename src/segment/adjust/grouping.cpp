// Grouping the pieces of a line into characters: by their sizes pieces are whole characters, parts
// of one, or several; small fragments are joined at once. Between whole characters, the passes that
// step along the line by its pitch decide.
#include "segment/adjust/grouping.h"

#include "segment/adjust/passes.h"
#include "segment/adjust/pitch_cutting.h"

namespace nuv {

// A gap between the two limits leaves `spacing` as it was. In solid lines `close` is 0, so just a
// negative gap counts as close there.
void note_spacing(CharArea* piece, const LineFigures& line) {
    if (piece->gap < line.close) {
        piece->spacing = kCloseToPrevious;
        CharArea* previous = OCRSetPrevChar(piece);
        // As a small piece, the former mark can be joined with this one in
        // Grouping::classify_and_join, which asks for that class.
        if (OCRSeg_IsMARK(previous)) previous->character_class = kClassSmall;
    } else if (piece->gap > line.pitch) {
        piece->spacing = kFarFromPrevious;
    }
}

namespace {

/// Whether a small piece stands low beside the one before it, like a comma.
bool stands_low(const CharArea& piece, const CharArea& previous, bool vertical) {
    if (vertical) {
        return piece.x + piece.width <= previous.x + previous.width / 2 &&
               piece.x - previous.x < piece.width;
    }
    // The piece must begin in the lower half, less than twice its own height above the foot. After
    // a piece from 10 to 50, one of height 10 has to begin at 31 or lower.
    return piece.y >= previous.y + previous.height / 2 &&
           previous.y + previous.height - piece.y < 2 * piece.height;
}

}  // namespace

// For a width of 40, sizes above 48 are very wide, 45 to 48 wide and 36 to 44 normal; what is
// shorter is narrow or small. Small pieces depend on the class of the piece before, so a line must
// be classified from its front.
void classify(CharArea* piece, int width, bool vertical) {
    const int size = along(*piece, vertical).size();
    if (size > 12 * width / 10) {
        piece->character_class = kClassVeryWide;
    } else if (size > 11 * width / 10) {
        piece->character_class = kClassWide;
    } else if (size >= 9 * width / 10) {
        piece->character_class = kClassNormal;
        piece->num_from = piece->num_to = 1;
    } else if (!is_small(*piece, width)) {
        piece->character_class = kClassNarrow;
    } else {
        const CharArea* previous = OCRSetPrevChar(piece);
        // A piece after a small piece or a mark is not made a mark itself, so the parts of a
        // broken character don't become a row of marks.
        const bool mark = previous && previous->character_class != kClassSmall &&
                          previous->character_class != kClassMark &&
                          stands_low(*piece, *previous, vertical);
        piece->character_class = mark ? kClassMark : kClassSmall;
    }
}

namespace {

// Holds one line's figures while its pieces are grouped. The line needs its character width and
// pitch beforehand, since they are copied on construction and later changes to the line go
// unnoticed.
class Grouping {
  public:
    Grouping(LineArea* line, bool vertical)
        : line_(line), figures_(*line), width_(figures_.width), vertical_(vertical) {}

    // The order matters: the cutting at the pitch relies on the classes left by the first loop,
    // and pairs are formed from what the cutting leaves. An error from the cutting ends the run
    // before any pairing.
    int run() {
        line_->spacing_kind = figures_.spaced ? kSpaced : kSolid;
        for (CharArea* piece = line_->first_piece; piece;)
            piece = classify_and_join(piece);
        if (const int result = cut_at_pitch()) return result;
        for (CharArea* piece = line_->first_piece; piece; piece = piece->next)
            if (!(figures_.spaced && pair_close(piece))) pair_small(piece);
        return 0;
    }

  private:
    int span(const CharArea* first, const CharArea* last) const {
        return span_of(first, last, vertical_);
    }
    CharArea* join(CharArea* first) const {
        merge_with_next(first, vertical_);
        return first;
    }

    CharArea* classify_and_join(CharArea* piece) const;
    bool forms_small_piece(const CharArea* first, const CharArea* second) const;
    CharArea* join_stroke(CharArea* piece) const;
    CharArea* join_small(CharArea* piece) const;

    int cut_at_pitch();
    int walk_run(CharArea* first, CharArea* last);

    static bool is_free(const CharArea* piece) { return piece->num_from <= 1; }
    bool pair_close(CharArea* piece) const;
    void pair_small(CharArea* piece) const;

    LineArea* const line_;
    // Must stay declared before `width_`, which is initialised from it.
    const LineFigures figures_;
    const int width_;
    const bool vertical_;
};

/// Returns the piece to go on with: the same one after a join.
CharArea* Grouping::classify_and_join(CharArea* piece) const {
    // Comes before the classes are compared below, because it can turn the previous mark into a
    // small piece.
    note_spacing(piece, figures_);
    classify(piece, width_, vertical_);

    CharArea* previous = OCRSetPrevChar(piece);
    if (is_small(*piece, width_) && previous && previous->character_class == kClassSmall &&
        forms_small_piece(previous, piece)) {
        piece = join(previous);
        // `piece` is now the joined one, and goes on through the stroke and small-piece tests in
        // its new size.
        piece->character_class = kClassSmall;
    }
    const bool is_part =
        piece->character_class == kClassSmall || piece->character_class == kClassNarrow;
    const int length = along(*piece, vertical_).size();
    // A stroke is at most a fifth of the width long, rounded up, and more than twice as large
    // across: for a width of 40, length 8 needs at least 17 across.
    if (is_part && length <= (width_ + 4) / 5 && across(*piece, vertical_).size() > 2 * length) {
        return join_stroke(piece);
    }
    return piece->character_class == kClassSmall ? join_small(piece) : piece->next;
}

bool Grouping::forms_small_piece(const CharArea* first, const CharArea* second) const {
    const Stretch a = across(*first, vertical_), b = across(*second, vertical_);
    // Both together must still fit into half a character in each direction, so that fragments
    // don't grow into a whole character here.
    return span(first, second) <= width_ / 2 &&
           std::max(a.end, b.end) - std::min(a.start, b.start) <= width_ / 2;
}

/// A stroke across the line is joined to the nearer neighbour, if that is close.
CharArea* Grouping::join_stroke(CharArea* piece) const {
    // A tenth of the width, but not less than 3, so that narrow characters keep some tolerance.
    const int close = width_ > 29 ? width_ / 10 : 3;
    CharArea* previous = OCRSetPrevChar(piece);
    const CharArea* next = piece->next;
    // `gap` lies before a piece, so the distance to the next one is `next->gap`. On equal gaps the
    // previous piece is tried first, then the next. The limit of four fifths keeps the result
    // below normal size.
    if (previous && (!next || piece->gap <= next->gap) && piece->gap <= close &&
        span(previous, piece) <= 4 * width_ / 5) {
        return join(previous);
    }
    if (next && (!previous || piece->gap >= next->gap) && next->gap <= close &&
        span(piece, next) <= 4 * width_ / 5) {
        return join(piece);
    }
    return piece->next;
}

CharArea* Grouping::join_small(CharArea* piece) const {
    const CharArea* next = piece->next;
    // Looks forward and asks for a strictly nearer neighbour. For a width of 40 the gap may be 4
    // and the joined piece 13 long.
    const bool nearer = next && (!OCRSetPrevChar(piece) || piece->gap > next->gap);
    if (nearer && next->gap <= width_ / 10 && span(piece, next) <= width_ / 3) return join(piece);
    return piece->next;
}

// ---- Runs between whole characters --------------------------------------------------------------

int Grouping::cut_at_pitch() {
    CharArea* run = nullptr;
    CharArea* last = nullptr;
    bool any_whole = false;
    for (CharArea* piece = line_->first_piece; piece; piece = piece->next) {
        if (piece->character_class != kClassNormal) {
            if (!run) run = piece;
            last = piece;
            continue;
        }
        any_whole = true;
        if (!run) continue;
        if (const int result = walk_run(run, last)) return result;
        run = nullptr;
    }
    // Without a whole character the run would be the entire line, with nothing on either side from
    // which to step.
    return run && any_whole ? walk_run(run, last) : 0;
}

int Grouping::walk_run(CharArea* first, CharArea* last) {
    const int blank = figures_.blank, longest = figures_.longest;
    // A piece before the run is a whole character, as otherwise it would belong to the run, so the
    // steps start there. A run at the head of the line is walked backwards from the character
    // after it.
    if (OCRSetPrevChar(first)) {
        return vertical_ ? ocrvPitchFromFront_DIRFIND(line_, first, last, blank, longest)
                         : ocrhPitchFromFront(line_, first, last, blank, longest);
    }
    if (vertical_) return ocrvPitchFromRear_DIRFIND(line_, first, last, blank, longest);
    return ocrSetBlockInfo(line_)->options.pitch_mode == 2
               ? ocrhPitchFromRearRightBase(line_, first, last, blank, longest)
               : ocrhPitchFromRear(line_, first, last, blank, longest);
}

// ---- Pairs --------------------------------------------------------------------------------------

/// Two pieces close together, and clear of the next one.
bool Grouping::pair_close(CharArea* piece) const {
    CharArea* previous = OCRSetPrevChar(piece);
    const CharArea* next = piece->next;
    // Three close pieces in a row give no pair, as it would be unclear which two belong together.
    // The pair must also stay below 110 percent of the pitch: under 55 for a pitch of 50.
    if (piece->spacing != kCloseToPrevious || !previous || previous->spacing == kCloseToPrevious ||
        !is_free(previous) || !is_free(piece) || OCRSeg_IsMARK(previous) || OCRSeg_IsMARK(piece) ||
        (next && next->spacing == kCloseToPrevious) ||
        span(previous, piece) >= 11 * figures_.pitch / 10) {
        return false;
    }
    group_pair(previous, piece);
    return true;
}

/// A small piece and the next one, if that is nearer than the previous.
void Grouping::pair_small(CharArea* piece) const {
    CharArea* next = piece->next;
    // Pairing sets `num_from` to 2, so neither piece passes is_free again and no piece gets into
    // two pairs. On equal gaps the next piece wins; for a width of 40 the two may span 48.
    if (piece->character_class == kClassSmall && is_free(piece) && next && is_free(next) &&
        next->gap <= piece->gap && span(piece, next) <= 120 * width_ / 100) {
        group_pair(piece, next);
    }
}

}  // namespace

int hGroupingBlock(LineArea* line) {
    return Grouping(line, false).run();
}

int ocrvGroupingBlock_DIRFIND(LineArea* line) {
    return Grouping(line, true).run();
}

}  // namespace nuv
