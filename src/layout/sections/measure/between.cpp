// What lies between two nodes.
//
// Passes join text only where nothing separates it: no rule, no picture, no edge of a frame. Two
// things count as lying between a pair. One is a neighbour with a corner in a notch of the pair,
// where an edge of one rectangle steps back from the other's. The other is ink in the white gap
// between the two outlines, which is measured column by column or row by row. Only pictures and
// rules are examined for ink: the rest either fills its rectangle or may well lie around text.
#include <algorithm>
#include <optional>

#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

/// One of the pair: a section with its outline, or a bare rectangle.
struct Party {
    const Rect& rect;
    const SectionBlock* outline;

    RunPair column(int x) const {
        return outline != nullptr ? col_span(outline, x) : RunPair{rect.y0, rect.y1};
    }
    RunPair row(int y) const {
        return outline != nullptr ? row_span(outline, y) : RunPair{rect.x0, rect.x1};
    }
};

// ---- notches

/// Whether n ends behind a's beginning, no later than b begins.
bool ends_before(const Rect& n, const Rect& a, const Rect& b, Axis axis) {
    return a.*axis.first < n.*axis.last && n.*axis.last <= b.*axis.first;
}
/// Whether n begins at or behind a's end, before b ends.
bool begins_behind(const Rect& n, const Rect& a, const Rect& b, Axis axis) {
    return a.*axis.last <= n.*axis.first && n.*axis.first < b.*axis.last;
}

/// Whether n has a corner in a notch of two rectangles, of which a begins first along the axis.
bool in_notch(const Rect& n, const Rect& a, const Rect& b, Axis along, Axis across) {
    const bool first_half = ends_before(n, a, b, along),
               second_half = begins_behind(n, a, b, along);
    return (second_half && (ends_before(n, a, b, across) || begins_behind(n, b, a, across))) ||
           (first_half && (ends_before(n, b, a, across) || begins_behind(n, a, b, across)));
}

template <class Neighbour>
bool any_in_notch(const Neighbour* head, const Rect& a, const Rect& b, Axis along, Axis across) {
    const bool b_first = b.*along.first < a.*along.first;
    for (const Neighbour* n = head; n != nullptr; n = n->next)
        if (in_notch(*n, b_first ? b : a, b_first ? a : b, along, across)) return true;
    return false;
}

// ---- ink

bool examined(int kind) {
    // A rule with material above belongs to what stands on it.
    return kind == kPicture || (kind & kVerticalRule) ||
           ((kind & kHorizontalRule) && !(kind & kMaterialBefore));
}

/// A pair, and the tests of whether a neighbour lies between the two.
class Pair {
  public:
    /// The neighbours stand in a section or in a block; the other one is null.
    Pair(Party a, Party b, const SectionBlock* section, const RectBlock* block)
        : a_(a), b_(b), section_(section), block_(block) {
        combine_rect(a.rect, b.rect, &whole_);
        meet_ = interact_rect(a.rect, b.rect, &common_);
    }

    const Rect& whole() const { return whole_; }
    bool apart() const { return meet_ == 0; }

    /// `ink`: the block that carries the neighbour's outline, or null.
    bool separated_by(RectBlock* ink, int kind) {
        switch (meet_) {
            case kShareColumns:
                return stacked(ink, kind) == kFound;
            case kShareRows:
                return side_by_side(ink, kind) == kFound;
            case kShareColumns | kShareRows:
                return overlapping(ink, kind);
            default: {
                const Answer answer = stacked(ink, kind);
                return answer == kFound || (answer == kClear && side_by_side(ink, kind) == kFound);
            }
        }
    }

  private:
    enum Answer { kClear, kFound, kNotExamined };

    // Whether any neighbour stands in a notch is the same for all of them: it is found out once.
    bool notch_above_or_below() {
        if (!stacked_notch_) stacked_notch_ = notch(kRows, kColumns);
        return *stacked_notch_;
    }
    bool notch_beside() {
        if (!side_notch_) side_notch_ = notch(kColumns, kRows);
        return *side_notch_;
    }
    bool notch(Axis along, Axis across) const {
        return section_ != nullptr
                   ? any_in_notch(section_->nt_head, a_.rect, b_.rect, along, across)
                   : any_in_notch(block_->nt_head, a_.rect, b_.rect, along, across);
    }

