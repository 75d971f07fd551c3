// Moving sections between the text and the non-text list, and putting lines in order.

#include "layout/sections/edit/edit.h"

namespace nuv::layout {
namespace {

/// Share of a line's extent from which on it belongs to the line before it.
constexpr int kSameLine = 3001;

/// An accent or a row of dots directly above or below a line.
bool touches_taller_line(const TextLine* small, const TextLine* line) {
    // Touching means no free row between the two. With a line at rows 10 to 29, the small one must
    // end at row 9 or begin at row 30, and for a line height of 20 its own height must be below
    // 10.
    return (small->y0 == line->y1 + 1 || small->y1 == line->y0 - 1) &&
           small->height < line->height / 2;
}
// An accent directly above its line shares no row with it, so the cover test alone would keep them
// apart. The touch test works one way: only `next` may be the small one.
bool joins_hline(const TextLine* next, const TextLine* line) {
    return cover_range(next->y0, next->y1, line->y0, line->y1) >= kSameLine ||
           touches_taller_line(next, line);
}
bool joins_vline(const TextLine* next, const TextLine* line) {
    return cover_range(next->x0, next->x1, line->x0, line->x1) >= kSameLine;
}

/// Drops the empty lines from here to the next line with blocks, which it answers.
TextLine* next_filled_line(SectionBlock* section, TextLine* line) {
    while (line != nullptr && line->first_block == nullptr) {
        TextLine* next = line->next;
        remove_line_from_sec(line, section);
        line = next;
    }
    return line;
}

// Compares neighbours in list order in a single walk, so lines that belong together must already
// follow each other. `line` grows with each one it takes in, and the next is tested against the
// grown rectangle. If the second of three lines joins the first, the numbers are 1 and 2 and
// `line_count` is 2.
void rearrange(SectionBlock* section, bool (*joins)(const TextLine*, const TextLine*)) {
    uint16_t number = 0;
    for (TextLine* line = next_filled_line(section, section->line_head); line != nullptr;) {
        TextLine* next = next_filled_line(section, line->next);
        while (next != nullptr && joins(next, line)) {
            remove_line_from_sec(next, section);
            append_list(line->blocks(), next->blocks());
            compare_rect_erect(*next, *line);
            next = next_filled_line(section, line->next);
        }
        line->number = ++number;
        line = next;
    }
    section->line_count = number;
}

/// A new section that holds one line of `section`.
void move_line(TextLine* line, SectionBlock* section, SectionBlock* to) {
    remove_line_from_sec(line, section);
    append_node(to->lines(), line);
    to->line_count = 1;
    to->dir = section->dir;
    reconfigure_sec_of_line(to);
}

}  // namespace

void move_nontext_to_sec(RectBlock* block, SectionBlock* container) {
    while (RectBlock* child = block->nt_head) {
        remove_nontextblock(child, block);
        SectionBlock* section = new_ntsection(container);
        section->kind = child->kind;
        fadd_block_into_section(child, section);
        if (child->kind == kPicture && (child->flags & kStrokePicture))
            section->sflags |= kStrokeSection;
        const bool rule = child->kind & (kHorizontalRule | kVerticalRule);
        if (rule && (child->flags & kTinyParts)) section->sflags |= kNoiseLike;
        if (rule || (child->kind & kHalftone)) child->white_head = child->white_tail = nullptr;
    }
}

void move_title_to_text(SectionBlock* container) {
    for (SectionBlock *s = container->nt_head, *next; s != nullptr; s = next) {
        // Read before the transfer, which relinks `s` into the text list; its `next` would no
        // longer lead through the non-text list.
        next = s->next;
        if (s->kind & kTitleBit) transfer_ntsec_to_sec(s, container, container);
    }
}

void hline_rearrange(SectionBlock* section) {
    rearrange(section, joins_hline);
}
void vline_rearrange(SectionBlock* section) {
    rearrange(section, joins_vline);
}

// Gives each line a section of its own and leaves `section` without lines. The array points into
// one allocation, sorted by y for horizontal text and by x otherwise. The new sections are not put
// into a container here.
SectionBlock** put_line_into_section(SectionBlock* section, int* count) {
    *count = count_nodes(section->line_head);
    SectionBlock* sections = bm_sectionblock(*count);
    SectionBlock** array = bm_new<SectionBlock*>(*count);
    for (int i = 0; i < *count; i++) {
        array[i] = &sections[i];
        move_line(section->line_head, section, array[i]);
    }
    if (section->dir == kHorizontal)
        sort_y_sec(array, *count);
    else
        sort_x_sec(array, *count);
    return array;
}

// The blocks become one single line with the section's rectangle, however they are arranged.
// `from` and `to` may be the same container, as in move_title_to_text.
void transfer_ntsec_to_sec(SectionBlock* section, SectionBlock* from, SectionBlock* to) {
    TextLine* line = bm_new<TextLine>();
    append_list(line->blocks(), section->blocks());
    copy_rect_erect(*section, *line);
    section->line_head = section->line_tail = line;
    section->line_count = 1;
    remove_section(from->nontexts(), section);
    add_section(to->texts(), section);
}

}  // namespace nuv::layout
