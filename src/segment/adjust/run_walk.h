// Going through a run of pieces to find which of them make one character: from the front, starting
// at the character before the run, or from the rear, starting at the one behind it.
//
// Both ways are one walk, in positions that always grow: those along the line, with their signs
// turned when it goes backwards. "Near" and "far" are a piece's sides in the order in which the
// walk meets them.
#pragma once

#include <algorithm>

#include "segment/piece_edit.h"

namespace nuv {

/// A length in pitches, rounded to tenths plus one: of 1.85 to 2.15 pitches there are 2.
struct PitchCount {
    PitchCount(int length, int pitch) : tenths((pitch + 20 * length) / (2 * pitch) + 1) {}

    int number() const { return tenths / 10; }
    bool whole() const { return tenths % 10 <= 2; }
    /// At least two characters, which fill the length.
    bool divisible() const { return tenths >= 20 && whole(); }
    bool slightly_more() const { return tenths % 10 == 2; }

    int tenths;
};

class RunWalk {
  public:
    RunWalk(const LineArea& line, CharArea* first, CharArea* last, int blank, bool vertical,
            bool backwards)
        : vertical_(vertical),
          backwards_(backwards),
          width_(line.character_width),
          pitch_(line.character_pitch),
          blank_(blank),
          end_(ahead(backwards ? first : last)) {
        CharArea* start = backwards ? last : first;
        previous_end_ = behind(start) ? far(behind(start)) : near(start) - blank;
        restart(start);
    }

  protected:
    int near(const CharArea* piece) const {
        const Stretch span = along(*piece, vertical_);
        return backwards_ ? -span.end : span.start;
    }
    int far(const CharArea* piece) const {
        const Stretch span = along(*piece, vertical_);
        return backwards_ ? -span.start : span.end;
    }
    CharArea* ahead(CharArea* piece) const {
        return backwards_ ? OCRSetPrevChar(piece) : piece->next;
    }
    CharArea* behind(CharArea* piece) const {
        return backwards_ ? piece->next : OCRSetPrevChar(piece);
    }
    bool in_run(const CharArea* piece) const { return piece && piece != end_; }

    // ---- The group: the pieces that may be the next character
    int group_size() const { return far(current_) - near(group_); }
    void restart(CharArea* piece) {
        group_ = current_ = piece;
        count_ = 1;
    }
    void grow() {
        current_ = ahead(current_);
        count_++;
    }
    /// The first `count` pieces of the group are one character.
    void mark(int count) const {
        CharArea* piece = group_;
        for (int i = 0; i < count; i++, piece = ahead(piece)) {
            piece->num_from = static_cast<int16_t>(count);
            piece->num_to = 1;
        }
    }
    /// The whole group is one character, which ends here.
    void close(int character_end) {
        mark(count_);
        previous_end_ = character_end;
        restart(ahead(current_));
    }
    /// Leaves the first piece out of the group, and begins anew with the next one.
    void leave_out_first() {
        CharArea* next = ahead(group_);
        if (in_run(next)) previous_end_ = std::max(near(next) - blank_, far(group_));
        restart(next);
    }

    const bool vertical_, backwards_;
    const int width_, pitch_;
    const int blank_;  // between two characters
    const CharArea* const end_;

    CharArea* group_;
    CharArea* current_;  // the last piece of the group
    int count_;          // pieces in it
    int previous_end_;   // where the character before it ends
};

}  // namespace nuv
