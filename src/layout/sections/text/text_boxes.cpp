// Boxes in text: a single piece far larger across the lines than the characters beside it, and
// clear of them. It would spoil the writing direction and the lines, so it becomes a picture.
#include <algorithm>

#include "layout/nodes/stages.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/text/text.h"

namespace nuv::layout {
namespace {

// Serves twice: as the least count of other pieces in a box's line, and of character-sized pieces
// in a whole section before their mean counts.
constexpr int kFewestOthers = 3;  // pieces beside a box in its line

// Any direction but horizontal gives columns, so callers turn away sections without a decided
// direction first.
Axis across(int direction) {
    return direction == kHorizontal ? kRows : kColumns;
}
int point(int direction) {
    return direction == kHorizontal ? settings.VSPOINTI : settings.HSPOINTI;
}

// The block may itself stand in the list, so it is skipped by address.
bool separated(const RectBlock* block, const RectBlock* first) {
    for (const RectBlock* b = first; b != nullptr; b = b->next)
        if (b != block && if_bs_rect_overlap(*b, *block)) return false;
    return true;
}

/// Files a block, already out of its list, as a picture of the container.
void to_picture(RectBlock* box, SectionBlock* container) {
    box->max_vrun = box->max_hrun = 0;
    SectionBlock* picture = bm_sectionblock();
    block_into_section(box, picture);
    reconfigure_section_of_block(picture);
    picture->kind = kPicture;
    picture->dir = kUndecided;
    add_section(container->nontexts(), picture);
    compare_erect(*picture, *container);
}

// ---- in built lines

/// Visits the pieces of a line, merged blocks through their members.
template <class Visit>
void each_piece(const TextLine* line, Visit visit) {
    for (RectBlock* b = line->first_block; b != nullptr; b = b->next) {
        if (!(b->flags & kMerged)) {
            visit(b);
            continue;
        }
        for (RectBlock* member = b->text_head; member != nullptr; member = member->next)
            visit(member);
    }
}

// The mean is cut to a whole number, so 10, 11 and 11 give 10. With nothing added it is 0, not a
// division by zero.
struct PieceSizes {
    int count = 0;
    int64_t sum = 0;

