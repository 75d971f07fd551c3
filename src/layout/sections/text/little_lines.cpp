// Giving short rules to the text they belong to.
//
// An underline, a side line beside vertical writing, or a stroke inside a text block is found as a
// rule of its own. It goes into the lines of its text, so that the two travel on together.
//
// The tests for horizontal and vertical rules resemble each other, but are not mirror images.
#include <cstdlib>

#include "layout/sections/edit/edit.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

constexpr int kRule = kHorizontalRule | kVerticalRule;

/// A slanted rule must be thin.
bool is_little_line(const SectionBlock* rule) {
    const bool slanted = rule->kind & kSlantedBit;
    return ((rule->kind & kHorizontalRule) && (!slanted || rule->height <= settings.VSFONT05)) ||
           ((rule->kind & kVerticalRule) && (!slanted || rule->width <= settings.HSFONT05));
}

/// Whether it is a rule with text on it that lies inside noise.
bool is_noise(const SectionBlock* rule, const SectionBlock* container) {
    if (!(rule->kind & kRule) || rule->block_head == nullptr ||
        rule->block_head->text_head == nullptr)
        return false;
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (s != rule && s->kind == kNoise && if_bs_rect_within(*rule, *s)) return true;
    return false;
}

/// Whether other text starts closely below the rule, in the columns of the text.
bool if_text_below(const SectionBlock* text, const SectionBlock* rule,
                   const SectionBlock* container) {
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s != text && rule->y1 <= s->y0 && s->y0 < rule->y1 + 2 * settings.VSPOINTI &&
            kColumns.meet(*text, *s))
            return true;
    return false;
}

/// Whether other text ends closely to the left of the rule, in the rows of the text.
bool if_text_left(const SectionBlock* text, const SectionBlock* rule,
                  const SectionBlock* container) {
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s != text && s->x1 <= rule->x0 && rule->x0 - 2 * settings.HSPOINTI < s->x1 &&
            kRows.meet(*text, *s))
            return true;
    return false;
}

bool ends_line_up(const Rect& rule, const Rect& text, Axis axis, int margin) {
    return std::abs(rule.*axis.first - text.*axis.first) < margin &&
           std::abs(rule.*axis.last - text.*axis.last) < margin;
}
/// Whether the rule reaches no further than the text widened by the margin.
bool along_text(const Rect& rule, const Rect& text, Axis axis, int margin) {
    return text.*axis.first - margin <= rule.*axis.first &&
           rule.*axis.last <= text.*axis.last + margin;
}

bool underlines(const SectionBlock* rule, const SectionBlock* text, const SectionBlock* container) {
    const Settings& s = settings;
    if (text->dir != kHorizontal)
        return if_bs_rect_within(*rule, *text) && rule->width <= s.C_SIZE4;
    if (ends_line_up(*rule, *text, kColumns, s.HSPOINTI))
        return rule->y0 <= text->y1 + 1 && text->y1 + 1 <= rule->y1;
    return along_text(*rule, *text, kColumns, s.HSPOINTI) && text->y0 <= rule->y1 &&
           rule->y0 <= text->y1 + s.VSPOINTI &&
           (rule->y1 <= text->y1 || if_text_below(text, rule, container));
}

bool sidelines(const SectionBlock* rule, const SectionBlock* text, const SectionBlock* container) {
    const Settings& s = settings;
    if (text->dir != kVertical) return if_bs_rect_within(*rule, *text) && rule->height < s.C_SIZE4;
    if (ends_line_up(*rule, *text, kRows, s.VSPOINTI))
        return rule->x0 <= text->x1 + 1 && text->x1 + 1 <= rule->x1;
    return along_text(*rule, *text, kRows, s.VSPOINTI) && text->x0 - s.HSPOINTI <= rule->x1 &&
           rule->x0 <= text->x1 && (rule->x0 >= text->x0 || if_text_left(text, rule, container));
}

SectionBlock* text_of(const SectionBlock* rule, const SectionBlock* container) {
    const auto belongs = rule->kind & kHorizontalRule ? underlines : sidelines;
    for (SectionBlock* text = container->text_head; text != nullptr; text = text->next)
        if (belongs(rule, text, container)) return text;
    return nullptr;
}

/// The parts of the rule join the text, those of a dotted rule still as one block.
void put_rule_into_text(SectionBlock* rule, SectionBlock* text, SectionBlock* container) {
    if (!(rule->sflags & kNoiseLike))
        break_block_from_sec(rule);
    else if (rule->block_head != nullptr)
        rule->block_head->flags |= kMerged;
    put_sec_into_secline(rule, text, container);
}

}  // namespace

void combine_littleline(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        next = s->next;
        if (!is_little_line(s)) {
            if (is_noise(s, container)) s->kind = kNoise;
        } else if (SectionBlock* text = text_of(s, container)) {
            put_rule_into_text(s, text, container);
        }
    }
}

}  // namespace nuv::layout
