// The walk through a run of pieces for proportional text.
//
// The next character should end one pitch behind the one before it. A group of pieces grows until
// it does. When it reaches too far the group may still do as a character, or as one without its
// last piece; a very wide last piece is cut into equal parts where its length, or that of the
// stretch since the last character, is a whole number of pitches.
#include "segment/adjust/pitch_cutting.h"

#include "segment/adjust/cutting.h"
#include "segment/adjust/run_walk.h"

namespace nuv {
namespace {

enum Base {
    kLeftBase,   // characters are measured from the end of the one before
    kRightBase,  // each should fill the last part of its cell, whatever the blank before it
};

class PitchWalk : RunWalk {
  public:
    PitchWalk(const LineArea& line, CharArea* first, CharArea* last, int blank, int longest,
              bool vertical, bool backwards, Base base = kLeftBase)
        : RunWalk(line, first, last, blank, vertical, backwards),
          right_base_(base == kRightBase),
          longest_(longest),
          tolerance_(std::max(
              1, line.spacing_kind == kSpaced ? (blank + 2) / 4 : (longest - pitch_ + 1) / 2)) {
        if (right_base_) previous_end_ = near(current_);
    }

    int run() {
        while (in_run(current_))
            if (const int result = step()) return result;
        return 0;
    }

  private:
    int step();
    void take_mark();
    void take_short();
    int take_long();
    bool first_piece_fits() const;
    void make_fragment() const {
        if (group_->character_class != kClassSmall) group_->character_class = kClassFragment;
    }

    // ---- Cutting a very wide piece
    int take_very_wide();
    int divide_up_to(const CharArea* target);
    int divide(int start, int end, int parts);
    void pass_over_wide();

    // Where the next character should end, and the latest start of a piece that is part of it. With
    // the right base previous_end_ is where the character's cell begins.
    int least_end() const {
        return previous_end_ + pitch_ - tolerance_ - (right_base_ ? blank_ : 0);
    }
    int most_end() const {
        return previous_end_ + pitch_ + (right_base_ ? -(blank_ / 2) : tolerance_);
    }
    int latest_start() const { return previous_end_ + pitch_ - (right_base_ ? blank_ / 2 : 0); }

    /// previous_end_ for the character behind the piece.
    int end_after(CharArea* piece) const {
        if (!right_base_) return far(piece);
        return ahead(piece) ? near(ahead(piece)) : previous_end_;
    }

