// Cutting a line into character pieces: stretches of black columns (rows) between white ones.
//
// They are read off the line's projection when the work buffer holds it, or else found by testing
// the image within the line's spans of the strips.
#include <algorithm>

#include "segment/piece_edit.h"
#include "segment/strips.h"

namespace nuv {
namespace {

/// A stretch along the line, with the scan positions that it spans across the line in the strips it
/// lies in.
struct Candidate {
    Stretch along, across;

    void widen(const Stretch& span) {
        across = {std::min(across.start, span.start), std::max(across.end, span.end)};
    }
};

class PieceSearch {
  public:
    PieceSearch(SegArea& area, LineArea& line, bool tight)
        : area_(area),
          line_(line),
          tight_(tight),
          strips_(area.strips()),
          strip_end_(area.strips() + area.strip_count),
          projected_(&line == area.projected_line) {}

    /// `only_one` stops after the first piece.
    int run(bool only_one);

  private:
    bool next_stretch(Candidate* found) { return projected_ ? next_run(found) : next_black(found); }
    bool next_run(Candidate* found);
    bool next_black(Candidate* found);
    bool black_at(const Stretch& span, int position) const;
    /// The scan positions of the line in a strip; empty when the strip is not part of the line.
    Stretch span_in(const SegStrip* strip) const {
        const LineSpan& span = line_.spans()[strip - strips_];
        if (span.first < 0) return {0, 0};
        return {scan_position(area_, span.first), scan_position(area_, span.last) + 1};
    }
    const SegStrip* strip_at(int position) const {
        return std::find_if(strips_, strip_end_,
                            [=](const SegStrip& strip) { return position < strip.end; });
    }

    SegArea& area_;
    LineArea& line_;
    const bool tight_;
    const SegStrip* const strips_;
    const SegStrip* const strip_end_;
    const bool projected_;
    int resume_ = 0;  // along the line
};

/// The next run of the projection.
bool PieceSearch::next_run(Candidate* found) {
    const int origin = area_.vertical() ? strips_->start : strips_->start / 8 * 8;
    const int last = (strip_end_ - 1)->end - 1;
    PosList list;
    if (ocrGetPosList(area_.line_projection, &resume_, last, origin, &list, 1) == 0) return false;
    const auto [first_black, last_black] = list.runs[0];
    *found = {{first_black, last_black + 1}, span_in(strip_at(first_black))};
    found->widen(span_in(strip_at(last_black)));
    return true;
}

/// Whether the line is black at a position along it.
bool PieceSearch::black_at(const Stretch& span, int position) const {
    const int first = scan_position(area_, span.start);
    const int last = scan_position(area_, span.end - 1);
    return area_.vertical() ? ocrXExist(area_.image, last, first, position)
                            : ocrYExist(area_.image, first, last, position, *area_.column_cache);
}

/// The next stretch without a white column; it can reach over several strips of the line.
bool PieceSearch::next_black(Candidate* found) {
    bool started = false;
    for (const SegStrip* strip = strip_at(resume_); strip != strip_end_; strip++) {
        const Stretch span = span_in(strip);
        if (span.size() == 0) {
            if (started) return true;
            continue;
        }
        if (started) found->widen(span);
        for (resume_ = std::max(resume_, strip->start); resume_ < strip->end; resume_++) {
            if (black_at(span, resume_)) {
                if (!started) *found = {{resume_, resume_}, span};
                started = true;
                found->along.end = resume_ + 1;
            } else if (started) {
                return true;
            }
        }
    }
    return started;
}

int PieceSearch::run(bool only_one) {
    const bool vertical = area_.vertical();
    const CharArea* last = OCRSetLastChar(&line_);
    // Without pieces the extent still is that of the strips, and the first piece replaces it.
    resume_ = !last ? strips_->start : (vertical ? last->y : last->x) + last->size;
    int start = last ? line_.extent_start : INT16_MAX;
    int end = last ? line_.extent_end : INT16_MIN;
    int largest = last || only_one ? line_.largest_piece : 0;
    // The thickness of the strips says nothing about the characters, so plain pieces leave the
    // largest size alone. One that is looked for singly in the image counts all the same.
    const bool sized = tight_ || (only_one && !projected_);

    bool seen = false, added = false, full = false;
    Candidate found;
    while (!(only_one && added) && next_stretch(&found)) {
        const Stretch& stretch = found.along;
        AreaRect box =
            page_box(area_, stretch.start, stretch.end, found.across.start, found.across.end);
        if (tight_) {
            if (!tighten_across(area_.image, &box, vertical)) continue;
            seen = true;
            if (is_noise(area_, box, vertical)) continue;
        }
        CharArea* piece = ocrAddLastChar(&line_);
        full = !piece;
        if (full) break;
        set_piece_box(piece, box, vertical);
        piece->flag = tight_ ? 0 : 1;
        start = std::min(start, stretch.start);
        end = std::max(end, stretch.end - 1);
        if (sized) largest = std::max(largest, across(box, vertical).size());
        added = true;
    }
    if (added) {
        line_.extent_start = static_cast<int16_t>(start);
        line_.extent_end = static_cast<int16_t>(end);
        if (sized) line_.largest_piece = static_cast<int16_t>(largest);
    }
    if (full) return kSegAreaFull;
    if (added) return kSegOk;
    return seen ? kSegAllDropped : kSegNothingLeft;
}

/// Whether pieces were found; the reason why not goes to the block's error word.
bool find_pieces(LineArea* line, int plain, bool only_one) {
    SegArea* area = as_line(line) ? ocrSetBlockInfo(line) : nullptr;
    if (!area || area->state != kSegOpen) return false;
    area->error = PieceSearch(*area, *line, plain != 1).run(only_one);
    return area->error == kSegOk;
}

}  // namespace

CharArea* OCRGetAllCharPiece(LineArea* line, int plain) {
    return find_pieces(line, plain, false) ? line->first_piece : nullptr;
}

CharArea* OCRGetCharPiece(LineArea* line, int plain) {
    return find_pieces(line, plain, true) ? OCRSetLastChar(line) : nullptr;
}

}  // namespace nuv
