// How the lines of two text sections lie to each other, and to the sections around them.
//
// Two pieces beside each other belong together when something above or below spans the gap between
// them, when their lines interleave, or when the blocks of one stand on the lines of the other. For
// pieces one above the other the same holds with rows and columns exchanged.
#include <algorithm>

#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

int cover(const Rect& a, const Rect& b, Axis axis) {
    return cover_range(a.*axis.first, a.*axis.last, b.*axis.first, b.*axis.last);
}

/// The line, counted from 1, that covers most of the section across the writing; 0 for none.
int aligned_line(const SectionBlock* single, const SectionBlock* section, Axis across) {
    constexpr int kMostly = 8000;
    int number = 1;
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next, number++)
        if (cover(*single, *line, across) > kMostly) return number;
    return 0;
}

// ---- a neighbour of both

/// The question for one direction of writing.
struct Neighbourhood {
    Axis along;  // from one section to the other
    Axis across;
    int (*distance)(const SectionBlock*, const SectionBlock*);
    int16_t ErectRect::*length;  // of the neighbour, along the pair
    int half_page;
    int margin;       // how far a spanning neighbour must reach over the gap
    int reach;        // no neighbour counts beyond
    int near_text;    // a spanning neighbour up to this distance settles it
    int near_others;  // the same for non-text
    int close;        // text this near that spans nothing tells that the gap is real
};

class CommonNeighbour {
  public:
    CommonNeighbour(const SectionBlock* a, const SectionBlock* b, const Neighbourhood& way)
        : a_(a), b_(b), way_(way), nearest_(way.reach), to_a_(way.reach), to_b_(way.reach) {
        combine_rect(*a, *b, &whole_);
        const bool b_first = (*b).*way.along.first < (*a).*way.along.first;
        gap_start_ = (b_first ? *b : *a).*way.along.last;
        gap_end_ = (b_first ? *a : *b).*way.along.first;
    }

    int exists(const SectionBlock* container) {
        for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
            if (settled_by(s, way_.near_text)) return 1;
        if (to_a_ < way_.close && to_b_ < way_.close) return 0;

        const int line = aligned();
        for (const SectionBlock* s = container->nt_head; line != 0 && s != nullptr; s = s->next)
            if (!if_bs_rect_within(whole_, *s) && settled_by(s, way_.near_others)) return 1;
        return nearest_ < way_.reach &&
               (line > 1 || length_ > way_.half_page || (nearest_ < to_a_ && nearest_ < to_b_));
    }

  private:
    /// The line of one section that the other, a single line, continues.
    int aligned() const {
        if (line_of(a_) == 1) return aligned_line(a_, b_, way_.across);
        return line_of(b_) != 0 ? aligned_line(b_, a_, way_.across) : 0;
    }

    bool spans_gap(const SectionBlock* s) const {
        int16_t first, last;
        const int whole_first = whole_.*way_.along.first, whole_last = whole_.*way_.along.last;
        interact_field((*s).*way_.along.first, (*s).*way_.along.last, whole_first, whole_last,
                       &first, &last);
        return (first <= std::max(whole_first, gap_start_ - way_.margin) && last > gap_end_) ||
               (first < gap_start_ && last >= std::min(whole_last, gap_end_ + way_.margin));
    }

    /// Takes a neighbour into account; true when it settles the question.
    bool settled_by(const SectionBlock* s, int near) {
        if (s == a_ || s == b_ || !way_.along.meet(*s, whole_)) return false;
        if (!spans_gap(s)) {
            if (way_.along.meet(*s, *a_)) to_a_ = std::min(to_a_, way_.distance(s, a_));
            if (way_.along.meet(*s, *b_)) to_b_ = std::min(to_b_, way_.distance(s, b_));
            return false;
        }
        for (const SectionBlock* one : {a_, b_}) {
            const int distance = way_.distance(s, one);
            if (distance >= nearest_) continue;
            nearest_ = distance;
            length_ = s->*way_.length;
        }
        return nearest_ <= near;
    }

