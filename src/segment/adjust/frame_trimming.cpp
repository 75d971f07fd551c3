// Cutting pieces back to the body of their line, where parts of a printed frame or of a rule stick
// out of it.
//
// The pieces seen so far tell where the body lies. From its edges outwards an empty row is looked
// for in a piece that reaches beyond; what lies behind the row is cut off when it is the smaller
// part. The cut pieces then fall into their separate parts, and parts that overlap along the line
// are put together.
//
// Positions across the line are depths here, which grow from the near side to the far one: y in a
// horizontal line and -x in a vertical one. So rules below horizontal text and left of vertical
// text are the same.
#include <algorithm>
#include <cstdlib>

#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {
namespace {

/// Which sides of a piece were trimmed.
enum Sides : uint8_t { kNone = 0, kFar = 1, kNear = 2 };

class FrameTrimming {
  public:
    FrameTrimming(LineArea* line, bool vertical)
        : line_(line),
          image_(ocrSetBlockInfo(line)->image),
          vertical_(vertical),
          usual_(line->character_width) {}

    int run();

  private:
    Stretch depth(Stretch span) const { return vertical_ ? Stretch{-span.end, -span.start} : span; }
    Stretch depth(const CharArea* piece) const { return depth(across(*piece, vertical_)); }
    static int middle(Stretch span) { return span.start + span.size() / 2; }

    // Trimming one piece
    Stretch ink(const CharArea* piece, Stretch depths) const;
    int empty_row(const CharArea* piece, int from, int to) const;
    void trim_far(CharArea* piece, int from);
    void trim_near(CharArea* piece, int from);
    void keep(CharArea* piece, Stretch depths, Sides trimmed);

    void trim_first(CharArea* piece);
    void trim_along_rules(CharArea* piece);
    void trim_later(CharArea* piece);
    bool stands_free(const CharArea* piece) const;
    void follow_body(const CharArea* piece);

    int take_apart();
    void join_overlapping();

    LineArea* const line_;
    const OcrImage& image_;
    const bool vertical_;
    const int usual_;  // size of a character

