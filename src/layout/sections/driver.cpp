// The driver of sectioning.
//
// The page is a container of blocks, and so are frames, tables, and the grounds inside frames and
// pictures. Each container is sectioned on its own, from the outside in: text sections are grown
// from its text blocks, every other block becomes a section, and the passes follow in a fixed order
// that they depend on.
#include <algorithm>

#include "layout/lines/text_lines.h"
#include "layout/nodes/blocks.h"
#include "layout/sections/edit/edit.h"
#include "layout/sections/measure/measure.h"
#include "layout/sections/passes.h"
#include "layout/sections/pictures/pictures.h"
#include "layout/sections/sections.h"
#include "layout/sections/text/text.h"
#include "layout/sections/titles/titles.h"
#include "layout/tables/tables.h"

namespace nuv::layout {

SectioningState sectioning;

namespace {

/// Puts a setting back at the end of the scope.
class Restore {
  public:
    explicit Restore(int& setting) : setting_(setting), saved_(setting) {}
    ~Restore() { setting_ = saved_; }
    Restore(const Restore&) = delete;
    Restore& operator=(const Restore&) = delete;

  private:
    int &setting_, saved_;
};

// ---- growing

void number_list(RectBlock* const* list, int count, uint16_t RectBlock::*position) {
    for (int i = 0; i < count; i++)
        list[i]->*position = static_cast<uint16_t>(i);
}

/// Drops the null entries, and puts those in order that a title gave back.
int tidy_list(RectBlock** list, int count, int16_t Rect::*edge, uint16_t RectBlock::*position) {
    count = static_cast<int>(std::remove(list, list + count, nullptr) - list);
    bbsort_wordoffset(list, count, edge);
    number_list(list, count, position);
    return count;
}

struct JoiningGaps {
    int vertical = 0, horizontal = 0;
};

JoiningGaps joining_gaps(RectBlock** ylist, RectBlock** xlist, int count, const RectBlock* block) {
    Settings& s = settings;
    const int size = s.C_SIZE;
    JoiningGaps gap;
    if (count > 0) {
        gap_finding(ylist, xlist, count, &gap.vertical, &gap.horizontal);
        if (one_column_type(ylist, count, block)) {
            s.column_condition = 1;
            s.loose_gap = std::min(block->width / 4, 4 * s.C_SIZE2);
        }
    }
    if (s.column_condition == 1)
        gap.horizontal = s.loose_gap;
    else if (gap.horizontal > 3 * size)
        gap.horizontal = 3 * size;
    else if (gap.horizontal < size / 2)
        gap.horizontal = gap.vertical > 2 * size ? (size + 1) / 2 : size / 2;
    gap.vertical = std::clamp(gap.vertical, size / 2, 3 * size);
    if (s.column_condition != 1 && gap.horizontal > 2 * size) {  // loosely set text
        gap.vertical += s.VSPOINTI;
        gap.horizontal -= s.HSPOINTI;
    }
    return gap;
}

/// Records of circles are no text, and have no place.
void drop_circles(RectBlock* block) {
    for (RectBlock *b = block->text_head, *next; b != nullptr; b = next) {
        next = b->next;
        if (!(b->flags & kCircle)) continue;
        remove_node(block->texts(), b);
        block->text_count--;
    }
}

/// Moves all text blocks of the container into titles and text sections.
void grow_text(SectionBlock* section, RectBlock* block) {
    if (spec_mode(Stage::kCircles)) drop_circles(block);
    // Some stages give blocks back out of order.
    bbsort_blocklink(block->texts(), &RectBlock::y0);
    int count = count_block(block->text_head);
    Scratch<RectBlock*> xlist(count), ylist(count);
    int n = 0;
    for (RectBlock* b = block->text_head; b != nullptr; b = b->next)
        xlist[n] = ylist[n] = b, n++;
    hpsort_wordoffset(xlist.get(), count, &RectBlock::x0);
    number_list(ylist, count, &RectBlock::y_order);
    number_list(xlist, count, &RectBlock::nt_state);

    title_scan(block, section, ylist, xlist, count);
    tidy_list(xlist, count, &Rect::x0, &RectBlock::nt_state);
    count = tidy_list(ylist, count, &Rect::y0, &RectBlock::y_order);

    const JoiningGaps gap = joining_gaps(ylist, xlist, count, block);
    uint16_t remaining = block->text_count;
    const Reach reach{gap.vertical, gap.horizontal};
    MembersByRow members(reach);
    NodeFinder<RectBlock> blocks;
    for (int i = 0; i < count; i++)
        blocks.add(ylist[i]);
    while (block->text_head != nullptr) {
        remaining = block->text_count;
        const SectionBlock* before = section->text_tail;
        SectionBlock* text = new_section(section);
        // Later passes tell grown text by its number from what was split off, which has none.
        text->number = static_cast<uint16_t>(before ? before->number + 1 : 1);
        put_block_into_section(block, text, blocks, reach, members);
        text->kind = kText;
    }
    if (section->kind == kGround) block->text_count = remaining;
}

// ---- containers

/// Sections the grounds inside a picture, or inside a part of a dummy group.
void section_picture(SectionBlock* picture) {
    RectBlock* block = picture->block_head;
    if (!has_ground(block)) return;
    const Restore document_type(settings.DOCUMENT_T);
    if (block->flags & kBrokenTable) settings.DOCUMENT_T = kHorizontal;
    ini_section_block(picture, block, 0);
}

void section_child(SectionBlock* child, SectionBlock* parent) {
    if (is_picture(child)) {
        if (child->sflags & kDummyGroup) {
            for (SectionBlock* member = child->nt_head; member != nullptr; member = member->next)
                section_picture(member);
        } else {
            section_picture(child);
            detect_pic_inside_pic(child);
        }
        return;
    }
    if (child->kind == kGround && parent->kind == kFrame) child->parent = parent;
    if ((child->kind & (kTable | kFrame | kGround)) && child->block_head != nullptr)
        ini_section_block(child, child->block_head, 0);
}

/// Sections the children of one container.
void sectionblock_form(SectionBlock* section, RectBlock* block) {
    Settings& s = settings;
    s.column_condition = s.loose_gap = 0;
    sectioning.first_del = sectioning.current_del = nullptr;
    if (section->kind == kFrame) {  // its text lies in its grounds
        move_nontext_to_sec(block, section);
        if (section->sflags == kFrameTable) v4_indexing_xframe(section);
        return;
    }

    const Restore column_style(s.COLUMN_STYLE);
    if (section->kind == kGround && section->height < s.IMAGE_HEIGHT / 4 &&
        section->width < s.IMAGE_WIDTH / 2)
        s.COLUMN_STYLE = kSingleColumn;
    grow_text(section, block);
    note_pass({0, "grow_text", "grows text from blocks that lie close together"}, section);
    run_passes(section, block);
}

}  // namespace

void ini_section_block(SectionBlock* section, RectBlock* block, int top) {
    if (top) sectioning = {kNoSkew, 0, nullptr, nullptr};
    section->block_head = section->block_tail = block;
    copy_rect_erect(*block, *section);
    if (block->text_head != nullptr || block->nt_head != nullptr) {
        if (block->kind & kTable) v4_t2f_conversion(section, block);
        sectionblock_form(section, block);
        block->text_head = block->text_tail = block->nt_head = block->nt_tail = nullptr;
    }

    for (SectionBlock* child = section->nt_head; child != nullptr; child = child->next)
        if (section->kind != kTable || child->kind != kGround) section_child(child, section);
    if (section->kind != kTable) section->skew = static_cast<int16_t>(sectioning.page_skew);

    if (!top) return;
    run_tree_passes(section);
}

}  // namespace nuv::layout