    void add(int size) {
        count++;
        sum += size;
    }
    int mean() const { return count == 0 ? 0 : static_cast<int>(sum / count); }
};

bool can_be_box(const RectBlock* block, const Axis& axis, int smallest) {
    return !(block->flags & kContainer) && block->runs != nullptr &&
           axis.length(*block) >= smallest;
}

/// The box of a line: its only large piece, when it is far larger than the others, or larger and
/// reaching out of their band on both sides.
RectBlock* box_of_line(const TextLine* line, int direction, int smallest) {
    const Axis axis = across(direction);
    RectBlock* box = nullptr;
    PieceSizes others;
    // The band starts inside out, at the line's opposite edges, so that the first piece other than
    // the box sets both ends.
    int first = (*line).*axis.last, last = (*line).*axis.first;  // their band
    for (RectBlock* b = line->first_block; b != nullptr; b = b->next) {
        if (b->flags & kMerged) {
            // Members of a merged block count one by one as others, but are never candidates for
            // the box.
            for (const RectBlock* member = b->text_head; member != nullptr; member = member->next)
                others.add(axis.length(*member));
        } else if (can_be_box(b, axis, smallest)) {
            // Two large pieces are more likely big characters than a box, so the line is left
            // alone.
            if (box != nullptr) return nullptr;
            box = b;
            // The box stays out of both the mean and the band, as it is measured against them.
            continue;
        } else {
            others.add(axis.length(*b));
        }
        first = std::min<int>(first, (*b).*axis.first);
        last = std::max<int>(last, (*b).*axis.last);
    }
    if (box == nullptr || others.count < kFewestOthers) return nullptr;

    const int size = axis.length(*box), mean = others.mean();
    // With a point of 4 and a band from 20 to 40, the box must begin at 15 or before and end at 45
    // or after.
    const bool stands_out = (*box).*axis.first + point(direction) < first &&
                            (*box).*axis.last - point(direction) > last;
    // For a mean of 12, a size of 61 is enough by itself, while 25 to 60 also needs the box to
    // stand out.
    return size > 5 * mean || (size > 2 * mean && stands_out) ? box : nullptr;
}

/// The number of boxes moved out.
int remove_bbox(SectionBlock* text, SectionBlock* container) {
    const int character = settings.C_SIZE2;
    if (text->dir != kHorizontal && text->dir != kVertical) return 0;
    const Axis axis = across(text->dir);
    if (axis.length(*text) <= character) return 0;

    // The usual character size comes from the whole section, since a single line may have too few
    // pieces to tell. Larger pieces are left out, so a box can't raise the mean.
    PieceSizes small;
    for (const TextLine* line = text->line_head; line != nullptr; line = line->next)
        each_piece(line, [&](const RectBlock* piece) {
            if (axis.length(*piece) <= character) small.add(axis.length(*piece));
        });
    if (small.count < kFewestOthers || small.mean() >= character) return 0;

    // With a character limit of 32, a mean of 14 asks for 42, and a mean of 8 stays at 32 rather
    // than 24.
    const int smallest = std::max(character, 3 * small.mean());
    int removed = 0;
    for (TextLine* line = text->line_head; line != nullptr; line = line->next) {
        if (axis.length(*line) <= smallest) continue;
        RectBlock* box = box_of_line(line, text->dir, smallest);
        if (box == nullptr) continue;
        // The box must leave its line before it is filed, as to_picture takes only a block that is
        // in no list.
        remove_block_from_line(box, line);
        to_picture(box, container);
        removed++;
    }
    return removed;
}

// ---- text on both sides of a picture

/// Puts a part split off a text section behind it.
void append_sec(SectionBlock* part, SectionBlock* text, SectionBlock* container) {
    text->tags = 0;
    reconfigure_section_of_block(text);
    reconfigure_section_of_block(part);
    // The part goes directly behind its text, where the loop in rm_bbox_from_textsec finds it
    // before the section that followed.
    insert_node_after(container->texts(), part, text);
    part->kind = kText;
    part->dir = text->dir;
}

// Splits only when blocks stand on both sides of the picture, level with it. Beside a picture on
// columns 100 to 200, horizontal text ending at 99 or before moves to the new part; text after the
// picture, above it or below it stays.
void split_at_picture(SectionBlock* text, const SectionBlock* picture, SectionBlock* container) {
    const Axis beside = across(text->dir);
    const Axis along = text->dir == kHorizontal ? kColumns : kRows;
    const auto lies_before = [&](const RectBlock* b) {
        return beside.meet(*b, *picture) && (*b).*along.last < (*picture).*along.first;
    };
    bool before = false, after = false;
    for (const RectBlock* b = text->block_head; b != nullptr; b = b->next) {
        before |= lies_before(b);
        after |= beside.meet(*b, *picture) && (*b).*along.first > (*picture).*along.last;
    }
    if (!before || !after) return;

    SectionBlock* part = bm_sectionblock();
    for (RectBlock *b = text->block_head, *next; b != nullptr; b = next) {
        // Read before the move, which takes the block out of this list.
        next = b->next;
        if (lies_before(b)) block_from_sec_to_sec(b, text, part);
    }
    append_sec(part, text, container);
}

// Each picture splits what is left in the text; parts already split off are not tested against
// later pictures.
void split_text_by_pic_inside(SectionBlock* text, SectionBlock* container) {
    if (text->dir != kHorizontal && text->dir != kVertical) return;
    for (const SectionBlock* s = container->nt_head; s != nullptr; s = s->next)
        if (s->kind == kPicture && if_bs_rect_overlap(*s, *text))
            split_at_picture(text, s, container);
}

void lines_and_paragraphs(SectionBlock* text, int len, SectionBlock* container) {
    rebuild_lines(text, text->dir, len);
    if (text->dir == kHorizontal)
        v_split(text, container);
    else
        h_split(text, container);
}

}  // namespace

// Works on a section's blocks instead of built lines, and takes a box only when exactly one
// qualifies. The means come in hundredths, so 1250 stands for 12. Returns 1 when the box was moved
// out.
int rm_bbox_from_bulk_textsec(int by_width, SectionBlock* section, int mean_width100,
                              int mean_height100, SectionBlock* parent) {
    const Settings& s = settings;
    constexpr int kFewestPieces = 5;
    const int size = by_width ? section->width : section->height;
    const int mean = (by_width ? mean_width100 : mean_height100) / 100;

    RectBlock* box = nullptr;
    int boxes = 0, pieces = 0;
    for (RectBlock* b = section->block_head; b != nullptr; b = b->next) {
        // Specks within a point both ways don't count as pieces, though one that touches a large
        // block still keeps it from being separated.
        if (b->width <= s.HSPOINTI && b->height <= s.VSPOINTI) continue;
        pieces++;
        const int extent = by_width ? b->width : b->height;
        // In a section of 90 with a mean of 12, the extent must be at least 61: above 60 for the
        // section and above 48 for the mean.
        const bool large = extent > size * 2 / 3 && extent > mean * 4;
        // A long stroke thinner than a point is no box, but still counts as a piece.
        const bool thin_stroke = (b->width < s.HSPOINTI && b->height > s.VSFONT) ||
                                 (b->height < s.VSPOINTI && b->width > s.HSFONT);
        if ((b->flags & kContainer) || !large || thin_stroke || !separated(b, section->block_head))
            continue;
        boxes++;
        box = b;
    }
    // The box is among the pieces, so at least four others must be there.
    if (boxes != 1 || pieces < kFewestPieces) return 0;

    remove_block_from_sec(box, section);
    to_picture(box, parent);
    // The section's extent may have rested on the box, so it is measured again without it.
    reconfigure_section_of_block(section);
    return 1;
}

// Sections that lose no box keep their lines. The others fall back to plain blocks, get a
// direction anew, are split at pictures, and then have their lines rebuilt part by part.
void rm_bbox_from_textsec(SectionBlock* container) {
    for (SectionBlock* text = container->text_head; text != nullptr; text = text->next) {
        if (remove_bbox(text, container) == 0) continue;
        // The split walks the section's block list, so the blocks must come out of the lines
        // first.
        gather_blocks(text);
        reset_secsize_of_block(text);
        uint16_t len = 0;
        detect_direction(text, &len);
        // Noted before the split, so that the loop below covers the text and just the parts put
        // behind it.
        const SectionBlock* end = text->next;
        split_text_by_pic_inside(text, container);
        for (SectionBlock *part = text, *next; part != end; part = next) {
            // Read before the part is worked on, so that anything put directly behind it meanwhile
            // is not gone through again.
            next = part->next;
            lines_and_paragraphs(part, len, container);
        }
    }
}

}  // namespace nuv::layout
