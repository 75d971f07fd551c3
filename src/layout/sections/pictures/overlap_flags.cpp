// What still overlaps in the finished tree: a mark for every text section, picture and text line.
//
// Text counts by its rectangle, pictures by their ink, and a ground by the edge of its white area.
#include <algorithm>

#include "layout/sections/measure/measure.h"
#include "layout/sections/pictures/pictures.h"

namespace nuv::layout {
namespace {

/// A section, or the first member of a dummy group.
SectionBlock* picture_itself(SectionBlock* section) {
    // Null when a dummy group has no parts, so callers check the result before using it.
    return section->sflags & kDummyGroup ? section->nt_head : section;
}

/// Whether the rectangle meets the ink of a section's first block.
bool area_interfere2(const Rect& rect, SectionBlock* section) {
    const SectionBlock* picture = picture_itself(section);
    if (picture == nullptr || picture->block_head == nullptr) return false;
    // Only the first block's ink is tested. For a dummy group that is the first block of its first
    // member, so its other members and its captions don't count here.
    const RectBlock* block = ink_block(picture->block_head);
    return block != nullptr && run_hits(block, rect);
}

// The rectangle test comes first and spares the search through the ink when the two are clear of
// each other.
bool on_picture(const Rect& rect, SectionBlock* section) {
    return if_bs_rect_overlap(*section, rect) && area_interfere2(rect, section);
}
// False for a container that is not a ground, so this only adds marks once detect_overlap2 has
// descended into one.
bool on_ground_edge(const Rect& rect, const SectionBlock* container) {
    return container->kind == kGround && if_bs_rect_overlap(*container, rect) &&
           whitearea_interfere(rect, container);
}
bool on_any(const Rect& rect, const SectionBlock* first) {
    for (const SectionBlock* s = first; s != nullptr; s = s->next)
        if (if_bs_rect_overlap(*s, rect)) return true;
    return false;
}
/// Whether another picture of the container, or a caption of one, lies on the rectangle.
bool on_other_picture(const Rect& rect, const SectionBlock* own, const SectionBlock* container) {
    // The rectangle's own section is skipped by pointer. For a group's first member the caller
    // passes the group, or the member would be found lying on itself.
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next) {
        if (s == own || !if_bs_rect_overlap(*s, rect)) continue;
        if (area_interfere2(rect, s)) return true;
        if ((s->sflags & kDummyGroup) && on_any(rect, s->text_head)) return true;
    }
    return false;
}

// Takes null, so a picture's first child can be passed without a check.
bool filled_ground(const SectionBlock* section) {
    return section != nullptr && section->kind == kGround &&
           (section->text_head != nullptr || section->nt_head != nullptr);
}
bool holds_filled_ground(const SectionBlock* section) {
    for (const SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        if (filled_ground(s)) return true;
    return false;
}

struct Texts {
    SectionBlock** sections;
    int count;

    SectionBlock** begin() const { return sections; }
    SectionBlock** end() const { return sections + count; }
};

void mark_texts(const Texts& texts, SectionBlock* container) {
    for (SectionBlock* text : texts) {
        int overlaps = on_ground_edge(*text, container);
        for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
            overlaps += on_picture(*text, s);
        // Every pair is met from both sides, so two texts that overlap each count the other.
        for (const SectionBlock* other : texts)
            overlaps += other != text && if_bs_rect_overlap(*other, *text);
        // The count is capped because the cast alone would turn 256 overlaps into 0, and
        // mark_lines would then treat the text as clear.
        text->overlap = static_cast<uint8_t>(std::min(overlaps, UINT8_MAX));
    }
}

void mark_pictures(SectionBlock* container) {
    // Every entry is written here, and a ground gets 0.
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        s->overlap = s->kind != kGround &&
                     (holds_filled_ground(s) || on_any(*s, container->text_head) ||
                      on_other_picture(*s, s, container) || on_ground_edge(*s, container));

    // A second pass, because it reads the marks that the first has given to the groups. The first
    // member gets a mark of its own: captions of its group count at once, the container's texts
    // and other pictures only if the group is marked too.
    for (SectionBlock* group = container->nt_head; group != nullptr; group = group->next) {
        SectionBlock* picture = group->nt_head;
        if (!(group->sflags & kDummyGroup) || picture == nullptr) continue;
        picture->overlap = filled_ground(picture->nt_head) || on_any(*picture, group->text_head) ||
                           (group->overlap && (on_any(*picture, container->text_head) ||
                                               on_other_picture(*picture, group, container)));
    }
}

// ---- lines. Their slant has done its work by now, and its word takes the mark.

/// The nearest line before this one that overlaps it, else the first one behind it.
TextLine* overlapping_line(TextLine* line) {
    // Lines behind are expected in order of their tops, so the search ends at the first that
    // starts below this one: with y1 at 50, a line with y0 at 51 stops it. The search backwards
    // has no such end, since an earlier line may be tall enough to reach down here.
    for (TextLine* l = line->prev; l != nullptr; l = l->prev)
        if (if_bs_rect_overlap(*l, *line)) return l;
    for (TextLine* l = line->next; l != nullptr && l->y0 <= line->y1; l = l->next)
        if (if_bs_rect_overlap(*l, *line)) return l;
    return nullptr;
}

// Reads the marks of the other texts and pictures, so mark_texts and mark_pictures must have run
// on this container. Sections marked 0 are passed over.
bool on_overlapping_section(const Rect& line, const SectionBlock* own, const Texts& texts,
                            SectionBlock* container) {
    for (const SectionBlock* t : texts)
        if (t != own && t->overlap && if_bs_rect_overlap(*t, line)) return true;
    for (SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (s->overlap && on_picture(line, s)) return true;
    return on_ground_edge(line, container);
}

void mark_lines(const Texts& texts, SectionBlock* container) {
    for (const SectionBlock* text : texts) {
        // All lines are cleared before any is compared, since a match also marks its partner
        // further on, and clearing line by line would wipe that mark.
        for (TextLine* line = text->line_head; line != nullptr; line = line->next)
            line->slant = 0;
        for (TextLine* line = text->line_head; line != nullptr; line = line->next) {
            // Skipping a marked line loses nothing. If A overlaps B and B overlaps C, A marks B, B
            // is skipped, and C still finds B by looking back.
            if (line->slant) continue;
            if (TextLine* other = overlapping_line(line)) line->slant = other->slant = 1;
        }
        // In a text without overlaps, only lines that meet each other keep a mark.
        if (!text->overlap) continue;
        for (TextLine* line = text->line_head; line != nullptr; line = line->next)
            if (!line->slant) line->slant = on_overlapping_section(*line, text, texts, container);
    }
}

}  // namespace

void detect_overlap2(SectionBlock* section) {
    Texts texts;
    texts.sections = get_all_text(section, &texts.count);
    mark_texts(texts, section);
    mark_pictures(section);
    mark_lines(texts, section);

    // Each filled or empty ground inside a picture becomes a container in its turn. In a dummy
    // group only the first member is searched for grounds.
    for (SectionBlock* s = section->nt_head; s != nullptr; s = s->next)
        if (const SectionBlock* picture = picture_itself(s))
            for (SectionBlock* inner = picture->nt_head; inner != nullptr; inner = inner->next)
                if (inner->kind == kGround) detect_overlap2(inner);
}

}  // namespace nuv::layout