    const bool right_base_;
    const int longest_;
    const int tolerance_;
    bool divided_ = false;  // by the last attempt
};

int PitchWalk::step() {
    if (count_ == 1 && near(current_) > previous_end_ + pitch_) {
        CharArea* behind_blank = backwards_ ? behind(current_) : current_;
        if (behind_blank) behind_blank->pitch = kBehindWideBlank;
        previous_end_ = near(current_) - (right_base_ ? 0 : blank_);
    }
    const int end = far(current_);
    if (current_->character_class == kClassMark) {
        take_mark();
    } else if (end < least_end()) {
        take_short();
    } else if (end <= most_end()) {
        close(end_after(current_));
    } else {
        return take_long();
    }
    return 0;
}

/// A mark is a character of its own.
void PitchWalk::take_mark() {
    mark(count_ - 1);
    restart(current_);
    int end = end_after(current_);
    if (!backwards_) {
        end = near(current_) - blank_ + pitch_;
        if (const CharArea* next = ahead(current_)) end = std::min(end, near(next) - blank_);
    }
    close(end);
}

void PitchWalk::take_short() {
    const CharArea* next = ahead(current_);
    if (in_run(next) && near(next) <= latest_start()) {
        grow();
        return;
    }
    int end = end_after(current_);
    if (!right_base_) {
        // A thin character stands in the middle of its cell.
        const int centred = (end + width_ + near(group_)) / 2;
        const int expected = previous_end_ + pitch_;
        if (expected < centred) {
            end = expected;
        } else if (group_size() < width_) {
            end = centred;
        }
    }
    close(end);
}

/// A group that begins with a small piece is a character only when it isn't much too long.
bool PitchWalk::first_piece_fits() const {
    if (group_->character_class != kClassSmall) return true;
    const int blank = right_base_ ? 2 * blank_ : backwards_ ? blank_ : -blank_;
    return far(current_) - pitch_ - previous_end_ + blank <= 2 * tolerance_;
}

int PitchWalk::take_long() {
    const int end = far(current_);
    if (end - pitch_ - tolerance_ <= near(group_) && group_size() <= longest_ &&
        first_piece_fits()) {
        close(end_after(current_));
        return 0;
    }
    if (count_ > 1) {
        CharArea* before = behind(current_);
        const int expected = previous_end_ + pitch_ - (right_base_ ? blank_ : 0);
        if (expected - near(current_) <= tolerance_ ||
            far(before) - near(group_) >= 9 * width_ / 10) {
            mark(count_ - 1);
            previous_end_ = end_after(before);
            restart(current_);
            return 0;
        }
    }
    if (current_->character_class == kClassVeryWide) return take_very_wide();
    if (group_size() <= longest_) {
        close(end_after(current_));
    } else {
        CharArea* first = group_;
        make_fragment();
        leave_out_first();
        if (right_base_) previous_end_ = end_after(first);
    }
    return 0;
}

int PitchWalk::take_very_wide() {
    divided_ = false;
    // Alone, and together with the next piece
    const CharArea* next = ahead(current_);
    if (const int result = divide_up_to(current_)) return result;
    if (!divided_ && next && next->character_class != kClassMark)
        if (const int result = divide_up_to(next)) return result;
    if (!divided_) pass_over_wide();
    return 0;
}

/// Tries the stretch from the last character to the far end of a piece, and that from the group's
/// start.
int PitchWalk::divide_up_to(const CharArea* target) {
    const int from_blank = right_base_ ? blank_ : 0;
    const PitchCount count(far(target) - previous_end_ + from_blank, pitch_);
    if (count.divisible()) {
        int start = previous_end_, end = far(target) + from_blank;
        const int length = count.number() * pitch_;
        if (count.slightly_more()) {
            end = far(target);
            if (end - near(group_) > length) {
                start = previous_end_ = near(group_);
            } else if (right_base_) {
                end = start + length;
            } else {
                start = previous_end_ = end - length;
            }
        }
        const int result = divide(start, end, count.number());
        if (result || divided_) return result;
    }
    const PitchCount own_count(far(target) - near(group_), pitch_);
    return own_count.divisible() ? divide(near(group_), far(target), own_count.number()) : 0;
}

/// When the piece falls into parts, the group is looked at again from its first piece.
int PitchWalk::divide(int start, int end, int parts) {
    const int position = backwards_ ? -end : start;
    const int result = vertical_
                           ? ocrvDivEqual_DIRFIND(position, end - start, current_, &parts, width_)
                           : ocrhDivEqual(position, end - start, current_, &parts, width_);
    if (result || parts < 2) return result;
    divided_ = true;
    CharArea* first = group_;
    if (backwards_) {
        first = current_;
        for (int i = 0; i < parts - 1 + count_ - 1; i++)
            first = first->next;
    }
    restart(first);
    return 0;
}

void PitchWalk::pass_over_wide() {
    if (count_ > 1) {
        make_fragment();
        leave_out_first();
        return;
    }
    const int end = far(current_);
    const PitchCount count(end - previous_end_, pitch_);
    previous_end_ = count.whole() ? end : previous_end_ + count.number() * pitch_;
    restart(ahead(current_));
}

}  // namespace

int ocrhPitchFromFront(LineArea* line, CharArea* first, CharArea* last, int blank, int longest) {
    return PitchWalk(*line, first, last, blank, longest, false, false).run();
}

int ocrhPitchFromRear(LineArea* line, CharArea* first, CharArea* last, int blank, int longest) {
    return PitchWalk(*line, first, last, blank, longest, false, true).run();
}

int ocrhPitchFromRearRightBase(LineArea* line, CharArea* first, CharArea* last, int blank,
                               int longest) {
    return PitchWalk(*line, first, last, blank, longest, false, true, kRightBase).run();
}

int ocrvPitchFromFront_DIRFIND(LineArea* line, CharArea* first, CharArea* last, int blank,
                               int longest) {
    return PitchWalk(*line, first, last, blank, longest, true, false).run();
}

int ocrvPitchFromRear_DIRFIND(LineArea* line, CharArea* first, CharArea* last, int blank,
                              int longest) {
    return PitchWalk(*line, first, last, blank, longest, true, true).run();
}

}  // namespace nuv
