// Short questions about a section: its size class, its neighbours, and where its ink is.
//
// The answers about size and neighbours are kept in the section's tags, where later passes read
// them.
#include "layout/nodes/blocks.h"
#include "layout/nodes/node_finder.h"
#include "layout/nodes/runs.h"
#include "layout/sections/measure/measure.h"

namespace nuv::layout {
namespace {

void set_tag(SectionBlock* section, int tag, bool on) {
    section->tags = static_cast<uint8_t>(on ? section->tags | tag : section->tags & ~tag);
}

/// Text that makes its surroundings a place of text.
bool large_good_text(const SectionBlock* section) {
    // Comparing the two masked bits with kLarge asks for large set and poor clear at once. The
    // size bit comes from test_text_size, which must have run on the section before.
    return section->kind == kText && (section->tags & (kLarge | kPoorText)) == kLarge;
}

/// Whether the block's ink lies in the area. A picture that holds others is examined through its
/// text and its own copy, one that holds grounds by itself. A table counts by itself too, unless it
/// has become part of a dummy group.
bool block_interferes(const RectBlock* block, const Rect& area, bool in_group) {
    const RectBlock* inner = block->nt_head;
    if ((block->kind == kTable && !in_group) || inner == nullptr || (inner->kind & kGround))
        return run_hits(block, area);
    for (const RectBlock* text = block->text_head; text != nullptr; text = text->next)
        if (run_hits(text, area)) return true;
    return run_hits(inner, area);
}
bool blocks_interfere(const SectionBlock* section, const Rect& area, bool in_group) {
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next)
        if (block_interferes(b, area, in_group)) return true;
    return false;
}

/// Whether the edge of a white area runs through the rectangle.
bool crosses_edge(const WhiteArea* white, const Rect& rect) {
    // Clipping to the rows both share keeps y - white->y0 within the area's rows. With no common
    // row the loop does nothing and the answer is false.
    for (int y = std::max(white->y0, rect.y0); y <= std::min(white->y1, rect.y1); y++) {
        const RowRecord* row = white->runs[y - white->y0];
        for (int i = 0; row != nullptr && i < row->count; i++) {
            const RunPair run = row->pairs()[i];
            const bool meets = run.start <= rect.x1 && rect.x0 <= run.end;
            // A run from 10 to 20 is crossed by a rectangle from 15 to 25, since 20 < 25, but not
            // by one from 12 to 18, which lies wholly inside the run.
            if (meets && (rect.x0 < run.start || run.end < rect.x1)) return true;
        }
    }
    return false;
}

}  // namespace

// An empty list answers 1 like a single line, whose height is not looked at. Several lines that
// are all too thin give 0.
int line_of(const SectionBlock* section) {
    if (section->line_head == section->line_tail) return 1;
    int lines = 0, height[2] = {};
    for (const TextLine* line = section->line_head; line != nullptr; line = line->next) {
        if (line->height <= settings.VSPOINTI) continue;
        if (lines < 2) height[lines] = line->height;
        lines++;
    }
    // Heights of 40 and 18 count as one line, because 18 <= 20, while 40 and 25 stay two. Three or
    // more lines are not merged.
    const bool one_with_marks =
        lines == 2 && (height[0] <= height[1] / 2 || height[1] <= height[0] / 2);
    return one_with_marks ? 1 : lines;
}

void test_text_size(SectionBlock* section) {
    const int lines = line_of(section);
    section->line_count = static_cast<uint16_t>(lines);
    // Undecided text can be small with any number of lines, but height and width must both lie
    // below their limits.
    const bool small = (lines < 2 || section->dir == kUndecided) &&
                       section->height < settings.MAXFONT_VRI / 2 &&
                       section->width < settings.MAXFONT_HRI / 2;
    set_tag(section, kLarge, !small);
    set_tag(section, kSmall, small);
}

void test_neighbor_around(SectionBlock** array, int index, int count) {
    SectionBlock* section = array[index];
    const Rect area = widened(*section, settings.C_SIZE2, settings.C_SIZE2);
    bool found = false;
    // The walk stops at the first entry that starts below the area, so the array must be sorted by
    // y0. Otherwise neighbours further on would be missed.
    for (int i = 0; i < count && !found && (i == index || array[i]->y0 <= area.y1); i++)
        found = i != index && large_good_text(array[i]) && if_bs_rect_overlap(*array[i], area);
    set_tag(section, kLargeNearby, found);
}

// Answers as test_neighbor_around does, but walks the whole list and so needs no order.
void test_neighbor_around2(const SectionBlock* container, SectionBlock* section) {
    const Rect area = widened(*section, settings.C_SIZE2, settings.C_SIZE2);
    bool found = false;
    for (const SectionBlock* s = container->text_head; s != nullptr && !found; s = s->next)
        found = s != section && large_good_text(s) && if_bs_rect_overlap(*s, area);
    set_tag(section, kLargeNearby, found);
}

void test_neighbors_around(SectionBlock* container) {
    TextFinder large;
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (large_good_text(s)) large.add(s);
    for (SectionBlock* s = container->text_head; s != nullptr; s = s->next) {
        const Rect area = widened(*s, settings.C_SIZE2, settings.C_SIZE2);
        int found = large.meeting(area, 0);
        // A large text finds itself in its own area, so such a hit only moves the search on by one
        // index. An index of count() means no hit.
        if (found < large.count() && large[found] == s) found = large.meeting(area, found + 1);
        set_tag(s, kLargeNearby, found < large.count());
    }
}

// A section ending at 100 fails against a text that starts at 100, but passes against one that
// starts at 99. Without other text it passes.
int all_sec_higher(const SectionBlock* section, const SectionBlock* container) {
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if (s != section && section->y1 <= s->y0) return 0;
    return 1;
}

int contain_big_textblock(const SectionBlock* picture, const SectionBlock* container) {
    // Poor text counts here too, unlike in large_good_text.
    for (const SectionBlock* s = container->text_head; s != nullptr; s = s->next)
        if ((s->tags & kLarge) && if_bs_rect_overlap(*s, *picture)) return 1;
    return 0;
}

int area_interfere(const Rect& rect, const SectionBlock* section) {
    if (!(section->sflags & kDummyGroup)) return blocks_interfere(section, rect, false);
    for (const SectionBlock* m = section->nt_head; m != nullptr; m = m->next)
        if (blocks_interfere(m, rect, true)) return 1;
    return 0;
}

int whitearea_interfere(const Rect& rect, const SectionBlock* section) {
    const SectionBlock* parent = section->parent;
    // A ground directly in such a frame is judged by its rectangle alone: the answer is 1 when
    // rect misses it and 0 when they overlap.
    if (section->kind == kGround && parent != nullptr && parent->kind == kFrame &&
        parent->sflags == kFrameTable)
        return !if_bs_rect_overlap(rect, *section);
    if (section->block_head == nullptr) return 0;
    for (const WhiteArea* w = section->block_head->white_head; w != nullptr; w = w->next) {
        bool crossed = false;
        each_outline(w,
                     [&](const WhiteArea* part) { crossed = crossed || crosses_edge(part, rect); });
        if (crossed) return 1;
    }
    return 0;
}

int cc_overlap_allsec(const SectionBlock* section, const Rect& box) {
    if (section->sflags & kDummyGroup) {
        for (const SectionBlock* m = section->nt_head; m != nullptr; m = m->next)
            if (cc_overlap_allsec(m, box)) return 1;
        return 0;
    }
    // Outside a group only the first block's runs are asked, where area_interfere goes through the
    // whole block list.
    return section->block_head != nullptr && run_hits(section->block_head, box);
}

}  // namespace nuv::layout
