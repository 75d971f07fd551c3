// Joining text of one column that was grown apart.
//
// A wide paragraph gap, an indented first line or a white river through justified text leaves a
// column in several sections. Two of them are joined when they follow one another in the reading
// flow (down the page for horizontal writing, across it for vertical), are close, and nothing lies
// between them: no other text, no title, no ink of a picture, no rule that ends one of them. What
// then still overlaps is mostly a single line that belongs into the text around it.
#include <algorithm>
#include <cstdlib>

#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

/// The flow of lines in one direction of writing.
struct Flow {
    Axis along;   // from line to line
    Axis across;  // within a line
    int margin;   // how far sections that follow one another may overlap
    int limit;    // the largest gap between them
};

Flow flow_of(Direction direction, int column_limit, int row_limit) {
    if (direction == kHorizontal) return {kRows, kColumns, settings.VSPOINTI, row_limit};
    return {kColumns, kRows, settings.HSPOINTI, column_limit};
}

/// Whether b begins, but for the margin, before a ends.
bool begins_within(const Rect& b, const Rect& a, const Flow& flow) {
    const int end = std::max(a.*flow.along.last - flow.margin, int{a.*flow.along.first});
    const int begin = std::min(b.*flow.along.first + flow.margin, int{b.*flow.along.last});
    return end >= begin;
}
/// Lines of one length, one below the other, are not, even where their rectangles overlap.
bool side_by_side(const Rect& a, const Rect& b, const Flow& flow) {
    constexpr int kSameLength = 9000;  // of 10000
    return begins_within(a, b, flow) && begins_within(b, a, flow) &&
           flow.across.shared(a, b) < kSameLength;
}

bool follow_closely(const Rect& a, const Rect& b, const Flow& flow) {
    return !side_by_side(a, b, flow) && flow.across.meet(a, b) &&
           flow.along.distance(a, b) <= flow.limit;
}

// ---- what keeps two sections apart

/// Whether a rule beside the lines runs along one section and ends before the other. `axis` is that
/// of the rule.
bool ends_between(const Rect& rule, const Rect& a, const Rect& b, Axis axis, int margin) {
    const bool b_first = b.*axis.first < a.*axis.first;
    const Rect &first = b_first ? b : a, &second = b_first ? a : b;
    const bool along_first = axis.meet(first, rule), along_second = axis.meet(second, rule);
    if (along_first == along_second) return false;
    return along_first ? first.*axis.last <= rule.*axis.last + margin
                       : rule.*axis.first - margin <= second.*axis.first;
}

bool near(const Rect& rule, const Rect& area, Axis axis, int reach) {
    return area.*axis.first <= rule.*axis.last + reach &&
           rule.*axis.first - reach <= area.*axis.last;
}

/// `area` is the rectangle around both sections.
bool line_separate_two_sec(const SectionBlock* rule, const SectionBlock* a, const SectionBlock* b,
                           const Rect& area) {
    const Settings& s = settings;
    if (a->dir == kVertical)
        return (rule->kind & kHorizontalRule) && rule->width > s.HSFONT &&
               near(*rule, area, kRows, s.VSFONT2) &&
               ends_between(*rule, *a, *b, kColumns, s.HSFONT);
    if (a->dir == kHorizontal)
        return (rule->kind & kVerticalRule) && rule->height > s.VSFONT &&
               near(*rule, area, kColumns, s.HSFONT2) &&
               ends_between(*rule, *a, *b, kRows, s.VSFONT);
    return false;
}

/// Whether the section is a broken table with a part in the area.
bool if_touch_halftable_sec(const SectionBlock* section, const Rect& area) {
    const RectBlock* table = section->block_head;
    return section->kind == kTable && table != nullptr && (table->flags & kBrokenTable) &&
           cc_touch_halftable(table, area);
}

bool nontext_between(const SectionBlock* a, const SectionBlock* b, const SectionBlock* container,
                     bool half_tables) {
    Rect area;
    combine_rect(*a, *b, &area);
    for (const SectionBlock* n = container->nt_head; n != nullptr; n = n->next) {
        if (!if_bs_rect_overlap(*n, area)) {
            if (line_separate_two_sec(n, a, b, area)) return true;
            continue;
        }
        if ((n->kind & kText) || if_touch_picimage(n, area)) return true;  // text: a title
        if (half_tables && if_touch_halftable_sec(n, area)) return true;
    }
    return false;
}

// ---- stacked sections

/// Where tables are sought, slight sections may be entries of one: they join only what is near.
bool may_be_table_entry(const SectionBlock* a, const SectionBlock* b, int gap, Direction writing) {
    const Settings& s = settings;
    const bool horizontal = writing == kHorizontal;
    const int far = horizontal ? s.VSFONT2 : s.HSFONT2;
    if (gap > far && (a->width <= s.HSFONT || b->width <= s.VSFONT)) return true;
    const bool distant = gap > (horizontal ? s.VSFONT064 : s.HSFONT064);
    if (horizontal) {
        const auto slight = [&](const SectionBlock* t) {
            return t->height <= s.VSPOINTI && (distant || t->width <= s.HSFONT);
        };
        return slight(a) || slight(b);
    }
    const auto slight = [&](const SectionBlock* t, int width) {
        return t->width <= width && (distant || t->height < s.VSFONT);
    };
    return slight(a, s.HSPOINTI) || slight(b, s.HSPOINTI / 2 + 1);
}

