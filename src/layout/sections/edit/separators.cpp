// Splitting freshly grown text sections at gaps and rules.
//
// A separator that crosses a section divides its blocks, never a block itself: what lies behind the
// separator moves to a new section at the end of the container's list. A section is looked at again
// after each cut. An underline goes into its text instead.
#include "layout/nodes/blocks.h"
#include "layout/nodes/runs.h"
#include "layout/sections/edit/edit.h"

namespace nuv::layout {
namespace {

constexpr int kVerticalGap = 1;

/// Moves the blocks that are `behind` a separator into a new section; 0 when either side would stay
/// empty.
template <class Behind>
int split_section(SectionBlock* section, SectionBlock* container, Behind behind) {
    int moving = 0, staying = 0;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        behind(b) ? moving++ : staying++;
    if (moving == 0 || staying == 0) return 0;

    SectionBlock* other = bm_sectionblock();
    for (RectBlock *b = section->block_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (behind(b)) block_from_sec_to_sec(b, section, other);
    }
    section->tags = 0;
    other->kind = kText;
    reconfigure_section_of_block(other);
    reconfigure_section_of_block(section);
    add_section(container->texts(), other);
    return 1;
}

int split_section_vert(int x, SectionBlock* section, SectionBlock* container) {
    return split_section(section, container, [x](const RectBlock* b) { return b->x0 > x; });
}
int split_section_hori(int y, SectionBlock* section, SectionBlock* container) {
    return split_section(section, container, [y](const RectBlock* b) { return b->y0 > y; });
}

// ---- straight rules. One that covers only part of the section may still cut off what lies before
// or behind its ends.

int split_by_vrule(const RectBlock* rule, SectionBlock* section, SectionBlock* container) {
    if (rule->x0 < section->x0 || rule->x1 > section->x1) return 0;
    const int covered = cover_range(section->y0, section->y1, rule->y0, rule->y1);
    if (covered < kHalf) return 0;
    if (split_section_vert(rule->x0, section, container)) return 1;
    if (covered == kWhole) return 0;
    return (section->y0 < rule->y0 &&
            split_section_hori(rule->y0 - settings.VSPOINTI, section, container)) ||
           (rule->y1 < section->y1 &&
            split_section_hori(rule->y1 + settings.VSPOINTI, section, container));
}

int split_by_hrule(const RectBlock* rule, SectionBlock* section, SectionBlock* container) {
    if (rule->y0 < section->y0 || rule->y1 > section->y1) return 0;
    const int covered = cover_range(section->x0, section->x1, rule->x0, rule->x1);
    if (covered < kHalf) return 0;
    if (split_section_hori(rule->y0, section, container)) return 1;
    if (covered == kWhole) return 0;
    return (section->x0 < rule->x0 &&
            split_section_vert(rule->x0 - settings.HSPOINTI, section, container)) ||
           (rule->x1 < section->x1 &&
            split_section_vert(rule->x1 + settings.HSPOINTI, section, container));
}

// ---- slanted rules. Each block is compared with the rule's ink at one column or row: at the
// block's end where it begins before the rule, else at its start.

int reference(int block_first, int block_last, int rule_first, int rule_last) {
    return std::clamp(block_first < rule_first ? block_last : block_first, rule_first, rule_last);
}
bool within(RunPair ink, RunPair span) {
    return span.start <= ink.start && ink.end <= span.end;
}

int split_by_hslant(RectBlock* rule, SectionBlock* section, SectionBlock* container) {
    int16_t first, last;
    if (!interact_field(rule->x0, rule->x1, section->x0, section->x1, &first, &last)) return 0;
    max_vertical(rule);  // makes the column profile
    const auto ink = [rule](int x) { return rule->col_runs->pairs()[x - rule->x0]; };
    for (int x = first; x <= last; x++)
        if (within(ink(x), col_span(section, x)))
            return split_section(section, container, [&](const RectBlock* b) {
                return ink(reference(b->x0, b->x1, rule->x0, rule->x1)).start < b->y0;
            });
    return 0;
}

int split_by_vslant(const RectBlock* rule, SectionBlock* section, SectionBlock* container) {
    int16_t first, last;
    if (!interact_field(rule->y0, rule->y1, section->y0, section->y1, &first, &last)) return 0;
    for (int y = first; y <= last; y++) {
        const RowRecord* row = row_at(rule, y);
        if (row == nullptr) continue;
        const RunPair ink = row_hull(row);
        if (!within(ink, row_span(section, y))) continue;
        return split_section(section, container, [&](const RectBlock* b) {
            const RowRecord* at = row_at(rule, reference(b->y0, b->y1, rule->y0, rule->y1));
            return at != nullptr && at->pairs()[0].start < b->x0;
        });
    }
    return 0;
}

int split_by_solidline(RectBlock* rule, SectionBlock* section, SectionBlock* container) {
    switch (rule->kind) {
        case kVerticalRule:
            return split_by_vrule(rule, section, container);
        case kHorizontalRule:
            return split_by_hrule(rule, section, container);
        case kSlantedWide:
            return split_by_hslant(rule, section, container);
        case kSlantedTall:
            return split_by_vslant(rule, section, container);
        default:
            return 0;
    }
}

// ---- gaps

/// Whether a gap cuts a section: it must reach over the section from edge to edge where it stands,
/// and the blocks next to it must all lie on one side.
int if_full_cut(const LineGap* gap, const SectionBlock* section) {
    const bool vertical = gap->kind == kVerticalGap;
    const Axis across = vertical ? kColumns : kRows;
    const int first = (*gap).*across.first, last = (*gap).*across.last;
    if (first < (*section).*across.first || last > (*section).*across.last) return 0;
    if (vertical) {
        if (gap->y0 > col_span(section, first).start || gap->y1 < col_span(section, last).end)
            return 0;
    } else {
        const RunPair row = row_span(section, first);
        if (gap->x0 > row.start || gap->x1 < row.end) return 0;
    }

    bool before = false, behind = false;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        const int start = (*b).*across.first, end = (*b).*across.last;
        if (end < first - 1 || start > last + 1) continue;
        const bool ends_before = end <= first, starts_behind = start >= last;
        before |= ends_before || !starts_behind;
        behind |= !ends_before;
        if (before && behind) return 0;
    }
    return 1;
}

int split_section_by_line(const LineGap* gap, SectionBlock* section, SectionBlock* container) {
    return gap->kind == kVerticalGap ? split_section_vert(gap->x0, section, container)
                                     : split_section_hori(gap->y0, section, container);
}

// ---- over a container

void split_at_gaps(SectionBlock* section, SectionBlock* container, const RectBlock* block) {
    const LineGap* gap = block->gap_head;
    while (gap != nullptr) {
        const bool cut =
            if_full_cut(gap, section) && split_section_by_line(gap, section, container);
        gap = cut ? block->gap_head : gap->next;
    }
}

/// Whether a rule inside a section underlines one of its blocks.
bool underlines(const RectBlock* rule, const SectionBlock* section) {
    if (!(rule->kind & kHorizontalRule) || !(rule->flags & kTinyParts) ||
        !if_bs_rect_within(*rule, *section))
        return false;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        if (b->y1 >= rule->y0 && b->y0 <= rule->y1 + settings.VSPOINTI &&
            kColumns.distance(*b, *rule) <= settings.C_SIZE15)
            return true;
    return false;
}

void split_at_rule(RectBlock* rule, SectionBlock* container, RectBlock* block) {
    SectionBlock* section = container->text_head;
    while (section != nullptr) {
        if (if_bs_rect_overlap(*section, *rule)) {
            if (underlines(rule, section)) {
                remove_nontextblock(rule, block);
                back_block_into_section(rule, section);
                reconfigure_section_of_block(section);
                return;
            }
            if (split_by_solidline(rule, section, container)) continue;
        }
        section = section->next;
    }
}

/// Horizontal rules without attached material, and all vertical ones.
bool splits_text(const RectBlock* rule) {
    return ((rule->kind & kHorizontalRule) && !(rule->kind & kMaterialBefore)) ||
           (rule->kind & kVerticalRule);
}

}  // namespace

void split_textsec_by_line(SectionBlock* container, RectBlock* block) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        split_at_gaps(s, container, block);
    for (RectBlock *rule = block->nt_head, *next; rule != nullptr; rule = next) {
        next = rule->next;
        if (splits_text(rule)) split_at_rule(rule, container, block);
    }
}

}  // namespace nuv::layout
