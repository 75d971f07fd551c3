// Taking ruby out of a line: small side text above a horizontal line, to the right of a vertical
// one.
//
// When it was found as one line with the body, pieces reach from the body up into the ruby, or hold
// a ruby character alone. Where a white row lies between body and ruby the piece is cut. All ruby
// goes to a line of its own, which comes before the body in the block, and the body pieces fall
// into the parts that only their ruby held together.
//
// Positions across the line are heights here, which grow from the body to the ruby: x in a vertical
// line and -y in a horizontal one.
#include <algorithm>
#include <cstdlib>

#include "segment/adjust/passes.h"
#include "segment/piece_edit.h"

namespace nuv {

// ---- Taking a piece apart -----------------------------------------------------------------------

namespace {

/// A part's distances are those to the piece before the whole one, or to the part before it.
void set_distances(CharArea* part, const CharArea* before, bool vertical) {
    part->gap = kNoGap;
    part->centre_distance = 0;
    if (!before) return;
    const Stretch span = along(*part, vertical);
    const int before_start = along(*before, vertical).start;
    part->gap = static_cast<int16_t>(span.start - before_start - before->size);
    part->centre_distance =
        static_cast<int16_t>((span.start + span.end - 1) / 2 - before_start - before->size / 2);
}

}  // namespace

int OCRSeg_SeparatePiece(CharArea* piece, int* count, bool vertical) {
    *count = 0;
    const AreaRect box = piece_box(*piece);
    BorrowedWork work(piece, box, vertical);
    if (!work) return kPassNoWorkBuffer;
    work.project(box);

    const SegArea& area = *ocrSetBlockInfo(piece);
    const CharArea* before = OCRSetPrevChar(piece);
    CharArea* last = piece;
    PosList runs;
    for (int start = along(box, vertical).start; work.next_runs(&start, &runs) > 0;) {
        for (int i = 0; i < runs.count; i++) {
            AreaRect part =
                box_of({runs.runs[i].start, runs.runs[i].end + 1}, across(box, vertical), vertical);
            if (!tighten_across(area.image, &part, vertical) || is_noise(area, part, vertical)) {
                continue;
            }
            CharArea* added = ocrAddChar(last);
            if (!added) {
                for (; *count > 0; --*count)
                    OCRSeg_DeleteData(piece->next);
                return kPassNoPartRecord;
            }
            set_piece_box(added, part, vertical);
            set_distances(added, before, vertical);
            before = last = added;
            ++*count;
        }
    }
    return 0;
}

int separate_and_replace(CharArea* piece, bool vertical) {
    int parts;
    const int result = OCRSeg_SeparatePiece(piece, &parts, vertical);
    if (parts > 0) OCRSeg_DeleteData(piece);
    return result;
}

// ---- Ruby ---------------------------------------------------------------------------------------

namespace {

struct RubyOptions {
    bool vertical;
    bool pass_over_long;  // a long piece without a white row is no reason to give up
};

class RubySearch {
  public:
    RubySearch(LineArea* line, int least_with_ruby, int most_of_body, RubyOptions options)
        : line_(line),
          area_(*ocrSetBlockInfo(line)),
          vertical_(options.vertical),
          pass_over_long_(options.pass_over_long),
          least_with_ruby_(least_with_ruby),
          most_of_body_(most_of_body) {}

    int run();

  private:
    Stretch height(Stretch span) const {
        return vertical_ ? span : Stretch{-span.end, -span.start};
    }
    Stretch height(const CharArea* piece) const { return height(across(*piece, vertical_)); }
    int body_edge(const CharArea* piece) const;
    bool reaches_ruby(const CharArea* piece) const {
        return height(piece).end - body_edge(piece) >= least_with_ruby_;
    }

    // Finding where to cut
    bool find_splits() const;
    bool find_split(CharArea* piece) const;
    bool is_white(const CharArea* piece, int position) const;
    void clear_splits() const;

    // Filling the line of ruby
    int take_ruby(LineArea* ruby, int* count) const;
    int cut_off_ruby(CharArea* piece, LineArea* ruby, int* count) const;
    bool is_lone_ruby(CharArea* piece) const;

