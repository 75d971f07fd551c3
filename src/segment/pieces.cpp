// Cutting a line into character pieces: stretches of black columns (rows) between white ones.
//
// They are read off the line's projection when the work buffer holds it, or else found by testing
// the image within the strips that form the line.
#include <algorithm>

#include "segment/bits.h"
#include "segment/records.h"
#include "segment/strips.h"

namespace nuv {
namespace {

/// A stretch along the line, with the scan positions that the strips it lies in span across it.
/// The ends lie just past it.
struct Stretch {
    int start, end;
    int scan_start, scan_end;

    void widen(const SegStrip& strip) {
        scan_start = std::min(scan_start, strip.run_start);
        scan_end = std::max(scan_end, strip.run_end);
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
    bool next_stretch(Stretch* found) { return projected_ ? next_run(found) : next_black(found); }
    bool next_run(Stretch* found);
    bool next_black(Stretch* found);
    bool black_at(const SegStrip& strip, int position) const;
    const SegStrip* strip_at(int position) const {
        return std::find_if(strips_, strip_end_,
                            [=](const SegStrip& strip) { return position < strip.end; });
    }
    bool tighten(AreaRect* box) const;
    bool is_noise(const AreaRect& box, int along, int across) const;

    SegArea& area_;
    LineArea& line_;
    const bool tight_;
    const SegStrip* const strips_;
    const SegStrip* const strip_end_;
    const bool projected_;
    int resume_ = 0;  // along the line
};

/// The next run of the projection.
bool PieceSearch::next_run(Stretch* found) {
    const int origin = area_.vertical() ? strips_->start : strips_->start / 8 * 8;
    const int last = (strip_end_ - 1)->end - 1;
    PosList list;
    if (ocrGetPosList(area_.line_projection, &resume_, last, origin, &list, 1) == 0) return false;
    const auto [first_black, last_black] = list.runs[0];
    const SegStrip* strip = strip_at(first_black);
    *found = {first_black, last_black + 1, strip->run_start, strip->run_end};
    found->widen(*strip_at(last_black));
    return true;
}

/// Whether the line is black at a position along it.
bool PieceSearch::black_at(const SegStrip& strip, int position) const {
    const int first = scan_position(area_, strip.run_start);
    const int last = scan_position(area_, strip.run_end - 1);
    return area_.vertical() ? ocrXExist(area_.image, last, first, position)
                            : ocrYExist(area_.image, first, last, position, *area_.column_cache);
}

/// The next stretch without a white column; it can reach over several strips of the line.
bool PieceSearch::next_black(Stretch* found) {
    bool started = false;
    for (const SegStrip* strip = strip_at(resume_); strip != strip_end_; strip++) {
        if (!strip->joined()) {
            if (started) return true;
            continue;
        }
        if (started) found->widen(*strip);
        for (resume_ = std::max(resume_, strip->start); resume_ < strip->end; resume_++) {
            if (black_at(*strip, resume_)) {
                if (!started) *found = {resume_, resume_, strip->run_start, strip->run_end};
                started = true;
                found->end = resume_ + 1;
            } else if (started) {
                return true;
            }
        }
    }
    return started;
}

/// Takes the white off a box across the line. False when nothing is left.
bool PieceSearch::tighten(AreaRect* box) const {
    const int right = box->x + box->width - 1, bottom = box->y + box->height - 1;
    if (area_.vertical()) {
        const InkSpan ink = ink_columns(area_.image, box->y, bottom, box->x, right);
        box->x = ink.first;
        box->width = ink.last - ink.first + 1;
        return !ink.empty();
    }
    const InkSpan ink = ink_rows(area_.image, box->x, right, box->y, bottom);
    box->y = ink.first;
    box->height = ink.last - ink.first + 1;
    return !ink.empty();
}

/// A speck, or something longer than a character, that is a bit of a ruled line.
bool PieceSearch::is_noise(const AreaRect& box, int along, int across) const {
    const SegSizes& sizes = area_.sizes;
    const bool speck = along <= sizes.speck && across <= sizes.speck;
    if (!speck && along <= sizes.largest_character) return false;
    return !ocrNotSeparator(area_.image, box, sizes.rule_thickness);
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
    Stretch stretch;
    while (!(only_one && added) && next_stretch(&stretch)) {
        AreaRect box =
            page_box(area_, stretch.start, stretch.end, stretch.scan_start, stretch.scan_end);
        if (tight_ && !tighten(&box)) continue;
        const int along = stretch.end - stretch.start;
        const int across = vertical ? box.width : box.height;
        if (tight_) {
            seen = true;
            if (is_noise(box, along, across)) continue;
        }
        CharArea* piece = ocrAddLastChar(&line_);
        full = !piece;
        if (full) break;
        set_piece_box(piece, box, vertical);
        piece->flag = tight_ ? 0 : 1;
        start = std::min(start, stretch.start);
        end = std::max(end, stretch.end - 1);
        if (sized) largest = std::max(largest, across);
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
