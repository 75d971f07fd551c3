// Text one stroke wide and very tall.
//
// Such a section is either a column of characters, each belonging to a horizontal line beside it,
// or a dashed rule between columns of vertical text. The text on both sides votes.
#include <algorithm>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/section_array.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

enum class Nature { kText, kHorizontalText, kRule };

struct Votes {
    int horizontal = 0, vertical = 0;
};

class ThinText {
  public:
    /// The array holds the container's text from top to bottom.
    ThinText(SectionBlock** array, int count, int index, const SectionBlock* container)
        : array_(array), count_(count), thin_(array[index]), container_(container), side_(count) {}

    Nature nature() {
        const Votes left = vote(false), right = vote(true);
        const int horizontal = left.horizontal + right.horizontal;
        const int vertical = left.vertical + right.vertical;
        if (vertical >= 2 && vertical > horizontal)
            return is_dashed() ? Nature::kRule : Nature::kText;
        return horizontal >= 2 && horizontal > vertical ? Nature::kHorizontalText : Nature::kText;
    }

  private:
    /// Collects the text within reach on one side with nothing in between.
    void collect(bool right) {
        side_count_ = 0;
        for (int i = 0; i < count_ && array_[i]->y0 <= thin_->y1; i++) {
            SectionBlock* s = array_[i];
            if (s == thin_ || s->y1 < thin_->y0 || (thin_->x0 < s->x0) != right) continue;
            const int gap = std::max(s->x0, thin_->x0) - std::min(s->x1, thin_->x1);
            if (gap <= settings.MAXFONT_HRI && !text_between(s, thin_, container_))
                side_[side_count_++] = s;
        }
    }

    bool is_short_vertical(const SectionBlock* s) const {
        return s->dir == kVertical && s->height < thin_->height / 3;
    }
    /// Two short vertical sections, one below the other.
    bool stacked(int i) {
        if (!is_short_vertical(side_[i])) return false;
        for (int j = i + 1; j < side_count_; j++)
            if (is_short_vertical(side_[j]) && side_[j]->y0 >= side_[i]->y1) return true;
        return false;
    }

    /// The number of spaces between the lines that no block of the thin text crosses. Goes on from
    /// `block`, which becomes null behind the last one.
    static int free_spaces(const SectionBlock* text, const RectBlock*& block) {
        int spaces = 0;
        for (const TextLine* line = text->line_head; line != nullptr && line->next != nullptr;
             line = line->next) {
            if (block->y0 > line->y1) continue;
            const int middle = (line->y1 + line->next->y0) / 2;
            while (block != nullptr && block->y1 < middle - 1)
                block = block->next;
            if (block == nullptr) break;
            spaces += block->y0 > middle + 1;
        }
        return spaces;
    }

    Votes vote(bool right) {
        collect(right);
        Votes votes;
        const RectBlock* block = thin_->line_head->first_block;
        for (int i = 0; i < side_count_ && block != nullptr; i++) {
            const SectionBlock* s = side_[i];
            if ((s->kind & kTitleBit) || stacked(i))
                votes.vertical++;
            else if (s->dir == kHorizontal)
                votes.horizontal += free_spaces(s, block);
        }
        return votes;
    }

    /// Whether the text consists of separate strokes, one below the other.
    bool is_dashed() const {
        int count = 0;
        for_each_piece(thin_, [&](RectBlock*) { count++; });
        Scratch<RectBlock*> dashes(count);
        int n = 0;
        for_each_piece(thin_, [&](RectBlock* b) { dashes[n++] = b; });
        hpsort_wordoffset2(dashes.get(), count, &RectBlock::y0);
        for (int i = 0; i < count; i++) {
            if (dashes[i]->width <= thin_->width / 2) return false;
            if (i > 0 && dashes[i]->y0 <= dashes[i - 1]->y1 - settings.VSPOINTI) return false;
        }
        return true;
    }

    SectionBlock** array_;
    int count_;
    const SectionBlock* thin_;
    const SectionBlock* container_;
    Scratch<SectionBlock*> side_;
    int side_count_ = 0;
};

bool is_thin(const SectionBlock* s) {
    constexpr int kVeryTall = 16;
    return line_of(s) < 2 && s->line_head != nullptr && s->width < settings.C_SIZE2 &&
           kVeryTall * s->width < s->height;
}

void make_rule(SectionBlock* section, SectionBlock* container) {
    gather_blocks(section);
    make_noise_section(section, container);
    section->row_profile = section->col_profile = nullptr;
    section->kind = kVerticalRule;
    section->sflags |= kNoiseLike;
}

}  // namespace

void check_thin_textline(SectionBlock* container) {
    SectionArray texts(container->text_head);
    int count = texts.count();
    sort_y_sec(texts.begin(), count);
    for (int i = 0; i < count;) {
        SectionBlock* section = texts[i];
        const Nature nature = is_thin(section)
                                  ? ThinText(texts.begin(), count, i, container).nature()
                                  : Nature::kText;
        if (nature == Nature::kHorizontalText) lay_out_horizontally(section);
        if (nature != Nature::kRule) {
            i++;
            continue;
        }
        make_rule(section, container);
        std::copy(texts.begin() + i + 1, texts.begin() + count, texts.begin() + i);
        count--;
    }
}

}  // namespace nuv::layout