/// A page number, say: small, well below the text, and the last thing on the page.
bool closes_page(const SectionBlock* lower, int gap, const SectionBlock* container) {
    return gap >= settings.VSFONT && lower->width <= settings.C_SIZE15 &&
           all_sec_higher(lower, container);
}

/// Whether b, which starts no higher than a in horizontal writing, continues the text of a.
bool continues(const SectionBlock* a, const SectionBlock* b, Direction writing, const Flow& flow,
               const SectionBlock* container, const TextFinder& texts) {
    if (!follow_closely(*a, *b, flow)) return false;
    const int gap = flow.along.distance(*a, *b);
    const bool indented = b->x0 > a->x0 + settings.C_SIZE4;
    if (writing == kHorizontal && indented && gap >= settings.C_SIZE) return false;
    if (spec_mode(Stage::kTableText) && may_be_table_entry(a, b, gap, writing)) return false;
    if (touch_other_sec2(a, b, container, &texts) || nontext_between(a, b, container, false))
        return false;
    const bool both_horizontal = a->dir == kHorizontal && b->dir == kHorizontal;
    return !both_horizontal || !closes_page(b, gap, container);
}

/// Joins to a section what continues it. The container's text is sorted from top to bottom; but a
/// section that grew upwards ends the search for those above it. `in_order` tells that none has.
bool take_continuations(int place, TextFinder& texts, bool& in_order, SectionBlock* container,
                        int column_limit, int row_limit) {
    SectionBlock* section = texts[place];
    bool merged = false;
    for (int i = 0;; i++) {
        const Rect near = widened(*section, column_limit, row_limit);
        i = in_order ? texts.meeting(near, i) : texts.meeting_or_below(near, i);
        if (i == texts.count()) break;
        SectionBlock* t = texts[i];
        if (t == section || (t->kind & kTitleBit)) continue;
        const bool horizontal = agree_on(kHorizontal, section, t);
        if (!horizontal && !agree_on(kVertical, section, t)) continue;
        if (horizontal && t->y0 > section->y1 + row_limit) break;
        if (horizontal && t->y0 < section->y0) continue;

        const Direction writing = horizontal ? kHorizontal : kVertical;
        const Flow flow = flow_of(writing, column_limit, row_limit);
        if (!continues(section, t, writing, flow, container, texts)) continue;
        in_order = in_order && t->y0 >= section->y0;
        combine_section(section, t, container);
        texts.drop(i);
        texts.moved(place);
        merged = true;
    }
    return merged;
}

// ---- single lines

/// Whether a single line belongs into a text section that it overlaps.
bool belongs_into(const SectionBlock* line, SectionBlock* text, const SectionBlock* container,
                  const TextFinder& texts) {
    int share_of_line, share_of_text;
    if (!touch_bs_rect(*line, *text, &share_of_line, &share_of_text)) return false;
    if (share_of_line == kWhole || share_of_text == kWhole) return true;
    if (!line_overlap(line, text) && touch_other_sec(line, text, container, &texts)) return false;
    return !cross_sec_secline(line, text, container);
}

bool put_line_into_text(int place, TextFinder& texts, SectionBlock* container) {
    SectionBlock* line = texts[place];
    for (int i = 0; (i = texts.meeting(*line, i)) < texts.count(); i++) {
        if (i == place || !belongs_into(line, texts[i], container, texts)) continue;
        put_secline_into_secline(line, texts[i], container);
        texts.drop(place);
        texts.moved(i);
        return true;
    }
    return false;
}

}  // namespace

int final_combine(SectionBlock* container, int column_limit, int row_limit) {
    bool merged = false;
    sort_tntsec_of(container->texts());
    TextFinder texts(container->text_head);
    bool in_order = true;
    for (int i = 0; i < texts.count(); i++)
        if (texts[i] != nullptr && !(texts[i]->kind & kTitleBit))
            merged |= take_continuations(i, texts, in_order, container, column_limit, row_limit);
    for (int i = 0; i < texts.count(); i++)
        if (texts[i] != nullptr && one_line(texts[i]))
            merged |= put_line_into_text(i, texts, container);
    return merged;
}

void combine_same_text(SectionBlock* container, int column_limit, int row_limit) {
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        s->line_count = static_cast<uint16_t>(line_of(s));

    TextFinder texts(container->text_head);
    for (int place = 0; place < texts.count(); place++) {
        SectionBlock* s = texts[place];
        if (s == nullptr || s->dir == kUndecided) continue;
        const Flow flow = flow_of(static_cast<Direction>(s->dir), column_limit, row_limit);
        const int edge_limit = s->dir == kHorizontal ? column_limit : row_limit;
        for (int i = 0;; i++) {
            i = texts.meeting(widened(*s, column_limit, row_limit), i);
            if (i == texts.count()) break;
            SectionBlock* t = texts[i];
            if (t == s || t->dir != s->dir || !follow_closely(*s, *t, flow)) continue;
            const int edges = std::abs((*s).*flow.across.first - (*t).*flow.across.first);
            if (edges > edge_limit || touch_other_sec(s, t, container, &texts) ||
                nontext_between(s, t, container, true))
                continue;
            combine_section(s, t, container);
            texts.drop(i);
            texts.moved(place);
        }
    }
}

}  // namespace nuv::layout
