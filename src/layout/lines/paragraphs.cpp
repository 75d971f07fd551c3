// From a grown text section to paragraphs: its direction, its lines, and a cut wherever a line does
// not continue the one before it.
//
// A line continues the one before it while both edges stay aligned. An indented first line and a
// short last line belong to their paragraph. The paragraphs take the section's place.
#include <algorithm>
#include <cstdlib>

#include "layout/lines/text_lines.h"
#include "layout/nodes/arena.h"
#include "layout/nodes/blocks.h"
#include "layout/nodes/geometry.h"
#include "layout/nodes/lists.h"
#include "layout/nodes/members.h"
#include "layout/nodes/settings.h"

namespace nuv::layout {
namespace {

// ---- vertical text below a picture

/// The block whose outline text must not run across.
RectBlock* outline_of_picture(const SectionBlock* picture) {
    RectBlock* block = picture->block_head;
    if (block == nullptr) return nullptr;
    RectBlock* inside = block->nt_head;
    return inside != nullptr && inside->kind != kGround ? inside : block;
}

/// Moves the section's blocks that lie below the picture to `below`.
void move_text_below(SectionBlock* section, RectBlock* picture, SectionBlock* below) {
    Rect common;
    if (interact_rect(*picture, *section, &common) != (kShareColumns | kShareRows)) return;
    const int first = common.x0, last = common.x1;
    max_vertical(picture);

    Scratch<int16_t> limit(last - first + 1);  // per column, the row below which text moves
    bool text_above = false, text_below = false, touching = false;
    for (int x = first; x <= last; x++) {
        const RunPair p = picture->col_runs->pairs()[x - picture->x0], t = col_span(section, x);
        int16_t& row = limit[x - first];
        row = p.start;
        if (t.end < p.start) {
            text_above = true;
        } else if (t.start > p.end) {
            text_below = true;
        } else if (t.start > p.start && t.end > p.end) {
            touching = true;
            row = p.end;
        } else if ((t.start >= p.start && t.end <= p.end) || (t.start < p.start && t.end < p.end)) {
            touching = true;
        }
    }
    if (text_below && !text_above && !touching) return;  // nothing to part

    for (RectBlock *b = section->block_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (b->x0 > last || b->x1 < first) continue;
        if (b->y0 > limit[std::max<int>(b->x0, first) - first])
            block_from_sec_to_sec(b, section, below);
    }
}

void split_textsec_by_pic(SectionBlock* container, SectionBlock* section) {
    if (section->dir != kVertical) return;
    SectionBlock* below = bm_sectionblock();
    for (SectionBlock* s = container->nt_head; s != nullptr && below->block_head == nullptr;
         s = s->next) {
        if (s->kind != kPicture && s->kind != kHalftone) continue;
        if (RectBlock* picture = outline_of_picture(s)) move_text_below(section, picture, below);
    }
    if (below->block_head == nullptr) return;
    if (section->block_head == nullptr) {
        append_list(section->blocks(), below->blocks());
        section->block_count = below->block_count;
        return;
    }
    section->tags = 0;
    reconfigure_section_of_block(section);
    reconfigure_section_of_block(below);
    insert_node_after(container->texts(), below, section);
    below->kind = kText;
    below->dir = section->dir;
}

// ---- paragraphs

/// How lines lie in one writing direction: they run `along` one axis and follow each other `across`
/// it.
struct Writing {
    Axis along, across;
    int tolerance;  // difference between edges that still counts as aligned

