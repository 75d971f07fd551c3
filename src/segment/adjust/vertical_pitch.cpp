// The walk through a run of pieces in vertical lines from right to left.
//
// Like that for horizontal text it expects the next character to end one pitch behind the one
// before it. A group that is too long is a character when it is hardly longer than one; a very wide
// piece in it is cut into equal parts, or else just once, where the next character should end.
#include "segment/adjust/cutting.h"
#include "segment/adjust/pitch_cutting.h"
#include "segment/adjust/run_walk.h"

namespace nuv {
namespace {

class VerticalWalk : RunWalk {
  public:
    VerticalWalk(const LineArea& line, CharArea* first, CharArea* last, int blank, bool backwards)
        : RunWalk(line, first, last, blank, true, backwards),
          tolerance_(std::max(1, (blank + 2) / 4)),
          slack_(blank == 0   ? 1
                 : blank <= 3 ? 2
                              : blank / 2) {}

    int run() {
        while (in_run(current_))
            if (const int result = step()) return result;
        return 0;
    }

  private:
    int step();
    bool is_lone_mark() const;
    int take_very_wide();
    int divide(int start, int end, int parts);
    bool start_anew_at_pitch();
    int cut_once();
    int cut_position() const;
    void take_parts_from_front();
    void take_parts_from_rear();
    void leave_out_fragment() {
        group_->character_class = kClassFragment;
        leave_out_first();
    }
    void label_rest(CharArea* piece) const {
        piece->character_class = piece->height > 12 * width_ / 10 ? kClassVeryWide : kClassNarrow;
    }

    const int tolerance_;
    const int slack_;  // a character may be so much longer than the usual one
    bool divided_ = false;
};

int VerticalWalk::step() {
    if (is_lone_mark()) {
        mark(count_ - 1);
        restart(current_);
        const CharArea* next = ahead(current_);
        close(in_run(next) ? near(next) - blank_ : previous_end_);
        return 0;
    }
    const int expected = previous_end_ + pitch_;
    const int end = far(current_);
    if (end < expected - tolerance_) {
        const CharArea* next = ahead(current_);
        if (in_run(next) && near(next) <= expected + tolerance_) {
            grow();
        } else {
            close(expected);
        }
        return 0;
    }
    const int longest = std::max(width_ + slack_, pitch_);
    if (end <= expected + tolerance_ || group_size() <= longest) {
        close(end);
        return 0;
    }
    if (current_->character_class == kClassVeryWide) return take_very_wide();
    leave_out_fragment();
    return 0;
}

/// A mark with nothing close below it.
bool VerticalWalk::is_lone_mark() const {
    if (current_->character_class != kClassMark) return false;
    const CharArea* below = current_->next;
    return !in_run(ahead(current_)) || (below && below->y >= current_->y + width_);
}

int VerticalWalk::take_very_wide() {
    divided_ = false;
    if (count_ == 1) {
        const int end = far(current_), height = current_->height;
        const PitchCount count(end - previous_end_, pitch_);
        if (count.divisible()) {
            const int parts = count.number(), length = parts * pitch_;
            if (count.slightly_more())
                previous_end_ = height > length ? near(current_) : end - length;
            const int part = height / parts;
            const bool characters = part >= 9 * width_ / 10 && part <= 11 * width_ / 10;
            const int result = divide(characters ? near(current_) : previous_end_, end, parts);
            if (result || divided_) return result;
        }
        const PitchCount own_count(current_->height, pitch_);
        if (own_count.divisible()) {
            const int result = divide(near(current_), far(current_), own_count.number());
            if (result || divided_) return result;
        }
    }
    return start_anew_at_pitch() ? 0 : cut_once();
}

/// When the piece falls into parts, the walk goes on with the first it meets.
int VerticalWalk::divide(int start, int end, int parts) {
    if (const int result = ocrvDivEqual(backwards_ ? -end : start, end - start, current_, &parts)) {
        return result;
    }
    if (parts < 2) return 0;
    divided_ = true;
    CharArea* first = current_;
    for (int i = 1; backwards_ && i < parts; i++)
        first = first->next;
    restart(first);
    return 0;
}

/// A piece that begins where the next character should end, or later, is none of its parts.
bool VerticalWalk::start_anew_at_pitch() {
    if (near(current_) < previous_end_ + pitch_ - width_ / 10) return false;
    // From the rear the position is that of the last row, not the one behind it.
    const int start = near(current_) + (backwards_ ? 1 : 0);
    if (count_ == 1) {
        previous_end_ = start;
    } else {
        mark(count_ - 1);
        previous_end_ = std::min(previous_end_ + pitch_, start);
        restart(current_);
    }
    return true;
}

int VerticalWalk::cut_once() {
    if (PitchCount(current_->height, pitch_).divisible()) {
        leave_out_fragment();
        return 0;
    }
    const int position = cut_position();
    const int result = dividing_allowed(current_)
                           ? vCutBlock(current_, backwards_ ? -position : position)
                           : kCutRefused;
    if (result == kCutRefused) {
        leave_out_fragment();
        return 0;
    }
    if (result) return result;
    if (backwards_) {
        take_parts_from_rear();
    } else {
        take_parts_from_front();
    }
    return 0;
}

/// Behind the first of the characters that the group holds, if their number is clear, or else at
/// the pitch.
int VerticalWalk::cut_position() const {
    const int length = group_size();
    PitchCount count(length, pitch_);
    if (count.tenths >= 23 && !count.whole()) count = PitchCount(length, width_);
    if (count.divisible()) return near(group_) + length / count.number();
    if (!backwards_ && count_ == 1 && current_->next) {
        const int longer = far(current_->next) - near(group_);
        const PitchCount with_next(longer, pitch_);
        if (with_next.divisible()) return near(group_) + longer / with_next.number();
    }
    return previous_end_ + pitch_;
}

/// The upper part ends the character in hand, the lower one is still to come.
void VerticalWalk::take_parts_from_front() {
    CharArea* lower = current_->next;
    if (fit_piece(lower, true)) {
        label_rest(lower);
    } else {
        OCRSeg_DeleteData(lower);
    }
    current_->character_class = kClassNarrow;
    close(far(current_));
}

/// The lower part begins the character in hand, the upper one is still to come.
void VerticalWalk::take_parts_from_rear() {
    CharArea* upper = current_;
    CharArea* lower = upper->next;
    label_rest(upper);
    if (count_ == 1) group_ = lower;
    if (fit_piece(lower, true)) {
        lower->character_class = kClassNarrow;
    } else {
        OCRSeg_DeleteData(lower);
        count_--;
    }
    mark(count_);
    previous_end_ = near(upper);
    restart(upper);
}

}  // namespace

int ocrvPitchFromFront(LineArea* line, CharArea* first, CharArea* last, int blank) {
    return VerticalWalk(*line, first, last, blank, false).run();
}

int ocrvPitchFromRear(LineArea* line, CharArea* first, CharArea* last, int blank) {
    return VerticalWalk(*line, first, last, blank, true).run();
}

}  // namespace nuv