    // The body of the line
    int centre_ = 0, thickness_ = 0;
    int trimmed_ = 0;  // of the piece in hand
    bool previous_trimmed_ = false;
    bool any_trimmed_ = false;
};

// ---- One side of a piece ------------------------------------------------------------------------

/// From the first to the last row with black of a part of the piece.
Stretch FrameTrimming::ink(const CharArea* piece, Stretch depths) const {
    AreaRect box = box_of(along(*piece, vertical_), depth(depths), vertical_);
    if (!tighten_across(image_, &box, vertical_)) return {0, 0};
    return depth(across(box, vertical_));
}

/// The first row without black on the way from one depth to another, which isn't looked at; or
/// that.
int FrameTrimming::empty_row(const CharArea* piece, int from, int to) const {
    const int step = from < to ? 1 : -1;
    int row = from;
    while (row != to && ink(piece, {row, row + 1}).size() > 0)
        row += step;
    return row;
}

void FrameTrimming::keep(CharArea* piece, Stretch depths, Sides trimmed) {
    AreaRect box = box_of(along(*piece, vertical_), depth(depths), vertical_);
    tighten_across(image_, &box, !vertical_);
    set_piece_box(piece, box, vertical_);
    piece->trimmed = any_trimmed_ = true;
    trimmed_ |= trimmed;
}

void FrameTrimming::trim_far(CharArea* piece, int from) {
    const Stretch whole = depth(piece);
    if (from >= whole.end - 1) return;
    const int cut = empty_row(piece, from, whole.end - 1);
    if (cut == whole.end - 1) return;
    const Stretch body = ink(piece, {whole.start, cut});
    const Stretch rest = ink(piece, {cut + 1, whole.end});
    if (body.size() == 0) return;
    if (rest.size() > 0 && body.end - 1 - whole.start <= whole.end - 1 - rest.start) return;
    keep(piece, {whole.start, body.end}, kFar);
}

void FrameTrimming::trim_near(CharArea* piece, int from) {
    const Stretch whole = depth(piece);
    if (from <= whole.start) return;
    const int cut = empty_row(piece, from, whole.start);
    if (cut == whole.start) return;
    const Stretch body = ink(piece, {cut + 1, whole.end});
    const Stretch rest = ink(piece, {whole.start, cut});
    if (body.size() == 0) return;
    if (rest.size() > 0 && whole.end - 1 - body.start <= rest.end - 1 - whole.start) return;
    keep(piece, {body.start, whole.end}, kNear);
}

// ---- The first piece ----------------------------------------------------------------------------

/// Nothing is known of the body yet: it should be about as thick as a character, in the middle of a
/// piece that is large and touches the next one.
void FrameTrimming::trim_first(CharArea* piece) {
    const Stretch whole = depth(piece), length = along(*piece, vertical_);
    const bool touches_next = length.end >= along(*piece->next, vertical_).start;
    if (touches_next && whole.size() > usual_ && length.size() > 2 * usual_ / 3) {
        const int centre = middle(whole);
        const int far_start = whole.start > centre - usual_ / 2        ? centre + usual_ / 2
                              : whole.start >= centre - 3 * usual_ / 4 ? whole.start + usual_
                                                                       : centre + usual_ / 4;
        trim_far(piece, far_start);
        const int end = depth(piece).end;
        const int near_start = end < centre + usual_ / 2       ? centre - usual_ / 2
                               : end > centre + 3 * usual_ / 4 ? centre - usual_ / 4
                                                               : end - usual_;
        if (near_start < end) trim_near(piece, near_start);
    } else if (touches_next || piece->character_class == kClassVeryWide) {
        trim_along_rules(piece);
    }
    centre_ = middle(depth(piece));
    thickness_ = depth(piece).size();
}

/// Looks for the empty row just inside the rules at the edges.
void FrameTrimming::trim_along_rules(CharArea* piece) {
    int far_rule = 0, near_rule = 0, run = 0;
    if (vertical_) {
        if (ocrvGetLineWidth(piece, &near_rule, &far_rule, &run)) return;
    } else {
        if (ocrhGetLineWidth(piece, &far_rule, &near_rule, &run)) return;
    }
    // A slanting rule covers more rows than it is thick.
    const int slope = std::abs(run);
    const int drift = (along(*piece, vertical_).size() + slope - 1) / slope;
    if (far_rule > 0) {
        const Stretch whole = depth(piece);
        const int inside = vertical_ ? whole.size() - 1 - whole.size() / 10 : 9 * whole.size() / 10;
        const int start = whole.start + inside - far_rule - drift;
        if (start >= whole.start) trim_far(piece, start);
    }
    if (near_rule > 0) {
        const Stretch whole = depth(piece);
        const int inside = vertical_ ? whole.size() - 1 - 9 * whole.size() / 10 : whole.size() / 10;
        const int start = whole.start + inside + near_rule + drift;
        if (start < whole.end) trim_near(piece, start);
    }
}

// ---- The pieces behind it -----------------------------------------------------------------------

/// A piece that touches no other, behind one that was left whole.
bool FrameTrimming::stands_free(const CharArea* piece) const {
    const auto* previous = static_cast<const CharArea*>(piece->back);
    const Stretch length = along(*piece, vertical_);
    if (previous_trimmed_ || along(*previous, vertical_).end >= length.start) return false;
    return !piece->next || length.end < along(*piece->next, vertical_).start;
}

void FrameTrimming::trim_later(CharArea* piece) {
    const int half = thickness_ / 2, quarter = thickness_ / 4, tenth = thickness_ / 10;
    const int not_large = (11 * usual_ + 9) / 10;
    const auto inside_near = [&] { return depth(piece).start >= centre_ - half - tenth; };
    const auto inside_far = [&] { return depth(piece).end < centre_ + half + tenth; };
    const auto is_large = [&] { return depth(piece).size() > not_large; };
    if (!is_large() && inside_near() && inside_far()) return;
    if (along(*piece, vertical_).size() <= 2 * usual_ / 3 || stands_free(piece)) return;

    // Behind a trimmed piece the body is where that one ends.
    int far_start = centre_ + half, near_start = centre_ - half;
    if (previous_trimmed_) {
        const Stretch previous = depth(static_cast<const CharArea*>(piece->back));
        far_start = std::min(std::max(previous.end, centre_ + quarter), far_start);
        near_start = std::max(std::min(previous.start - 1, centre_ - quarter), near_start);
    }
    const auto far_side = [&] {
        if (far_start >= depth(piece).start) trim_far(piece, far_start);
    };
    const auto near_side = [&] {
        if (near_start < depth(piece).end) trim_near(piece, near_start);
    };
    const auto body_is_clear = [&] { return !is_large() && !trimmed_ && !previous_trimmed_; };
    // The side that reaches out farther comes first.
    if (middle(depth(piece)) >= centre_) {
        far_side();
        if (!(body_is_clear() && inside_near())) near_side();
    } else {
        near_side();
        if (!(body_is_clear() && inside_far())) far_side();
    }
}

/// Lets the body follow a line that rises or falls.
void FrameTrimming::follow_body(const CharArea* piece) {
    const Stretch span = depth(piece);
    const int size = span.size();
    if (size > 3 * thickness_) {
        centre_ = middle(span);
        thickness_ = size;
    } else if (size > 2 * thickness_ / 5) {
        if (previous_trimmed_ && !trimmed_) return;
        const int weight = thickness_ > size ? 3 : 2;
        centre_ = (weight * centre_ + middle(span)) / (weight + 1);
        thickness_ = (size + weight * thickness_) / (weight + 1);
    } else {
        // A small piece: one edge of the body, or something in its middle
        const int quarter = thickness_ / 4;
        int middle_of_body = middle(span);
        if (span.start < centre_ - quarter + (vertical_ ? 1 : 0)) {
            middle_of_body = span.start + thickness_ / 2;
        } else if (span.end >= centre_ + quarter) {
            middle_of_body = span.end - thickness_ / 2;
        }
        centre_ = (2 * centre_ + middle_of_body) / 3;
    }
}

// ---- Rebuilding the line ------------------------------------------------------------------------

int FrameTrimming::take_apart() {
    for (CharArea *piece = line_->first_piece, *next; piece; piece = next) {
        next = piece->next;
        if (!piece->trimmed) continue;
        piece->trimmed = false;
        if (const int result = separate_and_replace(piece, vertical_)) return result;
    }
    return 0;
}

/// Puts pieces together that touch or overlap along the line.
void FrameTrimming::join_overlapping() {
    for (CharArea* piece = line_->first_piece; piece; piece = piece->next) {
        while (piece->next &&
               along(*piece->next, vertical_).start <= along(*piece, vertical_).end) {
            merge_with_next(piece, vertical_);
        }
    }
    find_line_info(line_, vertical_);
}

int FrameTrimming::run() {
    CharArea* first = line_->first_piece;
    if (!first || !first->next) return 0;
    trim_first(first);
    for (CharArea* piece = first->next; piece; piece = piece->next) {
        previous_trimmed_ = trimmed_ != kNone;
        trimmed_ = kNone;
        trim_later(piece);
        follow_body(piece);
    }
    if (!any_trimmed_) return 0;
    if (const int result = take_apart()) return result;
    join_overlapping();
    return kPassTrimmed;
}

}  // namespace

int ocrhReduceFrame(LineArea* line) {
    return FrameTrimming(line, false).run();
}

int ocrvReduceFrame_DIRFIND(LineArea* line) {
    return FrameTrimming(line, true).run();
}

/// Vertical lines from right to left keep their frames.
int ocrvReduceFrame(LineArea*) {
    return 0;
}

}  // namespace nuv