    Answer stacked(const RectBlock* ink, int kind) {
        if ((section_ != nullptr || (kind & kVerticalRule)) && notch_above_or_below())
            return kFound;
        if (!examined(kind)) return kNotExamined;
        const bool b_above = b_.rect.y1 < a_.rect.y0;
        const Party &upper = b_above ? b_ : a_, &lower = b_above ? a_ : b_;
        Rect band = {whole_.x0, whole_.x1, upper.rect.y1, lower.rect.y0};
        if (meet_ & kShareColumns) {
            band.x0 = common_.x0, band.x1 = common_.x1;
            for (int x = common_.x0; x <= common_.x1; x++) {
                band.y0 = std::min(band.y0, upper.column(x).end);
                band.y1 = std::max(band.y1, lower.column(x).start);
            }
        }
        return ink != nullptr && run_hits(ink, band) ? kFound : kClear;
    }

    Answer side_by_side(const RectBlock* ink, int kind) {
        if ((section_ != nullptr || (kind & kHorizontalRule)) && notch_beside()) return kFound;
        if (!examined(kind)) return kNotExamined;
        const bool b_left = b_.rect.x1 < a_.rect.x0;
        const Party &left = b_left ? b_ : a_, &right = b_left ? a_ : b_;
        Rect band = {left.rect.x1, right.rect.x0, whole_.y0, whole_.y1};
        if (meet_ & kShareRows) {
            band.y0 = common_.y0, band.y1 = common_.y1;
            for (int y = common_.y0; y <= common_.y1; y++) {
                band.x0 = std::min(band.x0, left.row(y).end);
                band.x1 = std::max(band.x1, right.row(y).start);
            }
        }
        return ink != nullptr && run_hits(ink, band) ? kFound : kClear;
    }

    bool overlapping(RectBlock* ink, int kind) {
        if (section_ != nullptr && (notch_above_or_below() || notch_beside())) return true;
        if (!examined(kind) || ink == nullptr || passes_beside(ink, kind)) return false;
        return in_gaps(ink);
    }

    /// Whether a rule runs along the outside of both, by its first row or column beside them.
    bool passes_beside(RectBlock* ink, int kind) const {
        const int y = std::max(ink->y0, common_.y0), x = std::max(ink->x0, common_.x0);
        if ((kind & kVerticalRule) && y <= std::min(ink->y1, common_.y1)) {
            const RowRecord* row = row_at(ink, y);
            if (row == nullptr) return false;
            const RunPair a = a_.row(y), b = b_.row(y);
            return row->pairs()[row->count - 1].end > std::max(a.end, b.end) ||
                   row->pairs()[0].start < std::min(a.start, b.start);
        }
        if ((kind & kHorizontalRule) && x <= std::min(ink->x1, common_.x1)) {
            max_vertical(ink);  // makes the column profile
            const RunPair rule = ink->col_runs->pairs()[x - ink->x0];
            const RunPair a = a_.column(x), b = b_.column(x);
            return rule.start < std::min(a.start, b.start) || rule.end > std::max(a.end, b.end);
        }
        return false;
    }

    /// Whether the ink lies in a gap above or below, or beside. The gaps beside count only where
    /// the ink reaches the rows between the two outlines.
    bool in_gaps(const RectBlock* ink) const {
        const int count = common_.x1 - common_.x0 + 1;
        Scratch<RunPair> gaps(count, false);
        RunPair rows = {INT16_MAX, INT16_MIN};
        for (int i = 0; i < count; i++) {
            const RunPair a = a_.column(common_.x0 + i), b = b_.column(common_.x0 + i);
            gaps[i] = {std::min(a.end, b.end), std::max(a.start, b.start)};
            rows = {std::min(rows.start, gaps[i].start), std::max(rows.end, gaps[i].end)};
        }
        if (!interact_field(rows.start, rows.end, ink->y0, ink->y1, &rows.start, &rows.end))
            return false;
        for (int y = rows.start; y <= rows.end; y++)
            if (const RowRecord* row = row_at(ink, y); row != nullptr && in_gap_row(row, y, gaps))
                return true;
        return in_row_gaps(ink);
    }
    bool in_gap_row(const RowRecord* row, int y, const RunPair* gaps) const {
        for (int r = 0; r < row->count; r++) {
            const RunPair run = row->pairs()[r];
            const int last = std::min(run.end, common_.x1) - common_.x0;
            for (int i = std::max(run.start, common_.x0) - common_.x0; i <= last; i++)
                if (gaps[i].start <= y && y <= gaps[i].end) return true;
        }
        return false;
    }

