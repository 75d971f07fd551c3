// Rows of dots: leaders, dotted rules, ornaments.
//
// Seen from the side, the ink of ordinary text covers an even share of a section, in few stretches
// none of which is long. Ink that doesn't is a dotted row or noise.
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// How the ink of a section spreads along one axis.
class InkStretches {
  public:
    InkStretches(const SectionBlock* section, Axis along, Axis across)
        : length_(along.length(*section)) {
        // The changes of the ink from one place to the next, summed up below.
        Scratch<int> ink(length_ + 1);
        const auto add = [&](const RectBlock* b) {
            const int origin = (*section).*along.first;
            const int first = std::max(0, (*b).*along.first - origin);
            const int end = std::min(length_, (*b).*along.last - origin + 1);
            if (first >= end) return;
            ink[first] += across.length(*b);
            ink[end] -= across.length(*b);
        };
        for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
            for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
                add(b);
        for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
            add(b);

        int depth = 0, start = 0;
        bool inked = false;
        for (int at = 0; at < length_; at++) {
            depth += ink[at];
            const bool now = depth > settings.C_SIZE;
            if (at > 0 && now != inked) {
                end_stretch(inked, at - start);
                ends_++;
                start = at;
            }
            inked = now;
        }
        end_stretch(inked, length_ - start);
    }

    bool like_text() const {
        return long_inked_ < length_ / 2 &&
               inked_ > std::max(length_ / 3, (length_ - long_white_) / 2) &&
               long_white_ < length_ / 2 && ends_ <= 2 * length_ / settings.C_SIZE15 + 2;
    }

  private:
    void end_stretch(bool inked, int length) {
        const int counted_if_long = length > settings.C_SIZE2 ? length : 0;
        (inked ? long_inked_ : long_white_) += counted_if_long;
        if (inked) inked_ += length;
    }

    int length_;
    int inked_ = 0, long_inked_ = 0, long_white_ = 0, ends_ = 0;
};

}  // namespace

int good_dotted_line(const SectionBlock* section) {
    if (section->dir != kHorizontal && InkStretches(section, kColumns, kRows).like_text()) return 0;
    if (section->dir != kVertical && InkStretches(section, kRows, kColumns).like_text()) return 0;
    return 1;
}

}  // namespace nuv::layout