    /// Whether a line begins before the one in front of it has ended, by more than a trace.
    bool (*beside)(const TextLine* before, const TextLine* line);
};
Writing horizontal_writing() {
    return {kColumns, kRows, settings.HSFONT2, [](const TextLine* before, const TextLine* line) {
                return line->y0 < before->y1 - settings.VSPOINT10 / 5;
            }};
}
Writing vertical_writing() {
    return {kRows, kColumns, settings.VSFONT2, [](const TextLine* before, const TextLine* line) {
                return line->x1 > before->x0 + settings.HSPOINT10 / 5;
            }};
}

/// Whether a line continues the paragraph of the one before it.
bool continues(const TextLine* line, bool second, const Writing& w) {
    const TextLine *before = line->prev, *next = line->next;
    const auto start = [&](const TextLine* l) -> int { return (*l).*w.along.first; };
    const auto end = [&](const TextLine* l) -> int { return (*l).*w.along.last; };
    const auto aligned = [&](int a, int b) { return std::abs(a - b) <= w.tolerance; };

    if (!w.along.meet(*line, *before)) return false;
    if (w.beside(before, line)) return true;
    const bool hanging =
        start(line) > start(before) || w.along.length(*line) > 2 * w.along.length(*before);
    if (!aligned(start(line), start(before)) && (hanging || !second)) return false;
    if (aligned(end(line), end(before))) return true;
    if (end(line) > end(before)) return false;

    // A short line ends its paragraph, unless what follows is a piece of its own row.
    if (next == nullptr) return true;
    return aligned(end(before), end(next)) &&
           (start(next) <= end(line) || w.across.overlap(*line, *next) <= kHalf);
}

SectionBlock* new_paragraph(SectionBlock* section, TextLine* first, TextLine* last) {
    SectionBlock* paragraph = new_section(section);
    paragraph->line_head = first;
    paragraph->line_tail = last;
    paragraph->dir = section->dir;
    return paragraph;
}

int direction_of_lone_block(const SectionBlock* section, const SectionBlock* paragraph) {
    if (settings.DOCUMENT_T < kDecidedPerSection) return settings.DOCUMENT_T;
    const int w = paragraph->width, h = paragraph->height;
    if (section->dir == kHorizontal && w > settings.MAXFONT_HRI / 2 && w > 3 * h)
        return kHorizontal;
    if (section->dir == kVertical && h > settings.MAXFONT_VRI / 2 && h > 3 * w) return kVertical;
    return kUndecided;
}

/// Decides anew about a paragraph and builds its lines from scratch.
void rebuild_lines(SectionBlock* paragraph, uint16_t* len) {
    for (TextLine* line = paragraph->line_head; line != nullptr; line = line->next)
        append_list(paragraph->blocks(), line->blocks());
    paragraph->line_head = paragraph->line_tail = nullptr;
    detect_direction(paragraph, len);
    if (paragraph->dir == kVertical)
        get_vertical_line(paragraph, *len);
    else
        get_horizontal_line(paragraph, *len);
}

/// Finishes the paragraphs of a section and puts them in its place.
void reconfigure_subsection(SectionBlock* section, SectionBlock* container) {
    if (section->text_head == nullptr) return;
    uint16_t len = 0;
    for (SectionBlock* p = section->text_head; p != nullptr; p = p->next) {
        reconfigure_sec_of_line(p);
        const TextLine* line = p->line_head;
        if (line->next == nullptr && line->first_block == line->last_block)
            p->dir = static_cast<uint8_t>(direction_of_lone_block(section, p));
        const bool flat = 10 * p->height < p->width && p->height < settings.C_SIZE2 &&
                          10 * p->height < section->height;
        if (p->dir == kVertical && flat) rebuild_lines(p, &len);
    }

    section->text_head->number = section->number;
    while (SectionBlock* p = section->text_head) {
        remove_section(section->texts(), p);
        insert_node_before(container->texts(), p, section);
    }
    remove_section(container->texts(), section);
    section->line_head = section->line_tail = nullptr;
}

void split_paragraphs(SectionBlock* section, SectionBlock* container, const Writing& writing) {
    if (section->line_head == nullptr) return;
    for (TextLine* line = section->line_head->next; line != nullptr; line = line->next) {
        if (continues(line, line->prev == section->line_head, writing)) continue;
        if (section->text_tail == nullptr) new_paragraph(section, section->line_head, nullptr);
        section->text_tail->line_tail = line->prev;
        new_paragraph(section, line, section->line_tail);
    }
    reconfigure_subsection(section, container);
}

// ---- direction and length

/// A line gap from the mean size of a ground region's text; 0 when it says nothing.
uint16_t length_from_ground(const SectionBlock* container) {
    const RectBlock* ground = container->block_head;
    if (container->kind != kGround || ground == nullptr) return 0;
    const int h = ground->text_h10, w = ground->text_w10;
    if (ground->text_count < 1 || ground->text_count > 50 || h == 0 || w == 0) return 0;
    const int size10 = size_diff_long(h, w) > 13 ? std::min(h, w) : std::max(h, w);
    return static_cast<uint16_t>((size10 + 5) / 10);
}

bool mostly_specks(const SectionBlock* section) {
    int specks = 0, blocks = 0;
    for (const RectBlock* b = section->block_head; b != nullptr; b = b->next, blocks++)
        specks += b->height <= settings.VSPOINTI && b->width <= settings.HSPOINTI;
    return 2 * specks > blocks;
}

/// Sets the section's direction; answers the length to build lines with.
int choose_direction(SectionBlock* section, SectionBlock* container) {
    if (settings.DOCUMENT_T < kDecidedPerSection) {
        section->dir = static_cast<uint8_t>(settings.DOCUMENT_T);
        const int len = get_len_for_make_line(section);
        if (mostly_specks(section)) section->dir = kUndecided;
        return len;
    }
    uint16_t len = length_from_ground(container);
    detect_direction2(section, &len, container);
    return len;
}

}  // namespace

void v_split(SectionBlock* section, SectionBlock* container) {
    split_paragraphs(section, container, horizontal_writing());
}
void h_split(SectionBlock* section, SectionBlock* container) {
    split_paragraphs(section, container, vertical_writing());
}

void angle_and_split(SectionBlock* section, SectionBlock* container) {
    if (section->block_head == nullptr) return;
    if (section->block_head->next == nullptr) {
        make_only_line(section)->set_size();
        section->dir = static_cast<uint8_t>(direction_of_shape(*section));
        return;
    }
    const int len = choose_direction(section, container);
    const bool vertical = section->dir == kVertical;
    const SectionBlock* end = section->next;
    split_textsec_by_pic(container, section);

    for (SectionBlock *s = section, *next; s != end; s = next) {
        next = s->next;
        if (vertical)
            get_vertical_line(s, len);
        else
            get_horizontal_line(s, len);
        if (spec_mode(Stage::kTableText)) refine_textsection(s, len, false);
        if (vertical) {
            sort_line_h(s);
            h_split(s, container);
        } else {
            sort_line_v(s);
            v_split(s, container);
        }
    }
}

}  // namespace nuv::layout
