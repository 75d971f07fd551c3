// Splitting text at the rules that run across it.
#include "layout/sections/edit/edit.h"

namespace nuv::layout {
namespace {

/// Whether the rule lies inside the section and runs from side to side.
bool runs_across(const SectionBlock* rule, const SectionBlock* section, bool horizontal) {
    // The rule must lie wholly inside the section across its own direction, but may fall short at
    // either end. With a tolerance of 5, a horizontal rule from x 105 to 395 still crosses a
    // section from 100 to 400.
    const Axis along = horizontal ? kColumns : kRows, across = horizontal ? kRows : kColumns;
    const int tolerance = horizontal ? settings.HSPOINTI : settings.VSPOINTI;
    const Rect &r = *rule, &s = *section;
    return s.*across.first <= r.*across.first && r.*across.last <= s.*across.last &&
           r.*along.first - tolerance <= s.*along.first &&
           s.*along.last <= r.*along.last + tolerance;
}

/// Moves the blocks that begin behind `middle` into a new section, which follows this one.
void split_behind(int middle, const Axis& across, SectionBlock* section, SectionBlock* container) {
    sec_to_ntsec2(section);
    SectionBlock* behind = bm_sectionblock();
    for (RectBlock *b = section->block_head, *next; b != nullptr; b = next) {
        next = b->next;
        // Only the start of a block counts, as in the check by solidline_between. With the middle
        // at 200, a block from 190 to 230 stays and one that starts at 201 moves.
        if ((*b).*across.first > middle) block_from_sec_to_sec(b, section, behind);
    }
    behind->kind = kText;
    behind->dir = section->dir;
    section->tags = 0;
    // solidline_between relies on this place when it reaches the new section through
    // `section->next`.
    insert_node_after(container->texts(), behind, section);
}

void build_lines_across(SectionBlock* section, bool horizontal_rule) {
    reconfigure_section_of_block(section);
    rebuild_lines(section, horizontal_rule ? kVertical : kHorizontal,
                  get_len_for_make_line(section));
}

}  // namespace

// Cuts at the first suitable rule only and answers 1, so a section crossed by several rules needs
// further calls. The blocks must be in lines on entry, and both halves have their lines rebuilt on
// return.
int solidline_between(int rule_kind, SectionBlock* section, SectionBlock* container) {
    const bool horizontal = rule_kind == kHorizontalRule;
    const Axis across = horizontal ? kRows : kColumns;
    for (const SectionBlock* rule = container->nt_head; rule != nullptr; rule = rule->next) {
        if (!(rule->kind & rule_kind) || !runs_across(rule, section, horizontal)) continue;
        const int middle = across.middle(*rule);
        bool before = false, behind = false;
        for (const TextLine* line = section->line_head; line != nullptr; line = line->next)
            for (const RectBlock* b = line->first_block; b != nullptr; b = b->next)
                ((*b).*across.first > middle ? behind : before) = true;
        // A rule with blocks on one side only would leave an empty section, so the search goes on
        // to the next rule.
        if (!before || !behind) continue;
        split_behind(middle, across, section, container);
        build_lines_across(section, horizontal);
        build_lines_across(section->next, horizontal);
        return 1;
    }
    return 0;
}

}  // namespace nuv::layout