    void finish_ruby_line(LineArea* ruby) const;
    int finish_body_line(LineArea* body) const;

    LineArea* const line_;
    const SegArea& area_;
    const bool vertical_, pass_over_long_;
    const int least_with_ruby_;  // height of a piece that carries ruby
    const int most_of_body_;     // greatest height of a body character
};

/// The foot of the body around a piece.
int RubySearch::body_edge(const CharArea* piece) const {
    int edge = height(piece).start;
    if (piece->back->kind == kSegPiece)
        edge = std::min(edge, height(static_cast<const CharArea*>(piece->back)).start);
    if (piece->next) edge = std::min(edge, height(piece->next).start);
    return edge;
}

/// Whether no black crosses the piece at this row (column); beyond the image there is none.
bool RubySearch::is_white(const CharArea* piece, int position) const {
    const int start = along(*piece, vertical_).start, last = along(*piece, vertical_).end - 1;
    if (!vertical_) return !ocrXExist(area_.image, start, last, position);
    return position >= area_.image.width ||
           !ocrYExist(area_.image, start, last, position, *area_.column_cache);
}

bool RubySearch::find_split(CharArea* piece) const {
    const int first = body_edge(piece) + most_of_body_;
    const int steps = std::max(1, least_with_ruby_ - most_of_body_);
    for (int i = 0; i < steps; i++) {
        const int position = vertical_ ? first + i : -first - i;
        if (position < 0) return false;
        if (!is_white(piece, position)) continue;
        piece->ruby_split = static_cast<int16_t>(position);
        return true;
    }
    return false;
}

/// False when a piece can't be cut, so that this is no ruby.
bool RubySearch::find_splits() const {
    for (CharArea* piece = line_->first_piece; piece; piece = piece->next) {
        const bool in_body = height(piece).start < body_edge(piece) + most_of_body_ - 1;
        if (!in_body || !reaches_ruby(piece) || find_split(piece)) continue;
        if (pass_over_long_ && piece->size > 8 * line_->character_width / 10) continue;
        return false;
    }
    return true;
}

void RubySearch::clear_splits() const {
    for (CharArea* piece = line_->first_piece; piece; piece = piece->next)
        piece->ruby_split = 0;
}

/// Cuts a piece at its split and appends the characters of its ruby. A part that is too large for
/// ruby, or stands above the piece before, stays.
int RubySearch::cut_off_ruby(CharArea* piece, LineArea* ruby, int* count) const {
    const int split = piece->ruby_split;
    piece->ruby_split = 0;
    const Stretch length = along(*piece, vertical_), whole = across(*piece, vertical_);

    // The parts on either side of the split, up to their ink
    AreaRect low = box_of(length, {whole.start, split}, vertical_);
    AreaRect high = box_of(length, {split + 1, whole.end}, vertical_);
    Stretch low_part{whole.start, whole.start}, high_part{whole.end, whole.end};
    if (tighten_across(area_.image, &low, vertical_)) low_part.end = across(low, vertical_).end;
    if (tighten_across(area_.image, &high, vertical_))
        high_part.start = across(high, vertical_).start;
    const Stretch body_part = vertical_ ? low_part : high_part;
    const Stretch ruby_part = vertical_ ? high_part : low_part;

    if (body_part.size() == 0) return 0;
    const int edge = body_edge(piece), ruby_foot = height(ruby_part).start;
    if (ruby_part.size() > 2 * (ruby_foot - edge) / 3 ||
        ruby_part.size() > 8 * (height(body_part).end - edge) / 10) {
        return 0;
    }
    const CharArea* before = OCRSetPrevChar(piece);
    if (before && height(before).end > ruby_foot) return 0;

    BorrowedWork work(piece, piece_box(*piece), vertical_);
    if (!work) return kPassRubyNoWorkBuffer;
    work.project(box_of(length, ruby_part, vertical_));
    PosList runs;
    for (int start = length.start; work.next_runs(&start, &runs) > 0;) {
        for (int i = 0; i < runs.count; i++) {
            AreaRect box = box_of({runs.runs[i].start, runs.runs[i].end + 1}, ruby_part, vertical_);
            if (!tighten_across(area_.image, &box, vertical_) || is_noise(area_, box, vertical_)) {
                continue;
            }
            CharArea* character = ocrAddLastChar(ruby);
            if (!character) return kPassNoRubyRecord;
            set_piece_box(character, box, vertical_);
            ++*count;
        }
    }
    set_piece_box(piece, box_of(length, body_part, vertical_), vertical_);
    piece->character_class = kClassRubyCut;
    return 0;
}

/// A piece up in the ruby, clear of the one before it.
bool RubySearch::is_lone_ruby(CharArea* piece) const {
    const CharArea* before = OCRSetPrevChar(piece);
    if (!before || !reaches_ruby(piece)) return false;
    const int clear = vertical_ ? 0 : 1;
    return height(before).end + clear <= height(piece).start;
}

int RubySearch::take_ruby(LineArea* ruby, int* count) const {
    for (CharArea* piece = line_->first_piece; piece; piece = piece->next) {
        if (piece->ruby_split) {
            if (const int result = cut_off_ruby(piece, ruby, count)) return result;
        } else if (is_lone_ruby(piece)) {
            CharArea* character = ocrAddLastChar(ruby);
            if (!character) return kPassNoRubyLine;
            set_piece_box(character, piece_box(*piece), vertical_);
            piece->character_class = kClassRuby;
            ++*count;
        }
    }
    return 0;
}

void RubySearch::finish_ruby_line(LineArea* ruby) const {
    ruby->ruby = 1;
    Stretch extent{INT16_MAX, INT16_MIN};
    for (const CharArea* piece = ruby->first_piece; piece; piece = piece->next) {
        const Stretch span = along(*piece, vertical_);
        extent = {std::min(extent.start, span.start), std::max(extent.end, span.end)};
    }
    ruby->extent_start = static_cast<int16_t>(extent.start);
    ruby->extent_end = static_cast<int16_t>(extent.end - 1);
    find_line_info(ruby, vertical_);
    // Its pieces are complete: a search on it finds no more.
    std::fill_n(ruby->spans(), area_.strip_count, LineSpan{-1, -1});
}

int RubySearch::finish_body_line(LineArea* body) const {
    for (CharArea *piece = body->first_piece, *next; piece; piece = next) {
        next = piece->next;
        if (piece->character_class == kClassRuby) {
            OCRSeg_DeleteData(piece);
        } else if (piece->character_class == kClassRubyCut) {
            piece->character_class = kClassNormal;
            if (const int result = separate_and_replace(piece, vertical_)) return result;
        }
    }
    find_line_info(body, vertical_);
    return 0;
}

int RubySearch::run() {
    if (!find_splits()) {
        clear_splits();
        return kPassNoRuby;
    }
    LineArea* added = ocrAddLine(line_);
    int count = 0;
    int result = added ? take_ruby(added, &count) : kPassNoRubyLine;
    if (!result && count == 0) result = kPassNoRuby;
    if (result) {
        if (added) OCRSeg_DeleteData(added);
        clear_splits();
        return result;
    }
    // The ruby comes first in the block.
    ocrSwapLineInfo(line_, added);
    finish_ruby_line(line_);
    result = finish_body_line(added);
    return result ? result : kPassRuby;
}

}  // namespace

int ocrhPickRuby(LineArea* line, int least_with_ruby, int most_of_body) {
    return RubySearch(line, least_with_ruby, most_of_body, {false, true}).run();
}

int ocrvPickRuby(LineArea* line, int least_with_ruby, int most_of_body) {
    return RubySearch(line, least_with_ruby, most_of_body, {true, false}).run();
}

int ocrvPickRuby_DIRFIND(LineArea* line, int least_with_ruby, int most_of_body) {
    return RubySearch(line, least_with_ruby, most_of_body, {true, true}).run();
}

}  // namespace nuv