    bool in_row_gaps(const RectBlock* ink) const {
        for (int y = common_.y0; y <= common_.y1; y++) {
            const RowRecord* row = row_at(ink, y);
            if (row == nullptr) continue;
            const RunPair a = a_.row(y), b = b_.row(y);
            if (a.end < b.start && row_meets(row, a.end, b.start)) return true;
            if (b.end < a.start && row_meets(row, b.end, a.start)) return true;
        }
        return false;
    }

    Party a_, b_;
    const SectionBlock* section_;
    const RectBlock* block_;
    Rect whole_;   // around both
    Rect common_;  // the columns and rows that both have
    int meet_;
    std::optional<bool> stacked_notch_, side_notch_;
};

// ---- walks over the neighbours

RectBlock* ink_of(const SectionBlock* section) {
    return section->block_head != nullptr ? ink_block(section->block_head) : nullptr;
}

int anything_between(Pair pair, const SectionBlock* a, const SectionBlock* b,
                     const SectionBlock* container) {
    for (const SectionBlock* n = container->nt_head; n != nullptr; n = n->next) {
        if (n == a || n == b || !if_bs_rect_overlap(*n, pair.whole())) continue;
        if (!(n->sflags & kDummyGroup)) {
            if (pair.separated_by(ink_of(n), n->kind)) return 1;
            continue;
        }
        for (const SectionBlock* m = n->nt_head; m != nullptr; m = m->next)
            if (m->block_head != nullptr && if_bs_rect_overlap(*m, pair.whole()) &&
                pair.separated_by(ink_of(m), n->kind))
                return 1;
    }
    return 0;
}

/// Whether the ink belongs to a frame, a table or a picture too large to be a part of text, and
/// reaches into the area.
bool large_in(const RectBlock* ink, const Rect& area) {
    const Settings& s = settings;
    bool large = false;
    switch (ink->kind) {
        case kFrame:
        case kTable:
            large = true;
            break;
        case kPicture:
            large = ink->height > s.MAXFONT_VRI / 2 || ink->width > s.MAXFONT_HRI / 2;
            break;
        case kHalftone:
            large = ink->height > s.C_SIZE2 && ink->width > s.C_SIZE2;
            break;
        default:
            break;
    }
    if (!large || !run_hits(ink, area)) return false;
    const bool broken_table = ink->kind == kTable && (ink->flags & kBrokenTable);
    return !broken_table || cc_touch_halftable(ink, area);
}

int block_between(const SectionBlock* section, const RectBlock* block, const RectBlock* container,
                  bool large_count) {
    Pair pair({*section, section}, {*block, nullptr}, nullptr, container);
    for (RectBlock* n = container->nt_head; n != nullptr; n = n->next) {
        if (n == block || !if_bs_rect_overlap(*n, pair.whole())) continue;
        RectBlock* ink = ink_block(n);
        if (large_count && !pair.apart() && ink != nullptr && large_in(ink, pair.whole())) return 1;
        if (pair.separated_by(ink, n->kind)) return 1;
    }
    return 0;
}

}  // namespace

int cross_sec_secline(const SectionBlock* a, SectionBlock* b, const SectionBlock* container) {
    if (b->col_profile == nullptr && (a->kind != kText || b->kind != kText))
        reconfigure_section_of_block(b);
    return anything_between(Pair({*a, a}, {*b, b}, container, nullptr), a, b, container);
}

int cross_blk_secline(const SectionBlock* a, const SectionBlock* b, const Rect& block_or_line,
                      const SectionBlock* container) {
    return anything_between(Pair({*a, a}, {block_or_line, nullptr}, container, nullptr), a, b,
                            container);
}

int cross_blk_line(const SectionBlock* section, const RectBlock* block,
                   const RectBlock* container) {
    return block_between(section, block, container, false);
}
int cross_blk_line_nofrm(const SectionBlock* section, const RectBlock* block,
                         const RectBlock* container) {
    return block_between(section, block, container, true);
}

int cc_touch_halftable(const RectBlock* block, const Rect& box) {
    for (const RectBlock* child = block->nt_head; child != nullptr; child = child->next)
        for (const RectBlock* b = child->text_head; b != nullptr; b = b->next)
            if (if_bs_rect_overlap(*b, box)) return 1;
    return 0;
}

}  // namespace nuv::layout