    const SectionBlock *a_, *b_;
    const Neighbourhood& way_;
    Rect whole_;
    int gap_start_, gap_end_;
    int nearest_;      // of those that span the gap
    int length_ = 0;   // of the nearest one
    int to_a_, to_b_;  // from those that don't
};

// ---- interleaved lines

bool meets_next_to(const TextLine* line, const TextLine* other, Axis along) {
    return (line->prev != nullptr && along.meet(*line->prev, *other)) ||
           (line->next != nullptr && along.meet(*line->next, *other));
}

/// Whether two lines on one level are close, and a line next to one of them lies over the other.
bool interleave(const TextLine* p, const TextLine* q, Axis along, Axis across, int reach) {
    const int gap = along.distance(*p, *q);
    return gap != 0 && gap <= reach && across.overlap(*p, *q) >= kHalf &&
           (meets_next_to(p, q, along) || meets_next_to(q, p, along));
}

// ---- blocks on the lines of another section

bool stands_on_a_line(const RectBlock* block, const SectionBlock* section, Axis across) {
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        if (cover(*block, *line, across) > kHalf) return true;
    return false;
}

/// Whether the section's blocks continue lines of the other one, whose writing runs `along`.
int belongs(const SectionBlock* section, const SectionBlock* other, Axis along, Axis across,
            int point) {
    const int margin = settings.C_SIZE2;
    if ((*section).*across.first < (*other).*across.first - margin ||
        (*section).*across.last > (*other).*across.last + margin ||
        along.distance(*section, *other) >= (settings.C_SIZE + point) / 2)
        return 0;
    int last_one = 0;  // a last block beyond the other's lines leaves the answer at no
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
        for (const RectBlock* b = line->first_block; b != nullptr; b = b->next) {
            last_one = across.meet(*b, *other);
            if (last_one && !stands_on_a_line(b, other, across)) return 0;
        }
    return last_one;
}

}  // namespace

int common_hneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    const Settings& s = settings;
    const Neighbourhood beside{kColumns,          kRows,    dist_v_sec,    &ErectRect::width,
                               s.IMAGE_WIDTH / 2, s.HSFONT, s.MAXFONT_VRI, s.C_SIZE2,
                               s.C_SIZE2 - 1,     s.VSFONT};
    return CommonNeighbour(a, b, beside).exists(container);
}

int common_vneighbor(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container) {
    const Settings& s = settings;
    const Neighbourhood stacked{
        kRows,    kColumns,      dist_h_sec, &ErectRect::height, s.IMAGE_HEIGHT / 2,
        s.VSFONT, s.MAXFONT_HRI, s.HSFONT,   s.HSFONT,           s.HSFONT};
    return CommonNeighbour(a, b, stacked).exists(container);
}

int line_overlap(const SectionBlock* a, const SectionBlock* b) {
    if (a->line_head == a->line_tail && b->line_head == b->line_tail) return 0;
    const bool horizontal = a->dir == kHorizontal || b->dir == kHorizontal;
    const bool vertical = a->dir == kVertical || b->dir == kVertical;
    if (horizontal == vertical) return 0;
    for (const TextLine* p = a->line_head; p != nullptr; p = p->next)
        for (const TextLine* q = b->line_head; q != nullptr; q = q->next) {
            if (horizontal ? q->y0 > p->y1 : q->x1 < p->x0) break;
            if (horizontal ? interleave(p, q, kColumns, kRows, settings.HSFONT2)
                           : interleave(p, q, kRows, kColumns, settings.VSFONT2))
                return 1;
        }
    return 0;
}

int vline_belong_hsec(const SectionBlock* vertical, const SectionBlock* horizontal) {
    return belongs(vertical, horizontal, kColumns, kRows, settings.HSPOINTI);
}
int hline_belong_vsec(const SectionBlock* horizontal, const SectionBlock* vertical) {
    return belongs(horizontal, vertical, kRows, kColumns, settings.VSPOINTI);
}

}  // namespace nuv::layout
